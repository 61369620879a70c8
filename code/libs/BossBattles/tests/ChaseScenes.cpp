/*
 * Plays the chases in which a boss, or water, fire or smoke in his place, follows the hero along a
 * spline. The settings are added to the level before Enter; Start then selects the mode with them,
 * and AnswerPrompt gets past the prompt without which no chase sets out. The hero is kept running
 * towards the camera by holding 'S', so progress shows as a falling z. Orders that a level would
 * give reach the boss through HandleEvent. CutShort and the loops like it leave the mode at
 * different moments, because each state has other things to put back.
 */
#include "AnimMgr/AnimObj.h"
#include "BossSceneTest.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/Mission.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRecord.h"
#include "SampleData/Content/Effects.h"
#include "SampleData/Content/Regions.h"
#include "SampleData/Formats/PathData.h"
#include "Spells/SpellsMgr.h"

namespace
{
// The way leads from the boss past the hero, who looks at him: he runs away towards the camera.
class BossChaseScene : public BossSceneTest
{
protected:
    BossChaseScene()
    {
        DescribeBezier(m_yard.Entity("Way", "CubicBezier"), { { 0, 0, 0 }, { 0, 0, -12 }, { 0, 0, -24 } },
                       { 0, 0, -4 });
        // Runs beside Way at x 6, so a change from one spline to the other shows in x alone.
        DescribeBezier(m_yard.Entity("Detour", "CubicBezier"), { { 6, 0, 0 }, { 6, 0, -24 } }, { 0, 0, -4 });
        DefineEffect(m_yard.m_level, "FX_Water", "smoke");
        DefineEffect(m_yard.m_level, "FX_Fire", "bonfire");
    }

    LevelData::Node& AddSettings(const char* name)
    {
        // The first path names a spline that does not exist. The water scene checks that the chase
        // ends up on Way.
        return m_yard.Add(name)
            .Set("SplinePath", "Nowhere")
            .Set("SplinePath", "Way")
            .Set("Speed", 3.0f)
            .Set("Acceleration", 6.0f)
            .Set("StartDelay", 0.5f);
    }

    static LevelData::Node& AddCorwen(LevelData::Node& settings)
    {
        settings.Set("WandVFX", "FX_Wand_Glow")
            .Set("MaxVFXDistance", 8.0f)
            .Set("AttackCooldown", 0.5f)
            .Set("HitChance", 1);
        // One spell to attack with and one to defend with; the second is the shield that
        // IsShielded looks for.
        AddSpell(settings, "Torpex_Kestrin", "Attack");
        return AddSpell(settings, "Aegisca_Kestrin", "Defend");
    }

    // Returns a copy of the state at this moment, so whoever waits for a change has to call it
    // again. It fails the test if the boss's mode has no chase to tell of.
    static BossChase GetChase()
    {
        BossChase chase;
        EXPECT_TRUE(Get().GetChase(&chase));
        return chase;
    }

    // Waits until the clock stands and the text is shown, makes sure that the chase has not begun,
    // and holds the key until it has. The key is released again, or it would still be down for
    // whatever the scene does next.
    static void AnswerPrompt()
    {
        const auto asks = []
        { return g_gameClock.m_scale == 0 && OnScreenText::IsShown(OnScreenText::INFORMATION); };
        EXPECT_TRUE(RunUntil(asks, 3));
        EXPECT_FALSE(GetChase().m_started);
        Hold('W');
        EXPECT_TRUE(RunUntil([] { return GetChase().m_started; }, 1));
        Release('W');
    }

    static float GetZ() { return Get().GetPosition().z; }
    static Vec3 GetPlaceOf(const char* effect)
    {
        // Without the effect the origin is returned. The scenes ask when the effect should be well
        // away from there, so their distance checks fail then.
        Vec3 place = {};
        if (const GameEffect* const found = Find<GameEffect>(effect))
            found->GetPosition(&place);
        return place;
    }

    static void Tell(const char* action, const char* name, float value = 0)
    {
        Get().HandleEvent({ .m_action = action, .m_name = name, .m_value = value });
    }

