/*
 * Runs the corridor fight of the mission and hooks its callbacks, state table and level events
 * into the mission system. Register clears the one shared record, s_mission, and Start enters the
 * intro state. From then on Update runs the current state, then the battle effects, the hint texts
 * and the friends' walks. Inside the rafters state, m_step leads through four smaller steps, and
 * switches set by the level's films set off the blasts there. The blast state then hands over to
 * the battlement states, which belong to the record. SaveState and LoadState carry progress across
 * checkpoints.
 */
#include "Mission10A.h"

#include "Camera/CameraMgr.h"
#include "Camera/ZoomToEntityCamera.h"
#include "Entity/DestructableCover.h"
#include "Entity/GameEffect.h"
#include "Entity/Spawner2.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/CameraRegions.h"
#include "Region/RegionMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "Scripts.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>

namespace
{
constexpr char Tobbin[] = "Tobbin:TOBBIN_FINALE";
constexpr char Velmira[] = "Velmira:VELMIRA_FINALE";
constexpr char CorridorCoverTobbin[] = "LOC_COVER_HL_Tobbin_2";
constexpr char CorridorCoverVelmira[] = "LOC_COVER_HR_Velmira_2";
constexpr char TobbinsPath[] = "M10A_PATH_A_Tobbin_Original";
constexpr char VelmirasPath[] = "M10A_PATH_A_Velmira_Original";
constexpr char BranchVariable[] = "M10ABranchedSpawningDueToPlayerLeggingIt";
constexpr float UsualTime = -1; // of a text

struct RoofGroup
{
    const char* m_pVariable;
    const char* m_pSpawner;
};
// The rows follow the order of M10ARoofGroup, because SaveState and LoadState use one index for
// this table and for m_roofGroups. The assert below catches a missing row, but not two swapped
// ones.
constexpr RoofGroup RoofGroups[] = {
    { "M10ARestoreRoofSnipers_1", "M10A_SPAWN_B1_3" },
    { "M10ARestoreRoofSnipers_2", "M10A_SPAWN_B2_1_Snipers" },
    { "M10ARestoreRoofDuellers", "M10A_SPAWN_B2_1" },
    { "M10ARestoreRoofReinforce", "M10A_SPAWN_B2_1_Reinforce" },
};
static_assert(std::size(RoofGroups) == ROOF_GROUP_COUNT);

// Register resets this record as a whole, so whatever must outlast a restart has to go into the
// save or live outside it, as g_branchedSpawning does.
Mission10ARecord s_mission;

Mission10ARecord& Of(void* owner)
{
    return *static_cast<Mission10ARecord*>(owner);
}

void HoldHero(bool on)
{
    // The exchange stores the new wish and returns the old one, so the hero is touched only on a
    // change and repeated releases, as in TeachDash, do nothing.
    if (std::exchange(s_mission.m_heroHeld, on) == on)
        return;
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
    {
        hero->m_held = on;
        hero->m_permissions.m_sprint = !on;
    }
}

// Acts only if GiveDash has slowed the clock, so both TeachDash and Terminate can call it, and a
// time scale set elsewhere is left alone.
void RestoreClock()
{
    if (std::exchange(s_mission.m_clockSlowed, false))
        ResetTimeScale(0);
}

void SendAlong(Grimcloak2* soldier, const char* path, float offset, bool backsAway)
{
    SendAlongPath(
        soldier, path,
        { .m_mode = EscortSettings::LeadAhead, .m_backAway = backsAway, .m_distanceOffset = offset });
}

void StopFriendsOnPaths()
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->StopFollowingPath();
}

// ---- Events of the level's films and regions

void OnOpenDoor(const char*, CeScreen*)
{
    s_mission.m_doorOpenEvent = true;
}

void OnActivateFlitstrideTrail(const char* data, CeScreen*)
{
    int index = 0;
    // The range 0 to 16 matches the 17 entries of the table in PlayTrail, which does not check its
    // index. Change both together.
    if (ReadEventNumber(data, 0, 16, &index))
        s_mission.PlayTrail(index);
}

void OnActivateWowInfo(const char* data, CeScreen*)
{
    int index = 0;
    // Accepts 0 to 3. RunToTheRafters uses up switches 0 to 2 as its three blasts; LoadState sets
    // switch 3 itself when the battlements are loaded.
    if (ReadEventNumber(data, 0, Mission10ARecord::WowSwitches - 1, &index))
        s_mission.m_wow[index] = true;
}

