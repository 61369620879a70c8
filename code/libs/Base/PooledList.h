#pragma once

#include "Base/MemMgr.h"

#include <cstdio>
#include <type_traits>
#include <utility>

// The doubly linked list of every manager. Its nodes come in chunks from the list's heap, tagged with the
// list's name and the chunk's number, and a removed node goes back to the free list, never to the heap: so
// adding and removing costs nothing once the list has reached its size. A new node holds whatever the last
// user left in it. Not locked: the owner guards it.
//
// A loop over the list may remove the payload it stands on. Removing the next one ends the program: where a
// callback may do that, look for the next payload anew each time.
template<class T>
class PooledList
{
    static_assert(std::is_trivially_copyable_v<T> && std::is_trivially_destructible_v<T>);

public:
    struct Link
    {
        Link* next;
        Link* prev;
    };
    struct Node : Link
    {
        T payload;
    };

    class Iterator
    {
    public:
        explicit Iterator(Link* link) : m_pLink(link), m_pNext(link->next) {}
        T& operator*() const { return static_cast<Node*>(m_pLink)->payload; }
        Iterator& operator++()
        {
            m_pLink = m_pNext;
            if (!m_pLink->prev)
                FATAL("PooledList: the next node was removed during a loop.\n");
            m_pNext = m_pLink->next;
            return *this;
        }
        bool operator!=(const Iterator& other) const { return m_pLink != other.m_pLink; }

    private:
        Link* m_pLink;
        Link* m_pNext;
    };

    constexpr PooledList() { Clear(m_used); }
    PooledList(const PooledList&) = delete;
    PooledList& operator=(const PooledList&) = delete;

    // The name is kept by address. A growth of -1 makes later chunks as large as the first.
    void Init(const char* name, MemHeapId heap, int firstChunk, int growth = -1)
    {
        m_pName = name;
        m_heap = heap;
        m_firstChunk = firstChunk;
        m_growth = growth == -1 ? firstChunk : growth;
        m_chunkCount = m_usedCount = m_freeCount = 0;
        m_pChunks = nullptr;
        m_pFree = nullptr;
        Clear(m_used);
    }

    // Gives all chunks back to the heap; the list is empty and usable afterwards.
    void Reset()
    {
        if (!m_pName)
            return;
        while (Chunk* chunk = m_pChunks)
        {
            m_pChunks = chunk->next;
            MemMgr::Free(chunk, m_heap);
        }
        Init(m_pName, m_heap, m_firstChunk, m_growth);
    }

    // A node that is in no list yet: link it, or Release it.
    Node* AllocNode()
    {
        if (!m_pFree)
            AddChunk();
        Node* node = m_pFree;
        m_pFree = static_cast<Node*>(node->next);
        --m_freeCount;
        return node;
    }
    void LinkFront(Node* node) { LinkAfter(&m_used.head, node); }
    void LinkBack(Node* node) { LinkAfter(m_used.tail.prev, node); }
    void LinkBefore(Node* position, Node* node) { LinkAfter(position->prev, node); }
    void Unlink(Node* node) // leaves the node to the caller
    {
        node->prev->next = node->next;
        node->next->prev = node->prev;
        --m_usedCount;
    }
    void Release(Node* node)
    {
        node->next = m_pFree;
        node->prev = nullptr; // tells a loop that has yet to come here
        m_pFree = node;
        ++m_freeCount;
    }

    T* AddFront()
    {
        Node* node = AllocNode();
        LinkFront(node);
        return &node->payload;
    }
    T* AddBack()
    {
        Node* node = AllocNode();
        LinkBack(node);
        return &node->payload;
    }
    T* PushFront(const T& payload)
    {
        T* added = AddFront();
        *added = payload;
        return added;
    }
    T* PushBack(const T& payload)
    {
        T* added = AddBack();
        *added = payload;
        return added;
    }
    void Remove(T* payload)
    {
        Node* node = GetNode(payload);
        Unlink(node);
        Release(node);
    }
    // The nodes are handed out again in their former order.
    void RemoveAll()
    {
        if (m_usedCount == 0)
            return;
        for (Link* link = m_used.head.next; link != &m_used.tail; link = link->next)
            link->prev = nullptr;
        m_used.tail.prev->next = m_pFree;
        m_pFree = static_cast<Node*>(m_used.head.next);
        m_freeCount += m_usedCount;
        m_usedCount = 0;
        Clear(m_used);
    }

