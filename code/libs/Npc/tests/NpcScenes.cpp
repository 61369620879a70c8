/*
 * Plays small levels with posed figures, guides, bystanders, a rider and an improvised fighter,
 * and checks how they stand, walk, talk, panic and take hits. A test fills a Location, calls Enter
 * to load it, and lets time pass with Run, RunUntil or Step before it looks at the result. The
 * fixture's helpers look an entity up by name at each call, so they serve only while it exists.
 * After Enter, changes go through KillEntity, CreateEntity or the objects themselves.
 */
#include "AnimMgr/AnimObj.h"
#include "GameUtils/GameUtils.h"
#include "InteractionMgr/InteractionMgr.h"
#include "Npc/BramholdBikeNPC.h"
#include "Npc/NeutralNPC.h"
#include "Npc/PathFollowNPC.h"
#include "PathMgr/Path.h"
#include "Physics/SpPortalMgr.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/People.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/CollisionMeshData.h"
#include "SampleData/Formats/MeshData.h"
#include "SampleData/Formats/PathData.h"
#include "SampleData/Formats/PortalData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/SceneTest.h"

namespace
{
// The green channel, 0x6E = 110, stands 50 above the other two, 0x3C = 60. The portal scene finds
// the guide on a picture by that lead, so another colour would have to keep it.
const PersonLook Green = { .m_robe = 0x3C6E3C, .m_hasCape = false, .m_hasWand = false };

// It is 20 m wide, begins at z = -2 and rises by a fifth.
float GetRampHeight(float z)
{
    return (z + 2) / 5;
}

void AddRamp(Location& location)
{
    MeshSetData ramp;
    // The corner lies at z = 14, 3.2 m up, and the second edge runs 16 m back and 3.2 m down, so
    // the quad ends at z = -2 level with the floor.
    ramp.AddMesh().AddQuad({ -10, GetRampHeight(14), 14 }, { 20, 0, 0 }, { 0, -GetRampHeight(14), -16 },
                           ramp.AddMaterial({ .m_textures = { { "t_colour", "planks" } } }));
    ramp.Write(location.m_pack, "ramp");
    CollisionMeshData().AddMeshSet(ramp).Write(location.m_pack, "ramp");
    location.Entity("Ramp", "Terrain").SetText("RenderMesh", "ramp").SetText("CollisionMesh", "ramp");
}

class NpcScene : public SceneTest
{
protected:
    // Returns a std::string, so that the states of several figures can be joined with + and
    // compared at once. The animation object is used unchecked, so the figure must have one.
    static std::string GetState(const char* name)
    {
        return Find<NPC>(name)->m_pAnimObj->GetCurrentStateName(-1);
    }
    static Vec3 GetPosition(const char* name) { return Find<NPC>(name)->GetPosition(); }
    static void MoveHero(const Vec3& position)
    {
        PlayerMgr::GetCurrentPlayer()->m_worldMatrix.SetTranslation(position);
    }

    // The hero is named as sender, so this needs a level with a hero. The ricochet flag is what
    // the fighter's test later finds counted in m_defeatedByRicochet.
    static void Hit(const char* name, float damage)
    {
        HitMessage hit;
        hit.m_bodyDamage = damage;
        hit.m_sender = PlayerMgr::GetCurrentPlayer()->m_handle;
        hit.m_flags = SPELL_FLAG_RICOCHET;
        EventSys::Send(&Find<NPC>(name)->m_handle, &hit);
    }
};
}

