/*
 * Checks the render targets by drawing into them and showing them on the back buffer as textures,
 * and by asking for their sizes. Optional targets appear and vanish with their settings, and all
 * of them can be released and created again, as a device reset requires. Multisampling is read
 * from the configuration when the targets are created, so a change to it takes a release and a new
 * creation.
 */
#include "gfx/RenderTargets.h"

#include "RenderMgr/tests/RenderDeviceTest.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"

namespace
{
class RenderTargetsDeviceTest : public RenderDeviceTest
{
protected:
    void SetUp() override { m_ring.Init("test", 5, GFX_PRIM_TRIANGLESTRIP, 4, 16); }
    void TearDown() override { m_ring.Term(); }

    // Draws a plain rectangle from the top left corner of the current target, at depth 0.5.
    void Fill(std::uint32_t colour, float width, float height)
    {
        Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
        Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pColourPS);
        GfxUtils::DrawScreenQuad(m_ring, 0, 0, width, height, 0.5f, colour);
    }

    // In that part of the screen.
    void Show(RenderTargetSlot slot, float top, float height)
    {
        GfxTexture::InitSamplerEntry(&m_entry);
        m_entry.m_pTexture = RenderTargets::GetRecord(slot);
        Gfx::SetTexture(Gfx::RegisterShaderConst("g_Tex", GFX_PARAM_TEXTURE, 1), &m_entry);
        Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
        Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexPS);
        GfxUtils::DrawScreenQuadSimple(m_ring, 0, top, 1280, height);
    }

    GfxDB m_ring;
    GfxSamplerEntry m_entry = {};
};
}

TEST_F(RenderTargetsDeviceTest, GivesWhatWasDrawnAsATexture)
{
    RunFrame(
        [&]
        {
            Gfx::BeginTarget(RT_HALF_PARTICLES);
            Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
            // The target is half as wide as the screen, 640 pixels, so 320 fill its left half.
            // Stretched over 1280 pixels the edge lies at 640, between the two pixels that are
            // read.
            Fill(0xFF00FF00, 320, 360);
            Gfx::EndTarget(RT_HALF_PARTICLES);
            Gfx::BeginTarget(-1);
            Show(RT_HALF_PARTICLES, 0, 720);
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
    // Also fills rect, so a size checked afterwards is that of the slot asked for last.
    const auto exists = [&](RenderTargetSlot slot) { return RenderTargets::GetRect(slot, 1, &rect, &valid); };
    EXPECT_TRUE(exists(RT_BACK_BUFFER));
    EXPECT_EQ(rect.width, 1280);
    EXPECT_TRUE(exists(RT_SIXTEENTH_B));
    EXPECT_EQ(rect.height, 45);
    EXPECT_FALSE(exists(RT_SCENE_RESOLVED)); // without multisampling
    // The back buffer exists but cannot be read as a texture, and a slot past the end gives null
    // as well.
    EXPECT_FALSE(RenderTargets::GetRecord(RT_BACK_BUFFER));
    EXPECT_FALSE(RenderTargets::GetRecord(RT_COUNT));

    // The first switch is for the shadow map, the second for the light target; switching one off
    // removes its target at once.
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
    // The light target comes back without being asked for again, because the choice of optional
    // targets outlives the release.
    EXPECT_TRUE(exists(RT_LIGHT));
    RenderTargets::SetOptionalTargets(false, false);
}

TEST_F(RenderTargetsDeviceTest, SmoothsEdgesWhenTheConfigurationSaysSo)
{
    const TestFolder folder;
    const std::filesystem::path config = folder.Write("config.txt", std::string("MSAA 4x\n"));
    EngConfigMgr::Shutdown();
    EngConfigMgr::Init(config.c_str());
    EngConfigMgr::Read();
    RenderTargets::ReleaseAll();
    RenderTargets::CreateAll();
    RunFrame(
        [&]
        {
            for (const RenderTargetSlot slot : { RT_SCENE, RT_PERSP_DEPTH })
            {
                Gfx::BeginTarget(slot);
                Gfx::Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER);
                // The edge lies in the middle of pixel 640. Half of its samples are covered, so
                // resolving gives half the colour, 0x80 instead of 0xFF, where a target without
                // multisampling would give all or nothing.
                Fill(0xFFFFFF00, 640.5f, 720);
                Gfx::EndTarget(slot);
            }
            Gfx::BeginTarget(-1);
            Gfx::Clear(D3DCLEAR_ZBUFFER);
            Show(RT_SCENE, 0, 360);
            Show(RT_PERSP_DEPTH, 360, 360);
        },
        []
        {
            // The skip only leaves this lambda, so the configuration and the targets are still put
            // back below.
            if (!RenderTargets::IsMultisampled())
                GTEST_SKIP() << "this display has no multisampling";
            EXPECT_EQ(ReadPixel(639, 100), 0xFFFF00u);
            EXPECT_EQ(ReadPixel(640, 100), 0x808000u);
            EXPECT_EQ(ReadPixel(641, 100), 0u);
            EXPECT_EQ(ReadPixel(639, 500) >> 16, 0xFFu); // only red
            EXPECT_EQ(ReadPixel(641, 500) >> 16, 0u);
        });
    folder.Write("config.txt", std::string("MSAA off\n")); // without a word on it, it would stay
    EngConfigMgr::Read();
    RenderTargets::ReleaseAll();
    RenderTargets::CreateAll();
    EngConfigMgr::Shutdown();
    EngConfigMgr::Init(L"");
}
