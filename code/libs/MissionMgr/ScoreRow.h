#pragma once

#include "Base/Utils.h"

#include <cstdint>

// A line of a scoreboard, as the leaderboard screens show it.
struct ScoreRow
{
    static constexpr int MaxName = 31; // a longer one is cut

    std::int32_t m_rank;
    wchar_t m_name[34];
    std::int64_t m_value;     // of a board of times, the milliseconds negated
    std::int32_t m_highlight; // the player's own entry

    void SetName(const wchar_t* name) { WStrCopyN(MaxName + 1, m_name, name); }
};
static_assert(sizeof(ScoreRow) == 88);
