#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct FrustumPlane;
struct GfxTexture;
struct VfxEffectHandle;

// Owns the particle effects and steps them on a thread of its own, "Vfx_Update", while the frame is drawn.
// Main thread only, except the draw calls, which belong to the render side and show the frame before. Times
// are microseconds: the game clock's, then the unscaled ones.
class VfxMgr
{
public:
    static void Init();
    static void Term();

    static void SetViewMatrices(const Matrix44& camera, const Matrix44& view, const Matrix44& projection);
    // Runs the queued commands and hands the frame to the thread. The frustum has six planes, or is null.
    static void Update(std::uint64_t gameTime, std::uint64_t unscaledTime, const FrustumPlane* frustum);
    static void QueueRenderables(const FrustumPlane* frustum, int resolutionMode);

    // The handshake with the thread. Each frame the main loop waits for it to be idle, and the end of the
    // frame either starts it or, when nothing is to be stepped, only passes the idle state on.
    static void WaitUntilIdle();
    static void Kick();
    static void SignalIdle();

    static VfxEffectHandle* CreateEffect();
    static void InitEffect(VfxEffectHandle* effect);
    static void DestroyEffect(VfxEffectHandle* effect);
    static bool SetEffectDefinition(VfxEffectHandle* effect, const char* name); // false when not loaded
    static void StartEffect(VfxEffectHandle* effect, std::uint64_t gameTime, std::uint64_t unscaledTime);
    static void StopEffect(VfxEffectHandle* effect, std::uint64_t gameTime, std::uint64_t unscaledTime);
    static void SetEffectMatrix(VfxEffectHandle* effect, const Matrix44& matrix);
    static void SetEffectPosition(VfxEffectHandle* effect, const Vec3& position);

    static void RenderDecals(GfxTexture* depth);
    static void RenderDeferredSortedA(GfxTexture* depth, bool empty);         // low resolution
    static void RenderDeferredSortedB(GfxTexture* depth, bool empty);         // full resolution
    static void RenderDeferredSortedC(GfxTexture* colour, GfxTexture* depth); // warps the scene
    static bool FindDeferredInGroup(int groupA, int groupB);
    static void RenderDeferredByGroup(GfxTexture* target, int groupA, int groupB);
    static void ClearFrontendEffects();

    static void OnEffectDefinitionLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnEffectDefinitionUnload(GDBResType type, const char* name, void* data, int heap);
};