constexpr MissionEventEntry Events[] = {
    { "M10A_CreateCoverRegion", OnCreateNamedEntity },
    { "M10A_OpenDoor", OnOpenDoor },
    { "M10A_ActivateFlitstrideTrail", OnActivateFlitstrideTrail },
    { "M10A_ActivateWOWInfo", OnActivateWowInfo },
};

// ---- Once a frame, whatever the state

void UpdateBattleEffect(const char* name, bool on)
{
    const GameEffect* const effect = EntityRef<GameEffect>::Find(name).Get();
    // Comparing with the real state of the effect lets this run every frame without starting a
    // running effect again. An effect that is not found is passed over.
    if (effect && effect->IsRunning() != on)
        (on ? StartPlacedEffect : StopPlacedEffect)(name);
}

// The two flags are requests, and each is cleared only after its effect has had a last update,
// which stops it. When m_cellEffect comes on, the interior effect is switched off once and its
// request dropped. The cell effect then lasts until the hero leaves the region, which stops it and
// drops that request too.
void UpdateBattleEffects()
{
    const bool isInCell = IsHeroIn("M10A_REG_BattleCell_1");
    if (s_mission.m_interiorEffect)
        UpdateBattleEffect("VFX_Battle_Interior", isInCell && !s_mission.m_cellEffect);
    s_mission.m_interiorEffect &= !s_mission.m_cellEffect;
    if (s_mission.m_cellEffect)
        UpdateBattleEffect("VFX_Battle_Cell", isInCell);
    s_mission.m_cellEffect &= isInCell;
}

void ShowDemoTexts()
{
    constexpr std::pair<const char*, const char*> texts[] = {
        { "M10A_REG_A_DemoText_1", "DEMO_CHP_1_M01_MH" },
        { "M10A_REG_A_DemoText_2", "CHP_1_M01_FSB" },
        { "M10A_REG_A_DemoText_3", "CHP_1_M01_FS" },
        { "M10A_REG_A_DemoText_4", "Demo_CHP_1_M01_CT" },
    };
    static bool s_shown[std::size(texts)];
    const bool isTime = HasMovieFinished("M10A_ETL_A_StartEtl");
    for (std::size_t i = 0; i < std::size(texts); ++i)
    {
        const bool shows = isTime && !s_shown[i] && IsHeroIn(texts[i].first);
        if (shows)
            MissionMgr::ShowInfoText(texts[i].second, UsualTime);
        // The marks are static and so outlive the mission. They are wiped as long as the opening
        // film has not finished, which lets the texts appear again on another run.
        s_shown[i] = isTime && (s_shown[i] || shows);
    }
}

void UpdateGotoTracker(GotoTracker& tracker, Grimcloak2* soldier)
{
    Vec3 goal;
    // Leaves the tracker as it is, so a friend or locator that cannot be found now is tried again
    // next frame.
    if (!tracker.m_active || !soldier || !GetLocatorPosition(tracker.m_pLocator, &goal))
        return;
    if (tracker.m_step == 0)
    {
        SendTo(soldier, tracker.m_pLocator);
        tracker.m_step = 1;
    }
    else if (tracker.m_step == 1 && !soldier->IsScriptedRequestBusy())
    {
        constexpr float Near = 1;
        tracker.m_active = LevelDistance(soldier->GetPosition(), goal) >= Near;
        tracker.m_step = 2;
        if (Vec3 door; GetLocatorPosition("M10A_LOC_B3_Objective_1", &door))
            LookAt(soldier, door);
    }
}

void Update(void* owner)
{
    Mission10ARecord& mission = Of(owner);
    // The states go first, so that an effect they ask for is seen by UpdateBattleEffects in the
    // same frame, and the state read below is the one this update left behind.
    mission.m_states.Update();
    UpdateBattleEffects();
    ShowDemoTexts();
    const int state = mission.m_states.m_currentState;
    if (state == M10A_STATE_BATTLEMENTS || state == M10A_STATE_BATTLEMENTS_DOOR_HACK)
        mission.UpdateDoorB3();
    for (int i = 0; i < Mission10ARecord::Friends; ++i)
        UpdateGotoTracker(mission.m_trackers[i], mission.m_companions.Get()[i]);
}

// ---- Saving

