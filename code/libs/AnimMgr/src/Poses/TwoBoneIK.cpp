/*
 * Bends a chain of three joints so that the end joint reaches for a target. The bone lengths and
 * the distance tell where the middle joint should lie; one turn about the root brings it there,
 * and a second about the middle joint aims the end at the target.
 */
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/src/Poses/PoseMath.h"

#include <algorithm>
#include <cfloat>

void AnimOutput::SolveTwoBoneIK(int rootBone, int middleBone, int endBone, const Vec3& target,
                                const Vec3& hinge)
{
    if (!HasBone(rootBone) || !HasBone(middleBone) || !HasBone(endBone))
        return;
    const auto getJoint = [this](int bone) { return GetWorldMatrices()[bone].GetTranslation(); };
    const Vec3 root = getJoint(rootBone);
    const Vec3 upper = getJoint(middleBone) - root;
    Vec3 towards = target - root;
    const float distance = towards.Normalize();
    if (!(distance > FLT_EPSILON))
        return;

    // The side to which the middle joint gives way.
    Vec3 across = hinge.IsZero() ? upper : hinge;
    across -= towards * across.Dot(towards);
    across = across.Length() < FLT_EPSILON ? Vec3{ 0, 1, 0 } : across.Normalized();
    const Vec3 side = hinge.IsZero() ? across : across.Cross(towards);

    // The law of cosines.
    const float upperSquared = upper.LengthSquared();
    const float lowerSquared = (getJoint(endBone) - getJoint(middleBone)).LengthSquared();
    // With bones of 5 and 5 and a target 8 away, along is (64 + 25 - 25) / 16 = 4 and the joint
    // stands 3 to the side. At 12 away, 6 is cut to 5: a straight limb that falls short.
    const float along = std::clamp((distance * distance + upperSquared - lowerSquared) / (2 * distance), 0.0f,
                                   SqrtF(upperSquared));
    const Vec3 wantedUpper = towards * along + side * SqrtF(std::max(0.0f, upperSquared - along * along));

    Matrix44 turn;
    if (PoseMath::GetTurn(&turn, upper, wantedUpper))
        TransformSubtree(rootBone, root, turn);
    // Read anew, since the first turn may have moved the joints.
    const Vec3 middle = getJoint(middleBone);
    if (PoseMath::GetTurn(&turn, getJoint(endBone) - middle, target - (root + wantedUpper)))
        TransformSubtree(middleBone, middle, turn);
}
