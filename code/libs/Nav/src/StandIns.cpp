// Bodies for what others call already, until the navigation is here: no place has a grid.
#include "Nav/NavMgr.h"

bool NavData::IsLineWalkable(const Vec3&, const Vec3&) const
{
    return false;
}

void NavMgr::Init() {}
void NavMgr::Shutdown() {}
void NavMgr::BeginLevel() {}
void NavMgr::EndLevel() {}
void NavMgr::Update() {}
NavData* NavMgr::FindNavDataAt(int, const Vec3&, float)
{
    return nullptr;
}
