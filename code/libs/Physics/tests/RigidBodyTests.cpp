/*
 * Puts rigid bodies into a small world, steps it and compares speed, place, energy and sleep with
 * figures worked out by hand. A case adds a floor or other support, adds bodies, sets some of
 * their fields directly, then runs Simulate or single PhysicsMgr::Step calls and reads the same
 * bodies again. Loops that lay one floor beforehand rely on Clear to take away the bodies and
 * leave the floor.
 */
#include "Physics/Contact.h"
#include "Physics/tests/PhysicsTest.h"

#include <cmath>
#include <functional>

namespace
{
constexpr float Gravity = 9.8f;

class RigidBodies : public PhysicsTest
{
};

float GetEnergy(const RigidBody& body)
{
    // The local inertia belongs to the body's own axes, so the world spin is projected onto them
    // first; a turned body would otherwise get the wrong energy.
    const Vec3 spin = Matrix33::AxesOf(body.m_worldMatrix).Project(body.m_angularVelocity);
    return Gravity * body.m_position.y + body.m_velocity.LengthSquared() / 2 +
           body.GetLocalInertia().Transform(spin).Dot(spin) * body.m_inverseMass / 2; // for each kg
}

int CountContacts(const RigidBody& body)
{
    int count = 0;
    for (const RBResolveData& pair : body.m_pContacts->m_lstPairs)
        count += pair.m_count;
    return count;
}
}

TEST(BodyMass, ComesFromMaterialAndVolume)
{
    const struct
    {
        const char* material;
        float density;
        bool known;
    } materials[] = { { "Oak_Wood_Plank", 600, true },
                      { "limeSTONE", 2400, true },
                      { "iron", 600, false },
                      { nullptr, 600, false } };
    for (const auto& c : materials)
    {
        // Density starts at 0, so the fallback of 600 has to be written even when the name is
        // unknown or null. Wood gives 600 too, and only the returned flag tells the two apart.
        float density = 0;
        EXPECT_EQ(GetMaterialDensity(&density, c.material), c.known);
        EXPECT_EQ(density, c.density);
    }
    // Mass does not grow in proportion to volume: the expected figures are 600 times the cubes of
    // 0.6, 0.8, 4/3 and 4, while cubes of these volumes have sides of 0, 0.5, 2 and about 12.6.
    for (const auto& [volume, mass] :
         { std::pair{ 0.0f, 129.6f }, { 0.125f, 307.2f }, { 8, 1422.2f }, { 2000, 38400 } })
        EXPECT_NEAR(ComputeMassFromVolume(600, volume), mass, 0.1f);
}

TEST_F(RigidBodies, ABoxFallsAsGravitySays)
{
    for (const float step : { 0.005f, 1 / 60.0f, 0.025f })
    {
        const RigidBody& box = *AddCrate({ 0, 100, 0 })->m_pBody;
        Simulate(1, step);
        // The air takes about a twentieth of the speed; each step moves with the speed at its end.
        EXPECT_NEAR(box.m_velocity.y, -Gravity * 0.942f, 0.03f) << step;
        // Without air, steps of length h that fill one second fall g/2 * (1 + h). Air brings the 1
        // down to 0.965, so steps of 1/60 s give about 4.81.
        EXPECT_NEAR(100 - box.m_position.y, Gravity / 2 * (0.965f + step), 0.03f) << step;
        Clear();
    }
}

TEST_F(RigidBodies, AStepIsAtMostThirtyMilliseconds)
{
    for (const auto& [frame, step] :
         { std::pair{ 0.02f, 0.02f }, { 0.5f, 0.03f }, { NAN, 0.03f }, { 0, 0 }, { -1, 0 } })
    {
        const RigidBody& box = *AddCrate({})->m_pBody;
        // One step from rest leaves drag no speed to act on, so the velocity shows which step was
        // used: a frame of 0.5 gives -0.294, as 0.03 would. NaN gets the longest step, a negative
        // frame none.
        PhysicsMgr::Step(frame);
        EXPECT_FLOAT_EQ(box.m_velocity.y, -Gravity * step) << frame;
        Clear();
    }
}

