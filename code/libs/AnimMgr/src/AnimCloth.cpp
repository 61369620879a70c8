/*
 * Works out where a cloth's shapes stand and whether its indices suit a skeleton. Both frame
 * methods go through PlaceOnBone, which scales the shape's axes, sets its offset and then applies
 * bone and placement. They index the bone array unchecked, so Fits has to pass first.
 */
#include "AnimMgr/AnimCloth.h"

#include "AnimMgr/src/PoseMath.h"

#include <algorithm>
#include <numbers>

constexpr float RadiansPerDegree = std::numbers::pi_v<float> / 180;

static Matrix44 PlaceOnBone(Matrix44 axes, const AnimClothShape& shape, const Vec3& size,
                            const Matrix44* bones, const Matrix44& placement)
{
    axes.SetRow(0, axes.GetRow(0) * size.x);
    axes.SetRow(1, axes.GetRow(1) * size.y);
    axes.SetRow(2, axes.GetRow(2) * size.z);
    axes.SetTranslation(PoseMath::ToVec3(shape.m_offset));
    // Without a bone the shape keeps its own frame: neither bones nor placement are read.
    return shape.m_bone < 0 ? axes : axes * bones[shape.m_bone] * placement;
}

Matrix44 AnimClothShape::PlaneFrame(const Matrix44* bones, const Matrix44& placement) const
{
    const Vec3 angles = PoseMath::ToVec3(m_angles) * RadiansPerDegree;
    Matrix44 axes = MatrixIdentity;
    MatrixSetRotationXYZ(&axes, -angles.x, -angles.y, angles.z);
    // Only x and z are stretched, both by m_size.x; y keeps length 1.
    return PlaceOnBone(axes, *this, { m_size.x, 1, m_size.x }, bones, placement);
}

bool AnimClothShape::ScaledFrames(Matrix44* frame, Matrix44* inverse, const Matrix44* bones,
                                  const Matrix44& placement) const
{
    // About z first, then y, then x.
    const Vec3 angles = PoseMath::ToVec3(m_angles) * RadiansPerDegree;
    Matrix44 axes = MatrixIdentity;
    MatrixSetRotationXYZ(&axes, -angles.x, -angles.y, -angles.z);
    MatrixTranspose3x3(axes, &axes);
    *frame = PlaceOnBone(axes, *this, PoseMath::ToVec3(m_size), bones, placement);
    // A size of 0 flattens the frame and leaves it no inverse. The frame is written even when this
    // is false.
    return m_size.x * m_size.y * m_size.z != 0 && PoseMath::InvertAffine(inverse, *frame);
}

template<class T, class Test>
static bool AreAll(std::span<const T> records, Test test)
{
    // An empty list passes whatever its pointer; a count without data fails before anything is
    // read.
    return (records.empty() || records.data()) && std::ranges::all_of(records, test);
}

bool AnimCloth::Fits(int boneCount) const
{
    const auto isBone = [&](int bone) { return bone >= 0 && bone < boneCount; };
    const auto isParticle = [&](std::uint32_t index) { return index < m_particleCount; };
    const auto isDistance = [&](std::uint32_t index) { return index < m_distanceCount; };
    return boneCount > 0 && AreAll(GetParticles(), [&](const auto& p) { return isBone(p.m_bone); }) &&
           AreAll(GetDistances(), [&](const auto& d) { return isParticle(d.m_a) && isParticle(d.m_b); }) &&
           AreAll(GetAngles(), [&](const auto& a)
                  { return isParticle(a.m_a) && isParticle(a.m_centre) && isParticle(a.m_c); }) &&
           AreAll(GetLinks(),
                  [&](const auto& l) { return isParticle(l.m_parent) && isParticle(l.m_child); }) &&
           AreAll(GetShapes(),
                  [&](const AnimClothShape& shape)
                  {
                      // A shape may have -1 for no bone, while a particle needs a real one: of 20
                      // bones, 0 to 19.
                      return (shape.m_bone == -1 || isBone(shape.m_bone)) &&
                             AreAll(shape.GetParticles(), isParticle) && AreAll(shape.GetEdges(), isDistance);
                  });
}
