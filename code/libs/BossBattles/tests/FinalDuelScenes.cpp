/*
 * Plays a boss mode in a small arena and checks what each kind of step does, when it gives way to
 * another and what it leaves behind. The constructor builds the arena, AddOrder writes a node with
 * the mode's settings and its steps, and Order hands that node to the boss. The tests then move
 * the hero, strike the boss and let time pass, and judge by animation state, health and the two
 * regions "Begun" and "Over", which steps open as they start and end. Nodes must be written before
 * the level is entered, and the hero can be touched only afterwards.
 */
#include "AnimMgr/AnimObj.h"
#include "BossBattles/QTEManager.h"
#include "BossSceneTest.h"
#include "Entity/DestructableCover.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRegion.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/PathData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <cstring>
#include <variant>

// The third part of the last duel. Each test has orders in nodes of its own: the mode's settings, and one
// step.
class FinalDuelScene : public BossSceneTest
{
protected:
    // One key and value of a step. It converts from a bare value, which gets the key "Value", so a
    // step can be written as a plain list in which only some entries name their key. As the bare
    // ones share that key, their order is what tells them apart.
    struct Setting
    {
        template<class Value>
        Setting(const Value& value) : Setting("Value", value)
        {
        }
        template<class Value>
        Setting(const char* key, const Value& value) : m_pKey(key), m_value(value)
        {
        }

        const char* m_pKey;
        // The type of the literal decides what is stored, so 0 and 0.0f are different settings.
        // Text is kept as a pointer and must outlive the setting, as literals do.
        std::variant<float, int, const char*> m_value;
    };
    using Settings = std::vector<Setting>;

    FinalDuelScene()
    {
        AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Left", { -5, 0, 5 }, 0, 1);
        AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Right", { 5, 0, 5 }, 0, 1);
        // The hero fights around z -10 in "Here", and "Ahead" is around z -6. Holding W takes him
        // from the first to the second, and S takes him back out of the first.
        AddRegion(m_yard.m_level, "Here", "Region_None", { 0, 0, -10 }, { 4, 4, 4 });
        AddRegion(m_yard.m_level, "Ahead", "Region_None", { 0, 0, -6 }, { 4, 4, 3 });
        // These stand away from the fight at x 20 and z 20. Only their active flag matters, which
        // IsActive reads.
        for (const char* gate : { "Begun", "Over" })
            AddRegion(m_yard.m_level, gate, "EventRegion", { 20, 0, 20 });
        m_yard.Entity("Hero's place", "Locator", { 0, 1.3f, -10 });
        m_yard.Entity("Boss's place", "Locator", { 0, 0, 12 });
        AddSlowMotion(m_yard.m_level, "Slow", 0.4f);
        DescribeBezier(m_yard.Entity("Path", "CubicBezier"), { { -4, 1, 2 }, { 4, 1, 2 } }, { 1, 0, 0 });
        DescribeBezier(m_yard.Entity("Way up", "CubicBezier"), { { 3, 1, 3 }, { 8, 4, 8 }, { 2, 2, -3 } },
                       { 0, 0, 2 });

        FrontEndPackage package;
        ScreenWriter prompt(package, "Prompt");
        prompt.Movie("Prompt_WinMovie");
        prompt.Movie("Prompt_FailMovie");
        MovieWriter::Qte event = { .m_name = "Dodge" };
        event.m_screen = "Prompt";
        // The event comes at 0.3 but the movie lasts 2, so there is time left after an early
        // answer. The test of the quick time event relies on this.
        MovieWriter(package, "Dodge").At(0.3f).QuickTimeEvent(event, 1).Length(2);
        package.Write(m_yard.m_pack, "fight");
    }

