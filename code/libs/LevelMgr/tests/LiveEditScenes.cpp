/*
 * Drives the live-edit message handlers against a running scene and checks them by counting lights
 * in the game database. A lamp becomes a spot light, then is deleted while a new point light is
 * made, with the scene run after the messages before the counts are compared.
 */
#include "LevelMgr/LiveEdit.h"

#include "GameDB/GameDB.h"
#include "SampleData/Content/Things.h"
#include "tests/scene/SceneTest.h"
#include "tests/support/HostMessage.h"

using LiveEditScene = SceneTest;

TEST_F(LiveEditScene, ALampIsMadeChangedAndDeleted)
{
    const auto count = [](GDBResType type) { return GameDB::GetEntries(type).GetCount(); };
    Location yard;
    yard.Floor(20, 20).Hero({ 0, 0, -5 });
    AddLamp(yard.m_level, "Lamp", 0xFFD9A0, { 0, 3, 0 }, 6);
    Enter(yard);
    // Taken once the scene is entered, so that point lights other than the lamp cancel out.
    const int pointLights = count(RESTYPE_POINTLIGHT);

    LiveEdit::OnValueMessage(HostMessage{ { "Value", "name Lamp LightType SPOT" } });
    Run(0.1f);
    EXPECT_EQ(count(RESTYPE_POINTLIGHT), pointLights - 1);
    EXPECT_EQ(count(RESTYPE_SPOTLIGHT), 1);

    LiveEdit::OnCreateMessage(HostMessage{ { "Name", "name New" },
                                           { "EntityType", "name LABLight" },
                                           { "Creation", "name Immediate" },
                                           { "LightType", "name POINT" } });
    LiveEdit::OnDeleteMessage(HostMessage{ { "Name", "Lamp" } });
    Run(0.5f);
    EXPECT_EQ(count(RESTYPE_POINTLIGHT), pointLights);
    EXPECT_EQ(count(RESTYPE_SPOTLIGHT), 0);
}
