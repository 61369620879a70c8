#pragma once

#include "Base/Math.h"
#include "Base/Ptr32.h"
#include "GameDB/GameDB.h"
#include "gfx/GfxMtl.h"

#include <cstddef>
#include <cstdint>
#include <span>

struct AnimResource;
struct GfxMeshSet;
struct Skeleton;

// The "EFFECTDEF:" resources, used in place inside their packs. An effect is a tree of layers, each of which
// emits one kind of particle, with lights and lens flares. Colours are ARGB, angles radians.

// Each use draws a value between the two.
template<class T>
struct PfxRange
{
    T m_min;
    T m_max;
};

template<class T>
struct PfxArray
{
    std::uint32_t m_count;
    Ptr32<T> m_pItems;

    // Empty, too, when the pack lacks the chunk that it names.
    std::span<T> Get() const { return { m_pItems.Get(), m_pItems ? m_count : 0 }; }
};

struct PfxLightParams
{
    std::uint32_t m_colour;
    float m_tintWeight; // how much it takes of its owner's colour
    float m_intensity;
    float m_range;
    float m_stripLength;
    float m_innerAngle; // of a spot light, from its axis, as the next
    float m_outerAngle;
    float m_innerRange; // not blended
};
static_assert(sizeof(PfxLightParams) == 32);

enum PfxLightKind : std::uint32_t
{
    PFX_LIGHT_POINT,
    PFX_LIGHT_SPOT,
    PFX_LIGHT_STRIP,
};

enum PfxLightFlags : std::uint32_t
{
    PFX_LIGHT_OF_EFFECT = 0x1, // which is then not finished while it plays
    PFX_LIGHT_OF_EMITTER = 0x2,
    PFX_LIGHT_OF_PARTICLE = 0x4,
    PFX_LIGHT_DISABLED = 0x10,
};

struct PfxLightDefinition
{
    PfxArray<PfxLightParams> m_keys;
    PfxLightKind m_kind;
    std::uint32_t m_flags; // PfxLightFlags
    std::uint32_t m_unused;
};
static_assert(sizeof(PfxLightDefinition) == 20);

// A sprite on the line from a flare's source through the centre of the screen, which spans -1 to 1.
struct PfxLensFlareElement
{
    std::uint32_t m_edgeColour; // by where on the screen the source is, as the next
    std::uint32_t m_centreColour;
    std::int16_t m_turns; // with that line
    std::uint16_t m_unused;
    float m_halfWidth;
    float m_halfHeight;
    float m_place; // 1 at the source, 0 at the centre
    float m_left;  // in the texture, and the next three
    float m_top;
    float m_right;
    float m_bottom;
    PfxRange<float> m_alpha; // falls with its distance from the source
};
static_assert(sizeof(PfxLensFlareElement) == 48);

enum PfxLensFlareFlags : std::uint8_t
{
    PFX_FLARE_ENABLED = 1,
    PFX_FLARE_VIEW_OFFSET = 2, // the offset is sideways, up and away as the camera sees it
};

struct PfxLensFlareDefinition
{
    std::uint8_t m_flags; // PfxLensFlareFlags
    std::uint8_t m_unused1[3];
    PfxArray<PfxLensFlareElement> m_elements;
    Ptr32<GfxTexture> m_pTexture; // null: the default one
    float m_edgeBrightness;
    float m_centreBrightness;
    std::uint64_t m_fadeInMilliseconds;
    std::uint64_t m_fadeOutMilliseconds;
    Vec3 m_offset;
    std::uint32_t m_unused52;
};
static_assert(sizeof(PfxLensFlareDefinition) == 56);
static_assert(offsetof(PfxLensFlareDefinition, m_fadeInMilliseconds) == 24);

