// The siege of the castle, from its first step to the last screen.
#include "GameSys/GameTimer.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "PlayingSceneTest.h"

namespace
{
enum Deed
{
    Pass,
    Clear,     // the crates away, by way of the brazier
    LearnDash, // he is held until it is time
    Dash,
    Fight,     // from behind the wall ahead, until nobody is left
    HoldCourt, // from behind the wall towards the court's near end, until the door opens
};

struct Stop
{
    float m_x;
    float m_z;
    Deed m_deed = Pass;
};
constexpr Stop Way[] = {
    { 0, 12 },
    { 0, 27, Clear },
    { 0, 37 },
    { 0, 41 },
    { 3.6f, 46 },
    { 3.6f, 50 },
    { 0, 57.5f, LearnDash },
    { 0, 65.4f, Fight },
    { 3.4f, 65.4f },
    { 3.4f, 69 },
    { 0, 69 },
    { 0, 78 },
    { 0, 74 },
    { -3.6f, 74.1f, Fight },
    { 0, 74 },
    { 0, 85 },
    { 0, 92 },
    { -3.2f, 93.6f, Fight },
    { 0, 93.6f },
    { 0, 97 },
    { 0, 102 },
    { 5.5f, 102.6f, Fight },
    { 2, 102.6f },
    { 2, 109.2f, Dash },
    { 2, 118 },
    { -2, 119.6f, Fight },
    { 1.5f, 119.6f },
    { 1.5f, 123 },
    { 0, 131 },
    { -3.5f, 132.1f, Fight },
    { 0, 132 },
    { 0, 139 },
    { 2.8f, 146 },
    { 2.8f, 151 },
    { 6, 150.9f, HoldCourt },
    { 1.2f, 154.5f },
    { 0, 161 },
};

class SiegeScene : public PlayingSceneTest
{
protected:
    int m_defeats = 0;

    static bool IsAlive() { return PlayerMgr::GetFirstPlayer() && Hero().m_health > 0; }
    static std::string GetState()
    {
        const char* name = MissionMgr::GetMissionStateName();
        return name ? name : "";
    }

    static void TakeCover(float towards)
    {
        Face(Where() + Vec3{ 0, 0, towards });
        Hold('W'); // he turns to it
        Run(0.3f);
        Release('W');
        Press(VK_SPACE);
        Run(0.8f);
        TakePicture("siege " + std::to_string(std::lround(Where().z)));
    }

    // He shoots whom he can see, burns who hides for long, and rests while he is weak.
    static void FightUntil(const std::function<bool()>& isOver)
    {
        constexpr float Longest = 240;
        constexpr int Patience = 15;
        const float start = g_gameClock.m_totalSeconds;
        bool isResting = false;
        int hidden = 0;
        int spell = '1';
        while (IsAlive() && !isOver() && g_gameClock.m_totalSeconds < start + Longest)
        {
            const Grimcloak2* const foe = FindFoe();
            const bool isHidden = foe && foe->IsHiddenInCover();
            hidden = isHidden ? hidden + 1 : 0;
            isResting = Hero().m_health < Hero().m_maximumHealth * (isResting ? 0.8f : 0.4f);
            if (!foe || isResting || (isHidden && hidden < Patience))
            {
                Release(MouseButton::Right);
                Run(0.2f);
                continue;
            }
            if (const int wanted = isHidden ? '4' : '1'; wanted != spell)
                Press(spell = wanted);
            Hold(MouseButton::Right);
            const Vec3 point = foe->GetPosition() + WorldUp * 1.4f;
            for (int i = 0; i < 8 && TurnTowards(point, false) > 0.015f; ++i)
                Step();
            Click(MouseButton::Left);
            Run(0.15f);
        }
        Release(MouseButton::Right);
        Run(0.3f);
        if (spell != '1')
            Press('1');
    }

    static bool IsQuiet()
    {
        static float s_lastFoe;
        const float now = g_gameClock.m_totalSeconds;
        if (FindFoe() || now < s_lastFoe)
            s_lastFoe = now;
        return now > s_lastFoe + 5;
    }

    static void Do(Deed deed)
    {
        switch (deed)
        {
        case Pass:
            return;
        case Clear:
            CastAt({ -2.2f, 1.25f, 35.6f });
            return Run(1);
        case LearnDash:
            RunUntil([] { return g_gameClock.m_scale < 1; });
            Run(0.5f);
            [[fallthrough]];
        case Dash:
            Face(Where() + Vec3{ 0, 0, 5 });
            Press(VK_LCONTROL);
            return Run(1);
        case Fight:
            TakeCover(5);
            Run(5);
            return FightUntil(IsQuiet);
        case HoldCourt:
            TakeCover(-5);
            return FightUntil([] { return Exists("M10A_OBJ_3"); });
        }
    }

