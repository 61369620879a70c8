#pragma once

#include "Base/Math.h"

#include <cstdint>

struct GDBHandle;
struct NamedData;

enum CameraType : std::int32_t
{
    CAMERA_NONE = -1,
    CAMERA_FOLLOW = 0,
    CAMERA_SHOT = 1,
    CAMERA_CUT_SCENE = 2,
    CAMERA_ZOOM_TO_ENTITY = 3,
    CAMERA_SPLINE = 4,
    CAMERA_WAND_DUEL = 5,
    CAMERA_DEBUG = 6, // places the render camera itself
    CAMERA_ORBEX = 7,
    CAMERA_TYPE_COUNT,
};

// A shake that dies away between two times of the game clock, unscaled.
struct CameraShake
{
    float m_amplitude = 0; // degrees
    float m_start = 0;
    float m_end = 0;
    bool m_translate = false; // it moves the view in place of turning it
};

// What the manager knows of a camera. It lies in the camera's record, and points into it.
struct CameraInterface
{
    CameraType m_type = CAMERA_NONE;
    const GDBHandle* m_pHandle = nullptr;
    void* m_pOwner = nullptr;      // handed to every callback
    Matrix44* m_pMatrix = nullptr; // null while it has no view
    Vec3* m_pAimPoint = nullptr;   // may be null, as may the shake
    float* m_pFov = nullptr;       // across the width, in radians; of the two debug cameras in degrees
    CameraShake* m_pShake = nullptr;
    void (*m_pfnUpdate)(void* owner) = nullptr;       // once a frame, while it is the active camera
    void (*m_pfnOnActivate)(void* owner) = nullptr;   // the manager still answers for the camera before it
    void (*m_pfnOnDeactivate)(void* owner) = nullptr; // may be null, as may the next
    void (*m_pfnLiveformUpdate)(void* owner, NamedData* node) = nullptr;
};

// A camera's registration. Who activates a camera keeps it, only to hand it back.
struct CameraContext
{
    const GDBHandle* m_pHandle;
    CameraInterface* m_pInterface;
    std::int32_t m_references; // activations that are not given back yet
};
