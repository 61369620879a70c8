/*
 * Keeps regions in one list for each value of RegionList, runs their callbacks, and answers
 * questions about them by name, handle or point. Update, PostCreateAll and OnLiveEditAll go
 * through WalkRegions; a region that is removed during a walk is only marked, and its memory goes
 * when the outermost walk ends. Searches through the lists skip marked regions. A dash probe makes
 * the step times read zero and has the triggers keep their state until it is over. Init has to run
 * before the rest, as it sets up the lists.
 */
#include "Region/RegionMgr.h"

#include "Base/CommsMessageData.h"
#include "GameDB/EntityRef.h"
#include "GameSys/GameTimer.h"
#include "Region/CoverRegion.h"
#include "Region/RegionTriggerHistory.h"
#include "Region/src/RegionLocal.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <utility>

namespace
{
// Indexed by RegionList. The lists hold pointers only; a region's memory is given back by its own
// m_pfnFree.
PooledList<RegionRecord*> s_lists[REGION_LIST_COUNT];
PooledList<EntityRef<BaseRegion>> s_activations;
bool s_dashProbe;
bool s_linksPending;
// Above zero while a walk runs. A count and not a flag, because a visit may start another walk,
// whose end must not free the region that the outer one is still visiting.
int s_walkDepth;
bool s_anyRemoved;

void FreeRemovedRegions(PooledList<RegionRecord*>& list)
{
    for (RegionRecord*& region : list)
        if (region->m_removed)
        {
            region->m_pCallbacks->m_pfnFree(*region);
            list.Remove(&region);
        }
}

// Regions that are made meanwhile have their turn, unless their list has had its own.
template<class Visit>
void WalkRegions(Visit visit)
{
    ++s_walkDepth;
    for (PooledList<RegionRecord*>& list : s_lists)
        for (RegionRecord** region = list.GetFirst(); region; region = list.GetNext(region))
            if (!(*region)->m_removed)
                visit(**region, *(*region)->m_pCallbacks);
    // The depth is zero again before anything is freed. The lists are gone through a second time
    // only if RemoveRegion marked a region meanwhile.
    if (--s_walkDepth == 0 && std::exchange(s_anyRemoved, false))
        for (PooledList<RegionRecord*>& list : s_lists)
            FreeRemovedRegions(list);
}

// Many regions have no name, and no name means none of them.
bool IsNamed(const RegionRecord& region, const NameKey& name)
{
    return !name.IsNone() && strcmp(region.m_name.GetText(), name.GetText()) == 0;
}

// Only regions with a shape serve anything.
BaseRegion* FindServing(const NameKey& name, RegionServices service)
{
    // The lists are searched in the order of the enum. A region with the right name but without
    // the service is passed over, so a later one can still answer.
    for (int list = 0; list < REGION_LIST_COUNT; ++list)
        if (RegionRecord* const found =
                FindRegionIf(static_cast<RegionList>(list), [&](const RegionRecord& region)
                             { return region.Serves(service) && IsNamed(region, name); }))
            return static_cast<BaseRegion*>(found);
    return nullptr;
}

const BaseRegion* FindServing(const GDBHandle* handle, RegionServices service)
{
    const BaseRegion* const region = RegionMgr::FindBaseRegion(handle);
    return region && region->Serves(service) ? region : nullptr;
}

// The overlap of two regions along one axis.
struct Overlap
{
    float m_depth;       // to its nearer end
    float m_secondShare; // of the blend
};

// Works on the stretch that the two regions share. With the first from 0 to 10, the second from 6
// to 20 and the point at 7, toHigh is 3 and toLow is 1. The fraction is 0.75, and as the first
// ends sooner at the high side, the second's share is 0.25; at 9 it would be 0.75.
Overlap MeasureOverlap(const FaceDistances& first, const FaceDistances& second, int axis)
{
    const int opposite = axis + 3;
    const float toHigh = std::min(first[axis], second[axis]);
    const float toLow = std::min(first[opposite], second[opposite]);
    const bool firstEndsHigh = second[axis] > first[axis];
    const bool firstEndsLow = second[opposite] > first[opposite];

    // A stretch without length would divide by zero.
    float fraction = toHigh + toLow == 0 ? 0 : toHigh / (toHigh + toLow);
    // With the first from 4 to 8 inside a second from 0 to 12, a point at 6 gives a fraction of 1
    // and the second a share of 0; at either end of the first, the second has it all.
    if (firstEndsHigh == firstEndsLow) // one lies within the other, and counts most in its middle
        fraction = 1 - 2 * std::abs(0.5f - fraction);
    return { std::min(toHigh, toLow), firstEndsHigh ? 1 - fraction : fraction };
}
}

