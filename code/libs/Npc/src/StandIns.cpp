// Bodies for what others call already, until the soldiers are here.
#include "Npc/Grimcloak2.h"

void Grimcloak2::SetTransformFromTrack(bool, const Matrix44&, AnimPoseOverride*) {}
bool Grimcloak2::IsAttackSpellBlocking(const Grimcloak2*)
{
    return false;
}
void Grimcloak2::SetFacingDirection(const Vec3&) {}
bool Grimcloak2::Matches(const GDBEntry& entry)
{
    return entry.m_subtype == NPC_GRIMCLOAK2;
}
void Grimcloak2::RequestKill() {}
void Grimcloak2::SetType(GC2_TYPE) {}
void Grimcloak2::SetAimPoint(const Vec3&) {}
bool Grimcloak2::IsScriptedRequestBusy() const
{
    return false;
}
void Grimcloak2::ClearScriptedRequest() {}
void Grimcloak2::RequestMoveToPos(const Vec3&, const Vec3*) {}
void Grimcloak2::RequestFollowToPos(const Vec3&, const GDBHandle&, float) {}
void Grimcloak2::RequestReseravo(const Vec3&, const Vec3&) {}
void Grimcloak2::FinishReseravo() {}
void Grimcloak2::RequestMoveToCover(const Vec3&) {}
void Grimcloak2::RequestHoldCover(const Vec3&, float) {}
bool Grimcloak2::IsActionRunning(GC2_ACTION) const
{
    return false;
}
