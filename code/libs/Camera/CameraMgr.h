#pragma once

#include "Camera/CameraInterface.h"
#include "Camera/HealthBar.h"
#include "Camera/Reticule.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct Player;
struct RenderCamera;

// Live tweaks.
struct CameraSwitches
{
    bool m_aimRays = false;
    bool m_occlusionRays = false;
    bool m_debugText = false;
    bool m_composition = false;
    bool m_grid = false;
    bool m_settings = false;
    bool m_lists = false;
    bool m_targetAxes = false;

    bool m_hideOverlays = true; // the lists, and what the free camera shows; a key toggles it
    bool m_suppressReticule = false;
};
extern CameraSwitches g_cameraSwitches;

// Chooses the camera that the scene is seen through, and places the render camera and the listener. Of the
// cameras that are activated, that of the highest type counts: free, cut-scene, duel, zoom, spline, shot,
// follow. It also owns the reticule and the health bars. Main thread, or the loading thread while a location
// is loaded.
class CameraMgr
{
public:
    static void RegisterDebugSwitches(); // at start-up
    static void Init();                  // with the mission's other managers
    static void CreateHud();             // once the location's effects and screens are there
    static void Shutdown();              // after the entities

    static void Update();
    static void SkipFrontEndRequests(); // in the next update, movies neither take nor give back the camera
    static void BroadcastLiveformUpdate(NamedData* node);

    // ---- Choosing

    // For the cameras themselves. Both arguments last until the removal.
    static void AddCamera(const GDBHandle* handle, CameraInterface* camera);
    static void RemoveCamera(const GDBHandle* handle);

    static void* FindCameraOwner(CameraType type); // of the first of that type; null without one

    // Activations are counted. By type it is the first camera of that type. Null when there is none.
    static CameraContext* ActivateByType(CameraType type);
    static CameraContext* ActivateByHandle(const GDBHandle* handle);
    // False for a camera that is gone or not activated. After the last one the player attaches his own.
    static bool DeactivateContext(CameraContext* context);
    static bool DeactivateByType(CameraType type);
    static bool DeactivateByInterface(const CameraInterface* camera);
    // Right before an activation or deactivation; 0 cuts.
    static void RequestBlend(float seconds);

    // ---- The active camera. Without one: null, 0 or CAMERA_NONE. During a blend the view is the blended
    // one.

    static CameraType GetActiveCameraType();
    static const GDBHandle* GetActiveCameraHandle(); // of its entity
    static std::uint32_t GetActiveCameraId();        // of that handle, or GDBHandle::NoId
    static void* GetActiveCameraOwner();
    static const Matrix44* GetActiveCameraMatrix();
    static const Vec3* GetActiveCameraPosition();
    static float GetActiveCameraFov(); // across the width, in radians
    static const Vec3* GetActiveCameraAimPoint();
    static bool IsAimingSplineCameraActive();
    static bool IsCinematic(); // the player is locked

    static void SetCutSceneView(const Matrix44& matrix, float fieldOfView);

    // In degrees and unscaled seconds. Nothing for a camera that cannot shake.
    static void StartShake(float amplitude, float duration, bool translate = false);
    static bool IsShaking();
    static bool ApplyShake(const CameraShake& shake, Matrix44* view); // false when it does not run

    // ---- Where the follow camera turns to

    // Where the hero wants the view turned to, until he says otherwise; null: nowhere.
    static void SetPlayerLookAt(const Vec3* point);
    static bool IsPlayerLookingAt();
    // For one update, which turns by that share of the way.
    static void SetMissionFocus(const Vec3& point, float weight);

    // ---- Aiming

    static GDBHandle GetAimedEntity(); // under the reticule
    static GDBHandle GetLockOnTarget();
    static void SetMultiTargetCount(int count); // of the slowing spell, for its reticule

    static const Reticule& GetReticule();
    static void SetReticuleState(ReticuleState state); // the next update chooses again

    static HealthBar& GetHealthBar(HealthBarSlot slot);
    static void SetHealthBar(HealthBarSlot slot, float value, float maximum);

    // ---- Geometry

    // Whether an edge of the near plane of such a view touches anything solid but the players.
    static bool IsNearPlaneBlocked(const Vec3& direction, float fov, const Vec3& position);
    // The point under a pixel, so far in front of the view.
    static Vec3 ScreenPointToWorld(const Matrix44& view, const RenderCamera& camera, float x, float y,
                                   float fov, float distance);
    // Pixels and depth, as the render camera sees it. False, and out untouched, outside the view.
    static bool ProjectToScreen(const Vec3& point, Vec3* out);
    static int GetCharacterCell(const GDBHandle& character); // the outside when he is gone

    // ---- Debug drawing, in pixels and ARGB

    static void DrawLine2DLocked(std::uint32_t colour, float x1, float y1, float x2, float y2);
    static void DrawCircle2DLocked(float x, float y, float radius, std::uint32_t colour);
    static void SetDebugTextColour(std::uint32_t colour);
};
