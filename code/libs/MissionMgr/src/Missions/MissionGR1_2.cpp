/*
 * Drives the mission as a state machine whose handlers are called with an enter, update or exit
 * phase. Play goes from the entry state to the cavern fight, the bridge defence, the door and
 * completion. In the two fights a step counter sets the pace: an update tests the current step's
 * condition and either returns or acts and moves on by one. The handlers share s_mission, which
 * holds the state, the step, the companions and a start time. Register clears and begins that
 * record, and Start then asks for the entry state.
 */
#include "AI/Squad.h"
#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "Entity/HackDoor.h"
#include "Entity/Spawner2.h"
#include "GameAudio/DialogueController.h"
#include "GameSys/Input.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionGR.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "Region/RegionMovies.h"
#include "Scripts.h"

#include <iterator>

// The bank, second part: the deep caverns, a bridge that falls, and the last door.
namespace
{
enum GR1_2_STATE : std::int32_t
{
    GR1_2_STATE_DISABLED = MISSION_DISABLED,
    GR1_2_STATE_COMPLETED = MISSION_COMPLETED,
    GR1_2_STATE_ENTRY = MISSION_ENTRY,
    GR1_2_STATE_FAILED,
    // Numbered 4, before the two fights (5 and 6), though it is played after them. SetUp compares
    // states by number, so the order of these values matters there as well as in the tables at the
    // end.
    GR1_2_STATE_OPEN_DOOR,
    GR1_2_STATE_OPEN_COMBAT,
    GR1_2_STATE_DEFEND_TOBBIN,
    GR1_2_STATE_COUNT,
};

constexpr char LastDoor[] = "M01_HackDoor_3";
constexpr char ShieldLesson[] = "M01_SPAWN_D_Guard_1";
constexpr char BridgeGuards[] = "M01_SPAWN_D_Guard_2";
constexpr char CavernGuards[] = "M01_SPAWN_D_Guard_3";
constexpr char DoorGuards[] = "M01_SPAWN_E_Guard_4";
constexpr char LightTarget[] = "M01_REG_D_GlimmenMaximaTarget";
constexpr float DialoguePatience = 10;
constexpr float UsualTime = BankRecord::UsualTime;

struct MissionGR1_2Record : BankRecord
{
    // Guard groups beaten in the caverns. StateOpenCombat clears it on entry, PlayStings raises
    // it, and step 10 waits until it reaches 2.
    int m_stingCount = 0;
    float m_velmiraHealth = 0; // as she began to work on the door
    // Set by BeginDefence and cleared by DropBridge, so the reminder in StateDefend can only come
    // up between the two.
    bool m_remindsOfBridge = false;
};
MissionGR1_2Record s_mission;

float SecondsSinceTurn()
{
    // m_time is set by SetUp and again by BeginDefence, so during the defence this counts from the
    // moment the first wave was created.
    return g_gameClock.m_totalSeconds - s_mission.m_time;
}

void SetState(int state)
{
    s_mission.m_states.SetState(state);
}

void SetHeroBias(float bias)
{
    if (Player* const hero = PlayerMgr::GetCurrentPlayer())
        hero->m_targetBias = bias;
}

void SetWeights(float tobbin, float velmira)
{
    if (Grimcloak2* const companion = s_mission.m_companions.m_tobbin.Get())
        companion->m_targetWeight = tobbin;
    if (Grimcloak2* const companion = s_mission.m_companions.m_velmira.Get())
        companion->m_targetWeight = velmira;
}

// Called on entering the entry, cavern and defence states. It goes by m_currentState, so the same
// function gives a different outfit to each. StateOpenDoor does not call it and resets its own
// step.
void SetUp()
{
    const int state = s_mission.m_states.m_currentState;
    // True for the cavern fight (5) and the defence (6), false for the entry state (2). The door
    // state is 4 and would also give false.
    const bool fights = state >= GR1_2_STATE_OPEN_COMBAT;
    if (!HasSeenCredits())
        SetCoverStage("02_Wooden_bridge_collapse_wow_object", 0);
    SetHeroSpells(fights);
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (hero && fights)
        hero->m_permissions.m_sprint = true;
    // The shield is first given at step 1 of StateOpenCombat. Giving it here too means the defence
    // does not depend on that step having run.
    if (state == GR1_2_STATE_DEFEND_TOBBIN)
    {
        SetCoverStage("01_Stone_bridge_collapse_wow_object", -1);
        if (hero)
            hero->m_shieldAvailable = 1;
    }
    CreateEntities({ "M01_NME_E_Cart_1" });
    if (CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind("M01_EVENT_E_Cart_1"))
        PlayRegionMovie(movie, CE_PLAY_IN_GAME_TIME);
    // Puts the step counter back to its start, so a state that calls SetUp on entry begins at case
    // 0 with no flags left from the state before.
    s_mission.m_step = {};
    s_mission.m_time = g_gameClock.m_totalSeconds;
}

// ---- Events

void OnWoodenBridgeFade(const char*, CeScreen*)
{
    // Step 7 of StateDefend fades back in, after it has moved the hero to his place below the
    // bridge.
    FadeOut(0.2f);
}

void OnWoodBridgeShakes(const char*, CeScreen*)
{
    AudioManager::PostEventByName("GG_CameraShake");
}

void OnStoneBridgeShakes(const char*, CeScreen*)
{
    StartPlacedEffect("M01_VFX_D_BridgeDustFall");
    AudioManager::PostEventByName("GG_CameraShake");
}

// Ties event names to handlers. It reaches the mission through the m_events field of Script.
constexpr MissionEventEntry Events[] = {
    { "DragonRoarMedium", ShakeBank },
    { "WoodenBridgeFade", OnWoodenBridgeFade },
    { "StoneBridgeCameraShake", OnStoneBridgeShakes },
    { "WoodBridgeCameraShake", OnWoodBridgeShakes },
};

int StateCompleted(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        s_mission.m_step = {};
    // The step was reset on entry, so completion is reported just over half a second after the
    // state began.
    if (phase == STATE_UPDATE && s_mission.m_step.GetSeconds() > 0.5f)
        MissionMgr::OnMissionComplete(&s_mission.m_handle);
    return 0;
}

int StateEntry(void*, std::int32_t phase)
{
    if (phase == STATE_ENTER)
        SetUp();
    // Entry lasts until its first update. StateOpenCombat then runs SetUp again, this time with
    // the fighting spells and sprint.
    if (phase == STATE_UPDATE)
        SetState(GR1_2_STATE_OPEN_COMBAT);
    return 0;
}

// ---- The caverns

enum OpenCombat
{
    // Flag numbers for ScriptStep::Once and Has, which keep an action from repeating while updates
    // go on. They are not the case numbers of StateOpenCombat.
    STING_1,
    STING_2,
    MUSIC_ENDED,
    SHIELD_USED,
    SHIELD_PRAISED,
    LIGHT_CAST,
};

// Runs on every update ahead of the step switch, so a group that falls during any step is counted
// at once, and step 10 can see the new count in the same update.
void PlayStings()
{
    ScriptStep& step = s_mission.m_step;
    if (IsSpawnerFinished(BridgeGuards) && step.Once(STING_1))
    {
        SetMusicState("VaultmoorDCombat_Sting1");
        ++s_mission.m_stingCount;
    }
    if (IsSpawnerFinished(CavernGuards) && step.Once(STING_2))
    {
        SetMusicState("VaultmoorDCombat_Sting2");
        ++s_mission.m_stingCount;
    }
    if (s_mission.m_stingCount == 2 && step.Once(MUSIC_ENDED))
        SetMusicState("DezeruriziDCombat_End");
}

// On from step 0 to step 6 of StateOpenCombat, while the companions use the Aegisca cover points.
// Entries of the companion list can be null, hence the check.
void SetAnyCover(bool on)
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->m_ignoreCoverAngle = on;
}

