/*
 * Hands out memory from numbered heaps, each with a size limit, a lock and tagged records of its
 * blocks. A Region heap carves blocks out of one reserved range; a System heap passes each
 * allocation on to an allocator function and counts it against the limit. Alloc splits a free
 * block and enters the result in an index by address; Free looks the pointer up there and joins
 * the block with free neighbours. HEAP_INTERNAL bypasses all this and supplies the bookkeeping.
 * UseGuardedAllocations belongs before InitHeaps, which creates the heaps that Shutdown releases.
 */
#include "Base/MemMgr.h"

#include "Base/Names.h"
#include "Base/PooledList.h"
#include "Base/PooledRBTree.h"
#include "Base/Windows.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <malloc.h>

namespace
{
constexpr const char* InternalTag = "MemMgr Internal";
constexpr std::uint32_t RegionAlignment = 4096;

// A freed gap of this size or less is not worth moving an allocation into.
constexpr std::uint32_t SmallestUsefulGap = 17;

struct MemBlockRecord
{
    std::int32_t m_tag;            // index in the heap's tag table; -1 marks a free block
    MemBlockRecord** m_pFreeEntry; // the entry of the free-block list that points back here
    char* m_pAddress;
    std::uint32_t m_size; // as the caller asked, not rounded
};

struct AddressOf
{
    const char* operator()(const MemBlockRecord* record) const { return record->m_pAddress; }
};

enum class HeapKind
{
    System, // each allocation from the C runtime, counted against the heap's size
    Region, // blocks carved out of one region
};

struct MemHeap
{
    const char* m_pName;
    HeapKind m_kind;
    std::uint32_t m_size;
    // Sum of the sizes asked for; bytes lost to alignment are not in it.
    std::uint32_t m_used;
    char* m_pBase;
    NameTable m_tags;
    // Region heaps: every block in address order. System heaps: the live allocations, newest first.
    PooledList<MemBlockRecord> m_blocks;
    // Holds live allocations only, so a pointer that was already freed is not found.
    PooledRBTree<MemBlockRecord*, AddressOf> m_index;
    // Stays empty in a System heap.
    PooledList<MemBlockRecord*> m_free;
    CRITICAL_SECTION m_section;
};

// The records and lists of a heap are kept in memory of no heap, so bookkeeping never allocates from the
// heap that it serves.
struct MemHeapSet
{
    std::uint32_t m_mask; // bit n while heap n exists
    std::int32_t m_internalAllocCount;
    std::int32_t m_internalBytes;
    std::int32_t m_internalFreeCount;
};

MemHeapSet s_set;
MemHeap s_heaps[MemMgr::MaxHeaps];
NameTable s_missionPermanentTags; // allocations that may stay in the mission heap

// The two must match, since what one hands out the other takes back.
MemMgr::SystemAlloc s_pfnAlloc = _aligned_malloc;
MemMgr::SystemFree s_pfnFree = _aligned_free;
bool s_guarded;

bool HeapExists(int id)
{
    return s_set.m_mask >> id & 1;
}

MemHeap& GetHeap(int id)
{
    if (!HeapExists(id))
        FATAL("There is no heap %d", id);
    return s_heaps[id];
}

// A thread may enter a critical section that it already holds. HasRoom relies on this when it
// calls GetLargestFreeBlock under its own lock.
class HeapScope
{
public:
    explicit HeapScope(MemHeap& heap) : m_heap(heap) { EnterCriticalSection(&heap.m_section); }
    ~HeapScope() { LeaveCriticalSection(&m_heap.m_section); }

private:
    MemHeap& m_heap;
};

// The alignment must be a power of two: 20 at 16 gives (20 + 15) & ~15 = 32.
std::uint32_t RoundUp(std::size_t value, std::size_t alignment)
{
    return static_cast<std::uint32_t>((value + alignment - 1) & ~(alignment - 1));
}

// The stored entry lets an allocation or a merge take the block out of the free list without a
// search.
void MarkFree(MemHeap& heap, MemBlockRecord& block)
{
    block.m_tag = -1;
    block.m_pFreeEntry = heap.m_free.PushFront(&block);
}

bool IsFree(const MemBlockRecord* block)
{
    return block && block->m_tag == -1;
}

// The lists must be empty, as after Init or Reset, or the region would be recorded twice.
void MakeWholeRegionFree(MemHeap& heap)
{
    if (heap.m_kind == HeapKind::Region)
        MarkFree(heap, *heap.m_blocks.PushFront({ -1, nullptr, heap.m_pBase, heap.m_size }));
}

void InitHeap(MemHeapId id, HeapKind kind, const char* name, std::uint32_t size, char* base)
{
    MemHeap& heap = s_heaps[id];
    heap.m_pName = name;
    heap.m_kind = kind;
    heap.m_size = size;
    heap.m_used = 0;
    heap.m_pBase = base;
    heap.m_tags.Init(InternalTag, HEAP_INTERNAL, 1024, 1024, 1024, 1024);
    heap.m_blocks.Init(InternalTag, HEAP_INTERNAL, 2048, 1024);
    heap.m_index.Init(InternalTag, HEAP_INTERNAL, 2048, 1024);
    heap.m_free.Init(InternalTag, HEAP_INTERNAL, 512, 512);
    MakeWholeRegionFree(heap);
    InitializeCriticalSection(&heap.m_section);
    // Set last, because GetHeap accepts the heap from here on and its lists and lock must be
    // ready.
    s_set.m_mask |= 1u << id;
}

// A free block with the place that an allocation would take in it.
struct Placement
{
    MemBlockRecord* m_pBlock;
    std::uint32_t m_gap; // bytes lost to alignment, below the allocation or, from the top, above it
};

// The block must hold at least size bytes, or the subtraction would wrap. From the top, a 100-byte
// block at 0x1000 and a request of 30 at alignment 16 give 0x1046 & 15 = 6, so the allocation
// starts at 0x1040.
std::uint32_t AlignmentGap(const MemBlockRecord& block, std::uint32_t size, std::uint32_t alignment,
                           bool fromTop)
{
    const auto start = reinterpret_cast<std::uintptr_t>(block.m_pAddress);
    if (fromTop)
        return static_cast<std::uint32_t>((start + block.m_size - size) & (alignment - 1));
    // The distance up to the next multiple: 0x1008 at alignment 16 gives 8.
    return static_cast<std::uint32_t>(-start & (alignment - 1));
}

Placement FindPlacement(MemHeap& heap, std::uint32_t size, std::uint32_t alignment, bool fromTop,
                        bool bestFit)
{
    const auto place = [&](MemBlockRecord* block) -> Placement
    {
        const std::uint32_t gap = AlignmentGap(*block, size, alignment, fromTop);
        return gap <= block->m_size - size ? Placement{ block, gap } : Placement{};
    };

    if (fromTop)
    {
        // Goes from the highest address down and takes the first block that fits, whatever bestFit
        // says.
        for (MemBlockRecord* block = heap.m_blocks.GetLast(); block; block = heap.m_blocks.GetPrevious(block))
            if (IsFree(block) && block->m_size >= size)
                if (const Placement placement = place(block); placement.m_pBlock)
                    return placement;
        return {};
    }

    // This list starts with the block that was marked free last; it is not in address order.
    MemBlockRecord** entry = heap.m_free.GetFirst();
    while (entry)
    {
        MemBlockRecord** candidate = nullptr;
        for (; entry; entry = heap.m_free.GetNext(entry))
        {
            // With bestFit the walk goes on and keeps the smallest block that is large enough, the
            // earlier of two equal ones. Without it the first such block ends the walk.
            if ((*entry)->m_size < size || (candidate && (*entry)->m_size >= (*candidate)->m_size))
                continue;
            candidate = entry;
            if (!bestFit)
                break;
        }
        if (!candidate)
            break;
        if (const Placement placement = place(*candidate); placement.m_pBlock)
            return placement;
        entry = heap.m_free.GetNext(candidate);
    }
    return {};
}

// Inserts the block directly above or below its neighbour, which keeps m_blocks in the address
// order that FreeBlock needs for merging. A size of 0 adds no record.
void LinkFreeBlock(MemHeap& heap, MemBlockRecord* neighbour, bool above, char* address, std::uint32_t size)
{
    if (size == 0)
        return;
    auto* node = heap.m_blocks.AllocNode();
    node->payload = { -1, nullptr, address, size };
    MemBlockRecord* next = above ? heap.m_blocks.GetNext(neighbour) : neighbour;
    if (next)
        heap.m_blocks.LinkBefore(heap.m_blocks.GetNode(next), node);
    else
        heap.m_blocks.LinkBack(node);
    MarkFree(heap, node->payload);
}

void* AllocBlock(MemHeap& heap, std::uint32_t alignment, std::uint32_t size, const char* tag, bool fromTop,
                 bool bestFit)
{
    const Placement placement = FindPlacement(heap, size, alignment, fromTop, bestFit);
    if (!placement.m_pBlock)
        return nullptr;

    MemBlockRecord* block = placement.m_pBlock;
    char* const base = block->m_pAddress;
    // For 40 bytes at alignment 16 from the bottom of a 100-byte block at 0x1008, the gap is 8,
    // the rest 52 and the address 0x1010.
    const std::uint32_t rest = block->m_size - placement.m_gap - size;
    // From the bottom the gap lies below and the rest above the allocation; from the top it is the reverse.
    const std::uint32_t below = fromTop ? rest : placement.m_gap;
    const std::uint32_t above = fromTop ? placement.m_gap : rest;
    char* const address = base + below;

    // Must come before the assignment below, which clears m_pFreeEntry. The record is reused for
    // the allocation and keeps its place in m_blocks.
    heap.m_free.Remove(block->m_pFreeEntry);
    *block = { heap.m_tags.FindOrAdd(tag), nullptr, address, size };
    heap.m_index.Insert(block);

    // The rest is linked last, so that it is the first free block that the next search meets.
    if (fromTop)
    {
        LinkFreeBlock(heap, block, true, address + size, above);
        LinkFreeBlock(heap, block, false, base, below);
    }
    else
    {
        LinkFreeBlock(heap, block, false, base, below);
        LinkFreeBlock(heap, block, true, address + size, above);
    }
    return address;
}

void* AllocSystem(MemHeap& heap, std::uint32_t alignment, std::uint32_t size, const char* tag)
{
    char* address = static_cast<char*>(s_pfnAlloc(size, alignment));
    // A failed call leaves no record, and Alloc reports the failure.
    if (address)
        heap.m_index.Insert(heap.m_blocks.PushFront({ heap.m_tags.FindOrAdd(tag), nullptr, address, size }));
    return address;
}

// Takes the free block next to `block` into it.
void MergeWith(MemHeap& heap, MemBlockRecord* block, MemBlockRecord* neighbour)
{
    // The neighbour may lie on either side, so the lower address counts; the two adjoin, so their
    // sizes add up. It is the record of block that survives, because FreeBlock goes on using it.
    block->m_pAddress = std::min(block->m_pAddress, neighbour->m_pAddress);
    block->m_size += neighbour->m_size;
    heap.m_free.Remove(neighbour->m_pFreeEntry);
    heap.m_blocks.Remove(neighbour);
}

void FreeBlock(MemHeap& heap, MemBlockRecord* block)
{
    // Merging on both sides at every free means that two free blocks never touch, so one step each
    // way is enough.
    MarkFree(heap, *block);
    if (MemBlockRecord* lower = heap.m_blocks.GetPrevious(block); IsFree(lower))
        MergeWith(heap, block, lower);
    if (MemBlockRecord* upper = heap.m_blocks.GetNext(block); IsFree(upper))
        MergeWith(heap, block, upper);
}

// A System heap keeps its blocks by age and not by address, so there the answer is null, which
// IsFree takes as not free.
MemBlockRecord* FindLowerNeighbour(MemHeap& heap, const void* pointer)
{
    MemBlockRecord** block = heap.m_index.Find(static_cast<const char*>(pointer));
    if (!block)
        FATAL("MemMgr GetPreviousBlockFreeSize : unable to find allocation");
    return heap.m_kind == HeapKind::Region ? heap.m_blocks.GetPrevious(*block) : nullptr;
}

void LogHeap(MemMgr::PrintFunction print, MemHeap& heap)
{
    HeapScope lock(heap);
    std::uint32_t largest = 0;
    for (const MemBlockRecord* block : heap.m_free)
        largest = std::max(largest, block->m_size);
    print(" * Heapsize   %10d\n", heap.m_size);
    print(" * Used Bytes %10d in %4d Blocks\n", heap.m_used, heap.m_index.GetCount());
    print(" * Free Bytes %10d in %4d Blocks (%d Blocks in all memory)\n", heap.m_size - heap.m_used,
          heap.m_free.GetCount(), heap.m_blocks.GetCount());
    print(" * Largest free block %10d bytes\n", largest);
    print(" *\n");

    struct Row
    {
        const char* m_pTag;
        int m_count;
        int m_bytes;
    };
    const int rowCount = heap.m_tags.GetNextFreeIndex();
    // Comes from the C runtime, so the report does not change the figures that it prints. The
    // extra row avoids a request for zero bytes.
    Row* rows = static_cast<Row*>(calloc(rowCount + 1, sizeof(Row)));
    if (!rows)
        FATAL("Error: No memmgr internal memory\n");
    for (int i = 0; i < rowCount; ++i)
        rows[i].m_pTag = heap.m_tags.GetText(i);
    for (const MemBlockRecord& block : heap.m_blocks)
        if (!IsFree(&block))
        {
            ++rows[block.m_tag].m_count;
            rows[block.m_tag].m_bytes += block.m_size;
        }
    // Sorted only after the counting, because until then a row's position is the tag index.
    std::sort(rows, rows + rowCount,
              [](const Row& a, const Row& b) { return strcmp(a.m_pTag, b.m_pTag) < 0; });
    print(" * %-50s %10s %10s\n", "TYPE", "No. Used", "Bytes");
    print(" * %-50s %10s %10s\n", "----", "--------", "-----");
    for (int i = 0; i < rowCount; ++i)
        print(" * %-50s %10d %10d\n", rows[i].m_pTag, rows[i].m_count, rows[i].m_bytes);
    print(" *\n");
    free(rows);
}
}

