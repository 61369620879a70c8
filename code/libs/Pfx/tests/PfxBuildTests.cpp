/*
 * Checks what live effects become when a frame is prepared for drawing: vertices, indices,
 * instances, records and their order. A test describes an effect through m_layer, then Build(age)
 * loads it afresh, starts it, moves it to that age and prepares the frame. Counts are read from
 * the returned slot, and vertices through GetVertices, which looks into the current build slot and
 * must be asked for the vertex type that the layer's format produces.
 */
#include "Base/Utils.h"
#include "Pfx/src/PfxBuild.h"
#include "Pfx/tests/TestEffects.h"
#include "RenderMgr/tests/RenderDeviceTest.h"
#include "SampleData/Formats/ShaderData.h"
#include "gfx/GfxBuffers.h"

#include <cmath>

namespace
{
// The camera stands at the origin and looks along z.
class PfxBuildDeviceTest : public RenderDeviceTest, protected TestEffects
{
protected:
    void SetUp() override { Pfx::Init(&m_system); }
    void TearDown() override
    {
        // KillAll walks the pools and unloads the packs, so it has to come before Term.
        KillAll();
        Pfx::Term();
    }

    static const PfxVB& Build()
    {
        Pfx::BeginRenderFrame();
        return Pfx::PrepareRender(0);
    }
    // m_data alone, at that age.
    const PfxVB& Build(double age, PackWriter pack = {})
    {
        // This also unloads the pack of an earlier call, so a test may alter m_data and build
        // again.
        KillAll();
        Start(Load(m_data, std::move(pack)));
        Update({ 0, age });
        return Build();
    }

    template<class Vertex = PfxIonBasicVertex>
    static std::span<const Vertex> GetVertices()
    {
        const PfxVB::Vertices& vertices =
            Pfx::GetBuildSlot().m_vertices[std::is_same_v<Vertex, PfxIonVertex>];
        return { static_cast<const Vertex*>(vertices.m_pBuffer->m_pData.Get()), vertices.m_used };
    }

    static PfxTexCoords Halves(float u, float v, float nextU, float nextV)
    {
        return { FloatToHalf(u), FloatToHalf(v), FloatToHalf(nextU), FloatToHalf(nextV) };
    }

    EffectData m_data;
    EffectData::Layer& m_layer = m_data.AddLayer("").Burst(1).At({ 0, 0, 5 });
};
}

TEST_F(PfxBuildDeviceTest, AQuadLiesAroundItsPivotWithTwoFramesOfItsFlipbook)
{
    // A pivot at a quarter of the width 2 puts the sides at -0.5 and 1.5; at 0 of the height 4 the
    // quad reaches from 0 to 4. At this age the flipbook is halfway between frame 3, the last of
    // the upper row, and frame 4, the first of the lower.
    m_layer.Size({ 2, 4, 0 }).Pivot({ 0.25f, 0, 0 }).Flipbook(4, 2).Bright(3).Colour(0x80102030);
    m_layer.m_record.m_flipU = PFX_FLIP_ALWAYS;
    Build(3.5 / 8);
    const std::span<const PfxIonBasicVertex> quad = GetVertices();
    ASSERT_EQ(quad.size(), 4u);
    EXPECT_TRUE(IsAt(quad[0].m_position, { -0.5f, 0, 5 }));
    EXPECT_TRUE(IsAt(quad[2].m_position, { 1.5f, 4, 5 }));
    // The flip swaps the sides of a cell: frame 3 spans 0.75 to 1 and begins at 1, frame 4 spans 0
    // to 0.25 and begins at 0.25.
    EXPECT_EQ(quad[0].m_uv, Halves(1, 0.5f, 0.25f, 1));
    EXPECT_EQ(quad[2].m_uv, Halves(0.75f, 0, 0, 0.5f));
    EXPECT_NEAR(quad[0].m_frameBlend, 0.5f, 0.001f);
    EXPECT_EQ(quad[0].m_intensity, 3);
    EXPECT_EQ(quad[0].m_colour, 0x80102030);

    m_layer.m_record.m_nearDistance = 5.1f;
    EXPECT_EQ(Build(0).m_effectCount, 0u);
}

TEST_F(PfxBuildDeviceTest, ANewbornStreakLiesAlongWhereItWillGo)
{
    // At age 0 nothing has been travelled, so the direction has to come from the velocity. The 2
    // of the size becomes the length along x.
    m_layer.As(PFX_MOTION_QUADS).Velocity({ 3, 0, 0 }).Size({ 1, 2, 0 }).m_record.m_vertexFormat = PFX_ION;
    Build(0);
    const std::span<const PfxIonVertex> quad = GetVertices<PfxIonVertex>();
    ASSERT_EQ(quad.size(), 4u);
    EXPECT_TRUE(IsAt(quad[1].m_position - quad[0].m_position, { 2, 0, 0 }));
    EXPECT_TRUE(IsAt(quad[0].m_normal, { 0, 0, -1 }));
    EXPECT_TRUE(IsAt(quad[0].m_binormal, { 1, 0, 0 }));
    EXPECT_EQ(quad[0].m_colour, 0xFF838383); // white, as light wants it
}

