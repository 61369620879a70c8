/*
 * Lets flying creatures loose on a hero who stands at the origin of a flat yard. The fixture
 * supplies floor, navigation and effects; a test adds its creatures and only then enters the yard.
 * From there it sends hits in the hero's name and watches state, speed, health and kill count over
 * time. The squad scene checks the count of attackers instead.
 */
#include "GameUtils/GameUtils.h"
#include "Npc/Pixlet.h"
#include "Npc/Wraithel.h"
#include "PathMgr/Path.h"
#include "Physics/PhysIntersect.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>
#include <utility>

namespace
{
class FlyerScene : public SceneTest
{
protected:
    FlyerScene()
    {
        m_yard.Floor(40, 40).Hero({});
        AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -20, -1, -20 }, { 20, 5, 20 }, {} });
        AddEffects(m_yard.m_pack);
    }

    // The type serves as the name too, so a scene with several of one type must call AddCreature
    // itself with distinct names.
    LevelData::Node& Add(const char* type, const Vec3& position)
    {
        return AddCreature(m_yard.m_pack, m_yard.m_level, type, type, position, 180);
    }

    static Player& GetHero() { return *PlayerMgr::GetCurrentPlayer(); }

    // One step follows the message, so callers can check the outcome right away. The hero is the
    // sender, which is why kills show up in his count.
    static void Hit(const char* name, SpellType spell, float damage)
    {
        HitMessage hit;
        hit.m_spellType = spell;
        hit.m_bodyDamage = damage;
        hit.m_sender = GetHero().m_handle;
        EventSys::Send(&Find<NPC>(name)->m_handle, &hit);
        Step();
    }

    Location m_yard;
};
}

TEST_F(FlyerScene, AWraithBanksAlongItsPathUntilItSeesAnEnemy)
{
    DescribePath(m_yard.Entity("Beat", "Path"), { { 15, 3, 15 }, { 15, 3, -15 } });
    Add("Wraithel", { 15, 3, 14 }).Set("Path", "Beat").Change("NPCAttributes", "Shortsighted");
    // The path runs along x 15 at height 3, so it comes no nearer to the hero than about 15.3, the
    // root of 225 + 9. A reach of 13 therefore keeps the wraith on its beat.
    m_yard.Add("Shortsighted").Set("Health", 100.0f).Set("AcquireTargetDist", 13.0f);
    Enter(m_yard);
    const Wraithel* const wraith = Find<Wraithel>("Wraithel");
    Run(2);
    EXPECT_EQ(wraith->GetState(), WRAITHEL_STATE_IDLE);
    // It set out at z 14 towards z -15, so it must face down the z axis, within about 11 degrees.
    EXPECT_GT(wraith->GetForward().Dot({ 0, 0, -1 }), 0.98f);
    EXPECT_NEAR(wraith->m_velocity.Length(), 3.5f, 0.2f);
}

TEST_F(FlyerScene, AWraithsKissCostsItsDamageAndOnlyWardlightDrivesItAway)
{
    m_yard.Add("WraithelExit").Set("Position", Vec3{ -15, 4, -15 });
    Add("Wraithel", { 0, 1, 8 });
    Enter(m_yard);
    const Wraithel* const wraith = Find<Wraithel>("Wraithel");
    // Without this, health that flows back during the kiss would hide part of the damage.
    GetHero().m_healthRechargeRate = 0;

    const float health = GetHero().m_health;
    ASSERT_TRUE(RunUntil([&] { return wraith->GetState() == WRAITHEL_STATE_SMALL_KISS; }, 60));
    ASSERT_TRUE(RunUntil([&] { return wraith->GetState() != WRAITHEL_STATE_SMALL_KISS; }, 4));
    EXPECT_NEAR(health - GetHero().m_health, 25, 3);

    Hit("Wraithel", SPELL_TORPEX, 60);
    EXPECT_EQ(wraith->m_health, 100);
    Hit("Wraithel", SPELL_WARDLIGHT, 60);
    Run(2);
    // Of these two hits only one costs health: 100 - 60 = 40. The next one, two seconds later,
    // exceeds what is left and counts as the kill.
    Hit("Wraithel", SPELL_WARDLIGHT, 60);
    EXPECT_EQ(wraith->m_health, 40);
    Run(2);
    Hit("Wraithel", SPELL_WARDLIGHT, 60);
    EXPECT_EQ(GetHero().m_killCount, 1);
    Run(3.1f);
    // A hit on a wraith that is already beaten must not count as a second kill, which the last
    // check confirms.
    Hit("Wraithel", SPELL_WARDLIGHT, 60);
    EXPECT_EQ(wraith->GetState(), WRAITHEL_STATE_RETREAT_AND_DIE);
    ASSERT_TRUE(RunUntil([&] { return Distance(wraith->GetPosition(), { -15, 4, -15 }) < 2; }, 20));
    // The wraith is asked for by name here, since the pointer is of no use once it has gone.
    EXPECT_TRUE(RunUntil([&] { return !Exists("Wraithel"); }, 3));
    EXPECT_EQ(GetHero().m_killCount, 1);
}

