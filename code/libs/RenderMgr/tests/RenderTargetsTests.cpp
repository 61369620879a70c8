#include "RenderMgr/RenderTargets.h"

#include "RenderMgr/tests/RenderDeviceTest.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"

namespace
{
class RenderTargetsDeviceTest : public RenderDeviceTest
{
protected:
    void SetUp() override { m_ring.Init("test", 5, GFX_PRIM_TRIANGLESTRIP, 4, 2); }
    void TearDown() override { m_ring.Term(); }

    void Fill(std::uint32_t colour, float width, float height)
    {
        Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
        Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
        GfxUtils::DrawScreenQuad(m_ring, 0, 0, width, height, 0.5f, colour);
    }

    GfxDB m_ring;
};
}

TEST_F(RenderTargetsDeviceTest, GivesWhatWasDrawnAsATexture)
{
    GfxSamplerEntry entry = {};
    GfxTexture::InitSamplerEntry(&entry);
    const std::int32_t texture = Gfx::RegisterShaderConst("g_Tex", GFX_PARAM_TEXTURE, 1);
    RunFrame(
        [&]
        {
            Gfx::BeginTarget(RT_HALF_PARTICLES);
            Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
            Fill(0xFF00FF00, 320, 360);
            Gfx::EndTarget(RT_HALF_PARTICLES);
            Gfx::BeginTarget(-1);
            entry.m_pTexture = RenderTargets::GetRecord(RT_HALF_PARTICLES);
            Gfx::SetTexture(texture, &entry);
            Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
            Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexPS);
            GfxUtils::DrawScreenQuadSimple(m_ring, 0, 0, 1280, 720);
        },
        []
        {
            EXPECT_EQ(ReadPixel(600, 700), 0x00FF00u);
            EXPECT_EQ(ReadPixel(680, 700), 0u);
        });
}

TEST_F(RenderTargetsDeviceTest, MakesTheOptionalOnesWhenTheyAreWanted)
{
    GfxRect rect;
    bool valid;
    const auto exists = [&](RenderTargetSlot slot) { return RenderTargets::GetRect(slot, 1, &rect, &valid); };
    EXPECT_TRUE(exists(RT_BACK_BUFFER));
    EXPECT_EQ(rect.width, 1280);
    EXPECT_TRUE(exists(RT_SIXTEENTH_B));
    EXPECT_EQ(rect.height, 45);
    EXPECT_FALSE(exists(RT_SCENE_RESOLVED)); // without multisampling
    EXPECT_FALSE(RenderTargets::GetRecord(RT_BACK_BUFFER));
    EXPECT_FALSE(RenderTargets::GetRecord(RT_COUNT));

    RenderTargets::SetOptionalTargets(true, false);
    EXPECT_TRUE(exists(RT_SHADOW_MAP));
    EXPECT_EQ(rect.width, 3648);
    EXPECT_FALSE(exists(RT_LIGHT));
    RenderTargets::SetOptionalTargets(false, true);
    EXPECT_FALSE(exists(RT_SHADOW_MAP));
    EXPECT_TRUE(exists(RT_LIGHT));

    // A device reset takes everything and brings it back.
    RenderTargets::ReleaseAll();
    EXPECT_FALSE(exists(RT_SCENE));
    RenderTargets::CreateAll();
    EXPECT_TRUE(exists(RT_SCENE));
    EXPECT_TRUE(exists(RT_LIGHT));
    RenderTargets::SetOptionalTargets(false, false);
}
