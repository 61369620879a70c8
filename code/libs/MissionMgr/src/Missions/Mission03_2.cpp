/*
 * Runs the second half of the village mission as a table of states: entry, bandstand, street,
 * market, then completed. Level events and the state handlers both change the state through
 * SetState. The handlers poll the world on update and keep their progress in the one ScriptStep of
 * s_mission, which the three fighting states empty on entry. Register has to come before Start, as
 * it clears the record and installs the tables, and LoadState puts back the entities that a
 * resumed state needs.
 */
#include "Entity/HealthVignette.h"
#include "Entity/Spawner2.h"
#include "Mission03.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Scripts.h"

#include <algorithm>
#include <iterator>

// The village, second half: the bandstand, a street with a sealed door, and the market.
namespace
{
// The values are indices into States and StateNames, so a new state needs a row at the same place
// in both. The first three take the common mission numbers and the rest count on: with
// MISSION_ENTRY at 2, the bandstand is 4 and the market 6.
enum M03_2_STATE : std::int32_t
{
    M03_2_STATE_DISABLED = MISSION_DISABLED,
    M03_2_STATE_COMPLETED = MISSION_COMPLETED,
    M03_2_STATE_ENTRY = MISSION_ENTRY,
    M03_2_STATE_FAIL,
    M03_2_STATE_BANDSTAND_SHOWDOWN,
    M03_2_STATE_HACK_DOOR_STREET,
    M03_2_STATE_FINAL_MARKET_SHOWDOWN,
    M03_2_STATE_COUNT,
};

VillageRecord s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

// ---- Events

template<int State>
void OnGoOn(const char*, CeScreen*)
{
    // The target is a template argument because an event row holds a plain function pointer with
    // no room for a state. The current state is not looked at.
    SetState(State);
}

void OnBandstandSpawn(const char*, CeScreen*)
{
    CreateEntities({ "SPAWNER_BandStand_A1" });
}

void OnStreetDoorOpened(const char*, CeScreen*)
{
    FollowHeroTo(s_mission.m_companions.m_tobbin.Get(), "LOC_Market_Tobbin1", 5);
    FollowHeroTo(s_mission.m_companions.m_velmira.Get(), "LOC_Market_Velmira1", 5);
}

// The three intro rows can move the script on by themselves, so the market can begin by its event
// or by the finished hack door, whichever comes first.
constexpr MissionEventEntry Events[] = {
    { "M03_SpawnEntity", OnCreateNamedEntity },
    { "M03_AldrenInvincible", OnAldrenInvincible },
    { "M03_AldrenNotInvincible", OnAldrenNotInvincible },
    { "M03_CameraEnd", OnVillageCameraEnd },
    { "M03_WOW_CameraShake", OnVillageCameraShake },
    { "M03_BandstandIntro", OnGoOn<M03_2_STATE_BANDSTAND_SHOWDOWN> },
    { "M03_HackDoorStreetIntro", OnGoOn<M03_2_STATE_HACK_DOOR_STREET> },
    { "M03_MarketIntro", OnGoOn<M03_2_STATE_FINAL_MARKET_SHOWDOWN> },
    { "M03_Bandstand_GC_Spawn", OnBandstandSpawn },
    { "M03_HackDoorStreet_HackDoor_Opened", OnStreetDoorOpened },
};

// ---- States

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        CreateEntities({ "SAVE_REG_4" });
    if (phase == STATE_UPDATE)
        SetState(M03_2_STATE_BANDSTAND_SHOWDOWN);
    return 0;
}

// Marks for ScriptStep::Once, not states. Each guards one action of StateBandstand, and the
// numbers are free to overlap with those of the street and the market because each state empties
// the step first.
enum Bandstand
{
    BLOCKED,
    SECOND_WAVE,
    LAST_GROUP,
    WON,
};

