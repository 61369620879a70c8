/*
 * Grades the image through up to two colour tables and applies the brightness in the same pass.
 * The tables sit in slots of the shared screen state, which AddLUT, SetWeight and the others
 * change; Render works from the state it is passed, where ChooseTables picks two tables, their
 * share and their strength. The state also holds a screen blur that fades over time:
 * SetBlendTarget starts a fade and GetScreenBlur evaluates it.
 */
#include "gfx/GfxLUT.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScreenState.h"
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/LUT.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace
{
constexpr int ShownSlots = 4;

GfxShader* s_shader;
std::int32_t s_params;
std::int32_t s_params2;
GfxSamplerEntry s_fullscreen;
GfxSamplerEntry s_tables[2];

// The two tables that the shader blends between.
struct Blend
{
    GfxTexture* m_pTables[2] = {};
    float m_share = 0; // of the second one
    float m_strength = 0;
};

// Takes the first two of the shown slots that have a texture and a positive weight; later ones are
// ignored, however heavy.
Blend ChooseTables(const GfxLUTSettings& settings, const GfxLUTState& state)
{
    struct Look
    {
        GfxTexture* m_pTexture;
        float m_weight;
        bool m_override;
    };
    Look looks[2] = {};
    int count = 0;
    for (int i = 0; i < ShownSlots && count < 2; ++i)
    {
        const GfxLUTSlot& slot = state.m_slots[i];
        // The active slot follows the settings, so its own weight has no effect here.
        const float weight = i == state.m_activeSlot ? settings.m_strength : slot.m_weight;
        if (slot.m_pTexture && weight > 0)
            looks[count++] = { slot.m_pTexture, weight, slot.m_override };
    }
    // Nothing weighs: the first texture of any slot, also beyond the shown ones, is bound twice
    // with strength 0. Both are null when all slots are empty.
    if (count == 0)
    {
        const auto slot = std::find_if(state.m_slots.begin(), state.m_slots.end(),
                                       [](const GfxLUTSlot& slot) { return slot.m_pTexture != nullptr; });
        GfxTexture* const texture = slot == state.m_slots.end() ? nullptr : slot->m_pTexture;
        return { { texture, texture } };
    }
    if (count == 1)
        return { { looks[0].m_pTexture, looks[0].m_pTexture }, 0, looks[0].m_weight };

    // Both weights are above 0, so the sum is too. Weights 0.2 and 0.6 give a share of 0.75 and a
    // strength of 0.5.
    float share = looks[1].m_weight / (looks[0].m_weight + looks[1].m_weight);
    // An override goes second and covers the other by its own weight: 1 with an override of 0.25
    // gives a share of 0.25, not 0.2.
    if (looks[0].m_override != looks[1].m_override)
    {
        if (looks[0].m_override)
            std::swap(looks[0], looks[1]);
        share = looks[1].m_weight;
    }
    return { { looks[0].m_pTexture, looks[1].m_pTexture },
             share,
             std::lerp(looks[0].m_weight, looks[1].m_weight, share) };
}

GfxLUTState& GetState()
{
    return Gfx::GetScreenState().m_lut;
}
}

float GfxLUTState::GetScreenBlur(float now) const
{
    const float passed = now - m_screenBlurStart;
    // Also catches a duration of 0 before the division. A time before the start gives the old
    // value, through the max below.
    if (passed >= m_screenBlurDuration)
        return m_screenBlurTarget;
    return std::lerp(m_screenBlurFrom, m_screenBlurTarget, std::max(passed / m_screenBlurDuration, 0.0f));
}

void GfxLUT::Init()
{
    s_shader = GfxShader::Create(Shaders::LUTPS, GFX_SHADER_PIXEL);
    s_params = Gfx::RegisterShaderConst("g_LUTParams", GFX_PARAM_FLOAT, 4);
    s_params2 = Gfx::RegisterShaderConst("g_LUTParams2", GFX_PARAM_FLOAT, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_fullscreen, "t_fullscreen");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_tables[0], "g_t_LUT0");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_tables[1], "g_t_LUT1");
}