// Who was beaten before an earlier checkpoint has not come again.
void SaveState(void* owner)
{
    for (int i = 0; i < ROOF_GROUP_COUNT; ++i)
    {
        const Spawner2* const spawner = EntityRef<Spawner2>::Find(RoofGroups[i].m_pSpawner).Get();
        // A group is still to be fought if its flag says so and its wave is not dead; a spawner
        // that is not there counts as not yet fought. The flag has to be part of the test: a group
        // loaded as 0 may have no spawner now, and would otherwise be saved as 1.
        SaveNumber(s_mission, RoofGroups[i].m_pVariable,
                   s_mission.m_roofGroups[i] && (!spawner || !spawner->IsCurrentWaveDead()));
    }
    MissionCommon::SaveState(owner);
}

// The steps add up, since a later state includes the damage of the earlier ones. Loading
// M10A_STATE_BATTLEMENTS, for example, sets the four roof holes, the wall and the third roof
// piece, but leaves the floor whole.
void RestoreBrokenThings(int state)
{
    if (state >= M10A_STATE_CORRIDOR_PLAY_EXPLOSION)
        for (const char* hole : { "01_Roof_blow_out1_wow_object", "01_Roof_blow_out2_wow_object",
                                  "01_Roof_blow_out3_wow_object", "01_Roof_blow_out4_wow_object" })
            SetCoverStage(hole, 2);
    if (state >= M10A_STATE_BATTLEMENTS)
    {
        SetCoverStage("02_Wall_blow_out_wow_object", 2);
        SetCoverStage("03_Roof_blow_out_wow_object", 1);
    }
    if (state >= M10A_STATE_BATTLEMENTS_DOOR_HACK)
        SetCoverStage("04_floor_collapse_wow_object", 2);
}

void LoadState(void* owner)
{
    // Has to come first: the state read below decides about the dash, the roof groups and the
    // broken scenery.
    MissionCommon::LoadState(owner);
    s_mission.m_companions.Find(Tobbin, Velmira);
    g_branchedSpawning |= LoadNumber(s_mission, BranchVariable) != 0;
    GiveStorySpells();

    const int state = s_mission.m_states.m_currentState;
    // Past the corridor the dash has already been taught. The |= keeps it for a player who got it
    // in Register because he has finished the story.
    PlayerFlitstride::Enabled |= state > M10A_STATE_CORRIDOR_RAFTERS_FALL;
    if (state == M10A_STATE_BATTLEMENTS)
    {
        SetNavJoinState(false, "NavJoin_Pt2c_Pt2b");
        s_mission.m_wow[3] = true;
        for (int i = 0; i < ROOF_GROUP_COUNT; ++i)
            s_mission.m_roofGroups[i] = LoadNumber(s_mission, RoofGroups[i].m_pVariable);
    }
    RestoreBrokenThings(state);
    OpenJoins({ "NavJoin_Pt2b_Pt3", "NavJoin_Pt1b_Pt1c" }, false);
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
        {
            companion->m_scriptedShotIntervalMin = 3.1f;
            companion->m_scriptedShotIntervalRange = 0;
        }
}

void Skip(void* owner)
{
    s_mission.m_completeTime = UnscaledNow();
    // The completion callback reads this flag, so a skipped mission counts as complete at once,
    // without the wait in StateComplete.
    s_mission.m_complete = true;
    MissionCommon::Skip(owner);
}

void Terminate(void* owner)
{
    // The mission can end in the middle of the dash lesson, and the slowed clock must not outlast
    // it.
    RestoreClock();
    MissionCommon::Terminate(owner);
}

// ---- The corridor

int StateCorridorIntro(void*, std::int32_t phase)
{
    if (phase != STATE_ENTER)
        return 0;
    // Tells a run from the beginning apart from one loaded at a checkpoint. EnterCorridor and
    // StateCorridorPlayExplosion do their extra setup only while this is false.
    s_mission.m_started = true;
    MissionMgr::ShowText("CHP_8_NA", UsualTime);
    if (StingCamera* const sting = RegionMgr::FindRegion<StingCamera>("M10A_REG_A_StartSting"))
        sting->m_startRequested = true;
    SendAlong(s_mission.m_companions.m_tobbin.Get(), TobbinsPath, 3.6f, true);
    SendAlong(s_mission.m_companions.m_velmira.Get(), VelmirasPath, 2.2f, true);
    s_mission.m_states.SetState(M10A_STATE_CORRIDOR_RAFTERS_FALL);
    return 0;
}

// What the blast will throw about is not seen before.
void HideCoverObjects()
{
    // The longest name, M10A_COVER_OBJ_A_16b, takes 20 characters and the terminator, so it fits.
    char name[32];
    for (int i = 1; i <= 16; ++i)
        for (const char side : { 'a', 'b' })
        {
            snprintf(name, sizeof name, "M10A_COVER_OBJ_A_%i%c", i, side);
            HideProp(name);
        }
}

