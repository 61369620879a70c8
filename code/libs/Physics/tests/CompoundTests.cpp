/*
 * Tests how compounds are put together, break and move. The fixture packs a description, loads it
 * and creates an object from it; the tests then strike it with hits or blasts and compare the
 * groups left in each part, the speeds and the order of the fracture events. The events gather in
 * one string that Record appends to and Add clears, so a test sees just those since its last Add.
 */
#include "Physics/tests/PhysicsTest.h"
#include "SampleData/Formats/CompoundData.h"

#include <cmath>

namespace
{
std::string s_events;

void Record(FractureEvent event, const GDBHandle* owner, PhysObjDyn*, PhysObjDyn* piece, const Vec3* point)
{
    s_events += (event == FRACTURE_SPLIT ? "split "
                 : point                 ? "broke "
                                         : "changed ") +
                std::to_string(owner->m_id) + ";";
    // The piece gets the next id, so later events tell it from its source: a piece split off 10
    // reports as 11.
    if (piece)
        piece->m_owner.m_id = owner->m_id + 1;
}

// Cubes of 1 m along x, named "0", "1" and so on, each joined to the next.
CompoundData MakeRow(int count, bool firstIsFixed = false)
{
    CompoundData row("wood");
    for (int i = 0; i < count; ++i)
        row.AddGroup(std::to_string(i), firstIsFixed && i == 0).AddBox({ 1.0f * i, 0, 0 }, { 1, 1, 1 });
    // Each joint sits in the face that two cubes share: cubes 0 and 1 are joined at x = 0.5.
    for (int i = 1; i < count; ++i)
        row.Join(std::to_string(i - 1), std::to_string(i), { i - 0.5f, 0, 0 });
    return row;
}

std::string GetGroups(CompdObj* compound)
{
    std::string names;
    for (const CompdObjGroup* group : compound->m_lstGroups)
        names += group->m_name;
    return names;
}

// The index counts the parts of this compound alone, so it starts again at 0 in a piece that has
// split off.
CompdObjPart& GetPart(CompdObj* compound, int index)
{
    return *static_cast<CompdObjPart*>(ShapedBodies(*compound).begin()[index]);
}

class Compounds : public PhysicsTest
{
protected:
    PhysObjDyn* Add(const CompoundData& data, const Vec3& scale = { 1, 1, 1 })
    {
        // A fresh name for each compound keeps a lookup from finding one loaded earlier in the
        // test.
        const std::string name = "compound" + std::to_string(++m_count);
        PackWriter pack;
        data.Write(pack, name);
        Load(pack);
        PhysObjDyn* const object = PhysicsMgr::CreateDynamicObj(
            name.c_str(), true, PhysicsMgr::FindCompoundData(name.c_str()), &scale);
        object->m_owner.m_id = 10;
        PhysicsMgr::SetCompoundCallback(Record);
        s_events.clear();
        return object;
    }

    static int CountObjects() { return GameDB::GetEntries(RESTYPE_PHYSOBJ_DYNAMIC).GetCount(); }

    int m_count = 0;
};
}

TEST_F(Compounds, HasTheMassOfItsScaledParts)
{
    CompdObj& row = *Add(MakeRow(3), { 2, 1, 1 })->m_pCompound;
    // A part weighs 600 here just as in the unscaled rows below, though it is twice as long.
    EXPECT_NEAR(1 / row.m_inverseMass, 3 * 600, 0.1f);
    EXPECT_TRUE(IsNear(row.m_position, { 2, 0, 0 }));
    EXPECT_NEAR(row.m_boundingRadius, Vec3(3, 0.5f, 0.5f).Length(), 1e-4f);
    // Each part adds 0.3 * 600 * (1 + 0.25) from its half sizes of 1 and 0.5, and the two outer
    // ones 600 * 4 for lying 2 m from the centre: 675 + 4800 = 5475.
    EXPECT_NEAR(1 / row.m_inverseInertia.m_y.y, 3 * 0.3f * 600 * (1 + 0.25f) + 2 * 600 * 4, 0.1f);
    EXPECT_EQ(GetPart(&row, 0).m_material, GameDB::GetNameId("wood"));

    row.SetTransform({ 10, 0, 0 }, TurnedBy(90));
    EXPECT_TRUE(IsNear(GetPart(&row, 2).m_position, { 10, 0, -2 }));
    EXPECT_TRUE(IsNear(GetPart(&row, 2).m_worldMatrix.GetRow(0), { 0, 0, -1 }));
}

