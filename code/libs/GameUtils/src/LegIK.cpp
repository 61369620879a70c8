/*
 * Fits animated legs to uneven ground. An update first probes the ground, under the root or under
 * the ankles, and moves the world matrix; only then does it bend the legs, because their targets
 * are converted through the matrix as moved. LegIK handles a pair of legs and can let the body's
 * height follow the feet, while UpdateNpc() takes any number of legs and sets the body on the
 * ground below its root. The last probed positions are kept, so that what has not moved is not
 * probed again.
 */
#include "GameUtils/LegIK.h"

#include "AnimMgr/AnimObj.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameGeometry.h"
#include "GameUtils/ProbeRay.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace
{
bool HasMoved(const Vec3& position, const Vec3& lastProbed)
{
    return Distance(position, lastProbed) >= 0.000797f;
}

Matrix44 GetBone(const LegIKLeg& leg, int bone)
{
    Matrix44 matrix;
    leg.m_pAnimObj->GetBoneMatrix(&matrix, bone);
    return matrix;
}

// In model space.
Vec3 GetJoint(const LegIKLeg& leg, int bone)
{
    return GetBone(leg, bone).GetTranslation();
}

Matrix44 GetWorldToPose(const Matrix44& world)
{
    Matrix44 inverse = MatrixIdentity;
    MatrixInverse(&inverse, GetPoseFrame(world));
    return inverse;
}

bool IsAnkleDown(const LegIKLeg& leg)
{
    return GetJoint(leg, leg.m_ankle).y < leg.m_alignHeight;
}

bool IsPlanted(const LegIKLeg& leg)
{
    // The toe counts too, so a foot that has raised its heel but still stands on its toes is
    // planted.
    return IsAnkleDown(leg) || GetJoint(leg, leg.m_toe).y < leg.m_toeHeight;
}

float GetReach(const LegIKLeg& leg)
{
    return Distance(GetJoint(leg, leg.m_hip), GetJoint(leg, leg.m_ankle));
}

// How much of the body leg B should carry.
float ChooseSupport(const LegIKLeg& a, const LegIKLeg& b)
{
    // The result is B's share, from 0 to 1. An ankle that is down makes its leg planted, so in
    // this branch at most one ankle is down, and its leg gets 0.9 of the weight.
    if (!IsPlanted(a) || !IsPlanted(b))
    {
        if (IsAnkleDown(b) || IsAnkleDown(a))
            return IsAnkleDown(b) ? 0.9f : 0.1f;
        // With both ankles up, the leg whose ankle has the smaller z in model space carries 0.8.
        return GetJoint(a, a.m_ankle).z > GetJoint(b, b.m_ankle).z ? 0.8f : 0.2f;
    }
    // A standing body rests on the lower foot, a crouching one on the higher.
    const Vec3 knee = GetJoint(b, b.m_knee);
    const float length = Distance(GetJoint(b, b.m_hip), knee) + Distance(knee, GetJoint(b, b.m_ankle));
    // B's reach tells standing from crouching: it stands while hip and ankle are at least half the
    // summed thigh and shin apart. The comparison turns into a weight of 1 or 0, here 1 if B's
    // foot is the lower.
    if (length / 2 <= GetReach(b))
        return a.m_target.y > b.m_target.y;
    // At equal heights the leg with the longer reach carries the body, and B does if the reaches
    // are equal too.
    return GetReach(a) > GetReach(b) ? b.m_target.y > a.m_target.y : b.m_target.y >= a.m_target.y;
}

void DrawGroundProbe(const Vec3& start, const Vec3& end, bool found, const Vec3& lastHit)
{
    constexpr Vec3 Half = { 0.05f, 0.05f, 0.05f };
    const std::uint32_t colour = found ? 0xFF00FF00 : 0xFFFF0000;
    GfxDebugDraw debug;
    debug->DrawBox(start, Half, colour);
    debug->DrawLine(start, end, colour);
    debug->DrawBox(lastHit, Half, 0xFF0000FF);
}
}

Matrix44 GetPoseFrame(const Matrix44& world)
{
    // Bones are carried into the world through this turned frame, not through the world matrix
    // itself. Ragdoll uses the same frame, so a change here moves its bodies as well.
    return TurnHalfRound(world);
}

