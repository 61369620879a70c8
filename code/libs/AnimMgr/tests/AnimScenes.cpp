/*
 * Plays whole scenes in the running game and checks what the animation code makes of them: root
 * motion, streamed blocks, cloth, faces, the debug overlay and feet on uneven ground. A test
 * usually fills a Location, enters it, and then creates Figures, which find their data there by
 * name. While Run, RunUntil or Step lets frames pass, a figure's m_afterAnimation or a measuring
 * lambda moves it or collects extremes, and the expectations look at these, at a log or at
 * pictures. The overlay's switches and the render settings are global, so a test that turns on the
 * overlay also puts its switches back.
 */
#include "AnimMgr/AnimCommonInfo.h"
#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "AnimMgr/src/AnimOverlay.h"
#include "AnimMgr/tests/Figure.h"
#include "Game/Game.h"
#include "Game/GameLoad.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Physics/CollisionTypes.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Content/PersonPose.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "tests/scene/SceneTest.h"
#include "tests/support/HostMessage.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstring>
#include <deque>
#include <future>

namespace
{
class AnimScene : public SceneTest
{
protected:
    // With "Walker", whose tree of that name leads from standing by a gesture into walking, or running.
    static void AddWalker(Location& location)
    {
        AddPerson(location.m_pack, "Walker");
        AnimInfoData info("Walker", "Walker");
        MoveTreeData tree(info);
        tree.Loop("Idle", "person/idle");
        tree.Once("Wave", "person/wave");
        tree.Loop("Walk", "person/walk")
            .Marker("FootDown", Person::LeftFootDown, "Left")
            .Marker("FootDown", Person::RightFootDown, "Right");
        tree.Loop("Run", "person/run");
        // Neither link has a rule, so he stays in Idle until Walk is requested. The request then
        // has to pass through both: into Wave, and on from its end, phase 1. The three event names
        // let a test read off how far he has come.
        tree.Link("Idle", "Wave", { .m_eventOnEnter = "Greets" });
        tree.Link("Wave", "Walk", { .m_from = 1, .m_eventOnEnter = "SetsOff", .m_eventOnExit = "Walks" });
        tree.Write(location.m_pack, "Walker");
        info.Write(location.m_pack);
    }
};
}

TEST_F(AnimScene, AWalkerComesAsFarAsHisStepsTakeHim)
{
    Location yard;
    yard.Floor(20, 20);
    AddWalker(yard);
    Enter(yard);
    // Frames five times as long bring the clock to twenty minutes in a fifth of the updates. The
    // usual length returns before the figures are made, since their steps are to be measured with
    // it.
    SetFrameTime(100);
    Run(20 * 60);
    SetFrameTime(20);

    Figure walker("Walker"), latecomer("Walker");
    for (Figure* const figure : { &walker, &latecomer })
    {
        (*figure)->BindMoveTree("Walker", nullptr);
        // The root motion of a frame is known once its animation is updated, so it is applied
        // there. Nothing else moves the figure; without this he would walk on the spot.
        figure->m_afterAnimation = [figure] { figure->FollowRootMotion(); };
    }
    // The callbacks are plain function pointers and can capture nothing, so the log has to be
    // static. Events without a value write their own name, which comes in as the user pointer;
    // FootDown writes its value, "Left" or "Right".
    static std::string s_log;
    for (const char* event : { "Greets", "SetsOff", "Walks", "FootDown" })
        walker->m_pCommonInfo->AddEventCallback(
            event,
            [](void* name, const char* value, const char*)
            { s_log = s_log + (value ? value : static_cast<char*>(name)) + " "; },
            const_cast<char*>(event));
    // He is put into Walk with the clock already far on. If the phase or the root motion counted
    // from time zero, this first step would carry him off, so his place must still be exactly the
    // origin.
    latecomer->ForceState(0, "Walk");
    Step();
    EXPECT_EQ(latecomer.m_world.GetTranslation(), Vec3()) << "he has not walked for twenty minutes";

    EXPECT_TRUE(walker->RequestState(0, "Walk", 200, 0));
    EXPECT_TRUE(RunUntil([] { return s_log.ends_with("Right "); }));
    EXPECT_EQ(s_log, "Greets SetsOff Walks Left Right ");
    // Measured from here, after "Walks" has reported the end of the fade, so that ten seconds of
    // pure walking remain. He faces along z, and may be off by less than a centimetre over the
    // whole way.
    const Vec3 start = walker.m_world.GetTranslation();
    Run(10);
    EXPECT_LT(Distance(walker.m_world.GetTranslation(), start + Vec3{ 0, 0, 10 * Person::WalkSpeed }), 0.01f);
}

