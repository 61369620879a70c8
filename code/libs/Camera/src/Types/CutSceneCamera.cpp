#include "Camera/CutSceneCamera.h"

#include "Camera/src/Aiming.h"
#include "Camera/src/CameraDebug.h"
#include "Camera/src/CameraRecord.h"
#include "Camera/src/CinematicMode.h"
#include "Player/PlayerMgr.h"

bool CutSceneCamera::Create(const NamedData* node, GDBHandle* out)
{
    CutSceneCamera* const camera =
        AllocCamera<CutSceneCamera>(node, "Entity:CutSceneCamera", CAMERA_CUT_SCENE);
    CameraInterface& callbacks = camera->m_interface;
    callbacks.m_pFov = &camera->m_fov;
    callbacks.m_pfnUpdate = CallCamera<&CutSceneCamera::Update>;
    callbacks.m_pfnOnActivate = CallCamera<&CutSceneCamera::OnActivate>;
    callbacks.m_pfnOnDeactivate = CallCamera<&CutSceneCamera::OnDeactivate>;
    return FinishCamera(camera, out);
}

void CutSceneCamera::OnActivate()
{
    CameraMgr::SetReticuleState(RETICULE_HIDDEN);
    if (Player* player = PlayerMgr::GetCurrentPlayer())
        SetCinematicLock(*player, true);
}

void CutSceneCamera::OnDeactivate()
{
    if (Player* player = PlayerMgr::GetCurrentPlayer())
        SetCinematicLock(*player, false);
}

void CutSceneCamera::Update()
{
    PollOverlayKey();
    UpdateHealthBars();
    PrintCameraCell("Cutscene", m_handle);
}
