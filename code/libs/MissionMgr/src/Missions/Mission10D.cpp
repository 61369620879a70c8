#include "Cast.h"
#include "Entity/ExplodingBrazier.h"
#include "Entity/Spawner2.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/CameraRegions.h"
#include "Region/RegionMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <cstdio>
#include <iterator>

// Down the steps to the boathouse, behind Tobbin, while Velmira holds Gorvath off.
namespace
{
enum M10D_STATE : std::int32_t
{
    M10D_STATE_DISABLED = MISSION_DISABLED,
    M10D_STATE_COMPLETED = MISSION_COMPLETED,
    M10D_STATE_FIGHT_DOWN_STEPS,
    M10D_STATE_COUNT,
};

constexpr char Velmira[] = "Velmira:VELMIRA_FINALE";
constexpr char Gorvath[] = "Gorvath:NME_GCD_A_1_1";
constexpr char TobbinsPath[] = "M10D_PATH_A";
constexpr char CheckpointVariable[] = "M10DPlayedFromFresh";
constexpr float UsualTime = -1; // of a text
constexpr float CoverSearch = 2;

enum class TobbinMode
{
    Leads,
    InCover,
    Fights, // one who has come too near
};

struct Mission10DRecord : MissionRecord
{
    ScriptStep m_step;
    bool m_checkpointReached = false;
    int m_countdown = 0; // frames
    TobbinMode m_tobbinMode = TobbinMode::Leads;
    bool m_tobbinShoots = false;
    GDBHandle m_closeTarget;
    bool m_reachedVantage = false;
    bool m_finalPhase = false;
    float m_catchUpTime = 0;
};
Mission10DRecord s_mission;

Grimcloak2* GetTobbin()
{
    return EntityRef<Grimcloak2>::Find("Tobbin:TOBBIN_FINALE").Get();
}

Grimcloak2* GetVelmira()
{
    return EntityRef<Grimcloak2>::Find(Velmira).Get();
}

// Tobbin leaves him to her.
GDBHandle GetGorvath()
{
    return EntityRef<Grimcloak2>::Find(Gorvath).GetHandle();
}

Spawner2* FindSpawner(const char* name)
{
    return EntityRef<Spawner2>::Find(name).Get();
}

int CountEnemiesWithGorvath()
{
    return CountEnemies((GetTobbin() != nullptr) + Exists(Velmira));
}

int CountEnemiesHere()
{
    return CountEnemiesWithGorvath() - Exists(Gorvath);
}

void Order(std::initializer_list<const char*> trails, std::initializer_list<const char*> spawners)
{
    for (const char* trail : trails)
        PlayScreenMovie(trail);
    CreateEntities(spawners);
}

void Clear(std::initializer_list<const char*> spawners)
{
    for (const char* name : spawners)
        if (Spawner2* const spawner = FindSpawner(name))
            spawner->KillCurrentWaveMembers(false);
}

bool IsAnyHurt(const char* name)
{
    const Spawner2* const spawner = FindSpawner(name);
    for (int i = 0; spawner && spawner->m_pCurrentWave && i < spawner->m_pCurrentWave->GetMemberCount(); ++i)
        if (const Grimcloak2* const soldier = GetWaveSoldier(spawner->m_pCurrentWave, i);
            soldier && soldier->m_health < soldier->m_maxHealth)
            return true;
    return false;
}

// ---- Tobbin

void LeadTobbin(float offset)
{
    SendAlongPath(GetTobbin(), TobbinsPath,
                  { .m_mode = EscortSettings::LeadAhead, .m_distanceOffset = offset });
}

void DisarmTobbin(Grimcloak2& tobbin)
{
    tobbin.SetForcedTarget(nullptr);
    Shoot(&tobbin, false);
    s_mission.m_tobbinShoots = false;
}

void LeadAgain(Grimcloak2& tobbin)
{
    DisarmTobbin(tobbin);
    tobbin.ClearScriptedRequest();
    LeadTobbin(2);
    SetCompanionFollow(&tobbin, true);
    s_mission.m_closeTarget = {};
    s_mission.m_tobbinMode = TobbinMode::Leads;
}

// The farthest that the hero has opened. False without one.
bool GetBestCover(Vec3* out)
{
    for (int i = 6; i >= 1; --i)
    {
        char name[32];
        snprintf(name, sizeof name, "M10D_LOC_TobbinCover_%i", i);
        if (Exists(name) && GetLocatorPosition(name, out))
            return true;
    }
    return false;
}

void SendTobbinToCover(Grimcloak2& tobbin)
{
    Vec3 cover;
    if (!GetBestCover(&cover))
        return;
    DisarmTobbin(tobbin);
    TakeOver(&tobbin);
    tobbin.RequestHoldCover(cover, CoverSearch);
    SetCompanionFollow(&tobbin, false);
    s_mission.m_tobbinMode = TobbinMode::InCover;
}

GDBHandle FindCloseEnemy(const Grimcloak2& tobbin)
{
    constexpr float Near = 5;
    const GDBHandle gorvath = GetGorvath();
    GDBHandle found;
    const auto check = [&](const Grimcloak2& enemy)
    {
        if (found.IsNone() && enemy.m_handle.m_id != gorvath.m_id &&
            LevelDistance(enemy.GetPosition(), tobbin.GetPosition()) < Near)
            found = enemy.m_handle;
    };
    ForEachEnemy(check);
    return found;
}

void ShootFromCover(Grimcloak2& tobbin)
{
    if (!tobbin.IsHiddenInCover())
        return;
    if (!s_mission.m_tobbinShoots)
        if (const GDBHandle target = FindNearestNPCAhead(tobbin, Ahead::Anywhere, GetGorvath());
            !target.IsNone())
        {
            tobbin.SetForcedTarget(&target);
            Shoot(&tobbin, true);
            s_mission.m_tobbinShoots = true;
        }
    const GDBHandle close = FindCloseEnemy(tobbin);
    if (close.IsNone())
        return;
    DisarmTobbin(tobbin);
    tobbin.SetType(GC2_TYPE_COMPANION);
    SetCompanionFollow(&tobbin, true);
    s_mission.m_closeTarget = close;
    s_mission.m_tobbinMode = TobbinMode::Fights;
}

void UpdateTobbin(bool hasNewCover)
{
    constexpr float Far = 26;
    Grimcloak2* const tobbin = GetTobbin();
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!tobbin || !hero || tobbin->m_health <= 0)
        return;
    const bool isIdle = CountEnemiesHere() < 1 || Distance(hero->GetPosition(), tobbin->GetPosition()) > Far;
    if (s_mission.m_tobbinMode == TobbinMode::Fights)
    {
        const Grimcloak2* const target = EntityRef<Grimcloak2>(s_mission.m_closeTarget).Get();
        if (target && target->m_health > 0)
            return;
        LeadAgain(*tobbin);
    }
    if (s_mission.m_tobbinMode == TobbinMode::InCover)
    {
        if (CountEnemiesHere() > 0)
            ShootFromCover(*tobbin);
        if (s_mission.m_tobbinMode == TobbinMode::InCover && isIdle)
            return LeadAgain(*tobbin);
    }
    if (s_mission.m_tobbinMode == TobbinMode::Fights)
        return;
    if (hasNewCover || (s_mission.m_tobbinMode == TobbinMode::Leads && !isIdle))
        SendTobbinToCover(*tobbin);
}

