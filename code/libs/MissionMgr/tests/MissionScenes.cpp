/*
 * Plays missions as the game does, through chapters, films, failures and skips, and checks the
 * state, progress and screens they leave. Tests that need a mission of known content enter a bare
 * yard first and then register TestScript, a static record whose handlers answer one query, count
 * one event and supply three hints.
 */
#include "GameUtils/GameSettings.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/Mission.h"
#include "MissionSceneTest.h"
#include "Npc/Grimcloak2.h"
#include "Pfx/Pfx.h"
#include "Pfx/PfxVB.h"
#include "Player/PlayerFlitstride.h"
#include "Region/EventRecord.h"
#include "Spells/HitMessage.h"
#include "VideoPlayer/VideoPlayer.h"

#include <set>

namespace
{
// A chase with hints and an event of its own.
struct TestScript : MissionRecord
{
    // It sits in the static record because the handler in Events captures nothing and can count
    // only in something static.
    int m_events = 0;
} s_script;

constexpr const char* Hints[] = { "Run", "Hide", "Duck" };
constexpr StateFunction States[] = { nullptr, nullptr, MissionCommon::StateFail };
constexpr MissionEventEntry Events[] = { { "Alarm", [](const char*, CeScreen*) { ++s_script.m_events; } } };
constexpr MissionScript Script = { .m_pEntityName = "TestScript", .m_states = States, .m_events = Events };

void RegisterTestScript()
{
    // The record outlives a test, so its count and state must start from nothing here; otherwise
    // an alarm counted in one test would show up in the next.
    s_script = {};
    s_script.Register(
        Script,
        { .m_pfnQuery = [](void*, const EventRecord& query) { return query.m_action == "IsFCAMission"; },
          .m_pfnGetHintTexts = [](void*) { return std::span<const char* const>(Hints); } });
}
}

class MissionScene : public MissionSceneTest
{
protected:
    static void EnterWithoutScript()
    {
        Location yard;
        yard.Floor(20, 20).Hero({});
        Enter(yard);
    }
};

TEST_F(MissionScene, TheSecondChapterLeadsThroughItsFilmAndItsMissionToTheUpsellScreen)
{
    Location court;
    court.Floor(20, 20).Hero({ 0, 0, -5 }).Script(StoryLocations[1].m_pMission);
    AddEvent(AddEventRegion(court.m_level, "Exit", { 0, 0, 5 }), "ON_ENTER", "MissionComplete");
    Provide(court, 1);
    SetFrameTime(33);
    for (int game = 1; game <= 2; ++game) // the second one's load begins the persistent data anew
    {
        FrontEnd::RequestStart(2, false);
        ASSERT_TRUE(RunUntil(VideoPlayer::IsPlaying)) << game;
        EXPECT_STREQ(MissionMgr::GetMissionAfterVideo(), StoryLocations[1].m_pMission);
        ASSERT_TRUE(Reaches("Running", 30));
        // The count runs over both games: 1 after the first film and 2 after the second.
        EXPECT_EQ(CountHeard("Play_CS11"), game);
        EXPECT_STREQ(LevelMgr::GetLocationName(), StoryLocations[1].m_pName);
        EXPECT_EQ(MissionMgr::GetCurrentChapter(), 2);
        EXPECT_EQ(MissionMgr::GetFurthestChapter(), 2);
        // The first mission lies behind the one now reached, so progress refuses to go back to it.
        EXPECT_FALSE(MissionMgr::AdvanceFurthestProgress(NameHash(StoryLocations[0].m_pMission)));
        EXPECT_FALSE(PlayerFlitstride::Enabled);

        GoTo({ 0, 0, 5 });
        ASSERT_TRUE(EndsOnTheUpsellScreen());
        Run(1);
        if (game == 1)
            TakePicture("upsell");
    }
}

TEST_F(MissionScene, TheFirstMissionRunsOnceAfterARetryAndEndsTheDemoToo)
{
    Enter();
    FailAndRetry();
    EXPECT_EQ(GetState(), "M10A_STATE_CORRIDOR_RAFTERS_FALL");
    EXPECT_FALSE(PlayerFlitstride::Enabled) << "he has to learn it";
    MissionMgr::DebugSkip();
    EXPECT_TRUE(EndsOnTheUpsellScreen());
    EXPECT_EQ(GetState(), "");
    EXPECT_EQ(Pfx::GetBuildSlot().m_fadeAmount, 0) << "the menu's effects are seen";
}

