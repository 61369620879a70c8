/*
 * Checks the priority queue for asynchronous read requests: its order, its limit and the
 * cancelling of entries. Push gives each entry a sequence number and Pop returns it, so the order
 * of leaving can be compared directly. Numbers start at 1 because Pop keeps 0 for a cancelled
 * entry and ~0u for an empty queue.
 */
#include "Base/MemMgr.h"
#include "Base/SysQueue.h"

#include <gtest/gtest.h>

class SysQueueTest : public testing::Test
{
protected:
    void SetUp() override
    {
        SysMgr::Init();
        MemMgr::Init();
        MemMgr::CreateHeap(1 << 20, HEAP_MAIN, "MAIN");
        m_pQueue = SysQueue::Create();
    }
    void TearDown() override
    {
        SysMgr::Shutdown(); // closes what is still open
        // Checked between the two shutdowns: the queue has been released by then, and the heap
        // still exists to be asked.
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 0u);
        MemMgr::Shutdown();
    }

    bool Push(std::uint32_t priority, std::uint32_t sequence, int request = 1)
    {
        // The fixture's own address serves as a destination that is not null, which is how Pop
        // tells a live entry from a cancelled one.
        return m_pQueue->Push({ nullptr, 0, 0, this, priority, ToRequest(request), sequence });
    }
    std::uint32_t Pop() // the sequence number, 0 when cancelled
    {
        SysQueueEntry entry;
        return !m_pQueue->Pop(&entry) ? ~0u : entry.m_pDestination ? entry.m_sequence : 0;
    }
    static AsyncReadRequest* ToRequest(int number)
    {
        // An invented address that only identifies a request; nothing lies behind it.
        return reinterpret_cast<AsyncReadRequest*>(number * 16ull);
    }

    SysQueue* m_pQueue;
};

TEST_F(SysQueueTest, LowestPriorityLeavesFirstAndEqualsInOrder)
{
    for (int round = 0; round < 100; ++round) // more than once around the ring
    {
        const std::uint32_t priorities[] = { 5, 1, 7, 1, 5 };
        for (int i = 0; i < 5; ++i)
            ASSERT_TRUE(Push(priorities[i], i + 1));
        // Numbers 2 and 4 have priority 1, then 1 and 5 have priority 5, and 3 has priority 7.
        // Within a priority, the earlier one leaves first.
        for (std::uint32_t expected : { 2, 4, 1, 5, 3 })
            ASSERT_EQ(Pop(), expected);
        ASSERT_EQ(Pop(), ~0u);
    }
}

TEST_F(SysQueueTest, RefusesWhatDoesNotFit)
{
    for (int i = 0; i < SysQueue::Capacity; ++i)
        ASSERT_TRUE(Push(1, i + 1));
    EXPECT_FALSE(Push(1, 201));
    // The refused push must not have disturbed the queue; taking one entry out makes room for
    // exactly the one refused before.
    EXPECT_EQ(Pop(), 1u);
    EXPECT_TRUE(Push(1, 201));
}

TEST_F(SysQueueTest, CancelsTheOldestEntryOfARequest)
{
    Push(1, 1, 7);
    Push(1, 2, 8);
    Push(1, 3, 7);
    EXPECT_TRUE(m_pQueue->Remove(ToRequest(7)));
    // A cancelled entry keeps its place and comes out without a destination, so whoever pops must
    // expect it.
    EXPECT_EQ(Pop(), 0u);
    EXPECT_EQ(Pop(), 2u);
    EXPECT_TRUE(m_pQueue->Remove(ToRequest(7)));
    // Number 3 is cancelled but still queued. It must not be found a second time.
    EXPECT_FALSE(m_pQueue->Remove(ToRequest(7)));
}