void LeaveSquads()
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion && companion->m_pSquad)
            companion->m_pSquad->RemoveMember(&companion->m_handle);
}

void BeginShieldLesson()
{
    MoveLid("DO_GR_Cavern2", false);
    PlayScreenMovie("M01_STING_D_Aegisca");
    CreateEntities({ "M01_REG_D_DolorixTarget" });
    // Lowered from the 1.5 set on entering the state. IsShieldLessonOver brings 1.5 back when the
    // movie has finished.
    SetHeroBias(0.1f);
    SetMusicState("DezeruriziDCombat_Start");
}

// Polled by step 6. The lesson ends when its guards are beaten or when the hero walks on into the
// next region, so a player who never raises the shield is not held up.
bool IsShieldLessonOver()
{
    ScriptStep& step = s_mission.m_step;
    if (HasMovieFinished("M01_STING_D_Aegisca"))
    {
        KillEntities({ "M01_REG_D_DolorixTarget" });
        SetHeroBias(1.5f);
    }
    if (!step.Has(SHIELD_USED) && Input::IsActionPressed(ACTION_SHIELD))
        step.Once(SHIELD_USED);
    const bool isWon = IsSpawnerFinished(ShieldLesson);
    // Praise needs both a win and a shield press seen while this was being polled. Beating the
    // guards without the shield ends the lesson with no dialogue.
    if (isWon && step.Has(SHIELD_USED) && step.Once(SHIELD_PRAISED))
        CreateEntities({ "REG_Dialogue_GR_SD14" });
    return isWon || IsHeroIn("M01_REG_D_GuardsCastGlimmen");
}