PooledList<RegionRecord*>& GetRegionList(RegionList list)
{
    return s_lists[list];
}

void RegionMgr::Init()
{
    for (PooledList<RegionRecord*>& list : s_lists)
        list.Init("RegionMgr:m_lstRegions", HEAP_MISSION, 64, 32);
    s_activations.Init("RegionMgr:m_regionActivationList", HEAP_MISSION, 30);
    s_dashProbe = false;
    s_linksPending = true;
    RegionTriggerHistory::Reset();
    for (bool* const tweak : { &ShowRegions, &CoverRegion::AllTakeHits, &CoverRegion::HideDebugView })
        MessageHandlerTable::Register(TweakBool, tweak);
}

void RegionMgr::Shutdown()
{
    for (PooledList<RegionRecord*>& list : s_lists)
        list.Reset();
    s_activations.Reset();
}

void RegionMgr::Update()
{
    WalkRegions([](RegionRecord& region, const RegionCallbacks& slots) { slots.m_pfnUpdate(region); });
    // Done once after each Init, and after the walk, so that regions have had their first update
    // when the cover links are resolved.
    if (std::exchange(s_linksPending, false))
        CoverRegion::ResolveLinks();
    if (ShowRegions && !s_dashProbe)
        WalkRegions([](RegionRecord& region, const RegionCallbacks& slots) { slots.m_pfnDebugDraw(region); });
}

void RegionMgr::PostCreateAll()
{
    WalkRegions(
        [](RegionRecord& region, const RegionCallbacks& slots)
        {
            if (slots.m_pfnPostCreate)
                slots.m_pfnPostCreate(region);
        });
}

void RegionMgr::OnLiveEditAll(NamedData* node)
{
    WalkRegions(
        [node](RegionRecord& region, const RegionCallbacks& slots)
        {
            if (slots.m_pfnOnLiveEdit)
                slots.m_pfnOnLiveEdit(region, *node);
        });
}

void RegionMgr::AddRegion(RegionRecord* region)
{
    // Appending keeps a list in the order of creation, so of two living regions with the same name
    // in it the older is found.
    s_lists[region->m_pType->m_list].PushBack(region);
}

void RegionMgr::RemoveRegion(RegionRecord* region)
{
    // Outside a walk the region is freed before this returns, so the caller must not touch it
    // afterwards. Inside one it stays readable until the outermost walk is done.
    region->m_removed = true;
    if (s_walkDepth > 0)
        s_anyRemoved = true;
    else
        FreeRemovedRegions(s_lists[region->m_pType->m_list]);
}

float RegionMgr::GetStepSeconds()
{
    // Timers that count by these steps stand still during a probe.
    return s_dashProbe ? 0 : g_gameClock.m_stepSeconds;
}

std::int64_t RegionMgr::GetStepMilliseconds()
{
    return s_dashProbe ? 0 : g_gameClock.m_stepMilliseconds;
}

void RegionMgr::SetDashProbe(bool on)
{
    // Setting the same value again does nothing, so a second Begin cannot overwrite what the first
    // one kept.
    if (std::exchange(s_dashProbe, on) == on)
        return;
    const auto keepOrRestore = on ? &BaseRegion::BeginDashProbe : &BaseRegion::EndDashProbe;
    for (int list = 0; list < REGION_LIST_COUNT; ++list)
        if (list != REGIONS_COVER) // the only ones without a trigger
            for (RegionRecord* const region : s_lists[list])
                (static_cast<BaseRegion*>(region)->*keepOrRestore)();
}

bool RegionMgr::IsDashProbeOn()
{
    return s_dashProbe;
}

void RegionMgr::QueueActivation(BaseRegion* region)
{
    // A region is listed once, however often it is queued before the list is cleared.
    for (const EntityRef<BaseRegion>& listed : s_activations)
        if (listed.Is(region->m_handle))
            return;
    s_activations.PushBack(region->m_handle);
}

