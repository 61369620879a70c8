/*
 * Draws a full-screen motion blur pass from the scene's colour and depth. Render hands the shader
 * the inverse of the current view-projection matrix together with the matrix kept from the call
 * before. Init has to run first, since it makes the shader, constants and samplers that Render
 * uses.
 */
#include "gfx/GfxMotionBlur.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/MotionBlur.h"

#include <utility>

static GfxShader* s_shader;
static std::int32_t s_inverseViewProjection;
static std::int32_t s_previousViewProjection;
static std::int32_t s_params;
static GfxSamplerEntry s_fullscreen;
static GfxSamplerEntry s_fullscreenDepth;
static Matrix44 s_viewProjection = MatrixIdentity; // of the last frame

void GfxMotionBlur::Init()
{
    s_shader = GfxShader::Create(Shaders::MotionBlurPS, GFX_SHADER_PIXEL);
    s_inverseViewProjection = Gfx::RegisterShaderConst("g_InverseViewProjMtx", GFX_PARAM_FLOAT, 16);
    s_previousViewProjection = Gfx::RegisterShaderConst("g_PreviousViewProjMtx", GFX_PARAM_FLOAT, 16);
    s_params = Gfx::RegisterShaderConst("g_MotionBlurParams", GFX_PARAM_FLOAT, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_fullscreen, "t_fullscreen");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_fullscreenDepth, "t_fullscreenDepth");
}

void GfxMotionBlur::Term()
{
    GfxShader::Destroy(s_shader);
}

GfxTexture* GfxMotionBlur::Render(const GfxMotionBlurState& state, GfxTexture* input, GfxTexture* depth,
                                  std::int32_t output)
{
    const GfxContext& context = Gfx::GetContext();
    const Matrix44 viewProjection = context.m_view * context.m_projection;
    // Exchanged before the early return, so the history moves on even while the effect is off.
    // Otherwise the first frame after enabling it would be compared with a camera from long ago.
    const Matrix44 previous = std::exchange(s_viewProjection, viewProjection);
    Matrix44 inverse;
    // A matrix without an inverse is treated like a disabled effect: the caller gets its input
    // back and nothing is drawn to output.
    if (!state.m_enabled || !MatrixInverse(&inverse, viewProjection))
        return input;
    Gfx::SetConst(s_inverseViewProjection, &inverse);
    Gfx::SetConst(s_previousViewProjection, &previous);
    Gfx::SetConst(s_params, Vec4{ state.m_strength, 0, 0, 0 });
    GfxPostProcess::SetTexture(&s_fullscreen, input);
    GfxPostProcess::SetTexture(&s_fullscreenDepth, depth);
    return GfxPostProcess::DrawPass(s_shader, output);
}