int StateBandstand(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        // Marks left by an earlier visit would make the actions below count as done.
        step = {};
        CreateEntities({ "REG_LOC_BandStand2" });
    }
    if (phase != STATE_UPDATE)
        return 0;
    // Once comes last in these conditions because it sets the mark. Placed first, it would be used
    // up while the companions are still on their way.
    if (s_mission.m_companions.AreWithHeroIn("REG_Blocker_CHECK") && step.Once(BLOCKED))
        CreateEntities({ "REG_Blocker" });
    const Spawner2* const second = EntityRef<Spawner2>::Find("SPAWNER_BandStand_A2").Get();
    if (second && second->m_currentWaveIndex == 1 && !second->IsFinished() && step.Once(SECOND_WAVE))
        s_mission.LetCompanionsFight();
    const Spawner2* const last = EntityRef<Spawner2>::Find("SPAWNER_BandStand_A3").Get();
    // Until the last spawner exists there is nothing to win, so the door stays as it is.
    if (!last)
        return 0;
    if (!last->IsFinished() && step.Once(LAST_GROUP))
        s_mission.LetCompanionsFight();
    // Winning opens the door but leaves the state alone; the street begins with its own intro
    // event.
    if (last->IsFinished() && step.Once(WON))
    {
        s_mission.m_companions.SetType(GC2_TYPE_SCRIPTED);
        OpenDoor("DOOR_6");
    }
    return 0;
}

enum HackDoorStreet
{
    DOOR_CLOSING,
    DOOR_CLOSED,
    EFFECTS_MADE,
    TOBBIN_FIGHTS,
    TOBBIN_DONE,
};

// It may be in a move that keeps it from closing.
void ShutDoor()
{
    // Takes at least two updates. While the door is open it is told to close, again and again if
    // need be, and DOOR_CLOSING is marked; the first later call that finds it shut marks
    // DOOR_CLOSED, which ends the calls from StateHackDoorStreet.
    ScriptStep& step = s_mission.m_step;
    if (IsDoorOpen("DOOR_6"))
    {
        CloseDoor("DOOR_6");
        step.Once(DOOR_CLOSING);
    }
    else if (step.Has(DOOR_CLOSING))
        step.Once(DOOR_CLOSED);
}

int StateHackDoorStreet(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
        step = {};
    if (phase != STATE_UPDATE)
        return 0;
    if (!step.Has(DOOR_CLOSED) && s_mission.m_companions.AreWithHeroIn("HACK_CLOSE_DOOR_REG"))
        ShutDoor();
    constexpr char Enemies[] = "SPAWNER_HackDoor_A1";
    Grimcloak2* const tobbin = s_mission.m_companions.m_tobbin.Get();
    if (Exists(Enemies))
    {
        if (step.Once(EFFECTS_MADE))
            CreateEntities({ "REG_HACKDOOR_SPAWN_VFX" });
        // Tobbin first finishes the order he has, so that turning him into a fighter does not cut
        // his walk short.
        if (tobbin && !step.Has(TOBBIN_FIGHTS) && !tobbin->IsScriptedRequestBusy())
        {
            step.Once(TOBBIN_FIGHTS);
            tobbin->SetType(GC2_TYPE_COMPANION);
        }
        // TOBBIN_FIGHTS is required so that he is not handed back before he was let go. If the
        // enemies fall while he is still busy, both marks are set in the same update as soon as he
        // is free.
        if (IsSpawnerFinished(Enemies) && step.Has(TOBBIN_FIGHTS) && step.Once(TOBBIN_DONE))
            SetSoldierType(tobbin, GC2_TYPE_SCRIPTED);
    }
    // Stands outside the block above: the hack door alone decides, whether or not the enemies are
    // beaten.
    if (IsHackDoorDone("HackDoor_Object"))
        SetState(M03_2_STATE_FINAL_MARKET_SHOWDOWN);
    return 0;
}

enum Market
{
    FIRST_FIGHT,
    DOOR_SHUT,
    SECOND_FIGHT,
    LOOKED_AT_SPAWN,
    VOICES_HEARD,
};
constexpr char LastEnemies[] = "SPAWNER_Market_A2";
// In seconds, measured against the clock of the step.
constexpr float FrostTime = 11.5f;

