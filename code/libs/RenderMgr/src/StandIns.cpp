// Bodies for what others call already, until the renderer is here: it draws nothing but the debug text, on
// the main thread.
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderTargets.h"
#include "Vfx/VfxMgr.h"
#include "gfx/Gfx.h"
#include "gfx/GfxContext.h"

static int s_blankFrames;
static bool s_renderWorld = true;

void RenderMgr::Init() {}
void RenderMgr::Shutdown() {}
void RenderMgr::StartRenderThread() {}
void RenderMgr::StopRenderThread() {}
void RenderMgr::SetProjection(float, float, float, float) {}
void RenderMgr::SetCameraMatrix(const Matrix44&) {}

void RenderMgr::UpdateFrame(std::uint64_t gameTime, std::uint64_t unscaledTime)
{
    VfxMgr::Update(gameTime, unscaledTime, nullptr);
}

void RenderMgr::EndFrame()
{
    ++frameCounter;
    frameParity ^= 1;
    Gfx::PumpMessages();
    Gfx::CheckDevice();
    if (s_renderWorld)
        VfxMgr::Kick();
    else
        VfxMgr::SignalIdle();
    if (Gfx::GetDeviceState() != DeviceState::Usable)
        return;
    Gfx::BeginFrame(true);
    if (s_blankFrames > 0)
        --s_blankFrames;
    Gfx::EndFrame();
}

void RenderMgr::SetBlankFrames(int count)
{
    s_blankFrames = count;
}
void RenderMgr::SetRenderWorld(bool on)
{
    s_renderWorld = on;
}
void RenderMgr::ResetRenderDataPools() {}
void RenderMgr::InitRenderDataPools() {}
void RenderMgr::AddGlobalLights() {}
void RenderMgr::RemoveGlobalLights() {}
void RenderMgr::FreeReleasedModels() {}
void RenderMgr::OnMeshLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnMeshUnload(GDBResType, const char*, void*, int) {}
void RenderMgr::OnMeshCompact(GDBResType, const char*, void*, int, const DataMove*) {}
void RenderMgr::OnTextureLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnTextureUnload(GDBResType, const char*, void*, int) {}
void RenderMgr::OnTextureCompact(GDBResType, const char*, void*, int, const DataMove*) {}
void RenderMgr::OnLightAnimLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnLightAnimUnload(GDBResType, const char*, void*, int) {}
void RenderMgr::OnShaderSetLoad(GDBResType, const char*, void*, int) {}
void RenderMgr::OnShaderSetUnload(GDBResType, const char*, void*, int) {}

void RenderTargets::InstallHooks() {}
