/*
 * Checks how bodies that are moved by setting their transforms are kept out of walls, out of each
 * other and out of rigid bodies. A test places upright cylinders, moves them, and lets
 * PhysicsMgr::Step correct the result, so the position read back is the wished one plus the push.
 * Bodies and walls stay in the world until they are destroyed, which matters where a test builds
 * its scene several times.
 */
#include "Physics/tests/PhysicsTest.h"

namespace
{
constexpr float Radius = 0.35f;

class KinematicBodies : public PhysicsTest
{
protected:
    // An upright cylinder from 0.4 to 1.8 above the ground.
    BVHObj* AddCharacter(float x, float z, float mass = 100)
    {
        // The quarter turn about x brings the cylinder's own axis, its local z, upright. 0.7 is
        // half its length.
        return AddKinematic(PRIM_CYLINDER, { Radius, 0.7f, 0 }, At({ x, 1.1f, z }, TurnedBy(90, { 1, 0, 0 })),
                            mass);
    }

    static Vec3 GetPosition(const BVHObj* body) { return body->m_worldMatrix.GetTranslation(); }

    static void Walk(BVHObj* body, const Vec3& velocity, float seconds, float step = 0.02f)
    {
        for (float time = 0; time < seconds; time += step)
        {
            // Read afresh for each step, as the step before may have pushed the body. Adding up
            // the velocity apart from that would drive it ever deeper into a wall.
            Matrix44 world = body->m_worldMatrix;
            world.SetTranslation(GetPosition(body) + velocity * step);
            body->SetTransform(world);
            PhysicsMgr::Step(step);
        }
    }
};
}

TEST_F(KinematicBodies, ACharacterSlidesAlongAWallHoweverItIsTurned)
{
    for (const float degrees : { 0.0f, 45.0f, 100.0f })
        for (const float step : { 0.005f, 0.02f, 0.05f })
        {
            const Matrix44 place = At({}, TurnedBy(degrees));
            StaticObj* const wall =
                AddStatic(CollisionMeshData().AddBox({ 0, 2, 1.5f }, { 40, 4, 1 }), place);
            BVHObj* const walker = AddCharacter(0, 0);
            // Unhindered, 3 s at (2, 0, 3) would lead to (6, 0, 9) in the wall's frame. The near
            // face is at 1.5 - 0.5 = 1, so z must stop at 0.65 while x still gets its full 6 m.
            Walk(walker, place.TransformDirection({ 2, 0, 3 }), 3, step);
            const Vec3 reached = wall->m_inverseTransform.TransformPoint(GetPosition(walker));
            EXPECT_NEAR(reached.x, 6, 0.25f) << degrees << ' ' << step;
            EXPECT_NEAR(reached.y, 1.1f, 1e-4f);
            EXPECT_NEAR(reached.z, 1 - Radius, 0.02f) << degrees << ' ' << step;
            EXPECT_FALSE(walker->m_squeezed);

            // Now the wall is no obstacle: 3 m more lead from z = 0.65 through it to about 3.65.
            walker->m_collidesWithStatics = false;
            Walk(walker, place.GetRow(2), 3);
            EXPECT_GT(GetPosition(walker).Dot(place.GetRow(2)), 3);
            Clear();
            PhysicsMgr::DestroyStaticObj(wall);
        }
}

TEST_F(KinematicBodies, ACharacterStaysInARoomWhereverHeRuns)
{
    for (const float side : { -1.0f, 1.0f })
    {
        // The inner faces are at 3.25 - 0.25 = 3 on all four sides.
        AddBlock({ 3.25f * side, 2, 0 }, { 0.5f, 4, 6 });
        AddBlock({ 0, 2, 3.25f * side }, { 6, 4, 0.5f });
    }
    BVHObj* const runner = AddCharacter(0, 0);
    Dice dice;
    for (int leg = 0; leg < 80; ++leg)
    {
        // The longest step is 7 * 0.04 = 0.28 m, less than the 0.5 m of a wall.
        Walk(runner, Flattened(dice.Direction()).Normalized() * 7, 0.8f, dice.Between(0.005f, 0.04f));
        ASSERT_TRUE(Intersect::SphereAABB(GetPosition(runner), 0.03f, { {}, { 3 - Radius, 2, 3 - Radius } }))
            << leg;
    }
}