    static Node* GetNode(T* payload)
    {
        return reinterpret_cast<Node*>(reinterpret_cast<char*>(payload) - PayloadOffset());
    }
    T* GetFirst() { return m_usedCount ? &static_cast<Node*>(m_used.head.next)->payload : nullptr; }
    T* GetLast() { return m_usedCount ? &static_cast<Node*>(m_used.tail.prev)->payload : nullptr; }
    // Null at either end.
    T* GetNext(T* payload)
    {
        Link* next = GetNode(payload)->next;
        return next == &m_used.tail ? nullptr : &static_cast<Node*>(next)->payload;
    }
    T* GetPrevious(T* payload)
    {
        Link* previous = GetNode(payload)->prev;
        return previous == &m_used.head ? nullptr : &static_cast<Node*>(previous)->payload;
    }

    int GetCount() const { return m_usedCount; }
    int GetFreeCount() const { return m_freeCount; }
    int GetChunkCount() const { return m_chunkCount; }
    bool IsEmpty() const { return m_usedCount == 0; }
    const char* GetName() const { return m_pName; }
    MemHeapId GetHeap() const { return m_heap; }

    Iterator begin() { return Iterator(m_used.head.next); }
    Iterator end() { return Iterator(&m_used.tail); }

    // An array of the payloads' addresses in list order, in the list's heap; the caller frees it. Null for
    // an empty list.
    T** ToPointerArray()
    {
        if (m_usedCount == 0)
            return nullptr;
        T** array = static_cast<T**>(MemMgr::Alloc(16, m_usedCount * sizeof(T*), m_pName, m_heap));
        int i = 0;
        for (T& payload : *this)
            array[i++] = &payload;
        return array;
    }

    // Allocates nothing; equal payloads keep their order.
    template<int (*Compare)(const T&, const T&)>
    void Sort()
    {
        if (m_usedCount < 2)
            return;
        // Run i holds 2^i sorted nodes, or none.
        Link* runs[32] = {};
        const auto add = [&](Link* run, int i)
        {
            for (; runs[i]; ++i)
                run = Merge<Compare>(std::exchange(runs[i], nullptr), run);
            runs[i] = run;
        };
        for (Link* link = m_used.head.next; link != &m_used.tail;)
        {
            Link* const next = link->next;
            link->next = nullptr;
            add(link, 0);
            link = next;
        }
        Link* sorted = nullptr;
        for (Link* run : runs)
            if (run)
                sorted = Merge<Compare>(run, sorted);

        Clear(m_used);
        m_usedCount = 0;
        while (sorted)
            LinkBack(static_cast<Node*>(std::exchange(sorted, sorted->next)));
    }

private:
    struct Ends
    {
        Link head;
        Link tail;
    };
    struct alignas(16) Chunk
    {
        Chunk* next;
    };

    static constexpr std::size_t PayloadOffset()
    {
        return (sizeof(Link) + alignof(T) - 1) / alignof(T) * alignof(T);
    }
    static constexpr void Clear(Ends& ends)
    {
        ends.head = { &ends.tail, nullptr };
        ends.tail = { nullptr, &ends.head };
    }
    // Of chains that end with null; of equal payloads, those of the first come first.
    template<int (*Compare)(const T&, const T&)>
    static Link* Merge(Link* first, Link* second)
    {
        Link* merged = nullptr;
        Link** end = &merged;
        while (first && second)
        {
            const bool takeSecond =
                Compare(static_cast<Node*>(second)->payload, static_cast<Node*>(first)->payload) < 0;
            Link*& taken = takeSecond ? second : first;
            *end = taken;
            end = &taken->next;
            taken = taken->next;
        }
        *end = first ? first : second;
        return merged;
    }
    void LinkAfter(Link* position, Node* node)
    {
        node->prev = position;
        node->next = position->next;
        position->next->prev = node;
        position->next = node;
        ++m_usedCount;
    }
    void AddChunk()
    {
        const int count = m_chunkCount == 0 ? m_firstChunk : m_growth;
        char tag[128];
        snprintf(tag, sizeof tag, "%s (%d)", m_pName, m_chunkCount);
        Chunk* chunk =
            static_cast<Chunk*>(MemMgr::AllocChecked(sizeof(Chunk) + count * sizeof(Node), tag, m_heap));
        chunk->next = m_pChunks;
        m_pChunks = chunk;
        ++m_chunkCount;
        Node* nodes = reinterpret_cast<Node*>(chunk + 1);
        for (int i = count; i-- > 0;)
            Release(&nodes[i]);
    }

    const char* m_pName = nullptr;
    MemHeapId m_heap = HEAP_INTERNAL;
    int m_firstChunk = 0;
    int m_growth = 0;
    int m_chunkCount = 0;
    int m_usedCount = 0;
    int m_freeCount = 0;
    Chunk* m_pChunks = nullptr;
    Node* m_pFree = nullptr;
    Ends m_used = {};
};
