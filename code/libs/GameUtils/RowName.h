#pragma once

#include <cstdio>

// The name of a screen's variable, movie or text that holds a number, for the length of a call:
//
//     CeFrontEndMgr::SetScreenBool(screen, RowName("Enabled%d", row), true);
struct RowName
{
    char m_text[32];

    RowName(const char* format, int row) { snprintf(m_text, sizeof m_text, format, row); }
    operator const char*() const { return m_text; }
};
