/*
 * Tests move trees: blends, selections, transitions, requests, markers and root motion. The
 * animations "0" to "3" hold the body at that x, so its x shows which of them plays, or in what
 * mixture. A test builds m_tree, calls Start, which writes and loads it and runs an update without
 * time, and then advances with Step or Show. As an animation lasts a second, a phase can be read
 * as the milliseconds played, divided by a thousand.
 */
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/tests/AnimTest.h"
#include "SampleData/Formats/MoveTreeData.h"

#include <cmath>

namespace
{
class MoveTrees : public AnimTest
{
protected:
    void SetUp() override
    {
        AnimTest::SetUp();
        AddHolds(4);
        // Static members outlast a test, so the log of the one before has to go.
        s_log.clear();
    }

    // And runs its first update, in which no time passes.
    void Start()
    {
        m_tree.Write(m_pack, "tree");
        m_info.Write(m_pack);
        Load();
        s_pObject = AnimMgr::CreateAnimObj("figure");
        s_pObject->BindMoveTree("tree", nullptr);
        Step(0);
    }

    // Where the body stands after that time, with the parameter "P".
    float Show(int milliseconds, float p = 0)
    {
        // Set before each update, because a parameter falls back to 0 after it.
        s_pObject->SetParamValue(s_pObject->GetParamIndex("P"), p);
        Step(milliseconds);
        return GetJoint(s_pObject, BODY).x;
    }

    // Gives "Late " for an event without a value and "Audio=Boom@1 " for one with a value, where 1
    // is the animation.
    static void Log(void* event, const char* value, const char* anim)
    {
        s_log += static_cast<const char*>(event) + (value ? std::string("=") + value + "@" + anim : "") + " ";
    }
    // The name is also the user pointer and is not copied here, so it has to outlive the object;
    // literals do.
    static void Listen(const char* event, AnimCommonInfo::EventCallback callback = Log)
    {
        s_pObject->m_pCommonInfo->AddEventCallback(event, callback, const_cast<char*>(event));
    }
    static std::string GetState() { return s_pObject->GetCurrentStateName(0); }
    static float GetPhase() { return s_pObject->GetMoveTreeCtrl(0)->GetPhase(); }

    AnimInfoData m_info = { "info", "rig" };
    MoveTreeData m_tree{ m_info };
    // Static so that callbacks, which are plain functions, can reach them.
    static inline AnimObj* s_pObject;
    static inline std::string s_log;
};
}

TEST_F(MoveTrees, CurvesAreNaturalSplines)
{
    CurveKey keys[] = { { 0, 0 }, { 1, 1 }, { 3, 0 }, { 4, 2 } };
    Math_BuildCurve(keys, 4);
    EXPECT_FLOAT_EQ(keys[1].m_secondDerivative, -2.625f);
    EXPECT_FLOAT_EQ(keys[2].m_secondDerivative, 3.375f);
    EXPECT_FLOAT_EQ(Math_EvalCurve(keys, 4, 1), 1);
    // Halfway between the keys at 1 and 3 the straight line has 0.5. The second derivatives take
    // off (-2.625 + 3.375) * 2 * 2 / 16 = 0.1875.
    EXPECT_FLOAT_EQ(Math_EvalCurve(keys, 4, 2), 0.3125f);
    Math_BuildCurve(keys, 2);
    // Two keys make a straight line that goes on beyond them. With a single key the input comes
    // back unchanged.
    EXPECT_FLOAT_EQ(Math_EvalCurve(keys, 2, -3), -3);
    EXPECT_EQ(Math_EvalCurve(keys, 1, 7), 7);
}

