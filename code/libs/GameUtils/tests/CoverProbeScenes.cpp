/*
 * Probes two walls of known size for cover: whether a spot is usable, how high the wall is, and
 * how far a character can follow it. The CoverSurface carries the state from call to call, since
 * each step is judged against the surface found before.
 */
#include "GameUtils/CoverProbes.h"
#include "Physics/CollisionTypes.h"
#include "tests/scene/SceneTest.h"

namespace
{
// A high wall from x = -4 to 0 and a low one from 4 to 8, whose fronts lie at z = 1.
class CoverProbeScene : public SceneTest
{
protected:
    void SetUp() override
    {
        SceneTest::SetUp();
        Location yard;
        yard.Floor(30, 30).Wall({ -2, 0, 1.5f }, { 4, 3, 1 }).Wall({ 6, 0, 1.5f }, { 4, 1, 1 });
        Enter(yard);
    }

    // Starts at z = 0 and looks along z, so the fronts of the walls are 1 away.
    static CoverProbe From(float x, float height)
    {
        return { { x, height, 0 }, { 0, 0, 1 }, 1.5f, 0.3f, CELL_ANY };
    }
};
}

TEST_F(CoverProbeScene, FindsAWallItsHeightAndItsEdge)
{
    CoverSurface wall;
    ASSERT_EQ(EvaluateCoverPosition(From(-2, 0.8f), &wall, true), CoverStatus::Usable);
    EXPECT_LT(Distance(wall.m_point, { -2, 0.8f, 1 }), 0.01f);
    EXPECT_LT(Distance(wall.m_normal, { 0, 0, -1 }), 0.01f);
    EXPECT_EQ(EvaluateCoverPosition(From(-0.1f, 0.8f), &wall, true), CoverStatus::Missed);

    // True means that the wall still stands at that height. The low wall ends at 1, so it is there
    // at 0.8 and not at 1.6.
    EXPECT_TRUE(CheckCoverClearance(From(-2, 1.6f)));
    EXPECT_TRUE(CheckCoverClearance(From(6, 0.8f)));
    EXPECT_FALSE(CheckCoverClearance(From(6, 1.6f)));

    // Only 0.1 from the wall's end, one of the three rays passes it.
    const CoverProbeResult edge = ProbeCoverPoint(From(-0.1f, 0.8f));
    EXPECT_EQ(edge.m_hitCount, 2);
    EXPECT_FALSE(edge.m_left.m_found);
}

TEST_F(CoverProbeScene, FollowsTheWallInSmallStepsUpToItsEdge)
{
    CoverSurface wall;
    EvaluateCoverPosition(From(-2, 0.8f), &wall, true);
    EXPECT_EQ(CheckCoverAtPosition(From(-1, 0), &wall, true), CoverMove::None); // a leap

    float x = -2;
    // The first probe is at -1.95, a small step from the surface found at -2, which the refused
    // leap has left unchanged. The bound of 2 only keeps a failing test from running on.
    while (x < 2 && CheckCoverAtPosition(From(x += 0.05f, 0), &wall, true) == CoverMove::Continues)
        ;
    EXPECT_NEAR(x, -0.3f, 0.06f);
    // The step that fails keeps the last good surface, one step back.
    EXPECT_NEAR(wall.m_point.x, x - 0.05f, 0.01f);
}