TEST_F(RigidBodies, APushOffTheCentreTurnsIt)
{
    // A quarter turn about y lays the long z axis along x. 100 kg, and 0.3 * 100 * (1 + 4) about y.
    RigidBody& plank = *AddBody(PRIM_BOX, { 1, 0.5f, 2 }, { 5, 0, 0 }, TurnedBy(90))->m_pBody;
    plank.m_gravity = {};
    // The arm is 2 along x, so the turning push is 2 * 75 = 150, which over an inertia of 150
    // gives a spin of 1. The speed is 75 / 100.
    plank.ApplyImpulse({ 0, 0, -75 }, { 7, 0, 0 });
    EXPECT_TRUE(IsNear(plank.m_velocity, { 0, 0, -0.75f }));
    EXPECT_TRUE(IsNear(plank.m_angularVelocity, { 0, 1, 0 }));
    PhysicsMgr::Step(0.01f);
    EXPECT_TRUE(IsNear(plank.m_worldMatrix.GetRow(2), { 1, 0, -0.01f }));

    // A drag this large would throw the plank backwards if the loss were not held to the speed it
    // has.
    plank.m_linearDrag = { 1e6f, 0 };
    PhysicsMgr::Step(0.01f);
    EXPECT_TRUE(IsNear(plank.m_velocity, {})) << "drag stops, and no more";
}

TEST_F(RigidBodies, ABallBouncesUnlessItComesSlowly)
{
    AddFloor();
    for (const auto& [speed, back] : { std::pair{ 3.0f, 1.8f }, { 0.4f, 0 } })
    {
        // The ball starts 0.015 inside the floor. Pushing it out within one step of 0.01 s must
        // not leave a speed of 1.5 behind, which the slow case would show.
        RigidBody& ball = *AddBody(PRIM_SPHERE, { 0.5f, 0, 0 }, { 10, 0.485f, 3 })->m_pBody;
        ball.m_gravity = {};
        ball.m_velocity = { 0, -speed, 0 };
        PhysicsMgr::Step(0.01f);
        EXPECT_TRUE(IsNear(ball.m_velocity, { 0, back, 0 }, 0.02f));
        EXPECT_NEAR(ball.m_position.y, 0.5f, 0.005f);
        Clear();
    }
}

TEST_F(RigidBodies, FrictionStopsASlidingBoxWhereItShould)
{
    AddFloor();
    RigidBody& slab = *AddBody(PRIM_BOX, { 1, 0.1f, 1 }, { 10, 0.1f, 20 })->m_pBody;
    Simulate(1);
    ASSERT_FALSE(slab.m_awake);
    // 500 on 100 kg gives 5 m/s, and the push has to wake the sleeping slab. Friction of 0.9 then
    // stops it after 25 / 17.64, about 1.42 m.
    slab.ApplyImpulse({ 500, 0, 0 }, slab.m_position);
    Simulate(3);
    EXPECT_NEAR(slab.m_position.x - 10, 5 * 5 / (2 * 0.9f * Gravity), 0.3f);
    EXPECT_FALSE(slab.m_awake);
}

TEST_F(RigidBodies, ABarrelRollsOutOnLevelGround)
{
    AddFloor();
    for (const float step : { 1 / 60.0f, 0.03f })
    {
        RigidBody& barrel = *AddBody(PRIM_CYLINDER, { 0.4f, 0.5f, 0 }, { 3, 0.4f, 20 })->m_pBody;
        // Speed 0.4 equals spin 1 times radius 0.4, so the barrel rolls from the start without
        // sliding. It must get 2 m along and still come to rest.
        barrel.m_velocity = { 0.4f, 0, 0 };
        barrel.m_angularVelocity = { 0, 0, -1 };
        Simulate(30, step);
        EXPECT_GT(barrel.m_position.x, 5) << step;
        EXPECT_FALSE(barrel.m_awake) << step;
        Clear();
    }
}

TEST_F(RigidBodies, AStackOfFiveStandsForAMinuteAndSleeps)
{
    AddFloor();
    Dice dice;
    for (const auto& [step, untidiness] : { std::pair{ 1 / 60.0f, 0.0f },
                                            { 0.03f, 0 },
                                            { 0.008f, 0.03f },
                                            { 1 / 60.0f, 0.03f },
                                            { 0.03f, 0.03f } })
    {
        std::vector<const RigidBody*> stack;
        for (int i = 0; i < 5; ++i)
        {
            // With an untidiness of 0.03 each crate is turned 12 degrees further than the one
            // below, so their edges do not line up.
            const Vec3 place = Vec3{ 3, 0.25f + 0.5f * i, 7 } + Flattened(dice.Within(untidiness));
            stack.push_back(AddCrate(place, TurnedBy(i * untidiness * 400))->m_pBody);
        }
        Simulate(60, step);
        EXPECT_EQ(CountAwake(), 0) << step;
        for (int i = 0; i < 5; ++i)
            EXPECT_TRUE(IsNear(stack[i]->m_position, { 3, 0.25f + 0.5f * i, 7 }, 0.1f)) << step;
        // The lowest crate touches just the floor and the crate above it, so two full pairs are
        // the limit; a pair listed twice could exceed it.
        EXPECT_LE(CountContacts(*stack[0]), 2 * RBResolveData::MaxContacts);
        Clear();
    }
}

