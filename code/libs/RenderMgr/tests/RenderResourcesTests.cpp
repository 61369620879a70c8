/*
 * Loads meshes, materials and textures out of packs that the tests write themselves, and checks
 * what becomes of them on the device. Each test fills the fixture's pack, loads it, finds its
 * resources by name and draws or inspects them before the pack is unloaded. The later tests turn
 * to models, which refer to meshes by name and are freed by a countdown, and to the settings that
 * follow from the configured quality.
 */
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "RenderMgr/tests/RenderDeviceTest.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ShaderData.h"
#include "gfx/GfxMesh.h"
#include "gfx/GfxMtl.h"
#include "gfx/GfxShader.h"

#include <iterator>

namespace
{
// The constructor puts one shader and two plain textures into m_pack, so a test only adds its
// meshes before it calls LoadPack. A fresh fixture, and with it a fresh pack, is made for each
// test.
class RenderResourcesDeviceTest : public RenderDeviceTest
{
protected:
    RenderResourcesDeviceTest()
    {
        AddMaterialShaders(m_pack, { "unlit" });
        AddTexture(m_pack, "red", Picture(0xFFFF0000));
        AddTexture(m_pack, "green", Picture(0xFF00FF00));
    }

    static MaterialData MakeUnlit(const char* texture)
    {
        return { .m_shaders = "unlit", .m_textures = { { "t_colour", texture } } };
    }

    // From the origin along z.
    static void LookAhead()
    {
        Matrix44 projection;
        // The 1.3 radians span the width of the screen: 640 / tan(0.65) is about 842 pixels for
        // one unit at distance 1. The pixel positions in the tests follow from that.
        MatrixPerspective(&projection, 1.3f, 16 / 9.0f, 0.1f, 100);
        Gfx::SetProjectionMatrix(projection);
        Gfx::SetViewMatrix(MatrixIdentity);
    }

    PackWriter m_pack;
};
}

TEST_F(RenderResourcesDeviceTest, DrawsMeshesOutOfPacks)
{
    MeshSetData set;
    const int red = set.AddMaterial(MakeUnlit("red"));
    set.AddMesh().AddBox({ 0, 0, 5 }, { 2, 2, 2 }, red);
    set.Write(m_pack, "crate");
    // Only materials are given here; the geometry is that of the set, found under a second name.
    set.WriteVariant(m_pack, "green crate", { MakeUnlit("green") });
    StreamPack* const loaded = LoadPack(m_pack);
    ASSERT_TRUE(loaded);
    RunFrame(
        [&]
        {
            LookAhead();
            Find<GfxMeshSet>(RESTYPE_MESH, "crate")->Draw(MatrixIdentity);
            // Read in the middle of the frame, while the red crate is the only thing drawn. The
            // green one then comes a unit nearer, its front at z = 3 instead of 4, and covers it.
            EXPECT_EQ(ReadPixel(640, 360), 0xFF0000u);
            EXPECT_EQ(ReadPixel(10, 10), 0u);
            Find<GfxMeshSet>(RESTYPE_MESH, "green crate")->Draw(MakeTranslation({ 0, 0, -1 }));
        },
        [] { EXPECT_EQ(ReadPixel(640, 360), 0x00FF00u); });
    StreamMgr::Unload(loaded);
    EXPECT_FALSE(Find<GfxMeshSet>(RESTYPE_MESH, "crate"));
}

