/*
 * Drives the main menu from the loading of its location until the game takes over. ShowLocation
 * resets the requests and chooses the first screen, UpdateMainMenu does the running work, and
 * LeaveLocation unloads. Much of what the menus ask for is left as a request in g_frontEndFlow,
 * such as a screen's name or a countdown, and the update takes these up in a fixed order. While
 * one of the two videos noted in s_visit is queued, screens and starts wait.
 */
#include "Game/FrontEnd.h"

#include "Base/Utils.h"
#include "Base/Windows.h"
#include "ChallengeSelect.h"
#include "ChapterSelect.h"
#include "CreditsScreen.h"
#include "Entity/EntityMgr.h"
#include "Game/AutosaveScreen.h"
#include "Game/FrontEndPointer.h"
#include "Game/Game.h"
#include "Game/GameMenus.h"
#include "Game/KeyBindings.h"
#include "Game/OnlineFlow.h"
#include "GameAudio/FEMusic.h"
#include "GameAudio/Subtitles.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/Language.h"
#include "LeaderboardScreen.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "MenuTools.h"
#include "MiniScoreboard.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "NameEntry.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrComms.h"
#include "VideoPlayer/VideoPlayer.h"
#include "VideoPlayer/VideoPlayerAudioTable.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/GfxLUT.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <utility>

FrontEndFlow g_frontEndFlow;

namespace
{
constexpr int NoVideo = -1;
constexpr int StartStep = 4; // of the countdown

// What only the steps here keep.
struct Visit
{
    // Cleared by the first choice of a screen and by SetReturnScreen, so a return from a game does
    // not bring the opening demo.
    bool m_isFirst = true;
    char m_returnScreen[FrontEndFlow::MaxName] = "";
    bool m_returnsWithAlternativeIntro = false;
    bool m_hasReturned = false; // that flag, for the screens of this visit
    bool m_creditsRequested = false;