TEST_F(AnimScene, StreamedPosesEqualResidentOnesOnceTheyAreThere)
{
    constexpr int PairCount = 6;
    constexpr int FramesPerBlock = 30;
    Location yard;
    PackWriter stream;
    // The dance is written once whole and six times with its blocks in the stream. The copies have
    // names of their own, so that each is streamed separately and together they press on the
    // budget.
    GetPersonSkeleton().Write(yard.m_pack, "Dancer");
    AnimData dance = MakeAnim({ { 0, PersonPose() }, { 38, PersonPose().Chest(80).RightArm(170, 0, 90) } });
    dance.m_format = ANIMKEY_FLOAT32X4; // half a megabyte
    dance.Write(yard.m_pack, "resident");
    for (int i = 0; i < PairCount; ++i)
        dance.Write(yard.m_pack, std::to_string(i), { &stream, FramesPerBlock });
    Location elsewhere;
    Provide(yard, 0);
    Provide(elsewhere, 1);
    // The stream has to lie in the data folder, under the name of the story location that the yard
    // stands in for, before the game is entered.
    ASSERT_TRUE(stream.Save(GetDataFolder() + StoryLocations[0].m_pName + "_anim.bin"));
    Enter();
    {
        // The entity callbacks keep the address of their Figure, which can't be copied either. A
        // deque leaves its elements in place as it grows, where a vector would have to move them.
        // The scope ends before the next location is loaded, so that the figures are gone by then.
        std::deque<Figure> streamed, resident;
        std::uint32_t mostBytes = 0;
        int heldCount = 0;
        for (int i = 0; i < PairCount; ++i)
        {
            Figure& copy = resident.emplace_back("Dancer");
            Figure& dancer = streamed.emplace_back("Dancer");
            copy->BindAnimCtrl("resident", copy.GetSkeleton(), true);
            dancer->BindAnimCtrl(std::to_string(i).c_str(), dancer.GetSkeleton(), true);
            dancer.m_afterAnimation = [&, &copy = copy, &dancer = dancer]
            {
                const AnimCtrl& ctrl = *dancer->m_pAnimCtrl;
                // A pose lies between two frames, and these may be in different blocks: frame 29
                // is in block 29 / 30 = 0, but its next frame 30 is in block 1. The poses are
                // compared when both blocks are there. A missing first block counts as a held
                // pose; with just the second missing, nothing is compared.
                const int block = ctrl.m_frame / FramesPerBlock;
                if (ctrl.m_pAnim->m_pBlocks[block].m_state != ANIM_BLOCK_READY)
                    ++heldCount;
                else if (ctrl.m_pAnim->m_pBlocks[ctrl.m_nextFrame / FramesPerBlock].m_state ==
                         ANIM_BLOCK_READY)
                {
                    EXPECT_EQ(dancer.GetJoint("RightHand"), copy.GetJoint("RightHand"));
                }
                mostBytes = std::max(mostBytes, StreamAnimMgr::GetAnimBytes());
            };
        }
        Run(40);
        EXPECT_EQ(heldCount, 0) << "the next block was not read in time";
        // An earlier start puts the playback eight seconds ahead. The assignment works from right
        // to left: the resident's start is reduced first and the result given to the streamed one,
        // so that the pair stays in step.
        for (int i = 0; i < PairCount; ++i) // to where the blocks have gone again
            streamed[i]->m_animStartTime = resident[i]->m_animStartTime -= 8000;
        Run(1);
        // Six held poses in all, which is one for each pair: the blocks have to be back by the
        // frame after the jump.
        EXPECT_EQ(heldCount, PairCount);
        // The budget should be nearly used up, or the test would put no pressure on it, and yet
        // never be exceeded.
        EXPECT_GT(mostBytes, 0.95f * StreamAnimMgr::AnimBudget);
        EXPECT_LE(mostBytes, StreamAnimMgr::AnimBudget);
    }
    Game::LoadLocationAndMission({ .m_pLocation = StoryLocations[1].m_pName,
                                   .m_pMission = StoryLocations[1].m_pMission,
                                   .m_byFileName = true });
    Step(10);
    EXPECT_FALSE(Game::IsFinished());
    // The second location has no stream, so nothing may remain of the memory that the first one
    // used.
    EXPECT_EQ(StreamAnimMgr::GetAnimBytes(), 0u);
}