TEST_F(RigidBodies, NothingGainsEnergyOrPassesThroughTheFloor)
{
    AddFloor();
    Dice dice;
    for (const float frame : { 0.001f, 0.004f, 1 / 60.0f, 0.03f, 0.1f })
        for (int i = 0; i < 12; ++i)
        {
            SCOPED_TRACE(testing::Message() << frame << " s, body " << i);
            const Vec3 size = dice.Size(0.25f, 0.6f);
            const Vec3 place = Flattened(dice.Within(5)) + WorldUp * dice.Between(1.2f, 3);
            RigidBody& body = *AddBody(static_cast<PrimShape>(i % 3), size, place, dice.Rotation())->m_pBody;
            body.m_velocity = { 1, -2, 0 };
            body.m_angularVelocity = dice.Within(2);
            const float energy = GetEnergy(body);
            for (int step = 0; step < 4000 && body.m_awake; ++step)
            {
                PhysicsMgr::Step(frame);
                ASSERT_LE(GetEnergy(body), energy * 1.01f);
                ASSERT_GT(body.m_position.y, 0);
            }
            // At 0.001 s the 4000 steps cover just 4 s, so a body may still be moving here; the
            // resting height is asked only of sleepers.
            if (body.m_shape == PRIM_BOX && !body.m_awake)
            {
                EXPECT_NEAR(GetShapeBox(PRIM_BOX, body.m_dimensions, body.m_worldMatrix).GetMin().y, 0,
                            0.011f);
            }
            Clear();
        }
}

TEST_F(RigidBodies, SmallThingsFromHighUpStayAboveAThinFloor)
{
    AddFloor();
    Dice dice;
    for (int i = 0; i < 90; ++i)
    {
        const Vec3 place = Flattened(dice.Within(3)) + WorldUp * dice.Between(2, 30);
        // A fall of 30 m reaches about 24 m/s without air, or 0.7 m in the longest step of 0.03 s.
        // That is many times the smallest size, so a body could skip the floor between two steps.
        const Vec3 size = dice.Size(0.04f, 0.2f);
        const RigidBody& body =
            *AddBody(static_cast<PrimShape>(i % 3), size, place, dice.Rotation())->m_pBody;
        Simulate(6, i % 2 ? 0.1f : 1 / 60.0f);
        EXPECT_GT(body.m_position.y, 0) << i << " at " << body.m_position.x << ' ' << body.m_position.z;
        Clear();
    }
}

TEST_F(RigidBodies, ManyBoxesSettleOnTheFloor)
{
    AddFloor();
    std::vector<const RigidBody*> boxes;
    for (int i = 0; i < 200; ++i)
        boxes.push_back(AddCrate({ i % 5 * 2.0f, 0.3f + i / 20 * 0.55f, i / 5 % 4 * 2.0f })->m_pBody);
    for (int second = 0; second < 30 && CountAwake() > 0; ++second)
        Simulate(1);
    for (const RigidBody* box : boxes)
        ASSERT_GT(box->m_position.y, 0.2f);
    EXPECT_EQ(CountAwake(), 0);
}

TEST_F(RigidBodies, ACrateDoesNotSinkIntoAWallThatIsTurned)
{
    // Two boxes meet at x = -1 with their tops at 2. The third crosses lower down, its top at 0.5,
    // and carries no crate.
    AddStatic(CollisionMeshData()
                  .AddBox({ -3, 1, 0 }, { 4, 2, 1 })
                  .AddBox({ 3, 1, 0 }, { 8, 2, 1 })
                  .AddBox({}, { 1, 1, 9 }),
              At({}, TurnedBy(45)));
    for (const float along : { -4.0f, -2.0f, 1.0f, 2.5f, 6.0f })
    {
        const RigidBody& crate =
            *AddCrate(RotateAboutVertical({ along, 2.35f, 0 }, 45 * DegreesToRadians))->m_pBody;
        Simulate(4);
        EXPECT_NEAR(crate.m_position.y, 2.25f, 0.03f) << along;
    }
}

