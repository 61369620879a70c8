#include "Camera/SplineCamera.h"

#include "Camera/src/Aiming.h"
#include "Camera/src/CameraMath.h"
#include "Camera/src/CameraRecord.h"
#include "Camera/src/LookInput.h"
#include "GameSys/GameTimer.h"
#include "Physics/PhysIntersect.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRecord.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

namespace
{
constexpr float DefaultAimRange = 100;

// The share of the way that a frame goes.
float GetShare(float damping, bool damped)
{
    return damped && damping > 0 ? 1 - damping : 1;
}

float GetDistanceShare(const BezierSpline& spline, const SplinePos& place)
{
    const float distance = spline.GetDistanceAt(place.m_segment, place.m_t);
    return spline.m_totalLength > 0 ? std::min(distance / spline.m_totalLength, 1.0f) : 0;
}

EntityRef<BezierSpline> RequireSpline(const NameKey& camera, const char* role, const NameKey& name)
{
    const auto spline = EntityRef<BezierSpline>::Find(name.GetText());
    if (!spline.Get())
        FATAL("SplineCamera::Prepare - %s missing %s spline %s (Is it Cubic?)\n", camera.GetText(), role,
              name.GetText());
    return spline;
}
}

bool SplineCamera::Create(const NamedData* node, GDBHandle* out)
{
    if (!*node->GetText("CameraSpline"))
        FATAL("SplineCamera::Init - no camera spline specified for %s!\n", node->GetText("Name"));
    if (!*node->GetText("TargetSpline"))
        FATAL("SplineCamera::Init - no target spline specified for %s!\n", node->GetText("Name"));
    SplineCamera* const camera =
        AllocCamera<SplineCamera>(node, "Entity:SplineCamera", CAMERA_SPLINE, Terminate);
    camera->Init(*node);

    const bool hasCells = SpPortalMgr::HasData();
    const int cell = hasCells ? SpPortalMgr::GetCellOfPoint(camera->m_matrix.GetTranslation()) : CELL_OUTSIDE;
    if (hasCells && cell == CELL_OUTSIDE)
        FATAL("SplineCamera: %s is not in a cell.\n", camera->m_name.GetText());
    return FinishCamera(camera, out, cell);
}

void SplineCamera::Init(const NamedData& node)
{
    m_name = node.GetStringOrNull("Name");
    m_cameraSplineName = node.GetStringOrNull("CameraSpline");
    m_targetSplineName = node.GetStringOrNull("TargetSpline");
    m_fovDamping = node.GetFloat("FOVDamping");
    m_minimumShake = node.GetFloat("MinCameraShake");
    SetFlag(SPLINE_CAMERA_AIMING, node.GetBool("IsFCA"));
    SetFlag(SPLINE_CAMERA_USE_RETICULE, node.GetBool("UseReticule"));
    SetFlag(SPLINE_CAMERA_REVERSE, Has(SPLINE_CAMERA_AIMING) && node.GetBool("Reverse"));
    ReadEditableKeys(node);
    ResetShake();

    m_interface.m_pAimPoint = &m_aimPoint;
    m_interface.m_pFov = &m_fov;
    m_interface.m_pShake = &m_shake;
    m_interface.m_pfnUpdate = CallCamera<&SplineCamera::Update>;
    m_interface.m_pfnOnActivate = CallCamera<&SplineCamera::Prepare>;
    m_interface.m_pfnOnDeactivate = CallCamera<&SplineCamera::OnDeactivate>;
    m_interface.m_pfnLiveformUpdate = CallCamera<&SplineCamera::LiveformUpdate>;
}