TEST_F(MoveTrees, ABlendMixesTheInputsAroundItsWeightAndTheirLengths)
{
    m_tree.Loop("Blend", MoveNode::Blend("P", { "0", MoveNode("1", 3), "3" }));
    m_tree.Loop("Curved", MoveNode::Blend(MoveSource("P").Through({ { 0, 1 }, { 1, -1 } }), { "0", "2" }));
    Start();
    // Three inputs divide the weight in two spans, so 0.25 is halfway from "0" to "1".
    EXPECT_NEAR(Show(100, 0.25f), 0.5f, 1e-5f);
    // The 3 makes "1" last three seconds. Halfway between 1 and 3 the blend lasts 2, and 100 ms of
    // that are 0.05.
    EXPECT_NEAR(GetPhase(), 0.05f, 1e-5f);
    // Below 0 the first input holds. 0.502 is position 1.004, near enough to "1" to take it alone;
    // 0.75 is halfway from 1 to 3; 1.125 is position 2.25 and goes on past the last input: 1 +
    // 1.25 * 2 = 3.5.
    for (const auto& [weight, place] :
         { std::pair(-1.0f, 0.0f), { 0.502f, 1 }, { 0.75f, 2 }, { 1.125f, 3.5f } })
        EXPECT_NEAR(Show(0, weight), place, 1e-5f) << weight;
    Step(0);
    EXPECT_EQ(GetJoint(s_pObject, BODY).x, 0) << "a parameter holds for one update";

    s_pObject->ForceState(0, "Curved");
    // The curve turns 0.25 into 1 - 2 * 0.25 = 0.5, halfway between 0 and 2.
    EXPECT_NEAR(Show(0, 0.25f), 1, 1e-5f);
    EXPECT_NEAR(Show(0, -5), 2, 1e-5f);
}

TEST_F(MoveTrees, BlendsThatOutgrowTheStackTakeTheNearerInput)
{
    MoveNode node = MoveNode::Blend("P", { "3", "0" });
    for (int depth = 0; depth < 9; ++depth)
        node = MoveNode::Blend("P", { node, "0" });
    m_tree.Loop("Deep", node);
    Start();
    // Ten blends are nested. Eight of them multiply the 3 by 0.75 each; the two innermost find no
    // room and pass on their first input, which is nearer at 0.25.
    EXPECT_NEAR(Show(10, 0.25f), 3 * std::pow(0.75f, 8), 1e-5f);
}

TEST_F(MoveTrees, ASelectKeepsItsChoiceForAPass)
{
    m_tree.Loop("Select", MoveNode::Select("P", { "0", "1", "2" }));
    Start();
    // The choice was made in Start, with P at 0, and holds up to phase 0.9. The next step passes
    // the end of the loop, and P is looked at again. A value beyond the range takes the last
    // input.
    EXPECT_EQ(Show(900, 1), 0);
    EXPECT_EQ(Show(200, 0.4f), 1);
    EXPECT_EQ(Show(800, 1), 1);
    EXPECT_EQ(Show(200, 9), 2);
}

TEST_F(MoveTrees, TheFirstTransitionWhoseRuleAndWindowAllowItFades)
{
    m_tree.Loop("A", "0");
    m_tree.Loop("B", "2");
    m_tree.Once("C", "3").Then("A", 0);
    m_tree.Link("A", "C"); // on request only
    m_tree.Link("A", "B",
                { .m_milliseconds = 400,
                  .m_if = "Go",
                  .m_from = 0.5f,
                  .m_window = 0.1f,
                  .m_eventOnEnter = "Enter",
                  .m_eventOnExit = "Exit" });
    m_tree.Link("B", "C",
                { .m_milliseconds = 100, .m_unless = "P", .m_startPhase = 0.5f, .m_holdFirstFrame = true });
    Start();
    Listen("Enter");
    Listen("Exit");
    Step(700);
    Step(0);
    // The window goes from 0.5 to 0.6 and is compared with the phase at which an update begins:
    // 0.7, 0.1, 0.4 and at last 0.55. The flag is set anew for each update.
    for (const int step : { 400, 300, 150, 0 }) // past the window, before it in the next pass, and into it
    {
        EXPECT_FALSE(s_pObject->HasPendingState());
        s_pObject->SetParamFlag("Go");
        Step(step);
    }
    EXPECT_TRUE(s_pObject->HasPendingState());
    // A quarter of the 400 ms fade from 0 to 2. At its end the body is at 2, but the state changes
    // and "Exit" is called only in the next update, in which P at 1 keeps B from going on to C.
    EXPECT_NEAR(Show(100), 0.5f, 1e-5f);
    EXPECT_EQ(Show(300), 2);
    EXPECT_EQ(GetState() + " " + s_log, "A Enter ");
    Show(1, 1);
    EXPECT_EQ(GetState() + " " + s_log, "B Enter Exit ");

    Show(0);
    Show(100);
    Show(100);
    EXPECT_EQ(GetState(), "C");
    // C waits at its start phase 0.5 during the fade of 100 ms and then plays for 100 ms. Without
    // m_holdFirstFrame it would be at 0.7.
    EXPECT_NEAR(GetPhase(), 0.6f, 1e-5f);
    // C has ended long ago but is shown for this update; the change to A, which has no fade, comes
    // with the next.
    EXPECT_EQ(Show(5000), 3);
    EXPECT_EQ(Show(10), 0);
}

