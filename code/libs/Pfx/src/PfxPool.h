#pragma once

#include "Base/MemMgr.h"
#include "Base/PooledList.h"

#include <algorithm>
#include <cstdint>

// A fixed number of records in one block. The one given back last is taken first, as it was left.
template<class T>
class PfxStack
{
public:
    void Init(const char* tag, const char* freeTag, int count)
    {
        m_pBlock = static_cast<T*>(MemMgr::Alloc(128, count * sizeof(T), tag, HEAP_MAIN));
        m_lstFree.Init(freeTag, HEAP_MAIN, count);
        for (int i = 0; i < count; ++i)
            m_lstFree.PushBack(&m_pBlock[i]);
    }
    void Term()
    {
        m_lstFree.Reset();
        MemMgr::Free(m_pBlock, HEAP_MAIN);
        m_pBlock = nullptr;
    }
    bool IsInitialised() const { return m_pBlock; }
    bool IsEmpty() const { return m_lstFree.IsEmpty(); }

    T* Take() // null when none is left
    {
        T** const node = m_lstFree.GetFirst();
        if (!node)
            return nullptr;
        T* const record = *node;
        m_lstFree.Remove(node);
        return record;
    }
    void Give(T* record) { m_lstFree.PushFront(record); }

private:
    T* m_pBlock = nullptr;
    PooledList<T*> m_lstFree;
};

// The same, with a list of the records in use. Each knows its node there, so nothing is ever searched.
template<class T>
class PfxPool
{
public:
    // `peak` is raised to the most that were ever in use.
    void Init(const char* tag, const char* freeTag, const char* usedTag, int count, std::uint32_t* peak)
    {
        m_slots.Init(tag, freeTag, count);
        m_lstUsed.Init(usedTag, HEAP_MAIN, count);
        m_lstUsed.Release(m_lstUsed.AllocNode()); // the chunk is there before it is needed
        m_pPeak = peak;
    }
    void Term()
    {
        m_lstUsed.Reset();
        m_slots.Term();
    }
    bool IsInitialised() const { return m_slots.IsInitialised(); }

    // Listed in front of `before`, or of all. Null when none is left.
    T* Take(const T* before = nullptr)
    {
        Slot* const slot = m_slots.Take();
        if (!slot)
            return nullptr;
        auto* const node = m_lstUsed.AllocNode();
        node->payload = &slot->m_record;
        slot->m_pNode = &node->payload;
        if (before)
            m_lstUsed.LinkBefore(m_lstUsed.GetNode(GetSlot(before)->m_pNode), node);
        else
            m_lstUsed.LinkFront(node);
        *m_pPeak = std::max<std::uint32_t>(*m_pPeak, m_lstUsed.GetCount());
        return &slot->m_record;
    }
    void Give(T* record)
    {
        m_lstUsed.Remove(GetSlot(record)->m_pNode);
        m_slots.Give(GetSlot(record));
    }

    T* GetNext(const T* record) // null after the last
    {
        T** const next = m_lstUsed.GetNext(GetSlot(record)->m_pNode);
        return next ? *next : nullptr;
    }
    int GetCount() const { return m_lstUsed.GetCount(); }
    auto begin() { return m_lstUsed.begin(); }
    auto end() { return m_lstUsed.end(); }

private:
    struct Slot
    {
        T m_record;
        T** m_pNode;
    };
    static Slot* GetSlot(const T* record) { return reinterpret_cast<Slot*>(const_cast<T*>(record)); }

    PfxStack<Slot> m_slots;
    PooledList<T*> m_lstUsed;
    std::uint32_t* m_pPeak = nullptr;
};

// For a loop over one owner's records, which may give back the one it stands on. `Next` tells the owner's
// next record, or null.
template<class T, T* (*Next)(const T*)>
class PfxRun
{
public:
    explicit PfxRun(T* first) { MoveTo(first); }

    PfxRun begin() const { return *this; }
    std::nullptr_t end() const { return nullptr; }
    bool operator!=(std::nullptr_t) const { return m_pRecord; }
    T* operator*() const { return m_pRecord; }
    void operator++() { MoveTo(m_pNext); }

private:
    void MoveTo(T* record)
    {
        m_pRecord = record;
        m_pNext = record ? Next(record) : nullptr;
    }

    T* m_pRecord;
    T* m_pNext;
};