// These marks must survive a change of step: REINFORCED and STING_1 are set in step 2 and read
// again in step 3. EnterCorridor clears them by replacing m_step.
enum Corridor // once each, in the second state
{
    OBJECTIVE_SHOWN,
    DASH_GIVEN,
    CLOCK_RESTORED,
    REINFORCED,
    REINFORCED_AGAIN,
    STING_1,
    STING_2,
    SENT_ON,
};

void EnterCorridor()
{
    OpenJoins({ "NavJoin_Pt2a_Pt2b_1", "NavJoin_Pt2a_Pt2b_2", "NavJoin_Pt2c_Pt2b" }, false);
    HideCoverObjects();
    if (!s_mission.m_started)
    {
        SendAlong(s_mission.m_companions.m_tobbin.Get(), TobbinsPath, 2.2f, false);
        SendAlong(s_mission.m_companions.m_velmira.Get(), VelmirasPath, 4.6f, false);
    }
    s_mission.m_aimAtPlayer = false;
    CreateEntities({ "M10A_REG_A_NPC_MOVETOPOS" });
    s_mission.m_step = {};
}

void FirstBlast()
{
    BlastAt("M10A_LOC_A_HitFromPos_1", s_mission.m_companions, 2, 2.79f);
    // A newcomer is held from here until TeachDash lets him go. For a player who has finished the
    // story this passes false, and TeachDash ends at once.
    HoldHero(!s_mission.m_storyFinished);
    s_mission.m_interiorEffect = true;
}

void SecondBlast()
{
    BlastAt("M10A_LOC_A_HitFromPos_3", s_mission.m_companions, 1.5f, 1);
    TriggerDialogue("REG_Dialogue_HVa_SD02_Part3");
}

// One locator serves as the focus of the view, as the target of the zoom camera and as the test in
// GiveDash of whether the hero is looking the right way.
constexpr char GoalOfDash[] = "M10A_LOC_A_FlitstrideGeoLockLookAt";

void TurnViewToGoalOfDash()
{
    if (Vec3 point; GetLocatorPosition(GoalOfDash, &point))
        CameraMgr::SetMissionFocus(point, 1);
}

void LookAtWayOfDash()
{
    CreateEntities({ "ZOOM_CAMERA" });
    if (ZoomToEntityCamera* const camera = EntityRef<ZoomToEntityCamera>::Find("ZOOM_CAMERA").Get())
    {
        camera->m_targetName = GoalOfDash;
        CameraMgr::ActivateByType(CAMERA_ZOOM_TO_ENTITY);
    }
    TurnViewToGoalOfDash();
    MissionMgr::ShowInfoText("CHP_8_M10C_UAGC", UsualTime);
}

void ShowObjective(ScriptStep& step)
{
    // Both the timer in RunToTheRafters and ThirdBlast come here; whichever is first shows the
    // objective and starts the challenge timer, and the other does nothing.
    if (!step.Once(OBJECTIVE_SHOWN))
        return;
    CreateEntities({ "M10A_OBJ_1" });
    MissionMgr::StartChallengeTimer();
}

void ThirdBlast()
{
    ShowObjective(s_mission.m_step); // after a retry he is here sooner than its time
    CreateEntities({ "M10A_SPAWN_A_1" });
    // The friends let go of their paths before the path entities are killed, and only then are
    // they sent into cover.
    StopFriendsOnPaths();
    KillEntities({ TobbinsPath, VelmirasPath });
    s_mission.SendCompanionsToCover(CorridorCoverTobbin, CorridorCoverVelmira);
    if (!s_mission.m_storyFinished)
        LookAtWayOfDash();
    TriggerDialogue("REG_Dialogue_HVa_SD03");
    s_mission.m_step.GoTo(1);
}

