/*
 * Takes the hero into cover and out of it again, and checks where he stands, what he may do there
 * and how the state of his cover changes. The fixture sets up a low and a high wall side by side;
 * tests that need more add it to m_yard before Enter. Most scenes begin with TakeCover, which puts
 * him before a wall and has him hide, and then read his cover state after each key or hit. Several
 * run at 16 and at 100 ms a frame, since slides and stops must come out the same.
 */
#include "AI/TargetMgr.h"
#include "Entity/DestructableCover.h"
#include "Entity/Turret.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Props.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

class HeroCoverScene : public HeroSceneTest
{
protected:
    static constexpr Vec3 AtLowWall = { 0, 0, 1 };
    static constexpr Vec3 AtHighWall = { 12, 0, 1 };
    // His z when he leans on a wall: 0.4 before its near face.
    static constexpr float AgainstWall = 1.6f;

    // Both walls are 4 long, and begin at z = 2.
    HeroCoverScene()
    {
        m_yard.Floor(40, 40).Hero({ 0, 0, -3 });
        m_yard.Wall({ 0, 0, 2.25f }, { 4, 1.1f, 0.5f }).Wall({ 12, 0, 2.25f }, { 4, 2.5f, 0.5f });
    }

    static void TakeCover(const Vec3& from)
    {
        PutAt(from);
        Press(VK_SPACE);
        Run(0.4f);
        // A failed assertion leaves only this helper, and the test that called it goes on.
        ASSERT_TRUE(Hero().IsInCover());
        ASSERT_EQ(Hero().m_cover.m_subState, COVER_HIDDEN);
    }

    // How high he offers himself as a target: about 1 when hidden and 1.8 when he leans out.
    static float GetTop()
    {
        Vec3 top = {};
        TargetMgr::GetTargetTopPoint(&Hero().m_handle, &top);
        return top.y;
    }

    Location m_yard;
};

TEST_F(HeroCoverScene, HeHidesSlidesToTheEdgeAndStepsOutToAim)
{
    Enter(m_yard);
    const struct
    {
        int m_milliseconds;
        int m_key;
        PlayerCoverSide m_side;
        float m_sign;
    } cases[] = { { 16, 'D', COVER_SIDE_RIGHT, 1 }, { 100, 'A', COVER_SIDE_LEFT, -1 } };
    // The second case mirrors the first at a coarse frame length, and m_sign turns the expected x
    // round.
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.m_milliseconds);
        SetFrameTime(c.m_milliseconds);
        TakeCover(AtLowWall);
        EXPECT_TRUE(Hero().IsInCoverType2());
        EXPECT_EQ(Hero().m_cover.m_edge, COVER_SIDE_NONE);
        // The normal points along z, from him into the wall.
        EXPECT_NEAR(Hero().m_cover.m_normal.z, 1, 1e-4f);
        EXPECT_NEAR(GetTop(), 1, 0.01f);

        HoldFor(c.m_key, 2);
        const Vec3 hideout = Where();
        // The wall ends 2 from its middle, and he stops 0.3 before that.
        EXPECT_NEAR(hideout.x, 1.7f * c.m_sign, 0.04f);
        EXPECT_NEAR(hideout.z, AgainstWall, 0.01f);
        EXPECT_EQ(Hero().m_cover.m_edge, c.m_side);
        TakePicture("hero_low_cover");

        Hold(MouseButton::Right);
        Run(0.5f);
        EXPECT_EQ(Hero().m_cover.m_subState, COVER_AIM);
        // One unit further out than his hideout, so he stands 0.7 past the end of the wall.
        EXPECT_NEAR(Where().x, 2.7f * c.m_sign, 0.05f);
        EXPECT_NEAR(GetTop(), 1.8f, 0.01f);
        TakePicture("hero_aims_round_cover");
        Release(MouseButton::Right);
        Run(0.5f);
        EXPECT_EQ(Hero().m_cover.m_subState, COVER_HIDDEN);
        // He comes back to the very place he stepped out from, and not just to some place behind
        // the wall.
        EXPECT_LT(Distance(Where(), hideout), 0.01f);

        HoldFor(c.m_key == 'D' ? 'A' : 'D', 0.2f);
        Run(0.1f);
        EXPECT_EQ(Hero().m_cover.m_side, c.m_side) << "a step back, he still looks out past the end";
    }
}

TEST_F(HeroCoverScene, BehindAHighWallHeAimsWhereHeStandsAndOnHisWayAlongItAtItsEdge)
{
    Enter(m_yard);
    for (const int milliseconds : { 16, 100 })
    {
        SCOPED_TRACE(milliseconds);
        SetFrameTime(milliseconds);
        TakeCover(AtHighWall);
        EXPECT_EQ(Hero().m_cover.m_type, COVER_HIGH);
        TakePicture("hero_high_cover");
        const Vec3 hideout = Where();
        // Cleared so that the check below sees this cast, and not the one from the round before.
        Hero().m_castControl.m_lastCastType = SPELL_NONE;
        Click(MouseButton::Left);
        EXPECT_EQ(Hero().GetLastCastSpellType(), SPELL_TORPEX);
        Hold(MouseButton::Right);
        Run(0.5f);
        EXPECT_TRUE(Hero().m_aiming && Hero().IsInCoverSubState6To8());
        // Unlike at the low wall's edge, aiming here does not move him.
        EXPECT_LT(Distance(Where(), hideout), 0.01f);

        // The right button is still down, so he slides along while aiming.
        HoldFor('D', 2);
        Run(0.5f);
        EXPECT_TRUE(Hero().m_aiming && Hero().IsInCoverSubState6To8());
        EXPECT_GT(Where().x, AtHighWall.x + 2) << "past its edge";
        Release(MouseButton::Right);
        Run(0.5f);
        EXPECT_EQ(Hero().m_cover.m_subState, COVER_HIDDEN);
    }
}

