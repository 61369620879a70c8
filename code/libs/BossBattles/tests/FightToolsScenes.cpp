/*
 * Builds small levels in memory and checks three kinds of choice: a place out of a group, a
 * sequence of states, and the sensor that reacts strongest. The tests write nodes into m_yard,
 * enter it, and then ask the running code by name for what it would choose. The group that
 * AddLocators writes is asked directly in the first test and named by the sequences of the second.
 * Nodes are written before Enter, because the lookups go to the level that is active.
 */
#include "BossBattles/FlitstrideLocations.h"
#include "BossBattles/ScriptSensors.h"
#include "BossBattles/src/ModeStateSequence.h"
#include "BossSceneTest.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"

// What fights and scripted characters choose places, steps and reactions by.
class FightToolsScene : public BossSceneTest
{
protected:
    // Around the boss, who stands in the middle; the hero looks along z.
    void AddLocators()
    {
        // From the middle these lie 4, 20, 20 and 15 away. The order matters too, as the group is
        // later read by index: 1 is "Far".
        const std::pair<const char*, Vec3> places[] = { { "Near", { 0, 0, 4 } },
                                                        { "Far", { 0, 0, 20 } },
                                                        { "Behind", { 0, 0, -20 } },
                                                        { "Walled", { 15, 0, 0 } } };
        std::vector<std::string> names;
        for (const auto& [name, position] : places)
        {
            m_yard.Entity(name, "Locator", position);
            names.push_back(name);
        }
        // Stands at x 12, between the middle and "Walled" at x 15, so that place is near enough
        // but hidden.
        m_yard.Wall({ 12, 0, 0 }, { 1, 3, 6 });
        m_yard.Add("Court").Set("Type", "BossFlitstrideLocationGroup").SetItems("Location", names);
    }
};

TEST_F(FightToolsScene, ALocatorIsChosenByDistanceViewAndSight)
{
    AddLocators();
    Enter(m_yard);
    const FlitstrideLocationGroup* const court = FlitstrideLocationGroup::Find("Court");
    ASSERT_TRUE(court);
    // Half a unit off "Near" on purpose: a used place has to be recognised by closeness, not by
    // equal coordinates.
    const Vec3 near = { 0, 0, 4.5f };
    const struct
    {
        // Together the cases show that distance is a strict limit and sight is not. With a minimum
        // of 5, "Far" at 20 wins over the hidden "Walled" at 15. Between 10 and 16 only "Walled"
        // is left, and it is chosen although hidden. From 100 on there is nothing, so the result
        // is null.
        FlitstrideSettings m_rule;
        const char* m_pChosen;
        bool m_isNearUsed = false;
    } cases[] = {
        { { .m_inLineOfSight = true, .m_choice = FlitstrideChoice::Nearest }, "Near" },
        { { .m_inLineOfSight = true, .m_choice = FlitstrideChoice::Nearest }, "Far", true },
        { { .m_inLineOfSight = true, .m_allowLastLocation = true, .m_choice = FlitstrideChoice::Nearest },
          "Near",
          true },
        { { .m_minDistance = 5, .m_inLineOfSight = true, .m_choice = FlitstrideChoice::Nearest }, "Far" },
        { { .m_minDistance = 10,
            .m_maxDistance = 16,
            .m_inLineOfSight = true,
            .m_choice = FlitstrideChoice::Furthest },
          "Walled" },
        { { .m_minDistance = 100, .m_inLineOfSight = true, .m_choice = FlitstrideChoice::Nearest }, nullptr },
    };
    for (const auto& c : cases)
    {
        FlitstrideQuery query = { .m_reference = { 0, 1, 0 } };
        if (c.m_isNearUsed)
            query.m_usedPlaces = { &near, 1 };
        const int index = court->ChooseLocator(c.m_rule, query);
        // A negative index means no place, which is compared as a null name. The pointer
        // difference prints the number of the case that failed.
        EXPECT_STREQ(index < 0 ? nullptr : court->Get(index).m_name.GetText(), c.m_pChosen) << &c - cases;
    }

    FlitstrideLocationGroup::MarkUnavailable("Far");
    EXPECT_FALSE(court->Get(1).m_isAvailable);
    Leave();
    // A group must not outlive its level, so "Court" can't be found once another one is entered.
    Location next;
    next.Floor(20, 20).Hero({});
    Enter(next);
    EXPECT_FALSE(FlitstrideLocationGroup::Find("Court"));
}