void RunToTheRafters(ScriptStep& step)
{
    if (TakeRegion("M10A_REG_A_DeactivateNoCoverRegion"))
        KillEntities({ "M10A_REG_NOCOVERPlayer_A_BOLLOX" });
    if (TakeRegion("M10A_REG_A_NPC_MOVETOPOS"))
    {
        StopFriendsOnPaths();
        s_mission.m_aimAtPlayer = true;
    }
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (s_mission.m_aimAtPlayer && hero && companion && !companion->IsScriptedRequestBusy())
            LookAt(companion, hero->GetPosition());
    if (step.GetSeconds() > 6.5f)
        ShowObjective(step);
    if (TakeRegion("M10A_REG_A_ActivateFirstCheckpoint"))
        MissionMgr::SaveCheckpointAt("M10A_REG_Checkpoint_1");
    if (TakeRegion("M10A_REG_A_RaftersFall"))
    {
        PlayScreenMovie("01_Roof_blow_out_Holes1To3");
        TriggerDialogue("REG_Dialogue_HVa_SD02_Part1");
        SetMusicState("CorridorACombat_Start");
        // If the hero has not passed this region yet, it must not make the friends stop and turn
        // to him after the rafters have come down.
        KillEntities({ "M10A_REG_A_NPC_MOVETOPOS" });
        s_mission.m_aimAtPlayer = false;
    }
    constexpr void (*Blasts[])() = { FirstBlast, SecondBlast, ThirdBlast };
    // The position in the array is the number of the switch. Each switch is cleared as it is read,
    // so one film event gives one blast. The third blast moves on to step 1, which ends the calls
    // to this method.
    for (std::size_t i = 0; i < std::size(Blasts); ++i)
        if (std::exchange(s_mission.m_wow[i], false))
            Blasts[i]();
}

void GiveDash(Player& hero)
{
    // The hero is moved to the prepared place only if the goal is on his screen and he is not in
    // cover. Otherwise he gets the dash where he stands.
    if (IsLocatorOnScreen(GoalOfDash, 1, 1) && !hero.IsInCover())
        if (Vec3 place; GetLocatorPosition("M10A_LOC_A_FlitstrideGeoLock", &place))
        {
            hero.m_worldMatrix = GetLocatorMatrix("M10A_LOC_A_FlitstrideGeoLock");
            TurnViewToGoalOfDash(); // again: from his old place it lay in another direction
        }
    PlayerFlitstride::Enabled = true;
    OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_8_M10C_NAUA", 4);
    SaveNumber(s_mission, "M10AHopFlitstrideUnlockedMidMission", 1);
    MissionMgr::ShowInfoText("CHP_8_M10C_HNMA", UsualTime);
    SetTimeScale(true, 0.4f, 0.4f);
    s_mission.m_clockSlowed = true;
}

// True once he has had it: he has dashed, and taken cover, or let the time for it pass.
bool TeachDash(ScriptStep& step)
{
    constexpr float Patience = 7;
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (s_mission.m_storyFinished)
        return true;
    if (!hero)
        return false;
    if (step.GetSeconds() > 2.5f && step.Once(DASH_GIVEN))
        GiveDash(*hero);
    if (step.GetSeconds() > 5.2f)
        HoldHero(false);
    // Dashing lasts only a moment, so the mark remembers that it was seen. Later frames then wait
    // only for cover.
    if (!step.Has(CLOCK_RESTORED))
    {
        if (!PlayerFlitstride::IsDashing() && step.GetSeconds() <= Patience)
            return false;
        step.Once(CLOCK_RESTORED);
        RestoreClock();
    }
    if (!hero->IsInCover() && step.GetSeconds() <= Patience)
        return false;
    HoldHero(false);
    MissionMgr::ShowInfoText("CHP_8_M10C_AUQM", UsualTime);
    return true;
}

// Six enemies at once are enough: so many of the first group as the second is too large go home.
void MakeRoomForWaveA2()
{
    constexpr int MostEnemies = 6;
    const Spawner2* const second = EntityRef<Spawner2>::Find("M10A_SPAWN_A_2").Get();
    const Spawner2* const first = EntityRef<Spawner2>::Find("M10A_SPAWN_A_1").Get();
    if (!second || !second->m_pCurrentWave || !first || !first->m_pCurrentWave)
        return;
    // With four in the second wave and five enemies counted, the excess is 4 + 5 - 6 = 3, and
    // three soldiers leave. With a sum of six or less the loop does not run.
    int excess = second->m_pCurrentWave->GetMemberCount() + s_mission.CountEnemies() - MostEnemies;
    for (int i = 0; i < first->m_pCurrentWave->GetMemberCount() && excess > 0; ++i)
        if (Grimcloak2* const soldier = GetWaveSoldier(first->m_pCurrentWave, i);
            soldier && soldier->m_health > 0)
        {
            soldier->StartDisflitstride();
            --excess;
        }
}

bool AreBeaten(std::initializer_list<const char*> spawners)
{
    return std::ranges::all_of(spawners, IsSpawnerBeaten);
}

