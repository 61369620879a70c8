#pragma once

#include "Base/Names.h"

#include <cstddef>
#include <cstdint>

enum ChallengeKind : std::int32_t // after the last letters of their names
{
    CHALLENGE_TA = 0,
    CHALLENGE_ST = 1,
    CHALLENGE_SS = 2,
    CHALLENGE_SU = 3, // its thresholds are scores, which rise; the others are times
};

struct ChallengeRecord
{
    const NameKey* m_pFile; // the front-end package
    NameKey m_name;
    ChallengeKind m_kind;
    std::int32_t m_difficulty;    // 0 to 3
    std::int64_t m_thresholds[5]; // milliseconds or points
};

// The challenges and their scoreboards.
class ChallengeMgr
{
public:
    static constexpr int ChallengeCount = 10;
    static constexpr std::size_t ScoreboardSize = 4080; // as it is saved

    static void Init();
    static void Shutdown();

    static bool IsLoadRequested();
    static void LoadChallenge();                 // the selected one, if any; clears the request
    static void Restart();                       // the running one, from its own clock on
    static const ChallengeRecord* GetSelected(); // null without one

    static void* GetScoreboards();
};
