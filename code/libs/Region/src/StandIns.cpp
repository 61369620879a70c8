// Bodies for what others call already, until the regions are here.
#include "Region/CoverRegion.h"
#include "Region/EventRegion.h"
#include "Region/RegionMgr.h"

// RegionShape.cpp defines this too, as RegionMgr.cpp and RegionRecord.cpp do for several functions
// below. A program can link only one definition of each.
bool BaseRegion::ContainsPoint(const Vec3&) const
{
    return false;
}

// These do nothing, so they may be called in any order.
void RegionMgr::Init() {}
void RegionMgr::Shutdown() {}
void RegionMgr::Update() {}
void RegionMgr::SetDashProbe(bool) {}
void RegionMgr::PassThroughActivationList() {}
void RegionMgr::ClearActivationList() {}
void RegionMgr::PostCreateAll() {}
void RegionMgr::OnLiveEditAll(NamedData*) {}
const BaseRegion* RegionMgr::FindRegionAt(RegionList, const Vec3&)
{
    return nullptr;
}
// The weight is not written; a caller must look at the result before reading it.
bool RegionMgr::GetBlendWeight(const Vec3&, const GDBHandle*, const GDBHandle*, float*)
{
    return false;
}
// Here too the outputs stay as they were.
bool RegionMgr::FindBalconyCover(const Vec3&, Matrix44*, float*)
{
    return false;
}
const BaseRegion* RegionMgr::FindBaseRegion(const GDBHandle*)
{
    return nullptr;
}

// The callback is not called for any point.
void CoverRegion::ForEachPoint(void (*)(GameCoverPoint&)) {}
bool IsPointInCoverRegion(const Vec3&, float)
{
    return false;
}
// The only query here that answers true.
bool CoverRegion::ApplyHit(const HitMessage&)
{
    return true;
}
void CoverRegion::Destroy() {}
bool RegionRecord::Matches(const GDBEntry&)
{
    return false;
}
bool BaseRegion::Matches(const GDBEntry&)
{
    return false;
}
bool RegionRecord::IsOfType(const GDBEntry&, const RegionType&)
{
    return false;
}
bool RegionMgr::IsInRegion(const NameKey&)
{
    return false;
}
bool RegionMgr::HasLeftRegion(const NameKey&)
{
    return false;
}
bool RegionMgr::IsPointInRegion(const NameKey&, const Vec3&)
{
    return false;
}
RegionRecord* RegionMgr::FindRegion(RegionList, const NameKey&)
{
    return nullptr;
}
void EventRecord::Free() {}
// The record keeps what the caller put in it.
void EventRegion::ReadEvent(const NamedData&, EventRecord*, const int*, int) {}
void EventRegion::TriggerEvent(EventRecord*) {}
bool EventRegion::PerformAction(const EventRecord&)
{
    return false;
}
// Each label reads as unknown, whatever its text.
EventLogicLabel EventRegion::ParseLogicLabel(const NameKey&)
{
    return LOGIC_UNKNOWN;
}
