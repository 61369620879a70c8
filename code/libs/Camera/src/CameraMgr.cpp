/*
 * Runs the cameras of a location from one shared state: the active camera, the blend, the
 * cinematic mode, the reticule and the health bars. Activating or releasing a camera changes its
 * count in the list and makes the choice anew. A switch tells the old camera, then the new one,
 * and blends from what was seen. Update lets the active camera move, passes its view or the
 * blend's to the renderer, and then sees to the reticule, the overlays and the listener. Init has
 * to run before cameras are added.
 */
#include "Camera/CameraMgr.h"

#include "Audio/AudioManager.h"
#include "Camera/CutSceneCamera.h"
#include "Camera/OrbexCamera.h"
#include "Camera/SplineCamera.h"
#include "Camera/src/Aiming.h"
#include "Camera/src/CameraBlend.h"
#include "Camera/src/CameraDebug.h"
#include "Camera/src/CameraList.h"
#include "Camera/src/CinematicMode.h"
#include "Game/FrontEndGameBindings.h"
#include "GameSys/EntityFactory.h"
#include "GameSys/GameTimer.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "gfx/Gfx.h"

#include <optional>
#include <utility>

namespace
{
// All that a location begins anew.
struct State
{
    CameraContext* m_pActive = nullptr; // it stays so while no camera is activated
    // Set while SelectActiveCamera runs, so that a call from a camera's own callback does not
    // start a second switch inside the first.
    bool m_switching = false;
    std::optional<float> m_requestedBlend; // lapses with the frame
    CameraBlend m_blend;
    CinematicMode m_cinematic;
    bool m_skipFrontEndRequests = false;

