/*
 * Builds a creature's skeleton from named places, turns a pose given as angles, moves and steps
 * into bone transforms, and samples such poses into animations. A BodyPose is a value: its calls
 * copy it and change numbers kept by bone or leg index, and nothing is worked out until GetBones
 * runs a Solver. That goes through the bones by index, parents first, and aims a leg from its foot
 * instead of from angles. Poses keep the lengths of size 1 and are scaled as they leave the
 * Solver. Sculpture gathers shapes and materials in one mesh until Write.
 */
#include "SampleData/Content/src/Figures/BodyPlan.h"

#include "SampleData/Content/src/Figures/Hides.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

// Both skeletons get the same bones in the same order, so an index holds for either. Root is bone
// 0, which the Solver and MakeAnim count on.
BodyPlan::BodyPlan(float size) : m_size(size)
{
    m_skeleton.Add("Root", "", {});
    m_sized.Add("Root", "", {});
}

// A chain as parent means its last bone: a head on a Neck of six hangs from Neck6. An unknown
// parent throws, so parents come before their children, and the Solver needs just one pass.
BodyPlan& BodyPlan::Bone(const std::string& name, const std::string& parent, const Vec3& place,
                         const Quat& axes)
{
    m_skeleton.Add(name, GetBones(parent).back(), Turned(place), axes);
    m_sized.Add(name, GetBones(parent).back(), Turned(place) * m_size, axes);
    return *this;
}

BodyPlan& BodyPlan::Chain(const std::string& name, const std::string& parent, const std::vector<Vec3>& places)
{
    std::string last = parent;
    for (int number = 1; const Vec3& place : places)
    {
        const std::string bone = name + std::to_string(number++);
        Bone(bone, last, place);
        last = bone;
    }
    return *this;
}

// The three bones must follow each other directly, since the Solver skips two after a hip. The
// order of the calls numbers the legs, from 0, for Step and for the falls of a Stride. The places
// must not lie on one line: the bend at rest gives the knee its plane.
BodyPlan& BodyPlan::Limb(const std::array<std::string, 3>& bones, const std::string& parent,
                         const std::array<Vec3, 3>& places, float sole)
{
    Leg& leg = m_legs.emplace_back(Leg{ {}, places, sole });
    for (int i = 0; i < 3; ++i)
    {
        Bone(bones[i], i == 0 ? parent : bones[i - 1], places[i]);
        leg.m_bones[i] = m_skeleton.Find(bones[i]);
    }
    return *this;
}

// An exact name wins, so Neck3 is one bone; otherwise the count runs from 1 to the first gap. The
// result is never empty, so callers may take its front or divide by its size.
std::vector<std::string> BodyPlan::GetBones(const std::string& name) const
{
    if (m_skeleton.Find(name) >= 0)
        return { name };
    std::vector<std::string> chain;
    for (int number = 1; m_skeleton.Find(name + std::to_string(number)) >= 0; ++number)
        chain.push_back(name + std::to_string(number));
    if (chain.empty())
        throw std::invalid_argument("There is no bone " + name);
    return chain;
}

std::vector<std::string> BodyPlan::GetBones(const std::vector<std::string>& names) const
{
    std::vector<std::string> bones;
    for (const std::string& name : names)
        for (const std::string& bone : GetBones(name))
            bones.push_back(bone);
    return bones;
}

Vec3 BodyPlan::GetPlace(const std::string& bone) const
{
    return Turned(m_skeleton.GetBones()[m_skeleton.Find(GetBones(bone).front())].m_bind.GetTranslation());
}

// Finds how each bone is turned away from its rest and where it lies, in its own axes.
class BodyPose::Solver
{
public:
    explicit Solver(const BodyPose& pose)
        : m_pose(pose), m_bones(pose.m_pPlan->GetSkeleton().GetBones()), m_turns(m_bones.size()),
          m_places(m_bones.size())
    {
        std::map<int, int> hips;
        for (int leg = 0; const BodyPlan::Leg& record : pose.m_pPlan->GetLegs())
            hips[record.m_bones[0]] = leg++;
        m_turns[0] = MatrixIdentity;
        for (int bone = 1; bone < std::ssize(m_bones); ++bone)
        {
            if (const auto hip = hips.find(bone); hip != hips.end())
            {
                PoseLeg(hip->second);
                // PoseLeg has set the knee and the foot too. Turns given to a leg's bones are not
                // read: its foot decides them.
                bone += 2;
            }
            else
                Place(bone, GetTurn(Get(pose.m_turns, bone)));
        }
    }