TEST_F(RenderResourcesDeviceTest, MaterialsSpeakTheRenderersLanguage)
{
    MeshSetData set;
    MaterialData material = MakeUnlit("red");
    // As Direct3D numbers them, and as we do.
    const struct
    {
        const char* m_pName;
        GfxRenderState m_state;
        // Stored values are translated when the material is loaded. 0 is no blend factor in
        // Direct3D and becomes GFX_BLEND_ZERO, 99 is no stencil operation and passes unchanged,
        // and the write mask 0xF7 loses its upper four bits, leaving 7.
        std::uint32_t m_stored;
        std::uint32_t m_expected;
    } cases[] = {
        { "r_alphaFunc", r_alphaFunc, 7, GFX_CMP_GREATEREQUAL },
        { "r_blendSrcColor", r_blendSrcColor, 0, GFX_BLEND_ZERO },
        { "r_blendDstColor", r_blendDstColor, 14, GFX_BLEND_BLENDFACTOR },
        { "r_blendOpColor", r_blendOpColor, 4, GFX_BLENDOP_MIN },
        { "r_cullMode", r_cullMode, 2, GFX_CULL_CW },
        { "r_stencilPass", r_stencilPass, 7, GFX_STENCILOP_INCR },
        { "r_stencilFail", r_stencilFail, 99, 99 },
        { "r_colorWriteEnable", r_colorWriteEnable, 0xF7, 7 },
        { "r_alphaRef", r_alphaRef, 128, 128 },
    };
    for (const auto& c : cases)
        material.m_states[c.m_pName] = c.m_stored;
    // The shaders want t_colour, but the material now offers only t_colour2.
    material.m_textures.clear();
    material.m_textures["t_colour2"] = "green";
    set.AddMesh().AddBox({ 0, 0, 0 }, { 1, 1, 1 }, set.AddMaterial(material));
    set.Write(m_pack, "box");
    StreamPack* const loaded = LoadPack(m_pack);
    const GfxMtl& loadedMaterial = *Find<GfxMeshSet>(RESTYPE_MESH, "box")->m_pMeshes[0]->m_pMaterials;

    RunFrame(
        [&]
        {
            // The argument is a mask of the states that may be set, one bit for each state number,
            // and the result tells which of them were. With a mask of 0 nothing is set and
            // r_alphaRef keeps its 0.
            EXPECT_EQ(loadedMaterial.Apply(0), 0u);
            EXPECT_EQ(Gfx::GetState(r_alphaRef), 0u);
            const std::uint64_t set = loadedMaterial.Apply(~0ull);
            for (const auto& c : cases)
            {
                EXPECT_EQ(Gfx::GetState(c.m_state), c.m_expected) << c.m_pName;
                EXPECT_TRUE(set >> c.m_state & 1) << c.m_pName;
            }
        },
        [] {});
    EXPECT_EQ(loadedMaterial.m_cullMode, GFX_CULL_CW);

    // The texture that the shaders want and the material lacks.
    ASSERT_EQ(loadedMaterial.m_samplerCount, 2u);
    EXPECT_EQ(loadedMaterial.m_samplers[0].m_sampler.m_maxAnisotropy, 3u);
    // The material's own texture comes first; the entry for t_colour is added behind it and points
    // to the default texture.
    EXPECT_EQ(loadedMaterial.m_samplers[1].m_param, Gfx::FindShaderConst("t_colour"));
    EXPECT_EQ(loadedMaterial.m_samplers[1].m_pTexture, Gfx::GetDefaultSamplerEntry().m_pTexture);
    StreamMgr::Unload(loaded);
}

