// The sample game, played as a newcomer would: by keys and mouse alone.
#include "Camera/CameraMgr.h"
#include "Game/tests/MenuSceneTest.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/OnScreenText.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Locations.h"

#include <cmath>
#include <cstring>

namespace
{
class SampleGameScene : public MenuSceneTest
{
protected:
    static Player& Hero() { return *PlayerMgr::GetFirstPlayer(); }
    static Vec3 Where() { return Hero().GetPosition(); }

    // One frame's move of the mouse towards it. Returns how far off it was, in radians.
    static float TurnTowards(const Vec3& point, bool isLevel)
    {
        constexpr float CountsPerRadian = 150;
        const Matrix44& view = *CameraMgr::GetActiveCameraMatrix();
        const Vec3 wanted = (point - (isLevel ? Where() : view.GetTranslation())).Normalized();
        const Vec3 forward = view.GetRow(2);
        const float yaw = std::remainder(std::atan2(wanted.x, wanted.z) - std::atan2(forward.x, forward.z),
                                         360 * DegreesToRadians);
        const float pitch = (isLevel ? -0.15f : std::asin(wanted.y)) - std::asin(forward.y);
        MoveMouse(std::lround(yaw * CountsPerRadian), std::lround(-pitch * CountsPerRadian));
        return std::hypot(yaw, pitch);
    }

    static void Face(const Vec3& point, bool isLevel = true)
    {
        RunUntil([&] { return TurnTowards(point, isLevel) < 0.01f; }, 2);
    }

    // False when he does not get there.
    static bool WalkTo(float x, float z)
    {
        const Vec3 goal = { x, 0, z };
        Face(goal);
        Hold('W');
        const auto isThere = [&]
        {
            if (!PlayerMgr::GetFirstPlayer())
                return true;
            TurnTowards(goal, true);
            return Flattened(goal - Where()).Length() < 0.5f;
        };
        const bool hasArrived = RunUntil(isThere, 12);
        Release('W');
        Run(0.3f);
        return hasArrived;
    }

    static void CastAt(const Vec3& point, int times = 1)
    {
        Hold(MouseButton::Right);
        Run(0.4f);
        for (int cast = 0; cast < times; ++cast)
        {
            Face(point, false);
            Click(MouseButton::Left);
            Run(0.8f);
        }
        Release(MouseButton::Right);
        Run(0.3f);
    }
};
}

TEST_F(SampleGameScene, TheCastleCanBePlayedToItsEnd)
{
    Enter();
    Run(1);
    TakePicture("castle 1 gatehouse");
    ASSERT_TRUE(WalkTo(0, 12));
    EXPECT_TRUE(RunUntil([] { return WasHeard("HALL_ANSWER"); }));

    Hold(VK_SPACE);
    Hold('W');
    EXPECT_TRUE(RunUntil([] { return Hero().m_speed > 0.95f; }, 1.5f)) << "he sprints";
    Release(VK_SPACE);
    ASSERT_TRUE(WalkTo(0, 24));
    TakePicture("castle 2 storeroom");
    CastAt({ 1, 1.35f, 32.6f });
    EXPECT_TRUE(WasHeard("Play_Break"));
    ASSERT_TRUE(WalkTo(-4.8f, 25.8f));
    Press(VK_SPACE);
    Run(1);
    TakePicture("castle 3 chest");
    Press(VK_SPACE);
    EXPECT_EQ(InventoryMgr::GetItemCount(InventoryMgr::GetItemTypeByName("Hoofnote"), "Hoofnote_1",
                                         Hero().m_pInventory),
              1);
    ASSERT_TRUE(WalkTo(0, 25));
    CastAt({ -2.2f, 1.25f, 31.6f });
    EXPECT_TRUE(WasHeard("Play_Explosion"));
    TakePicture("castle 4 blast");

    ASSERT_TRUE(WalkTo(0, 39.2f));
    ASSERT_TRUE(Exists("Turret"));
    Press(VK_SPACE);
    Run(1);
    EXPECT_EQ(Hero().GetState(), PLR_STATE_COVER2);
    const float health = Hero().m_health;
    Run(8);
    EXPECT_GE(Hero().m_health, health) << "the low wall shelters him";
    TakePicture("castle 5 cover");
    Press(VK_SPACE);
    Run(0.5f);
    for (const auto& [x, z] : { std::pair(3.2f, 39.0f), { 3.2f, 42 }, { 0, 45 }, { 0, 58 } })
        ASSERT_TRUE(WalkTo(x, z));
    EXPECT_FALSE(Exists("Turret"));

    // He walks into the moat, and goes on from its checkpoint.
    ASSERT_TRUE(WalkTo(0, 66));
    TakePicture("castle 6 moat");
    Hold('W');
    ASSERT_TRUE(RunUntil([] { return Where().y < -1; }));
    Release('W');
    const auto isBack = [] { return PlayerMgr::GetFirstPlayer() && Distance(Where(), { 0, 0, 64 }) < 0.5f; };
    Run(3);
    TakePicture("castle 7 defeat");
    ASSERT_TRUE(RunUntil(isBack, 30)) << GetTopScreen();
    Run(2);

    ASSERT_TRUE(WalkTo(0, 66.5f));
    Press(VK_LCONTROL);
    Run(1);
    ASSERT_GT(Where().z, 72.5f);
    EXPECT_TRUE(OnScreenText::IsShown(OnScreenText::INFORMATION)) << "the tip at the gate";
    CastAt({ 0, 1.3f, 83 }, 3);
    EXPECT_TRUE(Exists("GateOpener"));
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_ZOOM_TO_ENTITY);
    EXPECT_LT(g_gameClock.m_scale, 0.9f);
    TakePicture("castle 8 gate");
    Run(3);
    EXPECT_EQ(g_gameClock.m_scale, 1);

    ASSERT_TRUE(WalkTo(0, 87));
    TakePicture("castle 9 yard");
    WalkTo(0, 115);
    EXPECT_TRUE(RunUntil([] { return GetTopScreen() == "END:FE_QUIT_UPSELL_SCN"; }, 20));
}

TEST_F(SampleGameScene, TheDuelsCourtyardCanBeCrossed)
{
    Enter();
    MissionMgr::RequestMission(StoryLocations[1].m_pName, StoryLocations[1].m_pMission, true);
    ASSERT_TRUE(RunUntil([] { return Exists("WayOut"); }));
    Run(2);
    TakePicture("courtyard");
    ASSERT_TRUE(WalkTo(0, 10));
    EXPECT_TRUE(WasHeard("COURTYARD_QUIET"));
    WalkTo(0, 20);
    EXPECT_TRUE(RunUntil([] { return GetTopScreen() == "END:FE_QUIT_UPSELL_SCN"; }, 20));
}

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
