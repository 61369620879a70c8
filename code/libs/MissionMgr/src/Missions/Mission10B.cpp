/*
 * Scripts the way down the collapsing stairs: the party descends together until the stairs part
 * it, then fights apart, is reunited and fights a last battle. The state functions share the
 * global record s_mission, whose m_step holds the current step and the one-time marks that keep
 * events from repeating. m_restartLocation (0, 1 or 2) tells LoadState and EnterFight where to
 * take up again. There are two pairs of companions in turn: the first is removed after the
 * collapse, the second is placed at the reunion.
 */
#include "Mission10B.h"

#include "Camera/CameraMgr.h"
#include "Entity/Spawner2.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/CameraRegions.h"
#include "Region/RegionMgr.h"
#include "Scripts.h"

#include <cstdio>
#include <iterator>
#include <utility>

Mission10BRecord g_mission10B;

namespace
{
// The values index States and StateNames, so all three must keep one order; the static_assert
// checks the length of States alone.
enum M10B_STATE : std::int32_t
{
    M10B_STATE_DISABLED = MISSION_DISABLED,
    M10B_STATE_COMPLETED = MISSION_COMPLETED,
    M10B_STATE_BEFORE_SEPERATION,
    M10B_STATE_FREEFORM_FIGHT_DOWN_STAIRS,
    M10B_STATE_COUNT,
};

constexpr char FirstTobbin[] = "Tobbin:TOBBIN_FINALE";
constexpr char FirstVelmira[] = "Velmira:VELMIRA_FINALE";
constexpr char SecondTobbin[] = "Tobbin2:TOBBIN_FINALE";
constexpr char SecondVelmira[] = "Velmira2:VELMIRA_FINALE";
constexpr char TobbinsLoop[] = "M10B_SPAWN_LoopingForTobbin";
constexpr char VelmirasLoop[] = "M10B_SPAWN_LoopingForVelmira";
constexpr char TobbinsTargets[] = "M10B_REG_TobbinTargetRegion_2";
constexpr char VelmirasTargets[] = "M10B_REG_VelmiraTargetRegion_2";
constexpr char ComingDownLeft[] = "M10B_REG_C_ComingDownTheLeft";
constexpr char ComingDownRight[] = "M10B_REG_C_ComingDownTheRight";
constexpr char FirstGroup[] = "M10B_SPAWN_0_Classic_1";
constexpr char SecondGroup[] = "M10B_SPAWN_0_Classic_2";
constexpr char LocationVariable[] = "M10BRestartLocation";
constexpr float UsualTime = -1; // of a text

Mission10BRecord& s_mission = g_mission10B;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

Grimcloak2* GetTobbin()
{
    return s_mission.m_companions.m_tobbin.Get();
}

Grimcloak2* GetVelmira()
{
    return s_mission.m_companions.m_velmira.Get();
}

// Clears the scripted request, so it must be called before a new request on the same companion,
// not after it. Null is accepted, so callers can pass GetTobbin() or an entry of the pair
// unchecked.
void LookAtHero(Grimcloak2* companion)
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!companion || !hero)
        return;
    companion->ClearScriptedRequest();
    LookAt(companion, hero->GetPosition());
}

// The flag stays until it is set again: TakeCorners turns it on, a stumble or FightHandToHand
// turns it off.
void SetUnharmed(bool on)
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->m_invulnerable = on;
}

// Each in a corner, from which he shoots.
void TakeCorners(const char* tobbinLocator, GC2_TYPE tobbinSide, const char* velmiraLocator,
                 GC2_TYPE velmiraSide)
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->ClearScriptedRequest();
    TakeHighCover(GetTobbin(), tobbinLocator, tobbinSide);
    TakeHighCover(GetVelmira(), velmiraLocator, velmiraSide);
    SetUnharmed(true);
}

void FollowDown(const char* tobbinLocator, const char* velmiraLocator)
{
    FollowHeroTo(GetTobbin(), tobbinLocator, -4.5f);
    FollowHeroTo(GetVelmira(), velmiraLocator, -1.5f);
}

void StopShooting()
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        Shoot(companion, false);
}

