/*
 * Moves rigid bodies through time and keeps up to date what follows from their shape, mass and
 * place. A new shape or scale flows into the local inertia and the bounding radius, and
 * UpdateDerived turns position, orientation and local inertia into the world matrices. Integrate
 * uses up the gathered force and torque, while impulses change the velocities at once.
 * UpdateSleepState judges by a running average of the motion whether a body stays awake.
 */
#include "Physics/RigidBody.h"

#include "Physics/Intersect.h"
#include "Physics/src/Bodies/Rotation.h"
#include "Physics/src/Contacts/ContactList.h"
#include "Physics/src/World/PhysObjects.h"

#include <algorithm>

namespace
{
constexpr Drag DefaultLinearDrag = { 0.075f, 0.0075f };
constexpr Drag DefaultAngularDrag = { 0.1f, 0.05f };
constexpr float SleepMotion = 0.025f;
constexpr float WakingMotion = 0.05f; // so that a body stays awake for a few steps

// It may stop a body, but never turn it round.
Vec3 GetDeceleration(const Drag& drag, const Vec3& velocity, float seconds)
{
    // At 10 m/s the default linear drag gives 0.0075 * 10 + 0.075 = 0.15 per second, so 1.5 m/s².
    // At the cap of 1 / seconds, one step takes away exactly the whole velocity.
    const float speed = velocity.Length();
    return velocity * -std::min(drag.m_square * speed + drag.m_linear, 1 / seconds);
}

int CountDimensions(PrimShape shape)
{
    return shape == PRIM_SPHERE ? 1 : shape == PRIM_CYLINDER ? 2 : shape == PRIM_BOX ? 3 : 0;
}
}

Vec3 GetHalfExtents(PrimShape shape, const float* d)
{
    if (shape == PRIM_SPHERE)
        return { d[0], d[0], d[0] };
    // The cylinder's axis is z, and its second dimension is half its length.
    if (shape == PRIM_CYLINDER)
        return { d[0], d[0], d[1] };
    return shape == PRIM_BOX ? Vec3{ d[0], d[1], d[2] } : Vec3{};
}

// The distance from the centre to the farthest corner or rim: a cylinder of radius 3 and half
// length 4 gives 5. For a sphere it is the radius.
float GetBoundingRadius(PrimShape shape, const float* dimensions)
{
    Vec3 reach = {};
    for (int i = 0; i < CountDimensions(shape); ++i)
        reach[i] = dimensions[i];
    return reach.Length();
}

Box GetShapeBox(PrimShape shape, const float* dimensions, const Matrix44& transform)
{
    Box box = { {}, GetHalfExtents(shape, dimensions) };
    // Turning a sphere does not change its box, so only the position counts.
    if (shape == PRIM_SPHERE)
        return { transform.GetTranslation(), box.m_half };
    Intersect::TransformAABB(transform, box, &box);
    return box;
}

void RigidBody::Reset()
{
    constexpr float UnitBox[] = { 1, 1, 1 };
    *this = {};
    m_orientation = QuatIdentity;
    m_scale = { 1, 1, 1 };
    // Has to be set before SetShape, which divides by it to get the inertia.
    m_inverseMass = 1;
    m_restitution = DefaultRestitution;
    m_material = -1;
    m_linearDrag = DefaultLinearDrag;
    m_angularDrag = DefaultAngularDrag;
    SetShape(PRIM_BOX, UnitBox);
    UpdateDerived();
    // The clearing above left the body asleep, so this counts as a change and also sets the motion
    // average.
    SetAwake(true);
}

void RigidBody::InitSimulation()
{
    // Comes first, because Reset clears m_pContacts. For the same reason, a body in the simulation
    // would lose its entry by a bare Reset.
    Reset();
    m_pContacts = ContactList::AddBody(this);
}

void RigidBody::TermSimulation()
{
    ContactList::RemoveBodyContacts(this);
    ContactList::RemoveBody(std::exchange(m_pContacts, nullptr));
}

// The new dimensions count as unscaled, and the current m_scale is not applied to them. Call
// SetScale afterwards for a scaled shape.
void RigidBody::SetShape(PrimShape shape, const float* dimensions)
{
    m_shape = shape;
    std::copy_n(dimensions, CountDimensions(shape), m_dimensions);
    std::ranges::copy(m_dimensions, m_unscaledDimensions);
    ComputeInertia();
    ComputeBoundingRadius();
}

void RigidBody::SetScale(const Vec3& scale)
{
    m_scale = scale;
    const Vec3 size = scale.Abs();
    // A cylinder's second dimension lies along z. A scale of (2, 3, 4) turns radius 1 and half
    // length 1 into 2 and 4, while a sphere follows x alone.
    const Vec3 factors = { size.x, m_shape == PRIM_CYLINDER ? size.z : size.y, size.z };
    for (int i = 0; i < 3; ++i)
        m_dimensions[i] = m_unscaledDimensions[i] * factors[i];
    ComputeInertia();
    ComputeBoundingRadius();
    // Unlike the dimensions, which start from the unscaled ones, the position is multiplied again
    // by each call. A negative scale mirrors it but leaves the sizes positive.
    m_position = m_position.Scaled(scale);
    UpdateDerived();
}