    // Without a step the node has only the settings of the mode. More steps can be appended to the
    // returned node with AddStep.
    LevelData::Node& AddOrder(const std::string& name, const Settings& step = {})
    {
        // Tests count on these numbers: the health starts at 400, can't be brought below 50, and
        // the mode ends only with the hero in "Here".
        LevelData::Node& node = m_yard.Add(name)
                                    .Set("FeetVFX", "FX_Taunt_Glow")
                                    .Set("ChaseVFX", "FX_Flitstride_Boss_Flying")
                                    .Set("StartingWalkway", "Left")
                                    .Set("StartHealth", 400.0f)
                                    .Set("EndHealth", 50.0f)
                                    .Set("InvulnerableDamageScalar", 0.25f)
                                    .Set("FinishModeRegion", "Here");
        // The same four keys are set once for each use, so the node holds three spells one after
        // another.
        for (const char* use : { "Attack", "Repel", "AttackLarge" })
            node.Set("Spell", "Torpex_Kestrin")
                .Set("ChargeTime", 0.0f)
                .Set("Probability", 1)
                .Set("SpellUse", use);
        if (!step.empty())
            AddStep(node, step);
        return node;
    }
    // Unless it tells itself when it is active, it opens one region as it begins, and another as it ends.
    static void AddStep(LevelData::Node& node, Settings step)
    {
        // The first entry of a step is its kind and was written as a bare value, so its key is
        // replaced here. The list is a copy that may be changed, and it must not be empty.
        step.front().m_pKey = "BehaviourType";
        // A step with its own SetActive gets none of these defaults, so it has to bring its
        // regions and its priority itself.
        if (std::ranges::none_of(step, [](const Setting& setting)
                                 { return strcmp(setting.m_pKey, "SetActive") == 0; }))
            for (const Setting& setting : Settings{
                     "Begun", "OnStart", "Over", "OnEnd", { "SetActive", "Always" }, { "Priority", 2.0f } })
                step.push_back(setting);
        // Each value reaches the node in the type it was stored with, float, int or text.
        for (const Setting& setting : step)
            std::visit([&](const auto& value) { node.Set(setting.m_pKey, value); }, setting.m_value);
    }
    void AddAllSteps()
    {
        AddOrder("Wait");
        AddOrder("SlowMotion", { "SlowMoAtTJunction", "Hero's place", "Boss's place", "Slow" });
        // The walkways are destroyed in the order they are listed. The last number is the health
        // that a blow costs him afterwards.
        AddOrder("Destroy", { "DestroyFromBeginning",
                              0.1f,
                              "Path",
                              4.0f,
                              { "WalkwayToDestroy", "Left" },
                              { "WalkwayToDestroy", "Right" },
                              3.0f,
                              40.0f });
        AddOrder("Trigger", { "TriggeredDestruction",
                              "Here",
                              "Path",
                              4.0f,
                              { "WalkwayToDestroy", "Right" },
                              "Dodge",
                              "Begun",
                              "OnStart",
                              "Over",
                              "OnEnd",
                              { "SetActive", "GoodHealth" },
                              { "Priority", 2.0f },
                              0.0f,
                              0.0f });
        AddOrder("Flank", { "Flank",
                            0.1f,
                            20.0f,
                            0.3f,
                            0.6f,
                            2.0f,
                            4.0f,
                            2.0f,
                            "Path",
                            0,
                            { "WalkwayFlanked", "Left" },
                            "Here",
                            5.0f,
                            10.0f });
        // Unlike "Flank", this has 1 and 200.0f after the path, so that lost health can end it
        // while the hero stays where he is.
        AddOrder("FlankByHealth", { "Flank",
                                    0.1f,
                                    20.0f,
                                    0.3f,
                                    0.6f,
                                    2.0f,
                                    4.0f,
                                    2.0f,
                                    "Path",
                                    1,
                                    200.0f,
                                    0,
                                    { "WalkwayFlanked", "Left" },
                                    "Here",
                                    5.0f,
                                    10.0f });
        // The 30 is what he loses to a blow while guarding, however many land in a row.
        AddOrder("Guard", { "Guard", "Here", "Left", 4.0f, 2.0f, 30.0f, 1, 1 });
        AddOrder("QTE", { "QTEControl", "Ahead", "Dodge", 1 });
        AddOrder("Taunt", { "Taunt", "Here", "Path", 3.0f, 2.0f, 5.0f, 60.0f, 1 });
        // Like "Taunt" but for a hero who stands in "Ahead", and with 0 as its last value.
        AddOrder("Mock", { "Taunt", "Ahead", "Path", 3.0f, 2.0f, 5.0f, 60.0f, 0 });
        AddOrder("Fly", { "FlyToTaunt", "Here", "Way up", 2.0f, "Path", 3.0f, 9.0f });
    }

