/*
 * Feeds render parameters to the communications code along the ways they can come: as text, from
 * the render infos of a location's nodes, and as messages from the host. Text is read as name,
 * type and value triples, and the results are checked in the shared render settings. Two sets of
 * parameters can be blended, with UpdateBlend moving the settings step by step from one to the
 * other. Texture parameters are checked by drawing, since their effect is on what a shader
 * samples.
 */
#include "RenderMgr/RenderMgrComms.h"

#include "LevelMgr/CreationData.h"
#include "LevelMgr/LevelMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "RenderMgr/tests/RenderDeviceTest.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/Picture.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"
#include "tests/support/HostMessage.h"

#include <string>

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
    // Spaces, tabs and line ends all separate words, and the type may be in capitals. The text
    // also holds an unknown name with an unknown type, a texture that does not exist, and a last
    // name with neither type nor value; none of them may disturb the parameters around it.
    Load("BLOOM_enable bool 1 BLOOM_threshold FLOAT\r\n0.25\tg_keyLightDir float3 0 2 0\n"
         "oops strange BLOOM_tint_RGBA int4 300 10 20 30 g_ClearColor float4 1 0 0.5 1 missing tex nowhere\n"
         "LensVignette_colour int4 1 2 3 4 VFX_LOD_0 float 5 VFX_LOD_1 float 15 VFX_LOD_3 float 99 "
         "HDR_enable");
    EXPECT_TRUE(GetSettings().m_bloom.m_enabled);
    EXPECT_EQ(GetSettings().m_bloom.m_threshold, 0.25f);
    EXPECT_EQ(GetSettings().m_bloom.m_power, 4); // not given
    // Directions are brought to length 1 when they are read, so (0, 2, 0) becomes (0, 1, 0).
    EXPECT_EQ(GetSettings().m_keyLightDir.y, 1);
    // 300 does not fit into a byte and is held at 255 instead of wrapping round to 44.
    EXPECT_EQ(GetSettings().m_bloom.m_tint[0], 255);
    EXPECT_EQ(GetSettings().m_bloom.m_tint[1], 10);
    // Packed as alpha, red, green, blue. The blue 0.5 gives 127.5, which is cut to 127, or 0x7F.
    EXPECT_EQ(GetSettings().m_clearColour, 0xFFFF007Fu);
    EXPECT_EQ(GetSettings().m_lensVignettes[0].m_colours[8], 0x04010203u);
    // The levels are taken in sequence up to the first gap: 0 and 1 are given, 2 is not, so the 99
    // of level 3 is left out.
    ASSERT_EQ(RenderMgrComms::GetEffectLODs().size(), 2u);
    EXPECT_EQ(RenderMgrComms::GetEffectLODs()[1], 15);
}

TEST_F(RenderMgrCommsDeviceTest, LeavesOutWhatFindsNoRoom)
{
    std::string text;
    for (int i = 0; i < 130; ++i)
        text += "name" + std::to_string(i) + " float 1 ";
    // DOF_amount stands behind 130 other parameters, beyond what is kept, so its 7 must not reach
    // the settings.
    Load(text + "DOF_amount float 7");
    EXPECT_NE(GetSettings().m_dof.m_amount, 7);
}

TEST_F(RenderMgrCommsDeviceTest, BlendsFromOneSetToTheOther)
{
    PackWriter pack;
    LevelData level;
    // The RenderInfo node takes effect when the location's infos are loaded, while the triggered
    // one waits until it is asked for by name. The path in front of day.txt plays no part in
    // finding the file in the pack.
    level.Add("Day").Set("Type", "RenderInfo").SetText("RenderInfo", "$(project)/export/day.txt");
    level.Add("Night").Set("Type", "RenderInfoTriggered").SetText("RenderInfo", "night.txt");
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/lights"));
    pack.Add(RESTYPE_FILE, "day.txt")
        .AddText("DOF_amount float 1 Shadow_num_cascades int 1 LUT_enable bool 1 DOF_focal_distance float 3 "
                 "g_rimKonst float4 9 9 9 9");
    pack.Add(RESTYPE_FILE, "night.txt")
        .AddText("DOF_amount float 3 Shadow_num_cascades int 4 LUT_enable bool 0 g_Light1Range float 5");
    LevelMgr::Init();
    // The callbacks have to be in place before the pack is loaded, since that is when its files
    // are handed over.
    StreamMgr::RegisterLoadCallback(RESTYPE_FILE, LevelMgr::OnFileLoaded);
    StreamMgr::RegisterUnloadCallback(RESTYPE_FILE, LevelMgr::OnFileUnloaded);
    StreamPack* const loaded = LoadPack(pack);
    DataMgr& data = GameDB::GetDataMgr();
    const DataChunk& chunk = *data.GetNameRecord(data.FindName("CDAT:world/lights"))->m_pChunk;
    CreationData& nodes = *reinterpret_cast<CreationData*>(chunk.m_pData.Get());
    ASSERT_TRUE(nodes.Relocate(chunk.m_size));
    // The nodes are put into the active list by hand, which works only after Relocate has made
    // their pointers usable.
    for (int i = 0; i < nodes.m_nodeCount; ++i)
        LevelMgr::GetActiveNamedData().PushBack(nodes.m_pNodes[i]);

    RenderMgrComms::LoadLocationRenderInfos(LevelMgr::GetActiveNamedData());
    EXPECT_EQ(GetSettings().m_dof.m_amount, 1);
    EXPECT_TRUE(GetSettings().m_lut.m_enabled);

    // Three values for a parameter of four change the first three and leave the last as it was, so
    // w keeps the 9 from day.txt.
    RenderMgrComms::OnParameterTweak(
        HostMessage{ { "Name", "Global" }, { "Param", "g_rimKonst" }, { "Value", "[1, 2, 3]" } });
    EXPECT_EQ(GetSettings().m_rimKonst.z, 3);
    EXPECT_EQ(GetSettings().m_rimKonst.w, 9);

    // A quarter of the way: a step is the thousandth part of a second over the time that has passed.
    RenderMgrComms::SetCurentRenderInfo(GameDB::GetNameId("Night"), 1);
    RenderMgrComms::UpdateBlend(4000);
    // 1 + (3 - 1) * 0.25 is 1.5. The cascades come to 1 + (4 - 1) * 0.25 = 1.75 and are rounded to
    // 2, while the switch for the LUT still has its old value.
    EXPECT_EQ(GetSettings().m_dof.m_amount, 1.5f);
    EXPECT_EQ(GetSettings().m_shadowCascades, 2); // 1.75
    EXPECT_TRUE(GetSettings().m_lut.m_enabled);
    EXPECT_EQ(GetSettings().m_dof.m_focalDistance, 3); // only one set has it

    // A duration of 0 makes the next update go the whole way. UpdateBlend then returns true once
    // more before it reports that it is idle.
    RenderMgrComms::SetCurentRenderInfo(GameDB::GetNameId("Night"), 0);
    EXPECT_TRUE(RenderMgrComms::UpdateBlend(5000));
    EXPECT_EQ(GetSettings().m_dof.m_amount, 3);
    EXPECT_FALSE(GetSettings().m_lut.m_enabled);
    EXPECT_TRUE(RenderMgrComms::UpdateBlend(6000)); // nothing was left to blend
    EXPECT_FALSE(RenderMgrComms::UpdateBlend(7000));

    // The list points into the nodes, and the nodes lie in the pack's memory, so they are taken
    // down in that order.
    LevelMgr::GetActiveNamedData().RemoveAll();
    nodes.Free();
    StreamMgr::Unload(loaded);
    LevelMgr::Shutdown();
}

