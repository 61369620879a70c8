/*
 * Runs the first village mission as a state machine that leads the hero and two companions from
 * the outskirts through the gardens to the sniper alley. Level events and the states themselves
 * call SetState, and the event at the bandstand completes the mission. Register must come before
 * Start, since it resets s_mission, the one record that events, states, saving and loading share.
 * Most states clear m_step on entry and then use it for marks that let an action happen once,
 * while m_time holds the moment from which they count seconds. The VillageRecord methods and the
 * event handlers at the end lie outside the private namespace.
 */
#include "Mission03.h"

#include "AnimMgr/AnimObj.h"
#include "Camera/CameraMgr.h"
#include "Camera/ZoomToEntityCamera.h"
#include "Entity/SlowMotionControl.h"
#include "Entity/Spawner2.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "Scripts.h"

#include <cfloat>
#include <iterator>
#include <utility>

// The village, first half: from the outskirts through gardens and snipers to the bandstand.
namespace
{
// The order matters: States and StateNames are indexed by these values, and LoadState and
// GetHintTexts compare them as earlier and later parts of the mission.
enum M03_STATE : std::int32_t
{
    M03_STATE_DISABLED = MISSION_DISABLED,
    M03_STATE_COMPLETED = MISSION_COMPLETED,
    M03_STATE_ENTRY = MISSION_ENTRY,
    M03_STATE_FAIL,
    M03_STATE_OUTSKIRTS,
    M03_STATE_BACK_GARDENS,
    M03_STATE_SNIPER_STREET,
    M03_STATE_SNIPER_HOUSE,
    M03_STATE_SNIPER_ALLEY,
    M03_STATE_DOOR_BLOW_OUT,
    M03_STATE_BANDSTAND_SHOWDOWN,
    M03_STATE_COUNT,
};

constexpr char AlarmVariable[] = "M03AlarmSounded";
// This region is created to stop the hero's Flitstride and killed to allow it again, so the two
// event handlers must use the same name.
constexpr char NoDashRegion[] = "REG_NO_FLITSTRYDE3_CODE";
constexpr char Snipers[] = "SPAWNER_SniperStreet_A";
constexpr char StandoffSlowMotion[] = "SLOW_MOTION_CONTROL_DUELLER";

struct Mission03Record : VillageRecord
{
    // Set by the level's event or by a retry, and cleared by SoundAlarm when it starts the
    // sequence.
    bool m_alarmRequested = false;
    // True until the alarm has been asked for. Its opposite is what gets saved.
    bool m_alarmArmed = true;
    bool m_alarmRestored = false; // it sounds again after a retry
    float m_alarmTime = 0;
    float m_time = 0; // of the state's last turn
    GDBHandle m_duellist;
    // True only while the slowed clock and the lock on casting are both in force, so that
    // EndStandoff undoes them once.
    bool m_clockSlowed = false; // while he and the hero eye each other
    // The hero's last cast when the sniper house began; a different one later means that he has
    // cast since.
    GDBHandle m_lastSpell;
};
Mission03Record s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

// Also needed on loading, because the lesson itself is given only in the outskirts.
void TeachDisarming()
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_loadout.AddSpell(SPELL_DISARMIS, "Disarmis_Aldren");
}

// ---- Events

template<class Character>
void PutAt(Character* character, const char* locator, bool turns)
{
    Vec3 position;
    Quat rotation;
    // Without the character or the locator nothing is moved.
    if (!character || !GetCreationTransform(locator, &position, &rotation))
        return;
    if (character->m_pAnimObj)
        character->m_pAnimObj->SettleCloth();
    // The hero keeps the way he faces and only changes place; the companions also take the
    // locator's rotation.
    if (turns)
        character->m_worldMatrix = MissionMgr::MakeSpawnMatrix(position, rotation);
    else
        character->m_worldMatrix.SetTranslation(position);
}

void OnStopFlitstride(const char*, CeScreen*)
{
    CreateEntities({ NoDashRegion });
}

void OnStartFlitstride(const char*, CeScreen*)
{
    KillEntities({ NoDashRegion });
}

void OnAldrenTeleport(const char*, CeScreen*)
{
    PutAt(PlayerMgr::GetCurrentPlayer(), "M03_WAYPOINT_ALDREN_START", false);
}

