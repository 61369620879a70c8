/*
 * Keeps one render light in step with a data node or a track. Create and LiveEdit read the node
 * into m_settings and call Apply, which makes a light of the right type and fills it in;
 * m_lightType then tells the helpers which of the light pointers is in use. A directional or
 * untyped entity has no render light, so the setters pass over it. SetFromTrack and SwitchOff
 * write to the light but not to m_settings, so a later Apply brings the node's values back.
 */
#include "Entity/LightEntity.h"

#include "Entity/EntityRecord.h"
#include "RenderMgr/RenderMgr.h"

#include <algorithm>
#include <cmath>

namespace
{
// 0x0080FF has 255 in the lowest byte and 128 in the next, and gives about (1, 0.5, 0). The top
// byte is ignored.
Vec3 UnpackColour(std::uint32_t colour) // red first, from the lowest byte
{
    return Vec3{ static_cast<float>(colour & 255), static_cast<float>(colour >> 8 & 255),
                 static_cast<float>(colour >> 16 & 255) } *
           (1 / 255.0f);
}

// An unknown "LightType" leaves the type as it was.
LightSettings ReadSettings(const NamedData& node, LightType type)
{
    // The index in this table is the LightType value, so the names must keep the order of the enum
    // and be as many as LIGHT_NONE counts.
    constexpr const char* Types[] = { "DIRECTIONAL", "POINT", "SPOT", "STRIP" };
    LightSettings settings = {};
    settings.m_name = node.GetStringOrNull("Name");
    settings.m_type = type;
    for (int i = 0; i < LIGHT_NONE; ++i)
        if (node.StringEquals("LightType", Types[i]))
            settings.m_type = static_cast<LightType>(i);
    settings.m_matrix = ReadPlacement(node);
    settings.m_colour = node.GetInt("Colour");
    settings.m_intensity = node.GetFloat("Intensity");
    settings.m_range = node.GetFloat("Range");
    settings.m_falloffStart = node.GetFloat("FalloffStart");
    if (settings.m_type == LIGHT_STRIP)
        settings.m_length = node.GetFloatDefault("Length", 2);
    if (settings.m_type == LIGHT_SPOT)
    {
        settings.m_coneAngle = node.GetFloatDefault("ConeAngle", 40);
        settings.m_penumbraAngle = node.GetFloatDefault("PenumbraAngle", 10);
    }
    return settings;
}

// A positive penumbra widens the outer cone and a negative one narrows the inner, so the outer
// angle is never the smaller. A cone of 40 with a penumbra of 10 gives 30 and 20 degrees; with -10
// it gives 20 and 10.
void SetCone(RenderSpotLight& light, float coneAngle, float penumbraAngle)
{
    const float half = coneAngle / 2;
    light.m_cosOuterAngle = std::cos((half + std::max(penumbraAngle, 0.0f)) * DegreesToRadians);
    light.m_cosInnerAngle = std::cos((half + std::min(penumbraAngle, 0.0f)) * DegreesToRadians);
}

void DestroyLight(LightEntity& entity)
{
    if (entity.m_lightType == LIGHT_POINT)
        RenderMgr::DestroyPointLight(entity.m_pPoint);
    else if (entity.m_lightType == LIGHT_SPOT)
        RenderMgr::DestroySpotLight(entity.m_pSpot);
    else if (entity.m_lightType == LIGHT_STRIP)
        RenderMgr::DestroyStripLight(entity.m_pStrip);
    // Keeps the old pointer from being used or destroyed again.
    entity.m_lightType = LIGHT_NONE;
}

void CreateLight(LightEntity& entity, LightType type)
{
    if (type == LIGHT_POINT)
        entity.m_pPoint = RenderMgr::CreatePointLight(HEAP_MISSION, "PointLightEntity");
    else if (type == LIGHT_SPOT)
        entity.m_pSpot = RenderMgr::CreateSpotLight(HEAP_MISSION, "SpotLightEntity");
    else if (type == LIGHT_STRIP)
        entity.m_pStrip = RenderMgr::CreateStripLight(HEAP_MISSION, "StripLightEntity");
    // Set for a directional light too, though nothing was made, so Apply sees no change of type
    // next time.
    entity.m_lightType = type;
}

void SetColour(LightEntity& entity, const Vec3& colour)
{
    if (entity.m_lightType == LIGHT_POINT)
        entity.m_pPoint->m_colour = colour;
    else if (entity.m_lightType == LIGHT_SPOT)
        entity.m_pSpot->m_colour = ToVec4(colour);
    else if (entity.m_lightType == LIGHT_STRIP)
        entity.m_pStrip->m_colour = colour;
}

void SetReach(LightEntity& entity, float range, float falloffStart, float length, float coneAngle,
              float penumbraAngle)
{
    if (entity.m_lightType == LIGHT_POINT)
    {
        entity.m_pPoint->m_outerRadius = range;
        entity.m_pPoint->m_innerRadius = falloffStart;
    }
    else if (entity.m_lightType == LIGHT_SPOT)
    {
        entity.m_pSpot->m_range = range;
        entity.m_pSpot->m_innerRange = falloffStart;
        SetCone(*entity.m_pSpot, coneAngle, penumbraAngle);
    }
    else if (entity.m_lightType == LIGHT_STRIP)
    {
        entity.m_pStrip->m_radius = range;
        entity.m_pStrip->m_innerRadius = falloffStart;
        entity.m_pStrip->m_length = length;
    }
}

void Apply(LightEntity& entity)
{
    const LightSettings& settings = entity.m_settings;
    if (entity.m_lightType != settings.m_type)
    {
        DestroyLight(entity);
        CreateLight(entity, settings.m_type);
    }
    const Vec3 colour = UnpackColour(settings.m_colour);
    // The node packs its colour the other way round from a track, so the first and third parts
    // change places. Intensity is multiplied in here, while a track's colour is used as it comes.
    SetColour(entity, Vec3{ colour.z, colour.y, colour.x } * settings.m_intensity);
    SetReach(entity, settings.m_range, settings.m_falloffStart, settings.m_length, settings.m_coneAngle,
             settings.m_penumbraAngle);
    entity.Place(settings.m_matrix);
    // Has to follow Place, which has just set the direction to the same row without the minus
    // sign.
    if (entity.m_lightType == LIGHT_SPOT)
        entity.m_pSpot->m_direction = ToVec4(-settings.m_matrix.GetRow(1));
    if (entity.m_lightType == LIGHT_POINT)
        entity.m_pPoint->m_enabled = true;
    else if (entity.m_lightType == LIGHT_SPOT)
        entity.m_pSpot->m_enabled = true;
    else if (entity.m_lightType == LIGHT_STRIP)
        entity.m_pStrip->m_enabled = true;
}

void LiveEdit(void* owner, NamedData* node)
{
    LightEntity& entity = *static_cast<LightEntity*>(owner);
    if (!node->StringEquals("Name", entity.m_settings.m_name))
        return;
    // The present type goes in as the fallback, so an edit without a known type keeps the light.
    entity.m_settings = ReadSettings(*node, entity.m_settings.m_type);
    Apply(entity);
}

void Term(void* data)
{
    LightEntity* const entity = static_cast<LightEntity*>(data);
    DestroyLight(*entity);
    FreeEntity(entity);
}
}

