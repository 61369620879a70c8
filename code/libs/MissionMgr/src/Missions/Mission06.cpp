/*
 * Leads the hero and Tobbin through six cave areas, one state each. On update StateArea calls the
 * step function of its area, which looks at m_subState, acts when its condition holds and returns
 * true to move on by one. The step number is not reset between areas, so it is also the saved
 * position. Hack doors report by event, and CompleteHackDoor then creates the regions that later
 * steps wait for. After a load, RestoreStep rebuilds what the earlier steps had done. Register
 * clears the record and must come before Start.
 */
#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "Cast.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/HackDoor.h"
#include "Entity/Spawner2.h"
#include "GameAudio/DialogueController.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "PathMgr/Path.h"
#include "Region/RegionMgr.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <iterator>
#include <utility>

// Through the dark caves behind Tobbin, who lights the way. The steps count on through all areas, and each
// waits for something.
namespace
{
// The order matters: the values index States and StateNames, and Lead, WatchTobbin and RestoreStep
// compare them with >=.
enum M06_STATE : std::int32_t
{
    M06_STATE_DISABLED,
    M06_STATE_AREA_A,
    M06_STATE_AREA_B,
    M06_STATE_AREA_C,
    M06_STATE_AREA_D,
    M06_STATE_AREA_E,
    M06_STATE_AREA_F,
    M06_STATE_COMPLETED,
    M06_STATE_COUNT,
};

constexpr char StepVariable[] = "MissionSubState";
constexpr float UsualTime = -1; // of a text

// What a run remembers. SaveState adds only m_subState to the common data, so whatever else a
// later step relies on must be rebuilt in RestoreStep.
struct Mission06Record : MissionRecord
{
    int m_subState = 0;   // the step; saved as a number, so that new ones need new numbers
    // Stamped by the step before a wait, then read by HasWaited. StateArea sets it to 0 on
    // entering an area, not to the present time.
    float m_stepTime = 0; // on the scaled clock, as the next
    // Negative while no death has been noticed.
    float m_deathTime = -1;
    // 2, the starting value, means that nothing is left to show.
    int m_textStep = 2;       // 0: the title, 1: the objective
    bool m_triggered = false; // the hero has been where this step waits for him
    bool m_skipped = false;   // he has run past the spiders of this area
    bool m_hasFailed = false;
};
Mission06Record s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

Grimcloak2* GetTobbin()
{
    // Searched by name on each call, so no pointer is kept beyond the life of the entity. The
    // result can be null.
    return EntityRef<Grimcloak2>::Find("M06_NPC_Tobbin").Get();
}

// ---- What the steps wait for

bool HasWaited(float seconds)
{
    // With a stamp of 20 and a wait of 3, it turns true once the clock is past 23.
    return ScaledNow() > s_mission.m_stepTime + seconds;
}

bool IsTobbinIn(const char* region)
{
    const Grimcloak2* const tobbin = GetTobbin();
    return tobbin && RegionMgr::IsPointInRegion(region, tobbin->GetPosition());
}

bool AreBothIn(const char* region)
{
    return IsHeroIn(region) && IsTobbinIn(region);
}

// Once the hero has been there, it only waits for Tobbin.
bool IsTriggered(const char* region)
{
    const Grimcloak2* const tobbin = GetTobbin();
    // Kept in the record because the hero may run through the region while Tobbin is interrupted.
    // The step then passes as soon as Tobbin is free, wherever the hero is by then. StateArea
    // clears it after each finished step.
    s_mission.m_triggered |= IsHeroIn(region);
    return s_mission.m_triggered && tobbin && !tobbin->IsInterrupted();
}

bool IsTobbinSpeaking()
{
    const Grimcloak2* const tobbin = GetTobbin();
    return tobbin && DialogueController::IsSpeaking(&tobbin->m_handle);
}

bool HasTobbinDone()
{
    const Grimcloak2* const tobbin = GetTobbin();
    // Without Tobbin there is nothing to wait for, so this is true. IsTriggered takes the other
    // side and holds the step until he exists.
    return !tobbin || !tobbin->IsScriptedRequestBusy();
}

// True in the frame after they have fallen, and the time runs from there.
bool AreSpidersGone(const char* spawner)
{
    // Running past a group counts as beating it. The stamp is written only on success, and since
    // the step then moves on, it is not renewed.
    if (!s_mission.m_skipped && !IsSpawnerFinished(spawner))
        return false;
    s_mission.m_stepTime = ScaledNow();
    return true;
}

bool HasPausedAfterSpiders()
{
    // Belongs in the step right after AreSpidersGone and counts from its stamp: spiders gone at
    // 100 let Tobbin go on after 103. A hero who ran past gets no pause.
    return s_mission.m_skipped || HasWaited(3);
}

// ---- What they do

void SendTobbin(const char* locator)
{
    SendTo(GetTobbin(), locator);
}

void DropTobbinsOrder()
{
    if (Grimcloak2* const tobbin = GetTobbin())
        tobbin->ClearScriptedRequest();
}

void SetLight(bool on)
{
    if (Grimcloak2* const tobbin = GetTobbin())
        tobbin->m_wandLight = on;
}

// Bits, to be joined with |; step 40 passes both, which makes 3.
enum LeadFlags
{
    LEAD = 0,
    LEAD_AT_ONCE = 1,
    LEAD_WALKABLE = 2,
};

void Lead(const char* path, int flags = LEAD)
{
    // The settings follow the state at the time of the call. In areas A and B the lost time is -1
    // and the wait distance 10, in area C they are 15 and 7, from area D on 15 and 10. A call
    // placed after SetState could therefore get other values than one before it.
    const int state = s_mission.m_states.m_currentState;
    SendAlongPath(GetTobbin(), path,
                  { .m_stayCloseLine = "Dialogue_Dcy_StayClose_Tobbin",
                    .m_lostTime = state >= M06_STATE_AREA_C ? 15.0f : -1,
                    .m_waitDistance = state == M06_STATE_AREA_C ? 7.0f : 10,
                    .m_resumeDistance = 5,
                    .m_faceDelay = 4,
                    .m_startAtOnce = (flags & LEAD_AT_ONCE) != 0,
                    .m_walkableProgressOnly = (flags & LEAD_WALKABLE) != 0 });
}

void ShakeCave(float amplitude, float seconds, std::initializer_list<const char*> dustFalls, bool flinches)
{
    CameraMgr::StartShake(amplitude, seconds);
    for (const char* dust : dustFalls)
        StartPlacedEffect(dust);
    AudioManager::PostEventByName("Dcy_PlayTunnelRumble_1");
    // A flinch takes Tobbin off his path, so each shake with one is followed by a new Lead: steps
    // 7, 9, 14 and 30. The shake of step 12 leaves him alone and needs none.
    Grimcloak2* const tobbin = flinches ? GetTobbin() : nullptr;
    TakeOver(tobbin);
    if (tobbin)
        tobbin->RequestPlayAnimation("Flinch", false);
}

// Into the dark, towards that region.
void CastLight(const char* region, float duration, float radius)
{
    Grimcloak2* const tobbin = GetTobbin();
    GDBHandle target;
    // If Tobbin or the region is missing, nothing is cast, yet the calling step still moves on.
    if (!tobbin || !FindEntityHandle(&target, region))
        return;
    TakeOver(tobbin);
    // Target, duration and radius are set before the request that uses them. The target stays
    // forced until ForgetLightTarget.
    tobbin->SetForcedTarget(&target);
    tobbin->m_lightDuration = duration;
    tobbin->m_lightRadius = radius;
    tobbin->RequestCastSpell(SPELL_GLIMMEN);
}

void ForgetLightTarget()
{
    // Called by the step that has seen the cast finish; earlier, the spell could lose its aim.
    if (Grimcloak2* const tobbin = GetTobbin())
        tobbin->SetForcedTarget(nullptr);
}

// Clears the flag on the spawners that exist and passes over the rest. It is called when a hack
// door is done, and in step 53 for the last ones.
void LetSpidersDie(std::initializer_list<const char*> spawners)
{
    for (const char* name : spawners)
        if (Spawner2* const spawner = EntityRef<Spawner2>::Find(name).Get())
            spawner->m_neverDies = false;
}

// ---- Area A

void FallDown()
{
    SendTobbin("Marker_Tobbin");
    // Set outright, since the hero can fall at any step of area A. Number 15 has no case: area A
    // comes to rest there after step 14 and waits for the fall.
    s_mission.m_subState = 16;
    SetState(M06_STATE_AREA_B);
}

// Returning true finishes the step, false asks again on the next update. The same holds for the
// step functions of the other areas.
bool StepAreaA()
{
    constexpr char Path[] = "M06_PTH_A_Tobbin";
    switch (s_mission.m_subState)
    {
    case 0:
        // Tells Update to show the title, and after it the objective.
        s_mission.m_textStep = 0;
        return true;
    case 1:
        if (!GetTobbin() || !IsHeroIn("M06_REG_A_MoveTobbin_1"))
            return false;
        Lead(Path);
        return true;
    case 2:
        if (!IsTriggered("M06_REG_A_Lights_Out"))
            return false;
        ShakeCave(
            2, 3,
            { "M06_A_VFX_Dustfall_Lights_1", "M06_A_VFX_Dustfall_Lights_2", "M06_A_VFX_Dustfall_Lights_3" },
            true);
        return true;
    case 3:
        CreateEntities({ "M06_KILLREG_A_Lights" });
        return true;
    case 4:
        CreateEntities({ "REG_Dialogue_Dcy_SD_LightsOut" });
        return true;
    case 5:
        // Waits for the line to begin, as step 7 waits for it to end. Without this, step 7 could
        // pass before Tobbin has said a word.
        if (!IsTobbinSpeaking())
            return false;
        CreateEntities({ "M06_REG_A_GLIMMENON" });
        return true;
    case 6:
        if (!IsHeroIn("M06_REG_A_GlimmenOn"))
            return false;
        SetLight(true);
        return true;
    case 7:
    case 11:
        // Shared by both places where he has stopped to talk; he sets off again only when he has
        // finished.
        if (IsTobbinSpeaking())
            return false;
        Lead(Path, LEAD_AT_ONCE);
        return true;
    case 8:
        if (!IsTriggered("M06_REG_A_SoundsAbove_1"))
            return false;
        ShakeCave(2, 3, { "M06_A_VFX_Dustfall_1", "M06_A_VFX_Dustfall_2", "M06_A_VFX_Dustfall_3" }, true);
        // Step 9 counts its two seconds from here.
        s_mission.m_stepTime = ScaledNow();
        return true;
    case 9:
        if (!HasWaited(2))
            return false;
        Lead(Path, LEAD_AT_ONCE);
        return true;
    case 10:
        // Again the start of the line: he halts to speak, and step 11 leads him on afterwards.
        if (!IsTobbinSpeaking())
            return false;
        DropTobbinsOrder();
        return true;
    case 12:
        if (!IsHeroIn("M06_REG_A_SoundsAbove_2"))
            return false;
        ShakeCave(1, 1, { "M06_A_VFX_Dustfall_4", "M06_A_VFX_Dustfall_5" }, false);
        return true;
    case 13:
        if (!IsTriggered("M06_REG_A_SoundsAbove_3"))
            return false;
        ShakeCave(2, 3, { "M06_A_VFX_Dustfall_6", "M06_A_VFX_Dustfall_7", "M06_A_VFX_Dustfall_8" }, true);
        return true;
    case 14:
        // The flinch has to play out first, or the new order would cut it off.
        if (!HasTobbinDone())
            return false;
        Lead(Path, LEAD_AT_ONCE);
        return true;
    }
    return false; // until he falls down
}

// ---- Area B

bool StepAreaB()
{
    switch (s_mission.m_subState)
    {
    // FallDown enters here, with the step already set.
    case 16:
        if (!IsHeroIn("M06_REG_B_MoveTobbin_1"))
            return false;
        DropTobbinsOrder();
        CreateEntities({ "M06_REG_B_Save_1" });
        return true;
    case 17:
        if (Grimcloak2* const tobbin = GetTobbin())
            tobbin->m_walk = true;
        SendTobbin("M06_LOC_B_Tobbin_WP_1");
        return true;
    case 18:
        // Renewed on each update until the hero arrives, so the four seconds of step 19 run from
        // his arrival and not from the start of this step.
        s_mission.m_stepTime = ScaledNow();
        return IsHeroIn("M06_REG_B_Burstio");
    case 19:
        if (!HasWaited(4))
            return false;
        MissionMgr::ShowInfoText("CHP_4_M06A_EDS", UsualTime);
        // The step still rises after this, from 19 to 20, which is the first case of area C. The
        // last steps of the other areas hand over in the same way.
        SetState(M06_STATE_AREA_C);
        return true;
    }
    return false;
}

// ---- Area C

bool StepAreaC()
{
    constexpr char Cave[] = "M06_PTH_C_Cave_Tobbin";
    constexpr char Path[] = "M06_PTH_C_Tobbin";
    switch (s_mission.m_subState)
    {
    case 20:
        return AreSpidersGone("M06_SPAWNER_C_Spiders_1");
    case 21:
        if (!HasPausedAfterSpiders())
            return false;
        Lead(Cave, LEAD_WALKABLE);
        return true;
    case 22:
        if (!IsHeroIn("M06_REG_C_SpiderSpawn_2_2"))
            return false;
        MissionMgr::ShowInfoText("CHP_4_M06A_PDS", UsualTime);
        DropTobbinsOrder();
        return true;
    case 23:
        return AreSpidersGone("M06_SPAWNER_C_Spiders_2");
    case 24:
        if (!HasPausedAfterSpiders())
            return false;
        Lead(Cave);
        return true;
    case 25:
        if (!IsTriggered("M06_REG_C_GlimmenMaxima"))
            return false;
        CastLight("M06_REG_C_GlimmenTarget", 40, 6);
        return true;
    case 26:
        // The spell must be over before the target is dropped and he is sent on.
        if (!HasTobbinDone())
            return false;
        ForgetLightTarget();
        SendTobbin("M06_LOC_C_Tobbin_WP_3");
        return true;
    case 27:
        // CompleteHackDoor creates this region, so the step in effect waits for the hack door as
        // well.
        if (!IsHeroIn("M06_REG_C_MoveTobbin_2"))
            return false;
        Lead(Path, LEAD_AT_ONCE);
        return true;
    case 28:
        // The door shuts for good here, so both must be through, or one would be left behind.
        if (!AreBothIn("M06_REG_C_HackDoor_1_Close"))
            return false;
        CloseDoor("DO_DCY_Cavern_1");
        SetMusicState("Dcy_Hackdoor1");
        return true;
    case 29:
        if (!IsTriggered("M06_REG_C_SoundsAbove_1"))
            return false;
        ShakeCave(1.5f, 1.5f, { "M06_C_VFX_Dustfall_1", "M06_C_VFX_Dustfall_2", "M06_C_VFX_Dustfall_3" },
                  true);
        return true;
    case 30:
        if (!HasTobbinDone())
            return false;
        Lead(Path, LEAD_AT_ONCE);
        return true;
    case 31:
        if (!IsHeroIn("M06_REG_C_MoveTobbin_3"))
            return false;
        SendTobbin("M06_LOC_C_Tobbin_WP_4");
        SetState(M06_STATE_AREA_D);
        return true;
    }
    return false;
}

// ---- Area D

bool StepAreaD()
{
    constexpr char Cave[] = "M06_PTH_D_Cave_Tobbin";
    // Tested at each step of the area, ahead of the switch, because the hero can run past at any
    // time. From then on the spider steps and their pauses pass one per update, up to step 37.
    s_mission.m_skipped |= IsHeroIn("M06_REG_D_SkippedSpider");
    switch (s_mission.m_subState)
    {
    case 32:
        return AreSpidersGone("M06_SPAWNER_D_Spiders_1");
    case 33:
        if (!HasPausedAfterSpiders())
            return false;
        Lead(Cave, LEAD_WALKABLE);
        return true;
    case 34:
        if (IsHeroIn("M06_REG_D_Tobbin_Stop"))
            DropTobbinsOrder();
        // Tobbin has to be at rest before the second group counts as beaten, unless the hero has
        // run on. The stop region drops his order, which frees him early.
        return (s_mission.m_skipped || HasTobbinDone()) && AreSpidersGone("M06_SPAWNER_D_Spiders_2");
    case 35:
        if (!HasPausedAfterSpiders())
            return false;
        Lead(Cave);
        return true;
    case 36:
        return AreSpidersGone("M06_SPAWNER_D_Spiders_3");
    case 37:
        if (!HasPausedAfterSpiders())
            return false;
        Lead("M06_PTH_D_Tobbin", LEAD_AT_ONCE);
        // A save made here can hold step 38 already, for which RestoreStep repeats the Lead above.
        CreateEntities({ "M06_REG_D_Save_1" });
        SetState(M06_STATE_AREA_E);
        return true;
    }
    return false;
}

// ---- Area E

bool StepAreaE()
{
    constexpr char Cave[] = "M06_PTH_E_Cave_Tobbin";
    constexpr char Door[] = "M06_E_HackDoor_1";
    switch (s_mission.m_subState)
    {
    case 38:
        if (!IsHeroIn("M06_REG_E_MoveTobbin_1"))
            return false;
        SendTobbin("M06_LOC_E_Tobbin_WP_1");
        return true;
    case 39:
        // Unlike in area D, running past is noticed only during this step.
        s_mission.m_skipped |= IsHeroIn("M06_REG_E_SkipState_1");
        if (!AreSpidersGone("M06_SPAWNER_E_Spiders_1"))
            return false;
        if (s_mission.m_skipped)
            CreateEntities({ "REG_Dialogue_Dcy_SD12" });
        return true;
    case 40:
        // Still sees m_skipped from step 39, so the flag may be cleared only after this test.
        if (!HasPausedAfterSpiders())
            return false;
        Lead(Cave, LEAD_AT_ONCE | LEAD_WALKABLE);
        s_mission.m_skipped = false; // not those who come now
        return true;
    case 41:
        if (IsHeroIn("M06_REG_E_Tobbin_Stop"))
            DropTobbinsOrder();
        return AreSpidersGone("M06_SPAWNER_E_Spiders_2");
    case 42:
        if (!HasPausedAfterSpiders())
            return false;
        Lead(Cave, LEAD_WALKABLE);
        return true;
    case 43:
        if (!IsTriggered("M06_REG_E_GlimmenMaxima"))
            return false;
        CastLight("M06_REG_E_GlimmenTarget", 55, 6);
        return true;
    case 44:
        if (!HasTobbinDone())
            return false;
        ForgetLightTarget();
        // Made only after the light is cast, so the hack door's region does not exist during the
        // spell.
        CreateEntities({ "M06_REG_E_HackDoor_1" });
        return true;
    case 45:
    {
        const HackDoor* const door = EntityRef<HackDoor>::Find(Door).Get();
        // Passes at half progress, or once the state is beyond UNLOCKING whatever the progress
        // says. A door at 0.3 that is still unlocking keeps the step waiting, and so does a
        // missing one.
        if (!door || (door->GetUnlockProgress() < 0.5f && door->m_state <= HackDoor::UNLOCKING))
            return false;
        CreateEntities({ "REG_Dialogue_Dcy_SD_HackD02_Midway" });
        return true;
    }
    case 46:
        // Created by CompleteHackDoor for door E, so the hero cannot set this off before the hack
        // is done.
        if (!IsHeroIn("M06_REG_E_MoveTobbin_4"))
            return false;
        Lead("M06_PTH_E_Tobbin", LEAD_AT_ONCE);
        return true;
    case 47:
        if (!AreBothIn("M06_REG_E_HackDoor_1_Close"))
            return false;
        CloseDoor("DO_DCY_Cavern_2");
        SetMusicState("Dcy_Hackdoor2");
        SetState(M06_STATE_AREA_F);
        return true;
    }
    return false;
}

// ---- Area F

void WatchLastDoor()
{
    constexpr char Door[] = "DO_DCY_Cavern_4";
    // Asks the door itself instead of keeping a mark, so it can open again if the hero returns to
    // the first region. The arrival below is tested apart from the door.
    if (!IsDoorOpen(Door))
    {
        if (IsHeroIn("M06_REG_F_DCY_DoorOpen"))
        {
            OpenDoor(Door);
            SetLight(false);
        }
    }
    else if (AreBothIn("M06_REG_F_DCY_DoorClose"))
        CloseDoor(Door);
    if (IsHeroIn("M06_REG_F_Dcy_Arrive"))
        SetState(M06_STATE_COMPLETED);
}

bool StepAreaF()
{
    constexpr char JammedDoor[] = "DO_DCY_Cavern_3";
    constexpr char Behind1[] = "M06_REG_F_HackDoor_1_Close_1";
    constexpr char Behind2[] = "M06_REG_F_HackDoor_1_Close_2";
    switch (s_mission.m_subState)
    {
    case 48:
        if (!IsHeroIn("M06_REG_F_MoveTobbin_1"))
            return false;
        Lead("M06_PTH_F_Cave_Tobbin", LEAD_WALKABLE);
        return true;
    case 49:
        if (!IsTriggered("M06_REG_F_GlimmenMaxima"))
            return false;
        CastLight("M06_REG_F_GlimmenTarget", 40, 7.5f);
        return true;
    case 50:
        if (!HasTobbinDone())
            return false;
        ForgetLightTarget();
        CreateEntities({ "M06_REG_F_HackDoor_1" });
        return true;
    case 51:
        // Another region that exists only once CompleteHackDoor has run, here for door F.
        if (!IsHeroIn("M06_REG_F_MoveTobbin_5"))
            return false;
        SendTobbin("M06_LOC_F_Tobbin_WP_5");
        return true;
    case 52:
        // The two regions together cover the space behind the door; hero and Tobbin may each be in
        // either one.
        if (!(IsHeroIn(Behind1) || IsHeroIn(Behind2)) || !(IsTobbinIn(Behind1) || IsTobbinIn(Behind2)))
            return false;
        // Only jams the door for now. Step 54 closes it properly once the fight has lasted its 40
        // seconds.
        if (AnimPhysObj* const door = EntityRef<AnimPhysObj>::Find(JammedDoor).Get())
            door->DoorAction(nullptr, DOOR_ACTION_CLOSE_JAMMED);
        return true;
    case 53:
        LetSpidersDie({ "M06_SPAWNER_F_Spiders_3", "M06_SPAWNER_F_Spiders_4" });
        // Start of the 40 seconds of step 54, which end the fight by time and not by the number of
        // spiders killed.
        s_mission.m_stepTime = ScaledNow();
        CreateEntities({ "M06_REG_F_BigSpiderSpawn" });
        return true;
    case 54:
        if (!HasWaited(40))
            return false;
        CreateEntities({ "M06_KILLREG_F_LAST_1", "M06_KILLREG_F_LAST_2", "M06_REG_F_HackDoor_InvisibleCol" });
        CloseDoor(JammedDoor);
        SetMusicState("Dcy_Hackdoor3");
        CreateEntities({ "REG_Dialogue_Dcy_SD18", "REG_SetDialogue_Dcy_05" });
        // Stamped anew for the three seconds of step 55; the old stamp is more than 40 seconds
        // back and would let it pass at once.
        s_mission.m_stepTime = ScaledNow();
        return true;
    case 55:
        if (!HasWaited(3))
            return false;
        Lead("M06_PTH_F_Tobbin", LEAD_AT_ONCE);
        CreateEntities({ "M06_REG_F_DCY_DoorOpen" });
        return true;
    case 56:
        WatchLastDoor();
        // There is no next step. WatchLastDoor ends the area by setting the completed state.
        return false;
    }
    return false;
}

// ---- The script

template<bool (*Step)()>
int StateArea(void*, std::int32_t phase)
{
    // m_subState is left alone on entry, since the count runs on through the areas and a loaded
    // game comes in with its own number.
    if (phase == STATE_ENTER)
    {
        s_mission.m_stepTime = 0;
        s_mission.m_triggered = s_mission.m_skipped = false;
    }
    // One step per update at most, so even steps without a condition, such as 3 and 4, happen in
    // separate frames.
    if (phase == STATE_UPDATE && Step())
    {
        ++s_mission.m_subState;
        s_mission.m_triggered = false;
    }
    return 0;
}

int StateAreaA(void* owner, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        MissionMgr::StartChallengeTimer();
    // Comes before the steps so that a fall counts whatever step is waiting. The early return
    // matters: StateArea would call StepAreaA with step 16 in an area that has just been left.
    if (phase == STATE_UPDATE && IsHeroIn("SE_REG_VELSA_FALL"))
    {
        FallDown();
        return 0;
    }
    return StateArea<StepAreaA>(owner, phase);
}

int StateAreaB(void* owner, std::int32_t phase)
{
    if (phase == STATE_ENTER && s_mission.m_subState == 16) // a retry finds him further on
        SendTobbin("Marker_Tobbin");
    return StateArea<StepAreaB>(owner, phase);
}

// Used by the event and, after a load, by RestoreHackDoor, so both leave the same things behind.
// The regions made here are what steps 27, 46 and 51 wait for. Other letters do nothing.
void CompleteHackDoor(char door)
{
    if (door != 'C' && door != 'E' && door != 'F')
        return;
    SetLight(true);
    if (door == 'C')
    {
        LetSpidersDie({ "M06_SPAWNER_C_Spiders_3", "M06_SPAWNER_C_Spiders_4" });
        CreateEntities({ "REG_Dialogue_Dcy_SD_HackD01_Open", "M06_REG_C_MoveTobbin_2", "M06_REG_C_Save_1" });
    }
    else if (door == 'E')
    {
        LetSpidersDie({ "M06_SPAWNER_E_Spiders_3", "M06_SPAWNER_E_Spiders_4" });
        CreateEntities({ "REG_Dialogue_Dcy_SD_HackD02_Open", "M06_REG_E_MoveTobbin_4", "M06_REG_E_Save_1" });
    }
    else
        CreateEntities({ "REG_Dialogue_Dcy_SD_HackD03_Open", "REG_SetDialogue_CompanionDialogue_ON_E",
                         "M06_REG_F_MoveTobbin_5" });
}

void OnHackDoorComplete(const char* data, CeScreen*)
{
    // Only the first character of the data counts. Null becomes a zero character, which matches no
    // door.
    CompleteHackDoor(data ? *data : '\0');
}

constexpr MissionEventEntry Events[] = { { "M06_HackDoorComplete", OnHackDoorComplete } };

// Without him there is no way out.
void WatchTobbin()
{
    constexpr float Delay = 3;
    Grimcloak2* const tobbin = GetTobbin();
    // Area A is left out, and so are cinematics; a null target is passed then.
    const bool shows = s_mission.m_states.m_currentState >= M06_STATE_AREA_B && !CameraMgr::IsCinematic();
    ShowHealthBar(HEALTH_BAR_FRIEND, shows ? tobbin : nullptr, tobbin ? tobbin->m_maxHealth : 0, "CHA_ALY_2");
    // The negative death time makes this run once. The second test does not need Tobbin, so the
    // failure still comes if his entity is gone by then: a death at 50 fails the mission after 53.
    if (tobbin && tobbin->m_health <= 0 && s_mission.m_deathTime < 0)
    {
        s_mission.m_deathTime = ScaledNow();
        tobbin->RequestKill();
    }
    if (s_mission.m_deathTime >= 0 && ScaledNow() > s_mission.m_deathTime + Delay &&
        !std::exchange(s_mission.m_hasFailed, true))
        MissionMgr::TriggerMissionFailed();
}

void Update(void* owner)
{
    WatchTobbin();
    if (s_mission.m_textStep == 0)
    {
        MissionMgr::ShowText("CHP_4_NA", UsualTime);
        s_mission.m_textStep = 1;
    }
    else if (s_mission.m_textStep == 1 && !OnScreenText::IsShown(OnScreenText::TITLE))
    {
        MissionMgr::SetObjectiveText("CHP_4_M06A_RBF", UsualTime);
        s_mission.m_textStep = 2;
    }
    MissionCommon::Update(owner);
}

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    // Saved under a name of its own; LoadState must read the same one.
    SaveNumber(s_mission, StepVariable, s_mission.m_subState);
}

