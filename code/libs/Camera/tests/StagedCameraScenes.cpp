/*
 * Plays scenes with the cameras that take the view from the follow camera for a while: spline,
 * zoom, shot, duel, cut scene and free camera. The first tests cover what they share, namely who
 * wins the view, how it blends, and what happens when a camera is removed, lacks data or is active
 * as the level ends. The later ones take each kind through its own movement. Cameras are described
 * in the level before it is entered, then activated by event, type or handle, and a check often
 * ends with the view back at the follow camera and the hero unlocked.
 */
#include "Camera/OrbexCamera.h"
#include "Camera/SplineCamera.h"
#include "Camera/WandDuelCamera.h"
#include "Camera/ZoomToEntityCamera.h"
#include "Camera/tests/CameraSceneTest.h"
#include "Game/Game.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/PortalData.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "tests/scene/Machine.h"

#include <cmath>
#include <xinput.h>

namespace
{
// Spline, Zoom and Duel exist only after AddCameras; the location brings the other three itself.
constexpr const char* StagedCameras[] = { "ShotCamera", "Spline",         "Zoom",
                                          "Duel",       "CutSceneCamera", "OrbexCamera" };

class StagedCameraScene : public CameraSceneTest
{
protected:
    // Beside the hero's way along z, from -20 to 20.
    LevelData::Node& AddTrack(const char* name, float x, float blendSeconds = 0)
    {
        // The camera's splines are entities of their own, called after it with Track and Targets
        // added. Tests use those names to share or remove them.
        return AddSplineCamera(m_yard.m_level, name, { { x, 3, -20 }, { x, 3, 0 }, { x, 3, 20 } },
                               { { 0, 1, -20 }, { 0, 1, 0 }, { 0, 1, 20 } }, blendSeconds);
    }

    static void SendToSpline(const char* name, const char* event, float value = 0, float secondValue = 0)
    {
        Send<SplineCamera>(name, event, value, secondValue);
    }

    // One of each type that the location does not have by itself.
    void AddCameras()
    {
        AddTrack("Spline", 5, 1).Set("Movement", "ANY");
        m_yard.Entity("Statue", "Locator", { 2, 0, 12 });
        AddZoomCamera(m_yard.m_level, "Zoom", "Statue");
        AddDuelCamera(m_yard.m_level, "Duel");
    }

    static void Activate(const char* name)
    {
        // The shot camera does not start without a target of the last cast, so the statue has to
        // be in the level for whichever camera is activated.
        Hero().m_castControl.m_lastCastTarget = EntityRef<void>::Find("Statue").GetHandle();
        const GDBHandle camera = EntityRef<void>::Find(name).GetHandle();
        CameraMgr::ActivateByHandle(&camera);
        Step(2);
        EXPECT_EQ(CameraMgr::GetActiveCameraId(), camera.m_id) << name;
    }

    // The wait gives a camera that trails the hero time to catch up, so the result is where it
    // comes to rest.
    static float GetEyeZWithHeroAt(float z)
    {
        PutAt({ 0, 0, z });
        Run(0.8f);
        return Eye().z;
    }

    static CameraType Type() { return CameraMgr::GetActiveCameraType(); }
    static bool RunUntilFollowing(float seconds)
    {
        return RunUntil([] { return Type() == CAMERA_FOLLOW; }, seconds);
    }
};
}

