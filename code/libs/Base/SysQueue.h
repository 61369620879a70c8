#pragma once

#include "Base/SysMgr.h"

#include <cstdint>

struct OpenFile;
struct AsyncReadRequest;

// An entry of a request queue: one piece of an asynchronous read. The queue itself looks at the priority,
// the destination and the request only.
struct SysQueueEntry
{
    OpenFile* m_pFile;
    std::uint32_t m_offset;
    std::uint32_t m_size;
    void* m_pDestination;     // null marks a cancelled entry, which the consumer skips
    std::uint32_t m_priority; // the lowest leaves first
    AsyncReadRequest* m_pRequest;
    std::uint32_t m_sequence;
};

// A ring of requests between threads, for any number of producers and consumers. Neither Push nor Pop ever
// waits for room or entries.
class SysQueue
{
public:
    static constexpr int Capacity = 200;

    static SysQueue* Create();
    static void Destroy(SysQueue* queue);

    bool Push(const SysQueueEntry& entry); // false when full
    // Takes the entry with the lowest priority, the oldest of equals; false when empty.
    bool Pop(SysQueueEntry* out);
    // Cancels the oldest entry of a request; false when it has none.
    bool Remove(const AsyncReadRequest* request);

private:
    SysQueueEntry* m_pEntries; // one more than the capacity, so that full differs from empty
    std::int32_t m_head;
    std::int32_t m_tail;
    SysMutex* m_pMutex;
    SysSemaphore* m_pFree;
    SysSemaphore* m_pItems;
};
