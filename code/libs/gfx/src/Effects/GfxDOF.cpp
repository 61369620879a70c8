/*
 * Blurs the image by distance, and as a whole by a screen blur, in one pass that reads colour and
 * depth. Init registers what Render fills; Render gives the input back when there is nothing to
 * blur.
 */
#include "gfx/GfxDOF.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/DOF.h"

static GfxShader* s_shader;
static std::int32_t s_perspParams;
static std::int32_t s_blurParams;
static std::int32_t s_lutParams2;
static GfxSamplerEntry s_fullscreen;
// Point filtering, set in Init, keeps depths unmixed: a mean across an edge would belong to
// neither surface.
static GfxSamplerEntry s_fullscreenDepth;

void GfxDOF::Init()
{
    s_shader = GfxShader::Create(Shaders::DOFPS, GFX_SHADER_PIXEL);
    s_perspParams = Gfx::RegisterShaderConst("g_perspParams", GFX_PARAM_FLOAT, 4);
    s_blurParams = Gfx::RegisterShaderConst("g_DOFBlurParams", GFX_PARAM_FLOAT, 4);
    s_lutParams2 = Gfx::RegisterShaderConst("g_LUTParams2", GFX_PARAM_FLOAT, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_fullscreen, "t_fullscreen");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_fullscreenDepth, "t_fullscreenDepth");
}

void GfxDOF::Term()
{
    GfxShader::Destroy(s_shader);
}

// Either blur is enough: amount 0 with a screen blur of 0.3 still draws. When disabled, the screen
// blur does not count either.
bool GfxDOF::IsVisible(const GfxDOFSettings& settings, float screenBlur)
{
    return settings.m_enabled && (settings.m_amount != 0 || screenBlur != 0);
}

GfxTexture* GfxDOF::Render(const GfxDOFSettings& settings, float screenBlur, GfxTexture* input,
                           GfxTexture* depth, std::int32_t output)
{
    if (!IsVisible(settings, screenBlur))
        return input;
    // This is the projection set at the time of the call, so it must still be the one that the
    // depth was drawn with.
    const Matrix44& projection = Gfx::GetContext().m_projection;
    Gfx::SetConst(s_perspParams, Vec4{ projection.m[2][2], projection.m[3][2], 0, 0 });
    Gfx::SetConst(s_blurParams, Vec4{ settings.m_amount, settings.m_focalDistance, settings.m_blurMinDistance,
                                      settings.m_blurMaxDistance });
    // Colour grading, which comes later and may be off, has the other components.
    Gfx::SetConst(s_lutParams2, Vec4{ screenBlur, 0, 0, 0 });
    GfxPostProcess::SetPixelOffset(input->m_width, input->m_height);
    GfxPostProcess::SetTexture(&s_fullscreen, input);
    GfxPostProcess::SetTexture(&s_fullscreenDepth, depth);
    return GfxPostProcess::DrawPass(s_shader, output);
}