void OnVelmiraTeleport(const char*, CeScreen*)
{
    PutAt(s_mission.m_companions.m_velmira.Get(), "M03_WAYPOINT_VELMIRA_START", true);
}

void OnTobbinTeleport(const char*, CeScreen*)
{
    PutAt(s_mission.m_companions.m_tobbin.Get(), "M03_WAYPOINT_TOBBIN_START", true);
}

void OnDisableSpells(const char*, CeScreen*)
{
    SetHeroCasts(false);
}

void OnEnableSpells(const char*, CeScreen*)
{
    SetHeroCasts(true);
    // Challenge time starts when the hero may cast, not when the mission starts.
    MissionMgr::StartChallengeTimer();
}

void OnHoperateText(const char*, CeScreen*)
{
    if (HasSeenCredits())
        OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_8_M10C_NAUA", 4);
}

void OnCaterwaulIntro(const char*, CeScreen*)
{
    // Disarming here makes the alarm a single event: if the level fires this again, the sequence
    // does not start over.
    if (!s_mission.m_alarmRequested && std::exchange(s_mission.m_alarmArmed, false))
        s_mission.m_alarmRequested = true;
}

// The event table holds plain functions without data of their own, so the target state is a
// template argument and each target gets its own handler.
template<int State>
void OnGoOn(const char*, CeScreen*)
{
    SetState(State);
}

void OnSniperStreetDoorOpened(const char*, CeScreen*)
{
    s_mission.m_companions.SendToCover("LOC_SniperStreet_Tobbin1", "LOC_SniperStreet_Velmira1");
    SetState(M03_STATE_SNIPER_STREET);
}

void OnOutskirtsDoorOpened(const char*, CeScreen*)
{
    s_mission.m_companions.SendToCover("LOC_BackGardens_Tobbin1", "LOC_BackGardens_Velmira1");
    SetState(M03_STATE_BACK_GARDENS);
}

void OnBackGardenDoorOpened(const char*, CeScreen*)
{
    // The companions walk on within the same state; the state changes at the next door.
    s_mission.TakeCompanions(ScriptedHoldMode::ShootRelaxed);
    s_mission.m_companions.SendTo("LOC_BackGardens_Tobbin2", "LOC_BackGardens_Velmira2");
}

// The level also fires "M03_ExpelText_Trigger", "M03_SniperStreetIntro", "M03_SniperAlleyIntro",
// "M03_DoorBlowOutIntro" and "M03_FinalWaveSpawn", at which nothing happens here.
constexpr MissionEventEntry Events[] = {
    { "M03_SpawnEntity", OnCreateNamedEntity },
    { "M03_StopFlitstride", OnStopFlitstride },
    { "M03_StartFlitstride", OnStartFlitstride },
    { "M03_AldrenInvincible", OnAldrenInvincible },
    { "M03_AldrenNotInvincible", OnAldrenNotInvincible },
    { "M03_AldrenTeleport", OnAldrenTeleport },
    { "M03_VelmiraTeleport", OnVelmiraTeleport },
    { "M03_TobbinTeleport", OnTobbinTeleport },
    { "M03_DisableSpells", OnDisableSpells },
    { "M03_EnableSpells", OnEnableSpells },
    { "M03_CameraEnd", OnVillageCameraEnd },
    { "M03_HoperateText_Trigger", OnHoperateText },
    { "M03_WOW_CameraShake", OnVillageCameraShake },
    { "M03_CataIntro", OnCaterwaulIntro },
    { "M03_OutskirtsIntro", OnGoOn<M03_STATE_OUTSKIRTS> },
    { "M03_BackgardensIntro", OnGoOn<M03_STATE_BACK_GARDENS> },
    { "M03_SniperHouseIntro", OnGoOn<M03_STATE_SNIPER_HOUSE> },
    { "M03_BandstandIntro", OnGoOn<M03_STATE_COMPLETED> },
    { "M03_SniperStreet_HackDoor_Opened", OnSniperStreetDoorOpened },
    { "M03_Outskirts_HackDoor_Opened", OnOutskirtsDoorOpened },
    { "M03_Backgarden_HackDoor_Opened", OnBackGardenDoorOpened },
};

// ---- States

