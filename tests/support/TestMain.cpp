#include "tests/support/GuardedMemory.h"
#include "tests/support/TestSupport.h"

#include <string>
#include <windows.h>

// Without a window manager, as on the tests' display, Wine would wait two seconds for each window that
// closes.
static void DrawOwnWindowFrames()
{
    char program[MAX_PATH];
    GetModuleFileNameA(nullptr, program, MAX_PATH);
    const std::string name = strrchr(program, '\\') + 1;
    RegSetKeyValueA(HKEY_CURRENT_USER, ("Software\\Wine\\AppDefaults\\" + name + "\\X11 Driver").c_str(),
                    "Managed", REG_SZ, "N", 2);
}

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    DrawOwnWindowFrames();
    EnableGuardedMemory(true);
    return RUN_ALL_TESTS();
}
