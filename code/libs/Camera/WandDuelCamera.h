#pragma once

#include "Camera/BezierSpline.h"
#include "Camera/CameraInterface.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"

// The camera of a duel, which the boss battle steers.
struct WandDuelCamera
{
    static constexpr int Kind = KIND_WAND_DUEL_CAMERA;

    GDBHandle m_handle;
    CameraInterface m_interface;
    Matrix44 m_matrix = MatrixIdentity;

    // The battle writes these.
    float m_fov = 1.309f;
    Vec3 m_lookAt = {};
    Vec3 m_position = {};
    bool m_useSpline = true; // for the position and the roll, while there is one
    EntityRef<BezierSpline> m_spline;
    float m_splineDistance = 0; // from 0 to 1

    static bool Create(const NamedData* node, GDBHandle* out);

private:
    void Update();
};
