/*
 * Runs the bridge mission as a state machine: entry, cutscene and forced walk, then an advance
 * under sniper fire, then six charges planted one after another until the mission completes. The
 * states, event handlers and per-frame Update don't call each other much; they meet in the single
 * record s_mission, where handlers leave names and flags that a state picks up later. A planting
 * goes from StatePlanting through BeginCharge to StatePlantCharge, whose exit runs EndCharge and
 * opens the next place. Saving writes the planted charges as bits, and loading rebuilds the props,
 * counters and next place from those bits. Register must come before Start, since it wipes the
 * record.
 */
#include "Mission07A.h"

#include "AnimMgr/AnimObj.h"
#include "Entity/EntityRecord.h"
#include "Entity/GameEffect.h"
#include "Entity/Terrain.h"
#include "Entity/Turret.h"
#include "GameAudio/DialogueController.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/MissionMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/ConversationRegions.h"
#include "Region/RegionMgr.h"
#include "Scripts.h"
#include "ceFrontEnd/BmpFontMgr.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

namespace
{
constexpr char SectionVariable[] = "M07ALocationInfo";
constexpr char PlantedVariable[] = "M07AExplosiveInfo";
constexpr char ClosingWall[] = "M7a_PROP_ROC_COL_WALL1";
constexpr float UsualTime = -1; // of a text
constexpr float DialoguePatience = 10;

// What belongs to a charge besides its numbered things; null: nothing.
struct Charge
{
    // These two, and the dialogue region, are created when the place opens, while the enemy
    // entries are killed once the charge is planted.
    const char* m_pWaveRegion;
    const char* m_pWaveTrails;
    const char* m_pDialogueRegion;
    const char* m_pEnemies; // who wait until it is planted, and their trails
    const char* m_pEnemyTrails;
};
// Indexed by charge from 0, while the names count from 1: entry 1 holds the EC2 enemies. Entry 0
// is empty because the first charge has none of these extras.
constexpr Charge Charges[] = {
    {},
    { nullptr, nullptr, nullptr, "M07a_GC_EC2_GC", "M07a_GC_EC2_Trails" },
    { "M7a_REG_D_GCS_2", "M07a_GC_D_1_Trails", "REG_Dialogue_CBaSD13", nullptr, nullptr },
    { "M7a_REG_E_GCC_3", "M07a_GC_E_1_Trails", nullptr, "M07a_GC_EC4_GC", "M07a_GC_EC4_Trails" },
    { "M7a_REG_I_GCCD_8", "A2_REG_VFX_GC_Atack_2", "REG_Dialogue_CBaSD23", "M07a_GC_EC5_GC",
      "M07a_GC_EC5_Trails" },
    { "M7a_REG_O_GCS_4", nullptr, "REG_Dialogue_CBaSD26", "M07a_GC_EC6_GC", "M07a_GC_EC6_Trails" },
};
static_assert(std::size(Charges) == Mission07ARecord::Charges);

// Shares its index with MarkerProps: event number n kills PreMarkers[n] and creates
// MarkerProps[n]. Number 6 swaps pre_4 for pre_4b, and 7 swaps pre_4b for Unarmed_4, so that one
// place goes through several stages. BeginCharge also reads entries 1 to 5, as the marker of the
// charge that follows, so a change of order affects both uses.
constexpr const char* PreMarkers[] = {
    nullptr,
    "M7a_PROP_A_Unarmed_pre_2",
    "M7a_PROP_A_Unarmed_pre_3",
    "M7a_PROP_A_Unarmed_pre_4",
    "M7a_PROP_A_Unarmed_pre_5",
    "M7a_PROP_A_Unarmed_pre_6",
    "M7a_PROP_A_Unarmed_pre_4",
    "M7a_PROP_A_Unarmed_pre_4b",
};
constexpr const char* MarkerProps[] = {
    "M7a_PROP_A_Unarmed_1", "M7a_PROP_A_Unarmed_2", "M7a_PROP_A_Unarmed_3",      "M7a_PROP_A_Unarmed_4",
    "M7a_PROP_A_Unarmed_5", "M7a_PROP_A_Unarmed_6", "M7a_PROP_A_Unarmed_pre_4b", "M7a_PROP_A_Unarmed_4",
};

// Its address is handed out, to the animation listeners among others, so it has to stay one static
// object.
Mission07ARecord s_mission;

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

// The thing of a charge, counted from 0.
class ChargeThing
{
public:
    // Adds one to the index, so ChargeThing(Armed, 0) reads "M7a_PROP_A_Armed_1". A name over 63
    // characters would be cut short.
    ChargeThing(const char* stem, int charge) { snprintf(m_text, sizeof m_text, "%s%d", stem, charge + 1); }
    // The pointer leads into the object itself. A temporary lasts until the end of the full
    // expression, which is enough for a call argument but not for keeping the pointer.
    operator const char*() const { return m_text; }

private:
    char m_text[64];
};
constexpr char ChargeRegion[] = "M7a_REG_A_Explosive_";
constexpr char ChargePlace[] = "M7a_PROP_A_ExplosivePlace_";
constexpr char Unarmed[] = "M7a_PROP_A_Unarmed_";
constexpr char Armed[] = "M7a_PROP_A_Armed_";
constexpr char Sting[] = "M07a_STING_PlantCharge";

void CreateIfNamed(const char* name)
{
    if (name)
        CreateEntities({ name });
}

void KillIfNamed(const char* name)
{
    if (name)
        KillEntities({ name });
}

// Takes its position from the Armed prop, which both callers create beforehand.
void LightCrystal(int charge)
{
    StartEffect(static_cast<const char*>(ChargeThing("VFX_Crystal_", charge)),
                GetLocatorMatrix(ChargeThing(Armed, charge)));
}

// The next place for a charge, with those who guard it.
void OpenCharge(int charge)
{
    CreateEntities({ ChargeThing(ChargeRegion, charge) });
    CreateIfNamed(Charges[charge].m_pWaveRegion);
    CreateIfNamed(Charges[charge].m_pWaveTrails);
    CreateIfNamed(Charges[charge].m_pDialogueRegion);
    if (charge > 0)
        CreateEntities({ ChargeThing("M7a_REG_Obj_Mark_", charge) });
}

// Shots stop at it as well, though it comes after the others.
void CloseBridgeEntrance()
{
    CreateEntities({ ClosingWall });
    const Terrain* const wall = EntityRef<Terrain>::Find(ClosingWall).Get();
    // The flag is checked so that a wall already in the tree isn't added a second time; this runs
    // both from the event and from a load.
    if (wall && wall->m_pCollision && !wall->m_pCollision->m_inQuadTree)
        PhysicsMgr::AddToQuadTree(wall->m_pCollision, true);
}

void LearnIgnivex()
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_loadout.AddSpell(SPELL_IGNIVEX, "Ignivex_Aldren");
}

