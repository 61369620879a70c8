/*
 * Drives part of a mission in two playable states: StateInterior takes the hero and two friends
 * down a corridor and across a hall, and StateDoorHack holds enemies off while a door is unlocked.
 * Both are step machines run once per update: s_mission.m_step holds the step number, its clock
 * and one-shot flags, and a helper for the current step decides when to go on. Everything here
 * shares s_mission, so the resets on entering a state matter. Register has to fill the record
 * before Start sets the first state; after that the states hand over to one another through
 * SetState.
 */
#include "Camera/CameraMgr.h"
#include "Cast.h"
#include "Entity/DestructableCover.h"
#include "Entity/HackDoor.h"
#include "Entity/Spawner2.h"
#include "GameAudio/DialogueController.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <algorithm>
#include <iterator>
#include <utility>

// The castle, second half: through a corridor into the great hall, and out by its sealed door.
namespace
{
// The values line up with the States table further down, slot by slot, so a new state needs its
// function at the same place there. The static_assert on M10A2_STATE_COUNT catches a missing
// entry, but not two entries in the wrong order.
enum M10A2_STATE : std::int32_t
{
    M10A2_STATE_DISABLED,
    M10A2_STATE_START,
    M10A2_STATE_COMPLETE,
    M10A2_STATE_INTERIOR,
    M10A2_STATE_DOOR_HACK,
    M10A2_STATE_COUNT,
};

constexpr char Rafters[] = "M10A_SPAWN_E_1_Rafters";
constexpr char Ground[] = "M10A_SPAWN_E_1_Ground";
constexpr char SecondGround[] = "M10A_SPAWN_E_2";
constexpr char Ambush[] = "M10A_SPAWN_E_InYourFace";
constexpr char Door[] = "M10A_LOC_E_HackDoorEntity";
constexpr char DoorRafters[] = "M10A_SPAWN_E_HACK_RafterGuys_1";
constexpr int Friends = 2;
// Lies outside the indexes 0 to 3 of Openings. GetOpening turns it into a null spawner before it
// could be used as an index.
constexpr int NoOpening = -1;
// Indexed by which covers are broken, read as a two-bit number: the first cover counts 1 and the
// second 2. The order of the names is therefore part of the logic in WaitForAmbush.
constexpr const char* Openings[] = { "M10A_SPAWN_D_Opening_1", "M10A_SPAWN_D_Opening_2",
                                     "M10A_SPAWN_D_Opening_3", "M10A_SPAWN_D_Opening_4" };
constexpr const char* Covers[] = { "M10A_DestructableCover_3", "M10A_DestructableCover_4" };
constexpr float UsualTime = -1; // of a text

// One who walks to his post in the hall, and fights from there until the hero comes close.
struct ScriptedEnemy
{
    // Update stops at m_step >= Attacking, so the last two steps have to stay at the end of this
    // list.
    enum Step
    {
        Start,
        Walking,
        Posted,
        Attacking,
        Dead,
    };

    // Also used to find him anew on each Update, so no pointer to him is kept between turns.
    const char* m_pName = nullptr;
    GC2_TYPE m_postedType = GC2_TYPE_SNIPER;
    const char* m_pLocator = nullptr;
    // Counted from the first Update that finds him alive, not from his creation in ManPosts.
    float m_delay = 0;
    Step m_step = Start;
    // Zero means not yet set. It is kept when a hurt walker goes back to Start, so his delay is
    // not waited for a second time.
    float m_startTime = 0;
    // Lowered to his current health when he is hit on the way, so one wound sends him out anew
    // once: at health 80 the limit falls from 100 to 80, and the next wound has to take him below
    // 80.
    float m_healthThreshold = 100; // below it he sets out anew

    void Update();

private:
    void Fight(Grimcloak2& soldier, GC2_TYPE type, Step step);
};

// What one run of the mission remembers. Register overwrites it with a fresh record, so a field
// added here needs a default that suits the start of the mission.
struct Mission10A2Record : MissionRecord
{
    // Goes from Waits, set when the ambush is created, through WalkedIn and back to Normal when an
    // enemy appears. UpdateCompany does not look at it while m_companionsGuard is set.
    enum class Company
    {
        Normal,
        Waits, // to walk into the room
        WalkedIn,
    };

