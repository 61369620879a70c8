/*
 * Rolls the credits as a window of 14 rows over texts that are read line by line. Start ties the
 * rows to the screen's variables and rewinds the scrolling movie, and Update gives that movie a
 * fixed step. The event "0" calls NextLine, which moves the rows up and puts the next line at the
 * bottom. Running out of pages, "Back" or a missing screen marks the credits as finished. Their
 * owner then calls Close, and Init before another roll, as Close keeps the page count.
 */
#include "CreditsScreen.h"

#include "Audio/AudioManager.h"
#include "Base/Names.h"
#include "Game/FrontEndPointer.h"
#include "GameUtils/RowName.h"
#include "MenuTools.h"
#include "MissionMgr/MissionMgr.h"
#include "ceFrontEnd/BmpFontMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <cstdio>
#include <cwchar>
#include <string_view>
#include <utility>

namespace
{
constexpr int RowCount = 14;
constexpr int PageCount = 10;
constexpr int LastFetch = 20; // after the pages, each brings an empty row
constexpr float SecondsAFrame = 1.0f / 26;

enum Column
{
    COLUMN_HEADING,
    COLUMN_PLAIN,
    COLUMN_SUBHEADING,
    COLUMN_ROLE,
    COLUMN_NAME,
    COLUMN_COUNT,
};

struct Row
{
    static constexpr int MaxLength = 99;

    // Set copies at most 99 characters and no terminator, so the hundredth stays zero and ends the
    // text.
    wchar_t m_columns[COLUMN_COUNT][MaxLength + 1];

    // Of a column that is still all zeros.
    void Set(Column column, std::wstring_view text) { text.copy(m_columns[column], MaxLength); }
};

struct Credits
{
    CeScreen* m_pScreen;
    Row m_rows[RowCount];       // the screen shows them from here
    const wchar_t* m_pNextLine; // null: on the next page
    int m_fetches;
    bool m_isRolling;
    bool m_isFinished;
} s_credits;

void ShowRows(bool shown)
{
    for (int row = 0; row < RowCount; ++row)
        for (int column = 0; column < COLUMN_COUNT; ++column)
        {
            char name[16];
            // The names run from "1a" to "14e".
            snprintf(name, sizeof name, "%d%c", row + 1, 'a' + column);
            CeFrontEndMgr::SetScreenWideString(s_credits.m_pScreen, name,
                                               shown ? s_credits.m_rows[row].m_columns[column] : L"");
        }
}

CePlayingMovie* FindScrolling()
{
    CePlayingMovie* const playing =
        CeFrontEndMgr::FindPlayingMovie(CeFrontEndMgr::FindMovie("Credits_ScrollUp"));
    return playing && !playing->HasEnded() ? playing : nullptr;
}

void Finish()
{
    s_credits.m_isFinished = true;
    FrontEndPointer::Allow(true);
}

const wchar_t* FetchPage()
{
    // Fetches 1 to 10 bring the pages and 11 to 20 an empty row each, which lets the last lines
    // move up; the 21st finishes. A page without a text counts as one empty row.
    const int page = ++s_credits.m_fetches;
    if (page > LastFetch)
        Finish();
    const wchar_t* const text =
        page <= PageCount ? BmpFontMgr::GetText(NameHash(RowName("CREDITS_%d", page))) : nullptr;
    return text ? text : L"";
}

std::wstring_view TakeLine()
{
    const wchar_t* const line = s_credits.m_pNextLine ? s_credits.m_pNextLine : FetchPage();
    const std::size_t length = wcscspn(line, L"\n");
    // From "a\nb" the first call takes "a" and leaves "b". The second finds no line break and
    // leaves null, so the third fetches a page.
    s_credits.m_pNextLine = line[length] ? line + length + 1 : nullptr;
    return { line, length };
}

Row SortIntoColumns(std::wstring_view line)
{
    // The longer mark is tested first, as "**" also starts with "*".
    const std::size_t stars = line.starts_with(L"**") ? 2 : line.starts_with(L'*') ? 1 : 0;
    line.remove_prefix(stars);
    // "~Sound~Team" divides at 6: the role is the 5 characters from 1, and the name starts at 7.
    // Without a second mark the whole line goes into one column, its first mark included.
    const std::size_t divide =
        line.starts_with(L'-') || line.starts_with(L'~') ? line.find(line[0], 1) : line.npos;

    Row row = {};
    if (divide == line.npos)
        row.Set(stars == 2 ? COLUMN_HEADING : stars == 1 ? COLUMN_SUBHEADING : COLUMN_PLAIN, line);
    else
    {
        row.Set(COLUMN_ROLE, line.substr(1, divide - 1));
        row.Set(COLUMN_NAME, line.substr(divide + 1));
    }
    return row;
}
}

void CreditsScreen::Init()
{
    s_credits = {};
    GameEventManager::Register("CreditsScreen", OnEvent);
}

void CreditsScreen::Start()
{
    // Not left to the screen: one that does not say so would bring them after every game.
    g_missionRequests.m_creditsRequested = false;
    s_credits.m_isRolling = true;
    s_credits.m_pScreen = DisplayNamedScreen("Credits_SCN", PRIORITY_MENU);
    if (CePlayingMovie* const scrolling = FindScrolling())
    {
        scrolling->m_state = CE_SEEKING;
        scrolling->m_time = scrolling->m_seekOffset = 0;
    }
    AudioManager::PostEventByName("MuteFE_SFX");
    ShowRows(true);
    FrontEndPointer::Allow(false);
    // Comes after Allow(false), since Finish gives the pointer back.
    if (!s_credits.m_pScreen)
        Finish();
}

void CreditsScreen::SetScreen(CeScreen* screen)
{
    s_credits.m_pScreen = screen;
}

void CreditsScreen::Update()
{
    if (CePlayingMovie* const scrolling = s_credits.m_isRolling ? FindScrolling() : nullptr)
        scrolling->m_seekOffset = SecondsAFrame;
}

bool CreditsScreen::IsFinished()
{
    return s_credits.m_isFinished;
}

void CreditsScreen::Close()
{
    // Has to come before the screen is let go, as ShowRows writes to it.
    ShowRows(false);
    CeFrontEndMgr::CloseScreen(std::exchange(s_credits.m_pScreen, nullptr));
    AudioManager::PostEventByName("UnMuteFE_SFX");
    s_credits.m_isRolling = s_credits.m_isFinished = false;
}

void CreditsScreen::OnEvent(const char* data, CeScreen* screen)
{
    constexpr MenuCommand Commands[] = {
        { "0", [](CeScreen*) { NextLine(); } },
        { "Back", [](CeScreen*) { Finish(); } },
    };
    RunMenuCommand(Commands, data, screen);
}

void CreditsScreen::NextLine()
{
    std::shift_left(s_credits.m_rows, s_credits.m_rows + RowCount, 1);
    s_credits.m_rows[RowCount - 1] = SortIntoColumns(TakeLine());
}
