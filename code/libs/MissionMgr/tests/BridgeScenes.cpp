#include "Entity/Turret.h"
#include "MissionSceneTest.h"
#include "Npc/Grimcloak2.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/NavSurvey.h"

// The first battle on the covered bridge, at its near end.
class BridgeScene : public MissionSceneTest
{
protected:
    static constexpr char TurretName[] = "M7a_A_1_SAXIFEX_TURRET_1";
    static constexpr Vec3 CorwensPlace = { -12, 0, 6 };

    BridgeScene()
    {
        m_bridge.Floor(80, 80).Hero({ 0, 0, -20 });
        m_bridge.m_mission.Add("Data")
            .Set("Type", "MissionData")
            .SetItems("MissionName", { "mis_07a_bridge_planting_charges" });
        AddEffects(m_bridge.m_pack);
        AddNavigation(m_bridge.m_pack, m_bridge.m_level, "bridge",
                      { { -35, -1, -35 }, { 35, 3, 35 }, { 0, 0, -20 } });
        AddCompanion(m_bridge.m_pack, m_bridge.m_level, "NPC_M07a_Corwen", { -12, 0, -6 })
            .Change("GrimcloakType", "Scripted");
        AddCompanion(m_bridge.m_pack, m_bridge.m_level, "NPC_M07a_Maelis", { 20, 0, -20 })
            .Change("GrimcloakType", "Scripted");
        m_bridge.Entity("MARKER_M7a_CorwenBridgeLoc1", "Locator", CorwensPlace);
        AddTurret(m_bridge.m_pack, m_bridge.m_level, TurretName, { 0, 0, 38 }, "Player_Dallin");
        AddSoldier(m_bridge.m_pack, m_bridge.m_level, "Enemy", "Cover", { 0, 0, 25 }, 180);
    }

    Location m_bridge;
};

TEST_F(BridgeScene, CorwenDrawsTheFireForAWhileEachTimeHeShoots)
{
    Enter(m_bridge);
    ASSERT_TRUE(Reaches("M07A_STATE_SNIPER"));
    const auto isAimedAt = [](const char* name) { return Find<Turret>(TurretName)->m_targetName == name; };
    const auto isSafe = []
    {
        Hero().m_health = Hero().m_maximumHealth;
        for (const char* name : { "Enemy", "NPC_M07a_Corwen" })
            Find<Grimcloak2>(name)->m_health = 1000;
    };
    for (const char* target : { "NPC_M07a_Corwen", "Player_Dallin", "NPC_M07a_Corwen" })
    {
        ASSERT_TRUE(RunUntil([&] { return isSafe(), isAimedAt(target); }, 40)) << target;
        EXPECT_EQ(Find<Turret>(TurretName)->m_alwaysMiss, target[0] == 'N');
    }
    EXPECT_LT(Distance(Find<Grimcloak2>("NPC_M07a_Corwen")->GetPosition(), CorwensPlace), 1);
}
