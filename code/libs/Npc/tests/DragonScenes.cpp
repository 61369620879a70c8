/*
 * Plays a dragon fight in a test hall built once per test by the fixture. The fixture's
 * constructor fills the level data, Enter loads it, and the tests then move the hero, run time
 * forward and read the dragon's state and the running effects. One test covers waking, the flame
 * and the shelter of the niches; the other covers the smash, the chain of braziers and the two
 * change regions. Entities are looked up by name at each use, so the names in the tables must
 * match those given to the level.
 */
#include "Entity/ExplodingBrazier.h"
#include "GameUtils/GameUtils.h"
#include "Npc/Dragon.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Regions.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>

namespace
{
constexpr Vec3 Entrance = { 0, 0, 28 };
constexpr Vec3 InReach = { 0, 0, 15.5f }; // of its flame
constexpr const char* Zones[] = { "Niche1", "Niche2", "Niche3", "Niche4" };
constexpr const char* Bowls[] = { "Bowl1", "Bowl2", "Bowl3", "Bowl4", "Bowl5" };

// The dragon at one end of its hall, and the hero at the other.
class DragonScene : public SceneTest
{
protected:
    // All level data must be in place here, since the tests enter the hall at once. The sizes
    // given to a region are full lengths: Hall spans z from -5 to 25, so the hero at z 28 starts
    // outside it and the dragon sleeps on.
    DragonScene()
    {
        LevelData& level = m_hall.m_level;
        m_hall.Floor(40, 70).Hero(Entrance, 180);
        AddEffects(m_hall.m_pack);
        AddCreature(m_hall.m_pack, level, "Dragon", "Dragon", {});
        AddRegion(level, "Hall", "Region_None", { 0, 0, 10 }, { 40, 4, 30 });
        // The niches stand 4 apart at x 0, 4, 8 and 12, so InReach itself lies in the first.
        for (int i = 0; i < 4; ++i)
            AddRegion(level, Zones[i], "Region_None", InReach + Vec3{ 4.0f * i, 0, 0 });
        AddRegion(level, "M01_REG_DragonChange_1", "Region_None", { -8, 0, 20 });
        AddRegion(level, "M01_REG_DragonChange_2", "Region_None", { 8, 0, 20 });
        for (int i = 0; i < 5; ++i)
            m_hall.Entity(std::string(Bowls[i]) + ":brazier_PU", "ExplodingBrazier", { 3.0f * i, 1, 33 });
        PlaceEffect(level, "Pillar", "hot_stone", { 0, 1, 12 });
        PlaceEffect(level, "M01_LOC_ExitLevel_Objective", "torch", { 0, 0, 30 });
        m_hall.Add("DragonActivationRegions").SetItems("Reference", { "Hall" });
        m_hall.Add("DragonSafeZoneRegions").SetItems("Reference", { std::begin(Zones), std::end(Zones) });
        m_hall.Add("ExplodingBrazierNames").SetItems("Reference", { std::begin(Bowls), std::end(Bowls) });
        m_hall.Add("M01_Dragon_Pillar_VFX").SetItems("Reference", { "Pillar" });
    }

    static Player& GetHero() { return *PlayerMgr::GetCurrentPlayer(); }
    static void GoTo(const Vec3& place) { GetHero().m_worldMatrix.SetTranslation(place); }
    // The effect must exist, because the result of Find is used unchecked.
    static bool Burns(const char* effect) { return Find<GameEffect>(effect)->IsRunning(); }
    bool RunUntilState(Dragon::State state)
    {
        return RunUntil([=] { return Find<Dragon>("Dragon")->m_states.m_currentState == state; });
    }

    static ExplodingBrazier& GetBowl(int i)
    {
        return *Find<ExplodingBrazier>((std::string(Bowls[i]) + ":brazier_PU").c_str());
    }
    // The hit carries no damage of its own; only the sender type is filled in.
    static void SetOff(int bowl)
    {
        HitMessage hit;
        hit.m_senderType = PLAYER_ON_FOOT;
        EventSys::Send(&GetBowl(bowl).m_handle, &hit);
    }

    Location m_hall;
};
}