// ---- Events

void OnStumbleAldren(const char* locator, CeScreen*)
{
    Vec3 point;
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    // Without a known locator there is no hit and no knock-back, but the companions still become
    // scripted and lose their protection.
    const bool isKnown = locator && GetLocatorPosition(locator, &point);
    // A dashing hero is not hit now; the mark leaves the stumble pending.
    if (PlayerFlitstride::IsDashing())
        s_mission.m_stumblePending = true;
    else if (hero && isKnown)
        hero->GetHit(point);
    s_mission.m_companions.SetType(GC2_TYPE_SCRIPTED);
    SetUnharmed(false);
    if (isKnown)
        s_mission.m_companions.KnockBackFrom(point);
}

// A companion on a path is passed over, since LookAtHero would clear his scripted request.
void LetIdleLookAtHero()
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion && !companion->m_followingPath)
            LookAtHero(companion);
}

void OnLookAtAldren(const char*, CeScreen*)
{
    LetIdleLookAtHero();
}

constexpr MissionEventEntry Events[] = {
    { "M10B_StumbleAldren", OnStumbleAldren },
    { "M10B_LookAtAldren", OnLookAtAldren },
};

int StateCompleted(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    // The fade of 0.2 that FightLastBattle starts along with this state fits within the wait of
    // 0.3.
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > 0.3f)
        MissionMgr::OnMissionComplete(&s_mission.m_handle);
    return 0;
}

// ---- Until the stairs fall

void LeadDown(const char* tobbinPath, EscortSettings::Gait tobbinGait, const char* velmiraPath,
              EscortSettings::Gait velmiraGait, bool setsOffAtOnce)
{
    const auto settings = [=](EscortSettings::Gait gait)
    {
        return EscortSettings{ .m_mode = EscortSettings::LeadAlways,
                               .m_gait = gait,
                               .m_noInitialTurn = setsOffAtOnce };
    };
    SendAlongPath(GetTobbin(), tobbinPath, settings(tobbinGait));
    SendAlongPath(GetVelmira(), velmiraPath, settings(velmiraGait));
}

// Moves a companion only if he is more than 0.5 from the locator, so one who has arrived does not
// jump.
void PutAtLocator(const Grimcloak2* companion, const char* name, const char* locator)
{
    constexpr float Near = 0.5f;
    Vec3 place;
    if (companion && GetLocatorPosition(locator, &place) &&
        LevelDistance(companion->GetPosition(), place) > Near)
        PlaceEntityAtLocator(name, locator);
}

void SeparateParty()
{
    SetMusicState("MarbleStairs_StairCollapse1");
    PutAtLocator(GetTobbin(), FirstTobbin, "M10B_LOC_A_T+VLeadGoto_3");
    PutAtLocator(GetVelmira(), FirstVelmira, "M10B_LOC_A_T+VLeadGoto_4");
    LeadDown("M10B_PATH_Tobbin_1", EscortSettings::Run, "M10B_PATH_Velmira_1", EscortSettings::RunUnderFire,
             true);
    // Set before saving, since SaveState writes this number and LoadState picks the state by it.
    s_mission.m_restartLocation = 1;
    MissionMgr::SaveCheckpointAt("M10B_REG_A_Checkpoint_1");
}

// Or there already.
bool AreBothOnTheirWay()
{
    // A missing companion counts as on his way, so he cannot hold the script up.
    const auto isOnHisWay = [](const Grimcloak2* companion)
    { return !companion || companion->m_followingPath || IsFree(companion); };
    return isOnHisWay(GetTobbin()) && isOnHisWay(GetVelmira());
}

