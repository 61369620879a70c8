/*
 * Drives the hero with simulated keys and a pad through small built levels and checks how he
 * moves: speed, turning, walls, slopes, stairs, drops and the sounds he makes. A scene fills a
 * Location with floor, walls and nodes, hands it to Enter, then alternates held input with Step,
 * Run or RunUntil and reads his position from Where. Input stays held until it is released, so
 * what one phase presses carries into the next. Several scenes repeat the same walk for each entry
 * of FrameTimes, putting him back with PutAt, so that the results may not depend on the frame
 * rate.
 */
#include "AI/SensorInputMgr.h"
#include "AnimMgr/AnimObj.h"
#include "AnimMgr/FACSCtrl.h"
#include "Camera/CameraMgr.h"
#include "LevelMgr/LiveEdit.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Guidance.h"
#include "SampleData/Content/Sounds.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "Spells/tests/Fighter.h"
#include "tests/scene/Machine.h"
#include "tests/support/HostMessage.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

class HeroWalkScene : public HeroSceneTest
{
protected:
    // In metres a second, once he is up to it.
    static float MeasureSpeed()
    {
        // The first 0.4 s are left out of the measure, so that he can speed up or slow down. The
        // result is the straight distance of the next 0.5 s, so it is his speed only while he
        // keeps one direction.
        Run(0.4f);
        const Vec3 from = Where();
        Run(0.5f);
        return Distance(from, Where()) / 0.5f;
    }
};

TEST_F(HeroWalkScene, HeAnswersInTheNextFrameAndTurnsSmoothly)
{
    Location yard;
    Enter(yard.Floor(60, 60).Hero({ 0, 0, 0 }));
    for (const int milliseconds : FrameTimes)
    {
        SetFrameTime(milliseconds);
        PutAt({});
        Hold('S');
        Step();
        EXPECT_LT(Where().z, 0) << milliseconds;
        for (int frame = 0; frame < 400 / milliseconds; ++frame)
        {
            const Vec3 before = Hero().GetForward();
            Step();
            // The cosine falls as the angle grows, so this caps the turn at 0.721 degrees a
            // millisecond, or about 11.5 degrees in a frame of 16 ms. A half turn at that rate
            // takes about 250 ms, which fits into the 400 ms of the loop.
            EXPECT_GE(before.Dot(Hero().GetForward()), std::cos(0.721f * milliseconds * DegreesToRadians));
        }
        EXPECT_NEAR(Hero().GetForward().z, -1, 0.01f);

        Release('S');
        Run(0.3f);
        const Vec3 stopped = Where();
        Run(1);
        // The comparison is exact: once he has had 0.3 s to stop, he may not drift at all.
        EXPECT_EQ(Where(), stopped);
    }
}

TEST_F(HeroWalkScene, HisSpeedFollowsOrdersAndPermissions)
{
    Location yard;
    Enter(yard.Floor(20, 120).Hero({ 0, 0, -50 }));
    Hold('W');
    EXPECT_NEAR(MeasureSpeed(), 4.5f, 0.01f);
    TakePicture("hero_runs");
    const float runningView = CameraMgr::GetActiveCameraFov();
    Hold(VK_SPACE);
    EXPECT_NEAR(MeasureSpeed(), 7, 0.01f);
    EXPECT_GT(CameraMgr::GetActiveCameraFov(), runningView);
    EXPECT_EQ(Hero().m_locomotion, LOCO_SPRINT);
    EXPECT_TRUE(WasHeard("PlayFootstep"));

    Hero().m_permissions.m_sprint = false;
    EXPECT_NEAR(MeasureSpeed(), 4.5f, 0.01f);
    Hero().m_permissions.m_run = false;
    EXPECT_NEAR(MeasureSpeed(), 1.6f, 0.01f);
    Hero().m_permissions = {};
    // W and space stay down throughout, so each flag has to hold him by itself; a lock that did
    // not would show as movement.
    for (bool* lock : { &Hero().m_held, &Hero().m_cinematicLock, &Hero().m_restarting })
    {
        *lock = true;
        EXPECT_EQ(MeasureSpeed(), 0);
        *lock = false;
    }
    CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    EXPECT_EQ(MeasureSpeed(), 0);
    CameraMgr::DeactivateByType(CAMERA_CUT_SCENE);

    Machine::ReleaseAllControls();
    Machine::ConnectPad(true);
    Machine::SetPadStick(true, 0, 0.5f);
    EXPECT_NEAR(MeasureSpeed(), 1.6f, 0.01f);
}

