#include "gfx/GfxUtils.h"

#include "gfx/GfxShader.h"
#include "gfx/tests/GfxDeviceTest.h"

namespace
{
class GfxUtilsDeviceTest : public GfxDeviceTest
{
protected:
    void SetUp() override { m_set.Init(); } // seen along z, without perspective
    void TearDown() override
    {
        m_set.Term();
        GfxUtils::TermShapes();
    }

    GfxUtils m_set;
};
}

TEST_F(GfxUtilsDeviceTest, DrawsASetOnce)
{
    Matrix44 turned;
    MatrixRotationY(&turned, 0.5f);
    turned.SetTranslation({ -0.5f, 0, 0.5f });
    const auto draw = [&]
    {
        m_set.DrawBox({ 0, 0, 0 }, { 0.2f, 0.2f, 0.2f }, 0xFF0000FF, true, &turned);
        // Inside, so that only a box turned inside out would show it.
        m_set.DrawLine({ -0.55f, 0, 0.5f }, { -0.45f, 0, 0.5f }, 0xFFFF0000);
        m_set.DrawSphere({ 0.5f, 0, 0.5f }, 0.3f, 0xFF00FF00);
        m_set.DrawLine({ 0.45f, 0, 0.5f }, { 0.55f, 0, 0.5f }, 0xFFFF0000);
        m_set.DrawRect2D(0, 0, 1280, 100, 0x80FF0000); // above everything
        Matrix44 small = MatrixIdentity;
        small.m[0][0] = small.m[1][1] = small.m[2][2] = 0.2f;
        small.SetTranslation({ 0, -0.7f, 0.5f });
        m_set.AddShape(GFX_SHAPE_BOX, small, 0xFFFFFF00, false);
        m_set.Render();
    };
    RunFrame(draw,
             []
             {
                 EXPECT_EQ(ReadPixel(320, 360), 0x0000FFu);
                 EXPECT_EQ(ReadPixel(960, 360), 0x00FF00u);
                 EXPECT_EQ(ReadPixel(1279, 99), 0x800000u);
                 EXPECT_EQ(ReadPixel(1279, 101), 0u);
                 EXPECT_EQ(ReadPixel(640, 612), 0xFFFF00u);
             });
    RunFrame([&] { m_set.Render(); }, [] { EXPECT_EQ(ReadPixel(320, 360), 0u); });
}

TEST_F(GfxUtilsDeviceTest, LeavesOutWhatFindsNoRoom)
{
    EXPECT_FALSE(m_set.BeginPrims(GFX_PRIMS_LINES, 4097));
    EXPECT_TRUE(m_set.BeginPrims(GFX_PRIMS_LINES, 4096));
    m_set.EndPrims();
    m_set.DrawLine({ -1, 0, 0.5f }, { 1, 0, 0.5f }, 0xFFFF0000);       // opaque: no room
    m_set.DrawLine({ -1, 0.5f, 0.5f }, { 1, 0.5f, 0.5f }, 0xFEFF0000); // blended, with vertices of their own
    RunFrame([&] { m_set.Render(); },
             []
             {
                 EXPECT_EQ(ReadPixel(640, 360), 0u);
                 EXPECT_NE(ReadPixel(640, 180) | ReadPixel(640, 179), 0u);
             });
}

TEST_F(GfxUtilsDeviceTest, ScreenQuadsPutTexelsOnPixels)
{
    GfxDB ring;
    ring.Init("test", 5, GFX_PRIM_TRIANGLESTRIP, 4, 1);
    RunFrame(
        [&]
        {
            Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
            Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
            GfxUtils::DrawScreenQuad(ring, 100, 50, 10, 20, 0.5f, 0xFF00FF00);
        },
        []
        {
            EXPECT_EQ(ReadPixel(99, 50), 0u);
            EXPECT_EQ(ReadPixel(100, 49), 0u);
            EXPECT_EQ(ReadPixel(100, 50), 0x00FF00u);
            EXPECT_EQ(ReadPixel(109, 69), 0x00FF00u);
            EXPECT_EQ(ReadPixel(110, 69), 0u);
            EXPECT_EQ(ReadPixel(109, 70), 0u);
        });
    ring.Term();
}
