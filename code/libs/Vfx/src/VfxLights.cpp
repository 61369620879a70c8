// The renderer's lights behind those of effects, emitters and particles.
#include "Vfx/src/VfxLocal.h"

#include "Pfx/PfxEffect.h"
#include "RenderMgr/RenderMgr.h"
#include "gfx/Gfx.h"

#include <cmath>
#include <optional>

namespace
{
// What a light takes from its owner.
struct Owner
{
    Matrix44 m_matrix;
    Vec3 m_colour;
    float m_brightness = 1;
    float m_width = 1;  // scales the range of point and strip lights
    float m_height = 1; // that of spot lights, and the length of strips
};

// Red lies in bits 16 to 23, green in 8 to 15 and blue in the lowest byte. The shifted values
// still carry the higher bytes, so this relies on ByteToUnit looking at the low byte alone.
Vec3 GetRgb(std::uint32_t colour)
{
    return { Gfx::ByteToUnit(colour >> 16), Gfx::ByteToUnit(colour >> 8), Gfx::ByteToUnit(colour) };
}

float GetAlpha(std::uint32_t colour)
{
    return Gfx::ByteToUnit(colour >> 24);
}

// The target is optional. It is multiplied on the right, so it acts on what the given matrix has
// already placed; without one the matrix passes through unchanged.
Matrix44 ApplyTarget(const Matrix44& matrix, const PfxEffect& effect)
{
    return effect.m_pTarget ? matrix * *effect.m_pTarget : matrix;
}

// An effect that is not playing yields nothing, which turns its light off. Brightness, width and
// height keep their default of 1, so the scale of an effect does not change the range of its
// light.
std::optional<Owner> Describe(const PfxEffect& effect)
{
    if (effect.m_playState != PfxPlayState::Playing)
        return std::nullopt;
    return Owner{ ApplyTarget(effect.m_world, effect), GetRgb(effect.m_tint) };
}

// The colours add up: the more particles, the more light.
std::optional<Owner> Describe(const PfxEmitter& emitter)
{
    Vec3 colour = {};
    Vec3 size = {};
    int count = 0;
    for (const PfxParticle* p = emitter.m_pFirstParticle; p; p = Pfx::GetNextParticle(p))
        if (p->Has(PFX_PARTICLE_ALIVE))
        {
            // Alpha weights each colour before it joins the sum, which is why the Owner returned
            // below has a brightness of 1. The sizes are averaged instead: two white particles of
            // alpha 0.5 with widths 1 and 3 give a full white and a width of 2.
            colour += GetRgb(p->m_colour) * GetAlpha(p->m_colour);
            size += p->m_size;
            ++count;
        }
    // Besides switching the light off, this keeps the averages below from dividing by zero.
    if (count == 0)
        return std::nullopt;
    const PfxEffect& effect = *emitter.m_pEffect;
    return Owner{ ApplyTarget(effect.m_world, effect), colour, 1, size.x / count, size.y / count };
}

// The particle is taken by value because ParticleToWorld rewrites it. The emitter's own copy has
// to stay in the emitter's space for the next step.
std::optional<Owner> Describe(PfxParticle particle)
{
    if (!particle.Has(PFX_PARTICLE_ALIVE))
        return std::nullopt;
    // A particle that is already in the world skips this block. The others go through the
    // emitter's matrix, then the effect's target, then the turn towards the camera, so that the
    // light sits where such a particle is drawn.
    if (const PfxEmitter* const emitter = particle.m_pEmitter; !particle.Has(PFX_PARTICLE_IN_WORLD))
    {
        Matrix44 space;
        Pfx::GetEmitterMatrix(emitter, &space);
        space = ApplyTarget(space, *emitter->m_pEffect);
        if (emitter->m_pLayer->Has(PFX_LAYER_FACES_CAMERA))
            Pfx::FaceCameraForDraw(&space, Pfx::GetCamera(emitter->m_pEffect));
        Pfx::ParticleToWorld(&particle, space);
    }
    // Position and angles are in world space by now, whichever way they got there, so the matrix
    // needs no further parent.
    Matrix44 matrix = MatrixIdentity;
    MatrixSetRotationXYZ(&matrix, particle.m_angles.x, particle.m_angles.y, particle.m_angles.z);
    matrix.SetTranslation(particle.m_position);
    return Owner{ matrix, GetRgb(particle.m_colour), GetAlpha(particle.m_colour), particle.m_size.x,
                  particle.m_size.y };
}

// The owner comes untyped, and the flags alone tell what it points to; a flag that does not match
// the pointer would make the cast read the wrong type. The first match wins, in the order
// particle, emitter, effect. With none of the flags the light is switched off.
std::optional<Owner> DescribeOwner(const void* owner, std::uint32_t lightFlags)
{
    if (lightFlags & PFX_LIGHT_OF_PARTICLE)
        return Describe(*static_cast<const PfxParticle*>(owner));
    if (lightFlags & PFX_LIGHT_OF_EMITTER)
        return Describe(*static_cast<const PfxEmitter*>(owner));
    if (lightFlags & PFX_LIGHT_OF_EFFECT)
        return Describe(*static_cast<const PfxEffect*>(owner));
    return std::nullopt;
}

Vec3 GetColour(const PfxLightParams& params, const Owner& owner)
{
    constexpr Vec3 White = { 1, 1, 1 };
    Vec3 colour = GetRgb(params.m_colour);
    // The weight blends the owner's colour with white before multiplying. At 0 the light keeps its
    // own colour, at 1 it takes the full product. An owner's red of 0.2 at weight 0.5 gives (0.2 -
    // 1) * 0.5 + 1 = 0.6.
    if (params.m_tintWeight > 0.0001f)
        colour = colour.Scaled((owner.m_colour - White) * params.m_tintWeight + White);
    // Intensity and brightness scale the colour before the gamma conversion, not after it. The
    // brightness counts even where the tint weight is 0, so a fading particle still dims its
    // light.
    return Pfx::GammaVector(colour * (params.m_intensity * owner.m_brightness));
}

// The renderer wants length 1, and an effect may be scaled.
Vec4 GetDirection(const Owner& owner)
{
    // A light shines against the second axis of its owner, which is straight down for one that is
    // not turned.
    return ToVec4(-owner.m_matrix.GetRow(1).Normalized());
}

void Place(RenderPointLight& light, const PfxLightParams& params, const Owner& owner)
{
    light.m_position = ToVec4(owner.m_matrix.GetTranslation());
    light.m_colour = GetColour(params, owner);
    light.m_outerRadius = params.m_range * owner.m_width;
    light.m_innerRadius = params.m_innerRange * owner.m_width;
}

void Place(RenderSpotLight& light, const PfxLightParams& params, const Owner& owner)
{
    light.m_position = ToVec4(owner.m_matrix.GetTranslation());
    light.m_direction = GetDirection(owner);
    light.m_colour = ToVec4(GetColour(params, owner));
    light.m_range = params.m_range * owner.m_height;
    light.m_innerRange = params.m_innerRange * owner.m_height;
    // The renderer takes cosines, so the order turns round: the wider the angle, the smaller the
    // value.
    light.m_cosOuterAngle = std::cos(params.m_outerAngle);
    light.m_cosInnerAngle = std::cos(params.m_innerAngle);
}

// The width scales both radii and the height the length, so a particle that is stretched along its
// height gives a longer strip of the same thickness.
void Place(RenderStripLight& light, const PfxLightParams& params, const Owner& owner)
{
    light.m_centre = ToVec4(owner.m_matrix.GetTranslation());
    light.m_direction = GetDirection(owner);
    light.m_colour = GetColour(params, owner);
    light.m_radius = params.m_range * owner.m_width;
    light.m_innerRadius = params.m_innerRange * owner.m_width;
    light.m_length = params.m_stripLength * owner.m_height;
}

// Without an owner to show it is switched off, and keeps its values.
template<class Light>
void Update(void* handle, const PfxLightParams& params, const std::optional<Owner>& owner)
{
    // The cast is unchecked: Light has to be the type that CreateEffectLight made for this
    // definition's kind.
    Light& light = *static_cast<Light*>(handle);
    light.m_enabled = owner.has_value();
    if (owner)
        Place(light, params, *owner);
}
}