// Does nothing unless he is there and under script control. Called on entering the sniper state,
// and after a load with charges planted, because such a load has gone past that state.
void LetMaelisShoot()
{
    Grimcloak2* const maelis = GetMaelis();
    if (!maelis || !maelis->IsScripted())
        return;
    maelis->m_scriptedShootEnabled = true;
    maelis->m_scriptedShootNeedsClearShot = true;
}

// ---- Events

void OnSectionEntered(const char* region, CeScreen*)
{
    // A negative result means the region is no known section, and the last known one is kept.
    if (const int section = FindBridgeSection(region); section >= 0)
        s_mission.m_sectionIndex = section;
}

void OnEnableTurrets(const char*, CeScreen*)
{
    for (int i = 0; i < 5; ++i)
        if (Turret* const turret = EntityRef<Turret>::Find(ChargeThing("M7a_A_1_SAXIFEX_TURRET_", i)).Get())
            turret->m_enabled = true;
}

void OnRockEnemies(const char*, CeScreen*)
{
    CreateEntities({ "M7a_REG_F_GCES_2", "M7a_REG_E_ROCK_DAM_DALLIN" });
    // One second, counted down in Update, which then kills the damage region created above.
    s_mission.m_rockDamageTimer = 1;
}

void OnKillTurrets(const char*, CeScreen*)
{
    CreateEntities({ "M7a_REG_KILL_HW_SHOTS" });
    KillEntities({ "M7a_REG_A_GBTURRETS" });
    CreateEntities({ "M7a_REG_KILL_A_GB_TURRET_F" });
}

void OnShieldEnemies(const char*, CeScreen*)
{
    // Once the alternative spawner is there, the usual shield enemies are no longer created.
    if (!Exists("M7a_SPAWNER_NME_C_GC_ALT"))
        CreateEntities({ "M7a_REG_C_GCES_1", "M7a_REG_GC_C_1_ETL" });
}

void OnShieldFalls(const char*, CeScreen*)
{
    KillEntities({ "M7a_Shield_Collision" });
    CreateEntityList("M07a_Create_Bombardment");
}

