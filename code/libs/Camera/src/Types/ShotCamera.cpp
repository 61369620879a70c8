#include "Camera/ShotCamera.h"

#include "Camera/src/CameraDebug.h"
#include "Camera/src/CameraMath.h"
#include "Camera/src/CameraRecord.h"
#include "GameSys/GameTimer.h"
#include "Physics/PhysIntersect.h"
#include "Player/PlayerMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <cmath>

namespace
{
constexpr float FirstBlend = 0.2f;
constexpr float YawOffsetKept = 0.25f;
constexpr DampedShake Roll = {
    .m_amplitude = 4, .m_frequency = 2, .m_direction = { 1, 0, 0 }, .m_duration = 2
};

constexpr float RestingStep = 0.01f;
constexpr int RestingUpdates = 2;

constexpr float PullBackSeconds = 0.6f;
constexpr float NearestPullBack = 5;
constexpr float FarthestPullBack = 8;
constexpr float PullBackShare = 0.005f;
constexpr float BlendGrowth = 10; // in a second

// In degrees from x towards -z, and back.
float GetAzimuth(const Vec3& v)
{
    return -std::atan2(v.z, v.x) * RadiansToDegrees;
}

Vec3 GetAzimuthDirection(float degrees)
{
    return RotateAboutVertical({ 1, 0, 0 }, degrees * DegreesToRadians);
}
}

bool ShotCamera::Create(const NamedData* node, GDBHandle* out)
{
    ShotCamera* const camera = AllocCamera<ShotCamera>(node, "Entity:ShotCamera", CAMERA_SHOT);
    camera->m_name = node->GetStringOrNull("Name");
    camera->m_fov = camera->m_shotFov = ReadAngle(*node, "FOV");

    CameraInterface& callbacks = camera->m_interface;
    callbacks.m_pFov = &camera->m_fov;
    callbacks.m_pShake = &camera->m_shake;
    callbacks.m_pfnUpdate = CallCamera<&ShotCamera::Update>;
    callbacks.m_pfnOnActivate = CallCamera<&ShotCamera::Prepare>;
    callbacks.m_pfnLiveformUpdate = CallCamera<&ShotCamera::LiveformUpdate>;
    return FinishCamera(camera, out);
}

void ShotCamera::LiveformUpdate(NamedData* node)
{
    if (!node->StringEquals("Name", m_name))
        return;
    m_shotFov = ReadAngle(*node, "FOV");
    node->GetVector("PlayerOffset", &m_pivotOffset);
}

// Finds the orbit around the target on which the present view lies.
void ShotCamera::Prepare()
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    m_target = player ? player->m_castControl.m_lastCastTarget : GDBHandle();
    m_pullingBack = false;
    m_lastTargetPosition = {};
    m_restCount = 0;
    if (const Matrix44* view = CameraMgr::GetActiveCameraMatrix())
    {
        m_matrix = *view;
        m_fov = CameraMgr::GetActiveCameraFov();
    }
    Matrix44 targetPlace;
    if (!GameDB::GetTransform(&m_target, &targetPlace))
    {
        CameraMgr::DeactivateByInterface(&m_interface);
        return;
    }

    // The pivot lies above the target, as high as the view passes it.
    const Vec3 forward = m_matrix.GetRow(2);
    const Vec3 fromTarget = m_matrix.GetTranslation() - targetPlace.GetTranslation();
    const float level = Flattened(forward).LengthSquared();
    const float rise = level > 0 ? forward.y * Flattened(fromTarget).Length() / level : 0;
    m_pivotOffset = m_pivotOffsetGoal = WorldUp * (fromTarget.y + rise);

    const Vec3 fromPivot = fromTarget - m_pivotOffset;
    m_distance = m_distanceGoal = fromPivot.Length();
    m_pitch = 90 - GetElevation(fromPivot) * RadiansToDegrees;
    m_yaw = GetAzimuth(fromPivot);
    m_yawOffset = std::remainder(GetAzimuth(-forward) - m_yaw, 360.0f);
    m_yawOffsetGoal = m_yawOffset * YawOffsetKept;
    m_blend = FirstBlend;
    m_roll = Roll;
    SpPortalMgr::AddObject(&m_handle, SpPortalMgr::GetObjectCell(&m_target), m_matrix);
}