    Companions m_companions;
    // Step numbers are local to a state. Each playable state resets this on entry, which also
    // drops the flags set with Once.
    ScriptStep m_step;
    ScriptedEnemy m_scriptedEnemies[2];
    // Gates the updates of the two soldiers, whose names and locators are null until ManPosts has
    // filled them in.
    bool m_hasScriptedEnemies = false;
    Company m_company = Company::Normal;
    bool m_companionsGuard = false;
    int m_opening = NoOpening;
    // Base for later delays: ReachHall sets it for the lure and the shake in CrossHall, and
    // SendDoorWaves sets it again for the two backups.
    float m_time = 0; // of the last turn
    // Lasts from the first door wave until the waves are gone. AimTobbin does nothing without it.
    bool m_tobbinFires = false;
    // Tells HoldDoor to keep watching for the hero at one of the two cover positions, so that the
    // objective and both regions are then removed once.
    bool m_objectivePending = false;
};
Mission10A2Record s_mission;
// Stands outside the record, so the reset in Register leaves it alone. SeeAmbush needs it to know
// which of two conversations to cancel.
bool s_hasInterrupted; // the friends' talk, in this run of the program

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

Spawner2* FindSpawner(const char* name)
{
    return EntityRef<Spawner2>::Find(name).Get();
}

Grimcloak2* GetTobbin()
{
    return s_mission.m_companions.m_tobbin.Get();
}

Grimcloak2* GetVelmira()
{
    return s_mission.m_companions.m_velmira.Get();
}

// The index counts from 1, as in the event data: 1 gives the first name and 8 the last,
// FlitstrideTest_17_ETL. Callers must stay within 1 to 8, since the array is read at index - 1.
void PlayTrail(int index) // of an enemy's arrival
{
    constexpr const char* trails[] = { "FlitstrideTest_8_ETL", "FlitstrideTest_9_ETL", "Flitstride_E_1_ETL",
                                       "Flitstride_E_2_ETL",   "Flitstride_E_3_ETL",   "Flitstride_E_4_ETL",
                                       "Flitstride_E_5_ETL",   "FlitstrideTest_17_ETL" };
    PlayScreenMovie(trails[index - 1]);
}

void OnActivateTrail(const char* data, CeScreen*)
{
    // Has no value until ReadEventNumber succeeds, so a failed read must play nothing. The bounds
    // 1 and 8 match the eight trails in PlayTrail.
    int index;
    if (ReadEventNumber(data, 1, 8, &index))
        PlayTrail(index);
}

constexpr MissionEventEntry Events[] = {
    { "M10A_CreateCoverRegion", OnCreateNamedEntity },
    { "M10A_ActivateFlitstrideTrail", OnActivateTrail },
};

// A pass-through state: its first update creates the checkpoint region and moves on to the
// interior, and the other phases do nothing.
int StateStart(void*, std::int32_t phase)
{
    if (phase != STATE_UPDATE)
        return 0;
    CreateEntities({ "M10A_REG_Checkpoint_4" });
    SetState(M10A2_STATE_INTERIOR);
    return 0;
}

int StateComplete(void*, std::int32_t phase)
{
    // Resetting the step restarts the clock that the 0.3 below is measured from. StateDoorHack
    // calls FadeOut with 0.2 just before it sets this state, so completion is reported a little
    // after that.
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > 0.3f)
        MissionMgr::OnMissionComplete(&s_mission.m_handle);
    return 0;
}

// ---- The friends

void LookAtHero(Grimcloak2* companion)
{
    if (const Player* const hero = PlayerMgr::GetCurrentPlayer())
        LookAt(companion, hero->GetPosition());
}

void WalkIntoRoom(Grimcloak2* companion, const char* locator)
{
    SendTo(companion, locator, true);
    // GetTobbin and GetVelmira can give null, in which case there is nobody to set the mode on.
    if (companion)
        companion->m_scriptedHoldMode = ScriptedHoldMode::ShootReady;
}

// Switches the two friends between scripted walking and free fighting, once per interior update.
// While they guard, they change over only when both exist and agree: both scripted with an enemy
// about become companions again, and both free with none about are sent after the hero towards the
// door. If one is scripted and the other free, nothing is ordered. Testing IsScripted first also
// keeps the same order from being given again every turn.
void UpdateCompany()
{
    using Company = Mission10A2Record::Company;
    constexpr char IntoRoom[] = "M10A_REG_E_TobbinVelmiraToScripted";
    constexpr char AtDoor[] = "M10A_LOC_E_HackDoorNPCPos";
    Grimcloak2* const tobbin = GetTobbin();
    Grimcloak2* const velmira = GetVelmira();
    const bool isEnemyThere = CountEnemies(Friends) > 0;
    if (s_mission.m_companionsGuard)
    {
        const bool areScripted = tobbin && tobbin->IsScripted() && velmira && velmira->IsScripted();
        const bool areFree = tobbin && !tobbin->IsScripted() && velmira && !velmira->IsScripted();
        if (areScripted && isEnemyThere)
            s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
        else if (areFree && !isEnemyThere)
            s_mission.m_companions.FollowHeroTo(AtDoor, -8, -3);
        return;
    }
    if (s_mission.m_company == Company::Waits && !isEnemyThere)
    {
        const auto isThere = [=](const Grimcloak2* companion)
        { return companion && RegionMgr::IsPointInRegion(IntoRoom, companion->GetPosition()); };
        // One friend inside the region is enough to send both.
        if (!isThere(tobbin) && !isThere(velmira))
            return;
        WalkIntoRoom(velmira, "LOC_E_VELSA_INTO_ROOM");
        WalkIntoRoom(tobbin, "LOC_E_TOBBIN_INTO_ROOM");
        s_mission.m_company = Company::WalkedIn;
    }
    else if (s_mission.m_company == Company::WalkedIn && isEnemyThere)
    {
        // The walk is broken off as soon as an enemy is there. Normal then keeps this part idle
        // until a new ambush sets Waits.
        s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
        s_mission.m_company = Company::Normal;
    }
}