    // In whichever state, it leaves nothing behind.
    static void CutShort(const char* mode, const char* settings, float longest)
    {
        // With longest 3 the mode is left after 0, 0.5, 1, 1.5, 2 and 2.5 seconds. In the last two
        // rounds, beyond 1.5, the prompt is answered first, so that a chase under way is cut short
        // as well.
        for (float seconds = 0; seconds < longest; seconds += longest / 6)
        {
            Start(mode, settings);
            Run(seconds);
            if (seconds > longest / 2)
                AnswerPrompt();
            Select("Idle");
            // His body has to be right at once, whereas effects get two more seconds below to die
            // away.
            ExpectWhole("after " + std::to_string(seconds));
            EXPECT_TRUE(Get().m_pBody->m_infiniteMass);
        }
        Run(2);
        EXPECT_EQ(g_gameClock.m_scale, 1);
        EXPECT_EQ(GetEffects(), "");
    }
};
}

TEST_F(BossChaseScene, WaterFollowsTheHeroToTheEndAndRests)
{
    AddSettings("Water").Set("WaterVFX", "FX_Water").Set("MaxVFXDistance", 8.0f);
    Enter(m_yard);
    Start("DcyFCA", "Water");
    AnswerPrompt();
    // The water is seen in his place. He still moves along unseen, and the effect is expected
    // where he is.
    EXPECT_FALSE(IsSeen());
    EXPECT_EQ(GetChase().m_pSpline, Find<BezierSpline>("Way"));
    // This is the MaxVFXDistance of the settings.
    EXPECT_EQ(GetChase().m_referenceDistance, 8);

    Hold('S');
    ASSERT_TRUE(RunUntil([] { return GetZ() < -8; }, 8));
    TakePicture("chase_water");
    EXPECT_LT(Distance(GetPlaceOf("FX_Water"), Get().GetPosition()), 0.1f);
    EXPECT_LT(PlayerMgr::GetCurrentPlayer()->GetPosition().z, GetZ());
    // The way ends at z -24. After three more seconds he must still be at its end, neither back at
    // the start nor drifting away from it.
    ASSERT_TRUE(RunUntil([] { return GetZ() < -23.5f; }, 12));
    Release('S');
    Run(3);
    EXPECT_LT(GetZ(), -23.5f);
    CutShort("DcyFCA", "Water", 3);
}

TEST_F(BossChaseScene, FireIsDampedByWhatTheHeroSetsOff)
{
    AddSettings("Fire")
        .Set("FireVFX", "FX_Fire")
        .Set("WandVFX", "FX_Wand_Glow")
        .Set("MaxVFXDistance", 30.0f)
        .Set("RecoveryRate", 50.0f);
    // The hero himself sets this off by running into the region around z -15.
    AddEvent(AddEventRegion(m_yard.m_level, "Damp", { 0, 0, -15 }), "ON_ENTER", "BossCommand", "Gorvath")
        .Set("Command", "ApplyDamage")
        .Set("Damage", 100.0f);
    Enter(m_yard);
    Start("WVFCA", "Fire");
    // Until the prompt is answered he is there himself; when the fire comes, he goes.
    EXPECT_TRUE(IsSeen() && !Exists("FX_Fire"));
    AnswerPrompt();
    ASSERT_TRUE(RunUntil([] { return Exists("FX_Fire"); }, 2));
    EXPECT_FALSE(IsSeen());
    Hold('S');
    ASSERT_TRUE(RunUntil([] { return GetZ() < -1; }, 8));
    ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetCurrentPlayer()->GetPosition().z < -15; }, 8));
    Run(0.2f);
    TakePicture("chase_fire");
    // The glow belongs to the hero's wand, not to the boss's.
    EXPECT_LT(
        Distance(GetPlaceOf("FX_Wand_Glow"), PlayerMgr::GetCurrentPlayer()->m_wandMatrix.GetTranslation()),
        0.1f);
    // At a speed of 3 the fire would come 0.9 further in 0.3 seconds. It may come 0.3, so the
    // damage has to be holding it.
    const float held = GetZ();
    Run(0.3f);
    EXPECT_NEAR(GetZ(), held, 0.3f);
    // The damage wears off, and the fire comes on again without any order.
    ASSERT_TRUE(RunUntil([&] { return GetZ() < held - 4; }, 6));
    Release('S');

    EventRecord event = { .m_action = "SetSplinePath", .m_name = "Detour" };
    Get().HandleEvent(event);
    Run(0.5f);
    // x goes from 0 to 6, which only the change to Detour can bring about.
    EXPECT_NEAR(Get().GetPosition().x, 6, 0.1f);
    event.m_action = "Sneeze";
    // An unknown action is a fatal error, so a misspelt command in a level does not pass
    // unnoticed.
    EXPECT_FATAL(Get().HandleEvent(event), "WishingvaultFCA::HandleEvent - Unknown event Sneeze!\n");
    CutShort("WVFCA", "Fire", 3);
}