void RestoreHackDoor(char door, const char* gate, std::initializer_list<const char*> former)
{
    // The regions that led up to the door go first, so they cannot start it all again. The rest
    // does what the event did when the door was hacked.
    KillEntities(former);
    OpenDoor(gate);
    CompleteHackDoor(door);
}

// What the steps before this one would have left.
void RestoreStep(int state)
{
    // A copy: the change from 45 to 46 below does not affect the later tests.
    const int step = s_mission.m_subState;
    if (state >= M06_STATE_AREA_E && step == 38)
    {
        KillEntities({ "M06_REG_D_SpiderSpawn_3", "M06_REG_D_SpiderSpawn_2" });
        Lead("M06_PTH_D_Tobbin");
    }
    // From step 43 on the spiders before the door are beaten, so a load counts the door as already
    // hacked.
    if (state >= M06_STATE_AREA_E && step >= 43 && step <= 47)
    {
        RestoreHackDoor(
            'E', "DO_DCY_Cavern_2",
            { "M06_REG_E_SpiderSpawn_3", "M06_REG_E_HackDoor_1", "REG_Dialogue_Dcy_SD_HackD02_Closed" });
        Lead("M06_PTH_E_Tobbin");
        // Step 45 waits for the halfway point of a hack that will not happen again.
        if (step == 45) // that door is open now
            s_mission.m_subState = 46;
    }
    if (state >= M06_STATE_AREA_C && (step == 27 || step == 28))
        RestoreHackDoor(
            'C', "DO_DCY_Cavern_1",
            { "M06_REG_C_SpiderSpawn_3", "M06_REG_C_HackDoor_1", "REG_Dialogue_Dcy_SD_HackD01_Closed" });
    if (state >= M06_STATE_AREA_B && step == 18)
        SendTobbin("M06_LOC_B_Tobbin_WP_1");
    // Step 6 lit the wand, so from 7 on it has to burn. LoadState has just put it out.
    if (step > 6)
        SetLight(true);
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    s_mission.m_subState = LoadNumber(s_mission, StepVariable);
    if (Grimcloak2* const tobbin = GetTobbin())
    {
        // A known starting point for Tobbin. It must come before RestoreStep, which may light the
        // wand and give him orders that this would undo.
        TakeOver(tobbin);
        tobbin->m_walk = true;
        tobbin->m_wandLight = false;
    }
    if (const int state = s_mission.m_states.m_currentState;
        state >= M06_STATE_AREA_A && state <= M06_STATE_AREA_F)
        RestoreStep(state);
}

