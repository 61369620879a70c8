/*
 * Plays small scenes in which spawners send soldiers, creatures and helpers, and checks how many
 * come, when, and what ends them. Each test writes its spawners into the level data of a shared
 * yard, enters it, and then runs frames until a condition holds or its time is up. The global
 * count of soldiers is the main witness: it shows both late arrivals and soldiers left behind.
 * Thieves and nests, which are entities of their own, are tested at the end.
 */
#include "AI/Squad.h"
#include "Entity/PixletNest.h"
#include "Entity/ReinforcementSpawner.h"
#include "Entity/ScrumboldKT5.h"
#include "Entity/Spawner2.h"
#include "GameAudio/CompanionDialogueManager.h"
#include "GameUtils/GameUtils.h"
#include "Npc/Grimcloak2.h"
#include "Npc/Wraithel.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "Region/RegionMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Creatures.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/People.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Content/Spawners.h"
#include "SampleData/Formats/NavSurvey.h"
#include "SampleData/Formats/ScriptData.h"
#include "Spells/HitMessage.h"
#include "tests/scene/SceneTest.h"

namespace
{
// The constructor defines the two soldiers that waves name as templates. A test adds the rest to
// the yard before it calls Enter.
class SpawnerScene : public SceneTest
{
protected:
    SpawnerScene()
    {
        m_yard.Floor(40, 40).Hero({ 0, 0, -15 });
        DefineSoldier(m_yard.m_pack, m_yard.m_level, "Guard", "Cover");
        DefineSoldier(m_yard.m_pack, m_yard.m_level, "Duelist", "Dueler").SetPlace({ 0, 0, 12 }, 180);
    }

    // Looked up at each call, since some tests kill the spawner and create it anew under the same
    // name. It must exist.
    static Spawner2& Guards() { return *Find<Spawner2>("Guards"); }
    // Null until the member has come, so tests wait for it before they read the soldier. Wave and
    // member count from 0.
    static Grimcloak2* GetSoldier(int wave, int member)
    {
        return Guards().GetWave(wave)->GetMember(member)->GetGrimcloak2();
    }

    // Steps a frame so that the hit takes effect. The target may be gone afterwards; callers that
    // go on with it find it again.
    template<class T>
    static void Hit(const T& target, SpellType spell, float damage)
    {
        HitMessage hit;
        hit.m_spellType = spell;
        hit.m_bodyDamage = damage;
        EventSys::Send(&target.m_handle, &hit);
        Step();
    }

    Location m_yard;
};
}

TEST_F(SpawnerScene, ThreeWavesEndEachInItsOwnWayAndReinforcementsFollow)
{
    const SentWave wave = { .m_members = { { "Guard", { -3, 0, 5 } }, { "Guard", { 3, 0, 5 } } },
                            .m_delay = 0.5f };
    // Copied before the follower is named, so that the duelist comes with the third wave alone.
    SentWave last = wave;
    last.m_followers = { "Duelist" };
    AddSpawner(m_yard.m_level, "Guards", { wave, wave, last }).Set("Squad", "Squad");
    m_yard.Entity("Squad", "Squad").Set("SquadType", "Free");
    Enter(m_yard);
    EXPECT_EQ(g_grimcloakCount, 0);
    // Just past the wave's delay of 0.5 s.
    Run(0.6f);
    ASSERT_EQ(g_grimcloakCount, 2);
    EXPECT_NEAR(GetSoldier(0, 0)->GetPosition().x, -3, 1.5f);
    EXPECT_NEAR(GetSoldier(0, 1)->GetPosition().x, 3, 1.5f);
    for (int i = 0; i < 2; ++i)
        EXPECT_TRUE(Find<Squad>("Squad")->FindMember(&GetSoldier(0, i)->m_handle)->IsPresent());
    EXPECT_FALSE(Guards().IsFinished() || Guards().IsCurrentWaveGone());

    Guards().RequestKillForCurrentWave();
    EXPECT_TRUE(RunUntil([] { return Guards().m_currentWaveIndex == 1; }));
    // The index moves on before the next members arrive. A count of 2 with the second member
    // present also shows that nobody of the first wave is left.
    EXPECT_TRUE(RunUntil([] { return GetSoldier(1, 1) && g_grimcloakCount == 2; }));

    Guards().KillCurrentWaveMembers(false);
    EXPECT_TRUE(RunUntil([] { return Guards().m_currentWaveIndex == 2 && GetSoldier(2, 1); }));

    // The condition gives the order too: it is repeated at each check until the wave has been
    // dismissed member by member.
    EXPECT_TRUE(RunUntil(
        []
        {
            Guards().DismissCurrentWaveInTurn();
            return Guards().IsFinished();
        }));
    EXPECT_TRUE(Guards().IsCurrentWaveGone());
    Run(6);
    EXPECT_EQ(g_grimcloakCount, 1); // the follower, who belongs to no wave
    EXPECT_TRUE(Exists("Guards"));
}

