// One step of a cloth, in world space.
#include "AnimMgr/AnimClothInstance.h"
#include "AnimMgr/src/Cloth/Noise.h"
#include "AnimMgr/src/Poses/PoseMath.h"

#include <cmath>

using namespace PoseMath;

// The rows are normalised first because a scaled matrix does not give a proper rotation.
static Quat GetRotation(Matrix44 frame)
{
    for (int row = 0; row < 3; ++row)
        frame.SetRow(row, frame.GetRow(row).Normalized());
    Quat rotation;
    QuatFromMatrix(frame, &rotation);
    return rotation;
}

// The order counts: the forces must be turned before Integrate uses them, and the constraints come
// last so that they correct what the motion and the pull have done. A divisor of 0 switches the
// simulation off and also avoids the division below.
void AnimClothInstance::Simulate()
{
    if (m_pCloth->m_stepDivisor == 0)
        return;
    FollowReference();
    // The step has a fixed length, whatever time has passed: a divisor of 2 gives a sixtieth of a
    // second.
    Integrate(0.033333335f / m_pCloth->m_stepDivisor);
    PullToBones();
    SolveConstraints();
}

// Measures the root's motion since the last step, so it must run exactly once per step. With
// m_forceInertia at 1 or more, gravity and wind keep their world directions; below that they turn
// partly with the root, and at 0 fully.
void AnimClothInstance::FollowReference()
{
    m_previousReferenceFrame = m_referenceFrame;
    UpdateReferenceFrame();
    const float forceInertia = m_pCloth->m_forceInertia;
    const Quat turn = forceInertia < 1
                          ? PoseQuatBlend(GetRotation(m_referenceFrame), QuatIdentity, forceInertia)
                          : QuatIdentity;
    m_worldGravity = Rotate(turn, ToVec3(m_pCloth->m_gravity));
    m_worldWind = Rotate(turn, ToVec3(m_pCloth->m_wind));
    if (m_pCloth->m_inertia < 1)
        CarryParticles();
}

// Both positions alike, so that being carried gives them no speed.
void AnimClothInstance::CarryParticles()
{
    Matrix44 fromPrevious;
    if (!InvertAffine(&fromPrevious, m_previousReferenceFrame))
        return;
    // The part of the root's motion handed to the cloth. With an inertia of 0.25 the share is
    // 0.75, so a root that moves 4 units without turning carries the particles 3, and they trail
    // by the rest.
    const float share = 1 - m_pCloth->m_inertia;
    const Vec3 pivot = m_previousReferenceFrame.GetTranslation();
    Matrix44 carry;
    MatrixFromQuatPos(&carry,
                      PoseQuatBlend(QuatIdentity, GetRotation(fromPrevious * m_referenceFrame), share),
                      Lerp(pivot, m_referenceFrame.GetTranslation(), share));
    for (AnimClothParticleInstance& particle : std::span(m_pParticles, m_pCloth->m_particleCount))
    {
        // The pivot is subtracted so that the turn is about the root's old position; the matrix's
        // translation then puts back the pivot, moved by the share.
        particle.m_position = carry.TransformPoint(particle.m_position - pivot);
        particle.m_previousPosition = carry.TransformPoint(particle.m_previousPosition - pivot);
    }
}

// Verlet's method: the speed is the step from the previous position.
void AnimClothInstance::Integrate(float seconds)
{
    for (std::uint32_t i = 0; i < m_pCloth->m_particleCount; ++i)
    {
        AnimClothParticleInstance& particle = m_pParticles[i];
        if (IsPinned(i))
        {
            // Pinned particles follow their bones exactly and hold no speed.
            particle.m_position = particle.m_previousPosition = GetAnimatedPosition(i);
            continue;
        }
        // The speed is a distance per step, not per second, so only the acceleration is multiplied
        // by the time squared. At 1.0 after 0.9, a retention of 0.9 moves the particle on by 0.09
        // before forces. WindForce also reads the previous position, so it must be called before
        // that is overwritten.
        const Vec3 step =
            (particle.m_position - particle.m_previousPosition) * m_pCloth->m_velocityRetention +
            (m_worldGravity + WindForce(i)) * (seconds * seconds);
        particle.m_previousPosition = particle.m_position;
        particle.m_position += step;
    }
}

