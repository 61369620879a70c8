// Bodies for what others call already, until soldiers can be shown in the debug view.
#include "Npc/src/Grimcloak2/Soldier.h"

void Soldier::DebugDraw() {}
