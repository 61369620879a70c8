/*
 * Keeps the scoreboards of the challenges and the state of their menus, and rates finished times
 * in stars. StartChallenge merely leaves a request; LoadChallenge later carries it out and clears
 * it. A board has the same index as its record in g_challenges, and the menu slots run through
 * that index too. Texts and rows for the screens live in static storage here, so they are
 * rewritten in place and the next fill replaces them. Init puts NoScore into the boards, so it has
 * to come before they are read.
 */
#include "MissionMgr/ChallengeMgr.h"

#include "Base/Utils.h"
#include "Game/Game.h"
#include "GameUtils/RaceTime.h"
#include "GameUtils/StaticTables.h"
#include "MissionLocal.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <algorithm>
#include <charconv>
#include <string_view>

namespace
{
constexpr int MaxStars = 3;
// In seconds, for three stars, two and one. They are the even rows; the odd ones are all alike.
constexpr float ChapterLimits[][MaxStars] = {
    { 450, 570, 690 }, { 420, 540, 720 }, { 150, 240, 360 }, { 630, 750, 900 },
    { 320, 420, 570 }, { 160, 240, 360 }, { 160, 210, 360 }, { 500, 570, 720 },
    { 50, 180, 300 },  { 120, 210, 360 }, { 380, 460, 570 }, { 160, 210, 360 },
};
constexpr float OddRowLimits[MaxStars] = { 240, 360, 480 };
// Twelve chapters make 24 rows, 0 to 23.
constexpr int LimitRows = 2 * std::size(ChapterLimits);

constexpr const char* PlayScreens[] = { "C1:FE_CHAL_PLAY_SCN", "C2:FE_CHAL_PLAY_SCN", "C3:FE_CHAL_PLAY_SCN",
                                        "C4:FE_CHAL_PLAY_SCN" };
constexpr int PlayScreenCount = std::size(PlayScreens);
constexpr int SlotsPerScreen = 5;
constexpr MissionEventEntry KinectEvents[] = { { "KinectMission", ChallengeMgr::OnKinectMissionEvent } };

struct KinectMenu
{
    bool m_secondPage = false;
    bool m_twoPlayers = false;
    bool m_enabled = true;
};

Scoreboard s_boards[ChallengeMgr::ChallengeCount];
// An index into g_challenges, or -1. LoadChallenge clears it but leaves s_slot, by which
// GetPlayScreenName still finds the screen that the challenge was started from.
int s_selected = -1;
int s_slot = -1; // of the last one started
bool s_loadRequested;
KinectMenu s_kinect;

// The screens show these in place.
ScoreRow s_rows[Scoreboard::Size];
// By slot. A slot without a challenge is not formatted, so its text stays empty.
char s_scoreTexts[PlayScreenCount * SlotsPerScreen][16];

bool IsChallenge(int index)
{
    return index >= 0 && index < ChallengeMgr::ChallengeCount;
}

// Times are kept negated, so that a higher value is the better one on each board; the sign is
// turned back before formatting. The index must also lie within s_scoreTexts, which
// FillScoreboardScreens ensures by its loop.
void FormatBestScore(int challenge)
{
    const Scoreboard& board = s_boards[challenge];
    const Scoreboard::Entry& first = board.m_entries[0];
    std::int64_t value = board.m_bestScore;
    // Outside these two modes the first entry of the board stands for the best, and m_bestScore is
    // not used.
    if (!ChallengeMgr::KinectMode && !ChallengeMgr::PointsMode)
        value = first.m_used ? first.m_result : Scoreboard::NoScore;

    auto& text = s_scoreTexts[challenge];
    if (value == Scoreboard::NoScore)
        CopyText(text, "---");
    else if (g_challenges[challenge].m_kind == CHALLENGE_SU)
        snprintf(text, sizeof text, "%d", static_cast<int>(value));
    else
        FormatRaceTime(text, -value);
}

// Takes the digits after "Play". On the second page "3" gives slot 3 - 1 + 6 = 8. Text that does
// not begin with a number, or one too large for a short, starts nothing.
void PlayFromKinectMenu(std::string_view number)
{
    constexpr int PageSize = 6;
    short place; // on the page, from 1
    if (std::from_chars(number.data(), number.data() + number.size(), place).ec != std::errc())
        return;
    const int slot = place - 1 + (s_kinect.m_secondPage ? PageSize : 0);
    // The remainder keeps a high place inside the range: 12 slots for one player, the whole set of
    // challenges for two.
    ChallengeMgr::StartChallenge(slot %
                                 (s_kinect.m_twoPlayers ? ChallengeMgr::ChallengeCount : 2 * PageSize));
}
}

void ChallengeMgr::Init()
{
    for (Scoreboard& board : s_boards)
        ResetScoreboard(&board);
    s_selected = s_slot = -1;
    s_loadRequested = PointsMode = false;
    NewEntry = PendingResult = nullptr;
    s_kinect = {};
    if (KinectMode)
        GameEventManager::RegisterTable(KinectEvents);
}

void ChallengeMgr::Shutdown()
{
    // The event manager may have been shut down first, and then there is no table to take back.
    if (KinectMode && GameEventManager::IsInitialised())
        GameEventManager::UnregisterTable(KinectEvents);
}

void ChallengeMgr::StartChallenge(int slot)
{
    // The slot is not checked here. One that names no challenge makes GetSelected answer null, and
    // LoadChallenge then drops the request.
    s_selected = s_slot = slot;
    s_loadRequested = true;
    NewEntry = PendingResult = nullptr;
}