TEST_F(SpawnerScene, OnlySoManyAreThereAtOnce)
{
    const SentMember guard = { "Guard", { 0, 0, 5 } };
    AddSpawner(
        m_yard.m_level, "Guards",
        { { .m_members = { guard, guard, guard, guard }, .m_initial = 1, .m_maximum = 2, .m_rate = 0.5f } });
    Enter(m_yard);
    Run(3);
    // One comes at once and a second later; then the maximum of 2 holds the other two back.
    EXPECT_EQ(g_grimcloakCount, 2);
    // Counts the living and those still to come: 2 + 2. Once the first has left and the third has
    // replaced him, it is 2 + 1.
    EXPECT_EQ(Guards().GetRemainingCount(), 4);
    GetSoldier(0, 0)->StartDisflitstride();
    EXPECT_TRUE(RunUntil([] { return GetSoldier(0, 2) != nullptr; }));
    EXPECT_EQ(Guards().GetRemainingCount(), 3);

    // The fourth member has not come yet. Without the stop he could still follow those who are
    // killed here, and the spawner would not be finished.
    Guards().m_stopAfterWave = Guards().GetWave(0)->m_stopSpawning = true;
    Guards().KillCurrentWaveMembers(true);
    Step(2);
    EXPECT_TRUE(Guards().IsFinished());
    EXPECT_EQ(g_grimcloakCount, 0);
}

// Each time the location's end looks for what was left behind.
TEST_F(SpawnerScene, ItMayGoAtEachPointOfItsLife)
{
    // No entity called Nobody is defined, so the wave also has a member who cannot come, between
    // two who can.
    const SentWave wave = {
        .m_members = { { "Guard", { -3, 0, 5 } }, { "Nobody", {} }, { "Guard", { 3, 0, 5 } } },
        .m_delay = 0.3f,
        .m_initial = 1
    };
    // The location does not create it by itself; the test does, once for each moment.
    AddSpawner(m_yard.m_level, "Guards", { wave, wave }).Change("Creation", "Never");
    Enter(m_yard);
    // Before the first frame, within the delay of 0.3 s, just after it, and twice later on.
    for (const float seconds : { 0.0f, 0.2f, 0.4f, 1.5f, 3.0f })
    {
        CreateEntity("Guards");
        Run(seconds);
        KillEntity(false, "Guards");
        EXPECT_TRUE(RunUntil([] { return g_grimcloakCount == 0; })) << seconds;
    }
    // This one is left alive, so that the end of the location has to clear it away with its
    // soldiers.
    CreateEntity("Guards");
    Run(2);
}