// ---- The corridor

enum Interior
{
    // Bits for step.Once and step.Has. The first two must stay adjacent and in the order of
    // Covers, as FightInCorridor adds the index of the cover to FIRST_COVER_BROKEN.
    FIRST_COVER_BROKEN,
    SECOND_COVER_BROKEN,
    CORRIDOR_LURE,
    CORRIDOR_WON,
    POSTS_MANNED,
    HALL_LURE,
    HALL_SHOOK,
    CORRIDOR_CLEARED,
    VIEW_MADE,
};

// A cover that cannot be found counts as whole. The result is also used as a number, 0 or 1, to
// pick the opening.
bool IsBroken(const char* name)
{
    const DestructableCover* const cover = EntityRef<DestructableCover>::Find(name).Get();
    return cover && cover->m_currentStage > 0;
}

// Null before the ambush is chosen and again after ClearCorridor has reset the index, so callers
// have to test it.
Spawner2* GetOpening()
{
    return s_mission.m_opening == NoOpening ? nullptr : FindSpawner(Openings[s_mission.m_opening]);
}

// One member below 100 is enough. A spawner without a current wave counts as unhurt, because the
// loop condition tests the wave before its count, and members without a soldier are passed over.
bool IsCurrentWaveHurt(const Spawner2& spawner)
{
    constexpr float Unhurt = 100;
    for (int i = 0; spawner.m_pCurrentWave && i < spawner.m_pCurrentWave->GetMemberCount(); ++i)
        if (const Grimcloak2* const soldier = GetWaveSoldier(spawner.m_pCurrentWave, i);
            soldier && soldier->m_health < Unhurt)
            return true;
    return false;
}

// Leads from step 0 to 1. The friends go ahead along their paths until SeeAmbush stops them.
void EnterCorridor()
{
    CreateEntities({ "M10A_OBJ_4" });
    SetMusicState("CorridorDCombat_Start");
    CreateEntities({ "M10A_COVER_REG_D_17", "M10A_COVER_REG_D_18" });
    SendAlongPath(GetTobbin(), "M10A_PATH_C_Tobbin", { .m_mode = EscortSettings::LeadAhead });
    SendAlongPath(GetVelmira(), "M10A_PATH_C_Velmira", { .m_mode = EscortSettings::LeadAhead });
    s_mission.m_step.GoTo(1);
}

// Ends the quiet walk and hands over to FightInCorridor. The conversation to cancel is picked
// before the flag is set, so the first time cancels IT1 and later times IT2. The paths are stopped
// before SetType lets the friends fight as companions.
void SeeAmbush()
{
    const char* const former = s_hasInterrupted ? "Dialogue_HVa_SD14_IT2" : "Dialogue_HVa_SD14_IT1";
    s_hasInterrupted = true;
    DialogueController::CancelScriptedDialogue(false, former);
    TriggerDialogue("REG_Dialogue_HVa_SD15");
    SetMusicState("CorridorDCombat_WaveAware");
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->StopFollowingPath();
    s_mission.m_companions.SetType(GC2_TYPE_COMPANION);
    s_mission.m_step.GoTo(2);
}

// Creates the ambush once, when the region is taken, and then waits for its first soldier to
// shoot. Damage to the wave is a second way in, which works even while that first soldier is
// missing.
void WaitForAmbush()
{
    if (TakeRegion("M10A_REG_C_AmbushPrep_2"))
    {
        TriggerDialogue("REG_Dialogue_HVa_SD14");
        // With the first cover whole and the second broken this is 0 + 2 * 1 = 2, which picks
        // M10A_SPAWN_D_Opening_3. The choice is fixed here; covers that break later are dealt with
        // in FightInCorridor.
        s_mission.m_opening = IsBroken(Covers[0]) + 2 * IsBroken(Covers[1]);
        CreateEntities({ Openings[s_mission.m_opening] });
        s_mission.m_company = Mission10A2Record::Company::Waits;
    }
    Spawner2* const opening = GetOpening();
    const Grimcloak2* const first = opening ? GetWaveSoldier(opening->m_pCurrentWave, 0) : nullptr;
    if (opening && ((first && first->IsActionRunning(GC2_ACTION_SHOOTING)) || IsCurrentWaveHurt(*opening)))
        SeeAmbush();
}

