// Definitions at their load, and the values between their keys.
#include "Pfx/src/PfxLocal.h"

#include "AnimMgr/Skeleton.h"

#include <cmath>

namespace
{
// Rounds up to a multiple of 128: the negated address, masked, is the distance still to go.
// Address 144 gives 112 and so 256; an aligned one gives 0 and stays.
std::byte* AlignMaterial(std::byte* values)
{
    return values + (-reinterpret_cast<std::uintptr_t>(values) & 127);
}

// Walks depth first, a layer before its children, and returns where the next layer's material
// values begin, so the walk must follow the order in which they are stored. Without values or
// names the materials are skipped, but parents and keys are still prepared. Children keep a
// pointer to their parent, so layers must not move afterwards.
std::byte* FixUpLayer(PfxLayerDefinition& layer, PfxLayerDefinition* parent, std::byte* values,
                      const NameTable* names)
{
    layer.m_pParent = parent;
    if (values && names)
        values = AlignMaterial(layer.m_material.ResolveParams(values, *names, Pfx::g_pSystem->m_heap));
    for (PfxEmitterParams& key : layer.m_paramKeys.Get())
        Pfx::PrepareEmitterParams(&key);
    for (PfxLayerDefinition& child : layer.m_children.Get())
        values = FixUpLayer(child, &layer, values, names);
    // Rounds down to a multiple of four: 30 becomes 28, and anything below 4 becomes 0.
    if (layer.m_renderType == PFX_SPHERES)
        layer.m_divisions -= layer.m_divisions % 4;
    return values;
}

float Mix(float a, float b, float t)
{
    return a + (b - a) * t;
}

// The difference is taken in double because an unsigned one would wrap when b is smaller: from 10
// to 4 at 0.5 gives 7.
std::uint32_t Mix(std::uint32_t a, std::uint32_t b, float t)
{
    return static_cast<std::uint32_t>(std::llround(a + (static_cast<double>(b) - a) * t));
}

Vec3 Mix(const Vec3& a, const Vec3& b, float t)
{
    return a + (b - a) * t;
}

Vec4 Mix(const Vec4& a, const Vec4& b, float t)
{
    return { Mix(a.x, b.x, t), Mix(a.y, b.y, t), Mix(a.z, b.z, t), Mix(a.w, b.w, t) };
}

template<class T>
PfxRange<T> Mix(const PfxRange<T>& a, const PfxRange<T>& b, float t)
{
    return { Mix(a.m_min, b.m_min, t), Mix(a.m_max, b.m_max, t) };
}

template<class Record, class... Field>
void MixFields(Record* out, const Record& a, const Record& b, float t, Field Record::*... fields)
{
    ((out->*fields = Mix(a.*fields, b.*fields, t)), ...);
}

// Needs at least one key, as the subtraction is unsigned. The last key's own index is still
// within.
bool IsWithinKeys(float t, std::size_t keyCount)
{
    return t >= 0 && t <= static_cast<float>(keyCount - 1);
}
}

bool PfxLayerDefinition::IsAnimated() const
{
    // Both zero and all ones count as no address, which must be ruled out before the skeleton is
    // read.
    const auto isSet = [](std::uint32_t address) { return address != 0 && address != 0xFFFFFFFF; };
    return m_boneEmission && isSet(m_pAnimation.GetAddress()) && isSet(m_pSkeleton.GetAddress()) &&
           m_pSkeleton->m_boneCount > 0; // a damaged one has none left
}

void Pfx::FixUpEffectDefinition(PfxEffectDefinition* definition, const NameTable* names)
{
    definition->m_flags |= PFX_DEFINITION_ENABLED;
    // One run of values serves all layers, each taking up where the one before stopped.
    std::byte* values = definition->m_pMaterialParams;
    for (PfxLayerDefinition& layer : definition->m_layers.Get())
        values = FixUpLayer(layer, nullptr, values, names);
}

// Mixes channel by channel, so that no fraction of one spills into its neighbour.
std::uint32_t Pfx::LerpColour(std::uint32_t a, std::uint32_t b, float t)
{
    std::uint32_t colour = 0;
    for (const int channel : { BLUE, GREEN, RED, ALPHA })
        colour |= PutChannel(Mix(GetChannel(a, channel), GetChannel(b, channel), t), channel);
    return colour;
}

