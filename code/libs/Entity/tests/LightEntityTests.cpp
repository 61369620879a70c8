/*
 * Builds a light entity from a hand-made settings node and checks the render light that comes out
 * of it. The same node is then refilled with other light types and passed to a live edit, which
 * has to swap the light while the entity itself stays.
 */
#include "Entity/LightEntity.h"

#include "tests/support/DataTest.h"

#include <cmath>

class LightEntityTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        EntityMgr::Init();
        m_header.Init(1, 0, 32);
    }
    void TearDown() override
    {
        GameDB::TerminateAllEntities();
        EntityMgr::Term();
        m_header.Free();
        DataTest::TearDown();
    }

    // One node is refilled on every call, so the pointer from an earlier call then shows the new
    // settings.
    NamedData* MakeNode(const char* type)
    {
        m_node.Begin(&m_header);
        m_node.AddString("Name", "lamp");
        m_node.AddString("LightType", type);
        m_node.AddVector("Position", { 1, 2, 3 });
        m_node.AddInt("Colour", 0xFF0000);
        m_node.AddFloat("Intensity", 2);
        m_node.AddFloat("Range", 5);
        m_node.AddFloat("FalloffStart", 1);
        return &m_node;
    }
    static int Count(GDBResType type) { return GameDB::GetEntries(type).GetCount(); }

    NamedDataHeader m_header;
    NamedData m_node;
};

TEST_F(LightEntityTest, MakesTheLightOfItsSettings)
{
    const auto cosine = [](float degrees) { return std::cos(degrees * Pi / 180); };
    GDBHandle handle;
    ASSERT_TRUE(LightEntity::Create(MakeNode("SPOT"), &handle));
    LightEntity& entity = *static_cast<LightEntity*>(GameDB::GetData(&handle));
    const RenderSpotLight& spot = *entity.m_pSpot;
    EXPECT_TRUE(spot.m_enabled);
    // The node gives no angles, so 20 and 30 degrees are what the entity falls back to.
    EXPECT_FLOAT_EQ(spot.m_cosInnerAngle, cosine(20));
    EXPECT_FLOAT_EQ(spot.m_cosOuterAngle, cosine(30));
    EXPECT_EQ(spot.m_position.z, 3);
    // Red is full and the intensity is 2, so red becomes 1 * 2 = 2 and blue stays 0.
    EXPECT_EQ(spot.m_colour.x, 2);
    EXPECT_EQ(spot.m_colour.z, 0);
    EXPECT_EQ(spot.m_direction.y, -1);

    EntityMgr::LiveEdit(MakeNode("STRIP"));
    EXPECT_EQ(Count(RESTYPE_SPOTLIGHT), 0);
    EXPECT_EQ(entity.m_pStrip->m_length, 2);
    EXPECT_EQ(entity.m_pStrip->m_direction.x, 1);
    EntityMgr::LiveEdit(MakeNode("CANDLE"));
    // A candle is counted among the strip lights.
    EXPECT_EQ(Count(RESTYPE_STRIPLIGHT), 1);
    EntityMgr::LiveEdit(MakeNode("DIRECTIONAL"));
    EXPECT_EQ(Count(RESTYPE_STRIPLIGHT), 0);
    EXPECT_EQ(entity.m_lightType, LIGHT_DIRECTIONAL);
}
