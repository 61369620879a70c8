// Bodies for what others call already, until the soldiers are here.
#include "Npc/Grimcloak2.h"

void Grimcloak2::SetTransformFromTrack(bool, const Matrix44&, AnimPoseOverride*) {}
bool Grimcloak2::IsAttackSpellBlocking(const Grimcloak2*)
{
    return false;
}
void Grimcloak2::RequestKill(Grimcloak2*) {}