bool UnlockCovers()
{
    bool hasNew = false;
    for (int i = 2; i <= 6; ++i)
    {
        char region[48];
        char cover[48];
        snprintf(region, sizeof region, "M10D_REG_A_MakeTobbinCover_%i", i);
        snprintf(cover, sizeof cover, "M10D_LOC_TobbinCover_%i", i);
        if (TakeRegion(region))
        {
            CreateEntities({ cover });
            hasNew = true;
        }
    }
    return hasNew;
}

// ---- The waves

enum Events
{
    BRAZIER_OUT,
    STING_1,
    STING_2,
    END_MUSIC,
    START_MUSIC,
    FIRST_REINFORCED,
    FIFTH_SENT,
    SIXTH_SENT,
    SECOND_REINFORCED,
    THIRD_REINFORCED,
    THIRD_REINFORCED_AGAIN,
    CAUGHT_UP,
};

void BeginDuel()
{
    const auto join = [](const char* name, const char* opponent, const char* tether)
    {
        Grimcloak2* const fighter = EntityRef<Grimcloak2>::Find(name).Get();
        const Grimcloak2* const other = EntityRef<Grimcloak2>::Find(opponent).Get();
        if (!fighter)
            return;
        fighter->SetType(GC2_TYPE_COVER);
        fighter->m_invulnerable = true;
        fighter->m_targetWeight = 0; // nobody else shoots at them
        fighter->SetForcedTarget(other ? &other->m_handle : nullptr);
        KeepToCoverIn(fighter, tether);
    };
    join(Velmira, Gorvath, "M10D_REG_A_VelmiraTether");
    join(Gorvath, Velmira, "M10D_REG_A_GorvathTether");
}