// Two strands run side by side in step 2: the ambush with its reinforcement, and the far door that
// blows out when the hero gets there. The second does not wait for the first, so he can run past
// enemies who still live.
void FightInCorridor()
{
    constexpr int AllOpen = 3;
    ScriptStep& step = s_mission.m_step;
    if (const Spawner2* const opening = GetOpening())
    {
        // Each cover turns the first soldier into a dueler once, whether it broke before the
        // ambush or during it. With opening index 3 both were broken from the start, and the loop
        // does not run.
        for (int i = 0; i < 2 && s_mission.m_opening != AllOpen; ++i)
            if (IsBroken(Covers[i]) && step.Once(FIRST_COVER_BROKEN + i))
                SetSoldierType(GetWaveSoldier(opening->m_pCurrentWave, 0), GC2_TYPE_DUELER);
        // No current wave counts as nobody left, so the lure can still come.
        const int remaining = opening->m_pCurrentWave ? opening->m_pCurrentWave->GetRemainingCount() : 0;
        if (remaining < 2 && IsHeroIn("M10A_REG_D_Lure") && step.Once(CORRIDOR_LURE))
        {
            CreateEntities({ "M10A_SPAWN_D_1_Reinforce" });
            PlayTrail(1);
            PlayTrail(8);
            SetMusicState("CorridorDCombat_Lure");
        }
    }
    if (!IsHeroIn("M10A_REG_D_FarDoorExplode"))
        return;
    PlayScreenMovie("07_Door_blow_out_ETL");
    CameraMgr::StartShake(2, 1.25f);
    SetMusicState("CorridorDCombat_Wow");
    CreateEntities({ "M10A_SPAWN_D_2" });
    step.GoTo(3);
}

void ReachHall()
{
    ScriptStep& step = s_mission.m_step;
    // The music for a won corridor is separate from the way on: the hero may enter the hall while
    // corridor enemies still live.
    if (IsSpawnerDead("M10A_SPAWN_D_1") && IsSpawnerDead("M10A_SPAWN_D_1_Reinforce") &&
        IsSpawnerDead("M10A_SPAWN_D_2") && step.Once(CORRIDOR_WON))
        SetMusicState("CorridorDCombat_End");
    // Seeing the hall counts as entering it, provided he stands in the second region and the
    // locator is on screen.
    if (!IsHeroIn("M10A_REG_E_EnteredHall") &&
        !(IsHeroIn("M10A_REG_E_PossibleToSeeHall") && IsLocatorOnScreen("M10A_LOC_E_CanSeeHall", 1, 1)))
        return;
    SetMusicState("HallECombat_WaveAware");
    CreateEntities({ Ground, Rafters });
    // Starts the clock that CrossHall reads for its marks at 5 and 9.
    s_mission.m_time = UnscaledNow();
    s_mission.m_companionsGuard = true;
    step.GoTo(4);
}

// ---- The hall

void ManPosts()
{
    // Assigning whole objects puts the step, start time and health limit back to their defaults.
    // The names serve for creation below, for the lookup in Update and for the removal at the end
    // of the hall.
    s_mission.m_scriptedEnemies[0] = { .m_pName = "M10A_NME_Script_1:NME_GCS_A_1_1",
                                       .m_postedType = GC2_TYPE_SNIPER,
                                       .m_pLocator = "M10A_LOC_E_Scripted_1" };
    s_mission.m_scriptedEnemies[1] = { .m_pName = "M10A_NME_Script_2:NME_GCR_A_1_1",
                                       .m_postedType = GC2_TYPE_ROCKET_LAUNCHER,
                                       .m_pLocator = "M10A_LOC_E_Scripted_2",
                                       .m_delay = 1 };
    for (const ScriptedEnemy& enemy : s_mission.m_scriptedEnemies)
        CreateEntities({ enemy.m_pName });
    s_mission.m_hasScriptedEnemies = true;
}

// Removes what is left of the corridor fight once the hero is in the hall, and brings in the
// second ground group. The name of the opening is read before m_opening is reset, or its wave
// would be missed.
void ClearCorridor()
{
    for (const char* name : { s_mission.m_opening == NoOpening ? "" : Openings[s_mission.m_opening],
                              "M10A_SPAWN_D_1_Reinforce", "M10A_SPAWN_D_2" })
        if (Spawner2* const spawner = FindSpawner(name))
            spawner->KillCurrentWaveMembers(false);
    s_mission.m_opening = NoOpening;
    CreateEntities({ SecondGround });
    SetMusicState("HallECombat_Lure");
}

bool IsHeroBehindWall()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    return hero && hero->IsInCover() && IsHeroIn("M10A_REG_E_InCoverByWall");
}