void FightAtMarket()
{
    constexpr char FirstEnemies[] = "SPAWNER_Market_A";
    ScriptStep& step = s_mission.m_step;
    // A missing spawner counts as over, which is also the case before it is created. The fight
    // below therefore starts only while the spawner exists and is unfinished.
    const bool isFirstOver = !Exists(FirstEnemies) || IsSpawnerFinished(FirstEnemies);
    // EndMarket leaves step 0 once the last spawner exists, so the first fight can no longer begin
    // after that.
    if (!isFirstOver && step.m_step == 0 && step.Once(FIRST_FIGHT))
        s_mission.LetCompanionsFight();
    // The first group must be beaten only if the companions ever fought it. If the hero ran past,
    // FIRST_FIGHT is not set and they go straight on to the last group.
    if (!Exists(LastEnemies) || step.Has(SECOND_FIGHT) || (step.Has(FIRST_FIGHT) && !isFirstOver))
        return;
    // Those who have fought before have no order to end.
    for (const Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion && companion->IsScripted() && companion->IsScriptedRequestBusy())
            return;
    step.Once(SECOND_FIGHT);
    s_mission.LetCompanionsFight();
}

void StartFrost()
{
    constexpr char Frost[] = "VFX_Wraithel_Frost_FullScreen";
    // Created before the search by name below, which would otherwise have nothing to find.
    CreateEntities({ Frost });
    if (HealthVignette* const vignette = HealthVignette::GetCurrent())
    {
        vignette->m_fullScreenEffect = EntityRef<GameEffect>::Find(Frost);
        vignette->StartFullScreenEffect();
    }
}

void SendWraithels()
{
    CreateEntities({ "Wraithel1", "Wraithel2", "Wraithel3", "Wraithel4", "Wraithel5", "Wraithel6" });
    SetMusicState("FennickvaleWraithel_Entry");
    for (const char* mist : { "VFX_Wraithel_Mist_01", "VFX_Wraithel_Mist_02", "VFX_Wraithel_Mist_03",
                              "VFX_Wraithel_Mist_04", "VFX_Wraithel_Mist_05", "VFX_Wraithel_Mist_06" })
        StartPlacedEffect(mist);
    if (Spawner2* const spawner = EntityRef<Spawner2>::Find(LastEnemies).Get())
    {
        // Both are needed: one keeps further waves from following, the other ends the spawning
        // within the present wave, which may be null between waves.
        spawner->m_stopAfterWave = true;
        if (spawner->m_pCurrentWave)
            spawner->m_pCurrentWave->m_stopSpawning = true;
    }
    StartFrost();
}

void Freeze()
{
    ScriptStep& step = s_mission.m_step;
    const float share = step.GetSeconds() / FrostTime;
    HealthVignette* const vignette = HealthVignette::GetCurrent();
    // The blend starts at 0.2 and reaches 1 before the time is up: at 5.75 seconds it is 0.7, from
    // 9.2 seconds on it is 1.
    if (vignette && share <= 1)
        vignette->SetFullScreenEffectBlend(std::min(share + 0.2f, 1.0f));
    if (step.GetSeconds() > 7 && step.Once(VOICES_HEARD))
        SetMusicState("FennickvaleWraithel_Dialog");
    if (step.GetSeconds() > FrostTime)
    {
        SetState(M03_2_STATE_COMPLETED);
        // Step 5 has no case in EndMarket, so a further update cannot complete the mission again.
        step.GoTo(5);
    }
}

// The steps run from 0 to 4, at most one change per update, and work on the same ScriptStep as the
// marks of FightAtMarket.
void EndMarket()
{
    ScriptStep& step = s_mission.m_step;
    Spawner2* const spawner = EntityRef<Spawner2>::Find(LastEnemies).Get();
    switch (step.m_step)
    {
    case 0:
        if (spawner)
            step.GoTo(1);
        break;
    case 1:
        if (step.GetSeconds() > 7 && step.Once(LOOKED_AT_SPAWN))
            CreateEntities({ "REG_POI_FINAL_SPAWN" });
        if (spawner && spawner->GetCurrentWaveRemainingFraction() <= 0.5f)
            step.GoTo(2);
        break;
    case 2:
        SendWraithels();
        step.GoTo(3);
        break;
    case 3:
        if (!spawner)
            break;
        if (step.GetSeconds() > 1)
            spawner->DismissCurrentWaveInTurn();
        // Whichever comes first, so a straggler holds up the ending for five seconds at most.
        if (spawner->IsFinished() || step.GetSeconds() > 5)
        {
            CreateEntities({ "REG_LOC_Market3" });
            step.GoTo(4);
        }
        break;
    case 4:
        Freeze();
        break;
    }
}

