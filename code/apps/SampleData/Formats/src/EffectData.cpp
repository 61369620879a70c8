/*
 * Builds particle effects through chained setters and writes them as a tree of records. A Layer
 * starts with one parameter key and a material chosen by its look; the setters change the key, the
 * layer's record or the material and return the layer for the next call. EffectData::Write then
 * hands the effect to a Writer, which copies the records and puts each non-empty array into a part
 * of its own, going down through child layers. AddParticleShaders supplies the shader sets that
 * the materials name.
 */
#include "SampleData/Formats/EffectData.h"

#include "Pfx/shaders/compiled/Particle.h"
#include "SampleData/Formats/ShaderData.h"

#include <cmath>
#include <d3d9.h>

namespace
{
// Gives the range from centre - spread to centre + spread. Without a spread both ends are equal,
// which the setters use for fixed values.
PfxRange<Vec4> Around(const Vec3& centre, const Vec3& spread = {})
{
    const Vec3 low = centre - spread;
    const Vec3 high = centre + spread;
    return { ToVec4(low), ToVec4(high) };
}

// Rounds, because a float such as 0.11f lies just below its decimal value: times 1e6 it gives
// about 109999.9994, which a plain cast would cut to 109999 instead of 110000. The result fits 32
// bits up to about 4294 seconds.
std::uint32_t ToMicroseconds(float seconds)
{
    return static_cast<std::uint32_t>(std::llround(seconds * 1e6));
}

MaterialData MakeParticleMaterial(const std::string& texture, ParticleLook look)
{
    const bool glows = look == ParticleLook::Glowing;
    // The shader names must match those in AddParticleShaders. Glowing has no shader of its own:
    // it uses "particle" with the second value at 1, and adds to the picture behind through
    // D3DBLEND_ONE. Soft and OverScene later change the first and fourth values.
    return { .m_shaders = look == ParticleLook::Lit     ? "particle_lit"
                          : look == ParticleLook::Decal ? "particle_decal"
                          : look == ParticleLook::Warp  ? "particle_warp"
                                                        : "particle",
             .m_textures = { { "t_colour", texture } },
             .m_values = { { "t_particle", { 0.25f, glows ? 1.0f : 0.0f, 0.05f, 0 } } },
             .m_states = { { "r_alphaBlendEnable", 1 },
                           { "r_blendDstColor", glows ? D3DBLEND_ONE : D3DBLEND_INVSRCALPHA },
                           { "r_cullMode", D3DCULL_NONE } } };
}

PfxLightParams MakeLightKey(std::uint32_t colour, float intensity, float range)
{
    return { .m_colour = colour,
             .m_intensity = intensity,
             .m_range = range,
             .m_stripLength = 1,
             .m_innerAngle = 0.3f,
             .m_outerAngle = 0.5f,
             .m_innerRange = range / 8 };
}
}

using Layer = EffectData::Layer;

Layer::Layer(const std::string& texture, ParticleLook look)
    : m_keys(1), m_material(MakeParticleMaterial(texture, look))
{
    m_record.m_vertexFormat = look == ParticleLook::Lit ? PFX_ION : PFX_ION_BASIC;
    // This plain assignment has to come before the calls to With, whose flags it would otherwise
    // wipe out.
    m_record.m_flags = PFX_LAYER_ENDLESS;
    m_record.m_duration = { 1, 1 };
    m_record.m_chainTextureScale = 0.1f;
    m_record.m_lodIndex = ~0u;
    if (look == ParticleLook::Lit)
        With(PFX_LAYER_ROUNDED_NORMALS);
    if (look == ParticleLook::Decal)
        With(PFX_LAYER_DECAL).As(PFX_ORIENTED_QUADS);
    Key().m_intensityFadeOutStart = 1;
    Life(1).Size(1).Pivot({ 0.5f, 0.5f, 0.5f }).Colour(0xFFFFFFFF).Fade(0, 1);
}

