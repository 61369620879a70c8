/*
 * Keeps a box of cover whose points last until its hit points are used up. PostCreate builds the
 * points, takes in the props, and adds a hit box if only Ignivex may destroy the region. Hits are
 * counted in ApplyHit, and losing the last point leads to Destroy. Destroy and Term share
 * Dissolve, which may run twice because it empties what it releases.
 */
#include "Region/CoverRegion.h"

#include "Audio/AudioManager.h"
#include "Entity/Clutter.h"
#include "GameDB/EntityRef.h"
#include "Nav/GameCoverMgr.h"
#include "Region/src/RegionHitBox.h"
#include "Region/src/RegionLocal.h"
#include "Spells/HitMessage.h"

#include <algorithm>
#include <utility>

namespace
{
void ReadBox(CoverRegion& region, const NamedData& node)
{
    region.m_transform = ReadPlacement(node);
    region.m_size = {};
    node.GetVector("Size", &region.m_size);
    // A negative size would make IsPointInBox refuse every point, as it compares distances with
    // half the size.
    region.m_size = region.m_size.Abs();
}

// For points that come after the load, which does this for all at once.
void PublishPoints()
{
    GameCoverMgr::DeactivateBlockedPoints();
    GameCoverMgr::InsertActivePoints();
}

void GatherClutter(CoverRegion& region)
{
    region.m_clutterCount = 0;
    for (int i = 0; i < CoverRegion::MaxClutter; ++i)
    {
        const NameKey key = NameKey::MakeIndexed("ClutterObjects", i);
        if (!region.m_pNode->Has(key))
            continue;
        // A prop counts by its key, even if it isn't found, so the blast shares in ApplyHit go by
        // the props named in the data.
        ++region.m_clutterCount;
        GameDB::Find(RESTYPE_ENTITY, region.m_pNode->GetText(key), &region.m_clutter[i]);
        if (Clutter* const prop = EntityRef<Clutter>(region.m_clutter[i]).Get())
            prop->JoinCoverRegion(region.m_handle);
    }
}

// Lets go of its props, its box and its points.
void Dissolve(CoverRegion& region, bool explode)
{
    // The slot is emptied as it is read, so when Term follows Destroy no prop is told twice.
    for (GDBHandle& slot : region.m_clutter)
        if (Clutter* const prop = EntityRef<Clutter>(std::exchange(slot, {})).Get())
            prop->LeaveCoverRegion(explode);
    region.m_clutterCount = 0;
    if (region.m_pPhysBox)
        PhysicsMgr::DestroyBVHObj(std::exchange(region.m_pPhysBox, nullptr));
    region.ClearCoverPoints();
}
}

bool CoverRegion::Create(const NamedData* node, GDBHandle* out)
{
    GDBHandle handle;
    if (ReadName(*node, "Type") != "Box" || !CreateRegion<CoverRegion>(node, &handle))
        return false;
    if (!IsMadeByTheLoad(*node))
        PublishPoints();
    if (out)
        *out = handle;
    return true;
}

bool CoverRegion::Init(const NamedData& node)
{
    constexpr float LowHeight = 1.15f;
    constexpr float HighHeight = 1.35f;

    m_pNode = &node;
    m_enabled = ReadStartEnabled(node);
    m_ignivexOnly = node.GetFloat("IgnivexOnly") > 0;
    ReadBox(*this, node);
    // Low and High replace only the height; with another type the size stays as read.
    if (const NameKey type = ReadName(node, "SetCoverType"); type == "Low" || type == "High")
        m_size.y = type == "Low" ? LowHeight : HighHeight;
    for (int i = 0; i < MaxLinks; ++i)
        m_linkedNames[i] = ReadItem(node, "LinkedRegion", i);
    m_lstCoverPoints.Init("Region::CoverPoints", HEAP_MISSION, 32);

    m_explosionEventId = ReadSoundEvent(node, "IgnivexExplosionAudio");
    if (m_explosionEventId != 0)
    {
        AK::SoundEngine::RegisterGameObj(m_handle.m_id, m_name.GetText());
        AudioManager::SetPosition(m_transform.GetRow(2), m_transform.GetTranslation(), m_handle.m_id);
    }
    return true;
}

