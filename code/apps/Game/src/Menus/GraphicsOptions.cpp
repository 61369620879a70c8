/*
 * Turns the command words of the graphics screens into changes of two settings. A quality step is
 * written and applied to the renderer at once, while a mode step moves just s_shownMode and the
 * text on the page. ExitGFX hands a changed mode to the device, after which SaveGFX writes it or
 * PanicGFX goes back to s_committedMode. InitGFX has to run first, since it sets the values that
 * the others compare and step from.
 */
#include "GraphicsOptions.h"

#include "Game/AutosaveScreen.h"
#include "GameSys/EngConfigMgr.h"
#include "GameSys/GameTimer.h"
#include "MenuTools.h"
#include "RenderMgr/RenderMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <cstdio>
#include <d3d9.h>
#include <iterator>

namespace
{
constexpr const char* QualityTexts[] = { "GBP_HIGH", "GBP_MED", "GBP_LOW" };
constexpr int QualityCount = std::size(QualityTexts);

int s_quality;
int s_shownMode;
int s_committedMode; // when the page was opened
int s_requestedMode; // of the device
char s_resolutionText[64];

int ReadSetting(const char* key)
{
    int value = 0;
    EngConfigMgr::GetInt(&value, key);
    return value;
}

void WriteSetting(const char* key, int value)
{
    AutosaveScreen::Start(g_realTimeClock.m_totalSeconds);
    EngConfigMgr::SetInt(key, value);
    EngConfigMgr::Write();
}

void Open(CeScreen* screen)
{
    // The stored number becomes an index into QualityTexts, so one outside 0 to 2 is brought back
    // in.
    s_quality = std::clamp(ReadSetting("quality"), 0, QualityCount - 1);
    s_shownMode = ReadSetting("resolutionIdx");
    GraphicsOptions::RefreshScreen(screen);
    // Copied after the refresh, which has by then wrapped a stored index that lies beyond the list
    // of modes.
    s_committedMode = s_requestedMode = s_shownMode;
}

void SwitchMode(int mode, const char* nextScreen)
{
    PlayNamedMovie("CloseCastle");
    s_shownMode = s_requestedMode = mode;
    Gfx::RequestDisplayMode(mode);
    DisplayNamedScreen(nextScreen, PRIORITY_MENU);
}

void Leave(CeScreen*)
{
    if (s_shownMode != s_committedMode)
        SwitchMode(s_shownMode, "FE_ReturnToPC15Sec");
}

template<int Step>
void ChangeQuality(CeScreen* screen)
{
    // Adding the count keeps the left side from going negative: from 0 a step of -1 gives (0 - 1 +
    // 3) % 3 = 2.
    s_quality = (s_quality + Step + QualityCount) % QualityCount;
    if (s_quality != ReadSetting("quality"))
        WriteSetting("quality", s_quality);
    GraphicsOptions::RefreshScreen(screen);
    RenderMgr::ApplyQualitySettings();
}

template<int Step>
void ChangeMode(CeScreen* screen)
{
    s_shownMode += Step;
    GraphicsOptions::RefreshScreen(screen);
}

constexpr MenuCommand Commands[] = {
    { "InitGFX", Open },
    { "QualityChanged", ChangeQuality<1> },
    { "QualityChanged-", ChangeQuality<-1> },
    { "ResolutionChanged", ChangeMode<-1> }, // the largest mode is the first
    { "ResolutionChanged-", ChangeMode<1> },
    { "ExitGFX", Leave },
    { "SaveGFX", [](CeScreen*) { WriteSetting("resolutionIdx", s_requestedMode); } },
    { "PanicGFX", [](CeScreen*) { SwitchMode(s_committedMode, "FE_ReturnToPCRes1"); } },
};
}

bool GraphicsOptions::OnEvent(const char* name, CeScreen* screen)
{
    const char* const movie = GetTextAfter("PressStart:", name);
    if (!movie)
        return RunMenuCommand(Commands, name, screen);
    if (!CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie(movie)))
        PlayNamedMovie(movie, screen);
    return true;
}

void GraphicsOptions::RefreshScreen(CeScreen* screen)
{
    CeFrontEndMgr::SetScreenString(screen, "Quality", QualityTexts[s_quality], true);
    const int count = Gfx::GetDisplayModeCount();
    if (count == 0)
        return;
    // ChangeMode relies on this wrap. With five modes 5 becomes 0, and -1 becomes (-1 + 5) % 5 =
    // 4. An empty list has returned above, before it could divide by zero.
    s_shownMode = (s_shownMode % count + count) % count;
    const GfxDisplayMode& mode = Gfx::GetDisplayMode(s_shownMode);
    snprintf(s_resolutionText, sizeof s_resolutionText, "%ux%ux%d", mode.m_width, mode.m_height,
             mode.m_format == D3DFMT_R5G6B5 ? 16 : 32);
    CeFrontEndMgr::SetScreenString(screen, "Resolution", s_resolutionText, false);
}
