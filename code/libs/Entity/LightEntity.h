#pragma once

#include "Base/Math.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "GameDB/NamedData.h"
#include "gfx/RenderLight.h"

#include <cstdint>

enum LightType : std::int32_t
{
    LIGHT_DIRECTIONAL, // makes no light
    LIGHT_POINT,
    LIGHT_SPOT,
    LIGHT_STRIP,
    LIGHT_NONE,
};

struct LightSettings
{
    NameKey m_name;
    LightType m_type;
    Matrix44 m_matrix;      // a spot light shines downwards in it, a strip light lies along its right
    std::uint32_t m_colour; // 0xRRGGBB
    float m_intensity;
    float m_range;
    float m_falloffStart;
    float m_length;        // of a strip light
    float m_coneAngle;     // of a spot light, in degrees, as the next one
    float m_penumbraAngle; // around the cone, or within it when negative
};

// What the front end's scenes change of a light while they play.
struct LightTrackValues
{
    std::uint32_t m_colour; // red in the lowest byte
    float m_range;
    float m_falloffStart;
    float m_length;
    float m_coneAngle;
    float m_penumbraAngle;
};

// A light that level data places.
struct LightEntity
{
    static constexpr int Kind = KIND_LIGHT;

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    LightType m_lightType; // of the light that exists
    union
    {
        RenderPointLight* m_pPoint;
        RenderSpotLight* m_pSpot;
        RenderStripLight* m_pStrip;
    };
    LightSettings m_settings;

    static bool Create(const NamedData* node, GDBHandle* out);

    // For the front end's scenes, in which a spot light shines upwards of its matrix.
    void SwitchOff();
    void Place(const Matrix44& matrix);
    void SetFromTrack(const Matrix44& matrix, const LightTrackValues& values);
};