void LegIK::Init(AnimObj* object, int hipB, int kneeB, int ankleB, int toeB, int hipA, int kneeA, int ankleA,
                 int toeA)
{
    const Skeleton* const skeleton = object ? object->GetSkeleton() : nullptr;
    // Distances grow with the skeleton: at a scale of 2 a foot target may lie up to 1 above or 3
    // below the root. Without an object or skeleton the scale is 1.
    const float size = skeleton ? skeleton->m_translationScale : 1;
    *this = { .m_maxRaise = 0.5f * size,
              .m_maxDrop = 1.5f * size,
              .m_rootProbeOffset = { 0, size, 0 },
              .m_footProbeOffset = { 0, 0.5f * size, 0 },
              .m_legA = { hipA, kneeA, ankleA, toeA, object },
              .m_legB = { hipB, kneeB, ankleB, toeB, object },
              .m_pAnimObj = object };
    m_legsEnabled = m_legA.HasBones() && m_legB.HasBones();
}

void LegIK::Update(int cell, Matrix44* world)
{
    // Has to come before SolveLeg(), which needs both the new targets and the moved world matrix.
    UpdateLegs(world, cell, !m_legsEnabled);
    if (!m_legsEnabled)
        return;
    SolveLeg(*world, m_legB);
    SolveLeg(*world, m_legA);
}

void LegIK::GetResult(Foot* footA, Foot* footB) const
{
    const auto getFoot = [](const LegIKLeg& leg) -> Foot {
        return { leg.m_lastAnkle, leg.m_lastToe, leg.m_target, leg.m_groundNormal, leg.m_footHeight };
    };
    *footA = getFoot(m_legA);
    *footB = getFoot(m_legB);
}

void LegIK::UpdateLegs(Matrix44* world, int cell, bool rootOnly)
{
    const bool probesFeet = !rootOnly && m_legsEnabled && m_legA.IsPosed() && m_legB.IsPosed();
    const bool followsFeet = probesFeet && m_enabled;
    // The root is probed only if the feet don't set the height; otherwise the two would pull the
    // body to different heights.
    if (!followsFeet && HasMoved(world->GetTranslation(), m_lastRootProbe))
    {
        // A negative length along the upward direction probes downwards. With an offset of 1 the
        // ray runs from 1 above the root to 3 below it.
        if (ProbeRayHit hit; ProbeRay(world->GetTranslation() + m_rootProbeOffset, WorldUp,
                                      -4 * m_rootProbeOffset.y, cell, &hit))
            world->SetTranslation(hit.m_point);
        // Taken after the move onto the ground, so that this move doesn't itself count as movement
        // next time.
        m_lastRootProbe = world->GetTranslation();
    }
    if (probesFeet)
        for (LegIKLeg* const leg : { &m_legB, &m_legA })
            ProbeFoot(*world, leg, cell, m_footProbeOffset, m_maxRaise, m_maxDrop);
    if (!followsFeet)
        return;

    // Closes a part of the gap per step: a sixth at 60 steps a second. The cap of 1 keeps steps
    // longer than 0.1 seconds from overshooting.
    const float share = std::min(10 * g_gameClock.m_stepSeconds, 1.0f);
    m_supportWeight += (ChooseSupport(m_legA, m_legB) - m_supportWeight) * share;
    float& height = world->m[3][1];
    // A weight of 0 takes the height of A's target, 1 that of B's. Since the weight is smoothed as
    // well, the body doesn't jump when the support changes legs.
    height += (std::lerp(m_legA.m_target.y, m_legB.m_target.y, m_supportWeight) - height) * share;
}

bool LegIKLeg::IsPosed() const
{
    return HasBones() && m_pAnimObj->HasFreshPose();
}

void LegIK::ProbeFoot(const Matrix44& world, LegIKLeg* leg, int cell, const Vec3& probeOffset, float maxRaise,
                      float maxDrop)
{
    constexpr float ProbeLength = -5;
    if (!leg->IsPosed())
        return;
    const Matrix44 poseFrame = GetPoseFrame(world);
    const Vec3 animated = GetJoint(*leg, leg->m_ankle);
    const Vec3 ankle = poseFrame.TransformPoint(animated);
    // An ankle that has stayed in place keeps its earlier target and normal.
    if (!HasMoved(ankle, leg->m_lastAnkle))
        return;
    leg->m_lastAnkle = ankle;
    leg->m_lastToe = poseFrame.TransformPoint(GetJoint(*leg, leg->m_toe));

    const Vec3 up = world.GetRow(1);
    const Vec3 offset = world.TransformDirection(probeOffset);
    if (ProbeRayHit hit; ProbeRay(ankle + offset, up, ProbeLength, cell, &hit))
    {
        // The probe starts above the ankle, so that part is taken off: a hit at -0.6 with an
        // offset of 0.5 leaves 0.1. Ground above the ankle gives 0.
        leg->m_footHeight = std::max(std::fabs(hit.m_distance) - std::fabs(offset.Dot(up)), 0.0f);
        // Measured from the root along the pose's own up axis. Ground beyond the limits is treated
        // as if none had been found.
        if (const float height = GetWorldToPose(world).TransformPoint(hit.m_point).y;
            height < maxRaise && height > -maxDrop)
        {
            leg->m_target = hit.m_point;
            leg->m_groundNormal = hit.m_normal;
            return;
        }
    }
    // Without ground the foot stays as it is animated, and the body at its height: the target is the point
    // below the ankle on which the animation would stand.
    leg->m_target = poseFrame.TransformPoint({ animated.x, 0, animated.z });
    leg->m_groundNormal = up;
}

