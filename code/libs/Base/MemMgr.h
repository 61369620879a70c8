#pragma once

#include "Base/Log.h"

#include <cstddef>
#include <cstdint>

enum MemHeapId : std::int32_t
{
    HEAP_INTERNAL = -1, // no heap: the C runtime, for what must not lie in the heaps it serves
    HEAP_MAIN = 0,
    HEAP_VRAM = 1, // a budget only: its memory comes from the C runtime
    HEAP_ANIM = 3,
    HEAP_FACS = 4,
    HEAP_LOCATION_BIN = 5,
    HEAP_LOCATION = 6,
    HEAP_MISSION = 7,
    HEAP_MAIN1 = 8,
    HEAP_AUDIO = 9,
};

// The memory of the game. Every allocation names its heap and carries a tag, "Module:member"; the tag text
// is copied. Any thread may allocate and free; heaps are made and shut down on the main thread alone.
//
// An allocation that finds no room ends the program, so callers use the result as it is.
class MemMgr
{
public:
    static constexpr int MaxHeaps = 32;

    // The game's heaps, about 540 MB of address space.
    static void InitHeaps();

    // For tests and tools: an empty heap set, then heaps of one's own sizes.
    static void Init();
    static void CreateHeap(std::uint32_t size, MemHeapId id, const char* name);
    static void CreateBudgetHeap(std::uint32_t size, MemHeapId id, const char* name);

    static void Shutdown();

    // An alignment of 0 means 16. Best fit looks for the smallest free block that is large enough.
    static void* Alloc(std::size_t alignment, std::size_t size, const char* tag, MemHeapId heap,
                       bool fromTop = false, bool bestFit = false);

    // As Alloc, 16-byte aligned; a size of 0 gives null. What every pool and container uses.
    static void* AllocChecked(std::size_t size, const char* tag, MemHeapId heap, bool fromTop = false);

    // Freeing what is no live allocation of that heap, null included, ends the program.
    static void Free(void* pointer, MemHeapId heap);

    static bool HasHeap(MemHeapId heap);
    static std::uint32_t GetUsed(MemHeapId heap);
    // False when an allocation of that size cannot succeed.
    static bool HasRoom(MemHeapId heap, std::uint64_t size);
    static std::uint32_t GetLargestFreeBlock(MemHeapId heap);

    // The free bytes just below an allocation, for moving it down; fewer than 17 count as none.
    static std::uint32_t GetPreviousBlockFreeSize(MemHeapId heap, const void* pointer);

    // Releases every allocation of a heap at once.
    static void ResetHeap(MemHeapId heap);

    // Writes the report of all heaps.
    using PrintFunction = void (*)(const char* format, ...);
    static void Log(PrintFunction print);

    // Ends the program when something is left in the mission heap.
    static void CheckMissionHeapLeaks();

    // Tests take every allocation of every heap from here, so that an overrun stops at the faulting line.
    // Call it before any heap exists.
    using SystemAlloc = void* (*)(std::size_t size, std::size_t alignment);
    using SystemFree = void (*)(void* pointer);
    static void UseGuardedAllocations(SystemAlloc alloc, SystemFree free);
};
