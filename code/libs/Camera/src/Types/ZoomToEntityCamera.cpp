/*
 * Flies the view from where it stands to a point near a named entity, holds it there and then
 * gives it back. Create reads the node and wires Prepare, Update and OnDeactivate into the camera
 * interface as callbacks. Prepare records the starting view and locks the player; Update takes
 * m_state from ZoomingIn through Holding to Finished and builds m_matrix on the way. An Update
 * that finds Finished asks CameraMgr to deactivate the camera, and OnDeactivate undoes the lock.
 */
#include "Camera/ZoomToEntityCamera.h"

#include "Camera/src/CameraMath.h"
#include "Camera/src/CameraRecord.h"
#include "Camera/src/CinematicMode.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Player/PlayerMgr.h"

namespace
{
void LockPlayer(bool locked)
{
    Player* const player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        FATAL("Missing player for Zoom Cam");
    SetCinematicLock(*player, locked);
    if (locked)
        player->m_castControl.CancelCurrentSpell();
}
}

bool ZoomToEntityCamera::Create(const NamedData* node, GDBHandle* out)
{
    if (!*node->GetText("Target"))
        FATAL("Zoom camera has no entity to zoom into (%s)!\n", node->GetText("Name"));
    ZoomToEntityCamera* const camera =
        AllocCamera<ZoomToEntityCamera>(node, "Entity:ZoomToEntityCamera", CAMERA_ZOOM_TO_ENTITY, Terminate);
    camera->m_name = node->GetStringOrNull("Name");
    camera->m_targetName = node->GetStringOrNull("Target");
    camera->m_fov = ReadAngle(*node, "FOV");
    camera->m_blendInDuration = node->GetFloat("BlendInDuration");
    camera->m_zoomInDuration = node->GetFloat("ZoomInDuration");
    camera->m_holdDuration = node->GetFloat("HoldDuration");
    camera->m_zoomOutDuration = node->GetFloat("ZoomOutDuration");
    camera->m_focusHeight = node->GetFloat("FocusHeight");
    camera->m_stopProximity = node->GetFloat("StopProximity");

    CameraInterface& callbacks = camera->m_interface;
    callbacks.m_pFov = &camera->m_fov;
    callbacks.m_pShake = &camera->m_shake;
    callbacks.m_pfnUpdate = CallCamera<&ZoomToEntityCamera::Update>;
    callbacks.m_pfnOnActivate = CallCamera<&ZoomToEntityCamera::Prepare>;
    callbacks.m_pfnOnDeactivate = CallCamera<&ZoomToEntityCamera::OnDeactivate>;
    return FinishCamera(camera, out);
}

void ZoomToEntityCamera::Terminate(void* camera)
{
    TerminateCamera<ZoomToEntityCamera>(camera);
}

// Looks the entity up by name on each call, since it may be removed during the zoom. On false, out
// is left untouched.
bool ZoomToEntityCamera::FindTargetPoint(Vec3* out) const
{
    GDBHandle target;
    Matrix44 place;
    if (!FindEntityHandle(&target, m_targetName.GetText()) || !GameDB::GetTransform(&target, &place))
        return false;
    *out = place.GetTranslation() + WorldUp * m_focusHeight;
    return true;
}

void ZoomToEntityCamera::Prepare()
{
    // Also without a target: the blend back then starts from here.
    if (const Matrix44* view = CameraMgr::GetActiveCameraMatrix())
        m_matrix = *view;
    // With nothing to fly to, the player is not locked and m_state is not set to ZoomingIn.
    if (!FindTargetPoint(&m_targetPoint))
        return;
    CameraMgr::SetReticuleState(RETICULE_HIDDEN);
    if (m_blendInDuration != 0)
        CameraMgr::RequestBlend(m_blendInDuration);
    m_startPosition = m_matrix.GetTranslation();
    m_startForward = m_matrix.GetRow(2);
    m_progress = 0;
    m_state = State::ZoomingIn;
    LockPlayer(true);
}

void ZoomToEntityCamera::OnDeactivate()
{
    m_state = State::Finished;
    CameraMgr::RequestBlend(m_zoomOutDuration);
    LockPlayer(false);
}

void ZoomToEntityCamera::Advance()
{
    const float now = g_gameClock.m_scaledTotalSeconds;
    if (m_state == State::Holding)
    {
        if (now > m_holdEnd)
            m_state = State::Finished;
        return;
    }
    // A step of 0.02 s in a zoom of 2 s adds 0.01. A duration of zero completes the flight in one
    // update and avoids the division.
    m_progress += m_zoomInDuration > 0 ? g_gameClock.m_scaledStepSeconds / m_zoomInDuration : 1;
    if (m_progress >= 1)
    {
        m_progress = 1;
        m_state = State::Holding;
        m_holdEnd = now + m_holdDuration;
    }
}

void ZoomToEntityCamera::Update()
{
    if (m_state == State::Finished)
    {
        CameraMgr::DeactivateByInterface(&m_interface);
        return;
    }
    // Runs before the lookup so that time goes on when the entity has vanished: the view then
    // stands still, but the hold still ends and the player is released.
    Advance();
    Vec3 target;
    if (!FindTargetPoint(&target))
        return;
    // A target exactly at the start gives no direction to normalise, so the zoom ends here.
    if (target == m_startPosition)
    {
        m_state = State::Finished;
        return;
    }
    const float share = CosineEase(m_progress);
    Vec3 position = m_startPosition;
    Vec3 lookAt = m_startPosition + m_startForward;
    const Vec3 direction = (target - m_startPosition).Normalized();
    // Both points are worked out afresh from the start, so share covers the whole way. With the
    // target 10 away and m_stopProximity 3, the eye ends 7 along.
    Approach(&position, m_targetPoint - direction * m_stopProximity, share);
    Approach(&lookAt, m_targetPoint, share);
    // A flight onto the point itself ends with nothing left to look at.
    m_matrix =
        MakeView(position, Distance(lookAt, position) > 0.0001f ? lookAt - position : m_matrix.GetRow(2));
}
