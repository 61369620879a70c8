/*
 * Runs the frame from the main thread's update to its drawing, on a render thread or inline. The
 * camera is set first; UpdateFrame then brings frustum, effects and models up to date, and
 * EndFrame copies what is drawn into one of two RenderFrameData, waits until the other has been
 * drawn, raises frameCounter and starts the drawing. The two sides thus work on different frames,
 * chosen by the parity of that counter. Init must come before all else, and Shutdown stops the
 * thread before it frees what the thread uses.
 */
#include "RenderMgr/RenderMgr.h"

#include "Base/SysMgr.h"
#include "Pfx/Pfx.h"
#include "RenderMgr/RenderMgrComms.h"
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "Vfx/VfxMgr.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxHDR.h"

#include <atomic>

namespace
{
RenderSettings s_settings;
RenderCamera s_camera;
std::uint64_t s_gameTime; // microseconds, and the next
std::uint64_t s_unscaledTime;
int s_blankFrames;

RenderFrameData s_frames[2];

// The hand-over of a frame: the main thread waits for `done`, which is signalled while the render thread has
// nothing to draw, and then gives it the next frame by `kick`. The other requests come with a kick too.
SysThread* s_thread; // null while the main thread draws
SysSemaphore* s_kick;
SysSemaphore* s_done;
SysSemaphore* s_flush;
SysSemaphore* s_quit;
SysSemaphore* s_quitAcknowledge;
std::atomic<bool> s_flushPending;

// With the nodes of the first chunk and of the later ones.
template<class Visit>
void ForEachList(RenderFrameData& frame, Visit visit)
{
    constexpr char Lights[] = "RenderMgr:LightRenderData";
    visit(frame.m_lstUnsorted, GfxMB::ListName, 3072, 1024);
    visit(frame.m_lstSkyBox, GfxMB::ListName, 32, 16);
    visit(frame.m_lstSorted, GfxMB::ListName, 1024, 512);
    visit(frame.m_lstDecals, GfxMB::ListName, 512, 256);
    visit(frame.m_lstSheen, GfxMB::ListName, 512, 256);
    visit(frame.m_lstBlobShadows, "RenderMgr:BlobShadowList", 16, 16);
    visit(frame.m_lstDirLights, Lights, 256, 256);
    visit(frame.m_lstPointLights, Lights, 256, 256);
    visit(frame.m_lstSpotLights, Lights, 64, 64);
    visit(frame.m_lstStripLights, Lights, 64, 64);
    visit(frame.m_lstModels, "RenderMgr:ModelRenderData", 4096, 1024);
    visit(frame.m_lstMeshes, "RenderMgr:MeshRenderData", 4096, 1024);
    visit(frame.m_lstMeshInstances, "RenderMgr:MeshInstanceRenderData", 1024, 1024);
}

void UpdateModels()
{
    const Vec3 camera = s_camera.m_world.GetTranslation();
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_MODEL))
    {
        RenderMgrModel& model = *static_cast<RenderMgrModel*>(entry.m_pData);
        if (!model.m_visible || !model.m_updateEnabled)
            continue;
        model.Update(s_gameTime);
        model.ComputeCameraDistances(camera);
    }
    RenderResources::CountDownReleasedModels();
}

// Nobody draws `frame` yet. From here on the drawing side reads nothing else.
void FillFrame(RenderFrameData& frame)
{
    // Collecting sets it only when it meets the water mesh, so the last one would stay.
    frame.m_water = {};
    // What it was filled with last decides: the effects, too, come and go with the world two frames later.
    if (frame.m_settings.m_renderWorld)
    {
        RenderMeshes::CollectModelRenderData(frame);
        RenderLights::CollectLightRenderData(frame);
    }
    // Only now, as the test above needs the settings of the last filling. The quality changes go
    // into the copy, not into the master.
    frame.m_settings = s_settings;
    RenderMgrComms::AdaptToQuality(&frame.m_settings);
    frame.m_fieldOfView = s_camera.m_fieldOfView;
    frame.m_aspect = s_camera.m_aspect;
    frame.m_near = s_camera.m_near;
    frame.m_far = s_camera.m_far;
    frame.m_view = s_camera.m_view;
    frame.m_projection = s_camera.m_projection;
    frame.m_camera = s_camera.m_world;
    frame.m_gameTime = s_gameTime;
    frame.m_unscaledTime = s_unscaledTime;
    frame.m_screen = Gfx::GetScreenState();
    // One is used up by each filled frame: after SetBlankFrames(3) the next three are only
    // cleared.
    frame.m_clearOnly = s_blankFrames > 0;
    if (frame.m_clearOnly)
        --s_blankFrames;
    // Last, because it reads the settings, camera and matrices of the frame.
    if (s_settings.m_showLODs)
        RenderMeshes::PrintLODs(frame);
}