bool LightEntity::Create(const NamedData* node, GDBHandle* out)
{
    LightEntity* const entity = AllocEntity<LightEntity>("Entity:LightEntity");
    entity->m_settings = ReadSettings(*node, LIGHT_NONE);
    EntityFactory::AddEntityByName(entity->m_settings.m_name, Kind, Term, &entity->m_handle, entity);
    // Apply compares with this and may destroy by it, so it must say that no light exists yet.
    entity->m_lightType = LIGHT_NONE;
    Apply(*entity);
    entity->m_callbacks.m_pfnLiveEdit = LiveEdit;
    return FinishEntity(entity, out);
}

// The light turns black but stays in being and enabled, so the next colour set brings it back.
void LightEntity::SwitchOff()
{
    SetColour(*this, {});
}

// A spot takes its direction from the second row of the matrix and a strip from the first; a point
// light needs only the position.
void LightEntity::Place(const Matrix44& matrix)
{
    const Vec4 position = ToVec4(matrix.GetTranslation());
    if (m_lightType == LIGHT_POINT)
        m_pPoint->m_position = position;
    else if (m_lightType == LIGHT_SPOT)
    {
        m_pSpot->m_position = position;
        m_pSpot->m_direction = ToVec4(matrix.GetRow(1));
    }
    else if (m_lightType == LIGHT_STRIP)
    {
        m_pStrip->m_centre = position;
        m_pStrip->m_direction = ToVec4(matrix.GetRow(0));
    }
}

void LightEntity::SetFromTrack(const Matrix44& matrix, const LightTrackValues& values)
{
    Place(matrix);
    SetColour(*this, UnpackColour(values.m_colour));
    SetReach(*this, values.m_range, values.m_falloffStart, values.m_length, values.m_coneAngle,
             values.m_penumbraAngle);
}
