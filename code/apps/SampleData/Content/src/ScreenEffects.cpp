#include "SampleData/Content/src/ScreenEffects.h"

#include "SampleData/Content/Effects.h"
#include "SampleData/Content/src/EffectLayers.h"

#include <cmath>
#include <string>

namespace
{
constexpr float Lasting = 4000; // seconds: about the most that a particle can live

// Sizes at one metre from the eye.
constexpr float TightReticule = 0.055f;
constexpr float WideReticule = 0.4f;
constexpr float FullReload = 0.16f;
constexpr float Dot = 0.012f;

float GetArcs(float x, float y, float halfWidth)
{
    const float ring = SmoothRamp(std::abs(std::hypot(x, y) - 0.77f), halfWidth + 0.03f, halfWidth - 0.03f);
    return ring * SmoothRamp(std::min(std::abs(x), std::abs(y)), 0.25f - halfWidth, 0.35f - halfWidth);
}

float GetDisc(float x, float y, float radius)
{
    return SmoothRamp(std::hypot(x, y), radius + 0.1f, radius - 0.1f);
}

// An arc with a spike that points outwards.
float GetPointer(float x, float y)
{
    constexpr float Inner = 0.66f;
    const float radius = std::hypot(x, y);
    const float angle = std::abs(std::atan2(x, -y));
    const float outer = Inner + 0.11f * SmoothRamp(angle, 0.7f, 0.1f) + std::max(0.2f - 1.1f * angle, 0.0f);
    return SmoothRamp(radius, Inner - 0.02f, Inner) * SmoothRamp(radius, outer + 0.02f, outer) *
           SmoothRamp(angle, 0.65f, 0.5f);
}

// The screen shows the whole width of it, and a little over half its height.
float GetBorder(float x, float y)
{
    return SmoothRamp(std::hypot(x, 1.6f * y), 0.5f, 1.25f);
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

// A particle takes the effect's blend at its birth, so a mark that grows with it is born anew all the time.
// The copies that lie over each other also make up for the low alpha at which the game shows a reticule.
void AddGrowingMark(EffectData& effect, const std::string& texture, int copies, float size, float fullSize,
                    std::uint32_t colour = 0xFFFFFFFF)
{
    constexpr float Life = 0.05f;
    EffectData::Layer& mark = effect.AddLayer(texture, ParticleLook::Plain).OverScene().Tinted();
    mark.Rate(copies / Life).Life(Life).Colour(colour).Bright(1).Size(size);
    mark.AddKey().Size(fullSize);
}

// The dark rim sets it off from bright ground.
void AddReticuleEffect(PackWriter& pack, const char* name, const std::string& shape, float size,
                       float fullSize)
{
    EffectData effect;
    AddGrowingMark(effect, shape, 5, size, fullSize);
    AddGrowingMark(effect, shape + "_rim", 4, size, fullSize, 0xFF000000);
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
    AddShape(pack, "fx_arcs", 64, [](float x, float y) { return GetArcs(x, y, 0.09f); });
    AddShape(pack, "fx_arcs_rim", 64, [](float x, float y) { return GetArcs(x, y, 0.18f); });
    AddShape(pack, "fx_dot", 32, [](float x, float y) { return GetDisc(x, y, 0.5f); });
    AddShape(pack, "fx_dot_rim", 32, [](float x, float y) { return GetDisc(x, y, 0.85f); });
    AddReticuleEffect(pack, "reticule", "fx_arcs", TightReticule, WideReticule);
    AddReticuleEffect(pack, "reticule_dot", "fx_dot", Dot, Dot);
    EffectData reload; // shown at a twenty-fifth of its alpha
    AddGrowingMark(reload, "fx_ring", 20, TightReticule, FullReload);
    reload.Write(pack, "reticule_reload");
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
    DefineEffect(level, "FX_Reticule_Lockon", "lock_on", false, 0xFFFFD060).Set("DefaultState", "On");
}

void AddDamageEffects(PackWriter& pack, LevelData& level)
{
    AddEffects(pack);
    AddShape(pack, "fx_border", 64, GetBorder);
    AddShape(pack, "fx_pointer", 256, GetPointer);

    // The game holds it where the view is between 39 and 44.4 m wide.
    EffectData border;
    AddMark(border, "fx_border", 45).Colour(0xFFFF0808);
    border.Write(pack, "hurt_border");
    DefineEffect(level, "VFX_PlayerDamage_Vignette", "hurt_border").Set("Creation", "Immediate");

    // Its blend takes it once round: from the left over the top.
    EffectData pointer;
    EffectData::Layer& arc =
        AddMark(pointer, "fx_pointer", 12).Life(1.4f).Fade(0, 0.6f).Colour(0xFFFF1808).Bright(0.7f);
    TurnTo(arc, Pi / 2);
    TurnTo(arc.AddKey(), Pi / 2 - 2 * Pi);
    pointer.Write(pack, "hurt_pointer");
    DefineEffect(level, "VFX_PlayerDamage_Indicator", "hurt_pointer", true);
}