Layer& Layer::Rate(float perSecond)
{
    Key().m_rate = { perSecond, perSecond };
    return *this;
}

// Emits a fixed number within a short window. A delay set earlier by During is kept but its
// duration is replaced, and a During called after Burst replaces the window in turn.
Layer& Layer::Burst(int count)
{
    Key().m_flags |= PFX_PARAM_BURST;
    // Longer than the longest frame, which could otherwise leap over it.
    return Limit(count).During(m_record.m_startDelay.m_min, 0.11f);
}

Layer& Layer::Limit(int count)
{
    Key().m_count = { static_cast<std::uint32_t>(count), static_cast<std::uint32_t>(count) };
    return *this;
}

Layer& Layer::During(float delay, float duration)
{
    // The constructor makes layers endless, so setting a duration has to take that flag away.
    m_record.m_flags &= ~PFX_LAYER_ENDLESS;
    m_record.m_startDelay = { delay, delay };
    m_record.m_duration = { duration, duration };
    return *this;
}

Layer& Layer::Loop(float pause)
{
    m_record.m_pause = { pause, pause };
    return With(PFX_LAYER_LOOPS);
}

Layer& Layer::Life(float least, float most)
{
    // An upper bound below the lower one is raised to it, so Life(2, 1) gives exactly 2000000
    // microseconds at both ends.
    Key().m_lifetime = { ToMicroseconds(least), ToMicroseconds(std::max(least, most)) };
    return *this;
}

Layer& Layer::At(const Vec3& position, const Vec3& spread)
{
    // At({0, 1, 0}, {1, 0, 1}) ranges from (-1, 1, -1) to (1, 1, 1), a flat square at height 1.
    Key().m_position = Around(position, spread);
    return *this;
}

Layer& Layer::Velocity(const Vec3& velocity, const Vec3& spread)
{
    Key().m_velocity = Around(velocity, spread);
    return *this;
}

Layer& Layer::Accelerate(const Vec3& acceleration)
{
    Key().m_acceleration = Around(acceleration);
    return *this;
}

Layer& Layer::Gravity(float scale)
{
    Key().m_gravityScale = scale;
    return *this;
}

Layer& Layer::Drag(float drag)
{
    Key().m_flags |= PFX_PARAM_VELOCITY_DRAG;
    Key().m_velocityDrag = drag;
    return *this;
}

Layer& Layer::Spin(float speed)
{
    Key().m_flags |= PFX_PARAM_SPIN_ONE_AXIS;
    // Starting angles cover the full turn from -Pi to Pi, and velocities run from -speed to speed,
    // so particles can turn either way.
    Key().m_angles = Around({}, { Pi, Pi, Pi });
    Key().m_spinVelocity = Around({}, { speed, speed, speed });
    return *this;
}

Layer& Layer::Tumble(float speed)
{
    Spin(speed).Key().m_flags ^= PFX_PARAM_SPIN_ONE_AXIS | PFX_PARAM_SPIN_THREE_AXES;
    return *this;
}

Layer& Layer::Turn(const Vec3& angles)
{
    Key().m_flags |= PFX_PARAM_SPIN_THREE_AXES;
    Key().m_angles = Around(angles);
    Key().m_fixedAngles = Key().m_angles.m_min;
    return *this;
}

Layer& Layer::Orbit(float speed)
{
    Key().m_flags |= PFX_PARAM_ORBIT;
    // The starting angle may lie anywhere around the y axis, while the velocity has no spread.
    Key().m_orbitAngles = Around({}, { 0, Pi, 0 });
    Key().m_orbitVelocity = Around({ 0, speed, 0 });
    return *this;
}

Layer& Layer::Follow(const std::string& animation, float framesPerSecond)
{
    // WriteLayer uses this one name for both the animation and the skeleton, so the two must share
    // it.
    m_animation = animation;
    m_record.m_boneEmission = 1;
    m_record.m_animRate = { framesPerSecond, framesPerSecond };
    return *this;
}

