#pragma once

#include "Base/Math.h"
#include "Pfx/PfxDefinition.h"
#include "Pfx/PfxModes.h"
#include "Physics/Intersect.h"

#include <cstdint>

// The live records of the particle system: an effect has an emitter for each layer, an emitter its particles,
// and each of these may have emitters of its own. Times are microseconds of the effect's clock.
//
// The records of one owner lie together in their pool's list, newest first, and the owner knows the first.

struct AnimCtrl;
struct AnimOutput;
struct PfxBezierPath;
struct PfxEffect;
struct PfxEmitter;
struct PfxSplinePath;
struct PfxVBEffect;

struct PfxLight
{
    PfxLightParams* m_pParams; // sampled once, at its owner's blend; null with fewer than two keys
    const PfxLightDefinition* m_pSource;
    void* m_pOwner;  // a particle, an emitter or an effect
    void* m_pHandle; // the real light, of whoever the system's callbacks belong to
};

enum PfxParticleFlags : std::uint32_t
{
    PFX_PARTICLE_FLIP_U = 0x1,
    PFX_PARTICLE_FLIP_V = 0x2,
    PFX_PARTICLE_ALIVE = 0x8,     // a dead one stays until its emitters have no particles left
    PFX_PARTICLE_RELEASED = 0x10, // of a trail: no longer its head, which travels with the emitter
    PFX_PARTICLE_IN_WORLD = 0x20, // otherwise in its emitter's space
};

struct PfxParticle
{
    PfxEmitter* m_pEmitter;
    PfxEmitter* m_pFirstChildEmitter;
    std::uint64_t m_birthTime;
    std::uint64_t m_lastTime; // of its last step
    std::uint32_t m_lifetime;
    std::uint32_t m_serial; // within its emission
    std::uint32_t m_flags;  // PfxParticleFlags
    Vec3 m_position;
    Vec3 m_prevPosition;
    float m_trailParam; // of a trail's head, how much of the way to the next birth has gone; else 1
    Vec3 m_velocity;
    Vec3 m_acceleration;
    Vec3 m_orbitVelocity;
    Vec3 m_orbitAcceleration;
    Vec3 m_spinVelocity;
    Vec3 m_spinAcceleration;
    Vec3 m_angles;
    Matrix44* m_pSpawnMatrix; // its emitter's at its birth, when it still needs that
    Vec3 m_size;
    Vec3 m_sizeAcceleration;
    Vec3 m_sizeVelocity;
    Matrix44* m_pPivotMatrix; // of its orbit; null: the origin
    std::uint32_t m_baseColour;
    std::uint32_t m_colour;
    float m_tintWeight;
    float m_frame;
    float m_frameRate;
    float m_intensityBase;
    float m_intensityVelocity;
    float m_intensityAcceleration;
    float m_intensity; // for its shader
    float m_scrollU;
    float m_scrollV;
    float m_gravityScale;
    float m_globalForceScale;
    Vec3 m_spawnPosition; // in its emitter's space, as the next
    Vec3 m_spawnVelocity;
    std::int32_t m_bone;
    float m_animStart;
    float m_animRate;
    float m_boneBlend;
    std::uint32_t m_animLoops;
    float m_viewDepth; // squared, while it is sorted
    PfxLight* m_pFirstLight;

    bool Has(std::uint32_t flags) const { return m_flags & flags; }
};

// With neither of the first and the third an emitter is finished, until its effect starts again.
enum PfxEmitterFlags : std::uint32_t
{
    PFX_EMITTER_EMITTING = 0x1,
    PFX_EMITTER_TRAIL = 0x2,
    PFX_EMITTER_WAITING = 0x4, // for its start, or its next cycle
    PFX_EMITTER_PATH_PLACEMENT = 0x8,
};

struct PfxEmitter
{
    std::uint64_t m_nextSpawnTime;
    std::uint32_t m_flags; // PfxEmitterFlags
    std::uint32_t m_spawnInterval;
    AnimOutput* m_pAnimOutput; // both or neither
    AnimCtrl* m_pAnimCtrl;
    PfxEffect* m_pEffect;
    PfxParticle* m_pParentParticle; // null for a layer of the effect itself
    PfxParticle* m_pFirstParticle;
    std::uint32_t m_particleCount;
    const PfxLayerDefinition* m_pLayer;
    std::uint32_t m_startDelay;
    PfxEmitterParams* m_pParams; // its own blend of the layer's keys, or the first of them; null without any
    float m_appliedBlend;
    std::uint64_t m_cycleStart; // 0 in the first cycle
    std::uint32_t m_spawnCount;
    std::uint32_t m_spawnLimit; // 0: none
    float m_rate;
    std::uint32_t m_activeDuration;
    std::uint32_t m_pauseDuration;
    std::int32_t m_currentBone;
    bool m_hasPath;
    bool m_hasPathOrAnim;
    PfxLight* m_pFirstLight;

    bool Has(std::uint32_t flags) const { return m_flags & flags; }
};

enum PfxEffectFlags : std::uint32_t
{
    PFX_EFFECT_KEEP_BOUNDS = 0x01, // culled by them
    PFX_EFFECT_BOUNDS_VALID = 0x02,
    PFX_EFFECT_UNSCALED_CLOCK = 0x04,
    PFX_EFFECT_SYNC_UPDATE = 0x08, // this or the next
    PFX_EFFECT_THREAD_UPDATE = 0x10,
    PFX_EFFECT_SPELL_SORT = 0x20,
    PFX_EFFECT_HAS_PATH_BOUNDS = 0x40,
};

enum class PfxPlayState
{
    Stopped, // its particles live on
    Waiting, // for its start time
    Playing,
};

struct PfxEffect
{
    Matrix44 m_world = MatrixIdentity;
    Box m_bounds = {}; // of its particles, in the world
    Vec3 m_force = { 0, -9.8f, 0 };
    std::uint32_t m_tint = 0xFFFFFFFF;
    float m_fade = 0; // by distance; 1: gone
    PfxSortMode m_sortMode = PFX_SORT_LOCATION;
    PfxFadeMode m_fadeMode = PFX_FADE_LOCATION;
    const Matrix44* m_pProjection = nullptr; // its owner's; it is then seen from the origin
    Matrix44* m_pTarget = nullptr;           // applied after everything else
    std::uint32_t m_flags = PFX_EFFECT_THREAD_UPDATE;
    bool m_culled = false;
    const PfxEffectDefinition* m_pDefinition = nullptr;
    PfxEmitter* m_pFirstEmitter = nullptr; // those of a particle come before the one that emitted it
    PfxLight* m_pFirstLight = nullptr;
    std::uint64_t m_updateTime = 0;
    Vec3 m_velocity = {};
    Vec3 m_prevVelocity = {};
    Matrix44 m_prevWorld = MatrixIdentity;
    std::uint64_t m_prevUpdateTime = 0; // 0: none yet
    PfxPlayState m_playState = PfxPlayState::Stopped;
    std::uint64_t m_startTime = 0;
    std::uint64_t m_stopTime = 0; // 0: none
    float m_blend = 0;
    float m_fadeStartDistance = 0;
    float m_fadeEndDistance = 0;
    const PfxBezierPath* m_pBezierPath = nullptr;
    const PfxSplinePath* m_pSplinePath = nullptr;
    PfxVBEffect* m_pRenderRecord = nullptr; // of this frame; null: nothing to draw
    Box m_pathBounds = {};                  // of its layers' animations

    bool Has(std::uint32_t flags) const { return m_flags & flags; }
};
