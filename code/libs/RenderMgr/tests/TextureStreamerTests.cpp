/*
 * Checks that a streamed texture takes the place of the small one in a loaded mesh while the
 * camera is near, and gives way to it again once the camera is far off or the streamer closes. The
 * pack holds both small textures, and a second file holds a 64 by 64 "wall" only. The widths seen
 * through the mesh's samplers show which texture is in use.
 */
#include "RenderMgr/TextureStreamer.h"

#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/tests/RenderDeviceTest.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ShaderData.h"
#include "gfx/GfxMtl.h"

namespace
{
class TextureStreamerDeviceTest : public RenderDeviceTest
{
};
}

TEST_F(TextureStreamerDeviceTest, ShowsLargeTexturesNearTheCamera)
{
    PackWriter pack;
    AddMaterialShaders(pack, { "unlit" });
    AddTexture(pack, "wall", Picture(0xFF808080));
    AddTexture(pack, "floor", Picture(0xFF808080));
    MeshSetData set;
    const MaterialData material = { .m_shaders = "unlit",
                                    .m_textures = { { "t_colour", "wall" }, { "t_colour2", "floor" } } };
    set.AddMesh(GFX_MESH_STREAMED).AddBox({ 0, 0, 0 }, { 2, 2, 2 }, set.AddMaterial(material));
    set.Write(pack, "room");
    StreamPack* const loaded = LoadPack(pack);

    PackWriter large;
    AddStreamedTexture(large, "wall", Picture(64, 64, [](int, int) { return 0xFF808080; }));
    const TestFolder folder;
    TextureStreamer::Open(folder.Write("room_tex.bin", large.Write()).c_str());

    RenderMgrModel* const model = RenderMgr::CreateModel("room");
    model->SetMesh("room");
    const GfxSamplerEntry* const samplers =
        Find<GfxMeshSet>(RESTYPE_MESH, "room")->m_pMeshes[0]->m_pMaterials->m_samplers;
    // Follows the sampler's texture pointer anew on each call, so it also sees a texture that was
    // exchanged.
    const auto getWidth = [samplers](int i) { return samplers[i].m_pTexture->m_width; };
    const auto runFrames = [](std::uint32_t width, const auto& getWidth)
    {
        // Gives up after 200 rounds of at least 10 ms, about two seconds, so a texture that never
        // comes fails the check after it instead of hanging the test.
        for (int i = 0; i < 200 && getWidth(0) != width; ++i)
        {
            TextureStreamer::Update();
            Sleep(10);
        }
    };

    runFrames(64, getWidth);
    EXPECT_EQ(getWidth(0), 64u);
    EXPECT_EQ(getWidth(1), 1u); // the file has no other one

    Matrix44 far = MatrixIdentity;
    far.SetTranslation({ 0, 0, 22 });
    RenderMgr::SetCameraMatrix(far);
    // One update must be enough here: going back to the small texture waits for no file.
    TextureStreamer::Update();
    EXPECT_EQ(getWidth(0), 1u);

    RenderMgr::SetCameraMatrix(MatrixIdentity);
    runFrames(64, getWidth);
    EXPECT_EQ(getWidth(0), 64u);
    TextureStreamer::Close();
    EXPECT_EQ(getWidth(0), 1u);

    // The model goes before the pack, whose mesh it uses.
    model->m_releaseCountdown = 1;
    RenderMgr::FreeReleasedModels();
    StreamMgr::Unload(loaded);
}
