/*
 * Decides in each update whether a region's trigger counts as inside, and raises m_entered or
 * m_left for just the update in which that changes. Read takes placement and rules from the level
 * data. Update then moves the region along with its attached entity, finds the trigger, derives
 * the geometric state and hands it to EnterOrLeave, which applies flipping and the dash rules.
 * During a dash probe the same Update only queues entries, so BeginDashProbe belongs before the
 * first probing update and EndDashProbe after the last.
 */
#include "Region/BaseRegion.h"

#include "Audio/AudioManager.h"
#include "MissionMgr/MissionMgr.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "Region/CoverRegion.h"
#include "Region/src/RegionLocal.h"

#include <cmath>

namespace
{
// Lifts the tested point off the origin of the hero or entity, so that a region whose floor lies
// slightly above the ground still contains it. The listener's position is used without it.
constexpr Vec3 AboveTheFeet = { 0, 0.5f, 0 };

FlitstrideThroughType ParseThroughType(const NameKey& name)
{
    if (name == "NEVER_TRIGGER")
        return FlitstrideThroughType::NeverTrigger;
    if (name == "INTERRUPT_AND_TRIGGER")
        return FlitstrideThroughType::InterruptAndTrigger;
    if (name == "DISALLOW_FLITSTRIDE")
        return FlitstrideThroughType::DisallowFlitstride;
    return FlitstrideThroughType::AlwaysTrigger;
}

// Finds the entity when it is not known, and forgets it when it is gone.
bool LocateEntity(const NameKey& name, GDBHandle* handle, Vec3* out)
{
    // The search by name runs only while the handle is empty. Clearing the handle below makes the
    // next call search again, so a new entity of the same name is picked up.
    if (handle->IsNone() && !GameDB::Find(RESTYPE_ENTITY, name.GetText(), handle))
        return false;
    Matrix44 transform;
    if (!GameDB::GetTransform(handle, &transform))
    {
        *handle = {};
        return false;
    }
    *out = transform.GetTranslation();
    return true;
}

void FollowAttachedEntity(BaseRegion& region)
{
    // Only the position follows; the region keeps its own rotation, and stays where it was last
    // while the entity can't be found.
    if (Vec3 position; LocateEntity(region.m_attachedTo, &region.m_attached, &position))
    {
        region.m_worldMatrix.SetTranslation(position);
        SpPortalMgr::UpdateObject(&region.m_handle, region.m_worldMatrix);
    }
}

// False when the trigger is nowhere.
bool RefreshTriggerPosition(BaseRegion& region)
{
    region.m_previousTriggerPosition = region.m_triggerPosition;
    Vec3 feet = {};
    switch (region.m_triggerSource)
    {
    case BaseRegion::TriggerSource::Nobody:
        return false;
    case BaseRegion::TriggerSource::Listener:
        region.m_triggerPosition = AudioManager::GetListenerPosition();
        return true;
    case BaseRegion::TriggerSource::Hero:
        if (const Player* const player = PlayerMgr::GetCurrentPlayer())
            feet = player->m_worldMatrix.GetTranslation();
        break;
    case BaseRegion::TriggerSource::Entity:
        if (!LocateEntity(region.m_triggeredBy, &region.m_trigger, &feet))
            return false;
        break;
    }
    region.m_triggerPosition = feet + AboveTheFeet;
    return true;
}

bool CameThroughRedSide(const BaseRegion& region)
{
    // The red side is the one towards positive local x: the trigger must not have moved towards
    // +x, and must have started within the region's y and z extents. With m_size.y = 4, a start at
    // y = 1.5 passes and one at y = 2.5 fails.
    const Vec3 before = region.ToLocal(region.m_previousTriggerPosition);
    return region.ToLocal(region.m_triggerPosition).x <= before.x &&
           std::abs(before.y) <= region.m_size.y / 2 && std::abs(before.z) <= region.m_size.z / 2;
}

RegionInsideState GetNextState(const BaseRegion& region)
{
    if (!region.ContainsPoint(region.m_triggerPosition))
        return RegionInsideState::Outside;
    // The side is judged only on the way in. Whoever came from the wrong side keeps that state
    // until he has been outside.
    if (region.m_insideState != RegionInsideState::Outside)
        return region.m_insideState;
    // How a dash has come in was seen when it was tried out.
    return !region.m_fromRedSideOnly || region.m_passedThrough || CameThroughRedSide(region)
               ? RegionInsideState::Inside
               : RegionInsideState::InsideFromWrongSide;
}

// Also tells the hero's dash what it has met.
bool MayEnter(BaseRegion& region)
{
    if (!PlayerMgr::GetCurrentPlayer())
        return true;
    if (region.m_flitstrideThrough == FlitstrideThroughType::InterruptAndTrigger)
        PlayerFlitstride::Interrupted = true;
    if (region.m_flitstrideThrough == FlitstrideThroughType::DisallowFlitstride)
        PlayerFlitstride::Forbidden = true;
    if (RegionMgr::IsDashProbeOn()) // he enters it when he lands, if he goes at all
    {
        RegionMgr::QueueActivation(&region);
        return false;
    }
    return !region.m_passedThrough || region.m_flitstrideThrough != FlitstrideThroughType::NeverTrigger;
}

void EnterOrLeave(BaseRegion& region, RegionInsideState state)
{
    // InsideFromWrongSide counts as not inside, so a flipped region treats it like Outside and is
    // entered.
    const bool inside = (state == RegionInsideState::Inside) != region.m_flipInsideOutside;
    // A region that was dashed through is entered even if the hero has landed beyond it. Its exit
    // then follows in the next update, when m_passedThrough is false again.
    if (inside || region.m_passedThrough)
    {
        if (!region.m_inside && MayEnter(region))
            region.m_inside = region.m_entered = true;
    }
    else if (region.m_inside && !RegionMgr::IsDashProbeOn())
    {
        region.m_inside = false;
        region.m_left = region.m_hasLeft = true;
    }
}
}

