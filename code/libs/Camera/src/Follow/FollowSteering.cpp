// What turns the follow camera: the stick, the aids to aiming, cover and the sprint.
#include "Camera/FollowCamera.h"

#include "AI/AIGeometry.h"
#include "AI/TargetMgr.h"
#include "Camera/CameraMgr.h"
#include "Camera/src/Aiming.h"
#include "Camera/src/CameraMath.h"
#include "Camera/src/LookInput.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/DebugShapes.h"
#include "MissionMgr/MissionMgr.h"
#include "Physics/PhysIntersect.h"
#include "Player/Player.h"
#include "gfx/Gfx.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
// Radians in a second, at full deflection.
constexpr float YawSpeed = 1.5f;
constexpr float PitchSpeed = 1.05f;
constexpr float AimingSpeedFactor = 1.2f;
constexpr float StickSmoothing = 0.8f;

constexpr float SnapSeconds = 0.3f;
constexpr float NearestSnapSquared = 3;

// Fine near the middle, and at its full rate before the rim.
LookInput ReadStick()
{
    constexpr float Gain = 1.3f;
    const LookInput raw = LookInput::Read();
    const float x = std::clamp(raw.x * Gain, -1.0f, 1.0f);
    const float y = std::clamp(raw.y * Gain, -1.0f, 1.0f);
    const float length = std::hypot(x, y);
    const float scale = length > 0 && length < 1.1f ? BiasCurve(std::min(length, 1.0f), 3) / length : 1;
    return { x * scale, y * scale };
}

float WrapTurn(float radians)
{
    return radians - 2 * Pi * std::floor(radians / (2 * Pi));
}

bool SnapsBriefly()
{
    return g_gameSettings.m_aimAssist1 && !MissionMgr::IsChallengeMode();
}

bool SnapsForGood()
{
    return g_gameSettings.GetAimAssistSwitch2();
}
}

void FollowCamera::ProcessInput(const Player& player, float seconds)
{
    const LookInput stick = ReadStick();
    const bool stickMoves = stick.x != 0 || stick.y != 0;
    Approach(&m_stickX, stick.x, StickSmoothing);
    Approach(&m_stickY, stick.y, StickSmoothing);

    HoldAimedPoint(player, stickMoves);
    float rate = GetLookSensitivity() * seconds / GetZoom();
    if (player.m_aiming)
    {
        SnapToLockOn();
        rate *= AimingSpeedFactor * AssistAim(stickMoves);
    }

    const float yaw = m_stickX + AccelerateYaw(player.m_aiming);
    m_offsetDirection = RotateAboutVertical(m_offsetDirection, yaw * YawSpeed * rate);
    SetPitch(m_pitch - m_stickY * PitchSpeed * rate);
    if (m_yawLimited)
        ApplyYawLimits();
}

void FollowCamera::SetPitch(float pitch)
{
    m_pitch = std::min(std::max(pitch, m_framing.m_parameters.m_minPitch), m_framing.m_parameters.m_maxPitch);
}

// As aiming begins or ends the camera moves: what is in the middle of the view stays there meanwhile.
void FollowCamera::HoldAimedPoint(const Player& player, bool stickMoves)
{
    constexpr float Reach = 100;
    constexpr float HoldSeconds = 0.3f;
    const float now = g_gameClock.m_totalSeconds;
    if (player.m_aiming != m_wasAiming && m_lift == 0)
    {
        const Vec3 ray = m_smoothedForward * Reach;
        const Vec3 beside =
            ClosestPointOnSegment(m_smoothedPosition, m_smoothedPosition + ray, player.GetPosition());
        RayQueryResult hit;
        if (PhysIntersect::RayTest(&hit, beside + m_smoothedForward, ray, GetCell(player), PHYS_ANY,
                                   PhysFilter::Except(COLLISION_NO_SPELLS),
                                   TRIANGLE_NO_SHOTS | TRIANGLE_NO_BODIES | TRIANGLE_NO_CAMERA))
        {
            m_probePoint = hit.m_point;
            m_probeTime = now;
        }
    }
    if (stickMoves || now - m_probeTime >= HoldSeconds)
        m_probeTime = -1;
    if (m_probeTime < 0)
        return;
    m_ownFocus = { m_probePoint, 1 };
    if (g_cameraSwitches.m_debugText)
        DebugDrawText3D(m_probePoint, "c");
}

void FollowCamera::UpdateTargetSnap(const Player& player)
{
    Aiming::LockOn& lockOn = g_aiming.m_lockOn;
    // The slowing spell paints several targets, so the view must stay free.
    if (!player.m_aiming || player.m_loadout.m_current.m_type == SPELL_TARDIVIA)
    {
        m_targetSnap = false;
        if (std::exchange(lockOn.m_held, false) && !player.m_aiming)
            m_cut = true;
    }
    else if (!m_wasAiming && lockOn.IsValid() && (SnapsBriefly() || SnapsForGood()))
    {
        m_targetSnap = true;
        m_targetSnapTime = SnapSeconds;
        lockOn.m_held = SnapsForGood();
    }
}

