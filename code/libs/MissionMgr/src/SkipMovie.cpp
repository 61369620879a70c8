#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "MissionLocal.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstring>

namespace
{
constexpr char SkipScreen[] = "ScreenSkipMovie";
constexpr int SkipScreenPriority = 10;

// From SKIP_ASKED on it counts calls, which gives the screens time to close.
enum SkipState
{
    SKIP_FORBIDDEN = 0,
    SKIP_OFFERED = 1,
    SKIP_ASKED = 2,
    SKIP_NOW = 10,
};

int s_skipState;
std::int32_t s_lastVideo; // the hash of its name

void WithdrawOffer()
{
    s_skipState = SKIP_FORBIDDEN;
    CeFrontEndMgr::CloseScreen(CeFrontEndMgr::FindScreen(SkipScreen));
}
}

void MissionMgr::OnVideoStarted(const char* name)
{
    const std::int32_t video = NameHash(name);
    const bool isLogo = _strnicmp(name, "logo", 4) == 0;
    const bool maySkip = !isLogo && (video == s_lastVideo || g_gameSettings.AddUnlockedKey(video));
    if (s_skipState == SKIP_OFFERED && !maySkip)
        WithdrawOffer();
    s_skipState = maySkip ? SKIP_OFFERED : SKIP_FORBIDDEN;
    s_lastVideo = video;
    if (CeScreen* screen = maySkip ? CeFrontEndMgr::FindScreen(SkipScreen) : nullptr)
        CeFrontEndMgr::DisplayScreen(screen, SkipScreenPriority);
}

void MissionMgr::UpdateSkipMovie()
{
    if (s_skipState == SKIP_OFFERED && !VideoPlayer::IsPlaying())
        WithdrawOffer();
    if (s_skipState == SKIP_OFFERED && Input::IsActionPressed(ACTION_SKIP_VIDEO))
    {
        s_skipState = SKIP_ASKED;
        ForgetIntroScreen();
        for (const char* name : { SkipScreen, "Intro_CS01", "CharacterHistory" })
            if (CeScreen* screen = CeFrontEndMgr::FindScreen(name))
                CeFrontEndMgr::CloseScreen(screen);
    }
    if (s_skipState >= SKIP_ASKED && s_skipState < SKIP_NOW)
        ++s_skipState;
    if (s_skipState == SKIP_NOW && VideoPlayer::IsPlaying())
        VideoPlayer::Stop();
}