TEST_F(NpcScene, FiguresHoldTheirPosesWhereTheyWerePlaced)
{
    const std::pair<const char*, const char*> figures[] = {
        { "SnarlockAnimNPC", "StandWithVelmira" },
        { "VelmiraAnimNPC", "Prone" },
        { "TobbinAnimNPC", "Prone" },
        { "MalgrithAnimNPC", "Hover" },
        { "OberwynAnimNPC", "Idle" },
    };
    Location yard;
    yard.Floor(20, 20).Hero({ 0, 0, -5 });
    // The exchange hands out x and then moves it on by 2, so the five stand at x = -4, -2, 0, 2
    // and 4. The loop after the hits counts in the same way and must be changed along with this
    // one.
    for (float x = -4; const auto& [type, pose] : figures)
        AddCharacter(yard.m_pack, yard.m_level, type, type, Green, { std::exchange(x, x + 2), 0, 0 }, 90);
    AddEffects(yard.m_pack);
    DefineEffect(yard.m_level, "VFX_GloomshardMalgrith_Eyes", "sparks");
    yard.Entity("NoMesh", "OberwynAnimNPC");
    yard.Entity("NoTree", "VelmiraAnimNPC", { 0, 0, 3 }).SetText("SkinMesh", "TobbinAnimNPC");
    Enter(yard);

    for (const auto& [type, pose] : figures)
        Hit(type, 100);
    Run(3);
    for (float x = -4; const auto& [type, pose] : figures)
    {
        EXPECT_EQ(GetState(type), pose);
        EXPECT_LT(Distance(GetPosition(type), { std::exchange(x, x + 2), 0, 0 }), 0.01f) << type;
        EXPECT_GT(Find<NPC>(type)->GetForward().x, 0.99f) << type;
    }
    EXPECT_FALSE(Find<NPC>("NoMesh")->m_pModel);
    EXPECT_EQ(FriendMgr::GetCount(), 0);
    TakePicture("figures");
}

TEST_F(NpcScene, AGuideLeadsWhileTheHeroKeepsUpAndGoesAtTheEnd)
{
    Location yard;
    yard.Floor(40, 40).Hero({ -2, 0, -2 });
    AddEffects(yard.m_pack);
    DefineEffect(yard.m_level, "Glow", "torch");
    AddGuide(yard.m_pack, yard.m_level, "Guide", Green, { { 0, 0, 0 }, { 0, 0, 10 }, { 10, 0, 10 } }, 6)
        .SetItems("EffectBone", { "Root|Hips|LeftHand", "NoSuchBone" })
        .SetItems("GameEffect", { "Glow", "Glow" });
    // No path has this name. Having no path must not count as having reached the end of one, or
    // Kill would remove the figure; the last line of the test looks for that.
    AddCharacter(yard.m_pack, yard.m_level, "Lost", "PathFollowNPC", Green, { 5, 0, 0 })
        .Set("Path", "Nowhere")
        .Set("PathType", "OneWayPath")
        .Set("EndOfPathBehavior", "Kill");
    Enter(yard);
    EXPECT_EQ(Find<PathFollowNPC>("Guide")->m_lstAttachedEffects.GetCount(), 1);

    Run(8);
    EXPECT_EQ(GetState("Guide"), "Idle");
    // The hero stays at (-2, -2) while the guide walks along x = 0, so the 6 m given to AddGuide
    // are reached at about z = 3.7. The tolerance leaves room for the last steps.
    EXPECT_NEAR(Distance(GetPosition("Guide"), { -2, 0, -2 }), 6.2f, 0.4f);
    TakePicture("guide");

    // From (3, 7) the corner at (0, 10) is 4.2 m away, within the 6 m, so the guide goes on. The
    // end at (10, 10) would be 7.6 m away, so the hero has to move once more before the guide can
    // arrive and be removed.
    MoveHero({ 3, 0, 7 });
    ASSERT_TRUE(RunUntil([] { return GetPosition("Guide").x > 6; }, 12));
    EXPECT_GT(Find<NPC>("Guide")->GetForward().x, 0.9f);
    EXPECT_NEAR(Find<NPC>("Guide")->m_velocity.Length(), Person::WalkSpeed, 0.4f);
    MoveHero({ 8, 0, 7 });
    EXPECT_TRUE(RunUntil([] { return !Exists("Guide"); }, 4));
    EXPECT_TRUE(Exists("Lost"));
}

