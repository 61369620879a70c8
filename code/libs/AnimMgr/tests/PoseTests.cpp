/*
 * Checks how animation frames become bone poses: the choice of frames for a phase, blending and
 * adding by weight, building world and skin matrices, root motion, two-bone IK and wrinkle
 * weights. A test writes small animations into a pack, loads them, samples them through a
 * controller into a pose, then builds the pose and compares bone positions with values worked out
 * by hand. Animations and changes to the rig have to come before Load, and world matrices are read
 * only after a build or a copy of a built pose.
 */
#include "AnimMgr/AnimCtrl.h"
#include "AnimMgr/AnimOutput.h"
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/Skeleton.h"
#include "AnimMgr/WrinkleAnim.h"
#include "AnimMgr/tests/AnimTest.h"

#include <cmath>
#include <deque>

namespace
{
constexpr Vec3 X = { 1, 0, 0 }, Y = { 0, 1, 0 }, Z = { 0, 0, 1 };

class Pose : public AnimTest
{
protected:
    void TearDown() override
    {
        // The poses are ended before the base fixture is torn down, as they were set up with its
        // rig.
        for (AnimOutput& pose : m_poses)
            pose.Term();
        AnimTest::TearDown();
    }

    AnimOutput& MakePose(int trajectoryBone = -1)
    {
        // A deque keeps references to its elements valid when it grows at the end, so a test can
        // hold one pose while it makes another.
        m_poses.emplace_back().Init(true, HEAP_MISSION, GetRig()->m_boneCount, GetRig(), trajectoryBone);
        return m_poses.back();
    }

    static AnimCtrl Play(const char* name, float phase, int startFrame = 0)
    {
        AnimCtrl ctrl;
        ctrl.Init(Find<AnimResource>(RESTYPE_ANIM, name), startFrame, GetRig());
        ctrl.SetPhase(phase, AnimCtrl::Loop, false);
        return ctrl;
    }

    static Vec3 Build(AnimOutput& pose, int bone)
    {
        // World matrices are built from the locals with an identity placement, so the results are
        // in model space. A change to a local shows only after another build.
        pose.BuildWorldMatrices(0, MatrixIdentity, 0);
        return pose.GetWorldMatrices()[bone].GetTranslation();
    }

    std::deque<AnimOutput> m_poses;
};
}

TEST_F(Pose, APhasePicksTwoFrames)
{
    AnimData cycle = MakeSlide(0, 1, 4);
    cycle.m_cyclic = true;
    cycle.Write(m_pack, "cycle");
    MakeSlide(0, 1, 5).Write(m_pack, "once");
    MakeSlide(0, 1, 1).Write(m_pack, "pose");
    MakeSlide(0, 1, 0).Write(m_pack, "empty");
    Load();
    // A cyclic animation of 4 frames spans 4 steps, the last leading back to frame 0: 0.6 * 4 =
    // 2.4 gives frames 2 and 3 and the fraction 0.4. One of 5 frames that is not cyclic spans 4
    // steps, and a start frame shortens the span: 2 + 0.75 * (4 - 2) = 3.5. A start frame past the
    // end counts as 0.
    const struct
    {
        const char* anim;
        int startFrame;
        float phase;
        int loop;
        Vec3 frames; // and the fraction
    } cases[] = {
        { "cycle", 0, 0.6f, 0, { 2, 3, 0.4f } }, { "cycle", 0, 0.9f, 0, { 3, 0, 0 } },
        { "cycle", 0, 0.9f, 2, { 3, 0, 0.6f } }, { "cycle", 0, 1.25f, 2, { 1, 2, 0 } },
        { "cycle", 0, -3, 2, { 0, 1, 0 } },      { "once", 0, 0.5f, 0, { 2, 3, 0 } },
        { "once", 0, 1, 0, { 0, 1, 0 } },        { "once", 2, 0.75f, 0, { 3, 4, 0.5f } },
        { "once", 5, 0, 0, { 0, 1, 0 } },        { "pose", 0, 0.7f, 2, { 0, 0, 0 } },
    };
    for (const auto& c : cases)
    {
        AnimCtrl ctrl = Play(c.anim, 0, c.startFrame);
        EXPECT_TRUE(ctrl.SetPhase(c.phase, c.loop, false));
        EXPECT_TRUE(IsNear({ float(ctrl.m_frame), float(ctrl.m_nextFrame), ctrl.m_fraction }, c.frames))
            << c.anim << c.phase;
    }

    // Without frames there is no phase to set. Blending such a controller has no expected value:
    // the test only needs the call to return.
    AnimCtrl empty = Play("empty", 0);
    EXPECT_FALSE(empty.SetPhase(0.5f, 0, false));
    empty.SetFrame(3);
    MakePose().BlendAnim(empty, 1);
}