    // Passes the elements of the node straight to the mode, so the node must belong to the level
    // that has been entered.
    static void Order(const char* node)
    {
        const NamedData* const data = LevelMgr::FindActiveNamedData(node);
        Get().SelectMode("MalgrithVsAldrenPt3", data->m_pHeader,
                         { data->m_pElements.Get(), data->m_elementCount });
    }
    // Every order is written before Enter, so a test can switch to another one later without
    // loading again. The hero exists only after Enter. He is made invulnerable so that the boss's
    // attacks can't cut a test short.
    void Start(const char* node)
    {
        AddAllSteps();
        Enter(m_yard);
        Hero().m_invulnerable = 1;
        Order(node);
    }

    static Player& Hero() { return *PlayerMgr::GetCurrentPlayer(); }
    static bool IsIn(const char* state)
    {
        // Compares only the beginning of the name, so a state with a longer name counts as well.
        return std::string(Get().m_pAnimObj->GetCurrentStateName(-1)).starts_with(state);
    }
    static bool IsActive(const char* region) { return Find<EventRegion>(region)->m_active; }
    static bool Reaches(const char* state, float seconds = 5)
    {
        return RunUntil([state] { return IsIn(state); }, seconds);
    }
    // Sends the blow straight to the boss, without a spell that he could parry or that could miss.
    // With a damage of 0, any health lost is what the current step itself takes for a blow.
    static void Hit(float damage)
    {
        HitMessage hit;
        hit.m_bodyDamage = damage;
        EventSys::Send(&Get().m_handle, &hit);
        Step(2);
    }
    static int CountShots()
    {
        int count = 0;
        // Counts only spells in flight; one that is still held doesn't count as a shot.
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            count += spell.m_phase == SPELL_ACTIVE;
        return count;
    }
};

TEST_F(FinalDuelScene, HeHoversAndParriesUntilHisHealthIsDownAndTheHeroIsWhereItEnds)
{
    Start("Wait");
    ASSERT_TRUE(Reaches("Taunt1"));
    Run(1);
    EXPECT_EQ(Get().m_health, 400);
    TakePicture("final_duel_waits");
    Hold(MouseButton::Left);
    EXPECT_TRUE(Reaches("Deflect"));
    TakePicture("final_duel_parries");
    Release(MouseButton::Left);
    Run(2);
    // He has parried most of what was fired; 400 was the start.
    EXPECT_GT(Get().m_health, 300);
    // Well outside "Here", so that low health alone can be shown not to end the mode.
    Hero().m_worldMatrix.SetTranslation({ 0, 0, -15 });
    Step(2);
    Hit(5000);
    // A blow of 5000 stops at the EndHealth of 50.
    EXPECT_EQ(Get().m_health, 50);
    EXPECT_FALSE(Get().IsModeFinished());
    // Walks him from z -15 into "Here", which is the second condition for the end.
    Hold('W');
    EXPECT_TRUE(RunUntil([] { return Get().IsModeFinished(); }, 5));
    Release('W');
    Hit(5000);
    EXPECT_EQ(Get().m_health, 50);
}