TEST_F(FightToolsScene, ASequenceIsChosenAmongThoseForTheMoment)
{
    AddLocators();
    const auto add = [this](const char* name, std::vector<std::string> states) -> LevelData::Node&
    {
        return m_yard.Add(name)
            .Set("Type", "BossStateSequence")
            .Set("BossType", "Duel")
            .Set("BossFlitstrideLocationGroup", "Court")
            .Set("Weighting", 1)
            .SetItems("State", states);
    };
    // Each of the four drops out for its own reason: this one by distance beyond 5, "Angry" by its
    // condition, "Idle" by a weight of 0, and "Stage" because the filter below asks for Stage1.
    add("Close", { "Push", "Push" }).Set("PlayerDistanceMin", 0.0f).Set("PlayerDistanceMax", 5.0f);
    add("Angry", { "Shout", "Sneeze", "Push" }).SetItems("ChooseIf", { "Angry" }).SetItems("Is", { "True" });
    add("Idle", { "Push" }).Change(NameKey("Weighting"), 0);
    add("Stage", { "Shout" }).SetItems("Filter", { "Stage2" });
    Enter(m_yard);

    // "Sneeze" is left out, so that state of "Angry" has no number and comes out as -1.
    constexpr EnumTable::Entry States[] = { { "Push", 5 }, { "Shout", 7 } };
    ModeStateSequence sequence;
    sequence.Collect("Duel", { States });
    EXPECT_TRUE(sequence.IsFinished());
    EXPECT_FALSE(sequence.ChooseWeighted());
    const auto choose = [&](float distance, bool isAngry)
    {
        // The candidates are gathered anew each time and then narrowed, so a choice doesn't depend
        // on the one before. At distance 3 and not angry, "Close" is the only one left with a
        // weight.
        sequence.ClearCandidates();
        sequence.AddWithLocator("Near");
        sequence.FilterText("Stage1");
        sequence.FilterPlayerDistance(distance);
        sequence.FilterCondition("Angry", isAngry);
        return sequence.ChooseWeighted();
    };
    ASSERT_TRUE(choose(3, false));
    EXPECT_EQ(sequence.NextState(), 5);
    EXPECT_FALSE(sequence.IsFinished());
    EXPECT_EQ(sequence.NextState(), 5);
    EXPECT_TRUE(sequence.IsFinished());
    EXPECT_EQ(sequence.NextState(), -1);
    EXPECT_FALSE(choose(30, false)); // only one without weight
    ASSERT_TRUE(choose(30, true));
    // The -1 in the middle is the unknown "Sneeze", and 5 still follows. So -1 alone doesn't mean
    // the end; IsFinished tells that.
    for (const int state : { 7, -1, 5 })
        EXPECT_EQ(sequence.NextState(), state);
}

TEST_F(FightToolsScene, SensorsNoticeHowNearTheHeroIsAndWhatHeCasts)
{
    // The index in a key ties it to the sensor at that place in the list: 0 is PlayerDistance, 1
    // is SpellsIncoming.
    m_yard.Add("Step")
        .SetItems("Sensor", { "PlayerDistance", "SpellsIncoming" })
        .Set(NameKey::MakeIndexed("Priority", 1), 7)
        .Set(NameKey::MakeIndexed("MinDistance", 0), 2.0f)
        .Set(NameKey::MakeIndexed("MaxDistance", 0), 10.0f)
        .Set(NameKey::MakeIndexed("TimeToHit", 1), 5.0f)
        .Set(NameKey::MakeIndexed("SphereSize", 1), 1.5f)
        .Set(NameKey::MakeIndexed("CoolDownTime", 1), 2.0f);
    Enter(m_yard);
    ScriptSensors::Parameters parameters[ScriptSensors::MaxParameters];
    ASSERT_EQ(ScriptSensors::ReadParameters(*LevelMgr::FindActiveNamedData("Step"), parameters), 2);
    EXPECT_EQ(parameters[1].m_priority, 7);

    ScriptSensors::SensorSet sensors;
    sensors.Init(Get().m_handle);
    for (int i = 0; i < 2; ++i)
    {
        ScriptSensors::Sensor* const sensor = sensors.FindSensor(parameters[i].m_name);
        ASSERT_TRUE(sensor);
        sensor->SetParameters(parameters[i]);
        sensor->m_enabled = true;
    }
    ScriptSensors::Trigger trigger;
    const auto sense = [&](float distance)
    {
        // The boss is at the origin, so this puts the hero exactly that far in front of him.
        PlayerMgr::GetCurrentPlayer()->m_worldMatrix.SetTranslation({ 0, 0, -distance });
        for (int i = 0; i < 8; ++i)
        {
            Step();
            sensors.Update();
        }
        return sensors.ChooseBest(&trigger) ? trigger.m_value : 0;
    };
    // Halfway between the limits 2 and 10: (10 - 6) / (10 - 2) = 0.5. At 12 he is out of range and
    // nothing is sensed.
    EXPECT_NEAR(sense(6), 0.5f, 0.1f);
    EXPECT_EQ(trigger.m_name, "PlayerDistance");
    EXPECT_EQ(sense(12), 0);

    GDBHandle spell;
    const Vec3 ahead = { 0, 0, 1 };
    // The hero is still 12 away, outside the range of PlayerDistance, so only the spell can cause
    // the next trigger.
    const Matrix44 hand = MakeTranslation({ 0, 1, -12 });
    SpellsMgr::CastTorpex(&spell, SpellsMgr::FindSpellData("Torpex_Kestrin", SPELL_TORPEX),
                          { .m_caster = PlayerMgr::GetCurrentPlayer()->m_handle,
                            .m_aim = { .m_pLaunchMatrix = &hand, .m_pDirection = &ahead } });
    SpellsMgr::LaunchSpell(&spell);
    Step();
    sensors.Update();
    ASSERT_TRUE(sensors.ChooseBest(&trigger));
    EXPECT_EQ(trigger.m_name, "SpellsIncoming");
    EXPECT_GT(trigger.m_value, 0.5f);
    SpellsMgr::TerminateAllSpells();
    sensors.Update();
    ASSERT_TRUE(sensors.ChooseBest(&trigger)); // a while longer
    ScriptSensors::Sensor* const incoming = sensors.FindSensor(parameters[1].m_name);
    ScriptSensors::Parameters next = parameters[1];
    next.m_values[3] = 0; // a step without that while ends it
    incoming->SetParameters(next);
    sensors.Update();
    EXPECT_FALSE(sensors.ChooseBest(&trigger));
    incoming->SetParameters(parameters[1]);
    Run(2.1f);
    sensors.Update();
    EXPECT_FALSE(sensors.ChooseBest(&trigger));
}
