/*
 * Shows one subtitle at a time on a front-end screen. Show and Hide only set the text and leave
 * requests; UpdateScreen carries them out, and the screen's own event then calls OnSubtitlesOn to
 * fill in text and colour. A text that isn't empty is what counts as shown, even before the screen
 * is open.
 */
#include "GameAudio/Subtitles.h"

#include "Base/Utils.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <bit>
#include <cstdint>
#include <utility>

namespace
{
constexpr char ScreenName[] = "Screen_Subtitles";
constexpr int ScreenPriority = 100;
constexpr std::uint32_t Colour = 0x4F7F7F7F; // alpha, red, green, blue

bool s_isWanted; // by the user
bool s_isScreenOpen;
bool s_showRequested;
bool s_hideRequested;
char s_text[256];
}

// s_isWanted is left alone, so the user's choice outlasts a new Init.
void Subtitles::Init()
{
    s_isScreenOpen = s_showRequested = s_hideRequested = false;
    s_text[0] = '\0';
    GameEventManager::Register("SubtitlesOn", OnSubtitlesOn);
}

void Subtitles::SetEnabled(bool enabled)
{
    s_isWanted = enabled;
}

// A subtitle already up is not replaced: Hide must come first.
void Subtitles::Show(const char* stringId)
{
    if (!s_isWanted || IsShown() || !*stringId)
        return;
    CopyText(s_text, stringId);
    s_showRequested = true;
}

void Subtitles::Hide()
{
    if (!IsShown())
        return;
    s_text[0] = '\0';
    s_hideRequested = true;
    s_showRequested = false; // it would come up empty, and stay
}

bool Subtitles::IsShown()
{
    return s_text[0] != '\0';
}

const char* Subtitles::GetText()
{
    return s_text;
}

// The screen is looked up each time: its package may go while it is open.
void Subtitles::UpdateScreen()
{
    // Closing comes before opening, so a Hide and a Show between two calls replace the old screen
    // with the new text. Without a hide request the second exchange isn't reached and the open
    // flag stays.
    if (std::exchange(s_hideRequested, false) && std::exchange(s_isScreenOpen, false))
        CeFrontEndMgr::CloseScreen(CeFrontEndMgr::FindScreen(ScreenName));
    if (std::exchange(s_showRequested, false))
    {
        CeScreen* const screen = CeFrontEndMgr::FindScreen(ScreenName);
        CeFrontEndMgr::DisplayScreen(screen, ScreenPriority);
        s_isScreenOpen = screen != nullptr;
    }
}

void Subtitles::OnSubtitlesOn(const char*, CeScreen* screen)
{
    // The bits of the colour are passed unchanged inside a float; a numeric conversion would alter
    // them.
    CeFrontEndMgr::SetScreenFloat(screen, "Colour", std::bit_cast<float>(Colour));
    CeFrontEndMgr::SetScreenString(screen, "Text", s_text, true);
    CeFrontEndMgr::SetScreenString(screen, "TextSH", s_text, true); // its shadow
}