void LegIK::SolveLeg(const Matrix44& world, const LegIKLeg& leg)
{
    constexpr float CosineOfLeastSlope = 0.99999845f;
    if (!leg.IsPosed())
        return;
    const Matrix44 toPose = GetWorldToPose(world);
    // Read before the solver changes the pose; the foot's animated orientation is needed again
    // further down.
    const Matrix44 animated = GetBone(leg, leg.m_ankle);
    const float ankleHeight = animated.GetTranslation().y;
    AnimOutput& pose = *leg.m_pAnimObj->GetAnimOutput();
    // The ankle keeps its animated height above the ground: with ground at 0.2 and the ankle
    // animated at 0.1, it is sent to 0.3. That way a lifted foot stays lifted.
    pose.SolveTwoBoneIK(leg.m_hip, leg.m_knee, leg.m_ankle,
                        toPose.TransformPoint(leg.m_target) + Vec3{ 0, ankleHeight, 0 },
                        leg.m_useKneePole ? GetBone(leg, leg.m_knee).GetRow(1) : Vec3{});
    // Only a foot near the ground is turned to the slope. Written as a negation, the test also
    // leaves on a NaN height.
    if (!(ankleHeight < leg.m_alignHeight))
        return;

    // The foot has turned with the shin: back to how it is animated, and from there onto the slope.
    const Vec3 normal = toPose.TransformDirection(leg.m_groundNormal).Normalized();
    Matrix44 slope = MatrixIdentity;
    // Below about 0.1 degrees the slope stays the identity, as two nearly parallel vectors give no
    // dependable axis to turn about.
    if (normal.y < CosineOfLeastSlope)
        MatrixRotationBetween(&slope, WorldUp, normal);
    const Matrix44 bent = GetBone(leg, leg.m_ankle);
    Matrix44 unbend;
    if (!MatrixInverse(&unbend, bent))
        return;
    // Applied from left to right: undo the bent orientation, restore the animated one, then tilt.
    // The translation is dropped because the turn is made about the bent ankle, which is passed
    // separately.
    Matrix44 turn = unbend * animated * slope;
    turn.SetTranslation({});
    pose.TransformSubtree(leg.m_ankle, bent.GetTranslation(), turn);
}

void LegIK::UpdateNpc(Matrix44* world, NpcLegIK* legs, int cell)
{
    // Comes first because the feet are probed and solved against the world matrix it moves.
    ProbeGround(world, legs, cell);
    if (!legs->m_legsEnabled)
        return;
    for (LegIKLeg& leg : std::span(legs->m_pLegs, legs->m_legCount))
    {
        ProbeFoot(*world, &leg, cell, legs->m_footProbeOffset, legs->m_maxRaise, legs->m_maxDrop);
        SolveLeg(*world, leg);
    }
}

void LegIK::ProbeGround(Matrix44* world, NpcLegIK* legs, int cell)
{
    if (!HasMoved(world->GetTranslation(), legs->m_lastRootProbe))
        return;
    const Vec3 up = world->GetRow(1);
    const Vec3 start = world->TransformPoint(legs->m_rootProbeOffset);
    // The length is negative, so the probe goes against the up axis. Unless the length is fixed,
    // an offset of 1 straight up searches from 1 above the root to 1 below it.
    const float length = legs->m_fixedProbeLength ? -3 : -2 * legs->m_rootProbeOffset.Length();
    ProbeRayHit hit;
    const bool found = ProbeRay(start, up, length, cell, &hit);
    if (found)
        world->SetTranslation(legs->m_lastGroundHit = hit.m_point);
    legs->m_lastRootProbe = world->GetTranslation();
    if (legs->m_debug)
        DrawGroundProbe(start, start + up * length, found, legs->m_lastGroundHit);
}
