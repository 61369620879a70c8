/*
 * Plays scenes in a walled yard in which the hero casts, and checks where his spells strike, what
 * stops them and how they are counted. The fixture describes the yard, a test may add to it, and
 * Enter then brings it to life, so additions to m_yard belong before that call. After it, keys and
 * mouse drive the hero while the scene runs on. Strikes are seen in two ways: AwaitHit waits for a
 * message at the butt behind the yard, and CastOnce follows the live spell to wherever it ends.
 */
#include "Camera/CameraMgr.h"
#include "Entity/GameEffect.h"
#include "Entity/Locator.h"
#include "Entity/Turret.h"
#include "Player/PlayerStats.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Props.h"
#include "Spells/SpellsMgr.h"
#include "Spells/tests/Fighter.h"
#include "tests/scene/Machine.h"

#include <cmath>
#include <optional>

class HeroCastScene : public HeroSceneTest
{
protected:
    // The wall is centred on z = 2.25 and 0.5 thick, so its near face is at 2, one unit before
    // him.
    static constexpr Vec3 BehindLowWall = { 10, 0, 1 };

    // All that flies far enough along z hits the butt.
    HeroCastScene()
    {
        m_yard.Floor(50, 50).Hero({}).Wall({ 10, 0, 2.25f }, { 4, 1.1f, 0.5f });
        m_yard.Entity("Butt", "Locator");
        // Centred on z = 12 and 1 deep, so its face is at z = 11.5. The box passes its hits to its
        // owner, and that is why AwaitHit asks the locator.
        m_yard.Entity("ButtBox", "HitBox", { 0, 5, 12 }).Set("Owner", "Butt").Set("Size", Vec3{ 50, 10, 1 });
    }

    static std::optional<HitMessage> AwaitHit()
    {
        HitMessage hit;
        // Gives up after a second, and the empty result then means that nothing reached the butt.
        if (RunUntil([&] { return ReceiveHit(&Find<Locator>("Butt")->m_handle, &hit); }, 1))
            return hit;
        return {};
    }

    // Turns the view until the reticule is on that point, or on what hides it.
    static void LookAt(const Vec3& point)
    {
        FollowCamera& view = *FollowCamera::Find();
        // Once is not enough: the camera moves as it turns, which changes the direction to the
        // point. Each round corrects what the last one left.
        for (int i = 0; i < 10; ++i)
        {
            const Vec3 wanted = (point - view.m_matrix.GetTranslation()).Normalized();
            const Vec3 ahead = view.m_matrix.GetRow(2);
            // Angles about the vertical, measured from z towards x. If the view looks along z and
            // the point lies at equal x and z from it, the turn is 45 degrees.
            const float turn = std::atan2(wanted.x, wanted.z) - std::atan2(ahead.x, ahead.z);
            view.m_offsetDirection = RotateAboutVertical(view.m_offsetDirection, turn);
            // A greater pitch looks further down. From a level view to a direction with y = -0.5
            // it grows by asin(0.5), about 0.52.
            view.m_pitch += std::asin(ahead.y) - std::asin(wanted.y);
            Run(0.2f);
        }
    }

    // Where it strikes.
    static Vec3 CastOnce()
    {
        Click(MouseButton::Left);
        // Copied right after the click, so it names this cast and can still be asked for when the
        // spell is gone.
        const GDBHandle cast = Hero().m_castControl.m_lastCastSpell;
        Vec3 end = {};
        RunUntil(
            [&]
            {
                const LiveSpell* const spell = SpellsMgr::FindSpell(&cast);
                // The position is noted in every round, because the spell may vanish between two
                // of them; the last one seen is then the result. If no shot ever appears, the
                // result is the origin.
                if (spell && spell->m_shotCount > 0)
                    end = spell->m_shots[0].m_position;
                return !spell || (spell->m_shotCount > 0 && spell->m_shots[0].m_spent);
            },
            2);
        return end;
    }