TEST_F(MoveTrees, WhatIsAskedOfAHiddenFigureIsForgotten)
{
    m_tree.Loop("A", "0");
    m_tree.Loop("B", "2");
    m_tree.Link("A", "B", { .m_if = "Go" });
    Start();
    s_pObject->m_enabled = false;
    s_pObject->SetParamFlag("Go");
    Step(20);
    s_pObject->m_enabled = true;
    Step(20);
    Step(20);
    EXPECT_EQ(GetState(), "A");
    EXPECT_FALSE(s_pObject->HasPendingState());
}

TEST_F(MoveTrees, ARequestTakesTheQuickestChainOrFadesDirectly)
{
    for (const char* state : { "Start", "Slow", "Quick", "Goal" })
        m_tree.Loop(state, "0");
    m_tree.Loop("Island", "2");
    m_tree.Link("Start", "Slow", { .m_milliseconds = 10 });
    m_tree.Link("Slow", "Goal", { .m_milliseconds = 10, .m_from = 0.9f }); // after 900 ms there
    m_tree.Link("Start", "Goal", { .m_milliseconds = 700 });
    m_tree.Link("Start", "Quick", { .m_milliseconds = 300, .m_if = "Never" });
    m_tree.Link("Quick", "Goal", { .m_milliseconds = 300 });
    Start();
    EXPECT_FALSE(s_pObject->RequestState(-1, "Start", 200, 0));
    EXPECT_FALSE(s_pObject->RequestState(-1, "Nowhere", 200, 0));
    // By way of Quick it takes 300 + 300 = 600 ms, less than the direct 700 or the wait of 900 in
    // Slow. The rule "Never" does not matter to a request.
    EXPECT_TRUE(s_pObject->RequestState(-1, "Goal", 200, 0));
    std::string states;
    for (int frame = 0; frame < 4; ++frame, states += GetState() + " ")
        Step(301);
    EXPECT_EQ(states, "Start Quick Goal Goal ");

    EXPECT_TRUE(s_pObject->RequestState(0, "Island", 200, 0.25f));
    // Refused, since he is already on his way there.
    EXPECT_FALSE(s_pObject->RequestState(0, "Island", 200, 0));
    // No link leads to the island, so the given 200 ms and phase count: 50 of 200 is a quarter of
    // the way to 2. After 250 ms the phase is 0.25 + 0.25.
    EXPECT_NEAR(Show(50), 0.5f, 1e-5f);
    Step(200);
    EXPECT_NEAR(GetPhase(), 0.5f, 1e-5f);
}

TEST_F(MoveTrees, MarkersCallAtOnceWithAValueAndAfterThePoseWithout)
{
    // Registers "Early" ahead of "Late". Events without a value are called in this order and not
    // in that of their markers, and "Late" is called once though two of its markers were passed.
    m_info.AddEvent("Early");
    m_tree.Once("Cast", "1")
        .Marker("Late", 0.1f)
        .Marker("Late", 0.2f)
        .Marker("Early", 0.3f)
        .Marker("Audio", 0.4f, "Boom")
        .Marker("End", 1);
    Start();
    for (const char* event : { "Early", "Late", "Audio", "End", "Unknown" })
        Listen(event);
    Step(500);
    EXPECT_EQ(s_log, "Audio=Boom@1 Early Late ");
    Step(900);
    Step(900);
    // The end is passed in the first of the two steps and is not reported again in the second.
    EXPECT_EQ(s_log, "Audio=Boom@1 Early Late End ");
}

