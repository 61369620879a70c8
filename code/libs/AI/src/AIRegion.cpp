/*
 * Finds regions by name and tests points against them, looking the region up by its handle at each
 * test.
 */
#include "AI/AIRegion.h"

#include "Region/RegionMgr.h"

bool AIRegion::ContainsPoint(const Vec3& point) const
{
    // Without a region there is no restriction: each point counts as inside.
    const BaseRegion* const region = IsFound() ? RegionMgr::FindBaseRegion(&m_region) : nullptr;
    return !region || region->ContainsPoint(point);
}

bool FindAIRegion(const NameKey& name, AIRegion* out)
{
    GDBHandle handle;
    GameDB::Find(RESTYPE_ENTITY, name.GetText(), &handle);
    const BaseRegion* const region = RegionMgr::FindBaseRegion(&handle);
    *out = {};
    if (region && region->m_shape == RegionShapeType::Cylinder)
        *out = { AIRegionKind::Cylinder, handle };
    else if (region && region->m_shape == RegionShapeType::Box)
        *out = { AIRegionKind::Box, handle };
    return out->IsFound();
}
