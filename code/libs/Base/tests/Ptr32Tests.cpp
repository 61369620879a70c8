/*
 * Checks that addresses in a 64-bit process survive being stored in a Ptr32. The first test
 * samples both ends of the game's heaps, static data, a function, a large allocation and thread
 * stacks. The second expects a stop for an address that needs more than 32 bits.
 */
#include "Base/MemMgr.h"
#include "Base/Ptr32.h"
#include "Base/SysMgr.h"
#include "tests/support/TestSupport.h"

#include <memory>

static_assert(sizeof(void*) == 8, "these tests are about the 64-bit build");

static int s_static;

static DWORD WINAPI CheckThreadStack(void* argument)
{
    // The address of a local variable tells where the stack lies; the answer goes back through the
    // argument.
    int local;
    *static_cast<bool*>(argument) = reinterpret_cast<std::uintptr_t>(&local) >> 32 == 0;
    return 0;
}

// The game's own heaps, at their full size, beside what a process of ours holds anyway.
TEST(Ptr32, HoldsEveryAddressOfTheProgram)
{
    MemMgr::UseGuardedAllocations(nullptr, nullptr);
    SysMgr::Init();
    MemMgr::InitHeaps();
    for (int heap : { -1, 0, 1, 3, 4, 5, 6, 7, 8, 9 })
    {
        const MemHeapId id = static_cast<MemHeapId>(heap);
        void* bottom = MemMgr::Alloc(16, 1000, "test", id);
        // One block from each end of the heap, so that its whole span is covered and not just its
        // start.
        void* top = MemMgr::Alloc(16, 1000, "test", id, true);
        EXPECT_EQ(Ptr32<void>(bottom).Get(), bottom);
        EXPECT_EQ(Ptr32<void>(top).Get(), top);
        MemMgr::Free(bottom, id);
        MemMgr::Free(top, id);
    }

    EXPECT_EQ(Ptr32<int>(&s_static).Get(), &s_static);
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(&CheckThreadStack) >> 32, 0u);
    const auto object = std::make_unique<char[]>(64 << 20);
    EXPECT_EQ(Ptr32<char>(object.get()).Get(), object.get());

    bool low[8] = {};
    for (bool& result : low)
    {
        SysThread* thread = SysMgr::StartThread(CheckThreadStack, &result, 1000, 65536, "test");
        // The thread writes to the result, so it must have finished before the value is read.
        WaitForSingleObject(thread->m_handle, INFINITE);
        EXPECT_TRUE(result);
    }
    SysMgr::Shutdown();
    MemMgr::Shutdown();
}

TEST(Ptr32, StopsAtAnAddressThatDoesNotFit)
{
    const auto high = reinterpret_cast<char*>(std::uintptr_t(0x123456789));
    // With parentheses instead of braces, this would as a statement declare a variable named high
    // and convert nothing.
    EXPECT_FATAL(Ptr32<char>{ high }, "Address 0000000123456789 does not fit a stored pointer\n");
}
