/*
 * Blends a separately drawn particle texture over whatever target is current, with the full-size
 * and half-size depth records at hand for the shader. Init makes the shader, a small vertex ring
 * and the samplers, which Draw then uses until Term. Draw begins no target itself, so the caller
 * must have the scene's target set.
 */
#include "gfx/GfxParticleComposite.h"

#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"
#include "gfx/RenderTargets.h"
#include "gfx/shaders/compiled/ParticleComposite.h"

static GfxShader* s_shader;
static GfxDB s_ring;
static std::int32_t s_pixelOffset;
static GfxSamplerEntry s_particles;
static GfxSamplerEntry s_fullDepth;
static GfxSamplerEntry s_smallDepth;

void GfxParticleComposite::Init()
{
    s_shader = GfxShader::Create(Shaders::ParticleCompositePS, GFX_SHADER_PIXEL);
    s_ring.Init("GfxParticleComposite", 5, GFX_PRIM_TRIANGLESTRIP, 4, 4);
    s_pixelOffset = Gfx::RegisterShaderConst("g_pixelOffset", GFX_PARAM_FLOAT, 4);
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_particles, "g_ParticleTex");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_fullDepth, "g_FullDepth");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_smallDepth, "g_SmallDepth");
}

void GfxParticleComposite::Term()
{
    GfxShader::Destroy(s_shader);
    s_ring.Term();
}

// Each pixel becomes particles + scene * alpha. Black with alpha 1 leaves the scene as it was, and
// alpha 0 replaces it by the particle colour.
void GfxParticleComposite::Draw(float width, float height, GfxTexture* particles)
{
    // The particles' alpha tells how much of the scene they leave.
    GfxStateScope states({ { r_depthTestEnable, 0 },
                           { r_depthWriteEnable, 0 },
                           { r_alphaBlendEnable, 1 },
                           { r_blendOpColor, GFX_BLENDOP_ADD },
                           { r_blendSrcColor, GFX_BLEND_ONE },
                           { r_blendDstColor, GFX_BLEND_SRCALPHA } });
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(s_shader);
    // The last two values are half the size given: 1280 by 720 sends 1/1280, 1/720, 640 and 360.
    // GfxPostProcess::SetPixelOffset fills the same constant with the full size there, so it has
    // to be set anew here.
    Gfx::SetConst(s_pixelOffset, Vec4{ 1 / width, 1 / height, width / 2, height / 2 });
    GfxPostProcess::SetTexture(&s_particles, particles);
    GfxPostProcess::SetTexture(&s_fullDepth, RenderTargets::GetRecord(RT_PERSP_DEPTH));
    GfxPostProcess::SetTexture(&s_smallDepth, RenderTargets::GetRecord(RT_HALF_DEPTH));
    GfxUtils::DrawScreenQuadSimple(s_ring, 0, 0, width, height);
    Gfx::ForgetShaderSelection();
}
