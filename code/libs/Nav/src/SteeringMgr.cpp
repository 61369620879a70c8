/*
 * Turns a member's desired direction aside when another member stands in his way. Update lays a
 * fan of points around him, strikes out those too close to others, and takes the best remaining
 * one only if he is obstructed. The result goes into his SteeringOwner, whose direction, goal and
 * cell must be set before. All members share s_members, since each is checked against the
 * positions of the rest, and a chosen point lives on there from one update to the next.
 */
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

// m_valid starts true for a fan point and is only ever taken away, by another member standing too
// close or, for the chosen point, by blocked ground.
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
    // Points without ground are left out and leave no gap, so the first m_pointCount places are
    // the ones in use.
    int m_pointCount;
    bool m_isObstructed; // by another, on a way that is clear but for him
    // Kept between updates so that he can stay on his side. A new member starts with one that is
    // not valid.
    SteeringPoint m_chosen;

    Vec3 GetPosition() const { return m_pOwner->m_pTransform->GetTranslation(); }
    std::span<SteeringPoint> GetPoints() { return { m_points, m_points + m_pointCount }; }
};

PooledList<SteeringMember> s_members;

// The grid under a point; null also when the member is as good as there.
const NavData* FindGround(const SteeringMember& member, const Vec3& point)
{
    constexpr float LeastDistance = 0.5f;
    // Callers treat null as no ground, so a point closer than 0.5 is of no use to them. A member
    // with a radius of 0.4 thus gets no fan at all.
    return Distance(point, member.GetPosition()) < LeastDistance
               ? nullptr
               : NavMgr::FindNavDataAt(member.m_pOwner->m_cell, point, GroundTolerance);
}

// Whether the ground is free from the member to a point, and from there to his goal. Both walks together cost
// more than all else here, so it is asked only about a point on which something depends. `ownGrid` is the one
// under the member.
bool IsClear(const SteeringMember& member, const NavData* ownGrid, const Vec3& point)
{
    constexpr float SightHeight = 0.25f;
    const NavData* const grid = FindGround(member, point);
    return ownGrid && grid && !NavGridSegmentBlocked(member.GetPosition(), point, SightHeight, ownGrid) &&
           !NavGridSegmentBlocked(point, member.m_pOwner->m_goal, SightHeight, grid);
}

// A fan from one side through straight ahead.
void ComputePoints(SteeringMember& member)
{
    const SteeringOwner& owner = *member.m_pOwner;
    const Vec3 side = WorldUp.Cross(owner.m_desiredDirection);
    // A desired direction that is zero or vertical has no side to start the fan from.
    if (side.IsZero())
        return;
    const Vec3 spoke = side.Normalized() * owner.m_radius;
    member.m_pointCount = 0;
    for (int i = 0; i < FanSize; ++i)
    {
        Vec3 point =
            member.GetPosition() + RotateAboutVertical(spoke, -FanStepDegrees * DegreesToRadians * i);
        NavCell cell;
        const NavData* const grid = FindGround(member, point);
        if (!grid || !grid->WorldToCell(point, &cell))
            continue;
        // On the ground of its cell, because the sight checks measure their height from the point.
        point.y = grid->GetCellHeight(cell);
        member.m_points[member.m_pointCount++] = { point, true, false };
    }
}

// Who has come too near to another may still move away from him.
void CheckAgainstOthers(const SteeringMember& member, std::span<SteeringPoint> points)
{
    constexpr float CrowdedMargin = 1;
    for (const SteeringMember& other : s_members)
    {
        if (other.m_handle.m_id == member.m_handle.m_id ||
            other.m_handle.m_id == member.m_pOwner->m_ignored.m_id)
            continue;
        const Vec3 position = other.GetPosition();
        const float radius = other.m_pOwner->m_radius;
        // With a radius of 1 and a present distance of 0.6, only points within 0.6 of the other
        // are refused. One at 0.8 stays valid, though it lies inside his radius.
        const float nearest = std::min(radius, Distance(position, member.GetPosition()));
        for (SteeringPoint& point : points)
        {
            const float squared = (position - point.m_position).LengthSquared();
            if (squared <= nearest * nearest)
                point.m_valid = false;
            else
                point.m_crowded |= squared <= (radius + CrowdedMargin) * (radius + CrowdedMargin);
        }
    }
}

