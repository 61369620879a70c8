/*
 * Checks that scripts, cut-scenes, bosses and chase cameras can take the hero over and hand him
 * back. The scenes set the same fields and call the same methods on him that such code would,
 * often with a key held or a blow sent, to see that the player's input and hits do not break in.
 * They then read his place, state, animation, squad and camera.
 */
#include "AI/SquadMgr.h"
#include "AI/tests/Walker.h"
#include "AnimMgr/AnimObj.h"
#include "Camera/CameraMgr.h"
#include "Entity/GameEffect.h"
#include "MissionMgr/Mission.h"
#include "Player/PlayerSideCar.h"
#include "Player/tests/HeroSceneTest.h"
#include "Region/EventRecord.h"
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Hero.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeGameLink.h"
#include "tests/scene/Pretend.h"

// What missions and cut-scenes do with him.
class HeroScriptScene : public HeroSceneTest
{
protected:
    // The wall is right ahead of his starting place, so pressing space there takes him into cover.
    HeroScriptScene() { m_yard.Floor(40, 40).Hero({}).Wall({ 0, 0, 1.25f }, { 4, 1.1f, 0.5f }); }

    static std::string GetAnimation() { return Hero().m_pAnimObj->GetCurrentStateName(0); }

    Location m_yard;
};

TEST_F(HeroScriptScene, ATimelineTakesHimOutOfCoverAndAlongItsTrack)
{
    FrontEndPackage package;
    CeGameLink* const link = package.AddGameLink(CE_LINK_PLAYER, "Aldren");
    link->GetData<CePlacedLink>().m_places = 1;
    MovieWriter(package, "Flight").Animate(&link->m_position, { { 0, { 0, 0, 0 } }, { 2, { 8, 2, 0 } } });
    package.Write(m_yard.m_pack, "scene");
    Enter(m_yard);
    Press(VK_SPACE);
    ASSERT_TRUE(Hero().IsInCover());

    // He is in cover at this point, and taking control has to end that before the track can move
    // him.
    Hero().EnterTimelineControl();
    Hero().m_timeline.m_active = true;
    CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovieAndBind("Flight"), CE_PLAY_ONCE, 0, false, nullptr);
    // S stays down to the end of the scene. While the timeline is active, neither it nor the click
    // may have an effect.
    Hold('S');
    Click(MouseButton::Left);
    // One second more than the movie lasts, so he has to stay at its last place, (8, 2, 0).
    Run(3);
    EXPECT_FALSE(Hero().IsInCover());
    EXPECT_EQ(Hero().m_locomotion, LOCO_TIMELINE);
    EXPECT_EQ(Hero().GetLastCastSpellType(), SPELL_NONE);
    EXPECT_LT(Distance(Where(), { 8, 2, 0 }), 0.1f);

    Hero().m_timeline.m_active = false;
    Run(1);
    EXPECT_EQ(Hero().m_locomotion, LOCO_RUN);
    EXPECT_NEAR(Where().y, 0, 0.01f);
    // Freed in the air at y = 2, he has come down and run for one second on the key still held,
    // which makes the 4.2.
    EXPECT_NEAR(Distance(Where(), { 8, 0, 0 }), 4.2f, 0.3f);
}

TEST_F(HeroScriptScene, AnotherFigureTakesHisPlaceAndHisSquad)
{
    DefineHero(m_yard.m_pack, m_yard.m_level, "Player_Dallin", { .m_robe = 0x7A3A2C, .m_cape = 0x5A2818 })
        .SetPlace({ 10, 0, 0 }, 0);
    // The tripwire lies across the newcomer's path, so its sound shows that regions notice him
    // too.
    AddEvent(AddEventRegion(m_yard.m_level, "Tripwire", { 10, 0, 3 }), "ON_ENTER", "PlaySFX")
        .Set("SFXName", "Tripped");
    Enter(m_yard);
    const GDBHandle companion = Walker::Spawn("Companion", { 3, 0, -2 }, TargetCategory::Good)->m_handle;
    SquadMgr::GetPlayerSquad()->AddMember("Companion");
    const GDBHandle first = Hero().m_handle;
    Squad* const squad = SquadMgr::GetPlayerSquad();
    Hero().SetTimedMode(true);
    // He is replaced while in cover and in his timed mode, and neither may pass to the newcomer or
    // stay behind.
    Press(VK_SPACE);

    ReplacePlayer("Player_Dallin");
    HoldFor('W', 1.5f);
    TakePicture("hero_replaced");
    EXPECT_FALSE(PlayerMgr::FindPlayer(first) || Exists("FX_Luck"));
    EXPECT_GT(Where().z, 5);
    EXPECT_EQ(PlayerMgr::GetContext().m_pPlayer, &Hero());
    // The squad itself has to remain the same object and merely change its leader, so that the
    // companion keeps his place in it.
    ASSERT_EQ(SquadMgr::GetPlayerSquad(), squad);
    ASSERT_TRUE(squad->m_pLeader);
    EXPECT_EQ(squad->m_pLeader->m_entity.m_id, Hero().m_handle.m_id);
    SquadGoal goal;
    ASSERT_TRUE(squad->FindMember(&companion) && squad->GetLeaderFollowGoal(&companion, &goal));
    EXPECT_EQ(std::pair(goal.m_position, goal.m_maxDistance), std::pair(Where(), 5.0f));
    // One engaged enemy is enough to raise the distance from 5 to 10.
    g_pretend.m_engagedNpcs = 1; // in a fight they spread out
    squad->GetLeaderFollowGoal(&companion, &goal);
    EXPECT_EQ(goal.m_maxDistance, 10);
    // The former hero stood 10 to the side, so a camera left behind with him would be too far
    // away.
    EXPECT_LT(Distance(*CameraMgr::GetActiveCameraPosition(), Where()), 6);
    EXPECT_TRUE(WasHeard("Tripped"));
}