TEST_F(MissionScene, AFriendWhoHoldsTheCorridorIsStillThereForTheDoor)
{
    constexpr char Velmira[] = "Velmira:VELMIRA_FINALE";
    Enter();
    GameEventManager::Fire("M10A_ActivateWOWInfo", "2");
    Step(2);
    ASSERT_EQ(Find<Grimcloak2>(Velmira)->m_type, GC2_TYPE_COVER_HIGH_RIGHT);
    HitMessage hit;
    // The hit takes exactly the health she has, which would leave an ordinary character with none;
    // she must still be there with some after 8 seconds.
    hit.m_bodyDamage = Find<Grimcloak2>(Velmira)->m_health;
    hit.m_senderSide = TargetCategory::Evil;
    EventSys::Send(&Find<Grimcloak2>(Velmira)->m_handle, &hit);
    Run(8);
    ASSERT_TRUE(Exists(Velmira));
    EXPECT_GT(Find<Grimcloak2>(Velmira)->m_health, 0);
}

TEST_F(MissionScene, AFilmInAMissionReturnsToIt)
{
    Location yard;
    yard.Floor(20, 20).Hero({}).Script(StoryLocations[0].m_pMission);
    yard.Add("Vision").Set("CutsceneName", "NoSuchFilm");
    Enter(yard);
    GameEventManager::Fire("VideoPlayer", "Vision");
    ASSERT_TRUE(Reaches("PV_STATE_PLAY_CUTSCENE"));
    ASSERT_TRUE(Reaches("M10A_STATE_CORRIDOR_RAFTERS_FALL", 30));
    EXPECT_TRUE(MissionMgr::HasCheckpoint());
}

TEST_F(MissionScene, AScriptAnswersUntilItEnds)
{
    EnterWithoutScript();
    EXPECT_FALSE(MissionMgr::ShowDeathHint());
    RegisterTestScript();
    // Script names no function for completion, hence the fatal message.
    EXPECT_FATAL(
        MissionMgr::TriggerMissionComplete(),
        "TriggerMissionComplete:: No mission found with valid m_pfnTriggerMissionComplete function!\n");
    for (const bool isThere : { true, false })
    {
        // The first pass has the script, the second has not: after TerminateMissions the query is
        // false and the second alarm leaves the count at 1.
        EXPECT_EQ(MissionMgr::IsFCAMission(), isThere);
        GameEventManager::Fire("Alarm", nullptr);
        EXPECT_EQ(s_script.m_events, 1);
        GameDB::TerminateMissions();
    }
}

TEST_F(MissionScene, AnObjectiveKeepsItsPlaceAndHoldsAFailureBack)
{
    EnterWithoutScript();
    RegisterTestScript();
    EXPECT_TRUE(MissionMgr::SetObjectiveText("First", -1));
    // A standing text refuses one that is merely shown, while SetObjectiveText replaces it, so
    // Third is what remains.
    EXPECT_FALSE(MissionMgr::ShowObjectiveText("Second", 1));
    EXPECT_TRUE(MissionMgr::SetObjectiveText("Third", 2));
    s_script.m_states.SetState(MISSION_ENTRY);
    // Third was given 2 seconds: at 1.9 the failing state still waits, and at 1.9 + 0.2 = 2.1 the
    // failure has come.
    Run(1.9f);
    EXPECT_EQ(GetText("Objective", "ScreenMess_Rewards_SCN"), "Third");
    EXPECT_EQ(Game::GetState(), GAME_PLAYING);
    Run(0.2f);
    EXPECT_EQ(Game::GetState(), GAME_MISSION_FAILED);
}

TEST_F(MissionScene, DeathHintsAreTheMissionsOwnAndThenAlternate)
{
    EnterWithoutScript();
    RegisterTestScript();
    const std::set<std::string> own(std::begin(Hints), std::end(Hints));
    std::set<std::string> seen;
    for (int death = 0; death < 9; ++death)
    {
        ASSERT_TRUE(MissionMgr::ShowDeathHint());
        const std::string hint = GetText("Objective", "ScreenMess_DeathTip_SCN");
        // The mission's own hints come at deaths 0, 1, 2, 4, 6 and 8, others at 3, 5 and 7.
        EXPECT_EQ(own.contains(hint), death < 3 || death % 2 == 0) << death << hint;
        seen.insert(hint);
        if (death == 2)
        {
            EXPECT_EQ(seen, own);
        }
    }
    // Three of its own and three others, so the hints of deaths 3, 5 and 7 all differ.
    EXPECT_EQ(seen.size(), 6u);
}