TEST_F(NpcScene, WhoHasNoTetherWalksToTheEndOfThePathAndPausesOnTheWay)
{
    Location yard;
    yard.Floor(30, 30).Hero({ -4, 0, -4 });
    LevelData::Node& way = yard.Entity("Way", "Path");
    DescribePath(way, { { 0, 0, 0 }, { 0, 0, 3 }, { 0, 0, 8 } });
    DescribePause(way, 1, 2);
    AddCharacter(yard.m_pack, yard.m_level, "Spirit", "PathFollowNPC", Green, {})
        .Set("Path", "Way")
        .Set("PathType", "OneWayPath");
    Enter(yard);
    const PathFollower& follower = Find<NPC>("Spirit")->m_follower;
    ASSERT_TRUE(RunUntil([&] { return follower.m_waiting; }, 5));
    Run(1);
    EXPECT_EQ(GetState("Spirit"), "Idle");
    TakePicture("spirit pauses");
    ASSERT_TRUE(RunUntil([] { return GetPosition("Spirit").z > 7.9f; }, 10));
    Run(3);
    EXPECT_EQ(GetState("Spirit"), "Idle");
    EXPECT_NEAR(GetPosition("Spirit").z, 8, 0.3f);
}

TEST_F(NpcScene, OnlyTheEndOfItsPathRemovesAGuide)
{
    Location yard;
    yard.Floor(40, 40).Hero({ -2, 0, -2 });
    for (float x = 0; const char* name : { "Steady", "Stopped", "Pathless" })
    {
        AddGuide(yard.m_pack, yard.m_level, name, Green, { { x, 0, -10 }, { x, 0, 0 }, { x + 6, 0, 8 } }, 50);
        x += 3;
    }
    Enter(yard);
    Run(2);
    Find<NPC>("Stopped")->StopFollowingPath();
    KillEntity(false, "Pathless_Path");

    const float seconds = 20 / Person::WalkSpeed;
    // Both legs are 10 m long, the second because it goes 6 m across and 8 m forward, which makes
    // 20 m. Two seconds have passed already, so this ends half a second before the walk is done,
    // and the next 1.5 s end one second after it.
    Run(seconds - 2.5f);
    EXPECT_TRUE(Exists("Steady"));
    Run(1.5f);
    EXPECT_FALSE(Exists("Steady"));
    EXPECT_TRUE(Exists("Stopped") && Exists("Pathless"));
}

TEST_F(NpcScene, AGuideIsSeenInTheRoomThatItHasWalkedInto)
{
    Location rooms;
    AddTerrain(rooms.m_pack, rooms.m_level, "Near", "tiles", { 20, 0.5f, 10 }, { 0, -0.5f, -5 }, "near");
    AddTerrain(rooms.m_pack, rooms.m_level, "Far", "tiles", { 20, 0.5f, 30 }, { 0, -0.5f, 15 }, "far");
    PortalData().AddOpening("near", "far", { 0, 2, 0 }, { 20, 4, 0 }).Write(rooms.m_pack, "rooms");
    AddGuide(rooms.m_pack, rooms.m_level, "Guide", Green, { { 2, 0, -2 }, { 2, 0, 20 } }, 50);
    Enter(rooms.Hero({ 0, 0, 7 }));
    const int nearCell = SpPortalMgr::FindCell("near");
    EXPECT_EQ(Find<NPC>("Guide")->GetCell(), nearCell);

    ASSERT_TRUE(RunUntil([] { return GetPosition("Guide").z > 8; }));
    EXPECT_EQ(Find<NPC>("Guide")->GetCell(), SpPortalMgr::FindCell("far"));
    SpPortalMgr::m_bOpenCameraCellPortals = false; // the room behind the camera is then left out
    Step();
    EXPECT_FALSE(SpPortalMgr::IsCellVisible(nearCell));
    // Light and shade change the robe's brightness, so green has only to lead both other channels
    // by more than 15. The near room is not visible by now, so the guide is seen only if it is
    // drawn with the far one.
    const auto isRobe = [](int red, int green, int blue) { return green > red + 15 && green > blue + 15; };
    EXPECT_GT(TakePicture("guide beyond a portal").GetShare(isRobe), 0.005f);
    // The switch is static and outlasts the level, so it has to be set back for the tests that
    // follow.
    SpPortalMgr::m_bOpenCameraCellPortals = true;
}

