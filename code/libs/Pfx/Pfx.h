#pragma once

#include "Base/Math.h"
#include "Base/MemMgr.h"

#include <cstdint>
#include <span>

class NameTable;
struct FrustumPlane;
struct GfxTexture;
struct PfxEffect;
struct PfxEffectDefinition;
struct PfxEmitter;
struct PfxLightDefinition;
struct PfxLightParams;
struct PfxParticle;
struct PfxVB;
struct PfxVBEmitter;

// What the particle system shares with its owner, the effect manager.
struct PfxSystem
{
    static constexpr std::uint32_t MaxEffects = 2048;

    MemHeapId m_heap; // of poses, light values and shaders; set before Pfx::Init
    std::uint32_t m_peakEffects;
    std::uint32_t m_peakEmitters;
    std::uint32_t m_peakParticles;
    std::uint32_t m_peakMatrices;
    std::uint32_t m_peakLights;
    std::span<const float> m_lodDistances; // a layer is not drawn from the one that it names on
    std::uint32_t m_culledEffects;         // in this frame
    std::uint32_t m_maxCountedEffects;
    std::uint32_t m_countedEffects;
    Vec3 m_globalForce;
    Vec3 m_globalPush; // at birth

    // The system lights nothing itself. Each may be null; the first two come on any thread that steps.
    void* (*m_pfnOnLightCreate)(const PfxLightDefinition& source, MemHeapId heap);
    void (*m_pfnOnLightRelease)(void* handle, const PfxLightDefinition& source);
    void (*m_pfnOnLightUpdate)(void* handle, void* owner, const PfxLightDefinition& source,
                               const PfxLightParams* params);
};

// Microseconds. An effect runs on one of the two.
struct PfxClocks
{
    std::uint64_t m_game;
    std::uint64_t m_unscaled;
};

// The particle system below the effect manager. All its records come from pools that Init makes; when one is
// empty, the thing asked for is left out. Nothing is locked: one thread at a time may call, and beside it the
// drawing side its own functions.
namespace Pfx
{
void Init(PfxSystem* system);
void Term(); // drops whatever is live
bool IsInitialised();

// Once, when its pack is loaded. Without names the materials stay as they are stored.
void FixUpEffectDefinition(PfxEffectDefinition* definition, const NameTable* names);

// Effects.

PfxEffect* CreateEffect(const PfxEffectDefinition* definition); // stopped; null when there are too many
void KillEffect(PfxEffect* effect);                             // null is allowed
void StartEffect(PfxEffect* effect, const PfxClocks& time);
void StopEffect(PfxEffect* effect, const PfxClocks& time);
void SetEffectTarget(PfxEffect* effect, const Matrix44& target);
bool IsEffectFinished(const PfxEffect* effect); // killing it would lose nothing
// Of the oldest particle of its first emitter, in the world. False, and out untouched, without one.
bool GetParticleTransform(const PfxEffect* effect, Matrix44* out);

// Steps those whose flags share no bit with the mask. Without a frustum none is culled.
void UpdateEffects(const PfxClocks& time, const FrustumPlane* frustum, bool cull, std::uint32_t excludeMask);
void UpdateLights();

// For those who place things by particles.

const PfxParticle* GetNextParticle(const PfxParticle* particle); // of its emitter; null after the oldest
void GetEmitterMatrix(const PfxEmitter* emitter, Matrix44* out);
void ParticleToWorld(PfxParticle* particle, const Matrix44& matrix); // nothing when it is there already
void FaceCameraForDraw(Matrix44* matrix, const Matrix44& camera);
const Matrix44& GetCamera(const PfxEffect* effect); // that it is seen with; for null the frame's
Vec3 GammaVector(const Vec3& colour);               // as saturated as light needs it, and about as bright

// Building a frame.

void BeginRenderFrame(); // empties the frame's slot, and takes every effect's render record
bool IsRenderFrameBegun();
void SetViewMatrices(const Matrix44& camera, const Matrix44& view, const Matrix44& projection);
// 0 draws particles and flares as they are, 1 not at all. Main thread, at any time.
void SetFadeAmount(float amount);
// Gives the effects whose flags share no bit with the mask their render records, in the slot returned.
PfxVB& PrepareRender(std::uint32_t excludeMask);
PfxVB& GetBuildSlot();
void PrepareLensFlares(std::uint64_t gameTime);

// Drawing the frame before.

// The textures are the scene's image and depth, or null. With `separateAlpha`, blended particles leave in the
// target's alpha how much of the scene shows through them.
void DrawEmitter(const PfxVBEmitter* record, GfxTexture* colour, GfxTexture* depth, bool separateAlpha);
void RenderLensFlares(); // over the current render target, whose depth buffer hides them
void DebugDrawBounds();

// While one lives, particles are drawn as the context's present camera sees them, not as the frame's: for
// the water's maps.
class OtherCameraScope
{
public:
    explicit OtherCameraScope(bool mirrored);
    ~OtherCameraScope();
    OtherCameraScope(const OtherCameraScope&) = delete;
    OtherCameraScope& operator=(const OtherCameraScope&) = delete;
};
}
