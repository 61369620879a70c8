/*
 * Runs boss behaviours in a small staged level and checks where he ends up, what he plays and what
 * remains afterwards. A test puts its nodes into the yard before Enter, then sets up behaviours
 * over the shared BossContext and hands them to a StagedMode. Run and RunUntil let time pass, with
 * m_step watching along the way. The mode and the behaviours are locals, so the tests go back to
 * "Idle" before these go out of scope.
 */
#include "AnimMgr/AnimObj.h"
#include "BossBattles/src/Behaviours/BehaviourBossAnimate.h"
#include "BossBattles/src/Behaviours/BehaviourBossCastSpell.h"
#include "BossBattles/src/Behaviours/BehaviourBossFacePlayer.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideArc.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideFly.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideIn.h"
#include "BossBattles/src/Behaviours/BehaviourBossFlitstrideOut.h"
#include "BossBattles/src/Behaviours/BehaviourBossFollowSpline.h"
#include "BossBattles/src/Behaviours/BehaviourBossHeadTracking.h"
#include "BossBattles/src/Behaviours/BehaviourBossMoveAround.h"
#include "BossBattles/src/Behaviours/BehaviourBossStrafe.h"
#include "BossBattles/src/Behaviours/BehaviourFloatToLocation.h"
#include "BossBattles/src/Behaviours/BehaviourTimeLine.h"
#include "BossSceneTest.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/PathData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "Spells/SpellsMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

namespace
{
class BossBehaviourScene : public BossSceneTest
{
protected:
    // The elements of a node, as a script hands them to a mode.
    static BossSettings GetSettings(const char* node)
    {
        // The settings are a view of the node's own elements, not a copy, and the node must be
        // found, so this is called after Enter.
        const NamedData* const data = LevelMgr::FindActiveNamedData(node);
        return { data->m_pHeader, { data->m_pElements.Get(), data->m_elementCount } };
    }
};
}

TEST_F(BossBehaviourScene, ADashTakesHimThereAndLeavesNothingBehindWheneverItIsCutShort)
{
    AddRegion(m_yard.m_level, "Sky", "Region_None", { 0, 6, 0 }, { 10, 4, 10 });
    m_yard.Add("Flight")
        .Set("FlyingRegion", "Sky")
        .Set("FlitstrideOutDuration", 0.3f)
        .Set("FlitstrideOutWaitDuration", 0.3f)
        .Set("FlitstrideDuration", 0.5f)
        .Set("FlitstrideInDuration", 0.4f)
        .Set("FlitstrideSpeed", 2.0f);
    DescribeBezier(m_yard.Entity("Way", "CubicBezier"), { { 0, 0, 0 }, { 6, 0, 6 } }, { 2, 0, 2 });
    Enter(m_yard);

    BehaviourBossFlitstrideArc arc;
    BehaviourBossFlitstrideArc ride;
    BehaviourBossFlitstrideFly flight;
    BehaviourBossFlitstrideIn in;
    constexpr Vec3 there = { 6, 0, 6 };
    // A run moves him and changes the behaviours' state, so everything is set up again and he is
    // put back at the origin.
    const auto prepare = [&]
    {
        arc.Init(&GetContext());
        ride.Init(&GetContext());
        arc.m_destination = ride.m_destination = there;
        ride.m_followsSpline = true;
        // The way is straight from the origin to (6, 0, 6), which is about 8.49 long.
        ride.m_splineLength = 8.5f;
        GetContext().m_splinePlace.m_spline = EntityRef<BezierSpline>::Find("Way");
        flight.Init(&GetContext());
        flight.ReadSettings(GetSettings("Flight"));
        flight.SetDestination(there);
        in.Init(&GetContext());
        in.m_vanishesFirst = in.m_moves = true;
        in.m_destination = there;
        Get().m_worldMatrix.SetTranslation({});
    };

    // Each dash runs once to its end and is then broken off after 0.1 s, 0.3 s and so on below 3
    // s, so that the cuts fall into different stages of it.
    for (BossBehaviour* const dash : std::initializer_list<BossBehaviour*>{ &arc, &ride, &flight, &in })
    {
        StagedMode mode;
        prepare();
        Stage(&mode);
        mode.SetBehaviour(dash, 2, 1);
        bool wasHidden = false;
        // Hidden means unseen and untargetable in the same step. The last dash is the one that
        // must not be both at once, though it has m_vanishesFirst set.
        mode.m_step = [&] { wasHidden |= !IsSeen() && !TargetMgr::IsTargetable(&Get().m_handle); };
        ASSERT_TRUE(RunUntil([&] { return mode.IsBehaviourFinished(dash); }, 8));
        EXPECT_EQ(wasHidden, dash != &in);
        EXPECT_LT(Distance(Get().GetPosition(), there), 0.3f);
        ExpectWhole();

        for (float seconds = 0.1f; seconds < 3; seconds += 0.2f)
        {
            Select("Idle");
            prepare();
            Stage(&mode);
            mode.SetBehaviour(dash, 2, 1);
            Run(seconds);
            Select("Idle");
            ExpectWhole("after " + std::to_string(seconds));
        }
        // Effects get 2 s to die out before none may be left.
        Run(2);
        EXPECT_EQ(GetEffects(), "");
    }
}