TEST_F(FinalDuelScene, HeStaysInTheAirWhileHeParries)
{
    AddOrder("Wait");
    Enter(m_yard);
    Hero().m_invulnerable = 1;
    // Start isn't used here, because the boss has to be raised before he gets his order.
    Get().m_worldMatrix.SetTranslation({ 0, 3, 0 });
    Order("Wait");
    Run(1);
    EXPECT_GT(Get().GetPosition().y, 2.5f);
    // Fires on frames 0, 10, 20 and so on, until one of the shots makes him parry.
    EXPECT_TRUE(RunUntil(
        [frame = 0]() mutable
        {
            if (frame++ % 10 == 0)
                Shoot("Torpex_Aldren", SPELL_TORPEX);
            return IsIn("Deflect");
        },
        5));
    Run(0.3f);
    TakePicture("final_duel_parries_in_the_air");
    // Half a unit below the height of 3 is allowed for hovering; a fall to the ground would show.
    EXPECT_GT(Get().GetPosition().y, 2.5f);
}

TEST_F(FinalDuelScene, OnlyAMoreUrgentStepThatSuitsHisHealthReplacesAnother)
{
    // Three steps compete in one node. This one and the guard both have priority 2, but this one
    // needs good health. The third has priority 3. "Begun" shows that the taunt has started,
    // "Over" that the guard has.
    LevelData::Node& node = AddOrder("Choice", { "Taunt",
                                                 "Here",
                                                 "Path",
                                                 3.0f,
                                                 60.0f,
                                                 0.0f,
                                                 0.0f,
                                                 0,
                                                 "Begun",
                                                 "OnStart",
                                                 { "SetActive", "GoodHealth" },
                                                 { "Priority", 2.0f } });
    AddStep(node, { "Guard",
                    "Here",
                    "Left",
                    1.0f,
                    60.0f,
                    0.0f,
                    0,
                    0,
                    "Over",
                    "OnStart",
                    { "SetActive", "Always" },
                    { "Priority", 2.0f } });
    AddStep(node, { "QTEControl", "Ahead", "Dodge", 1, { "SetActive", "GoodHealth" }, { "Priority", 3.0f } });
    Start("Choice");
    Run(2);
    EXPECT_TRUE(IsActive("Begun"));
    // An equal priority isn't enough to replace the step that is running.
    EXPECT_FALSE(IsActive("Over"));
    Hold('W');
    // In "Ahead" the event with priority 3 can start, and it does interrupt the taunt.
    EXPECT_TRUE(RunUntil([] { return g_qteActive; }, 4));
    Release('W');
    Run(3);
    // Back in "Here" with good health, the guard still doesn't get its turn.
    Hero().m_worldMatrix.SetTranslation({ 0, 0, -10 });
    Run(1);
    EXPECT_FALSE(IsActive("Over"));
    // At 50 his health is no longer good, so both other steps drop out and only the guard, which
    // is always allowed, is left.
    Hit(5000);
    Step(2);
    EXPECT_TRUE(IsActive("Over"));
}

TEST_F(FinalDuelScene, HeShootsInSlowMotionFromWhereTheHeroLooks)
{
    Start("SlowMotion");
    ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 2)); // it is far enough for a dash
    EXPECT_TRUE(IsActive("Begun"));
    // The slow motion is set to 0.4 and normal time is 1, so 0.5 tells them apart.
    ASSERT_TRUE(RunUntil([] { return g_gameClock.m_scale < 0.5f; }, 5));
    // He has dashed to "Boss's place" at z 12.
    EXPECT_LT(Distance(Get().GetPosition(), { 0, 0, 12 }), 1);
    ASSERT_TRUE(RunUntil([] { return CountShots() > 0; }, 5));
    TakePicture("final_duel_slow_motion");
    EXPECT_FALSE(IsActive("Over"));
    ASSERT_TRUE(RunUntil([] { return IsActive("Over"); }, 30));
    Run(2);
    EXPECT_EQ(g_gameClock.m_scale, 1);
    EXPECT_TRUE(IsIn("Taunt1")); // once only
}

