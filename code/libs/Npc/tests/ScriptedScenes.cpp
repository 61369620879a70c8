/*
 * Gives a soldier of type ScriptedNPC a sequence of states and checks that he works through it,
 * changes to another and can be removed while it runs. The fixture's constructor builds the common
 * yard, whose actor starts with the sequence Play, so each test adds that sequence before Enter.
 * Some tests then follow him through m_scriptedRequest, which CollectRequests samples as time
 * passes.
 */
#include "GameUtils/GameUtils.h"
#include "Npc/src/Grimcloak2/Soldier.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Soldiers.h"
#include "SampleData/Formats/NavSurvey.h"
#include "Spells/HitMessage.h"
#include "Spells/SpellsMgr.h"
#include "tests/scene/SceneTest.h"

#include <utility>

namespace
{
// A step of a sequence: its keys without their index.
struct StepKeys
{
    const char* m_state;
    std::vector<std::pair<const char*, const char*>> m_texts = {};
    std::vector<std::pair<const char*, float>> m_numbers = {};
};

class ScriptedScene : public SceneTest
{
protected:
    ScriptedScene()
    {
        m_yard.Floor(30, 30).Hero({ 0, 0, -12 }).Wall({ 0, 0, 9 }, { 6, 3, 0.5f });
        m_yard.Entity("Here", "Locator", { 4, 0, 0 });
        m_yard.Entity("There", "Locator", { -4, 0, 0 });
        // Lies behind the wall at z = 9, out of sight from There but still within the navigation
        // box, which ends at z = 14.
        m_yard.Entity("Hidden", "Locator", { 0, 0, 10 });
        m_yard.Entity("Gone", "Locator", { 0, 0, 5 });
        m_yard.Add("Corners")
            .Set("Type", "BossFlitstrideLocationGroup")
            .SetItems("Location", { "Here", "There" });
        AddSoldier(m_yard.m_pack, m_yard.m_level, "Actor", "Cover", {})
            .Change("EntityType", "ScriptedNPC")
            .Set("StartSequence", "Play");
        AddNavigation(m_yard.m_pack, m_yard.m_level, "yard", { { -14, -1, -14 }, { 14, 3, 14 }, {} });
    }

    LevelData::Node& AddSequence(const char* name, const std::vector<StepKeys>& steps)
    {
        LevelData::Node& node = m_yard.Add(name).Set("Type", "StateSequence");
        for (int i = 0; i < std::ssize(steps); ++i)
        {
            // Each key gets the number of its step, so step 1 of the sixteen becomes State 1 with
            // MoveLocation 1. Keys that a step leaves out are not written at all.
            node.Set(NameKey::MakeIndexed("State", i), steps[i].m_state);
            for (const auto& [key, text] : steps[i].m_texts)
                node.Set(NameKey::MakeIndexed(key, i), text);
            for (const auto& [key, number] : steps[i].m_numbers)
                node.Set(NameKey::MakeIndexed(key, i), number);
        }
        return node;
    }

    static Soldier& Actor() { return Soldier::Of(Find<Grimcloak2>("Actor")); }
    static Player& Hero() { return *PlayerMgr::GetCurrentPlayer(); }

    // What he asks of himself, one after the other, until it is the last of them.
    static std::vector<int> CollectRequests(int last, float seconds)
    {
        std::vector<int> requests;
        // A request is noted only if it differs from the last one noted, so two equal ones in a
        // row count once. One already under way is the first to be noted. When time runs out the
        // list is just shorter, and callers notice that by comparing it or its size.
        RunUntil(
            [&]
            {
                const int request = Actor().m_scriptedRequest.m_id;
                if (request != GC2_SCRIPTED_REQUEST_NONE && (requests.empty() || requests.back() != request))
                    requests.push_back(request);
                return std::ssize(requests) == last;
            },
            seconds);
        return requests;
    }

    Location m_yard;
};

// Some steps pass without a request: those for the turn rate and the targets, and
// AllowIdleAegiscaTurn. Once Gone has been removed, nine of the sixteen raise one, and an idle
// request follows at the end.
const std::vector<StepKeys> SixteenSteps = {
    { "SetTurnRate", {}, { { "TurnRate", 180.0f } } },
    { "MoveToLocation", { { "MoveLocation", "Here" } } },
    { "FlitstrideToSpecificLocation", { { "FlitstrideLocation", "There" } } },
    { "PlayAnimation", { { "AnimName", "Wave" } } },
    { "SetTarget", { { "Target", "Hidden" } } },
    { "SetNearestTarget", { { "Target", "Aldren" } } },
    { "SetNearestTarget", { { "Target", "Hidden" } } },
    { "Idle", { { "ExitCondition", "Time" } }, { { "Countdown", 0.5f } } },
    { "CastSpell", { { "SpellToCast", "Torpex" } } },
    { "Aegisca", { { "ExitCondition", "RandomTime" } }, { { "MinTime", 1.0f }, { "MaxTime", 2.0f } } },
    { "AllowIdleAegiscaTurn" },
    { "FlitstrideToLocationInGroup", { { "BossFlitstrideLocationGroup", "Corners" } } },
    { "SetTarget", { { "Target", "None" } } },
    { "MoveToLocation", { { "MoveLocation", "Gone" } } },
    { "PlayTimeline", { { "TimelineName", "Missing" } } },
    { "MoveToLocation", { { "MoveLocation", "Hidden" } } },
};
}