void Terminate(void* owner)
{
    // WatchTobbin no longer runs after this to take the bar away.
    ShowHealthBar(HEALTH_BAR_FRIEND, nullptr, 0, "");
    MissionCommon::Terminate(owner);
}

std::span<const char* const> GetHintTexts(void*)
{
    static constexpr const char* Caves[] = { "CHP_4_M06B_ABOG", "CHP_4_M06B_LFSS", "CHP_4_M06B_SMQ",
                                             "CHP_4_M06B_UPRS" };
    static constexpr const char* Spiders[] = { "CHP_4_M06B_WOSS", "CHP_4_M06B_SSSR", "CHP_4_M06B_LASS" };
    static constexpr const char* Door[] = { "CHP_4_M06B_MSEC", "CHP_4_M06B_TNTP", "CHP_4_M06B_UPRS" };
    static constexpr const char* LastCave[] = { "CHP_4_M06B_ABOG", "CHP_4_M06B_LFSS", "CHP_4_M06B_SMQ",
                                                "CHP_4_M06B_TNTP" };
    // Goes by the step and not by the state, so the hints change within an area: step 31 still
    // belongs to area C but already gets those about spiders. Before step 18 there are none.
    const int step = s_mission.m_subState;
    if (step < 18)
        return {};
    if (step <= 30)
        return Caves;
    if (step <= 37)
        return Spiders;
    if (step <= 47)
        return Door;
    return LastCave;
}