Layer& Layer::As(PfxRenderType type, int divisions)
{
    m_record.m_renderType = type;
    m_record.m_divisions = divisions;
    return *this;
}

Layer& Layer::Mesh(const std::string& mesh)
{
    m_mesh = mesh;
    return As(PFX_MESHES);
}

Layer& Layer::Size(float least, float most)
{
    // A single size goes into the first component alone, while the Vec3 overload fills three and
    // sets a flag for that.
    Key().m_size = { { least, 0, 0, 0 }, { std::max(least, most), 0, 0, 0 } };
    return *this;
}

Layer& Layer::Size(const Vec3& size)
{
    Key().m_flags |= PFX_PARAM_SIZE_PER_AXIS;
    Key().m_size = Around(size);
    return *this;
}

Layer& Layer::Grow(float speed)
{
    return Grow({ speed, 0, 0 });
}

Layer& Layer::Grow(const Vec3& speed)
{
    Key().m_sizeVelocity = Around(speed);
    return *this;
}

Layer& Layer::Pivot(const Vec3& pivot)
{
    Key().m_pivot = pivot;
    return *this;
}

Layer& Layer::Colour(std::uint32_t colour)
{
    Key().m_colour = { colour, colour };
    return *this;
}

Layer& Layer::Colours(const std::vector<std::uint32_t>& colours)
{
    // Spreads the colours evenly over 0 to 1: three get the times 0, 0.5 and 1. The first time is
    // set directly, since a single colour would give 0 / 0. Colours beyond MaxColourKeys are
    // dropped, but the times still count the whole list, so the last one kept then lies before 1.
    // Each key has its own flag bit, shifted by its index.
    for (std::size_t i = 0; i < std::min<std::size_t>(colours.size(), PfxEmitterParams::MaxColourKeys); ++i)
    {
        Key().m_flags |= PFX_PARAM_COLOUR_KEY << i;
        Key().m_optionalColourKeys[i] = colours[i];
        Key().m_optionalColourKeyTimes[i] = i == 0 ? 0 : static_cast<float>(i) / (colours.size() - 1);
    }
    return *this;
}

Layer& Layer::Tinted()
{
    Key().m_tintWeight = 1;
    return *this;
}

Layer& Layer::Fade(float inUntil, float outFrom)
{
    Key().m_fadeInEnd = inUntil;
    Key().m_fadeOutStart = outFrom;
    return *this;
}

Layer& Layer::Bright(float intensity)
{
    Key().m_flags |= PFX_PARAM_INTENSITY;
    Key().m_intensityBase = { intensity, intensity };
    return *this;
}

Layer& Layer::Flipbook(int columns, int rows)
{
    m_record.m_flipbookColumns = columns;
    m_record.m_flipbookRows = rows;
    return With(PFX_LAYER_FLIPBOOK | PFX_LAYER_FLIPBOOK_BLENDS | PFX_LAYER_FLIPBOOK_OVER_LIFE |
                PFX_LAYER_FLIPBOOK_CLAMPS);
}

Layer& Layer::Soft(float distance)
{
    m_material.m_values["t_particle"][0] = distance;
    return *this;
}

Layer& Layer::AwayFrom(float distance)
{
    m_record.m_nearDistance = distance;
    return *this;
}

Layer& Layer::OverScene()
{
    m_material.m_values["t_particle"][3] = 1;
    // Without the depth test, nearer parts of the scene cannot hide the particle.
    m_material.m_states["r_depthTestEnable"] = 0;
    return *this;
}

Layer& Layer::With(std::uint32_t layerFlags)
{
    m_record.m_flags |= layerFlags;
    return *this;
}

Layer& Layer::Light(PfxLightFlags owner, std::uint32_t colour, float intensity, float range)
{
    m_lights.push_back({ { .m_flags = owner }, { MakeLightKey(colour, intensity, range) } });
    return *this;
}