    // No screen comes up and no game starts while one of these plays.
    int m_screenChangeVideo = NoVideo;
    int m_finalVideo = NoVideo;
} s_visit;

void SetName(char (&name)[FrontEndFlow::MaxName], const char* text)
{
    CopyText(name, text);
}

// The location is loaded just when its name, which ends in the language, differs from the present
// one. The last two steps read the active named data, so they have to come after the loading.
void LoadLocation()
{
    char name[64];
    snprintf(name, sizeof name, "frontend~frontendlocation_%s", GetCurrentLanguage());
    if (strcmp(LevelMgr::GetLocationName(), name) != 0 && !GameLoad::RequestFrontEndLocation(name))
        FATAL("The data file %s.bin is damaged. Please install the game again.", name);
    EntityMgr::Init();
    LevelMgr::CreateFrontEndEffects();
    RenderMgrComms::LoadLocationRenderInfos(LevelMgr::GetActiveNamedData());
    VideoPlayerAudioTable::Load(LevelMgr::FindActiveNamedData("CutsceneAudioLookup"));
}

const char* ChooseFirstScreen()
{
    if (std::exchange(s_visit.m_isFirst, false))
    {
        CeFrontEndMgr::ResetClock();
        const bool isAmerican = GetUserDefaultLangID() == MAKELANGID(LANG_ENGLISH, SUBLANG_ENGLISH_US);
        return isAmerican ? "FE_FIRST_DEMO_SCN_USA" : "FE_FIRST_DEMO_SCN";
    }
    s_visit.m_hasReturned = *s_visit.m_returnScreen && s_visit.m_returnsWithAlternativeIntro;
    return *s_visit.m_returnScreen ? s_visit.m_returnScreen : "FE_START_SCN";
}

void StartFinalCredits()
{
    SaveMgr::CacheSettingsData(true);
    // Sends GoOnAfterCredits to the final video instead of the extras screen.
    g_frontEndFlow.m_creditsEndTheDemo = true;
    VideoPlayer::Stop();
    CreditsScreen::Start();
}

void PlayNextVideo()
{
    // Looped, and with no id stored, so IsVideoInTheWay does not wait for its end.
    PlayCutsceneVideo(g_frontEndFlow.m_nextVideo, nullptr, false, true);
}

// "#ScreenChange;first video;next video;next screen"
void RunScreenChange()
{
    FrontEndFlow& flow = g_frontEndFlow;
    char firstVideo[FrontEndFlow::MaxName];
    const char* fields = flow.m_screenChange;
    // With "#ScreenChange;intro;loop;menu" the buffer takes the keyword and then "intro" over it,
    // while "loop" and "menu" go to the flow.
    TakeField(&fields, firstVideo); // the keyword
    TakeField(&fields, firstVideo);
    TakeField(&fields, flow.m_nextVideo);
    TakeField(&fields, flow.m_nextScreen);
    // Cleared after the last TakeField, as the fields are read from this buffer. Being empty also
    // keeps the change from running again.
    flow.m_screenChange[0] = '\0';
    s_visit.m_returnsWithAlternativeIntro = s_visit.m_hasReturned = false;

    VideoPlayer::Stop();
    PlayCutsceneVideo(firstVideo, &s_visit.m_screenChangeVideo, false, false);
    PlayNextVideo();
}

bool IsVideoInTheWay()
{
    return VideoPlayer::IsQueued(s_visit.m_screenChangeVideo) || VideoPlayer::IsQueued(s_visit.m_finalVideo);
}

// A video that lost the device begins again, and so does what lies over it.
void RestoreVideoOverlay()
{
    if (!VideoPlayer::TakeInterruption())
        return;
    // The caller has found one of the two videos queued, so if it is not the final one, it is that
    // of the screen change.
    const bool isFinal = VideoPlayer::IsQueued(s_visit.m_finalVideo);
    if (!DisplayNamedScreen(isFinal ? "CharacterHistory" : "SCR_START_EARLY", PRIORITY_MENU))
        return;
    CeFrontEndMgr::ResetClock();
    CeFrontEndMgr::DrawScreens();
}

void ShowNextScreen()
{
    FrontEndFlow& flow = g_frontEndFlow;
    // The exchange stands first so that the flag is used up even when m_hasReturned is true; the
    // other way round, || would skip it.
    const bool alternativeIntro = std::exchange(flow.m_usesAlternativeIntro, false) || s_visit.m_hasReturned;
    CeScreen* const screen = *flow.m_nextScreen ? CeFrontEndMgr::FindScreen(flow.m_nextScreen) : nullptr;
    flow.m_nextScreen[0] = '\0';
    CeFrontEndMgr::DisplayScreen(screen, PRIORITY_MENU, alternativeIntro);
}

void ContinueSavedGame()
{
    VideoPlayer::Stop();
    g_missionRequests.m_loadSave = true;
    g_gameSettings.ApplyToPlayer();
    g_frontEndFlow.m_firstLoadHint = true;
    FrontEnd::LeaveForGame();
}

void PrepareChapter(int chapter, bool challenge)
{
    // The snapshot has to come before the reset and the start below, to hold the state from before
    // the challenge.
    if (challenge)
        SaveMgr::SnapshotCache();
    else
        g_frontEndFlow.m_firstLoadHint = true;
    PersistentDataMgr::Reset();
    PersistentDataMgr::Init();
    MissionMgr::StartFromMenu(challenge, chapter);
    g_gameSettings.ApplyToPlayer();
}

// True while it goes on.
bool CountDownToStart()
{
    FrontEndFlow& flow = g_frontEndFlow;
    CloseNamedScreen("SCR_GPMM_BG");
    CloseNamedScreen("SCR_SKY");
    // RequestStart sets 1, so two calls count to 2 and 3 and return true, and the third reaches 4
    // and starts. While this is true, the caller leaves out its pages.
    if (++flow.m_startCountdown < StartStep)
        return true;
    flow.m_startCountdown = 0;
    // Chapter 0 as a story is just marked in m_startGame and not prepared here; as a challenge it
    // is prepared like the others.
    flow.m_startGame = flow.m_startChapter == 0 && !flow.m_startsChallenge;
    if (!flow.m_startGame)
        PrepareChapter(flow.m_startChapter, flow.m_startsChallenge);
    FrontEnd::LeaveForGame();
    return false;
}

void GoOnAfterCredits()
{
    FrontEndFlow& flow = g_frontEndFlow;
    if (!flow.m_creditsEndTheDemo)
    {
        // Shown at once, and again from m_nextScreen by the next update that no video holds up.
        // The flag gives that second showing the same intro.
        SetName(flow.m_nextScreen, "FE_Extras_SCN");
        flow.m_usesAlternativeIntro = true;
        DisplayNamedScreen(flow.m_nextScreen, PRIORITY_MENU, true);
        return;
    }
    FEMusic::Stop();
    const bool wasWatched =
        std::ranges::count(g_gameSettings.m_unlockedKeys, std::uint32_t(NameHash("CharacterHistory"))) > 0;
    PlayCutsceneVideo("FINALVIDEO", &s_visit.m_finalVideo, false, false);
    DisplayNamedScreen("CharacterHistory", PRIORITY_MENU);
    // Waits in m_nextScreen until the final video is no longer queued.
    SetName(flow.m_nextScreen, wasWatched ? "FE_MM_SCN" : "Thnks:MSGBOXSCN_SINGLEINPUT");
}

void UpdatePages()
{
    ChallengeSelect::Update();
    NameEntry::Update();
    LeaderboardScreen::Update();
    if (ChallengeMgr::IsLoadRequested())
        FrontEnd::LeaveForGame();

    CreditsScreen::Update();
    if (CreditsScreen::IsFinished())
    {
        CreditsScreen::Close();
        CreditsScreen::Init();
        GoOnAfterCredits();
    }

    // The start can wait here over many updates until the online flow is resolved. The flag is
    // cleared first, so that one request gives one start.
    if (g_frontEndFlow.m_challengeStartPending && OnlineFlow::IsResolved())
    {
        g_frontEndFlow.m_challengeStartPending = false;
        ChapterSelect::StartCurrent(true);
    }
}
}

