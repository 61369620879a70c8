// The frame: so far it draws nothing but the debug text, on the main thread.
#include "RenderMgr/RenderMgr.h"

#include "RenderMgr/RenderMgrComms.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "Vfx/VfxMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"

static RenderSettings s_settings;
static RenderCamera s_camera;
static RenderFrameData s_frames[2];
static int s_blankFrames;

void RenderMgr::Init()
{
    s_settings = {};
    ApplyQualitySettings();
    RenderMgrComms::Init();
    RenderTechniques::Init();
    g_debugDraw.Init();
    g_cameraDebugDraw.Init();
    RenderLights::CreateStaticPointLights();
    RenderMgrUtils::Init();
    RenderMgrGpuTimers::Init();
    SetProjection(1.3089969f, Gfx::GetAspectRatio(), 0.01f, 1000);
    SetCameraMatrix(MatrixIdentity);
}

void RenderMgr::Shutdown()
{
    RenderMgrGpuTimers::Term();
    RenderMgrUtils::Term();
    RenderLights::DestroyStaticPointLights();
    RenderMgrComms::Shutdown();
    g_debugDraw.Term();
    g_cameraDebugDraw.Term();
    GfxUtils::TermShapes();
}

void RenderMgr::StartRenderThread() {}
void RenderMgr::StopRenderThread() {}

void RenderMgr::SetProjection(float fieldOfView, float aspect, float nearPlane, float farPlane)
{
    s_camera.m_fieldOfView = fieldOfView;
    s_camera.m_aspect = aspect;
    s_camera.m_near = nearPlane;
    s_camera.m_far = farPlane;
    MatrixPerspective(&s_camera.m_projection, fieldOfView, aspect, nearPlane, farPlane);
}

void RenderMgr::SetCameraMatrix(const Matrix44& camera)
{
    s_camera.m_world = camera;
    MatrixInvertOrthonormal(&s_camera.m_view, camera);
}

const RenderCamera& RenderMgr::GetCamera()
{
    return s_camera;
}

RenderSettings& RenderMgr::GetSettings()
{
    return s_settings;
}

RenderFrameData& RenderMgr::GetFillFrame()
{
    return s_frames[frameCounter & 1];
}

RenderFrameData& RenderMgr::GetDrawFrame()
{
    return s_frames[(frameCounter - 1) & 1];
}

void RenderMgr::UpdateFrame(std::uint64_t gameTime, std::uint64_t unscaledTime)
{
    RenderMgrComms::UpdateBlend(gameTime);
    VfxMgr::Update(gameTime, unscaledTime, nullptr);
    for (GfxUtilsTripleBuffer* buffer : { &g_debugDraw, &g_cameraDebugDraw })
    {
        buffer->SetViewMatrix(s_camera.m_view);
        buffer->SetProjectionMatrix(s_camera.m_projection);
    }
    RenderResources::CountDownReleasedModels();
}

void RenderMgr::EndFrame()
{
    ++frameCounter;
    frameParity ^= 1;
    Gfx::PumpMessages();
    Gfx::CheckDevice();
    RenderTargets::SetOptionalTargets(s_settings.m_shadows, s_settings.m_lab);
    if (s_settings.m_renderWorld)
        VfxMgr::Kick();
    else
        VfxMgr::SignalIdle();
    if (Gfx::GetDeviceState() != DeviceState::Usable)
        return;
    Gfx::BeginFrame(true);
    if (s_blankFrames > 0)
        --s_blankFrames;
    g_debugDraw.GetDrawSet().Render();
    g_cameraDebugDraw.GetDrawSet().Render();
    Gfx::EndFrame();
}

void RenderMgr::SetBlankFrames(int count)
{
    s_blankFrames = count;
}

void RenderMgr::SetRenderWorld(bool on)
{
    s_settings.m_renderWorld = on;
}

void RenderMgr::SetVideoHook(VideoHook) {}
void RenderMgr::SetFrontEndHook(FrontEndHook) {}
void RenderMgr::ResetRenderDataPools() {}
void RenderMgr::InitRenderDataPools() {}