TEST_F(NpcScene, NoneNeedsAModelOrAHero)
{
    Location yard;
    yard.Floor(20, 20);
    AddGuide(yard.m_pack, yard.m_level, "Guide", Green, { { 0, 0, 0 }, { 0, 0, 5 } }, 6);
    const char* const types[] = { "PathFollowNPC", "NeutralNPC", "BramholdBikeNPC", "MalgrithAnimNPC" };
    for (const char* type : types)
        yard.Entity(type, type).Set("Path", "Guide_Path").SetItems("EffectBone", { "Head" });
    Enter(yard);
    Run(1);
    EXPECT_EQ(GetState("Guide"), "Idle");
    for (const char* type : types)
        EXPECT_EQ(GetPosition(type), Vec3{}) << type;
}

TEST_F(NpcScene, ANewPathEndsTheWaitAtATurn)
{
    Location yard;
    yard.Floor(30, 30).Hero({ 0, 0, -8 });
    LevelData::Node& beat = yard.Entity("Beat", "Path");
    DescribePath(beat, { { 0, 0, 0 }, { 0, 0, 3 } });
    // The wait of 60 s is far longer than the 4 s allowed at the end of the test, so the walker
    // can get there only if the new path cuts it short.
    DescribePause(beat, 1, 60);
    DescribePath(yard.Entity("Errand", "Path"), { { 0, 0, 3 }, { 10, 0, 3 } });
    AddBystander(yard.m_pack, yard.m_level, "Walker", Green, {}).Set("Path", "Beat");
    Enter(yard);

    NPC* const walker = Find<NPC>("Walker");
    ASSERT_TRUE(RunUntil([&] { return walker->m_follower.m_waitAtTurn; }, 5));
    Run(1);
    walker->FollowPath(Find<Path>("Errand"), PathType::OneWay, true, PathStartDirection::Forwards);
    EXPECT_TRUE(RunUntil([&] { return walker->GetPosition().x > 3; }, 4));
}

TEST_F(NpcScene, AWalkerGoesOnAfterAPause)
{
    Location yard;
    yard.Floor(30, 30).Hero({ 0, 0, -8 });
    LevelData::Node& way = yard.Entity("Way", "Path");
    DescribePath(way, { { 0, 0, 0 }, { 0, 0, 3 }, { 0, 0, 12 } });
    DescribePause(way, 1, 2);
    AddBystander(yard.m_pack, yard.m_level, "Walker", Green, {})
        .Set("Path", "Way")
        .Set("PathType", "OneWayPath");
    Enter(yard);

    ASSERT_TRUE(RunUntil([] { return Find<NPC>("Walker")->m_follower.m_waiting; }, 8));
    Run(1.5f);
    EXPECT_LT(GetPosition("Walker").z, 3.5f);
    EXPECT_TRUE(RunUntil([] { return GetPosition("Walker").z > 5; }, 8));
}

