#include "RenderMgr/RenderMgrComms.h"

#include "LevelMgr/LevelMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "RenderMgr/tests/RenderDeviceTest.h"
#include "SampleData/LevelData.h"

#include <cstring>

namespace
{
class RenderMgrCommsDeviceTest : public RenderDeviceTest
{
protected:
    static void Load(const std::string& text)
    {
        RenderMgrComms::LoadRenderParameters(text.size(), text.c_str());
    }
    static RenderSettings& GetSettings() { return RenderMgr::GetSettings(); }
};
}

TEST_F(RenderMgrCommsDeviceTest, ReadsParametersByNameAndType)
{
    Load("BLOOM_enable bool 1 BLOOM_threshold FLOAT\r\n0.25\tg_keyLightDir float3 0 2 0\n"
         "oops strange BLOOM_tint_RGBA int4 300 10 20 30 g_ClearColor float4 1 0 0.5 1 missing tex nowhere\n"
         "LensVignette_colour int4 1 2 3 4 VFX_LOD_0 float 5 VFX_LOD_1 float 15 VFX_LOD_3 float 99 "
         "HDR_enable");
    EXPECT_TRUE(GetSettings().m_bloom.m_enabled);
    EXPECT_EQ(GetSettings().m_bloom.m_threshold, 0.25f);
    EXPECT_EQ(GetSettings().m_bloom.m_power, 4); // not given
    EXPECT_EQ(GetSettings().m_keyLightDir.y, 1);
    EXPECT_EQ(GetSettings().m_bloom.m_tint[0], 255);
    EXPECT_EQ(GetSettings().m_bloom.m_tint[1], 10);
    EXPECT_EQ(GetSettings().m_clearColour, 0xFFFF007Fu);
    EXPECT_EQ(GetSettings().m_lensVignettes[0].m_colours[8], 0x04010203u);
    ASSERT_EQ(RenderMgrComms::GetEffectLODs().size(), 2u);
    EXPECT_EQ(RenderMgrComms::GetEffectLODs()[1], 15);
}

TEST_F(RenderMgrCommsDeviceTest, LeavesOutWhatFindsNoRoom)
{
    std::string text;
    for (int i = 0; i < 200; ++i)
        text += "name" + std::to_string(i) + " float 1 ";
    Load(text + "DOF_amount float 7");
    EXPECT_NE(GetSettings().m_dof.m_amount, 7);
}
