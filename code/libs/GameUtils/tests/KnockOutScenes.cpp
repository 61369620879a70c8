/*
 * Knocks a figure down on a slope, on a floor, at a wall and at the edge of the walkable ground,
 * and checks where he lies and which state his move tree is in. Victim drives a GameKO through the
 * callbacks of a frame: play the animation, move and pose, then settle after physics. EnterYard
 * builds the navigation, the move tree and the person and then loads the yard, so a test adds its
 * ground before it and makes its victims after it.
 */
#include "GameUtils/GameKO.h"

#include "AnimMgr/tests/Figure.h"
#include "Physics/PhysIntersect.h"
#include "Physics/PhysObj.h"
#include "SampleData/Content/Person.h"
#include "SampleData/Content/Surfaces.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/MoveTreeData.h"
#include "SampleData/Formats/NavSurvey.h"
#include "tests/scene/SceneTest.h"

#include <string>

namespace
{
// He faces along z, and calls his knock-out record as a soldier does.
class Victim : public Figure
{
public:
    explicit Victim(const Vec3& position = {}) : Figure("Victim", position)
    {
        m_pObject->BindMoveTree("Victim", nullptr);
        Dress();
        m_ko.Init(m_pObject, m_pObject->m_handle, COLLISION_NOT_GROUND);
        // The callbacks keep a plain pointer to this object, so a Victim must stay where it was
        // made.
        m_callbacks = { .m_pOwner = this,
                        .m_pfnUpdate = [](void* self) { static_cast<Victim*>(self)->m_ko.PlayAnim(); },
                        .m_pfnPostAnimUpdate = [](void* self) { static_cast<Victim*>(self)->Move(); },
                        .m_pfnPostPhysicsUpdate = [](void* self) { static_cast<Victim*>(self)->Settle(); } };
        EntityMgr::Add(&m_pModel->m_handle, &m_callbacks);
    }
    ~Victim()
    {
        // Comes first, so that no callback reaches the record once it is shut down.
        EntityMgr::Delete(&m_pModel->m_handle);
        m_ko.Shutdown();
    }

    void Begin(KnockOutKind kind)
    {
        // Start takes no argument and goes by the kind, which therefore has to be set before it.
        m_ko.m_kind = kind;
        m_ko.Start();
    }
    std::string GetState() const { return m_pObject->GetCurrentStateName(0); }
    Vec3 GetPosition() const { return m_world.GetTranslation(); }
    Vec3 GetSeenJoint(const char* bone) const
    {
        // Goes through the pose frame rather than m_world alone, so the joint is where it is seen,
        // with the tilt of the ground included.
        return GetPoseFrame(m_world).TransformPoint(GetDrawnJoint(bone));
    }

    GameKO m_ko;
    Vec3 m_slide = {}; // in each frame of a knock-out

private:
    void Move()
    {
        // The slide comes before the pose is updated, so that the pose belongs to the new place.
        if (m_ko.m_active)
            m_world.SetTranslation(GetPosition() + m_slide);
        m_ko.UpdatePose(&m_world, true);
    }
    void Settle()
    {
        if (m_ko.m_active)
            m_ko.Update(&m_world, CELL_ANY);
        // Also needed when no knock-out runs, as the figure has to be shown in every frame.
        Present();
    }

    EntityCallbacks m_callbacks;
};

class KnockOutScene : public SceneTest
{
protected:
    void EnterYard()
    {
        // The walkable ground ends at 4 in x and z, well inside the larger floors of the tests.
        AddNavigation(m_yard.m_pack, m_yard.m_level, "world/yard", { { -4, -2, -4 }, { 4, 2, 4 }, {} });
        AddPerson(m_yard.m_pack, "Victim", { .m_hasCape = false });
        AnimInfoData info("Victim/info", "Victim");
        MoveTreeData tree(info);
        tree.Loop("Idle", "person/idle");
        // The markers steer the record: from the first one the body is fitted to the ground, and
        // from the second it counts as stable. The fall below has neither markers nor links.
        tree.Once("ko_small_back", "person/knock_down")
            .Marker("KO_IK_Begin", 0.7f)
            .Marker("KO_IK_Stable", 0.98f);
        tree.Once("ko_small_fall", "person/knock_down");
        tree.Once("Bounce", "person/die");
        // KO_End comes at 0.9, so the knock-out is over shortly before the tree is back in Idle.
        tree.Once("GetUp", "person/get_up").Marker("KO_IK_End", 0.3f).Marker("KO_End", 0.9f).Then("Idle");
        tree.Link("ko_small_back", "Bounce", { .m_if = "bKOBounce" });
        tree.Link("ko_small_back", "GetUp", { .m_if = "bGetUpFromKO" });
        tree.Write(m_yard.m_pack, "Victim");
        info.Write(m_yard.m_pack);
        Enter(m_yard);
        LookAt({ 3.5f, 1.2f, 0.5f }, { 0, 0.4f, -0.3f });
    }

    Location m_yard;
};
}

