/*
 * Plays clips, trees, layers, overrides and faces on objects and compares the joints with
 * positions worked out by hand. A test writes its resources to m_pack, calls Load, creates and
 * binds an object, and reads its joints after a Step, which advances time by that many
 * milliseconds. Writing must come before Load, and a parameter or override must be set before the
 * Step it is meant for. Other tests cover failed binding, delayed release and the skin matrices,
 * which are built after the update.
 */
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "AnimMgr/MoveTreeCtrl.h"
#include "AnimMgr/tests/AnimTest.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "tests/support/GuardedMemory.h"

namespace
{
class AnimObjects : public AnimTest
{
protected:
    // Without an animation the object is bound all the same and stands in its rest pose, with the
    // body at x = 0.
    static AnimObj* Play(const char* anim, bool loop = false)
    {
        AnimObj* const object = AnimMgr::CreateAnimObj("figure");
        object->BindAnimCtrl(anim, GetRig(), loop);
        return object;
    }

    // Pose 0 moves the jaw by 1 along y, pose 1 along z.
    void AddFace()
    {
        // These become bones 3 and 4, so this must run before Load. At rest the jaw lies on the
        // body, so its offset from the body is the face's doing alone.
        m_rig.Add("FACS_JOINTS_PARENT", "Body", { 0, 1, 0 }).Add("Jaw", "FACS_JOINTS_PARENT", { 0, 1, 0 });
        AnimData poses = { .m_frames = { 2, m_rig.GetRestPose() } };
        poses.m_frames[0][Jaw].m_translation.y = poses.m_frames[1][Jaw].m_translation.z = 1;
        poses.m_frames[0][BODY].m_translation.y = 9; // no bone of the face
        poses.Write(m_pack, "poses");
    }
    static constexpr int Jaw = 4;
};
}

TEST_F(AnimObjects, ASingleAnimationRunsFromItsFirstUpdate)
{
    AnimData slide = MakeSlide(0, 30, 31);
    slide.m_cyclic = true;
    slide.Write(m_pack, "slide");
    Load();
    AnimObj* const once = Play("slide");
    AnimObj* const looping = Play("slide", true);
    EXPECT_EQ(GetJoint(once, 99), Vec3()) << "there is no pose yet";
    // The first update only starts the clips; its 1000 ms do not count.
    Step(1000);
    Step(900);
    EXPECT_NEAR(GetJoint(once, BODY).x, 27, 1e-3f);
    EXPECT_FALSE(once->m_animFinished);
    // 1100 ms are 33 frames at 30 a second. Played once, the clip stays on its last frame, x = 30.
    // A round of the loop takes 31 frames, since a cyclic clip also goes from its last frame to
    // its first, so it stands at frame 33 - 31 = 2.
    Step(200);
    EXPECT_NEAR(GetJoint(once, BODY).x, 30, 1e-3f);
    EXPECT_TRUE(once->m_animFinished);
    EXPECT_NEAR(GetJoint(looping, BODY).x, 2, 1e-3f);

    EXPECT_FALSE(once->RequestState(0, "Any", 200, 0));
    EXPECT_STREQ(once->GetCurrentStateName(0), "Unknown");
    EXPECT_FATAL(GetJoint(once, 3),
                 "Trying to get the matrix of a bone index that does NOT exist - bone index=3\n");
    EXPECT_FATAL(once->BindMoveTree("tree", nullptr), "AnimObj already bound");
}

TEST_F(AnimObjects, GoInTheFifthUpdateAfterTheirRelease)
{
    Load();
    Play(nullptr)->Release();
    Play(nullptr);
    AnimMgr::Init(); // a second time, which must not leak the stack of poses
    for (const int count : { 2, 2, 2, 2, 1, 1 })
    {
        Step(20);
        EXPECT_EQ(GameDB::GetEntries(RESTYPE_ANIMMGR_OBJ).GetCount(), count);
    }
}

TEST_F(AnimObjects, StayUnboundWithoutTheirResources)
{
    AddFace();
    AnimInfoData info("info", "missing");
    MoveTreeData tree(info);
    tree.Loop("A", "poses");
    tree.Write(m_pack, "boneless");
    info.Write(m_pack);
    Load();
    AnimObj* const object = AnimMgr::CreateAnimObj(std::string(300, 'x').c_str());
    object->BindMoveTree("missing", GetRig());
    // Given no rig, the tree takes the one its info names, which does not exist. Each failed bind
    // must leave the object unbound, or the next would stop with "AnimObj already bound".
    object->BindMoveTree("boneless", nullptr);
    object->BindAnimLayers(std::string(300, 'x').c_str(), GetRig());
    object->BindAnimCtrl("poses", nullptr, true);
    object->BindFacs("poses");
    Step(20);
    AnimMgr::BuildSkinMatrices();
    EXPECT_FALSE(object->GetAnimOutput() || object->m_pFacsCtrl);
}