int StateEntry(void*, std::int32_t phase)
{
    // Entry lasts until its first update. The gifts below are made on entering, so they are in
    // place before the outskirts begin.
    if (phase == STATE_UPDATE)
        SetState(M03_STATE_OUTSKIRTS);
    if (phase != STATE_ENTER)
        return 0;
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (hero && MissionMgr::IsChallengeMode() && HasSeenCredits())
    {
        hero->m_loadout.GiveAllPlayerSpells();
        PlayerFlitstride::Enabled = true;
    }
    return 0;
}

// Marks for Once and Has. TOBBIN_HID and VELMIRA_HID must stay neighbours in the order of the
// companions, because the state adds the companion's index to the first. The alarm's progress is
// counted apart from them, in step.m_step.
enum Outskirts
{
    TITLE_SHOWN,
    TOBBIN_HID,
    VELMIRA_HID,
    FIGHT_BEGAN,
    FIGHT_ENDED,
    DISARMING_TAUGHT,
    OBJECTIVE_MADE,
};

// Plays the alarm as numbered steps, at most one per call. Step 0 waits for a request, which sets
// the start time and goes to step 1.
void SoundAlarm()
{
    ScriptStep& step = s_mission.m_step;
    if (std::exchange(s_mission.m_alarmRequested, false))
    {
        s_mission.m_alarmTime = UnscaledNow();
        step.m_step = 1;
    }
    // Indexed by the step. The FLT_MAX at either end never passes, so the sequence rests before
    // the request and after step 5. Steps 3 and 4 share 4 seconds and so run in successive turns;
    // step 5 follows after 9.
    constexpr float times[] = { FLT_MAX, 0, 2, 4, 4, 9, FLT_MAX }; // from the alarm
    if (UnscaledNow() - s_mission.m_alarmTime <= times[step.m_step])
        return;
    switch (step.m_step++)
    {
    case 1:
        CreateEntities({ "REG_First_Caterwaul" });
        StartPlacedEffect("VFX_Alarm1");
        // Whatever the companions were told to do before the alarm is dropped here, so that step 3
        // can send them to cover.
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            if (companion)
                companion->ClearScriptedRequest();
        break;
    case 2:
        CreateEntities({ "REG_Dialogue_HMSD02" });
        break;
    case 3:
        if (Player* const hero = PlayerMgr::GetCurrentPlayer())
            hero->m_permissions.m_run = true;
        s_mission.TakeCompanions(ScriptedHoldMode::ShootReady);
        s_mission.m_companions.SendToCover("LOC_Outskirts_Tobbin1", "LOC_Outskirts_Velmira1");
        break;
    case 4:
        StopPlacedEffect("VFX_Alarm1");
        CreateEntities({ "REG_Outskirts_SPAWNER_A" });
        break;
    case 5:
        CreateEntities({ "REG_POI_OutskirtsIntro" });
        break;
    }
}

void FightAtOutskirts()
{
    constexpr char Enemies[] = "SPAWNER_Outskirts_A";
    ScriptStep& step = s_mission.m_step;
    // Step 3 of the alarm makes the companions scripted again, so the fight must not begin before
    // it has run.
    if (step.m_step <= 3 || !Exists(Enemies))
        return;
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_permissions.m_run = true;
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->m_walk = false;
    if (step.Once(FIGHT_BEGAN))
        s_mission.LetCompanionsFight();
    // Once spends its mark when called, so the condition stands before it. The other way round,
    // the mark would be gone while enemies still live.
    if (IsSpawnerFinished(Enemies) && step.Once(FIGHT_ENDED))
    {
        s_mission.m_companions.SetType(GC2_TYPE_SCRIPTED);
        s_mission.m_time = UnscaledNow();
    }
}

// Runs on two waits from the end of the fight. If that ends at 100 seconds, the text and the spell
// come after 103; m_time then restarts, and the objective follows 5 seconds later, after 108.
// Players who have seen the credits get no lesson.
void TeachDisarmingOnce()
{
    ScriptStep& step = s_mission.m_step;
    if (HasSeenCredits() || !step.Has(FIGHT_ENDED))
        return;
    if (!step.Has(DISARMING_TAUGHT))
    {
        if (UnscaledNow() <= s_mission.m_time + 3)
            return;
        step.Once(DISARMING_TAUGHT);
        OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_2_M03A_YHGE", 4);
        TeachDisarming();
        s_mission.m_time = UnscaledNow();
    }
    else if (UnscaledNow() > s_mission.m_time + 5 && step.Once(OBJECTIVE_MADE))
        CreateEntities({ "REG_A_OBJ_TEXT3" });
}