void RigidBody::SetOrientation(const Quat& orientation)
{
    m_orientation = orientation;
    UpdateDerived();
}

Matrix33 RigidBody::GetLocalInertia() const
{
    const float mass = 1 / m_inverseMass;
    if (m_shape == PRIM_SPHERE)
        return Intersect::InertiaSphere(m_dimensions[0], mass);
    if (m_shape == PRIM_CYLINDER)
        return Intersect::InertiaCylinder(m_dimensions[0], m_dimensions[1], mass);
    return m_shape == PRIM_BOX ? Intersect::InertiaBox(GetHalfExtents(m_shape, m_dimensions), mass)
                               : Matrix33Identity;
}

float RigidBody::GetVolume() const
{
    const auto [x, y, z] = GetHalfExtents(m_shape, m_dimensions);
    // The dimensions are halves, hence 8 for a box and 2 * Pi for a cylinder. The sphere's factor
    // is 4/3 of Pi.
    return x * y * z * (m_shape == PRIM_SPHERE ? 4.18879f : m_shape == PRIM_CYLINDER ? 2 * Pi : 8);
}

void RigidBody::ComputeInertia()
{
    m_localInverseInertia = GetLocalInertia().Inverse();
}

void RigidBody::ComputeBoundingRadius()
{
    // Other shapes keep the radius they have, as a compound does with the one from
    // ComputeMassProperties.
    if (CountDimensions(m_shape) > 0)
        m_boundingRadius = GetBoundingRadius(m_shape, m_dimensions);
}

// The world matrix comes first, since the other two are made from it. It holds no scale, as the
// orthonormal inverse requires; the scale is in the dimensions.
void RigidBody::UpdateDerived()
{
    MatrixFromQuatPos(&m_worldMatrix, m_orientation, m_position);
    MatrixInvertOrthonormal(&m_inverseWorldMatrix, m_worldMatrix);
    m_inverseInertia = m_localInverseInertia.Rotated(Matrix33::AxesOf(m_worldMatrix));
}

void RigidBody::Integrate(float seconds)
{
    if (m_awake)
    {
        m_acceleration =
            m_force * m_inverseMass + GetDeceleration(m_linearDrag, m_velocity, seconds) + m_gravity;
        // The velocity is advanced before the position, so the move already uses the new velocity.
        // This keeps springy motion steadier than the other order.
        m_velocity += m_acceleration * seconds;
        m_position += m_velocity * seconds;

        m_angularVelocity += (m_inverseInertia.Transform(m_torque) +
                              GetDeceleration(m_angularDrag, m_angularVelocity, seconds)) *
                             seconds;
        m_orientation = TurnBy(m_orientation, m_angularVelocity * seconds);

        // A changed drag holds for one step awake. A sleeping body keeps it until then, but loses
        // its force and torque below in any case.
        m_linearDrag = DefaultLinearDrag;
        m_angularDrag = DefaultAngularDrag;
    }
    m_force = m_torque = {};
    UpdateDerived();
}

float RigidBody::UpdateSleepState()
{
    constexpr float SpinWeight = 0.4f;
    constexpr float NewShare = 0.25f;
    const float motion = m_velocity.LengthSquared() + SpinWeight * m_angularVelocity.LengthSquared();
    // A body at rest that was just woken goes from 0.05 to 0.0375, 0.0281 and 0.0211, so it falls
    // asleep at the third update.
    m_motionAverage = NewShare * motion + (1 - NewShare) * m_motionAverage;
    SetAwake(m_motionAverage >= SleepMotion);
    return m_motionAverage;
}

void RigidBody::SetAwake(bool awake)
{
    // A body that is already awake keeps its average here. Wake sets it anew in any case.
    if (std::exchange(m_awake, awake) == awake)
        return;
    if (awake)
        m_motionAverage = WakingMotion;
    else
        m_acceleration = m_velocity = m_angularVelocity = {};
}

void RigidBody::Wake()
{
    m_awake = true;
    m_motionAverage = WakingMotion;
}

// The velocities change even while the body sleeps; UpdateSleepState then sees the motion and may
// wake it. Neither m_awake nor m_immovable is looked at here, so callers must check.
void RigidBody::ApplyImpulse(const Vec3& impulse, const Vec3& point, Vec3* linearChange, Vec3* angularChange)
{
    Vec3 linear;
    Vec3 angular;
    GetImpulseResponse(impulse, point, &linear, &angular);
    m_velocity += linear;
    m_angularVelocity += angular;
    if (linearChange)
        *linearChange = linear;
    if (angularChange)
        *angularChange = angular;
}

// Changes nothing in the body, so a push can be tried out first. The turn comes from the lever arm
// crossed with the impulse, so a push through the centre of mass gives none.
void RigidBody::GetImpulseResponse(const Vec3& impulse, const Vec3& point, Vec3* linearChange,
                                   Vec3* angularChange) const
{
    *linearChange = impulse * m_inverseMass;
    *angularChange = m_inverseInertia.Transform((point - m_position).Cross(impulse));
}
