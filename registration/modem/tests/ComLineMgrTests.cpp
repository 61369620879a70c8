/*
 * Tests ComLineMgr on a telephone line made for the tests, where the number dialled decides how
 * the call fails. Log joins what the listener hears into one text, so that the messages and their
 * order are compared at once.
 */
#include "registration/modem/ComLineMgr.h"

#include <gtest/gtest.h>

extern bool g_hasModem; // of the telephone line of the tests

namespace
{
class Log : public ComLineMgr::Listener
{
public:
    void OnLineStatus(const std::wstring& text) override { m_text += text + L'|'; }
    void OnLineDead() override { m_text += L"dead|"; }

    std::wstring m_text;
};
}

TEST(ComLineMgr, TellsWhyACallFails)
{
    const struct
    {
        const wchar_t* number;
        const wchar_t* log;
    } cases[] = {
        { L"1", L"Dialing call.|Line is busy.|" },
        { L"2", L"RingBack.|Disconnected: No answer.|dead|" },
        { L"3", L"Special Info, probably couldn't dial number.|" },
        { L"4", L"Disconnected: LINECALLSTATE; Bad Reason.|dead|" },
        { L"5", L"Line was closed|dead|" },
        { L"6", L"" },
        { L"7", L"" },
        { L"8", L"The line is unavailable or in use.  Check Control Panels if necessary.|" },
        { L"9", L"An unknown line error has occurred 80000010|" },
    };
    for (const auto& c : cases)
    {
        Log log;
        ComLineMgr line(&log);
        const ULONGLONG start = GetTickCount64();
        EXPECT_EQ(line.Dial(c.number, LINEMAPPER), nullptr);
        // Shutdown must also work after a failed call. It comes before the comparison, so that
        // whatever it reports counts too.
        line.Shutdown();
        // The five seconds are for Dial and Shutdown together.
        EXPECT_LT(GetTickCount64() - start, 5000) << c.number;
        EXPECT_EQ(log.m_text, c.log) << c.number;
    }
}

TEST(ComLineMgr, FindsTheModems)
{
    EXPECT_EQ(ComLineMgr().EnumerateModems().m_items, std::vector<std::wstring>{ L"Test modem^1" });
    g_hasModem = false;
    // Without a modem the list is not empty: it has one entry, with -1 behind the text.
    EXPECT_EQ(ComLineMgr().EnumerateModems().m_items, std::vector<std::wstring>{ L"No Modem Available^-1" });
}
