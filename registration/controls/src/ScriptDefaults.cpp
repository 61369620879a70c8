/*
 * Holds the script's default colours in one global object that controls can read while they are
 * built.
 */
#include "registration/controls/ScriptDefaults.h"

ScriptDefaults g_scriptDefaults;

namespace
{
std::optional<COLORREF> ColourOrNone(int red, int green, int blue)
{
    // All three must be -1 to mean no colour; -1, 0, 0 still yields one.
    if (red == -1 && green == -1 && blue == -1)
        return std::nullopt;
    return RGB(red, green, blue);
}
}

void ScriptDefaults::SetFontColour(int red, int green, int blue)
{
    // Unlike the two below, this one cannot be unset.
    m_fontColour = RGB(red, green, blue);
}

void ScriptDefaults::SetPageColour(int red, int green, int blue)
{
    m_pageColour = ColourOrNone(red, green, blue);
}

void ScriptDefaults::SetSharedColour(int red, int green, int blue)
{
    m_sharedColour = ColourOrNone(red, green, blue);
}