// A null argument selects the C runtime's function. Memory still held at the time of a change
// would go back to a different allocator, so call this before there are heaps.
void MemMgr::UseGuardedAllocations(SystemAlloc alloc, SystemFree free)
{
    s_guarded = alloc != nullptr;
    s_pfnAlloc = alloc ? alloc : _aligned_malloc;
    s_pfnFree = free ? free : _aligned_free;
}

// Forgets the heaps without releasing them, so it belongs before the first CreateHeap.
void MemMgr::Init()
{
    s_set = {};
}

void MemMgr::CreateHeap(std::uint32_t size, MemHeapId id, const char* name)
{
    // No region is reserved in this mode, so that each single allocation passes through the given
    // functions.
    if (s_guarded)
    {
        InitHeap(id, HeapKind::System, name, size, nullptr);
        return;
    }
    char* base = static_cast<char*>(_aligned_malloc(size, RegionAlignment));
    if (!base)
        FATAL("Out of Memory by %s heap %d size %d", name, id, size);
    InitHeap(id, HeapKind::Region, name, size, base);
}

// Reserves nothing; size is only the limit for the sum of the allocations.
void MemMgr::CreateBudgetHeap(std::uint32_t size, MemHeapId id, const char* name)
{
    InitHeap(id, HeapKind::System, name, size, nullptr);
}