// The parameter is the number as it appears in the names, counted from 1, unlike the charge
// indices elsewhere. OnKillChargeEnemies<2> creates "M7a_KILL_EC2_NME".
template<int Charge>
void OnKillChargeEnemies(const char*, CeScreen*)
{
    char name[32];
    snprintf(name, sizeof name, "M7a_KILL_EC%d_NME", Charge);
    CreateEntities({ name });
}

// Only notes the name; SendReinforcements acts on it during StatePlanting. An empty name means
// nothing is waiting, and a later event replaces a name not yet used.
void OnReinforcements(const char* spawner, CeScreen*)
{
    snprintf(s_mission.m_reinforcementSpawner, Mission07ARecord::MaxName, "%s", spawner ? spawner : "");
}

void OnReinforcementTrails(const char* movie, CeScreen*)
{
    snprintf(s_mission.m_reinforcementTrails, Mission07ARecord::MaxName, "%s", movie ? movie : "");
}

void OnNextObjectiveMarker(const char* data, CeScreen*)
{
    int marker;
    // The upper bound is 7, the last index of MarkerProps, and PreMarkers has the same length.
    // Anything ReadEventNumber turns down leaves the markers as they are.
    if (!ReadEventNumber(data, 0, std::ssize(MarkerProps) - 1, &marker))
        return;
    KillIfNamed(PreMarkers[marker]);
    CreateEntities({ MarkerProps[marker] });
}

void OnCreateAltSpawner(const char*, CeScreen*)
{
    CreateEntities({ "M7a_REG_CRE_AFT_SHIELD_NME" });
}

void OnKillShieldSpawn(const char*, CeScreen*)
{
    CreateEntities({ "M7a_REG_KILL_SHIELD_NME" });
}

void OnKillAltSpawner(const char*, CeScreen*)
{
    KillEntities({ "M7a_REG_CRE_AFT_SHIELD_NME", "M7a_REG_KILL_SHIELD_NME" });
}

void ShowEnforceTexts()
{
    CreateEntities({ "M7a_CRE_ENFORCE_TEXT_2", "M7a_CRE_ENFORCE_TEXT_2_2" });
}

void OnSpawnEnforceRegion(const char*, CeScreen*)
{
    // Before the first charge is placed the texts are only remembered, and KillChargeGuards shows
    // them when that charge is finished.
    if (s_mission.m_explosivesPlaced == 0)
        s_mission.m_enforceTextPending = true;
    else
        ShowEnforceTexts();
}

void OnCloseBridgeEntrance(const char*, CeScreen*)
{
    CloseBridgeEntrance();
}

constexpr MissionEventEntry Events[] = {
    { "SectionEntered", OnSectionEntered },
    { "KillSnipersA", OnKillSnipers },
    { "EnableTurret", OnEnableTurrets },
    { "GrimcloakTrails", OnGrimcloakTrails },
    { "RockExplo", OnRockExplodes },
    { "RockBlow", OnRockBlows },
    { "RockNME", OnRockEnemies },
    { "KillTurrets", OnKillTurrets },
    { "ShieldNME", OnShieldEnemies },
    { "KillShieldCol", OnShieldFalls },
    { "KillEC1NME", OnKillChargeEnemies<1> },
    { "KillEC2NME", OnKillChargeEnemies<2> },
    { "KillEC3NME", OnKillChargeEnemies<3> },
    { "KillEC4NME", OnKillChargeEnemies<4> },
    { "KillEC5NME", OnKillChargeEnemies<5> },
    { "KillEC6NME", OnKillChargeEnemies<6> },
    { "ActivateReinforcements", OnReinforcements },
    { "ActivateReinforcementTrails", OnReinforcementTrails },
    { "NextObjMarker", OnNextObjectiveMarker },
    { "CreateAltSpawner", OnCreateAltSpawner },
    { "KillShieldSpawn", OnKillShieldSpawn },
    { "KillAltSpawner", OnKillAltSpawner },
    { "SpawnEnforceRegion", OnSpawnEnforceRegion },
    { "CreateBridgeEntranceCol", OnCloseBridgeEntrance },
};

// ---- The way onto the bridge

int StateCompleted(void*, std::int32_t phase)
{
    // In seconds, counted from entry because m_step is reset there. StateIgnivexUnlocked uses the
    // same clock, so each of them must reset it on entering.
    constexpr float Delay = 3.2f;
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > Delay)
        MissionMgr::OnMissionComplete(&s_mission.m_handle);
    return 0;
}

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        RelaxBridgeCompanions();
        // A mission that begins here was not resumed midway, so the flag must not reach
        // StateSniper or StatePlanting, which would take it for a restored game.
        s_mission.m_restored = false;
        s_mission.m_rockDamageTimer = 0;
    }
    if (phase == STATE_UPDATE)
        SetState(M07A_STATE_CUTSCENE);
    return 0;
}

