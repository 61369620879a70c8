/*
 * Turns a short description of a stance, made of a hip offset, angles in degrees and places for
 * the feet, into local bone transforms. The setters return changed copies, so poses are built by
 * chaining, and GetBones hands the result to a Solver, which turns the upper body, sinks the hips
 * until the feet are in reach and then fits the legs. On top of that, key poses become animations,
 * and a gait is computed as one pose per frame from its phase.
 */
#include "SampleData/Content/PersonPose.h"

#include "SampleData/Content/src/Motion.h"
#include "SampleData/Content/src/Person/Anatomy.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

using namespace Anatomy;

// Finds how each bone is turned away from its rest, in the person's own axes.
class PersonPose::Solver
{
public:
    // The order matters: Bend reads the turn of the parent, so parents come first, and both SinkTo
    // calls come before either PoseLeg, because each may still lower the hips that both legs hang
    // from.
    explicit Solver(const PersonPose& pose) : m_pose(pose), m_hips(GetJoint("Hips") + pose.m_hips)
    {
        Set("Hips", GetTurn(pose.m_pelvis));
        for (const char* bone : { "Spine", "Spine2", "Spine3", "Spine4", "Spine5" })
            Bend(bone, GetTurn(pose.m_chest, 0.2f));
        // Each bone adds its share to its parent's turn: a chest pitch of 20 gives 4 to each of
        // the five spine bones, a head pitch of 20 gives 10 to each of these two.
        for (const char* bone : { "Neck", "Head" })
            Bend(bone, GetTurn(pose.m_head, 0.5f));
        PoseArm(Left, pose.m_leftArm);
        PoseArm(Right, pose.m_rightArm);
        // A turn of nothing beyond the parent makes them follow it; left out, they would keep
        // their rest direction while the body turns.
        for (const char* bone : { "accesory01", "accesory01_end" })
            Bend(bone, MatrixIdentity);
        SinkTo(Left, pose.m_leftFoot);
        SinkTo(Right, pose.m_rightFoot);
        PoseLeg(Left, pose.m_leftFoot);
        PoseLeg(Right, pose.m_rightFoot);
    }

    std::vector<BoneLocal> GetBones() const
    {
        std::vector<BoneLocal> bones = MakePose(GetPersonSkeleton(), m_turns);
        bones[GetBone("Root")].m_translation = ToVec4(Turned(m_pose.m_travel));
        QuatFromMatrix(Yaw(m_pose.m_travelYaw), &bones[GetBone("Root")].m_rotation);
        bones[GetBone("Hips")].m_translation = ToVec4(Turned(m_hips - GetJoint("Hips")));
        return bones;
    }

private:
    static Matrix44 GetTurn(const Angles& angles, float share = 1)
    {
        // Vectors are rows here, so the left factor acts first: roll, then pitch, then yaw. Placed
        // relies on yaw coming last when it simply adds to it.
        return Roll(angles.m_roll * share) * Pitch(angles.m_pitch * share) * Yaw(angles.m_yaw * share);
    }

    const Matrix44& Get(const std::string& bone) const { return m_turns[GetBone(bone)]; }
    void Set(const std::string& bone, const Matrix44& turn) { m_turns[GetBone(bone)] = turn; }
    void Bend(const std::string& bone, const Matrix44& turn) // beyond its parent
    {
        Set(bone, turn * m_turns[GetPersonSkeleton().GetBones()[GetBone(bone)].m_parent]);
    }

    void PoseArm(const Side& side, const Arm& arm)
    {
        Bend(side + "Arm",
             Yaw(-side.m_sign * arm.m_inwards) * Roll(-side.m_sign * arm.m_spread) * Pitch(-arm.m_swing));
        Bend(side + "ForeArm", Pitch(-arm.m_elbow));
        Bend(side + "Hand", Pitch(-arm.m_hand));
    }

    Vec3 GetHipJoint(const Side& side) const
    {
        return m_hips + Get("Hips").TransformDirection(GetJoint(side + "UpLeg") - GetJoint("Hips"));
    }

    // The foot rolls over its toes or its heel.
    static Vec3 GetAnkle(const Foot& foot)
    {
        // At a pitch of 0 both pivots give the same ankle, as the pivot cancels out, so nothing
        // jumps when the foot goes from heel to toes.
        const Vec3 pivot = foot.m_pitch > 0 ? Vec3{ 0, 0.02f, 0.12f } : Vec3{ 0, 0, -0.05f };
        const Vec3 ankle = { 0, GetJoint("LeftFoot").y, 0 };
        return foot.m_place +
               Yaw(foot.m_yaw)
                   .TransformDirection(pivot + Pitch(foot.m_pitch).TransformDirection(ankle - pivot));
    }

    // The shin is as long.
    static float GetThighLength() { return Distance(GetJoint("LeftUpLeg"), GetJoint("LeftLeg")); }