// Goes through five steps, at most one per update: turn the companions to the hero, wait for the
// opening movie, lead down at the first region, part the party at the second, then wait for the
// stairs movie before the fight begins.
int StateBeforeSeparation(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        step = {};
    if (phase != STATE_UPDATE)
        return 0;
    switch (step.m_step)
    {
    case 0:
        if (StingCamera* const sting = RegionMgr::FindRegion<StingCamera>("M10B_REG_A_StartSting"))
            sting->m_startRequested = true;
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            LookAtHero(companion);
        step.GoTo(1);
        break;
    case 1:
        if (!HasMovieFinished("M10B_ETL_A_StartEtl"))
            break;
        MissionMgr::SetObjectiveText("CHP_8_M10C_CHTB", UsualTime);
        s_mission.m_companions.SendTo("M10B_LOC_A_T+VLeadGoto_2", "M10B_LOC_A_T+VLeadGoto_1");
        step.GoTo(2);
        break;
    case 2:
        if (TakeRegion("M10B_REG_A_T+VLead_1") && step.Once(0))
        {
            StartPlacedEffect("M10B_VFX_B_StairDustFall_1");
            LeadDown("M10B_PATH_Tobbin_Short", EscortSettings::Run, "M10B_PATH_Velmira_Short",
                     EscortSettings::Run, false);
        }
        // Without mark 0, two companions standing free would pass the test before they had been
        // sent, and the walk would be skipped.
        if (step.Has(0) && AreBothOnTheirWay())
            step.GoTo(3);
        break;
    case 3:
        LetIdleLookAtHero();
        if (TakeRegion("M10B_REG_A_Seperation"))
        {
            SeparateParty();
            step.GoTo(4);
        }
        break;
    case 4:
        if (!HasMovieFinished("First_Stairs_ETL"))
            break;
        OpenJoins({ "NavJoinDJ" }, false);
        SetState(M10B_STATE_FREEFORM_FIGHT_DOWN_STAIRS);
        break;
    }
    return 0;
}

// ---- The fight, while the party is apart

enum Fight
{
    // These are marks for Once and Has, not steps, and their order is not a strict order of
    // events. CEASED can be set while LOOPS_STOPPED is not, if the cease-fire region is taken
    // before the fifth kill.
    SPECIAL_CASE, // the first enemies stand at the turret's side
    SPECIAL_CASE_DONE,
    OBJECTIVE_SHOWN,
    OBJECTIVE_SHOWN_AGAIN,
    COLLAPSED,
    LOOPS_STOPPED,
    CEASED,
    STOOD_DOWN,
    SENT_ON,
    REUNITED,
    FIRST_SPAWNED,
    SECOND_ORDERED,
    BATTLE_OVER,
    TOO_CLOSE,
    FINAL_GOTO,
};

void BeginAmbush()
{
    // Indexed by kind, so it needs an entry for each of the STAIR_ENEMY_COUNT kinds; the first two
    // share a turret. The same kind goes to the director, so turret and enemies match.
    constexpr const char* turrets[] = { "M10B_TURRET_B_Turret_1_HighCover",
                                        "M10B_TURRET_B_Turret_1_HighCover", "M10B_TURRET_B_Turret_1_Sniper" };
    ScriptStep& step = s_mission.m_step;
    const int kind = rand() % STAIR_ENEMY_COUNT;
    OpenJoins({ "NavJoinDK" }, false);
    if (kind == STAIR_HIGH_COVER)
        step.Once(SPECIAL_CASE);
    CreateEntities({ turrets[kind] });
    s_mission.m_director.m_on = true;
    s_mission.m_director.Start({ .m_count = 4, .m_kind = kind, .m_allowInView = true });
    CreateEntities({ "M10B_REG_B_FakeFireTarget_1", "M10B_REG_LocationTracker_West" });
    TakeCorners("LOC_COVER_HR_28", GC2_TYPE_COVER_HIGH_RIGHT, "LOC_COVER_HL_25", GC2_TYPE_COVER_HIGH_LEFT);
    CreateEntities({ "M10B_REG_TobbinTargetRegion_1", "M10B_REG_VelmiraTargetRegion_1" });
    step.GoTo(2);
}

