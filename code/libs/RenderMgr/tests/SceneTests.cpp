/*
 * Loads whole locations from files that the tests write, creates their entities and runs the
 * render manager's own frames over them. Pictures are taken from the finished scene and compared
 * as a whole or at places given in world coordinates. The tests cover drawing with and without the
 * render thread, light and shadow, settings that a location leaves out, allocations, and how long
 * released models live. The managers start anew for each test, while the device, the callbacks and
 * the configuration are shared and have to be left as they were found.
 */
#include "AnimMgr/AnimMgr.h"
#include "Entity/AnimatedObject.h"
#include "Entity/EntityMgr.h"
#include "Game/StartUp.h"
#include "GameAudio/SoundEmitterMgr.h"
#include "GameDB/EntityRef.h"
#include "GameSys/EntityFactory.h"
#include "GameUtils/LegIK.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "RenderMgr/RenderParameters.h"
#include "RenderMgr/src/RenderMgrLocal.h"
#include "RenderMgr/tests/Hall.h"
#include "RenderMgr/tests/RenderDeviceTest.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"
#include "Vfx/VfxMgr.h"
#include "gfx/GfxSheen.h"
#include "tests/support/GuardedMemory.h"

#include <atomic>
#include <cstring>
#include <vector>

namespace
{
// A location with its entities, seen by the render manager's own frames.
class SceneDeviceTest : public RenderDeviceTest
{
protected:
    static void SetUpTestSuite()
    {
        RenderDeviceTest::SetUpTestSuite();
        // The callbacks have to be registered before the first location is loaded, since its
        // nodes, parameter files and effects reach their managers through them.
        StreamMgr::RegisterLoadCallback(RESTYPE_CREATIONDATA, LevelMgr::OnCreationDataLoaded);
        StreamMgr::RegisterUnloadCallback(RESTYPE_CREATIONDATA, LevelMgr::OnCreationDataUnloaded);
        StreamMgr::RegisterLoadCallback(RESTYPE_FILE, LevelMgr::OnFileLoaded);
        StreamMgr::RegisterUnloadCallback(RESTYPE_FILE, LevelMgr::OnFileUnloaded);
        StreamMgr::RegisterLoadCallback(RESTYPE_EFFECT_DEFINITION, VfxMgr::OnEffectDefinitionLoad);
        StreamMgr::RegisterUnloadCallback(RESTYPE_EFFECT_DEFINITION, VfxMgr::OnEffectDefinitionUnload);
        VfxMgr::Init();
        RegisterEntityTypes();
    }
    static void TearDownTestSuite()
    {
        VfxMgr::WaitUntilIdle();
        VfxMgr::SignalIdle();
        VfxMgr::Term();
        RenderDeviceTest::TearDownTestSuite();
    }

    void SetUp() override
    {
        // The settings are global, so each test starts by putting the defaults back.
        RenderMgr::GetSettings() = {};
        RenderMgr::SetProjection(1.3f, 16 / 9.0f, 0.1f, 100);
        Matrix44 camera;
        // The rotation fills the whole matrix, so the translation has to come after it. The camera
        // stands 3 up and 8 back and looks slightly down, with the origin in view.
        MatrixRotationX(&camera, 0.3f);
        camera.SetTranslation({ 0, 3, -8 });
        RenderMgr::SetCameraMatrix(camera);
        FileMgr::SetSearchPaths(m_searchPaths);
        LevelMgr::Init();
        EntityMgr::Init();
        PlayerMgr::Init();
        SoundEmitterMgr::Init();
    }

    void TearDown() override
    {
        // The order matters: the render thread may still be drawing models, so it stops first.
        // Ending the entities releases their models, which are then freed, and only after that
        // does the location with their meshes go.
        RenderMgr::StopRenderThread();
        GameDB::TerminateAllEntities();
        RenderMgr::FreeReleasedModels();
        AnimMgr::FreeReleased();
        VfxMgr::Flush();
        PlayerMgr::Shutdown();
        SoundEmitterMgr::Reset();
        EntityMgr::Term();
        LevelMgr::UnloadLocation(true);
        LevelMgr::Shutdown();
        // The search paths in use until now are members of this fixture and vanish with it.
        FileMgr::SetSearchPaths(m_gamePaths);
    }

