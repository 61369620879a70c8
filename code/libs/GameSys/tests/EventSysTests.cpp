/*
 * Checks the message queue: the order for each receiver, the largest size, and how long an unread
 * message lasts. Send fills the payload with the message's kind and Receive compares it, so a
 * message that arrives cut or mixed up is noticed.
 */
#include "GameSys/EventSys.h"

#include "Base/MemMgr.h"
#include "GameDB/GameDB.h"

#include <gtest/gtest.h>

class EventSysTest : public testing::Test
{
protected:
    struct Message : EventSysMessage
    {
        // Four bytes beyond the largest message, so that the one of 129 bytes still lies within
        // its own buffer.
        char m_payload[EventSys::MaxMessageSize - sizeof(EventSysMessage) + 4];
    };

    void SetUp() override
    {
        MemMgr::Init();
        MemMgr::CreateHeap(1 << 20, HEAP_MAIN, "MAIN");
        EventSys::Init();
    }
    void TearDown() override
    {
        EventSys::Shutdown();
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 0u);
        MemMgr::Shutdown();
    }

    static void Send(std::uint32_t receiver, std::uint32_t kind, std::uint32_t size = 8)
    {
        Message message = { { kind, size }, {} };
        memset(message.m_payload, static_cast<int>(kind), sizeof message.m_payload);
        const GDBHandle handle = { receiver, nullptr };
        EventSys::Send(&handle, &message);
    }
    // The kind of the next message; 0 when there is none.
    static std::uint32_t Receive(std::uint32_t receiver)
    {
        Message message;
        const GDBHandle handle = { receiver, nullptr };
        if (!EventSys::Receive(&handle, &message))
            return 0;
        // m_size includes the header. Adding on the left, instead of subtracting on the right,
        // keeps a size of 0 from wrapping round to a huge count.
        for (std::uint32_t i = 0; i + sizeof(EventSysMessage) < message.m_size; ++i)
            EXPECT_EQ(message.m_payload[i], static_cast<char>(message.m_kind));
        return message.m_kind;
    }
};

TEST_F(EventSysTest, MessagesOfAnySizeArriveInOrder)
{
    // Pairs on both sides of the powers of two, up to the largest size that arrives.
    const std::uint32_t sizes[] = { 0, 8, 9, 16, 17, 32, 33, 64, 65, 128 };
    std::uint32_t kind = 1;
    for (std::uint32_t size : sizes)
    {
        Send(7, kind, size);
        Send(8, kind++ + 100, size);
    }
    // One byte too many: it is dropped, and receiver 7 finds nothing after its ten messages.
    Send(7, 99, 129);
    for (std::uint32_t i = 1; i < kind; ++i)
    {
        EXPECT_EQ(Receive(7), i);
        EXPECT_EQ(Receive(8), i + 100);
    }
    EXPECT_EQ(Receive(7), 0u);
}

TEST_F(EventSysTest, UnreadMessagesLastThroughTheNextFrame)
{
    Send(7, 1);
    EventSys::Update();
    Send(7, 2);
    EventSys::Update();
    // The first message has seen two updates and is gone; the second has seen one and is still
    // there.
    EXPECT_EQ(Receive(7), 2u);
    Send(7, 3);
    EventSys::Update();
    EventSys::Update();
    EXPECT_EQ(Receive(7), 0u);
}
