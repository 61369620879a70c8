/*
 * Plays scenes with the hero in a small yard and checks what the follow camera makes of them:
 * where it stands, how it turns, frames and avoids walls, and what the reticule and lock-on
 * report. Walls and entities go into the level before it is entered; fighters are spawned
 * afterwards. Input is then held or moved while frames are stepped, and the view is read back
 * through CameraSceneTest. Most expectations are measured against Shoulder, the camera's resting
 * offset from the hero.
 */
#include "Camera/FollowCamera.h"
#include "Camera/tests/CameraSceneTest.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "Physics/PhysIntersect.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/PortalData.h"
#include "tests/scene/Machine.h"

#include <cmath>
#include <random>

namespace
{
class FollowCameraScene : public CameraSceneTest
{
protected:
    // Dereferences what Find returns, so it must not be called once the follow camera has been
    // removed.
    static FollowCamera& Camera() { return *FollowCamera::Find(); }

    static void TurnTo(float degrees, float pitch = 0)
    {
        // The offset points from the hero to the camera, so 0 degrees puts the camera on his -z
        // side, looking along +z. The run afterwards lets the view settle.
        Camera().m_offsetDirection = RotateAboutVertical({ 0, 0, -1 }, degrees * DegreesToRadians);
        Camera().m_pitch = pitch * DegreesToRadians;
        Run(0.5f);
    }

    static void MoveMouseFor(int frames, int x, int y)
    {
        // The step comes after the move in each round, so each frame gets its own movement.
        for (int frame = 0; frame < frames; ++frame, Step())
            MoveMouse(x, y);
        Run(0.3f);
    }

    static Fighter& SpawnLockable(const Vec3& place)
    {
        Fighter& enemy = Fighter::Spawn(place);
        enemy.m_targetable.m_isLockable = true;
        // The lambda captures nothing so that it can serve as a plain function pointer. It casts
        // owner back to Fighter and therefore relies on being handed the fighter itself.
        enemy.m_targetable.m_pfnGetAimPoint = [](void* owner, Vec3* out)
        {
            *out = static_cast<Fighter*>(owner)->GetChest();
            return true;
        };
        return enemy;
    }

    static void SetAimAssist(int level)
    {
        g_gameSettings.m_difficulty = DIFFICULTY_EASY;
        g_gameSettings.m_aimAssistLevel = level;
        // The flags are derived from the two fields above and must be refreshed after both are
        // set.
        g_gameSettings.UpdateAimAssistFlags();
    }

    // Whether a corner of the picture lies behind a surface, as seen from inside the hero.
    static bool ShowsTheInsideOfAWall()
    {
        const RenderCamera& camera = RenderMgr::GetCamera();
        // The field of view is horizontal: its half angle gives half the width of the near plane,
        // and the aspect ratio gives the height from that.
        const float x = std::tan(camera.m_fieldOfView / 2) * camera.m_near;
        const float y = x / camera.m_aspect;
        for (const Vec3& corner : { Vec3{ x, y, camera.m_near }, Vec3{ -x, y, camera.m_near },
                                    Vec3{ x, -y, camera.m_near }, Vec3{ -x, -y, camera.m_near } })
        {
            // The corner is rotated but not moved to the camera, so each ray starts as far from
            // the hero's axis as it ends from the eye. The four rays are parallel, and a static
            // hit means that a surface lies between him and that corner.
            const Vec3 start = Where() + WorldUp * Shoulder.y + View().TransformDirection(corner);
            if (RayQueryResult hit; PhysIntersect::RayTest(&hit, start, View().TransformPoint(corner) - start,
                                                           CELL_ANY, PHYS_STATIC))
                return true;
        }
        return false;
    }
};
}