int StateFinalMarket(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase != STATE_UPDATE)
        return 0;
    // Goes before EndMarket, which may leave step 0 in this same update.
    FightAtMarket();
    s_mission.ShutBehindAll(DOOR_SHUT, "MARKET_CLOSE_DOOR_REG", "HACK_DOOR");
    EndMarket();
    return 0;
}

// ---- The script

void LoadState(void* owner)
{
    // The common part goes first; the state read further down decides what has to be rebuilt.
    MissionCommon::LoadState(owner);
    s_mission.FindCast();
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_loadout.AddSpell(SPELL_DISARMIS, "Disarmis_Aldren");
    const int state = s_mission.m_states.m_currentState;
    if (state == M03_2_STATE_BANDSTAND_SHOWDOWN)
    {
        CreateEntities({ "Blocker" });
        KillEntities({ "REG_Blocker", "REG_Blocker_CHECK" });
        CreateEntities(
            { "VFX_Wow_Post_Obj", "REG_LOC_BandStand1_LOAD", "REG_LOC_BandStand1", "REG_LOC_BandStand2" });
    }
    if (state == M03_2_STATE_HACK_DOOR_STREET)
    {
        CreateEntities({ "REG_LOC_HackDoor1", "OBJ_MARKER_5" });
        // Winning at the bandstand opened this door, and the street is played with it shut.
        if (IsDoorOpen("DOOR_6"))
            CloseDoor("DOOR_6");
    }
    CreateEntities({ "REG_MarketSquare_SPAWNER_A1", "REG_MARKET_SPAWN_VFX1" });
}

std::span<const char* const> GetHintTexts(void*)
{
    // Static, because the returned span only points at the array.
    static constexpr const char* Bandstand[] = { "CHP_2_QVT_SWRH", "CHP_2_QVT_LWEC", "CHP_2_QVT_UETD" };
    static constexpr const char* Street[] = { "CHP_2_QVT_DLEH", "CHP_2_QVT_PYTW", "CHP_2_QVT_MTSN" };
    static constexpr const char* Market[] = { "CHP_2_QVT_MDAMD", "CHP_2_QVT_KYHDA", "CHP_2_QVT_AWYS" };
    const int state = s_mission.m_states.m_currentState;
    // Relies on the order of the enum: everything up to the bandstand shares its hints.
    if (state <= M03_2_STATE_BANDSTAND_SHOWDOWN)
        return Bandstand;
    if (state == M03_2_STATE_HACK_DOOR_STREET)
        return Street;
    return Market;
}

constexpr StateFunction States[] = {
    nullptr,        MissionCommon::StateCompleted, StateEntry,       MissionCommon::StateFail,
    StateBandstand, StateHackDoorStreet,           StateFinalMarket,
};
// Checks the number of rows, not their order. StateNames has to be kept in line by hand.
static_assert(std::size(States) == M03_2_STATE_COUNT);
constexpr const char* StateNames[] = {
    "M03_2_STATE_DISABLED",
    "M03_2_STATE_COMPLETED",
    "M03_2_STATE_ENTRY",
    "M03_2_STATE_FAIL",
    "M03_2_STATE_BANDSTAND_SHOWDOWN",
    "M03_2_STATE_HACK_DOOR_STREET",
    "M03_2_STATE_FINAL_MARKET_SHOWDOWN",
};
constexpr MissionScript Script = {
    .m_pEntityName = "Mission03_2", .m_states = States, .m_stateNames = StateNames, .m_events = Events
};
}

void Mission03_2::Register()
{
    // The record is static and would carry the last run's state and marks into this one. Clearing
    // it after the next call would wipe the registration.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnSaveState = MissionCommon::SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip,
                                 .m_pfnGetHintTexts = GetHintTexts });
    PlayerFlitstride::Enabled = HasSeenCredits();
}

void Mission03_2::Start()
{
    SetState(MISSION_ENTRY);
}
