// Bodies for what others call already, until the soldiers are here.
#include "Npc/Grimcloak2.h"

void Grimcloak2::SetTransformFromTrack(bool, const Matrix44&, AnimPoseOverride*) {}
void Grimcloak2::RequestKill(Grimcloak2*) {}
