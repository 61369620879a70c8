#pragma once

#include "Base/Names.h"
#include "MissionMgr/ScoreRow.h"

#include <cstddef>
#include <cstdint>

struct CeScreen;

enum ChallengeKind : std::int32_t // after the last letters of their names
{
    CHALLENGE_TA = 0,
    CHALLENGE_ST = 1,
    CHALLENGE_SS = 2,
    CHALLENGE_SU = 3, // its thresholds are scores, which rise; the others are times
};

struct ChallengeRecord
{
    const NameKey* m_pFile; // of its location
    NameKey m_name;
    ChallengeKind m_kind;
    std::int32_t m_difficulty;    // 0 to 3
    std::int64_t m_thresholds[5]; // milliseconds or points
};

// The best results of a challenge, as they are saved.
struct Scoreboard
{
    static constexpr int Size = 10;
    static constexpr std::int32_t NoScore = 0x7FFFFFFF;

    struct Entry
    {
        static constexpr int MaxName = 8;

        std::int32_t m_used;
        wchar_t m_name[10];
        std::int64_t m_result; // of a time, the milliseconds negated: more is better
        std::int64_t m_reserved;
    };
    Entry m_entries[Size]; // the best first
    std::int32_t m_bestScore;
    std::int32_t m_reserved;
};
static_assert(sizeof(Scoreboard) == 408);
static_assert(offsetof(Scoreboard::Entry, m_result) == 24);

// What turns the time of a chapter into its result, in the order in which the results screen adds them.
enum ChallengeAdjustments : std::uint32_t
{
    ADJUST_ACCURACY = 1,
    ADJUST_KNOCK_DOWNS = 2,
    ADJUST_COMBOS = 4,
    ADJUST_QUICK_STUNS = 8,
};

struct ChallengeScore
{
    float m_accuracy; // in percent
    std::int32_t m_otherEvents;
    std::int32_t m_spellTypes;
    std::int32_t m_knockDowns;
    std::int32_t m_combos;
    std::int32_t m_quickStuns;

    std::int32_t m_accuracyBonus; // in seconds, as the others
    std::int32_t m_knockDownPenalty;
    std::int32_t m_comboBonus;
    std::int32_t m_quickStunBonus;
};

// What the start screen of a chapter's challenge shows.
struct ChallengeInfoTexts
{
    char m_limits[4][32];
    char m_title[32];
    char m_bestTime[32];
};

// The challenges that are locations of their own, and their scoreboards. Main thread only.
class ChallengeMgr
{
public:
    static constexpr int ChallengeCount = 10;
    static constexpr std::size_t ScoreboardSize = ChallengeCount * sizeof(Scoreboard); // as they are saved

    // The menu for a motion camera; read by Init.
    static inline bool KinectMode = false;
    // The menu shows best scores, not the first entries.
    static inline bool PointsMode = false;
    // For whoever adds an entry to a board; this game only reads those of its save. The new one is
    // highlighted. The pending one has no name yet: the leaderboard screen takes it, and asks for one.
    static inline const Scoreboard::Entry* NewEntry = nullptr;
    static inline Scoreboard::Entry* PendingResult = nullptr;

    static void Init();
    static void Shutdown();

    // Asks for its load. The menus have more places than there are challenges: those load nothing.
    static void StartChallenge(int slot);
    static bool IsLoadRequested();
    static bool LoadChallenge();                 // the selected one, if any; clears selection and request
    static void Restart();                       // the running one, from its own clock on
    static const ChallengeRecord* GetSelected(); // null without one

    static const char* GetPlayScreenName(); // of the last one started; null without one
    static void FillScoreboardScreens();
    static void OnKinectMissionEvent(const char* data, CeScreen* screen);

    static Scoreboard* GetScoreboards(); // by challenge
    static void ResetScoreboard(Scoreboard* board);
    static int CountEntries(int challenge);
    // Scoreboard::Size rows, until the next call; null for what is no challenge.
    static const ScoreRow* BuildScoreboard(int challenge);
    static void CopyName(const Scoreboard::Entry& entry, ScoreRow* row);

    // Of a chapter's time, 0 to 3. Chapter c has row 2 (c - 1) of the limits; 0 for a row that is none.
    static float GetStarRating(std::int64_t milliseconds, int row);
    static float GetTimeLimit(int row, int stars); // in seconds, for 1 to 3 stars
};