    // How much health he loses while the turret fires.
    static float StandFire()
    {
        // Filled up first, so that the difference at the end is the loss of this call alone.
        Hero().m_health = Hero().m_maximumHealth;
        Find<Turret>("Turret")->m_enabled = true;
        Run(1.5f);
        Find<Turret>("Turret")->m_enabled = false;
        // Lets the shots that are still in the air arrive before the loss is read.
        Run(1);
        return Hero().m_maximumHealth - Hero().m_health;
    }

    Location m_yard;
};

TEST_F(HeroCastScene, HeHitsWhatTheReticuleIsOn)
{
    Enter(m_yard);
    const struct
    {
        const char* m_pStance;
        void (*m_pfnTake)();
        // Which of the two cover flags the hit must carry; both must be absent when he stands in
        // the open.
        std::uint32_t m_coverFlags;
    } cases[] = {
        { "at ease", [] {}, 0 },
        { "aiming", [] { Hold(MouseButton::Right); }, 0 },
        { "with his back to it", [] { HoldFor('S', 0.5f); }, 0 },
        { "hidden",
          []
          {
              PutAt(BehindLowWall);
              Press(VK_SPACE);
          },
          SPELL_FLAG_FROM_COVER | SPELL_FLAG_BLIND_FIRE },
        { "over his cover",
          []
          {
              PutAt(BehindLowWall);
              Press(VK_SPACE);
              Hold(MouseButton::Right);
          },
          SPELL_FLAG_FROM_COVER },
    };
    // Every stance is tried at every frame length, since the aim must not depend on it.
    for (const int milliseconds : FrameTimes)
        for (const auto& c : cases)
        {
            SCOPED_TRACE(testing::Message() << c.m_pStance << ", " << milliseconds);
            SetFrameTime(milliseconds);
            // The case before may have left a button down or him behind the wall, so each starts
            // from the same state.
            Machine::ReleaseAllControls();
            PutAt({});
            c.m_pfnTake();
            Run(2);
            Click(MouseButton::Left);
            const std::optional<HitMessage> hit = AwaitHit();
            // Both are dereferenced below, so the test cannot go on without them.
            ASSERT_TRUE(hit && CameraMgr::GetActiveCameraAimPoint());
            EXPECT_LT(Distance(hit->m_point, *CameraMgr::GetActiveCameraAimPoint()), 0.2f);
            const Matrix44& view = *CameraMgr::GetActiveCameraMatrix(); // the reticule is in its middle
            // The cross product with the unit view direction gives the distance from the line of
            // sight: a point 10 ahead and 0.1 aside gives 0.1.
            EXPECT_LT((hit->m_point - view.GetTranslation()).Cross(view.GetRow(2)).Length(), 0.2f);
            EXPECT_EQ(hit->m_flags & (SPELL_FLAG_FROM_COVER | SPELL_FLAG_BLIND_FIRE), c.m_coverFlags);
        }
}

TEST_F(HeroCastScene, BehindHisCoverHeCastsOverItAndNotIntoIt)
{
    Enter(m_yard);
    Hero().m_loadout.AddSpell(SPELL_IGNIVEX, "Ignivex_Aldren");
    Press('4');
    const auto restsOnTheWall = []
    {
        const Vec3* const point = CameraMgr::GetActiveCameraAimPoint();
        // Above 0.2 it is not the floor, and below z = 3 it is nothing beyond the wall, which ends
        // at 2.5.
        return point && point->y > 0.2f && point->z < 3;
    };
    for (const bool isAiming : { false, true })
    {
        SCOPED_TRACE(isAiming);
        PutAt(BehindLowWall);
        Press(VK_SPACE);
        Run(1);
        FollowCamera& view = *FollowCamera::Find();
        if (isAiming) // along the wall: there it is in the way of a low aim
        {
            Hold(MouseButton::Right);
            view.m_offsetDirection = RotateAboutVertical({ 0, 0, 1 }, 230 * DegreesToRadians);
        }
        float pitch = 0;
        do
        {
            // Lowers the view by 0.05 at a time from a value kept here, so whatever the camera
            // does to its pitch in between does not add up.
            view.m_pitch = pitch += 0.05f;
            Run(0.5f);
        } while (!restsOnTheWall() && pitch < 1);
        // The loop also ends at a pitch of 1 without having found the wall.
        ASSERT_TRUE(restsOnTheWall());
        Click(MouseButton::Left);
        // Being knocked down would show that the spell burst on his own cover.
        EXPECT_FALSE(RunUntil([] { return Hero().GetState() == PLR_STATE_KNOCKED_DOWN; }, 3.5f));
        // Without this the check above would also pass if he had not cast at all.
        EXPECT_EQ(Hero().GetLastCastSpellType(), SPELL_IGNIVEX);
        Press(VK_SPACE);
        Run(1);
    }
}

