/*
 * Sets the projection and texel-size constants for the other passes, and draws a full-screen
 * overlay and simple debug shapes. Init must run first, since it registers the shader constants
 * and prepares the buffer that the overlay quad is drawn from. SetOverlay only stores the texture
 * pointer, which DrawOverlay reads later.
 */
#include "RenderMgr/src/RenderMgrLocal.h"
#include "gfx/GfxShader.h"

#include <cmath>

namespace
{
GfxDB s_ring;
GfxSamplerEntry s_overlay;
std::int32_t s_texture;
std::int32_t s_texelSize;
}

void RenderMgrUtils::Init()
{
    s_ring.Init("RenderMgrUtils", 5, GFX_PRIM_TRIANGLESTRIP, 4, 16);
    s_overlay = {};
    GfxTexture::InitSamplerEntry(&s_overlay);
    s_texture = Gfx::RegisterShaderConst("g_Tex", GFX_PARAM_TEXTURE, 1);
    s_texelSize = Gfx::RegisterShaderConst("g_texelSizeUV", GFX_PARAM_FLOAT, 2);
}

void RenderMgrUtils::Term()
{
    s_ring.Term();
}

void RenderMgrUtils::SetPerspective(float fieldOfView, float aspect, float nearPlane, float farPlane)
{
    Matrix44 projection;
    MatrixPerspective(&projection, fieldOfView, aspect, nearPlane, farPlane);
    Gfx::SetProjectionMatrix(projection);
}

void RenderMgrUtils::SetTexelSize(RenderTargetSlot target)
{
    GfxRect rect;
    bool valid;
    if (!RenderTargets::GetRect(target, 15, &rect, &valid))
        return;
    // Both sums include the rectangle's offset: at x 0, a width of 1281 gives 1 / 1280.
    const float size[2] = { 1 / (rect.x + rect.width - 1), 1 / (rect.y + rect.height - 1) };
    Gfx::SetConst(s_texelSize, size);
}

void RenderMgrUtils::SetOverlay(GfxTexture* texture)
{
    s_overlay.m_pTexture = texture;
}

void RenderMgrUtils::DrawOverlay(float width, float height)
{
    // A null texture means that there is no overlay to draw.
    if (!s_overlay.m_pTexture)
        return;
    // These three states are put back after the quad, because callers rely on them: the main pass,
    // for one, has depth writes turned off by then.
    const std::uint32_t alphaBlend = Gfx::GetState(r_alphaBlendEnable);
    const std::uint32_t depthTest = Gfx::GetState(r_depthTestEnable);
    const std::uint32_t depthWrite = Gfx::GetState(r_depthWriteEnable);
    Gfx::SetState(1, r_alphaBlendEnable);
    Gfx::SetState(0, r_depthTestEnable);
    Gfx::SetState(0, r_depthWriteEnable);
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexPS);
    Gfx::SetTexture(s_texture, &s_overlay);
    GfxUtils::DrawScreenQuadSimple(s_ring, 0, 0, width, height);
    Gfx::SetState(alphaBlend, r_alphaBlendEnable);
    Gfx::SetState(depthTest, r_depthTestEnable);
    Gfx::SetState(depthWrite, r_depthWriteEnable);
    Gfx::ForgetShaderSelection();
}

void RenderMgrUtils::DrawDebugGrid(GfxUtils& set, const Vec3& centre)
{
    constexpr float Size = 40;
    constexpr std::uint32_t LineColour = 0xFF808080;
    // Whole numbers keep the lines fixed in the world while the centre moves: x 12.7 gives a grid
    // round 12. The offsets run from -39 to 39, so there are 79 lines each way, at height 0.
    const float x = std::trunc(centre.x);
    const float z = std::trunc(centre.z);
    for (float offset = 1 - Size; offset < Size; ++offset)
    {
        set.DrawLine({ x + offset, 0, z - Size }, { x + offset, 0, z + Size }, LineColour);
        set.DrawLine({ x - Size, 0, z + offset }, { x + Size, 0, z + offset }, LineColour);
    }
}

void RenderMgrUtils::DrawDebugCube(GfxUtils& set)
{
    set.DrawBox({ 0, 0, 0 }, { 0.5f, 0.5f, 0.5f }, 0xFF0000FF);
}