TEST_F(NpcScene, ARiderIsWhereHisTrackPutsHimAndLeans)
{
    Location yard;
    yard.Floor(20, 20);
    AddCharacter(yard.m_pack, yard.m_level, "Rider", "BramholdBikeNPC", Green, {})
        .SetText("Character", "Bramhold");
    FrontEndPackage package;
    CeGameLink* const link = package.AddGameLink(CE_LINK_BIKE_RIDER, "Rider");
    link->m_position = { 1, 5, 0 };
    link->m_rotation = QuatFromAxisAngle({ 0, 0, 1 }, 35 * DegreesToRadians);
    MovieWriter(package, "Ride").Length(2);
    package.Write(yard.m_pack, "ride");
    Enter(yard);
    BramholdBikeNPC* const rider = Find<BramholdBikeNPC>("Rider");
    EXPECT_EQ(DialogueController::GetSpeakerVoice(&rider->m_handle),
              AK::SoundEngine::GetIDFromString("Bramhold"));
    EXPECT_FALSE(TargetMgr::FindTarget(&rider->m_handle));

    // The expected values follow 0.5 + degrees / 60, held between 0 and 1. So 15 degrees give
    // 0.75, 40 would give 1.17 and end at 1, and -30 gives 0. The first pair names its type so
    // that the others can be plain braces.
    for (const auto& [degrees, banking] :
         { std::pair{ 0, 0.5f }, { 15, 0.75f }, { 40, 1.0f }, { -30, 0.0f } })
    {
        Matrix44 track = MatrixIdentity;
        MatrixSetRotationZ(&track, degrees * DegreesToRadians);
        track.SetTranslation({ 2, 3, 4 });
        rider->SetTransformFromTrack(track, nullptr);
        Step();
        EXPECT_NEAR(rider->GetBanking(), banking, 0.01f) << degrees;
        for (int row = 0; row < 4; ++row)
            EXPECT_LT(Distance(rider->m_pModel->m_world.GetRow(row), track.GetRow(row)), 1e-3f) << degrees;
    }

    CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovieAndBind("Ride"), CE_PLAY_ONCE, 0, false, nullptr);
    Run(0.5f);
    EXPECT_LT(Distance(rider->m_pModel->m_world.GetTranslation(), { 1, 5, 0 }), 1e-3f);
    // The link is turned by 35 degrees, which would come to 1.08 and is held at 1; hence the exact
    // comparison.
    EXPECT_EQ(rider->GetBanking(), 1);
    EXPECT_EQ(FriendMgr::GetCount(), 0);

    const GDBHandle handle = rider->m_handle;
    EXPECT_TRUE(InteractionMgr::FindInteractable(handle));
    KillEntity(false, "Rider");
    EXPECT_FALSE(InteractionMgr::FindInteractable(handle));
    Run(0.5f); // the movie goes on without him
}

TEST_F(NpcScene, TheMarketTalksPanicsAndCalmsDown)
{
    Location market;
    market.Floor(30, 30).Hero({ -3, 0, -5 });
    AddRamp(market);
    // This is 0.9, half a metre above the ramp, so the two have to come down before Ann's height
    // is checked.
    const float aloft = GetRampHeight(0) + 0.5f;
    AddBystander(market.m_pack, market.m_level, "Ann", Green, { 0, aloft, 0 }, 70);
    AddBystander(market.m_pack, market.m_level, "Bob", {}, { 1.8f, aloft, 0 }, 0);
    AddWalker(market.m_pack, market.m_level, "Walker", Green, { { 4, 0, -2 }, { 4, GetRampHeight(14), 14 } });
    Enter(market);

    Run(2);
    EXPECT_EQ(GetState("Ann") + GetState("Bob") + GetState("Walker"), "TalkTalkWalk");
    EXPECT_NEAR(GetPosition("Ann").y, GetRampHeight(0), 0.02f);
    EXPECT_LT(Find<NPC>("Bob")->GetForward().x, -0.99f);
    TakePicture("market");
    ASSERT_TRUE(RunUntil([] { return GetPosition("Walker").z > 4; }));
    EXPECT_NEAR(GetPosition("Walker").y, GetRampHeight(GetPosition("Walker").z), 0.02f);
    EXPECT_GT(Find<NPC>("Walker")->m_worldMatrix.GetRow(1).y, 0.999f);
    EXPECT_TRUE(RunUntil([] { return GetState("Ann") == "Idle" && GetState("Bob") == "Idle"; }, 4));

    // The walker is checked before each click, so he must still be walking after three casts. It
    // is the fourth that brings on the panic.
    for (int cast = 0; cast < 4; ++cast)
    {
        EXPECT_EQ(GetState("Walker"), "Walk");
        Click(MouseButton::Left);
        Run(0.5f);
    }
    EXPECT_EQ(GetState("Ann") + GetState("Bob") + GetState("Walker"), "PanicPanicPanic");
    const Vec3 frozen = GetPosition("Walker");
    // With the half second after the last click this makes 5.8 s, in which the walker must not
    // have moved on. Two seconds later he has to be under way again, so the panic ends between 5.8
    // and 7.8 s.
    Run(5.3f);
    EXPECT_LT(Distance(GetPosition("Walker"), frozen), 0.01f);
    Run(2);
    EXPECT_GT(Distance(GetPosition("Walker"), frozen), 1);

    ASSERT_TRUE(RunUntil([] { return Find<NeutralNPC>("Ann")->m_talking; }, 12)); // they have rested
    KillEntity(false, "Bob");
    EXPECT_FALSE(Find<NeutralNPC>("Ann")->m_talking);
}

