#pragma once

#include "Base/Math.h"

#include <cstdint>

struct GDBHandle;
struct NamedData;

// Only boxes, spheres and cylinders contain points.
enum class RegionShapeType : std::int32_t
{
    Line,
    Box,
    Sphere,
    Cylinder,
    Exclude,
    Unknown,
};

struct BaseRegion
{
    RegionShapeType m_shape;

    bool ContainsPoint(const Vec3& point) const;
};

enum RegionList
{
    REGIONS_COVER = 5,
    REGIONS_NO_COVER = 16,
    REGIONS_NO_COVER_AI = 17,
};

// The trigger volumes of a location.
class RegionMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
    static void PostCreateAll(); // once the location's immediate entities are all there
    static void OnLiveEditAll(NamedData* node);

    // The hero's dash. While the probe is on, regions that he enters are only listed; the second marks those
    // as passed through. The last also ends the probe.
    static void SetDashProbe(bool on);
    static void PassThroughActivationList();
    static void ClearActivationList();

    // Null when that entity is gone, or is no region with a shape.
    static const BaseRegion* FindBaseRegion(const GDBHandle* entity);
    // The region of that kind around a point; null without one.
    static const BaseRegion* FindRegionAt(RegionList list, const Vec3& point);
    // How much the first of two regions counts at a point of their overlap, from 0 to 1. False when one is
    // gone.
    static bool GetBlendWeight(const Vec3& point, const GDBHandle* first, const GDBHandle* second,
                               float* out);
    // Its second row is the way up. The setting may be null.
    static bool FindBalconyCover(const Vec3& point, Matrix44* out, float* setting);
};
