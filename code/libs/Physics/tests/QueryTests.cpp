/*
 * Checks rays and volume queries, mostly against slow answers that are plainly right. Random
 * triangles are searched one by one, and random solids are measured by their distance; the engine
 * must agree in thousands of cases, and a minimum number of hits makes sure that the comparison
 * was not an empty one. The remaining tests use a few placed blocks to pin down filters, flags,
 * the contents of a result and the upkeep of the quadtree.
 */
#include "Physics/PolySoup.h"
#include "Physics/tests/PhysicsTest.h"
#include "Physics/tests/ReferenceShapes.h"

#include <cmath>
#include <memory>

namespace
{
class PhysQueries : public PhysicsTest
{
protected:
    // Meshes of every kind, full of random triangles: in world space, with batches, turned, scaled and
    // shared.
    void AddTangle()
    {
        std::vector<Corners> cloud;
        CollisionMeshData mesh;
        for (int i = 0; i < 60; ++i)
        {
            const Vec3 corner = m_dice.Within(5);
            cloud.push_back({ corner, corner + m_dice.Within(2), corner + m_dice.Within(2) });
            mesh.AddTriangle(cloud.back()[0], cloud.back()[1], cloud.back()[2]);
        }
        Matrix44 stretched = At({ 8, 1, -8 }, TurnedBy(45));
        // Longer along the mesh's own x axis only, so this matrix is no longer a pure rotation.
        stretched.SetRow(0, stretched.GetRow(0) * 1.5f);
        const Matrix44 places[] = { MatrixIdentity, At({ -8, 0, -8 }, m_dice.Rotation()),
                                    At({ 8, 0, 8 }, TurnedBy(45)), stretched,
                                    At({ -9, 0, 9 }, m_dice.Rotation()) };
        PackWriter pack;
        // Written before the batch is added, so "placed" holds 60 triangles and "world" 120: the
        // same ones at the first two places.
        mesh.Write(pack, "placed");
        mesh.AddBatch(mesh, places[1]).WriteInWorldSpace(pack, "world");
        Load(pack);
        // The mesh is in world space already, so moving its object by 100 m must have no effect.
        // m_triangles expects it where it was written.
        AddStatic("world", At({ 100, 0, 0 }));
        for (const Matrix44& place : std::span(places).subspan(2))
            AddStatic("placed", place);
        // An object without a mesh must disturb neither the build nor the queries.
        AddStatic("missing");
        PhysicsMgr::BuildQuadTree();

        for (const Matrix44& place : places)
            for (const Corners& t : cloud)
                m_triangles.push_back(
                    { place.TransformPoint(t[0]), place.TransformPoint(t[1]), place.TransformPoint(t[2]) });
    }

    // Flatter than it is wide, because the meshes are spread over x and z but not over the height.
    Vec3 PickPoint() { return m_dice.Within(14).Scaled({ 1, 0.4f, 1 }); }

    Solid AddRandomSolid(int i)
    {
        // Drawn outside the braces below, as the matrix and the body both need it.
        const Quat rotation = m_dice.Rotation();
        const Solid solid = { static_cast<PrimShape>(i % 3), m_dice.Size(0.3f, 1),
                              At(m_dice.Within(1), rotation) };
        // Leaves one body in the world, so that any hit must be on it.
        Clear();
        // Odd numbers make a kinematic body, even ones a dynamic one. With three shapes, all six
        // pairs come round every 6 numbers.
        if (i % 2)
            AddKinematic(solid.m_shape, solid.m_dimensions, solid.m_world);
        else
            AddBody(solid.m_shape, solid.m_dimensions, solid.m_world.GetTranslation(), rotation);
        return solid;
    }

    // Down from 10 m to 10 m below the origin; null for a miss.
    PhysObj* CastDown(const Vec3& at = {}, const PhysFilter& filter = {}, std::uint32_t triangleMask = 0)
    {
        // Cleared, so that nothing from an earlier cast can pass for a result of this one.
        m_hit = {};
        PhysIntersect::RayTest(&m_hit, at + Vec3{ 0, 10, 0 }, { 0, -20, 0 }, CELL_ANY, PHYS_ANY, filter,
                               triangleMask);
        return m_hit.m_pObject;
    }

    Dice m_dice;
    std::vector<Corners> m_triangles;
    RayQueryResult m_hit;
    const std::unique_ptr<VolumeQueryResult> m_found = std::make_unique<VolumeQueryResult>();
};
}