int StateOutskirts(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        step = {};
        // After a retry in which the alarm had already gone off, it is requested at once and left
        // disarmed, so the level's event cannot ask for it a second time. Otherwise it is armed
        // and waits for that event.
        s_mission.m_alarmRequested = std::exchange(s_mission.m_alarmRestored, false);
        s_mission.m_alarmArmed = !s_mission.m_alarmRequested;
    }
    if (phase != STATE_UPDATE)
        return 0;
    if (step.Once(TITLE_SHOWN))
        MissionMgr::ShowText("CHP_2_NA", -1);
    SoundAlarm();
    const auto companions = s_mission.m_companions.Get();
    // Holds back until alarm step 4 has run. Each companion is then looked at once: one who is
    // free takes cover where he stands, and one still on his way is left to it.
    for (std::size_t i = 0; i < companions.size() && step.m_step > 4; ++i)
        if (step.Once(TOBBIN_HID + static_cast<int>(i)) && companions[i] &&
            !companions[i]->IsScriptedRequestBusy())
            companions[i]->RequestMoveToCover(companions[i]->GetPosition());
    FightAtOutskirts();
    TeachDisarmingOnce();
    return 0;
}

enum BackGardens
{
    GARDEN_DOOR_SHUT,
    SNIPERS_DOOR_SHUT,
    STANDOFF_BEGAN,
    DUEL_BEGAN,
    STING_PLAYED,
    GARDENS_WON,
};

// Starts the face-off before the duel. The duellist cannot be hurt and stays under script control
// until UpdateStandoff releases him, and m_time marks the start for its waits.
void BeginStandoff(Grimcloak2& duellist)
{
    s_mission.m_duellist = duellist.m_handle;
    s_mission.LetCompanionsFight();
    SetMusicState("FennickvaleBCombat_Start");
    duellist.m_invulnerable = true;
    duellist.SetType(GC2_TYPE_SCRIPTED);
    duellist.RequestAegisca();
    s_mission.m_time = UnscaledNow();
    // Casting is locked only if the clock was found and slowed, so the two are always undone
    // together.
    if (SlowMotionControl* const clock = EntityRef<SlowMotionControl>::Find(StandoffSlowMotion).Get())
    {
        clock->Activate();
        SetHeroCasts(false);
        s_mission.m_clockSlowed = true;
    }
    if (ZoomToEntityCamera* const camera = EntityRef<ZoomToEntityCamera>::Find("ZOOM_CAMERA").Get())
    {
        CameraMgr::ActivateByType(CAMERA_ZOOM_TO_ENTITY);
        camera->m_targetName = "TEST_COVER_1";
    }
}

// Called every turn once the time is up, and again when the state is left, so it must bear
// repetition. The flag lets the clock and the casting be restored once; without it, each turn
// would override a later lock on casting.
void EndStandoff()
{
    if (Grimcloak2* const duellist = EntityRef<Grimcloak2>(s_mission.m_duellist).Get())
        duellist->m_invulnerable = false;
    if (!std::exchange(s_mission.m_clockSlowed, false))
        return;
    if (SlowMotionControl* const clock = EntityRef<SlowMotionControl>::Find(StandoffSlowMotion).Get())
        clock->Deactivate();
    SetHeroCasts(true);
}

// Waits for the first soldier of the spawner, then counts in unscaled time, because the game clock
// is slowed meanwhile. After 5 seconds the hero has his spells back, and after 8 the soldier
// becomes a dueler, which leaves 3 seconds between the two.
void UpdateStandoff()
{
    ScriptStep& step = s_mission.m_step;
    if (!step.Has(STANDOFF_BEGAN))
    {
        Grimcloak2* const duellist = GetSpawnedSoldier("Test_Spawner1", 0);
        // The mark is tried only when the soldier is there, so an empty spawner does not use it
        // up.
        if (duellist && step.Once(STANDOFF_BEGAN))
            BeginStandoff(*duellist);
        return;
    }
    if (UnscaledNow() > s_mission.m_time + 5)
        EndStandoff();
    if (UnscaledNow() > s_mission.m_time + 8 && step.Once(DUEL_BEGAN))
        SetSoldierType(EntityRef<Grimcloak2>(s_mission.m_duellist).Get(), GC2_TYPE_DUELER);
}