bool BaseRegion::Matches(const GDBEntry& entry)
{
    return RegionRecord::Matches(entry) && !CoverRegion::Matches(entry);
}

void BaseRegion::Read(const NamedData& node)
{
    constexpr std::uint32_t Magenta = 0xFFFF00FF;

    m_worldMatrix = ReadPlacement(node);
    node.GetQuaternion("Rotation", &m_rotation);
    node.GetVector("Size", &m_size);
    m_size = m_size.Abs();
    SetShape(ReadName(node, "Type"));
    m_cell = SpPortalMgr::GetNamedCell(node.GetText("Cell", nullptr), GetPosition());
    m_colour = node.Has("Colour") ? node.GetInt("Colour") : Magenta;
    // Without the key, m_attachedTo keeps the value it had.
    if (const NameKey attachedTo = ReadName(node, "AttachedToEntity"); !attachedTo.IsNone())
        m_attachedTo = attachedTo;

    m_flitstrideThrough = ParseThroughType(ReadName(node, "OnFlitstrideThroughType"));
    m_fromRedSideOnly = ReadName(node, "EntryDirection") == "FromRedSide";
    m_flipInsideOutside = ReadName(node, "FlipInsideOutside") == "Yes";
    m_triggerOnce = ReadName(node, "TriggerOnce") == "true";
    SetTriggeredBy(ReadName(node, "TriggeredBy"));

    SpPortalMgr::UpdateObject(&m_handle, m_worldMatrix);
    // Needs the source that SetTriggeredBy has just chosen. Copying the position afterwards makes
    // the first update measure movement from where the trigger stood at loading.
    RefreshTriggerPosition(*this);
    m_previousTriggerPosition = m_triggerPosition;
}

void BaseRegion::SetTriggeredBy(const NameKey& trigger)
{
    m_triggeredBy = trigger;
    // Drops the handle of the former trigger; otherwise LocateEntity would go on following that
    // one and ignore the new name.
    m_trigger = {};
    if (trigger == "Aldren")
        m_triggerSource = TriggerSource::Hero;
    else if (trigger == "Listener")
        m_triggerSource = TriggerSource::Listener;
    else if (trigger == "Spawner2Member" || trigger.IsNone())
        m_triggerSource = TriggerSource::Nobody;
    else
        m_triggerSource = TriggerSource::Entity;
}

void BaseRegion::Update()
{
    // Also for a spent region, or its type would see its last exit again and again.
    m_entered = m_left = false;
    if (m_triggerOnce && m_hasLeft)
        return;
    if (m_attachedTo.m_pText && !RegionMgr::IsDashProbeOn()) // it may be the hero's own
        FollowAttachedEntity(*this);
    // A trigger that is nowhere counts as outside, so a region he was in is left, and a flipped
    // one is entered.
    if (!RefreshTriggerPosition(*this))
        return EnterOrLeave(*this, RegionInsideState::Outside);

    m_insideState = GetNextState(*this);
    EnterOrLeave(*this, m_insideState);
    if (m_entered && m_firesAtEntry)
        NoteFired();
    // Cleared last, because both GetNextState and EnterOrLeave read it. A NeverTrigger region in
    // which the hero lands is therefore held back for this update only.
    m_passedThrough = false;
}

void BaseRegion::NoteFired() const
{
    if (m_triggerOnce)
        MissionMgr::AddTriggeredRegion(m_name);
}

void BaseRegion::BeginDashProbe()
{
    // These two are all that needs saving: m_inside does not change while the hero probes, and the
    // previous position is overwritten from m_triggerPosition at the next refresh.
    m_insideStateBefore = m_insideState;
    m_triggerPositionBefore = m_triggerPosition;
}

void BaseRegion::EndDashProbe()
{
    m_insideState = m_insideStateBefore;
    m_triggerPosition = m_triggerPositionBefore;
}