int StateCutscene(void*, std::int32_t phase)
{
    if (phase == STATE_UPDATE)
        SetState(M07A_STATE_FORCEWALK);
    // The state lasts a single update, so the text comes up as the forced walk begins.
    if (phase == STATE_EXIT)
        MissionMgr::ShowText("CHP_5_NA", UsualTime);
    return 0;
}

// Holds the hero to a walk for as long as IsForcedToWalk says so, then hands over to the sniper
// state. The exit lifts the walk and sends Maelis ahead.
int StateForceWalk(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER && IsForcedToWalk())
        SetForcedWalk(true);
    if (phase == STATE_UPDATE && !IsForcedToWalk())
        SetState(M07A_STATE_SNIPER);
    if (phase == STATE_EXIT)
    {
        SetForcedWalk(false);
        SendAlongPath(GetMaelis(), "M7a_Maelis_Intro_Path", {});
    }
    return 0;
}

// ---- Under fire. Markers lead him on, one further each time that Corwen draws the fire.

GameEffect* GetMarker(int marker)
{
    return EntityRef<GameEffect>(s_mission.m_markers[marker]).Get();
}

void ShowMarker(int marker)
{
    if (GameEffect* const former = GetMarker(s_mission.m_markerIndex);
        former && s_mission.m_markerIndex != marker)
        former->Stop(true);
    // Set even if the effect is missing, so the index keeps counting on and the next call knows
    // which marker to stop.
    s_mission.m_markerIndex = marker;
    if (GameEffect* const effect = GetMarker(marker))
        effect->Start();
}

void FindMarkers()
{
    // The last name is the prop of the first charge, so the trail of markers ends where the
    // planting begins.
    constexpr const char* names[] = { "M07a_OBJ_MARKER_2", "M07a_OBJ_MARKER_3", "M07a_OBJ_MARKER_4",
                                      "M07a_OBJ_MARKER_5", "M7a_PROP_A_Unarmed_1" };
    for (int i = 0; i < Mission07ARecord::Markers; ++i)
    {
        s_mission.m_markers[i] = EntityRef<GameEffect>::Find(names[i]).GetHandle();
        if (GameEffect* const marker = GetMarker(i))
            marker->Stop(true);
    }
    ShowMarker(0);
    s_mission.m_markerAdvanced = false;
}

// Moves forward only while fire is being drawn, and otherwise can only fall back towards the hero.
void UpdateMarkers()
{
    constexpr int Last = Mission07ARecord::Markers - 1;
    const int current = s_mission.m_markerIndex;
    if (s_mission.m_drawFireActive)
    {
        // The flag lets one spell of drawn fire advance the marker a single step, however many
        // frames it lasts. It is cleared below once the fire is no longer drawn, which readies the
        // next step.
        if (!std::exchange(s_mission.m_markerAdvanced, true) && current < Last)
            ShowMarker(current + 1);
        return;
    }
    s_mission.m_markerAdvanced = false;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    int nearest = current;
    float best = 9999;
    // Compares the current marker with the one before it and leaves the last out: at index 2 it
    // looks at 1 and 2. If the hero is nearer to 1, the marker goes back there. Without a hero the
    // loop doesn't run and nothing changes.
    for (int i = std::max(current - 1, 0); i < std::min(current + 1, Last) && hero; ++i)
        if (const GameEffect* const marker = GetMarker(i))
        {
            Vec3 position = marker->m_placement.GetTranslation();
            marker->GetPosition(&position);
            if (const float distance = Distance(position, hero->GetPosition()); distance < best)
            {
                best = distance;
                nearest = i;
            }
        }
    if (nearest != current)
        ShowMarker(nearest);
}

