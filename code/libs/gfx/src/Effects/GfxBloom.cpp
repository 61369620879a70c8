/*
 * Makes the bright parts of an image glow. Render shrinks the image, keeps what is bright, and
 * blurs it at three levels, each made from the blurred one before; a last pass combines the three
 * with the untouched input. Init has to come first, as it stores the target slots and registers
 * the constants and samplers that Render fills.
 */
#include "gfx/GfxBloom.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScreenState.h"
#include "gfx/GfxShader.h"
#include "gfx/RenderTargets.h"
#include "gfx/shaders/compiled/Bloom.h"

#include <algorithm>

namespace
{
constexpr int LevelCount = 3;

std::int32_t s_resultTargets[LevelCount];
// Each level owns one slot of either array, because a pass cannot read the texture it draws into.
std::int32_t s_workTargets[LevelCount];

GfxShader* s_downsampleShader;
GfxShader* s_brightPassShader;
GfxShader* s_compositeShader;
GfxPostProGaussianBlur s_blur;

std::int32_t s_bloomParams;
std::int32_t s_mipTint;
std::int32_t s_tintBrightness;
GfxSamplerEntry s_downsampleSource;
GfxSamplerEntry s_bloomSource;
GfxSamplerEntry s_fullscreen;
GfxSamplerEntry s_mips[LevelCount];

GfxTexture* Downsample(GfxTexture* source, std::int32_t target)
{
    GfxPostProcess::SetTexture(&s_downsampleSource, source);
    // Taken from the source, whose size changes from level to level, so it has to be set before
    // each of these passes.
    GfxPostProcess::SetPixelOffset(source->m_width, source->m_height);
    return GfxPostProcess::DrawPass(s_downsampleShader, target);
}
}

void GfxBloom::Init(const std::int32_t resultTargets[3], const std::int32_t workTargets[3])
{
    std::copy_n(resultTargets, LevelCount, s_resultTargets);
    std::copy_n(workTargets, LevelCount, s_workTargets);
    s_downsampleShader = GfxShader::Create(Shaders::DownsamplePS, GFX_SHADER_PIXEL);
    s_brightPassShader = GfxShader::Create(Shaders::BrightPassPS, GFX_SHADER_PIXEL);
    s_compositeShader = GfxShader::Create(Shaders::BloomCompositePS, GFX_SHADER_PIXEL);
    s_blur.Init();
    s_bloomParams = Gfx::RegisterShaderConst("g_bloomParams", GFX_PARAM_FLOAT, 4);
    s_mipTint = Gfx::RegisterShaderConst("g_bloomMipTint", GFX_PARAM_FLOAT, 4 * LevelCount);
    s_tintBrightness = Gfx::RegisterShaderConst("g_tintBrightness", GFX_PARAM_FLOAT, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_downsampleSource, "t_downsampleSrc");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_bloomSource, "t_bloomSrc");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_fullscreen, "t_fullscreen");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_mips[0], "t_mip1");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_mips[1], "t_mip2");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_mips[2], "t_mip3");
}

void GfxBloom::Term()
{
    s_blur.Term();
    for (GfxShader* shader : { s_downsampleShader, s_brightPassShader, s_compositeShader })
        GfxShader::Destroy(shader);
}

GfxTexture* GfxBloom::Render(const GfxBloomSettings& settings, float brightness, GfxTexture* input,
                             std::int32_t output)
{
    // With bloom off nothing is drawn into the output, and the brightness constant keeps its
    // former value.
    if (!settings.m_enabled)
        return input;
    Gfx::SetConst(s_bloomParams, Vec4{ settings.m_threshold, settings.m_power, settings.m_scale, 0 });
    Gfx::SetConst(s_tintBrightness, Vec4{ 0, 0, 0, brightness });
    Vec4 tints[LevelCount];
    for (int i = 0; i < LevelCount; ++i)
    {
        // The level's factor scales all three tint components, so a factor of 0 sends black for
        // that level.
        const auto getComponent = [&](int component)
        { return settings.m_mipFactors[i] * Gfx::ByteToUnit(settings.m_tint[component]); };
        tints[i] = { getComponent(0), getComponent(1), getComponent(2), 0 };
    }
    Gfx::SetConst(s_mipTint, tints);
    s_blur.SetWeights(-0.5f);

    // The first level keeps only what is bright; each is then blurred and made smaller for the next.
    GfxTexture* level = Downsample(input, s_workTargets[0]);
    GfxPostProcess::SetTexture(&s_bloomSource, level);
    // Reads the work slot and writes the result slot. After that the work slot is free for the
    // blur.
    GfxPostProcess::DrawPass(s_brightPassShader, s_resultTargets[0]);
    level = s_blur.Render(s_resultTargets[0], s_workTargets[0]);
    GfxPostProcess::SetTexture(&s_mips[0], level);
    for (int i = 1; i < LevelCount; ++i)
    {
        // The slots swap roles here: without a bright pass the shrunken image lies in the work
        // slot. The textures set in s_mips are read only by the composite, so a later level must
        // not draw over an earlier one's result.
        Downsample(level, s_workTargets[i]);
        level = s_blur.Render(s_workTargets[i], s_resultTargets[i]);
        GfxPostProcess::SetTexture(&s_mips[i], level);
    }

    // The input is read once more here, so it must not be the texture of the output slot.
    GfxPostProcess::SetTexture(&s_fullscreen, input);
    return GfxPostProcess::DrawPass(s_compositeShader, output);
}

// Only stores the value. Render uses the brightness it is passed, so the caller has to bring the
// two together.
void GfxBloom::SetBrightness(float offset)
{
    Gfx::GetScreenState().m_brightness = offset;
}
