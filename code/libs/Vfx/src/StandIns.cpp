// Bodies for what others call already, until the effects are here. The update thread runs and keeps its
// handshake with the main loop, but has nothing to step.
#include "Base/SysMgr.h"
#include "Vfx/CollisionImpactMgr.h"
#include "Vfx/VfxEffectHandle.h"
#include "Vfx/VfxMgr.h"
#include "gfx/GfxMB.h"

namespace
{
SysThread* s_thread;
SysSemaphore* s_kick;
SysSemaphore* s_done;
SysSemaphore* s_quit;
SysSemaphore* s_exited;

// Each kick is answered by one s_done, so that the main loop's next WaitUntilIdle returns. After a
// kick with s_quit set it signals s_exited instead and ends.
DWORD WINAPI UpdateThreadMain(void*)
{
    for (;;)
    {
        s_kick->Wait();
        // Tested only after a kick, which is why Term has to send one.
        if (s_quit->TryWait())
            break;
        s_done->Signal();
    }
    s_exited->Signal();
    return 0;
}
}

void VfxMgr::Init()
{
    GfxMB::InitDeferredLists();
    s_quit = SysMgr::CreateSemaphore(0, 1);
    s_exited = SysMgr::CreateSemaphore(0, 1);
    s_kick = SysMgr::CreateSemaphore(0, 1);
    s_done = SysMgr::CreateSemaphore(0, 1);
    // The thread counts as idle from the start, for the main loop waits before it has ever kicked.
    s_done->Signal();
    // Started last, since the thread waits on s_kick at once.
    s_thread = SysMgr::StartThread(UpdateThreadMain, nullptr, 1001, 0x4000, "Vfx_Update");
}

void VfxMgr::Term()
{
    GfxMB::TermDeferredLists();
    // Before the kick: a thread woken first could find no quit signal, go back to wait for a kick
    // that never comes and leave s_exited unsignalled.
    s_quit->Signal();
    s_kick->Signal();
    // The semaphores can be closed only when the thread has stopped waiting on them.
    s_exited->Wait();
    for (SysSemaphore* semaphore : { s_quit, s_exited, s_kick, s_done })
        SysMgr::CloseSemaphore(semaphore);
    SysMgr::CloseThread(s_thread);
}

// Uses the idle signal up, so a Kick or SignalIdle has to come before the next wait, or that wait
// never ends.
void VfxMgr::WaitUntilIdle()
{
    s_done->Wait();
}

void VfxMgr::Kick()
{
    s_kick->Signal();
}

// For a frame without a kick: puts back the signal that WaitUntilIdle took.
void VfxMgr::SignalIdle()
{
    s_done->Signal();
}

void GfxMB::InitDeferredLists() {}
void GfxMB::TermDeferredLists() {}
void GfxMB::RecycleDeferredLists() {}

void VfxMgr::SetViewMatrices(const Matrix44&, const Matrix44&, const Matrix44&) {}
void VfxMgr::Update(std::uint64_t, std::uint64_t, const FrustumPlane*) {}
void VfxMgr::QueueRenderables(const FrustumPlane*, int) {}

// The fields are not filled in here; InitEffect has to run before DestroyEffect, which reads
// m_heap.
VfxEffectHandle* VfxMgr::CreateEffect()
{
    return static_cast<VfxEffectHandle*>(
        MemMgr::Alloc(16, sizeof(VfxEffectHandle), "VfxMgr::CreateEffect", HEAP_MISSION));
}
void VfxMgr::InitEffect(VfxEffectHandle* effect)
{
    *effect = {};
    effect->m_heap = HEAP_MISSION;
    effect->m_sortGroup = -1;
    effect->m_attachOffset = effect->m_worldMatrix = effect->m_particleTransform = MatrixIdentity;
}
void VfxMgr::DestroyEffect(VfxEffectHandle* effect)
{
    MemMgr::Free(effect, effect->m_heap);
}
// With false for every name, m_pEffect keeps the null that InitEffect gave it.
bool VfxMgr::SetEffectDefinition(VfxEffectHandle*, const char*)
{
    return false;
}
void VfxMgr::StartEffect(VfxEffectHandle*, std::uint64_t, std::uint64_t) {}
void VfxMgr::StopEffect(VfxEffectHandle*, std::uint64_t, std::uint64_t) {}
void VfxMgr::SetEffectMatrix(VfxEffectHandle* effect, const Matrix44& matrix)
{
    // Kept on the handle, where the owner can read it back.
    effect->m_worldMatrix = matrix;
}
void VfxMgr::SetEffectPosition(VfxEffectHandle* effect, const Vec3& position)
{
    effect->m_worldMatrix.SetTranslation(position);
}

void VfxMgr::Flush() {}
void VfxMgr::SetEffectTint(VfxEffectHandle*, std::uint32_t) {}
void VfxMgr::SetEffectProjection(VfxEffectHandle*, const Matrix44*) {}
void VfxMgr::SetEffectBlendParam(VfxEffectHandle*, float) {}
void VfxMgr::SetEffectForce(VfxEffectHandle*, const Vec3&) {}
void VfxMgr::SetEffectSortMode(VfxEffectHandle*, PfxSortMode) {}
void VfxMgr::SetEffectKeepBounds(VfxEffectHandle*) {}
void VfxMgr::SetEffectUnscaledClock(VfxEffectHandle*, bool) {}
void VfxMgr::SetEffectTarget(VfxEffectHandle*, const Vec3&) {}
void VfxMgr::SetEffectUpdateMode(VfxEffectHandle*, int) {}
void VfxMgr::SetEffectSpellSort(VfxEffectHandle*) {}
void VfxMgr::SetEffectFadeMode(VfxEffectHandle*, PfxFadeMode) {}
void VfxMgr::SetEffectFadeDistances(VfxEffectHandle*, float, float) {}

void VfxMgr::RenderDecals(GfxTexture*) {}
void VfxMgr::RenderDeferredSortedA(GfxTexture*, bool) {}
void VfxMgr::RenderDeferredSortedB(GfxTexture*, bool) {}
void VfxMgr::RenderDeferredSortedC(GfxTexture*, GfxTexture*) {}
bool VfxMgr::FindDeferredInGroup(int, int)
{
    return false;
}
void VfxMgr::RenderDeferredByGroup(GfxTexture*, int, int) {}
void VfxMgr::ClearFrontendEffects() {}
void VfxMgr::OnEffectDefinitionLoad(GDBResType, const char*, void*, int) {}
void VfxMgr::OnEffectDefinitionUnload(GDBResType, const char*, void*, int) {}

void CollisionImpactMgr::Init() {}
void CollisionImpactMgr::Term() {}
void CollisionImpactMgr::LoadTable() {}
// Returns false for every pair and leaves the caller's handle untouched.
bool CollisionImpactMgr::SpawnImpact(const CollisionImpactRequest&, GDBHandle*)
{
    return false;
}
void CollisionImpactMgr::ReleaseEffects() {}