void SplineCamera::ReadEditableKeys(const NamedData& node)
{
    m_matrix = ReadPlacement(node);
    m_fov = m_targetFov = ReadAngle(node, "FOV");
    m_targetDamping = node.GetFloat("TargetDamping");
    m_cameraDamping = node.GetFloat("CameraDamping");
    m_tiltDamping = node.GetFloat("TiltDamping");
    m_blendInTime = node.GetFloat("BlendInTime");
    m_blendOutTime = node.GetFloat("BlendOutTime");
    m_movement = node.StringEquals("Movement", "FORWARD")   ? Movement::Forward
                 : node.StringEquals("Movement", "REVERSE") ? Movement::Reverse
                                                            : Movement::Any;
    m_priority = node.GetInt("SplinePriority");
    SetFlag(SPLINE_CAMERA_APPLY_TILT, node.GetBool("ApplyTilt"));
    SetFlag(SPLINE_CAMERA_FORCE_SPRINT, node.GetBool("ForceSprint"));
    SetFlag(SPLINE_CAMERA_DISABLE_COVER, node.GetBool("DisableCover"));
    if (Has(SPLINE_CAMERA_AIMING))
        m_aim.Read(node);
    if (!Has(SPLINE_CAMERA_APPLY_TILT))
        m_tilt = 0;
}

void SplineCamera::LiveformUpdate(NamedData* node)
{
    if (node->StringEquals("Name", m_name))
        ReadEditableKeys(*node);
}

void SplineCamera::Terminate(void* camera)
{
    TerminateCamera<SplineCamera>(camera);
}

SplineCamera* SplineCamera::GetActive()
{
    return CameraMgr::GetActiveCameraType() == CAMERA_SPLINE
               ? static_cast<SplineCamera*>(CameraMgr::GetActiveCameraOwner())
               : nullptr;
}

void SplineCamera::SetFlag(std::uint32_t flag, bool on)
{
    m_flags = on ? m_flags | flag : m_flags & ~flag;
}

const Player& SplineCamera::GetPlayer(const char* operation) const
{
    const Player* const player = PlayerMgr::GetFirstPlayer();
    if (!player)
        FATAL("SplineCamera::%s:: - target missing for %s!\n", operation, m_name.GetText());
    return *player;
}

void SplineCamera::HandleEvent(const EventRecord& event)
{
    const NameKey& name = event.m_action;
    if (name == "Activate")
    {
        if (!Has(SPLINE_CAMERA_CURRENT))
            CameraMgr::ActivateByHandle(&m_handle);
    }
    else if (name == "Deactivate")
    {
        if (!Has(SPLINE_CAMERA_CURRENT))
            return;
        if (m_blendOutTime != 0)
            CameraMgr::RequestBlend(m_blendOutTime);
        CameraMgr::DeactivateByInterface(&m_interface);
    }
    else if (name == "SetCameraSpeed")
    {
        m_speed = event.m_value;
        if (m_speed == 0)
            m_trackedDistance = -1;
    }
    else if (name == "SetCameraShake")
    {
        const float now = g_gameClock.m_totalSeconds;
        const float magnitude = event.m_value;
        const float duration = event.m_secondValue;
        const float end = duration < 0 ? FLT_MAX : now + duration;
        const bool shakes = magnitude != 0 && duration != 0;
        m_shake = shakes ? CameraShake{ magnitude, now, end, m_shake.m_translate } : CameraShake();
    }
    else if (name != "PanCameraToTarget" && name != "PanCameraToTargetOn" && name != "PanCameraToTargetOff")
        FATAL("Unknown event %s sent to %s!\n", name.GetText(), m_name.GetText());
}

bool SplineCamera::IsAimingLeft() const
{
    return m_matrix.GetRow(2).Cross(GetPlayer("IsAimingLeft").GetPosition() - m_matrix.GetTranslation()).y >
           0;
}

void SplineCamera::Prepare()
{
    m_cameraSpline = RequireSpline(m_name, "camera", m_cameraSplineName);
    m_targetSpline = RequireSpline(m_name, "target", m_targetSplineName);
    m_tilt = 0;
    m_aim.m_yaw = m_aim.m_pitch = m_aim.m_smoothedYaw = m_aim.m_smoothedPitch = 0;
    m_lastPosition = {};
    UpdatePosition(false);
    BuildMatrix();
    if (m_blendInTime != 0)
        CameraMgr::RequestBlend(m_blendInTime);
    SetFlag(SPLINE_CAMERA_CURRENT, true);
}