// One guard lights the cavern, unless he has fallen before. False until he is there.
bool SendLight()
{
    Grimcloak2* const guard = GetSpawnedSoldier(BridgeGuards, 2);
    // With no living guard the answer depends on why: not yet spawned gives false and the step
    // waits, already dead gives true and the fight goes on without the light.
    if (!guard || guard->m_health <= 0)
        return IsMemberDead(BridgeGuards, 2);
    if (guard->IsFlitstriding())
        return false;
    GDBHandle target;
    // Without a target there is nothing to cast at, so the step is let through instead of waiting
    // for ever.
    if (!FindEntityHandle(&target, LightTarget))
        return true;
    TakeOver(guard);
    guard->SetForcedTarget(&target);
    guard->m_lightDuration = 10;
    guard->m_lightRadius = 9;
    guard->RequestCastSpell(SPELL_GLIMMEN);
    return true;
}

bool IsBridgeWon()
{
    Grimcloak2* const guard = GetSpawnedSoldier(BridgeGuards, 2);
    // The guard was taken over in SendLight. When his cast request is no longer busy he goes back
    // to fighting from cover, and the flag keeps this from being done twice.
    if (guard && !guard->IsScriptedRequestBusy() && s_mission.m_step.Once(LIGHT_CAST))
    {
        guard->SetType(GC2_TYPE_COVER);
        KillEntities({ LightTarget });
    }
    const Spawner2* const spawner = EntityRef<Spawner2>::Find(BridgeGuards).Get();
    if (!spawner)
        return false;
    if (spawner->GetRemainingCount() == 0)
        SetMusicState("VaultmoorDCombat_Count");
    // One guard may still be alive: with 1 remaining and the hero across, the fight moves on, with
    // 2 it does not. Step 10 still waits for this group to be finished, through m_stingCount.
    return HasHeroReached("M01_REG_D_CrossedBridge") && spawner->GetRemainingCount() <= 1;
}