TEST_F(HeroCastScene, FromBehindALowWallHeHitsWhatTheReticuleIsOn)
{
    // Reaches from x = -22 to -2, so that each target below has its own stretch of cover before
    // it.
    m_yard.Wall({ -12, 0, 2.25f }, { 20, 1.1f, 0.5f });
    for (const float distance : { 1.0f, 2.0f })
    {
        const std::string number = std::to_string(static_cast<int>(distance));
        // The far face of the wall is at 2.5, so this is where the front of each target stands: at
        // 3.5 and at 4.5. Half its depth is added to get its middle.
        const float z = 2.5f + distance;
        AddCrate(m_yard.m_pack, m_yard.m_level, "Crate" + number,
                 { -21 + distance * 2, 0, z + CrateSize / 2 });
        AddBarrel(m_yard.m_pack, m_yard.m_level, "Barrel" + number, { -15 + distance * 2, 0, z + 0.3f });
        AddBreakableWall(m_yard.m_pack, m_yard.m_level, "Wall" + number,
                         { -12 + distance * 3.5f, 0, z + 0.25f });
    }
    Enter(m_yard);
    const struct
    {
        const char* m_pTarget;
        Vec3 m_point;
        float m_z; // of the hero; up to 1 he takes cover
    } cases[] = {
        { "crate", { -19, 0.8f, 3.6f }, 1 },
        { "crate further on", { -17, 0.6f, 4.6f }, 1 },
        { "barrel", { -13, 0.7f, 3.6f }, 1 },
        { "barrel further on", { -11, 0.7f, 4.6f }, 1 },
        { "breakable wall", { -8.5f, 0.9f, 3.5f }, 1 },
        { "breakable wall further on", { -5, 0.9f, 4.5f }, 1 },
        { "feet", { 10, 0.45f, 9.7f }, -4 },
    };
    // Stands behind the first low wall, for the last case, which aims at his feet.
    Fighter::Spawn({ 10, 0, 10 });
    SetFrameTime(100);
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.m_pTarget);
        Machine::ReleaseAllControls();
        Run(1.5f); // until he no longer turns to the view, nor that to what he aimed at
        PutAt({ c.m_point.x, 0, c.m_z });
        // The last case has z = -4, where the hero stays in the open and shoots over the wall from
        // a distance.
        if (c.m_z > 0)
            Press(VK_SPACE);
        Run(0.4f);
        EXPECT_EQ(Hero().IsInCover(), c.m_z > 0);
        Hold(MouseButton::Right);
        LookAt(c.m_point);
        const Vec3 cross = *CameraMgr::GetActiveCameraAimPoint();
        // Shows first that the wall does not hide the target from the view. The next check then
        // compares the strike with the reticule and not with the wanted point.
        EXPECT_LT(Distance(cross, c.m_point), 0.5f);
        EXPECT_LT(Distance(CastOnce(), cross), 0.2f);
    }
}

TEST_F(HeroCastScene, AWallBeforeHimTakesHisSpellWhereTheReticuleIs)
{
    m_yard.Wall({ -10, 0, 2.25f }, { 8, 5, 0.5f });
    Enter(m_yard);
    Hold(MouseButton::Right);
    for (const float distance : { 0.5f, 1.0f, 1.5f })
        for (const float aside : { 0.5f, 1.5f })
        {
            SCOPED_TRACE(testing::Message() << distance << ", " << aside);
            // The near face is at z = 2, so distance is the room between him and the wall.
            PutAt({ -10, 0, 2 - distance });
            LookAt({ -10 + aside, 2.6f, 2 });
            // Copied before the cast, which may move the view.
            const Vec3 cross = *CameraMgr::GetActiveCameraAimPoint();
            EXPECT_LT(Distance(CastOnce(), cross), 0.2f);
            Run(1);
        }
}

