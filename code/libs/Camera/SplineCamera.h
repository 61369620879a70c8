#pragma once

#include "Camera/BezierSpline.h"
#include "Camera/CameraInterface.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"

#include <cstdint>

struct EventRecord;
struct Player;

enum SplineCameraFlags : std::uint32_t
{
    SPLINE_CAMERA_CURRENT = 0x1, // the scene is seen through it
    SPLINE_CAMERA_APPLY_TILT = 0x2,
    SPLINE_CAMERA_ROLL_PENDING = 0x4,
    SPLINE_CAMERA_FORCE_SPRINT = 0x8,
    SPLINE_CAMERA_DISABLE_COVER = 0x10,
    SPLINE_CAMERA_AIMING = 0x20, // the stick turns the view, within limits
    SPLINE_CAMERA_USE_RETICULE = 0x40,
    SPLINE_CAMERA_REVERSE = 0x80,
    SPLINE_CAMERA_RETICULE_HIDDEN = 0x100, // for mission scripts
};

// A camera that rides on one spline and looks at another, both at the place of the second that is nearest to
// the player, or that runs ahead of him at a given speed. A spline or player that is missing when it is
// activated ends the program.
struct SplineCamera
{
    static constexpr int Kind = KIND_SPLINE_CAMERA;

    GDBHandle m_handle;
    CameraInterface m_interface;
    NameKey m_name;
    Matrix44 m_matrix = MatrixIdentity;
    Vec3 m_aimPoint = {};
    float m_fov = 0;       // eases to the next
    float m_targetFov = 0; // radians
    CameraShake m_shake;
    std::uint32_t m_flags = 0;   // SplineCameraFlags
    std::int32_t m_priority = 0; // among spline cameras

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* camera);
    static SplineCamera* GetActive(); // null while a camera of another type is

    bool Has(std::uint32_t flags) const { return (m_flags & flags) == flags; }
    // "Activate", "Deactivate", "SetCameraSpeed", "SetCameraShake", and "PanCameraToTarget" with its "On" and
    // "Off", which do nothing. Fatal otherwise.
    void HandleEvent(const EventRecord& event);
    bool IsAimingLeft() const; // of the player

private:
    enum class Movement
    {
        Any,
        Forward,
        Reverse,
    };

    // The turn of the view that the stick steers. Radians.
    struct FreeAim
    {
        float m_maxYaw = 0;
        float m_maxUp = 0;
        float m_maxDown = 0;
        float m_yawSpeed = 0; // in a frame
        float m_pitchSpeed = 0;
        float m_smoothing = 0; // shares of the way in a frame, as the next
        float m_centring = 0;
        float m_centreTime = 0;

        float m_countdown = 0;
        float m_yaw = 0;
        float m_pitch = 0;
        float m_smoothedYaw = 0;
        float m_smoothedPitch = 0;

        void Read(const NamedData& node);
        void Update(const Vec3& forward);
    };

    void Init(const NamedData& node);
    void ReadEditableKeys(const NamedData& node);
    void SetFlag(std::uint32_t flag, bool on);
    void Prepare();
    void OnDeactivate();
    void Update();
    void LiveformUpdate(NamedData* node);

    const Player& GetPlayer(const char* operation) const;
    void UpdatePosition(bool damped);
    SplinePos TrackTarget(const BezierSpline& spline);
    bool MayMoveTo(const SplinePos& position) const;
    void UpdateRoll(bool damped);
    void BuildMatrix();
    void ResetShake();
    void UpdateAiming();
    void RenderReticule() const;

    NameKey m_cameraSplineName;
    NameKey m_targetSplineName;
    EntityRef<BezierSpline> m_cameraSpline;
    EntityRef<BezierSpline> m_targetSpline;
    Movement m_movement = Movement::Any;
    float m_targetDamping = 0; // the share of the way that a frame leaves
    float m_cameraDamping = 0;
    float m_tiltDamping = 0;
    float m_fovDamping = 0;
    float m_blendInTime = 0;
    float m_blendOutTime = 0;
    float m_minimumShake = 0;
    FreeAim m_aim;

    SplinePos m_lastPosition; // no segment until it is activated
    float m_speed = 0;
    float m_trackedDistance = -1; // from 0 to 1; below that it keeps to the player
    float m_tilt = 0;             // degrees
    Vec3 m_targetPoint = {};
    Vec3 m_position = {};
    Vec3 m_up = WorldUp;
};