enum PfxParamFlags : std::uint32_t
{
    PFX_PARAM_SPIN_ONE_AXIS = 0x1, // y for tubes, cones and spheres, else z
    PFX_PARAM_ORBIT = 0x2,
    PFX_PARAM_SPIN_THREE_AXES = 0x4,
    PFX_PARAM_SIZE_PER_AXIS = 0x8,
    PFX_PARAM_VELOCITY_DRAG = 0x10,
    PFX_PARAM_BURST = 0x20, // all particles of an emission are born at its start
    PFX_PARAM_INHERIT_VELOCITY = 0x40,
    PFX_PARAM_COLOUR_KEY = 0x100,  // and the next three bits: which optional keys are used
    PFX_PARAM_VIEW_ANGLE = 0x1000, // fades when seen along its axis
    PFX_PARAM_SIZE_PROPORTIONAL = 0x2000,
    PFX_PARAM_INTENSITY = 0x4000,
    PFX_PARAM_SPIN_DRAG = 0x8000,
    PFX_PARAM_SIZE_DRAG = 0x10000,
};

enum PfxColourMode : std::uint32_t
{
    PFX_COLOUR_FIXED, // the minimum
    PFX_COLOUR_PER_CHANNEL,
    PFX_COLOUR_ALONG_RANGE,
};

// What a layer's particles are born with. Times within a life are fractions of it.
struct PfxEmitterParams
{
    static constexpr int MaxColourKeys = 4;

    std::uint32_t m_colourKeys[MaxColourKeys]; // derived, as the next: the optional ones that are used
    float m_colourKeyTimes[MaxColourKeys];
    Vec3 m_pivot; // where the particle's position lies in its shape, as fractions of its size
    float m_unused2C;
    std::uint32_t m_flags; // PfxParamFlags
    float m_velocityDrag;
    float m_spinDrag;
    float m_sizeDrag;
    std::uint32_t m_trailFadeCount; // the first particles of a chain fade in
    float m_fadeInEnd;
    float m_fadeOutStart;
    std::uint32_t m_colourKeyCount; // derived
    float m_intensityFadeInEnd;
    float m_intensityFadeOutStart;
    float m_minViewFade;
    float m_minViewWidth;
    float m_wrapRadius;
    std::uint8_t m_unused64[28];
    PfxRange<std::uint32_t> m_lifetime; // microseconds
    Vec4 m_fixedAngles;                 // the axis of the types that have a fixed one
    PfxRange<float> m_rate;             // particles a second
    PfxRange<std::uint32_t> m_count;    // of a burst, or the limit of an emission; a minimum of 0: no limit
    Vec4 m_unusedA8;
    float m_inheritFactor;
    PfxRange<Vec4> m_position;
    PfxRange<Vec4> m_velocity;
    PfxRange<Vec4> m_acceleration;
    PfxRange<Vec4> m_angles;
    PfxRange<Vec4> m_spinVelocity;
    PfxRange<Vec4> m_spinAcceleration;
    PfxRange<Vec4> m_size;
    PfxRange<Vec4> m_sizeVelocity;
    PfxRange<Vec4> m_sizeAcceleration;
    PfxRange<Vec4> m_orbitAngles;
    PfxRange<Vec4> m_orbitVelocity;
    PfxRange<Vec4> m_orbitAcceleration;
    PfxRange<Vec4> m_pivotOffset; // of the orbit, as the next
    PfxRange<Vec4> m_pivotRotation;
    PfxRange<std::uint32_t> m_colour;
    PfxColourMode m_colourMode;
    float m_tintWeight; // how much they take of the effect's tint
    std::uint32_t m_optionalColourKeys[MaxColourKeys];
    float m_optionalColourKeyTimes[MaxColourKeys];
    float m_colourSpan[4]; // derived, as the next two: red, green, blue, alpha
    std::uint32_t m_colourLow;
    std::uint32_t m_colourWidth;
    std::uint8_t m_unused2C4[24];
    float m_invVelocityDrag; // derived, as the next
    float m_invVelocityDrag2;
    PfxRange<float> m_intensityBase;
    PfxRange<float> m_intensityVelocity;
    PfxRange<float> m_intensityAcceleration;
    float m_gravityScale; // only the first key's counts, as of the next two
    float m_globalPush;
    float m_globalForceScale;
    std::uint8_t m_unused308[120];
};
static_assert(sizeof(PfxEmitterParams) == 0x380);
static_assert(offsetof(PfxEmitterParams, m_flags) == 0x30);
static_assert(offsetof(PfxEmitterParams, m_wrapRadius) == 0x60);
static_assert(offsetof(PfxEmitterParams, m_lifetime) == 0x80);
static_assert(offsetof(PfxEmitterParams, m_position) == 0xBC);
static_assert(offsetof(PfxEmitterParams, m_size) == 0x17C);
static_assert(offsetof(PfxEmitterParams, m_colour) == 0x27C);
static_assert(offsetof(PfxEmitterParams, m_colourSpan) == 0x2AC);
static_assert(offsetof(PfxEmitterParams, m_invVelocityDrag) == 0x2DC);
static_assert(offsetof(PfxEmitterParams, m_gravityScale) == 0x2FC);