void SendFirstEnemies()
{
    Order({ "Flitstride_1_ETL", "Flitstride_2_ETL", "Flitstride_9_ETL" }, { "M10D_SPAWN_A_1" });
}

void BeginWay(ScriptStep& step)
{
    constexpr char Objective[] = "CHP_8_M10C_GTBH";
    constexpr char Trigger[] = "M10D_REG_A_TriggerFlitstriding";
    if (step.Once(31))
    {
        BeginDuel();
        LeadTobbin(2.5f);
    }
    if (s_mission.m_checkpointReached)
    {
        SendFirstEnemies();
        MissionMgr::SetObjectiveText(Objective, UsualTime);
        KillEntities({ Trigger });
        step.GoTo(2);
    }
    else if (StingCamera* const sting = RegionMgr::FindRegion<StingCamera>("M10D_REG_A_StartSting"))
    {
        sting->m_startRequested = true;
        step.GoTo(1);
    }
}

void FightFirstGroups(ScriptStep& step)
{
    constexpr char First[] = "M10D_SPAWN_A_1";
    if (TakeRegion("M10D_REG_A_TriggerFlitstriding"))
    {
        SendFirstEnemies();
        s_mission.m_checkpointReached = true;
        MissionMgr::SaveCheckpointAt("M10D_REG_A_Checkpoint_1");
    }
    if (const Spawner2* const first = FindSpawner(First))
    {
        if (HaveAllCome(First) && step.Once(START_MUSIC))
            SetMusicState("StepsCombat_Start");
        if (first->GetCurrentWaveRemainingFraction() < 0.51f && step.Once(FIRST_REINFORCED))
            Order({ "Flitstride_7_ETL", "Flitstride_8_ETL" }, { "M10D_SPAWN_A_1_Reinforce" });
        if (IsMemberDead(First, 2) && step.Once(FIFTH_SENT))
            Order({ "Flitstride_3_ETL" }, { "M10D_SPAWN_A_5" });
    }
    if (step.Has(FIFTH_SENT) && IsSpawnerDead(First) && IsSpawnerDead("M10D_SPAWN_A_1_Reinforce") &&
        IsSpawnerBeaten("M10D_SPAWN_A_5") && step.Once(SIXTH_SENT))
        CreateEntities({ "M10D_SPAWN_A_6" });
    if (!IsHeroIn("M10D_REG_A_SpawnEnemies_2"))
        return;
    SetMusicState("StepsCombat_SecondEnemies");
    Order({ "Flitstride_4_ETL" }, { "M10D_SPAWN_A_2", "M10D_SPAWN_A_2_Highcover" });
    step.GoTo(4);
}

void CountDownTo(ScriptStep& step, int next)
{
    constexpr int Frames = 5; // for the old ones to go
    s_mission.m_countdown = Frames;
    step.GoTo(next);
}

