// The life of an emitter, and when its particles are born.
#include "Pfx/src/PfxLocal.h"

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/Skeleton.h"
#include "gfx/Gfx.h"

namespace Pfx
{
namespace
{
// The clamp keeps the conversion within 32 bits: 2.5 seconds become 2,500,000, while 10,000
// seconds end at 4,294,967,295, about 71 minutes. Negative draws become 0.
std::uint32_t DrawMicroseconds(const PfxRange<float>& seconds)
{
    // Data says "for ever" with any large number.
    return static_cast<std::uint32_t>(
        std::clamp<double>(Draw(seconds) * MicrosecondsPerSecond, 0, UINT32_MAX));
}

// The floor keeps the interval in SpawnAtRate within 32 bits: a rate of 0.001 gives 1,000,000,000
// microseconds, but 0.0001 would give ten times that and overflow. Zero and negative rates pass
// through, as they mean no births.
void DrawRate(PfxEmitter* emitter)
{
    const float rate = Draw(emitter->m_pParams->m_rate);
    emitter->m_rate = rate > 0 ? std::max(rate, 0.001f) : rate;
}

// Inserts a child emitter ahead of its siblings, or ahead of the emitter of its parent particle if
// it is the first. Children thus come before what carries them, an order that GetParentAt,
// FindNextSibling and KillEffect depend on.
PfxEmitter* AddEmitter(PfxEffect* effect, PfxParticle* parent)
{
    const PfxEmitter* before = effect->m_pFirstEmitter;
    if (parent)
        before = parent->m_pFirstChildEmitter ? parent->m_pFirstChildEmitter : parent->m_pEmitter;
    PfxEmitter* const emitter = g_pools.m_emitters.Take(before);
    if (!emitter)
        return nullptr;
    *emitter = { .m_pEffect = effect, .m_pParentParticle = parent };
    // Inserted in front of the effect's first emitter, the new one becomes the first. This covers
    // an effect without emitters too, where both are null.
    if (before == effect->m_pFirstEmitter)
        effect->m_pFirstEmitter = emitter;
    if (parent)
        parent->m_pFirstChildEmitter = emitter;
    return emitter;
}

void InitAnimation(PfxEmitter* emitter)
{
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    // Both pools are checked before either is used, so an emitter has a control and an output or
    // neither. ReleaseEmitter tests only the control.
    if (!layer.IsAnimated() || g_pools.m_animCtrls.IsEmpty() || g_pools.m_animOutputs.IsEmpty())
    {
        if (layer.m_boneEmission && emitter->m_pEffect->m_pDefinition->m_pathLength > 0)
            emitter->m_flags |= PFX_EMITTER_PATH_PLACEMENT;
        return;
    }
    emitter->m_pAnimCtrl = g_pools.m_animCtrls.Take();
    emitter->m_pAnimOutput = g_pools.m_animOutputs.Take();
    emitter->m_pAnimCtrl->Init(layer.m_pAnimation, 0, layer.m_pSkeleton);
    emitter->m_pAnimOutput->Init(true, g_pSystem->m_heap, layer.m_pSkeleton->m_boneCount, layer.m_pSkeleton,
                                 -1);
    emitter->m_currentBone = -1;
}

void InitEmitter(PfxEmitter* emitter, const PfxLayerDefinition& layer)
{
    // Kept by address, so the definition must outlive its emitters.
    emitter->m_pLayer = &layer;
    const std::span<PfxEmitterParams> keys = layer.m_paramKeys.Get();
    // Without keys m_pParams stays null, and UpdateEmitter then passes the emitter by.
    if (keys.empty())
        return;
    // Several keys are blended into a copy of the emitter's own. A single key is used in place and
    // shared with every emitter of the layer, so it must not be written to; an empty pool falls
    // back to the first key in the same way.
    emitter->m_pParams = keys.size() > 1 ? g_pools.m_blendParams.Take() : nullptr;
    if (emitter->m_pParams)
        *emitter->m_pParams = keys[0];
    else
        emitter->m_pParams = keys.data();

    DrawRate(emitter);
    emitter->m_activeDuration = DrawMicroseconds(layer.m_duration);
    emitter->m_startDelay = DrawMicroseconds(layer.m_startDelay);
    emitter->m_pauseDuration = DrawMicroseconds(layer.m_pause);
    // A plain assignment, so it has to come before InitAnimation, which may add a flag.
    emitter->m_flags = PFX_EMITTER_WAITING;
    if (layer.IsChain())
        emitter->m_flags |= PFX_EMITTER_TRAIL;
    InitAnimation(emitter);
    for (const PfxLightDefinition& light : layer.m_lights.Get())
        if (light.m_flags & PFX_LIGHT_OF_EMITTER)
            AttachLight(emitter, &emitter->m_pFirstLight, light, emitter->m_pEffect->m_blend);
}

void ReleaseEmitter(PfxEmitter* emitter)
{
    // The address tells a block from the pool from the definition's own keys, which must not be
    // given away.
    if (emitter->m_pParams && emitter->m_pParams != emitter->m_pLayer->m_paramKeys.m_pItems)
        g_pools.m_blendParams.Give(emitter->m_pParams);
    // Child emitters of these particles must be gone already. KillEffect meets them first in the
    // list, and StepEffect removes an emitter only when it has no particles.
    for (PfxParticle* particle : GetParticles(emitter))
        FreeParticle(particle);
    if (emitter->m_pAnimCtrl)
    {
        emitter->m_pAnimOutput->Term();
        g_pools.m_animOutputs.Give(emitter->m_pAnimOutput);
        g_pools.m_animCtrls.Give(emitter->m_pAnimCtrl);
    }
    DetachLights(&emitter->m_pFirstLight);
}

// The emitters of a sibling's particles may lie in between.
PfxEmitter* FindNextSibling(const PfxEmitter* emitter)
{
    const PfxParticle* const parent = emitter->m_pParentParticle;
    // Everything that hangs on the parent lies before its emitter, so the search can end there.
    // With C2, G, C1, E in the list, where G hangs on a particle of C1, removing C2 skips G and
    // finds C1.
    for (PfxEmitter* next = NextOfEffect(emitter); next != parent->m_pEmitter; next = NextOfEffect(next))
        if (next->m_pParentParticle == parent)
            return next;
    return nullptr;
}

Matrix44 GetBirthMatrix(const PfxEmitter* emitter, std::uint64_t time)
{
    // Particles that move with their emitter are born in its space, hence the identity. Those in
    // world space need the emitter's placement at the very time of birth.
    Matrix44 matrix = MatrixIdentity;
    if (emitter->m_pLayer->Has(PFX_LAYER_WORLD_SPACE))
        GetEmitterMatrixAt(emitter, &matrix, time);
    return matrix;
}

void SpawnParticle(PfxEmitter* emitter, std::uint64_t time)
{
    // Read before AllocParticle, which puts the new particle at the head. The former head of a
    // trail is let go once its successor exists.
    PfxParticle* const formerHead = emitter->m_pFirstParticle;
    PfxParticle* const particle = AllocParticle(emitter);
    if (!particle)
        return;
    const Matrix44 matrix = GetBirthMatrix(emitter, time);
    InitParticle(particle, time, matrix);
    if (formerHead && emitter->Has(PFX_EMITTER_TRAIL))
        ReleaseTrailParticle(matrix, formerHead, time);
    AddEmitters(emitter->m_pEffect, particle, emitter->m_pLayer->m_children.Get());
    // Takes effect at the next update, since SpawnAtRate has already fixed the interval for this
    // one.
    DrawRate(emitter);
    ++emitter->m_spawnCount;
}

void BeginEmission(PfxEmitter* emitter, std::uint64_t time)
{
    // The flag also keeps a burst from repeating, as EmitParticles comes here only while it is
    // unset.
    emitter->m_flags = (emitter->m_flags | PFX_EMITTER_EMITTING) & ~PFX_EMITTER_WAITING;
    const PfxEmitterParams& params = *emitter->m_pParams;
    if (params.m_flags & PFX_PARAM_BURST)
    {
        for (std::uint32_t n = std::min<std::uint32_t>(Draw(params.m_count), Pools::MaxParticles); n > 0; --n)
            SpawnParticle(emitter, time);
        return;
    }
    emitter->m_spawnCount = 0;
    // Zero means no limit, so a range from 0 to 5 sets none at all.
    emitter->m_spawnLimit = params.m_count.m_min == 0 ? 0 : Draw(params.m_count);
    emitter->m_nextSpawnTime = time;
    // Moves the first birth back by the longest life, and SpawnAtRate then fills the gap. At 10
    // seconds, with a life of 2 and a birth every 0.1, some 20 particles are born from 8.0
    // onwards. The test on time keeps the unsigned subtraction from wrapping.
    if (emitter->m_pLayer->Has(PFX_LAYER_STARTS_FULL) && time >= params.m_lifetime.m_max)
        emitter->m_nextSpawnTime -= params.m_lifetime.m_max;
}

// Each at its own time within the frame, so that a moving effect leaves an even stream.
void SpawnAtRate(PfxEmitter* emitter, std::uint64_t time)
{
    if (emitter->m_rate <= 0)
    {
        // Keeps the next birth just behind the clock, so that no backlog builds up while the rate
        // is zero and births resume promptly when it rises.
        emitter->m_nextSpawnTime = time - 1;
        return;
    }
    // A rate of 50 gives 20,000 microseconds. Rates above a million would round down to 0, and the
    // loop below would never end.
    emitter->m_spawnInterval =
        std::max(static_cast<std::uint32_t>(MicrosecondsPerSecond / emitter->m_rate), 1u);

    // Never more than one birth ahead, and none that would be dead already.
    const std::int64_t longestLife = emitter->m_pParams->m_lifetime.m_max;
    // The difference is read as signed, so a birth overdue by 3,000,000 with a longest life of
    // 1,000,000 moves to 1,000,000 before now. The upper bound matters when the rate has risen and
    // the old interval was longer.
    emitter->m_nextSpawnTime = time + std::clamp<std::int64_t>(emitter->m_nextSpawnTime - time, -longestLife,
                                                               emitter->m_spawnInterval);
    for (; emitter->m_nextSpawnTime < time; emitter->m_nextSpawnTime += emitter->m_spawnInterval)
    {
        if (emitter->m_spawnLimit != 0 && emitter->m_spawnCount >= emitter->m_spawnLimit)
            return;
        SpawnParticle(emitter, emitter->m_nextSpawnTime);
    }
}

void EmitParticles(PfxEmitter* emitter, std::uint64_t time)
{
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    const PfxParticle* const parent = emitter->m_pParentParticle;
    // A child emitter counts from the birth of its parent particle, the others from the start of
    // the effect.
    std::uint64_t elapsed = time - (parent ? parent->m_birthTime : emitter->m_pEffect->m_startTime);
    if (elapsed < emitter->m_startDelay)
        return;
    elapsed -= emitter->m_startDelay;

    if (layer.Has(PFX_LAYER_LOOPS))
    {
        // From the second cycle on, time runs from the start of the cycle, so the start delay is
        // waited out only once.
        if (emitter->m_cycleStart != 0)
            elapsed = time - emitter->m_cycleStart;
        // With 2 seconds active and 1 of pause, emission ends after 2 and a new cycle with newly
        // drawn lengths begins after 3.
        if (elapsed > std::uint64_t{ emitter->m_activeDuration } + emitter->m_pauseDuration)
        {
            emitter->m_cycleStart = time;
            emitter->m_pauseDuration = DrawMicroseconds(layer.m_pause);
            emitter->m_activeDuration = DrawMicroseconds(layer.m_duration);
            elapsed = 0;
        }
    }

    const bool isEndless = layer.Has(PFX_LAYER_ENDLESS) && !emitter->m_pEffect->Has(PFX_EFFECT_SPELL_SORT);
    if (!isEndless && elapsed > emitter->m_activeDuration)
    {
        if (emitter->Has(PFX_EMITTER_EMITTING))
            EndEmission(emitter, time);
        // Also when a long frame has leapt over all of its emission: else it would wait for ever.
        emitter->m_flags &= ~PFX_EMITTER_WAITING;
        // Through the pause this keeps IsEffectFinished from reporting an effect that will emit
        // again.
        if (layer.Has(PFX_LAYER_LOOPS))
            emitter->m_flags |= PFX_EMITTER_WAITING;
        return;
    }

    if (!emitter->Has(PFX_EMITTER_EMITTING))
        BeginEmission(emitter, time);
    if (!(emitter->m_pParams->m_flags & PFX_PARAM_BURST))
        SpawnAtRate(emitter, time);
}

// False when none lives.
bool StepParticles(PfxEmitter* emitter, std::uint64_t time, Bounds* bounds)
{
    bool anyLives = false;
    for (PfxParticle* particle : GetParticles(emitter))
    {
        // A dead particle with child emitters is kept, because they still read their placement
        // from it. It goes in the first step that finds them removed.
        if (StepParticle(particle, time, bounds))
            anyLives = true;
        else if (!particle->m_pFirstChildEmitter)
            FreeParticle(particle);
    }
    return anyLives;
}
}

void AddEmitters(PfxEffect* effect, PfxParticle* parent, std::span<const PfxLayerDefinition> layers)
{
    // When the pool runs out, the layer is left out and the effect carries on with the emitters it
    // has.
    for (const PfxLayerDefinition& layer : layers)
        if (!layer.Has(PFX_LAYER_DISABLED))
            if (PfxEmitter* const emitter = AddEmitter(effect, parent))
                InitEmitter(emitter, layer);
}

// The heads of the effect's and the parent's lists are moved on before the emitter is given back,
// since finding the next one walks on from it.
void RemoveEmitter(PfxEmitter* emitter)
{
    ReleaseEmitter(emitter);

    if (emitter->m_pEffect->m_pFirstEmitter == emitter)
        emitter->m_pEffect->m_pFirstEmitter = NextOfEffect(emitter);
    if (PfxParticle* const parent = emitter->m_pParentParticle;
        parent && parent->m_pFirstChildEmitter == emitter)
        parent->m_pFirstChildEmitter = FindNextSibling(emitter);
    g_pools.m_emitters.Give(emitter);
}

void UpdateEmitter(PfxEmitter* emitter, std::uint64_t time, Bounds* effectBounds)
{
    if (!emitter->m_pParams)
        return;
    PfxEffect* const effect = emitter->m_pEffect;
    const PfxParticle* const parent = emitter->m_pParentParticle;
    // A child emitter emits as long as its parent particle lives, whatever the play state; only
    // the others follow the effect.
    if (parent ? parent->Has(PFX_PARTICLE_ALIVE) : effect->m_playState == PfxPlayState::Playing)
    {
        BlendEmitterParams(emitter);
        EmitParticles(emitter, time);
    }
    else if (emitter->Has(PFX_EMITTER_EMITTING))
        EndEmission(emitter, time);

    emitter->m_hasPath = effect->m_pBezierPath || effect->m_pSplinePath;
    emitter->m_hasPathOrAnim = emitter->m_hasPath || emitter->m_pAnimCtrl;

    Bounds local;
    // Layers that wrap the camera are left out, so they never enlarge the box that culling uses.
    if (!StepParticles(emitter, time, &local) || emitter->m_pLayer->Has(PFX_LAYER_WRAPS_CAMERA))
        return;
    if (local.m_min.x > local.m_max.x) // only the head of a trail, which has no extent yet
        return;
    Matrix44 matrix;
    GetEmitterRenderMatrix(emitter, &matrix, GetCamera(effect));
    Box box;
    // The particles' box is in their own space, so it is turned into the world and boxed again,
    // which can only make it larger.
    Intersect::TransformAABB(matrix, Box::FromCorners(local.m_min, local.m_max), &box);
    effectBounds->Add(box.GetMin());
    effectBounds->Add(box.GetMax());
    effect->m_flags |= PFX_EFFECT_BOUNDS_VALID;
}

void EndEmission(PfxEmitter* emitter, std::uint64_t time)
{
    // A trail's newest particle is still held by the emitter. It is released at the place the
    // emitter had at that time, or it would have no successor to free it.
    emitter->m_flags &= ~(PFX_EMITTER_EMITTING | PFX_EMITTER_WAITING);
    if (emitter->Has(PFX_EMITTER_TRAIL) && emitter->m_pFirstParticle)
        ReleaseTrailParticle(GetBirthMatrix(emitter, time), emitter->m_pFirstParticle, time);
}

const Matrix44* SamplePose(const AnimCtrl& ctrl, AnimOutput* pose)
{
    // Starts from a reset pose and blends at full weight, so nothing of an earlier frame remains.
    // The identity root leaves the bones relative to the animation's own origin.
    pose->ResetPose();
    pose->BlendAnim(ctrl, 1);
    pose->BuildWorldMatrices(frameCounter, MatrixIdentity, 0);
    return pose->GetWorldMatrices();
}
}