void GfxLUT::Term()
{
    GfxShader::Destroy(s_shader);
}

// Brightness alone needs the pass too; Render then leaves the tables null and the strength 0.
bool GfxLUT::IsVisible(const GfxLUTSettings& settings, float brightness)
{
    return settings.m_enabled || brightness != 0;
}

GfxTexture* GfxLUT::Render(const GfxLUTSettings& settings, const GfxLUTState& state, float now,
                           float brightness, GfxTexture* input, std::int32_t output)
{
    if (!IsVisible(settings, brightness))
        return input;
    Blend blend;
    float greyness = 0;
    float menuLook = 0;
    if (settings.m_enabled)
    {
        blend = ChooseTables(settings, state);
        // Moves from the low health value towards 2: 0.5 with a blend of 0.5 gives 1.25.
        greyness = std::lerp(settings.m_lowHealth, 2.0f, settings.m_blend);
        menuLook = state.GetScreenBlur(now);
    }
    Gfx::SetConst(s_params, Vec4{ 0, greyness, blend.m_share, blend.m_strength });
    Gfx::SetConst(s_params2, Vec4{ menuLook, 1.7f, -0.1f, brightness });
    for (int i = 0; i < 2; ++i)
        GfxPostProcess::SetTexture(&s_tables[i], blend.m_pTables[i]);
    GfxPostProcess::SetTexture(&s_fullscreen, input);
    GfxPostProcess::SetPixelOffset(input->m_width, input->m_height);
    return GfxPostProcess::DrawPass(s_shader, output);
}

int GfxLUT::AddLUT(bool isOverride, GfxTexture* texture, float value, bool base)
{
    // The base table always takes slot 0 and replaces what is there. Others take the first free
    // slot from 1 on, or get -1 when all are taken.
    auto& slots = GetState().m_slots;
    const auto slot = base ? slots.begin()
                           : std::find_if(slots.begin() + 1, slots.end(),
                                          [](const GfxLUTSlot& slot) { return !slot.m_pTexture; });
    if (slot == slots.end())
        return -1;
    *slot = { texture, 0, value, isOverride };
    return static_cast<int>(slot - slots.begin());
}

void GfxLUT::SetWeight(int slot, float weight)
{
    // The slot is used as an index unchecked, so the -1 of a failed AddLUT must not come here.
    GetState().m_slots[slot].m_weight = weight;
}

void GfxLUT::RemoveLUT(int slot)
{
    // An empty texture is what marks a slot as free for AddLUT.
    GetState().m_slots[slot] = {};
}

void GfxLUT::SetBaseLUTFromParam(GfxTexture* texture)
{
    // Only the first texture counts: once a slot is active, later calls change nothing until
    // ClearActiveLUT.
    if (texture && GetState().m_activeSlot == -1)
        GetState().m_activeSlot = AddLUT(false, texture, 1, true);
}

int GfxLUT::ClearActiveLUT()
{
    const int slot = std::exchange(GetState().m_activeSlot, -1);
    if (slot != -1)
        RemoveLUT(slot);
    return slot;
}

void GfxLUT::SetBlendTarget(float target, float time)
{
    GfxLUTState& state = GetState();
    // Clamped before the comparison, so that asking for 1.5 again and again does not restart the
    // fade to 1.
    target = std::clamp(target, 0.0f, 1.0f);
    if (target == state.m_screenBlurTarget)
        return;
    // Must come before the new target and start are stored, since it evaluates the old fade; a
    // fade cut short goes on without a jump.
    state.m_screenBlurFrom = state.GetScreenBlur(time);
    state.m_screenBlurTarget = target;
    state.m_screenBlurStart = time;
    // The speed is constant: from 0.2 to 1 takes 0.4.
    state.m_screenBlurDuration = std::abs(target - state.m_screenBlurFrom) * 0.5f;
}