    bool m_hudCreated = false;
    Reticule m_reticule;
    HealthBar m_healthBars[HEALTH_BAR_COUNT] = { {}, { .m_colour = { 39, 128, 196 } } };
};

CameraList s_cameras;
State s_state;

CameraInterface* GetActive()
{
    return s_state.m_pActive ? s_state.m_pActive->m_pInterface : nullptr;
}

// A camera that sets m_pMatrix must set m_pFov too, as only the matrix is tested. The result is in
// radians for all types: a debug camera's 90 becomes about 1.57.
std::optional<CameraView> GetOwnView(const CameraInterface* camera)
{
    if (!camera || !camera->m_pMatrix)
        return {};
    const float unit = GetCameraTypeInfo(camera->m_type).m_fovInDegrees ? DegreesToRadians : 1;
    return CameraView{ *camera->m_pMatrix, *camera->m_pFov * unit };
}

std::optional<CameraView> GetSeenView()
{
    return s_state.m_blend.IsRunning() ? s_state.m_blend.GetView() : GetOwnView(GetActive());
}

// From what is seen, so that a switch in the middle of a blend does not jump.
void BlendTo(const CameraInterface& camera)
{
    // Taking the request uses it up, so a second switch in the same frame does not get it again.
    // Without one, the new blend gets the time that the old one had left.
    const float seconds =
        std::exchange(s_state.m_requestedBlend, {}).value_or(s_state.m_blend.GetRemainingTime());
    // The former camera still counts as active here, because SwitchTo replaces it only after this
    // call.
    const std::optional<CameraView> from = GetSeenView();
    const std::optional<CameraView> to = GetOwnView(&camera);
    // The debug camera cuts in at once, and so does a switch where either side has no matrix.
    if (from && to && camera.m_type != CAMERA_DEBUG)
        s_state.m_blend.Start(*from, *to, seconds);
    else
        s_state.m_blend.Stop();
}

void SwitchTo(CameraContext* context)
{
    const CameraInterface& camera = *context->m_pInterface;
    const bool wasCinematic = s_state.m_cinematic.IsOn();
    const bool isCinematic = GetCameraTypeInfo(camera.m_type).m_isCinematic;

    // There is no former camera after RemoveCamera has dropped the active one.
    if (const CameraInterface* old = GetActive(); old && old->m_pfnOnDeactivate)
        old->m_pfnOnDeactivate(old->m_pOwner);
    // From one cinematic camera to another the mode simply runs on. A second Begin would overwrite
    // the sound event saved by the first.
    if (wasCinematic && !isCinematic)
        s_state.m_cinematic.End();
    camera.m_pfnOnActivate(camera.m_pOwner);
    if (isCinematic && !wasCinematic)
        s_state.m_cinematic.Begin();
    BlendTo(camera);
    // Last, so that the new camera can still ask for the former view while it is activated;
    // FollowCamera::Attach starts from it.
    s_state.m_pActive = context;
}

// A camera may give itself up as it is activated: the choice is then made again, after that switch.
void SelectActiveCamera()
{
    if (std::exchange(s_state.m_switching, true))
        return;
    // Suppose a camera releases itself in its activation callback. The nested call returns at
    // once, SwitchTo finishes, and ChooseBest then passes over that camera because its count is 0.
    // With nothing activated the loop ends and the active camera keeps the view.
    for (CameraContext* best; (best = s_cameras.ChooseBest(s_state.m_pActive)) && best != s_state.m_pActive;)
        SwitchTo(best);
    s_state.m_switching = false;
}

// Null passes through, so a failed search can be handed on as it is. Each activation adds a
// reference that needs its own deactivation.
CameraContext* ActivateContext(CameraContext* context)
{
    if (context)
    {
        s_cameras.AddReference(context);
        SelectActiveCamera();
    }
    return context;
}

void AttachPlayerCamera()
{
    if (const Player* player = PlayerMgr::GetCurrentPlayer(); player && player->m_callbacks.m_pfnAttachCamera)
        player->m_callbacks.m_pfnAttachCamera(player->m_callbacks.m_pOwner);
}

void ApplyToRender()
{
    const CameraInterface* const camera = GetActive();
    const std::optional<CameraView> own = GetOwnView(camera);
    if (!own || camera->m_type == CAMERA_DEBUG)
        return;
    // The target is given anew at each step, since the camera may keep moving while the view
    // blends towards it.
    if (s_state.m_blend.IsRunning())
        s_state.m_blend.Step(*own, g_gameClock.m_scaledStepSeconds);

    // Asked only after the step, which may have ended the blend. There is a view in either case,
    // because the camera's own was found above.
    const CameraView view = *GetSeenView();
    const RenderSettings& settings = RenderMgr::GetSettings();
    RenderMgr::SetCameraMatrix(view.m_matrix);
    RenderMgr::SetProjection(view.m_fov, Gfx::GetAspectRatio(), settings.m_cameraNear, settings.m_cameraFar);
    // The cells are looked up from the camera's object and the renderer's matrices, so both have
    // to be brought up to date before the search.
    SpPortalMgr::UpdateObject(camera->m_pHandle, view.m_matrix);
    SpPortalMgr::FindVisibleCells(SpPortalMgr::GetObjectCell(camera->m_pHandle),
                                  RenderMgr::GetCamera().m_view, RenderMgr::GetCamera().m_projection);
}

void CreateBuiltInCamera(const char* name, EntityFactory::CreateFunction create)
{
    NamedData* const node = NamedData::ResetScratch();
    node->AddString("Name", name);
    node->AddString("EntityType", name);
    create(node, nullptr);
}
}

// The lists and the state come first, because creating a camera ends with its being added to
// m_lstAll.
void CameraMgr::Init()
{
    s_cameras.Init();
    s_state = {};
    g_aiming = {};
    g_cameraSwitches.m_hideOverlays = true;
    CreateBuiltInCamera("CutSceneCamera", CutSceneCamera::Create);
    CreateBuiltInCamera("OrbexCamera", OrbexCamera::Create);
}

void CameraMgr::CreateHud()
{
    // Later calls do nothing until Init or Shutdown has cleared the state.
    if (std::exchange(s_state.m_hudCreated, true))
        return;
    s_state.m_reticule.Create();
    s_state.m_healthBars[HEALTH_BAR_BOSS].Init("BossHealthScreen");
    s_state.m_healthBars[HEALTH_BAR_FRIEND].Init("FriendHealthScreen");
}