TEST_F(StagedCameraScene, TheHighestActivatedCameraHasTheView)
{
    AddTrack("Low", 5).Set("SplinePriority", 1);
    AddTrack("Equal", 7).Set("SplinePriority", 1);
    AddTrack("High", -5).Set("SplinePriority", 2);
    EnterYard();
    // No duel camera was put into this level, so there is nothing to activate.
    EXPECT_EQ(CameraMgr::ActivateByType(CAMERA_WAND_DUEL), nullptr);
    EXPECT_FALSE(CameraMgr::DeactivateByType(CAMERA_CUT_SCENE));
    const auto eyeAfter = [](const char* camera, const char* event)
    {
        SendToSpline(camera, event);
        Step();
        // The tracks lie at x 5, 7 and -5, so the rounded x tells which camera has the view.
        return std::lround(Eye().x);
    };
    EXPECT_EQ(eyeAfter("Low", "Activate"), 5);
    // A camera of the same priority does not displace the one that was there first.
    EXPECT_EQ(eyeAfter("Equal", "Activate"), 5);
    EXPECT_EQ(eyeAfter("High", "Activate"), -5);
    EXPECT_EQ(eyeAfter("Low", "Deactivate"), -5); // not current: ignored
    // Low comes back because its own Deactivate was ignored while High had the view; it still
    // counts as activated.
    EXPECT_EQ(eyeAfter("High", "Deactivate"), 5);

    // Activations are counted: after two of them the first deactivation leaves the cut scene and
    // the hero's lock in place, and the second ends both.
    CameraContext* const cutScene = CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
    EXPECT_TRUE(CameraMgr::DeactivateContext(cutScene));
    EXPECT_TRUE(CameraMgr::IsCinematic() && Hero().m_cinematicLock);
    EXPECT_TRUE(CameraMgr::DeactivateContext(cutScene));
    EXPECT_FALSE(CameraMgr::IsCinematic() || Hero().m_cinematicLock);
    EXPECT_EQ(Type(), CAMERA_SPLINE);

    Remove("Low");
    Remove("EqualTargets"); // under the camera that comes next
    EXPECT_FATAL(Send<SplineCamera>("High", "Roll"), "Unknown event Roll sent to High!\n");
    Remove("Equal");
    Step();
    EXPECT_EQ(Type(), CAMERA_FOLLOW);
    EXPECT_TRUE(CameraMgr::DeactivateByType(CAMERA_FOLLOW)); // the hero takes it again
    EXPECT_TRUE(CameraMgr::DeactivateByType(CAMERA_FOLLOW));
}

TEST_F(StagedCameraScene, EachMayBeRemovedWhileItHasTheView)
{
    AddCameras();
    EnterYard();
    for (const char* name : StagedCameras)
    {
        Activate(name);
        Remove(name);
        Step();
        EXPECT_EQ(Type(), CAMERA_FOLLOW) << name;
        // One step after the removal the view has to be fully back, so no blend may be under way.
        EXPECT_TRUE(IsAt(Eye(), Shoulder)) << name;
        EXPECT_FALSE(CameraMgr::IsCinematic() || Hero().m_cinematicLock) << name;
    }
}

TEST_F(StagedCameraScene, TheGameMayEndWhileAnyHasTheView)
{
    AddCameras();
    Provide(m_yard, 0);
    for (const char* name : StagedCameras)
    {
        Enter();
        Step();
        // These checks at the start of a round judge what the previous round's camera left behind
        // when the level ended under it.
        EXPECT_TRUE(IsAt(Eye(), Shoulder)) << name;
        EXPECT_FALSE(CameraMgr::IsCinematic()) << name;
        Activate(name);
        Leave();
    }
}

TEST_F(StagedCameraScene, NumbersThatANodeLacksAreZero)
{
    AddTrack("Model", 5);
    m_yard.Entity("Statue", "Locator", { 2, 0, 12 });
    m_yard.Entity("Follow", "FollowCamera");
    m_yard.Entity("Shot", "ShotCamera");
    // Borrows the splines made for Model, so that this node can go without any numbers of its own.
    m_yard.Entity("Spline", "SplineCamera")
        .Set("CameraSpline", "ModelTrack")
        .Set("TargetSpline", "ModelTargets");
    m_yard.Entity("Zoom", "ZoomToEntityCamera").Set("Target", "Statue");
    EnterYard();
    Remove("FollowCamera");
    // The zoom has no durations, focus height or stop distance, so its first update puts the eye
    // on the statue itself. Nothing is left to look at there, and it keeps its former gaze, which
    // the check on the length covers.
    for (const auto& [name, eye] : { std::pair<const char*, Vec3>{ "Follow", {} },
                                     { "Shot", {} },
                                     { "Spline", { 5, 3, 0 } },
                                     { "Zoom", { 2, 0, 12 } } })
    {
        Activate(name);
        EXPECT_TRUE(IsAt(Eye(), eye, 0.05f)) << name;
        EXPECT_NEAR(Gaze().Length(), 1, 0.001f) << name;
        EXPECT_EQ(CameraMgr::GetActiveCameraFov(), 0) << name;
    }
    TakePicture("no field of view");
}

