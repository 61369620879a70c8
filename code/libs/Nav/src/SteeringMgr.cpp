#include "Nav/SteeringMgr.h"

#include "AI/AIGeometry.h"
#include "Nav/NavMgr.h"

#include <algorithm>
#include <cfloat>
#include <span>

namespace
{
constexpr int FanSize = 6;
constexpr float FanStepDegrees = 30;
constexpr float GroundTolerance = 1;

struct SteeringPoint
{
    Vec3 m_position;
    bool m_valid;
    bool m_crowded;
};

struct SteeringMember
{
    GDBHandle m_handle;
    SteeringOwner* m_pOwner;
    SteeringPoint m_points[FanSize];
    int m_pointCount;
    int m_invalidCount;
    SteeringPoint m_chosen;

    Vec3 GetPosition() const { return m_pOwner->m_pTransform->GetTranslation(); }
    std::span<SteeringPoint> GetPoints() { return { m_points, m_points + m_pointCount }; }
};

PooledList<SteeringMember> s_members;

// The grid under a point that the member may head for, else null. `ownGrid` is the one under him.
const NavData* FindGridOfValidPoint(const SteeringMember& member, const NavData* ownGrid, const Vec3& point)
{
    constexpr float LeastDistance = 0.5f;
    constexpr float SightHeight = 0.25f;
    const SteeringOwner& owner = *member.m_pOwner;
    if (!ownGrid || Distance(point, member.GetPosition()) < LeastDistance)
        return nullptr;
    const NavData* const grid = NavMgr::FindNavDataAt(owner.m_cell, point, GroundTolerance);
    const bool clear = grid && !NavGridSegmentBlocked(member.GetPosition(), point, SightHeight, ownGrid) &&
                       !NavGridSegmentBlocked(point, owner.m_goal, SightHeight, grid);
    return clear ? grid : nullptr;
}

// A fan from one side through straight ahead.
void ComputePoints(SteeringMember& member, const NavData* ownGrid)
{
    const SteeringOwner& owner = *member.m_pOwner;
    const Vec3 side = WorldUp.Cross(owner.m_desiredDirection);
    if (side.IsZero())
        return;
    const Vec3 spoke = side.Normalized() * owner.m_radius;
    member.m_pointCount = member.m_invalidCount = 0;
    for (int i = 0; i < FanSize; ++i)
    {
        Vec3 point =
            member.GetPosition() + RotateAboutVertical(spoke, -FanStepDegrees * DegreesToRadians * i);
        NavCell cell;
        const NavData* const grid = FindGridOfValidPoint(member, ownGrid, point);
        if (!grid || !grid->WorldToCell(point, &cell))
            continue;
        point.y = grid->GetCellHeight(cell);
        member.m_points[member.m_pointCount++] = { point, true, false };
    }
}

void CheckAgainstOthers(const SteeringMember& member, SteeringPoint& point)
{
    constexpr float CrowdedMargin = 1;
    for (const SteeringMember& other : s_members)
    {
        if (other.m_handle.m_id == member.m_handle.m_id ||
            other.m_handle.m_id == member.m_pOwner->m_ignored.m_id)
            continue;
        const float squared = (other.GetPosition() - point.m_position).LengthSquared();
        const float radius = other.m_pOwner->m_radius;
        if (squared <= radius * radius)
        {
            point.m_valid = false;
            return;
        }
        point.m_crowded |= squared <= (radius + CrowdedMargin) * (radius + CrowdedMargin);
    }
}

void Evaluate(SteeringMember& member, const NavData* ownGrid)
{
    SteeringPoint& chosen = member.m_chosen;
    if (chosen.m_valid)
        CheckAgainstOthers(member, chosen);
    if (chosen.m_valid && !FindGridOfValidPoint(member, ownGrid, chosen.m_position))
        chosen.m_valid = false;
    for (SteeringPoint& point : member.GetPoints())
        if (point.m_valid)
        {
            CheckAgainstOthers(member, point);
            member.m_invalidCount += !point.m_valid;
        }
}

bool GetDirectionTo(const SteeringMember& member, const SteeringPoint& point, Vec3* out)
{
    *out = point.m_position - member.GetPosition();
    return point.m_valid && out->Normalize() > FLT_MIN;
}

// Once he has chosen a side he keeps to it, or he would waver in front of whoever is in his way.
void ImproveChosenPoint(SteeringMember& member)
{
    const Vec3& desired = member.m_pOwner->m_desiredDirection;
    const auto isOnTheLeft = [&](const Vec3& direction)
    { return direction.Dot(desired.Cross(WorldUp)) >= -FLT_MIN; };
    Vec3 chosenDirection;
    const bool hasChosen = GetDirectionTo(member, member.m_chosen, &chosenDirection);
    float best = hasChosen ? chosenDirection.Dot(desired) : -1;
    for (const SteeringPoint& point : member.GetPoints())
    {
        Vec3 direction;
        if (!GetDirectionTo(member, point, &direction) ||
            (hasChosen && isOnTheLeft(direction) != isOnTheLeft(chosenDirection)))
            continue;
        const float agreement = std::clamp(direction.Dot(desired), -1.0f, 1.0f);
        if (agreement > best)
        {
            best = agreement;
            member.m_chosen = point;
        }
    }
}

void Choose(SteeringMember& member)
{
    SteeringOwner& owner = *member.m_pOwner;
    owner.m_steeringDirection = owner.m_desiredDirection;
    owner.m_hasSteering = true;
    if (member.m_invalidCount == 0)
        return;
    ImproveChosenPoint(member);
    Vec3 direction;
    owner.m_hasSteering = GetDirectionTo(member, member.m_chosen, &direction);
    if (owner.m_hasSteering)
        owner.m_steeringDirection = direction;
}
}

void SteeringOwner::Init(void* owner, const Matrix44* transform, float radius)
{
    *this = { .m_pOwner = owner,
              .m_pTransform = transform,
              .m_desiredDirection = transform->GetRow(2),
              .m_radius = radius,
              .m_steeringDirection = transform->GetRow(2) };
}

void SteeringMgr::Init()
{
    s_members.Init("SteeringMgr:m_members", HEAP_MISSION, 8);
}

void SteeringMgr::Shutdown()
{
    s_members.Reset();
}

void SteeringMgr::AddMember(const GDBHandle* member, SteeringOwner* owner)
{
    s_members.PushBack({ .m_handle = *member, .m_pOwner = owner });
}

void SteeringMgr::RemoveMember(const GDBHandle* handle)
{
    for (SteeringMember& member : s_members)
        if (member.m_handle.m_id == handle->m_id)
            s_members.Remove(&member);
}

void SteeringMgr::Update(const GDBHandle* handle)
{
    for (SteeringMember& member : s_members)
    {
        if (member.m_handle.m_id != handle->m_id)
            continue;
        const NavData* const ownGrid =
            NavMgr::FindNavDataAt(member.m_pOwner->m_cell, member.GetPosition(), GroundTolerance);
        ComputePoints(member, ownGrid);
        Evaluate(member, ownGrid);
        Choose(member);
    }
}
