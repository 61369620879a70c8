#include "BossSceneTest.h"
#include "GameSys/GameTimer.h"
#include "LevelMgr/LevelMgr.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRecord.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/PathData.h"

namespace
{
// The way leads from the boss past the hero, who looks at him: he runs away towards the camera.
class ChaseScene : public BossSceneTest
{
protected:
    ChaseScene()
    {
        DescribeBezier(m_yard.Entity("Way", "CubicBezier"), { { 0, 0, 0 }, { 0, 0, -12 }, { 0, 0, -24 } },
                       { 0, 0, -4 });
        DescribeBezier(m_yard.Entity("Detour", "CubicBezier"), { { 6, 0, 0 }, { 6, 0, -24 } }, { 0, 0, -4 });
        DefineEffect(m_yard.m_level, "FX_Water", "smoke");
        DefineEffect(m_yard.m_level, "FX_Fire", "bonfire");
    }

    LevelData::Node& AddSettings(const char* name)
    {
        return m_yard.Add(name)
            .Set("SplinePath", "Nowhere")
            .Set("SplinePath", "Way")
            .Set("Speed", 3.0f)
            .Set("Acceleration", 6.0f)
            .Set("StartDelay", 0.5f);
    }

    static void Start(const char* mode, const char* settings)
    {
        const NamedData* const data = LevelMgr::FindActiveNamedData(settings);
        Get().SelectMode(mode, data->m_pHeader, { data->m_pElements.Get(), data->m_elementCount });
    }

    static BossChase GetChase()
    {
        BossChase chase;
        EXPECT_TRUE(Get().GetChase(&chase));
        return chase;
    }

    static void AnswerPrompt()
    {
        EXPECT_TRUE(RunUntil([] { return g_gameClock.m_scale == 0; }, 3));
        EXPECT_FALSE(GetChase().m_started);
        Hold('W');
        EXPECT_TRUE(RunUntil([] { return GetChase().m_started; }, 1));
        Release('W');
    }

    static float GetZ() { return Get().GetPosition().z; }
    static Vec3 GetPlaceOf(const char* effect)
    {
        Vec3 place = {};
        if (const GameEffect* const found = Find<GameEffect>(effect))
            found->GetPosition(&place);
        return place;
    }

    // In whichever state, it leaves nothing behind.
    static void CutShort(const char* mode, const char* settings, float longest)
    {
        for (float seconds = 0; seconds < longest; seconds += longest / 6)
        {
            Start(mode, settings);
            Run(seconds);
            if (seconds > longest / 2)
                AnswerPrompt();
            Select("Idle");
            ExpectWhole("after " + std::to_string(seconds));
            EXPECT_TRUE(Get().m_pBody->m_infiniteMass);
        }
        Run(2);
        EXPECT_EQ(g_gameClock.m_scale, 1);
        EXPECT_EQ(GetEffects(), "");
    }
};
}

TEST_F(ChaseScene, WaterFollowsTheHeroToTheEndAndRests)
{
    AddSettings("Water").Set("WaterVFX", "FX_Water").Set("MaxVFXDistance", 8.0f);
    Enter(m_yard);
    Start("DcyFCA", "Water");
    AnswerPrompt();
    EXPECT_FALSE(IsSeen());
    EXPECT_EQ(GetChase().m_pSpline, Find<BezierSpline>("Way"));
    EXPECT_EQ(GetChase().m_referenceDistance, 8);

    Hold('S');
    ASSERT_TRUE(RunUntil([] { return GetZ() < -8; }, 8));
    TakePicture("chase_water");
    EXPECT_LT(Distance(GetPlaceOf("FX_Water"), Get().GetPosition()), 0.1f);
    EXPECT_LT(PlayerMgr::GetCurrentPlayer()->GetPosition().z, GetZ());
    ASSERT_TRUE(RunUntil([] { return GetZ() < -23.5f; }, 12));
    Release('S');
    Run(3);
    EXPECT_LT(GetZ(), -23.5f);
    CutShort("DcyFCA", "Water", 3);
}