void RegionMgr::PassThroughActivationList()
{
    // Has to come before ClearActivationList, which empties the list. An entry whose region can no
    // longer be found is skipped.
    for (const EntityRef<BaseRegion>& listed : s_activations)
        if (BaseRegion* const region = listed.Get())
            region->m_passedThrough = true;
}

void RegionMgr::ClearActivationList()
{
    // Also ends a probe that is still on, so the triggers get back the state they kept.
    s_activations.RemoveAll();
    SetDashProbe(false);
}

bool RegionMgr::IsInRegion(const NameKey& name)
{
    const BaseRegion* const region = FindServing(name, SERVES_IS_INSIDE);
    // The slot is called without a test for null, so a type that offers SERVES_IS_INSIDE must have
    // an IsInside.
    return region && region->m_pCallbacks->m_pfnIsInside(*region);
}

bool RegionMgr::HasLeftRegion(const NameKey& name)
{
    const BaseRegion* const region = FindServing(name, SERVES_HAS_LEFT);
    return region && region->m_hasLeft;
}

bool RegionMgr::IsPointInRegion(const NameKey& name, const Vec3& point)
{
    const BaseRegion* const region = FindServing(name, SERVES_CONTAINS_POINT);
    return region && region->ContainsPoint(point);
}

bool RegionMgr::IsPointInRegionByHandle(const GDBHandle* handle, const Vec3& point)
{
    const BaseRegion* const region = FindServing(handle, SERVES_CONTAINS_POINT);
    return region && region->ContainsPoint(point);
}

void RegionMgr::SetRegionTriggeredBy(const NameKey& name, const NameKey& trigger)
{
    if (BaseRegion* const region = FindServing(name, SERVES_SET_TRIGGER))
        region->SetTriggeredBy(trigger);
}

RegionRecord* RegionMgr::FindRegion(RegionList list, const NameKey& name)
{
    // Asks for no service, so it also finds regions without a shape.
    return FindRegionIf(list, [&](const RegionRecord& region) { return IsNamed(region, name); });
}

const BaseRegion* RegionMgr::FindBaseRegion(const GDBHandle* entity)
{
    return EntityRef<BaseRegion>(*entity).Get();
}

const BaseRegion* RegionMgr::FindRegionAt(RegionList list, const Vec3& point)
{
    // The elements of the other lists are read as BaseRegion below; cover regions are not found by
    // point here.
    if (list == REGIONS_COVER)
        return nullptr;
    return FindRegionIf<BaseRegion>(list,
                                    [&](const BaseRegion& region) { return region.ContainsPoint(point); });
}

bool RegionMgr::GetBlendWeight(const Vec3& point, const GDBHandle* first, const GDBHandle* second, float* out)
{
    const BaseRegion* const firstRegion = FindServing(first, SERVES_FACE_DISTANCES);
    const BaseRegion* const secondRegion = FindServing(second, SERVES_FACE_DISTANCES);
    if (!firstRegion || !secondRegion)
        return false;
    // Zeros remain for a shape that has no face distances.
    FaceDistances a = {};
    FaceDistances b = {};
    firstRegion->GetFaceDistances(&a, point);
    secondRegion->GetFaceDistances(&b, point);

    // The axis along which the point lies nearer to an end has the greater say.
    const Overlap x = MeasureOverlap(a, b, 0);
    const Overlap z = MeasureOverlap(a, b, 2);
    // The weight is the first region's. With depths of 1 along x and 3 along z, x gets 3/4 of the
    // say. If both depths are zero, the first region counts in full. Height plays no part.
    const float depths = x.m_depth + z.m_depth;
    *out = depths == 0 ? 1 : 1 - std::lerp(z.m_secondShare, x.m_secondShare, z.m_depth / depths);
    return true;
}

bool RegionMgr::FindBalconyCover(const Vec3& point, Matrix44* out, float* height)
{
    constexpr float StepHeight = 0.35f;
    // The second test lets a point slightly below the box count too: with the floor at 2.0, a
    // point at 1.8 is also tried at 2.15.
    const BaseRegion* const balcony = FindRegionIf<BaseRegion>(
        REGIONS_BALCONY_COVER, [&](const BaseRegion& region)
        { return region.ContainsPoint(point) || region.ContainsPoint(point + WorldUp * StepHeight); });
    if (!balcony)
        return false;
    *out = balcony->m_worldMatrix;
    // The caller may pass null for the height. On failure neither output is written.
    if (height)
        *height = balcony->m_size.y;
    return true;
}