TEST_F(AnimScene, TheSampleLocationsStreamTheLongAnimationsOfTheirPeople)
{
    Enter();
    // There and back again, so that both locations are streamed from and also left.
    for (const StoryLocation& next : { StoryLocations[1], StoryLocations[0] })
    {
        Run(2);
        // Looked up anew in each round, because the location has changed in between and with it
        // the hero's data.
        const AnimObj& hero = *PlayerMgr::GetFirstPlayer()->m_pAnimObj;
        const AnimResource& idle = *hero.GetMoveTreeCtrl(0)->GetTree()->m_pStates[0].m_pAnimData->m_pAnim;
        // The last block arriving shows that the idle animation is read through to its end.
        EXPECT_TRUE(
            RunUntil([&] { return idle.m_pBlocks[idle.m_blockCount - 1].m_state == ANIM_BLOCK_READY; }));
        EXPECT_GT(StreamAnimMgr::GetAnimBytes(), 0u);
        MissionMgr::RequestMission(next.m_pName, next.m_pMission, true); // while he plays them
        EXPECT_TRUE(RunUntil([&] { return strcmp(LevelMgr::GetLocationName(), next.m_pName) == 0; }));
    }
    EXPECT_FALSE(WasLogged("is damaged"));
}

TEST_F(AnimScene, ACapeFollowsAJumpAndAFaceSpeaksWhileTheBodyMoves)
{
    Location yard;
    yard.Floor(60, 60);
    AddWalker(yard);
    Enter(yard);
    // In model space his measures do not depend on his place. He starts 20 m off so that the later
    // move to the origin is a jump the cape could never follow by itself.
    Figure speaker("Walker", { -20, 0, 0 }, 180);
    speaker->BindAnimCtrl("person/wave", speaker.GetSkeleton(), true);
    speaker.Dress();
    speaker->PlayFacsAnim("person/blink", true, 1);
    Step();
    speaker->PlayFacsAnim("person/talk", false, 0);

    float longestCape = 0, lowestHand = 9, highestHand = 0, widestMouth = 0;
    // It returns false so that RunUntil never ends early: it serves to call this after each frame
    // until the time is over.
    const auto measure = [&]
    {
        const auto get = [&](const char* bone) { return speaker.GetDrawnJoint(bone); };
        longestCape = std::max(longestCape, Distance(get("Cape1_0"), get("Cape1_4")));
        lowestHand = std::min(lowestHand, get("LeftHand").y);
        highestHand = std::max(highestHand, get("LeftHand").y);
        widestMouth = std::max(widestMouth, Distance(get("LeftLip"), get("RightLip")));
        return false;
    };
    RunUntil(measure, 1);
    speaker.m_world.SetTranslation({});
    speaker.Present();
    // The cloth is settled after the new matrix has been handed over, or it would settle at the
    // old place. As longestCape is a maximum over both runs, a single frame with the cape
    // stretched towards the old place would fail the test.
    speaker->SettleCloth();
    RunUntil(measure, 1.4f);
    EXPECT_NEAR(longestCape, 1.05f, 0.1f);
    EXPECT_GT(highestHand - lowestHand, 0.5f);
    EXPECT_GT(widestMouth, 0.055f);
}