TEST_F(PhysQueries, RaysFindWhatASearchOfAllTrianglesFinds)
{
    AddTangle();
    int hits = 0;
    for (int i = 0; i < 4000; ++i)
    {
        const Vec3 start = PickPoint() * 1.3f;
        Vec3 delta = PickPoint() - start;
        // Of the three parts, i % 3 become zero, starting at a different axis each time. For i = 4
        // only y is cleared; for i = 5 y and z are, which leaves a ray along x.
        for (int axis = 0; axis < i % 3; ++axis) // along the planes and lines of the grids too
            delta[(i / 3 + axis) % 3] = 0;
        float nearest = FLT_MAX;
        Vec3 normal = {};
        for (const Corners& t : m_triangles)
            if (const float fraction = CrossFromFront(t, start, delta).value_or(FLT_MAX); fraction < nearest)
            {
                nearest = fraction;
                normal = (t[1] - t[0]).Cross(t[2] - t[0]).Normalized();
            }

        // The yes or no is compared first; point and normal mean something only after a hit.
        ASSERT_EQ(PhysIntersect::RayTest(&m_hit, start, delta, CELL_OUTSIDE, PHYS_STATIC), nearest <= 1) << i;
        if (nearest > 1)
            continue;
        ++hits;
        ASSERT_TRUE(IsNear(m_hit.m_point, start + delta * nearest, 2e-3f)) << i;
        ASSERT_TRUE(IsNear(m_hit.m_normal, normal, 2e-3f)) << i;
    }
    EXPECT_GT(hits, 400);
}

TEST_F(PhysQueries, VolumesFindWhatASearchOfAllTrianglesFinds)
{
    AddTangle();
    int hits = 0;
    for (int i = 0; i < 3000; ++i)
    {
        const Box box = { PickPoint(), m_dice.Size(0.1f, 1.5f) };
        const OrientedBox turned = { box.m_centre,
                                     Matrix33::AxesOf(At({}, i % 3 ? m_dice.Rotation() : QuatIdentity)),
                                     box.m_half };
        const bool isSphere = i % 3 == 2;
        const bool expected =
            std::ranges::any_of(m_triangles,
                                [&](const Corners& t)
                                {
                                    // A quick way to skip distant triangles that cannot change the
                                    // answer. An edge is at most 2 * sqrt(3) * 1.5 = 5.2 m long,
                                    // counting the stretched mesh, and a box reaches at most 1.5 *
                                    // sqrt(3) = 2.6 m from its centre, which is 7.8 together.
                                    return Distance(t[0], box.m_centre) < 8 &&
                                           (isSphere ? GetDistance(t, box.m_centre) <= box.m_half.x
                                                     : SurvivesClipping(t, turned));
                                });
        hits += expected;
        // The three kinds take turns: 0 is a box along the axes, 1 a turned box, 2 a sphere with
        // the first half size as its radius.
        ASSERT_EQ(isSphere
                      ? PhysIntersect::SphereQueryType(m_found.get(), PHYS_STATIC, box.m_centre, box.m_half.x)
                  : i % 3 ? PhysIntersect::BoxQuery(m_found.get(), CELL_ANY, turned)
                          : PhysIntersect::AABBQuery(m_found.get(), CELL_OUTSIDE, box),
                  expected)
            << i;
    }
    EXPECT_GT(hits, 400);
}

TEST_F(PhysQueries, RaysMeetBodiesWhereWalkingUpToThemDoes)
{
    int hits = 0;
    for (int i = 0; i < 2400; ++i)
    {
        const Solid solid = AddRandomSolid(i);
        // Some run exactly along and across the body's axis.
        const Vec3 direction = i % 5 < 2 ? solid.m_world.GetRow(1 + i % 5) : m_dice.Direction();
        // Aims past the origin from 4 m back, so most rays come near the body. The few that start
        // at or in it are left out below.
        const Vec3 start = m_dice.Within(1) - direction * 4;
        const float length = m_dice.Between(3, 7);
        if (solid.GetDistance(start) < 0.01f)
            continue;

        // Each step is as long as the distance that is left, so none goes too far.
        float walked = 0;
        int steps = 0;
        // Ends at the surface, or after 10 m for a miss, which is more than the longest ray.
        for (float left; walked < 10 && (left = solid.GetDistance(start + direction * walked)) > 2e-5f;
             ++steps)
            walked += left;
        // A ray that ends within a centimetre of the surface could go either way by rounding, so
        // it is left out too.
        if (steps > 100 || std::fabs(walked - length) < 0.01f) // it grazes
            continue;

        ASSERT_EQ(PhysIntersect::RayTest(&m_hit, start, direction * length, CELL_ANY, PHYS_ANY),
                  walked < length)
            << i;
        if (walked > length)
            continue;
        ++hits;
        ASSERT_TRUE(IsNear(m_hit.m_point, start + direction * walked, 2e-3f)) << i;
        // From a point on a convex body, a metre along the true normal leads exactly a metre away.
        // Any tilt of the normal would make the distance smaller.
        ASSERT_NEAR(solid.GetDistance(m_hit.m_point + m_hit.m_normal), 1, 2e-3f) << i;
        ASSERT_EQ(m_hit.m_kind, i % 2 ? PHYS_BVH : PHYS_DYNAMIC);
    }
    EXPECT_GT(hits, 400);
}