TEST_F(HeroScriptScene, ABossTurnsHisHead)
{
    Enter(m_yard);
    const auto getGaze = []
    {
        Run(1);
        Matrix44 pose;
        Hero().m_pAnimObj->GetBoneMatrix(&pose, Hero().m_pAnimObj->GetBoneIndex("Head"));
        // The bone's pose is relative to the figure, and the display matrix takes it into the
        // world. The face looks against the bone's third row, hence the minus.
        return -(pose * Hero().GetDisplayMatrix()).GetRow(2);
    };
    EXPECT_NEAR(getGaze().x, 0, 0.15f);
    Hero().m_lookAt.m_active = true;
    for (const float x : { 0.5f, -0.5f })
    {
        // The offset has length 1, as 0.25 + 0.75 = 1, and points 30 degrees to one side. The x of
        // his gaze should therefore equal x itself.
        Hero().m_lookAt.SetTarget(Hero().m_headPosition + Vec3{ x, 0, 0.866f }, Hero().m_headPosition);
        EXPECT_NEAR(getGaze().x, x, 0.15f);
    }
}

TEST_F(HeroScriptScene, InTheSideCarOnlyTheTrackMovesHim)
{
    m_yard.Add("Passenger").Set("EntityType", "PlayerSidecar").SetText("RenderMesh", "Aldren");
    Enter(m_yard);
    ReplacePlayer("Passenger");
    // In the side-car there is no current player, although he is still the first player, which is
    // why Hero() goes on working.
    EXPECT_FALSE(PlayerMgr::GetCurrentPlayer());

    Matrix44 place = MatrixIdentity;
    Hold('W');
    for (int frame = 1; frame <= 10; ++frame)
    {
        // A move of 0.2 in a frame of 0.02 s gives the speed of 10 expected below. W is held and
        // must add nothing.
        place.SetTranslation({ 0.2f * frame, 5, 0 });
        PlayerSideCar::ApplyFrontEndLink(&Hero(), place, nullptr);
        Step();
    }
    EXPECT_NEAR(Hero().m_velocity.x, 10, 0.01f);
    // The blow costs him health but may not throw him off the track or change his state. He also
    // stays at a height of 5 with no floor under him.
    Strike(MakeHit(10, SPELL_FLAG_KNOCK_DOWN));
    Run(0.5f);
    EXPECT_EQ(Where(), place.GetTranslation());
    EXPECT_EQ(Hero().GetState(), PLR_STATE_RIDE);
    EXPECT_LT(Hero().m_health, Hero().m_maximumHealth);
}

