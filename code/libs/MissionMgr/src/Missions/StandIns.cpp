// The story's first mission without its soldiers: it runs until the level data completes it.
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
constexpr const char* StateNames[] = { "M10A_STATE_DISABLED", "M10A_STATE_COMPLETE",
                                       "M10A_STATE_CORRIDOR_INTRO" };
constexpr MissionScript Script = { "mis_10a_brackenhallvarious_pt1", States, StateNames };

constexpr MissionCallbacks Callbacks = { .m_pfnUpdate = MissionCommon::Update,
                                         .m_pfnIsComplete = MissionCommon::IsComplete,
                                         .m_pfnGetStateName = MissionCommon::GetStateName,
                                         .m_pfnSaveState = MissionCommon::SaveState,
                                         .m_pfnLoadState = MissionCommon::LoadState,
                                         .m_pfnSkip = MissionCommon::Skip,
                                         .m_pfnTriggerMissionComplete = MissionCommon::TriggerComplete };

MissionRecord s_mission;
}

void Mission10A::Register()
{
    s_mission.Register(Script, Callbacks);
    PlayerFlitstride::Enabled = true;
}

void Mission10A::Start()
{
    s_mission.m_states.SetState(MISSION_ENTRY);
}
