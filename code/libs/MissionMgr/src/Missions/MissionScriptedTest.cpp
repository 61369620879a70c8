/*
 * Does its work in the enter phase of a single state and has no update, so soldiers created later
 * keep their category. Names without a soldier are passed over: with only "Tobbin0" and "Tobbin3"
 * there, the other eight lookups do nothing.
 */
#include "Cast.h"
#include "MissionMgr/Mission.h"
#include "Player/PlayerMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <string>

// For trying things out: soldiers named "Tobbin0" to "Tobbin9" are friends, and the hero knows every spell.
namespace
{
MissionRecord s_mission;

int StateEntry(void*, std::int32_t phase)
{
    if (phase != STATE_ENTER)
        return 0;
    for (int i = 0; i < 10; ++i)
        if (Grimcloak2* const soldier =
                EntityRef<Grimcloak2>::Find(("Tobbin" + std::to_string(i)).c_str()).Get())
        {
            // The category must be set first, because SetTargetEnabled registers the soldier under
            // the category it has at that moment.
            soldier->m_category = TargetCategory::Good;
            SetTargetEnabled(soldier->m_handle, true);
        }
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_loadout.GiveAllPlayerSpells();
    return 0;
}

constexpr StateFunction States[] = { nullptr, nullptr, StateEntry };
constexpr const char* StateNames[] = { "MC_STATE_DISABLED", "MC_STATE_COMPLETED", "MC_STATE_ENTRY" };
constexpr MissionScript Script = { .m_pEntityName = "MissionScriptedTest",
                                   .m_states = States,
                                   .m_stateNames = StateNames };
}

void MissionScriptedTest::Register()
{
    // A fresh record before registering, so nothing of an earlier run remains.
    s_mission = {};
    s_mission.Register(
        Script, { .m_pfnSaveState = MissionCommon::SaveState, .m_pfnLoadState = MissionCommon::LoadState });
}

void MissionScriptedTest::Start()
{
    s_mission.m_states.SetState(MISSION_ENTRY);
}
