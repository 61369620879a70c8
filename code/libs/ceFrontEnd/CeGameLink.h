#pragma once

#include "ceFrontEnd/CeObject.h"

#include <cstddef>
#include <cstdint>

struct AnimPoseOverride;

enum CeLinkKind : std::int32_t
{
    CE_LINK_CLUTTER = 2,
    CE_LINK_ANIMATED_OBJECT = 3,
    CE_LINK_EFFECT = 4,
    CE_LINK_CAMERA = 5,
    CE_LINK_DEPTH_OF_FIELD = 6,
    CE_LINK_TONE_MAPPING = 7,
    CE_LINK_BLOOM = 8,
    CE_LINK_LIGHT = 9,
    CE_LINK_LENS_VIGNETTE = 10,
    CE_LINK_KEY_LIGHT = 11,
    CE_LINK_FOG = 12,
    CE_LINK_COLOUR_GRADING = 13,
    CE_LINK_BIKE_RIDER = 14,
    CE_LINK_SIDE_CAR = 15,
    CE_LINK_PLAYER = 16,
    CE_LINK_NEUTRAL_NPC = 17, // bound, but moves nothing, as the next and the flying soldier
    CE_LINK_OTHER_CAMERA = 18,
    CE_LINK_HIT_BOX = 19,
    CE_LINK_FLYING_SOLDIER = 20,
    CE_LINK_ANIM_LOCATOR = 21,
    CE_LINK_FOLLOWER = 22, // takes the place of its entity, rather than giving it one
    CE_LINK_BOSS = 23,
    CE_LINK_COVER = 24,
    CE_LINK_SLOW_MOTION = 25,
    CE_LINK_LUT_CONTROL = 26,
    CE_LINK_SPAWNED_SOLDIER = 27, // looked for anew in every frame
    CE_LINK_SOLDIER = 28,
    CE_LINK_KIND_COUNT,
};

// Stands for something of the game, mostly the entity of its name: movies animate the link and the data of
// its kind, which follows it, and the game's hooks pass both on.
struct CeGameLink : CeNamedObject
{
    static constexpr std::size_t MaxDataSize = 40;
    static constexpr std::size_t LightDataSize = 24; // its fields are the light entity's to name

    CeLinkKind m_kind;
    Ptr32<void> m_pBound;                    // null while there is no such thing
    Ptr32<AnimPoseOverride> m_pAnimRequests; // of this frame
    std::int32_t m_cachedBone;
    std::uint32_t m_poseChanged; // a track has turned it
    std::uint32_t m_unused96[3];

    template<class Data>
    Data& GetData()
    {
        return *reinterpret_cast<Data*>(this + 1);
    }
};
static_assert(sizeof(CeGameLink) == 108);

// The data of the kinds. Their switches are words.

struct CePlacedLink // animated objects and characters
{
    std::uint32_t m_places;
    std::uint32_t m_shows; // animated objects only
};

struct CeEffectLink
{
    std::uint32_t m_places;
    std::uint32_t m_tint;
    float m_blend;
    std::uint32_t m_plays;
    CeOffset<CeSpline> m_path; // from the link
};

struct CeCameraLink
{
    std::uint32_t m_unused;
    float m_fieldOfView; // in degrees
};

struct CeDepthOfFieldLink
{
    std::uint32_t m_enabled;
    float m_focalDistance;
    float m_amount;
    float m_blurMinDistance;
    float m_blurMaxDistance;
};

struct CeToneMappingLink
{
    std::uint32_t m_enabled;
    float m_minScalar;
    float m_maxScalar;
    float m_percentA;
    float m_luminanceA;
    float m_percentB;
    float m_luminanceB;
    float m_adaptationSpeed;
    float m_adaptationConstant;
    std::uint32_t m_used; // a bit for each of the above, but the maximum's before the minimum's
};

struct CeBloomLink
{
    std::uint32_t m_enabled;
    float m_threshold;
    float m_power;
    float m_scale;
    float m_mipFactors[4];
    std::uint32_t m_tint;
    std::uint32_t m_used; // a bit for each of the above
};

struct CeLensVignetteLink
{
    float m_innerRadii[2];
    float m_outerRadii[2];
    Ptr32<GfxTexture> m_pTexture;
    std::int32_t m_tessellation;
    std::uint32_t m_colour;
    std::uint32_t m_enabled;
};

struct CeKeyLightLink
{
    std::uint32_t m_colour;
    Vec4 m_rimKonst;
    float m_intensity;
};

struct CeFogLink
{
    std::uint32_t m_colour;
    Vec4 m_fogKonst;
};

struct CeColourGradingLink
{
    std::uint32_t m_enabled;
    float m_strength;
    float m_blend;
    Ptr32<GfxTexture> m_pTexture;
};

struct CeFollowerLink
{
    std::int32_t m_secondName;
    std::int32_t m_entityType; // of the bound one
};

struct CeAmountLink // slow motion and grading controls
{
    float m_amount;
};