void CameraMgr::Shutdown()
{
    // This forgets the cameras without freeing them. A camera that is terminated later is no
    // longer found by RemoveCamera, which then does nothing.
    s_cameras.Reset();
    s_state.m_reticule.Destroy();
    for (HealthBar& bar : s_state.m_healthBars)
        bar.Close();
    if (CeScreen* icon = CeFrontEndMgr::FindScreen("StingIconScreen");
        icon && CeFrontEndMgr::IsScreenActive(icon))
        CeFrontEndMgr::CloseScreen(icon);
    // Only after the screens are closed, as this overwrites the objects that refer to them.
    s_state = {};
    g_aiming = {};
}

void CameraMgr::Update()
{
    if (!std::exchange(s_state.m_skipFrontEndRequests, false))
        FrontEndGameBindings::ProcessCutCamRequests();
    // A request for the reticule lasts one frame: the active camera has to make it again in its
    // update.
    g_aiming.m_request = {};
    // Needed although each activation chooses as well: RemoveCamera leaves no active camera behind
    // and does not pick the next one.
    SelectActiveCamera();
    if (const CameraInterface* camera = GetActive())
        camera->m_pfnUpdate(camera->m_pOwner);
    if (GetActiveCameraType() != CAMERA_FOLLOW)
        g_aiming.UpdateLockOnEffect(false);
    // A request that no switch has used must not affect a switch in a later frame.
    s_state.m_requestedBlend.reset();

    ApplyToRender();
    // Has to stand between ApplyToRender, which may end the blend, and UpdateReticule, which reads
    // the request. The reticule is thus allowed again in the very frame in which the blend ends.
    if (s_state.m_blend.IsRunning() && !IsAimingSplineCameraActive())
        g_aiming.m_request.m_reticuleWanted = false;
    g_aiming.UpdateReticule(s_state.m_reticule);
    DrawCameraOverlays(s_cameras, s_state.m_pActive);
    // Follows the blended view, so the sound moves with the picture. Without a camera the listener
    // is left alone.
    if (const Matrix44* view = GetActiveCameraMatrix())
        AudioManager::SetListener(view->GetRow(2), view->GetRow(1), view->GetTranslation());
}

// Holds for the next Update only, which clears the flag as it reads it.
void CameraMgr::SkipFrontEndRequests()
{
    s_state.m_skipFrontEndRequests = true;
}

void CameraMgr::BroadcastLiveformUpdate(NamedData* node)
{
    for (const CameraContext& context : s_cameras.m_lstAll)
        if (const CameraInterface* camera = context.m_pInterface; camera->m_pfnLiveformUpdate)
            camera->m_pfnLiveformUpdate(camera->m_pOwner, node);
}

// The list keeps the pointers, so the handle and the interface must stay where they are until
// RemoveCamera. With no references yet, the camera is known but cannot be chosen.
void CameraMgr::AddCamera(const GDBHandle* handle, CameraInterface* camera)
{
    s_cameras.m_lstAll.PushBack({ handle, camera, 0 });
}

void CameraMgr::RemoveCamera(const GDBHandle* handle)
{
    CameraContext* const context = s_cameras.FindByHandle(handle);
    if (!context)
        return;
    // The camera is going away, so its deactivation callback is not called; what it must undo
    // belongs in its own terminate function, as in FollowCamera::Term. Abort is used because End
    // insists on a player, who may be gone already.
    if (context == s_state.m_pActive)
    {
        s_state.m_cinematic.Abort();
        s_state.m_blend.Stop();
        s_state.m_pActive = nullptr;
    }
    s_cameras.Remove(context);
}

// Gives the first camera of that type. The caller must cast the result to the class that belongs
// to the type.
void* CameraMgr::FindCameraOwner(CameraType type)
{
    const CameraContext* const context = s_cameras.FindByType(type);
    return context ? context->m_pInterface->m_pOwner : nullptr;
}

CameraContext* CameraMgr::ActivateByType(CameraType type)
{
    return ActivateContext(s_cameras.FindByType(type));
}

CameraContext* CameraMgr::ActivateByHandle(const GDBHandle* handle)
{
    return ActivateContext(s_cameras.FindByHandle(handle));
}

bool CameraMgr::DeactivateContext(CameraContext* context)
{
    // Compares addresses before the context is read, so null or a pointer to a camera since
    // removed is turned away.
    if (!s_cameras.Find([&](const CameraContext& known) { return &known == context; }) ||
        context->m_references == 0)
        return false;
    s_cameras.ReleaseReference(context);
    SelectActiveCamera();
    // With nothing activated the last camera would keep the view, so the player is asked to attach
    // his own. The result tells only that a reference was released, not that the view has changed.
    if (s_cameras.m_lstActivated.IsEmpty())
        AttachPlayerCamera();
    return true;
}