TEST_F(AnimScene, TheHerosCapeStaysBelowHisHeadInSlowFrames)
{
    Location yard;
    Enter(yard.Floor(100, 100).Hero({}));
    SetFrameTime(100);
    const AnimObj& hero = *PlayerMgr::GetFirstPlayer()->m_pAnimObj;
    // Starts below the lower limit of -0.7 that is expected at the end, so the test also fails if
    // nothing was measured.
    float highest = -1;
    const auto measure = [&]
    {
        // The last bones of the three strands, relative to the neck, so that his own jumps do not
        // count.
        for (const char* hem : { "Cape0_4", "Cape1_4", "Cape2_4" })
            highest = std::max(highest, GetDrawnJoint(hero, hem).y - GetDrawnJoint(hero, "Neck").y);
        return false;
    };
    // The jump key stays down through all four directions, so he keeps being thrown about while he
    // turns.
    Hold(VK_SPACE);
    for (const char key : { 'W', 'S', 'A', 'D' })
    {
        Hold(key);
        RunUntil(measure, 2);
        Release(key);
    }
    EXPECT_LT(highest, 0.1f);
    EXPECT_GT(highest, -0.7f) << "it does fly";
}

TEST_F(AnimScene, WrinklesFlappingClothAndTheOverlayShow)
{
    Location yard;
    AddWalker(yard);
    // One frame that moves no face bone and sets the four wrinkle weights to 1, so that a changed
    // picture can only come from the wrinkles.
    FacsAnimData{ { { {}, { 1, 1, 1, 1 } } } }.Write(yard.m_pack, "only wrinkles");
    Enter(yard);
    Figure model("Walker", {}, 180);
    // Without an animation the body keeps its rest pose, and the pictures differ by nothing but
    // what is switched between them.
    model->BindAnimCtrl(nullptr, model.GetSkeleton(), false);
    model.Dress();
    LookAt({ 0, 1.5f, -1.5f }, { 0, 1.45f, 0 });
    RenderSettings& settings = RenderMgr::GetSettings();
    settings.m_hdr.m_enabled = false; // it would take its time to adapt
    settings.m_clothFlap = 0;
    Run(1);
    TakePicture("anim at rest"); // the cape comes to rest while no time passes
    const ScreenPicture smooth = TakePicture("anim at rest");
    model->PlayFacsAnim("only wrinkles", false, 0);
    const ScreenPicture wrinkled = TakePicture("anim wrinkles");
    EXPECT_GT(wrinkled.GetDifference(smooth), 0.001f);

    LookAt({ 0.8f, 1, 2.5f }, { 0, 0.8f, 0 });
    const ScreenPicture still = TakePicture("anim cape");
    // Two pictures in a row must be equal to the last pixel. This shows that the cape is quiet, so
    // that the difference after turning up m_clothFlap is due to the flapping.
    EXPECT_EQ(TakePicture("anim cape").GetDifference(still), 0);
    settings.m_clothFlap = 1;
    const ScreenPicture flapping = TakePicture("anim flapping");
    EXPECT_GT(flapping.GetDifference(still), 0.001f);

    LookAt({ 1.5f, 1.2f, -4.5f }, { 0, 0.95f, 0 });
    AnimMgr::SetDescribedObject(model.m_pObject);
    // The switches are set through messages, as a host would do it, which tests that way too.
    const HostMessage on = { { "Value", "true" } };
    EXPECT_TRUE(on.SendTo(&AnimOverlay::g_switches.m_skeletons) &&
                on.SendTo(&AnimOverlay::g_switches.m_cloth));
    const ScreenPicture overlay = TakePicture("anim overlay");
    // Counts pixels whose red and blue both exceed green by more than 100: (255, 0, 255) counts,
    // (200, 150, 255) does not, as 200 is below 250. The lines are thin, so a share of one in two
    // thousand is enough.
    EXPECT_GT(overlay.GetShare([](int red, int green, int blue)
                               { return red > green + 100 && blue > green + 100; }),
              0.0005f);
    AnimOverlay::g_switches = {};
}

