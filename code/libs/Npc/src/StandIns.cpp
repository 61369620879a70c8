// Bodies for what others call already, until soldiers heed requests.
#include "Npc/src/Grimcloak2/Soldier.h"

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
