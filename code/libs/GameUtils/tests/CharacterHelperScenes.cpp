/*
 * Runs a ragdoll and the head's look-at control on animated figures and compares them with the
 * joints as posed. The ragdoll's bodies are checked in each animated frame, then by a ray, and
 * once more after Shutdown has emptied the list. The look-at cases share the hero's one
 * controller, so each starts from the gaze that the last one left.
 */
#include "AnimMgr/tests/Figure.h"
#include "GameUtils/LookAtCtrl.h"
#include "GameUtils/Ragdoll.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Person.h"

namespace
{
class CharacterHelperScene : public HeroSceneTest
{
protected:
    CharacterHelperScene() { m_yard.Floor(20, 20).Hero({}); }

    Location m_yard;
};
}

TEST_F(CharacterHelperScene, ARagdollCoversEachLimbWhereverItSwings)
{
    AddPerson(m_yard.m_pack, "Runner");
    Enter(m_yard);
    Figure runner("Runner", { 5, 0, 3 }, 70);
    runner->BindAnimCtrl("person/sprint", runner.GetSkeleton(), true);
    Ragdoll ragdoll = { &runner.m_world, runner.m_pObject, nullptr, &runner->m_handle };
    ragdoll.Init();
    // Init has already made nine limbs, which is all there is room for.
    EXPECT_FALSE(ragdoll.AddLimb("Head", 0.1f, 0.1f, 0)) << "a tenth";

    // Row i must name the joints at both ends of the limb that Init puts at index i. The last body
    // sits on a single joint, so it is named twice and the middle is the joint itself.
    constexpr const char* Ends[][2] = {
        { "LeftForeArm", "LeftHand" },  { "RightForeArm", "RightHand" }, { "LeftArm", "LeftForeArm" },
        { "RightArm", "RightForeArm" }, { "LeftUpLeg", "LeftLeg" },      { "RightUpLeg", "RightLeg" },
        { "LeftLeg", "LeftFoot" },      { "RightLeg", "RightFoot" },     { "Spine3", "Spine3" },
    };
    float farthest = 0;
    Vec3 chest = {};
    // Measures right after the animation has set the joints, so that bodies and joints belong to
    // the same frame.
    runner.m_afterAnimation = [&]
    {
        ragdoll.Update();
        chest = runner.GetJoint("Spine3");
        for (int i = 0; i < ragdoll.m_bodyCount; ++i)
        {
            const Vec3 middle = (runner.GetJoint(Ends[i][0]) + runner.GetJoint(Ends[i][1])) * 0.5f;
            const Vec3 body = ragdoll.m_bodies[i].m_pObject->m_worldMatrix.GetTranslation();
            farthest = std::max(farthest, Distance(middle, body));
        }
    };
    Run(1);
    EXPECT_LT(farthest, 0.03f);

    RayQueryResult hit;
    // The ray comes from 2 above the chest and ends there, so it never gets to the floor: what it
    // hits is a limb, and once the limbs are gone it hits nothing.
    const auto shoot = [&] {
        return PhysIntersect::RayTest(&hit, chest + Vec3{ 0, 2, 0 }, { 0, -2, 0 }, CELL_ANY, PHYS_BVH);
    };
    ASSERT_TRUE(shoot());
    EXPECT_EQ(hit.m_pObject->m_collisionGroup, COLLISION_GROUP_LIMB);
    EXPECT_EQ(hit.m_pObject->m_owner.m_id, runner->m_handle.m_id);
    ragdoll.Shutdown();
    EXPECT_FALSE(shoot());

    // Shutdown emptied the list, so there is room again and the new limb has index 0. A bone that
    // the skeleton lacks is no failure: the body just takes the figure's own matrix.
    ASSERT_TRUE(ragdoll.AddLimb("Tail", 0.1f, 1, 0.5f));
    ragdoll.Update();
    EXPECT_EQ(ragdoll.m_bodies[0].m_pObject->m_worldMatrix, runner.m_world) << "without its bone it stays";
    ragdoll.Shutdown();
    ragdoll.m_pAnimObj = nullptr;
    ragdoll.Init();
    EXPECT_EQ(ragdoll.m_bodyCount, 0);
}

TEST_F(CharacterHelperScene, TheHeadTurnsTowardsItsTargetWithinItsLimit)
{
    Enter(m_yard);
    LookAtCtrl& look = Hero().m_lookAt;
    const AnimObj& animation = *Hero().m_pAnimObj;
    const int head = animation.GetBoneIndex("Head");
    const auto getGaze = [&] // of the drawn head, in the world
    {
        // Picks the one of the two matrix buffers that frameCounter & 1 does not: for frame 6 that
        // is buffer 1.
        const Matrix44& skinning = animation.GetAnimOutput()->m_pWorldMatrices[~frameCounter & 1][head];
        return (skinning * Hero().GetDisplayMatrix()).TransformDirection({ 0, 0, -1 });
    };
    // Anything within 0.2 of the middle counts as straight ahead.
    const auto sign = [](float value) { return value > 0.2f ? 1 : value < -0.2f ? -1 : 0; };

    // The last two targets are the same point behind the hero to the right. Without hold the head
    // goes back to looking ahead; with hold it stays turned as far as it may.
    const struct
    {
        Vec3 target;
        bool hold;
        LookAtState state;
        int right, up;
    } cases[] = {
        { { 1, 0, 1 }, false, LookAtState::Looking, 1, 0 },
        { { -1, 0, 1 }, false, LookAtState::Looking, -1, 0 },
        { { 0, 1, 1 }, false, LookAtState::Looking, 0, 1 },
        { { 0, -1, 1 }, false, LookAtState::Looking, 0, -1 },
        { { 1, 0, -1 }, false, LookAtState::Ahead, 0, 0 },
        { { 1, 0, -1 }, true, LookAtState::Held, 1, 0 },
    };
    look.m_active = true;
    for (const auto& c : cases)
    {
        // The index of the case, which works only because c is a reference into the array.
        SCOPED_TRACE(&c - cases);
        look.m_hold = c.hold;
        look.SetTarget(c.target, {});
        Run(1.5f);
        EXPECT_EQ(look.Update(), c.state);
        EXPECT_EQ(sign(getGaze().x), c.right) << getGaze().x;
        EXPECT_EQ(sign(getGaze().y), c.up) << getGaze().y;
    }
    // The held case ran last, so the turn still stands at its limit.
    EXPECT_NEAR(look.m_leftRight.m_current, 0.75f, 0.01f);
}
