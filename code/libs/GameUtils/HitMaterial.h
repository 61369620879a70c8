#pragma once

#include "GameDB/GameDB.h"
#include "Physics/PhysIntersect.h"

// The name of the collision material that a ray has met; null without one.
inline const char* GetHitMaterial(const RayQueryResult& hit)
{
    return hit.m_material >= 0 ? GameDB::GetDataMgr().GetName(hit.m_material) : nullptr;
}