enum PfxVertexFormat : std::uint32_t
{
    PFX_ION_BASIC = 10,
    PFX_ION = 11, // with normals, to be lit
};

enum PfxRenderType : std::uint32_t
{
    PFX_CAMERA_QUADS,
    PFX_ORIENTED_QUADS,
    PFX_MOTION_QUADS, // stretched along their motion
    PFX_AXIS_QUADS,   // along a fixed axis
    PFX_ORIENTED_CHAIN,
    PFX_MOTION_CHAIN, // faces the camera across its velocity
    PFX_AXIS_CHAIN,
    PFX_TUBES,
    PFX_CONES,
    PFX_SPHERES,
    PFX_MESHES,
    PFX_MESHES_ALT,
};

enum PfxLayerFlags : std::uint32_t
{
    PFX_LAYER_LOOPS = 0x1,
    PFX_LAYER_WRAPS_CAMERA = 0x2, // weather: a box of particles that is always before the camera
    PFX_LAYER_WORLD_SPACE = 0x4,  // once born, its particles no longer move with the effect
    PFX_LAYER_FACES_CAMERA = 0x8,
    PFX_LAYER_POSITION_ONLY = 0x10, // does not turn with its effect or parent
    PFX_LAYER_STARTS_FULL = 0x20,   // as if it had been emitting for a whole lifetime
    PFX_LAYER_DISABLED = 0x40,
    PFX_LAYER_ENDLESS = 0x80, // ignores its duration, except in spells that play once
    PFX_LAYER_FLIPBOOK = 0x100,
    PFX_LAYER_FLIPBOOK_BLENDS = 0x200,
    PFX_LAYER_FLIPBOOK_OVER_LIFE = 0x400,
    PFX_LAYER_FLIPBOOK_CLAMPS = 0x800,
    PFX_LAYER_DIES_WITH_ANIMATION = 0x1000,
    PFX_LAYER_LOW_RESOLUTION = 0x2000,
    PFX_LAYER_ROUNDED_NORMALS = 0x4000,
    PFX_LAYER_DECAL = 0x8000,
};

enum PfxFlipMode : std::uint32_t
{
    PFX_FLIP_NEVER,
    PFX_FLIP_ALWAYS,
    PFX_FLIP_AT_RANDOM,
};

enum PfxParticleSort : std::uint32_t
{
    PFX_OLDEST_FIRST,
    PFX_UNSORTED,
    PFX_FARTHEST_FIRST,
    PFX_NEWEST_FIRST, // and all above
};

enum PfxBoneOrder : std::uint32_t
{
    PFX_BONES_IN_TURN,
    PFX_BONES_AT_RANDOM,
    PFX_BONES_EVERY_OTHER,
};

// In the flags of a layer's first texture: the layer distorts the scene behind it.
inline constexpr std::uint32_t PfxWarpTextureFlag = 0x4000;