    // Without a game around him, the hero is scenery.
    static void CreateStatue(const NamedData& hero)
    {
        GDBHandle handle;
        AnimatedObject::Create(&hero, &handle);
        AnimatedObject& statue = *EntityRef<AnimatedObject>(handle).Get();
        statue.Place(GetPoseFrame(statue.m_matrix), true, true);
    }

    void Enter(const PackWriter& location, const std::string& name = "test")
    {
        // LoadLocation finds the file by its name through m_searchPaths, which lead to this
        // folder. The entities can be created only afterwards, from the nodes that loading has
        // made active.
        m_folder.Write(name + ".bin", location.Write());
        ASSERT_TRUE(LevelMgr::LoadLocation(name.c_str(), nullptr, nullptr));
        for (const NamedData* node : LevelMgr::GetActiveNamedData())
            if (node->StringEquals("EntityType", "Player"))
                CreateStatue(*node);
            else if (node->Has("EntityType"))
                EntityFactory::Create(node, nullptr);
        // Set after loading, because loading writes the location's parameters over the settings.
        RenderMgr::GetSettings().m_hdr.m_enabled = false; // it would take its time to adapt
    }

    static void RunFrames(int count = 1)
    {
        for (int i = 0; i < count; ++i)
        {
            VfxMgr::WaitUntilIdle();
            RenderMgr::UpdateFrame(1000000, 1000000);
            RenderMgr::EndFrame();
        }
    }

    // The next frame's image, before the debug views.
    static std::vector<std::uint32_t> TakePicture()
    {
        static std::vector<std::uint32_t> s_image;
        // Frames still under way must be done before the hook is set, or one of them would deliver
        // the picture. The wait after RunFrames makes sure that the image is complete before the
        // hook is removed and the copy returned.
        RenderMgr::WaitUntilDrawn();
        // The hook captures nothing, which is why the image is static.
        RenderMgr::SetVideoHook([] { s_image = ReadImage(); });
        RunFrames();
        RenderMgr::WaitUntilDrawn();
        RenderMgr::SetVideoHook(nullptr);
        return s_image;
    }

    // Projects the place with the current camera and reads the pixel it falls on, as red, green
    // and blue from 0 to 255. The place has to be in view, and nothing may stand in front of it,
    // or the colour is that of something else.
    static Vec3 GetColour(const std::vector<std::uint32_t>& image, const Vec3& place)
    {
        const RenderCamera& camera = RenderMgr::GetCamera();
        Vec3 at;
        EXPECT_TRUE(WorldToScreen(camera.m_projection, camera.m_view, &at, place, false));
        const std::uint32_t pixel = image[static_cast<std::size_t>(at.y) * Gfx::GetBackBufferWidth() +
                                          static_cast<std::size_t>(at.x)];
        return { static_cast<float>(pixel >> 16 & 255), static_cast<float>(pixel >> 8 & 255),
                 static_cast<float>(pixel & 255) };
    }

    // Members are initialised in this order, and it is needed: the prefix is made from the folder,
    // and the search path points into the prefix.
    const TestFolder m_folder;
    const std::string m_prefix = m_folder / "";
    const std::span<const SearchPath> m_gamePaths = FileMgr::GetSearchPaths();
    const SearchPath m_searchPaths[1] = { { m_prefix.c_str(), FILES_GAME } };
};
}

TEST_F(SceneDeviceTest, IsTheSameHoweverItIsDrawn)
{
    PackWriter hall;
    AddHall(hall);
    Enter(hall);
    RunFrames(2);
    const std::vector<std::uint32_t> inlined = TakePicture();
    const Vec3 clothes = GetColour(inlined, { 0, 1.3f, -5 });
    // Makes sure that there is something to see, the blue of the clothes, since empty pictures
    // would also be equal to each other.
    EXPECT_GT(clothes.z, 1.5f * clothes.x);
    RenderMgr::StartRenderThread();
    EXPECT_TRUE(TakePicture() == inlined);

    // Asks for the display mode anew while the render thread runs; the scene must come back the
    // same to the last pixel.
    Gfx::RequestDisplayMode(0);
    RunFrames();
    EXPECT_TRUE(TakePicture() == inlined);

    const HWND window = Gfx::GetWindow();
    // Tells the window that the program has lost the focus. The frame after it has to notice that
    // the device is lost, and the one after the return has to make it usable again.
    SendMessageA(window, WM_ACTIVATEAPP, FALSE, 0);
    RunFrames();
    EXPECT_EQ(Gfx::GetDeviceState(), DeviceState::Lost);
    ShowWindow(window, SW_RESTORE);
    SendMessageA(window, WM_ACTIVATEAPP, TRUE, 0);
    RunFrames();
    EXPECT_EQ(Gfx::GetDeviceState(), DeviceState::Usable);
    EXPECT_TRUE(TakePicture() == inlined);
}

