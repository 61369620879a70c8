/*
 * Turns guarded memory on, then runs the tests.
 */
#include "tests/support/GuardedMemory.h"
#include "tests/support/TestSupport.h"

int main(int argc, char** argv)
{
    testing::InitGoogleTest(&argc, argv);
    EnableGuardedMemory(true);
    return RUN_ALL_TESTS();
}