void ShotCamera::Update()
{
    const float seconds = std::min(g_gameClock.m_stepSeconds, 0.1f);
    Matrix44 targetPlace;
    if (GameDB::GetTransform(&m_target, &targetPlace))
    {
        const Vec3 target = targetPlace.GetTranslation();
        if (!m_pullingBack)
            WaitForRest(target);
        if ((!m_pullingBack || PullBack(seconds)) && Orbit(target + m_pivotOffset, seconds))
            return;
    }
    CameraMgr::DeactivateByInterface(&m_interface);
}

void ShotCamera::WaitForRest(const Vec3& target)
{
    if (Distance(target, m_lastTargetPosition) < RestingStep && ++m_restCount >= RestingUpdates)
    {
        m_pullingBack = true;
        m_pullBackStart = g_gameClock.m_totalSeconds;
    }
    m_lastTargetPosition = target;
}

// False when the shot is over, as the next.
bool ShotCamera::PullBack(float seconds)
{
    if (m_distance < NearestPullBack || m_distance > FarthestPullBack)
        m_distance = m_distanceGoal = std::clamp(m_distance, NearestPullBack, FarthestPullBack);
    m_distanceGoal += (FarthestPullBack - m_distance) * PullBackShare;
    m_yawOffsetGoal = 0;
    m_blend = std::min(m_blend + seconds * BlendGrowth, 1.0f);
    return g_gameClock.m_totalSeconds - m_pullBackStart <= PullBackSeconds &&
           m_distanceGoal <= FarthestPullBack;
}

bool ShotCamera::Orbit(const Vec3& pivot, float seconds)
{
    const Vec3 rise = WorldUp * std::cos(m_pitch * DegreesToRadians);
    const Vec3 goal =
        pivot + (GetAzimuthDirection(m_yaw) * std::sin(m_pitch * DegreesToRadians) + rise) * m_distance;
    Vec3 position = m_matrix.GetTranslation();
    if (RayQueryResult hit;
        PhysIntersect::RayTest(&hit, position, goal - position, SpPortalMgr::GetObjectCell(&m_handle),
                               PHYS_STATIC, {}, TRIANGLE_NO_SHOTS | TRIANGLE_NO_BODIES | TRIANGLE_NO_CAMERA))
        return false;

    const Vec3 forward = m_matrix.GetRow(2);
    Vec3 lookAt = position + forward;
    Approach(&lookAt, goal - GetAzimuthDirection(m_yaw + m_yawOffset) - rise, m_blend);
    Approach(&position, goal, m_blend);
    Approach(&m_fov, m_shotFov, m_blend);
    Approach(&m_distance, m_distanceGoal, m_blend);
    Approach(&m_yawOffset, m_yawOffsetGoal, m_blend);
    Approach(&m_pivotOffset, m_pivotOffsetGoal, m_blend);

    Matrix44 roll = MatrixIdentity;
    MatrixSetRotationAxisAngle(&roll, forward, m_roll.Update(seconds).x * DegreesToRadians);
    m_matrix = MakeView(position, lookAt - position, roll.TransformDirection(WorldUp));
    CameraMgr::ApplyShake(m_shake, &m_matrix);
    DrawDebug(pivot);
    return true;
}

void ShotCamera::DrawDebug(const Vec3& pivot) const
{
    PrintCameraCell("Shot", m_handle);
    if (!g_cameraSwitches.m_debugText)
        return;
    PlaceReadout(0);
    GfxFont::Printf("T=%0.1f, P=%0.1f, R=%0.1f", m_pitch, m_yaw, m_distance);
    PlaceReadout(1);
    GfxFont::Printf("Lerp=%0.1f", m_blend);
    PlaceReadout(2);
    GfxFont::Printf("FOV=%0.1f", m_fov * RadiansToDegrees);
    GfxUtils::DrawAxesLocked(0.1f, &m_matrix);
    GfxDebugDraw()->DrawLine(m_matrix.GetTranslation(), pivot, 0xFF00FF00, 0xFFFF0000);
}
