// The words by which the screens of the front end call the game.
#include "Base/Utils.h"
#include "Base/Windows.h"
#include "ChallengeSelect.h"
#include "ChapterSelect.h"
#include "CreditsScreen.h"
#include "Game/AppStateStack.h"
#include "Game/AppStates.h"
#include "Game/FrontEnd.h"
#include "Game/FrontEndPointer.h"
#include "Game/Game.h"
#include "Game/OnlineFlow.h"
#include "GameAudio/FEMusic.h"
#include "GameSys/Input.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/ItemList.h"
#include "GraphicsOptions.h"
#include "LevelMgr/SaveMgr.h"
#include "MenuTools.h"
#include "MiniScoreboard.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "VideoPlayer/VideoPlayer.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <cstdio>
#include <cstring>
#include <shellapi.h>

namespace
{
// The question comes up only if there is a save that a new game could replace; otherwise the
// difficulties are shown directly. While SaveMgr is busy it is not asked for a save, and the
// difficulties are shown as well.
void AskBeforeOverwriting(const char* question, const char* difficulties)
{
    DisplayNamedScreen(!SaveMgr::IsBusy() && SaveMgr::HasSave() ? question : difficulties, PRIORITY_PAGE);
}

// The device used last decides between the page for the pad and the one for the keyboard.
void ShowHelp(CeScreen*)
{
    const bool usesPad = Input::GetLastDevice() == InputDevice::Pad;
    DisplayNamedScreen(usesPad ? "Controller:FE_CC_SCN_PC_CONT" : "FE_HelpKey_SCN", PRIORITY_MENU);
}

void ReturnFromChallenge(CeScreen*)
{
    ChapterSelect::ShowCurrent();
    OnlineFlow::RefreshOnlineState();
    g_frontEndFlow.m_restartsMusic = true;
}

void ShowBestTimes(CeScreen* screen)
{
    MiniScoreboard::Show(screen, ChapterSelect::GetCurrent());
}

void ShowChallengeStart(CeScreen* screen)
{
    // Static, so the texts filled in below remain in place after this function has returned.
    static ChallengeInfoTexts s_texts;
    CeFrontEndMgr::SetScreenBool(screen, "WII", true);
    OnlineFlow::RefreshOnlineState();
    // The chapter is passed one higher here than to MiniScoreboard, which counts from 0: for the
    // first chapter this call gets 1 and ShowBestTimes passes 0.
    MissionMgr::FillChallengeInfoScreen(&s_texts, screen, ChapterSelect::GetCurrent() + 1);
    ShowBestTimes(screen);
}

void EnterCharacterViewer(CeScreen*)
{
    MissionMgr::RequestMission("fe_charselect", "qv2/locations/fe_charselect/missions/fe_charselect", false);
    FrontEnd::LeaveForGame();
    g_frontEndFlow.m_characterViewer = true;
}

void SignIn(CeScreen*)
{
    // The next screen is named and the next video emptied before the current video stops, so that
    // whatever follows the stop finds both already set.
    strcpy(g_frontEndFlow.m_nextScreen, "FE_MM_SCN");
    g_frontEndFlow.m_nextVideo[0] = '\0';
    VideoPlayer::Stop();
    AppStateStack::Push(AppStates::ResetActivePad);
    FrontEndPointer::Allow(true);
}

// Only hands over the screen and withdraws the request that led to it; the credits themselves
// begin with StartCredits, which has an event of its own.
void AdoptCreditsScreen(CeScreen* screen)
{
    g_missionRequests.m_creditsRequested = false;
    CreditsScreen::SetScreen(screen);
}

void StartCredits(CeScreen*)
{
    g_frontEndFlow.m_creditsEndTheDemo = false;
    VideoPlayer::Stop();
    CreditsScreen::Start();
}

void UseGameTimer(CeScreen*)
{
    // There may be no movie playing, in which case the event has no effect.
    if (CePlayingMovie* const playing = CeFrontEndMgr::GetCurrentPlayingMovie())
        playing->m_usesSuppliedTime = true;
}

void FillMainMenu(CeScreen* screen)
{
    CeFrontEndMgr::SetScreenBool(screen, "QUIT", true);
    CeFrontEndMgr::SetScreenBool(screen, "CONTINUE", SaveMgr::HasSave());
    g_frontEndFlow.m_restartsMusic = true;
}

void FillDifficulties(CeScreen* screen)
{
    // Hard is offered only while the stored progress is the hash of "credits"; progress is
    // compared as a hash, not as text.
    CeFrontEndMgr::SetScreenBool(screen, "HardBool", g_gameSettings.m_storyProgress == NameHash("credits"));
}

// Quitting is leaving the front end with a second flag set. The flag of the character viewer is
// cleared so that an earlier EnterCharacterViewer does not still count for this departure.
void Quit(CeScreen*)
{
    g_frontEndFlow.m_leave = g_frontEndFlow.m_quit = true;
    g_frontEndFlow.m_characterViewer = false;
}

void RestartMusic(CeScreen*)
{
    FEMusic::Stop();
    FEMusic::Start();
}

// The names have to match what the screens send letter for letter, spellings such as "Challange"
// included. Functions that take just the screen are entered directly; a lambda adapts those that
// need a fixed argument or no screen. Pairs that share one function differ only in that argument:
// "ChangeSpeakerMode" steps forwards and "ChangeSpeakerMode-" backwards.
constexpr MenuCommand Commands[] = {
    { "CheckSignin", SignIn },
    { "ContinueGameCheck", FillMainMenu },
    { "LastCheckPoint", [](CeScreen*) { g_frontEndFlow.m_continuesGame = true; } },
    { "NewGame", [](CeScreen*) { AskBeforeOverwriting("FE_MB:MSGBOXSCN", "FE_DIF_SCN"); } },
    { "DifficultyScreenOn", FillDifficulties },
    { "Quit", Quit },

    { "ChapterSelectInit", [](CeScreen* screen) { ChapterSelect::OpenStory(screen, false); } },
    { "ChapterSelectInitALT", [](CeScreen* screen) { ChapterSelect::OpenStory(screen, true); } },
    { "ChapterSelectExit", [](CeScreen*) { ChapterSelect::Exit(); } },
    { "ListSelectExit", [](CeScreen*) { CommonList::Reset(); } },
    { "StartDemo1", [](CeScreen*) { ChapterSelect::SetCurrent(0); } },
    { "StartDemo2", [](CeScreen*) { ChapterSelect::SetCurrent(1); } },
    { "NewChapter", [](CeScreen*) { AskBeforeOverwriting("ChpDiff_MB:MSGBOXSCN", "ChpDiff:FE_DIF_SCN"); } },
    { "StartChapterGame_Help", ShowHelp },
    { "StartChapterGame", [](CeScreen*) { ChapterSelect::StartCurrent(false); } },

    { "ChallangeChapterSelectInit", [](CeScreen* screen) { ChapterSelect::OpenChallenges(screen, false); } },
    { "ChallangeChapterSelectInitALT",
      [](CeScreen* screen) { ChapterSelect::OpenChallenges(screen, true); } },
    { "ChallangeTypeSelectInit", LeaderboardSelect::Open },
    { "ShowStartChallenge", ShowChallengeStart },
    { "StartChallengeSpeed", [](CeScreen*) { ChapterSelect::StartCurrent(true); } },
    { "StartChallengeSentrel", [](CeScreen*) { g_frontEndFlow.m_challengeStartPending = true; } },
    { "ReturnFromChallenge", ReturnFromChallenge },
    { "ChallengeSelectScreen", ChallengeSelect::Open },
    { "ChallengeSelectScreenDone", [](CeScreen*) { ChallengeSelect::Close(); } },
    { "SmallLeaderBoardOn", ShowBestTimes },
    { "SmallLeaderBoardOff", [](CeScreen*) { MiniScoreboard::Hide(); } },

    { "ShowController", [](CeScreen*) { DisplayNamedScreen("FE_CC_SCN", PRIORITY_PAGE); } },
    { "SetScreenData", Game::WriteOptionsToScreen },
    { "RefreshOptions", Game::ReadOptionsFromScreen },
    { "SaveGameSetting", [](CeScreen*) { g_gameSettings.ApplyAndSave(); } },
    { "ChangeSpeakerMode", [](CeScreen* screen) { Game::CycleSpeakerMode(screen, false); } },
    { "ChangeSpeakerMode-", [](CeScreen* screen) { Game::CycleSpeakerMode(screen, true); } },

    { "CharacterViewerEnter", EnterCharacterViewer },
    { "CreditsOn", StartCredits },
    { "CreditsOnInit", AdoptCreditsScreen },

    { "UseAlternativeDisplay", [](CeScreen*) { g_frontEndFlow.m_usesAlternativeIntro = true; } },
    { "UseGameTimer", UseGameTimer },
    { "ShowPointer", [](CeScreen*) { FrontEndPointer::Allow(true); } },
    { "HidePointer", [](CeScreen*) { FrontEndPointer::Allow(false); } },
    { "RestartFEAudio", RestartMusic },
};

// Only 1 and 2 are passed on as they are; another number, such as 7, becomes 0. Text that does not
// begin with a number leaves the difficulty unchanged.
void SetDifficulty(const char* number)
{
    if (int difficulty; sscanf(number, "%d", &difficulty) == 1)
        g_gameSettings.SetDifficulty(difficulty == 1 || difficulty == 2 ? difficulty : 0);
}

// Handles names that carry their argument in the same text. The tests run from top to bottom and
// the first that fits ends the search, so their order matters: "StartNewGame" is accepted anywhere
// in the name and would win over the tests below it. "LINK:" has to stand at the start, in
// capitals or not. For "#ScreenChange" the whole name is stored, not just the part behind the
// word.
void RunCommandWithArgument(const char* name, CeScreen* screen)
{
    constexpr char Link[] = "LINK:";
    if (const char* const movie = GetTextAfter("CheckUnlock:", name))
        ChapterSelect::PlayIfUnlocked(movie, screen);
    else if (_strnicmp(name, Link, strlen(Link)) == 0)
        FrontEnd::OpenUrl(name + strlen(Link));
    else if (strstr(name, "StartNewGame"))
        FrontEnd::RequestStart(0, false);
    else if (GetTextAfter("#ScreenChange", name))
        CopyText(g_frontEndFlow.m_screenChange, name);
    else if (const char* const pattern = GetTextAfter("SelectLayer:", name))
        ChapterSelect::SelectLastLayer(pattern, screen);
    else if (const char* const number = GetTextAfter("SetDifficulty", name))
        SetDifficulty(number);
}
}

// Offers the event to the graphics options first, then to the table of fixed names, and last to
// the commands with an argument. The first two report whether they took the event, which ends the
// search. A null name is ignored.
void FrontEnd::OnStartMenuEvent(const char* name, CeScreen* screen)
{
    if (name && !GraphicsOptions::OnEvent(name, screen) && !RunMenuCommand(Commands, name, screen))
        RunCommandWithArgument(name, screen);
}

void FrontEnd::OpenUrl(const char* url)
{
    char parameters[1024];
    // snprintf returns the length the full text would need, without its terminating zero, so 1024
    // or more means that it was cut off. The fixed part takes 28 characters, which leaves room for
    // a link of 995; a longer one is logged and not opened. std::ssize keeps the comparison
    // signed.
    if (snprintf(parameters, sizeof parameters, "url.dll,FileProtocolHandler %s", url) >=
        std::ssize(parameters))
        return LogHook("The link \"%.60s...\" is too long\n", url);
    // rundll32 passes the link on to the program that Windows has registered for it, and the game
    // does not wait for that program.
    ShellExecuteA(nullptr, "open", "rundll32.exe", parameters, nullptr, SW_SHOWDEFAULT);
}