TEST_F(SpawnerScene, WhoIsSentAwayTheMomentHeComesEndsItsWaveUnnoticed)
{
    const SentWave wave = { .m_members = { { "Guard", { -3, 0, 5 } }, { "Guard", { 3, 0, 5 } } },
                            .m_delay = 0.1f };
    // Combat dialogue of the first wave hangs on a member becoming aware. As the members are sent
    // away at once, the flag must still be down when the wave has ended.
    AddSpawner(m_yard.m_level, "Guards", { wave })
        .Set(NameKey::MakeIndexed("EnableCombatDialogue", 0), "OnMemberAware")
        .Change("Creation", "Never");
    Enter(m_yard);
    // Four ways to end a wave, each tried on a fresh spawner. The lambdas capture nothing, which
    // lets them become plain function pointers.
    constexpr void (*orders[])() = {
        [] { Guards().KillCurrentWaveMembers(true); },
        [] { Guards().KillCurrentWaveMembers(false); },
        [] { Guards().RequestKillForCurrentWave(); },
        []
        {
            // Each hit takes a frame, so the second soldier dies one frame after the first.
            for (int i = 0; i < 2; ++i)
                Hit(*GetSoldier(0, i), SPELL_TORPEX, 1000);
        },
    };
    for (int i = 0; i < std::ssize(orders); ++i)
    {
        CreateEntity("Guards");
        ASSERT_TRUE(RunUntil([] { return GetSoldier(0, 1) != nullptr; }));
        orders[i]();
        EXPECT_TRUE(RunUntil([] { return Guards().IsFinished() && g_grimcloakCount == 0; }, 20)) << i;
        EXPECT_FALSE(CompanionDialogueManager::GetFlags().m_inCombat) << i;
        KillEntity(false, "Guards");
    }
}

TEST_F(SpawnerScene, EachMemberArrivesInHisOwnWayAndKeepsHisOrders)
{
    LevelData::Node& guards = AddSpawner(
        m_yard.m_level, "Guards",
        { { .m_members = { { "Guard", { -4, 0, 5 } }, { "Guard", {} }, { "Guard", { 4, 0, 5 } } } } });
    // The indices are wave, member and, for a list, the item: { 0, 2, 0 } is the first region name
    // of the first wave's third member.
    const auto set = [&](const char* key, std::vector<int> item, const auto& value)
    { guards.Set(NameKey::MakeIndexed(key, item.data(), static_cast<int>(item.size())), value); };
    set("FlitstrideType", { 0, 0 }, "Walking");
    set("FlitstrideType", { 0, 1 }, "None at all");
    set("DeathOverride", { 0, 2 }, "COWBOY_DEATH");
    set("TriggersRegion", { 0, 2 }, 1.0f);
    set("TriggersRegionName", { 0, 2, 0 }, "Trap");
    // Lies around the third member's place and reacts to members of spawners, not to the hero.
    AddRegion(m_yard.m_level, "Trap", "Region_None", { 4, 0, 5 }, { 4, 3, 4 })
        .Set("TriggeredBy", "Spawner2Member");
    Enter(m_yard);
    ASSERT_TRUE(RunUntil([] { return GetSoldier(0, 2) != nullptr; }));
    Step();
    // He who is to walk in is still hidden in his first frames, while the one with no such
    // entrance is seen at once.
    EXPECT_TRUE(!GetSoldier(0, 0)->m_pModel->m_visible && GetSoldier(0, 1)->m_pModel->m_visible);
    EXPECT_TRUE(RunUntil([] { return RegionMgr::IsInRegion("Trap"); }, 3));
    for (int i = 0; i < 3; ++i)
    {
        EXPECT_TRUE(RunUntil([=] { return !GetSoldier(0, i)->IsFlitstriding(); })) << i;
        // The override was given to the third member alone; the others must not inherit it.
        EXPECT_EQ(GetSoldier(0, i)->m_cowboyDeath, i == 2) << i;
    }
}

TEST_F(SpawnerScene, HeGoesToHisObjectiveAlsoWhereHisTemplateStands)
{
    const Vec3 place = { 0, 0, 12 }; // the duelist's
    // He needs walkable ground from his place at x = 9 to the post at x = 0.
    AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -18, -1, -18 }, { 18, 4, 18 }, {} });
    constexpr int item[] = { 0, 0 };
    AddSpawner(m_yard.m_level, "Guards", { { .m_members = { { "Duelist", { 9, 0, 12 } } } } })
        .Set(NameKey::MakeIndexed("ObjectivePosition", item, 2), "Post");
    m_yard.Add("Post").SetPlace(place, 180);
    Enter(m_yard);
    ASSERT_TRUE(RunUntil([] { return GetSoldier(0, 0) != nullptr; }));
    // He starts 9 units from the post. This shows that he came at the member's place and not at
    // the template's, which is the post itself; otherwise the walk below would prove nothing.
    EXPECT_GT(Distance(GetSoldier(0, 0)->GetPosition(), place), 8);
    EXPECT_TRUE(RunUntil([&] { return Distance(GetSoldier(0, 0)->GetPosition(), place) < 1; }, 15));
}