TEST_F(StagedCameraScene, ACameraThatLacksWhatItNeedsEndsTheProgram)
{
    Location room;
    AddTerrain(room.m_pack, room.m_level, "Near", "tiles", { 20, 0.5f, 10 }, { 0, -0.5f, 0 }, "near");
    AddTerrain(room.m_pack, room.m_level, "Far", "tiles", { 20, 0.5f, 10 }, { 0, -0.5f, 10 }, "far");
    PortalData().AddOpening("near", "far", { 0, 2, 5 }, { 20, 4, 0 }).Write(room.m_pack, "rooms");
    const auto add = [&](const char* name, float x) -> LevelData::Node&
    {
        const std::vector<Vec3> track = { { x, 2, 0 }, { x, 2, 9 } };
        // Manual creation keeps these entities out of the level's start, so that each failure
        // happens inside its own check.
        return AddSplineCamera(room.m_level, name, track, track).Change("Creation", "Manual");
    };
    add("A", 0).Unset("CameraSpline");
    add("B", 0).Unset("TargetSpline");
    // The floors are 20 wide around x 0, so a track at 500 lies outside both cells.
    add("C", 500);
    add("D", 0).Change("TargetSpline", "Near");
    room.Entity("E", "ZoomToEntityCamera").Change("Creation", "Manual");
    Enter(room.Hero({}));

    EXPECT_FATAL(CreateEntity("A"), "SplineCamera::Init - no camera spline specified for A!\n");
    EXPECT_FATAL(CreateEntity("B"), "SplineCamera::Init - no target spline specified for B!\n");
    EXPECT_FATAL(CreateEntity("C"), "SplineCamera: C is not in a cell.\n");
    EXPECT_FATAL(CreateEntity("E"), "Zoom camera has no entity to zoom into (E)!\n");
    CreateEntity("D");
    // Near is a floor, not a spline. The name is present, so creation succeeds, and the mistake
    // shows when the camera is activated.
    EXPECT_FATAL(SendToSpline("D", "Activate"),
                 "SplineCamera::Prepare - D missing target spline Near (Is it Cubic?)\n");
}

TEST_F(StagedCameraScene, ALiveEditReachesTheCameraThatItNames)
{
    AddCameras();
    EnterYard();
    Edit("float ShotCamera FOV 20");
    Edit("float Spline FOV 40");
    // Two edits to cameras without the view must not change what is seen.
    EXPECT_NEAR(FovDegrees(), 75, 0.01f);
    Edit("float FollowCamera FOV 60");
    EXPECT_NEAR(FovDegrees(), 60, 0.01f);
    Edit("float FollowCamera Distance 6");
    Run(0.3f);
    EXPECT_NEAR(Eye().z, -6, 0.01f);

    Activate("ShotCamera");
    Run(0.4f);
    EXPECT_NEAR(FovDegrees(), 20, 0.01f);
    Activate("Spline");
    // Longer than the camera's blend of 1 s, so that the value read is its own.
    Run(1.1f);
    EXPECT_NEAR(FovDegrees(), 40, 0.01f);
    Edit("name Spline Movement FORWARD");
    Edit("float Spline FOV 30");
    EXPECT_NEAR(FovDegrees(), 30, 0.01f);
    // The edit to FORWARD holds from here on: the hero goes back to -10, and the camera stays at
    // 0.
    EXPECT_NEAR(GetEyeZWithHeroAt(-10), 0, 0.05f);
}