void CoverRegion::PostCreate()
{
    m_hitPoints = m_pNode->GetFloat("ClutterHitPoints");
    if (m_hitPoints <= 0)
        return;
    BuildCoverPoints();
    GatherClutter(*this);
    if (!m_ignivexOnly || m_clutterCount == 0 || m_pPhysBox)
        return;
    m_halfExtents = m_size * 0.5f;
    m_pPhysBox = CreateRegionHitBox("CoverRegion", m_handle, m_transform, &m_halfExtents);
    m_pPhysBox->m_infiniteMass = true;
    m_pPhysBox->m_inverseMass = 0;
    m_pPhysBox->m_collisionGroup = COLLISION_GROUP_COVER_REGION;
    m_pPhysBox->m_collisionMask = COLLISION_LOOSE_PROP;
}

void CoverRegion::Update()
{
    if (!m_ignivexOnly)
        return;
    for (HitMessage hit; ReceiveHit(&m_handle, &hit);)
        ApplyHit(hit);
    // A hit above may have destroyed the region and its box, hence the test after the loop.
    if (m_pPhysBox)
        m_pPhysBox->MoveTo(m_transform);
}

// True means the region still stands, also when the hit doesn't count; false means that this hit
// destroyed it.
bool CoverRegion::ApplyHit(const HitMessage& hit)
{
    const bool isBlast = hit.m_mode == HIT_AREA;
    if ((!m_enabled && !AllTakeHits) || (m_ignivexOnly && !(isBlast && hit.m_spellType == SPELL_IGNIVEX)))
        return true;
    if (m_ignivexOnly || !isBlast)
        m_hitPoints -= 1;
    else
    {
        // Each prop reports the same blast; and the last point goes with the first report.
        constexpr float LastPoint = 0.999f;
        // With four props and 2 hit points, a blast takes four shares of 0.25 and leaves 1. The
        // first report of the next blast leaves 0.75, below LastPoint, and that ends the region.
        // The limit lies just under 1 so that rounding, as with three shares of a third, doesn't
        // end it a blast early.
        m_hitPoints -= 1.0f / std::max(m_clutterCount, 1);
        if (m_hitPoints < LastPoint)
            m_hitPoints = 0;
    }
    if (m_hitPoints > 0)
        return true;
    Destroy();
    return false;
}

void CoverRegion::Destroy()
{
    // This goes first, while the region still has its points; Dissolve empties the list.
    GameCoverMgr::EndPointsOf(*this);
    Dissolve(*this, true);
    if (m_explosionEventId != 0)
        AK::SoundEngine::PostEvent(m_explosionEventId, m_handle.m_id);
}

void CoverRegion::OnLiveEdit(const NamedData& node)
{
    if (ReadName(node, "Name") != m_name)
        return;
    ReadBox(*this, node);
    BuildCoverPoints();
    PublishPoints();
}

void CoverRegion::Term()
{
    Dissolve(*this, false);
    m_lstCoverPoints.Reset();
    if (m_explosionEventId != 0)
        AK::SoundEngine::UnregisterGameObj(m_handle.m_id);
}

bool CoverRegion::IsPointInBox(const Vec3& point, float factor) const
{
    // The offset is measured along the box's own axes. With a size of 4 and a factor of 1 the half
    // is 2: an offset of -1.5 leaves the maximum at 2, so the point is in, while 2.5 raises it. A
    // point on a face is in.
    const Vec3 offset = Matrix33::AxesOf(m_transform).Project(point - m_transform.GetTranslation());
    const Vec3 half = m_size * (factor / 2);
    return Vec3::Max(offset.Abs(), half) == half;
}

bool IsPointInCoverRegion(const Vec3& point, float factor)
{
    return FindRegionIf<CoverRegion>(REGIONS_COVER, [&](const CoverRegion& region)
                                     { return region.IsPointInBox(point, factor); });
}