// Tried on each update until it succeeds: while the wanted soldier has not spawned, or the hero is
// in neither region, it returns without the mark. Just one soldier is placed, as both regions are
// then removed together.
void PlaceFirstEnemies()
{
    constexpr char Left[] = "M10B_REG_A_FirstSpawnSpecialCase_Left";
    constexpr char Right[] = "M10B_REG_A_FirstSpawnSpecialCase_Right";
    const char* const spawner = s_mission.m_director.m_spawner;
    Grimcloak2* const first = GetSpawnedSoldier(spawner, 0);
    Grimcloak2* const second = GetSpawnedSoldier(spawner, 1);
    if (first && IsHeroIn(Left))
        TakeHighCover(first, "LOC_COVER_HR_30", GC2_TYPE_COVER_HIGH_RIGHT);
    else if (second && IsHeroIn(Right))
        TakeHighCover(second, "LOC_COVER_HL_27", GC2_TYPE_COVER_HIGH_LEFT);
    else
        return;
    KillEntities({ Left, Right });
    s_mission.m_step.Once(SPECIAL_CASE_DONE);
}

void HintAtDash()
{
    constexpr float Delay = 20;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (s_mission.m_hintDone || !hero)
        return;
    // A hero seen dashing needs no hint, and the mark ends the checks. Otherwise the hint comes
    // after 20 unscaled seconds, so slow motion does not stretch the wait, and is held back while
    // he has half his health or less.
    s_mission.m_hintDone = PlayerFlitstride::IsDashing();
    if (!s_mission.m_hintDone && UnscaledNow() > s_mission.m_hintTime + Delay &&
        hero->m_health > hero->m_maximumHealth / 2)
    {
        MissionMgr::ShowInfoText("CHP_8_M10C_HNMA", UsualTime);
        s_mission.m_hintDone = true;
    }
}

// With atOnce false the spawners are told to stop, and the soldiers already out are left to be
// fought. With true those are killed and the spawners removed as well.
void StopLoops(bool atOnce)
{
    for (const char* name : { TobbinsLoop, VelmirasLoop })
        if (Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get())
        {
            spawner->m_stopAfterWave = true;
            spawner->m_neverDies = false;
            if (spawner->m_pCurrentWave)
                spawner->m_pCurrentWave->m_stopSpawning = true;
            if (atOnce)
            {
                spawner->KillCurrentWaveMembers(true);
                KillEntities({ name });
            }
        }
}

void CeaseFire()
{
    StopLoops(true);
    KillEntities({ "M10B_REG_TobbinTargetRegion_1", "M10B_REG_VelmiraTargetRegion_1" });
    CreateEntities({ "M10B_REG_LocationTracker_Floor_6" });
    s_mission.m_step.Once(CEASED);
    // Once SENT_ON is set the companions are leaving, and a hold request would get in the way of
    // that.
    if (s_mission.m_step.Has(SENT_ON))
        return;
    const auto hold = [](Grimcloak2* companion, const char* locator)
    {
        Vec3 place;
        TakeOver(companion);
        LookAtHero(companion);
        if (!companion || !GetLocatorPosition(locator, &place))
            return;
        companion->SetForcedTarget(nullptr);
        companion->RequestHoldPos(place);
    };
    hold(GetTobbin(), "M10B_LOC_B_TobbinHelp");
    hold(GetVelmira(), "M10B_LOC_B_VelmiraHelp");
}

void FightApart()
{
    ScriptStep& step = s_mission.m_step;
    // Comes before the LOOPS_STOPPED test, so the cease-fire can still happen after the loops have
    // been stopped.
    if (TakeRegion("M10B_REG_B_CeaseRandHFire"))
        return CeaseFire();
    if (step.Has(LOOPS_STOPPED))
        return;
    constexpr char TobbinSpeaks[] = "REG_Dialogue_HVb_Tobbin_Seperated01";
    constexpr char VelmiraSpeaks[] = "REG_Dialogue_HVb_Velmira_Seperated01";
    s_mission.WatchLoopingSpawner(TobbinsLoop, TobbinSpeaks, GetTobbin());
    s_mission.WatchLoopingSpawner(VelmirasLoop, VelmiraSpeaks, GetVelmira());
    // The third kill brings the objective again, the fifth stops the loops. Should the count go
    // from 2 to 5 between updates, both happen in one.
    if (s_mission.m_companionKills > 2 && step.Once(OBJECTIVE_SHOWN_AGAIN))
    {
        MissionMgr::SetObjectiveText("CHP_8_M10C_FDSR", UsualTime);
        TriggerDialogue(VelmiraSpeaks);
    }
    if (s_mission.m_companionKills >= 5 && step.Once(LOOPS_STOPPED))
        StopLoops(false);
}