TEST_F(PfxBuildDeviceTest, ShapesKeepToTheirLimitsAndFaceOutwards)
{
    // Counts are for one particle. A cone of 5 has 5 + 1 vertices and 2 * 5 + 4 indices, and one
    // of 500 stops at the counts for 400. Too few divisions give no shape at all.
    const struct
    {
        PfxRenderType type;
        int divisions;
        std::size_t vertices;
        std::uint32_t indices;
    } cases[] = {
        { PFX_TUBES, 250, 404, 404 }, { PFX_TUBES, 0, 0, 0 },   { PFX_CONES, 500, 401, 804 },
        { PFX_CONES, 5, 6, 14 },      { PFX_CONES, 0, 0, 0 },   { PFX_SPHERES, 100, 861, 1642 },
        { PFX_SPHERES, 10, 45, 74 },  { PFX_SPHERES, 3, 0, 0 },
    };
    m_layer.Burst(2).m_record.m_vertexFormat = PFX_ION;
    for (const auto& c : cases)
    {
        SCOPED_TRACE(testing::Message() << c.type << " of " << c.divisions);
        m_layer.As(c.type, c.divisions);
        const PfxVB& slot = Build(0);
        const std::span<const PfxIonVertex> vertices = GetVertices<PfxIonVertex>();
        ASSERT_EQ(vertices.size(), 2 * c.vertices);
        ASSERT_EQ(slot.m_indexCount, 2 * c.indices);
        for (const PfxIonVertex& vertex : vertices)
            ASSERT_GT(vertex.m_normal.Dot(vertex.m_position - Vec3{ 0, 0, 5 }), 0);

        // All triangles turn the same way, and none joins the two particles.
        const auto* const indices = static_cast<const std::uint32_t*>(slot.m_pIndices->m_pData.Get());
        // Corners taken from the centre span a signed volume, whose sign tells which way a
        // triangle turns. A strip reverses every second triangle, hence the factor for odd i. Flat
        // triangles do not count, and of the two tallies one must stay zero.
        int turns[2] = {};
        for (std::uint32_t i = 0; i + 2 < slot.m_indexCount; ++i)
        {
            const auto corner = [&](int k) { return vertices[indices[i + k]].m_position - Vec3{ 0, 0, 5 }; };
            const float volume = corner(0).Cross(corner(1)).Dot(corner(2)) * (i % 2 ? -1 : 1);
            if (std::abs(volume) > 1e-5f)
                ++turns[volume > 0];
        }
        EXPECT_EQ(turns[0] * turns[1], 0);
    }
}

TEST_F(PfxBuildDeviceTest, AChainNeedsTwoParticlesAndItsTextureRunsAlongIt)
{
    m_layer = EffectData::Layer("", ParticleLook::Plain);
    m_layer.As(PFX_MOTION_CHAIN).Rate(10).At({ 0, 0, 5 }).Velocity({ 1, 0, 0 }).Size({ 1, 0, 0 });
    m_layer.m_record.m_chainTextureScale = 0.5f;
    EXPECT_EQ(Build(0.05).m_emitterCount, 0u);
    Build(0.25);
    const std::span<const PfxIonBasicVertex> pairs = GetVertices();
    ASSERT_EQ(pairs.size(), 6u);
    // A particle stays with the emitter until the next is born, so those of 0, 0.1 and 0.2 have
    // flown for 0.15, 0.05 and 0 seconds. The texture advances 0.5 per birth interval, and the
    // newest is half an interval old, which adds 0.25.
    const float places[][2] = { { 0.15f, 0 }, { 0.05f, 0.5f }, { 0, 0.75f } };
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_TRUE(IsAt(pairs[2 * i].m_position, { places[i][0], 0.5f, 5 }, 0.01f)) << i;
        EXPECT_EQ(pairs[2 * i + 1].m_uv, Halves(places[i][1], 1, places[i][1], 1)) << i;
    }
}

TEST_F(PfxBuildDeviceTest, ParticlesAreSortedAsTheirLayerSays)
{
    // The oldest has passed the camera, the second is nearest.
    m_layer = EffectData::Layer("", ParticleLook::Plain);
    m_layer.As(PFX_ORIENTED_QUADS).Rate(10).At({ 0, 0, 5 }).Velocity({ 0, 0, -30 });
    // The ages are 0.3, 0.2 and 0.1, so the depths are 5 - 9, 5 - 6 and 5 - 3. The farthest is
    // found by distance on either side of the camera: 4, 2, 1.
    const std::pair<PfxParticleSort, std::vector<int>> cases[] = {
        { PFX_OLDEST_FIRST, { -4, -1, 2 } },
        { PFX_NEWEST_FIRST, { 2, -1, -4 } },
        { PFX_FARTHEST_FIRST, { -4, 2, -1 } },
    };
    for (const auto& [mode, expected] : cases)
    {
        m_layer.m_record.m_particleSort = mode;
        Build(0.3);
        std::vector<int> depths;
        for (std::size_t i = 0; i < GetVertices().size(); i += 4)
            depths.push_back(std::lround(GetVertices()[i].m_position.z));
        EXPECT_EQ(depths, expected) << mode;
    }
}