    void SinkTo(const Side& side, const Foot& foot)
    {
        const float reach = 1.99f * GetThighLength();
        const Vec3 leg = GetHipJoint(side) - GetAnkle(foot);
        // The height that the horizontal distance leaves for the leg. With a thigh of 0.45 the
        // reach is about 0.896; a foot 0.4 away leaves 0.80, so a hip 0.85 above the ankle sinks
        // by 0.05. The 0.25 keeps the root real when the foot is too far out.
        const float highest = std::sqrt(std::max(reach * reach - leg.x * leg.x - leg.z * leg.z, 0.25f));
        m_hips.y -= std::max(leg.y - highest, 0.0f);
    }

    void PoseLeg(const Side& side, const Foot& foot)
    {
        // Thigh and shin are equally long, so half the distance from hip to ankle, divided by the
        // thigh, is the cosine of the bend: a distance of one thigh length gives 60 degrees.
        // Normalize also returns the old length, and the limit of 1 keeps acos defined.
        Vec3 up = GetHipJoint(side) - GetAnkle(foot);
        const float bend =
            std::acos(std::min(up.Normalize() / (2 * GetThighLength()), 1.0f)) * RadiansToDegrees;
        // The knee points between where the pelvis and the foot do.
        const Vec3 ahead = (Get("Hips").GetRow(0) + Yaw(foot.m_yaw).GetRow(0)).Cross(up).Normalized();
        // The axes of a leg with a straight knee. Thigh and shin then tip by the same angle in
        // opposite directions, which leaves the ankle where it was.
        Matrix44 straight = MatrixIdentity;
        straight.SetRow(0, up.Cross(ahead));
        straight.SetRow(1, up);
        straight.SetRow(2, ahead);
        Set(side + "UpLeg", Pitch(-bend) * straight);
        Set(side + "Leg", Pitch(bend) * straight);
        Set(side + "Foot", Pitch(foot.m_pitch) * Yaw(foot.m_yaw));
        // On the heel, the toes tip with the foot. Otherwise they stay level on the ground and
        // join in as the foot lifts: a pitch of 30 at a height of 0.05 tips them by 15.
        const float toesFollow = foot.m_pitch < 0 ? 1 : std::clamp(foot.m_place.y / 0.1f, 0.0f, 1.0f);
        Set(side + "ToeBase", Pitch(foot.m_pitch * toesFollow) * Yaw(foot.m_yaw));
    }

    const PersonPose& m_pose;
    Vec3 m_hips;
    std::vector<Matrix44> m_turns = std::vector(GetBodyBoneCount(), MatrixIdentity);
};

template<class Part>
PersonPose PersonPose::With(Part PersonPose::*part, const Part& value) const
{
    PersonPose pose = *this;
    pose.*part = value;
    return pose;
}

PersonPose PersonPose::Hips(const Vec3& offset) const
{
    return With(&PersonPose::m_hips, offset);
}

PersonPose PersonPose::Pelvis(float pitch, float yaw, float roll) const
{
    return With(&PersonPose::m_pelvis, { pitch, yaw, roll });
}

PersonPose PersonPose::Chest(float pitch, float yaw, float roll) const
{
    return With(&PersonPose::m_chest, { pitch, yaw, roll });
}

PersonPose PersonPose::Head(float pitch, float yaw, float roll) const
{
    return With(&PersonPose::m_head, { pitch, yaw, roll });
}

PersonPose PersonPose::LeftArm(float swing, float spread, float elbow, float inwards, float hand) const
{
    return With(&PersonPose::m_leftArm, { swing, spread, elbow, inwards, hand });
}

PersonPose PersonPose::RightArm(float swing, float spread, float elbow, float inwards, float hand) const
{
    return With(&PersonPose::m_rightArm, { swing, spread, elbow, inwards, hand });
}

PersonPose PersonPose::LeftFoot(const Vec3& place, float pitch, float yaw) const
{
    return With(&PersonPose::m_leftFoot, { place, pitch, yaw });
}

PersonPose PersonPose::RightFoot(const Vec3& place, float pitch, float yaw) const
{
    return With(&PersonPose::m_rightFoot, { place, pitch, yaw });
}

PersonPose PersonPose::Travel(const Vec3& way, float yaw) const
{
    return With(&PersonPose::m_travel, way).With(&PersonPose::m_travelYaw, yaw);
}

// Changes only what is given in the person's axes. Chest, head and arms are relative to their
// parents and follow the pelvis; the travel stays as it was.
PersonPose PersonPose::Placed(const Vec3& offset, float yaw) const
{
    const Matrix44 turn = Yaw(yaw);
    PersonPose pose = *this;
    for (Vec3* const place : { &pose.m_hips, &pose.m_leftFoot.m_place, &pose.m_rightFoot.m_place })
        *place = turn.TransformDirection(*place) + offset;
    for (float* const angle : { &pose.m_pelvis.m_yaw, &pose.m_leftFoot.m_yaw, &pose.m_rightFoot.m_yaw })
        *angle += yaw;
    return pose;
}