// Keeps the companions aiming on each update until the floor region made by CeaseFire has been
// left and no enemy remains. LookAtHero goes before the animation because it clears the scripted
// request.
void StandDown()
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        s_mission.AimCompanion(companion);
    if (!RegionMgr::HasLeftRegion("M10B_REG_LocationTracker_Floor_6") || s_mission.CountEnemies() > 0)
        return;
    StopShooting();
    for (Grimcloak2* companion : s_mission.m_companions.Get())
    {
        LookAtHero(companion);
        if (companion)
            companion->RequestPlayAnimation("ReadyIdle", true);
    }
    s_mission.m_step.Once(STOOD_DOWN);
}

// Waits until neither companion is busy with a scripted request, here the walk begun by SendTo.
// Emptying m_companions makes room for the second pair.
void RemoveFirstPair()
{
    for (const Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion && companion->IsScripted() && companion->IsScriptedRequestBusy())
            return;
    KillEntities({ FirstTobbin, FirstVelmira });
    s_mission.m_companions = {};
    s_mission.m_firstPairGone = true;
}

void PlaceSecondPair()
{
    s_mission.m_companions.FindOrMake(SecondTobbin, SecondVelmira);
    CreateEntities({ TobbinsTargets, VelmirasTargets });
    TakeCorners("LOC_COVER_HL_26", GC2_TYPE_COVER_HIGH_LEFT, "LOC_COVER_HR_29", GC2_TYPE_COVER_HIGH_RIGHT);
}

bool HasComeDown()
{
    return RegionMgr::HasLeftRegion(ComingDownLeft) || RegionMgr::HasLeftRegion(ComingDownRight);
}

void Reunite()
{
    KillEntities({ ComingDownLeft, ComingDownRight, "M10B_REG_B_Reunited" });
    // As in SeparateParty, the number is set before the checkpoint. On a restart EnterFight does
    // the matching part: balcony flag off, straight to step 3.
    s_mission.m_restartLocation = 2;
    MissionMgr::SetObjectiveText("CHP_8_M10C_GTE", UsualTime);
    SetMusicState("MarbleStairs_Reunited");
    MissionMgr::SaveCheckpointAt("M10B_REG_A_Checkpoint_2");
    g_grimcloakBalconyFalls = false;
    s_mission.m_step.GoTo(3);
}

void FightSeparated()
{
    ScriptStep& step = s_mission.m_step;
    if (step.Has(SPECIAL_CASE) && !step.Has(SPECIAL_CASE_DONE))
        PlaceFirstEnemies();
    // Once stands last in such conditions, so the mark is not used up before the rest holds.
    if (step.GetSeconds() > 2 && step.Once(OBJECTIVE_SHOWN))
    {
        OpenJoins({ "NavJoinGJ" }, false);
        MissionMgr::SetObjectiveText("CHP_8_M10C_FDSR", UsualTime);
    }
    HintAtDash();
    if (IsHeroIn("M10B_REG_B_StaircaseCollapse") && step.Once(COLLAPSED))
    {
        CameraMgr::StartShake(3, 1.5f);
        CreateEntities({ "M10B_REG_POI_1" });
        // Restarts the step's clock, so the companions are sent on 2.5 seconds after the collapse.
        // An objective still due waits anew: with a collapse at 1.5 seconds it appears after 3.5,
        // not 2.
        step.m_startTime = UnscaledNow();
    }
    if (!step.Has(CEASED))
        FightApart();
    if (!step.Has(STOOD_DOWN) && !step.Has(SENT_ON))
        StandDown();
    // RemoveFirstPair sits in the else branch, so it first looks on the update after SendTo, when
    // the walk has been requested.
    if (step.Has(COLLAPSED) && step.GetSeconds() > 2.5f && step.Once(SENT_ON))
    {
        StopShooting();
        s_mission.m_companions.SendTo("M10B_LOC_B_PostSeperationNPCGoto_1",
                                      "M10B_LOC_B_PostSeperationNPCGoto_2");
    }
    else if (step.Has(SENT_ON) && !s_mission.m_firstPairGone)
        RemoveFirstPair();
    // The first pair must be gone, because the second goes into the same m_companions that
    // RemoveFirstPair empties.
    if (s_mission.m_firstPairGone && !step.Has(REUNITED) &&
        (IsHeroIn("M10B_REG_B_Reunited") || HasComeDown()))
    {
        step.Once(REUNITED);
        PlaceSecondPair();
    }
    if (step.Has(REUNITED) && HasComeDown())
        Reunite();
}

