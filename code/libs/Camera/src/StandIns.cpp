// Bodies for what others call already, until the cameras are here.
#include "Camera/CameraMgr.h"

#include "Audio/AudioManager.h"
#include "Camera/FollowCamera.h"
#include "Camera/SplineCamera.h"
#include "Game/FrontEndGameBindings.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "gfx/Gfx.h"

struct CameraContext
{
    // Activations are counted, so nested cut scenes each need their own deactivation.
    int m_activations;
};

static CameraContext s_cutScene;
static Matrix44 s_cutSceneMatrix = MatrixIdentity;
static float s_cutSceneFieldOfView = 1;

void CameraMgr::RequestBlend(float) {}
// Only a cut scene has a context; other types get null, which must not be passed on to
// DeactivateContext, as that reads through it.
CameraContext* CameraMgr::ActivateByType(CameraType type)
{
    if (type != CAMERA_CUT_SCENE)
        return nullptr;
    ++s_cutScene.m_activations;
    return &s_cutScene;
}
bool CameraMgr::DeactivateContext(CameraContext* context)
{
    return context->m_activations-- > 0;
}
CameraType CameraMgr::GetActiveCameraType()
{
    // A cut scene wins over the player's camera, and counts even without a player.
    return s_cutScene.m_activations > 0    ? CAMERA_CUT_SCENE
           : PlayerMgr::GetCurrentPlayer() ? CAMERA_FOLLOW
                                           : CAMERA_NONE;
}
// Only stored here: Update uses it while a cut scene is active, so it may be set beforehand.
void CameraMgr::SetCutSceneView(const Matrix44& matrix, float fieldOfView)
{
    s_cutSceneMatrix = matrix;
    s_cutSceneFieldOfView = fieldOfView;
}

void CameraMgr::Init() {}
void CameraMgr::Shutdown() {}
void CameraMgr::CreateHud() {}
// Requests are processed even without a player, but the view, the listener and the visible cells
// are then left as they were.
void CameraMgr::Update()
{
    FrontEndGameBindings::ProcessCutCamRequests();
    const Player* player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        return;
    // Over the player's shoulder.
    Matrix44 place;
    MatrixRotationX(&place, 0.25f);
    place.SetTranslation({ 0.7f, 2.6f, -3.5f });
    const RenderSettings& settings = RenderMgr::GetSettings();
    const bool isCutScene = GetActiveCameraType() == CAMERA_CUT_SCENE;
    RenderMgr::SetProjection(isCutScene ? s_cutSceneFieldOfView : 1.3f, Gfx::GetAspectRatio(),
                             settings.m_cameraNear, settings.m_cameraFar);
    // The offset is multiplied by the player's matrix, so it lies in his space and turns with him.
    // A cut scene's matrix is already in world space.
    const Matrix44 world = isCutScene ? s_cutSceneMatrix : place * player->m_worldMatrix;
    RenderMgr::SetCameraMatrix(world);
    // Sound is heard from the same place as the picture is seen, in cut scenes too.
    AudioManager::SetListener(world.GetRow(2), world.GetRow(1), world.GetTranslation());
    const RenderCamera& camera = RenderMgr::GetCamera();
    // The search starts from the player's cell, not the camera's, and uses the camera only after
    // its projection and matrix have been set above.
    SpPortalMgr::FindVisibleCells(SpPortalMgr::GetCellOfPoint(player->m_worldMatrix.GetTranslation()),
                                  camera.m_view, camera.m_projection);
}
void CameraMgr::BroadcastLiveformUpdate(NamedData*) {}
const Matrix44* CameraMgr::GetActiveCameraMatrix()
{
    // Without a matrix, Aiming::UpdateReticule keeps the reticule hidden.
    return nullptr;
}
const GDBHandle* CameraMgr::GetActiveCameraHandle()
{
    const Player* player = PlayerMgr::GetCurrentPlayer();
    // The handle belongs to the player, so the pointer must not outlive him.
    return player ? &player->m_handle : nullptr;
}
const Vec3* CameraMgr::GetActiveCameraAimPoint()
{
    return nullptr;
}
GDBHandle CameraMgr::GetAimedEntity()
{
    return {};
}
bool CameraMgr::IsCinematic()
{
    return false;
}
void CameraMgr::SetPlayerLookAt(const Vec3*) {}

FollowCamera* FollowCamera::Find()
{
    return nullptr;
}
void FollowCamera::SetDistanceOverride(float) {}
void FollowCamera::SetYawLimits(float, float, bool) {}
void FollowCamera::SetTargetFov(float) {}

SplineCamera* SplineCamera::GetActive()
{
    return nullptr;
}
bool SplineCamera::IsAimingLeft() const
{
    return false;
}
void CameraMgr::SetMultiTargetCount(int) {}