// Treats the pose as a flat row of floats, so each member must consist of floats; an int would
// still compile but mix as nonsense. Angles mix as plain numbers: halfway from 170 to -170 is 0,
// not 180.
PersonPose PersonPose::Mix(const PersonPose& from, const PersonPose& to, float t)
{
    using Numbers = std::array<float, sizeof(PersonPose) / sizeof(float)>;
    Numbers mixed;
    std::ranges::transform(std::bit_cast<Numbers>(from), std::bit_cast<Numbers>(to), mixed.begin(),
                           [t](float a, float b) { return std::lerp(a, b, t); });
    return std::bit_cast<PersonPose>(mixed);
}

std::vector<BoneLocal> PersonPose::GetBones() const
{
    return Solver(*this).GetBones();
}

AnimData MakeAnim(const std::vector<PoseKey>& keys)
{
    return EaseThrough(keys, GetBone("Root"));
}

AnimData MakeCycle(const std::vector<PoseKey>& keys)
{
    return CloseCycle(MakeAnim(keys));
}

AnimData MakeAdditive(AnimData anim)
{
    return Subtract(std::move(anim), PersonPose().GetBones());
}

namespace
{
PersonPose GetGaitPose(const Gait& gait, float phase)
{
    const Vec3 heading = Yaw(gait.m_heading).GetRow(2);
    const float ahead = heading.z;
    const float aside = heading.x;
    const float stride = 2 * Pi * (phase - Person::LeftFootDown);
    const float swing = std::cos(stride); // 1: the left foot is in front
    // A walker is highest over the standing foot, a runner lowest.
    const float overFoot = std::cos(2 * (stride - Pi * gait.m_stance));
    // overFoot is 1 halfway through the left foot's stance and again half a cycle later. A runner
    // moves 0.03 up and down, a walker from 0 down to -0.04.
    const float bob = gait.m_stance < 0.5f ? -0.03f * overFoot : 0.02f * (overFoot - 1);
    const float twist = 0.3f * gait.m_armSwing * swing * ahead;
    const float arm = gait.m_armSwing * swing * ahead;

    const float cycleLength = gait.m_speed * gait.m_frames / FramesPerSecond;
    const auto getFoot = [&](float down)
    { return GetFootfall(cycleLength, gait.m_stance, gait.m_lift, phase - down); };
    const Footfall left = getFoot(Person::LeftFootDown);
    const Footfall right = getFoot(Person::RightFootDown);
    const auto getPlace = [&](const Footfall& foot, const Side& side)
    {
        // Going sideways, the trailing foot passes in front.
        return side({ 0.085f + 0.07f * std::fabs(aside), foot.m_height, 0 }) + heading * foot.m_along +
               Vec3{ 0, 0, -0.1f * aside * side.m_sign - 0.06f * std::max(ahead, 0.0f) };
    };
    const float roll = 0.4f + 0.6f * ahead; // of the feet
    // The yaws cancel up the body, twist - 2 * twist + twist, so the head keeps facing one way. Of
    // a lean of 10, the pelvis takes 6, the chest completes it to 10 and the head goes back to 2.
    return PersonPose()
        .Travel(heading * (phase * cycleLength))
        .Hips({ -0.012f * std::sin(stride), bob - gait.m_crouch, 0 })
        .Pelvis(0.6f * gait.m_lean, twist + 25 * aside, gait.m_bank)
        .Chest(0.4f * gait.m_lean, -2 * twist - 25 * aside)
        .Head(-0.8f * gait.m_lean, twist)
        .LeftArm(-arm - 0.15f * gait.m_elbow, 11, gait.m_elbow - 0.35f * arm, 12)
        .RightArm(arm - 0.15f * gait.m_elbow, 11, gait.m_elbow + 0.35f * arm, 12)
        .LeftFoot(getPlace(left, Left), left.m_pitch * roll, 20 * aside - 4)
        .RightFoot(getPlace(right, Right), right.m_pitch * roll, 20 * aside + 4);
}
}

AnimData MakeGait(const Gait& gait)
{
    // Holds one frame more than m_frames: the last is at phase 1, a whole cycle length on from the
    // first. m_frames must not be 0, since the phase is divided by it.
    AnimData anim = { .m_rootBone = GetBone("Root") };
    for (int frame = 0; frame <= gait.m_frames; ++frame)
        anim.m_frames.push_back(GetGaitPose(gait, float(frame) / gait.m_frames).GetBones());
    return CloseCycle(anim);
}

void AddGaitAround(PackWriter& pack, const std::string& prefix, Gait gait)
{
    for (int heading = 0; heading < 360; heading += 45)
    {
        gait.m_heading = heading;
        MakeGait(gait).Write(pack, prefix + std::to_string(heading));
    }
}