TEST_F(PhysQueries, VolumesMeetTheBodiesThatTheyHaveNoDistanceFrom)
{
    int hits = 0;
    for (int i = 0; i < 2700; ++i)
    {
        const Solid solid = AddRandomSolid(i);
        // The form changes every 6 numbers, so each one meets all pairs of shape and kind within
        // 18.
        const int form = i / 6 % 3;
        const Solid query = { form == 0 ? PRIM_SPHERE : PRIM_BOX, m_dice.Size(0.3f, 1),
                              At(m_dice.Within(1.5f), form == 1 ? QuatIdentity : m_dice.Rotation()) };
        const OrientedBox box = Intersect::MakeOBB(query.m_world, { {}, query.m_dimensions });
        const bool found =
            form == 0   ? PhysIntersect::SphereQueryType(m_found.get(), PHYS_ANY, box.m_centre, box.m_half.x)
            : form == 1 ? PhysIntersect::AABBQuery(m_found.get(), CELL_ANY, { box.m_centre, box.m_half })
                        : PhysIntersect::BoxQueryType(m_found.get(), PHYS_ANY, box);
        hits += found;
        const float distance = solid.GetDistance(query);
        // Just beyond contact either answer is accepted: within 2 cm as a rule, and within 25 cm
        // for a box beside a cylinder, where the query is coarser.
        const float besideARim = solid.m_shape == PRIM_CYLINDER && form != 0 ? 0.25f : 0.02f;
        if (distance < 1e-5f || distance > besideARim)
        {
            ASSERT_EQ(found, distance < 1e-5f) << i << ": " << distance;
        }
    }
    EXPECT_GT(hits, VolumeQueryResult::MaxHits / 2);
}

TEST_F(PhysQueries, ARayTellsWhatItHit)
{
    StaticObj* const floor = AddBlock({ 0, -1, 0 }, { 10, 2, 10 }, { "Stone" });
    // The net spans heights 1.9 to 2.1 above the floor, whose top is at 0.
    StaticObj* const net = AddBlock({ 0, 2, 0 }, { 4, 0.2f, 4 }, { "", TRIANGLE_NO_SHOTS });
    EXPECT_EQ(CastDown(), net) << "before the tree is built";
    PhysicsMgr::BuildQuadTree();
    EXPECT_EQ(CastDown(), net);
    EXPECT_EQ(m_hit.m_triangleFlags, TRIANGLE_NO_SHOTS);
    EXPECT_EQ(m_hit.m_material, -1);
    // Triangles with a flag of the mask are passed over, so the ray goes on to the floor, halfway
    // between 10 and -10.
    EXPECT_EQ(CastDown({}, {}, TRIANGLE_NO_SHOTS), floor);
    EXPECT_EQ(m_hit.m_fraction, 0.5f);
    EXPECT_EQ(m_hit.m_material, GameDB::GetNameId("Stone"));
    // It starts beside the net at height 20 and ends at 0, exactly on the floor.
    EXPECT_EQ(CastDown({ 3, 10, 0 }), floor) << "at the very end";
    // The start is half a metre below the top of the floor, and the way down meets its underside
    // from within.
    EXPECT_FALSE(CastDown({ 3, -10.5f, 0 })) << "from inside, against the backs";
    // A cast that ran and hit nothing leaves this fraction.
    EXPECT_EQ(m_hit.m_fraction, FLT_MAX);

    PhysObjDyn* const crate = AddCrate({ 0, 5, 0 });
    crate->m_pBody->m_material = 7;
    EXPECT_EQ(CastDown(), crate);
    EXPECT_EQ(m_hit.m_pBody, crate->m_pBody);
    EXPECT_EQ(m_hit.m_material, 7);
    // Taken out of the queries, the crate no longer hides the net below it.
    crate->m_queryEnabled = false;
    EXPECT_EQ(CastDown(), net);

    m_hit = {};
    EXPECT_FALSE(PhysIntersect::RayTest(&m_hit, { 0, 9, 0 }, { 0, -20, 0 }, 3, PHYS_ANY))
        << "there is no such cell";
    EXPECT_FALSE(PhysIntersect::RayTest(&m_hit, { 0, NAN, 0 }, { 0, -20, 0 }, CELL_ANY, PHYS_ANY));
    EXPECT_FALSE(PhysIntersect::RayTest(&m_hit, { 0, 9, 0 }, { 0, -INFINITY, 0 }, CELL_ANY, PHYS_ANY));
    // Unlike a plain miss, these calls are turned away before they write to the result, so it is
    // still 0.
    EXPECT_EQ(m_hit.m_fraction, 0);
    // A ray without length has no direction to spread around.
    EXPECT_FALSE(PhysIntersect::ThickRayTest(&m_hit, { 0, 9, 0 }, {}, CELL_ANY, PHYS_ANY, {}, 0, 1));
}

