/*
 * Hooks the test program up before main: a static initialiser adds a listener that, at the start
 * of each test, makes fatal errors throw and gives MemMgr the guarded allocator.
 */
#include "Base/Log.h"
#include "Base/MemMgr.h"
#include "tests/support/GuardedMemory.h"
#include "tests/support/TestSupport.h"

namespace
{
[[noreturn]] void ThrowFatal(const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    throw FatalError(text);
}

// Before each test, also where several share a process.
class GameSetUp : public testing::EmptyTestEventListener
{
    void OnTestStart(const testing::TestInfo&) override
    {
        FatalHook = ThrowFatal;
        MemMgr::UseGuardedAllocations(GuardedAlloc, GuardedFree);
    }
};

const bool s_added = []
{
    // The list of listeners takes ownership and deletes it.
    testing::UnitTest::GetInstance()->listeners().Append(new GameSetUp);
    return true;
}();
}
