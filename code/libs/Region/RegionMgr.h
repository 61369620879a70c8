#pragma once

#include "Region/BaseRegion.h"

// The trigger volumes of a location. Main thread, or the loading thread while a location is loaded.
class RegionMgr
{
public:
    static inline bool ShowRegions = false; // a live tweak

    static void Init();
    static void Shutdown(); // the regions are ended before, with the other entities
    // Each frame, and at each step of a dash's probe. A region may make and end any other, and itself.
    static void Update();
    static void PostCreateAll(); // once the location's immediate entities are all there
    static void OnLiveEditAll(NamedData* node);

    // For the types.
    static void AddRegion(RegionRecord* region);
    static void RemoveRegion(RegionRecord* region); // and frees it, as soon as no update runs
    // Of the game clock, unscaled; 0 during a probe, whose many updates take no time.
    static float GetStepSeconds();
    static std::int64_t GetStepMilliseconds();

    // The hero's dash. While the probe is on, regions that he enters are only listed, and afterwards all are
    // as they were; the second marks the listed ones as passed through. The third also ends the probe.
    static void SetDashProbe(bool on);
    static void PassThroughActivationList();
    static void ClearActivationList();
    static bool IsDashProbeOn();
    static void QueueActivation(BaseRegion* region);

    // The first region of that name whose type serves the question answers it; false without one.
    static bool IsInRegion(const NameKey& name);
    static bool HasLeftRegion(const NameKey& name);
    static bool IsPointInRegion(const NameKey& name, const Vec3& point);
    static bool IsPointInRegionByHandle(const GDBHandle* region, const Vec3& point);
    static void SetRegionTriggeredBy(const NameKey& region, const NameKey& trigger);

    // Null without one. Good for this frame only: keep an EntityRef.
    static RegionRecord* FindRegion(RegionList list, const NameKey& name);
    template<class T>
    static T* FindRegion(const NameKey& name)
    {
        RegionRecord* const region = FindRegion(T::Type.m_list, name);
        return region ? region->As<T>() : nullptr;
    }
    // Null when that entity is gone, or is no region with a shape.
    static const BaseRegion* FindBaseRegion(const GDBHandle* entity);
    // The region of that kind around a point; null without one.
    static const BaseRegion* FindRegionAt(RegionList list, const Vec3& point);
    // How much the first of two regions counts at a point of their overlap, from 0 to 1. False when one is
    // gone.
    static bool GetBlendWeight(const Vec3& point, const GDBHandle* first, const GDBHandle* second,
                               float* out);
    // Its second row is the way up. The height may be null.
    static bool FindBalconyCover(const Vec3& point, Matrix44* out, float* height);
};