TEST_F(HeroScriptScene, StatesOfScriptsHoldHimUntilTheyLetHimGo)
{
    Enter(m_yard);
    // Held through the whole scene, so that each return of his freedom shows at once.
    Hold('S');
    for (const auto& [state, animation] :
         { std::pair(PLR_STATE_SNIPER, "Idle"), { PLR_STATE_PAIN_GRAB, "PainGrab" } })
    {
        const Vec3 place = Where();
        Hero().SetState(state);
        // The action fits just the second state. In the first one it must not replace the idle
        // animation.
        Hero().SetAction(PlayerAction::PainGrab);
        Strike(MakeHit(10, SPELL_FLAG_KNOCK_DOWN));
        Run(0.5f);
        EXPECT_EQ(Hero().GetState(), state);
        EXPECT_EQ(GetAnimation(), animation);
        EXPECT_EQ(Where(), place);
    }

    Matrix44 crystal = MatrixIdentity;
    // To his right, so he has to turn to positive x to face it.
    crystal.SetTranslation(Where() + Vec3{ 1, 1, 0 });
    Hero().m_permissions.m_move = false;
    Hero().StartSetExplosive(crystal);
    Run(2);
    EXPECT_EQ(GetAnimation(), "SetExplosive");
    EXPECT_NEAR(Hero().GetForward().x, 1, 0.01f);
    // The reference is taken while the charge exists. It yields null once the effect is gone,
    // which is how the end of the charge is seen below.
    const EntityRef<GameEffect> charge = Hero().m_explosive.m_heldEffect;
    ASSERT_TRUE(charge.Get());
    EXPECT_FALSE(charge.Get()->IsRunning());
    Hero().StopHeldCharge();
    // With S still down, the permission alone is enough to set him running again.
    Hero().m_permissions.m_move = true;
    Run(0.5f);
    EXPECT_FALSE(charge.Get());
    EXPECT_EQ(GetAnimation(), "Run");

    // In a duel the boss chooses his animations.
    Hero().m_duelStance = Hero().m_cinematicLock = true;
    // The request has to last for a second although S is held, so his own movement may not choose
    // the animation.
    Hero().m_pAnimObj->RequestState(0, "Wand_Duel", 100, 0);
    Run(1);
    EXPECT_EQ(GetAnimation(), "Wand_Duel");
}

TEST_F(HeroScriptScene, InAChaseHeRunsOnWhateverHitsHim)
{
    Location bridge;
    bridge.Floor(10, 140).Hero({});
    AddSplineCamera(bridge.m_level, "Chase", { { 0, 3, 6 }, { 0, 3, 36 }, { 0, 3, 66 } },
                    { { 0, 1, 0 }, { 0, 1, 30 }, { 0, 1, 60 } }, 0)
        .Set("IsFCA", true)
        .Set("ForceSprint", true);
    Enter(bridge);
    // Static, so that the mission and its script outlast the body of the test.
    static MissionRecord mission;
    static const MissionScript script = { "Chase script" };
    // Other missions are ended first, so that this one answers the query about the chase.
    GameDB::TerminateMissions();
    mission.Register(script, { .m_pfnQuery = [](void*, const EventRecord& query)
                               { return query.m_action == "IsFCAMission"; } });
    CameraMgr::ActivateByType(CAMERA_SPLINE);

    const auto expectGait = [](float speed, const char* animation)
    {
        // Long enough for a change of gait to settle before it is measured.
        Run(0.6f);
        EXPECT_NEAR(Hero().m_velocity.z, speed, 0.1f);
        EXPECT_EQ(GetAnimation(), animation);
    };
    // The cast must not slow the sprint that the camera forces. No key for running is held in this
    // scene.
    Click(MouseButton::Left);
    expectGait(7, "FCA_Sprint");
    EXPECT_GT(Hero().GetForward().z, 0.99f);
    TakePicture("hero_flees");
    Hero().TriggerFCAAnimation("StumbleLeft");
    expectGait(3.5f, "FCA_Stumble");
    // The stumble has to be over by itself after these 0.5 s and the 0.6 s inside expectGait.
    Run(0.5f);
    expectGait(7, "FCA_Sprint");
    // A state that would normally stop him becomes a stumble here, at half the sprint's speed.
    Hero().SetState(PLR_STATE_GETHIT);
    expectGait(3.5f, "FCA_Stumble");
    Run(0.5f);
    Hero().m_chase.m_forceCower = true;
    expectGait(3.5f, "FCA_Cower");
}

TEST_F(HeroScriptScene, TheLookButtonFindsAPointOfInterestOrTheNearestMarker)
{
    PlaceEffect(m_yard.m_level, "Far", "flare", { -18, 1, 0 }).Set("ObjectiveMarker", true);
    PlaceEffect(m_yard.m_level, "Near", "flare", { 12, 4, 0 }).Set("ObjectiveMarker", true);
    Enter(m_yard);
    const auto look = []
    {
        HoldFor(VK_TAB, 1.5f);
        // The third row of the camera's matrix is the direction of view.
        return CameraMgr::GetActiveCameraMatrix()->GetRow(2);
    };
    // Without guidance the view has to stay ahead, although both markers are there.
    PlayerMgr::MarkerGuidance = false;
    EXPECT_GT(look().z, 0.9f);
    PlayerMgr::MarkerGuidance = true;
    EXPECT_GT(look().x, 0.9f);
    // Now the marker is 1 to the side and 4 up. Seen from his feet, the straight direction would
    // have a y of 4 / sqrt(17), about 0.97, so the view has to be held down.
    PutAt({ 11, 0, 0 });
    EXPECT_LT(look().y, 0.4f) << "the sky";
    PutAt({});
    // The point lies 15 behind him and the near marker about 12 away, so it wins by rank and not
    // by distance.
    Hero().m_poi = { true, { 0, 1, -15 }, 40 };
    EXPECT_LT(look().z, -0.9f);
}
