// Installs the tests' printer for good. What is printed gets into "printed.ps" in the folder of the program.

#include "tests/support/TestPrinter.h"

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    new TestPrinter; // its end would remove the printer
    return testing::UnitTest::GetInstance()->ad_hoc_test_result().Failed();
}
