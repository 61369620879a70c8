/*
 * Sets walking and rooted creatures before a hero at the origin and checks how they approach,
 * patrol, defend their ground and die. Scenes with a single setup use the fixture's glade, add
 * their creature to it and then call EnterGlade. Scenes that repeat for several values or kinds
 * build a glade of their own in each round and leave it at the end. In both cases the level data
 * must be complete before entering.
 */
#include "Npc/Sessith.h"
#include "Npc/Troll.h"
#include "Npc/Willow.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>

namespace
{
class GroundCreatureScene : public SceneTest
{
protected:
    GroundCreatureScene()
    {
        m_glade.Floor(40, 40).Hero({});
        AddEffects(m_glade.m_pack);
    }

    // Every creature added here gets the same name, so a scene can hold only one of them.
    LevelData::Node& Add(const char* kind, const Vec3& position)
    {
        return AddCreature(m_glade.m_pack, m_glade.m_level, kind, "Creature", position, 180);
    }
    // Navigation is added just before entering, after the test has placed its own things.
    void EnterGlade()
    {
        AddNavigation(m_glade.m_pack, m_glade.m_level, "glade", { { -20, -1, -20 }, { 20, 4, 20 }, {} });
        Enter(m_glade);
    }
    static Player& GetHero() { return *PlayerMgr::GetCurrentPlayer(); }

    // The sender is the hero in any case; the sender type is passed separately, so a test can
    // present the hit as coming from another kind of attacker.
    static void Hit(const NPC& creature, float damage, int senderType = -1)
    {
        HitMessage hit;
        hit.m_bodyDamage = damage;
        hit.m_sender = GetHero().m_handle;
        hit.m_senderType = senderType;
        EventSys::Send(&creature.m_handle, &hit);
        Step();
    }

    Location m_glade;
};
}

TEST_F(GroundCreatureScene, ATrollComesNearAndStandsThere)
{
    // One troll never chooses to attack and the other does whenever it can; both must come near
    // and then stay put.
    for (const float attackProbability : { 0.0f, 100.0f })
    {
        Location glade;
        glade.Floor(40, 40).Hero({});
        AddNavigation(glade.m_pack, glade.m_level, "glade", { { -20, -1, -20 }, { 20, 4, 20 }, {} });
        glade.Add("Keen")
            .Set("Health", 300.0f)
            .Set("AcquireTargetDist", 20.0f)
            .Set("KeepTargetDist", 30.0f)
            .Set("AttackProbability", attackProbability);
        AddCreature(glade.m_pack, glade.m_level, "Troll", "Troll", { 0, 0, 16 }, 180)
            .Change("NPCAttributes", "Keen");
        Enter(glade);
        const Troll& troll = *Find<Troll>("Troll");
        // The hero is at the origin, so the length of the position is the distance to him. It
        // starts at 16.
        EXPECT_TRUE(RunUntil([&] { return troll.GetPosition().Length() < 7.5f; }, 20));
        Run(3);
        const Vec3 place = troll.GetPosition();
        Run(4);
        EXPECT_LT(Distance(troll.GetPosition(), place), 0.5f) << attackProbability;
        // The direction of its place points from the hero to the troll, so a value near -1 means
        // that it faces him.
        EXPECT_LT(troll.GetForward().Dot(place.Normalized()), -0.95f);
        EXPECT_GT(place.Length(), 5);
        // Ends the level before this round's glade goes out of scope.
        Leave();
    }
}

TEST_F(GroundCreatureScene, OneOnPatrolGoesOnAfterAPause)
{
    for (const char* kind : { "Troll", "BigSpider" })
    {
        Location glade;
        glade.Floor(40, 40).Hero({});
        // The path keeps to z 8, so the hero is never closer than 8, and a reach of 1 leaves him
        // unnoticed.
        glade.Add("Dull").Set("Health", 300.0f).Set("AcquireTargetDist", 1.0f).Set("KeepTargetDist", 1.0f);
        LevelData::Node& beat = glade.Entity("Beat", "Path");
        DescribePath(beat, { { -6, 0, 8 }, { -3, 0, 8 }, { 12, 0, 8 } });
        DescribePause(beat, 1, 1.5f);
        AddCreature(glade.m_pack, glade.m_level, kind, "Creature", { -6, 0, 8 }, 90)
            .Set("Path", "Beat")
            .Change("NPCAttributes", "Dull");
        Enter(glade);
        const NPC& creature = *Find<NPC>("Creature");
        ASSERT_TRUE(RunUntil([&] { return creature.m_follower.m_waiting; })) << kind;
        // The pause lasts 1.5 seconds and the two readings fall 0.5 and 1.3 seconds after it is
        // seen, so both should lie within it.
        Run(0.5f);
        const float x = creature.GetPosition().x;
        Run(0.8f);
        EXPECT_NEAR(creature.GetPosition().x, x, 0.1f) << kind;
        TakePicture(std::string(kind) + " pauses");
        EXPECT_TRUE(RunUntil([&] { return creature.GetPosition().x > x + 3; })) << kind;
        TakePicture(std::string(kind) + " goes on");
        Leave();
    }
}