TEST_F(FollowCameraScene, StandsBehindHisShoulderAndTurnsWithTheMouse)
{
    EnterYard();
    EXPECT_TRUE(IsAt(Eye(), Shoulder));
    EXPECT_TRUE(IsAt(Gaze(), { 0, 0, 1 }));
    EXPECT_NEAR(FovDegrees(), 75, 0.01f);

    MoveMouseFor(10, 30, 0);
    EXPECT_GT(Gaze().x, 0.1f);
    // 150 frames of 100 are far more than needed, so the pitch ends against its stop, 60 degrees
    // down.
    MoveMouseFor(150, 0, 100);
    EXPECT_NEAR(Gaze().y, -std::sin(60 * DegreesToRadians), 0.001f);
    g_gameSettings.m_invertLook = 1;
    MoveMouseFor(20, 0, 100);
    // At the stop the gaze's y is about -0.87. With the look inverted, the same mouse movement has
    // to raise it.
    EXPECT_GT(Gaze().y, -0.8f);

    // Headings are those of the way from him to the camera.
    Hero().SetViewLimits(1.75f * Pi, 0.25f * Pi, true);
    // 1.75 pi to 0.25 pi passes through zero and so allows 45 degrees either side of +z. The gaze
    // runs opposite to the heading, hence z -0.707 at both limits, while x tells which one was
    // reached.
    for (const int turn : { 100, -100 })
    {
        MoveMouseFor(100, turn, 0);
        EXPECT_TRUE(IsAt(Flattened(Gaze()).Normalized(), { turn > 0 ? -0.707f : 0.707f, 0, -0.707f }));
    }
}

TEST_F(FollowCameraScene, FramesWhatHeDoes)
{
    m_yard.Wall({ 20, 0, 1 }, { 6, 1.1f, 0.5f });
    EnterYard();
    Hold(MouseButton::Right);
    Run(0.4f);
    EXPECT_NEAR(FovDegrees(), 50, 0.01f);
    Select(SPELL_SAXIFEX);
    Run(0.4f);
    EXPECT_NEAR(FovDegrees(), 30, 0.01f);
    Release(MouseButton::Right);

    Hold('W');
    Hold(VK_SPACE);
    Run(2);
    EXPECT_NEAR(FovDegrees(), 85, 0.01f);
    EXPECT_EQ(CameraMgr::GetReticule().m_state, RETICULE_HIDDEN);
    Machine::ReleaseAllControls();
    Run(1.5f);

    PutAt({ 20, 0, 0 });
    Press(VK_SPACE);
    HoldFor('A', 0.2f);
    Run(1.5f);
    ASSERT_TRUE(Hero().IsInCoverType2());
    // Having moved left along the wall, he is seen over the other shoulder, x -0.5 instead of 0.5,
    // and from 0.6 lower than usual.
    EXPECT_TRUE(IsAt(Eye() - Where(), { -Shoulder.x, 1.3f, Shoulder.z }, 0.03f));
    EXPECT_EQ(CameraMgr::GetReticule().m_state, RETICULE_HIDDEN);
    TakePicture("follow camera in cover");
    Hold(MouseButton::Right);
    Run(0.5f);
    // Aiming lifts the eye from 1.3 to about 1.7, which clears the wall of 1.1.
    EXPECT_NEAR(Eye().y, 1.7f, 0.1f);
    EXPECT_EQ(CameraMgr::GetReticule().m_state, RETICULE_SAXIFEX);
    Release(MouseButton::Right);

    PutAt({});
    TurnTo(0);
    Hero().RestartBlendTimers(6);
    Run(1.2f);
    // The 6 passed above replaces the usual distance of 3.8; side and height stay the same.
    EXPECT_TRUE(IsAt(Eye(), { Shoulder.x, Shoulder.y, -6 }));
    Hero().m_health = 0;
    Run(1.2f);
    EXPECT_NEAR(FovDegrees(), 120, 0.01f);
}

