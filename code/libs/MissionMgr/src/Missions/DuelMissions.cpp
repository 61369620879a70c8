// Four duels without states: the boss and the level data fight them, and complete the mission.
#include "BossBattles/BossEntity.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

namespace
{
struct DuelRecord : MissionRecord
{
    ScriptStep m_time;      // since it was made
    bool m_isSetUp = false; // the one thing that a duel does by itself

    void Register(const MissionScript& script, void (*update)(void*) = MissionCommon::Update);
};

constexpr StateFunction States[] = { nullptr, MissionCommon::StateCompleted };

void DuelRecord::Register(const MissionScript& script, void (*update)(void*))
{
    *this = {};
    MissionRecord::Register(script, { .m_pfnUpdate = update,
                                      .m_pfnGetStateName = [](void*) { return "Running"; },
                                      .m_pfnSkip = MissionCommon::Skip,
                                      .m_pfnTriggerMissionComplete = MissionCommon::TriggerComplete });
}

DuelRecord s_duel; // only one is under way

constexpr MissionScript Script12 = { .m_pEntityName = "Mission12", .m_states = States };
constexpr MissionScript Script15 = { .m_pEntityName = "Mission15", .m_states = States };
constexpr MissionScript Script16B = { .m_pEntityName = "Mission16B", .m_states = States };
constexpr MissionScript Script10C = { .m_pEntityName = "Mission10C", .m_states = States };

// The hero may exist only after a few frames.
void Update15(void* owner)
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer(); hero && !std::exchange(s_duel.m_isSetUp, true))
        hero->m_duelStance = true;
    MissionCommon::Update(owner);
}

// Gorvath's soldiers are as hard as the game.
void Update10C(void* owner)
{
    constexpr float FadeSeconds = 0.2f;
    constexpr float SquadTime = 3;
    BossEntity* const gorvath = EntityRef<BossEntity>::Find("Gorvath").Get();
    if (gorvath && s_duel.m_time.GetSeconds() > SquadTime && !std::exchange(s_duel.m_isSetUp, true))
        gorvath->SetSquadType(g_gameSettings.GetDifficulty() == DIFFICULTY_HARD ? GC2_TYPE_ELITE_COVER
                                                                                : GC2_TYPE_COVER);
    if (s_duel.m_time.GetSeconds() < FadeSeconds)
        FadeIn(3);
    MissionCommon::Update(owner);
}
}

void Mission12::Register()
{
    s_duel.Register(Script12);
    PlayerFlitstride::Enabled = true;
}

void Mission12::Start()
{
    MissionMgr::StartChallengeTimer();
}

void Mission15::Register()
{
    s_duel.Register(Script15, Update15);
}

void Mission16B::Register()
{
    s_duel.Register(Script16B);
}

void Mission10C::Register()
{
    s_duel.Register(Script10C, Update10C);
}
