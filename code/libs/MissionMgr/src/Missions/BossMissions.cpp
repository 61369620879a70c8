// Three duels whose scripts do little but wait: the bosses and the level data fight them.
#include "Cast.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

namespace
{
// The values index the state tables below, so each table lists its functions in the order
// disabled, completed, entry, fail, intro, battle, outro. A new state needs its place in all of
// them.
enum DuelState : std::int32_t
{
    DUEL_FAIL = MISSION_ENTRY + 1,
    DUEL_INTRO,
    DUEL_BATTLE,
    DUEL_OUTRO,
};

struct DuelRecord : MissionRecord
{
    ScriptStep m_step;
    // The largest joint maximum seen so far; UpdateVexholts keeps it, the other duels leave it at
    // 0.
    float m_startingHealth = 0;
};
DuelRecord s_duel; // only one is under way

constexpr float UsualTime = -1; // of a text

void SetState(int state)
{
    s_duel.m_states.SetState(state);
}

void Register(const MissionScript& script, void (*update)(void*) = MissionCommon::Update,
              void (*saveState)(void*) = nullptr, void (*loadState)(void*) = nullptr)
{
    // Wiped before the registration, which writes into the same record; the other way round its
    // work would be lost. Nothing of an earlier duel is carried over.
    s_duel = {};
    s_duel.Register(script, { .m_pfnUpdate = update,
                              .m_pfnSaveState = saveState,
                              .m_pfnLoadState = loadState,
                              .m_pfnSkip = MissionCommon::Skip,
                              .m_pfnTriggerMissionComplete = MissionCommon::TriggerComplete });
}

// A state without work of its own: its first update moves on. StatePass<DUEL_BATTLE> in the
// intro's place leads straight to the battle.
template<int Next>
int StatePass(void*, std::int32_t phase)
{
    if (phase == STATE_UPDATE)
        SetState(Next);
    return 0;
}

void LightCandles()
{
    PlayScreenMovie("VFX_Candle_Move_Movie", true);
}

// ---- The two Vexholts, who share a bar

struct VexholtHealth
{
    float m_health = 0;
    float m_maximum = 0;

    VexholtHealth()
    {
        // Both are looked up anew each time. One who is not found adds to neither sum, so the
        // joint maximum drops when an entity goes.
        for (const char* name : { "Vexholts_NPC_Rasca", "Vexholts_NPC_Drom" })
            if (const NPC* const npc = EntityRef<NPC>::Find(name).Get())
            {
                // Health below zero counts as none, or a dead one would eat into the other's
                // share: -20 and 300 make 300, not 280.
                m_health += std::max(npc->m_health, 0.0f);
                m_maximum += npc->m_maxHealth;
            }
    }
};

int StateVexholts(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        LightCandles();
    return 0;
}

void UpdateVexholts(void* owner)
{
    MissionCommon::Update(owner);
    const VexholtHealth health;
    // Keeps the bar's full length when one of them is gone. With 500 each it stays at 1000, and
    // the survivor's 400 fills two fifths of it instead of four fifths.
    s_duel.m_startingHealth = std::max(s_duel.m_startingHealth, health.m_maximum);
    // A maximum of 0 makes ShowHealth hide the bar, which happens once neither has health left.
    ShowHealth(HEALTH_BAR_BOSS, std::min(health.m_health, s_duel.m_startingHealth),
               health.m_health > 0 ? s_duel.m_startingHealth : 0, "CHP_MIS_TCS");
}

void TerminateVexholts(void* owner)
{
    HideBossBar();
    MissionCommon::Terminate(owner);
}

// The intro, battle and outro have no functions here, and StateVexholts sets no other state, so
// the duel's end has to come from outside these functions.
constexpr StateFunction States04A[] = {
    nullptr, MissionCommon::StateCompleted, StateVexholts, MissionCommon::StateFail, nullptr, nullptr, nullptr
};
constexpr const char* StateNames04A[] = { "M04A_STATE_DISABLED" }; // the others have none
constexpr MissionScript Script04A = { .m_pEntityName = "Mission04A",
                                      .m_states = States04A,
                                      .m_stateNames = StateNames04A,
                                      .m_pfnTerminate = TerminateVexholts };

// ---- Thornquist against Kestrin

constexpr float DefeatShown = -100000; // his health, once his mode has finished

float GetKestrinsHealth()
{
    // A missing Kestrin counts as fully defeated. That value passes both tests below, so the
    // battle and the outro cannot wait for ever on someone who is gone.
    const NPC* const kestrin = EntityRef<NPC>::Find("Kestrin").Get();
    return kestrin ? kestrin->m_health : DefeatShown;
}

int StateKestrin(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        MissionMgr::ReplacePlayer("Player_Thornquist_Boss");
        LightCandles();
    }
    // Entry lasts until the information text has left the screen.
    if (phase == STATE_UPDATE && !OnScreenText::IsShown(OnScreenText::INFORMATION))
        SetState(DUEL_INTRO);
    return 0;
}