// On the render thread, or inline.
void RenderFrame()
{
    RenderFrameData& frame = RenderMgr::GetDrawFrame();
    const RenderSettings& settings = frame.m_settings;
    const bool usable = Gfx::CanDraw();
    const bool drawsWorld = usable && !frame.m_clearOnly && settings.m_renderWorld;
    if (!drawsWorld)
        GfxHDR::ForgetScene();
    if (usable)
    {
        RenderPasses::PrepareFrame(frame);
        RenderMgrGpuTimers::Begin(GPU_TIMER_FRAME);
        Gfx::SetClearValues(settings.m_clearColour, 1);
        Gfx::BeginFrame(!drawsWorld);
        // With the world switched off the passes still run; only blank frames leave them out.
        if (!frame.m_clearOnly)
            RenderPasses::RenderFramePasses(frame);
        RenderMgrGpuTimers::End(GPU_TIMER_FRAME);
        Gfx::EndFrame();
        RenderMgrGpuTimers::Collect();
    }
    else
        GfxFont::Discard();
    // Also when nothing could be drawn: the next filling appends to these lists.
    ForEachList(frame, [](auto& list, auto...) { list.RemoveAll(); });
    GfxMB::RecycleDeferredLists();
}

DWORD WINAPI RenderThreadMain(void*)
{
    for (;;)
    {
        s_kick->Wait();
        // Requests are signalled before their kick, so a look without waiting is enough. A kick
        // without a request means a frame.
        if (s_flush->TryWait())
        {
            Gfx::IsFrameFinished(); // sends the graphics processor what is left
            s_flushPending = false;
        }
        else if (s_quit->TryWait())
            break;
        else
        {
            RenderFrame();
            // Not after a flush, which takes nothing from this semaphore for good.
            s_done->Signal();
        }
    }
    s_quitAcknowledge->Signal();
    return 0;
}

void FlushRenderThread()
{
    // The thread must be idle, or the kick below could fall together with that of a frame.
    RenderMgr::WaitUntilDrawn();
    // Set before the request goes out. Otherwise the render thread could clear it first, and the
    // loop below would never end.
    s_flushPending = true;
    s_flush->Signal();
    s_kick->Signal();
    // Waits for the thread and then for the graphics processor.
    while (s_flushPending || !Gfx::IsFrameFinished())
        Sleep(0);
}
}

void RenderMgr::Init()
{
    s_settings = {};
    ApplyQualitySettings();
    s_settings.BindTweaks();
    RenderMgrComms::Init();
    RenderTechniques::Init();

    // 75 degrees, in radians.
    SetProjection(1.3089969f, Gfx::GetAspectRatio(), 0.01f, 1000);
    SetCameraMatrix(MatrixIdentity);
    s_gameTime = s_unscaledTime = 0;
    s_blankFrames = 0;

    g_debugDraw.Init();
    g_cameraDebugDraw.Init();
    RenderLights::CreateStaticPointLights();
    RenderMeshes::Init();
    RenderPasses::Init();

    s_thread = nullptr;
    s_quit = SysMgr::CreateSemaphore(0, 1);
    s_quitAcknowledge = SysMgr::CreateSemaphore(0, 1);
    s_flush = SysMgr::CreateSemaphore(0, 1);
    s_kick = SysMgr::CreateSemaphore(0, 1);
    s_done = SysMgr::CreateSemaphore(0, 1);
    // Nothing is being drawn at the start. Without this the first EndFrame with a render thread
    // would wait for ever.
    s_done->Signal();
    // FillFrame looks at a frame's old settings before it replaces them, so they need values for
    // the first time.
    for (RenderFrameData& frame : s_frames)
        frame.m_settings = {};
    InitRenderDataPools();
}

void RenderMgr::Shutdown()
{
    // First, since the thread uses the lists and semaphores that go next.
    StopRenderThread();
    ResetRenderDataPools();
    for (SysSemaphore* semaphore : { s_done, s_kick, s_flush, s_quit, s_quitAcknowledge })
        SysMgr::CloseSemaphore(semaphore);

    RenderPasses::Term();
    RenderMeshes::Term();
    RenderLights::DestroyStaticPointLights();
    RenderMgrComms::Shutdown();
    g_debugDraw.Term();
    g_cameraDebugDraw.Term();
    GfxUtils::TermShapes();
}