// The hero stands outside its region.
TEST_F(GroundCreatureScene, AWillowMindsWhoComesNearAndWhatHurts)
{
    AddRegion(m_glade.m_level, "Shade", "Region_None", { 0, 0, 10 }, { 10, 10, 10 });
    // No region called Nowhere is added, so the willow has to cope with a name that leads to
    // nothing and still use Shade.
    Add("Willow", { 0, 0, 10 }).SetItems("Region", { "Nowhere", "Shade" });
    EnterGlade();
    const Willow& willow = *Find<Willow>("Creature");
    const float health = GetHero().m_health;
    Run(0.5f);
    Hit(willow, 20);
    Run(0.5f);
    EXPECT_EQ(willow.GetState(), WILLOW_STATE_IDLE);
    // Slightly more than the hit before, which left it idle; this one provokes an attack.
    Hit(willow, 20.5f);
    Run(0.5f);
    EXPECT_EQ(willow.GetState(), WILLOW_STATE_ATTACK);
    EXPECT_TRUE(RunUntil([&] { return willow.GetState() == WILLOW_STATE_IDLE; }));
    // Shade spans z from 5 to 15, so the hero at the origin is out of it and the attack does not
    // hurt him.
    EXPECT_EQ(GetHero().m_health, health);
    EXPECT_EQ(willow.m_health, willow.m_maxHealth);

    // Now he is inside the region, and the willow strikes without being hit first.
    GetHero().m_worldMatrix.SetTranslation({ 0, 0, 6.5f });
    EXPECT_TRUE(RunUntil([&] { return GetHero().m_health <= health - 50; }));
    TakePicture("willow strikes");
}

TEST_F(GroundCreatureScene, AConjuredSnakeGlowsAndMindsNothingThatItsConjurerDoes)
{
    m_glade.Add("Tough").Set("Health", 30.0f).Set("AttackProb", 100.0f).Set("Termination", "ZeroHealth");
    AddCreature(m_glade.m_pack, m_glade.m_level, "Gloomshard", "Locket", { 3, 1, 12 }, 180);
    // The last setting ties the snake to the locket by name.
    Add("GloomshardSnake", { 0, 0, 7 }).Change("NPCAttributes", "Tough").Set("GloomshardNPC", "Locket");
    EnterGlade();
    const float health = GetHero().m_health;
    const Sessith& snake = *Find<Sessith>("Creature");
    Run(3);
    TakePicture("conjured snake");
    Vec3 aim;
    snake.m_targetable.GetAimPoint(&aim);
    EXPECT_GT(aim.y, 1);
    // The aim point has to follow the physics body, not the spot on the ground where the snake was
    // placed.
    EXPECT_LT(Distance(aim, snake.m_pBody->m_worldMatrix.GetTranslation()), 0.01f);
    EXPECT_EQ(GetHero().m_health, health);

    // The damage would equal its whole health, yet a hit marked as the conjurer's costs nothing,
    // even with the hero as sender.
    Hit(snake, 30, NPC_GLOOMSHARD);
    EXPECT_EQ(snake.m_health, 30);
    // The first hit uses up its 30 health. The other two strike a dying snake and must not add to
    // the kill count.
    for (int i = 0; i < 3; ++i)
        Hit(snake, 30);
    EXPECT_EQ(GetHero().m_killCount, 1);
    EXPECT_TRUE(Exists("Creature")); // its glow fades
    TakePicture("conjured snake dies");
    EXPECT_TRUE(RunUntil([] { return !Exists("Creature"); }, 3));
}
