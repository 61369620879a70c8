/*
 * Holds small messages for receivers that poll: Send copies a message into the mailbox of its
 * receiver, and Receive takes out the oldest one. The bytes live in five pools by size, and a
 * mailbox links its messages from first to last. Init must come before the rest. Update, meant for
 * once a frame, raises the frame stamp and drops what was not fetched in time.
 */
#include "GameSys/EventSys.h"

#include "GameDB/GameDB.h"

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace
{
struct StoredMessage
{
    StoredMessage* m_pNext; // in the same mailbox
    std::uint32_t m_stamp;  // of the frame in which it was sent
    EventSysMessage m_message;
};

// Room for a message of up to Size bytes.
template<std::uint32_t Size>
struct MessageSlot
{
    // The header comes on top of Size, so a pool's number counts only the message's own bytes.
    alignas(StoredMessage) char m_bytes[offsetof(StoredMessage, m_message) + Size];
};

// Exists only while it holds a message.
struct Mailbox
{
    std::uint32_t m_receiver; // the handle's id
    StoredMessage* m_pFirst;
    StoredMessage* m_pLast;
};

PooledList<MessageSlot<8>> s_messages8;
PooledList<MessageSlot<16>> s_messages16;
PooledList<MessageSlot<32>> s_messages32;
PooledList<MessageSlot<64>> s_messages64;
PooledList<MessageSlot<128>> s_messages128;
PooledList<Mailbox> s_mailboxes;
std::uint32_t s_frameStamp;

// A message has at least its two words, whatever it says of itself.
std::uint32_t GetSize(const EventSysMessage& message)
{
    return std::max<std::uint32_t>(message.m_size, sizeof message);
}

// Calls visit(pool) with the pool for messages of that size.
template<class Visit>
auto VisitPool(std::uint32_t size, Visit visit)
{
    if (size <= 8)
        return visit(s_messages8);
    if (size <= 16)
        return visit(s_messages16);
    if (size <= 32)
        return visit(s_messages32);
    if (size <= 64)
        return visit(s_messages64);
    return visit(s_messages128);
}

StoredMessage* AllocMessage(std::uint32_t size)
{
    return VisitPool(size, [](auto& pool) { return reinterpret_cast<StoredMessage*>(pool.AddFront()); });
}

void FreeMessage(StoredMessage* message)
{
    // The size is worked out from the stored message just as Send did it, so the slot goes back to
    // the pool it came from.
    VisitPool(GetSize(message->m_message),
              [&](auto& pool) { pool.Remove(reinterpret_cast<decltype(pool.GetFirst())>(message)); });
}

Mailbox* FindMailbox(const GDBHandle* receiver)
{
    for (Mailbox& mailbox : s_mailboxes)
        if (mailbox.m_receiver == receiver->m_id)
            return &mailbox;
    return nullptr;
}

void RemoveFirst(Mailbox* mailbox)
{
    // m_pLast is not updated when the list runs empty, so the caller must then remove the mailbox.
    StoredMessage* message = mailbox->m_pFirst;
    mailbox->m_pFirst = message->m_pNext;
    FreeMessage(message);
}

template<class T>
void AllocFirstChunk(PooledList<T>& list)
{
    list.Release(list.AllocNode());
}
}

void EventSys::Init()
{
    s_messages8.Init("Eventsys:gLstEvent8", HEAP_MAIN, 1472);
    s_messages16.Init("Eventsys:gLstEvent16", HEAP_MAIN, 960);
    s_messages32.Init("Eventsys:gLstEvent32", HEAP_MAIN, 704);
    s_messages64.Init("Eventsys:gLstEvent64", HEAP_MAIN, 576);
    s_messages128.Init("Eventsys:gLstEvent128", HEAP_MAIN, 1024);
    s_mailboxes.Init("Eventsys:gLstReceiverEvents", HEAP_MAIN, 2048);
    AllocFirstChunk(s_messages128);
    AllocFirstChunk(s_mailboxes);
    s_frameStamp = 0;
}

void EventSys::Shutdown()
{
    s_mailboxes.Reset();
    s_messages8.Reset();
    s_messages16.Reset();
    s_messages32.Reset();
    s_messages64.Reset();
    s_messages128.Reset();
}

void EventSys::Update()
{
    // A message sent at stamp 5 survives the Update to 6 and goes at 7, so its receiver has one
    // full frame to fetch it. Messages are linked in order of their stamps, so the loop can stop
    // at the first one still fresh.
    ++s_frameStamp;
    for (Mailbox& mailbox : s_mailboxes)
    {
        // Unsigned difference: still right after the stamp wraps.
        while (mailbox.m_pFirst && s_frameStamp - mailbox.m_pFirst->m_stamp >= 2)
            RemoveFirst(&mailbox);
        if (!mailbox.m_pFirst)
            s_mailboxes.Remove(&mailbox);
    }
}

void EventSys::Send(const GDBHandle* receiver, const EventSysMessage* message)
{
    // A longer message is dropped, and the sender is not told.
    if (message->m_size > MaxMessageSize)
        return;
    const std::uint32_t size = GetSize(*message);
    StoredMessage* stored = AllocMessage(size);
    stored->m_pNext = nullptr;
    stored->m_stamp = s_frameStamp;
    memcpy(&stored->m_message, message, size);

    if (Mailbox* mailbox = FindMailbox(receiver))
    {
        // A mailbox always holds a message between calls, so m_pLast is valid here.
        mailbox->m_pLast->m_pNext = stored;
        mailbox->m_pLast = stored;
    }
    else
        s_mailboxes.PushFront({ receiver->m_id, stored, stored });
}

bool EventSys::Receive(const GDBHandle* receiver, void* out)
{
    Mailbox* mailbox = FindMailbox(receiver);
    if (!mailbox)
        return false;
    // Refers into the slot, so the copy must be made before RemoveFirst frees it. out needs room
    // for the largest message this receiver may be sent.
    const EventSysMessage& message = mailbox->m_pFirst->m_message;
    memcpy(out, &message, GetSize(message));
    RemoveFirst(mailbox);
    if (!mailbox->m_pFirst)
        s_mailboxes.Remove(mailbox);
    return true;
}