TEST_F(BossBehaviourScene, AnAnimationThatIsAskedForAgainBeginsAnew)
{
    Enter(m_yard);
    BehaviourBossAnimate animate;
    animate.Init(&GetContext());
    animate.m_pAnimation = "Taunt1";
    StagedMode mode;
    Stage(&mode);
    mode.SetBehaviour(&animate, 2, 1);
    ASSERT_TRUE(RunUntil([] { return GetState() == "Taunt1"; }, 2));
    Run(0.5f);
    // The tree is held by reference, so GetPhase below reads the phase of that moment. The state
    // is "Taunt1" whether or not it began anew; the lower phase tells the difference.
    const MoveTreeCtrl& tree = *Get().m_pAnimObj->GetMoveTreeCtrl(-1);
    const float phase = tree.GetPhase();
    mode.SetBehaviour(&animate, 2, 1);
    Run(0.6f); // it is blended in
    EXPECT_EQ(GetState(), "Taunt1");
    EXPECT_LT(tree.GetPhase(), phase);
    Select("Idle");
}

TEST_F(BossBehaviourScene, AFlightThatGetsANewDestinationAfterLandingGoesOnFromWhereItIs)
{
    m_yard.Add("Flight")
        .Set("FlitstrideOutDuration", 0.1f)
        .Set("FlitstrideOutWaitDuration", 0.1f)
        .Set("FlitstrideDuration", 0.2f)
        .Set("FlitstrideInDuration", 1.0f)
        .Set("FlitstrideSpeed", 4.0f);
    Enter(m_yard);
    BehaviourBossFlitstrideFly flight;
    flight.Init(&GetContext());
    flight.ReadSettings(GetSettings("Flight"));
    flight.SetDestination({ 6, 0, 0 });
    StagedMode mode;
    Stage(&mode);
    mode.SetBehaviour(&flight, 2, 1);
    ASSERT_TRUE(RunUntil([] { return Get().GetPosition().x > 5; }, 3));
    flight.SetDestination({ -6, 0, 0 });
    ASSERT_TRUE(RunUntil([&] { return mode.IsBehaviourFinished(&flight); }, 8));
    EXPECT_NEAR(Get().GetPosition().x, -6, 0.3f);
    ExpectWhole();
    Select("Idle");
}

