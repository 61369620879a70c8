/*
 * Writes a collision mesh and a set of portal cells as raw words at fixed offsets, loads them and
 * asks the physics and portal code what they hold. Put fills a zeroed buffer, LoadAs packs it
 * under the name "stored", and queries follow.
 */
#include "Physics/PolySoup.h"
#include "Physics/tests/PhysicsTest.h"

#include <array>
#include <cstring>

// Resources put together word by word, without the writers that all other tests share with the readers.
namespace
{
class PhysicsStoredForms : public PhysicsTest
{
protected:
    // Each word takes as many bytes as its type, so short{ 1 } and 1 fill different space.
    template<class... Words>
    void Put(std::size_t offset, Words... words)
    {
        ((memcpy(&m_bytes[offset], &words, sizeof words), offset += sizeof words), ...);
    }

    void LoadAs(GDBResType type)
    {
        PackWriter pack;
        pack.Add(type, "stored").AddCopy(m_bytes);
        ASSERT_TRUE(Load(pack));
    }

    std::vector<std::byte> m_bytes = std::vector<std::byte>(0x400);
};
}

TEST_F(PhysicsStoredForms, ACollisionMesh)
{
    // Two blocks of eight cells along z; the only cell is (1, 0, 3), with a level triangle at height 0.5.
    Put(0x70, 1.0f, 0.5f, 3.0f, 0, 2.0f, 0.5f, 4.0f);
    Put(0xA0, 2.0f, 2.0f, 4.0f, 0, 1.0f, 1.0f, 1.0f, 0, 2.0f, 2.0f, 4.0f);
    Put(0xD0, 2, 2, 4, 2, 2, 0x130, 8, 0x140, 1, 0x160);
    Put(0x118, 1, 0, 0, 0, 0x1D0, 0x1E0);
    Put(0x130, 0, 0x140);
    // Cell (1, 0, 3) is (1, 0, 1) within the second block, and 1 + 0 * 2 + 1 * 4 = 5.
    Put(0x140 + 4 * 5, 0x160);
    Put(0x160, 0x180, 0x1B0, 0, 0x1C0, short{ 1 }, short{ 0 });
    Put(0x180, 1.0f, 0.5f, 3.0f, 0, 2.0f, 0.5f, 3.0f, 0, 1.0f, 0.5f, 4.0f, 0);
    Put(0x1B0, short{ 0 }, short{ 2 }, short{ 1 });
    // The triangle's index 1 picks 77 and 4 from the two tables below.
    Put(0x1C0, char{ 1 });
    Put(0x1D0, 0, 77);
    Put(0x1E0, 0, 4);
    LoadAs(RESTYPE_POLYSOUP);
    AddStatic("stored");

    RayQueryResult hit;
    ASSERT_TRUE(PhysIntersect::RayTest(&hit, { 1.2f, 2.5f, -0.8f }, { 0, -4, 8 }, CELL_ANY, PHYS_STATIC));
    EXPECT_TRUE(IsNear(hit.m_point, { 1.2f, 0.5f, 3.2f }));
    EXPECT_EQ(hit.m_material, 77);
    EXPECT_EQ(hit.m_triangleFlags, 4u);
}

TEST_F(PhysicsStoredForms, PortalCells)
{
    Put(0x00, 0x100, 2);
    Put(0x38, 0x200, 2);
    // Each name follows its cell number, so "yard" comes first yet is cell 1.
    Put(0x48, 2, 1, std::to_array("yard"), 0, std::to_array("hall"));
    // The first word, 84, counts from its own place to 0x180. A minimum and a size follow, so the
    // maximum x is 1 + 4 = 5.
    Put(0x100 + 44, 0x180 - (0x100 + 44), 1, 1.0f, 2.0f, 3.0f, 0, 4.0f, 5.0f, 6.0f);
    Put(0x180, 1);
    Put(0x200 + 0xA4, 1);
    Put(0x200 + 172 + 0xA4, 0, 1);
    LoadAs(RESTYPE_PORTAL);

    EXPECT_EQ(SpPortalMgr::FindCell("yard"), 1);
    EXPECT_STREQ(SpPortalMgr::GetCellName(0), "hall");
    EXPECT_EQ(SpPortalMgr::GetCellBounds(1).GetMax(), (Vec3{ 5, 7, 9 }));
    SpPortalMgr::m_bOpenCameraCellPortals = false;
    SpPortalMgr::FindVisibleCells(1, MatrixIdentity, MatrixIdentity);
    EXPECT_TRUE(SpPortalMgr::IsCellVisible(0));
}
