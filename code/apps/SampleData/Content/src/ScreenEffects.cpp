#include "SampleData/Content/src/ScreenEffects.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/EffectLayers.h"

#include <cmath>
#include <numbers>

namespace
{
constexpr float Pi = std::numbers::pi_v<float>;
constexpr float Lasting = 4000; // seconds: about the most that a particle can live

// Sizes at one metre from the eye.
constexpr float TightReticule = 0.055f;
constexpr float WideReticule = 0.16f;

float GetArcs(float x, float y)
{
    const float ring = Ramp(0.13f, 0.07f, std::abs(std::hypot(x, y) - 0.8f));
    return ring * Ramp(0.15f, 0.25f, std::min(std::abs(x), std::abs(y)));
}

float GetPointer(float x, float y)
{
    return Ramp(0.09f, 0, std::abs(std::hypot(x, y) - 0.85f)) * Ramp(-0.65f, -0.85f, y);
}

// The screen shows the whole width of it, and a little over half its height.
float GetBorder(float x, float y)
{
    return Ramp(0.5f, 1.25f, std::hypot(x, 1.6f * y));
}

EffectData::Layer& AddMark(EffectData& effect, const char* texture, float size)
{
    return effect.AddLayer(texture, ParticleLook::Plain)
        .OverScene()
        .Burst(1)
        .Life(Lasting)
        .Size(size)
        .Tinted();
}

// It grows with the effect's blend.
void AddReticuleEffect(PackWriter& pack, const char* name, const char* texture, float size, float fullSize)
{
    EffectData effect;
    AddMark(effect, texture, size).Bright(1).AddKey().Size(fullSize);
    effect.Write(pack, name);
}

void TurnTo(EffectData::Layer& layer, float angle)
{
    layer.Key().m_flags |= PFX_PARAM_SPIN_ONE_AXIS;
    layer.Key().m_angles.m_min = layer.Key().m_angles.m_max = { angle, angle, angle, 0 };
}
}

void AddReticules(PackWriter& pack, LevelData& level)
{
    AddEffects(pack);
    AddShape(pack, "fx_arcs", 64, GetArcs);
    AddReticuleEffect(pack, "reticule", "fx_arcs", TightReticule, WideReticule);
    AddReticuleEffect(pack, "reticule_dot", "fx_spark", 0.014f, 0.014f);
    AddReticuleEffect(pack, "reticule_reload", "fx_ring", TightReticule, WideReticule);
    EffectData lockOn;
    AddMark(lockOn, "fx_arcs", 0.5f).Spin(2);
    lockOn.Write(pack, "lock_on");

    const auto add = [&](const std::string& state, const char* effect)
    { DefineEffect(level, "FX_Reticule_" + state, effect).Set("Creation", "Immediate"); };
    for (const char* spell : { "Torpex", "Ignivex", "Disarmis", "Burstio", "Saxifex", "Tardivia" })
        add(spell, "reticule");
    add("Reload", "reticule_reload");
    add("Dot", "reticule_dot");
    add("Forced_Walk", "reticule_dot");
    DefineEffect(level, "FX_Reticule_Lockon", "lock_on", false, 0x90FFD060).Set("DefaultState", "On");
}

void AddDamageEffects(PackWriter& pack, LevelData& level)
{
    AddEffects(pack);
    AddShape(pack, "fx_border", 64, GetBorder);
    AddShape(pack, "fx_pointer", 64, GetPointer);

    // The game holds it where the view is between 39 and 44.4 m wide.
    EffectData border;
    AddMark(border, "fx_border", 45).Colour(0xFFFF0808);
    border.Write(pack, "hurt_border");
    DefineEffect(level, "VFX_PlayerDamage_Vignette", "hurt_border").Set("Creation", "Immediate");

    // Its blend takes it once round: from the left over the top.
    EffectData pointer;
    EffectData::Layer& arc = AddMark(pointer, "fx_pointer", 9).Life(1.2f).Fade(0, 0.4f).Colour(0xE0FF2010);
    TurnTo(arc, Pi / 2);
    TurnTo(arc.AddKey(), Pi / 2 - 2 * Pi);
    pointer.Write(pack, "hurt_pointer");
    DefineEffect(level, "VFX_PlayerDamage_Indicator", "hurt_pointer", true);
}