    std::vector<BoneLocal> GetBones() const
    {
        const float size = m_pose.m_pPlan->GetSize();
        std::vector<BoneLocal> bones = MakePose(m_pose.m_pPlan->GetSkeleton(), m_turns);
        // A move is written alone, without the bone's rest place. Root comes last, so its travel
        // replaces whatever Move gave it.
        for (const auto& [bone, way] : m_pose.m_moves)
            bones[bone].m_translation = ToVec4(Turned(way) * size);
        bones[0].m_translation = ToVec4(Turned(m_pose.m_travel) * size);
        return bones;
    }

private:
    static Vec3 Get(const Numbers& numbers, int key)
    {
        const auto found = numbers.find(key);
        return found == numbers.end() ? Vec3() : found->second;
    }
    // Rows hold the axes, so the left factor acts first: roll, then pitch, then yaw.
    static Matrix44 GetTurn(const Vec3& angles) { return Roll(angles.z) * Pitch(angles.x) * Yaw(angles.y); }

    Vec3 GetRest(int bone) const { return Turned(m_bones[bone].m_bind.GetTranslation()); }

    // Where a place lies that goes with that bone.
    Vec3 Carry(int bone, const Vec3& place) const
    {
        return m_places[bone] + m_turns[bone].TransformDirection(place - GetRest(bone));
    }

    void Place(int bone, const Matrix44& turn) // beyond its parent
    {
        const int parent = m_bones[bone].m_parent;
        m_places[bone] = Carry(parent, GetRest(bone) + Get(m_pose.m_moves, bone));
        // The parent's whole turn is in it, so m_turns count from rest in the creature's axes, not
        // from the parent.
        m_turns[bone] = turn * m_turns[parent];
    }

    // Takes one direction and, as far as it can, the other to new ones.
    static Matrix44 Lead(const Vec3& fromAlong, const Vec3& fromHinge, const Vec3& toAlong,
                         const Vec3& toHinge)
    {
        // The first row keeps along exactly; the second is the hinge less its part in that
        // direction. The two must not be parallel.
        const auto makeFrame = [](const Vec3& along, const Vec3& hinge)
        {
            Matrix44 frame = MatrixIdentity;
            frame.SetRow(0, along.Normalized());
            frame.SetRow(2, frame.GetRow(0).Cross(hinge).Normalized());
            frame.SetRow(1, frame.GetRow(2).Cross(frame.GetRow(0)));
            return frame;
        };
        Matrix44 toFrame;
        MatrixInvertOrthonormal(&toFrame, makeFrame(fromAlong, fromHinge));
        return toFrame * makeFrame(toAlong, toHinge);
    }

    // A foot rolls over its toes or its heel.
    static Vec3 GetLift(const BodyPlan::Leg& leg, const Matrix44& roll)
    {
        if (leg.m_sole == 0)
            return {};
        // Where up tips ahead, the foot turns about its toes, one sole ahead of the ankle;
        // otherwise about a heel 0.3 of that behind. With a sole of 0.9, an ankle 0.3 high and a
        // pitch of 30, the ankle rises by 0.41 and comes 0.27 ahead.
        const bool isOnToes = roll.GetRow(1).z > 0;
        const Vec3 ankle = { 0, leg.m_places[2].y, (isOnToes ? -1 : 0.3f) * leg.m_sole };
        return roll.TransformDirection(ankle) - ankle;
    }