void FrontEnd::RegisterMenus()
{
    // This also forgets a return screen, so SetReturnScreen has to come later.
    g_frontEndFlow = {};
    s_visit = {};
    AutosaveScreen::Init();
    ChapterSelect::Init();
    NameEntry::Init();
    FrontEndPointer::Allow(false);
    GameEventManager::Register("StartMenu", OnStartMenuEvent);
    GameEventManager::Register("PauseMenu", GameMenus::OnPauseMenu);
    GameEventManager::Register("GameMenu", GameMenus::OnGameMenu);
    GameEventManager::Register("ChallengeSelectMenu", ChallengeSelect::OnEvent);
}

void FrontEnd::ShowLocation()
{
    FrontEndFlow& flow = g_frontEndFlow;
    flow.m_leave = flow.m_quit = false;
    // A press that came while the menu was already being left is no request to this visit.
    flow.m_startCountdown = 0;
    flow.m_continuesGame = flow.m_challengeStartPending = false;
    flow.m_screenChange[0] = flow.m_nextVideo[0] = '\0';
    MissionMgr::ResetChallengeState();
    g_missionRequests.m_endOfGame = false;
    // UpdateMainMenu uses up this copy in its first run, while CreditsScreen::Start clears the
    // original.
    s_visit.m_creditsRequested = g_missionRequests.m_creditsRequested;

    LoadLocation();
    ChallengeSelect::Close();
    LeaderboardScreen::Init();
    MiniScoreboard::Init();
    CreditsScreen::Init();
    // Drops the old screen without closing it, so that the pointer displays its screen anew when
    // it is next wanted.
    FrontEndPointer::Forget();

    SetName(flow.m_nextScreen, s_visit.m_creditsRequested ? "" : ChooseFirstScreen());
    if (flow.m_characterViewer && !s_visit.m_creditsRequested)
        FEMusic::PlayAmbience();
    else
        FEMusic::LoadBank();
}

void FrontEnd::UpdateMainMenu()
{
    FrontEndFlow& flow = g_frontEndFlow;
    Game::StepClock();
    KeyBindings::Update();
    Subtitles::UpdateScreen();
    if (std::exchange(s_visit.m_creditsRequested, false))
        return StartFinalCredits();
    if (std::exchange(flow.m_scoreboardsChanged, false))
        SaveMgr::CacheCSTData(true);
    // Stands before VideoPlayer::Update and the test below, so that both already know the videos
    // of this change.
    if (*flow.m_screenChange)
        RunScreenChange();
    VideoPlayer::Update(false);

    if (IsVideoInTheWay())
        RestoreVideoOverlay();
    else
    {
        // A screen change goes before a start: the countdown and a continued game stand still as
        // long as a next screen or a next video is named.
        if (*flow.m_nextScreen || *flow.m_nextVideo)
            ShowNextScreen();
        else if (flow.m_startCountdown == 0)
        {
            if (std::exchange(flow.m_continuesGame, false))
                ContinueSavedGame();
        }
        else if (CountDownToStart())
            return;
        if (flow.m_restartsMusic)
            FEMusic::Start();
    }
    if (*flow.m_nextVideo && !VideoPlayer::IsPlaying())
        PlayNextVideo();
    UpdatePages();
}

void FrontEnd::CloseMenus()
{
    NameEntry::Cancel();
    LeaderboardScreen::Term();
    MiniScoreboard::Hide();
    CreditsScreen::Close();
}

void FrontEnd::LeaveLocation()
{
    s_visit.m_screenChangeVideo = NoVideo;
    RenderMgr::WaitUntilDrawn(); // the last frame may show what goes away here
    GfxLUT::ClearActiveLUT();    // a movie's
    LevelMgr::UnloadFrontEndLocation();
    GameLoad::CheckLocationHeaps();
    if (g_frontEndFlow.m_characterViewer)
        FEMusic::StopAmbience();
    else
        FEMusic::UnloadBank();
}

void FrontEnd::SetReturnScreen(const char* screen, bool alternativeIntro)
{
    // A null screen leaves an empty name, for which ChooseFirstScreen takes the start screen.
    SetName(s_visit.m_returnScreen, screen ? screen : "");
    s_visit.m_returnsWithAlternativeIntro = screen && alternativeIntro;
    s_visit.m_isFirst = g_frontEndFlow.m_restartsMusic = false;
}

void FrontEnd::RequestStart(int chapter, bool challenge)
{
    // 0 means that no start is under way, so the count begins at 1.
    g_frontEndFlow.m_startCountdown = 1;
    g_frontEndFlow.m_startChapter = chapter;
    g_frontEndFlow.m_startsChallenge = challenge;
}

// Sets the state and the flags but unloads nothing; that is left to LeaveLocation.
void FrontEnd::LeaveForGame()
{
    Game::SetState(GAME_PLAYING);
    g_frontEndFlow.m_leave = true;
    g_frontEndFlow.m_quit = g_frontEndFlow.m_characterViewer = false;
}