TEST_F(HeroWalkScene, WallsStopHimWithoutAShiver)
{
    Location yard;
    yard.Floor(40, 40).Hero({ 0, 0, 0 });
    // Walls are placed by the middle of their base. The first has its near face at 5.025 - 0.025 =
    // 5, the second at x = 6, and he comes to rest 0.35 m before a face: at 4.65 and 5.65. The
    // second is only 0.7 m high and must stop him all the same.
    yard.Wall({ 0, 0, 5.025f }, { 20, 3, 0.05f }).Wall({ 6.025f, 0, 0 }, { 0.05f, 0.7f, 10 });
    Enter(yard);
    // A failed ASSERT leaves only the lambda, so the scene goes on after it.
    const auto expectAtRest = [](const Vec3& place)
    {
        for (int frame = 0; frame < 10; ++frame, Step())
            ASSERT_LT(Distance(Where(), place), 0.005f) << Where().x << " " << Where().z;
    };
    for (const int milliseconds : FrameTimes)
    {
        SCOPED_TRACE(milliseconds);
        SetFrameTime(milliseconds);
        PutAt({});
        Hold('W');
        Hold(VK_SPACE);
        Run(2);
        expectAtRest({ 0, 0, 4.65f });

        Release(VK_SPACE); // or the view would turn with him
        Hold('D');         // along it, into the corner
        for (int frame = 0; frame < 2500 / milliseconds; ++frame)
        {
            const float before = Where().x;
            Step();
            // W still presses him against the first wall while he slides, so a push back out of it
            // would show here as a jump in x or z.
            ASSERT_GT(Where().x, before - 0.001f);
            ASSERT_NEAR(Where().z, 4.65f, 0.005f);
        }
        expectAtRest({ 5.65f, 0, 4.65f });
        Machine::ReleaseAllControls();
    }
}

// The physics step parts him from these, and does so only roughly.
TEST_F(HeroWalkScene, NooksAndSlantingWallsDoNotShakeHim)
{
    Location yard;
    yard.Floor(80, 40).Hero({});
    // The counter lives in the lambda, hence mutable, and gives each wall a name of its own. The
    // rotation goes to the last node, so it must follow AddTerrain directly.
    auto addSlantingWall = [&, count = 0](const Vec3& position, float degrees) mutable
    {
        const std::string name = "Slanting" + std::to_string(count++);
        AddTerrain(yard.m_pack, yard.m_level, name, "stone", { 8, 3, 0.3f }, position);
        yard.m_level.GetNodes().back().Change("Rotation",
                                              QuatFromAxisAngle(WorldUp, degrees * DegreesToRadians));
    };
    // Wedges of 30 to 150 degrees, a post that juts out of a wall, and a slit that is too narrow for him.
    float x = -30;
    // Each pair crosses at one point, and the gap that faces him is 180 degrees less twice the
    // angle: 15 gives 150, 75 gives 30.
    for (const float degrees : { 15, 40, 55, 75 })
    {
        addSlantingWall({ x, 0, 4 }, degrees);
        addSlantingWall({ x, 0, 4 }, -degrees);
        x += 10;
    }
    // The wall's face is at z = 3 and the post's at 3.08 - 0.3 = 2.78, so the post stands out by
    // 0.22 m.
    yard.Wall({ 10, 0, 3.1f }, { 6, 3, 0.2f }).Wall({ 11, 0, 3.08f }, { 0.6f, 3, 0.6f });
    // The walls end at x = 19.85 and begin again at 20.15. That leaves 0.3 m, while he needs 0.35
    // m on either side.
    yard.Wall({ 18.35f, 0, 3 }, { 3, 3, 0.05f }).Wall({ 21.65f, 0, 3 }, { 3, 3, 0.05f });
    Enter(yard);

    for (const int milliseconds : FrameTimes)
        for (float lane = -30; lane <= 20; lane += 10)
            for (const float degrees : { 0, 8, 20 })
            {
                SCOPED_TRACE(testing::Message() << lane << ", " << degrees << ", " << milliseconds);
                SetFrameTime(milliseconds);
                const Vec3 way = RotateAboutVertical({ 0, 0, 1 }, degrees * DegreesToRadians);
                // He starts 4 m back along his way, so that every approach passes through the same
                // point before the obstacle. The camera is put behind him because W leads where
                // the view looks.
                PutAt(Vec3{ lane, 0, 2.5f } - way * 4);
                FollowCamera::Find()->m_offsetDirection = -way;
                Run(0.5f);
                Hold('W');
                Machine::SetKey(VK_SPACE, degrees == 0);
                Vec3 lastStep = {};
                for (int frame = 0; frame < 2000 / milliseconds; ++frame)
                {
                    const Vec3 before = Where();
                    Step();
                    const Vec3 step = Where() - before;
                    ASSERT_GE(step.Dot(way), -0.001f) << frame;
                    // Two steps in a row with a negative dot product mean that he reversed. The
                    // exchange runs in every frame, so lastStep stays current also during the
                    // first 1500 ms, in which reversals are still allowed. The threshold lets
                    // pairs of steps under a millimetre pass.
                    const bool turnsBack = step.Dot(std::exchange(lastStep, step)) < -1e-6f;
                    ASSERT_FALSE(turnsBack && frame * milliseconds > 1500) << frame;
                }
                EXPECT_TRUE(Where().z < 4 || lane == 10 || degrees > 0) << Where().z;
                Machine::ReleaseAllControls();
            }
}