TEST_F(SceneDeviceTest, IsLitAndShadowed)
{
    constexpr Vec3 InLight = { 0, 0, 0 };
    // From here towards the light, along (0.45, 0.8, -0.4), the ray enters the crate at x = -2.5
    // and a height of 0.71 and leaves through its top at x = -2.34, so the crate is in the way.
    constexpr Vec3 InShadow = { -2.9f, 0, 0.7f };
    constexpr Vec3 ByTheLamp = { 4, 0, 4 };
    PackWriter pack;
    LevelData level;
    AddSurfaces(pack);
    AddDaylight(pack, level, "g_keyLightDir float3 0.45 0.8 -0.4 g_keyLightColour float4 1 1 1 1");
    AddTerrain(pack, level, "Floor", "cloth", { 12, 1, 12 }, { 0, -1, 0 });
    AddProp(pack, level, "Crate", "planks", { 1, 1, 1 }, { -2, 0, 0 });
    AddLamp(level, "Lamp", 0xFF0000, { 4, 1, 4 }, 3);
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/test"));
    Enter(pack);

    RenderSettings& settings = RenderMgr::GetSettings();
    RunFrames(2);
    std::vector<std::uint32_t> image = TakePicture();
    const Vec3 plain = GetColour(image, InLight);
    // Compared in blue, to which the red lamp adds nothing. The lamp is in turn measured in red,
    // right below it.
    EXPECT_LT(GetColour(image, InShadow).z, 0.7f * plain.z);
    EXPECT_GT(GetColour(image, ByTheLamp).x, 1.5f * plain.x);
    settings.m_shadows = settings.m_lab = false;
    image = TakePicture();
    // Without shadows and lamps the floor is lit by daylight alone, so all three places must look
    // the same but for 2 steps of 255.
    EXPECT_NEAR(GetColour(image, InShadow).z, plain.z, 2);
    EXPECT_NEAR(GetColour(image, ByTheLamp).x, plain.x, 2);
}

// The caller has to release the model; no entity owns it.
static RenderMgrModel* PlaceModel(const char* mesh)
{
    RenderMgrModel* const model = RenderMgr::CreateModel(mesh);
    model->SetMesh(mesh);
    model->SetTransform(MatrixIdentity);
    return model;
}

TEST_F(SceneDeviceTest, NormalsAreLitAlikeAsBytesAndAsFloats)
{
    PackWriter pack;
    LevelData level;
    AddSurfaces(pack);
    AddDaylight(pack, level, "g_keyLightDir float3 0 0.8 -0.6 g_keyLightColour float4 1 1 1 1");
    MeshSetData boxes;
    const int cloth = boxes.AddMaterial(MakeMaterial("cloth"));
    boxes.AddMesh().AddBox({ -2, 0, 0 }, { 1, 1, 1 }, cloth);
    // The same box with its normals stored as floats, placed as a mirror image of the first, so
    // that the two tops should look alike.
    boxes.AddMesh().AddBox({ 2, 0, 0 }, { 1, 1, 1 }, cloth).m_floatNormals = true;
    boxes.Write(pack, "boxes");
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/test"));
    Enter(pack);
    // Leaves only the light on the surface, which depends on the normals.
    RenderMgr::GetSettings().m_shadows = false;
    RenderMgrModel* const model = PlaceModel("boxes");

    RunFrames(2);
    const std::vector<std::uint32_t> image = TakePicture();
    const float top = GetColour(image, { -2, 0.5f, 0 }).z;
    // Two black tops would also be alike, so the first must be visibly lit.
    EXPECT_GT(top, 50);
    EXPECT_NEAR(GetColour(image, { 2, 0.5f, 0 }).z, top, 0.1f * top);
    model->Release();
}