// ---- The last battle, at the foot of the stairs

void KillStairSpawners()
{
    // West spawners are removed from floor 5 down: floor 5 gives M10B_SPAWN_5_Sniper_East and
    // M10B_SPAWN_5_Sniper_West, a higher floor the East name alone.
    constexpr int LowestOfWest = 5;
    for (int floor = StairDirector::TopFloor; floor >= 2; --floor)
        for (const char* kind : { "HighCover", "Dueller", "Sniper" })
            for (const char* side : { "East", "West" })
            {
                char name[64];
                snprintf(name, sizeof name, "M10B_SPAWN_%i_%s_%s", floor, kind, side);
                if (*side == 'E' || floor <= LowestOfWest)
                    KillEntities({ name });
            }
}

void BeginLastBattle()
{
    OpenJoins({ "NavJoinAB_1" }, false);
    // Stopped first, so that the director is no longer running when the stair spawners are
    // removed.
    s_mission.m_director.Stop();
    KillStairSpawners();
    TakeCorners("LOC_COVER_HR_27", GC2_TYPE_COVER_HIGH_RIGHT, "LOC_COVER_HL_24", GC2_TYPE_COVER_HIGH_LEFT);
    SetMusicState("MarbleStairs_ReunitedStartUp");
    CreateEntities({ FirstGroup });
}

// Reached from the first group's arrival, from the marker region or from a restart. exchange
// returns the old value, so only the first call does the work.
void ShowSecondObjective()
{
    if (std::exchange(s_mission.m_objective2Shown, true))
        return;
    KillEntities({ "M10B_OBJ_1" });
    CreateEntities({ "M10B_OBJ_2" });
    KillEntities({ "M10B_REG_C_KillObjMarker1" });
}

void SendLastGroups()
{
    constexpr float FewLeft = 0.34f;
    ScriptStep& step = s_mission.m_step;
    const Spawner2* const first = EntityRef<Spawner2>::Find(FirstGroup).Get();
    if (!first)
        return;
    if ((first->IsFinished() || GetSpawnedSoldier(FirstGroup, 0)) && step.Once(FIRST_SPAWNED))
    {
        KillEntities({ TobbinsTargets, VelmirasTargets });
        ShowSecondObjective();
    }
    // In a wave of three the second group follows when one is left (0.33), but not at two (0.67).
    // IsFinished covers a first group that no longer has a current wave.
    if ((first->IsFinished() ||
         (first->m_pCurrentWave && first->m_pCurrentWave->GetRemainingFraction() < FewLeft)) &&
        step.Once(SECOND_ORDERED))
        CreateEntities({ SecondGroup });
    if (step.Has(FIRST_SPAWNED) && IsSpawnerBeaten(FirstGroup) && IsSpawnerBeaten(SecondGroup) &&
        step.Once(BATTLE_OVER))
        SetMusicState("MarbleStairs_EndCombat");
}

void FightHandToHand()
{
    s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
    SetUnharmed(false);
    KeepToCoverIn(GetTobbin(), "M10B_REG_C_TobbinBottomTether");
    KeepToCoverIn(GetVelmira(), "M10B_REG_C_VelmiraBottomTether");
    KillEntities({ "M10B_REG_C_CheckEnemiesAreTooClose" });
}