TEST_F(PhysQueries, EachKindOfQueryHasItsOwnEyes)
{
    BVHObj* const body = AddKinematic(PRIM_SPHERE, { 1, 0, 0 }, MatrixIdentity);
    const struct
    {
        int group;
        std::uint32_t mask;
        bool isObstacle;
        bool isLimb;
    } cases[] = {
        { 3, 0, false, false }, { 7, COLLISION_INTANGIBLE, false, false }, { 7, COLLISION_HERO, true, false },
        { -1, 0, true, false }, { 9, COLLISION_INTANGIBLE, false, true },  { 10, 0, true, true },
    };
    const OrientedBox box = { {}, Matrix33Identity, { 1, 1, 1 } };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.group);
        body->m_collisionGroup = c.group;
        body->m_collisionMask = c.mask;
        // Whether a body is an obstacle depends on its group, and for group 7 on the mask as well.
        EXPECT_EQ(CastDown({}, PhysFilter::ExceptPlayers(COLLISION_INTANGIBLE)) != nullptr, c.isObstacle);
        EXPECT_EQ(PhysIntersect::AABBQuery(m_found.get(), CELL_ANY, { {}, box.m_half }), c.isObstacle);
        // The sphere query finds a different set: of these groups, 9 and 10.
        EXPECT_EQ(PhysIntersect::SphereQuery(m_found.get(), CELL_ANY, {}, 1), c.isLimb);
        EXPECT_EQ(PhysIntersect::BoxQueryType(m_found.get(), PHYS_BVH, box, COLLISION_HERO),
                  c.mask == COLLISION_HERO);
        // This query does not report the body under any of the groups.
        EXPECT_FALSE(PhysIntersect::BoxQuery(m_found.get(), CELL_ANY, box));
    }
    // Queries append to the result and do not clear it: three boxes, two spheres and one masked
    // box have added up.
    EXPECT_EQ(m_found->m_hitCount, 6u);
    EXPECT_EQ(m_found->m_hits[5].m_id, body->m_handle.m_id);

    // With a full list the answer must still be yes, and nothing may be written past the end.
    m_found->m_hitCount = VolumeQueryResult::MaxHits;
    EXPECT_TRUE(PhysIntersect::SphereQuery(m_found.get(), CELL_ANY, {}, 1));
    EXPECT_EQ(m_found->m_hitCount, 1024u);
    // The last case left the body as an obstacle, so this switch alone makes the query miss it.
    body->m_simulationEnabled = false;
    EXPECT_FALSE(PhysIntersect::AABBQuery(m_found.get(), CELL_ANY, { {}, box.m_half }));
}

