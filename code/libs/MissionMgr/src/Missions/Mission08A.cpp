#include "MissionMgr/Mission08A.h"

void Mission08A::Register() {}
void Mission08A::Start() {}
void Mission08A::OnRockLanded(const Matrix44&) {}
void Mission08A::OnGiantStomp(float, int) {}
