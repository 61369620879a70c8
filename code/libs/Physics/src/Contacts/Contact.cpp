#include "Physics/Contact.h"

#include "Physics/RigidBody.h"

#include <algorithm>
#include <cmath>

// A kept contact falls behind a cylinder that rolls. Propped up from there, it would tip forward for ever and
// gather speed on level ground: so the push goes through its axis, as any on a round surface does.
static Vec3 KeepUnderAxis(const Vec3& point, const ContactSide& side, const Vec3& normal)
{
    constexpr float OnItsSide = 0.75f; // the square of the sine between axis and normal
    const RigidBody* const body = side.m_pPart ? side.m_pPart : side.m_pBody;
    if (!body || body->m_shape != PRIM_CYLINDER)
        return point;
    const Vec3 rolling = body->m_worldMatrix.GetRow(2).Cross(normal);
    const float square = rolling.LengthSquared();
    return square > OnItsSide ? point - rolling * (rolling.Dot(point - body->m_position) / square) : point;
}

void Contact::Update(float seconds)
{
    for (ContactSide& side : m_sides)
        if (side.m_pBody)
            side.m_point = side.m_pBody->m_worldMatrix.TransformPoint(side.m_localPoint);
    UpdatePenetration();
    Vec3 middle = (m_sides[A].m_point + m_sides[B].m_point) * 0.5f;
    for (const ContactSide& side : m_sides)
        middle = KeepUnderAxis(middle, side, GetNormal());
    for (ContactSide& side : m_sides)
        if (side.m_pBody)
            side.m_lever = middle - side.m_pBody->m_position;
    UpdateVelocity(seconds);
}

void Contact::UpdateVelocity(float seconds)
{
    const auto getVelocity = [](const ContactSide& side)
    {
        const RigidBody* const body = side.m_pBody;
        return body ? body->m_angularVelocity.Cross(side.m_lever) + body->m_velocity : Vec3{};
    };
    m_velocity = m_basis.Project(getVelocity(m_sides[A]) - getVelocity(m_sides[B]));

    // A kept contact that has opened lets its gap close, or bodies would come to rest in the air.
    constexpr float Touching = 0.005f;
    m_resolve.m_freeSpeed = std::max(-m_resolve.m_penetration - Touching, 0.0f) / seconds;

    Vec3 acceleration = m_sides[A].m_pBody->m_acceleration;
    if (m_sides[B].m_pBody)
        acceleration -= m_sides[B].m_pBody->m_acceleration;
    m_resolve.m_gainedSpeed = acceleration.Dot(GetNormal()) * seconds;
    UpdateDesiredVelocityChange();
}

bool Contact::IsSame(const Contact& other) const
{
    constexpr float MatchDistance = 0.01f;
    constexpr float MatchNormal = 0.999f;
    for (const int i : { A, B })
        if (m_sides[i].m_pBody != other.m_sides[i].m_pBody ||
            (m_sides[i].m_localPoint - other.m_sides[i].m_localPoint).LengthSquared() >
                MatchDistance * MatchDistance)
            return false;
    return GetNormal().Dot(other.GetNormal()) >= MatchNormal &&
           std::fabs(m_resolve.m_penetration - other.m_resolve.m_penetration) <= MatchDistance;
}