TEST_F(AnimObjects, OverridesAreLaidOverOneUpdate)
{
    MakeSlide(0, 8, 3).Write(m_pack, "slide");
    AnimData rooted = MakeWalk(1);
    rooted.Write(m_pack, "walk");
    rooted.m_rootBone = BODY;
    rooted.Write(m_pack, "other root");
    Load();
    AnimObj* const object = Play(nullptr);
    AnimPoseOverride slide = { .m_pAnim = Find<AnimResource>(RESTYPE_ANIM, "slide"),
                               .m_weight = 0.5f,
                               .m_phase = 0.75f };
    // Phase 0.75 of the frames 0, 4 and 8 is frame 1.5: x = 6, or 4 with step keys, which stay on
    // frame 1. The weight of 0.5 halves that to 3 and 2.
    for (const auto& [stepKey, place] : { std::pair(false, 3), { true, 2 } })
    {
        AnimMgr::SetStepKey(stepKey);
        object->m_pPoseOverrides = &slide;
        Step(20);
        EXPECT_EQ(GetJoint(object, BODY).x, place);
    }
    Step(20);
    EXPECT_EQ(GetJoint(object, BODY).x, 0);

    AnimPoseOverride second = { .m_pAnim = Find<AnimResource>(RESTYPE_ANIM, "other root") };
    // The two overrides are chained, and only the second clip has Body as its root bone.
    AnimPoseOverride first = { &second, Find<AnimResource>(RESTYPE_ANIM, "walk") };
    object->m_pPoseOverrides = &first;
    EXPECT_FATAL(Step(20), "You cannot use a different trajectory bone");
}

TEST_F(AnimObjects, LayersPlayByTheirWeightsMasksAndModes)
{
    MakeWalk(1).Write(m_pack, "walk");
    MakeWalk(3).Write(m_pack, "run");
    MakeSlide(0, 29).Write(m_pack, "slide");
    AnimInfoData info("info", "rig", "Scene|Group|Root");
    for (const char* name : { "walk", "run", "slide" })
    {
        MoveTreeData tree(info);
        tree.Loop(name, name);
        tree.Write(m_pack, name);
    }
    AnimLayersWriter layers(info);
    layers.AddTree("Base", "walk", { 1, 1, 1 }, { .m_weightParam = "Ignored" });
    layers.AddTree("Fast", "run", { 0.5f }, { .m_weightParam = "Fast" });
    layers.AddAnim("Pauses", "slide", { 0, 1 }, { "Pauses", ANIMLAYER_PAUSES });
    layers.AddTree("Restarts", "slide", { 0, 1 }, { "Restarts", ANIMLAYER_RESTARTS, true });
    layers.AddTree("Maskless", "run", {});
    layers.Write(m_pack, "layers");
    info.Write(m_pack);
    Load();
    AnimObj* const object = AnimMgr::CreateAnimObj("figure");
    object->BindAnimLayers("layers", nullptr);
    // A parameter holds for one update, so each call turns the other layers' weights back to 0
    // unless they are set just before it.
    const auto show = [&](const char* layer, float weight)
    {
        object->SetParamValue(object->GetParamIndex(layer), weight);
        Step(100);
        return GetJoint(object, BODY).x;
    };

    // The slide gains 2.9 per 100 ms. Pauses stands still while its weight is 0, so the first,
    // third and fourth calls find it at 100, 200 and 300 ms: 2.9, half of 5.8, and 8.7. Restarts
    // begins anew each time and adds 2.9 in both of its calls.
    EXPECT_NEAR(show("Pauses", 1), 2.9f, 1e-3f);
    EXPECT_NEAR(show("Restarts", 1), 2.9f, 1e-3f);
    EXPECT_NEAR(show("Pauses", 0.5f), 2.9f, 1e-3f);
    object->SetParamValue(object->GetParamIndex("Pauses"), 1);
    EXPECT_NEAR(show("Restarts", 1), 8.7f + 2.9f, 1e-3f);
    EXPECT_EQ(show("Fast", 1), 0);
    Vec3 step;
    Quat turn;
    object->GetRootMotion(&step, &turn);
    // At the root Fast has a mask of 0.5, so walk at 1 and run at 3 mix to a speed of 2, or 0.2 in
    // 100 ms. If Maskless counted, the speed would come nearer to 3.
    EXPECT_NEAR(step.x, 0.2f, 1e-4f);

    EXPECT_STREQ(object->GetCurrentStateName(object->GetLayerIndex("Fast")), "run");
    // Layer 2 plays a clip and has no states; -2 and 5 are no layers.
    for (const int layer : { -2, 2, 5 })
    {
        object->ForceState(layer, "slide");
        EXPECT_FALSE(object->RequestState(layer, "slide", 200, 0));
        EXPECT_STREQ(object->GetCurrentStateName(layer), "Unknown");
    }
}

