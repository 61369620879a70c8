/*
 * Tests flyers that keep up with a hero who rides at a steady speed. The fixture builds the road
 * and the path beside it, and each test adds its flyer before Board enters the level, since the
 * nodes have to be complete by then. Board swaps the walking hero for the passenger, and Ride
 * moves him and steps the game. The tests then compare places, spells and health.
 */
#include "GameUtils/GameUtils.h"
#include "Npc/GrimcloakFlying.h"
#include "PathMgr/Path.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerSideCar.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/SceneTest.h"

#include <cmath>

namespace
{
constexpr float RoadLength = 600;
constexpr float CarSpeed = 20;

// The hero rides along z, and the flyer's path runs beside his road.
class ChaseScene : public SceneTest
{
protected:
    ChaseScene()
    {
        m_road.Floor(40, 40).Hero({});
        AddEffects(m_road.m_pack);
        m_road.Add("Passenger").Set("EntityType", "PlayerSidecar").SetText("RenderMesh", "Aldren");
        DescribePath(m_road.Entity("Lane", "Path"), { { 4, 3, 0 }, { 4, 3, RoadLength } });
    }

    LevelData::Node& AddFlyer(const char* attributes)
    {
        return AddCreature(m_road.m_pack, m_road.m_level, "GrimcloakFlying", "Flyer", { 4, 3, 0 })
            .Set("Path", "Lane")
            .Change("NPCAttributes", attributes);
    }

    // The handle is copied because it is needed after the player has left PlayerMgr. The walker
    // goes first, so that the passenger is the only player.
    void Board()
    {
        Enter(m_road);
        const GDBHandle walker = PlayerMgr::GetCurrentPlayer()->m_handle;
        PlayerMgr::RemovePlayer(walker);
        GameDB::Terminate(&walker);
        CreateEntity("Passenger");
    }

    void Ride(float seconds)
    {
        // The place follows from m_time, which runs on between calls, so a second Ride continues
        // where the first ended. He starts at z 100; after 12.2 seconds he is at 344, well within
        // the road.
        for (float end = m_time + seconds; m_time < end; m_time += 0.02f)
        {
            PlayerSideCar::ApplyFrontEndLink(PlayerMgr::GetFirstPlayer(),
                                             MakeTranslation({ 0, 1, CarSpeed * m_time + 100 }), nullptr);
            Step();
        }
    }

    // Above 0 while the flyer is ahead of the hero, below 0 while it is behind.
    static float GetLead()
    {
        return Find<NPC>("Flyer")->GetPosition().z -
               PlayerMgr::GetFirstPlayer()->m_worldMatrix.GetTranslation().z;
    }
    static int CountSpells(SpellType type)
    {
        int count = 0;
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            count += spell.m_type == type;
        return count;
    }

    Location m_road;
    float m_time = 0;
};
}

TEST_F(ChaseScene, AnAllyCatchesUpAndLightsTheWay)
{
    m_road.Add("Ally").Set("Health", 30.0f).Set("SevenMarwicksType", 1.0f);
    AddFlyer("Ally").Set("FlyingStart", "Behind");
    Board();
    EXPECT_EQ(CountSpells(SPELL_GLIMMEN), 0); // nobody is there yet
    Ride(0.2f);
    EXPECT_NEAR(GetLead(), -60, 5);
    EXPECT_EQ(CountSpells(SPELL_GLIMMEN), 1);
    Ride(12);
    EXPECT_LT(std::abs(GetLead()), 8);
    KillEntity(false, "Flyer");
    Run(1);
    EXPECT_EQ(CountSpells(SPELL_GLIMMEN), 0);
}

TEST_F(ChaseScene, ATurretFliesPastAndFiresAndNothingHarmsIt)
{
    m_road.Add("Turret").Set("Health", 30.0f).Set("MovementSpeed", 25.0f).Set("Accuracy", 100.0f);
    AddFlyer("Turret")
        .Change("Position", Vec3{ 4, 3, 80 })
        .Set("IsMovingTurret", true)
        .Set("MovingTurretAttack", true);
    Board();
    Ride(0.2f);
    const float health = PlayerMgr::GetFirstPlayer()->m_health;
    const float lead = GetLead();
    // More than thirty times its health of 30, which has to be unchanged at the end.
    HitMessage hit;
    hit.m_bodyDamage = 1000;
    EventSys::Send(&Find<NPC>("Flyer")->m_handle, &hit);
    Ride(8);
    // The flyer gains 25 - 20 = 5 a second, so 40 in 8 seconds.
    EXPECT_NEAR(GetLead() - lead, 8 * (25 - CarSpeed), 2);
    EXPECT_LT(PlayerMgr::GetFirstPlayer()->m_health, health);
    EXPECT_EQ(Find<NPC>("Flyer")->m_health, 30);
}
