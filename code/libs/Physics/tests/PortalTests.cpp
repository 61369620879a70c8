/*
 * Tests how space is divided into cells joined by portals: which cells a camera sees, in which
 * cell a point or an object lies, and which cells a query has to visit. LoadRooms loads the
 * openings first, as these create the cells, then puts a floor into each cell and builds the tree.
 * Results are compared as strings of cell names, so a wrong set or order can be read directly from
 * a failure.
 */
#include "Physics/tests/PhysicsTest.h"
#include "SampleData/Formats/PortalData.h"

namespace
{
// Rooms of 10 m: A, B and C in a row along z, with doors in the middle. D lies to the right of B, and E
// behind a window in the left wall of A.
class PortalCells : public PhysicsTest
{
protected:
    static constexpr Vec3 Centres[] = {
        { 0, 0, 0 }, { 0, 0, 10 }, { 0, 0, 20 }, { 10, 0, 10 }, { -10, 0, 0 }
    };

    void LoadRooms()
    {
        PackWriter pack;
        // The order of the names numbers the cells: A is 0, B 1, C 2, D 3 and E 4, the same as the
        // indices of Centres and m_floors.
        PortalData()
            .AddOpening("A", "B", { 0, 1, 5 }, { 2, 2, 0 })
            .AddOpening("B", "C", { 0, 1, 15 }, { 2, 2, 0 })
            .AddOpening("B", "D", { 5, 1, 12 }, { 0, 2, 2 })
            .AddOpening("A", "E", { -5, 1, 0 }, { 0, 2, 2 }, true)
            .Write(pack, "rooms");
        m_pRooms = Load(pack);
        for (int cell = 0; cell < 5; ++cell)
            m_floors[cell] = AddStatic(
                CollisionMeshData().AddBox({ 0, -0.5f, 0 }, { 10, 1, 10 }).AddBox({ 4, 2, 4 }, { 1, 4, 1 }),
                At(Centres[cell]), cell);
        PhysicsMgr::BuildQuadTree();
    }

    static std::string GetVisible(const Vec3& eye, float degrees)
    {
        Matrix44 view;
        Matrix44 projection;
        // The view matrix is the inverse of the camera's place in the world.
        MatrixInvertOrthonormal(&view, At(eye, TurnedBy(degrees)));
        MatrixPerspective(&projection, 1.5f, 1, 0.1f, 100);
        SpPortalMgr::FindVisibleCells(SpPortalMgr::GetCellOfPoint(eye), view, projection);
        std::string names;
        // Going by number makes the string independent of the order in which the cells were found.
        for (int cell = 0; cell < SpPortalMgr::GetCellCount(); ++cell)
            names += SpPortalMgr::IsCellVisible(cell) ? SpPortalMgr::GetCellName(cell) : "";
        return names;
    }

    static std::string Take(CellQueryList* list)
    {
        std::string names;
        // Keeps the order of the list, with "-" for the outside. The list is given back here, so a
        // caller must not use it again.
        for (const int cell : list->GetCells())
            names += cell < 0 ? "-" : SpPortalMgr::GetCellName(cell);
        SpPortalMgr::FreeCellList(list);
        return names;
    }

    StreamPack* m_pRooms = nullptr;
    StaticObj* m_floors[5] = {};
};
}

