#pragma once

#include "Camera/CameraInterface.h"
#include "Camera/FollowFraming.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"

#include <cfloat>

// What the follow camera carries from one frame to the next. All of it begins anew each time that the camera
// takes over; what is to last longer belongs in FollowCamera.
struct FollowCameraMotion
{
    struct Focus
    {
        Vec3 m_point = {};
        float m_weight = 0; // the share of the way that this frame turns; 0: there is none
    };

    Vec3 m_offsetDirection = { 0, 0, -1 }; // level, towards the camera

    float m_stickX = 0; // smoothed
    float m_stickY = 0;
    float m_yawAcceleration = 0;
    bool m_wasAiming = false;
    Vec3 m_probePoint = {}; // what was in the middle of the view when aiming began or ended
    float m_probeTime = -1;
    bool m_targetSnap = false;
    float m_targetSnapTime = 0;
    Focus m_ownFocus;

    bool m_hasCoverNormal = false;
    Vec3 m_coverNormal = {};
    float m_coverSideBlend = 0; // from 0 to 1 the camera changes sides
    Vec3 m_lagPoint = {};       // is dragged behind the player: it tells the slope that he runs on

    Vec3 m_viewForward = { 0, 0, 1 };
    Vec3 m_smoothedPosition = {};
    Vec3 m_smoothedForward = { 0, 0, 1 };
    float m_allowedDistance = FLT_MAX;
    bool m_blocked = false;
    bool m_cut = false; // the next placing is not smoothed
    float m_lift = 0;
};

// The hero's camera: it circles a point above him under the stick or the mouse, keeps him to one side, and
// comes closer where a wall is in the way. It also finds what he aims at.
struct FollowCamera : FollowCameraMotion
{
    static constexpr int Kind = KIND_FOLLOW_CAMERA;

    GDBHandle m_handle;
    CameraInterface m_interface;
    NameKey m_name;
    Matrix44 m_matrix = MatrixIdentity;
    float m_fov = 0;
    Vec3 m_aimPoint = {};
    CameraShake m_shake;

    float m_pitch = 0; // radians; above 0 it looks down. He finds it again after another camera

    static bool Create(const NamedData* node, GDBHandle* out);
    static FollowCamera* Find(); // null when the location has none

    void SetDistanceOverride(float distance); // 0: its own
    // Of the offset direction's heading: radians from z towards x. A maximum below the minimum wraps round.
    void SetYawLimits(float minimum, float maximum, bool on);
    void SetTargetFov(float radians); // of a point of interest that is looked at; 0: its own again

private:
    static constexpr float LagDistance = 2;

    void Init(const NamedData& node);
    void Update();
    void Attach();
    void Detach();
    void LoadParameters(const NamedData& node);
    void LiveformUpdate(NamedData* node);
    static void Term(void* camera);

    void UpdateView(const Player& player, bool smooth);
    int GetCell(const Player& player) const;
    void MarkNearCharacter(const Vec3& position, int cell);
    void SetNearCharacter(const GDBHandle& character);
    float GetZoom() const; // how much narrower than usual the view is
    void RequestReticule(const Player& player) const;
    void DrawDebug() const;

    // Steering
    void ProcessInput(const Player& player, float seconds);
    void SetPitch(float pitch); // within its limits
    void HoldAimedPoint(const Player& player, bool stickMoves);
    void UpdateTargetSnap(const Player& player);
    void SnapToLockOn();
    float AssistAim(bool stickMoves);
    float AccelerateYaw(bool aiming);
    float GetHeading() const;
    void ApplyYawLimits();
    void TurnWithCover(const Player& player);
    void TurnInTheOpen(const Player& player, bool lagPulled);
    bool PullLagPoint(const Vec3& position);

    // Placing
    void Place(const Player& player, bool smooth);
    Focus TakeFocus();
    bool TurnToFocus(const Focus& focus, const Vec3& player, const Vec3& target);
    Vec3 GetPitchedDirection() const;
    Vec3 AvoidWalls(const Vec3& centre, const Vec3& wanted, int cell);
    Vec3 Lift(const Vec3& centre, const Vec3& position, int cell, bool lookingAtFocus);
    void KeepNearPlaneClear(const Vec3& centre, int cell);

    FollowFraming m_framing;
    EntityRef<Player> m_player;
    GDBHandle m_nearCharacter; // hidden, for the camera is inside him
    float m_minYaw = 0;
    float m_maxYaw = 0;
    bool m_yawLimited = false;
};