    // From a place in the castle on. After a defeat he goes on from the checkpoint.
    void PlayFrom(float z, float to = 1000)
    {
        constexpr int MostDefeats = 8;
        const auto findNext = [](float from)
        { return std::ranges::find_if(Way, [&](const Stop& stop) { return stop.m_z > from + 0.3f; }); };
        for (const Stop* stop = findNext(z);
             stop != std::end(Way) && stop->m_z < to && m_defeats < MostDefeats;)
        {
            if (IsAlive() && Hero().IsInCover())
            {
                Press(VK_SPACE);
                Run(0.5f);
            }
            WalkTo(stop->m_x, stop->m_z, 8);
            if (IsAlive())
                Do(stop->m_deed);
            ++stop;
            if (IsAlive())
                continue;
            if (!AwaitRetry())
                return;
            ++m_defeats;
            stop = findNext(Where().z);
        }
    }

    // False when the mission is over.
    static bool AwaitRetry()
    {
        RunUntil([] { return IsInMainMenu() || IsAlive(); }, 20);
        if (!IsAlive())
            return false;
        Run(1);
        return true;
    }
};
}

TEST_F(SiegeScene, ItIsPlayedFromItsFirstStepToTheLastScreenWithADefeatOnTheWay)
{
    constexpr float BeforeGate = 81;
    constexpr float InGateway = 92;
    Enter();
    Run(1);
    PlayFrom(0, InGateway + 0.1f);
    EXPECT_EQ(GetState(), "M10A_STATE_BATTLEMENTS");
    ASSERT_TRUE(RunUntil([] { return !IsAlive(); }, 60)) << "there everybody sees him";
    ASSERT_TRUE(AwaitRetry());
    EXPECT_NEAR(Where().z, BeforeGate, 0.5f);

    PlayFrom(BeforeGate);
    EXPECT_TRUE(RunUntil([] { return GetTopScreen() == "END:FE_QUIT_UPSELL_SCN"; }, 20));
    EXPECT_LE(m_defeats, 4);
}

TEST_F(SiegeScene, EachCheckpointIsRestoredWithItsStateAndTheFriends)
{
    const struct
    {
        std::vector<float> m_way; // to it, along the middle
        float m_start;
        const char* m_pState;
    } checkpoints[] = {
        { { 24 }, 24.25f, "M10A_STATE_CORRIDOR_RAFTERS_FALL" },
        { { 41 }, 41, "M10A_STATE_CORRIDOR_RAFTERS_FALL" },
        { { 58, 78, 84.5f }, 81, "M10A_STATE_CORRIDOR_PLAY_EXPLOSION" },
        { { 84.5f, 97, 103.3f }, 103.3f, "M10A_STATE_BATTLEMENTS" },
        { { 107, 117, 120, 132, 146 }, 146.3f, "M10A_STATE_BATTLEMENTS_DOOR_HACK" },
    };
    const auto quitAndContinue = [this]
    {
        Pause();
        ChooseInTurn({ "Quit", "Yes" });
        ASSERT_TRUE(AwaitScreen("FE_MM_SCN"));
        Settle();
        Choose("Continue");
    };
    const auto goBack = [this]
    {
        Pause();
        ChooseInTurn({ "Last checkpoint", "Yes" });
    };
    const auto die = [] { Hero().m_health = 0; };
    const std::function<void()> ways[] = { quitAndContinue, goBack, die };

    Enter();
    Run(1);
    for (const auto& [way, start, state] : checkpoints)
    {
        for (const float z : way)
        {
            Hero().m_health = Hero().m_maximumHealth;
            Hero().m_worldMatrix.SetTranslation({ 0, 0, z });
            // The first blasts have to be over before the next line counts.
            ASSERT_TRUE(z != 58 || RunUntil([] { return g_gameClock.m_scale < 1; }, 20));
            Run(z == 58 ? 6 : 0.5f);
        }
        for (const auto& leave : ways)
        {
            SCOPED_TRACE(start);
            const GDBHandle before = Hero().m_handle;
            leave();
            ASSERT_TRUE(RunUntil([&] { return !GameDB::GetData(&before) && IsAlive(); }, 20));
            Step(2);
            EXPECT_NEAR(Where().z, start, 0.3f);
            EXPECT_EQ(GetState(), state);
            for (const char* name : { "Tobbin:TOBBIN_FINALE", "Velmira:VELMIRA_FINALE" })
                EXPECT_LT(Distance(Find<Grimcloak2>(name)->GetPosition(), Where()), 20) << name;
            EXPECT_EQ(g_gameClock.m_scale, 1);
            Run(1);
        }
    }
    Pause();
    ChooseInTurn({ "Restart mission", "Yes" });
    ASSERT_TRUE(RunUntil([] { return IsAlive() && Where().z < 5; }, 20));
    EXPECT_FALSE(PlayerFlitstride::Enabled) << "he has yet to learn it";
}
