#pragma once

#include "Base/Math.h"

#include <cstdint>

struct GDBHandle;
struct CameraContext;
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
    CAMERA_DEBUG = 6,
    CAMERA_ORBEX = 7,
};

// Chooses the camera that the scene is seen through, and places the render camera. Main thread only.
class CameraMgr
{
public:
    static void Init(); // with the mission's other managers
    static void Shutdown();
    // Finds the screens of the health bars, once.
    static void CreateHud();

    static void Update();
    static void BroadcastLiveformUpdate(NamedData* node);

    // Right before an activation or deactivation; 0 cuts.
    static void RequestBlend(float seconds);
    static bool DeactivateContext(CameraContext* context);
    static void SetCutSceneView(const Matrix44& matrix, float fieldOfView);

    // Null without an active camera.
    static const Matrix44* GetActiveCameraMatrix();
    static const Vec3* GetActiveCameraAimPoint();
    static GDBHandle GetAimedEntity(); // under the reticule
    static bool IsCinematic();
    static void SetMultiTargetCount(int count); // of the slowing spell, for its reticule

    static CameraContext* ActivateByType(CameraType type);
    // Where the hero wants the view turned to in this frame; null: nowhere.
    static void SetPlayerLookAt(const Vec3* point);
    static const GDBHandle* GetActiveCameraHandle(); // of its entity
    static CameraType GetActiveCameraType();
};
