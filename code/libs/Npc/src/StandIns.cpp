// Bodies for what others call already, until soldiers act, shoot, take cover and heed requests.
#include "Npc/src/Grimcloak2/Soldier.h"

// ---- SoldierRoute.cpp

bool Soldier::PlotRouteTo(const Vec3&)
{
    return false;
}
NavPathStatus Soldier::FollowRoute(Vec3*)
{
    return NavPathStatus::Arrived;
}
float Soldier::GetTurnRate()
{
    return m_movement.m_turnRate;
}
bool Soldier::IsWithinArrivalRadius(const Vec3&) const
{
    return false;
}
bool Soldier::IsSpellIncoming(const GDBHandle*) const
{
    return false;
}
void Soldier::TryCombatRemark() {}

// ---- SoldierCover.cpp

bool Soldier::IsCoverPointUsable(const GDBHandle&, const Vec3&) const
{
    return false;
}
bool Soldier::ReserveCoverPoint(const GDBHandle&)
{
    return false;
}
void Soldier::ReleaseCoverPoint() {}
void Soldier::SetManualCover(int, const Vec3&, const Vec3&, const Vec3&) {}
void Grimcloak2::AddCoverTetherRegion(const GDBHandle& region)
{
    Soldier::Of(this).m_coverTetherRegions.PushBack(region);
}
bool NPCCombat::IsCoverPointInThreatRange(const Soldier&, const GDBHandle&, const Vec3&)
{
    return false;
}
bool NPCCombat::IsCoverPointValid(const Soldier&, const GDBHandle&, const Vec3&)
{
    return false;
}
bool NPCCombat::CanReachCoverPoint(const Soldier&, const GDBHandle&)
{
    return false;
}
bool NPCCombat::IsCoverSafeFromVisibleTargets(const Soldier&, const GDBHandle&)
{
    return false;
}
bool NPCCombat::FindBestCoverPoint(const Soldier&, GDBHandle*, float)
{
    return false;
}
bool NPCCombat::IsInAttackRange(const Soldier&, const GDBHandle&)
{
    return false;
}
bool NPCCombat::HasClearShot(Soldier&, const Vec3&)
{
    return false;
}
bool NPCCombat::IsAimWithinFacing(const Soldier&)
{
    return false;
}
bool NPCCombat::CanFire(const Soldier&)
{
    return false;
}
void NPCCombat::TryStartAttack(Soldier&, float, float) {}

// ---- SoldierActions.cpp

void Soldier::InitActions(const NamedData&) {}
bool Soldier::StartAction(GC2_ACTION)
{
    return false;
}
void Soldier::UpdateActions() {}
void Soldier::StopActions() {}
void Soldier::ResetActions() {}
void Soldier::SelectBehaviour(SoldierBehaviour behaviour)
{
    m_actions.m_behaviour = behaviour;
}
void Soldier::RunBehaviour()
{
    m_movement.Stand(GC2_MOVETREE_LOCO_READYIDLE);
    m_movement.m_facingDir = m_sensed.m_direction;
}
bool Soldier::StartMoveTo(const Vec3&)
{
    return false;
}
void Soldier::EndAegisca() {}
void Soldier::EndGotoCover() {}
void Soldier::EndHoldCover() {}
void Soldier::EndGotoObjective() {}
void Soldier::EndDodge() {}
bool Soldier::IsTargetPlayerInCover() const
{
    return false;
}
bool Grimcloak2::IsActionRunning(GC2_ACTION) const
{
    return false;
}
void Grimcloak2::SetObjectivePosition(const Vec3& position, const Quat* rotation)
{
    auto& objective = Soldier::Of(this).m_objective;
    objective = { rotation ? *rotation : objective.m_rotation, position, true };
}

// ---- SoldierBehaviours.cpp

void Soldier::Decide() {}
void Soldier::UpdateBehaviour() {}
void Soldier::ResetBehaviour() {}

// ---- SoldierAttacks.cpp

void Soldier::SelectTypeAttackSpell() {}
void Soldier::SetAttackSpellType(SpellType, int) {}
SpellAttack* Soldier::GetAttack()
{
    return nullptr;
}
const SpellAttack* Soldier::GetAttack() const
{
    return nullptr;
}
void Soldier::StartAttack() {}
void Soldier::StopAttack() {}
void Soldier::StopAllAttacks() {}
bool Soldier::IsAttackRunning() const
{
    return false;
}
bool Soldier::IsShooting() const
{
    return false;
}
bool Soldier::IsAttackWaiting() const
{
    return false;
}
void Soldier::ReleaseAttack() {}
bool Soldier::ComputeAim(Vec3*, Vec3*)
{
    return false;
}
void Soldier::UpdateAttackSpell() {}

// ---- SoldierRequests.cpp

const StateFunction Soldier::RequestStates[] = {};
void Soldier::MakeRequest(GC2_SCRIPTED_REQUEST) {}
void Soldier::EndScriptedRequest() {}
void Soldier::RunScriptedRequest() {}
bool Grimcloak2::IsScriptedRequestBusy() const
{
    return false;
}
bool Grimcloak2::IsInterrupted() const
{
    return false;
}
void Grimcloak2::ClearScriptedRequest() {}
void Grimcloak2::SetAimPoint(const Vec3&) {}
void Grimcloak2::SetFacingDirection(const Vec3& direction)
{
    Soldier::Of(this).m_movement.m_facingDir = direction;
}
void Grimcloak2::SetAttackSpell(SpellType, int) {}
void Grimcloak2::RequestMoveToPos(const Vec3&, const Vec3*) {}
void Grimcloak2::RequestFollowToPos(const Vec3&, const GDBHandle&, float) {}
void Grimcloak2::RequestHoldPos(const Vec3&) {}
void Grimcloak2::RequestKill() {}
void Grimcloak2::RequestDisflitstrideAway() {}
void Grimcloak2::RequestMoveToCover(const Vec3&) {}
void Grimcloak2::RequestHoldCover(const Vec3&, float) {}
void Grimcloak2::RequestAegisca() {}
void Grimcloak2::RequestIdle() {}
void Grimcloak2::RequestPlayAnimation(const NameKey&, bool) {}
void Grimcloak2::RequestPlayTimeline(const NameKey&) {}
void Grimcloak2::RequestFlitstrideToLocation(const Vec3&) {}
void Grimcloak2::RequestEscortAlongPath(const EscortSettings*, Path*) {}
void Grimcloak2::RequestCastSpell(SpellType) {}
void Grimcloak2::RequestReseravo(const Vec3&, const Vec3&) {}
void Grimcloak2::FinishReseravo() {}

// ---- SoldierDebug.cpp

void Soldier::DebugDraw() {}