int StateSniper(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        // This state leads the hero with its own markers. Guidance returns on exit, and Terminate
        // turns it on too in case the mission ends before that.
        PlayerMgr::MarkerGuidance = false;
        KillEntities({ "M07a_OBJ_MARKER_1" });
        MissionMgr::StartChallengeTimer();
        FindMarkers();
        LetMaelisShoot();
    }
    if (phase == STATE_UPDATE)
    {
        // Exchanging clears the flag, so Maelis is sent to cover once after a load and not on each
        // update.
        if (std::exchange(s_mission.m_restored, false))
            SendToCover(GetMaelis(), "M7a_NPC_WAYPOINT_MAELIS_4");
        s_mission.ResetDeadCompanion();
        UpdateMarkers();
        if (!s_mission.IsOnNearSide())
            SetState(M07A_STATE_PLANTING_EXPLOSIVES);
    }
    if (phase == STATE_EXIT)
    {
        PlayerMgr::MarkerGuidance = true;
        KillEntities({ "M07a_OBJ_MARKER_2", "M07a_OBJ_MARKER_3", "M07a_OBJ_MARKER_4", "M07a_OBJ_MARKER_5" });
        // This one is not among those killed above; it stays lit to point at the first charge.
        ShowMarker(Mission07ARecord::Markers - 1);
    }
    return 0;
}

// ---- The charges

// They come once nobody but the two companions is left.
void SendReinforcements()
{
    constexpr int Companions = 2;
    char(&spawner)[Mission07ARecord::MaxName] = s_mission.m_reinforcementSpawner;
    char(&trails)[Mission07ARecord::MaxName] = s_mission.m_reinforcementTrails;
    // Needs at least one name waiting and exactly two friends, so earlier helpers must be gone
    // first.
    if ((!*spawner && !*trails) || FriendMgr::GetCount() != Companions)
        return;
    // While the named spawner still exists, both names are kept and tried again on a later update.
    // Trails without a spawner name play at once.
    const bool isThere = *spawner && Exists(spawner);
    if (*trails && !isThere)
    {
        PlayScreenMovie(trails);
        *trails = '\0';
    }
    if (!*spawner || isThere)
        return;
    DialogueController::QueueScriptedDialogue("Dialogue_CBa_SetChargeReminder_Corwen", DialoguePatience);
    CreateEntities({ spawner });
    *spawner = '\0';
    // StatePlantCharge reads this to end the reinforcement music. Trails alone don't set it.
    s_mission.m_reinforcementsSpawned = true;
}

// Used after a load to bring the walls in line with the count: with four charges placed, walls 1
// and 2 are set and wall 3 is left alone.
void BreakWalls()
{
    const int placed = s_mission.m_explosivesPlaced;
    if (placed > 0)
        SetCoverStage("VFX_Wall1_wow_object", -1);
    if (placed > 3)
        SetCoverStage("VFX_Wall2_wow_object", -1);
    if (placed > 4)
        SetCoverStage("VFX_Wall3_wow_object", -1);
}

// Marks the charge as planted at once, although m_explosivesPlaced rises only in EndCharge. A save
// in between thus holds one more bit than the count. The region's matrix is used before the region
// is killed, and the index is set before the state that depends on it.
void BeginCharge(int charge, const ActionTriggerRegion& region)
{
    s_mission.m_explosiveIndex = charge;
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->StartSetExplosive(region.m_worldMatrix);
    KillEntities({ ChargeThing(ChargeRegion, charge), ChargeThing(Unarmed, charge) });
    if (charge + 1 < Mission07ARecord::Charges)
        CreateIfNamed(PreMarkers[charge + 1]);
    s_mission.m_planted[charge] = true;
    SetState(M07A_STATE_UNLOCK_IGNIVEX);
}

int StatePlanting(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
    {
        s_mission.m_reinforcementsSpawned = false;
        if (std::exchange(s_mission.m_restored, false))
            BreakWalls();
    }
    if (phase != STATE_UPDATE)
        return 0;
    s_mission.ResetDeadCompanion();
    SendReinforcements();
    for (int i = 0; i < Mission07ARecord::Charges; ++i)
    {
        const ActionTriggerRegion* const region = RegionMgr::FindRegion<ActionTriggerRegion>(
            static_cast<const char*>(ChargeThing(ChargeRegion, i)));
        // Regions not yet created are not found and are skipped. The planted flag keeps a finished
        // charge from starting again, and the break allows one charge per update.
        if (region && region->m_activated && !s_mission.m_planted[i])
        {
            BeginCharge(i, *region);
            break;
        }
    }
    return 0;
}

// The count must include the charge in hand. StatePlantCharge adds one because EndCharge hasn't
// counted it yet, while LoadState passes a count taken from the bits, which already has it. One
// leads to the spell, two to five back to planting, and six to the end.
int GetStateAfterCharge(int placed)
{
    if (placed == Mission07ARecord::Charges)
        return M07A_STATE_COMPLETED;
    return placed == 1 ? M07A_STATE_IGNIVEX_UNLOCKED : M07A_STATE_PLANTING_EXPLOSIVES;
}