TEST_F(MoveTrees, CallbacksMayComeAndGoAndForceAStateWhileTheyAreCalled)
{
    m_tree.Loop("A", "1").Marker("Hit", 0.1f, "First").Marker("Hit", 0.2f, "Second");
    m_tree.Loop("B", "2").Marker("Hit", 0.1f, "Faded");
    m_tree.Loop("C", "3");
    Start();
    static constexpr AnimCommonInfo::EventCallback Doomed = [](void*, const char*, const char*)
    { ADD_FAILURE(); };
    static const AnimCommonInfo::EventCallback Once = [](void*, const char*, const char*)
    {
        // Changes the list of callbacks while it is being gone through. The one added is still
        // called for this marker, the removed one is not. The forced state ends the fade, so
        // "Second" and "Faded", which this step would also pass, are not reported.
        s_pObject->m_pCommonInfo->RemoveEventCallback("Hit", Once);
        s_pObject->m_pCommonInfo->RemoveEventCallback("Hit", Doomed);
        Listen("Hit");
        s_pObject->ForceState(0, "C");
    };
    Listen("Hit", Once);
    Listen("Hit", Doomed);
    s_pObject->RequestState(0, "B", 1000, 0);
    Step(300);
    EXPECT_EQ(s_log, "Hit=First@1 ");
    EXPECT_EQ(s_pObject->m_pCommonInfo->m_pEventCallbacks[0].GetCount(), 1);
    EXPECT_EQ(Show(10), 3);
}

TEST_F(MoveTrees, StatesWithoutLengthAndRateZeroKeepTheirPhaseANumber)
{
    m_tree.Loop("Blend", MoveNode::Blend("P", { "0", "2" }));
    m_tree.Loop("EmptyLoop", MoveNode::Blend("P", {}));
    m_tree.Once("EmptyOnce", "missing");
    m_tree.Link("Blend", "EmptyLoop", { .m_from = 0, .m_window = 1 });
    Start();
    Step(250);
    s_pObject->SetPlaybackRate(0);
    EXPECT_EQ(Show(250, 0.5f), 1);
    EXPECT_NEAR(GetPhase(), 0.25f, 1e-5f);
    s_pObject->RequestState(0, "EmptyLoop", 0, 0);
    // A chain waits for the next update to start its first transition, while a direct fade would
    // be pending at once. The playback rate of 0 must not spoil the search.
    EXPECT_FALSE(s_pObject->HasPendingState()) << "the chain was not found";
    s_pObject->SetPlaybackRate(1);
    Step(0);
    Step(500);
    EXPECT_EQ(GetState(), "EmptyLoop");
    // With no length to divide by, the phase of a loop stays at 0, while a state that plays once
    // is at its end right away.
    EXPECT_EQ(GetPhase(), 0);
    s_pObject->ForceState(0, "EmptyOnce");
    Step(0);
    EXPECT_EQ(GetPhase(), StatePlayback::EndPhase);
}

TEST_F(MoveTrees, RootMotionIsThatOfTheTimePlayed)
{
    m_rig.m_translationScale = 2;
    MakeWalk(1).Write(m_pack, "walk");
    m_tree.Loop("Walk", "walk");
    const auto getStep = []
    {
        Vec3 step;
        Quat turn;
        s_pObject->GetRootMotion(&step, &turn);
        return step.x;
    };
    // A clock that is already far on, so that motion counted from time zero would show.
    m_time = 1200900;
    Start();
    EXPECT_EQ(getStep(), 0) << "of the time before it was there";
    Step(200);
    // 0.2 seconds at 1 per second, doubled by the skeleton's scale. The body stays at 0, because
    // the motion is taken out of the pose.
    EXPECT_NEAR(getStep(), 0.4f, 1e-3f);
    EXPECT_EQ(GetJoint(s_pObject, BODY).x, 0);
    s_pObject->m_enabled = 0;
    Step(60000);
    s_pObject->m_enabled = 1;
    Step(20);
    // Counting the frozen minute would give about 120.
    EXPECT_EQ(getStep(), 0) << "of the time in which it was frozen";
}

TEST_F(MoveTrees, TooManyBonesEndTheProgram)
{
    // With the three of the rig this makes 257, one more than allowed.
    for (int bone = 3; bone < 257; ++bone)
        m_rig.Add("Bone", "Root", {});
    m_tree.Loop("A", "0");
    EXPECT_FATAL(Start(), "SKL:rig has 257 bones, maximum is 256");
}
