// Bodies for what others call already, until the cameras are here.
#include "Camera/CameraMgr.h"

#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "gfx/Gfx.h"

void CameraMgr::Init() {}
void CameraMgr::Shutdown() {}
void CameraMgr::CreateHud() {}
void CameraMgr::Update()
{
    const Player* player = PlayerMgr::GetCurrentPlayer();
    if (!player)
        return;
    // Over the player's shoulder.
    Matrix44 place;
    MatrixRotationX(&place, 0.25f);
    place.SetTranslation({ 0.7f, 2.6f, -3.5f });
    const RenderSettings& settings = RenderMgr::GetSettings();
    RenderMgr::SetProjection(1.3f, Gfx::GetAspectRatio(), settings.m_cameraNear, settings.m_cameraFar);
    RenderMgr::SetCameraMatrix(place * player->m_worldMatrix);
    const RenderCamera& camera = RenderMgr::GetCamera();
    SpPortalMgr::FindVisibleCells(SpPortalMgr::GetCellOfPoint(player->m_worldMatrix.GetTranslation()),
                                  camera.m_view, camera.m_projection);
}
void CameraMgr::BroadcastLiveformUpdate(NamedData*) {}
const Matrix44* CameraMgr::GetActiveCameraMatrix()
{
    return nullptr;
}