struct PfxLayerDefinition
{
    PfxVertexFormat m_vertexFormat;
    std::uint32_t m_flags; // PfxLayerFlags
    PfxRenderType m_renderType;
    std::uint32_t m_flipbookColumns;
    std::uint32_t m_flipbookRows;
    float m_scrollSpeedU;
    float m_scrollSpeedV;
    float m_nearDistance; // quads nearer to the camera are left out
    std::uint32_t m_divisions;
    float m_chainTextureScale; // of the texture's width, from one particle to the next
    std::uint8_t m_unused28[88];
    GfxMtl m_material;
    PfxArray<PfxEmitterParams> m_paramKeys;  // the effect's blend chooses between them; none: never emits
    PfxArray<PfxLayerDefinition> m_children; // each of its particles emits these
    Ptr32<PfxLayerDefinition> m_pParent;     // set at load
    PfxArray<PfxLightDefinition> m_lights;
    PfxRange<float> m_startDelay;
    PfxRange<float> m_duration;
    PfxRange<float> m_pause; // between the cycles of a loop
    PfxFlipMode m_flipU;
    PfxFlipMode m_flipV;
    std::uint32_t m_lodIndex; // of the distance from which it is not drawn
    PfxRange<std::int32_t> m_startFrame;
    PfxRange<float> m_frameRate;
    std::uint16_t m_drawTag;
    std::uint16_t m_unused9D2;
    PfxParticleSort m_particleSort;
    std::uint32_t m_unused9D8;
    Ptr32<GfxMeshSet> m_pMeshSet;
    std::uint8_t m_unused9E0[12];
    std::uint8_t m_boneEmission;    // its particles follow the bones of its animation, or the effect's path
    std::uint8_t m_boneBirthOnly;   // or only begin there
    std::uint8_t m_boneInterpolate; // between a bone and the next
    std::uint8_t m_unused9EF;
    PfxRange<float> m_animRate; // frames a second; negative: backwards
    PfxBoneOrder m_boneOrder;
    PfxRange<float> m_boneBlend;
    PfxRange<float> m_animStartPhase;
    Ptr32<AnimResource> m_pAnimation; // 0 or -1: none, as the next
    Ptr32<Skeleton> m_pSkeleton;
    std::uint8_t m_unusedA14[108];

    bool Has(std::uint32_t flags) const { return m_flags & flags; }
    bool IsAnimated() const; // then its skeleton has bones
    bool IsChain() const { return m_renderType >= PFX_ORIENTED_CHAIN && m_renderType <= PFX_AXIS_CHAIN; }
    bool IsShape() const { return m_renderType >= PFX_TUBES && m_renderType <= PFX_SPHERES; }
    bool IsMesh() const { return m_renderType == PFX_MESHES || m_renderType == PFX_MESHES_ALT; }
    // Its particles' angles are a direction.
    bool HasFixedAxis() const { return m_renderType == PFX_AXIS_QUADS || m_renderType == PFX_AXIS_CHAIN; }
    // They are a rotation in space.
    bool IsRotatable() const
    {
        return m_renderType == PFX_ORIENTED_QUADS || m_renderType == PFX_ORIENTED_CHAIN || IsShape() ||
               IsMesh();
    }
};
static_assert(sizeof(PfxLayerDefinition) == 0xA80);
static_assert(offsetof(PfxLayerDefinition, m_material) == 0x80);
static_assert(offsetof(PfxLayerDefinition, m_paramKeys) == 0x980);
static_assert(offsetof(PfxLayerDefinition, m_startDelay) == 0x99C);
static_assert(offsetof(PfxLayerDefinition, m_lodIndex) == 0x9BC);
static_assert(offsetof(PfxLayerDefinition, m_pMeshSet) == 0x9DC);
static_assert(offsetof(PfxLayerDefinition, m_boneEmission) == 0x9EC);
static_assert(offsetof(PfxLayerDefinition, m_pAnimation) == 0xA0C);

enum PfxDefinitionFlags : std::uint32_t
{
    PFX_DEFINITION_ENABLED = 0x2,     // from its load on, unless a tweak switches it off
    PFX_DEFINITION_NOT_COUNTED = 0x4, // against the limit of effects
};

struct PfxEffectDefinition
{
    GDBHandle m_handle;
    PfxArray<PfxLayerDefinition> m_layers;
    PfxArray<PfxLightDefinition> m_lights;
    PfxArray<PfxLensFlareDefinition> m_lensFlares;
    Ptr32<std::byte> m_pMaterialParams; // the values of all layers' materials, parents before their children
    std::uint32_t m_flags;              // PfxDefinitionFlags
    float m_pathLength; // a particle born so far from the origin begins at the end of the effect's path
};
static_assert(sizeof(PfxEffectDefinition) == 0x2C);
static_assert(offsetof(PfxEffectDefinition, m_pMaterialParams) == 0x20);
