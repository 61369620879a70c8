// The story's two missions without their soldiers and their boss: each runs until the level data completes
// it.
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Scripts.h"

namespace
{
int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        MissionMgr::StartChallengeTimer();
    return 0;
}

constexpr StateFunction States[] = { nullptr, MissionCommon::StateCompleted, StateEntry };
constexpr const char* CorridorStateNames[] = { "M10A_STATE_DISABLED", "M10A_STATE_COMPLETE",
                                               "M10A_STATE_CORRIDOR_INTRO" };
constexpr const char* DuelStateNames[] = { "M10C_STATE_DISABLED", "M10C_STATE_COMPLETE", "M10C_STATE_DUEL" };
constexpr MissionScript Corridor = { "mis_10a_brackenhallvarious_pt1", States, CorridorStateNames };
constexpr MissionScript Duel = { "Mission10C", States, DuelStateNames };

constexpr MissionCallbacks Callbacks = { .m_pfnUpdate = MissionCommon::Update,
                                         .m_pfnIsComplete = MissionCommon::IsComplete,
                                         .m_pfnGetStateName = MissionCommon::GetStateName,
                                         .m_pfnSaveState = MissionCommon::SaveState,
                                         .m_pfnLoadState = MissionCommon::LoadState,
                                         .m_pfnSkip = MissionCommon::Skip,
                                         .m_pfnTriggerMissionComplete = MissionCommon::TriggerComplete };

MissionRecord s_corridor;
MissionRecord s_duel;
}

void Mission10A::Register()
{
    s_corridor.Register(Corridor, Callbacks);
    PlayerFlitstride::Enabled = true;
}

void Mission10A::Start()
{
    s_corridor.m_states.SetState(MISSION_ENTRY);
}

void Mission10C::Register()
{
    s_duel.Register(Duel, Callbacks);
    s_duel.m_states.SetState(MISSION_ENTRY);
}