void MemMgr::InitHeaps()
{
    Init();
    CreateHeap(0x200000, HEAP_ANIM, "ANIM HEAP");
    CreateHeap(0x40000, HEAP_FACS, "FACS HEAP");
    CreateHeap(0x10000000, HEAP_LOCATION_BIN, "LOCATION BIN HEAP");
    CreateHeap(0xC00000, HEAP_LOCATION, "LOCATION HEAP");
    CreateHeap(0x1400000, HEAP_MISSION, "MISSION HEAP");
    CreateHeap(0x200000, HEAP_MAIN1, "MAIN1 HEAP");
    CreateHeap(0x1500000, HEAP_AUDIO, "AUDIO");
    CreateBudgetHeap(0x10000000, HEAP_VRAM, "VRAM");
    CreateHeap(0xC9C0000, HEAP_MAIN, "MAIN");
    // Comes after the creation of HEAP_MAIN, the heap that this table is given for its memory.
    s_missionPermanentTags.Init("Memory::MissionHeapPermanentAllocsStringTable", HEAP_MAIN, 1024, 1024, 1024,
                                1024);
}

void MemMgr::Shutdown()
{
    for (int id = 0; id < MaxHeaps; ++id)
    {
        if (!HeapExists(id))
            continue;
        MemHeap& heap = s_heaps[id];
        // Needs the heap's mask bit and its lock, so it runs before either is taken away. For a
        // System heap it also gives back what is still allocated.
        ResetHeap(static_cast<MemHeapId>(id));
        heap.m_tags.Free();
        heap.m_blocks.Reset();
        heap.m_free.Reset();
        heap.m_index.Reset();
        // The base of a System heap is null, which _aligned_free ignores.
        _aligned_free(heap.m_pBase);
        DeleteCriticalSection(&heap.m_section);
        s_set.m_mask &= ~(1u << id);
    }
    s_missionPermanentTags = {};
}