TEST_F(FinalDuelScene, HeDestroysWalkwaysAndIsOpenToABlowAfterwards)
{
    Start("Destroy");
    // Left comes first, as in the order, and each has 8 seconds to lose a stage.
    for (const char* walkway : { "Left", "Right" })
    {
        EXPECT_TRUE(RunUntil([&] { return Find<DestructableCover>(walkway)->m_currentStage > 0; }, 8))
            << walkway;
        TakePicture(std::string("final_duel_destroys_") + walkway);
    }
    ASSERT_TRUE(Reaches("RecoverCycle"));
    const float health = Get().m_health;
    // The blow itself does no damage, so the 40 come from the step.
    Hit(0);
    EXPECT_EQ(Get().m_health, health - 40);
    // After the blow he vanishes and appears again before he goes back to waiting.
    ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 2));
    ASSERT_TRUE(RunUntil(IsSeen, 3));
    EXPECT_TRUE(Reaches("Taunt1"));
    EXPECT_TRUE(IsActive("Over"));
}

TEST_F(FinalDuelScene, HeShootsFromTheFlankUntilTheHeroHasGone)
{
    Start("Flank");
    ASSERT_TRUE(RunUntil([] { return CountShots() > 0; }, 5));
    TakePicture("final_duel_flank");
    EXPECT_TRUE(Reaches("Taunt1", 15));
    Hit(10);
    // While he taunts, a hit is shown on a layer of its own over the running state.
    EXPECT_EQ(GetContext().m_layers[BOSS_LAYER_GET_HIT].m_target, 1);
    // The step lasts as long as the hero is in "Here", even after the shooting; backing out with S
    // ends it.
    EXPECT_FALSE(IsActive("Over"));
    Hold('S');
    EXPECT_TRUE(RunUntil([] { return IsActive("Over"); }, 5));
    Release('S');

    Hero().m_worldMatrix.SetTranslation({ 0, 0, -10 });
    // The regions need a moment to notice that he is back before the next order depends on it.
    Step(2);
    Order("FlankByHealth");
    // The step before has opened this, and it doesn't close by itself. Without the reset the next
    // checks would pass or fail for the wrong reason.
    Find<EventRegion>("Over")->m_active = false;
    Run(1);
    EXPECT_FALSE(IsActive("Over"));
    Hit(250); // he is at the end of the path, and of the step
    EXPECT_TRUE(RunUntil([] { return IsActive("Over"); }, 3));
}

TEST_F(FinalDuelScene, HeGuardsAPlaceAndComesAfterWhoStays)
{
    Start("Guard");
    ASSERT_TRUE(Reaches("Taunt1"));
    const float health = Get().m_health;
    Hit(0);
    Hit(0);
    // Two blows in quick succession cost 30 once, not 60.
    EXPECT_EQ(Get().m_health, health - 30);
    ASSERT_TRUE(Reaches("AttackPlayerFast", 10));
    // He has left his post and come right up to the hero, who stayed too long.
    EXPECT_LT(Distance(Get().GetPosition(), Hero().GetPosition()), 5);
    TakePicture("final_duel_guard");
    Hold('S');
    EXPECT_TRUE(RunUntil([] { return IsActive("Over"); }, 5));
    Release('S');
}

TEST_F(FinalDuelScene, AQuickTimeEventWaitsForTheHeroAndForItsMovie)
{
    Start("QTE");
    Run(0.5f);
    // Half a second in "Here" starts nothing, since the step waits for "Ahead".
    EXPECT_FALSE(IsActive("Begun"));
    Hold('W');
    ASSERT_TRUE(RunUntil([] { return IsActive("Begun"); }, 4));
    Release('W');
    ASSERT_TRUE(RunUntil([] { return g_qteActive; }, 2));
    Press('2');
    EXPECT_EQ(QTEManager::FindByName("Dodge")->m_result, QTEResult::Success);
    // The answer is already counted as a success, but the step goes on until the movie has run
    // out.
    EXPECT_FALSE(IsActive("Over"));
    EXPECT_TRUE(RunUntil([] { return IsActive("Over"); }, 4));
    EXPECT_TRUE(Reaches("Taunt1"));
}