TEST_F(SceneDeviceTest, ASheenShowsWhateverWasDrawnBeforeIt)
{
    PackWriter pack;
    LevelData level;
    AddSurfaces(pack);
    AddDaylight(pack, level, "");
    MeshSetData set;
    MeshSetData::Mesh& mesh = set.AddMesh(GFX_MESH_OPAQUE | GFX_MESH_SHEEN);
    mesh.AddBox({ 0, 0, 0 }, { 2, 2, 2 }, set.AddMaterial(MakeMaterial("cloth")));
    MaterialData insideOut = MakeMaterial("cloth");
    // This box is drawn as part of the same mesh and turns the culling round. The sheen has to
    // show on the first box all the same.
    insideOut.m_states["r_cullMode"] = D3DCULL_CW;
    mesh.AddBox({ 4, 0, 0 }, { 1, 1, 1 }, set.AddMaterial(insideOut));
    set.Write(pack, "pickup");
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/test"));
    Enter(pack);
    RenderMgrModel* const model = PlaceModel("pickup");
    constexpr Vec3 Front = { 0, 0, -1 };
    RunFrames(2);
    const float plain = GetColour(TakePicture(), Front).x;

    model->m_sheen = GfxSheen::RegisterSheenObject(0xFFFF0000, 2, 1, 0);
    GfxSheen::Start(model->m_sheen);
    // The fade is set by hand, so the next picture shows the sheen in full instead of on its way
    // in.
    Gfx::GetScreenState().m_sheen.m_objects[model->m_sheen].m_fade = 1;
    EXPECT_GT(GetColour(TakePicture(), Front).x, plain + 50);
    GfxSheen::UnregisterAll();
    // The picture must return to exactly the old colour: a sheen may leave no state behind.
    EXPECT_EQ(GetColour(TakePicture(), Front).x, plain);
    model->Release();
}

TEST_F(SceneDeviceTest, WhatALocationDoesNotNameIsAsInAFreshProgram)
{
    RenderSettings& settings = RenderMgr::GetSettings();
    for (const int byte : { 0, 1 }) // of every setting: no default is like both
    {
        // Overwrites each parameter with the same byte throughout, so a field that loading does
        // not reset keeps a value that differs from its default.
        const auto spoil = [byte](const char*, auto& field) { memset(&field, byte, sizeof field); };
        ForEachLightParameter(settings, spoil);
        ForEachImageParameter(settings, spoil);
        PackWriter pack;
        LevelData level;
        AddDaylight(pack, level, "BLOOM_power float 7");
        level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/test"));
        Enter(pack);

        RenderSettings expected;
        expected.m_hdr.m_enabled = false; // as Enter leaves it
        expected.m_bloom.m_power = 7;
        // Loading brings the direction to length 1, which can change its last digits. It is
        // therefore taken over here and compared with a tolerance in the next line.
        expected.m_keyLightDir = settings.m_keyLightDir; // now of the exact length
        EXPECT_NEAR(settings.m_keyLightDir.x, RenderSettings().m_keyLightDir.x, 0.001f);
        EXPECT_EQ(DescribeRenderSettings(settings), DescribeRenderSettings(expected));
        // The second round needs the location to be loaded again over newly spoilt settings.
        LevelMgr::UnloadLocation(true);
    }
}

TEST_F(SceneDeviceTest, LargeLocationsEndInFogAtTheLowestQuality)
{
    PackWriter pack;
    LevelData level;
    AddDaylight(pack, level, "g_ClearColor float4 0 0 0 1 g_fogColour float4 1 0.5 0.25 0");
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/test"));
    LevelData().Write(pack.Add(RESTYPE_CREATIONDATA, "missions/test"));
    // The fog depends on which location it is, so this one is entered under another name than
    // "test".
    Enter(pack, "hc_wv");
    EXPECT_TRUE(LevelMgr::SetMission("test", true));
    // The location has no objects, so the first pixel shows the clear colour, and at the highest
    // quality that is the black it names.
    EXPECT_EQ(TakePicture()[0], 0u);
    EngConfigMgr::SetInt("quality", 2);
    // At quality 2 the fog colour takes its place. 0.5 * 255 and 0.25 * 255 are cut to 127 and 63,
    // giving 0x7F and 0x3F.
    EXPECT_EQ(TakePicture()[0], 0xFF7F3Fu);
    EngConfigMgr::SetInt("quality", 0);
    LevelMgr::ClearMission();
}