TEST(PoseQuatBlend, FollowsTheShorterArcEvenly)
{
    // 200 degrees is more than half a turn, so the blend goes 160 the other way: at 0.3 it stands
    // at 20 - 48 = -28. A weight of 1.2 goes on past the second rotation.
    for (const float degrees : { 0.0f, 8.0f, 12.0f, 170.0f, 200.0f })
        for (const float t : { 0.0f, 0.3f, 1.0f, 1.2f })
        {
            const Quat blend = PoseQuatBlend(Turn(X, 20), Turn(X, 20 + degrees), t);
            const Quat expected = Turn(X, 20 + t * (degrees > 180 ? degrees - 360 : degrees));
            // This is the sine of half the angle between the two rotations. It is 0 for a
            // quaternion and its negative alike, which stand for the same rotation.
            EXPECT_NEAR(blend.x * expected.w - blend.w * expected.x, 0, 3e-5f) << degrees << " " << t;
            EXPECT_NEAR(std::hypot(blend.x, blend.w), 1, 1e-5f);
        }
}

TEST_F(Pose, BonesAreBuiltOntoTheirParents)
{
    m_rig.Add("Extra", "Tip", { 0, 3, 0 });
    m_rig.m_extraBoneCount = 1;
    m_rig.m_translationScale = 2;
    Load();
    AnimOutput& pose = MakePose(ROOT);
    const Quat turn = Turn(Vec3{ 1, 2, 3 }.Normalized(), 70);
    // Root motion, not pose.
    pose.m_pLocals[ROOT] = { Turn(Y, 50), QuatIdentity, { 1, 1, 1, 1 }, { 9, 9, 9, 0 } };
    pose.m_pLocals[BODY] = { turn, QuatIdentity, { 1, 1, 1, 1 }, { 1, 0, 0, 0 } };
    pose.m_pLocals[TIP] = { QuatIdentity, Turn(Z, 90), { 3, 1, 1, 1 } }; // stretched along y
    // The extra bone's own local must not count: it follows the tip by its bind offset.
    pose.m_pLocals[3].m_translation = { 9, 9, 9, 0 };
    pose.m_validBones = 200; // as an animation of another skeleton may leave it

    Matrix44 body;
    MatrixFromQuatPos(&body, turn, { 2, 1, 0 });
    // The translation scale doubles the body's 1 to 2 along x. The tip lies 1 above the body and
    // the extra bone 1 above the tip, stretched by 3, hence 1 + 3 = 4 along the body's y axis.
    EXPECT_TRUE(IsNear(Build(pose, 3), body.TransformPoint({ 0, 4, 0 })));
    Vec3 low, high;
    pose.GetBounds(&low, &high);
    // The turn carries the bones above the body towards smaller x, so the body's own origin is the
    // furthest.
    EXPECT_EQ(high.x, 2);

    AnimOutput& copy = MakePose();
    // The copy's world matrices are compared without a build, so they have to be copied along with
    // the locals.
    copy.CopyPose(pose);
    EXPECT_EQ(copy.GetWorldMatrices()[3], pose.GetWorldMatrices()[3]);

    // The rig has 4 bones, and with a render index of 4 the root is left without a skin matrix.
    GetRig()->m_pBones[ROOT].m_renderIndex = 4;
    pose.BuildSkinMatrices();
    Matrix44* const* const palette = pose.m_pPalettes[frameCounter & 1];
    // A skin matrix first takes a point from the bind pose into the bone's space: the body is
    // bound at height 1, so { 5, 1, 7 } becomes { 5, 0, 7 }. Only the palette of the current
    // frame's parity is filled.
    EXPECT_TRUE(IsNear(palette[BODY]->TransformPoint({ 5, 1, 7 }), body.TransformPoint({ 5, 0, 7 })));
    EXPECT_FALSE(palette[ROOT] || pose.m_pPalettes[~frameCounter & 1][BODY]);
}