TEST_F(PhysQueries, TrianglesStopWhatTheirFlagsSay)
{
    const struct
    {
        std::uint32_t flags;
        bool givesCover;
        bool stopsBoxes;
    } cases[] = {
        { 0, true, true }, { 1, false, true }, { 2, false, false }, { 4, true, true }, { 11, true, false }
    };
    for (const auto& c : cases)
    {
        // The blocks pile up in one place, which does no harm, as the mesh of each is asked
        // directly and not the world.
        const StaticObj* const block = AddBlock({}, { 2, 2, 2 }, { "", c.flags });
        PolySoupHit hit;
        // Bit 1 lets the cover ray through, bit 2 the ray and the box. In 11, which is 8 + 2 + 1,
        // the ray is stopped again while the box still passes.
        EXPECT_EQ(block->m_pMesh->RayCastDir({ 0, 3, 0 }, { 0, -3, 0 }, &hit), c.givesCover) << c.flags;
        EXPECT_EQ(block->m_pMesh->OverlapsAABB({ { 0, 1, 0 }, { 1, 1, 1 } }), c.stopsBoxes) << c.flags;
        // The sphere takes no notice of the flags.
        EXPECT_TRUE(block->m_pMesh->OverlapsSphere({ 0, 1, 0 }, 0.5f));
    }
}

TEST_F(PhysQueries, AThickRayFindsAnEdgeWhileAllResultsAreOut)
{
    const StaticObj* const block = AddBlock({ 1.1f, 0, 5 }, { 2, 2, 2 });
    std::vector<RayQueryResult*> taken;
    // Empties the pool, so that the thick rays below have to manage without a result of their own.
    while (RayQueryResult* const result = PhysIntersect::AllocRayResult())
        taken.push_back(result);
    ASSERT_EQ(taken.size(), 5u);

    // The edge of the block is 0.1 m beside the ray. A radius of 0.13 still misses it and 0.15
    // finds it, so the thick ray is not an exact round sweep.
    EXPECT_FALSE(PhysIntersect::ThickRayTest(taken[0], {}, { 0, 0, 8 }, CELL_ANY, PHYS_ANY, {}, 0, 0.13f));
    EXPECT_EQ(taken[0]->m_fraction, 0);
    EXPECT_TRUE(PhysIntersect::ThickRayTest(taken[0], {}, { 0, 0, 8 }, CELL_ANY, PHYS_ANY, {}, 0, 0.15f));
    // The near face is at z = 4 of 8.
    EXPECT_EQ(taken[0]->m_fraction, 0.5f);
    EXPECT_EQ(taken[0]->m_pObject, block);
    PhysIntersect::FreeRayResult(taken[0]);
    // The result just given back is handed out again, and must not still hold the old hit.
    EXPECT_EQ(PhysIntersect::AllocRayResult()->m_pObject, nullptr);
}

TEST_F(PhysQueries, TheTreeFollowsObjectsThatComeMoveAndGo)
{
    StaticObj* const floor = AddBlock({ 0, -1, 0 }, { 100, 2, 100 });
    StaticObj* const cover = AddBlock({ 40, 1, 40 }, { 1, 2, 1 });
    // Left out of the build, the cover is not found until it is added by hand.
    cover->m_insertAtBuild = false;
    PhysicsMgr::BuildQuadTree();
    EXPECT_EQ(CastDown({ 40, 0, 40 }), floor);
    PhysicsMgr::AddToQuadTree(cover);
    EXPECT_EQ(CastDown({ 40, 0, 40 }), cover);

    // 200 lies far beyond the floor, which ends at 50; an object that is moved there must still be
    // found, and found again after coming back.
    for (const Vec3& place : { Vec3{ -40, 1, 10 }, Vec3{ 200, 1, 0 }, Vec3{ 3, 1, -30 } })
    {
        cover->SetTransform(At(place));
        EXPECT_EQ(CastDown(place), cover);
    }

    // More than there were at the build; and one is moved behind the tree's back before it goes.
    std::vector<StaticObj*> later;
    for (int i = 0; i < 20; ++i)
        PhysicsMgr::AddToQuadTree(later.emplace_back(AddBlock({ 2.0f * i, 1, 20 }, { 1, 1, 1 })));
    EXPECT_EQ(CastDown({ 38, 0, 20 }), later.back());
    // Written directly and not through SetTransform, so the tree still has it at its old place.
    // Destroying it must remove it from there, or the next cast would meet an object that is gone.
    later.back()->m_transform = At({ -30, 1, -30 });
    PhysicsMgr::DestroyStaticObj(later.back());
    EXPECT_EQ(CastDown({ 38, 0, 20 }), floor);

    StaticObj* const outside = AddBlock({ 300, 0, 0 }, { 1, 1, 1 });
    // An object beyond the area of the tree is not taken in unless the second argument insists.
    PhysicsMgr::AddToQuadTree(outside);
    EXPECT_FALSE(CastDown({ 300, 0, 0 }));
    PhysicsMgr::AddToQuadTree(outside, true);
    EXPECT_EQ(CastDown({ 300, 0, 0 }), outside);
}