// Running out of memory ends in FATAL and not in a null result. The alignment must be a power of
// two, or 0 for 16.
void* MemMgr::Alloc(std::size_t alignment, std::size_t size, const char* tag, MemHeapId id, bool fromTop,
                    bool bestFit)
{
    if (alignment == 0)
        alignment = 16;
    if (size == 0)
        size = 1; // an empty block would share its address with the next one

    // No limit, lock or record applies here; the heaps' own lists are set up with this id, so
    // going through a heap would make the bookkeeping depend on itself.
    if (id == HEAP_INTERNAL)
    {
        InterlockedIncrement(reinterpret_cast<volatile LONG*>(&s_set.m_internalAllocCount));
        InterlockedExchangeAdd(reinterpret_cast<volatile LONG*>(&s_set.m_internalBytes),
                               static_cast<LONG>(size));
        void* address = s_pfnAlloc(size, alignment);
        if (!address)
            FATAL("Error: No memmgr internal memory\n");
        return address;
    }

    MemHeap& heap = GetHeap(id);
    // The result has 32 bits: with a 64-bit size_t, 0x100000001 at alignment 16 becomes 0x10. The
    // check below therefore compares size itself as well.
    const std::uint32_t rounded = RoundUp(size, alignment);
    void* address = nullptr;
    std::uint32_t used;
    {
        HeapScope lock(heap);
        used = heap.m_used;
        // Compared without wrapping: a size read from a broken file may be anything.
        if (size <= heap.m_size && std::uint64_t(rounded) + used <= heap.m_size)
        {
            const auto bytes = static_cast<std::uint32_t>(size);
            address =
                heap.m_kind == HeapKind::Region
                    ? AllocBlock(heap, static_cast<std::uint32_t>(alignment), bytes, tag, fromTop, bestFit)
                    : AllocSystem(heap, static_cast<std::uint32_t>(alignment), bytes, tag);
            if (address)
            {
                // Grows by the size asked for, not by the rounded one that was checked, and Free
                // subtracts the same amount.
                heap.m_used += bytes;
                return address;
            }
        }
    }
    // The lock is released by now. Log locks one heap after another, and waiting for one while
    // holding this one could deadlock with a thread that does the same.
    const int sizeShown = static_cast<int>(size);
    if (size > heap.m_size || std::uint64_t(rounded) + used > heap.m_size)
        LogHook("Out of Memory - heap %s required %d bytes, %d bytes left from heapsize %d bytes - "
                "Description (%s)",
                heap.m_pName, sizeShown, heap.m_size - used, heap.m_size, tag);
    else
        LogHook("Out of Memory - heap %s alloc failed due to fragmentation. Trying to allocate %d bytes - "
                "Description (%s)",
                heap.m_pName, rounded, tag);
    Log(NullFunc);
    FATAL("Out of Memory by %s heap %d size %d", tag, id, sizeShown);
}

