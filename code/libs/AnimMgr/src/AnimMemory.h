#pragma once

#include "AnimMgr/AnimMgr.h"
#include "Base/MemMgr.h"

#include <memory>
#include <type_traits>

// Records with their default values, or zeroed; null for none.
template<class T>
T* AnimAlloc(const char* tag, std::size_t count = 1, MemHeapId heap = AnimMgr::Heap)
{
    static_assert(std::is_trivially_destructible_v<T>);
    T* const records = static_cast<T*>(MemMgr::AllocChecked(count * sizeof(T), tag, heap));
    std::uninitialized_value_construct_n(records, count);
    return records;
}

// Clears the pointer, which may be null or a Ptr32.
template<class Pointer>
void AnimFree(Pointer& records, MemHeapId heap = AnimMgr::Heap)
{
    if (records)
        MemMgr::Free(records, heap);
    records = nullptr;
}

// For what has a Term.
template<class T>
void AnimDestroy(T*& record)
{
    if (record)
        record->Term();
    AnimFree(record);
}