// He kneels before the crystal.
void PlaceAtCrystal(Player& hero)
{
    constexpr float Depth = 0.87f; // of his feet below it
    Vec3 crystal;
    Vec3 place;
    // If either locator is missing the hero stays where he is.
    if (!GetLocatorPosition(ChargeThing(Armed, s_mission.m_explosiveIndex), &crystal) ||
        !GetLocatorPosition(ChargeThing(ChargePlace, s_mission.m_explosiveIndex), &place))
        return;
    // The shift is half a unit along the direction from the world origin to the crystal: towards
    // the origin for the first three charges, away from it from the fourth on. Its height part is
    // overwritten on the next line, where a crystal at 10 puts him at 9.13.
    place -= crystal.Normalized() * (s_mission.m_explosivesPlaced > 2 ? -0.5f : 0.5f);
    place.y = crystal.y - Depth;
    hero.m_worldMatrix.SetTranslation(place);
}

// Each lock needs its release: StatePlantCharge locks on entering and unlocks when the sting is
// done.
void LockForCharge(Player& hero, bool on)
{
    hero.m_permissions.m_cast = hero.m_permissions.m_move = !on;
    hero.m_legIkDisabled = on;
}

void KillChargeGuards(int charge)
{
    char text[32];
    snprintf(text, sizeof text, "M7a_CHG%d_ENFORCE_TEXT", charge + 1);
    KillEntities({ text });
    KillIfNamed(Charges[charge].m_pEnemies);
    KillIfNamed(Charges[charge].m_pEnemyTrails);
    // Shows the texts that OnSpawnEnforceRegion held back, once only, as the exchange clears the
    // flag.
    if (charge == 0 && std::exchange(s_mission.m_enforceTextPending, false))
        ShowEnforceTexts();
}

void ShowChargesLeft()
{
    static char s_planted[12]; // the text shows them from here
    static char s_all[12];
    // Adds one because EndCharge calls this before counting: after the second charge
    // m_explosivesPlaced is still 1 and the text gets 2 of 6.
    snprintf(s_planted, sizeof s_planted, "%d", s_mission.m_explosivesPlaced + 1);
    snprintf(s_all, sizeof s_all, "%d", Mission07ARecord::Charges);
    BmpFontMgr::SetToken("[NUMBER1]", s_planted, true);
    BmpFontMgr::SetToken("[NUMBER2]", s_all, true);
    MissionMgr::SetObjectiveText("CHP_5_M07A_XCP", 3);
}

// The order matters. The text and the guards need the old count and index, so both are handled
// before the index is cleared and the count raised. The sixth charge stops there, with no next
// place and no checkpoint. After the first, the count is 1: charge index 1 opens and the save
// point is "M7a_SavePoint1".
void EndCharge()
{
    int& placed = s_mission.m_explosivesPlaced;
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->StopHeldCharge();
    if (placed < Mission07ARecord::Charges - 1)
        ShowChargesLeft();
    KillChargeGuards(s_mission.m_explosiveIndex);
    s_mission.m_explosiveIndex = -1;
    if (++placed == Mission07ARecord::Charges)
        return;
    OpenCharge(placed);
    MissionMgr::SaveCheckpointAt(static_cast<const char*>(ChargeThing("M7a_SavePoint", placed - 1)));
}

int StatePlantCharge(void*, std::int32_t phase)
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    // The sting goes by how many charges are placed, while the props go by m_explosiveIndex, the
    // region that was triggered.
    const ChargeThing sting(Sting, s_mission.m_explosivesPlaced);
    if (phase == STATE_ENTER)
    {
        OnScreenText::Hide(OnScreenText::OBJECTIVE);
        s_mission.m_chargeSet = false; // the last one's may have come after its sting
        if (s_mission.m_reinforcementsSpawned)
            SetMusicState("CB_Reinforcement_MusicEnd");
        CreateEntities({ ChargeThing(Armed, s_mission.m_explosiveIndex) });
        if (hero)
        {
            LockForCharge(*hero, true);
            PlaceAtCrystal(*hero);
        }
        PlayScreenMovie(sting);
    }
    if (phase == STATE_EXIT)
        EndCharge();
    if (phase != STATE_UPDATE)
        return 0;
    s_mission.ResetDeadCompanion();
    // Set by the "ExplosivePlaced" animation event, so the crystal lights up at that moment of the
    // movement and not when the state begins.
    if (std::exchange(s_mission.m_chargeSet, false))
    {
        LightCrystal(s_mission.m_explosiveIndex);
        if (hero)
            hero->m_explosive.m_placed = true;
    }
    // The state lasts until the sting has played out, whether or not the animation event came.
    if (!IsScreenMovieDone(sting))
        return 0;
    SetState(GetStateAfterCharge(s_mission.m_explosivesPlaced + 1));
    if (hero)
    {
        LockForCharge(*hero, false);
        // Takes him off the offset position of PlaceAtCrystal and onto the locator itself.
        if (Vec3 place; GetLocatorPosition(ChargeThing(ChargePlace, s_mission.m_explosivesPlaced), &place))
            hero->m_worldMatrix.SetTranslation(place);
    }
    return 0;
}