TEST_F(StagedCameraScene, ABlendEasesFromWhatIsSeenAndACutEndsIt)
{
    EnterYard();
    const Matrix44 start = View();
    Matrix44 shot;
    MatrixRotationY(&shot, 90 * DegreesToRadians);
    shot.SetTranslation(start.GetTranslation() + Vec3{ 0, 4, 0 });
    CameraMgr::SetCutSceneView(shot, 45 * DegreesToRadians);
    // The request comes before the switch, which is what takes it up; 0 seconds makes a cut.
    const auto switchTo = [](bool cutScene, float seconds)
    {
        CameraMgr::RequestBlend(seconds);
        if (cutScene)
            CameraMgr::ActivateByType(CAMERA_CUT_SCENE);
        else
            CameraMgr::DeactivateByType(CAMERA_CUT_SCENE);
        Step();
    };
    switchTo(true, 1);
    EXPECT_TRUE(IsAt(Eye(), start.GetTranslation()));
    EXPECT_TRUE(IsAt(Gaze(), start.GetRow(2)));
    Step(25);
    // Half of the blend has passed: 2 of the 4 up, 45 of the 90 degrees, and a field of view
    // halfway between 75 and 45.
    const Vec3 halfway = start.GetTranslation() + Vec3{ 0, 2, 0 };
    EXPECT_TRUE(IsAt(Eye(), halfway));
    EXPECT_TRUE(IsAt(Gaze(), { 0.707f, 0, 0.707f }));
    EXPECT_NEAR(FovDegrees(), 60, 0.1f);

    // Turning back midway has to start from the blended view, not from the cut scene's own, or the
    // picture would jump.
    switchTo(false, 1);
    EXPECT_TRUE(IsAt(Eye(), halfway));
    EXPECT_EQ(CameraMgr::GetReticule().m_state, RETICULE_HIDDEN);
    switchTo(true, 0);
    EXPECT_EQ(*CameraMgr::GetActiveCameraMatrix(), shot);
    CameraMgr::RequestBlend(1); // and no switch follows
    Step();
    // A request without a switch must not move the view.
    EXPECT_EQ(View(), shot);
}

TEST_F(StagedCameraScene, ASplineCameraKeepsToItsDirection)
{
    AddTrack("ANY", 5).Set("Movement", "ANY");
    AddTrack("FORWARD", 5).Set("Movement", "FORWARD");
    AddTrack("REVERSE", 5).Set("Movement", "REVERSE");
    EnterYard();
    // All start with the hero at z 5. When he goes to 10, REVERSE stays at 5; when he goes back to
    // -10, FORWARD stays at 10. ANY follows both ways.
    const struct
    {
        const char* m_pName;
        float m_afterAdvance;
        float m_afterRetreat;
    } cases[] = { { "ANY", 10, -10 }, { "FORWARD", 10, 10 }, { "REVERSE", 5, -10 } };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.m_pName);
        PutAt({ 0, 0, 5 });
        SendToSpline(c.m_pName, "Activate");
        Step();
        EXPECT_TRUE(IsAt(Eye(), { 5, 3, 5 }, 0.05f));
        EXPECT_TRUE(LooksAt({ 0, 1, 5 }));
        EXPECT_NEAR(GetEyeZWithHeroAt(10), c.m_afterAdvance, 0.05f);
        EXPECT_NEAR(GetEyeZWithHeroAt(-10), c.m_afterRetreat, 0.05f);
        SendToSpline(c.m_pName, "Deactivate");
    }
}