// The handle loses its type here and gets it back from the definition's kind in the other two
// callbacks, so the kind must stay the same for as long as the light lives. An unlisted kind gives
// null.
void* VfxLights::CreateEffectLight(const PfxLightDefinition& source, MemHeapId heap)
{
    switch (source.m_kind)
    {
    case PFX_LIGHT_POINT:
        return RenderMgr::CreatePointLight(heap, "VfxPointLight");
    case PFX_LIGHT_SPOT:
        return RenderMgr::CreateSpotLight(heap, "VfxSpotLight");
    case PFX_LIGHT_STRIP:
        return RenderMgr::CreateStripLight(heap, "VfxStripLight");
    }
    return nullptr;
}

void VfxLights::DestroyEffectLight(void* handle, const PfxLightDefinition& source)
{
    switch (source.m_kind)
    {
    case PFX_LIGHT_POINT:
        return RenderMgr::DestroyPointLight(static_cast<RenderPointLight*>(handle));
    case PFX_LIGHT_SPOT:
        return RenderMgr::DestroySpotLight(static_cast<RenderSpotLight*>(handle));
    case PFX_LIGHT_STRIP:
        return RenderMgr::DestroyStripLight(static_cast<RenderStripLight*>(handle));
    }
}

void VfxLights::UpdateEffectLight(void* handle, void* owner, const PfxLightDefinition& source,
                                  const PfxLightParams* params)
{
    // A definition without keys has no values to fall back on, so the light stays as it was, its
    // enabled state included.
    if (source.m_keys.Get().empty())
        return;
    // Without values from the caller the first key serves, which the check above has shown to
    // exist.
    const PfxLightParams& values = params ? *params : *source.m_keys.m_pItems;
    switch (source.m_kind)
    {
    case PFX_LIGHT_POINT:
        return Update<RenderPointLight>(handle, values, DescribeOwner(owner, source.m_flags));
    case PFX_LIGHT_SPOT:
        return Update<RenderSpotLight>(handle, values, DescribeOwner(owner, source.m_flags));
    case PFX_LIGHT_STRIP:
        return Update<RenderStripLight>(handle, values, DescribeOwner(owner, source.m_flags));
    }
}