    // Finds where the foot stands, then the knee from the three sides of the triangle, then turns
    // each bone from its rest direction to the new one. The body must have been placed before.
    void PoseLeg(int index)
    {
        const BodyPlan::Leg& leg = m_pose.m_pPlan->GetLegs()[index];
        const auto [hip, knee, foot] = leg.m_bones;
        const auto& [hipRest, kneeRest, footRest] = leg.m_places;
        const int body = m_bones[hip].m_parent;
        const float carry = m_pose.m_carry;

        m_places[hip] = Carry(body, hipRest);
        const Matrix44 roll = Pitch(Get(m_pose.m_footPitches, index).x);
        const Vec3 step = Get(m_pose.m_steps, index) + GetLift(leg, roll);
        // At a carry of 0 the foot ignores the body; at 1 it goes where the body would take it.
        const Vec3 stand = Lerp(footRest + step, Carry(body, footRest + step), carry);
        const float thigh = Distance(hipRest, kneeRest);
        const float shin = Distance(kneeRest, footRest);
        Vec3 along = stand - m_places[hip];
        // Normalize leaves a unit direction in along and returns the length. The limits keep the
        // triangle possible and the knee slightly bent: two bones of length 1 reach from 0.01 to
        // 1.996, and a foot farther off is not reached.
        const float reach =
            std::clamp(along.Normalize(), std::fabs(thigh - shin) + 0.01f, 0.998f * (thigh + shin));

        // The knee bends in the plane that the body gives it.
        const Vec3 hingeRest = (kneeRest - hipRest).Cross(footRest - kneeRest).Normalized();
        Vec3 hinge = m_turns[body].TransformDirection(hingeRest);
        // Square to the line from hip to foot; otherwise the knee's offset would come out too
        // short and the bones would change their lengths.
        hinge = (hinge - along * along.Dot(hinge)).Normalized();
        // The law of cosines: how far the knee lies along that line, then how far off it. Two
        // bones of 1 and a reach of 1.6 give 0.8 and 0.6.
        const float ahead = (thigh * thigh - shin * shin + reach * reach) / (2 * reach);
        const float aside = std::sqrt(std::max(thigh * thigh - ahead * ahead, 0.0f));
        m_places[knee] = m_places[hip] + along * ahead + along.Cross(hinge) * aside;
        m_places[foot] = m_places[hip] + along * reach;
        m_turns[hip] = Lead(kneeRest - hipRest, hingeRest, m_places[knee] - m_places[hip], hinge);
        m_turns[knee] = Lead(footRest - kneeRest, hingeRest, m_places[foot] - m_places[knee], hinge);

        // Without a sole the foot follows the shin. With one it stays level below a carry of a
        // half, and from there on takes the body's turn.
        m_turns[foot] = roll * (leg.m_sole == 0 ? m_turns[knee]
                                : carry < 0.5f  ? MatrixIdentity
                                                : m_turns[body]);
    }

    const BodyPose& m_pose;
    const std::vector<SkeletonData::Bone>& m_bones;
    std::vector<Matrix44> m_turns;
    std::vector<Vec3> m_places;
};

BodyPose BodyPose::Turn(const std::string& bone, float pitch, float yaw, float roll) const
{
    BodyPose pose = *this;
    const std::vector<std::string> bones = m_pPlan->GetBones(bone);
    // 60 degrees on a chain of six are 10 for each bone, which add up along it.
    for (const std::string& name : bones)
        pose.m_turns[m_pPlan->GetSkeleton().Find(name)] += Vec3{ pitch, yaw, roll } * (1.0f / bones.size());
    return pose;
}

BodyPose BodyPose::Both(const std::string& bone, float pitch, float yaw, float roll) const
{
    return Turn(Right + bone, pitch, yaw, roll).Turn(Left + bone, pitch, -yaw, -roll);
}

BodyPose BodyPose::Wave(const std::string& chain, float phase, float waves, float pitch, float yaw,
                        float roll) const
{
    BodyPose pose = *this;
    const std::vector<std::string> bones = m_pPlan->GetBones(chain);
    for (std::size_t i = 0; i < bones.size(); ++i)
    {
        // Each bone lags the one before it by waves / count of a cycle: 0.6 waves on six bones are
        // 0.1. Unlike in Turn, each gets the whole angle.
        const float swing = std::sin(2 * Pi * (phase - waves * i / bones.size()));
        pose = pose.Turn(bones[i], pitch * swing, yaw * swing, roll * swing);
    }
    return pose;
}

BodyPose BodyPose::Move(const std::string& bone, const Vec3& way) const
{
    BodyPose pose = *this;
    pose.m_moves[m_pPlan->GetSkeleton().Find(m_pPlan->GetBones(bone).front())] += way;
    return pose;
}

BodyPose BodyPose::Step(int leg, const Vec3& way, float pitch) const
{
    BodyPose pose = *this;
    pose.m_steps[leg] += way;
    pose.m_footPitches[leg].x += pitch;
    return pose;
}

BodyPose BodyPose::Carry(float share) const
{
    BodyPose pose = *this;
    // Replaces the share, where the other calls add.
    pose.m_carry = share;
    return pose;
}