TEST_F(StagedCameraScene, ASplineCameraRollsWithItsTrackWhenTold)
{
    // The two cameras differ in ApplyTilt alone, which is set for the name that begins with R.
    for (const char* name : { "Level", "Rolling" })
        AddSplineCamera(m_yard.m_level, name, { { 0, 1, -25 }, { 0, 1, 15 } },
                        { { 0, 1, -20 }, { 0, 1, 20 } }, 0)
            .Set("ApplyTilt", *name == 'R')
            .Set("TiltDamping", 0.9f);
    // Both tracks get a tilt that rises from 0 at the first node to 60 at the last.
    for (LevelData::Node& node : m_yard.m_level.GetNodes())
        if (node.GetText("Name").ends_with("Track"))
            node.Set(NameKey::MakeIndexed("Tilt", 0), 0).Set(NameKey::MakeIndexed("Tilt", 1), 60);
    EnterYard();
    // The up row of a view without roll has no x; tilted sideways, its x is the sine of the roll.
    const auto getRoll = [] { return std::asin(View().GetRow(1).x) * RadiansToDegrees; };

    SendToSpline("Level", "Activate");
    Step();
    EXPECT_NEAR(getRoll(), 0, 0.01f);
    SendToSpline("Level", "Deactivate");
    SendToSpline("Rolling", "Activate");
    Step();
    // The hero is halfway along the targets, so the tilt is half of 60. It applies in full from
    // the first step, without damping.
    EXPECT_NEAR(getRoll(), 30, 0.5f);
    Hero().m_worldMatrix.SetTranslation({ 0, 0, 25 });
    Step();
    // The hero is past the end, so the goal is 60. Damping of 0.9 keeps nine tenths of the gap of
    // 30 per step, which leaves 33 after one.
    EXPECT_NEAR(getRoll(), 33, 0.5f);
    Run(1.5f);
    EXPECT_NEAR(getRoll(), 60, 0.5f);
}

TEST_F(StagedCameraScene, ASplineCameraRunsAheadShakesAndAims)
{
    m_yard.Wall({ -8, 0, 0 }, { 1, 10, 60 });
    AddTrack("Chase", 5)
        .Set("IsFCA", true)
        .Set("UseReticule", true)
        .Set("MaxAimAngleX", 20)
        .Set("MaxAimSpeedX", 2)
        .Set("AutoCentreTime", 0.5f)
        .Set("AutoCentreDamping", 0.8f);
    EnterYard();
    SendToSpline("Chase", "Activate");
    SendToSpline("Chase", "SetCameraSpeed", 4);
    Run(2);
    EXPECT_NEAR(Eye().z, 7.6f, 0.1f);
    // While it has a speed the camera leads the hero instead of standing level with him.
    EXPECT_GT(GetEyeZWithHeroAt(15), 15);
    Run(2);
    // The track ends at 20, and so does the lead.
    EXPECT_NEAR(Eye().z, 20, 0.01f);
    SendToSpline("Chase", "SetCameraSpeed", 0);
    EXPECT_NEAR(GetEyeZWithHeroAt(0), 0, 0.05f);
    EXPECT_EQ(CameraMgr::GetReticule().m_state, RETICULE_TORPEX);
    EXPECT_LT(CameraMgr::GetActiveCameraAimPoint()->x, -20) << "the hero is in the way, and is no aim";
    Hero().m_worldMatrix.SetTranslation({ 4, 0, 0 }); // below the line of sight
    Step(2);
    // From { 5, 3 } towards { 0, 1 } the line falls 2 for each 5 across. Starting at height 3 it
    // reaches the ground after 7.5, at x -2.5.
    EXPECT_TRUE(IsAt(*CameraMgr::GetActiveCameraAimPoint(), { -2.5f, 0, 0 }, 0.05f));

    const Vec3 ahead = Gaze();
    for (int frame = 0; frame < 30; ++frame, Step())
        MoveMouse(-100, 0);
    // 30 frames of mouse are more than enough to reach MaxAimAngleX, so the angle to the first
    // gaze is exactly those 20 degrees.
    EXPECT_NEAR(Gaze().Dot(ahead), std::cos(20 * DegreesToRadians), 0.001f);
    EXPECT_TRUE(SplineCamera::GetActive()->IsAimingLeft());
    // Without input the aim returns to the middle, after AutoCentreTime of 0.5 s and the damped
    // way back.
    Run(1.5f);
    EXPECT_TRUE(IsAt(Gaze(), ahead, 0.001f));

    // The second value is the shake's length in seconds, over by the time of the last check.
    SendToSpline("Chase", "SetCameraShake", 10, 0.5f);
    Step();
    EXPECT_TRUE(CameraMgr::IsShaking());
    EXPECT_FALSE(IsAt(Gaze(), ahead, 0.001f));
    Run(0.5f);
    EXPECT_TRUE(IsAt(Gaze(), ahead, 0.001f));

    Remove("ChaseTrack");
    // Without its track the camera stays where it was, at 0, although the hero has moved on to 10.
    EXPECT_NEAR(GetEyeZWithHeroAt(10), 0, 0.05f);
}