TEST_F(DragonScene, ItWakesWhenTheHeroComesAndBurnsHimOutsideTheSafeZones)
{
    Enter(m_hall);
    Run(1);
    TakePicture("dragon sleeps");
    EXPECT_FALSE(Burns("Pillar"));
    GoTo(InReach);
    ASSERT_TRUE(RunUntilState(Dragon::WAKE));
    Run(1);
    TakePicture("dragon wakes");
    ASSERT_TRUE(RunUntilState(Dragon::BREATHE));
    const float health = GetHero().m_health;
    EXPECT_TRUE(RunUntil([] { return Burns("Pillar"); }));
    // The hero stands in the first niche, so almost ten seconds of flame cost him nothing.
    Run(0.7f);
    TakePicture("dragon breathes fire");
    Run(9);
    EXPECT_TRUE(Burns("M01_VFX_Dragon_Fire"));
    EXPECT_EQ(GetHero().m_health, health);
    // Without its region the niche no longer shelters him, though he has not moved.
    KillEntity(false, Zones[0]);
    EXPECT_TRUE(RunUntil([] { return GetHero().m_health <= 0; }));
}

TEST_F(DragonScene, ExplodingBraziersOpenTheWayOut)
{
    Enter(m_hall);
    // He crosses open floor between niches, where the flame would otherwise kill him and end the
    // fight.
    GetHero().m_invulnerable = true;
    GoTo(InReach);
    ASSERT_TRUE(RunUntilState(Dragon::BREATHE));
    // InReach was the first niche, so this visits the other three. The smash comes at the third
    // one, and the dragon must breathe again before the hero moves on.
    for (int zone = 1; zone < 4; ++zone)
    {
        GoTo(InReach + Vec3{ 4.0f * zone, 0, 0 });
        Step(3);
        if (zone == 2)
        {
            ASSERT_TRUE(RunUntilState(Dragon::SMASH));
            Run(1.3f);
            TakePicture("dragon smashes");
            ASSERT_TRUE(RunUntilState(Dragon::BREATHE));
        }
    }

    SetOff(2);
    ASSERT_TRUE(RunUntilState(Dragon::EXIT_CYCLE));
    Step();
    EXPECT_TRUE(Burns("M01_LOC_ExitLevel_Objective"));
    EXPECT_FALSE(Burns("M01_VFX_Dragon_Fire"));
    const auto isOut = [](int bowl) { return GetBowl(bowl).m_health == 0; };
    // The blast travels along the row: the neighbours of the middle bowl still burn now, and all
    // are out within three seconds.
    EXPECT_FALSE(isOut(1) || isOut(3));
    EXPECT_TRUE(RunUntil([&] { return isOut(0) && isOut(1) && isOut(3) && isOut(4); }, 3));
    ASSERT_TRUE(RunUntilState(Dragon::BREATHE));
    Step();
    EXPECT_FALSE(Burns("M01_LOC_ExitLevel_Objective"));

    // They burn again by themselves, also the one that he shot, and open it once more.
    ASSERT_TRUE(RunUntil([&] { return !isOut(2) && !isOut(1) && !isOut(3); }, 3));
    SetOff(2);
    ASSERT_TRUE(RunUntilState(Dragon::EXIT_CYCLE));
    ASSERT_TRUE(RunUntilState(Dragon::BREATHE));

    // Where he goes back, they are lit again, and the flame goes on.
    Run(1);
    // A flame that was stopped and started again would have another start time, so an equal one
    // proves that it burned on.
    const std::uint64_t start = Find<GameEffect>("M01_VFX_Dragon_Fire")->m_startTime;
    // This is the middle of the first change region.
    GoTo({ -8, 0, 20 });
    Step(3);
    EXPECT_EQ(GetBowl(2).m_health, ExplodingBrazier::FullHealth);
    EXPECT_EQ(Find<GameEffect>("M01_VFX_Dragon_Fire")->m_startTime, start);

    SetOff(2);
    ASSERT_TRUE(RunUntilState(Dragon::EXIT_CYCLE));
    Step();
    // Entering the second change region during the exit cycle puts out the effect that marks the
    // exit.
    GoTo({ 8, 0, 20 });
    Step(3);
    EXPECT_FALSE(Burns("M01_LOC_ExitLevel_Objective"));
}
