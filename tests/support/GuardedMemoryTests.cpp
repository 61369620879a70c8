/*
 * Asks the system for the state of pages, without touching them, to show that blocks from operator
 * new and from MemMgr end at an inaccessible page and are gone once freed.
 */
#include "Base/MemMgr.h"
#include "Base/Windows.h"
#include "tests/support/TestSupport.h"

static bool IsAccessible(const void* address)
{
    MEMORY_BASIC_INFORMATION info;
    return VirtualQuery(address, &info, sizeof info) && info.State == MEM_COMMIT;
}

TEST(GuardedMemory, StopsOverrunsAndUsesAfterFree)
{
    MemMgr::Init();
    MemMgr::CreateHeap(10000, HEAP_MAIN, "MAIN");
    // Multiples of 16, so that no padding lies between block and guard: less than a page, exactly
    // one, and more than one.
    for (int size : { 16, 4096, 5008 })
    {
        char* blocks[] = { static_cast<char*>(::operator new(size)),
                           static_cast<char*>(MemMgr::Alloc(16, size, "test", HEAP_MAIN)) };
        for (char* block : blocks)
        {
            EXPECT_TRUE(IsAccessible(block) && IsAccessible(block + size - 1));
            EXPECT_FALSE(IsAccessible(block + size));
        }
        ::operator delete(blocks[0]);
        MemMgr::Free(blocks[1], HEAP_MAIN);
        for (char* block : blocks)
            EXPECT_FALSE(IsAccessible(block));
    }
    MemMgr::Shutdown();
}
