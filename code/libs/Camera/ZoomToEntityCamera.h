#pragma once

#include "Camera/CameraInterface.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// Flies from the view before it towards an entity, stays for a while and ends itself. The player is locked
// meanwhile. Times are those of the scaled game clock.
struct ZoomToEntityCamera
{
    static constexpr int Kind = KIND_ZOOM_CAMERA;

    GDBHandle m_handle;
    CameraInterface m_interface;
    NameKey m_name;
    NameKey m_targetName; // scripts may name another before they activate the camera
    Matrix44 m_matrix = MatrixIdentity;
    float m_fov = 0;
    CameraShake m_shake;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* camera);

private:
    enum class State
    {
        Finished,
        ZoomingIn,
        Holding,
    };

    void Prepare();
    void OnDeactivate();
    void Update();
    void Advance();
    bool FindTargetPoint(Vec3* out) const;

    float m_blendInDuration = 0;
    float m_zoomInDuration = 0;
    float m_holdDuration = 0;
    float m_zoomOutDuration = 0;
    float m_focusHeight = 0;
    float m_stopProximity = 0;

    State m_state = State::Finished;
    float m_progress = 0;
    float m_holdEnd = 0;
    Vec3 m_startPosition = {};
    Vec3 m_startForward = {};
    Vec3 m_targetPoint = {}; // at the activation
};