TEST_F(ScriptedScene, HeGoesThroughSixteenStepsAndPassesOverWhatIsGone)
{
    AddSequence("Play", SixteenSteps);
    Enter(m_yard);
    KillEntity(false, "Gone");
    Hero().m_invulnerable = true;
    EXPECT_EQ(g_scriptedNpcCount, 1);
    EXPECT_EQ(g_grimcloakCount, 1);
    EXPECT_FALSE(Actor().m_targetable.m_isTargetable);

    const std::vector<int> toTheShot = { GC2_SCRIPTED_REQUEST_MOVETOPOS,
                                         GC2_SCRIPTED_REQUEST_FLITSTRIDE_TO_SPECIFIC_LOCATION,
                                         GC2_SCRIPTED_REQUEST_PLAY_ANIMATION, GC2_SCRIPTED_REQUEST_IDLE,
                                         GC2_SCRIPTED_REQUEST_CAST_SPELL };
    EXPECT_EQ(CollectRequests(5, 40), toTheShot);
    // From There, at x = -4, Hidden is about 10.8 m away and the hero about 12.6 m. Distance alone
    // would choose Hidden, so it is the line of sight that decides here.
    EXPECT_EQ(Actor().m_forcedTarget.m_id, Hero().m_handle.m_id); // the other is behind a wall
    // The list begins with the cast because that is still under way 0.3 s after the first list
    // ended with it. The flitstride to a group is reported under the same request as the one to a
    // single place.
    const std::vector<int> afterIt = { GC2_SCRIPTED_REQUEST_CAST_SPELL,
                                       GC2_SCRIPTED_REQUEST_AEGISCA,
                                       GC2_SCRIPTED_REQUEST_FLITSTRIDE_TO_SPECIFIC_LOCATION,
                                       GC2_SCRIPTED_REQUEST_PLAY_TIMELINE,
                                       GC2_SCRIPTED_REQUEST_MOVETOPOS,
                                       GC2_SCRIPTED_REQUEST_IDLE };
    Run(0.3f);
    TakePicture("scripted soldier casts");
    EXPECT_EQ(CollectRequests(6, 60), afterIt);
    EXPECT_LT(Distance(Actor().GetPosition(), { 0, 0, 10 }), 1);
    EXPECT_TRUE(Actor().m_forcedTarget.IsNone());
    Run(2);
    EXPECT_TRUE(Exists("Actor"));
}

TEST_F(ScriptedScene, HisSensesTakeHimToAnotherSequence)
{
    AddSequence("Play", { { "Idle",
                            { { "ExitCondition", "Never" },
                              { "Sensor", "PlayerDistance" },
                              { "SensorAction", "GotoSequence" },
                              { "Sequence", "Flight" } },
                            { { "MaxDistance", 4.0f } } } });
    AddSequence("Flight", { { "MoveToLocation", { { "MoveLocation", "Here" } } } });
    Enter(m_yard);
    Run(3);
    EXPECT_LT(Actor().GetPosition().Length(), 0.5f);
    // This brings the distance down from 12 m to 3 m, below the 4 m of the sensor. The idle step
    // has no end of its own, so only the sensor can start the flight.
    Hero().m_worldMatrix.SetTranslation({ 0, 0, -3 });
    EXPECT_TRUE(RunUntil([] { return Distance(Actor().GetPosition(), { 4, 0, 0 }) < 1; }));
}

TEST_F(ScriptedScene, HitsMoveHimButDoNotHurt)
{
    AddSequence("Play", { { "Idle", { { "ExitCondition", "Never" } } } });
    Enter(m_yard);
    ASSERT_TRUE(RunUntil([] { return Actor().GetState() == GC2_STATE_SCRIPTED; }));
    const float health = Actor().m_health;
    HitMessage hit;
    hit.m_bodyDamage = 1000;
    hit.m_impulse = { 0, 0, 1 };
    // Evil comes first, so the flag cannot be left over from a hit that was accepted.
    for (const TargetCategory side : { TargetCategory::Evil, TargetCategory::Good })
    {
        hit.m_senderSide = side;
        EventSys::Send(&Actor().m_handle, &hit);
        Step();
        EXPECT_EQ(Actor().m_hit.m_thisFrame, side == TargetCategory::Good);
    }
    EXPECT_EQ(Actor().m_health, health);
}

// Each time at another step.
TEST_F(ScriptedScene, HeCanBeRemovedAtAnyMoment)
{
    AddSequence("Play", SixteenSteps);
    Enter(m_yard);
    // A round stops once the given number of requests has been seen, and the next round removes
    // him there: first on the way to Here, then in the flitstride, and so on.
    for (int steps = 1; steps < 9; ++steps)
    {
        KillEntity(false, "Actor");
        Step();
        CreateEntity("Actor");
        KillEntity(false, "Actor"); // before he has begun
        EXPECT_EQ(g_scriptedNpcCount, 0);
        CreateEntity("Actor");
        EXPECT_EQ(CollectRequests(steps, 60).size(), steps);
    }
}