TEST_F(BossChaseScene, MalgrithIsHeldUpByHitsUntilHeCatchesTheHero)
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
    // Stands between the hero at z -10 and the smoke that comes from 0. A spell of the hero that
    // goes through it becomes a hit of 100 on Malgrith.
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
    // Unhindered he would come 1.5 closer in this half second.
    EXPECT_NEAR(GetZ(), held, 0.2f);
    TakePicture("chase_smoke_held");

    // However hard he was hit just before, the order to catch the hero has to get him moving.
    Get().HandleEvent({ .m_action = "ApplyDamage", .m_value = 500 });
    Get().HandleEvent({ .m_action = "CatchAldren", .m_value = 4 });
    const float hero = PlayerMgr::GetCurrentPlayer()->GetPosition().z;
    ASSERT_TRUE(RunUntil([&] { return GetZ() < hero + 2.5f; }, 4));
    Run(1);
    // The hero stands still here, and CatchIdleDistance is 2, so Malgrith stops 2 behind him, on
    // the side of greater z.
    EXPECT_NEAR(GetZ(), hero + 2, 0.5f);
    Get().HandleEvent({ .m_action = "StopMalgrith" });
    // The order switches his body off. CutShort then checks that it is on again when the mode has
    // been left.
    EXPECT_FALSE(Get().m_pBody->m_simulationEnabled);
    Run(0.5f);
    CutShort("MalgrithVsAldren", "Smoke", 3);
}

TEST_F(BossChaseScene, CorwenRunsBehindTheHeroAndCastsAtHimUntilHeIsAhead)
{
    // A level of its own, as the fixture's yard of 60 by 60 is too short for a way from z 50 to
    // -60. Corwen starts 8 behind the hero.
    Location bridge;
    bridge.Floor(12, 140).Hero({ -1, 0, 42 });
    DefineBoss(bridge.m_pack, bridge.m_level, "Gorvath")
        .Set("Creation", "Immediate")
        .SetPlace({ 2, 0, 50 }, 180);
    DescribeBezier(bridge.Entity("Way", "CubicBezier"), { { 0, 0, 50 }, { 0, 0, -60 } }, { 0, 0, -20 });
    AddCorwen(bridge.Add("Bridge")
                  .Set("SplinePath", "Way")
                  .Set("Speed", 3.0f)
                  .Set("Acceleration", 6.0f)
                  .Set("StartDelay", 0.2f));
    Enter(bridge);
    Player& hero = *PlayerMgr::GetCurrentPlayer();
    Start("CorwenBridgeFCA", "Bridge");
    AnswerPrompt();
    Hold('S');
    const float health = hero.m_health;
    ASSERT_TRUE(RunUntil([&] { return hero.m_health < health; }, 8));
    TakePicture("chase_bridge");
    EXPECT_GT(GetZ(), hero.GetPosition().z);
    Run(1);
    // He began at x 2, beside the way, and has come in towards its middle.
    EXPECT_LT(std::abs(Get().GetPosition().x), 1.6f);

    // He has been hit once, which was the point; from here on the shots must not end the scene.
    hero.m_invulnerable = true;
    GetContext().m_incomingSpellRadius = 3; // the hero aims a little too high
    for (int shot = 0; shot < 8 && !IsShielded(); ++shot)
    {
        Click(MouseButton::Left);
        // The result is not needed, as the loop's condition looks for the shield itself. There are
        // up to eight tries of 0.7 seconds.
        RunUntil(IsShielded, 0.7f);
    }
    EXPECT_TRUE(IsShielded());
    TakePicture("chase_bridge_shield");

    Tell("PlayAnimation", "StumbleLeft");
    Run(0.5f);
    EXPECT_EQ(GetState(), "StumbleLeft");
    EXPECT_TRUE(RunUntil([] { return GetState() == "Run"; }, 5));
    Release('S');
    // The hero has stopped, so Corwen runs past him. Once he is 6 ahead, no spell may be in the
    // air.
    ASSERT_TRUE(RunUntil([&] { return GetZ() < hero.GetPosition().z - 6; }, 8));
    Run(0.5f);
    EXPECT_EQ(SpellsMgr::GetSpells().GetCount(), 0);

    Tell("PlayAnimation", "Death");
    Run(1);
    // He is still there after 1 second of dying and gone after 1.7, and Idle has to bring him
    // back.
    EXPECT_TRUE(IsSeen());
    Run(0.7f);
    EXPECT_FALSE(IsSeen());
    Select("Idle");
    ExpectWhole();
}

