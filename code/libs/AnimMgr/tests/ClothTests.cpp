/*
 * Tests the cloth simulation on the smallest cloth there is: one particle held by the body and one
 * that moves the tip, joined by a distance of 1. A test changes m_cloth, calls Wear, which writes
 * and loads it and puts it on an object, and then lets frames pass with Swing, which returns where
 * the tip bone has come to. Changes to m_cloth after Wear have no effect, as the pack is already
 * loaded.
 */
#include "AnimMgr/src/Cloth/Noise.h"
#include "AnimMgr/tests/AnimTest.h"
#include "SampleData/Formats/ClothData.h"

namespace
{
// A pendulum: the tip hangs, or stands, 1 from the pinned body.
class Cloth : public AnimTest
{
protected:
    // Load writes the pack to a file and reads it back, so further cloths must be in m_pack before
    // this is called. With no animation bound the rig keeps its rest pose: body at height 1, tip
    // at 2.
    void Wear()
    {
        m_cloth.Write(m_pack, "cloth");
        Load();
        m_pObject = AnimMgr::CreateAnimObj("figure");
        m_pObject->BindAnimCtrl(nullptr, GetRig(), false);
        m_pObject->BindCloth("cloth", GetRig());
    }

    Vec3 Swing(int frames, int milliseconds = 33) // where the tip is then, in model space
    {
        while (frames-- > 0)
            Step(milliseconds);
        return GetJoint(m_pObject, TIP);
    }

    void MoveTo(const Vec3& position, float degrees = 0)
    {
        Matrix44 world;
        MatrixFromQuatPos(&world, Turn(WorldUp, degrees), position);
        m_pObject->SetWorldMatrix(world);
    }

    ClothData m_cloth = { .m_particles = { { 1, 0, BODY }, { 0, 1, TIP } },
                          .m_distances = { { 0, 1, 1, 1, 2 } },
                          .m_links = { { 0, 1 } } };
    AnimObj* m_pObject = nullptr;
};
}

TEST(ClothNoise, IsThePublishedOne)
{
    EXPECT_NEAR(ImprovedNoise({ 3.14f, 42, 7 }), 0.13692f, 1e-5f);
    // The noise repeats every 256 along each axis. The tolerance is wider because floats near -253
    // are about 1.5e-5 apart.
    EXPECT_NEAR(ImprovedNoise({ 3.14f - 256, 42 + 512, 7 }), 0.13692f, 1e-4f);
}

TEST_F(Cloth, HangsAlongGravityInTheWorldAndTurnsItsBones)
{
    m_cloth.m_settings.m_gravity = { 9, 0, 0, 0 };
    Wear();
    MoveTo({ 50, 0, 0 }, 90);
    // Gravity pulls along the world's x. The figure is turned by 90 degrees, so in model space
    // this is z, and the tip ends 1 from the body at (0, 1, 1).
    EXPECT_TRUE(IsNear(Swing(300), { 0, 1, 1 }, 1e-3f));
    for (const int bone : { BODY, TIP })
    {
        Matrix44 matrix;
        m_pObject->GetBoneMatrix(&matrix, bone);
        EXPECT_TRUE(IsNear(matrix.GetRow(1), { 0, 0, 1 }, 1e-3f));
    }
    AnimMgr::ResetAllCloth();
    // After a reset the tip starts from its rest place again, and one step of gravity takes it
    // just 0.01 away.
    EXPECT_TRUE(IsNear(Swing(1), { 0, 2, 0 }, 0.011f));
}

TEST_F(Cloth, StepsOnceAFrameAndTenTimesMoreWhenTimeStops)
{
    // With no distance to hold it and no speed kept, the tip's x simply counts the steps in
    // hundredths.
    m_cloth.m_distances.clear();
    m_cloth.m_settings.m_velocityRetention = 0;
    m_cloth.m_settings.m_gravity = { 9, 0, 0, 0 }; // 0.01 in a step
    Wear();
    // Three frames of half a second make three steps: the length of a frame does not matter.
    EXPECT_NEAR(Swing(3, 500).x, 0.03f, 1e-5f);
    // Thirty frames without time add 0.09 instead of 0.3, so the cloth goes on for a little and
    // then rests.
    EXPECT_NEAR(Swing(30, 0).x, 0.12f, 1e-5f);
    m_pObject->SettleCloth();
    EXPECT_NEAR(Swing(2).x, 0.1f, 1e-5f);
    EXPECT_NEAR(Swing(1).x, 0.11f, 1e-5f);
}

TEST_F(Cloth, IsCarriedAlongAsFarAsItsInertiaAllows)
{
    m_cloth.m_distances.clear();
    m_cloth.m_settings.m_gravity = {};
    m_cloth.m_settings.m_inertia = 0.25f;
    Wear();
    Swing(1);
    MoveTo({ 8, 0, 0 });
    // A quarter of the 8 is not carried along, so the tip lags by 2. It stays there, since no
    // force or distance pulls it back. The frame before the move is needed to give the cloth an
    // old place to lag behind.
    EXPECT_TRUE(IsNear(Swing(5), { -2, 2, 0 }));
}

