/*
 * Runs effects from the pool and back: creation builds their emitters, lights and flares, and
 * killing hands these back. Starting an effect only makes it wait; the regular update sets it
 * playing once its start time is reached, and stopped once its stop time is. Each step works out
 * the velocity, then updates the emitters, which gather the bounds that culling is decided on. The
 * previous placement and time are stored last, because emitters interpolate from them during the
 * step.
 */
#include "Pfx/src/PfxLocal.h"

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"

#include <utility>

namespace Pfx
{
namespace
{
// Start, stop and update times are compared with each other, so the clock flag must not change
// while an effect runs.
std::uint64_t GetTime(const PfxEffect* effect, const PfxClocks& time)
{
    return effect->Has(PFX_EFFECT_UNSCALED_CLOCK) ? time.m_unscaled : time.m_game;
}

bool IsCounted(const PfxEffectDefinition* definition)
{
    return !(definition->m_flags & PFX_DEFINITION_NOT_COUNTED);
}

// Around everywhere that the bones of animated layers get to, but for the roots. False without such a layer.
bool AddPathBounds(std::span<const PfxLayerDefinition> layers, Bounds* bounds)
{
    bool found = false;
    for (const PfxLayerDefinition& layer : layers)
    {
        // This also passes over the children of a layer that is not animated, as the recursion
        // comes further down.
        if (!layer.IsAnimated())
            continue;
        const int boneCount = layer.m_pSkeleton->m_boneCount;
        AnimCtrl ctrl;
        AnimOutput pose;
        ctrl.Init(layer.m_pAnimation, 0, layer.m_pSkeleton);
        pose.Init(false, g_pSystem->m_heap, boneCount, layer.m_pSkeleton, -1);
        // Poses every whole frame before the end frame: an end frame of 30 samples 0 to 29. That
        // work is done once, when the effect is created.
        for (int frame = 0; frame < ctrl.m_endFrame; ++frame)
        {
            ctrl.SetFrame(frame);
            const Matrix44* const bones = SamplePose(ctrl, &pose);
            for (int bone = 1; bone < boneCount; ++bone)
            {
                bounds->Add(bones[bone].GetTranslation());
                found = true;
            }
        }
        pose.Term();
        // The operator does not short-circuit, so the children add their bounds even when this
        // layer has already found some.
        found |= AddPathBounds(layer.m_children.Get(), bounds);
    }
    return found;
}

void ComputePathBounds(PfxEffect* effect)
{
    Bounds bounds;
    // An effect with a path length gets no such box, and the missing flag tells readers that
    // m_pathBounds holds nothing.
    if (effect->m_pDefinition->m_pathLength != 0 ||
        !AddPathBounds(effect->m_pDefinition->m_layers.Get(), &bounds))
        return;
    effect->m_flags |= PFX_EFFECT_HAS_PATH_BOUNDS;
    effect->m_pathBounds = Box::FromCorners(bounds.m_min, bounds.m_max);
}

// Lights and flares show also where the particles do not.
bool CanBeCulled(const PfxEffect* effect)
{
    const bool usesBounds =
        effect->Has(PFX_EFFECT_KEEP_BOUNDS) || effect->m_sortMode == PFX_SORT_BOUNDS_CENTRE ||
        effect->m_sortMode == PFX_SORT_BOUNDS_NEAREST || effect->m_fadeMode == PFX_FADE_BOUNDS_CENTRE ||
        effect->m_fadeMode == PFX_FADE_BOUNDS_NEAREST;
    return usesBounds && effect->m_pDefinition->m_lights.m_count == 0 &&
           effect->m_pDefinition->m_lensFlares.m_count == 0;
}

// Velocity is distance over time: 2 units in 20,000 microseconds give 100 units a second. On the
// first update there is no earlier placement to measure from, so the velocity stays as it was.
void UpdateVelocity(PfxEffect* effect, std::uint64_t time)
{
    effect->m_prevVelocity = effect->m_velocity;
    // Without this a repeated time would divide by zero, and an earlier one would wrap round, as
    // times are unsigned.
    if (time <= effect->m_prevUpdateTime)
        return;
    if (effect->m_prevUpdateTime != 0)
        effect->m_velocity = (effect->m_world.GetTranslation() - effect->m_prevWorld.GetTranslation()) *
                             (1 / ToSeconds(time - effect->m_prevUpdateTime));
    effect->m_updateTime = time;
}

void StepEffect(PfxEffect* effect, std::uint64_t time, const FrustumPlane* frustum)
{
    UpdateVelocity(effect, time);

    Bounds bounds;
    // Cleared first, since UpdateEmitter sets it again as soon as one emitter adds to the bounds.
    effect->m_flags &= ~PFX_EFFECT_BOUNDS_VALID;
    for (PfxEmitter* emitter : GetEmitters(effect))
    {
        UpdateEmitter(emitter, time, &bounds);
        const PfxParticle* const parent = emitter->m_pParentParticle;
        // An emitter outlives the particle that carried it until its own particles are gone.
        // StepParticles in turn keeps the dead parent while it has child emitters, so
        // m_pParentParticle stays usable. The range from GetEmitters must stand the removal of the
        // current emitter.
        if (parent && !parent->Has(PFX_PARTICLE_ALIVE) && emitter->m_particleCount == 0)
            RemoveEmitter(emitter);
    }

    effect->m_culled = false;
    if (effect->Has(PFX_EFFECT_BOUNDS_VALID))
    {
        effect->m_bounds = Box::FromCorners(bounds.m_min, bounds.m_max);
        // Without a frustum or without valid bounds the effect counts as visible.
        effect->m_culled = frustum && CanBeCulled(effect) &&
                           Intersect::FrustumAABB(frustum, effect->m_bounds) == FRUSTUM_OUTSIDE;
    }
    effect->m_prevWorld = effect->m_world;
    effect->m_prevUpdateTime = effect->m_updateTime;
}

void UpdateEffect(PfxEffect* effect, std::uint64_t time, const FrustumPlane* frustum)
{
    // Whatever the state, StepEffect runs below: a stopped effect still has particles to age,
    // though its emitters no longer emit.
    if (effect->m_playState == PfxPlayState::Waiting)
    {
        if (time >= effect->m_startTime)
            effect->m_playState = PfxPlayState::Playing;
    }
    else if (effect->m_playState == PfxPlayState::Playing && effect->m_stopTime != 0 &&
             time >= effect->m_stopTime)
    {
        // It emits right up to its stop, but never steps back: ages are unsigned.
        StepEffect(effect, std::max(effect->m_stopTime, effect->m_prevUpdateTime), frustum);
        effect->m_playState = PfxPlayState::Stopped;
        for (PfxEmitter* emitter : GetEmitters(effect))
            EndEmission(emitter, effect->m_stopTime);
        // Otherwise the step below carries the remaining particles on to now. With a stop at
        // 1,000,000 and a frame at 1,010,000, the first step emits up to the stop and the second
        // only ages.
        if (time == effect->m_stopTime)
            return;
    }
    StepEffect(effect, time, frustum);
}
}

// Null when the limit for counted effects is reached or the pool is empty. The count goes up only
// after a slot has been taken, so a failure leaves it right.
PfxEffect* CreateEffect(const PfxEffectDefinition* definition)
{
    if (IsCounted(definition) && g_pSystem->m_countedEffects >= g_pSystem->m_maxCountedEffects)
        return nullptr;
    PfxEffect* const effect = g_pools.m_effects.Take();
    if (!effect)
        return nullptr;
    g_pSystem->m_countedEffects += IsCounted(definition);

    *effect = { .m_pDefinition = definition };
    // Must follow the assignment above, which resets the flags that this one sets.
    ComputePathBounds(effect);
    AddEmitters(effect, nullptr, definition->m_layers.Get());
    for (const PfxLightDefinition& light : definition->m_lights.Get())
        AttachLight(effect, &effect->m_pFirstLight, light, effect->m_blend);
    CreateLensFlares(effect);
    return effect;
}

void KillEffect(PfxEffect* effect)
{
    // A null definition marks an effect that has been killed, so a second call on it does nothing.
    if (!effect || !effect->m_pDefinition)
        return;
    for (PfxEmitter* emitter : GetEmitters(effect))
        RemoveEmitter(emitter);
    DetachLights(&effect->m_pFirstLight);
    ReleaseLensFlares(effect);
    if (effect->m_pTarget)
        g_pools.m_matrices.Give(effect->m_pTarget);
    // One step reads the definition for the count and clears it, before the slot goes back to the
    // pool.
    g_pSystem->m_countedEffects -= IsCounted(std::exchange(effect->m_pDefinition, nullptr));
    g_pools.m_effects.Give(effect);
}

void StartEffect(PfxEffect* effect, const PfxClocks& time)
{
    effect->m_startTime = GetTime(effect, time);
    effect->m_stopTime = 0;
    // The next update whose time has reached m_startTime sets it playing. A stop time of zero
    // means that none has been asked for.
    effect->m_playState = PfxPlayState::Waiting;
    effect->m_updateTime = 0;
    effect->m_velocity = {};
}

void StopEffect(PfxEffect* effect, const PfxClocks& time)
{
    effect->m_stopTime = GetTime(effect, time);
    // An effect stopped at the moment it was started would otherwise begin to play at the next
    // update and emit before the stop was noticed.
    if (effect->m_playState == PfxPlayState::Waiting && effect->m_stopTime == effect->m_startTime)
        effect->m_playState = PfxPlayState::Stopped;
}

// The matrix is taken on first use and returned by KillEffect. If the pool is empty, the target is
// dropped and the effect goes on without one.
void SetEffectTarget(PfxEffect* effect, const Matrix44& target)
{
    if (!effect->m_pTarget)
        effect->m_pTarget = g_pools.m_matrices.Take();
    if (effect->m_pTarget)
        *effect->m_pTarget = target;
}

void UpdateEffects(const PfxClocks& time, const FrustumPlane* frustum, bool cull, std::uint32_t excludeMask)
{
    for (PfxEffect* effect : g_pools.m_effects)
        if (!effect->Has(excludeMask))
            UpdateEffect(effect, GetTime(effect, time), cull ? frustum : nullptr);
}

bool IsEffectFinished(const PfxEffect* effect)
{
    if (effect->m_playState == PfxPlayState::Waiting)
        return false;
    // Lights of the effect itself keep it going only while it plays; once it is stopped, only
    // emitters and particles count.
    if (effect->m_playState == PfxPlayState::Playing)
        for (const PfxLight* light = effect->m_pFirstLight; light; light = NextOfOwner(light))
            if (light->m_pSource->m_flags & PFX_LIGHT_OF_EFFECT)
                return false;
    for (const PfxEmitter* emitter : GetEmitters(effect))
        if (emitter->Has(PFX_EMITTER_EMITTING | PFX_EMITTER_WAITING) || emitter->m_particleCount > 0)
            return false;
    return true;
}

bool GetParticleTransform(const PfxEffect* effect, Matrix44* out)
{
    const PfxEmitter* const emitter = effect->m_pFirstEmitter;
    if (!emitter || !emitter->m_pFirstParticle)
        return false;
    // New particles go to the head of the list, so the last one reached is the oldest.
    const PfxParticle* oldest = nullptr;
    for (const PfxParticle* particle : GetParticles(emitter))
        oldest = particle;

    // A copy, because ParticleToWorld changes what it is given and the live particle must stay in
    // its own space.
    PfxParticle placed = *oldest;
    Matrix44 emitterMatrix;
    GetEmitterMatrix(emitter, &emitterMatrix);
    ParticleToWorld(&placed, emitterMatrix);
    *out = GetRotation(placed.m_angles);
    out->SetTranslation(placed.m_position);
    return true;
}
}