TEST_F(BossChaseScene, WhoStumblesBeforeHeHasSetOutRunsAfterwards)
{
    AddCorwen(AddSettings("Bridge"));
    m_yard.Entity("There", "Locator", { 2, 0, -4 });
    Enter(m_yard);
    PlayerMgr::GetCurrentPlayer()->m_invulnerable = true;
    for (const bool dashesFirst : { false, true })
    {
        // The round before has taken him more than 4 along the way.
        Get().m_worldMatrix.SetTranslation({});
        Start("CorwenBridgeFCA", "Bridge");
        // Both orders come while the prompt is still unanswered. The second round stumbles only
        // after the dash has hidden him, so the stumble must wait until he is back.
        if (dashesFirst)
            Tell("FlitstrideToLocator", "There");
        else
            Tell("PlayAnimation", "Stumble");
        AnswerPrompt();
        if (dashesFirst)
        {
            ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 3));
            Tell("PlayAnimation", "Stumble");
        }
        ASSERT_TRUE(RunUntil([] { return GetState() == "Stumble"; }, 4)) << dashesFirst;
        Run(0.3f);
        TakePicture(dashesFirst ? "chase_stumbles_after_dash" : "chase_stumbles_first");
        ASSERT_TRUE(RunUntil([] { return GetState() == "Run"; }, 5)) << dashesFirst;
        const float start = GetZ();
        // It is not enough that he plays the run: he must also get on along the way.
        EXPECT_TRUE(RunUntil([&] { return GetZ() < start - 4; }, 5)) << dashesFirst;
        Select("Idle");
    }
}