TEST_F(StagedCameraScene, AZoomFliesToItsTargetHoldsAndGivesTheHeroBack)
{
    m_yard.Entity("Statue", "Locator", { 10, Shoulder.y - 1, Shoulder.z });
    AddZoomCamera(m_yard.m_level, "Zoom", "Statue", 2);
    EnterYard();
    const Vec3 start = Eye();
    CameraMgr::ActivateByType(CAMERA_ZOOM_TO_ENTITY);
    Step();
    EXPECT_TRUE(IsAt(Gaze(), { 0, 0, 1 }));
    HoldFor('W', 0.98f);
    // The eye starts at x 0.5 and stops at 7, 3 short of the target. One second in it is halfway,
    // at 3.75.
    EXPECT_TRUE(IsAt(Eye(), { (start.x + 7) / 2, Shoulder.y, Shoulder.z }, 0.05f));
    // W was held for that whole second, so an unmoved hero shows that the lock works.
    EXPECT_TRUE(IsAt(Where(), {}));
    Run(2.8f);
    EXPECT_TRUE(IsAt(Eye(), { 7, Shoulder.y, Shoulder.z }));
    EXPECT_TRUE(LooksAt({ 10, Shoulder.y, Shoulder.z }));
    EXPECT_TRUE(RunUntilFollowing(0.4f));
    EXPECT_FALSE(Hero().m_cinematicLock);
    // The follow camera has the view again, but the picture is still near the zoom's end and has
    // yet to blend back.
    EXPECT_GT(Eye().x, 6);
    Run(1.1f);
    EXPECT_TRUE(IsAt(Eye(), start));
    EXPECT_EQ(Find<SplineCamera>("Zoom"), nullptr); // of the same kind, but not for its events
}

TEST_F(StagedCameraScene, NoZoomLeavesTheHeroLocked)
{
    m_yard.Entity("Statue", "Locator", { 10, 0, 10 });
    AddZoomCamera(m_yard.m_level, "Lost", "Nothing");
    AddZoomCamera(m_yard.m_level, "Removed", "Statue");
    m_yard.Entity("Instant", "ZoomToEntityCamera").Set("Target", "Statue").Set("FOV", 50);
    AddZoomCamera(m_yard.m_level, "Orphaned", "Statue");
    EnterYard();
    const Vec3 start = Eye();
    const auto zoom = [](const char* name)
    { CameraMgr::ActivateByHandle(&Find<ZoomToEntityCamera>(name)->m_handle); };
    const auto expectFree = [](const char* name)
    {
        EXPECT_TRUE(RunUntilFollowing(3)) << name;
        EXPECT_FALSE(Hero().m_cinematicLock || CameraMgr::IsCinematic()) << name;
    };

    // The target does not exist, so Prepare returns before locking and the view goes back at once.
    zoom("Lost");
    expectFree("Lost");
    EXPECT_TRUE(IsAt(Eye(), start));
    zoom("Removed");
    Run(0.5f);
    Remove("Removed");
    expectFree("Removed");
    Game::DebugPause(true);
    Step(2);
    // While paused, a zoom without durations still arrives in one update, but its hold cannot end
    // because the clock stands still. The camera waits on the statue until the pause is over.
    zoom("Instant");
    Step(3);
    EXPECT_TRUE(IsAt(Eye(), { 10, 0, 10 }));
    Game::DebugPause(false);
    expectFree("Instant");
    zoom("Orphaned");
    Run(0.5f);
    // The target vanishes in flight. The zoom keeps counting its time without it and still has to
    // end by itself.
    Remove("Statue");
    expectFree("Orphaned");
}

