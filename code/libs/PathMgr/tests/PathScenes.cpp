/*
 * Loads both kinds of path through a region's level data and checks their shape and removal.
 */
#include "Region/tests/RegionSceneTest.h"

#include "PathMgr/Path.h"
#include "PathMgr/PathMgr.h"
#include "SampleData/Formats/PathData.h"

using PathScene = RegionSceneTest;

TEST_F(PathScene, BothKindsComeFromLevelDataAndCanBeRemoved)
{
    const std::vector<Vec3> ends = { { 0, 0, 0 }, { 10, 0, 0 } };
    DescribePath(m_yard.Entity("Straight", "Path"), ends);
    DescribeBezier(m_yard.Entity("Winding", "Bezier"), ends, { 0, 0, 10 });
    EnterYard();

    // The inner controls are {0, 0, 10} and {10, 0, -10}, so z is 0.421875 * 10 - 0.140625 * 10.
    const Vec3 firstBend = { 1.5625f, 0, 2.8125f }; // the curve at a quarter
    EXPECT_NEAR(Find<Path>("Straight")->DistanceTo(firstBend), firstBend.z, 0.2f);
    EXPECT_LT(Find<Path>("Winding")->DistanceTo(firstBend), 0.7f);

    Remove("Winding");
    Step();
    EXPECT_EQ(PathMgr::GetPaths().GetCount(), 1);
}
