/*
 * Draws a small textured quad on the ground that fades out as its owner rises. Init sets up the
 * vertex ring and the sampler that Draw uses, so it comes first, and Term gives the ring back.
 * Until SetTexture has supplied a texture, Draw does nothing.
 */
#include "gfx/GfxPostProcess.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxShadow.h"
#include "gfx/GfxUtils.h"

#include <algorithm>

static GfxDB s_ring;
static GfxSamplerEntry s_texture;

void GfxShadowSimple::Init()
{
    s_ring.Init("GfxShadowSimple", 5, GFX_PRIM_TRIANGLESTRIP, 4, 128);
    GfxPostProcess::InitSampler(GFX_FILTER_LINEAR, &s_texture, "g_Texture");
}

void GfxShadowSimple::Term()
{
    s_ring.Term();
}

void GfxShadowSimple::SetTexture(GfxTexture* texture)
{
    s_texture.m_pTexture = texture;
}

void GfxShadowSimple::Draw(const Matrix44& view, const Matrix44& projection, const Vec3& position,
                           const Vec3& groundNormal, float height)
{
    constexpr float HalfSize = 0.25f;
    constexpr float Lift = 0.04f;     // over the ground, so that it does not hide it
    constexpr float MaxHeight = 0.3f; // where nothing is left
    const Vec3 up = { 0, 1, 0 };

    if (!s_texture.m_pTexture)
        return;
    // Nearly flat ground counts as flat.
    Matrix44 place = MatrixIdentity;
    const Vec3 normal = groundNormal.Normalized();
    // A zero or negative y keeps the identity too, so a wall or ceiling normal does not tip the
    // quad over.
    if (normal.y > 0 && normal.y < 0.95f)
        MatrixRotationBetween(&place, up, normal);
    place.SetTranslation(position + place.TransformDirection(up) * Lift);
    Vec3 corners[] = { { HalfSize, 0, HalfSize },
                       { HalfSize, 0, -HalfSize },
                       { -HalfSize, 0, HalfSize },
                       { -HalfSize, 0, -HalfSize } };
    for (Vec3& corner : corners)
        corner = place.TransformPoint(corner);

    // Full at the ground and gone from MaxHeight on: a height of 0.15 leaves 0.5, so alpha is 127
    // and the colour 0x7FFFFFFF.
    const float visible = 1 - std::clamp(height / MaxHeight, 0.0f, 1.0f);
    const std::uint32_t alpha = static_cast<std::uint32_t>(visible * 255);
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pObjectVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexturePS);
    Gfx::SetTexture(s_texture.m_param, &s_texture);
    GfxUtils::DrawWorldQuad(s_ring, corners, alpha << 24 | 0xFFFFFF, view, projection);
    Gfx::ForgetShaderSelection();
}