void RenderMgr::StartRenderThread()
{
    if (!s_thread)
        s_thread = SysMgr::StartThread(RenderThreadMain, nullptr, 1001, 0x4000, "RenderMgr_Render");
}

void RenderMgr::StopRenderThread()
{
    if (!s_thread)
        return;
    FlushRenderThread();
    s_quit->Signal();
    s_kick->Signal();
    // The thread has left its loop by then, so its handle can be closed.
    s_quitAcknowledge->Wait();
    SysMgr::CloseThread(s_thread);
    s_thread = nullptr;
}

void RenderMgr::WaitUntilDrawn()
{
    if (!s_thread)
        return;
    // Takes the signal and gives it back, so that the next EndFrame still finds it.
    s_done->Wait();
    s_done->Signal();
}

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
    // The short inversion holds only for rotation and translation; a camera matrix must not scale.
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
    // While frame 6 is filled it is s_frames[0]. EndFrame raises the counter to 7, and (7 - 1) & 1
    // gives the same one for drawing, while filling goes on in s_frames[1].
    return s_frames[(frameCounter - 1) & 1];
}

void RenderMgr::UpdateFrame(std::uint64_t gameTime, std::uint64_t unscaledTime)
{
    s_gameTime = gameTime;
    s_unscaledTime = unscaledTime;
    RenderMgrComms::UpdateBlend(gameTime);

    const FrustumPlane* const frustum = GetFillFrame().m_frustum;
    // Written into the frame itself: the effects use it here, and mesh culling knows the camera's
    // passes by its address.
    Intersect::FrustumFromMatrix(s_camera.m_view * s_camera.m_projection, GetFillFrame().m_frustum);
    VfxMgr::SetViewMatrices(s_camera.m_world, s_camera.m_view, s_camera.m_projection);
    VfxMgr::Update(gameTime, unscaledTime, frustum);
    VfxMgr::QueueRenderables(frustum, s_settings.m_effectLayers);
    Pfx::PrepareLensFlares(gameTime);

    for (GfxUtilsTripleBuffer* buffer : { &g_debugDraw, &g_cameraDebugDraw })
    {
        buffer->SetViewMatrix(s_camera.m_view);
        buffer->SetProjectionMatrix(s_camera.m_projection);
    }
    UpdateModels();
}

void RenderMgr::EndFrame()
{
    RenderFrameData& frame = GetFillFrame();
    // The render thread may still be drawing the frame before; this touches only the other one.
    FillFrame(frame);
    // Takes the signal that RenderThreadMain gives after a frame. From here to the kick the
    // counters and the device can change without a drawing in progress.
    if (s_thread)
        s_done->Wait();

    // Nothing is drawn now.
    if (s_settings.m_showStatistics)
        RenderPasses::PrintStatistics();
    ++frameCounter;
    frameParity ^= 1;
    Gfx::PumpMessages();
    Gfx::CheckDevice();
    // The reference still means the frame just filled, although GetFillFrame would now give the
    // other.
    RenderTargets::SetOptionalTargets(frame.m_settings.m_shadows, frame.m_settings.m_lab);

    if (frame.m_settings.m_renderWorld)
        VfxMgr::Kick();
    else
        VfxMgr::SignalIdle();
    if (s_thread)
        s_kick->Signal();
    else
        RenderFrame();
}

void RenderMgr::SetBlankFrames(int count)
{
    s_blankFrames = count;
}

void RenderMgr::SetRenderWorld(bool on)
{
    s_settings.m_renderWorld = on;
}

void RenderMgr::SetVideoHook(VideoHook hook)
{
    RenderPasses::SetVideoHook(hook);
}

void RenderMgr::SetFrontEndHook(FrontEndHook hook)
{
    RenderPasses::SetFrontEndHook(hook);
}

void RenderMgr::InitRenderDataPools()
{
    for (RenderFrameData& frame : s_frames)
        ForEachList(frame,
                    [](auto& list, const char* name, int firstChunk, int growth)
                    {
                        list.Init(name, HEAP_MAIN, firstChunk, growth);
                        // Taking a node and returning it makes the list allocate.
                        list.Release(list.AllocNode()); // the first chunk is there before it is needed
                    });
}

void RenderMgr::ResetRenderDataPools()
{
    // Gives up what the lists hold, so no frame may be in drawing.
    for (RenderFrameData& frame : s_frames)
        ForEachList(frame, [](auto& list, auto...) { list.Reset(); });
}