TEST_F(NpcScene, ACrowdOfAnySizePanicsAndSoDoLateComers)
{
    constexpr int Count = 120;
    Location square;
    square.Floor(30, 30);
    // Twelve stand in a row, ten rows deep. Number 25, for example, has remainder 1 and quotient 2
    // and stands at (-5, -3); the division has to stay one of integers.
    for (int i = 0; i < Count; ++i)
        square.Entity("Folk" + std::to_string(i), "NeutralNPC", { i % 12 - 6.0f, 0, i / 12 - 5.0f });
    square.Entity("Late", "NeutralNPC").Change("Creation", "Manual");
    Enter(square);
    for (int cast = 0; cast < 4; ++cast)
        CrowdMgr::OnPlayerCast();
    Step();
    for (int i = 0; i < Count; ++i)
        EXPECT_TRUE(Find<NeutralNPC>(("Folk" + std::to_string(i)).c_str())->m_alarmed) << i;
    // He is asked without a step in between, so the alarm raised before he existed has to reach
    // him as he is created.
    CreateEntity("Late");
    EXPECT_TRUE(Find<NeutralNPC>("Late")->m_alarmed);
}

// A fighter, as the creatures and soldiers are made.
TEST_F(NpcScene, AFighterIsHitStrikesBackAndCreditsItsDeath)
{
    Location yard;
    yard.Floor(20, 20).Hero({ 0, 0, -2 });
    AddBystander(yard.m_pack, yard.m_level, "Ann", Green, { 5, 0, 5 });
    yard.Entity("Brute", "OberwynAnimNPC");
    Enter(yard);
    NPC* const brute = Find<NPC>("Brute");
    brute->m_health = 30;
    brute->m_callbacks.m_pfnUpdate = NPC::UpdateAndRunStates;
    // The test for health above 0 lets a death count once. Three hits of 20 take the 30 to 10 and
    // then to -10, where the kill is awarded; the third finds him dead and changes nothing. So the
    // hero ends with one kill and 5 points of experience.
    brute->m_pfnOnHit = [](NPC* npc, HitMessage* hit)
    {
        if (npc->m_health > 0 && (npc->m_health -= hit->m_bodyDamage) <= 0)
            npc->AwardKill(*hit, 5);
    };
    brute->RegisterTarget(TargetCategory::Evil, nullptr);
    brute->RegisterFriend([](void* npc, bool) { return static_cast<NPC*>(npc)->m_aiEnabled; }, nullptr);

    Run(1);
    EXPECT_EQ(GetState("Ann"), "Panic");
    GameEventManager::Fire("NPCDisableAIUpdate", nullptr);
    Step();
    EXPECT_TRUE(brute->m_aiReset);
    EXPECT_EQ(FriendMgr::CountNPCs(), 0);

    const Player* hero = PlayerMgr::GetCurrentPlayer();
    const float health = hero->m_health;
    brute->SendMeleeHit(hero->m_handle, 10, 0, TargetCategory::Evil);
    for (int hit = 0; hit < 3; ++hit)
        Hit("Brute", 20);
    Step(2);
    EXPECT_EQ(hero->m_health, health - 10);
    EXPECT_EQ(hero->m_killCount, 1);
    EXPECT_EQ(hero->m_experience, 5);
    EXPECT_EQ(PlayerStats::Get().m_defeatedByRicochet, 1);

    const GDBHandle handle = brute->m_handle;
    KillEntity(false, "Brute");
    EXPECT_FALSE(TargetMgr::FindTarget(&handle));
    EXPECT_EQ(FriendMgr::GetCount(), 0);
}