TEST_F(BossChaseScene, WhatTheLevelTellsCorwenWaitsUntilHeIsBack)
{
    AddCorwen(AddSettings("Bridge"));
    // Seen from There, Left lies towards +x, Right towards -x and Middle towards +z, so the
    // direction of a shot tells its target.
    for (const auto& [name, position] : { std::pair("There", Vec3{ 8, 0, -8 }),
                                          { "Left", { 20, 1, -8 } },
                                          { "Middle", { 8, 1, 20 } },
                                          { "Right", { -20, 1, -8 } } })
        m_yard.Entity(name, "Locator", position);
    Enter(m_yard);
    PlayerMgr::GetCurrentPlayer()->m_invulnerable = true;
    Start("CorwenBridgeFCA", "Bridge");
    // There is no such locator. The order must do no harm and not stand in the way of the next
    // one.
    Tell("FlitstrideToLocator", "Nowhere");
    Tell("FlitstrideToLocator", "There", 1); // instead of the run
    AnswerPrompt();
    ASSERT_TRUE(RunUntil([] { return !IsSeen(); }, 3));
    Run(0.5f);
    // Gone names no entity and must be passed over, which leaves three shots for four entries.
    EventSpellCast casts[] = { { "Left", "Torpex_Kestrin" },
                               { "Middle", "Torpex_Kestrin" },
                               { "Gone", "Torpex_Kestrin" },
                               { "Right", "Torpex_Kestrin" } };
    Get().HandleEvent({ .m_action = "CastAtTargets", .m_casts = casts });
    EXPECT_FALSE(IsSeen());
    ASSERT_TRUE(RunUntil(IsSeen, 3));
    EXPECT_LT(Distance(Get().GetPosition(), { 8, 0, -8 }), 0.5f);

    std::string aims;
    std::uint32_t last = GDBHandle::NoId;
    // Looks at the newest spell in each frame and adds one letter when its id is new, so a shot
    // counts once for as long as it flies. The count includes the letters noted before.
    const auto noteAims = [&](std::size_t count)
    {
        return RunUntil(
            [&]
            {
                if (const LiveSpell* const spell = SpellsMgr::GetSpells().GetLast();
                    spell && spell->m_handle.m_id != last)
                {
                    last = spell->m_handle.m_id;
                    const Vec3 way = spell->m_direction;
                    aims += way.x > 0.7f ? 'L' : way.x < -0.7f ? 'R' : way.z > 0.7f ? 'M' : '?';
                }
                return aims.size() == count;
            },
            8);
    };
    EXPECT_TRUE(noteAims(3));
    // The targets are taken from the last to the first: Right, Middle, Left.
    EXPECT_EQ(aims, "RML");
    Get().HandleEvent({ .m_action = "CastAtTargets", .m_casts = casts }); // while he is still at it
    EXPECT_TRUE(noteAims(6));
    // The second order is neither lost nor mixed with the first, which is finished before it.
    EXPECT_EQ(aims, "RMLRML");
    EXPECT_TRUE(RunUntil([] { return GetState() == "Run"; }, 4));

    // A lambda that captures nothing can still reach static variables. The count is set to 0
    // separately, since a static keeps its value if the test is run again.
    static int s_failures;
    s_failures = 0;
    static MissionRecord mission;
    static const MissionScript script = { "Judge" };
    GameDB::TerminateMissions();
    // The count goes up only when the action is MissionFailed, because && does not evaluate its
    // right side otherwise. That side is true whenever it is reached, so the query is answered
    // with yes.
    mission.Register(script, { .m_pfnQuery = [](void*, const EventRecord& query)
                               { return query.m_action == "MissionFailed" && ++s_failures > 0; } });
    // Puts Corwen at z -8 and the hero at heroZ, has him grab, and returns how many times the
    // mission failed. isTaken says whether a timeline has the hero.
    const auto grab = [&](bool isTaken, float heroZ)
    {
        Start("CorwenBridgeFCA", "Bridge");
        AnswerPrompt();
        Run(1);
        Player& hero = *PlayerMgr::GetCurrentPlayer();
        hero.m_timeline.m_active = isTaken;
        hero.m_worldMatrix.SetTranslation({ 0, 0, heroZ });
        Get().m_worldMatrix.SetTranslation({ 0, 0, -8 });
        s_failures = 0;
        Tell("PlayAnimation", "Grab");
        Tell("PlayAnimation", "Stumble"); // it never ends
        EXPECT_TRUE(RunUntil([] { return GetState() == "Grab"; }, 1));
        EXPECT_TRUE(RunUntil([] { return GetState() == "ReadyIdle"; }, 3));
        Select("Idle");
        hero.m_timeline.m_active = false;
        return s_failures;
    };
    // The grab fails the mission if the hero is free, though he is 4 away, and also if a timeline
    // has him but he is only 0.5 away. It is called off only when a timeline has him and he is out
    // of reach.
    EXPECT_EQ(grab(false, -12), 1);
    EXPECT_EQ(grab(true, -8.5f), 1);
    EXPECT_EQ(grab(true, -12), 0);

    // Each order, and none at all, is cut short after 0, 0.5, 1, 1.5 and 2 seconds, which makes 20
    // rounds.
    for (const char* const order : { "", "FlitstrideToLocator", "PlayAnimation", "CastAtTargets" })
        for (float seconds = 0; seconds < 2.2f; seconds += 0.5f)
        {
            Start("CorwenBridgeFCA", "Bridge");
            AnswerPrompt();
            if (*order)
                Get().HandleEvent({ .m_action = order,
                                    .m_name = *order == 'F' ? "There" : "Death",
                                    .m_value = 0.5f,
                                    .m_casts = casts });
            Run(seconds);
            Select("Idle");
            ExpectWhole(order + std::to_string(seconds));
        }
    EXPECT_TRUE(RunUntil([] { return GetEffects().empty(); }, 6)); // shots fly on
}