// Each case returns 0 while its condition is unmet. Reaching break moves to the next case, which
// is tried on the next update, so at most one step is done per update. A new case in the middle
// means renumbering those after it.
int StateOpenCombat(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        SetUp();
        s_mission.m_stingCount = 0;
        KillEntities({ "M01_NME_H_Cart_1", "VFX_Mine_cart_Light_NME_H_1", "VFX_Mine_cart_Spark_NME_H_1" });
        CreateEntities({ "M01_REG_D_GuardSpawn_1", "M01_REG_D_GuardSpawn_2" });
        SetHeroBias(1.5f);
    }
    if (phase != STATE_UPDATE)
        return 0;
    PlayStings();
    switch (step.m_step)
    {
    case 0:
        if (!IsHeroIn("M01_REG_D_AldrenAtDoor"))
            return 0;
        s_mission.FollowHero("M01_LOC_Tobbin_Aegisca", "M01_LOC_Velmira_Aegisca");
        SetAnyCover(true);
        break;
    case 1:
        if (!IsHeroIn("M01_REG_D_UnlockAegisca"))
            return 0;
        if (Player* const hero = PlayerMgr::GetCurrentPlayer())
            hero->m_shieldAvailable = 1;
        if (!HasSeenCredits())
            OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_1_M01_YGP", 6);
        break;
    case 2:
        LeaveSquads();
        break;
    case 3:
        if (!IsHeroIn("M01_REG_D_NPCToAegisca"))
            return 0;
        BeginShieldLesson();
        break;
    case 4:
        // Done on the update after the movie was started. Both companions set off for cover from
        // fixed places, wherever they had got to while following the hero.
        PlaceEntityAtLocator("M01_NPC_Velmira", "M01_LOC_Velmira_PreAegisca");
        PlaceEntityAtLocator("M01_NPC_Tobbin", "M01_LOC_Tobbin_PreAegisca");
        s_mission.m_companions.SendToCover("M01_LOC_Tobbin_Aegisca", "M01_LOC_Velmira_Aegisca");
        break;
    case 5:
    {
        const Spawner2* const lesson = EntityRef<Spawner2>::Find(ShieldLesson).Get();
        const bool isUnderFire = lesson && lesson->GetCurrentWaveRemainingFraction() > 0;
        // Waits for the lesson's wave to have guards left while the hero is at the waypoint.
        // Reaching the later region also passes, so running ahead cannot block the script.
        if (!(isUnderFire && IsHeroIn("M01_REG_D_TobbinReachedWaypoint")) &&
            !IsHeroIn("M01_REG_D_GuardsCastGlimmen"))
            return 0;
        MissionMgr::ShowInfoText("CHP_1_M01_AP", UsualTime);
        break;
    }
    case 6:
        if (!IsShieldLessonOver())
            return 0;
        SetAnyCover(false);
        s_mission.m_companions.SendToCover("M01_LOC_Tobbin_Bridge", "M01_LOC_Velmira_Bridge");
        CreateEntities({ LightTarget });
        break;
    case 7:
        // The region test comes first, so SendLight, which gives orders to the guard, is not
        // called until the hero has left.
        if (!RegionMgr::HasLeftRegion("M01_REG_D_GuardsCastGlimmen") || !SendLight())
            return 0;
        break;
    case 8:
        if (!IsBridgeWon())
            return 0;
        // The hero can reach this step by walking past the lesson, so its spawner may not be
        // finished yet.
        KillEntities({ ShieldLesson });
        CreateEntities({ CavernGuards });
        s_mission.Walk("M01_LOC_Tobbin_AfterBridge", "M01_LOC_Velmira_AfterBridge");
        break;
    case 9:
        if (!IsHeroIn("M01_REG_D_TobbinCavernCombat"))
            return 0;
        s_mission.DropOrders();
        s_mission.LetCompanionsFight();
        break;
    case 10:
        if (s_mission.m_stingCount < 2)
            return 0;
        // Step 9 let the companions fight on their own. They are taken back before being given a
        // walk, as is also done in step 9 of StateDefend.
        s_mission.TakeCompanions();
        s_mission.Walk("M01_LOC_Tobbin_PartySplit", "M01_LOC_Velmira_PartySplit");
        break;
    case 11:
        if (!IsHeroIn("M01_REG_D_PartySplit"))
            return 0;
        MissionMgr::SetObjectiveText("CHP_1_M01_JTvelB", UsualTime);
        break;
    case 12:
        if (!IsHeroIn("M01_REG_D_AldrenAtBridge"))
        {
            // Repeated on each update until the hero reaches the bridge, so the walk to the party
            // split is not kept up while he lingers.
            s_mission.DropOrders();
            return 0;
        }
        OnScreenText::Hide(OnScreenText::OBJECTIVE);
        CreateEntities({ "M01_REG_D_BridgeCollapse" });
        PlayScreenMovie("SE_Bridge_Cross");
        SetMusicState("Dezerurizi_BridgeCollapse1");
        break;
    case 13:
        if (!HasMovieFinished("SE_Bridge_Cross"))
            return 0;
        s_mission.Walk("M01_LOC_Tobbin_TunnelDoor", "M01_LOC_Velmira_TunnelDoor");
        DialogueController::QueueScriptedDialogue("Dialogue_GR_SD14_Part2", DialoguePatience);
        CreateEntities({ "M01_REG_D_Checkpoint_1" });
        SetState(GR1_2_STATE_DEFEND_TOBBIN);
        break;
    default:
        return 0;
    }
    step.GoTo(step.m_step + 1);
    return 0;
}

// ---- The wooden bridge

void BeginDefence()
{
    MissionMgr::SetObjectiveText("CHP_1_M01_HTvel", UsualTime);
    CreateEntities({ "M01_SPAWN_E_Guard_1" });
    MoveLid("DO_GR_Cavern4", true);
    for (Grimcloak2* companion : s_mission.m_companions.Get())
    {
        SetSoldierType(companion, GC2_TYPE_COVER);
        KeepToCoverIn(companion, "M01_REG_E_NPCTether");
    }
    s_mission.m_remindsOfBridge = true;
    // Restarts the clock that SetUp started, so the 40 seconds before the reminder do not include
    // the walk to the bridge.
    s_mission.m_time = g_gameClock.m_totalSeconds;
}

