#pragma once

// Creatures, each described by its bones, its shapes and its poses:
//
//     BodyPlan spider;
//     spider.Bone("Body", "Root", { 0, 0.6f, 0 });
//     spider.Limb({ "Hip", "Knee", "Tip" }, "Body", { hip, knee, tip }); // a leg
//     spider.Chain("Tail", "Body", { { 0, 0.6f, -0.4f }, { 0, 0.7f, -0.8f } }); // Tail1 and Tail2
//
//     Sculpture shape(pack, spider);
//     shape.Along("chitin", { "Body", "Tail" }).AddTube(...);
//     shape.Write("spider");
//
//     const BodyPose crouched = BodyPose(spider).Move("Body", { 0, -0.2f, 0 }).Turn("Tail", -40);
//     MakeAnim({ { 0, spider }, { 0.3f, crouched }, { 0.8f, spider } }).Write(pack, "spider/bow");
//
// Places are metres in the creature's own axes: x to the right, y up, z ahead. Angles are degrees: a pitch
// bends forwards, a yaw turns to the right, a roll leans to the right. What hangs down swings ahead with a
// pitch below 0.

#include "SampleData/Content/src/Motion.h"
#include "SampleData/Content/src/Sculptor.h"

#include <array>

class BodyPlan
{
public:
    struct Leg
    {
        std::array<int, 3> m_bones; // hip, knee and foot
        std::array<Vec3, 3> m_places;
        float m_sole;
    };

    // All begin with "Root", the trajectory, on the ground. With another size, all its lengths, those of its
    // shapes and its poses are so many metres.
    explicit BodyPlan(float size = 1);

    BodyPlan& Bone(const std::string& name, const std::string& parent, const Vec3& place,
                   const Quat& axes = QuatIdentity);
    // Bones that hang from each other. Their names are numbered from 1; where bones are asked for, the name
    // alone means them all.
    BodyPlan& Chain(const std::string& name, const std::string& parent, const std::vector<Vec3>& places);
    // A leg, whose foot stays where it stands. The knee keeps to the side that it lies on. A foot with a
    // sole, which reaches so far ahead, stays level.
    BodyPlan& Limb(const std::array<std::string, 3>& bones, const std::string& parent,
                   const std::array<Vec3, 3>& places, float sole = 0);

    const SkeletonData& GetSkeleton() const { return m_skeleton; } // of size 1
    void WriteSkeleton(PackWriter& pack, const std::string& name) const { m_sized.Write(pack, name); }
    float GetSize() const { return m_size; }
    const std::vector<Leg>& GetLegs() const { return m_legs; }
    std::vector<std::string> GetBones(const std::string& name) const; // throws for an unknown one
    std::vector<std::string> GetBones(const std::vector<std::string>& names) const;
    Vec3 GetPlace(const std::string& bone) const;

private:
    float m_size;
    SkeletonData m_skeleton;
    SkeletonData m_sized;
    std::vector<Leg> m_legs;
};

// Begins as the creature is built. Each call adds to what the pose has.
class BodyPose
{
public:
    BodyPose(const BodyPlan& plan) : m_pPlan(&plan) {}

    // Beyond the parent; a chain shares it evenly among its bones.
    BodyPose Turn(const std::string& bone, float pitch, float yaw = 0, float roll = 0) const;
    // The right one, and the left one as its mirror image.
    BodyPose Both(const std::string& bone, float pitch, float yaw = 0, float roll = 0) const;
    // A wave that runs down a chain, so many of its lengths at once.
    BodyPose Wave(const std::string& chain, float phase, float waves, float pitch, float yaw = 0,
                  float roll = 0) const;
    BodyPose Move(const std::string& bone, const Vec3& way) const; // with all that hangs from it
    // The foot of a leg, from where it stands. A pitch lifts the heel.
    BodyPose Step(int leg, const Vec3& way, float pitch = 0) const;
    // How far, from 0 to 1, the legs go with the body in place of standing.
    BodyPose Carry(float share) const;
    // The way that it has come: root motion.
    BodyPose Travel(const Vec3& way) const;

    static BodyPose Mix(const BodyPose& from, const BodyPose& to, float t);
    std::vector<BoneLocal> GetBones() const;

private:
    class Solver;
    using Numbers = std::map<int, Vec3>; // by bone or leg

    const BodyPlan* m_pPlan;
    Numbers m_turns; // pitch, yaw, roll
    Numbers m_moves;
    Numbers m_steps;
    Numbers m_footPitches; // x
    Vec3 m_travel = {};
    float m_carry = 0;
};

struct BodyKey
{
    float m_seconds;
    BodyPose m_pose;
};

// It eases from key to key; the first lies at 0. A single key is a pose.
AnimData MakeAnim(const std::vector<BodyKey>& keys);
// The last key must be the first again, but for its travel.
AnimData MakeCycle(const std::vector<BodyKey>& keys);
// The same by a function: the phase runs from 0 to 1.
AnimData MakeAnim(float seconds, const std::function<BodyPose(float phase)>& getPose);
AnimData MakeCycle(float seconds, const std::function<BodyPose(float phase)>& getPose);
// For an additive layer: how the animation differs from that pose.
AnimData MakeAdditive(AnimData anim, const BodyPose& base);

// A cycle on foot, in which a foot that stands does not slide.
struct Stride
{
    float m_speed; // metres a second
    float m_seconds;
    std::vector<float> m_falls; // the phase at which each foot comes down
    float m_lift;
    float m_stance = 0.6f;                            // the share of the time for which a foot stands
    float m_heading = 0;                              // 180: backwards
    std::function<BodyPose(float phase)> m_body = {}; // how the rest moves
};
AnimData MakeGait(const BodyPlan& plan, const Stride& stride);

// The mesh of a plan. What it is made of:
//
//     "skin", "chitin", "scales", "fur", "bark" and "rock", all in the colours of the shapes; "shroud", a
//     cloth with a ragged hem, "wing", and "leaves" on a twig, all seen from either side; "glow", which needs
//     no light
class Sculpture
{
public:
    Sculpture(PackWriter& pack, const BodyPlan& plan) : m_pack(pack), m_plan(plan) {}

    Sculptor On(const std::string& hide, const std::string& bone);
    Sculptor Along(const std::string& hide, const std::vector<std::string>& bones, float softness = 0.05f);
    Sculptor Form(const std::string& hide, SkinningAt skinning);

    // The mesh and its skeleton.
    void Write(const std::string& name);

private:
    PackWriter& m_pack;
    const BodyPlan& m_plan;
    MeshSetData m_set;
    MeshSetData::Mesh& m_mesh = m_set.AddMesh();
    std::map<std::string, int> m_hides;
};