TEST_F(PortalCells, TheCameraSeesWhatTheChainsOfPortalsAllow)
{
    // Without cells the outside is visible; once there are some, it no longer is by default.
    EXPECT_TRUE(SpPortalMgr::IsCellVisible(CELL_OUTSIDE));
    LoadRooms();
    EXPECT_FALSE(SpPortalMgr::IsCellVisible(CELL_OUTSIDE));
    const struct
    {
        Vec3 eye;
        float degrees;
        const char* strictly;
        // With this switch the portals of the camera's own cell neither hide nor narrow anything;
        // those farther on still do. Looking from A away from B adds B but not C. Looking along
        // the row adds D, whose door in B lies outside what the door of A lets through.
        const char* withOwnPortalsOpen;
    } cases[] = {
        { { 0, 1, 0 }, 0, "ABCE", "ABCDE" },   { { 0, 1, 0 }, 180, "AE", "ABE" },
        { { -3, 1, 1 }, 20, "ABDE", "ABCDE" }, { { 0, 1, 20 }, 180, "ABC", "ABCD" },
        { { 0, 1, 20 }, 0, "C", "BC" },        { { 0, 1, 4.9f }, 30, "ABCDE", "ABCDE" },
    };
    for (const auto& c : cases)
    {
        SpPortalMgr::m_bOpenCameraCellPortals = false;
        EXPECT_EQ(GetVisible(c.eye, c.degrees), c.strictly) << c.eye.z << ' ' << c.degrees;
        SpPortalMgr::m_bOpenCameraCellPortals = true;
        EXPECT_EQ(GetVisible(c.eye, c.degrees), c.withOwnPortalsOpen) << c.eye.z << ' ' << c.degrees;
    }
    // The last case saw every room, so this sets a smaller known result for the next line to leave
    // unchanged.
    EXPECT_EQ(GetVisible({ 0, 1, 20 }, 0), "BC");
    EXPECT_EQ(GetVisible({ 0, 1, -50 }, 0), "BC") << "from the outside nothing changes";
}

TEST_F(PortalCells, APointIsInTheCellOfTheGroundUnderIt)
{
    LoadRooms();
    // The point is inside the floor of B, 0.4 m below its top, and still counts as being in B.
    EXPECT_EQ(SpPortalMgr::GetCellOfPoint({ 0, -0.4f, 10 }, 4), 1);
    EXPECT_EQ(SpPortalMgr::GetCellOfPoint({ 10, 99, 10 }), 3);
    // From 99 m up the ground is found, from 100 m it is not, and the second argument is the
    // answer.
    EXPECT_EQ(SpPortalMgr::GetCellOfPoint({ 10, 100, 10 }, 2), 2);
    EXPECT_EQ(SpPortalMgr::GetNamedCell("C", {}), 2);
    // An unknown name falls back to the cell of the point, no name at all to the outside.
    EXPECT_EQ(SpPortalMgr::GetNamedCell("cellar", Centres[3]), 3);
    EXPECT_EQ(SpPortalMgr::GetNamedCell(nullptr, Centres[3]), CELL_OUTSIDE);

    const GDBHandle* const body = &AddKinematic(PRIM_SPHERE, { 1, 0, 0 }, At({ 0, 1, 5.06f }))->m_handle;
    // A move of 2 cm is ignored, so the entry keeps 5.06. At 30 there is no ground: the place is
    // updated, but the body stays in cell 0, where it was last.
    for (const auto& [z, cell] : { std::pair{ 5.04f, 1 }, { 4, 0 }, { 30, 0 }, { 16, 2 } })
    {
        SpPortalMgr::UpdateObject(body, At({ 0, 1, z }));
        EXPECT_EQ(SpPortalMgr::GetObjectCell(body), cell) << z;
        EXPECT_EQ(GameDB::GetEntry(body)->m_transform.GetTranslation().z, z == 5.04f ? 5.06f : z);
    }
    // CELL_ANY is good for asking, not for living in: the object goes to the outside.
    SpPortalMgr::AddObject(body, CELL_ANY, MatrixIdentity);
    EXPECT_EQ(SpPortalMgr::GetObjectCell(body), CELL_OUTSIDE);
}