int StateIgnivexUnlocked(void*, std::int32_t phase)
{
    constexpr float Delay = 5;
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    // Five seconds pass after the first charge before the spell is offered, then planting resumes.
    if (phase != STATE_UPDATE || s_mission.m_step.GetSeconds() <= Delay)
        return 0;
    if (!HasSeenCredits())
        OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_1_M01_YGC", 4);
    CreateEntities({ "M7a_OS_TEXT_CAST_IGNIVEX", "REG_Dialogue_CBaSD08" });
    LearnIgnivex();
    SetState(M07A_STATE_PLANTING_EXPLOSIVES);
    return 0;
}

// ---- The script

// It ends with the fight, unless the next one has begun by then.
void UpdateFightMusic()
{
    constexpr char Fight[] = "M7a_SPAWNER_NME_F_GC_1";
    if (s_mission.m_fightMusicDone)
        return;
    // Remembers that the fight was there at some time. Before it starts its spawner is missing
    // too, and without this that would count as over.
    s_mission.m_fightMusicSeen |= Exists(Fight);
    if (!s_mission.m_fightMusicSeen)
        return;
    const bool isNextThere = Exists("M7a_SPAWNER_NME_G_GCC_6");
    const bool isOver = !Exists(Fight) || IsSpawnerFinished(Fight);
    if (isOver && !isNextThere)
        SetMusicState("CB_FightToRavineMusicEnd");
    // Done for good in either case. If the next fight is already there, the music is left running
    // and is not ended later.
    s_mission.m_fightMusicDone = isOver || isNextThere;
}

void Update(void* owner)
{
    MissionCommon::Update(owner);
    if (s_mission.m_rockDamageTimer > 0)
    {
        s_mission.m_rockDamageTimer -= g_gameClock.m_stepSeconds;
        if (s_mission.m_rockDamageTimer <= 0)
            KillEntities({ "M7a_REG_E_ROCK_DAM_DALLIN" });
    }
    s_mission.ReturnFire();
    UpdateFightMusic();
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    // The exchange stands first so that the flag is cleared even when there is no hero; otherwise
    // an old pick-up would start the effect later.
    if (std::exchange(s_mission.m_chargePicked, false) && hero)
        if (GameEffect* const charge = EntityRef<GameEffect>(hero->m_explosive.m_heldEffect).Get())
        {
            charge->KeepUpWithCamera();
            charge->Start();
        }
    s_mission.m_companionState.Update();
}

void SaveState(void* owner)
{
    MissionCommon::SaveState(owner);
    SaveNumber(s_mission, SectionVariable, s_mission.m_sectionIndex);
    int planted = 0;
    // One bit per charge, the first the lowest: with charges 1 and 2 planted the number is 3.
    for (int i = 0; i < Mission07ARecord::Charges; ++i)
        planted |= s_mission.m_planted[i] << i;
    SaveNumber(s_mission, PlantedVariable, planted);
}