void FightSecondGroups(ScriptStep& step)
{
    if (IsMemberDead("M10D_SPAWN_A_2_Highcover", 0) && step.Once(SECOND_REINFORCED))
        CreateEntities({ "M10D_SPAWN_A_2_Reinforce" });
    if (!IsHeroIn("M10D_REG_A_SpawnEnemies_3"))
        return;
    Clear({ "M10D_SPAWN_A_1", "M10D_SPAWN_A_6", "M10D_SPAWN_A_1_Reinforce", "M10D_SPAWN_A_5" });
    CountDownTo(step, 5);
}

void FightThirdGroups(ScriptStep& step)
{
    constexpr char Third[] = "M10D_SPAWN_A_3";
    if ((IsMemberDead(Third, 0) || IsMemberDead(Third, 1)) && step.Once(THIRD_REINFORCED))
        CreateEntities({ "M10D_SPAWN_A_3_Reinforce_0" });
    if (IsMemberDead(Third, 2) && step.Once(THIRD_REINFORCED_AGAIN) &&
        !IsHeroIn("M10D_REG_A_BlockReinforcement_1"))
        CreateEntities({ "M10D_SPAWN_A_3_Reinforce_2" });
    if (!IsHeroIn("M10D_REG_A_SpawnEnemies_4"))
        return;
    Clear({ "M10D_SPAWN_A_2", "M10D_SPAWN_A_2_Highcover", "M10D_SPAWN_A_2_Reinforce" });
    CountDownTo(step, 7);
}

// Gorvath has gone, and Velmira comes after them.
void BeginFinalPhase()
{
    Clear({ "M10D_SPAWN_A_3", "M10D_SPAWN_A_3_Reinforce_0", "M10D_SPAWN_A_3_Reinforce_2", "M10D_SPAWN_A_4" });
    CreateEntities({ Velmira });
    KillEntities({ Gorvath });
    if (Grimcloak2* const velmira = GetVelmira())
    {
        TakeOver(velmira);
        velmira->SetForcedTarget(nullptr);
        velmira->m_invulnerable = false;
    }
    LeadTobbin(2.5f);
    s_mission.m_finalPhase = true;
    s_mission.m_catchUpTime = g_gameClock.m_totalSeconds;
}

void FightLastGroups(ScriptStep& step)
{
    constexpr float CatchUp = 4;
    const auto haveCome = [](const char* spawner) { return !Exists(spawner) || HaveAllCome(spawner); };
    if (!s_mission.m_finalPhase && CountEnemiesWithGorvath() < 2 && haveCome("M10D_SPAWN_A_4") &&
        haveCome("M10D_SPAWN_A_7"))
        BeginFinalPhase();
    if (TakeRegion("M10D_REG_KillTheLastGrimcloaks"))
        Clear({ "M10D_SPAWN_A_7" });
    if (!s_mission.m_finalPhase || g_gameClock.m_totalSeconds <= s_mission.m_catchUpTime + CatchUp ||
        !step.Once(CAUGHT_UP))
        return;
    StartPlacedEffect("M10D_VFX_VelmiraFlitstride");
    PlaceEntityAtLocator(Velmira, "M10D_LOC_VelmiraCatchup");
    constexpr Vec3 Facing = { 0, 0, 0.5f };
    Vec3 place;
    Grimcloak2* const velmira = GetVelmira();
    if (!velmira || !GetLocatorPosition("M10D_LOC_VelmiraWait", &place))
        return;
    TakeOver(velmira);
    velmira->RequestMoveToPos(place, &Facing);
}

void UpdateStep()
{
    ScriptStep& step = s_mission.m_step;
    switch (step.m_step)
    {
    case 0:
        BeginWay(step);
        break;
    case 1:
        if (!HasMovieFinished("M10D_ETL_A_StartEtl"))
            break;
        MissionMgr::SetObjectiveText("CHP_8_M10C_GTBH", UsualTime);
        step.GoTo(2);
        break;
    case 2:
        FightFirstGroups(step);
        break;
    case 4:
        FightSecondGroups(step);
        break;
    case 5:
        if (--s_mission.m_countdown > 0)
            break;
        CreateEntities({ "M10D_SPAWN_A_3" });
        step.GoTo(6);
        break;
    case 6:
        FightThirdGroups(step);
        break;
    case 7:
        if (--s_mission.m_countdown > 0)
            break;
        Order({ "Flitstride_6_ETL" }, { "M10D_SPAWN_A_4", "M10D_SPAWN_A_7" });
        step.GoTo(8);
        break;
    case 8:
        FightLastGroups(step);
        break;
    }
}