TEST_F(SpawnerScene, AnEndlessOneFillsNoSquad)
{
    AddCreature(m_yard.m_pack, m_yard.m_level, "SmallSpider", "Spider", {}).Change("Creation", "ByCode");
    AddSpawner(m_yard.m_level, "Guards",
               { { .m_members = { { "Spider", { -1, 0, 9 } }, { "Spider", { 1, 0, 9 } } } } })
        .Set("Squad", "Squad")
        .Set("NeverDies", 1);
    m_yard.Entity("Squad", "Squad");
    Enter(m_yard);
    // The wave is killed four times and has to come back each time.
    for (int round = 0; round < 4; ++round)
    {
        // Both conditions are needed: the old wave may be gone while the new one is not yet
        // complete.
        ASSERT_TRUE(
            RunUntil([] { return !Guards().IsCurrentWaveGone() && Guards().GetRemainingCount() == 2; }));
        Run(0.2f);
        // The dead must have left the squad. If they stayed, the second round would count 4.
        EXPECT_EQ(Find<Squad>("Squad")->m_lstMembers.GetCount(), 2) << round;
        Guards().KillCurrentWaveMembers(true);
        Step();
    }
}

TEST_F(SpawnerScene, ScriptsAndRegionsSendItAndCallItBack)
{
    const SentWave wave = { .m_members = { { "Guard", { -3, 0, 5 } }, { "Guard", { 3, 0, 5 } } } };
    AddSpawner(m_yard.m_level, "Guards", { wave }).Change("Creation", "Never");
    AddSpawner(m_yard.m_level, "Ambush", { wave });
    // The script sends the guards after half a second, which is why they are absent right after
    // Enter.
    ScriptData(m_yard.m_level, "Script").Line("WaitForTime", 0.5f).Spawn("Guards").Line("Finish");
    // The region creates the listed spawner when the hero steps in, and kills it when he leaves.
    m_yard.Add("Band").Set("Type", "CreationList").SetItems("Entity", { "Ambush" });
    AddRegion(m_yard.m_level, "Host", "Region_CreationList", { -10, 0, -15 })
        .Set("EntityList", "Band")
        .Set("KillOnExit", true);
    Enter(m_yard);
    EXPECT_FALSE(Exists("Guards"));
    Matrix44& hero = PlayerMgr::GetCurrentPlayer()->m_worldMatrix;
    const Vec3 before = hero.GetTranslation();
    // The second round shows that the region can send the ambush again after it has been called
    // back.
    for (int round = 0; round < 2; ++round)
    {
        hero.SetTranslation({ -10, 0, -15 });
        // Two guards and two of the ambush. In the first round the script's half second falls
        // within this wait.
        EXPECT_TRUE(RunUntil([] { return g_grimcloakCount == 4; }, 1)) << round;
        hero.SetTranslation(before);
        // The ambush takes its two soldiers along; the guards of the script stay.
        EXPECT_TRUE(RunUntil([] { return !Exists("Ambush") && g_grimcloakCount == 2; })) << round;
    }
    EXPECT_FALSE(Guards().IsCurrentWaveGone());
}

TEST_F(SpawnerScene, WhomAScriptHasSentGoesWithHisSpawner)
{
    AddSpawner(m_yard.m_level, "Guards",
               { { .m_members = { { "Guard", { -3, 0, 5 } }, { "Guard", { 3, 0, 5 } } } } })
        .Set("ScriptControlledSpawner", 1);
    Enter(m_yard);
    Run(0.5f);
    EXPECT_EQ(g_grimcloakCount, 0);
    Spawner2Wave& wave = *Guards().GetWave(0);
    // Does by hand what a script would do. The spawner sends nobody on its own, so the count rises
    // to 1 with this call.
    wave.GetMember(1)->Spawn(*wave.m_pSettings, wave.m_tetherRegions);
    EXPECT_EQ(g_grimcloakCount, 1);
    KillEntity(false, "Guards");
    EXPECT_TRUE(RunUntil([] { return g_grimcloakCount == 0; }));
}