TEST_F(AnimScene, SomebodyWhoWasNeverAnimatedIsDrawnAsHeWasModelled)
{
    Location yard;
    AddWalker(yard);
    Enter(yard);
    LookAt({ 0, 1, -3 }, { 0, 1, 0 });
    const ScreenPicture empty = TakePicture("anim nobody");
    Figure statue("Walker", {}, 180);
    statue->BindMoveTree("Walker", nullptr);
    // Switched off before any frame has passed, so no update ever gives him a pose.
    statue->m_enabled = 0;
    statue.Dress();
    EXPECT_GT(TakePicture("anim never animated").GetDifference(empty, 40), 0.02f);
}

TEST_F(AnimScene, NoObjectGoesWhileTheOverlayLooksAtIt)
{
    Location yard;
    Enter(yard.Floor(4, 4));
    // Static because the callback captures nothing. It also keeps the future beyond the callback:
    // the destructor of one from std::async waits for its thread, which could not end while the
    // overlay is still drawing.
    static std::future<void> s_removal;
    const auto showNothing = [](const void*) -> const AnimObj*
    {
        if (!s_removal.valid())
            s_removal = std::async(std::launch::async, AnimMgr::FreeReleased);
        // The other thread wants to free the released object and has to wait as long as DebugDraw
        // is inside this callback. A timeout is therefore the success here.
        EXPECT_EQ(s_removal.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
        return nullptr;
    };
    // Released at once, so that there is something waiting to be freed.
    AnimMgr::CreateAnimObj("Leaver")->Release();
    AnimOverlay::g_switches.m_skeletons = true;
    AnimMgr::DebugDraw(MatrixIdentity, MatrixIdentity, showNothing);
    AnimOverlay::g_switches = {};
    ASSERT_TRUE(s_removal.valid());
    // With DebugDraw over, the removal can finish. The call waits for it and leaves the future
    // invalid, so that a repeated run starts a new one.
    s_removal.get();
}

TEST_F(AnimScene, FeetStayOnASlopeAndNobodyFloatsOverAHole)
{
    // The ground's height at a point is its dot product with this, so 0.15 x + 0.3 z. The y of the
    // point does not count.
    constexpr Vec3 Rise = { 0.15f, 0, 0.3f }; // for each metre
    Location hill;
    MeshSetData slope;
    const int tiles = slope.AddMaterial(MakeMaterial("tiles"));
    // From the corner at x -5, z 15 with the height -0.75 + 4.5 = 3.75, the edges run to x 5 and z
    // -5. They rise and fall with Rise, so the whole quad lies on that plane, which passes through
    // the origin.
    slope.AddMesh().AddQuad({ -5, Rise.Dot({ -5, 0, 15 }), 15 }, { 10, 10 * Rise.x, 0 },
                            { 0, -20 * Rise.z, -20 }, tiles);
    slope.Write(hill.m_pack, "Slope");
    CollisionMeshData().AddMeshSet(slope, { "COL_Stone" }).Write(hill.m_pack, "Slope");
    hill.Entity("Slope", "Terrain").SetText("RenderMesh", "Slope").SetText("CollisionMesh", "Slope");
    AddWalker(hill);
    Enter(hill);

    Figure walker("Walker");
    walker->BindMoveTree("Walker", nullptr);
    walker.Dress();
    const auto bone = [&](const char* name) { return walker->GetBoneIndex(name); };
    LegIK legs;
    legs.Init(walker.m_pObject, bone("LeftUpLeg"), bone("LeftLeg"), bone("LeftFoot"), bone("LeftToeBase"),
              bone("RightUpLeg"), bone("RightLeg"), bone("RightFoot"), bone("RightToeBase"));
    float worstAnkle = 0, worstToe = 0;
    // The order matters: first he moves, then the heights of the animated joints above the root
    // are noted, and only then the legs are bent to the ground. This may change m_world as well,
    // so it is presented again before the joints are read a second time.
    walker.m_afterAnimation = [&]
    {
        walker.FollowRootMotion();
        const float root = walker.m_world.GetTranslation().y;
        const float ankle = walker.GetJoint("LeftFoot").y - root;
        const float toe = walker.GetJoint("LeftToeBase").y - root;
        legs.Update(CELL_OUTSIDE, &walker.m_world);
        walker.Present();
        const auto getHeight = [&](const char* name)
        { return walker.GetJoint(name).y - Rise.Dot(walker.GetJoint(name)); };
        if (ankle < 0.09f) // it stands
        {
            // A standing foot should be as far above the slope as the animation had it above the
            // root. An ankle animated at 0.08 may thus end up between 0.06 and 0.10 above the
            // slope.
            worstAnkle = std::max(worstAnkle, std::fabs(getHeight("LeftFoot") - ankle));
            worstToe = std::max(worstToe, std::fabs(getHeight("LeftToeBase") - toe));
        }
    };
    for (const char* state : { "Idle", "Walk" })
    {
        walker->ForceState(0, state);
        Run(0.5f);
        // The first half second, in which the legs adapt to the new state, is left out of the
        // maxima.
        worstAnkle = worstToe = 0;
        Run(2.6f);
        EXPECT_LT(worstAnkle, 0.02f) << state;
        EXPECT_LT(worstToe, 0.03f) << state;
    }
    LookAt(walker.m_world.TransformPoint({ 5, 1.6f, 0.5f }), walker.m_world.TransformPoint({ 0, 0.85f, 0 }));
    TakePicture("anim slope");

    walker->ForceState(0, "Run");
    Run(0.9f);
    LookAt(walker.m_world.TransformPoint({ 5, 1.6f, -2 }), walker.m_world.TransformPoint({ 0, 0.85f, 0 }));
    TakePicture("anim running");

    Matrix44 creature = MatrixIdentity; // without legs, only the root follows the ground
    NpcLegIK ground;
    creature.SetTranslation({ 2, 0, 1 });
    LegIK::UpdateNpc(&creature, &ground, CELL_OUTSIDE);
    // The height expected is 0.15 * 2 + 0.3 * 1 = 0.6, and below, for the legless one, -0.3 - 0.9
    // = -1.2. Both start from 0, so one has to be raised and the other lowered.
    EXPECT_NEAR(creature.GetTranslation().y, Rise.Dot({ 2, 0, 1 }), 0.01f);
    LegIK legless;
    legless.Init(walker.m_pObject, -1, -1, -1, -1, -1, -1, -1, -1);
    creature.SetTranslation({ -2, 0, -3 });
    legless.Update(CELL_OUTSIDE, &creature);
    EXPECT_NEAR(creature.GetTranslation().y, Rise.Dot({ -2, 0, -3 }), 0.01f);

    // The slope ends at x = 5, so there is no ground under him here. He runs on along z and has to
    // keep his height of 3.
    walker.m_world.SetTranslation({ 20, 3, 0 });
    Run(2);
    EXPECT_NEAR(walker.m_world.GetTranslation().y, 3, 0.001f);
}