bool AreGardensWon()
{
    for (const char* spawner : { "Test_Spawner1", "Test_Spawner2", "Test_Spawner3", "Test_Spawner4",
                                 "Test_Spawner5", "Test_Spawner6", "Test_Spawner7", "Test_Spawner8" })
        if (!IsSpawnerFinished(spawner))
            return false;
    return true;
}

int StateBackGardens(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        step = {};
        CreateEntities({ "ZOOM_CAMERA" });
    }
    // An event can leave this state in the middle of the standoff. Without this the clock would
    // stay slow and the hero could not cast.
    if (phase == STATE_EXIT)
        EndStandoff();
    if (phase != STATE_UPDATE)
        return 0;
    // True in one turn at most, so the region behind the shut door is created once.
    if (s_mission.ShutBehindAll(GARDEN_DOOR_SHUT, "BACKGARDENS_CLOSE_DOOR_REG", "DOOR_2"))
        CreateEntities({ "REG_NO_FLITSTRYDE1" });
    if (s_mission.ShutBehindAll(SNIPERS_DOOR_SHUT, "SNIPER_HACKDOOR_CLOSE_DOOR_REG", "DOOR_4"))
        CreateEntities({ "REG_NO_FLITSTRYDE2" });
    UpdateStandoff();
    // Comes before the test for victory, so if both fall in the same turn the closing music is set
    // last. After the victory the sting can no longer play.
    if (!step.Has(GARDENS_WON) && IsSpawnerFinished("Test_Spawner4") && step.Once(STING_PLAYED))
        SetMusicState("FennickvaleBCombat_Sting");
    // Needs the duel to have begun as well as all eight spawners to be finished. What is created
    // here includes the doors and regions that lead on to the street.
    if (step.Has(DUEL_BEGAN) && AreGardensWon() && step.Once(GARDENS_WON))
    {
        s_mission.m_companions.SetType(GC2_TYPE_SCRIPTED);
        CreateEntities({ "REG_LOC_BackGardens_PreHackDoor", "REG_LOC_BackGardens_PreHackDoor1",
                         "REG_LOC_BackGardens_PreHackDoor2", "BACKGARDEN_HackDoor", "REG_LOC_BackGardens2",
                         "SNIPERSTREET_HackDoor", "REG_Dialogue_HMSD03" });
        SetMusicState("FennickvaleBCombat_End");
    }
    return 0;
}

// Visits up to two snipers; a place without a soldier is passed over.
void ForEachSniper(const auto& visit)
{
    for (int i = 0; i < 2; ++i)
        if (Grimcloak2* const sniper = GetSpawnedSoldier(Snipers, i))
            visit(*sniper);
}

// Whoever stands about takes cover where he is.
void KeepCompanionsInCover()
{
    // This runs every turn, so a companion who is on his way or already holding cover must be
    // skipped, or he would get a new order each time.
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion && !companion->IsScriptedRequestBusy() &&
            !companion->IsActionRunning(GC2_ACTION_HOLD_COVER))
            companion->RequestMoveToCover(companion->GetPosition());
}

int StateSniperStreet(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        step = {};
    if (phase != STATE_UPDATE)
        return 0;
    // The door's event has just sent the companions to their cover; these 2 seconds let that order
    // take hold first.
    if (step.GetSeconds() > 2)
        KeepCompanionsInCover();
    s_mission.ShutBehindAll(0, "SNIPERHOUSE_CLOSE_DOOR_REG", "DOOR_5");
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    // Set anew each turn, so the snipers ease off when the hero leaves the region: inside it they
    // shoot at him even in cover and signal for 0.1 seconds instead of 2.
    const bool shoots = hero && RegionMgr::IsPointInRegion("SNIPER_KILL_REGION", hero->GetPosition());
    ForEachSniper(
        [=](Grimcloak2& sniper)
        {
            sniper.m_shootTargetInCover = shoots;
            sniper.m_saxifexSignalSeconds = shoots ? 0.1f : 2;
        });
    return 0;
}

enum SniperHouse
{
    SNIPERS_ROUSED,
    HOUSE_DOOR_SHUT,
    ENEMIES_SEEN,
    COMPANIONS_FIRE,
};