TEST_F(KinematicBodies, TwoShareThePushByTheirMasses)
{
    BVHObj* const heavy = AddCharacter(0, 0, 1);
    // The axes are 0.3 m apart, so the two overlap by 0.4 m.
    BVHObj* const light = AddCharacter(2 * Radius - 0.4f, 0, 1 / 3.0f);
    heavy->m_exclusionGroup = light->m_exclusionGroup = 5;
    PhysicsMgr::Step(0.02f);
    EXPECT_EQ(GetPosition(heavy).x, 0);
    EXPECT_FALSE(heavy->m_touched);

    heavy->m_exclusionGroup = -1;
    PhysicsMgr::Step(0.02f);
    // The lighter one, with a third of the mass, takes three quarters of the 0.4 m: 0.3 against
    // 0.1.
    EXPECT_TRUE(IsNear(GetPosition(heavy), { -0.1f, 1.1f, 0 }, 0.01f));
    EXPECT_TRUE(IsNear(GetPosition(light), { 2 * Radius - 0.1f, 1.1f, 0 }, 0.01f));
    EXPECT_TRUE(heavy->m_touched && light->m_touched);

    // An infinite mass leaves the whole push to the other one, and the position stays equal to the
    // last bit.
    heavy->SetMass(BVHObj::InfiniteMass);
    const Vec3 before = GetPosition(heavy);
    Walk(light, { -1, 0, 0 }, 0.3f);
    EXPECT_EQ(GetPosition(heavy), before);
    EXPECT_NEAR(Distance(GetPosition(light), before), 2 * Radius, 0.02f);
}

TEST_F(KinematicBodies, ACratePushesACharacterSidewaysAndStays)
{
    RigidBody& crate = *AddBody(PRIM_BOX, { 0.5f, 0.5f, 0.5f }, {})->m_pBody;
    crate.m_gravity = {};
    BVHObj* const character = AddCharacter(0.4f, 0);
    PhysicsMgr::Step(0.02f);
    // The box reaches up to 0.5 and the cylinder down to 0.4, so 0.1 m upwards would be the
    // shortest way out. A horizontal-only body goes 0.45 m sideways instead.
    EXPECT_TRUE(IsNear(GetPosition(character), { 0.5f + Radius, 1.1f, 0 }, 0.011f));
    EXPECT_EQ(crate.m_position, Vec3{});

    BVHObj* const flyer = AddCharacter(-0.4f, 0);
    flyer->m_horizontalOnly = false;
    PhysicsMgr::Step(0.02f);
    EXPECT_TRUE(IsNear(GetPosition(flyer), { -0.4f, 1.2f, 0 }, 0.011f));
}

TEST_F(KinematicBodies, TellsWhoIsSqueezed)
{
    // The gap between the blocks is 0.6 m wide, the character 0.7 m.
    AddBlock({ -0.8f, 1, 0 }, { 1, 4, 9 });
    AddBlock({ 0.8f, 1, 0 }, { 1, 4, 9 });
    const BVHObj* const inTheGap = AddCharacter(0, 2);
    AddKinematic(PRIM_BOX, { 2, 2, 2 }, At({ 20, 1, 0 }), BVHObj::InfiniteMass);
    const BVHObj* const buried = AddCharacter(20.5f, 0);
    // The last one stands between the others and overlaps each by 0.1 m. Those two are 1.2 m apart
    // and do not touch.
    const BVHObj* const row[] = { AddCharacter(40, 0), AddCharacter(41.2f, 0), AddCharacter(40.6f, 0) };
    PhysicsMgr::Step(0.02f);
    EXPECT_TRUE(inTheGap->m_squeezed);
    EXPECT_TRUE(buried->m_squeezed);
    EXPECT_TRUE(row[2]->m_squeezed);
    // The flag is not kept: one step later the buried one no longer counts as squeezed.
    PhysicsMgr::Step(0.02f);
    EXPECT_FALSE(buried->m_squeezed);
}

TEST_F(KinematicBodies, OneThatWasNeverPlacedTakesNoPart)
{
    constexpr float Size[] = { 1 };
    BVHObj* const unplaced = PhysicsMgr::CreateBVHObj("unplaced", false);
    unplaced->SetShape(PRIM_SPHERE, Size);
    const BVHObj* const character = AddCharacter(0.1f, 0);
    // At the origin the sphere of radius 1 would reach the character.
    PhysicsMgr::Step(0.02f);
    EXPECT_FALSE(character->m_touched);

    unplaced->SetTransform(At({ 5, 0, 0 }));
    // The first placing has no earlier place to measure from, so it gives no motion.
    EXPECT_EQ(unplaced->m_motion, Vec3{});
    unplaced->SetTransform(At({ 7, 0, 0 }));
    EXPECT_EQ(unplaced->m_motion, (Vec3{ 2, 0, 0 }));
}