Layer& Layer::AddKey()
{
    // The new key starts as a copy of the one Key() returns, so only what differs needs setting.
    m_keys.push_back(Key());
    return *this;
}

Layer& Layer::AddChild(const std::string& texture, ParticleLook look)
{
    // Returns the child, so calls chained after this one change the child and no longer the
    // parent. Layers sit in lists, so the reference stays valid while more are added.
    return m_children.emplace_back(texture, look);
}

EffectData::Flare& EffectData::Flare::Add(float place, float size, std::uint32_t colour)
{
    // The given size is half the height, and the half width is 9/16 of it: 0.32 gives 0.18.
    m_elements.push_back({ .m_edgeColour = colour,
                           .m_centreColour = colour,
                           .m_halfWidth = size * 9 / 16,
                           .m_halfHeight = size,
                           .m_place = place,
                           .m_right = 1,
                           .m_bottom = 1,
                           .m_alpha = { 0.4f, 1 } });
    return *this;
}

Layer& EffectData::AddLayer(const std::string& texture, ParticleLook look)
{
    return m_layers.emplace_back(texture, look);
}

Layer::LightData& EffectData::AddLight(std::uint32_t colour, float intensity, float range, PfxLightKind kind)
{
    m_lights.push_back(
        { { .m_kind = kind, .m_flags = PFX_LIGHT_OF_EFFECT }, { MakeLightKey(colour, intensity, range) } });
    // Lights sit in a vector, so this reference holds only until the next AddLight.
    return m_lights.back();
}

EffectData::Flare& EffectData::AddFlare(const std::string& texture)
{
    const PfxLensFlareDefinition record = { .m_flags = PFX_FLARE_ENABLED,
                                            .m_edgeBrightness = 0.6f,
                                            .m_centreBrightness = 1,
                                            .m_fadeInMilliseconds = 100,
                                            .m_fadeOutMilliseconds = 100 };
    return m_flares.emplace_back(Flare{ record, texture, {} });
}

// Every array of a definition is a chunk of its own, which the pack's load ties to the rest.
class EffectData::Writer
{
public:
    Writer(PackWriter& pack, const std::string& name)
        : m_pack(pack), m_owner("EFFECTDEF/" + name), m_values(pack.AddPart(m_owner, { .m_alignment = 128 }))
    {
    }

    void Write(DataBlock& data, const EffectData& effect)
    {
        PfxEffectDefinition& record = data[data.Add<PfxEffectDefinition>()] = effect.m_record;
        WriteLayers(data, record.m_layers, effect.m_layers);
        WriteLights(data, record.m_lights, effect.m_lights);
        WriteArray(data, record.m_lensFlares, effect.m_flares,
                   [this](DataBlock& flares, PfxLensFlareDefinition& out, const Flare& flare)
                   {
                       out = flare.m_record;
                       flares.Refer(out.m_pTexture, "TEX:" + flare.m_texture);
                       WriteCopy(flares, out.m_elements, flare.m_elements);
                   });
        m_values.m_data.Add<std::uint32_t>(); // a chunk cannot be empty
        data.Refer(record.m_pMaterialParams, m_values.m_name);
    }

private:
    // `field` lies in `data`; `fill` gets each record with the block that holds it.
    template<class Record, class Sources, class Fill>
    void WriteArray(DataBlock& data, PfxArray<Record>& field, const Sources& sources, Fill fill)
    {
        field.m_count = static_cast<std::uint32_t>(sources.size());
        if (sources.empty())
            return;
        const PackPart part = m_pack.AddPart(m_owner);
        data.Refer(field.m_pItems, part.m_name);
        // Adds all records before filling the first, so that they lie side by side. Nested arrays
        // go into parts of their own, so writing them does not grow this block while fill holds a
        // reference into it.
        const Place<Record> first = part.m_data.Add<Record>(sources.size());
        std::size_t index = 0;
        for (const auto& source : sources)
            fill(part.m_data, part.m_data[first + index++], source);
    }