TEST_F(FollowCameraScene, TurnsToWhatItIsToldToLookAt)
{
    EnterYard();
    constexpr Vec3 Tower = { 20, 6, 10 };
    for (int frame = 0; frame < 30; ++frame, Step())
        CameraMgr::SetMissionFocus(Tower, 1);
    EXPECT_TRUE(LooksAt(Tower));

    // The third value is a field of view in radians. The view narrows to it while Tab is held and
    // returns to 75 degrees after the release.
    Hero().m_poi = { true, { -15, 2, -10 }, 40 * DegreesToRadians };
    Hold(VK_TAB);
    Run(2.5f);
    EXPECT_TRUE(LooksAt(Hero().m_poi.m_position));
    EXPECT_NEAR(FovDegrees(), 40, 0.01f);
    Release(VK_TAB);
    Run(1.2f);
    EXPECT_NEAR(FovDegrees(), 75, 0.01f);
}

TEST_F(FollowCameraScene, IsBehindHimAfterAMovieThatTookHimAsHeAimed)
{
    m_yard.Wall({ 0, 0, -15 }, { 30, 6, 1 });
    EnterYard();
    Hold(MouseButton::Right);
    Run(0.5f);
    Matrix44 hisFace;
    // Half a turn makes the movie look along -z, against the hero's own view. The checks at the
    // end would fail if the follow camera took over that heading.
    MatrixRotationY(&hisFace, Pi);
    hisFace.SetTranslation({ 0, 1.6f, 3 });
    CameraMgr::SetCutSceneView(hisFace, 45 * DegreesToRadians);
    CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    Run(0.5f);
    // Let go while the cut scene still has the view, so the follow camera must not resume as if he
    // were aiming.
    Release(MouseButton::Right);
    CameraMgr::DeactivateByType(CAMERA_CUT_SCENE);
    Run(0.5f);
    EXPECT_TRUE(IsAt(Eye(), Shoulder));
    EXPECT_TRUE(IsAt(Gaze(), { 0, 0, 1 }));
}

TEST_F(FollowCameraScene, ComesCloserAtOnceForAWallAndReturnsSlowly)
{
    Location rooms;
    AddTerrain(rooms.m_pack, rooms.m_level, "Near", "tiles", { 20, 0.5f, 10 }, { 0, -0.5f, 0 }, "near");
    AddTerrain(rooms.m_pack, rooms.m_level, "Far", "tiles", { 20, 0.5f, 10 }, { 0, -0.5f, 10 }, "far");
    AddTerrain(rooms.m_pack, rooms.m_level, "Wall", "bricks", { 20, 4, 1 }, { 0, 0, -2.5f }, "near");
    PortalData().AddOpening("near", "far", { 0, 2, 5 }, { 20, 4, 0 }).Write(rooms.m_pack, "rooms");
    Enter(rooms.Hero({}));
    Step();
    // The wall is 1 deep around z -2.5, which puts its face at -2. The camera would like to stand
    // at -3.8 but is held 0.05 in front of the face, already after one step.
    EXPECT_NEAR(Eye().z, -1.95f, 0.05f);
    EXPECT_TRUE(SpPortalMgr::IsCellVisible(SpPortalMgr::FindCell("far")));
    // The view runs along the wall here. With the eye 0.05 from the face the near plane reaches
    // into it; with 0.2 it does not.
    EXPECT_TRUE(CameraMgr::IsNearPlaneBlocked({ 1, 0, 0 }, 1.3f, { 0, 1, -1.95f }));
    EXPECT_FALSE(CameraMgr::IsNearPlaneBlocked({ 1, 0, 0 }, 1.3f, { 0, 1, -1.8f }));

    PutAt({ 0, 0, -1.6f });
    EXPECT_GT(Eye().y, 2.1f); // well over his head
    TakePicture("follow camera at a wall");

    PutAt({ 0, 0, 12 });
    // The full offset is about 4.3 long, counted from his feet. Right after the move the camera is
    // still more than 1 short of that, although nothing blocks it any longer.
    EXPECT_LT(Distance(Eye(), Where()), 3.3f);
    Run(4);
    EXPECT_TRUE(IsAt(Eye() - Where(), Shoulder));
    // The camera stands at about z 8.2 now, beyond the opening at 5, so its cell has to have
    // changed with it.
    EXPECT_EQ(SpPortalMgr::GetObjectCell(CameraMgr::GetActiveCameraHandle()), SpPortalMgr::FindCell("far"));
}