// Combines a direction, from the wind and local turbulence, with a strength from noise that drifts
// over time. Zero octaves give no wind at all.
Vec3 AnimClothInstance::WindForce(int index) const
{
    constexpr float TurbulenceDensity = 100;
    constexpr float LeastWindSquared = 0.000797f;
    constexpr float LeastMotion = 1e-6f;
    const AnimCloth& cloth = *m_pCloth;
    const AnimClothParticleInstance& particle = m_pParticles[index];

    const Vec3 turbulence = ImprovedNoiseVector(particle.m_position * TurbulenceDensity);
    const Vec4& scale = cloth.m_turbulenceScale;
    Vec3 direction =
        m_worldWind + Vec3{ turbulence.x * scale.x, turbulence.y * scale.y, turbulence.z * scale.z };
    // A very weak wind keeps its small length instead of being blown up to full strength, and a
    // zero one is not divided by its length.
    if (direction.LengthSquared() > LeastWindSquared)
        direction.Normalize();

    const Vec3 motion = particle.m_position - particle.m_previousPosition;
    const bool isStill = std::fabs(motion.x) < LeastMotion && std::fabs(motion.y) < LeastMotion &&
                         std::fabs(motion.z) < LeastMotion;
    // A particle at rest has no direction of motion, so the x axis stands in for it.
    const float facing = std::fabs(direction.Dot(isStill ? Vec3{ 1, 0, 0 } : motion.Normalized()));
    // m_windFacing blends between 1 and the facing value: at 0.5, a facing of 0.2 gives 0.6.
    const float amplitude = (cloth.m_windFacing * facing + 1 - cloth.m_windFacing) *
                            cloth.m_pParticles[index].m_windFactor * cloth.m_windStrength;

    // Dividing as a double keeps the precision of a large millisecond count until it has become
    // seconds.
    const float drift = static_cast<float>(m_time / 1000.0) * cloth.m_windSpeed;
    return direction * NoiseTurbulence(cloth.m_windOctaves, amplitude,
                                       particle.m_position + Vec3{ drift, drift, drift },
                                       cloth.m_windLacunarity, cloth.m_windGain);
}

// A weight of 0 leaves the particle free and 1 puts it on its bone. The previous position stays,
// so the pull turns into speed at the next step.
void AnimClothInstance::PullToBones()
{
    for (std::uint32_t i = 0; i < m_pCloth->m_particleCount; ++i)
        if (!IsPinned(i))
            m_pParticles[i].m_position =
                Lerp(m_pParticles[i].m_position, GetAnimatedPosition(i), m_pCloth->m_pParticles[i].m_weight);
}

// Each constraint works on positions already moved by those before it, so one pass can undo part
// of another and repeating brings them closer together. Collisions run last so that the other
// constraints cannot push particles back into a shape within the step.
void AnimClothInstance::SolveConstraints()
{
    for (std::uint32_t pass = 0; pass < m_pCloth->m_distanceIterations; ++pass)
        for (const AnimClothDistance& constraint : m_pCloth->GetDistances())
            SolveDistance(constraint);
    for (std::uint32_t pass = 0; pass < m_pCloth->m_angleIterations; ++pass)
        for (const AnimClothAngle& constraint : m_pCloth->GetAngles())
            SolveAngle(constraint);
    for (std::uint32_t pass = 0; pass < m_pCloth->m_collisionIterations; ++pass)
        Collide();
}

void AnimClothInstance::SolveDistance(const AnimClothDistance& constraint)
{
    Vec3& a = m_pParticles[constraint.m_a].m_position;
    Vec3& b = m_pParticles[constraint.m_b].m_position;
    const float length = (b - a).Length();
    const bool tooLong = length > constraint.m_maxLength;
    // Any length from the least to the greatest is left alone. Particles at the same point give no
    // direction to part them in.
    if (length == 0 || !(tooLong || length < constraint.m_minLength))
        return;
    // Points from a to b when the link is too long and the other way when it is too short, so the
    // same two lines below handle both cases.
    const Vec3 excess =
        (b - a) * ((length - (tooLong ? constraint.m_maxLength : constraint.m_minLength)) / length);

    const bool aIsPinned = IsPinned(constraint.m_a);
    const bool bIsPinned = IsPinned(constraint.m_b);
    // Nothing can move when both ends are pinned. A split above 4 switches the constraint off, but
    // only while both ends are free.
    if (aIsPinned == bIsPinned && (aIsPinned || constraint.m_split > 4))
        return;
    // One pinned end leaves the whole correction to the other. Otherwise m_split counts quarters
    // for a: with a split of 1, a length of 3 and a greatest length of 2, a moves 0.25 and b 0.75.
    const float shareOfA = aIsPinned ? 0 : bIsPinned ? 1 : constraint.m_split / 4.0f;
    a += excess * shareOfA;
    b -= excess * (1 - shareOfA);
}

// Limits how far the segment from centre to c may bend from the line of a to centre, by moving c
// alone.
void AnimClothInstance::SolveAngle(const AnimClothAngle& constraint)
{
    const Vec3 centre = m_pParticles[constraint.m_centre].m_position;
    Vec3& end = m_pParticles[constraint.m_c].m_position;
    Vec3 before = centre - m_pParticles[constraint.m_a].m_position;
    Vec3 after = end - centre;
    const float length = after.Normalize();
    if (before.Normalize() == 0 || length == 0)
        return;
    if (const float cosine = after.Dot(before); cosine < constraint.m_cosLimit)
    {
        // The part of the segment at right angles to the one before it, which keeps the bend in
        // its own plane. With limits of cosine 0.5 and sine 0.866, a segment of length 2 along y
        // after one along x ends at about (1, 1.73, 0) from the centre, its length unchanged.
        const Vec3 aside = (after - before * cosine).Normalized();
        end = centre + (aside * constraint.m_sinLimit + before * constraint.m_cosLimit) * length;
    }
}