TEST_F(Pose, AnimationsAreBlendedAndAddedByWeightAndMask)
{
    AnimData anim = MakeSlide(0, 4, 2);
    anim.m_frames[0][BODY].m_rotation = Turn(Z, 20);
    anim.m_frames[1][BODY].m_rotation = Turn(Z, 160);
    anim.m_frames[1][BODY].m_scale.y = 3;
    anim.Write(m_pack, "anim");
    Load();
    const AnimCtrl halfway = Play("anim", 0.5f); // 2 along x, 90 degrees, twice as long
    const float half = std::sqrt(0.5f);

    AnimOutput& pose = MakePose();
    pose.BlendAnim(halfway, 1);
    EXPECT_TRUE(IsNear(Build(pose, TIP), { 0, 1, 0 }));
    pose.AddAnim(halfway, 0.5f);
    // Half of the animation is added on top: the body goes to 2 + 1 = 3, the turn to 90 + 45 = 135
    // degrees and the length from 2 to 3.
    EXPECT_TRUE(IsNear(Build(pose, TIP), { 3 - 3 * half, 1 - 3 * half, 0 }));

    pose.SetBoneWeights(std::array{ 1.0f }); // the body keeps all it has
    pose.ResetPose();
    pose.BlendAnim(halfway, 1);
    EXPECT_TRUE(IsNear(Build(pose, BODY), { 3, 1, 0 }));
    // The whole-body blend passes over the bone weights: halfway from 3 to 2 is 2.5.
    pose.BlendAnimWhole(halfway, 0.5f, false, QuatIdentity);
    EXPECT_TRUE(IsNear(Build(pose, BODY), { 2.5f, 1, 0 }));

    AnimOutput& other = MakePose();
    other.SetBoneWeights(std::array{ 1.0f, 0.5f });
    other.BlendPose(pose, 0.4f);
    // Bone weight and blend weight multiply: 2.5 * 0.5 * 0.4 = 0.5.
    EXPECT_TRUE(IsNear(Build(other, BODY), { 0.5f, 1, 0 }));
}

TEST_F(Pose, WhatIsAddedTurnsAboutTheBonesOwnAxes)
{
    AnimData anim = MakeSlide(0, 0, 1);
    anim.m_frames[0][BODY].m_rotation = Turn(X, 90);
    anim.Write(m_pack, "anim");
    Load();
    AnimOutput& pose = MakePose();
    pose.m_pLocals[BODY].m_rotation = Turn(Y, 90);
    pose.AddAnim(Play("anim", 0), 1);
    // The added turn about x comes first and takes the tip's offset from y to z, then the turn
    // about y takes it to x. In the other order the tip would end at { 0, 1, 1 }.
    EXPECT_TRUE(IsNear(Build(pose, TIP), { 1, 1, 0 }));
}

TEST_F(Pose, InModelSpaceABoneKeepsItsDirectionUnderATurnedParent)
{
    Load();
    AnimOutput& aim = MakePose(ROOT);
    aim.m_pLocals[TIP].m_rotation = Turn(Y, 90);
    Build(aim, TIP);
    AnimOutput& pose = MakePose(ROOT);
    // The root is the trajectory bone here, so its turn must not reach the result.
    pose.m_pLocals[ROOT].m_rotation = Turn(Z, 20);
    pose.m_pLocals[BODY].m_rotation = Turn(X, 40);
    pose.SetBoneWeights(std::array{ 0.0f, 0.0f, 1.0f });
    pose.BlendPoseModelSpace(aim, 1);
    Build(pose, TIP);
    EXPECT_TRUE(IsNear(pose.GetWorldMatrices()[TIP].GetRow(2), X));
    EXPECT_TRUE(IsNear(pose.GetWorldMatrices()[TIP].GetRow(1), Y));
}