// Atomic because the render thread may allocate too, and outside the test because the allocation
// hook cannot capture anything.
static std::atomic<int> s_allocationCount;

TEST_F(SceneDeviceTest, WarmFramesAllocateNothing)
{
    PackWriter hall;
    AddHall(hall);
    Enter(hall);
    RenderMgr::StartRenderThread();
    // The first frames may allocate what later ones use again. Waiting for them to be drawn keeps
    // their allocations out of the count.
    RunFrames(3);
    RenderMgr::WaitUntilDrawn();
    // Counts and then allocates as before. GuardedFree stays the same, so blocks from before and
    // after the change can be freed alike.
    MemMgr::UseGuardedAllocations(
        [](std::size_t size, std::size_t alignment)
        {
            ++s_allocationCount;
            return GuardedAlloc(size, alignment);
        },
        GuardedFree);
    RunFrames(3);
    RenderMgr::WaitUntilDrawn();
    MemMgr::UseGuardedAllocations(GuardedAlloc, GuardedFree);
    EXPECT_EQ(s_allocationCount, 0);
}

TEST_F(SceneDeviceTest, ReleasedModelsStayForTheFramesThatShowThem)
{
    PackWriter pack;
    LevelData level;
    AddSurfaces(pack);
    AddTerrain(pack, level, "Block", "tiles", { 2, 2, 2 }, { 0, 0, 0 });
    level.Write(pack.Add(RESTYPE_CREATIONDATA, "world/test"));
    Enter(pack);
    PooledList<GDBEntry>& models = GameDB::GetEntries(RESTYPE_MODEL);
    // The block is the only thing in the location, so the first model is its own.
    RenderMgrModel* const model = static_cast<RenderMgrModel*>(models.GetFirst()->m_pData);
    RunFrames();
    EXPECT_EQ(model->m_culled, 0);
    // The block is 2 high and stands on the ground, so its centre is at 1.
    EXPECT_FLOAT_EQ(model->m_box[0].m_centre.y, 1);
    Matrix44 behind = MatrixIdentity;
    // The camera stands at z = -8 and looks towards positive z, so -20 is behind it.
    behind.SetTranslation({ 0, 0, -20 });
    model->SetTransform(behind);
    RunFrames();
    EXPECT_EQ(model->m_culled, 1);

    GameDB::TerminateAllEntities();
    // The model is still there after all but one of its frames and goes with the last, so the
    // pointer must not be used after that.
    RunFrames(RenderMgrModel::ReleaseFrames - 1);
    EXPECT_EQ(models.GetCount(), 1);
    RunFrames();
    EXPECT_EQ(models.GetCount(), 0);
}

TEST(RenderMeshes, ShaderLevelsFollowTheDistance)
{
    const struct
    {
        // The lowest level allowed: 2 lifts a near object to level 2, and -1 counts as 0.
        std::int32_t minimum;
        float distance;
        // -1 leaves the choice to the distance. A forced level is held to the last one, so 7 gives
        // 3, with no blending.
        std::int32_t forced;
        std::int32_t level;
        float blend;
    } cases[] = {
        { 0, 5, -1, 0, 0 },     { 0, 15, -1, 0, 0.5f }, { 0, 44, -1, 1, 0.4f }, { 0, 60, -1, 2, 1 },
        { 0, 60.1f, -1, 3, 1 }, { 2, 5, -1, 2, 0 },     { 0, 5, 7, 3, 0 },      { -1, 5, -1, 0, 0 },
    };
    for (const auto& c : cases)
    {
        // Starts at a value that no case expects, so a blend that is not written would show.
        float blend = -1;
        // Distances above 40 are tried with a scale of 2. There 60 is still level 2 with its blend
        // complete, and 60.1 is already level 3.
        const float scale = c.distance > 40 ? 2 : 1;
        EXPECT_EQ(RenderMeshes::SelectShaderLOD(c.minimum, &blend, scale, c.distance, c.forced), c.level);
        EXPECT_NEAR(blend, c.blend, 0.001f) << c.distance;
    }
}