bool ChallengeMgr::IsLoadRequested()
{
    return s_loadRequested;
}

bool ChallengeMgr::LoadChallenge()
{
    const ChallengeRecord* challenge = GetSelected();
    if (challenge)
    {
        const char* location = challenge->m_pFile->GetText();
        Game::LoadLocationAndMission({ .m_pLocation = location,
                                       .m_pMission = challenge->m_name.GetText(),
                                       .m_pPreviousLocation = MissionMgr::GetPreviousMissionName(location),
                                       .m_pNextLocation = MissionMgr::GetNextMissionName(location),
                                       .m_byFileName = true,
                                       .m_unloadOutgoingDelta = true,
                                       .m_challenge = s_selected });
    }
    // Cleared even when nothing was loaded, or the request would still stand at the next look.
    // This comes after the load call, which takes s_selected as its m_challenge.
    s_selected = -1;
    s_loadRequested = false;
    return challenge;
}

void ChallengeMgr::Restart()
{
    MissionMgr::ClearChallengeCounters();
    MissionMgr::ResetChallengeTimer();
}

const ChallengeRecord* ChallengeMgr::GetSelected()
{
    return IsChallenge(s_selected) ? &g_challenges[s_selected] : nullptr;
}

const char* ChallengeMgr::GetPlayScreenName()
{
    if (KinectMode)
        return "KINCHAL_SCN";
    // Five slots share a screen, so slot 7 gives the second one. Slots past the last screen fall
    // back to it; null until something has been started.
    return s_slot < 0 ? nullptr : PlayScreens[std::min(s_slot / SlotsPerScreen, PlayScreenCount - 1)];
}

void ChallengeMgr::FillScoreboardScreens()
{
    for (int slot = 0; slot < PlayScreenCount * SlotsPerScreen; ++slot)
    {
        if (IsChallenge(slot))
            FormatBestScore(slot);
        CeFrontEndMgr::SetScreenString(CeFrontEndMgr::FindScreen(PlayScreens[slot / SlotsPerScreen]),
                                       NumberedName("Score", slot % SlotsPerScreen + 1), s_scoreTexts[slot],
                                       false);
    }
}

void ChallengeMgr::OnKinectMissionEvent(const char* data, CeScreen* screen)
{
    const std::string_view event = data ? data : "";
    // With two pages, forward and back are the same step.
    if (event == "Next" || event == "Prev")
        s_kinect.m_secondPage = !s_kinect.m_secondPage;
    else if (bool onePlayer; event == "Switch" && CeFrontEndMgr::GetScreenBool(screen, "1PBool", &onePlayer))
        s_kinect.m_twoPlayers = !onePlayer;
    else if (event == "EnableKinect" || event == "DisableKinect")
        s_kinect.m_enabled = event == "EnableKinect";
    else if (event == "OnePlayer" || event == "TwoPlayer")
        s_kinect.m_twoPlayers = event == "TwoPlayer";
    else if (constexpr std::string_view play = "Play"; event.starts_with(play))
        PlayFromKinectMenu(event.substr(play.size()));
}

Scoreboard* ChallengeMgr::GetScoreboards()
{
    return s_boards;
}

void ChallengeMgr::ResetScoreboard(Scoreboard* board)
{
    *board = {};
    board->m_bestScore = Scoreboard::NoScore;
}

int ChallengeMgr::CountEntries(int challenge)
{
    if (!IsChallenge(challenge))
        return 0;
    // Counts the used entries wherever they stand, without relying on their being in front.
    return static_cast<int>(std::ranges::count_if(
        s_boards[challenge].m_entries, [](const Scoreboard::Entry& entry) { return entry.m_used; }));
}

// The rows are shared by all boards: the result holds until the next call. An unused entry still
// gets its row, with rank 0.
const ScoreRow* ChallengeMgr::BuildScoreboard(int challenge)
{
    if (!IsChallenge(challenge))
        return nullptr;
    for (int i = 0; i < Scoreboard::Size; ++i)
    {
        const Scoreboard::Entry& entry = s_boards[challenge].m_entries[i];
        // NewEntry is compared by address, so it must point into s_boards for its row to be
        // highlighted.
        s_rows[i] = { entry.m_used ? i + 1 : 0, {}, entry.m_result, &entry == NewEntry };
        CopyName(entry, &s_rows[i]);
    }
    return s_rows;
}

void ChallengeMgr::CopyName(const Scoreboard::Entry& entry, ScoreRow* row)
{
    WStrCopyN(Scoreboard::Entry::MaxName + 1, row->m_name, entry.m_name);
}

float ChallengeMgr::GetTimeLimit(int row, int stars)
{
    if (row < 0 || row >= LimitRows)
        return 0;
    // Stars must be 1 to 3, which is not checked. Row 4 with 3 stars reads ChapterLimits[2][0],
    // 150 seconds; row 5 with 1 star reads OddRowLimits[2], 480.
    return (row % 2 == 0 ? ChapterLimits[row / 2] : OddRowLimits)[MaxStars - stars];
}

// Starts from three stars and drops one for each limit that the time exceeds. On row 0, 500000 ms
// is over 450 seconds but not over 570, so it earns 2; a time exactly on a limit keeps the star. A
// row outside the table gives 0.
float ChallengeMgr::GetStarRating(std::int64_t milliseconds, int row)
{
    int stars = row >= 0 && row < LimitRows ? MaxStars : 0;
    while (stars > 0 && milliseconds > GetTimeLimit(row, stars) * 1000)
        --stars;
    return static_cast<float>(stars);
}