void SendShooting(const char* tobbinLocator, const char* velmiraLocator)
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        Shoot(companion, true);
    s_mission.Walk(tobbinLocator, velmiraLocator);
}

void SetCompanionsVisible(bool on)
{
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->SetVisible(on);
}

// False until he is out of his cover.
bool DropBridge()
{
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    if (!hero)
        return false;
    // Cleared on each call, since step 5 repeats this until the hero has left cover. The bridge
    // movie does not start before that.
    hero->m_cover.m_wanted = false;
    if (hero->IsInCover())
        return false;
    s_mission.m_remindsOfBridge = false;
    CreateEntities({ "M01_REG_WoodBridgeWOW" });
    PlayScreenMovie("SE_Bridge_Fall");
    KillEntities({ "M01_LOC_Bridge_Objective" });
    // Hidden for the length of the movie. FightBelowBridge shows them again once it has finished.
    SetCompanionsVisible(false);
    return true;
}

void FightBelowBridge()
{
    SetCompanionsVisible(true);
    // BeginDefence tied them to cover in M01_REG_E_NPCTether. That tie has to go before they are
    // sent to positions for the next fight.
    for (Grimcloak2* companion : s_mission.m_companions.Get())
        if (companion)
            companion->ClearCoverTetherRegions();
    MissionMgr::SetObjectiveText("CHP_1_M01_RTvel", UsualTime);
    MoveLid("DO_GR_Cavern5", true);
    MoveLid("DO_GR_Cavern6", true);
    CreateEntities({ "M01_SPAWN_E_Guard_3" });
    SendShooting("M01_LOC_Tobbin_DefendPos_3", "M01_LOC_Velmira_DefendPos_3");
}