// On towards the way out; they fight again when somebody is left by then.
void LeadOut()
{
    constexpr char VelmirasPlace[] = "M10B_LOC_C_FinalGoto_4";
    constexpr float Near = 6;
    ScriptStep& step = s_mission.m_step;
    const int enemies = s_mission.CountEnemies();
    // The companions set off once the first group has spawned and either no enemy is left or the
    // hero is halfway across. Removing the too-close region then keeps FightHandToHand from
    // starting later.
    if (!step.Has(FINAL_GOTO))
    {
        if (!step.Has(FIRST_SPAWNED) || (enemies > 0 && !IsHeroIn("M10B_REG_C_HalfwayAcross")))
            return;
        step.Once(FINAL_GOTO);
        OpenJoins({ "NavJoinAB_1" }, true);
        FollowDown("M10B_LOC_C_FinalGoto_3", VelmirasPlace);
        KillEntities({ "M10B_REG_C_HalfwayAcross", "M10B_REG_C_CheckEnemiesAreTooClose" });
        return;
    }
    // Velmira's type and position decide for both. With enemies about, the two take up the fight
    // once Velmira is within 6 of the locator; when none are left they go on to the next two
    // locators.
    const Grimcloak2* const velmira = GetVelmira();
    Vec3 place;
    if (!velmira)
        return;
    if (velmira->m_type == GC2_TYPE_COMPANION)
    {
        if (enemies == 0)
            FollowDown("M10B_LOC_C_FinalGoto_1", "M10B_LOC_C_FinalGoto_2");
    }
    else if (enemies > 0 && GetLocatorPosition(VelmirasPlace, &place) &&
             LevelDistance(velmira->GetPosition(), place) < Near)
        s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
}

void FightLastBattle()
{
    if (TakeRegion("M10B_REG_C_StartCombat"))
        BeginLastBattle();
    SendLastGroups();
    if (!s_mission.m_step.Has(TOO_CLOSE) && IsAnyNPCInRegion("M10B_REG_C_CheckEnemiesAreTooClose"))
    {
        s_mission.m_step.Once(TOO_CLOSE);
        FightHandToHand();
    }
    if (TakeRegion("M10B_REG_C_KillObjMarker1"))
        ShowSecondObjective();
    if (TakeRegion("M10B_REG_C_KillObjMarker2"))
    {
        KillEntities({ "M10B_OBJ_2" });
        CreateEntities({ "M10B_OBJ_3" });
    }
    LeadOut();
    if (TakeRegion("M10B_REG_C_EndMission"))
    {
        SetMusicState("MarbleStairs_EndCombat");
        FadeOut(0.2f);
        SetState(M10B_STATE_COMPLETED);
    }
}

void EnterFight()
{
    ScriptStep& step = s_mission.m_step;
    // The fresh step also drops mark 0, which the previous state used for its own purpose. Here it
    // means SPECIAL_CASE and would set off PlaceFirstEnemies whatever kind was drawn.
    step = {};
    s_mission.m_hintTime = UnscaledNow();
    // They leave their paths before the path entities are removed.
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->StopFollowingPath();
    KillEntities(
        { "M10B_PATH_Tobbin_1", "M10B_PATH_Tobbin_Short", "M10B_PATH_Velmira_1", "M10B_PATH_Velmira_Short" });
    if (s_mission.m_restartLocation == 2)
    {
        g_grimcloakBalconyFalls = false;
        step.GoTo(3);
        return;
    }
    CreateEntities({ TobbinsLoop, VelmirasLoop });
    step.GoTo(1);
}

int StateFight(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        EnterFight();
    if (phase != STATE_UPDATE)
        return 0;
    if (TakeRegion("M10B_REG_B_Down3_WindowBlowout"))
    {
        PlayScreenMovie("Window_blow_out_ETL");
        CreateEntities({ "M10B_B_SPAWN_Down3_1" });
    }
    // The director test comes first, so the region is not taken before BeginAmbush has shut the
    // join that is opened again here.
    if (s_mission.m_director.m_on && TakeRegion("M10B_REG_A_ReactivateDonkeyKondNavJoin"))
        OpenJoins({ "NavJoinDK" }, true);
    switch (s_mission.m_step.m_step)
    {
    case 1:
        if (s_mission.m_step.GetSeconds() > (s_mission.m_restarted ? 2.5f : 1))
            BeginAmbush();
        break;
    case 2:
        FightSeparated();
        break;
    case 3:
        FightLastBattle();
        break;
    }
    return 0;
}