TEST_F(KnockOutScene, HeLiesAlongASlopeAndGetsUpAgain)
{
    constexpr float Rise = -0.25f; // for each metre along z: he falls uphill
    MeshSetData slope;
    const int tiles = slope.AddMaterial(MakeMaterial("tiles"));
    // The height is z * Rise: the quad starts at z = 5 with -1.25 and ends at z = -5 with 1.25.
    slope.AddMesh().AddQuad({ -5, 5 * Rise, 5 }, { 10, 0, 0 }, { 0, -10 * Rise, -10 }, tiles);
    slope.Write(m_yard.m_pack, "Slope");
    CollisionMeshData().AddMeshSet(slope, { "COL_Stone" }).Write(m_yard.m_pack, "Slope");
    m_yard.Entity("Slope", "Terrain").SetText("RenderMesh", "Slope").SetText("CollisionMesh", "Slope");
    EnterYard();
    Victim victim({ 0, 0.3f, 0 });
    // Leaves getting up as the only way out of the lying state.
    victim.m_ko.m_bounceAllowed = false;
    Step(2);

    victim.Begin(KO_SMALL_BACK);
    Run(2);
    TakePicture("knock-out on a slope");
    EXPECT_TRUE(victim.m_ko.m_ikPhase && victim.m_ko.m_ikStable);
    EXPECT_NEAR(victim.GetPosition().y, victim.GetPosition().z * Rise, 0.03f);
    for (const char* bone : { "Head", "LeftHand", "RightHand", "LeftFoot", "RightFoot" })
    {
        const Vec3 joint = victim.GetSeenJoint(bone);
        // The height above the slope at the joint's own z may be anything from 0 to 0.26.
        EXPECT_NEAR(joint.y - joint.z * Rise, 0.13f, 0.13f) << bone;
    }

    victim.Begin(KO_GET_UP);
    EXPECT_TRUE(victim.m_ko.m_ikPhase) << "getting up starts nothing anew";
    ASSERT_TRUE(RunUntil([&] { return !victim.m_ko.m_active; }, 3));
    Run(1);
    EXPECT_EQ(victim.GetState(), "Idle");
    EXPECT_EQ(victim.m_ko.m_kind, KO_NONE);
}

TEST_F(KnockOutScene, WhoIsFelledAsHeGetsUpLiesAgain)
{
    m_yard.Floor(10, 10);
    EnterYard();
    Victim victim;
    Step(2);
    // Fells him, lets him get up and returns the number of frames until the knock-out ends, or
    // stops early after the given number.
    const auto getUp = [&](int frames)
    {
        victim.Begin(KO_SMALL_BACK);
        Run(2);
        victim.Begin(KO_GET_UP);
        int count = 0;
        for (; victim.m_ko.m_active && count < frames; ++count)
            Step();
        return count;
    };
    // The first round measures the whole length. The second stops 3 frames before the end, so the
    // new blow falls while the old knock-out is still active, and its end must not finish the new
    // one.
    const int all = getUp(1000);
    Run(1);
    getUp(all - 3);
    victim.Begin(KO_SMALL_BACK);
    Run(1);
    EXPECT_TRUE(victim.m_ko.m_active);
    EXPECT_EQ(victim.GetState(), "ko_small_back");
}

TEST_F(KnockOutScene, HisHeadIsHitAsAHeadAndBouncesHimOffAWall)
{
    m_yard.Floor(10, 10).Wall({ 0, 0, -1 }, { 4, 3, 1 });
    EnterYard();
    Victim victim;
    Step(2);

    RayQueryResult hit;
    // Passes at 1.55, the height of his head, and stops above his feet.
    ASSERT_TRUE(PhysIntersect::RayTest(&hit, { 0, 1.55f, 2 }, { 0, 0, -2 }, CELL_ANY, PHYS_BVH));
    EXPECT_EQ(hit.m_pObject->m_collisionGroup, COLLISION_GROUP_HEAD);
    EXPECT_EQ(hit.m_pObject->m_owner.m_id, victim->m_handle.m_id);

    victim.Begin(KO_SMALL_BACK);
    Run(3);
    TakePicture("knock-out at a wall");
    EXPECT_EQ(victim.GetState(), "Bounce");
    // The wall's front is at z = -0.5, and the head must not have gone through it.
    EXPECT_GT(victim.GetSeenJoint("Head").z, -0.5f);
}

TEST_F(KnockOutScene, HeSlidesNoFurtherThanTheWalkableGroundAndMayGoMeanwhile)
{
    m_yard.Floor(30, 30);
    EnterYard();
    Victim victim;
    Step(2);

    // At 0.2 a frame he would soon be past the walkable ground, though the floor itself goes on to
    // 15.
    victim.m_slide = { 0.2f, 0, 0 };
    victim.Begin(KO_SMALL_BACK);
    Run(2);
    EXPECT_TRUE(victim.m_ko.m_blocked);
    EXPECT_NEAR(victim.GetPosition().x, 3.8f, 0.5f);
    EXPECT_EQ(victim.GetState(), "ko_small_back");

    // Starts half a metre above the floor; a knock-out of the falling kind must leave that height
    // to the animation and not pull him down.
    Victim faller({ 0, 0.5f, 2 });
    Step(2);
    faller.Begin(KO_SMALL_FALL);
    Run(0.3f);
    EXPECT_NEAR(faller.GetPosition().y, 0.5f, 0.01f) << "the ground does not hold who falls";
}