void UpdateSurroundings()
{
    ScriptStep& step = s_mission.m_step;
    const ExplodingBrazier* const brazier = EntityRef<ExplodingBrazier>::Find("M10D_BRA_12:brazier_PU").Get();
    if (brazier && brazier->m_health <= 0 && step.Once(BRAZIER_OUT))
        StopPlacedEffect("VFX_FlameLight_10");
    if (IsAnyHurt("M10D_SPAWN_A_2") && step.Once(STING_1))
        SetMusicState("StepsCombatSniper_Sting1");
    if (IsAnyHurt("M10D_SPAWN_A_3") && step.Once(STING_2))
        SetMusicState("StepsCombatSniper_Sting2");
    if (s_mission.m_finalPhase && CountEnemiesHere() < 1 && step.Once(END_MUSIC))
        SetMusicState("StepsCombat_End");
}

int StateFight(void*, std::int32_t phase)
{
    constexpr char Vantage[] = "M10D_REG_A_PlayerReachedFirstVantage";
    if (phase == STATE_ENTER)
    {
        s_mission.m_step = {};
        CreateEntities({ Gorvath });
    }
    if (phase != STATE_UPDATE)
        return 0;
    UpdateSurroundings();
    const bool hasNewCover = UnlockCovers();
    if (!s_mission.m_reachedVantage && (IsHeroIn(Vantage) || IsAnyNPCInRegion(Vantage)))
    {
        s_mission.m_reachedVantage = true;
        KillEntities({ Vantage });
    }
    if (s_mission.m_reachedVantage && !s_mission.m_finalPhase)
        UpdateTobbin(hasNewCover);
    if (IsHeroIn("M10D_REG_EndMission"))
    {
        FadeOut(0.25f);
        s_mission.m_states.SetState(M10D_STATE_COMPLETED);
    }
    UpdateStep();
    return 0;
}

int StateCompleted(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > 0.26f)
        MissionMgr::OnMissionComplete(&s_mission.m_handle);
    return 0;
}

// ---- The script

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    SaveNumber(s_mission, CheckpointVariable, s_mission.m_checkpointReached);
}

void LoadState(void*)
{
    s_mission.m_checkpointReached = LoadNumber(s_mission, CheckpointVariable) != 0;
    s_mission.m_states.SetState(M10D_STATE_FIGHT_DOWN_STEPS);
    GiveStorySpells();
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_targetBias = 1;
    CreateEntities({ Velmira });
}

void Skip(void* owner)
{
    FadeOut(0.25f);
    MissionCommon::Skip(owner);
}

void Terminate(void* owner)
{
    constexpr float UsualStep = 0.5f;
    Player::BodyHeightOffset = UsualStep;
    MissionCommon::Terminate(owner);
}

constexpr StateFunction States[] = { nullptr, StateCompleted, StateFight };
static_assert(std::size(States) == M10D_STATE_COUNT);
constexpr const char* StateNames[] = { "M10D_STATE_DISABLED", "M10D_STATE_COMPLETED",
                                       "M10D_STATE_FIGHT_DOWN_STEPS" };
constexpr MissionScript Script = { .m_pEntityName = "mis_10D_brackenhallvarious_boathouse",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_pfnTerminate = Terminate };
}

void Mission10D::Register()
{
    constexpr float HighSteps = 0.7f;
    s_mission = {};
    s_mission.Register(Script,
                       { .m_pfnSaveState = SaveState, .m_pfnLoadState = LoadState, .m_pfnSkip = Skip });
    PlayerFlitstride::Enabled = true;
    Player::BodyHeightOffset = HighSteps;
}
