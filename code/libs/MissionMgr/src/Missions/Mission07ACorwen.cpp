/*
 * Drives Corwen through a loop of states that choose an enemy, send him to a place to shoot from,
 * let him attack and then start again. The state functions share the mission record, which holds
 * the target, the place and the times, and they look Corwen up anew at each call because he may be
 * gone. On the near side, the end of one of his attacks turns the enemies' fire on him.
 * ReturnFire, called from outside this state machine, gives it back to the hero after a delay.
 */
#include "Entity/Turret.h"
#include "GameAudio/DialogueController.h"
#include "Mission07A.h"
#include "Player/PlayerMgr.h"

#include <cfloat>
#include <cmath>

namespace
{
enum CompanionState
{
    IDLE,
    ACTIVE,
    FIND_TARGET,
    GOTO_POSITION,
    SHOOT_TARGET,
    STATE_COUNT,
};

constexpr char HeroName[] = "Player_Dallin";
// Compared with the y of a unit direction, so 0.9 is about 64 degrees above or below the
// horizontal.
constexpr float SteepestShot = 0.9f; // of a direction's height
// Both arrival in StateGotoPosition and the last check in IsTargetDone use this distance. With a
// smaller one in IsTargetDone, he could arrive and at once be sent round again.
constexpr float AtPlace = 1;

constexpr const char* BridgeTurrets[] = {
    "M7a_A_1_SAXIFEX_TURRET_1",  "M7a_A_1_SAXIFEX_TURRET_2", "M7a_A_1_SAXIFEX_TURRET_3",
    "M7a_A_1_SAXIFEX_TURRET_4",  "M7a_A_1_SAXIFEX_TURRET_5", "M7a_A_2_SAXIFEX_TURRET_6",
    "M7a_A_2_SAXIFEX_TURRET_7",  "M7a_A_2_SAXIFEX_TURRET_8", "M7a_A_2_SAXIFEX_TURRET_9",
    "M7a_A_2_SAXIFEX_TURRET_10",
};
// These are switched off while Corwen draws fire and on again afterwards; unlike the bridge
// turrets they are not given another target.
constexpr const char* FarTurrets[] = {
    "M7a_A_2_SAXIFEX_TURRET_11", "M7a_A_2_SAXIFEX_TURRET_12", "M7a_A_2_SAXIFEX_TURRET_13",
    "M7a_A_2_SAXIFEX_TURRET_14", "M7a_A_2_SAXIFEX_TURRET_15", "M7a_A_2_SAXIFEX_TURRET_16",
};

// StartCompanion stores the owner as a MissionRecord pointer, and a void pointer must be cast back
// to the type it came from before going down to the derived record.
Mission07ARecord& Of(void* owner)
{
    return *static_cast<Mission07ARecord*>(static_cast<MissionRecord*>(owner));
}

Grimcloak2* GetCorwen()
{
    return EntityRef<Grimcloak2>::Find(CorwenName).Get();
}

void EnableTurrets(std::span<const char* const> names, bool on)
{
    for (const char* name : names)
        if (Turret* const turret = EntityRef<Turret>::Find(name).Get())
            turret->m_enabled = on;
}

// Everybody shoots at him from now on. Those who shoot at Corwen always miss.
void AimAllAt(const char* name, const GDBHandle* target, bool misses)
{
    // Turrets take their target by name and enemies by handle, so a caller must pass both for the
    // same person.
    for (const char* each : BridgeTurrets)
        if (Turret* const turret = EntityRef<Turret>::Find(each).Get())
        {
            turret->m_targetName = name;
            turret->m_alwaysMiss = misses;
        }
    ForEachHostile([=](Grimcloak2& enemy) { enemy.SetForcedTarget(target); });
}

// Each attack that ends on the near side comes through here and restarts the time, so quick
// attacks in a row keep the fire on Corwen longer.
void DrawFire(Mission07ARecord& mission, const Grimcloak2& corwen)
{
    if (mission.m_markerIndex > 0)
    {
        DialogueController::StopAll();
        DialogueController::QueueLine("Corwen_Run_Dallin", corwen.m_handle.m_id);
    }
    AimAllAt(CorwenName, &corwen.m_handle, true);
    EnableTurrets(FarTurrets, false);
    mission.m_drawFireActive = true;
    mission.m_drawFireTime = UnscaledNow();
}

int StateIdle(void* owner, std::int32_t phase)
{
    Mission07ARecord& mission = Of(owner);
    if (phase == STATE_ENTER)
        mission.m_lastTargetHandle = {};
    if (phase == STATE_UPDATE)
        mission.m_companionState.SetState(ACTIVE);
    return 0;
}

// The waiting room of the loop: he stays here while he is absent or dead, or while there is no
// enemy to shoot at.
int StateActive(void* owner, std::int32_t phase)
{
    Mission07ARecord& mission = Of(owner);
    const Grimcloak2* const corwen = GetCorwen();
    if (phase == STATE_ENTER)
        mission.m_targetHandle = {};
    if (phase == STATE_UPDATE && corwen && corwen->m_health > 0 &&
        !TargetMgr::GetTargets(TargetCategory::Evil).IsEmpty())
        mission.m_companionState.SetState(FIND_TARGET);
    return 0;
}

// The enemy nearest to the hero, and the last one again only when there is no other.
GDBHandle ChooseTarget(const Mission07ARecord& mission)
{
    // Steepness is judged from this one marker, since his place is not chosen yet; IsTargetDone
    // judges it again from where he really stands.
    Vec3 bridge = {};
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    GetLocatorPosition("MARKER_M7a_CorwenBridgeLoc6", &bridge);
    GDBHandle chosen;
    GDBHandle last;
    float best = FLT_MAX;
    const auto compare = [&](const Grimcloak2& enemy)
    {
        // The last target is set aside before the steepness test, so as a fallback it is returned
        // even if the shot is steep.
        if (enemy.m_handle.m_id == mission.m_lastTargetHandle.m_id)
        {
            last = enemy.m_handle;
            return;
        }
        const Vec3 way = (enemy.GetPosition() - bridge).Normalized();
        // Without a hero every distance is 0, and the first enemy that is not too steep wins,
        // because 0 < 0 fails for the rest.
        const float distance = hero ? Distance(enemy.GetPosition(), hero->GetPosition()) : 0;
        if (std::abs(way.y) < SteepestShot && distance < best)
        {
            best = distance;
            chosen = enemy.m_handle;
        }
    };
    ForEachHostile(compare);
    return chosen.IsNone() ? last : chosen;
}

int StateFindTarget(void* owner, std::int32_t phase)
{
    Mission07ARecord& mission = Of(owner);
    Grimcloak2* const corwen = GetCorwen();
    // With no target found the state simply stays and searches again at the next update.
    if (phase != STATE_UPDATE || !corwen)
        return 0;
    const GDBHandle target = ChooseTarget(mission);
    if (target.IsNone())
        return 0;
    mission.m_targetHandle = target;
    corwen->SetForcedTarget(&target);
    // The turrets must not come back on before the time for drawing fire has run out.
    if (UnscaledNow() > mission.m_drawFireTime + mission.m_returnFireDelay)
        EnableTurrets(BridgeTurrets, true);
    mission.m_companionState.SetState(GOTO_POSITION);
    return 0;
}

// Of his places, the one that faces the target most. False when that has gone.
bool ChoosePlace(Mission07ARecord& mission)
{
    // On the near side he has one fixed place, so the target is not even looked up.
    if (mission.IsOnNearSide())
    {
        GetLocatorPosition("MARKER_M7a_CorwenBridgeLoc1", &mission.m_gotoPosition);
        return true;
    }
    const Grimcloak2* const target = EntityRef<Grimcloak2>(mission.m_targetHandle).Get();
    if (!target)
        return false;
    float best = -FLT_MAX;
    for (const NameKey& locator : mission.m_locators)
    {
        const Matrix44 place = GetLocatorMatrix(locator.GetText());
        const Vec3 position = place.GetTranslation();
        // The negated row 2 serves as the direction in which the place looks. A target straight
        // ahead gives about 1, one at the side 0 and one behind -1, so a place with 0.8 beats one
        // with 0.3.
        const float facing = -place.GetRow(2).Dot((target->GetPosition() - position).Normalized());
        if (facing > best)
        {
            best = facing;
            mission.m_gotoPosition = position;
        }
    }
    return true;
}

int StateGotoPosition(void* owner, std::int32_t phase)
{
    Mission07ARecord& mission = Of(owner);
    Grimcloak2* const corwen = GetCorwen();
    if (!corwen || phase == STATE_EXIT)
        return 0;
    // The move is ordered only while he is scripted. If that fails on entering, the update orders
    // it again once he is free and still too far away.
    const auto go = [&]
    {
        corwen->m_walk = false;
        if (corwen->IsScripted())
            corwen->RequestMoveToPos(mission.m_gotoPosition);
    };
    if (phase == STATE_ENTER)
    {
        corwen->m_scriptedHoldMode = ScriptedHoldMode::ShootReady;
        mission.m_gotoPosition = corwen->GetPosition(); // without any place he stays
        // The target went between the choice and this state. Clearing the last target as well
        // leaves no enemy held back in the next search.
        if (!ChoosePlace(mission))
        {
            mission.m_lastTargetHandle = {};
            mission.m_companionState.SetState(ACTIVE);
            return 0;
        }
        go();
        EnableTurrets(std::array{ "Test_Turret_Ignivex" }, true);
        return 0;
    }
    // He has fallen off the bridge.
    constexpr float TooDeep = 1;
    constexpr float TooFar = 100;
    // With the place at height 12 and Corwen at 10.5 the difference is 1.5, so he is set straight
    // onto the place. Being above it does not count, unless he is over 100 away.
    if (mission.m_gotoPosition.y - corwen->GetPosition().y > TooDeep ||
        Distance(mission.m_gotoPosition, corwen->GetPosition()) > TooFar)
        corwen->m_worldMatrix.SetTranslation(mission.m_gotoPosition);
    if (!IsFree(corwen))
        return 0;
    if (Distance(corwen->GetPosition(), mission.m_gotoPosition) < AtPlace)
        mission.m_companionState.SetState(SHOOT_TARGET);
    else
        go();
    return 0;
}

// Runs on entering StateShootTarget, before the first update lets him fire. If an earlier attack
// is still running, or target or hero is gone, the old spell and intervals stay.
void PrepareAttack(const Mission07ARecord& mission, Grimcloak2& corwen)
{
    constexpr float Near = 30;
    const Grimcloak2* const target = EntityRef<Grimcloak2>(mission.m_targetHandle).Get();
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    Shoot(&corwen, false);
    if (!target || !hero || corwen.IsActionRunning(GC2_ACTION_SHOOTING))
        return;
    // Nearness is between the target and the hero, not Corwen: the spell depends on how close the
    // enemy is to the player.
    const bool isNear = Distance(target->GetPosition(), hero->GetPosition()) < Near;
    corwen.SetAttackSpell(isNear ? SPELL_SAXIFEX : SPELL_IGNIVEX);
    corwen.m_scriptedShotIntervalMin = isNear ? 4.0f : 6.0f;
    corwen.m_scriptedShotIntervalRange = 2;
    const int misses = mission.IsOnNearSide() ? 0 : 2;
    if (isNear)
        corwen.SetShotsToHit(3, 2);
    else
        corwen.SetShotsToHit(misses, misses);
}

// Whether he has done with this one, or better chooses again.
bool IsTargetDone(Mission07ARecord& mission, const Grimcloak2& corwen)
{
    constexpr float Longest = 30;
    const Grimcloak2* const target = EntityRef<Grimcloak2>(mission.m_targetHandle).Get();
    // A dead or vanished target needs no holding back, so the last target is cleared. The spoken
    // line comes in half the cases, and only for a body still there that the player has not hit.
    if (!target || target->m_health <= 0)
    {
        mission.m_lastTargetHandle = {};
        if (target && !target->m_hitByPlayer && RandChance(0.5f))
            DialogueController::QueueScriptedDialogue("Dialogue_CBa_GrimcloakHit_Corwen", 10);
        return true;
    }
    // From here on the reasons to change target must wait until his running attack is over.
    if (corwen.IsActionRunning(GC2_ACTION_SHOOTING))
        return false;
    // After 30 seconds a target that is itself shooting is held back in the next choice; any other
    // may be chosen again at once.
    if (UnscaledNow() - mission.m_shootTime > Longest)
    {
        mission.m_lastTargetHandle =
            target->IsActionRunning(GC2_ACTION_SHOOTING) ? mission.m_targetHandle : GDBHandle();
        return true;
    }
    if (std::abs((target->GetPosition() - corwen.GetPosition()).Normalized().y) >= SteepestShot)
    {
        mission.m_lastTargetHandle = mission.m_targetHandle;
        return true;
    }
    // Pushed off his place, he goes round the loop again, which sends him back through
    // StateGotoPosition.
    return Distance(corwen.GetPosition(), mission.m_gotoPosition) >= AtPlace;
}

int StateShootTarget(void* owner, std::int32_t phase)
{
    Mission07ARecord& mission = Of(owner);
    Grimcloak2* const corwen = GetCorwen();
    if (!corwen)
    {
        if (phase == STATE_UPDATE)
            mission.m_companionState.SetState(ACTIVE);
        return 0;
    }
    // Entering and leaving both clear the flag, so the first update of each visit starts the clock
    // and the shooting.
    if (phase != STATE_UPDATE)
    {
        mission.m_shootStarted = false;
        if (phase == STATE_ENTER)
            PrepareAttack(mission, *corwen);
        else
            Shoot(corwen, false);
        return 0;
    }
    if (!std::exchange(mission.m_shootStarted, true))
    {
        mission.m_shootTime = UnscaledNow();
        Shoot(corwen, true);
    }
    const bool attacks = corwen->IsActionRunning(GC2_ACTION_SHOOTING);
    // True only in the update where a running attack has just ended. It stands before IsTargetDone
    // so that the attack that finishes a target still draws fire.
    if (std::exchange(mission.m_attackWasRunning, attacks) && !attacks && mission.IsOnNearSide())
        DrawFire(mission, *corwen);
    if (IsTargetDone(mission, *corwen))
        mission.m_companionState.SetState(ACTIVE);
    return 0;
}

// The order must follow CompanionState, whose values are the indices; the assertion checks only
// the number.
constexpr StateFunction States[] = { StateIdle, StateActive, StateFindTarget, StateGotoPosition,
                                     StateShootTarget };
static_assert(std::size(States) == STATE_COUNT);
}

void Mission07ARecord::StartCompanion()
{
    m_companionState = { .m_pOwner = static_cast<MissionRecord*>(this),
                         .m_previousState = -1,
                         .m_currentState = -1,
                         .m_stateCount = STATE_COUNT,
                         .m_pStates = States };
    m_companionState.SetState(IDLE);
}

// From IDLE he moves on to ACTIVE, where he is held until his health is above zero again.
void Mission07ARecord::ResetDeadCompanion()
{
    const Grimcloak2* const corwen = GetCorwen();
    if (corwen && corwen->m_health <= 0 && m_companionState.m_currentState != IDLE)
        m_companionState.SetState(IDLE);
}

void Mission07ARecord::ReturnFire()
{
    // With fire drawn at 100 and a delay of 5, nothing happens up to 105; just after that the hero
    // is the target again. Clearing the flag below makes this happen once for each DrawFire.
    if (!IsOnNearSide() || !m_drawFireActive || UnscaledNow() <= m_drawFireTime + m_returnFireDelay)
        return;
    const Player* const hero = PlayerMgr::GetCurrentPlayer();
    AimAllAt(HeroName, hero ? &hero->m_handle : nullptr, false);
    EnableTurrets(FarTurrets, true);
    m_drawFireActive = false;
}
