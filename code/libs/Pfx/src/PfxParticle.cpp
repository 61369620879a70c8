// A particle's birth and end, and its way into the world's space.
#include "Pfx/src/PfxLocal.h"

#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/Skeleton.h"

namespace Pfx
{
namespace
{
int ChooseNextBone(const PfxLayerDefinition& layer, int bone)
{
    const int count = layer.m_pSkeleton->m_boneCount;
    if (count <= 1)
        return 0;
    switch (layer.m_boneOrder)
    {
    case PFX_BONES_IN_TURN:
        bone = (bone + 1) % count;
        break;
    case PFX_BONES_AT_RANDOM:
        bone = RandIntBetween(0, count - 1);
        break;
    case PFX_BONES_EVERY_OTHER:
        bone += 2;
        if (bone >= count - 2)
            bone = bone == count - 2 ? 0 : 1;
        break;
    default:
        return 0;
    }
    // A bone without a parent is passed over for the one after it: if bone 0 is the root, a choice
    // of 0 becomes 1. The early returns of 0 above skip this test.
    return layer.m_pSkeleton->m_pBones[bone].m_parent == -1 ? (bone + 1) % count : bone;
}

void PlaceOnBone(PfxParticle* particle)
{
    PfxEmitter* const emitter = particle->m_pEmitter;
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    // The choice is stored in the emitter too, since the orders that step onwards start from the
    // bone of the particle before.
    particle->m_bone = emitter->m_currentBone = ChooseNextBone(layer, emitter->m_currentBone);
    particle->m_boneBlend = Draw(layer.m_boneBlend);
    particle->m_animRate = Draw(layer.m_animRate);
    particle->m_animStart = std::min(LastPhase, Draw(layer.m_animStartPhase));
    // An animation that runs backwards starts as far from the end as it would from the beginning:
    // a start of 0.25 becomes 0.9999 - 0.25 = 0.7499.
    const float phase = particle->m_animRate < 0 ? LastPhase - particle->m_animStart : particle->m_animStart;
    // The emitter's particles share one controller, so it has to be set to this particle's phase
    // before the pose is sampled.
    emitter->m_pAnimCtrl->SetPhase(phase, AnimCtrl::Loop, false);
    particle->m_position =
        SamplePose(*emitter->m_pAnimCtrl, emitter->m_pAnimOutput)[particle->m_bone].GetTranslation();
}

void InitOrbit(PfxParticle* particle, const PfxEmitterParams& params)
{
    const Vec3 offset = Draw(params.m_pivotOffset);
    const Vec3 rotation = Draw(params.m_pivotRotation);
    // A pivot that would change nothing takes no matrix from the pool. If the pool has none left,
    // the particle orbits without a pivot.
    if (offset != Vec3{} || rotation != Vec3{})
        particle->m_pPivotMatrix = g_pools.m_matrices.Take();
    if (particle->m_pPivotMatrix)
    {
        *particle->m_pPivotMatrix = GetRotation(rotation);
        // Set after the rotation, whose assignment overwrites the whole matrix.
        particle->m_pPivotMatrix->SetTranslation(offset);
    }
    OrbitParticle(particle, Draw(params.m_orbitAngles));
}

float DrawAxis(const PfxRange<Vec4>& range, float Vec4::*axis)
{
    return Draw(PfxRange{ range.m_min.*axis, range.m_max.*axis });
}

Vec3 DrawAngles(const PfxLayerDefinition& layer, const PfxEmitterParams& params)
{
    if (layer.HasFixedAxis())
        return ToVec3(params.m_fixedAngles);
    // With one axis, shapes turn about y and everything else about z. With neither spin flag the
    // angles are zero.
    if (params.m_flags & PFX_PARAM_SPIN_ONE_AXIS)
        return layer.IsShape() ? Vec3{ 0, DrawAxis(params.m_angles, &Vec4::y), 0 }
                               : Vec3{ 0, 0, DrawAxis(params.m_angles, &Vec4::z) };
    return params.m_flags & PFX_PARAM_SPIN_THREE_AXES ? Draw(params.m_angles) : Vec3{};
}

Vec3 DrawSize(const PfxEmitterParams& params)
{
    const float x = DrawAxis(params.m_size, &Vec4::x);
    if (params.m_flags & PFX_PARAM_SIZE_PER_AXIS)
        return { x, DrawAxis(params.m_size, &Vec4::y), DrawAxis(params.m_size, &Vec4::z) };
    if (!(params.m_flags & PFX_PARAM_SIZE_PROPORTIONAL))
        return { x, x, x };
    if (x <= 0)
        return { x, 0, 0 };
    // Keeps the proportions of the smallest size: with a minimum of (2, 4, 1) and a drawn x of 3
    // the scale is 1.5 and the size (3, 6, 1.5). A minimum x of 0 cannot be divided by, so y and z
    // are then used as they stand.
    const Vec4& least = params.m_size.m_min;
    const float scale = least.x != 0 ? x / least.x : 1;
    return { x, least.y * scale, least.z * scale };
}

std::uint32_t DrawColour(const PfxEmitterParams& params)
{
    if (params.m_colourMode != PFX_COLOUR_PER_CHANNEL && params.m_colourMode != PFX_COLOUR_ALONG_RANGE)
        return params.m_colour.m_min;
    // The order must be that of m_colourSpan, as one index serves both.
    constexpr int Channels[] = { RED, GREEN, BLUE, ALPHA };
    std::uint32_t colour = 0;
    float t = 0;
    for (int i = 3; i >= 0; --i)
    {
        // Along the range, the t drawn for alpha, the first channel handled, serves all four, so
        // the colour stays on the line between the two ends. Per channel, each gets its own. A
        // minimum of 100 with a span of 50 and t = 0.5 gives 125.
        if (i == 3 || params.m_colourMode == PFX_COLOUR_PER_CHANNEL)
            t = Draw(PfxRange{ 0.0f, 1.0f });
        colour |= PutChannel(GetChannel(params.m_colour.m_min, Channels[i]) + params.m_colourSpan[i] * t,
                             Channels[i]);
    }
    return colour;
}

bool DrawFlip(PfxFlipMode mode)
{
    return mode == PFX_FLIP_ALWAYS || (mode == PFX_FLIP_AT_RANDOM && Rand16() >= 0x8000);
}

// Adds to m_flags, so InitParticle has to set them first.
void InitLook(PfxParticle* particle, const PfxLayerDefinition& layer, const PfxEmitterParams& params)
{
    particle->m_colour = particle->m_baseColour = DrawColour(params);
    particle->m_tintWeight = params.m_tintWeight;
    if (layer.Has(PFX_LAYER_FLIPBOOK))
    {
        // Negative frames become 0 before the conversion, which would turn -1 into 4294967295.
        const auto toFrame = [](std::int32_t frame)
        { return static_cast<std::uint32_t>(std::max(frame, 0)); };
        particle->m_frame = static_cast<float>(
            Draw(PfxRange{ toFrame(layer.m_startFrame.m_min), toFrame(layer.m_startFrame.m_max) }));
        particle->m_frameRate = Draw(layer.m_frameRate);
    }
    if (DrawFlip(layer.m_flipU))
        particle->m_flags |= PFX_PARTICLE_FLIP_U;
    if (DrawFlip(layer.m_flipV))
        particle->m_flags |= PFX_PARTICLE_FLIP_V;
    if (params.m_flags & PFX_PARAM_INTENSITY)
    {
        particle->m_intensity = particle->m_intensityBase = Draw(params.m_intensityBase);
        particle->m_intensityVelocity = Draw(params.m_intensityVelocity);
        particle->m_intensityAcceleration = Draw(params.m_intensityAcceleration);
    }
}

// In the world, it goes on spinning and orbiting about the axes that its emitter had.
bool ParticleNeedsSpawnMatrix(const PfxParticle* particle)
{
    // A matrix is asked for just when it will matter: a spin or orbit flag alone is not enough if
    // its velocity and acceleration are both zero.
    const std::uint32_t flags = particle->m_pEmitter->m_pParams->m_flags;
    return particle->m_pEmitter->m_pLayer->Has(PFX_LAYER_FACES_CAMERA) ||
           (flags & PFX_PARAM_SPIN_THREE_AXES &&
            (particle->m_spinVelocity != Vec3{} || particle->m_spinAcceleration != Vec3{})) ||
           (flags & PFX_PARAM_ORBIT &&
            (particle->m_orbitVelocity != Vec3{} || particle->m_orbitAcceleration != Vec3{}));
}

void LeaveEmitter(PfxParticle* particle, const Matrix44& emitterMatrix, std::uint64_t now)
{
    const PfxEmitter* const emitter = particle->m_pEmitter;
    // A particle that faces the camera is not converted; it keeps the emitter's matrix instead.
    if (!emitter->m_pLayer->Has(PFX_LAYER_FACES_CAMERA))
    {
        ParticleToWorld(particle, emitterMatrix);
        // Added after the conversion, so that the matrix does not turn the emitter's velocity as
        // well.
        if (emitter->m_pParams->m_flags & PFX_PARAM_INHERIT_VELOCITY)
            particle->m_velocity += GetEmitterVelocityAt(emitter, now) * emitter->m_pParams->m_inheritFactor;
    }
    if (!ParticleNeedsSpawnMatrix(particle))
        return;
    // A matrix that the particle already has is used again. If the pool is empty, the particle
    // goes on without one.
    if (!particle->m_pSpawnMatrix)
        particle->m_pSpawnMatrix = g_pools.m_matrices.Take();
    if (particle->m_pSpawnMatrix)
        *particle->m_pSpawnMatrix = emitterMatrix;
}

void ReleaseParticleAttachments(PfxParticle* particle)
{
    for (Matrix44* matrix : { particle->m_pSpawnMatrix, particle->m_pPivotMatrix })
        if (matrix)
            g_pools.m_matrices.Give(matrix);
    DetachLights(&particle->m_pFirstLight);
}
}

PfxParticle* AllocParticle(PfxEmitter* emitter)
{
    // Taken next to the emitter's first particle, because NextOfEmitter ends a run at the first
    // particle of another emitter. The assignment below clears every other field, so no matrix or
    // light of an earlier particle is released twice.
    PfxParticle* const particle = g_pools.m_particles.Take(emitter->m_pFirstParticle);
    if (!particle)
        return nullptr;
    *particle = { .m_pEmitter = emitter };
    emitter->m_pFirstParticle = particle;
    ++emitter->m_particleCount;
    return particle;
}

void FreeParticle(PfxParticle* particle)
{
    ReleaseParticleAttachments(particle);

    PfxEmitter* const emitter = particle->m_pEmitter;
    // The emitter's first pointer has to move on before Give, while the particle's place in the
    // pool's list can still be read. It becomes null when this was the last one.
    if (emitter->m_pFirstParticle == particle)
        emitter->m_pFirstParticle = NextOfEmitter(particle);
    --emitter->m_particleCount;
    g_pools.m_particles.Give(particle);
}

const PfxParticle* GetNextParticle(const PfxParticle* particle)
{
    return NextOfEmitter(particle);
}

// Expects a particle fresh from AllocParticle. The values are drawn in the emitter's space; the
// order of the steps matters, as later ones read or replace what earlier ones set.
void InitParticle(PfxParticle* particle, std::uint64_t now, const Matrix44& emitterMatrix)
{
    const PfxEmitter* const emitter = particle->m_pEmitter;
    const PfxLayerDefinition& layer = *emitter->m_pLayer;
    const PfxEmitterParams& params = *emitter->m_pParams;
    particle->m_serial = emitter->m_spawnCount;
    particle->m_birthTime = particle->m_lastTime = now;
    particle->m_flags = PFX_PARTICLE_ALIVE;
    particle->m_lifetime = Draw(params.m_lifetime);

    particle->m_acceleration = Draw(params.m_acceleration);
    particle->m_sizeAcceleration = Draw(params.m_sizeAcceleration);
    particle->m_spinAcceleration = Draw(params.m_spinAcceleration);
    particle->m_orbitAcceleration = Draw(params.m_orbitAcceleration);
    particle->m_velocity = Draw(params.m_velocity);
    particle->m_sizeVelocity = Draw(params.m_sizeVelocity);
    particle->m_spinVelocity = Draw(params.m_spinVelocity);
    particle->m_orbitVelocity = Draw(params.m_orbitVelocity);
    particle->m_position = Draw(params.m_position);
    // Replaces the position just drawn with the bone's.
    if (emitter->m_pAnimCtrl)
        PlaceOnBone(particle);
    if (params.m_flags & PFX_PARAM_ORBIT)
        InitOrbit(particle, params);
    particle->m_angles = DrawAngles(layer, params);
    particle->m_size = DrawSize(params);
    // Saved before the particle may leave the emitter, so these two stay in the emitter's space.
    particle->m_spawnPosition = particle->m_position;
    particle->m_spawnVelocity = particle->m_velocity;
    // In a trail the particle stays with the emitter until ReleaseTrailParticle makes this step.
    if (layer.Has(PFX_LAYER_WORLD_SPACE) && !emitter->Has(PFX_EMITTER_TRAIL))
        LeaveEmitter(particle, emitterMatrix, now);

    // Set after the possible change of space, or the first movement would run from one space to
    // the other.
    particle->m_prevPosition = particle->m_position;
    particle->m_trailParam = 1;
    InitLook(particle, layer, params);
    for (const PfxLightDefinition& light : layer.m_lights.Get())
        if (light.m_flags & PFX_LIGHT_OF_PARTICLE)
            AttachLight(particle, &particle->m_pFirstLight, light, emitter->m_pEffect->m_blend);

    // These come from the first key, not from the blended parameters, so the layer needs at least
    // one key.
    const PfxEmitterParams& firstKey = *layer.m_paramKeys.m_pItems;
    particle->m_gravityScale = firstKey.m_gravityScale;
    particle->m_globalForceScale = firstKey.m_globalForceScale;
    // Added after the change of space, so the matrix does not turn it, and after m_spawnVelocity
    // was saved, which therefore leaves it out.
    if (firstKey.m_globalPush > 0)
        particle->m_velocity += g_pSystem->m_globalPush * firstKey.m_globalPush;
}

void ReleaseTrailParticle(const Matrix44& emitterMatrix, PfxParticle* particle, std::uint64_t now)
{
    particle->m_flags |= PFX_PARTICLE_RELEASED;
    particle->m_trailParam = 1;
    if (particle->m_pEmitter->m_pLayer->Has(PFX_LAYER_WORLD_SPACE))
        LeaveEmitter(particle, emitterMatrix, now);
    // The particle's age counts from its release, not from when it joined the trail.
    particle->m_birthTime = particle->m_lastTime = now;
}

void ParticleToWorld(PfxParticle* particle, const Matrix44& matrix)
{
    // The flag makes a second call harmless; without it the matrix would be applied twice.
    if (particle->Has(PFX_PARTICLE_IN_WORLD))
        return;
    particle->m_flags |= PFX_PARTICLE_IN_WORLD;
    particle->m_position = matrix.TransformPoint(particle->m_position);
    particle->m_velocity = matrix.TransformDirection(particle->m_velocity);
    particle->m_acceleration = matrix.TransformDirection(particle->m_acceleration);
    const PfxLayerDefinition& layer = *particle->m_pEmitter->m_pLayer;
    // Angles cannot be transformed directly, so they go through a matrix: the particle's own
    // rotation first, then the emitter's. With a fixed axis m_angles is treated as a direction and
    // is turned like the velocity.
    if (layer.IsRotatable())
        particle->m_angles = GetAngles(GetRotation(particle->m_angles) * matrix);
    else if (layer.HasFixedAxis())
        particle->m_angles = matrix.TransformDirection(particle->m_angles);
}

Matrix44 GetRotation(const Vec3& angles)
{
    Matrix44 rotation = MatrixIdentity;
    if (angles != Vec3{})
        MatrixSetRotationXYZ(&rotation, angles.x, angles.y, angles.z);
    return rotation;
}

Vec3 GetAngles(Matrix44 rotation)
{
    // Rows of length 1 take the scale out, which would otherwise distort the angles. The matrix is
    // passed by value, so the caller's stays as it was.
    for (int row = 0; row < 3; ++row)
        rotation.SetRow(row, rotation.GetRow(row).Normalized());
    Vec3 angles;
    MatrixGetRotationXYZ(rotation, &angles.z, &angles.x, &angles.y);
    return angles;
}
}
