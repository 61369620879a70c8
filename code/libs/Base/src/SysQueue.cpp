/*
 * A ring of read requests shared between threads, from which the lowest m_priority leaves first.
 * Push and Pop return false on a full or empty queue instead of waiting for room or items. The
 * semaphores count the slots, and the mutex guards the entries.
 */
#include "Base/SysQueue.h"

static constexpr int SlotCount = SysQueue::Capacity + 1;

static int Next(int slot)
{
    return (slot + 1) % SlotCount;
}

bool SysQueue::Push(const SysQueueEntry& entry)
{
    if (!m_pFree->TryWait())
        return false;
    SysLock lock(m_pMutex);
    m_pEntries[m_tail] = entry;
    m_tail = Next(m_tail);
    m_pItems->Signal();
    return true;
}

bool SysQueue::Pop(SysQueueEntry* out)
{
    if (!m_pItems->TryWait())
        return false;
    SysLock lock(m_pMutex);
    int chosen = m_head;
    // Starts at the oldest entry and replaces it on strictly lower values, so equal priorities
    // leave in order of arrival.
    for (int slot = m_head; slot != m_tail; slot = Next(slot))
        if (m_pEntries[slot].m_priority < m_pEntries[chosen].m_priority)
            chosen = slot;
    *out = m_pEntries[chosen];

    // The older entries close the gap, so that they keep their order.
    while (chosen != m_head)
    {
        // Adding SlotCount keeps the remainder from being negative at slot 0.
        const int older = (chosen + SlotCount - 1) % SlotCount;
        m_pEntries[chosen] = m_pEntries[older];
        chosen = older;
    }
    m_head = Next(m_head);
    m_pFree->Signal();
    return true;
}

bool SysQueue::Remove(const AsyncReadRequest* request)
{
    SysLock lock(m_pMutex);
    for (int slot = m_head; slot != m_tail; slot = Next(slot))
        if (m_pEntries[slot].m_pDestination && m_pEntries[slot].m_pRequest == request)
        {
            // The entry keeps its slot and its count, so Pop still returns it, with a null
            // destination.
            m_pEntries[slot].m_pDestination = nullptr;
            return true;
        }
    return false;
}
