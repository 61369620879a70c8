// The effects' frame and their thread. No lock guards the effects: the main thread touches them only between
// its wait for `done` and its `kick`, the thread only between `kick` and `done`.
#include "Vfx/src/VfxLocal.h"

#include "Base/SysMgr.h"
#include "Pfx/PfxEffect.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrComms.h"
#include "RenderMgr/RenderSettings.h"
#include "gfx/Gfx.h"

#include <algorithm>

namespace
{
PfxSystem s_system;
float s_lodDistances[16]; // a copy: the render parameters change while the thread runs

SysThread* s_thread;
SysSemaphore* s_kick;
SysSemaphore* s_done;
// Polled by the thread only after a kick, so signalling it alone does not wake the thread.
SysSemaphore* s_quit;
SysSemaphore* s_exited;

// What the thread steps its effects with.
struct
{
    // Update writes the clocks, QueueRenderables the frustum and the culling. Both must have run
    // before Kick for the thread to step with the values of the current frame.
    PfxClocks m_time;
    FrustumPlane m_frustum[6];
    bool m_cull;
} s_inputs;

// Both threads come through here with opposite masks: the update thread leaves out the effects of
// the main thread and the other way round, so each builds the records of those it has stepped.
// While the device is unusable nothing is built, though the effects are still stepped.
void PrepareRender(std::uint32_t excludeMask)
{
    if (Gfx::GetDeviceState() == DeviceState::Usable)
        Pfx::PrepareRender(excludeMask);
}

DWORD WINAPI UpdateThreadMain(void*)
{
    for (;;)
    {
        s_kick->Wait();
        if (s_quit->TryWait())
            break;
        Pfx::UpdateEffects(s_inputs.m_time, s_inputs.m_frustum, s_inputs.m_cull, PFX_EFFECT_SYNC_UPDATE);
        // The new render frame has to begin before PrepareRender adds records to it.
        // QueueRenderables sees that it has begun and then adds the main thread's share to the
        // same frame.
        Pfx::BeginRenderFrame();
        PrepareRender(PFX_EFFECT_SYNC_UPDATE);
        s_done->Signal();
    }
    s_exited->Signal();
    return 0;
}

void StartUpdateThread()
{
    s_quit = SysMgr::CreateSemaphore(0, 1);
    s_exited = SysMgr::CreateSemaphore(0, 1);
    s_kick = SysMgr::CreateSemaphore(0, 1);
    s_done = SysMgr::CreateSemaphore(0, 1);
    // The thread counts as idle from the start; otherwise the first WaitUntilIdle, which comes
    // before any kick, would never return.
    s_done->Signal();
    s_inputs = {};
    s_thread = SysMgr::StartThread(UpdateThreadMain, nullptr, 1001, 0x4000, "Vfx_Update");
}

void StopUpdateThread()
{
    // Quit comes before the kick. The other way round the thread could wake, find no request to
    // quit, do one more update and then wait for a kick that never comes.
    s_quit->Signal();
    s_kick->Signal();
    // The semaphores may be closed only once the thread has left its loop, as it waits on them and
    // signals them.
    s_exited->Wait();
    for (SysSemaphore* semaphore : { s_quit, s_exited, s_kick, s_done })
        SysMgr::CloseSemaphore(semaphore);
    SysMgr::CloseThread(s_thread);
    s_thread = nullptr;
}

// Takes at most 16 distances and drops the rest. The system is given a span over the copy, so this
// may run only while the thread is idle.
void CopyLODDistances()
{
    const std::span<const float> distances = RenderMgrComms::GetEffectLODs();
    const std::size_t count = std::min(distances.size(), std::size(s_lodDistances));
    std::copy_n(distances.begin(), count, s_lodDistances);
    s_system.m_lodDistances = { s_lodDistances, count };
}
}

void VfxMgr::Init()
{
    s_system.m_heap = HEAP_LOCATION;
    if (!Pfx::IsInitialised())
        Pfx::Init(&s_system);
    s_system.m_pfnOnLightCreate = VfxLights::CreateEffectLight;
    s_system.m_pfnOnLightRelease = VfxLights::DestroyEffectLight;
    s_system.m_pfnOnLightUpdate = VfxLights::UpdateEffectLight;
    VfxLists::Init();
    VfxCommands::Init();
    // Comes last, when the system, its callbacks, the lists and the commands are all in place.
    StartUpdateThread();
}

