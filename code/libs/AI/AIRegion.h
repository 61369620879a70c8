#pragma once

#include "Base/Math.h"
#include "Base/Names.h"
#include "GameDB/GameDB.h"

enum class AIRegionKind : std::uint32_t
{
    Cylinder,
    Box,
    None,
};

// A region that an NPC is tethered to.
struct AIRegion
{
    AIRegionKind m_kind = AIRegionKind::None;
    GDBHandle m_region;

    bool IsFound() const { return m_kind != AIRegionKind::None; }
    bool ContainsPoint(const Vec3& point) const; // true without a region, and once it has gone
};

// Only cylinders and boxes are found.
bool FindAIRegion(const NameKey& name, AIRegion* out);
