#pragma once

#include "Camera/CameraInterface.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// The free camera for debugging: it flies, or circles the entity that was last in the middle of its view. It
// moves by real time, so also while the game stands still.
struct OrbexCamera
{
    static constexpr int Kind = KIND_ORBEX_CAMERA;

    // What a key puts back.
    struct Settings
    {
        float m_fov = 75; // degrees
        float m_focalDistance = 9;
        float m_blurMinDistance = 3; // 0: no depth of field
        bool m_orbiting = false;
        float m_orbitDistance = 5;
        Vec3 m_orbitOffset = {};
        GDBHandle m_orbitTarget; // none: the first player
    };

    GDBHandle m_handle;
    CameraInterface m_interface;
    Matrix44 m_matrix = MatrixIdentity;
    Settings m_settings;
    bool m_debugPause = false;

    static bool Create(const NamedData* node, GDBHandle* out);

private:
    void Prepare();
    void Update();
    void PickTarget();
    void UpdateFree(float seconds);
    void UpdateOrbit(float seconds);
    void Turn(const Vec3& yawAxis, float rate);
    void HandleInput(float seconds);
    void ChangeDepthOfField(float seconds);
    void DrawDebug() const;
};
