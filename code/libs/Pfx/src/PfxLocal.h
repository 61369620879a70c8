#pragma once

#include "Pfx/Pfx.h"
#include "Pfx/PfxEffect.h"
#include "Pfx/src/PfxPool.h"

// What the parts of the particle system's simulation call of each other.
namespace Pfx
{
struct Pools
{
    static constexpr int MaxParticles = 16384;

    PfxPool<PfxEffect> m_effects;
    PfxPool<PfxEmitter> m_emitters;
    PfxStack<PfxEmitterParams> m_blendParams;
    PfxStack<AnimCtrl> m_animCtrls;
    PfxStack<AnimOutput> m_animOutputs;
    PfxPool<PfxParticle> m_particles;
    PfxPool<Matrix44> m_matrices;
    PfxPool<PfxLight> m_lights;
};
extern Pools g_pools;
extern PfxSystem* g_pSystem;

// All that needs no device; part of Init and Term.
void InitPools(PfxSystem* system);
void TermPools();

inline PfxEmitter* NextOfEffect(const PfxEmitter* emitter)
{
    PfxEmitter* const next = g_pools.m_emitters.GetNext(emitter);
    return next && next->m_pEffect == emitter->m_pEffect ? next : nullptr;
}
inline PfxParticle* NextOfEmitter(const PfxParticle* particle)
{
    PfxParticle* const next = g_pools.m_particles.GetNext(particle);
    return next && next->m_pEmitter == particle->m_pEmitter ? next : nullptr;
}
inline PfxLight* NextOfOwner(const PfxLight* light)
{
    PfxLight* const next = g_pools.m_lights.GetNext(light);
    return next && next->m_pOwner == light->m_pOwner ? next : nullptr;
}
inline auto GetEmitters(const PfxEffect* effect)
{
    return PfxRun<PfxEmitter, NextOfEffect>(effect->m_pFirstEmitter);
}
inline auto GetParticles(const PfxEmitter* emitter)
{
    return PfxRun<PfxParticle, NextOfEmitter>(emitter->m_pFirstParticle);
}

inline constexpr float MicrosecondsPerSecond = 1'000'000;
inline float ToSeconds(std::uint64_t microseconds)
{
    return static_cast<float>(microseconds) / MicrosecondsPerSecond;
}

// Where the channels lie in a colour.
enum ChannelShift
{
    BLUE = 0,
    GREEN = 8,
    RED = 16,
    ALPHA = 24,
};
constexpr float GetChannel(std::uint32_t colour, int shift) // 0 to 255
{
    return static_cast<float>(static_cast<std::int32_t>(colour >> shift & 255));
}
constexpr std::uint32_t PutChannel(float value, int shift)
{
    return (static_cast<std::uint32_t>(static_cast<std::int32_t>(value)) & 255) << shift;
}

// Chance: one generator for all effects, never seeded.

std::uint32_t Rand16();
float Draw(const PfxRange<float>& range);
Vec3 Draw(const PfxRange<Vec4>& range);
std::uint32_t Draw(const PfxRange<std::uint32_t>& range); // with both ends

// Keys.

std::uint32_t LerpColour(std::uint32_t a, std::uint32_t b, float t);
void PrepareEmitterParams(PfxEmitterParams* params); // its derived fields
void BlendParamKeys(PfxEmitterParams* out, const PfxEmitterParams& a, const PfxEmitterParams& b, float t);
void BlendEmitterParams(PfxEmitter* emitter);
void SampleLightKeys(const PfxLightDefinition& definition, float t, PfxLightParams* out);

// Lights. `first` is the owner's field.

void AttachLight(void* owner, PfxLight** first, const PfxLightDefinition& source, float blend);
void DetachLights(PfxLight** first);

// Emitters.

// For every layer that is not disabled, as far as there are any.
void AddEmitters(PfxEffect* effect, PfxParticle* parent, std::span<const PfxLayerDefinition> layers);
void RemoveEmitter(PfxEmitter* emitter); // with all that it holds
void UpdateEmitter(PfxEmitter* emitter, std::uint64_t time, Bounds* effectBounds);
void EndEmission(PfxEmitter* emitter, std::uint64_t time);

// At a time between the effect's last update and this one.
void GetEmitterMatrixAt(const PfxEmitter* emitter, Matrix44* out, std::uint64_t time);
Vec3 GetEmitterVelocityAt(const PfxEmitter* emitter, std::uint64_t time);
// From its particles' space to the world: for its bounds, and for drawing. They differ only at the camera.
void GetEmitterRenderMatrix(const PfxEmitter* emitter, Matrix44* out, const Matrix44& camera);
void GetEmitterDrawMatrix(const PfxEmitter* emitter, Matrix44* out, const Matrix44& camera);

// The bones of an animation at the controller's place, around the origin.
const Matrix44* SamplePose(const AnimCtrl& ctrl, AnimOutput* pose);
inline constexpr float LastPhase = 0.9999f; // at 1 an animation begins again

// Particles.

PfxParticle* AllocParticle(PfxEmitter* emitter); // null when there is none
void FreeParticle(PfxParticle* particle);        // with its matrices and lights
// The matrix is the emitter's at that time; only layers in world space need it.
void InitParticle(PfxParticle* particle, std::uint64_t now, const Matrix44& emitterMatrix);
void ReleaseTrailParticle(const Matrix44& emitterMatrix, PfxParticle* particle, std::uint64_t now);
// False when it has died. The bounds may be null.
bool StepParticle(PfxParticle* particle, std::uint64_t now, Bounds* bounds);
void UpdateParticleColour(PfxParticle* particle, float lifeFraction);
void OrbitParticle(PfxParticle* particle, const Vec3& angles);
Vec3 GetOrbitVelocity(const PfxParticle* particle);

Matrix44 GetRotation(const Vec3& angles);
Vec3 GetAngles(Matrix44 rotation); // which may be scaled

// Paths, in the world, at a fraction of their length.

struct PathPoint
{
    Vec3 m_position;
    Vec3 m_tangent;
};
PathPoint EvalBezierPath(const PfxBezierPath& path, float fraction, const Matrix44& effectWorld);
PathPoint EvalSpline(const PfxSplinePath& path, float fraction);   // with a tangent of length 1
PathPoint EvalEffectPath(const PfxEffect* effect, float fraction); // whichever it has

// Lens flares.

void InitLensFlares();
void TermLensFlares();
void CreateLensFlares(const PfxEffect* effect);
void ReleaseLensFlares(const PfxEffect* effect);

void InitRender();
void TermRender();
}