// In step 4 several one-shot events wait side by side, each for its own condition. Reaching the
// middle of the hall ends the step, so that turn is the last in which they can happen.
void CrossHall()
{
    ScriptStep& step = s_mission.m_step;
    Spawner2* const rafters = FindSpawner(Rafters);
    Spawner2Wave* const rafterWave = rafters ? rafters->m_pCurrentWave : nullptr;
    // True when the spawner is finished, or when member 0 of its current wave has no health left.
    // Without the spawner it stays false, and the posts are not manned.
    const bool isFirstDown =
        rafters && (rafters->IsFinished() || (rafterWave && rafterWave->GetMember(0) &&
                                              rafterWave->GetMember(0)->IsHealthZero(false)));
    if (isFirstDown && step.Once(POSTS_MANNED))
        ManPosts();

    const Spawner2* const ground = FindSpawner(Ground);
    // Either the posts are manned or the ground wave has lost someone. Until then the lure holds
    // back, even with the hero behind the wall.
    const bool hasBegun = step.Has(POSTS_MANNED) || (ground && ground->GetCurrentWaveRemainingFraction() < 1);
    if (UnscaledNow() > s_mission.m_time + 5 && hasBegun && IsHeroBehindWall() && step.Once(HALL_LURE))
    {
        PlayTrail(2);
        CreateEntities({ Ambush });
        SetMusicState("HallECombat_Lure");
    }
    // Both marks are measured from m_time, not from the lure. A lure at 6 is followed by the shake
    // just after 9, while a lure at 12 brings the shake in the same turn.
    if (step.Has(HALL_LURE) && UnscaledNow() > s_mission.m_time + 9 && step.Once(HALL_SHOOK))
        CameraMgr::StartShake(0.5f, 1.5f);
    if (HasHeroReached("M10A_REG_E_HallLure_1") && step.Once(CORRIDOR_CLEARED))
        ClearCorridor();
    if (IsHeroIn("M10A_REG_E_HallHalfwayAcross"))
        step.GoTo(5);
}

// The ambush by the wall is not part of this test; WinHall asks for it separately.
bool IsGroundClear()
{
    return IsSpawnerGone(Ground) && IsSpawnerGone(SecondGround);
}

void RemoveScriptedEnemies()
{
    // The exchange clears the flag as it reads it, so the updates in StateInterior stop along with
    // the soldiers. The else belongs to this if: the wave in the rafters is killed here when the
    // posts were not manned.
    if (std::exchange(s_mission.m_hasScriptedEnemies, false))
        for (const ScriptedEnemy& enemy : s_mission.m_scriptedEnemies)
            KillEntities({ enemy.m_pName });
    else if (Spawner2* const rafters = FindSpawner(Rafters))
        rafters->KillCurrentWaveMembers(false);
}

void EndHall()
{
    RemoveScriptedEnemies();
    SetMusicState("HallECombat_Sting1");
    // The save is of the next state.
    SetState(M10A2_STATE_DOOR_HACK);
    MissionMgr::SaveCheckpointAt("M10A_REG_Checkpoint_5");
    // Step 7 has no case in StateInterior, so a further update there would not end the hall twice.
    s_mission.m_step.GoTo(7);
}

// Step 5 has two ways on. With the hall clear, the hero has to walk up to the door. With enemies
// left, coming near it changes the objective and leads to step 6, where clearing the ground is
// enough.
void WinHall()
{
    ScriptStep& step = s_mission.m_step;
    // The ambush counts only if the lure sent it.
    if (!IsGroundClear() || (step.Has(HALL_LURE) && !IsSpawnerDead(Ambush)))
    {
        if (!IsHeroIn("M10A_REG_E_NearDoorHack"))
            return;
        MissionMgr::SetObjectiveText("CHP_8_M10C_CADE", UsualTime);
        KillEntities({ "M10A_OBJ_4" });
        step.GoTo(6);
        return;
    }
    if (step.Once(VIEW_MADE))
        CreateEntities({ "M10A_REG_POI_1" });
    if (IsHeroIn("M10A_REG_E_StartDoorHack"))
        EndHall();
}

// Entry resets the step, the opening and the guard flag, so the corridor begins anew. On an update
// the scripted soldiers act first, then the friends, then the current step.
int StateInterior(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        s_mission.m_step = {};
        s_mission.m_opening = NoOpening;
        s_mission.m_companionsGuard = false;
        MissionMgr::SetObjectiveText("CHP_8_M10C_CTBH", UsualTime);
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            LookAtHero(companion);
    }
    if (phase != STATE_UPDATE)
        return 0;
    if (s_mission.m_hasScriptedEnemies)
        for (ScriptedEnemy& enemy : s_mission.m_scriptedEnemies)
            enemy.Update();
    UpdateCompany();
    switch (s_mission.m_step.m_step)
    {
    case 0:
        if (IsHeroIn("M10A_REG_C_AmbushPrep_1"))
            EnterCorridor();
        break;
    case 1:
        WaitForAmbush();
        break;
    case 2:
        FightInCorridor();
        break;
    case 3:
        ReachHall();
        break;
    case 4:
        CrossHall();
        break;
    case 5:
        WinHall();
        break;
    case 6:
        if (IsGroundClear())
        {
            s_mission.m_companionsGuard = false;
            EndHall();
        }
        break;
    }
    return 0;
}

