#pragma once

#include "Base/MemMgr.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <type_traits>
#include <utility>

// Records reached by number. They come in zeroed chunks and never move; only the array of their addresses
// grows. Not locked: the owner guards it.
template<class T>
class IndexedPool
{
    static_assert(std::is_trivially_copyable_v<T>);

public:
    // The tag is kept by address. A growth of -1 makes later chunks as large as the first; a pointer
    // capacity of -1 lets the array of addresses follow the records exactly.
    void Init(const char* tag, MemHeapId heap, int firstChunk, int growth = -1, int pointerCapacity = -1)
    {
        *this = IndexedPool();
        m_pTag = tag;
        m_heap = heap;
        m_firstChunk = firstChunk;
        m_growth = growth == -1 ? firstChunk : growth;
        m_pointerCapacity = pointerCapacity;
    }

    // Gives everything back to the heap; the pool is empty and usable afterwards.
    void Reset()
    {
        while (Chunk* chunk = m_pChunks)
        {
            m_pChunks = chunk->next;
            MemMgr::Free(chunk, m_heap);
        }
        if (m_pPointers)
            MemMgr::Free(m_pPointers, m_heap);
        Init(m_pTag, m_heap, m_firstChunk, m_growth, m_pointerCapacity);
    }

    // Makes sure that at least `count` records are free.
    void Reserve(int count)
    {
        const int existed = m_usedCount + m_freeCount;
        int chunkCount = 0;
        if (m_chunkCount == 0)
        {
            AddChunk(m_firstChunk);
            ++chunkCount;
        }
        for (; m_freeCount < count; ++chunkCount)
            AddChunk(m_growth);
        if (chunkCount == 0)
            return;

        const int total = m_usedCount + m_freeCount;
        if (m_pointerCapacity < total || !m_pPointers)
        {
            char tag[128];
            snprintf(tag, sizeof tag, "%s:Idx", m_pTag);
            const int capacity = std::max(m_pointerCapacity, total);
            T** pointers = static_cast<T**>(MemMgr::Alloc(16, capacity * sizeof(T*), tag, m_heap));
            if (m_pPointers)
            {
                std::copy_n(m_pPointers, existed, pointers);
                MemMgr::Free(m_pPointers, m_heap);
            }
            m_pPointers = pointers;
        }

        // The newest chunk stands first in the list; its records get the highest numbers.
        int end = total;
        for (Chunk* chunk = m_pChunks; chunkCount > 0; chunk = chunk->next, --chunkCount)
        {
            end -= chunk->count;
            for (int i = 0; i < chunk->count; ++i)
                m_pPointers[end + i] = GetRecords(chunk) + i;
        }
    }

    // The new record's number is GetCount() - 1. It holds whatever its last user left in it.
    T* Add()
    {
        Reserve(1);
        --m_freeCount;
        return m_pPointers[m_usedCount++];
    }

    // Hands back every record numbered `count` or above, and the chunks that this leaves free, newest first.
    void Truncate(int count)
    {
        m_freeCount += m_usedCount - count;
        m_usedCount = count;
        while (m_pChunks && m_pChunks->count <= m_freeCount)
        {
            Chunk* chunk = m_pChunks;
            m_pChunks = chunk->next;
            m_freeCount -= chunk->count;
            MemMgr::Free(chunk, m_heap);
        }
    }

    // Keeps the memory.
    void RemoveAll() { m_freeCount += std::exchange(m_usedCount, 0); }

    int GetCount() const { return m_usedCount; }
    int GetFreeCount() const { return m_freeCount; }
    T& operator[](int index) const { return *m_pPointers[index]; }

    const char* GetTag() const { return m_pTag; }
    MemHeapId GetHeap() const { return m_heap; }
    int GetFirstChunk() const { return m_firstChunk; }

private:
    struct alignas(16) Chunk
    {
        Chunk* next;
        int count;
    };

    static T* GetRecords(Chunk* chunk) { return reinterpret_cast<T*>(chunk + 1); }

    void AddChunk(int count)
    {
        const std::size_t size = sizeof(Chunk) + count * sizeof(T);
        Chunk* chunk = static_cast<Chunk*>(MemMgr::Alloc(16, size, m_pTag, m_heap));
        memset(static_cast<void*>(chunk), 0, size);
        chunk->next = m_pChunks;
        chunk->count = count;
        m_pChunks = chunk;
        ++m_chunkCount;
        m_freeCount += count;
    }

    const char* m_pTag = nullptr;
    MemHeapId m_heap = HEAP_INTERNAL;
    int m_firstChunk = 0;
    int m_growth = 0;
    int m_chunkCount = 0; // chunks made since Init; Truncate does not lower it
    int m_usedCount = 0;
    int m_freeCount = 0;
    int m_pointerCapacity = 0;
    Chunk* m_pChunks = nullptr;
    T** m_pPointers = nullptr;
};
