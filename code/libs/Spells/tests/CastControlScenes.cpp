// The cast control, and what it has to do with animation, vehicles, cameras and scores.
#include "Camera/CameraMgr.h"
#include "Game/FrontEnd.h"
#include "MissionMgr/ChallengeMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerSideCar.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Props.h"
#include "Spells/tests/SpellSceneTest.h"

namespace
{
class SpellControlScene : public SpellSceneTest
{
protected:
    static SpellCastControl& Control() { return Hero().m_castControl; }
};
}

TEST_F(SpellControlScene, AnAnimationsCueComesBeforeTheCastTime)
{
    // A second is far more than the 0.3 allowed below, so a release within that can only come from
    // the animation's cue.
    Describe("SlowBolt", "Torpex").Set("CastTime", 1);
    EnterYard();
    Hero().m_loadout.SetSpellByName(SPELL_TORPEX, "SlowBolt");
    for (const int frameTime : FrameTimes)
    {
        SetFrameTime(frameTime);
        HeroCastsAt({ 0, 20, 20 }, 0);
        Step();
        EXPECT_EQ(Control().m_state, CAST_RELEASING) << frameTime; // the last cue is forgotten
        EXPECT_TRUE(RunUntil([] { return Control().m_state == CAST_IDLE; }, 0.3f)) << frameTime;
        EXPECT_EQ(Get(Control().m_lastCastSpell).m_phase, SPELL_ACTIVE);
        Run(0.5f);
    }

    // Without his gesture there is no cue.
    SetFrameTime(20);
    const SpellSlot slow = Hero().m_loadout.m_current;
    ASSERT_TRUE(Control().Cast({ .m_type = slow.m_type, .m_descriptor = slow.m_descriptor }));
    // The two runs enclose the cast time of 1: still releasing at 0.96 and idle by 1.02.
    Run(0.96f);
    EXPECT_EQ(Control().m_state, CAST_RELEASING);
    Run(0.06f);
    EXPECT_EQ(Control().m_state, CAST_IDLE);
}

TEST_F(SpellControlScene, OnlyAShotFromTheSideCarTakesItsCastersSpeedAlong)
{
    m_yard.Add("Passenger").Set("EntityType", "PlayerSidecar").SetText("RenderMesh", "Aldren");
    EnterYard();
    const auto getShot = []
    {
        const GDBHandle& spell = Control().m_lastCastSpell;
        return Get(spell).GetShots().empty() ? nullptr : &Get(spell).GetShots().front();
    };
    // He has just been moving on foot, yet his shot must carry no velocity but its own.
    HoldFor('D', 0.5f);
    HeroCastsAt({ 0, 20, 20 }, 0.14f);
    ASSERT_TRUE(getShot());
    EXPECT_TRUE(getShot()->m_carrierVelocity.IsZero());

    ReplacePlayer("Passenger");
    Matrix44 place = MatrixIdentity;
    for (const int frameTime : FrameTimes)
    {
        const auto ride = [&](int milliseconds)
        {
            SetFrameTime(milliseconds);
            // Ten a second whatever the frame time: a frame of 20 ms moves him 0.2, and one of 0
            // ms not at all.
            place.SetTranslation(place.GetTranslation() + Vec3{ 0.01f * milliseconds, 0, 0 });
            PlayerSideCar::ApplyFrontEndLink(&Hero(), place, nullptr);
            Step();
        };
        // The last frame has neither time nor distance, and the speed measured before it has to
        // survive.
        for (const int milliseconds : { frameTime, frameTime, frameTime, 0 })
            ride(milliseconds);
        // So far ahead that the aim is all but parallel to z, which puts nearly all of the shot's
        // own speed on that axis.
        HeroCastsAt(Where() + Vec3{ 0, 1, 500 }, 0);
        for (int frame = 0; frame < 20 && !getShot(); ++frame)
            ride(frameTime);
        ASSERT_TRUE(getShot());
        // The ride's 10 along x is added to the shot's 70 ahead; the margin of 3 allows for small
        // differences in aim.
        EXPECT_LT(Distance(getShot()->GetVelocity(), { 10, 0, 70 }), 3) << frameTime;
    }
}