    template<class Record>
    void WriteCopy(DataBlock& data, PfxArray<Record>& field, const std::vector<Record>& records)
    {
        WriteArray(data, field, records, [](DataBlock&, Record& out, const Record& record) { out = record; });
    }

    void WriteLights(DataBlock& data, PfxArray<PfxLightDefinition>& field,
                     const std::vector<Layer::LightData>& lights)
    {
        WriteArray(data, field, lights,
                   [this](DataBlock& block, PfxLightDefinition& out, const Layer::LightData& light)
                   {
                       // The copy must come before the keys are written, or it would overwrite the
                       // count and pointer just set for them.
                       out = light.m_record;
                       WriteCopy(block, out.m_keys, light.m_keys);
                   });
    }

    void WriteLayers(DataBlock& data, PfxArray<PfxLayerDefinition>& field, const std::list<Layer>& layers)
    {
        WriteArray(data, field, layers,
                   [this](DataBlock& block, PfxLayerDefinition& out, const Layer& layer)
                   { WriteLayer(block, out, layer); });
    }

    void WriteLayer(DataBlock& data, PfxLayerDefinition& out, const Layer& layer)
    {
        // Comes first because the rest of the method writes the material, references and arrays
        // over this copy.
        out = layer.m_record;
        WriteMaterial(m_pack, data, out.m_material, m_values.m_data, layer.m_material);
        // A picture ends at its edge, unless it runs along the particle.
        if (!out.IsChain() && !out.IsShape() && out.m_scrollSpeedU == 0 && out.m_scrollSpeedV == 0)
            std::ranges::fill(out.m_material.m_samplers[0].m_sampler.m_address, GFX_ADDRESS_CLAMP);
        if (!layer.m_mesh.empty())
            data.Refer(out.m_pMeshSet, "MSH:" + layer.m_mesh);
        if (!layer.m_animation.empty())
        {
            data.Refer(out.m_pAnimation, "ANM:" + layer.m_animation);
            data.Refer(out.m_pSkeleton, "SKL:" + layer.m_animation);
        }
        WriteCopy(data, out.m_paramKeys, layer.m_keys);
        WriteLights(data, out.m_lights, layer.m_lights);
        // Recurses by way of WriteArray, giving the children of each layer their own part, and
        // ends at layers without any.
        WriteLayers(data, out.m_children, layer.m_children);
    }

    PackWriter& m_pack;
    std::string m_owner;
    PackPart m_values; // of all materials
};

void EffectData::Write(PackWriter& pack, const std::string& name) const
{
    Writer writer(pack, name);
    writer.Write(pack.Add(RESTYPE_EFFECT_DEFINITION, name), *this);
}

void AddParticleShaders(PackWriter& pack)
{
    using namespace Shaders;
    using Code = std::span<const std::uint32_t>;
    // Each set has four named pairs of shaders. "MainBlend" takes the blended pixel shader, and
    // the other three share the plain one. Decal and warp pass one pixel shader for both, so their
    // four pairs are alike.
    const auto add = [&pack](const char* name, Code vertex, Code pixel, Code blendedPixel)
    {
        AddShaderSet(pack, name,
                     { { "Main", vertex, pixel },
                       { "MainLAB", vertex, pixel },
                       { "MainBlend", vertex, blendedPixel },
                       { "Unsupported", vertex, pixel } });
    };
    add("particle", ParticleVS, ParticlePS, ParticleBlendPS);
    add("particle_lit", LitParticleVS, LitParticlePS, LitParticleBlendPS);
    add("particle_decal", DecalVS, DecalPS, DecalPS);
    add("particle_warp", ParticleVS, WarpPS, WarpPS);
}