void SplineCamera::OnDeactivate()
{
    SetFlag(SPLINE_CAMERA_CURRENT, false);
}

void SplineCamera::Update()
{
    UpdatePosition(true);
    if (Has(SPLINE_CAMERA_AIMING | SPLINE_CAMERA_USE_RETICULE))
        m_aim.Update(m_matrix.GetRow(2));
    BuildMatrix();
    Approach(&m_fov, m_targetFov, 1 - m_fovDamping);
    if (m_shake.m_amplitude != 0 && !CameraMgr::ApplyShake(m_shake, &m_matrix))
        ResetShake();
    if (Has(SPLINE_CAMERA_USE_RETICULE))
    {
        UpdateAiming();
        RenderReticule();
    }
}

// Without its splines the camera stays where it is.
void SplineCamera::UpdatePosition(bool damped)
{
    const BezierSpline* const cameraSpline = m_cameraSpline.Get();
    const BezierSpline* const targetSpline = m_targetSpline.Get();
    if (!cameraSpline || !targetSpline)
        return;
    if (const SplinePos found = TrackTarget(*targetSpline); MayMoveTo(found))
        m_lastPosition = found;

    SplinePos place = m_lastPosition;
    Approach(&m_position, cameraSpline->EvaluateSegment(place.m_segment, place.m_t),
             GetShare(m_cameraDamping, damped));
    Approach(&m_targetPoint, place.m_point, GetShare(m_targetDamping, damped));
    if (Has(SPLINE_CAMERA_APPLY_TILT) && cameraSpline->GetNodeUserData(&place))
    {
        m_tilt = place.m_userValue;
        SetFlag(SPLINE_CAMERA_ROLL_PENDING, true);
    }
    if (Has(SPLINE_CAMERA_ROLL_PENDING))
        UpdateRoll(damped);
}

// The place nearest to the player or, at a speed, one that runs ahead and never falls behind him.
SplinePos SplineCamera::TrackTarget(const BezierSpline& spline)
{
    SplinePos place;
    spline.GetClosestSplinePosition(GetPlayer("TrackTarget").GetPosition(), &place);
    const float playerDistance = GetDistanceShare(spline, place);
    if (m_trackedDistance < 0)
    {
        if (m_speed != 0)
            m_trackedDistance = playerDistance;
        return place;
    }
    Vec3 point;
    const float moved =
        spline.AdjustTimeByDistance(&point, m_trackedDistance, m_speed * g_gameClock.m_scaledStepSeconds);
    const bool goesForward = m_movement == Movement::Any ? m_speed > 0 : m_movement == Movement::Forward;
    const bool isAhead = goesForward == (moved > playerDistance);
    m_trackedDistance = isAhead ? moved : playerDistance;
    if (isAhead)
        spline.GetPositionOnSpline(moved, &place);
    return place;
}

bool SplineCamera::MayMoveTo(const SplinePos& position) const
{
    if (m_movement == Movement::Any || m_lastPosition.m_segment < 0)
        return true;
    const float step = (position.m_segment + position.m_t) - (m_lastPosition.m_segment + m_lastPosition.m_t);
    return m_movement == Movement::Forward ? step > 0 : step < 0;
}

void SplineCamera::UpdateRoll(bool damped)
{
    constexpr float ArrivedCosine = 0.99f;
    const Vec3 up = GetRolledUp(-m_tilt);
    Approach(&m_up, up, damped && m_cameraDamping > 0 ? 1 - m_tiltDamping : 1);
    m_up.Normalize();
    SetFlag(SPLINE_CAMERA_ROLL_PENDING, m_up.Dot(up) <= ArrivedCosine);
}

