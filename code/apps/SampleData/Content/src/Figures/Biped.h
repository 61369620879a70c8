#pragma once

#include "SampleData/Content/src/Figures/BodyPlan.h"

// What goes on two legs: where its joints lie, those of the limbs on its right.
struct Proportions
{
    Vec3 m_hips;
    Vec3 m_spine;
    Vec3 m_chest;
    Vec3 m_neck;
    Vec3 m_head;
    Vec3 m_shoulder;
    Vec3 m_elbow;
    Vec3 m_wrist;
    Vec3 m_hip;
    Vec3 m_knee;
    Vec3 m_ankle;
    float m_sole; // how far it reaches ahead of the ankle
};

// "Hips", "Spine", "Spine2", "Neck", "Head" and "Jaw"; with "Left" and "Right": "Arm", "ForeArm", "Hand",
// "UpLeg", "Leg" and "Foot". Its left leg is the first.
BodyPlan MakeBiped(const Proportions& proportions, float size = 1);

// Its right or left arm, with a fist of three fingers, and the leg, as thick as that beside their lengths.
struct Brawn
{
    std::string m_hide;
    std::uint32_t m_skin;
    std::uint32_t m_shade; // of joints and nails
    float m_arm = 0.2f;
    float m_leg = 0.22f;
    Sculptor::Paint m_paint = {};
};
void AddLimbs(Sculpture& shape, const BodyPlan& biped, const Side& side, const Brawn& brawn);

// A heavy walk from that posture. Its left foot comes down at the beginning, the right one half-way.
AnimData MakeTread(const BodyPlan& biped, const BodyPose& posture, float speed, float seconds, float lift,
                   float armSwing);