// ---- The sealed door

enum DoorHack // one group after the other, as it opens
{
    // These bits start at 0, like those of Interior, and live in the same m_step. Without the
    // reset on entering StateDoorHack, WAVE_33 would read as done because FIRST_COVER_BROKEN was.
    WAVE_33,
    BACKUP_1,
    BACKUP_2,
    RAFTERS,
    WAVE_50,
    WAVE_75,
};

// Leads from step 1 to 2 once the door begins to unlock. The hold set here lasts until HoldDoor
// releases the door, so the hack does not end before the waves are beaten.
void BeginDoorHack(HackDoor& door)
{
    constexpr float CoverSearch = 10;
    if (Grimcloak2* const velmira = GetVelmira())
        velmira->m_ignoreCoverAngle = false;
    MissionMgr::SetObjectiveText("CHP_1_M01_QV", UsualTime);
    SetMusicState("HallECombat_HackDoor");
    door.m_hold = true;
    Grimcloak2* const tobbin = GetTobbin();
    TakeOver(tobbin);
    const bool isHeroRight = IsHeroIn("M10A_REG_E_RightCoverPosition");
    Vec3 cover;
    // A hero on the right sends Tobbin to the left cover, and otherwise Tobbin takes the right
    // one. The position is used only if the locator was found.
    if (tobbin && GetLocatorPosition(isHeroRight ? "M10A_LOC_E_HackDoorTobbinCoverLeft"
                                                 : "M10A_LOC_E_HackDoorTobbinCoverRight",
                                     &cover))
        tobbin->RequestHoldCover(cover, CoverSearch);
    s_mission.m_objectivePending = !isHeroRight;
    if (!isHeroRight)
        CreateEntities({ "M10A_OBJ_4a" });
    s_mission.m_step.GoTo(2);
}

// Runs on each turn of step 2. A target he already has is kept. Without one he takes the nearest
// NPC ahead, and if there is none he stops shooting until a later turn finds one.
void AimTobbin()
{
    Grimcloak2* const tobbin = GetTobbin();
    if (!s_mission.m_tobbinFires || !tobbin)
        return;
    if (!tobbin->HasTarget())
    {
        const GDBHandle nearest = FindNearestNPCAhead(*tobbin, Ahead::NotBelow);
        if (nearest.IsNone())
            return Shoot(tobbin, false);
        tobbin->SetForcedTarget(&nearest);
    }
    Shoot(tobbin, true);
}

// Those in the rafters shoot at her alone.
void AimRaftersAtVelmira()
{
    const Grimcloak2* const velmira = GetVelmira();
    const Spawner2* const rafters = FindSpawner(DoorRafters);
    Spawner2Wave* const wave = rafters ? rafters->m_pCurrentWave : nullptr;
    // Nobody is aimed until the whole wave is there. After that the order is renewed on each turn,
    // as SendDoorWaves keeps calling this.
    if (!velmira || !wave || !wave->IsFullySpawned())
        return;
    for (int i = 0; i < wave->GetMemberCount(); ++i)
        if (Grimcloak2* const soldier = GetWaveSoldier(wave, i))
            soldier->SetForcedTarget(&velmira->m_handle);
}

// Leaves the wave in the rafters out of the crowd. With 8 enemies and a rafters wave of 3 it gives
// 5, which is below the limit of 6 and lets the next group in.
int CountEnemiesBelow()
{
    const Spawner2* const rafters = FindSpawner(DoorRafters);
    const Spawner2Wave* const wave = rafters ? rafters->m_pCurrentWave : nullptr;
    return CountEnemies(Friends) - (wave ? wave->GetMemberCount() : 0);
}