TEST_F(Compounds, AHitBreaksTheNearestJointAndNothingJumps)
{
    PhysObjDyn* const object = Add(MakeRow(4));
    CompdObj* const row = object->m_pCompound;
    // The turn lays the row along -z, with cubes 0 to 3 at z = 1.5, 0.5, -0.5 and -1.5. The ray at
    // z = 0.3 therefore meets cube 1, and the nearest joint is the middle one at z = 0.
    object->SetTransform({ 200, 5, 0 }, TurnedBy(90));
    RayQueryResult hit;
    ASSERT_TRUE(PhysIntersect::RayTest(&hit, { 190, 5, 0.3f }, { 20, 0, 0 }, CELL_ANY, PHYS_ANY));
    ASSERT_EQ(hit.m_pBody, &GetPart(row, 1));

    CompdObj* const piece = row->ApplyHitImpulse({ 2400, 0, 0 }, hit.m_point, hit.m_pBody);
    ASSERT_TRUE(piece);
    EXPECT_EQ(GetGroups(row) + "|" + GetGroups(piece), "01|23");
    EXPECT_EQ(s_events, "split 10;changed 10;broke 11;");
    // The centre moves to the middle of the cubes that are left, (1.5 + 0.5) / 2 = 1, while the
    // cubes themselves stay put.
    EXPECT_TRUE(IsNear(row->m_position, { 200, 5, 1 }));
    piece->PlaceParts();
    EXPECT_TRUE(IsNear(GetPart(piece, 1).m_position, { 200, 5, -1.5f }));
    EXPECT_TRUE(IsNear(GetPart(piece, 1).m_worldMatrix.GetRow(0), { 0, 0, -1 }));
    const auto getSpeed = [&](const RigidBody& body)
    { return body.GetPointVelocity(hit.m_point, body.m_velocity, body.m_angularVelocity).x; };
    // 2400 on a mass of 2400 gives 1 m/s, and the turn from striking 0.3 m off the centre adds
    // about 0.06 at the point hit.
    EXPECT_NEAR(getSpeed(*row), 1.07f, 0.01f) << "as the whole would have gone";
    EXPECT_NEAR(getSpeed(*piece), 0.75f * getSpeed(*row), 0.01f);

    // The piece outlives what it came from, and breaks again.
    PhysicsMgr::DestroyDynamicObj(object);
    Simulate(0.2f);
    CompdObj* const last = piece->ApplyHitImpulse({ 0, 0, 10 }, piece->m_position, &GetPart(piece, 1));
    EXPECT_EQ(GetGroups(piece) + "|" + GetGroups(last), "3|2");
}

TEST_F(Compounds, ARingAndAFixedGroupHold)
{
    CompdObj* const ring = Add(MakeRow(3).Join("0", "2", { 1, 0.5f, 0 }))->m_pCompound;
    // The first hit costs the ring a joint, but the others still hold it together, so there is no
    // piece and all 1800 kg move at 1 m/s. After that even an impulse of 1 parts it.
    EXPECT_FALSE(ring->ApplyHitImpulse({ 0, 0, 1800 }, { 0, 0, 0 }, &GetPart(ring, 0)));
    EXPECT_NEAR(ring->m_velocity.z, 1, 1e-4f);
    EXPECT_TRUE(ring->ApplyHitImpulse({ 0, 0, 1 }, { 0, 0, 0 }, &GetPart(ring, 0)));
    Clear();

    CompdObj* const post = Add(MakeRow(2, true))->m_pCompound;
    // A hit on the fixed group neither splits the post nor moves it, and its free cube hangs on
    // without sinking.
    EXPECT_FALSE(post->ApplyHitImpulse({ 0, 0, 1000 }, {}, &GetPart(post, 0)));
    Simulate(1);
    EXPECT_EQ(GetPart(post, 1).m_position, (Vec3{ 1, 0, 0 }));

    // What is hit stays the compound; the fixed group becomes the piece.
    const CompdObj* const stump = post->ApplyHitImpulse({ 1000, 0, 0 }, { 1, 0, 0 }, &GetPart(post, 1));
    Simulate(1);
    EXPECT_EQ(stump->m_position, Vec3{});
    EXPECT_LT(post->m_position.y, -3);
}