TEST_F(StagedCameraScene, AShotCameraWatchesItsTargetAndEndsItself)
{
    m_yard.Wall({ 30, 0, Shoulder.z - 0.3f }, { 10, 6, 0.2f });
    EnterYard();
    const auto shootAt = [](const GDBHandle& target)
    {
        Hero().m_castControl.m_lastCastTarget = target;
        CameraMgr::ActivateByType(CAMERA_SHOT);
    };
    // An empty target leaves the view where it was instead of starting a shot.
    shootAt({});
    EXPECT_EQ(Type(), CAMERA_FOLLOW);

    Fighter& distant = Fighter::Spawn({ 2, 0, 12 });
    const Vec3 start = Eye();
    shootAt(distant.m_handle);
    Step();
    EXPECT_TRUE(IsAt(Eye(), start));
    EXPECT_GT(Gaze().z, 0.999f);
    Run(0.5f);
    EXPECT_EQ(Type(), CAMERA_SHOT);
    // The start is almost 16 from the target at this height; the camera closes in until 8 are
    // left.
    EXPECT_NEAR(Distance(Eye(), { 2, Shoulder.y, 12 }), 8, 0.01f);
    EXPECT_TRUE(LooksAt({ 2, Shoulder.y, 12 }));
    EXPECT_NEAR(FovDegrees(), 55, 0.01f);
    EXPECT_TRUE(RunUntilFollowing(0.3f));

    shootAt(distant.m_handle);
    Step();
    distant.Remove();
    // Losing the target ends the shot far sooner than the half second and more that the first one
    // lasted.
    EXPECT_TRUE(RunUntilFollowing(0.05f));

    PutAt({ 30, 0, 0 }); // pulling back would take it through the wall
    Run(0.5f);
    // He is closer than 8 to the camera, so keeping that distance means moving back.
    shootAt(Hero().m_handle);
    EXPECT_TRUE(RunUntilFollowing(0.15f));
}