TEST_F(PortalCells, QueriesReachTheCellsOnTheirWay)
{
    LoadRooms();
    // The door between B and C is at z = 15, so 14 ends before it and 16 beyond it.
    EXPECT_EQ(Take(SpPortalMgr::GetCellsOnSegment({ 0, 1, 0 }, 0, { 0, 1, 14 })), "AB");
    EXPECT_EQ(Take(SpPortalMgr::GetCellsOnSegment({ 0, 1, 0 }, 0, { 0, 1, 16 })), "ABC");
    // The ball is 1 m from the sides at x = 5 and z = 15 and reaches over both. That is enough,
    // although the doors themselves are farther away than 1.1 m.
    EXPECT_EQ(Take(SpPortalMgr::GetCellsInSphere(1, { 4, 1, 14 }, 1.1f)), "BCD");
    // The box crosses z = 15 but only touches x = 5, and touching does not count.
    EXPECT_EQ(Take(SpPortalMgr::GetCellsInBox(1, Box{ { 4, 1, 14 }, { 1, 1, 2 } })), "BC");
    // Turned by 90 degrees, the half length of 2 lies along x and reaches from 2 to 6, past D's
    // side at 5.
    EXPECT_EQ(Take(SpPortalMgr::GetCellsInBox(
                  1, Intersect::MakeOBB(At({ 4, 1, 10 }, TurnedBy(90)), { {}, { 0.5f, 1, 2 } }))),
              "BD");
    // The cell itself comes first, then its neighbours in the order of the openings.
    EXPECT_EQ(Take(SpPortalMgr::GetCellAndNeighbours(1)), "BACD");
    EXPECT_EQ(Take(SpPortalMgr::GetCellAndNeighbours(CELL_OUTSIDE)), "-");
    EXPECT_EQ(Take(SpPortalMgr::GetCellAndNeighbours(CELL_ANY)), "ABCDE");

    // A prop can be hit where it was put, before it has ever moved.
    const PhysObjDyn* const crate = AddCrate({ 0, 1, 20 });
    RayQueryResult hit;
    // The start cell decides where the search begins: from the outside, the ray does not get to
    // the crate in C.
    EXPECT_FALSE(PhysIntersect::RayTest(&hit, { 0, 1, 0 }, { 0, 0, 30 }, CELL_OUTSIDE, PHYS_ANY));
    EXPECT_TRUE(PhysIntersect::RayTest(&hit, { 0, 1, 0 }, { 0, 0, 30 }, 0, PHYS_ANY));
    EXPECT_EQ(hit.m_pObject, crate);

    // Nine lists are held at the same time, and none may overwrite another.
    std::vector<CellQueryList*> lists;
    for (int i = 0; i < 9; ++i)
        lists.push_back(SpPortalMgr::GetCellAndNeighbours(2));
    for (CellQueryList* list : lists)
        EXPECT_EQ(Take(list), "CB");
}

TEST_F(PortalCells, ACellIsAsLargeAsItsStaticObjects)
{
    LoadRooms();
    // An object whose mesh is missing has no size, so it must not stretch the cell towards the
    // origin.
    AddStatic("missing", MatrixIdentity, 3);
    EXPECT_TRUE(IsNear(SpPortalMgr::GetCellBounds(3).m_centre, { 10, 1.5f, 10 }));
    // The floor goes down to -1 and the pillar up to 4, hence a centre of 1.5 and a half height of
    // 2.5.
    EXPECT_TRUE(IsNear(SpPortalMgr::GetCellBounds(3).m_half, { 5, 2.5f, 5 }));
    PhysicsMgr::DestroyStaticObj(m_floors[3]);
    // The object without a mesh is still in the cell, yet the cell is empty.
    EXPECT_EQ(SpPortalMgr::GetCellBounds(3).m_half, Vec3{});
}

TEST_F(PortalCells, ObjectsOutliveTheListsThatTheyWereIn)
{
    // Made while there are no cells yet.
    PhysObjDyn* const early[] = { AddCrate({ 0, 1, 0 }), AddCrate({ 0, 1, 10 }) };
    LoadRooms();
    PhysicsMgr::DestroyDynamicObj(early[0]);
    // Even a step of no length gives the crate its cell.
    PhysicsMgr::Step(0);
    EXPECT_EQ(SpPortalMgr::GetObjectCell(&early[1]->m_handle), 1);

    StreamMgr::Unload(m_pRooms);
    EXPECT_EQ(SpPortalMgr::GetObjectCell(&early[1]->m_handle), CELL_OUTSIDE);
    // With the cells gone, the cell offered as a fallback does not exist either.
    EXPECT_EQ(SpPortalMgr::GetCellOfPoint({ 0, 1, 10 }, 1), CELL_OUTSIDE);
    Simulate(0.1f);
    RayQueryResult hit;
    EXPECT_FALSE(PhysIntersect::RayTest(&hit, { 0, 1, 0 }, { 0, 0, 30 }, CELL_ANY, PHYS_DYNAMIC));
}