void SplineCamera::BuildMatrix()
{
    Matrix44 aim = MatrixIdentity;
    MatrixSetRotationXYZ(&aim, -m_aim.m_smoothedPitch, m_aim.m_smoothedYaw, 0);
    m_matrix = aim * MakeView(m_position, m_targetPoint - m_position, m_up);
    // For a player who casts without a reticule.
    m_aimPoint = m_matrix.TransformPoint({ 0, 0, DefaultAimRange });
}

void SplineCamera::ResetShake()
{
    m_shake = m_minimumShake != 0 ? CameraShake{ m_minimumShake, 0, FLT_MAX } : CameraShake();
}

void SplineCamera::UpdateAiming()
{
    const Player& player = GetPlayer("UpdateAiming");
    const Vec3 eye = m_matrix.GetTranslation();
    const Vec3 ray = m_matrix.GetRow(2) * GetSelectedSpellRange(player, DefaultAimRange);
    RayQueryResult hit;
    const bool hitsBeyondPlayer = CastAimRay(&hit, eye, ray, SpPortalMgr::GetObjectCell(&m_handle)) &&
                                  Distance(hit.m_point, eye) > Distance(player.GetPosition(), eye);
    m_aimPoint = hitsBeyondPlayer ? hit.m_point : eye + ray;
    g_aiming.SetAimedEntity(hitsBeyondPlayer ? &hit : nullptr);
}

void SplineCamera::RenderReticule() const
{
    g_aiming.m_request = { !Has(SPLINE_CAMERA_RETICULE_HIDDEN), &GetPlayer("RenderReticule"), 1, m_aimPoint };
    UpdateHealthBars();
}

void SplineCamera::FreeAim::Read(const NamedData& node)
{
    m_maxYaw = ReadAngle(node, "MaxAimAngleX");
    m_maxUp = ReadAngle(node, "MaxAimAngleUp");
    m_maxDown = ReadAngle(node, "MaxAimAngleDown");
    m_yawSpeed = ReadAngle(node, "MaxAimSpeedX");
    m_pitchSpeed = ReadAngle(node, "MaxAimSpeedY");
    m_smoothing = 1 - node.GetFloat("AimDamping");
    m_centring = 1 - node.GetFloat("AutoCentreDamping");
    m_countdown = m_centreTime = node.GetFloat("AutoCentreTime");
}

void SplineCamera::FreeAim::Update(const Vec3& forward)
{
    constexpr float DeadZone = 0.15f;
    constexpr float SmallestAngle = 0.005f;
    const float seconds = g_gameClock.m_scaledStepSeconds;
    const LookInput stick = seconds > 0 ? LookInput::Read() : LookInput{};

    bool moved = false;
    const auto steer = [&](float* angle, float axis, float speed, float lowest, float highest)
    {
        if (std::abs(axis) > DeadZone)
        {
            *angle += axis * speed;
            moved = true;
        }
        *angle = std::abs(*angle) < SmallestAngle ? 0 : std::min(std::max(*angle, lowest), highest);
    };
    steer(&m_yaw, stick.x, m_yawSpeed, -m_maxYaw, m_maxYaw);
    // A camera that looks down may be raised by that much more.
    steer(&m_pitch, stick.y, m_pitchSpeed, -m_maxDown, m_maxUp - std::min(GetElevation(forward), 0.0f));

    if (moved)
        m_countdown = m_centreTime;
    else if (m_countdown > 0)
        m_countdown -= seconds;
    else
    {
        Approach(&m_yaw, 0.0f, m_centring);
        Approach(&m_pitch, 0.0f, m_centring);
    }
    const auto smooth = [&](float* smoothed, float angle)
    { Approach(smoothed, angle, std::abs(angle - *smoothed) > SmallestAngle ? m_smoothing : 1); };
    smooth(&m_smoothedYaw, m_yaw);
    smooth(&m_smoothedPitch, m_pitch);
}