TEST_F(AnimObjects, NothingOfAnotherCharacterGetsIntoAFade)
{
    AddHolds(1);
    // Only the first object stands at 100, so a trace of its poses in the second one's fade shows
    // in x. The half mask and the clip with just a root bone leave Body partly or wholly unfilled,
    // which is where such leftovers could get in.
    MakeSlide(100, 100).Write(m_pack, "far");
    AnimData{ .m_frames = { 30, { BoneLocal() } } }.Write(m_pack, "root alone");
    AnimInfoData info("info", "rig");
    for (const auto& [name, pose] : { std::pair("other", MoveNode("far")),
                                      { "masked", "0" },
                                      { "short", MoveNode::Blend("P", { "root alone", "0" }) } })
    {
        MoveTreeData tree(info);
        tree.Loop("From", pose);
        tree.Loop("To", pose);
        tree.Write(m_pack, name);
    }
    AnimLayersWriter layers(info);
    layers.AddTree("Half", "masked", { 1, 0.5f, 0.5f });
    layers.Write(m_pack, "layers");
    info.Write(m_pack);
    Load();

    for (const bool isMasked : { true, false })
    {
        AnimObj* const other = AnimMgr::CreateAnimObj("other");
        AnimObj* const object = AnimMgr::CreateAnimObj("figure");
        other->BindMoveTree("other", nullptr);
        isMasked ? object->BindAnimLayers("layers", nullptr) : object->BindMoveTree("short", nullptr);
        other->RequestState(0, "To", 1000, 0);
        object->RequestState(0, "To", 1000, 0);
        for (int frame = 0; frame < 2; ++frame)
        {
            object->SetParamValue(object->GetParamIndex("P"), 0.5f);
            Step(100);
        }
        EXPECT_EQ(GetJoint(object, BODY).x, 0) << isMasked;
        other->Release();
        object->Release();
    }
}

TEST_F(AnimObjects, ThoseMadeOrThawedAfterTheUpdateAreNotSkinned)
{
    Load();
    const auto getSkinning = [](const AnimObj* object)
    { return object->GetAnimOutput()->m_pPalettes[frameCounter & 1][TIP]; };
    AnimObj* const thawed = Play(nullptr);
    // Two rounds with updates, as many as there are palettes, then one in which the object is
    // frozen for the update and thawed before skinning: it has no new pose, but its matrix must
    // still be valid.
    for (const bool isEnabled : { true, true, false })
    {
        thawed->m_enabled = isEnabled;
        Step(20);
        thawed->m_enabled = true;
        const AnimObj* const late = Play(nullptr);
        AnimMgr::BuildSkinMatrices();
        EXPECT_EQ(*getSkinning(thawed), MatrixIdentity) << "as its rest pose is";
        EXPECT_FALSE(getSkinning(late)) << "all its bones would lie in one point";
    }
}

TEST_F(AnimObjects, AFaceAddsTwoTracksWhileTheBodyGoesOn)
{
    AddFace();
    MakeSlide(0, 29).Write(m_pack, "slide");
    // The face has only two poses, so the weight for pose 200 must be passed over.
    FacsAnimData{ { 2, { { { 0, 0.7f }, { 200, 1 } }, { 0.8f, 0, 0, 0, 0, -0.25f } } } }.Write(m_pack,
                                                                                               "steady");
    FacsAnimData opening = { { { { { 0, 0.7f } }, { 0.8f } }, { { { 1, 1 } } } }, 2, 500 };
    opening.Write(m_pack, "opening");
    FacsAnimData().Write(m_pack, "empty");
    Load();
    AnimObj* const object = Play("slide", true);
    object->BindFacs("poses");
    const auto getJaw = [&] { return GetJoint(object, Jaw) - GetJoint(object, BODY); };
    m_time = 10000;
    object->PlayFacsAnim("steady", true, 1);
    Step(0);
    object->PlayFacsAnim("opening", false, 0);
    Step(0);
    Step(400); // its first frame is held
    // Both tracks open the jaw by 0.7; the sum of 1.4 is limited to 1, as is the shader parameter,
    // 0.8 + 0.8.
    EXPECT_TRUE(IsNear(getJaw(), { 0, 1, 0 }));
    EXPECT_TRUE(IsNear(GetJoint(object, BODY), { 11.6f, 1, 0 }, 1e-3f));
    Vec4 a, b;
    object->GetFacsShaderParams(&a, &b);
    EXPECT_EQ(a.x, 1);
    EXPECT_EQ(b.y, -0.25f);

    object->StopFacsAnim(1);
    Step(600);
    // The steady track has faded out, and opening is halfway from its first frame to its second:
    // 0.7 / 2 along y and 1 / 2 along z.
    EXPECT_TRUE(IsNear(getJaw(), { 0, 0.35f, 0.5f }, 1e-3f));
    Step(5000);
    EXPECT_TRUE(IsNear(getJaw(), { 0, 0, 1 }));

    AnimPoseOverride request = { .m_pFacsAnim = Find<FacsAnimResource>(RESTYPE_FACSANIM, "opening") };
    object->m_pPoseOverrides = &request;
    Step(20);
    EXPECT_TRUE(IsNear(getJaw(), { 0, 0.7f, 0 }, 1e-3f));
    object->PlayFacsAnim("empty", true, 1);
    Step(20);
    EXPECT_TRUE(IsNear(getJaw(), {}));
}