int StateSniperHouse(void*, std::int32_t phase)
{
    constexpr char Enemies[] = "SPAWNER_SniperStreet_A1";
    ScriptStep& step = s_mission.m_step;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (phase == STATE_ENTER)
    {
        step = {};
        // Remembered so that a spell cast before this state does not rouse the snipers.
        s_mission.m_lastSpell = hero ? hero->m_castControl.m_lastCastSpell : GDBHandle();
    }
    if (phase != STATE_UPDATE)
        return 0;
    if (hero && hero->m_castControl.m_lastCastSpell.m_id != s_mission.m_lastSpell.m_id &&
        step.Once(SNIPERS_ROUSED))
        ForEachSniper([=](Grimcloak2& sniper) { sniper.SetForcedTarget(&hero->m_handle); });
    // The same door as in the street. The marks were cleared on entry, so it can be shut here if
    // the group was not yet together there.
    s_mission.ShutBehindAll(HOUSE_DOOR_SHUT, "SNIPERHOUSE_CLOSE_DOOR_REG", "DOOR_5");

    Spawner2* const spawner = EntityRef<Spawner2>::Find(Enemies).Get();
    if (!spawner)
        return 0;
    // The 4 seconds count from the first turn in which the spawner is found, not from entering the
    // state.
    if (step.Once(ENEMIES_SEEN))
        s_mission.m_time = UnscaledNow();
    if (UnscaledNow() <= s_mission.m_time + 4)
        return 0;
    if (step.Once(COMPANIONS_FIRE))
    {
        s_mission.m_companions.SetType(GC2_TYPE_SCRIPTED);
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            Shoot(companion, true);
    }
    // Waves count from 0, so this is the second. Its death ends the state, and the companions are
    // told to stop shooting before the change.
    const Spawner2Wave* const second = spawner->GetWave(1);
    if (second && second->AreAllMembersHealthZero())
    {
        for (Grimcloak2* companion : s_mission.m_companions.Get())
            Shoot(companion, false);
        SetState(M03_STATE_SNIPER_ALLEY);
    }
    return 0;
}

int StateSniperAlley(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    // The companions fight once the spawner exists. This state does not move on by itself but
    // waits for an event.
    if (phase == STATE_UPDATE && Exists("SPAWNER_SniperStreet_A3") && s_mission.m_step.Once(0))
        s_mission.LetCompanionsFight();
    return 0;
}

// ---- The script

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    // Saves 1 as soon as the alarm has been asked for, even if its steps have not finished.
    SaveNumber(s_mission, AlarmVariable, !s_mission.m_alarmArmed);
}

void LoadState(void* owner)
{
    // Must come first, since the state read below is the loaded one.
    MissionCommon::LoadState(owner);
    s_mission.m_alarmRestored = LoadNumber(s_mission, AlarmVariable) != 0;
    s_mission.FindCast();
    // A copy, so the tests below still see the saved state after SetState has been called.
    const int state = s_mission.m_states.m_currentState;
    if (state > M03_STATE_OUTSKIRTS)
        TeachDisarming();
    if (state == M03_STATE_BACK_GARDENS)
        CreateEntities({ "Test_REG_VFX1" });
    // Gardens, street and house all resume in the gardens. A save made in the house therefore goes
    // back two states, and the doors and regions of the street are created again for it.
    if (state >= M03_STATE_BACK_GARDENS && state <= M03_STATE_SNIPER_HOUSE)
    {
        CreateEntities({ "SNIPERSTREET_HackDoor", "REG_LOC_BackGardens_PreHackDoor1",
                         "REG_LOC_BackGardens_PreHackDoor2", "REG_SniperStreet_SPAWNER_A",
                         "POI_Camer_Snipers_Intro_REG", "POI_Camer_Snipers_Intro_REG1" });
        SetState(M03_STATE_BACK_GARDENS);
    }
    // The alley resumes where it was. Its state creates nothing itself, so what it needs is
    // created here.
    if (state == M03_STATE_SNIPER_ALLEY)
        CreateEntities({ "REG_LOC_SniperStreet2_2", "REG_LOC_SniperStreet3", "REG_SniperStreet_SPAWNER_A3",
                         "DOORBLOWOUT_Intro_REG", "REG_AudioWow_01", "VFX_Wow_DebrisAnim_Region1",
                         "HM_MusT_Wow1", "HM_MusT_Silence1", "REG_Wow_POI_1", "REG_KILL_OBJ_1", "REG_OBJ_2",
                         "REG_KILL_OBJ_2", "REG_LOC_SniperStreet4", "REG_LOC_SniperStreet5",
                         "REG_BlowOut_Trails" });
}