void FightInCorridor(ScriptStep& step)
{
    // The dash is tested first, so that a dashing hero does not use up the region; he can still
    // stumble there afterwards, until it is removed after 8 seconds.
    if (!PlayerFlitstride::IsDashing() && TakeRegion("M10A_REG_A_ExtraStumbleTrigger"))
        BlastAt("M10A_LOC_A_HitFromPos_2", {}, 0.9f, 0.5f);
    if (step.GetSeconds() > 8)
        KillEntities({ "M10A_REG_A_ExtraStumbleTrigger" });
    // Once the friends have been sent on, this must stop, or it could order them back into the
    // cover they have just left.
    if (!step.Has(SENT_ON))
        s_mission.UpdateCorridorCover("M10A_REG_A_EnemyProximityTest_1", CorridorCoverTobbin,
                                      CorridorCoverVelmira);

    const Spawner2* const first = EntityRef<Spawner2>::Find("M10A_SPAWN_A_1").Get();
    // In a wave of five, two left make 0.4 and call the reinforcements, while three left make 0.6
    // and do not. The mark is tested last, so that it is set only when the rest holds.
    if (first && first->GetCurrentWaveRemainingFraction() < 0.41f && step.Once(REINFORCED))
        CreateEntities({ "M10A_SPAWN_A_1_Reinforce" });
    const Spawner2* const more = EntityRef<Spawner2>::Find("M10A_SPAWN_A_1_Reinforce").Get();
    const Spawner2Wave* const wave = more ? more->m_pCurrentWave : nullptr;
    // A spawner that has no current wave counts as thinned out, just like one with fewer than
    // three left.
    if (more && (!wave || wave->GetRemainingCount() < 3) && step.Once(REINFORCED_AGAIN))
        CreateEntities({ "M10A_SPAWN_A_1_Reinforce_2" });
    // Both reinforcements must have been called before the group can count as beaten, so killing
    // the first spawner's soldiers alone does not end this fight.
    if (step.Has(REINFORCED) && step.Has(REINFORCED_AGAIN) &&
        AreBeaten({ "M10A_SPAWN_A_1", "M10A_SPAWN_A_1_Reinforce", "M10A_SPAWN_A_1_Reinforce_2" }) &&
        step.Once(STING_1))
    {
        SetMusicState("CorridorACombat_Sting1");
        if (s_mission.m_companionsInCover && step.Once(SENT_ON))
        {
            s_mission.EndCompanionsCover();
            s_mission.SendCompanionsOn("M10A_LOC_B1_Post3rdWowTeleport");
        }
    }

    // The hero's position alone moves the fight on, whether or not the first group is beaten. That
    // is why step 3 has to look at that group again.
    if (!IsHeroIn("M10A_REG_A_SpawnNME_2"))
        return;
    PlayScreenMovie("01_Roof_blow_out_Hole4");
    BlastAt("M10A_LOC_B1_Objective_1", s_mission.m_companions, 2, 3);
    if (s_mission.m_companionsInCover || step.Has(SENT_ON))
        s_mission.EndCompanionsCover();
    MissionMgr::ShowInfoText("CHP_8_M10C_ATGS", UsualTime);
    CreateEntities({ "M10A_SPAWN_A_2" });
    MakeRoomForWaveA2();
    s_mission.PlayTrail(13);
    step.GoTo(3);
}

void FightOnToTheGate(ScriptStep& step)
{
    // STING_1 is set only in step 2. If the hero ran ahead before the first group fell, its defeat
    // has to be worked out here.
    const bool areFirstBeaten =
        step.Has(STING_1) ||
        (step.Has(REINFORCED) && step.Has(REINFORCED_AGAIN) &&
         AreBeaten({ "M10A_SPAWN_A_1", "M10A_SPAWN_A_1_Reinforce", "M10A_SPAWN_A_1_Reinforce_2" }));
    if (areFirstBeaten && AreBeaten({ "M10A_SPAWN_A_2" }) && step.Once(STING_2))
    {
        SetMusicState("CorridorACombat_Sting2");
        s_mission.SendCompanionsOn("M10A_LOC_B1_Post3rdWowTeleport");
    }
    if (!IsHeroIn("M10A_REG_A_ExplosionSting"))
        return;
    // Without STING_2 some enemies were left behind, so the hero has run through. The choice goes
    // into the save as well, because it decides in the next state which spawner waits outside.
    if (!step.Has(STING_2))
    {
        g_branchedSpawning = true;
        SaveNumber(s_mission, BranchVariable, 1);
    }
    KillSpawners({ "M10A_SPAWN_A_1", "M10A_SPAWN_A_1_Reinforce", "M10A_SPAWN_A_1_Reinforce_2" });
    // Lets the next state set off the blast on its first update, without testing the gate region
    // again.
    s_mission.m_explosionReached = true;
    // The save is of the next state: a retry begins before the gate.
    s_mission.m_states.SetState(M10A_STATE_CORRIDOR_PLAY_EXPLOSION);
    MissionMgr::SaveCheckpointAt("M10A_REG_Checkpoint_2");
}