TEST_F(Cloth, BendsNoFurtherThanItsAngleInTheWind)
{
    m_cloth.m_particles.push_back({ 1, 0, ROOT });
    // The limit is given as cosine 0.8 and sine 0.6. The strong wind bends the tip up to it: 1 +
    // 0.8 = 1.8 high and 0.6 along z.
    m_cloth.m_angles = { { 2, 0, 1, 0.8f, 0.6f } };
    AnimCloth& settings = m_cloth.m_settings;
    settings.m_gravity = {};
    settings.m_wind = { 0, 0, 5, 0 };
    settings.m_windStrength = 100;
    settings.m_windSpeed = 0.37f;
    settings.m_windOctaves = 2;
    Wear();
    EXPECT_TRUE(IsNear(Swing(100), { 0, 1.8f, 0.6f }, 1e-3f));
}

TEST_F(Cloth, RestsOnItsShapes)
{
    // The tip falls from 2 onto each shape. The tilted plane is 0.5 above the body, at 1.5; the
    // ellipsoid lies on its side, so its top is at 0.25 + 0.5 = 0.75. The shifted cylinder, 1
    // long, begins at x = 0.6 - 0.5 = 0.1 and misses the tip.
    const struct
    {
        AnimClothShape shape;
        Vec3 rest;
    } cases[] = {
        { { CLOTH_SHAPE_PLANE, 0, -1, 0, { 1 }, {}, { 0, 1.5f, 0 } }, { 0, 1.5f, 0 } },
        { { CLOTH_SHAPE_PLANE, 1, BODY, 0, { 1 }, { 0, 0, 30 }, { 0, 0.5f, 0 } },
          { 0, 1.5f, 0 } }, // it does not slide
        { { CLOTH_SHAPE_ELLIPSOID, 0, ROOT, 0, { 0.5f, 2, 2 }, { 0, 0, 90 }, { 0, 0.25f, 0 } },
          { 0, 0.75f, 0 } },
        { { CLOTH_SHAPE_CYLINDER, 0, ROOT, 0, { 1, 1.25f, 9 } }, { 0, 1.25f, 0 } },
        { { CLOTH_SHAPE_CYLINDER, 0, ROOT, 0, { 1, 1.25f, 9 }, {}, { 0.6f, 0, 0 } }, {} }, // past its end
        { { CLOTH_SHAPE_ELLIPSOID, 0, ROOT, 0, { 1, 0, 1 }, {}, { 0, 1, 0 } }, {} },       // without volume
    };
    m_cloth.m_distances.clear();
    for (int i = 0; const auto& c : cases)
    {
        m_cloth.m_shapes = { { c.shape, { 1 } }, { { CLOTH_SHAPE_PLANE, 0, -1 }, {} } };
        // A zero rest means that the shape catches nothing. The second plane, at height 0, is then
        // given the tip, so that it stops at the origin instead of falling on.
        if (c.rest.IsZero())
            m_cloth.m_shapes[1].m_particles = { 1 };
        m_cloth.Write(m_pack, std::to_string(i++));
    }
    Wear();
    for (int i = 0; const auto& c : cases)
    {
        m_pObject->BindCloth(std::to_string(i).c_str(), nullptr);
        EXPECT_TRUE(IsNear(Swing(40), c.rest, 0.06f)) << i;
        ++i;
    }
}

TEST_F(Cloth, DegenerateDataLeavesItWhereItIs)
{
    // Two bones in one place make a distance and angles without direction, where normalizing would
    // divide by zero.
    m_rig.Add("Twin", "Tip", { 0, 2, 0 });
    m_cloth.m_settings.m_gravity = {};
    m_cloth.m_particles.push_back({ 0, 0, 3 });
    m_cloth.m_distances.push_back({ 1, 2, 0.5f, 1, 2 });
    m_cloth.m_angles = { { 0, 1, 2, 1, 0 }, { 1, 2, 0, 1, 0 } };
    m_cloth.m_links.push_back({ 1, 2 });
    ClothData other = m_cloth;
    other.m_settings.m_stepDivisor = 0;
    other.Write(m_pack, "no step");
    // The rig has four bones here, 0 to 3, so this index is the first one past its end.
    other.m_particles[0].m_bone = 4;
    other.Write(m_pack, "of another skeleton");
    Wear();
    EXPECT_TRUE(IsNear(Swing(3), { 0, 2, 0 }));
    m_pObject->BindCloth("no step", nullptr);
    m_pObject->BindCloth("of another skeleton", nullptr);
    EXPECT_TRUE(IsNear(Swing(3), { 0, 2, 0 }));
}