TEST_F(HeroCastScene, ThroughAFriendHeHitsWhatIsBehindHimInTheView)
{
    Enter(m_yard);
    Hold(MouseButton::Right);
    const Fighter& companion = Fighter::Spawn({ 0.4f, 0, 2.5f }, TargetCategory::Good);
    LookAt(companion.GetHead());
    // Makes sure that the reticule really is on the friend; otherwise a hit on the butt would
    // prove nothing.
    ASSERT_EQ(CameraMgr::GetAimedEntity().m_id, companion.m_handle.m_id);
    Click(MouseButton::Left);
    const std::optional<HitMessage> hit = AwaitHit();
    ASSERT_TRUE(hit);
    const Matrix44& view = *CameraMgr::GetActiveCameraMatrix();
    // Measured from the line of sight, because with the friend in the way the aim point need not
    // be on the butt.
    EXPECT_LT((hit->m_point - view.GetTranslation()).Cross(view.GetRow(2)).Length(), 0.2f);
}

// It would hide the reticule there.
TEST_F(HeroCastScene, AChargedSpellGlowsInHisHandAlsoWhenItWillStartBesideHisHead)
{
    Enter(m_yard);
    Hero().m_loadout.AddSpell(SPELL_DISARMIS, "Disarmis_Aldren");
    Press('3');
    PutAt({ 10, 0, -1.5f });
    Hold(MouseButton::Right);
    LookAt({ 10.5f, 0, 11 });
    // Held down and not clicked, so the spell stays with him and can be looked at.
    Hold(MouseButton::Left);
    Run(0.5f);
    const LiveSpell* const spell = SpellsMgr::FindSpell(&Hero().m_castControl.m_lastCastSpell);
    ASSERT_TRUE(spell);
    const Vec3 hand = Hero().m_wandMatrix.GetTranslation();
    // The spell itself waits well away from the hand, and yet its effect has to be in the hand.
    // The two places are therefore separate, and both are checked.
    EXPECT_GT(Distance(spell->GetPosition(), hand), 0.5f);
    Vec3 glow = {};
    EntityRef<GameEffect>(spell->m_heldEffect).Get()->GetPosition(&glow);
    EXPECT_LT(Distance(glow, hand), 0.05f);
}

TEST_F(HeroCastScene, JustHitHeStillCastsOverHisCover)
{
    Enter(m_yard);
    SetFrameTime(100);
    PutAt(BehindLowWall);
    Press(VK_SPACE);
    Run(1);
    Hold(MouseButton::Right);
    for (int frames = 0; frames < 6; ++frames)
    {
        SCOPED_TRACE(frames);
        Run(1);
        Strike(MakeHit(1));
        // Casts from none to five frames after the hit, which at 100 ms each covers the first half
        // second of his reaction.
        Step(frames);
        Click(MouseButton::Left);
        EXPECT_TRUE(AwaitHit());
    }
}

TEST_F(HeroCastScene, HisWandDoesNotReachThroughAWall)
{
    // Only 0.05 thick, so that an outstretched wand could easily come out on its far side.
    m_yard.Wall({ 0, 0, 2 }, { 8, 4, 0.05f });
    Enter(m_yard);
    Hold(MouseButton::Right);
    HoldFor('W', 1.5f);
    Click(MouseButton::Left);
    EXPECT_FALSE(AwaitHit());
    // Proves that he did cast, and that it was the wall that kept the spell from the butt.
    EXPECT_EQ(Hero().GetLastCastSpellType(), SPELL_TORPEX);
}