TEST_F(FollowCameraScene, WithHisBackToAWallHisHeadHidesNobodyHeAimsAt)
{
    m_yard.Wall({ 0, 0, -4 }, { 8, 4, 0.5f });
    EnterYard();
    SetAimAssist(0);
    Fighter& enemy = SpawnLockable({ 0.5f, 0, 10 });
    Step(2);
    Hold(MouseButton::Right);
    HoldFor('S', 2.5f);
    TakePicture("follow camera aims at a wall");
    ASSERT_EQ(CameraMgr::GetLockOnTarget().m_id, enemy.m_handle.m_id);
    // Seen from above, the camera is almost on top of him, which is where his head could cover the
    // target.
    EXPECT_LT(Distance(Flattened(Eye()), Flattened(Where())), 0.7f);
    const Vec3 way = (enemy.GetChest() - Eye()).Normalized();
    const Vec3 toHead = Hero().m_headPosition - Eye();
    constexpr float HeadRadius = 0.13f;
    // Taking away the part of toHead that runs along the line of sight leaves the distance between
    // his head and that line.
    EXPECT_GT((toHead - way * toHead.Dot(way)).Length(), HeadRadius);
}

TEST_F(FollowCameraScene, NeverShowsTheInsideOfAWall)
{
    m_yard.Wall({ 0, 0, 4 }, { 8, 4, 0.2f }).Wall({ 0, 0, -4 }, { 8, 4, 0.2f });
    m_yard.Wall({ 4, 0, 0 }, { 0.2f, 4, 8 }).Wall({ -4, 0, 0 }, { 0.2f, 4, 8 });
    m_yard.Wall({ 1.5f, 0, 1.5f }, { 0.5f, 4, 0.5f }).Wall({ -2, 2.2f, -2 }, { 4, 0.2f, 4 });
    MeshSetData slant;
    slant.AddMesh().AddQuad({ -4, 4, 1 }, { 3, 0, 3 }, { 0, -4, 0 },
                            slant.AddMaterial({ .m_textures = { { "t_colour", "bricks" } } }));
    slant.Write(m_yard.m_pack, "slant");
    CollisionMeshData().AddMeshSet(slant).Write(m_yard.m_pack, "slant");
    m_yard.Entity("Slant", "Terrain").SetText("RenderMesh", "slant").SetText("CollisionMesh", "slant");
    EnterYard();
    // Longer frames mean larger moves between two checks, which makes the room harder on the
    // camera.
    SetFrameTime(33);

    // A fixed seed repeats the same walk on each run, so the stretch and frame printed on failure
    // can be found again.
    std::mt19937 random(7);
    for (int stretch = 0; stretch < 60; ++stretch)
    {
        Machine::ReleaseAllControls();
        // Both picks may be the same key or opposite ones, so some stretches have him walk
        // straight or stand.
        Hold("WASD"[random() % 4]);
        Hold("WASD"[random() % 4]);
        // About a third of the stretches do not turn; the others turn by -80 to 80 per frame. The
        // tilt runs from -30 to 30.
        const int turn = random() % 3 ? static_cast<int>(random() % 161) - 80 : 0;
        const int tilt = static_cast<int>(random() % 61) - 30;
        for (int frame = 0; frame < 25; ++frame)
        {
            MoveMouse(turn, tilt);
            Step();
            ASSERT_FALSE(ShowsTheInsideOfAWall()) << stretch << ", " << frame;
        }
    }
    Machine::ReleaseAllControls();
    // The walls' inner faces are at 3.9, so he stands 0.36 from two of them, in a corner that the
    // camera is then turned towards from three sides.
    PutAt({ 3.54f, 0, -3.54f });
    for (const int degrees : { -45, 0, 45 })
    {
        TurnTo(degrees);
        Run(1);
        EXPECT_FALSE(ShowsTheInsideOfAWall());
        TakePicture("follow camera in a corner " + std::to_string(degrees));
    }
}