// ---- The script

void Update(void* owner)
{
    MissionCommon::Update(owner);
    s_mission.UpdateStairs();
}

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    SaveNumber(s_mission, LocationVariable, s_mission.m_restartLocation);
}

// Brings about what the earlier stages would have left behind: joins, objective, the second pair,
// the stage of both stairs, and the marks that the first pair and the slow motion are over.
void RestoreLastBattle()
{
    OpenJoins({ "NavJoinBI", "NavJoinBC", "NavJoinDJ", "NavJoinGJ" }, false);
    MissionMgr::SetObjectiveText("CHP_8_M10C_GTE", UsualTime);
    ShowSecondObjective();
    PlaceSecondPair();
    s_mission.m_firstPairGone = s_mission.m_slowMotionDone = true;
    SetCoverStage("First_stairs_wow_object", 1);
    SetCoverStage("second_stairs_wow_object", 1);
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // Read before the rest, since it picks the state, the pair and the stage of the stairs: 0
    // starts before the separation, 1 enters the fight with the first pair, 2 goes to the last
    // battle with the second.
    s_mission.m_restartLocation = LoadNumber(s_mission, LocationVariable);
    GiveStorySpells();
    SetState(s_mission.m_restartLocation == 0 ? M10B_STATE_BEFORE_SEPERATION
                                              : M10B_STATE_FREEFORM_FIGHT_DOWN_STAIRS);
    if (s_mission.m_restartLocation == 2)
        RestoreLastBattle();
    else
    {
        OpenJoins({ "NavJoinAB_4", "NavJoinAB_5" }, false);
        CreateEntities({ "M10B_OBJ_1" });
        s_mission.m_companions.FindOrMake(FirstTobbin, FirstVelmira);
    }
    if (s_mission.m_restartLocation == 1)
    {
        s_mission.m_restarted = true;
        OpenJoins({ "NavJoinDJ" }, false);
        // These are the corners BeginAmbush sends them to, so the pair is already in place when
        // the ambush starts.
        PlaceEntityAtLocator(FirstTobbin, "LOC_COVER_HR_28");
        PlaceEntityAtLocator(FirstVelmira, "LOC_COVER_HL_25");
        SetCoverStage("First_stairs_wow_object", 1);
    }
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
        {
            companion->m_scriptedShotIntervalMin = 2;
            companion->m_scriptedShotIntervalRange = 0;
        }
}

void Skip(void* owner)
{
    FadeOut(2);
    MissionCommon::Skip(owner);
}

// Time scale and dash distance are global and outlive the mission, so both are put back here.
void Terminate(void* owner)
{
    if (s_mission.m_slowMotion)
        ResetTimeScale(0);
    PlayerFlitstride::Distance = s_mission.m_savedDashDistance;
    MissionCommon::Terminate(owner);
}

constexpr StateFunction States[] = { nullptr, StateCompleted, StateBeforeSeparation, StateFight };
static_assert(std::size(States) == M10B_STATE_COUNT);
constexpr const char* StateNames[] = { "M10B_STATE_DISABLED", "M10B_STATE_COMPLETED",
                                       "M10B_STATE_BEFORE_SEPERATION",
                                       "M10B_STATE_FREEFORM_FIGHT_DOWN_STAIRS" };
constexpr MissionScript Script = { .m_pEntityName = "mis_10B_brackenhallvarious_stairs",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_pfnTerminate = Terminate };
}

void Mission10B::Register()
{
    // The record is cleared before the dash distance is saved in it; the other way round,
    // Terminate would have nothing to restore.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = Skip });
    s_mission.m_savedDashDistance = PlayerFlitstride::Distance;
    PlayerFlitstride::Enabled = true;
    g_grimcloakWideSelector = g_grimcloakBalconyFalls = true;
}