// Size 0 gives null here, whereas Alloc would hand out one byte.
void* MemMgr::AllocChecked(std::size_t size, const char* tag, MemHeapId heap, bool fromTop)
{
    return size == 0 ? nullptr : Alloc(16, size, tag, heap, fromTop);
}

void MemMgr::Free(void* pointer, MemHeapId id)
{
    if (id == HEAP_INTERNAL)
    {
        // The size is not known here, so m_internalBytes is not reduced and counts all that was
        // requested since Init.
        InterlockedIncrement(reinterpret_cast<volatile LONG*>(&s_set.m_internalFreeCount));
        s_pfnFree(pointer);
        return;
    }

    MemHeap& heap = GetHeap(id);
    HeapScope lock(heap);
    // Only the exact start of a live allocation in this heap is found; null or an address inside a
    // block ends in FATAL.
    MemBlockRecord** found = heap.m_index.Find(static_cast<const char*>(pointer));
    if (!found)
    {
        if (heap.m_kind == HeapKind::Region)
            FATAL("MemMgr Free : unable to find allocation");
        FATAL("MemMgr internal error : unable to find allocation");
    }
    MemBlockRecord* block = *found;
    // The index reads its key from the record, so the entry goes before a merge can lower the
    // address or the record is removed. m_used is likewise reduced before a merge enlarges m_size.
    heap.m_index.Remove(found);
    heap.m_used -= block->m_size;
    if (heap.m_kind == HeapKind::Region)
    {
        FreeBlock(heap, block);
        return;
    }
    s_pfnFree(pointer);
    heap.m_blocks.Remove(block);
}

bool MemMgr::HasHeap(MemHeapId id)
{
    return id == HEAP_INTERNAL || HeapExists(id);
}

