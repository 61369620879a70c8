/*
 * Runs the viaduct fight from two sides: level events set flags, masks and counters in one shared
 * record, and a state function reads them at its next update. Register must come first, because it
 * resets that record and hands over the tables. Start then sets the entry state, which takes the
 * hero's spells, strengthens him and passes on to the update state. There the script zooms in on
 * the last soldier of a spawner, puts taunting soldiers under script control and lets them hop
 * onward as the hero's kills grow.
 */
#include "Camera/CameraMgr.h"
#include "Camera/ZoomToEntityCamera.h"
#include "Cast.h"
#include "Entity/SlowMotionControl.h"
#include "Entity/Spawner2.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMovies.h"
#include "ScriptTools.h"
#include "Scripts.h"

#include <cstdio>
#include <cstring>
#include <iterator>
#include <utility>

// The fight on the viaduct. The level's own logic leads it; the script keeps the soldiers who taunt the hero,
// and shows how the last of a spawner falls.
namespace
{
enum M11_STATE : std::int32_t
{
    M11_STATE_DISABLED = MISSION_DISABLED,
    M11_STATE_COMPLETED = MISSION_COMPLETED,
    M11_STATE_ENTRY = MISSION_ENTRY,
    M11_STATE_FAIL,
    M11_STATE_UPDATE,
    M11_STATE_COUNT,
};

constexpr char TaunterStem[] = "TauntingGC";
constexpr int Taunters = 20;
// Taunters less the step of 4 in OnSpawnEntity: number 16 goes on as 20, while 17 to 20 have no
// next place.
constexpr int MovingTaunters = 16; // each of them is the fourth next one at his next place
constexpr int Hops = 5;

struct Mission11Record : MissionRecord
{
    // Both masks use bit n for number n, so bits 1 to 20 are in use and bit 0 stays clear.
    std::uint32_t m_deadTaunters = 0; // a bit for each number
    std::uint32_t m_scriptedTaunters = 0;
    bool m_tauntingStarted = false;
    int m_hopStage = 0; // 0: nobody taunts him, Hops + 1: all have hopped
    int m_killMark = 0; // of the hero, when that began
    // Kept until BeginZoom clears it, so his death is noticed even if the wave no longer reports
    // him by then.
    GDBHandle m_zoomTarget;
    bool m_zooms = false;
    float m_zoomTime = 0;
    bool m_titleShown = false;
};
Mission11Record s_mission;

int GetKillCount()
{
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    return hero ? hero->m_killCount : 0;
}

// 0: he is none.
int GetTaunterNumber(const char* name)
{
    int number = 0;
    // Only numbers from 1 to 20 are asked for, which keeps every later shift of 1u within 32 bits.
    if (!name || strncmp(name, TaunterStem, strlen(TaunterStem)) != 0 ||
        !ReadEventNumber(name + strlen(TaunterStem), 1, Taunters, &number))
        return 0;
    return number;
}

// ---- Events

void OnCompleteMission(const char*, CeScreen*)
{
    s_mission.m_states.SetState(M11_STATE_COMPLETED);
}

void OnDisableSpells(const char*, CeScreen*)
{
    SetHeroCasts(false);
}

void OnEnableSpells(const char*, CeScreen*)
{
    // The challenge timer waits for the spells that StateEntry took away.
    SetHeroCasts(true);
    MissionMgr::StartChallengeTimer();
}

// One who died before he could move does not come back at his next place.
void OnSpawnEntity(const char* name, CeScreen* screen)
{
    // Number 7 follows number 3, so it is bit 3 that bars him. Names of other entities give 0 - 4
    // = -4 and numbers 1 to 4 give at most 0; all of these are spawned. The test for less than 1
    // has to stay first, as a shift by a negative count is undefined.
    constexpr int Step = 4;
    const int former = GetTaunterNumber(name) - Step;
    if (former < 1 || !(s_mission.m_deadTaunters & 1u << former))
        OnCreateNamedEntity(name, screen);
}

void OnKillEntityIfAlive(const char* name, CeScreen*)
{
    if (!name || !*name)
        return;
    // One who still exists is removed without a mark, so his successor may appear.
    if (Exists(name))
        return KillEntities({ name });
    // From here on he is already gone. Numbers above 16 have no successor to bar.
    const int number = GetTaunterNumber(name);
    if (number < 1 || number > MovingTaunters)
        return;
    // With number 3 gone, the three trail effects ending in 3 are removed, and bit 3 makes
    // OnSpawnEntity pass over number 7.
    for (const char* stem :
         { "TRAILS_VFX_GC_Reposition", "TRAILS_VFX_GC_RepositionLand", "TRAILS_VFX_GC_RepositionTakeOff" })
    {
        char trail[48];
        snprintf(trail, sizeof trail, "%s%d", stem, number);
        KillEntities({ trail });
    }
    s_mission.m_deadTaunters |= 1u << number;
}

void OnTauntingStart(const char*, CeScreen*)
{
    s_mission.m_tauntingStarted = true;
}

// The stage moves on when the level reports the hop as played, not when the movie is asked for.
// The mark is taken anew, so kills made in the meantime do not count towards the next hop. Hop 5
// gives stage 6, which UpdateHops ignores.
template<int Hop>
void OnHopPlayed(const char*, CeScreen*)
{
    s_mission.m_hopStage = Hop + 1;
    s_mission.m_killMark = GetKillCount();
}

// The level also fires "M11_TriggerEndWalk", at which nothing happens here.
constexpr MissionEventEntry Events[] = {
    { "M11_CompleteMission", OnCompleteMission },
    { "M11_DisableSpells", OnDisableSpells },
    { "M11_EnableSpells", OnEnableSpells },
    { "M11_SpawnEntity", OnSpawnEntity },
    { "M11_KillEntityIfAlive", OnKillEntityIfAlive },
    { "M11_TauntingGCStart", OnTauntingStart },
    { "M11_Hop1Played", OnHopPlayed<1> },
    { "M11_Hop2Played", OnHopPlayed<2> },
    { "M11_Hop3Played", OnHopPlayed<3> },
    { "M11_Hop4Played", OnHopPlayed<4> },
    { "M11_Hop5Played", OnHopPlayed<5> },
};

// ---- States

void StrengthenHero()
{
    PlayerFlitstride::Enabled = true;
    // Each call doubles the maximum again, so two calls on the same hero turn 100 into 400. He is
    // also healed up to the new maximum.
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_health = hero->m_maximumHealth *= 2;
}

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        SetHeroCasts(false);
        StrengthenHero();
    }
    if (phase == STATE_UPDATE)
        s_mission.m_states.SetState(M11_STATE_UPDATE);
    return 0;
}

