// The sample game, played as a newcomer would: by keys and mouse alone. The siege has scenes of its own.
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "PlayingSceneTest.h"
#include "SampleData/Content/Locations.h"

#include <cstring>

class SampleGameScene : public PlayingSceneTest
{
};

TEST_F(SampleGameScene, TwentyLoadsEndWithTheSamePicture)
{
    const auto change = [](int index)
    {
        const StoryLocation& next = StoryLocations[index];
        MissionMgr::RequestMission(next.m_pName, next.m_pMission, true);
        EXPECT_TRUE(RunUntil([&] { return strcmp(LevelMgr::GetLocationName(), next.m_pName) == 0; }));
        Run(1);
    };
    Enter();
    change(1);
    change(0);
    const ScreenPicture first = TakePicture("castle at first");
    for (int load = 1; load <= 20; ++load)
        change(load % 2);
    // The flames differ, and what they light.
    EXPECT_LT(TakePicture("castle at last").GetDifference(first, 40), 0.01f);
}
