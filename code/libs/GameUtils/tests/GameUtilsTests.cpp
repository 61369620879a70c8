/*
 * Checks looking up and creating entities by name in the game database.
 */
#include "GameUtils/GameUtils.h"

#include "tests/support/DataTest.h"
#include "tests/support/TestSupport.h"

using GameUtilsTest = DataTest;

TEST_F(GameUtilsTest, FindsEntitiesByNameAndMakesNoneTwice)
{
    int door = 0;
    GDBHandle handle, found;
    // The record carries the prefix "ENT:", which the lookup adds to the plain name. The 20 comes
    // back as the kind.
    GameDB::Add(&handle, RESTYPE_ENTITY, "ENT:Door", &door, 20);
    int kind = 0;
    EXPECT_EQ(FindEntity("Door", &found, &kind), &door);
    EXPECT_EQ(found.m_id, handle.m_id);
    EXPECT_EQ(kind, 20);
    EXPECT_EQ(FindEntityByKey("Gate"), nullptr);
    // A name that is taken is fatal, while one without data just gives no id.
    EXPECT_FATAL(CreateEntity("Door"), "Trying to CreateEntity Door - already exists!");
    EXPECT_EQ(CreateEntity("Gate"), GDBHandle::NoId); // the location has no data of that name
}