TEST_F(Compounds, ABlastBreaksWhatIsNearItAnywhereInTheWorld)
{
    // The second place, far from the origin, shows that the blast's centre is taken in world
    // coordinates. Cube 4 lies at z = -2 from the place, so the blast touches its face on the +x
    // side and drives everything towards -x.
    for (const Vec3& place : { Vec3{}, Vec3{ 200, 0, -70 } })
    {
        PhysObjDyn* const row = Add(MakeRow(5));
        row->SetTransform(place, TurnedBy(90));
        row->m_pCompound->ApplyBlastImpulse(place + Vec3{ 0.5f, 0, -2 }, 20); // beside the last cube
        EXPECT_EQ(GetGroups(row->m_pCompound), "012");
        // Cubes 3 and 4 each split off the original, so both pieces carry the id 11.
        EXPECT_EQ(s_events, "split 10;split 10;changed 10;changed 11;changed 11;");
        ForEachObject<PhysObjDyn>([](const PhysObjDyn& each) { EXPECT_LT(each.m_pBody->m_velocity.x, 0); });
        Clear();
    }

    Add(MakeRow(40))->m_pCompound->ApplyBlastImpulse({ 0, -1, 0 }, 1000);
    // All 39 joints give way, which leaves each cube an object of its own.
    EXPECT_EQ(CountObjects(), 40);
}

TEST_F(Compounds, RestsOnItsPartsAndCarriesACrate)
{
    AddFloor();
    CompoundData table;
    table.AddGroup("top").AddBox({ 0, 1, 0 }, { 2, 0.2f, 2 }).AddGroup("legs");
    for (const float x : { -0.8f, 0.8f })
        for (const float z : { -0.8f, 0.8f })
            table.AddCylinder({ x, 0.45f, z }, 0.15f, 0.9f, TurnedBy(90, { 1, 0, 0 }));
    CompdObj* const compound = Add(table)->m_pCompound;
    // The position is the centre of mass, so the offset is added to it; the feet then start 0.2 m
    // above the floor.
    compound->SetTransform(compound->m_position + Vec3{ 5, 0.2f, 9 }, QuatIdentity);
    const RigidBody& crate = *AddCrate({ 5.2f, 1.8f, 9 })->m_pBody;
    Simulate(5);
    EXPECT_NEAR(GetPart(compound, 0).m_position.y, 1, 0.03f);
    // The top's upper face is at 1.1 m, and the crate's centre rests 0.25 m above it.
    EXPECT_NEAR(crate.m_position.y, 1.35f, 0.05f);
    EXPECT_EQ(CountAwake(), 0);
    EXPECT_FALSE(GetPart(compound, 0).m_awake);
}

TEST_F(Compounds, OneWithoutDataIsEmptyAndHarmless)
{
    AddFloor();
    CompdObj* const empty = PhysicsMgr::CreateDynamicObj("empty", true)->m_pCompound;
    EXPECT_FALSE(empty->ApplyHitImpulse({ 1, 0, 0 }, {}, nullptr));
    empty->ApplyBlastImpulse({}, 10);
    Simulate(0.1f);
    // With no parts there is no mass to divide by, and the position must still not turn into NaN
    // or infinity.
    EXPECT_TRUE(std::isfinite(empty->m_position.Length()));
}