TEST_F(SpawnerScene, HelpComesWhileTheSquadFights)
{
    AddEffects(m_yard.m_pack);
    DefineSoldier(m_yard.m_pack, m_yard.m_level, "Help").Set("Creation", "ByReinforcementSpawner");
    AddCreature(m_yard.m_pack, m_yard.m_level, "Wraithel", "Wraith", {})
        .Change("Creation", "ByReinforcementSpawner");
    m_yard.Add("WraithelExit").Set("Position", Vec3{ -12, 4, -12 });
    m_yard.Entity("Squad", "Squad").Set("SquadType", "Free").SetItems("Member", { "Duelist" });
    AddReinforcements(m_yard.m_level, "Reserve", "Squad", { "Help", "Wraith" }, { { 5, 0, 5 } },
                      { { -5, 4, 5 } })
        .Set("InitialDelay", 1.0f)
        .Set("CooldownDuration", 1.0f);
    Enter(m_yard);
    CreateEntity("Duelist");

    // Static, since the callback below is a plain function pointer and cannot capture.
    static bool s_fights;
    const auto runUntilThereAre = [](int count, float seconds)
    {
        return RunUntil(
            [=]
            {
                // Set again at each check, because members who join later bring callbacks of their
                // own.
                for (const SquadMember& member : Find<Squad>("Squad")->m_lstMembers)
                    if (member.IsPresent())
                        member.m_pCallbacks->m_pfnIsInCombat = [](void*) { return s_fights; };
                // The number falls again when a helper dies or leaves, so it tells how many are
                // there now.
                return Find<ReinforcementSpawner>("Reserve")->m_numSpawned == count;
            },
            seconds);
    };
    const auto getHelp = [](int i) { return Find<ReinforcementSpawner>("Reserve")->m_members[i].m_handle; };

    s_fights = false;
    EXPECT_FALSE(runUntilThereAre(1, 2));
    s_fights = true;
    // The initial delay runs from the start of the fight: nobody after 0.9 s, the first before 1.2
    // s.
    EXPECT_FALSE(runUntilThereAre(1, 0.9f));
    EXPECT_TRUE(runUntilThereAre(1, 0.3f));
    // The second follows between 1.8 and 2.2 s after the first, around the sum of both delays, 1 +
    // 1.
    EXPECT_FALSE(runUntilThereAre(2, 1.8f));
    EXPECT_TRUE(runUntilThereAre(2, 0.4f));
    Step(); // the squad knows him
    const GDBHandle wraith = getHelp(1);
    ASSERT_NE(EntityRef<Wraithel>(wraith).Get(), nullptr);
    EXPECT_TRUE(Find<Squad>("Squad")->FindMember(&wraith));

    // The freed place is noticed at once but filled only after the wait, as the fight goes on.
    KillEntityByHandle(getHelp(0));
    EXPECT_TRUE(runUntilThereAre(1, 0.1f));
    EXPECT_TRUE(runUntilThereAre(2, 2.2f));
    s_fights = false;
    EXPECT_TRUE(runUntilThereAre(1, 20)); // the wraith flies home
    EXPECT_FALSE(GameDB::GetEntry(&wraith));
}

TEST_F(SpawnerScene, TheDebugViewsShowWhoIsStillToCome)
{
    const SentMember guard = { "Guard", { 3, 0, 5 } };
    // At this rate the second guard does not come within the three seconds, so the view has
    // someone to show.
    AddSpawner(m_yard.m_level, "Guards", { { .m_members = { guard, guard }, .m_initial = 1, .m_rate = 60 } })
        .Change("Position", Vec3{ -2, 1, 0 });
    m_yard.Entity("Squad", "Squad");
    AddReinforcements(m_yard.m_level, "Reserve", "Squad", { "Duelist" }, { { 5, 0, 0 } });
    Enter(m_yard);
    Run(3);
    // The hero has no spawner to draw, so his picture serves as the one to compare with.
    const ScreenPicture plain = TakeDebugPicture("no view", PlayerMgr::GetCurrentPlayer()->m_handle);
    for (const char* const spawner : { "Guards", "Reserve" })
    {
        GDBHandle handle;
        GameDB::Find(RESTYPE_ENTITY, spawner, &handle);
        EXPECT_GT(TakeDebugPicture(spawner + std::string("' view"), handle).GetDifference(plain), 0.001f);
    }
}