BodyPose BodyPose::Travel(const Vec3& way) const
{
    BodyPose pose = *this;
    pose.m_travel += way;
    return pose;
}

BodyPose BodyPose::Mix(const BodyPose& from, const BodyPose& to, float t)
{
    BodyPose mixed = from;
    // What one pose lacks counts as 0: a pitch of 40 that only the first has is 30 at t = 0.25. A
    // further map in BodyPose must be listed here, or it would stay as the first pose has it.
    for (Numbers BodyPose::*part :
         { &BodyPose::m_turns, &BodyPose::m_moves, &BodyPose::m_steps, &BodyPose::m_footPitches })
    {
        for (auto& [key, value] : mixed.*part)
            value *= 1 - t;
        for (const auto& [key, value] : to.*part)
            (mixed.*part)[key] += value * t;
    }
    mixed.m_travel = Lerp(from.m_travel, to.m_travel, t);
    mixed.m_carry = std::lerp(from.m_carry, to.m_carry, t);
    return mixed;
}

std::vector<BoneLocal> BodyPose::GetBones() const
{
    return Solver(*this).GetBones();
}

AnimData MakeAnim(const std::vector<BodyKey>& keys)
{
    return EaseThrough(keys, 0);
}

AnimData MakeCycle(const std::vector<BodyKey>& keys)
{
    return CloseCycle(MakeAnim(keys));
}

AnimData MakeAnim(float seconds, const std::function<BodyPose(float phase)>& getPose)
{
    AnimData anim = { .m_rootBone = 0 };
    // Phases 0 and 1 both get a frame, so n steps give n + 1 poses. The time must come to at least
    // one step, as the phase divides by their number.
    const int frames = std::lround(seconds * FramesPerSecond);
    for (int frame = 0; frame <= frames; ++frame)
        anim.m_frames.push_back(getPose(float(frame) / frames).GetBones());
    return anim;
}

AnimData MakeCycle(float seconds, const std::function<BodyPose(float phase)>& getPose)
{
    return CloseCycle(MakeAnim(seconds, getPose));
}

AnimData MakeAdditive(AnimData anim, const BodyPose& base)
{
    return Subtract(std::move(anim), base.GetBones());
}

AnimData MakeGait(const BodyPlan& plan, const Stride& stride)
{
    const Vec3 heading = Yaw(stride.m_heading).GetRow(2);
    // The way of one cycle in lengths of size 1, since GetBones scales it again: 3 metres a second
    // for 1.2 seconds at size 2 make 1.8.
    const float length = stride.m_speed * stride.m_seconds / plan.GetSize();
    return MakeCycle(stride.m_seconds,
                     [&](float phase)
                     {
                         BodyPose pose = stride.m_body ? stride.m_body(phase) : BodyPose(plan);
                         // The falls go with the legs in the order of the Limb calls, so there may
                         // be no more falls than legs. The steps add to those that m_body has
                         // given.
                         for (int leg = 0; const float fall : stride.m_falls)
                         {
                             const Footfall foot =
                                 GetFootfall(length, stride.m_stance, stride.m_lift, phase - fall);
                             pose = pose.Step(leg, heading * foot.m_along + WorldUp * foot.m_height,
                                              plan.GetLegs()[leg].m_sole > 0 ? foot.m_pitch : 0);
                             ++leg;
                         }
                         return pose.Travel(heading * (length * phase));
                     });
}

Sculptor Sculpture::On(const std::string& hide, const std::string& bone)
{
    return Form(hide, Rigid(m_plan.GetBones(bone).front()));
}

Sculptor Sculpture::Along(const std::string& hide, const std::vector<std::string>& bones, float softness)
{
    return Form(hide, ::Along(m_plan.GetSkeleton(), m_plan.GetBones(bones), softness));
}

Sculptor Sculpture::Form(const std::string& hide, SkinningAt skinning)
{
    // A hide becomes a material on its first use; later shapes share its index.
    auto found = m_hides.find(hide);
    if (found == m_hides.end())
        found = m_hides.emplace(hide, m_set.AddMaterial(MakeHide(m_pack, hide))).first;
    return { m_mesh, found->second, m_plan.GetSkeleton(), std::move(skinning), {}, m_plan.GetSize() };
}

void Sculpture::Write(const std::string& name)
{
    m_plan.WriteSkeleton(m_pack, name);
    m_set.Write(m_pack, name);
}