TEST_F(HeroCastScene, HeKeepsFacingTheViewWhileHeAimsAndMoves)
{
    Enter(m_yard);
    Hold(MouseButton::Right);
    Hold('A');
    Hold(VK_SPACE);
    Run(1);
    TakePicture("hero_strafes");
    EXPECT_NEAR(Hero().m_velocity.Length(), 2.2f, 0.01f);
    // No part of the movement goes forward or back: he goes sideways while he faces the view.
    EXPECT_NEAR(Hero().m_velocity.Dot(Hero().GetForward()), 0, 0.05f);
    // The wand is held out in front of him, not at his side.
    EXPECT_GT((Hero().m_wandMatrix.GetTranslation() - Where()).Dot(Hero().GetForward()), 0.6f);
    Click(MouseButton::Left);
    Run(0.14f);
    TakePicture("hero_casts");
}

TEST_F(HeroCastScene, WithoutLeaveHeLetsGoAndOnlyAScriptCastsForHim)
{
    Enter(m_yard);
    Hold(VK_LSHIFT);
    Run(0.5f);
    EXPECT_EQ(Hero().m_castControl.m_state, CAST_SHIELDING);
    Hero().m_permissions.m_cast = false;
    Click(MouseButton::Left);
    // Losing the permission has ended the shield, and the click has not started a cast.
    EXPECT_EQ(Hero().m_castControl.m_state, CAST_IDLE);
    EXPECT_FALSE(AwaitHit());

    // On the face of the butt. The permission is still withdrawn when the script casts at it.
    const Vec3 mark = { -6, 3, 11.5f };
    Hero().CastSpellAtPoint(mark, mark - Where());
    const std::optional<HitMessage> hit = AwaitHit();
    ASSERT_TRUE(hit);
    EXPECT_LT(Distance(hit->m_point, mark), 0.2f);
}

TEST_F(HeroCastScene, ShieldAndCoverKeepATurretsShotsOff)
{
    m_yard.Entity("Turret", "Turret", { 10, 1.2f, 10 })
        .Set("Target", "Aldren")
        .Set("ScriptedSpell", "Dolorix")
        .Set("NumberOfShots", -1)
        .Set("ShotRepeatTime", 0.5f);
    Enter(m_yard);
    PutAt({ 0, 0, 1 });
    // The measure for the rest: unprotected he does lose health here, so the zeros below are due
    // to shield and cover.
    EXPECT_GT(StandFire(), 0);

    Hold(VK_LSHIFT);
    Run(0.6f);
    EXPECT_EQ(StandFire(), 0);
    TakePicture("hero_shields");
    // Melee is tried by hand, as the turret only sends spells. The hit must be recorded as blocked
    // besides costing no health.
    HitMessage blow = MakeHit(10);
    blow.m_spellType = SPELL_MELEE;
    Strike(blow);
    EXPECT_TRUE(Hero().m_lastHit.m_blocked);
    EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth);
    Release(VK_LSHIFT);

    PutAt(BehindLowWall);
    Press(VK_SPACE);
    Run(0.5f);
    EXPECT_EQ(StandFire(), 0);
}

TEST_F(HeroCastScene, AKillFromCoverCountsAsOne)
{
    Enter(m_yard);
    PutAt(BehindLowWall);
    Press(VK_SPACE);
    Hold(MouseButton::Right);
    // The line for the fighter is taken from the view, which must have come to rest by then.
    Run(1.5f);
    const Vec3 eye = *CameraMgr::GetActiveCameraPosition();
    // At 0.7 of the way from the eye to the aim point, so the fighter stands in the line of the
    // shot. He is spawned lower by WorldUp, which puts his body on the line and not his feet.
    const Vec3 onTheLine = eye + (*CameraMgr::GetActiveCameraAimPoint() - eye) * 0.7f;
    Fighter::Spawn(onTheLine - WorldUp).m_health = 1;
    Step();
    Click(MouseButton::Left);
    Run(0.6f);
    const PlayerStatsData& stats = PlayerStats::Get();
    // One kill, counted as from cover but not as blind fire, because he was aiming.
    EXPECT_EQ(std::tuple(Hero().m_killCount, stats.m_defeatedFromCover, stats.m_defeatedByBlindFire),
              std::tuple(1, 1, 0));
}
