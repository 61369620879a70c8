#pragma once

// Poses and animations of the sample person:
//
//     const PersonPose ready = PersonPose().RightArm(60, 10, 40);
//     const PersonPose bow = PersonPose().Hips({ 0, -0.05f, -0.1f }).Pelvis(30).Chest(25).Head(10);
//     MakeAnim({ { 0, ready }, { 0.6f, bow }, { 1.5f, ready } }).Write(pack, "hero/bow");
//     MakeGait({ .m_speed = 1, .m_frames = 36 }).Write(pack, "hero/stroll");
//
// Places are metres in the person's own axes: x to the right, y up, z ahead. Angles are degrees: a pitch
// bends forwards, a yaw turns to the right, a roll leans to the right.

#include "SampleData/Formats/AnimData.h"

#include <vector>

// Begins as standing at ease.
class PersonPose
{
public:
    // From where they are when standing. They sink further where a foot could not reach its place.
    PersonPose Hips(const Vec3& offset) const;
    // Each turns all above it.
    PersonPose Pelvis(float pitch, float yaw = 0, float roll = 0) const;
    PersonPose Chest(float pitch, float yaw = 0, float roll = 0) const;
    PersonPose Head(float pitch, float yaw = 0, float roll = 0) const;
    // From hanging down: swung forwards, spread sideways, the elbow bent, the forearm turned inwards, and the
    // hand raised. With the hand at 0 the wand points 30 degrees above the forearm.
    PersonPose LeftArm(float swing, float spread, float elbow, float inwards = 0, float hand = 0) const;
    PersonPose RightArm(float swing, float spread, float elbow, float inwards = 0, float hand = 0) const;
    // The place of the sole; the knee finds its own. A pitch lifts the heel, or, below 0, the toes.
    PersonPose LeftFoot(const Vec3& place, float pitch = 0, float yaw = -8) const;
    PersonPose RightFoot(const Vec3& place, float pitch = 0, float yaw = 8) const;
    // The way that it has come, and how far it has turned: root motion. All other places go along.
    PersonPose Travel(const Vec3& way, float yaw = 0) const;
    // The whole pose, turned about the middle of where it stands and then moved.
    PersonPose Placed(const Vec3& offset, float yaw = 0) const;

    static PersonPose Mix(const PersonPose& from, const PersonPose& to, float t);
    std::vector<BoneLocal> GetBones() const; // of the body

private:
    struct Angles
    {
        float m_pitch;
        float m_yaw;
        float m_roll;
    };
    struct Arm
    {
        float m_swing = 0;
        float m_spread = 9;
        float m_elbow = 14;
        float m_inwards = 10;
        float m_hand = 0;
    };
    struct Foot
    {
        Vec3 m_place;
        float m_pitch;
        float m_yaw;
    };
    class Solver;

    template<class Part>
    PersonPose With(Part PersonPose::*part, const Part& value) const;

    // Nothing but numbers, which Mix relies on.
    Vec3 m_travel = {};
    float m_travelYaw = 0;
    Vec3 m_hips = { 0, -0.008f, 0 };
    Angles m_pelvis = {};
    Angles m_chest = {};
    Angles m_head = {};
    Arm m_leftArm;
    Arm m_rightArm;
    Foot m_leftFoot = { { -0.12f, 0, 0 }, 0, -8 };
    Foot m_rightFoot = { { 0.12f, 0, 0 }, 0, 8 };
};

struct PoseKey
{
    float m_seconds;
    PersonPose m_pose;
};

// It eases from key to key; the first lies at 0. A single key is a pose.
AnimData MakeAnim(const std::vector<PoseKey>& keys);
// The last key must be the first again, but for its travel.
AnimData MakeCycle(const std::vector<PoseKey>& keys);
// For an additive layer: how the animation differs from standing at ease.
AnimData MakeAdditive(AnimData anim);

// Two steps, in which a foot that stands does not slide.
struct Gait
{
    float m_speed;
    int m_frames;
    float m_heading = 0;     // 90: to the right; 180: backwards
    float m_stance = 0.55f;  // the share of the time for which a foot stands; below a half it runs
    float m_lift = 0.07f;    // of a foot
    float m_crouch = 0.015f; // of the hips
    float m_lean = 3;
    float m_armSwing = 22;
    float m_elbow = 20;
    float m_bank = 0; // rolls it to the right
};
AnimData MakeGait(const Gait& gait);
// Towards eight headings: "<prefix>0", "<prefix>45" and so on.
void AddGaitAround(PackWriter& pack, const std::string& prefix, Gait gait);