// Works through its cases as StateOpenCombat does: three guard waves, with the fall of the bridge
// between the second and the third, and then the way to the last door.
int StateDefend(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    if (phase == STATE_ENTER)
    {
        SetUp();
        CreateEntities({ "M01_LOC_Bridge_Objective", "Region_DO_GR_Cavern3" });
        s_mission.m_remindsOfBridge = false;
    }
    if (phase != STATE_UPDATE)
        return 0;
    // Flag 0 belongs to this reminder and flag 1 to step 9. Neither is a step number.
    if (s_mission.m_remindsOfBridge && SecondsSinceTurn() > 40 && step.Once(0))
        MissionMgr::ShowInfoText("CHP_1_QVT_SMEC", UsualTime);
    Player* const hero = PlayerMgr::GetCurrentPlayer();
    Grimcloak2* const velmira = s_mission.m_companions.m_velmira.Get();
    switch (step.m_step)
    {
    case 0:
        // Lets Velmira finish the walk to the tunnel door that the cavern state ordered last. If
        // she is absent or not under script control, there is nothing to wait for.
        if (velmira && velmira->IsScripted() && velmira->IsScriptedRequestBusy())
            return 0;
        s_mission.Walk("M01_LOC_Tobbin_DefendPos_1", "M01_LOC_Velmira_DefendPos_1");
        break;
    case 1:
        if (!IsHeroIn("M01_REG_D_TobbinStartOfProtect"))
            return 0;
        BeginDefence();
        break;
    case 2:
        if (!IsSpawnerFinished("M01_SPAWN_E_Guard_1"))
            return 0;
        s_mission.DropOrders();
        MoveLid("DO_GR_Cavern4", true);
        CreateEntities({ "M01_SPAWN_E_Guard_2" });
        SendShooting("M01_LOC_Tobbin_DefendPos_2", "M01_LOC_Velmira_DefendPos_2");
        break;
    case 3:
        if (!IsSpawnerFinished("M01_SPAWN_E_Guard_2"))
            return 0;
        s_mission.DropOrders();
        // A hero who already stands in the zone gets no order to go there, and step 4 then passes
        // on its first try.
        if (!IsHeroIn("M01_REG_E_InBridgeZone"))
            MissionMgr::SetObjectiveText("CHP_1_M01_SIP", UsualTime);
        break;
    case 4:
        if (!IsHeroIn("M01_REG_E_InBridgeZone"))
            return 0;
        if (hero && hero->IsInCover())
        {
            hero->m_cover.m_wanted = false;
            hero->SetState(PLR_STATE_MOVE);
        }
        break;
    case 5:
        if (!DropBridge())
            return 0;
        break;
    case 6:
        if (!HasMovieFinished("SE_Bridge_Fall"))
            return 0;
        FightBelowBridge();
        break;
    case 7:
    {
        Vec3 position;
        // Without a hero the step waits and the fade in waits with it. If only the locator is
        // missing, he stays where he is and the picture still comes back.
        if (!hero)
            return 0;
        if (GetLocatorPosition("M01_LOC_Aldren_PostBridgeCollapse", &position))
            hero->m_worldMatrix.SetTranslation(position);
        FadeIn(0.4f);
        break;
    }
    case 8:
        if (!RegionMgr::HasLeftRegion("M01_REG_E_NPCAdvance"))
            return 0;
        s_mission.DropOrders();
        s_mission.Walk("M01_LOC_Tobbin_DefendPos_4", "M01_LOC_Velmira_DefendPos_4");
        break;
    case 9:
        if (!IsSpawnerFinished("M01_SPAWN_E_Guard_3") || !IsSpawnerFinished("M01_SPAWN_E_Guard_3a"))
        {
            // The companions are let loose once, on the first update that finds guards left, and
            // not again on every update of the wait.
            if (step.Once(1))
                s_mission.LetCompanionsFight();
            return 0;
        }
        s_mission.TakeCompanions();
        CreateEntities({ "M01_LOC_LastDoor_Objective" });
        s_mission.Walk("M01_LOC_Tobbin_Door_3", "M01_LOC_Velmira_Door_3");
        break;
    case 10:
        if (step.GetSeconds() <= 5)
            return 0;
        MissionMgr::SetObjectiveText("CHP_1_M01_JTvelD", UsualTime);
        break;
    case 11:
        // The hero has to be in both regions at the same moment.
        if (!IsHeroIn("M01_REG_E_AtDoor") || !IsHeroIn("M01_REG_E_DefendVelmira"))
            return 0;
        KillEntities({ "M01_LOC_LastDoor_Objective" });
        MoveLid("DO_GR_Cavern6", true);
        Shoot(velmira, false);
        // From here on she can be hurt, which the danger check in StateOpenDoor relies on.
        // LoadState does the same for a game loaded at the door.
        if (velmira)
            velmira->m_invulnerable = false;
        SetState(GR1_2_STATE_OPEN_DOOR);
        break;
    default:
        return 0;
    }
    step.GoTo(step.m_step + 1);
    return 0;
}

// ---- The last door

enum OpenDoorEvents
{
    FIRST_WORDS,
    ATTACKED,
    IN_DANGER,
};

// Begins the siege. Velmira's target weight becomes four times Tobbin's (2 against 0.5) and the
// hero's bias drops to 0.7. Leaving StateOpenDoor puts back 1, 1 and 1.5.
void AttackDoor(HackDoor* door)
{
    if (door)
        door->ShowHealthBar();
    CreateEntities({ DoorGuards });
    MissionMgr::SetObjectiveText("CHP_1_M01_QV", UsualTime);
    SetSoldierType(s_mission.m_companions.m_tobbin.Get(), GC2_TYPE_COMPANION);
    SetHeroBias(0.7f);
    SetWeights(0.5f, 2);
}

