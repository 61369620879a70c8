#pragma once

#include "GameDB/GameDB.h"
#include "GameSys/StateMachine.h"
#include "MissionMgr/Mission.h"

struct Giant;
struct Path;

// The giants on the viaduct, who come one after the other. The mission's record, for its script
// (Mission08A.cpp) and for what steers the giant (Mission08AGiant.cpp).

enum M08A_STATE : std::int32_t
{
    M08A_STATE_DISABLED,
    M08A_STATE_ENTRY,
    M08A_STATE_INTRO,
    M08A_STATE_WAVE_1,
    M08A_STATE_WAVE_2,
    M08A_STATE_WAVE_3,
    M08A_STATE_QUICK_TIME_EVENT,
    M08A_STATE_COMPLETED,
    M08A_STATE_FAIL,
    M08A_STATE_COUNT,
};

enum class GiantControl
{
    Released,
    Chase, // the hero
    Rocks, // three of them
    Travel,
    Fight,
    Defeated,
    Count,
};

struct Mission08ARecord : MissionRecord
{
    static constexpr int Paths = 4; // and a fifth, for his last charge
    static constexpr int Railings = 8;

    int m_giantIndex = -1; // none has come yet
    int m_pathIndex = -1;  // likewise of this giant's paths
    StateMachine m_giantControl = {};
    int m_rocksThrown = 0;
    int m_fallRailing = -1; // which the falling giant will break
    bool m_railingBroken[Railings] = {};

    std::uint32_t m_knightGroupsUsed = 0; // a bit for each, from 1
    int m_text = 0;                       // the last tutorial text
    bool m_enragedNoted = false;
    int m_textStep = 2; // 0: the title, 1: the objective
    bool m_hasFailed = false;

    Giant* GetGiant() const;
    Path* GetPath() const; // the giant's; null when he has walked them all
    void StartGiantControl();
    void SetControl(GiantControl control) { m_giantControl.SetState(static_cast<int>(control)); }
    void BringNextGiant();
};
extern Mission08ARecord g_mission08A;