// Refills the fields derived from colours, drag and flags, so it must run again whenever those
// change.
void Pfx::PrepareEmitterParams(PfxEmitterParams* params)
{
    params->m_colourLow = params->m_colourWidth = 0;
    float* span = params->m_colourSpan;
    for (const int channel : { RED, GREEN, BLUE, ALPHA })
    {
        const float from = GetChannel(params->m_colour.m_min, channel);
        const float to = GetChannel(params->m_colour.m_max, channel);
        *span++ = to - from;
        // The span keeps its sign, while low and width describe the same range upwards: a channel
        // going from 200 to 50 has span -150, low 50 and width 150.
        params->m_colourLow |= PutChannel(std::min(from, to), channel);
        params->m_colourWidth |= PutChannel(std::abs(to - from), channel);
    }

    const float drag = params->m_velocityDrag;
    // Zero stands for a drag too small to divide by.
    params->m_invVelocityDrag = drag > 0.0005f ? 1 / drag : 0;
    params->m_invVelocityDrag2 = params->m_invVelocityDrag * params->m_invVelocityDrag;

    params->m_colourKeyCount = 0;
    // Packs the enabled keys to the front in their original order: if only the second is enabled,
    // it lands in slot 0 and the count is 1.
    for (int i = 0; i < PfxEmitterParams::MaxColourKeys; ++i)
        if (params->m_flags & PFX_PARAM_COLOUR_KEY << i)
        {
            params->m_colourKeys[params->m_colourKeyCount] = params->m_optionalColourKeys[i];
            params->m_colourKeyTimes[params->m_colourKeyCount++] = params->m_optionalColourKeyTimes[i];
        }
}

// The drags of spin and size stay those of the last key that was copied whole.
void Pfx::BlendParamKeys(PfxEmitterParams* out, const PfxEmitterParams& a, const PfxEmitterParams& b, float t)
{
    using P = PfxEmitterParams;
    MixFields(out, a, b, t, &P::m_pivot, &P::m_velocityDrag, &P::m_fadeInEnd, &P::m_fadeOutStart,
              &P::m_intensityFadeInEnd, &P::m_intensityFadeOutStart, &P::m_minViewFade, &P::m_minViewWidth,
              &P::m_wrapRadius, &P::m_lifetime, &P::m_fixedAngles, &P::m_rate, &P::m_inheritFactor,
              &P::m_position, &P::m_velocity, &P::m_acceleration, &P::m_angles, &P::m_spinVelocity,
              &P::m_spinAcceleration, &P::m_size, &P::m_sizeVelocity, &P::m_sizeAcceleration,
              &P::m_orbitAngles, &P::m_orbitVelocity, &P::m_orbitAcceleration, &P::m_pivotOffset,
              &P::m_pivotRotation, &P::m_tintWeight, &P::m_intensityBase, &P::m_intensityVelocity,
              &P::m_intensityAcceleration, &P::m_gravityScale, &P::m_globalPush, &P::m_globalForceScale);

    // These are not mixed but switch over whole, at exactly 0.5 already to b.
    const PfxEmitterParams& nearer = t >= 0.5f ? b : a;
    out->m_flags = nearer.m_flags;
    out->m_trailFadeCount = nearer.m_trailFadeCount;
    out->m_count = nearer.m_count;
    out->m_colourMode = nearer.m_colourMode;

    out->m_colour = { LerpColour(a.m_colour.m_min, b.m_colour.m_min, t),
                      LerpColour(a.m_colour.m_max, b.m_colour.m_max, t) };
    for (int i = 0; i < P::MaxColourKeys; ++i)
    {
        out->m_optionalColourKeys[i] = LerpColour(a.m_optionalColourKeys[i], b.m_optionalColourKeys[i], t);
        out->m_optionalColourKeyTimes[i] =
            Mix(a.m_optionalColourKeyTimes[i], b.m_optionalColourKeyTimes[i], t);
    }
    // Comes last, because it derives from the colours, drag and flags just written.
    PrepareEmitterParams(out);
}

void Pfx::BlendEmitterParams(PfxEmitter* emitter)
{
    const std::span<const PfxEmitterParams> keys = emitter->m_pLayer->m_paramKeys.Get();
    const float t = emitter->m_pEffect->m_blend;
    // An emitter that shares the layer's first key must not write to it. A blend outside the keys
    // leaves the last applied values in force.
    if (emitter->m_pParams == keys.data() || t == emitter->m_appliedBlend || !IsWithinKeys(t, keys.size()))
        return;
    const int key = static_cast<int>(t);
    // A blend of 1.25 mixes keys 1 and 2 at 0.25. On a whole number the key is copied with its
    // derived fields, so the key after the last is never read.
    if (const float fraction = t - key; fraction > 0)
        BlendParamKeys(emitter->m_pParams, keys[key], keys[key + 1], fraction);
    else
        *emitter->m_pParams = keys[key];
    emitter->m_appliedBlend = t;
}

// With fewer than two keys it returns without touching the output, which may then be null.
void Pfx::SampleLightKeys(const PfxLightDefinition& definition, float t, PfxLightParams* out)
{
    const std::span<const PfxLightParams> keys = definition.m_keys.Get();
    if (keys.size() < 2)
        return;
    // Outside the keys a light falls back to its first key, whereas an emitter keeps what it had.
    if (!IsWithinKeys(t, keys.size()))
        t = 0;
    const int key = static_cast<int>(t);
    const float fraction = t - key;
    if (fraction == 0)
    {
        *out = keys[key];
        return;
    }
    using P = PfxLightParams;
    out->m_colour = LerpColour(keys[key].m_colour, keys[key + 1].m_colour, fraction);
    MixFields(out, keys[key], keys[key + 1], fraction, &P::m_tintWeight, &P::m_intensity, &P::m_range,
              &P::m_stripLength, &P::m_innerAngle, &P::m_outerAngle);
}