// Turns the progress of the door into enemy groups, each sent once. Once stands last in each
// condition because asking it also marks the flag; placed earlier, it would use up a group whose
// time had not come.
void SendDoorWaves(float progress)
{
    constexpr int MostEnemies = 6;
    ScriptStep& step = s_mission.m_step;
    const auto send = [](int trail, const char* spawner)
    {
        PlayTrail(trail);
        CreateEntities({ spawner });
    };
    if (progress > 0.33f && step.Once(WAVE_33))
    {
        s_mission.m_tobbinFires = true;
        KillEntities({ "M10A_OBJ_4a" });
        send(3, "M10A_SPAWN_E_HACK_33");
        SetMusicState("HallECombat_Restart");
        // The two backups follow at 2 and 2.5 after this moment, by time and not by progress.
        s_mission.m_time = UnscaledNow();
    }
    if (step.Has(WAVE_33) && UnscaledNow() > s_mission.m_time + 2 && step.Once(BACKUP_1))
        send(4, "M10A_SPAWN_E_HACK_33Backup_1");
    if (step.Has(WAVE_33) && UnscaledNow() > s_mission.m_time + 2.5f && step.Once(BACKUP_2))
        send(5, "M10A_SPAWN_E_HACK_33Backup_2");
    if (progress > 0.47f && step.Once(RAFTERS))
        CreateEntities({ DoorRafters });
    if (step.Has(RAFTERS))
        AimRaftersAtVelmira();
    // Held back while six or more are below. The group at 0.75 has no such limit, so it can be
    // sent before this one.
    if (progress > 0.6f && CountEnemiesBelow() < MostEnemies && step.Once(WAVE_50))
        send(6, "M10A_SPAWN_E_HACK_50");
    if (progress > 0.75f && step.Once(WAVE_75))
        send(7, "M10A_SPAWN_E_HACK_75");
}

// Does not ask whether a group has been sent; HoldDoor checks the flags of the two late groups
// before it calls this.
bool AreDoorWavesGone()
{
    return std::ranges::all_of(
        std::initializer_list<const char*>{ "M10A_SPAWN_E_HACK_33", "M10A_SPAWN_E_HACK_33Backup_1",
                                            "M10A_SPAWN_E_HACK_33Backup_2", DoorRafters,
                                            "M10A_SPAWN_E_HACK_50", "M10A_SPAWN_E_HACK_75" },
        IsSpawnerGone);
}

void LeaveHall()
{
    KillEntities({ "M10A_REG_NoFlitstride_Exit", "M10A_OBJ_4a" });
    SetMusicState("HallECombat_End");
    MissionMgr::SetObjectiveText("CHP_8_M10C_GTE", UsualTime);
    CreateEntities({ "M10A_OBJ_5" });
    // LoadState shut this join. It is opened before the friends get their places beyond the door.
    SetNavJoinState(true, "NavJoin_Pt1b_Pt1c");
    s_mission.m_companions.SendTo("M10A_LOC_PostHackDoor_Tobbin", "M10A_LOC_PostHackDoor_Velmira");
    s_mission.m_step.GoTo(3);
}

// Tobbin's aim and the objective are looked after even without a door, while the waves and the
// release need one.
void HoldDoor(HackDoor* door)
{
    AimTobbin();
    if (s_mission.m_objectivePending &&
        (IsHeroIn("M10A_REG_E_LeftCoverPosition") || IsHeroIn("M10A_REG_E_RightCoverPosition")))
    {
        KillEntities({ "M10A_OBJ_4a", "M10A_REG_E_LeftCoverPosition", "M10A_REG_E_RightCoverPosition" });
        s_mission.m_objectivePending = false;
    }
    if (!door)
        return;
    // It stands at its end while it is held.
    SendDoorWaves(door->m_state > HackDoor::UNLOCKING ? 1 : door->GetUnlockProgress());
    // Both flags are needed, since the group at 0.6 waits for room and the one at 0.75 does not.
    // Tobbin's own flag is cleared along with his fire, or AimTobbin would start him again on the
    // next turn.
    if (s_mission.m_step.Has(WAVE_75) && s_mission.m_step.Has(WAVE_50) && AreDoorWavesGone())
    {
        s_mission.m_tobbinFires = false;
        Shoot(GetTobbin(), false);
        door->m_release = true;
    }
    if (door->m_state == HackDoor::DONE)
        LeaveHall();
}

int StateDoorHack(void*, std::int32_t phase)
{
    constexpr float VelmirasHealth = 1500;
    if (phase == STATE_ENTER)
    {
        KillEntities({ "M10A_OBJ_4" });
        s_mission.m_step = {};
        s_mission.m_company = Mission10A2Record::Company::Normal;
        s_mission.m_tobbinFires = s_mission.m_objectivePending = false;
    }
    if (phase != STATE_UPDATE)
        return 0;
    // Looked up on each update because step 0 is what creates it, so the later steps have to bear
    // a null door.
    HackDoor* const door = EntityRef<HackDoor>::Find(Door).Get();
    switch (s_mission.m_step.m_step)
    {
    case 0:
        CreateEntities({ Door });
        if (Grimcloak2* const velmira = GetVelmira())
        {
            velmira->m_ignoreCoverAngle = true;
            // Maximum and current health are raised together, so that the current value does not
            // exceed its maximum.
            velmira->m_health = velmira->m_maxHealth = VelmirasHealth;
        }
        s_mission.m_step.GoTo(1);
        break;
    case 1:
        if (door && door->m_state >= HackDoor::UNLOCKING)
            BeginDoorHack(*door);
        break;
    case 2:
        HoldDoor(door);
        break;
    case 3:
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            if (IsFree(companion))
                LookAtHero(companion);
        if (IsHeroIn("M10A_REG_E_EndMission"))
        {
            FadeOut(0.2f);
            SetState(M10A2_STATE_COMPLETE);
        }
        break;
    }
    return 0;
}

