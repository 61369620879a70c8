/*
 * Checks that the type named in a node picks the function registered for it, and that the entity
 * it makes is then found in GameDB. The create lambda builds a node and hands it to the factory,
 * which calls CreateDoor or Refuse; CreateDoor adds s_entity under the node's name.
 */
#include "GameSys/EntityFactory.h"

#include "tests/support/DataTest.h"
#include "tests/support/TestSupport.h"

namespace
{
int s_entity;
GDBHandle s_handle;

bool CreateDoor(const NamedData* node, GDBHandle* out)
{
    EntityFactory::AddEntity(node, &s_entity, &s_handle, 12, nullptr);
    *out = s_handle;
    return true;
}

bool Refuse(const NamedData*, GDBHandle*)
{
    return false;
}
}

using EntityFactoryTest = DataTest;

TEST_F(EntityFactoryTest, CreatesRegisteredTypesUnderTheirName)
{
    EntityFactory::Register("Refused", Refuse);
    EntityFactory::Register("Door", CreateDoor);
    // The first registration of a name wins: if this one counted, creating a Door would fail
    // below.
    EntityFactory::Register("Door", Refuse);

    NamedDataHeader header;
    header.Init(0, 0, 8);
    const auto create = [&](const char* type, const char* name)
    {
        NamedData node;
        node.Begin(&header);
        if (type)
            node.AddString("EntityType", type);
        node.AddString("Name", name);
        GDBHandle handle;
        return EntityFactory::Create(&node, &handle);
    };
    EXPECT_FALSE(create("Refused", "a"));
    // Type names are matched by case, so this is not the registered Door.
    EXPECT_FALSE(create("door", "a"));
    EXPECT_FALSE(create(nullptr, "a"));
    EXPECT_TRUE(create("Door", "CellarDoor"));

    GDBHandle found;
    ASSERT_TRUE(GameDB::Find("ENT:CellarDoor", &found));
    int kind = 0;
    // GameDB gives back the very pointer and the kind, 12, that CreateDoor passed on.
    EXPECT_EQ(GameDB::GetData(&found, nullptr, &kind), &s_entity);
    EXPECT_EQ(kind, 12);
    EXPECT_FATAL(EntityFactory::AddEntityByName("Door", 1, nullptr, nullptr, &s_entity),
                 "Adding bad entity to GameDB");
    header.Free();
    GameDB::Remove(&found);
}

TEST(EntityFactory, StopsAtTooManyTypes)
{
    // A repeated name takes up a place too, so one call more than MaxTypes is sure to find the
    // table full.
    EXPECT_FATAL(for (int i = 0; i <= EntityFactory::MaxTypes; ++i) EntityFactory::Register("Type", Refuse),
                 "Made 1024 entities, max allowed is 1024");
}
