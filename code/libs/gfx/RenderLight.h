#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <cstdint>

// The dynamic lights. Their owners write the values on the main thread whenever they like: every frame takes
// copies of the lights that are enabled, so a light may also be destroyed at any time.

struct DirLightValues
{
    Vec4 m_direction;
    Vec3 m_colour;
    std::uint32_t m_unused[3];
};

struct PointLightValues
{
    Vec4 m_position;
    float m_outerRadius;
    float m_innerRadius;
    Vec3 m_colour;
    std::uint32_t m_owner[3]; // for the owner's use, as in the next ones
};

struct SpotLightValues
{
    Vec4 m_position;
    Vec4 m_direction; // of length 1
    float m_range;
    float m_innerRange;
    float m_cosOuterAngle; // of half the cone
    float m_cosInnerAngle;
    Vec4 m_colour;
    std::uint32_t m_owner[2];
};

struct StripLightValues
{
    Vec4 m_centre;
    Vec4 m_direction; // of length 1
    float m_radius;
    float m_innerRadius;
    float m_length;
    Vec3 m_colour;
    std::uint32_t m_owner[3];
};

template<class Values>
struct RenderLight : Values
{
    bool m_enabled;
    GDBHandle m_handle;
    MemHeapId m_heap;
};
using RenderDirLight = RenderLight<DirLightValues>; // made by whoever wants one, and added to the database
using RenderPointLight = RenderLight<PointLightValues>;
using RenderSpotLight = RenderLight<SpotLightValues>;
using RenderStripLight = RenderLight<StripLightValues>;
