#include "AnimMgr/AnimObj.h"
#include "GameUtils/GameUtils.h"
#include "Npc/BramholdBikeNPC.h"
#include "Npc/NeutralNPC.h"
#include "Npc/PathFollowNPC.h"
#include "Player/PlayerMgr.h"
#include "Player/PlayerStats.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/People.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/SceneTest.h"

namespace
{
const PersonLook Green = { .m_robe = 0x3C6E3C, .m_hasCape = false, .m_hasWand = false };

class NpcScene : public SceneTest
{
protected:
    static std::string GetState(const char* name)
    {
        return Find<NPC>(name)->m_pAnimObj->GetCurrentStateName(-1);
    }
    static Vec3 GetPosition(const char* name) { return Find<NPC>(name)->GetPosition(); }
    static void MoveHero(const Vec3& position)
    {
        PlayerMgr::GetCurrentPlayer()->m_worldMatrix.SetTranslation(position);
    }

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
        .Set("EndOfPathBehavior", "Kill")
        .SetItems("EffectBone", { "Root|Hips|LeftHand", "NoSuchBone" })
        .SetItems("GameEffect", { "Glow", "Glow" });
    AddCharacter(yard.m_pack, yard.m_level, "Lost", "PathFollowNPC", Green, { 5, 0, 0 })
        .Set("Path", "Nowhere")
        .Set("PathType", "OneWayPath")
        .Set("EndOfPathBehavior", "Kill");
    Enter(yard);
    EXPECT_EQ(Find<PathFollowNPC>("Guide")->m_lstAttachedEffects.GetCount(), 1);

    Run(8);
    EXPECT_EQ(GetState("Guide"), "Idle");
    EXPECT_NEAR(Distance(GetPosition("Guide"), { -2, 0, -2 }), 6.2f, 0.4f);
    TakePicture("guide");

    MoveHero({ 3, 0, 7 });
    ASSERT_TRUE(RunUntil([] { return GetPosition("Guide").x > 6; }, 12));
    EXPECT_GT(Find<NPC>("Guide")->GetForward().x, 0.9f);
    EXPECT_NEAR(Find<NPC>("Guide")->m_velocity.Length(), Person::WalkSpeed, 0.4f);
    MoveHero({ 8, 0, 7 });
    EXPECT_TRUE(RunUntil([] { return !Exists("Guide"); }, 4));
    EXPECT_TRUE(Exists("Lost"));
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
    Enter(yard);
    BramholdBikeNPC* const rider = Find<BramholdBikeNPC>("Rider");
    EXPECT_EQ(DialogueController::GetSpeakerVoice(&rider->m_handle),
              AK::SoundEngine::GetIDFromString("Bramhold"));
    EXPECT_FALSE(TargetMgr::FindTarget(&rider->m_handle));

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
}

TEST_F(NpcScene, TheMarketTalksPanicsAndCalmsDown)
{
    Location market;
    market.Floor(30, 30).Hero({ 1, 0, -6 }).Wall({ 8, 0, 4 }, { 3, 0.3f, 4 });
    AddBystander(market.m_pack, market.m_level, "Ann", Green, { 0, 0.5f, 0 }, 70);
    AddBystander(market.m_pack, market.m_level, "Bob", {}, { 1.8f, 0.5f, 0 }, 0);
    AddWalker(market.m_pack, market.m_level, "Walker", Green, { { 8, 0, -2 }, { 8, 0, 12 } });
    Enter(market);

    Run(2);
    EXPECT_EQ(GetState("Ann") + GetState("Bob") + GetState("Walker"), "TalkTalkWalk");
    EXPECT_NEAR(GetPosition("Ann").y, 0, 0.02f);
    EXPECT_LT(Find<NPC>("Bob")->GetForward().x, -0.99f);
    TakePicture("market");
    ASSERT_TRUE(RunUntil([] { return GetPosition("Walker").z > 4; }));
    EXPECT_NEAR(GetPosition("Walker").y, 0.3f, 0.02f);
    EXPECT_TRUE(RunUntil([] { return GetState("Ann") == "Idle" && GetState("Bob") == "Idle"; }, 4));

    for (int cast = 0; cast < 4; ++cast)
    {
        EXPECT_EQ(GetState("Walker"), "Walk");
        CrowdMgr::OnPlayerCast();
        Run(0.5f);
    }
    EXPECT_EQ(GetState("Ann") + GetState("Bob") + GetState("Walker"), "PanicPanicPanic");
    const Vec3 frozen = GetPosition("Walker");
    Run(5.3f);
    EXPECT_LT(Distance(GetPosition("Walker"), frozen), 0.01f);
    Run(2);
    EXPECT_GT(Distance(GetPosition("Walker"), frozen), 1);

    ASSERT_TRUE(RunUntil([] { return Find<NeutralNPC>("Ann")->m_talking; }, 12)); // they have rested
    KillEntity(false, "Bob");
    EXPECT_FALSE(Find<NeutralNPC>("Ann")->m_talking);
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