std::uint32_t MemMgr::GetUsed(MemHeapId id)
{
    MemHeap& heap = GetHeap(id);
    HeapScope lock(heap);
    return heap.m_used;
}

// True is no promise that Alloc will succeed: alignment is not counted, and another thread may
// take the room once the lock is released.
bool MemMgr::HasRoom(MemHeapId id, std::uint64_t size)
{
    MemHeap& heap = GetHeap(id);
    HeapScope lock(heap);
    return size <= (heap.m_kind == HeapKind::Region ? GetLargestFreeBlock(id) : heap.m_size - heap.m_used);
}

std::uint32_t MemMgr::GetLargestFreeBlock(MemHeapId id)
{
    MemHeap& heap = GetHeap(id);
    HeapScope lock(heap);
    // Without a region there are no free blocks to compare, so the rest of the limit counts as one
    // block.
    if (heap.m_kind == HeapKind::System)
        return heap.m_size - heap.m_used;
    std::uint32_t largest = 0;
    for (const MemBlockRecord* block : heap.m_free)
        largest = std::max(largest, block->m_size);
    return largest;
}

std::uint32_t MemMgr::GetPreviousBlockFreeSize(MemHeapId id, const void* pointer)
{
    MemHeap& heap = GetHeap(id);
    HeapScope lock(heap);
    const MemBlockRecord* lower = FindLowerNeighbour(heap, pointer);
    // A gap of 16 bytes reports 0 and one of 17 reports 17. A lower neighbour that is in use or
    // does not exist also gives 0.
    return IsFree(lower) && lower->m_size >= SmallestUsefulGap ? lower->m_size : 0;
}

// Every pointer handed out by the heap becomes invalid at once, while the tag table stays.
void MemMgr::ResetHeap(MemHeapId id)
{
    MemHeap& heap = GetHeap(id);
    HeapScope lock(heap);
    // Done before the lists are reset, because the addresses are read from their records.
    if (heap.m_kind == HeapKind::System)
        for (const MemBlockRecord& block : heap.m_blocks)
            s_pfnFree(block.m_pAddress);
    heap.m_blocks.Reset();
    heap.m_free.Reset();
    heap.m_index.Reset();
    heap.m_used = 0;
    MakeWholeRegionFree(heap);
}

void MemMgr::Log(PrintFunction print)
{
    char stars[78];
    memset(stars, '*', 77);
    stars[77] = 0;
    int heapCount = 0;
    for (int id = 0; id < MaxHeaps; ++id)
        heapCount += HeapExists(id);

    print("\n/%s\n", stars);
    print(" * MemMgr Log\n");
    print(" * ----------\n");
    print(" * No. of heaps : %d\n", heapCount);
    print(" * No. Internal Allocs %5d, Bytes %10d, (Num Internal Frees %10d)\n", s_set.m_internalAllocCount,
          s_set.m_internalBytes, s_set.m_internalFreeCount);
    for (int id = 0; id < MaxHeaps; ++id)
        if (HeapExists(id))
        {
            // Shown in whole kilobytes, rounded down, so 1023 used bytes appear as 0.
            print(" * Heap %2d - %s : %i / %ikB\n", id, s_heaps[id].m_pName, s_heaps[id].m_used / 1024,
                  s_heaps[id].m_size / 1024);
            print(" * --------\n");
        }
    for (int id = 0; id < MaxHeaps; ++id)
        if (HeapExists(id))
        {
            print(" * -----------------------------------------\n");
            print(" * Heap %2d - %s\n", id, s_heaps[id].m_pName);
            print(" * -----------------------------------------\n");
            LogHeap(print, s_heaps[id]);
        }
    print(" %s/\n", stars);
}

// Stops the program at the first live allocation whose tag is not registered as permanent.
void MemMgr::CheckMissionHeapLeaks()
{
    MemHeap& heap = s_heaps[HEAP_MISSION];
    if (!HeapExists(HEAP_MISSION) || heap.m_used == 0)
        return;
    for (const MemBlockRecord& block : heap.m_blocks)
    {
        // The free test comes first, since a free block has tag -1 and no text. Tags are matched
        // by text because the two tables number theirs independently.
        if (IsFree(&block) || s_missionPermanentTags.Find(heap.m_tags.GetText(block.m_tag)) != -1)
            continue;
        Log(NullFunc);
        FATAL("\n\nSTOPPED: Memory leak.\n\n");
    }
}