bool CameraMgr::DeactivateByType(CameraType type)
{
    return DeactivateContext(s_cameras.FindByType(type));
}

bool CameraMgr::DeactivateByInterface(const CameraInterface* camera)
{
    return DeactivateContext(
        s_cameras.Find([&](const CameraContext& context) { return context.m_pInterface == camera; }));
}

// Must precede the activation within the same frame. Even 0 takes the place of the time left in a
// running blend.
void CameraMgr::RequestBlend(float seconds)
{
    s_state.m_requestedBlend = seconds;
}

CameraType CameraMgr::GetActiveCameraType()
{
    return GetActive() ? GetActive()->m_type : CAMERA_NONE;
}

const GDBHandle* CameraMgr::GetActiveCameraHandle()
{
    return GetActive() ? GetActive()->m_pHandle : nullptr;
}

std::uint32_t CameraMgr::GetActiveCameraId()
{
    return GetActive() ? GetActive()->m_pHandle->m_id : GDBHandle::NoId;
}

void* CameraMgr::GetActiveCameraOwner()
{
    return GetActive() ? GetActive()->m_pOwner : nullptr;
}

// Points into the blend while one runs, otherwise into the camera, so it should be fetched anew
// and not kept.
const Matrix44* CameraMgr::GetActiveCameraMatrix()
{
    if (s_state.m_blend.IsRunning())
        return &s_state.m_blend.GetView().m_matrix;
    return GetActive() ? GetActive()->m_pMatrix : nullptr;
}

const Vec3* CameraMgr::GetActiveCameraPosition()
{
    const Matrix44* const view = GetActiveCameraMatrix();
    return view ? view->GetTranslationAddress() : nullptr;
}

// In radians for each type of camera, and 0 when there is no view.
float CameraMgr::GetActiveCameraFov()
{
    const std::optional<CameraView> view = GetSeenView();
    return view ? view->m_fov : 0;
}

const Vec3* CameraMgr::GetActiveCameraAimPoint()
{
    return GetActive() ? GetActive()->m_pAimPoint : nullptr;
}

bool CameraMgr::IsAimingSplineCameraActive()
{
    const SplineCamera* const camera = SplineCamera::GetActive();
    return camera && camera->Has(SPLINE_CAMERA_AIMING);
}

bool CameraMgr::IsCinematic()
{
    return s_state.m_cinematic.IsOn();
}

// Writes into the cut scene camera itself, whether or not it is active, so the view can be set
// before the switch.
void CameraMgr::SetCutSceneView(const Matrix44& matrix, float fieldOfView)
{
    if (const CameraContext* context = s_cameras.FindByType(CAMERA_CUT_SCENE))
    {
        *context->m_pInterface->m_pMatrix = matrix;
        *context->m_pInterface->m_pFov = fieldOfView;
    }
}

void CameraMgr::StartShake(float amplitude, float duration, bool translate)
{
    const float now = g_gameClock.m_totalSeconds;
    // A new shake replaces one that is under way. Cameras without m_pShake do not shake.
    if (GetActive() && GetActive()->m_pShake)
        *GetActive()->m_pShake = { amplitude, now, now + duration, translate };
}

bool CameraMgr::IsShaking()
{
    const CameraShake* const shake = GetActive() ? GetActive()->m_pShake : nullptr;
    return shake && shake->m_amplitude > 0 && shake->m_end > g_gameClock.m_totalSeconds;
}

const Reticule& CameraMgr::GetReticule()
{
    return s_state.m_reticule;
}

void CameraMgr::SetReticuleState(ReticuleState state)
{
    s_state.m_reticule.SetState(state);
}

HealthBar& CameraMgr::GetHealthBar(HealthBarSlot slot)
{
    return s_state.m_healthBars[slot];
}

void CameraMgr::SetHealthBar(HealthBarSlot slot, float value, float maximum)
{
    GetHealthBar(slot).SetValue(value, maximum);
}