// The first of the chain that still fights; the last one in any case.
Spawner2* GetCurrentSpawner()
{
    constexpr const char* chain[] = { "SPAWNER_VIADUCT__A", "SPAWNER_VIADUCT__B", "SPAWNER_VIADUCT__C",
                                      "SPAWNER_VIADUCT__D", "SPAWNER_VIADUCT__E" };
    Spawner2* spawner = nullptr;
    for (const char* name : chain)
    {
        // A link that is not found ends the search with null, even if later ones exist. If all
        // five are finished, the loop runs out and the fifth is returned.
        spawner = EntityRef<Spawner2>::Find(name).Get();
        if (!spawner || !spawner->IsFinished())
            break;
    }
    return spawner;
}

void FindZoomTarget()
{
    const Spawner2* const spawner = GetCurrentSpawner();
    Spawner2Wave* const wave = spawner ? spawner->m_pCurrentWave : nullptr;
    // Of three waves, only the one with index 2 passes; the last man of an earlier wave gets no
    // zoom.
    const bool isLastWave = wave && spawner->m_currentWaveIndex + 1 == std::ssize(spawner->m_waves);
    Spawner2Member* const last = isLastWave ? wave->GetLastRemainingMember() : nullptr;
    if (const Grimcloak2* const soldier = last ? last->GetGrimcloak2() : nullptr;
        soldier && !EntityRef<Grimcloak2>(s_mission.m_zoomTarget).Get())
        s_mission.m_zoomTarget = soldier->m_handle;
}

void SetCoverIcon(bool on)
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_cover.m_iconAllowed = on;
}

void BeginZoom(const Grimcloak2& fallen, SlowMotionControl& clock)
{
    ZoomToEntityCamera* const camera = EntityRef<ZoomToEntityCamera>::Find("ZOOM_CAMERA").Get();
    // Without the camera nothing is changed, and the target stays set for another try at the next
    // update.
    if (!camera)
        return;
    camera->m_targetName = fallen.m_name;
    CameraMgr::ActivateByType(CAMERA_ZOOM_TO_ENTITY);
    clock.Activate();
    PlayRegionMovie(CeFrontEndMgr::FindMovieAndBind("CoverIconOff"), CE_PLAY_ONCE);
    SetCoverIcon(false);
    s_mission.m_zoomTime = g_gameClock.m_totalSeconds;
    s_mission.m_zooms = true;
    // Left set, the handle of the dead man would start the zoom again at the next update.
    s_mission.m_zoomTarget = {};
}

