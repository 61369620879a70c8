#include "gfx/GfxBuffers.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxShader.h"
#include "gfx/tests/GfxDeviceTest.h"

#include <cstring>

namespace
{
struct Vertex
{
    float x, y, z;
    std::uint32_t colour;
};

// The left half of the screen, through the built-in shaders for coloured vertices.
void DrawLeftHalf(GfxDB* ring, std::uint32_t colour, float z = 0.5f)
{
    const Vertex quad[] = {
        { -1, 1, z, colour }, { 0, 1, z, colour }, { -1, -1, z, colour }, { 0, -1, z, colour }
    };
    ring->WriteQuad(quad);
    Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pVertexColourVS);
    Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
    Gfx::SetConst(Gfx::RegisterShaderConst("g_WorldViewProj", GFX_PARAM_FLOAT, 16), &MatrixIdentity);
    Gfx::DrawPrimitive(ring->Bind(), GFX_PRIM_TRIANGLESTRIP, 0);
}
}

TEST_F(GfxDeviceTest, DrawsWhatWasSetLast)
{
    GfxDB ring;
    EXPECT_EQ(ring.Init("test", 4, 0, 4, 3), 16u);
    RunFrame(
        [&]
        {
            DrawLeftHalf(&ring, 0xFFFF0000);
            // Behind it, so hidden unless the depth test is off.
            DrawLeftHalf(&ring, 0xFF00FF00, 0.7f);
        },
        []
        {
            EXPECT_EQ(ReadPixel(10, 10), 0xFF0000u);
            EXPECT_EQ(ReadPixel(1270, 10), 0u);
        });
    RunFrame(
        [&]
        {
            DrawLeftHalf(&ring, 0xFFFF0000);
            Gfx::SetState(0, r_depthTestEnable);
            Gfx::SetState(1, r_alphaBlendEnable);
            DrawLeftHalf(&ring, 0x8000FF00, 0.7f);
        },
        [] { EXPECT_EQ(ReadPixel(10, 10), 0x7F8000u); });
    // Every frame begins with the defaults.
    RunFrame(
        [&]
        {
            EXPECT_EQ(Gfx::GetState(r_depthTestEnable), 1u);
            DrawLeftHalf(&ring, 0x80FF0000);
        },
        [] { EXPECT_EQ(ReadPixel(10, 10), 0xFF0000u); });
    ring.Term();
}
