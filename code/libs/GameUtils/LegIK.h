#pragma once

#include "Base/Math.h"

#include <cstdint>

struct AnimObj;

// A character's skeleton faces the other way than its world matrix: this takes its bones into the world.
Matrix44 GetPoseFrame(const Matrix44& world);

// Positions are in world space.
struct LegIKLeg
{
    std::int32_t m_hip = -1; // bones
    std::int32_t m_knee = -1;
    std::int32_t m_ankle = -1;
    std::int32_t m_toe = -1;
    AnimObj* m_pAnimObj = nullptr;
    Vec3 m_lastAnkle = {};
    Vec3 m_lastToe = {};
    Vec3 m_target = {}; // the ground under the foot
    Vec3 m_groundNormal = { 0, 1, 0 };
    float m_footHeight = 0;     // of the ankle above that ground
    float m_alignHeight = 0.1f; // an ankle that is animated lower stands, and turns to the ground
    float m_toeHeight = 0.03f;  // a toe that is animated lower stands
    bool m_useKneePole = true;  // the knee bends about its bone's y axis

    bool HasBones() const { return m_pAnimObj && m_hip >= 0 && m_knee >= 0 && m_ankle >= 0 && m_toe >= 0; }
    bool IsPosed() const; // they were animated in this frame
};

// For creatures with any number of legs, or none: the root stays on the ground below it.
struct NpcLegIK
{
    float m_maxRaise = 0.5f; // of a foot
    float m_maxDrop = 1.5f;
    Vec3 m_rootProbeOffset = { 0, 2, 0 };
    Vec3 m_footProbeOffset = { 0, 0.5f, 0 };
    bool m_fixedProbeLength = false; // 3, in place of twice the offset
    std::int32_t m_legCount = 0;
    LegIKLeg* m_pLegs = nullptr; // the owner's
    bool m_legsEnabled = false;
    bool m_debug = false;
    Vec3 m_lastGroundHit = {};
    Vec3 m_lastRootProbe = {};
};

// Keeps a walker on uneven ground: lifts or lowers it, bends its legs and turns its feet. Once in a frame,
// after AnimMgr::Update. `world` is the character's own matrix, whose position changes; `cell` its portal
// cell.
struct LegIK
{
    struct Foot
    {
        Vec3 m_ankle;
        Vec3 m_toe;
        Vec3 m_target;
        Vec3 m_groundNormal;
        float m_height;
    };

    bool m_enabled = true; // off: the root follows the ground below itself instead of the feet
    float m_maxRaise = 0;  // of a foot
    float m_maxDrop = 0;
    Vec3 m_rootProbeOffset = {};
    Vec3 m_footProbeOffset = {};
    LegIKLeg m_legA;
    LegIKLeg m_legB;
    AnimObj* m_pAnimObj = nullptr;
    bool m_legsEnabled = true;
    float m_supportWeight = 1; // 1: leg B carries the root; 0: leg A
    Vec3 m_lastRootProbe = {};

    // A bone of -1 turns the legs off.
    void Init(AnimObj* object, int hipB, int kneeB, int ankleB, int toeB, int hipA, int kneeA, int ankleA,
              int toeA);
    void Update(int cell, Matrix44* world);
    void GetResult(Foot* footA, Foot* footB) const;

    // The steps of Update.
    void UpdateLegs(Matrix44* world, int cell, bool rootOnly);
    static void ProbeFoot(const Matrix44& world, LegIKLeg* leg, int cell, const Vec3& probeOffset,
                          float maxRaise, float maxDrop);
    static void SolveLeg(const Matrix44& world, const LegIKLeg& leg);

    static void UpdateNpc(Matrix44* world, NpcLegIK* legs, int cell);
    static void ProbeGround(Matrix44* world, NpcLegIK* legs, int cell);
};
