/*
 * Prints two pages on a test printer and looks into the output. The printer's dialog is answered
 * from a list, first with Cancel and then with OK.
 */
#include "appkit/Printing.h"
#include "tests/support/MessageBoxAnswers.h"
#include "tests/support/TestPrinter.h"

TEST(Printer, PrintsPagesOnceItIsChosen)
{
    const TestPrinter testPrinter;
    MessageBoxAnswers answers({ IDCANCEL, IDOK });
    Printer printer;
    const auto draw = [](HDC context, int page)
    { Rectangle(context, 100 * page, 100, 100 * page + 50, 200); };
    EXPECT_FALSE(printer.Choose(nullptr));
    // A cancelled choice leaves no device context, so printing is refused before any page is
    // drawn.
    EXPECT_FALSE(printer.Print(L"nothing", 1, draw));
    ASSERT_TRUE(printer.Choose(nullptr));
    ASSERT_TRUE(printer.Print(L"Two pages", 2, draw));

    const std::string printed = testPrinter.Printed();
    EXPECT_NE(printed.find("%%Title: Two pages"), printed.npos);
    EXPECT_NE(printed.find("%%Pages: 2"), printed.npos);
}