TEST_F(FlyerScene, SeveralWraithsThatAreSentHomeTogetherAllFlyAway)
{
    constexpr const char* Wraiths[] = { "First", "Second", "Third" };
    m_yard.Add("WraithelExit").Set("Position", Vec3{ 0, 4, 16 });
    // The exchange hands out the old x and stores the next, so the three start at x -4, 0 and 4.
    for (float x = -4; const char* name : Wraiths)
        AddCreature(m_yard.m_pack, m_yard.m_level, "Wraithel", name, { std::exchange(x, x + 4), 2, 8 }, 180);
    Enter(m_yard);
    Run(0.5f);
    // No step runs between the calls, so all three retreat in the same frame.
    for (const char* name : Wraiths)
        Find<Wraithel>(name)->Retreat();
    Run(0.7f);
    TakePicture("wraiths fly home");
    for (const char* name : Wraiths)
        EXPECT_TRUE(Exists(name)) << name;
    EXPECT_TRUE(RunUntil(
        [&] { return std::ranges::none_of(Wraiths, [](const char* name) { return Exists(name); }); }, 20));
}

TEST_F(FlyerScene, PixletbaneSlowsAPestAndItsDeathHurtsWhoeverIsNear)
{
    Add("Pixlet", { 0, 2, 8 });
    Enter(m_yard);
    const NPC* const pest = Find<NPC>("Pixlet");
    Run(1);
    Hit("Pixlet", SPELL_PIXLETBANE, 1);
    Run(1);
    const auto isFast = [&] { return pest->m_velocity.Length() > 2.5f; };
    // This wait is meant to run out: the pest stays slow for eight more seconds, and then regains
    // its speed within the next six.
    EXPECT_FALSE(RunUntil(isFast, 8));
    EXPECT_TRUE(RunUntil(isFast, 6));

    // The hero stands at the origin, so this is the distance to him. The pest must die this close
    // for its death to cost him 10.
    ASSERT_TRUE(RunUntil([&] { return Distance(pest->GetPosition(), {}) < 1.9f; }, 20));
    const float health = GetHero().m_health;
    Hit("Pixlet", SPELL_TORPEX, 100);
    Step(3);
    EXPECT_FALSE(Exists("Pixlet"));
    EXPECT_EQ(GetHero().m_health, health - 10);
}

TEST_F(FlyerScene, ASquadForgetsTheAttackerThatItLoses)
{
    for (const char* type : { "Wraithel", "Pixlet" })
    {
        Add(type, { 0, 1, 8 });
        // One operand has to be a std::string, as two plain character pointers cannot be added.
        m_yard.Entity(type + std::string("Squad"), "Squad").SetItems("Member", { type });
    }
    Enter(m_yard);
    for (const char* type : { "Wraithel", "Pixlet" })
    {
        const Squad* const squad = Find<Squad>((type + std::string("Squad")).c_str());
        // The squad must first have counted its attacker, or the zero below would prove nothing.
        ASSERT_TRUE(RunUntil([&] { return squad->m_meleeAttackerCount > 0; }, 60)) << type;
        KillEntity(false, type);
        Step(2);
        EXPECT_EQ(squad->m_meleeAttackerCount, 0) << type;
    }
}