TEST_F(BossBehaviourScene, HeCastsAsOftenAsHeMayAndHisShieldEndsWithTheCast)
{
    // Both spells use the same keys, and the order of the elements alone tells whose they are: the
    // 0.5 s belong to the first.
    m_yard.Add("Spells")
        .Set("Spell", "Torpex_Kestrin")
        .Set("ChargeTime", 0.5f)
        .Set("Probability", 1)
        .Set("SpellUse", "Attack")
        .Set("Spell", "Aegisca_Kestrin")
        .Set("ChargeTime", 0.0f)
        .Set("Probability", 2)
        .Set("SpellUse", "Defend");
    Enter(m_yard);
    SpellSettingsSet spells;
    spells.Read(GetSettings("Spells"));
    ASSERT_EQ(spells.m_count, 2);
    EXPECT_EQ(spells.m_spells[0].m_chargeTime, 0.5f);
    // The second spell is the only one of this use, so the random draw cannot change the outcome.
    EXPECT_EQ(spells.Choose(SPELL_USE_DEFEND), &spells.m_spells[1]);
    EXPECT_FALSE(spells.Choose(SPELL_USE_REPEL));

    BehaviourBossCastSpell cast;
    cast.Init(&GetContext());
    cast.SetUp(SPELL_USE_ATTACK, &spells, "IntoCast");
    cast.m_maxCasts = 3;
    StagedMode mode;
    Stage(&mode);
    mode.SetBehaviour(&cast, 2, 2);
    int most = 0;
    std::uint32_t last = GDBHandle::NoId;
    int casts = 0;
    mode.m_step = [&]
    {
        most = std::max(most, SpellsMgr::GetSpells().GetCount());
        // A cast is counted when the last spell has another handle id than the one noted before,
        // so spells that have already gone stay counted.
        if (const LiveSpell* const spell = SpellsMgr::GetSpells().GetLast();
            spell && spell->m_handle.m_id != last)
        {
            last = spell->m_handle.m_id;
            ++casts;
        }
    };
    const float health = PlayerMgr::GetCurrentPlayer()->m_health;
    ASSERT_TRUE(RunUntil([&] { return mode.IsBehaviourFinished(&cast); }, 10));
    TakePicture("boss_casts");
    EXPECT_EQ(casts, 3);
    // Gives the spells time to reach the hero before his health is compared.
    Run(0.5f);
    EXPECT_LT(PlayerMgr::GetCurrentPlayer()->m_health, health);

    cast.SetUp(SPELL_USE_DEFEND, &spells, "IntoBlock", false);
    mode.SetBehaviour(&cast, 2, 2);
    ASSERT_TRUE(RunUntil([&] { return spells.m_spells[1].GetLiveSpell(); }, 3));
    Run(0.5f);
    // The one left is the shield: it stands while the behaviour runs, and the change to "Idle"
    // ends it.
    EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 1);
    Select("Idle");
    Run(2);
    EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);
    EXPECT_EQ(GetEffects(), "");
}

TEST_F(BossBehaviourScene, HeHoversToAPointAndIsDrawnDownAgainOnlyAfterwards)
{
    Enter(m_yard);
    BehaviourFloatToLocation hover;
    hover.Init(&GetContext());
    hover.m_mode = BehaviourFloatToLocation::TO_POINT;
    hover.m_destination = { 0, 1, 4 };
    hover.m_speed = 4;
    // Without a finish he goes on hovering at the point, so his place can be read after 6 s.
    hover.m_finishesAtEnd = false;
    StagedMode mode;
    Stage(&mode);
    mode.SetBehaviour(&hover, 2, 1);
    Run(6);
    EXPECT_NEAR(Get().GetPosition().y, 1.1f, 0.3f);
    EXPECT_NEAR(Get().GetPosition().z, 4, 0.8f);
    Select("Idle");
    Run(1);
    // Once the hover is left he comes down from about 1 to the ground within a second.
    EXPECT_NEAR(Get().GetPosition().y, 0, 0.05f);
}

TEST_F(BossBehaviourScene, HeFollowsASplineAfterTheHeroAndWaitsWhenHeIsNear)
{
    // Runs straight along z from 0 to -24, so his z alone tells how far he has come.
    DescribeBezier(m_yard.Entity("Way", "CubicBezier"), { { 0, 0, 0 }, { 0, 0, -12 }, { 0, 0, -24 } },
                   { 0, 0, -4 });
    Enter(m_yard);
    BehaviourBossFollowSpline follow;
    follow.Init(&GetContext());
    follow.m_facesAlongSpline = follow.m_measuresAlongSpline = true;
    StagedMode mode;
    Stage(&mode);
    follow.SetSpline(EntityRef<BezierSpline>::Find("Way"));
    mode.SetBehaviour(&follow, 2, 1);
    Run(5);
    EXPECT_NEAR(Get().GetPosition().z, -8, 0.5f);
    EXPECT_EQ(GetContext().m_locomotion, BOSS_IDLE);

    PlayerMgr::GetCurrentPlayer()->m_worldMatrix.SetTranslation({ 0, 0, -22 });
    Run(0.5f);
    // With the hero at -22 this means less than 9 behind him, though he was at about -8 half a
    // second earlier.
    EXPECT_LT(Get().GetPosition().z, -13); // never further behind
    EXPECT_STREQ(Get().m_pAnimObj->GetCurrentStateName(-1), "Run");
    // The hero now stands 4 beyond the spline's end at -24, so the distance is no longer measured
    // along it.
    PlayerMgr::GetCurrentPlayer()->m_worldMatrix.SetTranslation({ 0, 0, -28 });
    follow.m_measuresAlongSpline = false;
    EXPECT_TRUE(RunUntil([&] { return mode.IsBehaviourFinished(&follow); }, 6));
    Select("Idle");
    ExpectWhole();
}

