#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"
#include "Pfx/PfxModes.h"

#include <cstdint>

struct FrustumPlane;
struct GfxTexture;
struct PfxSystem;
struct VfxEffectHandle;

enum VfxUpdateMode : std::int32_t
{
    VFX_UPDATE_SYNC = 8,    // in VfxMgr::Update: shows this frame's placement
    VFX_UPDATE_THREAD = 16, // a frame behind, at no cost to the main thread; so a new effect begins
};

// Owns the particle effects and steps them on a thread of its own, "Vfx_Update", while the game runs its next
// frame. Game code therefore never touches an effect: it holds a handle and queues commands, which Update
// carries out in their order while that thread is idle.
//
// Main thread only (the loading thread during a load), except the draw calls, which belong to the render
// side and show the frame before. Times are microseconds: the game clock's scaled total, then the real-time
// clock's total.
class VfxMgr
{
public:
    static void Init();
    static void Term();

    // The frame, in this order, while the thread is idle.

    static void SetViewMatrices(const Matrix44& camera, const Matrix44& view, const Matrix44& projection);
    // The frustum has six planes, or is null.
    static void Update(std::uint64_t gameTime, std::uint64_t unscaledTime, const FrustumPlane* frustum);
    static void QueueRenderables(const FrustumPlane* frustum, int resolutionMode); // an EffectLayerMode

    // The handshake with the thread. Each frame the main loop waits for it to be idle, and the end of the
    // frame either starts it or, when nothing is to be stepped, only passes the idle state on.
    static void WaitUntilIdle();
    static void Kick();
    static void SignalIdle();

    // When a location is left, after the owners have destroyed their effects: gives the handles, lights and
    // poses back to their heaps and ends all particles. Waits for the thread itself.
    static void Flush();

    // Handles.

    static VfxEffectHandle* CreateEffect(); // in the mission heap; InitEffect follows
    static void InitEffect(VfxEffectHandle* handle);
    static void DestroyEffect(VfxEffectHandle* handle); // the caller forgets it
    // Replaces the effect by a new, stopped one. False, and the old one plays on, when the name is unknown.
    static bool SetEffectDefinition(VfxEffectHandle* handle, const char* name);

    // Commands. They do nothing to a handle that has no effect when their turn comes.

    static void StartEffect(VfxEffectHandle* handle, std::uint64_t gameTime, std::uint64_t unscaledTime);
    // Ends the emission at that time; the particles live on.
    static void StopEffect(VfxEffectHandle* handle, std::uint64_t gameTime, std::uint64_t unscaledTime);
    static void SetEffectMatrix(VfxEffectHandle* handle, const Matrix44& matrix);
    static void SetEffectPosition(VfxEffectHandle* handle, const Vec3& position);
    static void SetEffectTint(VfxEffectHandle* handle, std::uint32_t colour); // ARGB
    // Seen through this projection from the origin, not by the camera; the matrix stays the caller's.
    static void SetEffectProjection(VfxEffectHandle* handle, const Matrix44* projection);
    // Between the keys of its layers: 0 the first, 1 the second, and so on.
    static void SetEffectBlendParam(VfxEffectHandle* handle, float blend);
    static void SetEffectForce(VfxEffectHandle* handle, const Vec3& force); // in place of gravity
    static void SetEffectSortMode(VfxEffectHandle* handle, PfxSortMode mode);
    static void SetEffectKeepBounds(VfxEffectHandle* handle); // not built while its box is out of sight
    static void SetEffectUnscaledClock(VfxEffectHandle* handle, bool on);
    // Everything it shows is moved by this much, particles of the world too.
    static void SetEffectTarget(VfxEffectHandle* handle, const Vec3& target);
    static void SetEffectUpdateMode(VfxEffectHandle* handle, int mode); // a VfxUpdateMode; others: nothing
    // A spell that plays once: endless layers keep to their duration, and it is sorted by its centre.
    static void SetEffectSpellSort(VfxEffectHandle* handle);
    static void SetEffectFadeMode(VfxEffectHandle* handle, PfxFadeMode mode);
    static void SetEffectFadeDistances(VfxEffectHandle* handle, float start, float end);

    // Drawing. A list that is not emptied can be drawn again.

    static void RenderDecals(GfxTexture* depth);
    static void RenderDeferredSortedA(GfxTexture* depth, bool empty);         // low resolution
    static void RenderDeferredSortedB(GfxTexture* depth, bool empty);         // full resolution
    static void RenderDeferredSortedC(GfxTexture* colour, GfxTexture* depth); // warps the scene
    static bool FindDeferredInGroup(int groupA, int groupB);
    static void RenderDeferredByGroup(GfxTexture* depth, int groupA, int groupB);
    static void ClearFrontendEffects();

    static void OnEffectDefinitionLoad(GDBResType type, const char* name, void* data, int heap);
    static void OnEffectDefinitionUnload(GDBResType type, const char* name, void* data, int heap);
};