TEST_F(StagedCameraScene, TheDuelCameraFollowsItsSplineAndKeepsTheHealthBars)
{
    AddDuelCamera(m_yard.m_level, "Duel");
    LevelData::Node& arc = m_yard.Entity("Arc", "CubicBezier");
    for (int i = 0; i < 2; ++i)
    {
        // With the control points on their nodes the arc is a straight line from x 0 to x 4, and
        // the tilt rises from 0 to 90 along it.
        for (const char* key : { "Position", "InControl", "OutControl" })
            arc.Set(NameKey::MakeIndexed(key, i), Vec3{ 4.0f * i, 2, -6 });
        arc.Set(NameKey::MakeIndexed("Tilt", i), 90 * i);
    }
    EnterYard();
    WandDuelCamera& duel = *Find<WandDuelCamera>("Duel");
    duel.m_position = { 1, 2, 3 };
    CameraMgr::ActivateByType(CAMERA_WAND_DUEL);
    Step();
    // Without a spline the camera stands at m_position.
    EXPECT_TRUE(IsAt(Eye(), { 1, 2, 3 }));
    duel.m_spline = EntityRef<BezierSpline>::Find("Arc");
    // The distance is a share of the spline, not a length: the line is 4 long, and 1 is already
    // its end.
    duel.m_splineDistance = 1;
    duel.m_lookAt = { 4, 2, 0 };
    Step();
    EXPECT_TRUE(IsAt(Eye(), { 4, 2, -6 }));
    // The last node's tilt of 90 degrees lays the up direction on its side.
    EXPECT_TRUE(IsAt(View().GetRow(1), { -1, 0, 0 }));

    HealthBar& bar = CameraMgr::GetHealthBar(HEALTH_BAR_BOSS);
    ASSERT_NE(bar.m_pScreen, nullptr);
    bar.m_visible = true;
    EXPECT_FATAL(bar.Update(), "We have a starting health of zero for a health bar, divide by zero!");
    // The screen's scale runs from 0 to 3. 300 of 200 is capped at 3, -5 is held at 0, and 100 of
    // 200 is half, 1.5.
    for (const auto& [value, onScreen] : { std::pair(300.0f, 3.0f), { -5, 0 }, { 100, 1.5f } })
    {
        CameraMgr::SetHealthBar(HEALTH_BAR_BOSS, value, 200);
        EXPECT_EQ(bar.m_flash, 1);
        Run(0.25f);
        float health = -1;
        CeFrontEndMgr::GetScreenFloat(bar.m_pScreen, "Health", &health);
        EXPECT_EQ(health, onScreen);
        CameraMgr::SetHealthBar(HEALTH_BAR_BOSS, value, 200);
        // Setting the same value again is no change, so the bar does not flash.
        EXPECT_EQ(bar.m_flash, 0);
    }
    // Kept in a local so that the screen can still be asked about after the level has been left.
    CeScreen* const screen = bar.m_pScreen;
    EXPECT_TRUE(CeFrontEndMgr::IsScreenActive(screen));
    Remove("Duel");
    TakePicture("health bar");
    Leave();
    EXPECT_FALSE(CeFrontEndMgr::IsScreenActive(screen));
}

TEST_F(StagedCameraScene, TheFreeCameraFliesAndCirclesWhatItLooksAt)
{
    m_yard.Entity("Near", "Locator", { 0, 1, 12 });
    m_yard.Entity("Far", "Locator", { 0, 1, 20 });
    EnterYard();
    // Keeps the hero where he is, since the pad now steers the camera.
    Hero().m_held = true;
    Machine::ConnectPad(true);
    CameraMgr::ActivateByType(CAMERA_ORBEX);
    Step();
    EXPECT_TRUE(IsAt(Eye(), { 0, 1, -3 }));
    EXPECT_NEAR(FovDegrees(), 75, 0.01f);
    Machine::SetPadStick(true, 0, 1);
    Run(1);
    Machine::SetPadStick(true, 0, 0);
    Step(2);
    EXPECT_TRUE(IsAt(Eye(), { 0, 1, 2 }, 0.15f));

    // Filled by position, so the order of the switches matters here. They are global and have to
    // be cleared again after the picture.
    g_cameraSwitches = { true, true, true, true, true, true, true, true, false };
    TakePicture("free camera");
    g_cameraSwitches = {};
    Machine::SetPadButtons(XINPUT_GAMEPAD_RIGHT_THUMB, true);
    Machine::SetPadStick(false, 1, 0);
    Run(0.6f);
    EXPECT_GT(Gaze().x, 0.8f);
    EXPECT_TRUE(LooksAt({ 0, 1, 12 }));
    // The eye had come to about z 2, 10 short of the nearer entity, and keeps that distance while
    // circling.
    EXPECT_NEAR(Distance(Eye(), { 0, 1, 12 }), 10, 0.15f);

    Remove("Near");
    const Vec3 left = Eye();
    Run(0.2f);
    // Thumb and stick are still pressed, but with its centre gone the camera stops rather than
    // circling the farther entity.
    EXPECT_TRUE(IsAt(Eye(), left));
}