int StateKestrinBattle(void*, std::int32_t phase)
{
    // There are two thresholds: 0 or less ends the battle, but the outro waits for DefeatShown. At
    // -5 the mission sits in the outro, and it completes only at -100000 or below.
    if (phase == STATE_UPDATE && GetKestrinsHealth() <= 0)
        SetState(DUEL_OUTRO);
    return 0;
}

int StateKestrinOutro(void*, std::int32_t phase)
{
    if (phase == STATE_UPDATE && GetKestrinsHealth() <= DefeatShown)
        SetState(MISSION_COMPLETED);
    return 0;
}

constexpr StateFunction States04B[] = { nullptr,
                                        MissionCommon::StateCompleted,
                                        StateKestrin,
                                        MissionCommon::StateFail,
                                        StatePass<DUEL_BATTLE>,
                                        StateKestrinBattle,
                                        StateKestrinOutro };
constexpr const char* StateNames04B[] = { "M04B_STATE_DISABLED", "M04B_STATE_COMPLETED", "M04B_STATE_ENTRY",
                                          "M04B_STATE_FAIL",     "M04B_INTRO_CUTSCENE",  "M04B_BATTLE",
                                          "M04B_OUTRO_CUTSCENE" };
constexpr MissionScript Script04B = { .m_pEntityName = "Mission04B",
                                      .m_states = States04B,
                                      .m_stateNames = StateNames04B };

// ---- Brevva against Sevrine

int StateSevrine(void*, std::int32_t phase)
{
    constexpr float FadeTime = 0.2f;
    if (phase == STATE_ENTER)
    {
        // The step starts afresh, so that the seconds below count from this entry.
        s_duel.m_step = {};
        MissionMgr::SetObjectiveText("CHP_11_M14", UsualTime);
    }
    if (phase != STATE_UPDATE)
        return 0;
    // The fade is asked for in every update of the first 0.2 seconds, and only then is the
    // objective looked at. If help is off and the slot is empty, the duel goes on right after
    // that.
    if (s_duel.m_step.GetSeconds() < FadeTime)
        FadeIn(3);
    else if (!OnScreenText::IsShown(OnScreenText::OBJECTIVE))
        SetState(DUEL_INTRO);
    return 0;
}

// The battle has no function, so nothing in this table ends it. Once the outro is set, its first
// update completes the mission.
constexpr StateFunction States14[] = {
    nullptr, MissionCommon::StateCompleted, StateSevrine, MissionCommon::StateFail, StatePass<DUEL_BATTLE>,
    nullptr, StatePass<MISSION_COMPLETED>
};
constexpr const char* StateNames14[] = { "M14_STATE_DISABLED", "M14_STATE_COMPLETED", "M14_STATE_ENTRY",
                                         "M14_STATE_FAIL",     "M14_INTRO_CUTSCENE",  "M14_BATTLE",
                                         "M14_OUTRO_CUTSCENE" };
constexpr MissionScript Script14 = { .m_pEntityName = "Mission14",
                                     .m_states = States14,
                                     .m_stateNames = StateNames14 };
}

void Mission04A::Register()
{
    ::Register(Script04A, UpdateVexholts, MissionCommon::SaveState, MissionCommon::LoadState);
}

void Mission04A::Start()
{
    // Register has to come first, since it wipes the record and with it a state set earlier.
    SetState(MISSION_ENTRY);
}

void Mission04B::Register()
{
    ::Register(Script04B);
}

void Mission04B::Start()
{
    SetState(MISSION_ENTRY);
}

void Mission14::Register()
{
    ::Register(Script14);
}

void Mission14::Start()
{
    SetState(MISSION_ENTRY);
}