TEST_F(BossBehaviourScene, HeFacesTheHeroLooksAtHimAndStepsAbout)
{
    Enter(m_yard);
    // He starts out looking along +z. A forward z below -0.99 later means that he has turned to
    // within about 8 degrees of -z.
    Get().m_worldMatrix = MatrixIdentity;
    GetContext().m_facing = { 0, 0, 1 };
    BehaviourBossFacePlayer face;
    BehaviourBossHeadTracking look;
    BehaviourBossMoveAround move;
    BehaviourBossStrafe strafe;
    for (BossBehaviour* const behaviour :
         std::initializer_list<BossBehaviour*>{ &face, &look, &move, &strafe })
        behaviour->Init(&GetContext());
    move.m_target = strafe.m_target = PlayerMgr::GetCurrentPlayer()->m_handle;
    move.m_movesLeft = 2;
    StagedMode mode;
    Stage(&mode);
    // Facing and head tracking take channels 0 and 3, so that the moves on channel 1 run alongside
    // them.
    mode.AddBehaviour(&face, 2, 0);
    mode.AddBehaviour(&look, 2, 3);
    Run(1.5f);
    EXPECT_LT(Get().GetForward().z, -0.99f);

    mode.AddBehaviour(&move, 2, 1);
    float farthest = 0;
    mode.m_step = [&] { farthest = std::max(farthest, Get().GetPosition().Length()); };
    EXPECT_TRUE(RunUntil([&] { return mode.IsBehaviourFinished(&move); }, 12));
    // He must have stepped away, yet his two moves may not take him 2.5 or more from the origin.
    EXPECT_GT(farthest, 0.3f);
    EXPECT_LT(farthest, 2.5f);

    Run(1); // until he stands
    mode.AddBehaviour(&strafe, 2, 1);
    const Vec3 before = Get().GetPosition();
    ASSERT_TRUE(RunUntil([&] { return Distance(before, Get().GetPosition()) > 0.5f; }, 6));
    // He faces along z, so a sideways step shows in x and hardly in z.
    EXPECT_LT(std::abs(Get().GetPosition().z - before.z), 0.3f);
    Select("Idle");
    Run(1);
    EXPECT_EQ(GetContext().m_layers[BOSS_LAYER_HEAD].m_weight, 0);
}

TEST_F(BossBehaviourScene, AnAnimationAndATimelineEndTheirBehaviours)
{
    FrontEndPackage package;
    MovieWriter(package, "Scene").Length(2);
    MovieWriter(package, "Sequel").Length(1);
    package.Write(m_yard.m_pack, "fight");
    Enter(m_yard);
    BehaviourBossAnimate taunt;
    taunt.Init(&GetContext());
    taunt.m_pAnimation = "Taunt1";
    taunt.m_cycles = 2;
    BehaviourTimeLine timeline;
    timeline.Init(&GetContext());
    timeline.m_pMovie = "Scene";
    StagedMode mode;
    Stage(&mode);
    mode.AddBehaviour(&taunt, 2, 0);
    mode.AddBehaviour(&timeline, 2, 1);
    const auto isPlaying = [](const char* movie)
    { return CeFrontEndMgr::IsMoviePlaying(CeFrontEndMgr::FindMovie(movie)); };
    Run(0.5f);
    EXPECT_TRUE(isPlaying("Scene"));
    // Takes over at once, 0.5 s into the 2 s of "Scene". The behaviour then ends with "Sequel":
    // still running after 0.6 s and over after 1.2 s, which is before "Scene" would have ended.
    timeline.PlayNext("Sequel");
    EXPECT_TRUE(isPlaying("Sequel") && !isPlaying("Scene"));
    Run(0.6f);
    EXPECT_FALSE(mode.IsBehaviourFinished(&timeline));
    Run(0.6f);
    EXPECT_TRUE(mode.IsBehaviourFinished(&timeline));
    EXPECT_TRUE(RunUntil([&] { return mode.IsBehaviourFinished(&taunt); }, 8));
    Select("Idle");
}