void AnimClothInstance::Collide()
{
    for (int index = 0; const AnimClothShape& shape : m_pCloth->GetShapes())
    {
        if (shape.m_type == CLOTH_SHAPE_PLANE)
            CollidePlane(shape, index);
        else if (shape.m_type == CLOTH_SHAPE_ELLIPSOID || shape.m_type == CLOTH_SHAPE_CYLINDER)
            CollideRound(shape, index);
        // Counts shapes of other types too, because m_contact stores the place in the list.
        ++index;
    }
}

void AnimClothInstance::CollidePlane(const AnimClothShape& shape, int shapeIndex)
{
    const Matrix44 frame = shape.PlaneFrame(m_pPose->GetWorldMatrices());
    const Vec3 normal = frame.GetRow(1).Normalized();
    const auto pushOut = [&](Vec3* point)
    {
        // Negative below the plane; subtracting the normal times this height lifts the point
        // exactly onto the surface.
        const float height = (*point - frame.GetTranslation()).Dot(normal);
        if (height < 0)
            *point -= normal * height;
        return height < 0;
    };
    for (const int index : shape.GetParticles())
    {
        AnimClothParticleInstance& particle = m_pParticles[index];
        const bool touches = pushOut(&particle.m_position);
        // Friction needs m_contact to name this shape already, so a first touch is only pushed
        // out. A friction of 0.25 keeps three quarters of the movement and 1 keeps none.
        if (touches && particle.m_contact == shapeIndex && shape.m_friction > 0)
        {
            particle.m_position =
                Lerp(particle.m_previousPosition, particle.m_position, 1 - shape.m_friction);
            // The blend with the previous position can lie below the plane again, so it is pushed
            // out a second time.
            pushOut(&particle.m_position);
        }
        particle.m_contact = touches ? shapeIndex : -1;
    }
}

// In the shape's own space it is a ball of radius 1, or a tube of that radius and length 1.
void AnimClothInstance::CollideRound(const AnimClothShape& shape, int shapeIndex)
{
    Matrix44 toWorld, toShape;
    // A shape with a zero size has no inverse and is passed over.
    if (!shape.ScaledFrames(&toWorld, &toShape, m_pPose->GetWorldMatrices()))
        return;
    const bool isTube = shape.m_type == CLOTH_SHAPE_CYLINDER;
    // Drops x for a tube, so particles leave through its wall and not through its ends.
    const auto getRadial = [&](const Vec3& point) { return isTube ? Vec3{ 0, point.y, point.z } : point; };
    const auto isInside = [&](const Vec3& point)
    { return getRadial(point).LengthSquared() < 1 && (!isTube || std::fabs(point.x) < 0.5f); };
    const auto getWayOut = [&](const Vec3& point)
    {
        const Vec3 radial = getRadial(point);
        // For a tube, (0.2, 0.6, 0) has a radial length of 0.6 and gets (0, 0.4, 0). A point right
        // on the axis or centre has no direction and stays.
        return radial.IsZero() ? radial : radial.Normalized() - radial;
    };

    for (const int index : shape.GetParticles())
    {
        AnimClothParticleInstance& particle = m_pParticles[index];
        Vec3 point = toShape.TransformPoint(particle.m_position);
        const bool touches = isInside(point);
        if (touches && particle.m_contact == shapeIndex && shape.m_friction > 0)
            point = Lerp(toShape.TransformPoint(particle.m_previousPosition), point, 1 - shape.m_friction);
        if (touches)
            particle.m_position = toWorld.TransformPoint(point + getWayOut(point));
        particle.m_contact = touches ? shapeIndex : -1;
    }

    // Catches an edge that passes through the shape while both ends are outside. It runs after the
    // particles, so it sees their corrected positions.
    for (const int index : shape.GetEdges())
    {
        const AnimClothDistance& edge = m_pCloth->m_pDistanceConstraints[index];
        const Vec3 a = toShape.TransformPoint(m_pParticles[edge.m_a].m_position);
        const Vec3 b = toShape.TransformPoint(m_pParticles[edge.m_b].m_position);
        const Vec3 along = (b - a).Normalized();
        // The point of the edge's line closest to the shape's centre.
        const Vec3 nearest = a - along * along.Dot(a);
        // The product is negative only when that point lies strictly between the two ends.
        if (!isInside(nearest) || (nearest - a).Dot(nearest - b) >= 0)
            continue;
        // Both free ends get the full displacement, which moves the edge without turning it. It is
        // a direction, so the shape's translation must not be added.
        for (const int end : { edge.m_a, edge.m_b })
            if (!IsPinned(end))
                m_pParticles[end].m_position += toWorld.TransformDirection(getWayOut(nearest));
    }
}