TEST_F(HeroCoverScene, TheCornerOfARoomIsNoEdge)
{
    // Stands across the end of the high wall, with its near side at x = 14 where that one stops.
    m_yard.Wall({ 14.25f, 0, 0 }, { 0.5f, 2.5f, 5 });
    Enter(m_yard);
    TakeCover(AtHighWall);
    HoldFor('D', 2);
    // Shows that he did get as far as the corner; without that, having no edge would mean little.
    EXPECT_GT(Where().x, 13.5f);
    EXPECT_EQ(Hero().m_cover.m_edge, COVER_SIDE_NONE);
}

TEST_F(HeroCoverScene, TheIconShowsWhereSpaceWouldHideHim)
{
    // The box is 6 wide about the spot before the high wall, and does not reach the low one at x =
    // 0.
    m_yard.Entity("Bare", "Region_NoCover", AtHighWall).Set("Type", "Box").Set("Size", Vec3{ 6, 6, 6 });
    Enter(m_yard);
    PutAt(AtHighWall);
    EXPECT_FALSE(Hero().m_cover.m_iconWanted);
    Press(VK_SPACE);
    EXPECT_FALSE(Hero().IsInCover());

    PutAt(AtLowWall);
    EXPECT_TRUE(Hero().m_cover.m_iconWanted);
    EXPECT_TRUE(CeFrontEndMgr::IsScreenActive(CeFrontEndMgr::FindScreen("CoverIconScreen")));
    // Switches cover off for him alone. Both the icon and the key must respect it.
    Hero().m_cover.m_disabled = true;
    Press(VK_SPACE);
    EXPECT_FALSE(Hero().m_cover.m_iconWanted);
    EXPECT_FALSE(Hero().IsInCover());

    Hero().m_cover.m_disabled = false;
    TakeCover(AtLowWall);
    // Once he is hidden there is nothing left to offer.
    EXPECT_FALSE(Hero().m_cover.m_iconWanted);
}

TEST_F(HeroCoverScene, WaysOutOfCover)
{
    Enter(m_yard);
    const struct
    {
        const char* m_pWay;
        void (*m_pfnAct)();
        // The same key leaves or stays depending on time: 0.3 seconds away from the wall take him
        // out, 0.1 do not.
        bool m_leaves;
    } cases[] = {
        { "the button", [] { Press(VK_SPACE); }, true },
        { "pushing away", [] { HoldFor('S', 0.3f); }, true },
        { "a nudge away", [] { HoldFor('S', 0.1f); }, false },
        { "a script", [] { Hero().m_cover.m_wanted = false; }, true },
        { "being moved", [] { Hero().m_placementChanged = true; }, true },
        { "a hard hit", [] { Strike(MakeHit(1, SPELL_FLAG_FORCE_REACTION)); }, false },
        { "a blast", [] { Strike(MakeHit(1, SPELL_FLAG_KNOCK_DOWN)); }, true },
        { "the button while he may not move",
          []
          {
              // Taken away only for the key press, so that the next case finds him able to move
              // again.
              Hero().m_permissions.m_move = false;
              Press(VK_SPACE);
              Hero().m_permissions.m_move = true;
          },
          false },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.m_pWay);
        TakeCover(AtLowWall);
        c.m_pfnAct();
        Run(0.3f);
        EXPECT_EQ(!Hero().IsInCover(), c.m_leaves);
        // Gives a knock-down or a stagger time to pass before the next case hides him.
        Run(2);
    }
}

TEST_F(HeroCoverScene, ATurretShootsHisCoverAwayAndThenHim)
{
    AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Crumbling", { -10, 0, 2.25f }, 0, 2);
    // At a height of 0.7 its shots meet the wall that he hides behind.
    m_yard.Entity("Turret", "Turret", { -10, 0.7f, 12 })
        .Set("Target", "Aldren")
        .Set("ScriptedSpell", "Dolorix")
        .Set("NumberOfShots", -1)
        .Set("ShotRepeatTime", 0.7f);
    Enter(m_yard);
    TakeCover({ -10, 0, 1 });
    Find<Turret>("Turret")->m_enabled = true;
    ASSERT_TRUE(RunUntil([] { return Hero().m_cover.m_subState == COVER_BREAK; }, 20));
    EXPECT_GT(Find<DestructableCover>("Crumbling")->m_currentStage, 0);
    // Read at the moment the cover breaks: until then the wall has taken everything.
    EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth);
    Run(0.3f);
    TakePicture("hero_loses_cover");
    EXPECT_EQ(Hero().GetState(), PLR_STATE_MOVE);
    // With the wall gone, the same turret must now reach him.
    EXPECT_TRUE(RunUntil([] { return Hero().m_health < Hero().m_maximumHealth; }));
}
