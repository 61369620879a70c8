#pragma once

#include "Physics/PhysicsMgr.h"

// A body whose hits go to a region's mailbox. The region keeps the half extents, and destroys the body.
inline BVHObj* CreateRegionHitBox(const char* name, const GDBHandle& region, const Matrix44& transform,
                                  const Vec3* halfExtents)
{
    BVHObj* const box = PhysicsMgr::CreateBVHObj(name, false);
    box->m_owner = region;
    box->SetShape(PRIM_BOX, &halfExtents->x);
    box->MoveTo(transform);
    return box;
}