TEST_F(HeroWalkScene, NothingShovesHimThroughAWall)
{
    Location yard;
    Enter(yard.Floor(20, 20).Hero({ 0, 0, 2.6f }).Wall({ 0, 0, 3.025f }, { 8, 3, 0.05f }));
    Fighter& brute = Fighter::Spawn({ 0, 0, 1 });
    // The brute closes in by 5 cm a frame until he would overlap the hero, who can rest no nearer
    // to the wall than 3 - 0.35 = 2.65. His body has to be updated by hand after the matrix is
    // written.
    for (float z = 1; z < 2.7f; z += 0.05f, Step())
    {
        brute.m_worldMatrix.SetTranslation({ 0, 0, z });
        brute.UpdateCollisionBody();
        ASSERT_LT(Where().z, 2.67f) << z;
    }
}

TEST_F(HeroWalkScene, ASprintGoesWhereTheViewLooks)
{
    Location yard;
    Enter(yard.Floor(40, 60).Hero({}));
    for (const int key : { 'A', 'S', 'D' })
    {
        HoldFor(key, 0.5f); // he faces elsewhere
        Run(0.5f);
        const Vec3 start = Where();
        // Taken before the sprint, since the view turns with him during one. Only the horizontal
        // part counts; 0.98 allows about 11 degrees of deviation.
        const Vec3 ahead = Flattened(CameraMgr::GetActiveCameraMatrix()->GetRow(2)).Normalized();
        Hold(VK_SPACE);
        HoldFor('W', 1.5f);
        Release(VK_SPACE);
        const Vec3 way = Where() - start;
        EXPECT_GT(way.Normalized().Dot(ahead), 0.98f) << static_cast<char>(key);
        PutAt({});
    }
}

TEST_F(HeroWalkScene, OnlyASprintIsHeard)
{
    Location yard;
    Enter(yard.Floor(20, 60).Hero({}));
    SensorInputMgr::SetEnabled(true);
    const auto isHeard = [] { return SensorInputMgr::FindSoundInputNear(Where(), 0.5f) != nullptr; };
    Hold('W');
    // The second run without a sprint also shows that the sound of the sprint before it is gone
    // within 0.8 s.
    for (const bool sprints : { false, true, false, true })
    {
        Machine::SetKey(VK_SPACE, sprints);
        Run(0.8f);
        EXPECT_EQ(isHeard(), sprints);
    }
}

TEST_F(HeroWalkScene, HeWalksAndMovesHisLipsWhileHeTalks)
{
    Location yard;
    yard.Floor(20, 60).Hero({});
    AddDialogue(yard.m_level, "Musing", { { "Player_Actor", "COURTYARD_QUIET" } });
    // This must come before AddConversation, while the dialogue's node is still the last one.
    yard.m_level.GetNodes().back().Set("PlayerWalks", true);
    AddConversation(yard.m_level, "Musing", { { 0, 0, 4 }, { 4, 3, 2 } });
    Enter(yard);
    Hold('W');
    ASSERT_TRUE(RunUntil([] { return WasHeard("COURTYARD_QUIET"); }));
    EXPECT_TRUE(
        RunUntil([] { return Hero().m_pAnimObj->m_pFacsCtrl->GetTrack(1).m_pFacsAnim != nullptr; }, 0.5f));
    Run(0.1f);
    Hold(VK_SPACE);
    EXPECT_NEAR(MeasureSpeed(), 1.6f, 0.01f);
    // The keys are still down, so he breaks into a sprint by himself once the talk no longer holds
    // him to a walk.
    EXPECT_TRUE(RunUntil([] { return Hero().m_locomotion == LOCO_SPRINT; }));
}

TEST_F(HeroWalkScene, TheEditorChangesHisSpeed)
{
    Location yard;
    yard.Floor(20, 60).Hero({});
    // The node has to be changed before Enter; after that, the speed is changed by the editor's
    // message, which names type, entity, property and value.
    for (LevelData::Node& node : yard.m_level.GetNodes())
        if (node.GetText("Name") == "Aldren")
            node.Set("RunSpeed", 4.0f);
    Enter(yard);
    Hold('W');
    EXPECT_NEAR(MeasureSpeed(), 4, 0.01f);
    LiveEdit::OnValueMessage(HostMessage({ { "Value", "float Aldren RunSpeed 3" } }));
    EXPECT_NEAR(MeasureSpeed(), 3, 0.01f);
}

