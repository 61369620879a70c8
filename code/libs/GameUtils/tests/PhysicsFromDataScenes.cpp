/*
 * Builds a physics object from each kind of level-data node and compares its size, mass, centre
 * and owner with values worked out by hand. The nodes live in a location that is entered first,
 * because creation finds them among the active named data. Nodes that name missing data or an
 * unknown type must yield null and leave nothing in the database.
 */
#include "GameUtils/PhysicsFromData.h"
#include "LevelMgr/LevelMgr.h"
#include "Physics/tests/PhysicsTest.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CompoundData.h"
#include "tests/scene/SceneTest.h"

#include <cmath>

class PhysicsFromDataScene : public SceneTest
{
};

TEST_F(PhysicsFromDataScene, MakesTheBodyThatANodeDescribes)
{
    Location yard;
    AddProp(yard.m_pack, yard.m_level, "Chest", "planks", { 1, 2, 1 }, {});
    CompoundData().AddGroup("ball").AddSphere({ 1, 2, 0 }, 0.5f).Write(yard.m_pack, "statue");
    const auto add = [&](const char* name, const char* type) -> LevelData::Node&
    { return yard.Add(name).Set("PhysicsObjectType", type); };
    add("bounds", "MeshBounds").SetText("RenderMesh", "Chest").Set("Scale", Vec3{ 2, 1, 2 });
    add("box", "Box")
        .Set("SizeX", 1.0f)
        .Set("SizeY", 2.0f)
        .Set("SizeZ", 4.0f)
        .Set("MaterialSwitch", "COL_Stone");
    add("sphere", "Sphere").Set("Radius", 2.0f);
    add("cylinder", "Cylinder").Set("Radius", 1.0f).Set("Length", 3.0f);
    add("compound", "CompoundObject").SetText("PhysicsMesh", "statue").Set("Scale", Vec3{ 2, 2, 2 });
    add("no mesh", "MeshBounds").SetText("RenderMesh", "missing");
    add("no data", "CompoundObject").SetText("PhysicsMesh", "missing");
    add("no type", "Pyramid");
    Enter(yard);

    const GDBHandle owner = { 77 };
    Vec3 offset;
    // All calls write the same offset, so the box's zero after the chest's { 0, 1, 0 } shows that
    // it is set even when there is none.
    const auto create = [&](const char* name)
    { return CreatePhysicsObjectFromData(*LevelMgr::FindActiveNamedData(name), name, owner, &offset); };
    // The chest of 1 x 2 x 1 scaled by { 2, 1, 2 } is a cube of 2, with half diagonal sqrt(1 + 1 +
    // 1). The box has the same volume of 8, so its factor of 4 comes from the material alone. The
    // cylinder gives sqrt(1 + 1.5 * 1.5) and pi * 3 = 9.425. The compound's mass and offset are
    // those of the unscaled ball: 4/3 * pi * 0.125 = 0.5236.
    const struct
    {
        const char* name;
        float boundingRadius;
        float mass;
        Vec3 offset;
    } cases[] = {
        { "bounds", std::sqrt(3.0f), 1422.2f, { 0, 1, 0 } },
        { "box", std::sqrt(5.25f), 4 * 1422.2f, {} },
        { "sphere", 2, ComputeMassFromVolume(600, 33.51f), {} },
        { "cylinder", std::sqrt(3.25f), ComputeMassFromVolume(600, 9.425f), {} },
        { "compound", std::sqrt(3.0f), ComputeMassFromVolume(600, 0.5236f), { 1, 2, 0 } },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.name);
        PhysObjDyn* const object = create(c.name);
        ASSERT_TRUE(object);
        EXPECT_NEAR(object->m_pBody->m_boundingRadius, c.boundingRadius, 1e-4f);
        EXPECT_NEAR(1 / object->m_pBody->m_inverseMass, c.mass, 0.5f);
        EXPECT_TRUE(IsNear(offset, c.offset));
        EXPECT_EQ(object->m_owner.m_id, owner.m_id);
        PhysicsMgr::DestroyDynamicObj(object);
    }
    for (const char* name : { "no mesh", "no data", "no type" })
        EXPECT_FALSE(create(name)) << name;
    // Holds only because the loop above destroys each object it made.
    EXPECT_TRUE(GameDB::GetEntries(RESTYPE_PHYSOBJ_DYNAMIC).IsEmpty());
}
