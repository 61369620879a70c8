// Bodies for what others call already, until the soldiers are here.
#include "Npc/Grimcloak2.h"

void Grimcloak2::SetTransformFromTrack(bool, const Matrix44&, AnimPoseOverride*) {}
bool Grimcloak2::IsAttackSpellBlocking(const Grimcloak2*)
{
    return false;
}
void Grimcloak2::SetFacingDirection(const Vec3&) {}
bool Grimcloak2::IsScripted() const
{
    return false;
}
void Grimcloak2::RequestMoveToPos(Grimcloak2*, const Vec3*, const Vec3*) {}
void Grimcloak2::RequestMoveToCover(Grimcloak2*, const Vec3*) {}
void Grimcloak2::RequestKill(Grimcloak2*) {}
