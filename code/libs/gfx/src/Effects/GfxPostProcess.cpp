/*
 * Shared tools for full-screen effects, and a separable Gaussian blur built on them. An effect
 * sets its textures and constants, then calls DrawPass, which draws one quad into a render target
 * and returns that target's record as input for the next pass. The passes share one vertex ring,
 * so GfxPostProcess::Init must come before the first of them. The blur runs two such passes, one
 * for each axis, through a scratch target.
 */
#include "gfx/GfxPostProcess.h"

#include "gfx/GfxScopes.h"
#include "gfx/GfxScreenState.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"
#include "gfx/RenderTargets.h"
#include "gfx/shaders/compiled/GaussianBlur.h"

#include <array>
#include <cmath>
#include <numeric>

// All effects of a frame draw about 20 quads, and the device may still read those of the frame before.
static GfxDB s_ring;
static std::int32_t s_pixelOffset;

GfxScreenState& Gfx::GetScreenState()
{
    // Built at the first call, so the state exists whichever module asks for it first.
    static GfxScreenState state;
    return state;
}

void GfxPostProcess::Init()
{
    s_ring.Init("GfxPostProcess", 5, GFX_PRIM_TRIANGLESTRIP, 4, 64);
    s_pixelOffset = Gfx::RegisterShaderConst("g_pixelOffset", GFX_PARAM_FLOAT, 4);
}

void GfxPostProcess::Term()
{
    s_ring.Term();
}

void GfxPostProcess::InitSampler(GfxFilter filter, GfxSamplerEntry* entry, const char* parameter)
{
    *entry = {};
    GfxTexture::InitSamplerEntry(entry);
    entry->m_param = Gfx::RegisterShaderConst(parameter, GFX_PARAM_TEXTURE, 1);
    // Clamping keeps a filter that reads past the border on the edge pixels, where wrapping would
    // bring in the opposite side of the screen.
    for (std::uint32_t& address : entry->m_sampler.m_address)
        address = GFX_ADDRESS_CLAMP;
    entry->m_sampler.m_minFilter = entry->m_sampler.m_magFilter = filter;
    entry->m_sampler.m_mipFilter = GFX_FILTER_NONE;
}

void GfxPostProcess::SetTexture(GfxSamplerEntry* entry, GfxTexture* texture)
{
    // The entry keeps this pointer after the pass, so it has to be set again for each new source.
    entry->m_pTexture = texture;
    Gfx::SetTexture(entry->m_param, entry);
}

void GfxPostProcess::SetPixelOffset(float width, float height)
{
    Gfx::SetConst(s_pixelOffset, Vec4{ 1 / width, 1 / height, width, height });
}

GfxTexture* GfxPostProcess::DrawPass(const GfxShader* pixelShader, std::int32_t target)
{
    GfxStateScope states({ { r_depthWriteEnable, 0 },
                           { r_depthTestEnable, 0 },
                           { r_alphaBlendEnable, 0 },
                           { r_alphaTestEnable, 0 } });
    Gfx::BeginTarget(target);
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(pixelShader);
    // Read after BeginTarget, because the quad has to cover the viewport of the new target and not
    // that of the one before.
    const GfxViewport& viewport = Gfx::GetContext().m_viewport;
    GfxUtils::DrawScreenQuadSimple(s_ring, 0, 0, viewport.m_width, viewport.m_height);
    Gfx::EndTarget(target);
    Gfx::ForgetShaderSelection();
    return RenderTargets::GetRecord(target);
}

void GfxPostProGaussianBlur::Init()
{
    m_pShader = GfxShader::Create(Shaders::GaussianBlurPS, GFX_SHADER_PIXEL);
    m_weights0 = Gfx::RegisterShaderConst("g_GaussianWeights0", GFX_PARAM_FLOAT, 4);
    m_weights1 = Gfx::RegisterShaderConst("g_GaussianWeights1", GFX_PARAM_FLOAT, 4);
    m_uvOffset = Gfx::RegisterShaderConst("g_GaussianUVOffset", GFX_PARAM_FLOAT, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &m_source, "t_gaussianSrc");
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &m_sourceLinear, "t_gaussianSrcLinear");
}

void GfxPostProGaussianBlur::Term()
{
    GfxShader::Destroy(m_pShader);
    m_pShader = nullptr;
}

// Render does not set the weights, so this has to be called before it. The falloff must be
// negative for the weights to shrink away from the centre: with -0.5 the curve falls from 1 at the
// centre to about 0.011 at t = 3, the last tap.
void GfxPostProGaussianBlur::SetWeights(float falloff)
{
    constexpr int TapCount = 12; // on each side
    constexpr float Step = 3.0f / TapCount;
    const auto evaluate = [falloff](float t) { return std::exp(falloff * t * t); };

    // The integral over each pixel, by two trapezoids.
    std::array<float, TapCount + 1> weights;
    for (int i = 0; i <= TapCount; ++i)
        weights[i] =
            (evaluate((i - 0.5f) * Step) + 2 * evaluate(i * Step) + evaluate((i + 0.5f) * Step)) * Step / 4;
    // The centre counts once and the other taps twice, for both sides, so the blur keeps the
    // overall brightness. With falloff 0 each weight is 0.25 and the sum 6.25: the centre gets
    // 0.04, each of the six pairs 0.08, and 0.04 + 2 * 6 * 0.08 = 1.
    const float sum = 2 * std::accumulate(weights.begin() + 1, weights.end(), 0.0f) + weights[0];
    const auto getPair = [&](int first) { return (weights[first] + weights[first + 1]) / sum; };
    Gfx::SetConst(m_weights0, Vec4{ weights[0] / sum, getPair(1), getPair(3), getPair(5) });
    Gfx::SetConst(m_weights1, Vec4{ getPair(7), getPair(9), getPair(11), 0 });
}

// Width and height are the step between taps in texture coordinates, not a size. One of them is 0,
// which keeps the pass to a single axis.
void GfxPostProGaussianBlur::DrawDirection(std::int32_t from, std::int32_t to, float width, float height)
{
    GfxPostProcess::SetTexture(&m_source, RenderTargets::GetRecord(from));
    GfxPostProcess::SetTexture(&m_sourceLinear, RenderTargets::GetRecord(from));
    Gfx::SetConst(m_uvOffset, Vec4{ width, height, 0, 0 });
    GfxPostProcess::DrawPass(m_pShader, to);
}

// Blurs target in place and overwrites scratch. Both steps come from the size of target, so
// scratch needs the same height for the second step to be one of its texels.
GfxTexture* GfxPostProGaussianBlur::Render(std::int32_t target, std::int32_t scratch)
{
    GfxTexture* const record = RenderTargets::GetRecord(target);
    DrawDirection(target, scratch, 1.0f / record->m_width, 0);
    DrawDirection(scratch, target, 0, 1.0f / record->m_height);
    return record;
}