TEST_F(ChaseScene, FireIsDampedByWhatTheHeroSetsOff)
{
    AddSettings("Fire")
        .Set("FireVFX", "FX_Fire")
        .Set("WandVFX", "FX_Wand_Glow")
        .Set("MaxVFXDistance", 30.0f)
        .Set("RecoveryRate", 50.0f);
    AddEvent(AddEventRegion(m_yard.m_level, "Damp", { 0, 0, -15 }), "ON_ENTER", "BossCommand", "Gorvath")
        .Set("Command", "ApplyDamage")
        .Set("Damage", 100.0f);
    Enter(m_yard);
    Start("WVFCA", "Fire");
    EXPECT_FALSE(Exists("FX_Fire"));
    AnswerPrompt();
    Hold('S');
    ASSERT_TRUE(RunUntil([] { return GetZ() < -1; }, 8));
    ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetCurrentPlayer()->GetPosition().z < -15; }, 8));
    Run(0.2f);
    TakePicture("chase_fire");
    EXPECT_LT(
        Distance(GetPlaceOf("FX_Wand_Glow"), PlayerMgr::GetCurrentPlayer()->m_wandMatrix.GetTranslation()),
        0.1f);
    const float held = GetZ();
    Run(0.3f);
    EXPECT_NEAR(GetZ(), held, 0.3f);
    ASSERT_TRUE(RunUntil([&] { return GetZ() < held - 4; }, 6));
    Release('S');

    EventRecord event = { .m_action = "SetSplinePath", .m_name = "Detour" };
    Get().HandleEvent(event);
    Run(0.5f);
    EXPECT_NEAR(Get().GetPosition().x, 6, 0.1f);
    event.m_action = "Sneeze";
    EXPECT_FATAL(Get().HandleEvent(event), "WishingvaultFCA::HandleEvent - Unknown event Sneeze!\n");
    CutShort("WVFCA", "Fire", 3);
}

TEST_F(ChaseScene, MalgrithIsHeldUpByHitsUntilHeCatchesTheHero)
{
    AddSettings("Smoke")
        .Set("TrailVFX", "FX_Flitstride_Travelling_Side")
        .Set("GrabVFX", "FX_Taunt_Glow")
        .Set("HitVFX", "")
        .Set("WandVFX", "FX_Wand_Glow")
        .Set("MaxMalgrithDistance", 30.0f)
        .Set("TrailOffset", 0.5f)
        .Set("RecoveryRate", 3.0f)
        .Set("CatchIdleDistance", 2.0f);
    AddEvent(AddEventRegion(m_yard.m_level, "Target", { 0, 0, -3 }, { 6, 4, 2 }), "ON_SPELLS", "BossCommand",
             "Gorvath")
        .Set("ValidSpells", "ANY_PLAYER")
        .Set("NumSpells", 1)
        .Set("Command", "MalgrithHit")
        .Set("Damage", 100.0f);
    Enter(m_yard);
    Start("MalgrithVsAldren", "Smoke");
    AnswerPrompt();
    ASSERT_TRUE(RunUntil([] { return GetZ() < -0.5f; }, 8));
    TakePicture("chase_smoke");
    Click(MouseButton::Left);
    Run(1);
    const float held = GetZ();
    Run(0.5f);
    EXPECT_NEAR(GetZ(), held, 0.2f);
    TakePicture("chase_smoke_held");

    Get().HandleEvent({ .m_action = "ApplyDamage", .m_value = 500 });
    Get().HandleEvent({ .m_action = "CatchAldren", .m_value = 4 });
    const float hero = PlayerMgr::GetCurrentPlayer()->GetPosition().z;
    ASSERT_TRUE(RunUntil([&] { return GetZ() < hero + 2.5f; }, 4));
    Run(1);
    EXPECT_NEAR(GetZ(), hero + 2, 0.5f);
    Get().HandleEvent({ .m_action = "StopMalgrith" });
    EXPECT_FALSE(Get().m_pBody->m_simulationEnabled);
    Run(0.5f);
    CutShort("MalgrithVsAldren", "Smoke", 3);
}
