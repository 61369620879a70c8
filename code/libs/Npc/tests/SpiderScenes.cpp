/*
 * Lets spiders loose on an invulnerable hero in a flat cellar: a wave of small ones from a
 * spawner, and big ones that come out of a hole or keep to a leader. The fixture has the floor and
 * the hero, and each scene adds its creatures, squads and paths before it enters the cellar. After
 * that the checks follow distances, states and counts as the frames go by.
 */
#include "AI/Squad.h"
#include "Entity/Spawner2.h"
#include "Npc/BigSpider.h"
#include "Npc/SmallSpider.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Spawners.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/SceneTest.h"

#include <algorithm>

namespace
{
class SpiderScene : public SceneTest
{
protected:
    SpiderScene() { m_cellar.Floor(30, 30).Hero({}); }

    // To be called last, when the scene has described everything else. The hero can be made
    // invulnerable only afterwards, as he does not exist before; he has to outlast the spiders for
    // the whole scene.
    void EnterCellar()
    {
        AddNavigation(m_cellar.m_pack, m_cellar.m_level, "cellar", { { -15, -1, -15 }, { 15, 4, 15 }, {} });
        Enter(m_cellar);
        PlayerMgr::GetCurrentPlayer()->m_invulnerable = true;
    }
    static float GetDistance(const NPC& spider)
    {
        return Distance(spider.GetPosition(), PlayerMgr::GetCurrentPlayer()->m_worldMatrix.GetTranslation());
    }

    Location m_cellar;
};
}

TEST_F(SpiderScene, AWaveRunsRoundTheWallAndIsBeatenOneByOne)
{
    // It reaches from x -5 to 5, and the spiders start right behind it at z 9, so the straight way
    // to the hero is shut and they have to go round an end.
    m_cellar.Wall({ 0, 0, 4 }, { 10, 3, 0.5f });
    // Serves as the model for the three members of the wave and does not appear by itself.
    AddCreature(m_cellar.m_pack, m_cellar.m_level, "SmallSpider", "Spider", {}).Change("Creation", "ByCode");
    const std::vector<SentMember> swarm = { { "Spider", { -1, 0, 9 } },
                                            { "Spider", { 0, 0, 9 } },
                                            { "Spider", { 1, 0, 9 } } };
    AddSpawner(m_cellar.m_level, "Nest", { { .m_members = swarm } }).Set("Squad", "Swarm");
    m_cellar.Entity("Swarm", "Squad");
    EnterCellar();
    Run(1);
    Spawner2Wave& wave = *Find<Spawner2>("Nest")->GetWave(0);
    std::vector<SmallSpider*> spiders;
    for (int i = 0; i < 3; ++i)
        spiders.push_back(EntityRef<SmallSpider>(wave.GetMember(i)->m_handle).Get());
    // A member that was not made gives null, and the rest of the test would use it.
    ASSERT_EQ(std::ranges::count(spiders, nullptr), 0);
    EXPECT_EQ(FriendMgr::CountNPCs(), 3);
    for (const SmallSpider* spider : spiders)
        EXPECT_TRUE(Find<Squad>("Swarm")->FindMember(&spider->m_handle)->IsPresent());

    // Stopped spiders drop out of the count of NPCs, though they still exist, and may move no
    // further than they slide to a halt.
    GameEventManager::Fire("NPCDisableAIUpdate", nullptr);
    Step(2);
    const Vec3 stopped = spiders[0]->GetPosition();
    Run(1);
    EXPECT_EQ(FriendMgr::CountNPCs(), 0);
    EXPECT_LT(Distance(spiders[0]->GetPosition(), stopped), 0.5f);
    GameEventManager::Fire("NPCEnableAIUpdate", nullptr);

    EXPECT_TRUE(RunUntil(
        [&]
        { return std::ranges::all_of(spiders, [](auto* spider) { return GetDistance(*spider) < 1.5f; }); },
        20));
    Run(1);
    TakePicture("spiders at the hero");
    // They must not crowd into one spot as they press towards the same hero.
    EXPECT_GT(Distance(spiders[0]->GetPosition(), spiders[1]->GetPosition()), 0.5f);
    EXPECT_GT(Distance(spiders[1]->GetPosition(), spiders[2]->GetPosition()), 0.5f);

    Player& hero = *PlayerMgr::GetCurrentPlayer();
    HitMessage hit;
    hit.m_bodyDamage = 20;
    hit.m_sender = hero.m_handle;
    // The second hit reaches a spider that may be dead by the first, yet each counts once: 3
    // kills, and 15 of experience at 5 each.
    for (const SmallSpider* spider : spiders)
        for (int i = 0; i < 2; ++i) // both in one frame
            EventSys::Send(&spider->m_handle, &hit);
    Run(0.5f);
    TakePicture("spiders beaten");
    EXPECT_EQ(hero.m_killCount, 3);
    EXPECT_EQ(hero.m_experience, 15);
    EXPECT_TRUE(Find<Spawner2>("Nest")->IsFinished());
    // The bodies get two more seconds, while the spawner must be finished without waiting for
    // them.
    EXPECT_TRUE(RunUntil([] { return FriendMgr::GetCount() == 0; }, 2));
}