TEST_F(FollowCameraScene, HidesWhomItIsInsideUntilAnotherCameraTakesOver)
{
    EnterYard();
    Camera().SetDistanceOverride(0.01f);
    Run(0.5f);
    // Spawned lower by the height of a head, so that the fighter's head is where the eye is.
    Fighter& fighter = Fighter::Spawn(Eye() - WorldUp * Fighter::HeadHeight, TargetCategory::Good);
    fighter.CreateModel("Aldren");
    Step();
    EXPECT_FALSE(fighter.m_pModel->m_updateEnabled);
    CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    // No step lies between, so the activation itself has to show the model again.
    EXPECT_TRUE(fighter.m_pModel->m_updateEnabled);
    CameraMgr::DeactivateByType(CAMERA_CUT_SCENE);
    fighter.Remove();
    // Lets the follow camera run once more after the fighter it had hidden is gone.
    Step();
}

TEST_F(FollowCameraScene, TheReticuleTellsWhatIsAimedAt)
{
    m_yard.Wall({ 0, 0, 20 }, { 20, 6, 1 });
    EnterYard();
    const Reticule& reticule = CameraMgr::GetReticule();
    // The wall is 1 deep around z 20, so its face is at 19.5, straight ahead of the eye.
    EXPECT_TRUE(IsAt(*CameraMgr::GetActiveCameraAimPoint(), { Shoulder.x, Shoulder.y, 19.5f }));
    EXPECT_EQ(reticule.m_state, RETICULE_TORPEX);
    Run(2); // effects fade in after a load
    const ScreenPicture shown = TakePicture("reticule");
    g_cameraSwitches.m_suppressReticule = true;
    EXPECT_NE(TakePicture("no reticule").At(0.5f, 0.5f), shown.At(0.5f, 0.5f));
    g_cameraSwitches.m_suppressReticule = false;

    const struct
    {
        TargetCategory m_side;
        float m_z;
        float m_health;
        std::uint32_t m_colour;
    } cases[] = {
        { TargetCategory::Evil, 10, 100, 0xFF503C },
        { TargetCategory::Evil, 10, 0, 0x78C8FF },
        { TargetCategory::Good, 10, 100, 0x7EE57E },
        { TargetCategory::Good, -1.5f, 100, 0x78C8FF }, // behind the hero: the ray goes on past him
    };
    for (const auto& c : cases)
    {
        // Feet are placed so that the head is at the eye's height, right on the line of aim.
        Fighter& fighter = Fighter::Spawn({ Shoulder.x, Shoulder.y - Fighter::HeadHeight, c.m_z }, c.m_side);
        fighter.m_health = c.m_health;
        Step();
        EXPECT_EQ(reticule.m_colour, c.m_colour);
        // A dead enemy loses the colour but still counts as the entity aimed at. The fighter at z
        // -1.5 stands between camera and hero and does not.
        EXPECT_EQ(CameraMgr::GetAimedEntity().m_id == fighter.m_handle.m_id, c.m_z > 0);
        fighter.Remove();
    }

    Select(SPELL_IGNIVEX);
    HeroCastsAt({ 0, 1, 19 });
    EXPECT_EQ(reticule.m_state, RETICULE_RELOAD);
    EXPECT_TRUE(RunUntil([&] { return reticule.m_state == RETICULE_IGNIVEX; }));
    Hero().m_permissions.m_cast = false;
    Step();
    EXPECT_EQ(reticule.m_state, RETICULE_HIDDEN);
}

TEST_F(FollowCameraScene, TheReticuleOfASpellThatAlwaysScattersFullyStaysTight)
{
    EnterYard();
    Edit("float Torpex_Aldren MaxSpread 10");
    Edit("float Torpex_Aldren MinSpread 10");
    ASSERT_GT(Hero().m_castControl.GetMinSpread(Hero().m_loadout.m_current), 9.9f);
    Step();
    // With the least spread equal to the greatest there is no range to show, and the blend is
    // expected to be 0 rather than full.
    EXPECT_EQ(CameraMgr::GetReticule().m_blend, 0);
}