int StateCorridorRaftersFall(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        EnterCorridor();
    if (phase != STATE_UPDATE)
        return 0;
    // Steps run 0, 1, 2, 3 and never go back; step 3 ends by changing the state.
    switch (step.m_step)
    {
    case 0:
        RunToTheRafters(step);
        break;
    case 1:
        if (TeachDash(step))
            step.GoTo(2);
        break;
    case 2:
        FightInCorridor(step);
        break;
    case 3:
        FightOnToTheGate(step);
        break;
    }
    return 0;
}

int StateCorridorPlayExplosion(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        // Both flags are false only when a checkpoint was loaded straight into this state.
        // EnterCorridor has not run then, so its joins are closed here. A retry from the first
        // checkpoint comes through the corridor and has m_explosionReached set.
        if (!s_mission.m_started && !s_mission.m_explosionReached)
        {
            OpenJoins({ "NavJoin_Pt2a_Pt2b_1", "NavJoin_Pt2a_Pt2b_2", "NavJoin_Pt2c_Pt2b" }, false);
            CreateEntities({ "M10A_COVER_REG_A_1", "M10A_COVER_REG_A_2", "M10A_COVER_REG_A_3",
                             "M10A_COVER_REG_A_4", "M10A_COVER_REG_A_5", "M10A_COVER_REG_A_6",
                             "M10A_COVER_REG_A_7", "M10A_COVER_REG_A_8" });
        }
        s_mission.CreateBraziers();
    }
    // Below this line everything happens in a single update, because it ends with the change to
    // the battlements.
    if (phase != STATE_UPDATE || (!s_mission.m_explosionReached && !IsHeroIn("M10A_REG_A_ExplosionSting")))
        return 0;
    TriggerDialogue("REG_Dialogue_HVa_SD04");
    BlastAt("M10A_LOC_A_HitFromPos_2", s_mission.m_companions, 2.5f, 1);
    SetMusicState("CorridorACombat_Wow");
    CreateEntities({ "VFX_TimelineActivator_GC_1", "VFX_TimelineActivator_GC_2" });
    OpenJoins({ "NavJoin_Pt2a_Pt2b_1", "NavJoin_Pt2a_Pt2b_2" }, true);
    CreateEntities({ g_branchedSpawning ? "M10A_SPAWN_B1_1_LegItSpawner" : "M10A_SPAWN_B1_1" });
    // This request also makes UpdateBattleEffects switch off the interior effect that the first
    // blast asked for.
    s_mission.m_cellEffect = true;
    KillEntities({ "M10A_OBJ_1" });
    s_mission.SendCompanionsToCover("LOC_COVER_HL_Tobbin_1", "LOC_COVER_HR_Velmira_1");
    CreateEntities({ "M10A_REG_B2_FakeFireTarget_2", "M10A_TURRET_B2_Turret_2" });
    s_mission.m_states.SetState(M10A_STATE_BATTLEMENTS);
    return 0;
}

int StateComplete(void*, std::int32_t)
{
    constexpr float FadeTime = 0.3f;
    // Waits until more than 0.3 seconds have passed since m_completeTime: for a time of 100 the
    // mission completes at the first call after 100.3.
    if (UnscaledNow() > s_mission.m_completeTime + FadeTime)
    {
        MissionMgr::OnMissionComplete(&s_mission.m_handle);
        s_mission.m_complete = true;
    }
    return 0;
}

// The value of M10A_STATE is the index, here and in StateNames, so a new state needs its entry at
// the same place in both. The assert checks only the number of functions.
constexpr StateFunction States[] = {
    nullptr,
    StateCorridorIntro,
    StateCorridorRaftersFall,
    StateCorridorPlayExplosion,
    Mission10ARecord::StateBattlements,
    Mission10ARecord::StateBattlementsDoorHack,
    StateComplete,
};
static_assert(std::size(States) == M10A_STATE_COUNT);
constexpr const char* StateNames[] = {
    "M10A_STATE_DISABLED",
    "M10A_STATE_CORRIDOR_INTRO",
    "M10A_STATE_CORRIDOR_RAFTERS_FALL",
    "M10A_STATE_CORRIDOR_PLAY_EXPLOSION",
    "M10A_STATE_BATTLEMENTS",
    "M10A_STATE_BATTLEMENTS_DOOR_HACK",
    "M10A_STATE_COMPLETE",
};
constexpr MissionScript Script = { .m_pEntityName = "mis_10a_brackenhallvarious_pt1",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_completedState = M10A_STATE_COMPLETE,
                                   .m_pfnTerminate = Terminate };
}