TEST_F(SpiderScene, ABigOneComesOutOfItsHoleAndStalksItsVictim)
{
    // Leads from the hole, 3 above the floor, down to z 9. The spider starts at its first point
    // and walks it before it may fight.
    DescribePath(m_cellar.Entity("Hole", "Path"), { { 0, 3, 12 }, { 0, 1, 11 }, { 0, 0, 9 } });
    AddCreature(m_cellar.m_pack, m_cellar.m_level, "BigSpider", "Spider", { 0, 3, 12 }, 180)
        .Set("SpawnIdle", "CombatEntry")
        .Set("CombatEntryPath", "Hole");
    EnterCellar();
    // Kept for the whole scene, which holds because nothing here removes the spider.
    const BigSpider& spider = *Find<BigSpider>("Spider");
    Run(0.5f);
    EXPECT_EQ(spider.GetState(), BIGSPIDER_STATE_IDLE_COMBAT_ENTRY);
    TakePicture("spider on its way out");
    ASSERT_TRUE(RunUntil([&] { return spider.GetState() == BIGSPIDER_STATE_COMBAT; }));
    ASSERT_TRUE(RunUntil([&] { return GetDistance(spider) < 6; }));
    // Looks once a second for twenty seconds: it must circle its victim, neither closing in below
    // 2 nor losing it beyond 7, with its feet on the floor.
    for (int second = 0; second < 20; ++second)
    {
        Run(1);
        EXPECT_GT(GetDistance(spider), 2);
        EXPECT_LT(GetDistance(spider), 7);
        EXPECT_NEAR(spider.GetPosition().y, 0, 0.05f);
    }
}

// He has seen nothing yet.
TEST_F(SpiderScene, ABigOneStaysAboutItsLeader)
{
    // With no reach at all the leader does not take notice of the hero, and stays where he is put.
    m_cellar.Add("Blind").Set("AcquireTargetDist", 0.0f);
    AddCreature(m_cellar.m_pack, m_cellar.m_level, "BigSpider", "Leader", { 9, 0, 9 })
        .Change("NPCAttributes", "Blind");
    AddCreature(m_cellar.m_pack, m_cellar.m_level, "BigSpider", "Follower", { 0, 0, 5 });
    m_cellar.Entity("Brood", "Squad")
        .Set("Type", "Leader")
        .Set("SquadLeader", "Leader")
        .Set("IdleMinDist", 2.0f)
        .Set("IdleMaxDist", 5.0f)
        .SetItems("Member", { "Leader", "Follower" });
    EnterCellar();
    const auto getDistance = []
    { return Distance(Find<NPC>("Leader")->GetPosition(), Find<NPC>("Follower")->GetPosition()); };
    // They start almost 10 apart, so the follower has to walk to come within 5.
    EXPECT_TRUE(RunUntil([&] { return getDistance() < 5; }));
    Run(5);
    // The squad's 2 and 5, with half a unit to spare on both sides.
    EXPECT_GT(getDistance(), 1.5f);
    EXPECT_LT(getDistance(), 5.5f);
}