void VfxMgr::Term()
{
    // Comes first, so that the thread no longer works on what is torn down below.
    StopUpdateThread();
    VfxLists::Term();
    Pfx::Term();
    VfxCommands::Term();
}

void VfxMgr::SetViewMatrices(const Matrix44& camera, const Matrix44& view, const Matrix44& projection)
{
    Pfx::SetViewMatrices(camera, view, projection);
}

// Steps the effects that are not left to the thread and stores the clocks for those that are. The
// frustum counts for this step alone; the thread gets its own in QueueRenderables.
void VfxMgr::Update(std::uint64_t gameTime, std::uint64_t unscaledTime, const FrustumPlane* frustum)
{
    VfxCommands::ProcessCommands();
    s_inputs.m_time = { gameTime, unscaledTime };
    Pfx::UpdateEffects(s_inputs.m_time, frustum, RenderMgr::GetSettings().m_cullParticles,
                       PFX_EFFECT_THREAD_UPDATE);
    Pfx::UpdateLights();
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_VFXEFFECT))
        VfxCommands::UpdateEffectHandle(static_cast<VfxEffectHandle*>(entry.m_pData), s_inputs.m_time);
}

void VfxMgr::QueueRenderables(const FrustumPlane* frustum, int resolutionMode)
{
    // Without a frustum the thread does not cull, so the planes left over from an earlier frame do
    // no harm.
    s_inputs.m_cull = frustum && RenderMgr::GetSettings().m_cullParticles;
    if (frustum)
        std::copy_n(frustum, 6, s_inputs.m_frustum);
    CopyLODDistances();

    // After a video or a load the thread has not run, and what it built last belongs to another frame.
    if (!Pfx::IsRenderFrameBegun())
        Pfx::BeginRenderFrame();
    // By now the thread's inputs are set and a render frame has begun, so the thread can be kicked
    // even when the world is not drawn.
    if (!RenderMgr::GetSettings().m_renderWorld)
        return;
    PrepareRender(PFX_EFFECT_THREAD_UPDATE);

    int effectIndex = 0;
    for (const GDBEntry& entry : GameDB::GetEntries(RESTYPE_VFXEFFECT))
    {
        const VfxEffectHandle& handle = *static_cast<VfxEffectHandle*>(entry.m_pData);
        // The index moves on only for effects that are filed, so it numbers the draws' effects
        // from 0 without gaps.
        if (handle.m_pEffect && handle.m_pEffect->m_pRenderRecord)
            VfxLists::Add(handle, effectIndex++, resolutionMode);
    }
}

// Takes the signal as well as waiting for it. Each call needs a Kick or a SignalIdle after it, or
// the next wait never ends.
void VfxMgr::WaitUntilIdle()
{
    s_done->Wait();
}

void VfxMgr::Kick()
{
    s_kick->Signal();
}

// Gives back what WaitUntilIdle took without running the thread.
void VfxMgr::SignalIdle()
{
    s_done->Signal();
}

// Time 0 lies before every birth, which to a particle is the same as after its death.
void VfxMgr::Flush()
{
    WaitUntilIdle();
    Update(0, 0, nullptr);
    // Steps the effects that Update has just left out. They are normally the thread's, but it is
    // idle here and is not kicked.
    Pfx::UpdateEffects({}, nullptr, false, PFX_EFFECT_SYNC_UPDATE);
    SignalIdle();
}

void VfxMgr::OnEffectDefinitionLoad(GDBResType, const char* name, void* data, int)
{
    PfxEffectDefinition* const definition = static_cast<PfxEffectDefinition*>(data);
    // The definition is fixed up before it is added, so that no lookup finds it half done. Its
    // handle lies inside the loaded data, so unloading needs nothing but the data pointer.
    Pfx::FixUpEffectDefinition(definition, &GameDB::GetDataMgr().GetNames());
    GameDB::Add(&definition->m_handle, RESTYPE_EFFECT_DEFINITION, name, definition);
}

void VfxMgr::OnEffectDefinitionUnload(GDBResType, const char*, void* data, int)
{
    GameDB::Remove(&static_cast<PfxEffectDefinition*>(data)->m_handle);
}