TEST_F(HeroWalkScene, HeRisesWithARampUpToTheWallAtItsTop)
{
    Location yard;
    yard.Floor(20, 30).Hero({}).Wall({ 0, 0, 6.25f }, { 8, 8, 0.5f });
    MeshSetData ramp;
    const int tiles = ramp.AddMaterial(MakeMaterial("tiles"));
    // The quad runs from a height of 3 at z = 6 down to 0 at z = 2, a slope of 0.75. The wall's
    // face stands at its upper edge, so he stops at 5.65.
    ramp.AddMesh().AddQuad({ -4, 3, 6 }, { 8, 0, 0 }, { 0, -3, -4 }, tiles);
    ramp.Write(yard.m_pack, "Ramp");
    CollisionMeshData().AddMeshSet(ramp, { "COL_Stone" }).Write(yard.m_pack, "Ramp");
    yard.Entity("Ramp", "Terrain").SetText("RenderMesh", "Ramp").SetText("CollisionMesh", "Ramp");
    Enter(yard);
    // A sprint would turn the view.
    Hero().SetViewLimits(Pi, Pi, true);
    for (const int milliseconds : FrameTimes)
    {
        SCOPED_TRACE(milliseconds);
        SetFrameTime(milliseconds);
        PutAt({ 0, 0, -3 });
        for (const int key : { 'W', 'S' })
        {
            Hold(key);
            Hold(VK_SPACE);
            // The expected height is 0 before z = 2 and 0.75 for each metre after it, so 1.5 at z
            // = 4. On the way back down this also catches him leaving the ground.
            for (int frame = 0; frame < 1500 / milliseconds; ++frame, Step())
                ASSERT_NEAR(Where().y, std::max(0.75f * (Where().z - 2), 0.0f), 0.02f) << Where().z;
            Machine::ReleaseAllControls();
            Run(0.4f);
            if (key == 'W')
            {
                EXPECT_NEAR(Where().z, 5.65f, 0.01f);
            }
        }
    }
    PutAt({ 0, 1.5f, 4 });
    HoldFor('D', 0.3f);
    Run(1);
    TakePicture("hero_on_a_ramp");
}

TEST_F(HeroWalkScene, HeClimbsStepsDropsFromLedgesAndKeepsToTheWorld)
{
    Location yard;
    yard.Floor(10, 30).Hero({ 0, 0, -5 });
    // Eight steps of 0.25 m lead up to 2 m at z = 3, where a block of the same height carries on
    // to z = 5.
    for (int step = 0; step < 8; ++step)
        yard.Wall({ 0, 0, 0.4f * step }, { 4, 0.25f * (step + 1), 0.4f });
    yard.Wall({ 0, 0, 4 }, { 4, 2, 2 });
    Enter(yard);
    for (const int milliseconds : FrameTimes)
    {
        SCOPED_TRACE(milliseconds);
        SetFrameTime(milliseconds);
        PutAt({ 0, 0, -5 });
        Hold('W');
        Hold(VK_SPACE);
        ASSERT_TRUE(RunUntil([] { return Where().z > 3.5f; }, 4));
        EXPECT_NEAR(Where().y, 2, 0.001f);
        // He must be seen between the two heights: he falls from the ledge instead of being set
        // down on the floor at once.
        EXPECT_TRUE(RunUntil([] { return Where().y > 0.1f && Where().y < 1.9f; }, 1));
        Run(3);
        EXPECT_NEAR(Where().y, 0, 0.001f);
        // The floor ends at z = 15, and he is held there though the keys are still down.
        EXPECT_NEAR(Where().z, 14.9f, 0.15f);
        EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth);
        Machine::ReleaseAllControls();
    }
}

TEST_F(HeroWalkScene, StairsNeitherJoltHimNorPassForCover)
{
    Location yard;
    yard.Floor(10, 30).Hero({ 0, 0, -2 });
    for (int step = 0; step < 12; ++step)
        yard.Wall({ 0, 0, 0.35f * step }, { 4, 0.2f * (step + 1), 0.35f });
    Enter(yard);
    SetFrameTime(16);
    for (const int key : { 'W', 'S' })
    {
        Hold(key);
        // 80 frames of 16 ms are 1.28 s, at 4.5 m/s less than 5.8 m, so from z = -2 he does not
        // get past the last step, which ends at 4.025.
        for (int frame = 0; frame < 80; ++frame)
        {
            const float before = Hero().m_headPosition.y;
            Step();
            // Half the height of a step is the most that his head may move in one frame, so the
            // climb has to be spread over several.
            ASSERT_NEAR(Hero().m_headPosition.y, before, 0.1f) << Where().z;
            ASSERT_FALSE(Hero().m_cover.m_iconWanted) << Where().z;
        }
        Release(key);
        Run(0.3f);
    }
}