TEST_F(FinalDuelScene, HeTauntsOnAPathAndFliesThereUnseen)
{
    Start("Taunt");
    ASSERT_TRUE(Reaches("Taunt1"));
    Run(1);
    const float health = Get().m_health;
    Hit(0);
    // 60 is the amount given in "Taunt"; after such a blow he vanishes and the step is over.
    EXPECT_EQ(Get().m_health, health - 60);
    ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 2));
    EXPECT_TRUE(IsActive("Over"));

    Order("Fly");
    Run(0.5f);
    EXPECT_FALSE(IsSeen());
    // He can't be seen on the way, and the effect named in ChaseVFX takes his place.
    EXPECT_TRUE(Exists("FX_Flitstride_Boss_Flying"));
    TakePicture("final_duel_flies");
    // "Taunt" has opened it before, so it is closed to show the end of this step.
    Find<EventRegion>("Over")->m_active = false;
    ASSERT_TRUE(RunUntil(IsSeen, 15));
    Run(1);
    TakePicture("final_duel_taunts");
    // This step ends when the hero walks out of "Here", this time forward.
    Hold('W');
    EXPECT_TRUE(RunUntil([] { return IsActive("Over"); }, 5));
    Release('W');
}

TEST_F(FinalDuelScene, WhateverIsCutShortLeavesNothingBehind)
{
    Start("Wait");
    // Eleven orders are each cut short at five moments, 55 runs in one level. What one run fails
    // to restore would also disturb the next, so the message names the order and the time.
    for (const char* order : { "Wait", "SlowMotion", "Destroy", "Trigger", "Flank", "FlankByHealth", "Guard",
                               "Taunt", "Fly", "QTE", "Mock" })
        for (const float seconds : { 0.1f, 0.8f, 1.9f, 3.1f, 6.5f })
        {
            const std::string when = order + std::string(" after ") + std::to_string(seconds);
            // The search is for the order's name within the text, so it finds only "QTE" and
            // "Mock", the two that need the hero in "Ahead".
            Hero().m_worldMatrix.SetTranslation({ 0, 0, strstr("QTE Mock", order) ? -6.0f : -10.0f });
            Get().m_worldMatrix.SetTranslation({});
            Get().m_health = 1200;
            Order(order);
            // The blow lands halfway, so a run of 6.5 is hit after 3.25 and cut as long again
            // after that. This also covers whatever a step starts in answer to a blow.
            Run(seconds / 2);
            Hit(1);
            Run(seconds / 2);
            // Choosing another mode is what interrupts the step. Everything checked below must be
            // back to normal at once, without more time passing.
            Select("Idle");
            ExpectWhole(when);
            EXPECT_EQ(Get().m_damageMultiplier, 1) << when;
            EXPECT_FALSE(GetContext().m_deflectsFront) << when;
            EXPECT_TRUE(GetContext().m_acceptsTrackPlacement) << when;
            EXPECT_EQ(GetContext().m_layers[BOSS_LAYER_GET_HIT].m_target, 0) << when;
            // A spell still in his hand would have nobody left to launch it.
            for (const LiveSpell& spell : SpellsMgr::GetSpells())
                EXPECT_NE(spell.m_phase, SPELL_HELD) << when;
        }
    // Effects may take a few seconds to fade, so they are checked only here, after the last run.
    Run(4);
    EXPECT_EQ(GetEffects(), "");
    EXPECT_EQ(g_gameClock.m_scale, 1);
}