std::span<const char* const> GetHintTexts(void*)
{
    // Static, because the returned span only points at the array and must outlive the call.
    constexpr static const char* Outskirts[] = { "CHP_2_QVT_UEFS", "CHP_2_QVT_STC", "CHP_2_QVT_WOFE" };
    constexpr static const char* Gardens[] = { "CHP_2_QVT_EPS", "CHP_2_QVT_DEF", "CHP_2_QVT_WYF" };
    constexpr static const char* Streets[] = { "CHP_2_QVT_TTCPT", "CHP_2_QVT_SBCA", "CHP_2_QVT_TYT",
                                               "CHP_2_QVT_UPBE" };
    const int state = s_mission.m_states.m_currentState;
    // The entry state counts as the outskirts, and every state after the gardens gets the four
    // texts of the streets.
    if (state <= M03_STATE_OUTSKIRTS)
        return Outskirts;
    if (state == M03_STATE_BACK_GARDENS)
        return Gardens;
    return Streets;
}

constexpr StateFunction States[] = {
    nullptr,           MissionCommon::StateCompleted,
    StateEntry,        MissionCommon::StateFail,
    StateOutskirts,    StateBackGardens,
    StateSniperStreet, StateSniperHouse,
    StateSniperAlley,
    nullptr, // no event leads to the last two
    nullptr,
};
// Catches a state added to the enum but not to this table. The names below have no such check and
// must be kept in the same order by hand.
static_assert(std::size(States) == M03_STATE_COUNT);
constexpr const char* StateNames[] = {
    "M03_STATE_DISABLED",      "M03_STATE_COMPLETED",          "M03_STATE_ENTRY",
    "M03_STATE_FAIL",          "M03_STATE_OUTSKIRTS",          "M03_STATE_BACK_GARDENS",
    "M03_STATE_SNIPER_STREET", "M03_STATE_SNIPER_HOUSE",       "M03_STATE_SNIPER_ALLEY",
    "M03_STATE_DOOR_BLOW_OUT", "M03_STATE_BANDSTAND_SHOWDOWN",
};
constexpr MissionScript Script = {
    .m_pEntityName = "Mission03", .m_states = States, .m_stateNames = StateNames, .m_events = Events
};
}

void VillageRecord::FindCast()
{
    m_companions.FindOrMake("NPC_M03_Tobbin:TOBBIN_FINALE", "NPC_M03_Velmira:VELMIRA_FINALE");
    TakeCompanions(ScriptedHoldMode::ShootRelaxed);
}

// Puts the companions who are present under script control and sets how they hold themselves; an
// absent one is skipped.
void VillageRecord::TakeCompanions(ScriptedHoldMode hold) const
{
    for (Grimcloak2* companion : m_companions.Get())
        if (companion)
        {
            companion->SetType(GC2_TYPE_SCRIPTED);
            companion->m_scriptedHoldMode = hold;
        }
}

bool VillageRecord::ShutBehindAll(int mark, const char* region, const char* door)
{
    // The mark is spent only when hero and companions are all in the region, so the test goes on
    // until then. Afterwards the answer is false until m_step is cleared.
    if (!m_companions.AreWithHeroIn(region) || !m_step.Once(mark))
        return false;
    CloseDoor(door);
    // A missing door still uses up the mark, but the caller is told false and creates nothing
    // behind it.
    return Exists(door);
}

void OnAldrenInvincible(const char*, CeScreen*)
{
    Player::Invincible = true;
}

void OnAldrenNotInvincible(const char*, CeScreen*)
{
    Player::Invincible = false;
}

void OnVillageCameraEnd(const char*, CeScreen*)
{
    CameraMgr::ActivateByType(CAMERA_FOLLOW);
}

void OnVillageCameraShake(const char*, CeScreen*)
{
    CameraMgr::StartShake(2, 1);
}

void Mission03::Register()
{
    // Clears the alarm flags, the duellist and the marks of an earlier run before the callbacks
    // are registered.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip,
                                 .m_pfnGetHintTexts = GetHintTexts });
    PlayerFlitstride::Enabled = HasSeenCredits();
}

void Mission03::Start()
{
    SetState(MISSION_ENTRY);
}