TEST_F(RenderResourcesDeviceTest, BonesMoveTheirVertices)
{
    MeshSetData set;
    const int red = set.AddMaterial(MakeUnlit("red"));
    const int green = set.AddMaterial(MakeUnlit("green"));
    // Both boxes have the same place in the mesh. Only their bones tell them apart, so the picture
    // depends on the palette alone.
    set.AddMesh()
        .AddBox({ 0, 0, 5 }, { 1, 1, 1 }, red)
        .SetBone(0)
        .AddBox({ 0, 0, 5 }, { 1, 1, 1 }, green)
        .SetBone(1);
    set.Write(m_pack, "figure");
    StreamPack* const loaded = LoadPack(m_pack);
    const Matrix44 bones[] = { MakeTranslation({ -2, 0, 0 }), MakeTranslation({ 2, 0, 0 }) };
    const Matrix44* const palette[] = { &bones[0], &bones[1] };
    RunFrame(
        [&]
        {
            LookAhead();
            GfxMesh& mesh = *Find<GfxMeshSet>(RESTYPE_MESH, "figure")->m_pMeshes[0];
            mesh.Draw(MatrixIdentity, nullptr, palette, 2);
            // The bones move the boxes two units to either side and leave the middle empty. At the
            // front face, z = 4.5, a box reaches from 1.5 to 2.5 units, which is about 280 to 468
            // pixels from the middle, so 330 lies inside it.
            EXPECT_EQ(ReadPixel(640, 360), 0u);
            EXPECT_EQ(ReadPixel(640 - 330, 360), 0xFF0000u);
            EXPECT_EQ(ReadPixel(640 + 330, 360), 0x00FF00u);

            const Matrix44 places[] = { MakeTranslation({ 0, 1.5f, 0 }), MakeTranslation({ 0, -1.5f, 0 }) };
            const GfxMeshInstance instances[] = { { &places[0], {} }, { &places[1], {} } };
            // The mesh has a single level, so asking for level 7 has to end with that one. Each
            // instance's matrix is applied on top of the bones, which puts boxes in all four
            // corners; one of each colour is checked.
            mesh.DrawLOD(7, instances, { .m_pPalette = palette, .m_paletteCount = 2 });
        },
        []
        {
            EXPECT_EQ(ReadPixel(640 - 330, 360 - 250), 0xFF0000u);
            EXPECT_EQ(ReadPixel(640 + 330, 360 + 250), 0x00FF00u);
        });
    StreamMgr::Unload(loaded);
}

TEST_F(RenderResourcesDeviceTest, MeshesChangeWithTheirDistance)
{
    MeshSetData set;
    const int red = set.AddMaterial(MakeUnlit("red"));
    const int green = set.AddMaterial(MakeUnlit("green"));
    MeshSetData::Mesh& mesh = set.AddMesh();
    // AddLOD closes a level and starts the next, which counts from the given distance on: large
    // red below 10, green from 10, small red from 20.
    mesh.AddBox({ 0, 0, 5 }, { 2, 2, 2 }, red).AddLOD(10).AddBox({ 0, 0, 5 }, { 2, 2, 2 }, green).AddLOD(20);
    mesh.AddBox({ 0, 0, 5 }, { 1, 1, 1 }, red);
    mesh.m_settings.m_sortGroup = 7;
    set.AddMesh().AddBox({ 0, 0, 0 }, { 1, 1, 1 }, red).m_settings.m_sortGroup = 7;
    set.AddMesh().AddBox({ 0, 0, 0 }, { 1, 1, 1 }, red);
    set.Write(m_pack, "first");
    set.Write(m_pack, "second");
    StreamPack* const loaded = LoadPack(m_pack);
    const auto getMesh = [](const char* name, int index) -> GfxMesh&
    { return *Find<GfxMeshSet>(RESTYPE_MESH, name)->m_pMeshes[index]; };

    // A distance equal to a limit already belongs to the next level. A scale of 0.4 brings the
    // first change forward to 5 or less, yet 19 still gives level 1, so the second limit is not
    // simply 20 * 0.4 = 8.
    const struct
    {
        float m_scale;
        float m_distance;
        int m_lod;
    } cases[] = { { 1, 9, 0 }, { 1, 10, 1 }, { 1, 20, 2 }, { 1, 999, 2 }, { 0.4f, 5, 1 }, { 0.4f, 19, 1 } };
    for (const auto& c : cases)
    {
        Gfx::SetLODScale(c.m_scale);
        EXPECT_EQ(getMesh("first", 0).SelectLOD(c.m_distance), c.m_lod) << c.m_distance;
    }
    // The scale belongs to Gfx and not to the mesh, so it is set back before drawing and for the
    // tests that follow.
    Gfx::SetLODScale(1);
    RunFrame(
        [&]
        {
            LookAhead();
            const GfxMeshInstance instance = { &MatrixIdentity, {} };
            EXPECT_EQ(getMesh("first", 0).DrawLOD(1, { &instance, 1 }, {}), 1);
        },
        [] { EXPECT_EQ(ReadPixel(640, 360), 0x00FF00u); });

    // Sort groups hold a set together, and tell it from others.
    EXPECT_EQ(getMesh("first", 0).m_sortGroup, getMesh("first", 1).m_sortGroup);
    // Both sets were written with group 7, but loading gives each set a number of its own. A mesh
    // without a group has -1.
    EXPECT_NE(getMesh("first", 0).m_sortGroup, getMesh("second", 0).m_sortGroup);
    EXPECT_EQ(getMesh("second", 2).m_sortGroup, -1);
    StreamMgr::Unload(loaded);
}

