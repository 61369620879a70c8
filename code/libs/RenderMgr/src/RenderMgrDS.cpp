/*
 * Prepares depth and colour for effects drawn after the scene. Init creates the shaders, samplers
 * and quad buffer that Render and DrawWithDepth share, and Term releases them, so Render belongs
 * between the two. Each Render brings the full depth down to the half-size targets, once into a
 * depth buffer and once into a texture, and resolves a multisampled scene together with its depth.
 */
#include "RenderMgr/shaders/compiled/Resolve.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"

namespace
{
GfxShader* s_colourPS;
GfxShader* s_colourAndDepthPS;
GfxShader* s_depthPS;
GfxShader* s_depthTexturePS;
GfxSamplerEntry s_colour;
GfxSamplerEntry s_depth;
GfxSamplerEntry s_fullDepth;
// Holds the vertices of the quads that DrawWithDepth draws.
GfxDB s_ring;

// Also into the target's depth buffer.
void DrawWithDepth(RenderTargetSlot target, const GfxShader* shader)
{
    // Depth is written only where it is tested.
    const GfxStateScope states({ { r_alphaBlendEnable, 0 },
                                 { r_alphaTestEnable, 0 },
                                 { r_depthTestEnable, 1 },
                                 { r_depthFunc, GFX_CMP_ALWAYS },
                                 { r_depthWriteEnable, 1 } });
    Gfx::BeginTarget(target);
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(shader);
    const GfxTexture& record = *RenderTargets::GetRecord(target);
    GfxUtils::DrawScreenQuadSimple(s_ring, 0, 0, static_cast<float>(record.m_width),
                                   static_cast<float>(record.m_height));
    Gfx::EndTarget(target);
    // The shaders were set directly above, so a remembered selection must not be taken as still in
    // force.
    Gfx::ForgetShaderSelection();
}
}

void RenderMgrDS::Init()
{
    s_colourPS = GfxShader::Create(Shaders::ResolveColourPS, GFX_SHADER_PIXEL);
    s_colourAndDepthPS = GfxShader::Create(Shaders::ResolvePS, GFX_SHADER_PIXEL);
    s_depthPS = GfxShader::Create(Shaders::ParticleDepthPS, GFX_SHADER_PIXEL);
    s_depthTexturePS = GfxShader::Create(Shaders::ParticleDepthTexturePS, GFX_SHADER_PIXEL);
    // Point filtering keeps single depth values apart. An average of a near and a far surface
    // would be a depth at which nothing lies. The textures themselves are set in Render.
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_colour, "g_MSAATex");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_depth, "g_MSAADepthTex");
    GfxPostProcess::InitSampler(GFX_FILTER_POINT, &s_fullDepth, "g_FullsizeDepthTex");
    s_ring.Init("RenderMgrDS", 5, 3, 4, 4);
}

void RenderMgrDS::Term()
{
    s_ring.Term();
    for (GfxShader* shader : { s_colourPS, s_colourAndDepthPS, s_depthPS, s_depthTexturePS })
        GfxShader::Destroy(shader);
}

// Render does not use this shader itself; it is lent to others and stays valid until Term.
const GfxShader* RenderMgrDS::GetColourShader()
{
    return s_colourPS;
}

// The three results are set in every case, multisampled or not, and point to the records of the
// targets, which the caller does not own.
void RenderMgrDS::Render(GfxTexture** sceneColour, GfxTexture** fullDepth, GfxTexture** halfDepth)
{
    *sceneColour = RenderTargets::GetRecord(RenderTargets::GetSceneSlot());
    *fullDepth = RenderTargets::GetRecord(RT_PERSP_DEPTH);
    *halfDepth = RenderTargets::GetRecord(RT_HALF_DEPTH);
    {
        const GfxPerfScope event("Particles Depth pass");
        // Must precede both passes below, which take the full depth as their source.
        GfxPostProcess::SetTexture(&s_fullDepth, *fullDepth);
        DrawWithDepth(RT_HALF_PARTICLES, s_depthPS);
        // The same depth again, now as a texture that shaders can read, beside the depth buffer
        // that tests particles.
        GfxPostProcess::DrawPass(s_depthTexturePS, RT_HALF_DEPTH);
    }
    if (RenderTargets::IsMultisampled())
    {
        // The effects that follow need the scene's depth beside its image.
        const GfxPerfScope event("Downsample pass");
        // Set anew each time, since the records are looked up for each call.
        GfxPostProcess::SetTexture(&s_colour, RenderTargets::GetRecord(RT_SCENE));
        GfxPostProcess::SetTexture(&s_depth, *fullDepth);
        DrawWithDepth(RT_SCENE_RESOLVED, s_colourAndDepthPS);
    }
}
