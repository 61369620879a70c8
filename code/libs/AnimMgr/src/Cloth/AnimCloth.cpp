/*
 * Places a cloth's collision shapes in the world and checks cloth data before it is used.
 * PlaneFrame and ScaledFrames build a shape's matrix from its angles, size and offset through
 * PlaceOnBone. IsWhole checks the counts and arrays, and Fits then checks that the indices stay
 * within those arrays and a skeleton's bones. Fits walks the arrays, so it relies on IsWhole
 * having passed.
 */
#include "AnimMgr/AnimCloth.h"

#include "AnimMgr/src/Poses/PoseMath.h"
#include "AnimMgr/src/Resources/PackReferences.h"

#include <algorithm>

// Scales each axis before the bone is applied, so the size is measured along the shape's own axes.
// A negative bone means none: the shape then stays where its offset puts it, and the placement is
// not applied either.
static Matrix44 PlaceOnBone(Matrix44 axes, const AnimClothShape& shape, const Vec3& size,
                            const Matrix44* bones, const Matrix44& placement)
{
    axes.SetRow(0, axes.GetRow(0) * size.x);
    axes.SetRow(1, axes.GetRow(1) * size.y);
    axes.SetRow(2, axes.GetRow(2) * size.z);
    axes.SetTranslation(ToVec3(shape.m_offset));
    return shape.m_bone < 0 ? axes : axes * bones[shape.m_bone] * placement;
}

Matrix44 AnimClothShape::PlaneFrame(const Matrix44* bones, const Matrix44& placement) const
{
    const Vec3 angles = ToVec3(m_angles) * DegreesToRadians;
    Matrix44 axes = MatrixIdentity;
    MatrixSetRotationXYZ(&axes, -angles.x, -angles.y, angles.z);
    // A plane has one size, used for both directions across it; the normal, row 1, keeps a factor
    // of 1.
    return PlaceOnBone(axes, *this, { m_size.x, 1, m_size.x }, bones, placement);
}

// Gives the matrix from the shape's unit space to the world, and its inverse. A false result means
// that the inverse must not be used, though the frame has been written.
bool AnimClothShape::ScaledFrames(Matrix44* frame, Matrix44* inverse, const Matrix44* bones,
                                  const Matrix44& placement) const
{
    // About z first, then y, then x.
    const Vec3 angles = ToVec3(m_angles) * DegreesToRadians;
    Matrix44 axes = MatrixIdentity;
    MatrixSetRotationXYZ(&axes, -angles.x, -angles.y, -angles.z);
    MatrixTranspose3x3(axes, &axes);
    *frame = PlaceOnBone(axes, *this, ToVec3(m_size), bones, placement);
    // A size of zero flattens the shape, which leaves no way back into its space.
    return m_size.x * m_size.y * m_size.z != 0 && PoseMath::InvertAffine(inverse, *frame);
}

bool AnimCloth::IsWhole() const
{
    using PackReferences::IsArray;
    constexpr std::uint32_t MostPasses = 1000; // a few are usual; a damaged count would stop the game
    const auto hasLists = [](const AnimClothShape& shape)
    {
        return IsArray(shape.m_pParticleIndices, shape.m_particleCount) &&
               IsArray(shape.m_pEdges, shape.m_edgeCount);
    };
    // The order matters: the shapes are walked for their own lists only after the shape array
    // itself has passed.
    return std::max({ m_distanceIterations, m_angleIterations, m_collisionIterations, m_windOctaves }) <=
               MostPasses &&
           IsArray(m_pParticles, m_particleCount) && IsArray(m_pDistanceConstraints, m_distanceCount) &&
           IsArray(m_pAngleConstraints, m_angleCount) && IsArray(m_pLinks, m_linkCount) &&
           IsArray(m_pShapes, m_shapeCount) && std::ranges::all_of(GetShapes(), hasLists);
}

// At least one bone is required because the reference frame is read from bone 0.
bool AnimCloth::Fits(int boneCount) const
{
    using std::ranges::all_of;
    const auto isBone = [&](int bone) { return bone >= 0 && bone < boneCount; };
    // Taking the index as unsigned rejects negative ones too: -1 becomes 4294967295, which is
    // never below the count.
    const auto isParticle = [&](std::uint32_t index) { return index < m_particleCount; };
    const auto isDistance = [&](std::uint32_t index) { return index < m_distanceCount; };
    return boneCount > 0 && all_of(GetParticles(), [&](const auto& p) { return isBone(p.m_bone); }) &&
           all_of(GetDistances(), [&](const auto& d) { return isParticle(d.m_a) && isParticle(d.m_b); }) &&
           all_of(GetAngles(), [&](const auto& a)
                  { return isParticle(a.m_a) && isParticle(a.m_centre) && isParticle(a.m_c); }) &&
           all_of(GetLinks(),
                  [&](const auto& l) { return isParticle(l.m_parent) && isParticle(l.m_child); }) &&
           all_of(GetShapes(),
                  [&](const AnimClothShape& shape)
                  {
                      // A shape may go without a bone, but only as -1. Its edges index the
                      // distance constraints, not the particles.
                      return (shape.m_bone == -1 || isBone(shape.m_bone)) &&
                             all_of(shape.GetParticles(), isParticle) && all_of(shape.GetEdges(), isDistance);
                  });
}
