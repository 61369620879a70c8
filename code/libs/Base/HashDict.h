#pragma once

#include "Base/IndexedPool.h"

#include <cstdint>

// The first number of the dictionaries' table of primes that is greater than `count`.
int GetBucketPrime(int count);

// A dictionary from a hash and a second key to a value. Values keep their address until Clear. Names are
// entered with their NameHash as both. Not locked: the owner guards it.
template<class Value>
class HashDict
{
public:
    void Init(const char* tag, MemHeapId heap, int firstBlock, int growth = -1, int pointerCapacity = -1)
    {
        m_entries.Init(tag, heap, firstBlock, growth, pointerCapacity);
        m_pBuckets = nullptr;
        m_bucketCount = 0;
    }

    // Gives everything back to the heap; the dictionary is empty and usable afterwards.
    void Clear()
    {
        if (m_pBuckets)
            MemMgr::Free(m_pBuckets, m_entries.GetHeap());
        m_pBuckets = nullptr;
        m_bucketCount = 0;
        m_entries.Reset();
    }

    // Keeps its memory, for a dictionary that is filled again and again.
    void RemoveAll()
    {
        std::fill_n(m_pBuckets, m_bucketCount, -1);
        m_entries.RemoveAll();
    }

    Value* Find(std::uint32_t hash, std::uint32_t key) const
    {
        if (m_bucketCount == 0)
            return nullptr;
        hash &= 0x7FFFFFFF;
        for (std::int32_t i = m_pBuckets[hash % m_bucketCount]; i != -1; i = m_entries[i].m_next)
            if (m_entries[i].m_hash == hash && m_entries[i].m_key == key)
                return &m_entries[i].m_value;
        return nullptr;
    }

    // A new value is zeroed.
    Value* FindOrAdd(std::uint32_t hash, std::uint32_t key)
    {
        if (Value* value = Find(hash, key))
            return value;
        Entry* entry = m_entries.Add();
        memset(static_cast<void*>(entry), 0, sizeof *entry);
        entry->m_hash = hash & 0x7FFFFFFF;
        entry->m_key = key;
        const int number = m_entries.GetCount() - 1;
        if (m_entries.GetCount() >= m_bucketCount)
            Rehash(number);
        Chain(number);
        return &entry->m_value;
    }

    int GetCount() const { return m_entries.GetCount(); }
    int GetBucketCount() const { return m_bucketCount; }
    Value& operator[](int number) const { return m_entries[number].m_value; } // in the order of adding

private:
    struct Entry
    {
        std::uint32_t m_hash;
        std::int32_t m_next;
        std::uint32_t m_key;
        Value m_value;
    };

    void Chain(int number)
    {
        std::int32_t& bucket = m_pBuckets[m_entries[number].m_hash % m_bucketCount];
        m_entries[number].m_next = bucket;
        bucket = number;
    }

    // New buckets for the entries below `count`.
    void Rehash(int count)
    {
        if (m_pBuckets)
            MemMgr::Free(m_pBuckets, m_entries.GetHeap());
        m_bucketCount = GetBucketPrime(std::max(m_entries.GetCount(), m_entries.GetFirstChunk()));
        char tag[128];
        snprintf(tag, sizeof tag, "%s:dict", m_entries.GetTag());
        m_pBuckets = static_cast<std::int32_t*>(
            MemMgr::Alloc(16, m_bucketCount * sizeof(std::int32_t), tag, m_entries.GetHeap()));
        std::fill_n(m_pBuckets, m_bucketCount, -1);
        for (int i = 0; i < count; ++i)
            Chain(i);
    }

    IndexedPool<Entry> m_entries;
    std::int32_t* m_pBuckets = nullptr;
    int m_bucketCount = 0;
};