TEST_F(PfxBuildDeviceTest, WeatherWrapsAroundTheCameraUnlessItHasNoRadius)
{
    // Radius 5 makes a box 10 wide around the camera: 21 - 20 is 1, -20 + 20 is 0, 45 - 40 is 5.
    // Size 0 puts the corners on the particle itself.
    m_layer.At({ 21, -20, 45 }).With(PFX_LAYER_WRAPS_CAMERA).Size(0);
    for (const auto& [radius, place] :
         { std::pair(5.0f, Vec3{ 1, 0, 5 }), std::pair(0.0f, Vec3{ 21, -20, 45 }) })
    {
        m_layer.Key().m_wrapRadius = radius;
        Build(0);
        ASSERT_EQ(GetVertices().size(), 4u);
        EXPECT_TRUE(IsAt(GetVertices()[0].m_position, place));
    }
}

TEST_F(PfxBuildDeviceTest, DistanceFadesEffectsAndHidesLayers)
{
    const float distances[] = { 100, 20 };
    m_system.m_lodDistances = distances;
    m_layer.m_record.m_lodIndex = 1;
    PfxEffect* const effect = Start(m_data);
    effect->m_fadeStartDistance = 10;
    effect->m_fadeEndDistance = 30;
    Update({ 0 });
    // The fade is (z - 10) / (30 - 10), held between 0 and 1, so 15 gives 0.25. Index 1 picks the
    // distance 20, beyond which the layer is not drawn though the fade is still worked out.
    for (const auto& [z, fade] : { std::pair(5.0f, 0.0f), std::pair(15.0f, 0.25f), std::pair(40.0f, 1.0f) })
    {
        effect->m_world.SetTranslation({ 0, 0, z });
        Build();
        EXPECT_EQ(effect->m_fade, fade);
        ASSERT_EQ(effect->m_pRenderRecord != nullptr, z < 20);
        if (z < 20)
        {
            EXPECT_EQ(effect->m_pRenderRecord->m_sortDistance, z * z);
        }
    }
}

TEST_F(PfxBuildDeviceTest, WhatDoesNotFitASlotIsDropped)
{
    // A quad takes six indices, so of 9000 particles 8191 are kept, or 4095 in the PFX_ION format.
    m_layer.Burst(9000);
    EXPECT_EQ(Build(0).m_emitters[0].m_count, 8191u * 6);
    m_layer.m_record.m_vertexFormat = PFX_ION;
    EXPECT_EQ(Build(0).m_emitters[0].m_count, 4095u * 6);
    m_layer.m_record.m_vertexFormat = static_cast<PfxVertexFormat>(5);
    EXPECT_EQ(Build(0).m_emitterCount, 0u);

    PackWriter pack;
    MeshSetData mesh;
    mesh.AddMesh().AddBox({}, { 1, 1, 1 }, mesh.AddMaterial({}));
    mesh.Write(pack, "box");
    m_layer.Mesh("box").m_record.m_vertexFormat = PFX_ION_BASIC;
    const PfxVB& slot = Build(0, std::move(pack));
    EXPECT_EQ(slot.m_emitters[0].m_count, PfxVB::MaxInstances);
    EXPECT_TRUE(IsAt(slot.m_instances[0].GetTranslation(), { 0, 0, 5 }));

    KillAll();
    EffectData three;
    for (int i = 0; i < 3; ++i)
        three.AddLayer("").Burst(1).At({ 0, 0, 5 });
    const PfxEffectDefinition* const definition = Load(three);
    for (int i = 0; i < 1000; ++i)
        Start(definition);
    Update({ 0 });
    EXPECT_EQ(Build().m_emitterCount, PfxVB::MaxRecords);
}

// The flares are ended first, since they point at their effects.
TEST_F(PfxBuildDeviceTest, EndsWithLiveFlaresAndMoreOfThemThanItCanShow)
{
    m_data.AddFlare("").Add(1, 0.1f, 0xFFFFFFFF);
    const PfxEffectDefinition* const definition = Load(m_data);
    for (int i = 0; i < 400; ++i)
        Start(definition);
    Update({ 0 });
    Pfx::PrepareLensFlares(1);
    Pfx::Term();
    // TearDown kills and terminates once more, so the system has to be up again.
    Pfx::Init(&m_system);
}
