/*
 * After RegisterEntityTypes, creating a Region_CameraFixed must fail and leave the handle none.
 */
#include "Game/StartUp.h"
#include "GameSys/EntityFactory.h"
#include "tests/support/TestSupport.h"

TEST(EntityTypes, NameTypesThatMakeNothing)
{
    RegisterEntityTypes();
    GDBHandle handle;
    EXPECT_FALSE(EntityFactory::CreateByType(nullptr, "Region_CameraFixed", &handle));
    EXPECT_TRUE(handle.IsNone());
}