TEST_F(Pose, TheRootComesFurtherWithEachCycle)
{
    MakeWalk(1).Write(m_pack, "straight");
    AnimData round = MakeWalk(1);
    round.m_rootEnd.m_rotation = Turn(Y, 90);
    round.Write(m_pack, "round");
    Load();
    EXPECT_TRUE(IsNear(Play("straight", 2.25f).SampleRootMotion().m_translation, { 2.25f, 0, 0 }));
    EXPECT_TRUE(IsNear(Play("straight", 0.99f).SampleRootMotion().m_translation, { 0.99f, 0, 0 }));
    // Each cycle starts where the last one ended and in its direction: 1 along x, 1 along -z, then
    // half a step back along x.
    EXPECT_TRUE(IsNear(Play("round", 2.5f).SampleRootMotion().m_translation, { 0.5f, 0, -1 }));
}

TEST_F(Pose, TwoBonesBendToReachATarget)
{
    m_rig.Add("Knee", "Body", { 0, 0, 0.1f })
        .Add("Foot", "Knee", { 0, -1, 0 })
        .Add("Other", "Root", { 1, 1, 0 });
    Load();
    constexpr int Knee = 3, Foot = 4, Other = 5;
    const float limb = std::sqrt(1.01f);
    // Hip, knee and foot are bound at heights 1, 0 and -1, with the knee 0.1 forward, so thigh and
    // shin are both sqrt(1.01) long. For a target 1 below the hip the knee lies halfway, at 0.5,
    // and sqrt(1.01 - 0.25) = sqrt(0.76) to the side. An empty hinge keeps the side the knee is
    // on, while X bends it the other way.
    const struct
    {
        Vec3 target, hinge, knee, foot;
    } cases[] = {
        { { 0, 0, 0 }, {}, { 0, 0.5f, std::sqrt(0.76f) }, { 0, 0, 0 } },
        { { 0, 0, 0 }, X, { 0, 0.5f, -std::sqrt(0.76f) }, { 0, 0, 0 } },
        { { 9, 1, 0 }, {}, { limb, 1, 0 }, { 2 * limb, 1, 0 } }, // out of reach
        { { 0, 11, -1 }, {}, { 0, 2, -0.1f }, { 0, 3, -0.2f } }, // right behind the thigh
        { { 0, 1, 0 }, X, { 0, 0, 0.1f }, { 0, -1, 0 } },        // on the hip: nothing moves
    };
    for (const auto& c : cases)
    {
        AnimOutput& pose = MakePose();
        // The solver starts from built world matrices and leaves its result in them, so they are
        // read below without another build.
        Build(pose, 0);
        pose.SolveTwoBoneIK(BODY, Knee, Foot, c.target, c.hinge);
        const Matrix44* const bones = pose.GetWorldMatrices();
        EXPECT_TRUE(IsNear(bones[Knee].GetTranslation(), c.knee, 2e-3f));
        EXPECT_TRUE(IsNear(bones[Foot].GetTranslation(), c.foot, 2e-3f));
        EXPECT_EQ(bones[Other], GetRig()->m_pBones[Other].m_bindMatrix);
    }
}

TEST_F(Pose, WrinklesFollowTheirAnimationAndThePitchOfABone)
{
    AddWrinkleAnim(m_pack, "wrinkles", { { 0 }, { 0.1f }, { 0.2f }, { 0.3f } }, TIP);
    Load();
    AnimOutput& pose = MakePose();
    pose.m_pLocals[ROOT].m_rotation = Turn(X, 50);
    pose.m_pLocals[BODY].m_rotation = Turn(X, 2);
    pose.m_pLocals[TIP].m_rotation = Turn(X, 3);
    EXPECT_EQ(pose.GetBonePitchFactor(ROOT), 0);
    WrinkleSample sample = { &pose, Find<WrinkleAnim>(RESTYPE_WRINKLEANIM, "wrinkles") };
    WrinkleAnim::SampleAtTime(&sample, 1100); // frame 33
    // At 30 frames a second 1100 ms is frame 33, which wraps to frame 1 of 4 with the value 0.1.
    // The pitch of body and tip, 2 + 3 degrees, takes off 0.5; the root's 50 do not count.
    EXPECT_NEAR(sample.GetWeight(), 0.1f - 0.5f, 1e-4f);
    pose.m_pLocals[TIP].m_rotation = Turn(X, 30);
    // A pitch of 32 degrees is held at the limit of -1.
    EXPECT_EQ(pose.GetBonePitchFactor(TIP), -1);
}