TEST_F(RigidBodies, WhatLosesItsSupportFalls)
{
    AddFloor();
    const auto expectFall = [](const char* what, const std::function<void()>& takeAway)
    {
        // The support's top is at 1, so the crate rests at 1.25. It must be asleep before the
        // support goes, since the case is about waking it.
        PhysObjDyn* const crate = AddCrate({ 0, 1.3f, 0 });
        Simulate(3);
        ASSERT_FALSE(crate->m_pBody->m_awake) << what;
        ASSERT_GT(crate->m_pBody->m_position.y, 1.2f) << what;
        takeAway();
        Simulate(3);
        EXPECT_LT(crate->m_pBody->m_position.y, 0.4f) << what;
        PhysicsMgr::DestroyDynamicObj(crate);
    };
    const Vec3 middle = { 0, 0.5f, 0 };
    StaticObj* wall = AddBlock(middle, { 1, 1, 1 });
    expectFall("a wall that breaks", [&] { PhysicsMgr::DestroyStaticObj(wall); });
    wall = AddBlock(middle, { 1, 1, 1 });
    expectFall("a wall that is switched off", [&] { wall->m_simulationEnabled = false; });
    wall->m_simulationEnabled = true;
    expectFall("a wall that is moved", [&] { wall->SetTransform(At({ 9, 0, 0 })); });
    BVHObj* post = AddKinematic(PRIM_BOX, { 0.5f, 0.5f, 0.5f }, At(middle), BVHObj::InfiniteMass);
    expectFall("a post that breaks", [&] { PhysicsMgr::DestroyBVHObj(post); });
    post = AddKinematic(PRIM_BOX, { 0.5f, 0.5f, 0.5f }, At(middle), BVHObj::InfiniteMass);
    expectFall("a post that is switched off", [&] { post->m_simulationEnabled = false; });
    post->m_simulationEnabled = true;
    expectFall("a post that is put away and broken",
               [&]
               {
                   // No step runs between the move and the end, so waking the crate cannot depend
                   // on the post still being under it.
                   post->SetTransform(At({ 9, 0, 0 }));
                   PhysicsMgr::DestroyBVHObj(post);
               });
    PhysObjDyn* const below = AddBody(PRIM_BOX, { 0.5f, 0.5f, 0.5f }, middle);
    expectFall("a box that breaks", [&] { PhysicsMgr::DestroyDynamicObj(below); });
}

TEST_F(RigidBodies, OneThatIsAboutToSleepFallsToo)
{
    // After one such step of free fall the speed is just 0.049, little enough to pass for rest, so
    // the crate could fall asleep in mid-air.
    constexpr float ShortStep = 0.005f;
    StaticObj* const wall = AddBlock({ 0, 0.5f, 0 }, { 1, 1, 1 });
    RigidBody& crate = *AddCrate({ 0, 1.3f, 0 })->m_pBody;
    Simulate(3, ShortStep);
    ASSERT_FALSE(crate.m_awake);
    crate.SetAwake(true);
    crate.m_motionAverage = 0.026f; // the next quiet step would be its last

    PhysicsMgr::DestroyStaticObj(wall);
    Simulate(1, ShortStep);
    EXPECT_LT(crate.m_position.y, 0);
}

TEST_F(RigidBodies, APauseLeavesThemInMotion)
{
    const RigidBody& crate = *AddCrate({ 0, 5, 0 })->m_pBody; // as if it turned back at this moment
    // With no time passing the speed stays 0, which must not count as rest.
    for (int frame = 0; frame < 60; ++frame)
        PhysicsMgr::Step(0);
    EXPECT_TRUE(crate.m_awake);
    Simulate(1);
    EXPECT_LT(crate.m_position.y, 1);
}

