/*
 * Moves a soldier between rest, combat, death and scripted scenes, and keeps his target entry,
 * cover and body mass in step with that. Each state function is called with a phase: entering
 * mostly clears what the state before left behind, updating does the work and picks the next
 * state. Idle is the hub: it sends him on to a script or a fight, and combat falls back to it.
 */
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Physics/PhysObj.h"

namespace
{
SoldierBehaviour GetBehaviour(GC2_TYPE type)
{
    switch (type)
    {
    case GC2_TYPE_ELITE_DUELER:
        return BEHAVIOUR_ELITE_DUELER;
    case GC2_TYPE_COVER:
    case GC2_TYPE_GRENADIER:
        return BEHAVIOUR_COVER;
    case GC2_TYPE_ELITE_COVER:
        return BEHAVIOUR_ELITE_COVER;
    case GC2_TYPE_COVER_HIGH_LEFT:
    case GC2_TYPE_COVER_HIGH_RIGHT:
        return BEHAVIOUR_HIGH_COVER;
    case GC2_TYPE_SNIPER:
        return BEHAVIOUR_SNIPER;
    case GC2_TYPE_ROCKET_LAUNCHER:
        return BEHAVIOUR_ROCKET_LAUNCHER;
    case GC2_TYPE_HEAVY_MG:
        return BEHAVIOUR_HEAVY_MG;
    case GC2_TYPE_HEAVY_MG_MOBILE:
        return BEHAVIOUR_HEAVY_MG_MOBILE;
    case GC2_TYPE_HEAVY_MG_WV:
        return BEHAVIOUR_HEAVY_MG_WV;
    case GC2_TYPE_COMPANION:
        return BEHAVIOUR_COMPANION;
    case GC2_TYPE_VEXHOLT:
        return BEHAVIOUR_VEXHOLT;
    case GC2_TYPE_DEBUG:
        return BEHAVIOUR_DEBUG;
    // A type without a case of its own fights as a dueler, so a new type needs a case here if it
    // should do otherwise.
    default:
        return BEHAVIOUR_DUELER;
    }
}

int StateIdle(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_ENTER)
        soldier.DropEverything();
    if (phase != STATE_UPDATE)
        return 0;
    if (soldier.m_movement.m_autoFacing)
        soldier.m_movement.m_facingDir = soldier.GetForward();
    // A script goes before a fight: with both a request and a target, he takes the request.
    if (soldier.IsScripted())
        soldier.SetState(GC2_STATE_SCRIPTED);
    else if (soldier.MayFight())
        soldier.SetState(GC2_STATE_COMBAT);
    else
        soldier.m_movement.Stand();
    return 0;
}

int StateCombat(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_ENTER)
    {
        soldier.DropEverything();
        // Chosen afresh on each entry, so a changed m_type takes effect with his next fight, not
        // during one.
        soldier.SelectBehaviour(GetBehaviour(soldier.m_type));
    }
    else if (phase == STATE_UPDATE && soldier.MayFight())
        soldier.RunBehaviour();
    else if (phase == STATE_UPDATE)
        soldier.SetState(GC2_STATE_IDLE);
    return 0;
}

int StateDead(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_ENTER)
    {
        soldier.DropEverything();
        soldier.TargetOff();
    }
    else if (phase == STATE_UPDATE)
        soldier.m_deletePending = true;
    else
        soldier.TargetOn();
    return 0;
}

int StateScripted(void* owner, std::int32_t phase)
{
    Soldier& soldier = Soldier::Of(owner);
    if (phase == STATE_UPDATE)
    {
        soldier.m_actions.m_holdImmovable = true; // nobody pushes him from his mark
        soldier.m_requestState.Update();
        soldier.RunScriptedRequest();
    }
    else if (phase == STATE_EXIT)
        soldier.LeaveRequestState();
    return 0;
}
}

const StateFunction Soldier::States[] = {
    StateIdle,         StateCombat,        StateDead,          StateKO,         StateGetHit,   StatePetrified,
    StateSaxifexShock, StateDisflitstride, StatePreFlitstride, StateFlitstride, StateScripted,
};

// Idle and combat ask this same question, so he does not bounce between them while the answer
// stays the same.
bool Soldier::MayFight() const
{
    return HasTarget() && m_aiEnabled;
}

void Soldier::TargetOff()
{
    TargetMgr::UnregisterTarget(&m_handle);
}

void Soldier::TargetOn()
{
    TargetOff(); // he may have changed sides
    TargetMgr::RegisterTarget(&m_handle, &m_targetable, m_category);
}

void Soldier::DropEverything()
{
    ResetActions();
    ReleaseCoverPoint();
    m_movement.Stand(); // else he would go on into a cover that he has given up
}

void Soldier::MakeImmovable()
{
    m_pBody->SetMass(BVHObj::InfiniteMass);
}

// m_bodyMass must already hold his normal mass, because MakeImmovable overwrites the body's mass
// without saving it.
void Soldier::MakeMovable()
{
    m_pBody->SetMass(m_bodyMass);
}