TEST_F(AnimObjects, AFaceStartedWhileTimeStoodStillOutlivesTheStopBeforeIt)
{
    AddFace();
    FacsAnimData{ { { { { 0, 1 } } } } }.Write(m_pack, "open");
    Load();
    AnimObj* const object = Play(nullptr);
    object->BindFacs("poses");
    Step(20);
    object->StopFacsAnim(0);
    Step(0);
    // The stop and this start fall on the same time, so time cannot tell which came last; the
    // earlier stop must not end what is started after it.
    object->PlayFacsAnim("open", true, 0);
    object->StopFacsAnim(1); // another's
    Step(0);
    Step(20);
    EXPECT_TRUE(IsNear(GetJoint(object, Jaw) - GetJoint(object, BODY), { 0, 1, 0 }));
}

TEST_F(AnimObjects, AFaceIgnoresPosesAndBonesBeyondItsTables)
{
    m_rig.Add("FACs_joints_parent", "Root", {});
    for (int bone = 4; bone < 300; ++bone)
        m_rig.Add("Face", "FACs_joints_parent", {});
    AnimData poses = { .m_frames = { 100, m_rig.GetRestPose() } };
    // Pose 96 moves bones 4 to 249 along x, pose 1 those from 250 on, and pose 97 moves them all
    // along y.
    for (int bone = 4; bone < 300; ++bone)
        poses.m_frames[bone < 250 ? 96 : 1][bone].m_translation.x = poses.m_frames[97][bone].m_translation.y =
            1;
    poses.Write(m_pack, "poses");
    FacsAnimData{ { { { { 1, 1 }, { 96, 1 }, { 97, 1 } } } } }.Write(m_pack, "all");
    Load();
    AnimObj* const object = Play(nullptr);
    object->BindFacs("poses");
    object->PlayFacsAnim("all", true, 0);
    Step(20);
    // Bone 28, the 25th that pose 96 moves, still follows it and 29 does not. Pose 1 begins at
    // 250, so 256 is left out for its index, not for its count. Pose 97 has no effect: y stays 0.
    for (const auto& [bone, x] : { std::pair(28, 1.0f), { 29, 0 }, { 254, 1 }, { 256, 0 } })
        EXPECT_TRUE(IsNear(GetJoint(object, bone), { x, 0, 0 })) << bone;
}

TEST_F(AnimObjects, AWarmFrameOfAWholePersonAllocatesNothing)
{
    AddPerson(m_pack, "person");
    AnimInfoData info("info", "person");
    MoveTreeData tree(info);
    tree.Loop("Move", MoveNode::Blend(MoveSource::Random(), { "person/walk", "person/run" }))
        .Marker("Step", 0.5f);
    tree.Once("Cast", "person/cast").Then("Move");
    tree.Link("Move", "Cast");
    tree.Write(m_pack, "tree");
    AnimLayersWriter layers(info);
    layers.AddTree("Body", "tree", GetPersonSkeleton().GetMask("Root"));
    layers.AddTree("Top", "tree", GetPersonSkeleton().GetMask("Spine"), { .m_modelSpace = true });
    layers.Write(m_pack, "layers");
    info.Write(m_pack);
    Load();
    AnimObj* const object = AnimMgr::CreateAnimObj("person");
    object->BindAnimLayers("layers", nullptr);
    object->BindCloth("person", nullptr);
    object->BindFacs("person/face_add");

    // From here on each allocation fails the test but is still served, so that the run goes on. No
    // Step has been made yet, so even the first update must manage with what loading and binding
    // reserved.
    MemMgr::UseGuardedAllocations(
        [](std::size_t size, std::size_t alignment)
        {
            ADD_FAILURE() << size << " bytes";
            return GuardedAlloc(size, alignment);
        },
        GuardedFree);
    object->PlayFacsAnim("person/talk", true, 0);
    object->RequestState(1, "Cast", 200, 0);
    for (int frame = 0; frame < 100; ++frame)
    {
        Step(20);
        AnimMgr::BuildSkinMatrices();
    }
    // Puts the silent pair back, as the teardown may allocate.
    MemMgr::UseGuardedAllocations(GuardedAlloc, GuardedFree);
}