TEST_F(RenderMgrCommsDeviceTest, GivesShadersTheirTexturesUntilTheyGo)
{
    PackWriter pack;
    AddTexture(pack, "sky", Picture(0xFF0000FF));
    AddTexture(pack, "lawn", Picture(0xFF00FF00));
    StreamPack* const loaded = LoadPack(pack);
    GfxDB ring;
    ring.Init("test", 5, GFX_PRIM_TRIANGLESTRIP, 4, 2);
    const auto draw = [&]
    {
        Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
        Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pTexPS); // reads "g_Tex"
        GfxUtils::DrawScreenQuadSimple(ring, 0, 0, 1280, 720);
    };
    Load("g_Tex tex sky");
    RunFrame(draw, [] { EXPECT_EQ(ReadPixel(640, 360), 0x0000FFu); });

    PooledList<NamedData*> nextLocation;
    RenderMgrComms::LoadLocationRenderInfos(nextLocation);
    // The new location names no g_Tex. Green on the screen would mean that the shader's g_Tex had
    // picked up the texture given to g_OtherTex.
    Load("g_OtherTex tex lawn");
    RunFrame(draw, [] { EXPECT_NE(ReadPixel(640, 360), 0x00FF00u); });

    Load("g_Tex tex sky");
    RunFrame(draw, [] { EXPECT_EQ(ReadPixel(640, 360), 0x0000FFu); });
    StreamMgr::Unload(loaded);
    // With the pack gone its texture may no longer be drawn, although the parameter was never
    // loaded anew.
    RunFrame(draw, [] { EXPECT_NE(ReadPixel(640, 360), 0x0000FFu); });
    ring.Term();
}

TEST_F(RenderMgrCommsDeviceTest, TheHostChangesSettings)
{
    RenderSettings& settings = GetSettings();
    const RenderSettings before = settings;
    const struct
    {
        const void* variable;
        const char* value;
        // The first four bytes of the variable, whatever its type. Rows build on each other: "rim"
        // is refused and leaves the 8 of the row before, and three numbers for the fog leave its
        // 1.0 standing.
        std::int32_t expected;
    } cases[] = {
        { &settings.m_debugViewMode, "VertexColour", 8 },
        { &settings.m_debugViewMode, "rim", 8 }, // no mode
        { &settings.m_shadowCullMode, "Back", GFX_CULL_CCW },
        { &settings.m_effectLayers, "combined(hl)", EFFECT_LAYERS_COMBINED },
        { &settings.m_forcedLOD, "2", 2 },
        { &settings.m_lensVignettes[0].m_colours, "1,2,3,4", 0x04010203 },
        { &settings.m_fogColour, "255,0,0,0", std::bit_cast<std::int32_t>(1.0f) },
        { &settings.m_fogColour, "0,0,0", std::bit_cast<std::int32_t>(1.0f) }, // too few
    };
    for (const auto& c : cases)
    {
        // The host gets true even for a value that is refused, so only the variable itself shows
        // whether it was taken.
        EXPECT_TRUE((HostMessage{ { "Value", c.value } }.SendTo(c.variable))) << c.value;
        std::int32_t word;
        memcpy(&word, c.variable, sizeof word);
        EXPECT_EQ(word, c.expected) << c.value;
    }
    settings = before;
}