TEST_F(SpellControlScene, TheShotCameraWatchesAVictimButNoWall)
{
    Describe("Dramatic", "Torpex").Set("ShotCamera", true).Set("Damage", 1);
    // Stands behind the soldier, at 14 against his 10, and takes the shot once he is removed.
    m_yard.Wall({ 0, 0, 14 }, { 10, 5, 0.5f });
    AddSplineCamera(m_yard.m_level, "Chase", { { 0.5f, 1.5f, -5 }, { 0.5f, 1.5f, 5 } },
                    { { 0.5f, 1.5f, 10 }, { 0.5f, 1.5f, 20 } }, 0)
        .Set("UseReticule", true);
    EnterYard();
    const auto isWatched = []
    {
        Run(0.2f);
        Click(MouseButton::Left);
        return RunUntil([] { return CameraMgr::GetActiveCameraType() == CAMERA_SHOT; }, 0.5f);
    };
    const Vec3 aimPoint = *CameraMgr::GetActiveCameraAimPoint();
    // Takes his place from the camera's aim point, so that a plain click is aimed at him.
    Fighter& soldier = Fighter::Spawn({ aimPoint.x, aimPoint.y - 1, 10 });
    EXPECT_FALSE(isWatched()); // his usual spell does not ask for it

    Hero().m_loadout.SetSpellByName(SPELL_TORPEX, "Dramatic");
    ASSERT_TRUE(isWatched());
    EXPECT_TRUE(RunUntil([] { return CameraMgr::GetActiveCameraType() == CAMERA_FOLLOW; }, 1));
    // One hit from each cast, so the first went unwatched because of its spell and not because it
    // missed.
    EXPECT_EQ(soldier.m_hits.size(), 2u);

    CameraMgr::ActivateByType(CAMERA_SPLINE);
    // The spell still asks for the shot camera, but must not get it while the spline camera is in
    // use.
    for (int cast = 0; cast < 2; ++cast)
        EXPECT_FALSE(isWatched());
    // The casts did take him as their target, so the camera stayed away for another reason than a
    // lost victim.
    EXPECT_EQ(Hero().m_castControl.m_lastCastTarget.m_id, soldier.m_handle.m_id);
    CameraMgr::DeactivateByType(CAMERA_SPLINE);
    Step();
    EXPECT_EQ(CameraMgr::GetActiveCameraType(), CAMERA_FOLLOW) << "it does not look back at old victims";

    soldier.Remove();
    // The same spell and the same aim, with only the wall left to hit.
    EXPECT_FALSE(isWatched());
}

TEST_F(SpellControlScene, AChallengeCountsHisOwnShotsAndTheirHitsOnEnemies)
{
    AddBrazier(m_yard.m_pack, m_yard.m_level, "Brazier", { -12, 0, 6 });
    Provide(m_yard, 0);
    FrontEnd::RequestStart(1, true);
    ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetFirstPlayer() && !IsInMainMenu(); }));
    Run(1);
    ASSERT_TRUE(MissionMgr::IsChallengeMode());
    const auto expectScore = [](float hits, float shots, int spellTypes)
    {
        ChallengeScore score;
        MissionMgr::ComputeChallengeScore(&score, 0);
        // A percentage: 1 hit of 2 shots is 50, and 3 of 4 is 75.
        EXPECT_FLOAT_EQ(score.m_accuracy, 100 * hits / shots) << hits << " of " << shots;
        EXPECT_EQ(score.m_spellTypes, spellTypes);
    };
    const Fighter& soldier = Fighter::Spawn({ 2, 0, 4 });
    const Fighter& beast = Fighter::Spawn({ -2, 0, 4 }, TargetCategory::Wild);
    const Fighter& companion = Fighter::Spawn({ 6, 0, 4 }, TargetCategory::Good);

    HeroCastsAt(soldier.GetChest());
    HeroCastsAt(beast.GetChest());
    // The shot at the beast counts as a shot but not as a hit, since it is wild and no enemy. Both
    // were Torpex, so there is one type.
    expectScore(1, 2, 1);

    // Neither a companion's shot nor one that his shield sends back.
    Launch(companion, SPELL_TORPEX, "Torpex_Dallin", soldier.GetChest());
    Hold(VK_LSHIFT);
    // The shield has to be up before the soldier fires, or the shot would strike the hero instead
    // of being sent back.
    ASSERT_TRUE(RunUntil([] { return Control().m_state == CAST_SHIELDING; }));
    Launch(soldier, SPELL_TORPEX, "Torpex_Grimcloak", HerosChest());
    Run(1);
    Release(VK_LSHIFT);
    Step(2);
    // His first hit, the companion's and the one sent back. Both of the others landed, so an
    // unchanged score below means that they weren't counted.
    ASSERT_EQ(soldier.m_hits.size(), 3u);
    expectScore(1, 2, 1);

    // Once each, for all the blasts.
    Select(SPELL_IGNIVEX);
    HeroCastsAt(soldier.GetChest(), 3.5f);
    // One cast adds one shot and one hit, however many blasts reach him, and Ignivex is the second
    // type.
    expectScore(2, 3, 2);
    HeroCastsAt({ -12, BrazierHeight, 6 }, 2);
    // The brazier counts as a hit, which makes 3 of 4, while the types stay at two.
    expectScore(3, 4, 2);
}