TEST_F(SpawnerScene, ThreeThievesVanishAndAppearFarFromTheHero)
{
    for (const char* const name : { "Scrumbold", "Grubble", "Pimble" })
        AddBystander(m_yard.m_pack, m_yard.m_level, name, {}, {}).Change("Creation", "Manual");
    LevelData::Node& thieves = m_yard.Entity("Thieves", "ScrumboldKT5", { 0, 0, -13 }).Set("Health", 10.0f);
    for (const std::string name : { "Scrumbold", "Grubble", "Pimble" })
        thieves.SetText((name + "Skin").c_str(), name)
            .SetText((name + "MoveTree").c_str(), "moves")
            .SetText((name + "Anim").c_str(), "folk");
    const Vec3 places[] = { { 0, 0, -14 }, { 6, 0, 6 }, { -6, 0, 6 } };
    // Four points are named but only three have an entry: Point3 leads nowhere, and the band has
    // to cope with it.
    for (int i = 0; i < 4; ++i)
    {
        thieves.Set(NameKey::MakeIndexed("Point", i), "Point" + std::to_string(i));
        if (i < 3)
            m_yard.Add("Point" + std::to_string(i)).SetPlace(places[i], 0);
    }
    Enter(m_yard);
    const ScrumboldKT5& band = *Find<ScrumboldKT5>("Thieves");
    for (int i = 0; i < 3; ++i)
    {
        const Vec3 before = band.m_matrix.GetTranslation();
        // A change of place marks the jump. The thieves must be hidden at that moment and seen
        // again within a second.
        ASSERT_TRUE(RunUntil([&] { return band.m_matrix.GetTranslation() != before; }, 10));
        EXPECT_FALSE(band.m_thieves[0].m_pModel->m_visible);
        // Rules out the first point, which is 1 unit from the hero at z = -15; the other two are
        // more than 21 away.
        EXPECT_GT(Distance(band.m_matrix.GetTranslation(), PlayerMgr::GetFirstPlayer()->GetPosition()), 3);
        EXPECT_TRUE(RunUntil([&] { return band.m_thieves[0].m_pModel->m_visible; }, 1));
        TakePicture("Thieves " + std::to_string(i));
    }
    Hit(band, SPELL_TORPEX, 25);
    // 25 damage against a health of 10 ends at 0, not at -15.
    EXPECT_EQ(band.m_health, 0);
}

TEST_F(SpawnerScene, ANestIsShotAway)
{
    // Lies below the yard and is there for its mesh, which both nests use.
    m_yard.Wall({ 0, -5, 0 }, { 1, 2, 1 });
    m_yard.Entity("Nest", "PixletNest", { 0, 0, 5 }, 45).SetText("RenderMesh", "Wall0").Set("Health", 10.0f);
    m_yard.Add("Next").Set("EntityType", "PixletNest").SetText("RenderMesh", "Wall0").Set("Health", 10.0f);
    Enter(m_yard);
    const PixletNest& nest = *Find<PixletNest>("Nest");
    Player& hero = *PlayerMgr::GetFirstPlayer();
    // Leads the hero through the nest in steps of 0.1, one frame each, so that physics has the
    // chance to push it.
    for (float x = -1; x < 1; x += 0.1f, Step())
        hero.m_worldMatrix.SetTranslation({ x, 0, 5 });
    hero.m_worldMatrix.SetTranslation({});
    Step();
    EXPECT_LT(Distance(nest.m_pBody->m_worldMatrix.GetTranslation(), { 0, 0, 5 }), 0.05f)
        << "he has pushed it";
    // 10 - 6 leaves 4; the second hit of 6 is more than that and destroys the nest.
    Hit(nest, SPELL_TORPEX, 6);
    EXPECT_EQ(Find<PixletNest>("Nest")->m_health, 4);
    Hit(*Find<PixletNest>("Nest"), SPELL_TORPEX, 6);
    EXPECT_FALSE(Exists("Nest"));
    CreateEntity("Next");
    // No damage at all, and the nest has its full health: the type of spell alone destroys it.
    Hit(*Find<PixletNest>("Next"), SPELL_PIXLETBANE, 0);
    EXPECT_FALSE(Exists("Next"));
}
