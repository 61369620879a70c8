#pragma once

#include "Camera/CameraInterface.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// The camera that movies and scripts place by hand (CameraMgr::SetCutSceneView). The manager makes the one.
struct CutSceneCamera
{
    static constexpr int Kind = KIND_CUT_SCENE_CAMERA;

    GDBHandle m_handle;
    CameraInterface m_interface;
    Matrix44 m_matrix = MatrixIdentity;
    float m_fov = 75 * DegreesToRadians;

    static bool Create(const NamedData* node, GDBHandle* out);

private:
    void OnActivate();
    void OnDeactivate();
    void Update();
};
