#include "AnimMgr/AnimObj.h"
#include "Boss.h"
#include "Camera/CameraMgr.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Physics/PhysObj.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgrModel.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/HitMessage.h"
#include "ceFrontEnd/GameEventManager.h"
#include "tests/scene/SceneTest.h"

namespace
{
class BossScene : public SceneTest
{
protected:
    BossScene() { m_yard.Floor(40, 40).Hero({ 0, 0, -8 }); }

    static BossEntity& Get() { return *Find<BossEntity>("Boss"); }
    static std::string GetState() { return Get().m_pAnimObj->GetCurrentStateName(-1); }

    static void Hit(const HitMessage& hit)
    {
        EventSys::Send(&Get().m_handle, &hit);
        Step(2);
    }

    Location m_yard;
};
}

TEST_F(BossScene, HeStandsFacesHisWayAndHisHealthShowsInTheBar)
{
    AddBoss(m_yard, "Boss", { 0, 0, 2 });
    Enter(m_yard);
    Run(2);
    EXPECT_EQ(GetState(), "Idle");
    EXPECT_LT(Distance(Get().GetPosition(), { 0, 0, 2 }), 0.01f);
    EXPECT_EQ(CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_value, 400);

    HitMessage hit;
    hit.m_bodyDamage = 30;
    hit.m_headDamage = 100;
    Hit(hit);
    EXPECT_EQ(Get().m_health, 370);
    hit.m_hitGroup = COLLISION_GROUP_HEAD;
    Hit(hit);
    EXPECT_EQ(Get().m_health, 270);
    hit.m_senderType = NPC_GRIMCLOAK2; // on the hero's side
    Hit(hit);
    EXPECT_EQ(Get().m_health, 270);
    EXPECT_EQ(CameraMgr::GetHealthBar(HEALTH_BAR_BOSS).m_value, 270);
    TakePicture("boss");
}

TEST_F(BossScene, TheSlowingSpellHurtsOnceInASecondWithoutIt)
{
    AddBoss(m_yard, "Boss", { 0, 0, 2 });
    Enter(m_yard);
    HitMessage hit;
    hit.m_bodyDamage = 10;
    hit.m_spellType = SPELL_TARDIVIA;
    Hit(hit);
    Run(0.6f);
    Hit(hit);
    EXPECT_EQ(Get().m_health, 390);
    Run(0.6f);
    Hit(hit);
    EXPECT_EQ(Get().m_health, 390);
    Run(1.1f);
    Hit(hit);
    EXPECT_EQ(Get().m_health, 380);
}

TEST_F(BossScene, HisHealthIsRestoredUnlessItWasNeverSaved)
{
    AddBoss(m_yard, "Boss", { 0, 0, 2 });
    Enter(m_yard);
    PersistentDataChunk* const chunk = PersistentDataMgr::FindOrAddChunk(1);
    Get().RestoreState(chunk, "Boss");
    EXPECT_EQ(Get().m_health, 400);
    Get().m_health = 120;
    Get().SaveState(chunk, "Boss");
    Get().m_health = 400;
    Get().RestoreState(chunk, "Boss");
    EXPECT_EQ(Get().m_health, 120);
}

TEST_F(BossScene, TheGlowsOfTheIdleBossGoWithTheMode)
{
    AddBoss(m_yard, "Boss", { 0, 0, 2 });
    AddEffects(m_yard.m_pack);
    DefineEffect(m_yard.m_level, "Feet", "torch");
    DefineEffect(m_yard.m_level, "Wand", "sparks");
    FightScript(m_yard, "Boss").Mode("Idle").With("FeetVFX", "Feet").With("WandVFX", "Wand");
    Enter(m_yard);
    Run(0.5f);
    EXPECT_TRUE(Exists("Feet") && Exists("Wand"));
    TakePicture("boss_glows");
    Get().m_codeControlled = false;
    Run(0.5f);
    EXPECT_TRUE(Exists("Feet") && Exists("Wand"));
    Get().SelectMode("Timeline", nullptr, {});
    Run(1);
    EXPECT_FALSE(Exists("Feet") || Exists("Wand"));
}

TEST_F(BossScene, HeRunsAlongASplineAndRestsAtItsEnd)
{
    AddBoss(m_yard, "Boss", { 0, 0, 0 });
    DescribeBezier(m_yard.Entity("Way", "CubicBezier"), { { 0, 0, 0 }, { 0, 0, 8 }, { 8, 0, 8 } },
                   { 1, 0, 1 });
    FightScript(m_yard, "Boss")
        .Mode("RunOnSpline")
        .With("SplinePath", "Way")
        .With("StartDelay", 1.0f)
        .With("TurnRate", 180.0f);
    Enter(m_yard);
    Run(0.8f);
    EXPECT_EQ(GetState(), "Idle");
    ASSERT_TRUE(RunUntil([] { return Get().GetPosition().x > 6; }, 8));
    EXPECT_EQ(GetState(), "Run");
    EXPECT_GT(Get().GetForward().x, 0.8f);
}

TEST_F(BossScene, ATimelineHasHimUntilTheCodeGetsHimBack)
{
    AddBoss(m_yard, "Boss", { 0, 0, 0 });
    Enter(m_yard);
    GameEventManager::Fire("BossControlByTimeline", "Boss");
    Matrix44 place = MakeTranslation({ 3, 0, 3 }); // it faces the other way
    Get().PlaceFromTrack(true, place, nullptr);
    Run(1);
    EXPECT_LT(Distance(Get().GetPosition(), { 3, 0, 3 }), 0.01f);
    EXPECT_LT(Get().GetForward().z, -0.99f);
    GameEventManager::Fire("BossControlByCode", "Boss");
    Run(1);
    EXPECT_LT(Get().GetForward().z, -0.99f);
    EXPECT_FATAL(Get().SelectMode("idle", nullptr, {}), "Missing Mode idle");
}

TEST_F(BossScene, OnPatrolHeAppearsWalksAndVanishesUntilAnotherModeShowsHim)
{
    AddBoss(m_yard, "Boss", { 0, 0, 0 });
    AddEffects(m_yard.m_pack);
    DefineEffect(m_yard.m_level, "Puff", "sparks", true);
    for (const char* node : { "Flitstride_Take_Off", "Flitstride_Landing" })
        m_yard.Add(node).Set("FlitstrideEffect", "Puff");
    FightScript(m_yard, "Boss").Mode("Patrol");
    Enter(m_yard);
    ASSERT_TRUE(RunUntil([] { return !Get().m_pModel->m_visible; }, 1));
    EXPECT_TRUE(TargetMgr::IsTargetable(&Get().m_handle)); // he only appears
    ASSERT_TRUE(RunUntil([] { return Get().m_pModel->m_visible; }, 1));
    ASSERT_TRUE(RunUntil([] { return !Get().m_pModel->m_visible; }, 8));
    EXPECT_FALSE(TargetMgr::IsTargetable(&Get().m_handle));
    EXPECT_NEAR(Get().GetPosition().z, 4 * Person::WalkSpeed, 1);

    HitMessage hit;
    hit.m_bodyDamage = 30;
    Hit(hit);
    EXPECT_EQ(Get().m_health, 400);
    Get().SelectMode("Idle", nullptr, {});
    EXPECT_TRUE(Get().m_pModel->m_visible && Get().m_pBody->m_queryEnabled);
    EXPECT_TRUE(TargetMgr::IsTargetable(&Get().m_handle));
    Hit(hit);
    EXPECT_EQ(Get().m_health, 370);
    Run(2);
    EXPECT_FALSE(Exists("Puff"));
}