// Areas A and B have wrappers for their extra work on entry or for the fall; the others use the
// template directly.
constexpr StateFunction States[] = {
    nullptr,
    StateAreaA,
    StateAreaB,
    StateArea<StepAreaC>,
    StateArea<StepAreaD>,
    StateArea<StepAreaE>,
    StateArea<StepAreaF>,
    MissionCommon::StateCompleted,
};
// Finds a missing row, not a swapped one.
static_assert(std::size(States) == M06_STATE_COUNT);
constexpr const char* StateNames[] = {
    "M06_STATE_DISABLED", "M06_STATE_AREA_A", "M06_STATE_AREA_B", "M06_STATE_AREA_C",
    "M06_STATE_AREA_D",   "M06_STATE_AREA_E", "M06_STATE_AREA_F", "M06_STATE_COMPLETED",
};
// The completed state is named because this mission has its own numbering, where it is 7, and does
// not use the common values as Mission03_2 does.
constexpr MissionScript Script = { .m_pEntityName = "Mission06",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_completedState = M06_STATE_COMPLETED,
                                   .m_pfnTerminate = Terminate };
}

void Mission06::Register()
{
    // Also puts the step back to 0 and the death time to -1; a leftover death would fail the new
    // run within seconds.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip,
                                 .m_pfnGetHintTexts = GetHintTexts });
}

void Mission06::Start()
{
    // There is no entry state here. The run begins with area A at step 0.
    SetState(M06_STATE_AREA_A);
}
