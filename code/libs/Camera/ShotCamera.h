#pragma once

#include "Camera/CameraInterface.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameUtils/TimedValues.h"

// The short look at the target of the player's last spell: it takes over the view, waits until the target
// rests, pulls back and ends itself. It ends early when the target goes or a wall is in the way.
struct ShotCamera
{
    static constexpr int Kind = KIND_SHOT_CAMERA;

    GDBHandle m_handle;
    CameraInterface m_interface;
    NameKey m_name;
    Matrix44 m_matrix = MatrixIdentity;
    float m_fov = 0;
    CameraShake m_shake;

    static bool Create(const NamedData* node, GDBHandle* out);

private:
    void Prepare();
    void Update();
    void LiveformUpdate(NamedData* node);

    void WaitForRest(const Vec3& target);
    bool PullBack(float seconds);
    bool Orbit(const Vec3& pivot, float seconds);
    void DrawDebug(const Vec3& pivot) const;

    float m_shotFov = 0;
    GDBHandle m_target;
    Vec3 m_lastTargetPosition = {};
    std::int32_t m_restCount = 0;
    bool m_pullingBack = false;
    float m_pullBackStart = 0;

    // The orbit. Each value blends to its goal; angles are degrees.
    Vec3 m_pivotOffset = {}; // from the target
    Vec3 m_pivotOffsetGoal = {};
    float m_yaw = 0;
    float m_pitch = 90;    // from straight up
    float m_yawOffset = 0; // by which the view passes the pivot
    float m_yawOffsetGoal = 0;
    float m_distance = 1;
    float m_distanceGoal = 1;
    float m_blend = 0; // the share of the way in a frame
    DampedShake m_roll;
};