TEST_F(RenderResourcesDeviceTest, ModelsLastThroughTheirFrames)
{
    const auto countModels = [] { return GameDB::GetEntries(RESTYPE_MODEL).GetCount(); };
    RenderMgrModel* const kept = RenderMgr::CreateModel("kept");
    // Released models are counted down once per call: 2 becomes 1, and the second call frees the
    // model. The kept one was not released and is passed over.
    RenderMgr::CreateModel("released")->m_releaseCountdown = 2;
    EXPECT_EQ(countModels(), 2);
    RenderResources::CountDownReleasedModels();
    EXPECT_EQ(countModels(), 2);
    RenderResources::CountDownReleasedModels();
    EXPECT_EQ(countModels(), 1);
    kept->m_releaseCountdown = RenderMgrModel::ReleaseFrames;
    // Frees released models at once, however many frames they still had.
    RenderMgr::FreeReleasedModels();
    EXPECT_EQ(countModels(), 0);
}

TEST_F(RenderResourcesDeviceTest, BoxesOfBothFramesFollowAModelThatMovedOnce)
{
    MeshSetData set;
    set.AddMesh().AddBox({ 0, 0, 0 }, { 1, 1, 1 }, set.AddMaterial(MakeUnlit("red")));
    set.Write(m_pack, "crate");
    StreamPack* const loaded = LoadPack(m_pack);
    RenderMgrModel* const model = RenderMgr::CreateModel("crate");
    model->SetMesh("crate");
    model->SetTransform(MakeTranslation({ 10, 0, 0 }));
    // The transform is set once, but m_box has an entry for each of two frames. Updating twice in
    // one frame must not use up the move, or the entry filled in the next frame would stay at the
    // old place.
    model->Update(0); // by its owner
    model->Update(0); // with all others, in the same frame
    ++frameCounter;
    model->Update(0);
    for (const Box& box : model->m_box)
        EXPECT_EQ(box.m_centre.x, 10);
    // A countdown marks the model as released, so that it is freed here, before the pack that
    // holds its mesh is unloaded.
    model->m_releaseCountdown = 1;
    RenderMgr::FreeReleasedModels();
    StreamMgr::Unload(loaded);
}

TEST_F(RenderResourcesDeviceTest, QualityDecidesWhatIsDrawn)
{
    // Quality 1 gives up the lab setting, and quality 2 the shadows as well, while forcing shader
    // level 3. Keys that are set explicitly win over what the quality implies, and -1 means that
    // no level is forced.
    const struct
    {
        std::map<const char*, int> m_config;
        bool m_shadows;
        bool m_lab;
        int m_shaderLOD;
    } cases[] = {
        { {}, true, true, -1 },
        { { { "quality", 1 } }, true, false, -1 },
        { { { "quality", 2 } }, false, false, 3 },
        { { { "quality", 2 }, { "shadows", 1 }, { "lab", 1 }, { "shaderLodBias", 1 } }, true, true, 1 },
    };
    for (const auto& c : cases)
    {
        // Starting the configuration afresh keeps the keys of one row out of the next.
        EngConfigMgr::Shutdown();
        EngConfigMgr::Init(L"");
        for (const auto& [key, value] : c.m_config)
            EngConfigMgr::SetInt(key, value);
        RenderMgr::ApplyQualitySettings();
        EXPECT_EQ(RenderMgr::GetSettings().m_shadows, c.m_shadows);
        EXPECT_EQ(RenderMgr::GetSettings().m_lab, c.m_lab);
        EXPECT_EQ(RenderMgr::GetSettings().m_forcedShaderLOD, c.m_shaderLOD);
    }
    EngConfigMgr::Shutdown();
    EngConfigMgr::Init(L"");
    RenderMgr::ApplyQualitySettings();
}
