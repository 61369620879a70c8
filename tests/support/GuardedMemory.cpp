/*
 * Serves allocations from one reserved range of addresses, whose pages are handed out in rising
 * order and not reused, so that a freed block stays inaccessible. AllocPages commits the pages of
 * a block and leaves a reserved one behind them; GuardedAlloc moves the block up against that page
 * and fills the pages with a pattern, which GuardedFree checks before it decommits them. What
 * doesn't fit comes from _aligned_malloc, and the address tells GuardedFree which kind it has. The
 * operators new and delete at the end go through the same pair.
 */
#include "tests/support/GuardedMemory.h"

#include <cstdint>
#include <cstdio>
#include <cstring>
#include <malloc.h>
#include <new>
#include <windows.h>

namespace
{
constexpr std::size_t PageSize = 4096;
constexpr std::size_t RegionSize = 512 << 20;
constexpr int MaxLiveBlocks = 24000; // the system splits its map of the process at every block
constexpr unsigned char Fill = 0xCD;

SRWLOCK s_lock = SRWLOCK_INIT;
bool s_enabled;
char* s_region;
std::size_t s_usedPages;
int s_liveBlocks;
std::size_t s_sizes[RegionSize / PageSize]; // by a live block's first page

std::size_t GetPage(const void* pointer)
{
    return (static_cast<const char*>(pointer) - s_region) / PageSize;
}

bool IsGuarded(const void* pointer)
{
    const auto address = reinterpret_cast<std::uintptr_t>(pointer);
    const auto region = reinterpret_cast<std::uintptr_t>(s_region);
    return s_region && address >= region && address < region + RegionSize;
}

// Null when the region is full.
char* AllocPages(std::size_t size)
{
    const std::size_t pages = (size + PageSize - 1) / PageSize;
    // Greater or equal keeps a page for the guard: with 3 pages left, a block of 2 fits and one of
    // 3 doesn't.
    if (pages >= RegionSize / PageSize - s_usedPages || s_liveBlocks == MaxLiveBlocks)
        return nullptr;
    char* start = s_region + s_usedPages * PageSize;
    if (!VirtualAlloc(start, pages * PageSize, MEM_COMMIT, PAGE_READWRITE))
        return nullptr;
    s_sizes[s_usedPages] = size;
    // The extra page is never committed. A block of 5008 bytes takes 2 pages and moves this on by
    // 3.
    s_usedPages += pages + 1;
    ++s_liveBlocks;
    return start;
}

void CheckFill(const char* begin, const char* end)
{
    for (const char* at = begin; at != end; ++at)
        if (static_cast<unsigned char>(*at) != Fill)
        {
            fprintf(stderr, "The byte at %p, outside the block that is being freed, was written\n", at);
            __builtin_trap();
        }
}
}

void* GuardedAlloc(std::size_t size, std::size_t alignment)
{
    if (size == 0)
        size = 1;
    if (s_enabled && alignment <= PageSize && size < RegionSize)
    {
        AcquireSRWLockExclusive(&s_lock);
        char* start = AllocPages(size);
        ReleaseSRWLockExclusive(&s_lock);
        if (start)
        {
            const std::size_t whole = (size + PageSize - 1) / PageSize * PageSize;
            memset(start, Fill, whole);
            // Rounds down to the alignment. At 16, a block of 5008 bytes starts at 3184 of 8192
            // and ends exactly at the guard; one of 10 starts at 4080 of 4096 and leaves 6 filled
            // bytes behind it.
            return start + ((whole - size) & ~(alignment - 1));
        }
    }
    return _aligned_malloc(size, alignment);
}

void GuardedFree(void* pointer)
{
    if (!IsGuarded(pointer))
    {
        // Null comes here too, and _aligned_free ignores it.
        _aligned_free(pointer);
        return;
    }
    char* block = static_cast<char*>(pointer);
    // A block that was freed before has no committed pages, so this read faults; volatile keeps
    // the compiler from dropping it.
    const volatile char freedTwice = *block; // stops here
    static_cast<void>(freedTwice);

    // The padding before a block is shorter than a page, so the block's own address lies in its
    // first page, where the size was stored.
    const std::size_t page = GetPage(block);
    const std::size_t size = s_sizes[page];
    char* start = s_region + page * PageSize;
    const std::size_t whole = (size + PageSize - 1) / PageSize * PageSize;
    CheckFill(start, block);
    CheckFill(block + size, start + whole);
    AcquireSRWLockExclusive(&s_lock);
    VirtualFree(start, whole, MEM_DECOMMIT);
    --s_liveBlocks;
    ReleaseSRWLockExclusive(&s_lock);
}

void EnableGuardedMemory(bool enable)
{
    // The region stays when guarding is turned off, since blocks from it may still have to be
    // freed.
    if (!s_region)
        s_region = static_cast<char*>(VirtualAlloc(nullptr, RegionSize, MEM_RESERVE, PAGE_NOACCESS));
    s_enabled = enable && s_region;
}

// The forms that are not here end up in these.

void* operator new(std::size_t size, std::align_val_t alignment)
{
    if (void* block = GuardedAlloc(size, static_cast<std::size_t>(alignment)))
        return block;
    throw std::bad_alloc();
}

void* operator new(std::size_t size)
{
    return operator new(size, std::align_val_t(__STDCPP_DEFAULT_NEW_ALIGNMENT__));
}

void operator delete(void* pointer) noexcept
{
    GuardedFree(pointer);
}

void operator delete(void* pointer, std::size_t) noexcept
{
    GuardedFree(pointer);
}

void operator delete(void* pointer, std::align_val_t) noexcept
{
    GuardedFree(pointer);
}

void operator delete(void* pointer, std::size_t, std::align_val_t) noexcept
{
    GuardedFree(pointer);
}