void UpdateZoom()
{
    constexpr float Length = 3.85f;
    SlowMotionControl* const clock = EntityRef<SlowMotionControl>::Find("SLOW_MOTION_CONTROL_SHOT").Get();
    if (!clock)
        return;
    FindZoomTarget();
    if (const Grimcloak2* const target = EntityRef<Grimcloak2>(s_mission.m_zoomTarget).Get();
        target && target->m_health <= 0)
        BeginZoom(*target, *clock);
    // A zoom begun at 100 ends at the first update past 103.85. Another death in between sets
    // m_zoomTime anew and so prolongs it.
    if (s_mission.m_zooms && g_gameClock.m_totalSeconds > s_mission.m_zoomTime + Length)
    {
        clock->Deactivate();
        s_mission.m_zooms = false;
        SetCoverIcon(true);
    }
}

void TakeTaunters()
{
    // Ten of the twenty get the relaxed hold mode; the others keep the one they came with.
    constexpr std::uint32_t Relaxed = 1u << 1 | 1u << 4 | 1u << 6 | 1u << 7 | 1u << 10 | 1u << 12 | 1u << 13 |
                                      1u << 15 | 1u << 18 | 1u << 20;
    for (int i = 1; i <= Taunters; ++i)
    {
        char name[16];
        snprintf(name, sizeof name, "%s%i", TaunterStem, i);
        const std::uint32_t bit = 1u << i;
        // One already taken is not looked up again, so his type and mode are set just once. One
        // who is not there yet keeps his bit clear and is looked for at the next update.
        Grimcloak2* const taunter =
            s_mission.m_scriptedTaunters & bit ? nullptr : EntityRef<Grimcloak2>::Find(name).Get();
        if (!taunter)
            continue;
        s_mission.m_scriptedTaunters |= bit;
        taunter->SetType(GC2_TYPE_SCRIPTED);
        if (Relaxed & bit)
            taunter->m_scriptedHoldMode = ScriptedHoldMode::ShootRelaxed;
    }
}

// One more has to fall for each hop.
void UpdateHops()
{
    if (s_mission.m_hopStage == 0 && s_mission.m_tauntingStarted)
    {
        s_mission.m_hopStage = 1;
        s_mission.m_killMark = GetKillCount();
    }
    const int hop = s_mission.m_hopStage;
    // Stages 0 and 6 drop out here. With the mark taken at 7 kills, the eighth sets off the hop.
    if (hop < 1 || hop > Hops || GetKillCount() <= s_mission.m_killMark)
        return;
    char region[16];
    char movie[16];
    snprintf(region, sizeof region, "HopGC_REG%d", hop);
    snprintf(movie, sizeof movie, "HopGC1_evtl%d", hop);
    // The stage stays as it is until OnHopPlayed, so this part runs at each update until the level
    // answers.
    KillEntities({ region });
    PlayScreenMovie(movie, true);
}

int StateUpdate(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        CreateEntities({ "ZOOM_CAMERA" });
    if (phase != STATE_UPDATE)
        return 0;
    if (!std::exchange(s_mission.m_titleShown, true))
        MissionMgr::ShowText("CHP_9_NA", -1);
    // The title does not wait for this entity, but the zoom, the taunters and the hops do.
    // UpdateZoom needs a second one, SLOW_MOTION_CONTROL_SHOT.
    if (!Exists("SLOW_MOTION_CONTROL"))
        return 0;
    UpdateZoom();
    TakeTaunters();
    UpdateHops();
    return 0;
}

// ---- The script

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // The test needs the state just restored. A save from the update state lies past StateEntry,
    // so the strengthening is applied here instead.
    if (s_mission.m_states.m_currentState == M11_STATE_UPDATE)
        StrengthenHero();
}

// A state's value is its place in this array and in StateNames. The assertion checks the number of
// entries, not their order; a new state needs the same place in both.
constexpr StateFunction States[] = { nullptr, MissionCommon::StateCompleted, StateEntry,
                                     MissionCommon::StateFail, StateUpdate };
static_assert(std::size(States) == M11_STATE_COUNT);
constexpr const char* StateNames[] = { "M11_STATE_DISABLED", "M11_STATE_COMPLETED", "M11_STATE_ENTRY",
                                       "M11_STATE_FAIL", "M11_STATE_UPDATE" };
constexpr MissionScript Script = {
    .m_pEntityName = "Mission11", .m_states = States, .m_stateNames = StateNames, .m_events = Events
};
}

void Mission11::Register()
{
    // Drops the masks, the hop stage and the title flag of an earlier run. This has to precede
    // Register, which works on the same record.
    s_mission = {};
    s_mission.Register(Script, { .m_pfnSaveState = MissionCommon::SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip });
}

void Mission11::Start()
{
    s_mission.m_states.SetState(MISSION_ENTRY);
}