void Evaluate(SteeringMember& member, const NavData* ownGrid)
{
    SteeringPoint& chosen = member.m_chosen;
    // The choice of the last update is tested again, as others may have moved since. The others
    // come first, because a point they refuse needs no ground check.
    if (chosen.m_valid)
        CheckAgainstOthers(member, { &chosen, 1 });
    chosen.m_valid = chosen.m_valid && IsClear(member, ownGrid, chosen.m_position);

    CheckAgainstOthers(member, member.GetPoints());
    // Fan points start out valid, so one that is not was refused because of another member. If its
    // ground is clear, that member is the only obstacle; walls alone do not count.
    member.m_isObstructed =
        std::ranges::any_of(member.GetPoints(), [&](const SteeringPoint& point)
                            { return !point.m_valid && IsClear(member, ownGrid, point.m_position); });
}

// `*out` is written even when the result is false, so it may be used only after true. A point at
// his own position has no direction and gives false.
bool GetDirectionTo(const SteeringMember& member, const SteeringPoint& point, Vec3* out)
{
    *out = point.m_position - member.GetPosition();
    return point.m_valid && out->Normalize() > FLT_MIN;
}

// Once he has chosen a side he keeps to it, or he would waver in front of whoever is in his way.
void ImproveChosenPoint(SteeringMember& member, const NavData* ownGrid)
{
    const Vec3& desired = member.m_pOwner->m_desiredDirection;
    const auto isOnTheLeft = [&](const Vec3& direction)
    { return direction.Dot(desired.Cross(WorldUp)) >= -FLT_MIN; };
    Vec3 chosenDirection;
    const bool hasChosen = GetDirectionTo(member, member.m_chosen, &chosenDirection);
    // A point that is still valid must be beaten on its own side: at 60 degrees from the desired
    // direction it scores 0.5, and one at 30 degrees scores 0.87 and replaces it. Without one,
    // points on both sides compete from -1.
    float best = hasChosen ? chosenDirection.Dot(desired) : -1;
    for (const SteeringPoint& point : member.GetPoints())
    {
        Vec3 direction;
        if (!GetDirectionTo(member, point, &direction) ||
            (hasChosen && isOnTheLeft(direction) != isOnTheLeft(chosenDirection)))
            continue;
        const float agreement = std::clamp(direction.Dot(desired), -1.0f, 1.0f);
        // The ground check comes last, so it is made only for a point that would win.
        if (agreement > best && IsClear(member, ownGrid, point.m_position))
        {
            best = agreement;
            member.m_chosen = point;
        }
    }
}

void Choose(SteeringMember& member, const NavData* ownGrid)
{
    SteeringOwner& owner = *member.m_pOwner;
    // The desired direction holds unless he is obstructed. If he is and no point will do,
    // m_hasSteering turns false while the direction still shows the desired one, so callers must
    // look at the flag first.
    owner.m_steeringDirection = owner.m_desiredDirection;
    owner.m_hasSteering = true;
    if (!member.m_isObstructed)
        return;
    ImproveChosenPoint(member, ownGrid);
    Vec3 direction;
    owner.m_hasSteering = GetDirectionTo(member, member.m_chosen, &direction);
    if (owner.m_hasSteering)
        owner.m_steeringDirection = direction;
}
}

// The transform is read at once and again on later updates, so it must be valid now and outlive
// the owner.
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

// The handle is copied, but the owner is kept by pointer and must stay in place until
// RemoveMember.
void SteeringMgr::AddMember(const GDBHandle* member, SteeringOwner* owner)
{
    s_members.PushBack({ .m_handle = *member, .m_pOwner = owner });
}

void SteeringMgr::RemoveMember(const GDBHandle* handle)
{
    // The loop goes on after a removal, so it relies on PooledList allowing the current element to
    // be removed.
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
        // The order matters: Evaluate judges the points that ComputePoints has just laid out, and
        // Choose reads the flags that Evaluate sets.
        ComputePoints(member);
        Evaluate(member, ownGrid);
        Choose(member, ownGrid);
    }
}