TEST_F(FollowCameraScene, TheViewTurnsSlowerWithAnEnemyInItsMiddle)
{
    EnterYard();
    Machine::ConnectPad(true);
    Machine::SetPadTrigger(true, 1);
    // Measures how far two frames of full stick turn the view from a fresh start. The offset
    // swings to -x as the view turns right, hence the sign.
    const auto getTurn = [](int assistLevel)
    {
        SetAimAssist(assistLevel);
        TurnTo(0);
        Machine::SetPadStick(false, 1, 0);
        Step(2);
        Machine::SetPadStick(false, 0, 0);
        const float turn = -Camera().m_offsetDirection.x;
        Run(0.3f);
        return turn;
    };
    const float free = getTurn(1);
    ASSERT_TRUE(Hero().m_aiming);
    ASSERT_GT(free, 0.01f);

    Fighter& enemy = Fighter::Spawn(Shoulder + Vec3{ 0, -0.7f, 20 });
    // Without this a lock-on could turn the view by itself and spoil the measurement.
    enemy.m_targetable.m_isLockable = false;
    // Both ratios use the turn measured without an enemy: level 1 halves the speed, level 2 leaves
    // it alone.
    EXPECT_NEAR(getTurn(1) / free, 0.5f, 0.03f);
    EXPECT_NEAR(getTurn(2) / free, 1, 0.01f);
}

TEST_F(FollowCameraScene, AnEnemysShotThatPassesCloselyShakesTheView)
{
    EnterYard();
    // The eye is at x 0.5, so shots along x -1 pass at 1.5 and shake it, while those along -3 pass
    // at 3.5. A friend's shot does not shake it even when close.
    for (const auto& [side, x, shakes] : { std::tuple{ TargetCategory::Evil, -1.0f, true },
                                           { TargetCategory::Evil, -3.0f, false },
                                           { TargetCategory::Good, -1.0f, false } })
    {
        Fighter& caster = Fighter::Spawn({ x, 0, 10 }, side);
        Launch(caster, SPELL_TORPEX, "Torpex_Grimcloak", { x, 1, -30 });
        EXPECT_EQ(RunUntil([] { return Distance(Eye(), Shoulder) > 0.001f; }, 1), shakes) << x;
        Run(1);
        EXPECT_TRUE(IsAt(Eye(), Shoulder, 0.001f));
        caster.Remove();
    }
}

TEST_F(FollowCameraScene, AimingSnapsToTheLockOnWhichMayGoAtAnyTime)
{
    EnterYard();
    SetAimAssist(0);
    Fighter& enemy = SpawnLockable({ 1.6f, 0, 12 });
    Step(2);
    EXPECT_EQ(CameraMgr::GetLockOnTarget().m_id, enemy.m_handle.m_id);
    EXPECT_TRUE(Exists("FX_Reticule_Lockon"));
    // The lock-on exists and is marked before he aims, but does not turn the view until then.
    EXPECT_FALSE(LooksAt(enemy.GetChest()));
    Hold(MouseButton::Right);
    Run(0.5f);
    EXPECT_TRUE(LooksAt(enemy.GetChest()));
    TakePicture("lock-on");

    CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    Step();
    // The marker goes when another camera takes over and has to come back with the follow camera.
    EXPECT_FALSE(Exists("FX_Reticule_Lockon"));
    CameraMgr::DeactivateByType(CAMERA_CUT_SCENE);
    Run(0.5f);
    ASSERT_TRUE(Exists("FX_Reticule_Lockon"));

    enemy.Remove();
    Step();
    EXPECT_TRUE(CameraMgr::GetLockOnTarget().IsNone());
    EXPECT_FALSE(Exists("FX_Reticule_Lockon"));
    Remove("FollowCamera");
    Step(2);
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_NONE);
    EXPECT_EQ(CameraMgr::GetReticule().m_state, RETICULE_HIDDEN);
}