// Adds to m_explosivesPlaced, so the record must be fresh from Register. For a saved 3 it sets up
// charges 1 and 2, the count becomes 2 and last becomes 1; the shield is then taken down and
// charge index 2 opened. With no bits set it changes nothing.
void RestoreCharges(int planted)
{
    int last = -1;
    for (int i = 0; i < Mission07ARecord::Charges; ++i)
        if (planted & 1 << i)
        {
            s_mission.m_planted[i] = true;
            CreateEntities({ ChargeThing(Armed, i) });
            LightCrystal(i);
            KillEntities({ ChargeThing(ChargeRegion, i), ChargeThing(Unarmed, i) });
            ++s_mission.m_explosivesPlaced;
            last = i;
        }
    if (last < 0)
        return;
    KillEntities({ "M7a_CRE_ENFORCE_TEXT_1", "M7a_CHG1_ENFORCE_TEXT" });
    if (last >= 1)
    {
        KillEntities(
            { "VFX_Shield", "M7a_REG_A_GBTURRETS", "M7a_Shield_Collision", "M7a_CRE_KILL_HW_SHOTS" });
        // The same list that OnShieldFalls creates in play, since that event belongs to the part
        // already passed.
        CreateEntityList("M07a_Create_Bombardment");
    }
    if (last >= 3)
        KillEntityList(false, "M7a_CRE_KILL_ROC_E");
    // The state that teaches the spell follows the first charge, and a later load doesn't come
    // through it.
    LearnIgnivex();
    KillEntities({ "M07a_OBJ_MARKER_1", "M07a_OBJ_MARKER_2", "M07a_OBJ_MARKER_3", "M07a_OBJ_MARKER_4",
                   "M07a_OBJ_MARKER_5", "M7a_PROP_A_Unarmed_1" });
    if (last + 1 < Mission07ARecord::Charges)
    {
        CreateIfNamed(PreMarkers[last + 1]);
        OpenCharge(last + 1);
    }
    LetMaelisShoot();
}

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // Clamped so that a missing or odd saved number can't index outside the sections.
    s_mission.m_sectionIndex = std::clamp(LoadNumber(s_mission, SectionVariable), 0, BridgeSectionCount - 1);
    RestoreCharges(LoadNumber(s_mission, PlantedVariable));
    // A charge that was being planted is planted: its save says so.
    if (s_mission.m_states.m_currentState == M07A_STATE_UNLOCK_IGNIVEX)
        SetState(GetStateAfterCharge(s_mission.m_explosivesPlaced));
    // Completed and Entry come before Cutscene in the order of states, so for them the entrance
    // stays open.
    if (s_mission.m_states.m_currentState >= M07A_STATE_CUTSCENE)
    {
        KillEntities({ "M7a_REG_NPC_GOTO_Cover" });
        CloseBridgeEntrance();
    }
    // Used up by whichever of StateSniper and StatePlanting runs next; StateEntry clears it.
    s_mission.m_restored = true;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (hero && hero->m_pAnimObj)
    {
        // The listeners write straight into the record. StatePlantCharge takes up the first flag
        // and Update the second.
        hero->m_pAnimObj->ListenTo("ExplosivePlaced", &s_mission.m_chargeSet);
        hero->m_pAnimObj->ListenTo("ExplosivePicked", &s_mission.m_chargePicked);
    }
}

void Terminate(void* owner)
{
    PlayerMgr::MarkerGuidance = true;
    // Read in Register and owned by the mission until here.
    FreeArray(&s_mission.m_locators);
    MissionCommon::Terminate(owner);
}

// Indexed by state number, so the order has to follow the enum; the assertion below checks only
// the length. State 0, disabled, has no function.
constexpr StateFunction States[] = {
    nullptr,     StateCompleted, StateEntry,       StateCutscene,        StateForceWalk,
    StateSniper, StatePlanting,  StatePlantCharge, StateIgnivexUnlocked,
};
static_assert(std::size(States) == M07A_STATE_COUNT);
constexpr const char* StateNames[] = {
    // the last state has none
    "M07A_STATE_DISABLED",
    "M07A_STATE_COMPLETED",
    "M07A_STATE_ENTRY",
    "M07A_STATE_CUTSCENE",
    "M07A_STATE_FORCEWALK",
    "M07A_STATE_SNIPER",
    "M07A_STATE_PLANTING_EXPLOSIVES",
    "M07A_STATE_UNLOCK_IGNIVEX",
};
constexpr MissionScript Script = { .m_pEntityName = "Mission07A",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_pfnTerminate = Terminate };
}

Grimcloak2* GetMaelis()
{
    return EntityRef<Grimcloak2>::Find(MaelisName).Get();
}

void Mission07A::Register()
{
    constexpr float ReturnFireDelays[] = { 6, 4, 3 }; // by difficulty
    // Wipes what an earlier run left, and must come first because the lines below fill the record
    // again.
    s_mission = {};
    static_assert(std::size(ReturnFireDelays) == DIFFICULTY_COUNT);
    s_mission.Register(Script, { .m_pfnUpdate = Update,
                                 .m_pfnSaveState = SaveState,
                                 .m_pfnLoadState = LoadState,
                                 .m_pfnSkip = MissionCommon::Skip });
    s_mission.StartCompanion();
    // The index is the difficulty: 6, 4 or 3, so return fire comes sooner at the higher settings.
    s_mission.m_returnFireDelay = ReturnFireDelays[g_gameSettings.GetDifficulty()];
    s_mission.m_locators = ReadReferences(BridgePlaces);
}

void Mission07A::Start()
{
    SetState(MISSION_ENTRY);
}