void Mission10ARecord::PlayTrail(int index) const
{
    constexpr const char* trails[] = {
        "FlitstrideTest_12_ETL_NODELAY",
        "FlitstrideTest_1_ETL",
        "FlitstrideTest_2_ETL",
        "FlitstrideTest_3_ETL",
        "FlitstrideTest_4_ETL",
        "FlitstrideTest_5_ETL",
        "FlitstrideTest_6_ETL",
        "FlitstrideTest_7_ETL",
        "",
        "",
        "FlitstrideTest_10_ETL",
        "FlitstrideTest_11_ETL",
        "FlitstrideTest_12_ETL_DELAY",
        "FlitstrideTest_13_ETL",
        "FlitstrideTest_14_ETL",
        "FlitstrideTest_15_ETL",
        "FlitstrideTest_16_ETL",
    };
    // The caller must keep the index within the table: the event handler checks its range, and
    // FightInCorridor passes a fixed 13.
    PlayScreenMovie(trails[index]);
}

void Mission10ARecord::CreateBraziers()
{
    m_braziersCreated = true;
    CreateEntities({ "M10A_BRA_4:Brazier_PU", "M10A_BRA_5:Brazier_PU", "M10A_BRA_6:Brazier_PU",
                     "M10A_BRA_7:Brazier_PU", "M10A_BRA_8:Brazier_PU", "M10A_BRA_12:Brazier_PU",
                     "VFX_TimelineActivator" });
}

// Everything set here is taken back by EndCompanionsCover, so the friends can be killed again once
// they leave cover. Calling it again with other locators, as the last blast does, moves them to
// new places.
void Mission10ARecord::SendCompanionsToCover(const char* tobbinLocator, const char* velmiraLocator)
{
    TakeHighCover(m_companions.m_tobbin.Get(), tobbinLocator, GC2_TYPE_COVER_HIGH_LEFT);
    TakeHighCover(m_companions.m_velmira.Get(), velmiraLocator, GC2_TYPE_COVER_HIGH_RIGHT);
    for (Grimcloak2* companion : m_companions.Get())
        if (companion)
            companion->m_ignoreCoverAngle = companion->m_cannotDie = true;
    m_companionsInCover = true;
}

void Mission10ARecord::EndCompanionsCover()
{
    m_companions.SetType(GC2_TYPE_COMPANION);
    for (Grimcloak2* companion : m_companions.Get())
        if (companion)
            companion->m_ignoreCoverAngle = companion->m_cannotDie = false;
    m_companionsInCover = false;
}

void Mission10ARecord::SendCompanionsOn(const char* locator)
{
    m_companions.FollowHeroTo(locator, -3.5f, -5.5f);
}

void Mission10ARecord::UpdateCorridorCover(const char* nearRegion, const char* tobbinLocator,
                                           const char* velmiraLocator)
{
    // With no enemy left the friends stay as they are, in cover or free, until someone else gives
    // them an order.
    if (CountEnemies() < 1)
        return;
    const bool isEnemyNear = IsAnyNPCInRegion(nearRegion);
    // Comparing the region with m_companionsInCover means that orders go out only when the
    // situation changes, not every frame.
    if (isEnemyNear && m_companionsInCover)
        EndCompanionsCover();
    else if (!isEnemyNear && !m_companionsInCover)
        SendCompanionsToCover(tobbinLocator, velmiraLocator);
}

void Mission10A::Register()
{
    // The reset has to come before the registration and the flag below, as it would wipe out both.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnIsComplete = [](void* owner) { return Of(owner).m_complete; },
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = Skip });
    s_mission.m_storyFinished = HasSeenCredits();
    // Plain assignment, so a newcomer starts without the dash even if it was enabled before. He
    // gets it in GiveDash, or in LoadState from a later checkpoint.
    PlayerFlitstride::Enabled = s_mission.m_storyFinished;
    g_grimcloakNoCloseDefence = true;
}

void Mission10A::Start()
{
    s_mission.m_states.SetState(M10A_STATE_CORRIDOR_INTRO);
}
