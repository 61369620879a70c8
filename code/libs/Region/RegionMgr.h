#pragma once

#include "Base/Math.h"

struct NamedData;

struct BaseRegion
{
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

    // The region of that kind around a point; null without one.
    static const BaseRegion* FindRegionAt(RegionList list, const Vec3& point);
    // Its second row is the way up. The setting may be null.
    static bool FindBalconyCover(const Vec3& point, Matrix44* out, float* setting);
};