// ---- The script

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    s_mission.m_companions.FindOrMake("Tobbin:TOBBIN_FINALE", "Velmira:VELMIRA_FINALE");
    GiveStorySpells();
    // The three joins start shut, and LeaveHall opens the last of them.
    for (const char* join : { "NavJoin_Pt2b_Pt3", "NavJoin_Pt1a_Pt2a", "NavJoin_Pt1b_Pt1c" })
        SetNavJoinState(false, join);
    // The check keeps a further load from creating the effects a second time.
    if (!Exists("VFX_Fire_Rubble_Pt2"))
        CreateEntityList("M10A_CL_PT2_VFX");
    // The blast belongs to step 2 of StateInterior, which does not run when the mission is loaded
    // at the door. The object is therefore put into its later stage here.
    if (s_mission.m_states.m_currentState == M10A2_STATE_DOOR_HACK)
        SetCoverStage("07_Door_blow_out_wow_object", 2);
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
        {
            companion->m_scriptedShotIntervalMin = 3.1f;
            companion->m_scriptedShotIntervalRange = 0;
        }
}

void Skip(void* owner)
{
    FadeOut(2);
    MissionCommon::Skip(owner);
}

constexpr StateFunction States[] = { nullptr, StateStart, StateComplete, StateInterior, StateDoorHack };
static_assert(std::size(States) == M10A2_STATE_COUNT);
constexpr const char* StateNames[] = { // the others have none
    "M10A_STATE_INTERIOR_MAIN", "M10A_STATE_INTERIOR_DOOR_HACK"
};
constexpr MissionScript Script = { .m_pEntityName = "mis_10a_brackenhallvarious_pt2",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_completedState = M10A2_STATE_COMPLETE };
}

// The scripted walk is cleared before he gets his new type and target. Without a current player
// the forced target is null.
void ScriptedEnemy::Fight(Grimcloak2& soldier, GC2_TYPE type, Step step)
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    soldier.ClearScriptedRequest();
    soldier.SetType(type);
    soldier.SetForcedTarget(hero ? &hero->m_handle : nullptr);
    m_step = step;
}

// A missing soldier is skipped without a change of step, so one who has not appeared yet can still
// set out later. One who attacks or is dead needs nothing more from here.
void ScriptedEnemy::Update()
{
    constexpr float Arrived = 0.5f;
    constexpr float TooNearOnWay = 10;
    // At his post he lets the hero come to within 5, against 10 while he is still walking.
    constexpr float TooNearAtPost = 5;
    Grimcloak2* const soldier = EntityRef<Grimcloak2>::Find(m_pName).Get();
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!soldier || m_step >= Attacking)
        return;
    if (soldier->m_health <= 0)
    {
        m_step = Dead;
        return;
    }
    const auto isNear = [&](float distance)
    { return hero && Distance(soldier->GetPosition(), hero->GetPosition()) < distance; };
    if (m_step == Start)
    {
        if (m_startTime == 0)
            m_startTime = UnscaledNow();
        if (UnscaledNow() < m_startTime + m_delay)
            return;
        SendTo(soldier, m_pLocator);
        m_step = Walking;
    }
    else if (m_step == Walking)
    {
        // Goes back to Start so that SendTo is given again on the next turn. The checks below
        // still run in this turn and can overrule it: if he has arrived or the hero is near, Fight
        // sets another step.
        if (soldier->m_health < m_healthThreshold)
        {
            m_healthThreshold = soldier->m_health;
            m_step = Start;
        }
        if (Vec3 post;
            GetLocatorPosition(m_pLocator, &post) && Distance(soldier->GetPosition(), post) < Arrived)
            Fight(*soldier, m_postedType, Posted);
        // Tested after the arrival, so a hero within 10 wins: he attacks at once instead of
        // staying at his post.
        if (isNear(TooNearOnWay))
            Fight(*soldier, GC2_TYPE_DUELER, Attacking);
    }
    else if (isNear(TooNearAtPost))
        Fight(*soldier, GC2_TYPE_DUELER, Attacking);
}

void Mission10A2::Register()
{
    // The wipe comes first, or it would undo the registration that follows.
    s_mission = {};
    s_mission.Register(
        Script,
        { .m_pfnSaveState = MissionCommon::SaveState, .m_pfnLoadState = LoadState, .m_pfnSkip = Skip });
    PlayerFlitstride::Enabled = true;
}

void Mission10A2::Start()
{
    SetState(M10A2_STATE_START);
}