TEST_F(RigidBodies, SomeGoThroughWhatStopsOthers)
{
    AddBlock({ 0, -1, 0 }, { 20, 2, 20 }, { "", TRIANGLE_NO_SHOTS });
    AddStatic("missing");
    PhysObjDyn* const prop = AddCrate({ 0, 0.3f, 0 });
    PhysObjDyn* const projectile = AddCrate({ 2, 0.3f, 0 });
    PhysObjDyn* const ghost = AddCrate({ 4, 0.3f, 0 });
    projectile->m_collisionGroup = COLLISION_GROUP_PROJECTILE;
    // Switching simulation off ends the contacts but not the motion, so the ghost still falls.
    ghost->m_simulationEnabled = ghost->m_queryEnabled = false;
    Simulate(1);
    EXPECT_GT(prop->m_pBody->m_position.y, 0.2f);
    EXPECT_LT(projectile->m_pBody->m_position.y, -3);
    EXPECT_LT(ghost->m_pBody->m_position.y, -3);

    // The first step leaves 0.02 s of the wait and the second uses it up, after which the field
    // reads -1.
    ghost->m_reenableSeconds = 0.05f;
    PhysicsMgr::Step(0.03f);
    EXPECT_FALSE(ghost->m_simulationEnabled);
    PhysicsMgr::Step(0.03f);
    EXPECT_TRUE(ghost->m_simulationEnabled && ghost->m_queryEnabled);
    EXPECT_EQ(ghost->m_reenableSeconds, -1);
}

TEST_F(RigidBodies, NoBodyMakesOthersLoseTheirNumbers)
{
    AddFloor();
    std::vector<const RigidBody*> bodies;
    for (int i = 0; i < 6; ++i) // all in one place
        bodies.push_back(
            AddBody(static_cast<PrimShape>(i % 3), { 0.3f, 0.3f, 0.3f }, { 0, 0.2f, 0 })->m_pBody);
    bodies.push_back(AddBody(PRIM_BOX, {}, { 0, 0.2f, 0 })->m_pBody);
    for (int i = 0; i < 2; ++i) // nothing moves these, not even the floor
    {
        RigidBody* const heavy = AddCrate({ 0.1f * i, 0.1f, 0 })->m_pBody;
        heavy->m_inverseMass = 0;
        heavy->ComputeInertia();
        bodies.push_back(heavy);
    }
    // These are left out of the list, as they are not finite from the start; they must only not
    // spoil the others.
    AddCrate({ NAN, 0, 0 });
    AddCrate({ 0, INFINITY, 0 });
    AddKinematic(PRIM_SPHERE, { 1, 0, 0 }, At({ 0, NAN, 0 }));
    Simulate(2);
    for (const RigidBody* body : bodies)
        EXPECT_TRUE(std::isfinite(body->m_position.Length() + body->m_angularVelocity.Length()));
}

TEST_F(RigidBodies, TwoThatCannotBePartedLeaveTheOthersTheirTurns)
{
    for (const float x : { 0.0f, 0.6f })
    {
        // The two blocks overlap by 1.4 along x and neither can give way, so no amount of solving
        // parts them. The crate on top must still be held at 0.5 + 0.25.
        RigidBody& block = *AddBody(PRIM_BOX, { 1, 0.5f, 1 }, { x, 0, 0 })->m_pBody;
        block.m_gravity = {};
        block.m_immovable = true;
        block.m_inverseMass = 0;
        block.ComputeInertia();
    }
    const RigidBody& crate = *AddCrate({ 0.3f, 0.8f, 0 })->m_pBody;
    Simulate(2);
    EXPECT_NEAR(crate.m_position.y, 0.75f, 0.01f);
}

TEST_F(RigidBodies, AWarmStepAllocatesNothing)
{
    AddFloor();
    Dice dice;
    for (int i = 0; i < 20; ++i)
        AddCrate({ dice.Between(-1, 1), 0.3f + 0.3f * i, dice.Between(-1, 1) }, dice.Rotation());
    AddKinematic(PRIM_SPHERE, { 1, 0, 0 }, At({ 0, 1, 0 }));
    // The highest crates are still falling after half a second, so new contacts form while the
    // heap is being compared.
    Simulate(0.5f);
    const std::uint32_t used = MemMgr::GetUsed(HEAP_LOCATION);
    Simulate(3);
    EXPECT_EQ(MemMgr::GetUsed(HEAP_LOCATION), used);
}

TEST_F(RigidBodies, AMirroredFloorCarriesThem)
{
    Matrix44 mirrored = MatrixIdentity;
    // Turning x over reverses the winding, so a normal taken from the placed corners would point
    // down.
    mirrored.SetRow(0, { -1, 0, 0 });
    AddStatic(CollisionMeshData().AddQuad({ -5, 0, 5 }, { 10, 0, 0 }, { 0, 0, -10 }), mirrored);
    AddCrate({ 1, 1, 2 });

    Simulate(4);
    EXPECT_EQ(CountAwake(), 0); // not falling still
}