void FollowCamera::SnapToLockOn()
{
    const Aiming::LockOn& lockOn = g_aiming.m_lockOn;
    if (!m_targetSnap || !lockOn.IsValid())
        return;
    m_targetSnap = Flattened(lockOn.m_point - m_smoothedPosition).LengthSquared() >= NearestSnapSquared;
    if (!m_targetSnap)
        return;
    m_ownFocus = { lockOn.m_point, SnapsForGood() ? 0.5f : 1 };
    m_targetSnapTime -= g_gameClock.m_stepSeconds;
    m_probeTime = -1;
}

// The share of its speed that the view keeps: down to a half with an enemy in its middle.
float FollowCamera::AssistAim(bool stickMoves)
{
    constexpr float Radius = 0.4f; // of the screen's half width
    if (!g_gameSettings.GetAimAssistSwitch3())
        return 1;
    if (SnapsBriefly() && !SnapsForGood() && (m_targetSnapTime < 0 || stickMoves))
        m_targetSnap = false;

    const GDBHandle& target = g_aiming.m_assistTarget;
    Vec3 point, pixel;
    if (!(TargetMgr::GetTargetAimPoint(&target, &point) || TargetMgr::GetTargetPosition(&target, &point)) ||
        !CameraMgr::ProjectToScreen(point, &pixel))
        return 1;
    const float x = 2 * pixel.x / Gfx::GetBackBufferWidth() - 1;
    const float y = 1 - 2 * pixel.y / Gfx::GetBackBufferHeight();
    const float offset = std::hypot(x, 0.8f * y);
    const bool turnsTowards = x * m_stickX + y * m_stickY > 0;
    return offset < Radius ? (1 + BiasCurve(offset / Radius, turnsTowards ? 0.7f : 3)) / 2 : 1;
}

// What a stick that is held to one side adds to itself.
float FollowCamera::AccelerateYaw(bool aiming)
{
    constexpr float Growth = 0.04f; // in a frame
    constexpr float Gain = 1.8f;
    const float limit = BiasCurve(std::abs(m_stickX), 5);
    if (aiming || m_stickX == 0)
        m_yawAcceleration = 0;
    else if (limit > m_yawAcceleration)
        m_yawAcceleration = std::min(m_yawAcceleration + Growth, limit);
    else
        Approach(&m_yawAcceleration, limit, 0.5f);
    return std::copysign(m_yawAcceleration * Gain, m_stickX);
}

float FollowCamera::GetHeading() const
{
    return WrapTurn(std::atan2(m_offsetDirection.x, m_offsetDirection.z));
}

void FollowCamera::ApplyYawLimits()
{
    const float allowed = m_maxYaw >= m_minYaw ? m_maxYaw - m_minYaw : WrapTurn(m_maxYaw - m_minYaw);
    const float pastMinimum = WrapTurn(GetHeading() - m_minYaw);
    if (pastMinimum <= allowed)
        return;
    const float limit = pastMinimum - allowed < 2 * Pi - pastMinimum ? m_maxYaw : m_minYaw;
    m_offsetDirection = RotateAboutVertical({ 0, 0, 1 }, limit);
}

// The camera goes round with a curved wall, and changes sides as it comes to look away from it.
void FollowCamera::TurnWithCover(const Player& player)
{
    constexpr float TurnShare = 0.1f;
    const Vec3& normal = player.m_cover.m_normal;
    if (!std::exchange(m_hasCoverNormal, true))
        m_coverNormal = normal;
    const float turn = GetYawBetween(m_coverNormal, normal) * TurnShare;
    m_coverNormal = RotateAboutVertical(m_coverNormal, turn);
    m_offsetDirection = RotateAboutVertical(m_offsetDirection, turn);

    const float degrees = std::abs(GetYawBetween(normal, m_viewForward)) * RadiansToDegrees;
    const float side = player.m_aiming ? std::round(m_coverSideBlend)
                                       : Smoothstep(std::clamp((degrees - 45) / 90, 0.0f, 1.0f));
    Approach(&m_coverSideBlend, side, 0.5f);
}

// In a sprint the camera swings in behind where he is heading, and takes the slope that he runs on. Behind
// his back it would lead him astray while he still turns.
void FollowCamera::TurnInTheOpen(const Player& player, bool lagPulled)
{
    constexpr float Share = 0.05f;
    m_hasCoverNormal = false;
    Approach(&m_coverSideBlend, 0.0f, Share);
    if (!m_framing.m_mode.m_sprinting)
        return;
    m_offsetDirection =
        RotateAboutVertical(m_offsetDirection, GetYawBetween(m_offsetDirection, -player.m_facing) * Share);
    const float slope = lagPulled ? GetElevation(m_lagPoint - player.GetPosition()) : 0;
    SetPitch(m_pitch + (slope - m_pitch) * Share);
}

bool FollowCamera::PullLagPoint(const Vec3& position)
{
    if (Distance(m_lagPoint, position) <= LagDistance)
        return false;
    m_lagPoint = position + (m_lagPoint - position).Normalized() * LagDistance;
    return true;
}