// Has no numbered steps. Its events hang on the time since entry and on flags, so they can
// overlap: the first words after 4 seconds, the attack after 12.
int StateOpenDoor(void*, std::int32_t phase)
{
    ScriptStep& step = s_mission.m_step;
    const Grimcloak2* const velmira = s_mission.m_companions.m_velmira.Get();
    // The door has to be created before the lookup below, or the enter branch would find nothing
    // to set up.
    if (phase == STATE_ENTER)
        CreateEntities({ LastDoor });
    HackDoor* const door = EntityRef<HackDoor>::Find(LastDoor).Get();
    if (phase == STATE_ENTER)
    {
        if (door)
        {
            door->m_barShown = false;
            // The door is held from the start and m_release is set only when the door guards are
            // finished, so the state cannot be completed by waiting alone.
            door->m_hold = true;
        }
        s_mission.m_velmiraHealth = velmira ? velmira->m_health : 0;
        step = {};
    }
    if (phase == STATE_EXIT)
    {
        SetHeroBias(1.5f);
        SetWeights(1, 1);
    }
    if (phase != STATE_UPDATE)
        return 0;
    if (step.GetSeconds() > 4 && step.Once(FIRST_WORDS))
        CreateEntities({ "REG_Dialogue_GR_SD17" });
    if (step.GetSeconds() > 12 && step.Once(ATTACKED))
        AttackDoor(door);
    if (door && IsSpawnerFinished(DoorGuards))
        door->m_release = true;
    // Measured against her health on entering the state, not her maximum. If she came in with 80,
    // the warning is given once at 40 or less.
    if (velmira && velmira->m_health <= s_mission.m_velmiraHealth / 2 && step.Once(IN_DANGER))
        CreateEntities({ "REG_Dialogue_GR_PrtctVlm_Tobbin" });
    if (IsHackDoorDone(LastDoor))
        SetState(GR1_2_STATE_COMPLETED);
    return 0;
}

// ---- The script

void LoadState(void* owner)
{
    MissionCommon::LoadState(owner);
    // The cast is looked up after the common load and before the companions are used below.
    s_mission.FindCast();
    if (s_mission.m_states.m_currentState != GR1_2_STATE_OPEN_DOOR)
        return;
    // StateDefend moves these lids and ends Velmira's invulnerability along the way. A game loaded
    // at the door has not run those steps, so their results are set here.
    for (const char* door : { "DO_GR_Cavern4", "DO_GR_Cavern5", "DO_GR_Cavern6" })
        MoveLid(door, true);
    // She works under fire.
    if (Grimcloak2* const velmira = s_mission.m_companions.m_velmira.Get())
        velmira->m_invulnerable = false;
}

void Terminate(void* owner)
{
    MissionCommon::Terminate(owner);
    // The mission can end during the shield lesson, when the bias is 0.1, and StateOpenCombat does
    // nothing on exit to restore it.
    SetHeroBias(1.5f);
}

std::span<const char* const> GetHintTexts(void*)
{
    // Static, because the returned span points into this array after the function has ended.
    static constexpr const char* Texts[] = { "CHP_1_QVT_DCUD", "CHP_1_QVT_CPDE", "CHP_1_QVT_UPD",
                                             "CHP_1_QVT_TCHS", "CHP_1_QVT_SMEC" };
    const bool defends = s_mission.m_states.m_currentState == GR1_2_STATE_DEFEND_TOBBIN;
    // The defence gets all five texts. In other states the first is skipped, which leaves four.
    return std::span(Texts).subspan(defends ? 0 : 1);
}

// Indexed by state number, with null where a state has no handler. A new state needs an entry at
// the same place here and in StateNames. The assert checks the length of this table, not its
// order.
constexpr StateFunction States[] = {
    nullptr, StateCompleted, StateEntry, nullptr, StateOpenDoor, StateOpenCombat, StateDefend,
};
static_assert(std::size(States) == GR1_2_STATE_COUNT);
constexpr const char* StateNames[] = {
    "GR1_2_STATE_DISABLED",  "GR1_2_STATE_COMPLETED",   "GR1_2_STATE_ENTRY",         "GR1_2_STATE_FAILED",
    "GR1_2_STATE_OPEN_DOOR", "GR1_2_STATE_OPEN_COMBAT", "GR1_2_STATE_DEFEND_TOBBIN",
};
constexpr MissionScript Script = { .m_pEntityName = "MissionGR1_2",
                                   .m_states = States,
                                   .m_stateNames = StateNames,
                                   .m_events = Events,
                                   .m_pfnTerminate = Terminate };
}

void MissionGR1_2::Register()
{
    // Clears what an earlier run left, such as the sting count and the reminder flag. It has to
    // come before Begin, or it would wipe what Begin stores in the record.
    s_mission = {};
    s_mission.Begin(Script, { .m_pfnUpdate = BankRecord::Update,
                              .m_pfnSaveState = MissionCommon::SaveState,
                              .m_pfnLoadState = LoadState,
                              .m_pfnSkip = MissionCommon::Skip,
                              .m_pfnGetHintTexts = GetHintTexts });
}

void MissionGR1_2::Start()
{
    // MISSION_ENTRY has the same value as GR1_2_STATE_ENTRY, so this leads to StateEntry.
    SetState(MISSION_ENTRY);
}
