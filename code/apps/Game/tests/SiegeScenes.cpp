// The siege of the castle, from its first step to the last screen.
#include "Entity/GameEffect.h"
#include "GameAudio/MusicConductor.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/OnScreenText.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerFlitstride.h"
#include "PlayingSceneTest.h"
#include "SampleData/Content/CastlePlan.h"
#include "Spells/SpellsMgr.h"

#include <set>

namespace
{
using Plan = CastlePlan;

// Where they begin.
constexpr float Storeroom = Plan::Storeroom.m_near;
constexpr float Corridor = Plan::Corridor.m_near;
constexpr float Ramparts = Plan::Ramparts.m_near;
constexpr float Court = Plan::Court.m_near;

// Tobbin has to stay first: some scenes watch him alone by index.
constexpr const char* Friends[] = { "Tobbin:TOBBIN_FINALE", "Velmira:VELMIRA_FINALE" };

// What he does once he has come to a stop on his way.
enum Deed
{
    Pass,
    Clear,     // the crates away, with fire
    LearnDash, // he is held until it is time
    Dash,
    Fight,     // from behind the wall ahead, until nobody is left
    HoldCourt, // from behind the wall towards the court's near end, until the door opens
};

struct Stop
{
    Vec3 m_place;
    Deed m_deed = Pass;
};
// The stops are taken in this order, not by depth: he walks on to 40 in the corridor, for one, and
// then back to 36 to fight from the wall. After a defeat the first entry that lies beyond the
// checkpoint is taken, so one that leads ahead must not stand too early in the list.
constexpr Stop Way[] = {
    { Plan::Gatehouse.At(0, 12) },
    { Plan::Storeroom.At(0, 7), Clear },
    { Plan::Storeroom.At(0, 17) },
    { Plan::Corridor.At(0, 3) },
    { Plan::Corridor.At(3.6f, 8) },
    { Plan::Corridor.At(3.6f, 12) },
    { Plan::Corridor.At(0, 19.5f), LearnDash },
    { Plan::CorridorWalls[1].Behind(), Fight },
    { Plan::Corridor.At(3.4f, 27.6f) },
    { Plan::Corridor.At(3.4f, 31) },
    { Plan::Corridor.At(0, 31) },
    { Plan::Corridor.At(0, 40) },
    { Plan::Corridor.At(0, 36) },
    { Plan::CorridorWalls[2].Behind(), Fight },
    { Plan::Corridor.At(0, 36) },
    { Plan::Corridor.At(0, 47) },
    { Plan::Ramparts.At(0, 2) },
    { Plan::RampartsWalls[0].Behind(), Fight },
    { Plan::Ramparts.At(0, 3.6f) },
    { Plan::Ramparts.At(0, 7) },
    { Plan::Ramparts.At(0, 12) },
    { Plan::RampartsWalls[3].Behind(), Fight },
    { Plan::Ramparts.At(2, 12.6f) },
    { Plan::Ramparts.At(2, 19.2f), Dash },
    { Plan::Ramparts.At(1.2f, 28) },
    { Plan::RampartsWalls[4].Behind(), Fight },
    { Plan::Ramparts.At(1.2f, 29.6f) },
    { Plan::Ramparts.At(1.2f, 33) },
    { Plan::Court.At(0, 1) },
    { Plan::CourtWalls[0].Behind(), Fight },
    { Plan::Court.At(0, 3.2f) },
    { Plan::Court.At(0, 9) },
    { Plan::Court.At(2.8f, 16) },
    { Plan::Court.At(2.8f, 21) },
    { Plan::CourtWalls[5].Beyond(), HoldCourt },
    { Plan::Court.At(1.2f, 24.5f) },
    { Plan::Keep.At(0, 3) }, // it ends there, once they have spoken
};

constexpr float AtGate = Corridor + 46.5f;
// Stages for SkipTo. The first and the last depth are recognised there by their exact value and
// bring waits of their own.
const std::vector<float> WayToGate = { Corridor + 20, Corridor + 40, AtGate };

class SiegeScene : public PlayingSceneTest
{
protected:
    // Counts only the defeats that PlayFrom itself has seen and waited out.
    int m_defeats = 0;

    static bool IsAlive() { return PlayerMgr::GetFirstPlayer() && Hero().m_health > 0; }
    static std::string GetState()
    {
        // There may be no state; an empty text keeps the comparisons simple.
        const char* name = MissionMgr::GetMissionStateName();
        return name ? name : "";
    }

    // Only the sign counts: above zero he turns to a wall ahead, below zero to one behind him. The
    // same key also leaves cover, so he must not be in it yet.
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
        // The limit runs on the game's clock and starts anew with each fight.
        const float start = g_gameClock.m_totalSeconds;
        bool isResting = false;
        int hidden = 0;
        int spell = '1';
        while (IsAlive() && !isOver() && g_gameClock.m_totalSeconds < start + Longest)
        {
            const Grimcloak2* const foe = FindFoe();
            const bool isHidden = foe && foe->IsHiddenInCover();
            // Counts passes of this loop, not seconds. A waiting pass takes 0.2 seconds, so fire
            // comes after about three. Once reached, the count stays high and he goes on burning
            // until the nearest foe shows himself.
            hidden = isHidden ? hidden + 1 : 0;
            // Two limits keep him from wavering: with a maximum of 100 he starts to rest below 40
            // and fights again only from 80 on.
            isResting = Hero().m_health < Hero().m_maximumHealth * (isResting ? 0.8f : 0.4f);
            if (!foe || isResting || (isHidden && hidden < Patience))
            {
                Release(MouseButton::Right);
                Run(0.2f);
                continue;
            }
            // The key is pressed only when the spell has to change.
            if (const int wanted = isHidden ? '4' : '1'; wanted != spell)
                Press(spell = wanted);
            Hold(MouseButton::Right);
            // Aims above the position of the foe, which is at his feet.
            const Vec3 point = foe->GetPosition() + WorldUp * 1.4f;
            // After eight frames he shoots anyway, or a foe who keeps moving would never be shot
            // at.
            for (int i = 0; i < 8 && TurnTowards(point, false) > 0.015f; ++i)
                Step();
            Click(MouseButton::Left);
            Run(0.15f);
        }
        Release(MouseButton::Right);
        Run(0.3f);
        // The callers rely on the first spell being chosen again.
        if (spell != '1')
            Press('1');
    }

    // True after five seconds without a foe. The time is kept from call to call and over fights.
    static bool IsQuiet()
    {
        static float s_lastFoe;
        const float now = g_gameClock.m_totalSeconds;
        // The clock may have started again since the last call. With a foe last seen at 300 and a
        // clock now at 2, the time is set to 2, and it is quiet after 7 and not after 305.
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
            Press('4');
            CastAt(Plan::Storeroom.At(0, 16.6f, 0.9f));
            Press('1');
            return Run(1);
        case LearnDash:
            // The dash is taught in slow motion, so a slowed clock is the sign that the key will
            // work.
            RunUntil([] { return g_gameClock.m_scale < 1; });
            Run(0.5f);
            [[fallthrough]];
        case Dash:
            Face(Where() + Vec3{ 0, 0, 5 });
            Press(VK_LCONTROL);
            return Run(1);
        case Fight:
            TakeCover(5);
            // Leaves the soldiers time to appear. Without it the fight could be over at once,
            // because the last foe may have been seen more than five seconds ago.
            Run(5);
            return FightUntil(IsQuiet);
        case HoldCourt:
            TakeCover(-5);
            // This fight does not end with the last foe: soldiers may keep coming until the door
            // opens.
            return FightUntil([] { return Exists("M10A_OBJ_3"); });
        }
    }

    // From a place in the castle on. After a defeat he goes on from the checkpoint.
    void PlayFrom(float z, float to = 1000)
    {
        constexpr int MostDefeats = 8;
        // The small margin skips a stop that he already stands on.
        const auto findNext = [](float from)
        { return std::ranges::find_if(Way, [&](const Stop& stop) { return stop.m_place.z > from + 0.3f; }); };
        for (const Stop* stop = findNext(z);
             stop != std::end(Way) && stop->m_place.z < to && m_defeats < MostDefeats;)
        {
            // He cannot simply walk off from a wall he is pressed to, so he lets go of it first.
            if (IsAlive() && Hero().IsInCover())
            {
                Press(VK_SPACE);
                Run(0.5f);
            }
            // Not arriving in time is no failure here. He does his deed where he is and tries the
            // next stop.
            WalkTo(stop->m_place.x, stop->m_place.z, 8);
            if (IsAlive())
                Do(stop->m_deed);
            // Moves on before the check. After a defeat the stop is looked up again from the place
            // where he came back.
            ++stop;
            if (IsAlive())
                continue;
            // No retry means that the mission has ended and the main menu is up, so there is
            // nothing left to walk.
            if (!AwaitRetry())
                return;
            ++m_defeats;
            stop = findNext(Where().z);
        }
    }

    // Makes every foe leave and lets half a second pass. Others may arrive later, so callers who
    // need a quiet place repeat it.
    static void SendFoesHome()
    {
        for (const TargetEntry& target : TargetMgr::GetTargets(TargetCategory::Evil))
            if (Grimcloak2* const foe = EntityRef<Grimcloak2>(target.m_handle).Get())
                foe->StartDisflitstride();
        Run(0.5f);
    }

    // The gate is blown open only after the fight before it, so each wave is sent away until the
    // sting of the explosion exists. False when that takes more than 40 seconds.
    static bool ClearWayToGate()
    {
        const auto isOpen = []
        {
            SendFoesHome();
            return Exists("M10A_REG_A_ExplosionSting");
        };
        return RunUntil(isOpen, 40);
    }

    // Along the middle, without a fight.
    static void SkipTo(const std::vector<float>& depths)
    {
        constexpr float FirstBlasts = Corridor + 20;
        for (const float z : depths)
        {
            // An exact comparison of floats, which holds because the depth is always written as
            // the same sum. The way is cleared before he is moved, while he still stands at the
            // depth before.
            ASSERT_TRUE(z != AtGate || ClearWayToGate());
            Hero().m_health = Hero().m_maximumHealth;
            Hero().m_worldMatrix.SetTranslation({ 0, 0, z });
            // The first blasts have to be over before the next line counts.
            const bool isInBlasts = z == FirstBlasts;
            // Waits for slow motion first; the longer run comes after it.
            ASSERT_TRUE(!isInBlasts || RunUntil([] { return g_gameClock.m_scale < 1; }, 20));
            Run(isInBlasts ? 6 : 0.5f);
        }
    }

    // Empty when there is none.
    static std::string GetTip()
    {
        return OnScreenText::IsShown(OnScreenText::INFORMATION) ? GetText("Objective", "ScreenMess_SCN") : "";
    }

    // Both friends are used without a check, so they have to exist.
    static bool AreFriendsNear()
    {
        constexpr float Near = 12;
        return std::ranges::all_of(
            Friends,
            [](const char* name) { return Distance(Find<Grimcloak2>(name)->GetPosition(), Where()) < Near; });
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
    constexpr float BeforeGate = Corridor + 43;
    constexpr float InGateway = Ramparts + 2;
    Enter();
    Run(1);
    // The tenth more lets the stop in the gateway still count, while the wall behind which he
    // would take cover does not. So he stays in the open.
    PlayFrom(0, InGateway + 0.1f);
    EXPECT_EQ(GetState(), "M10A_STATE_BATTLEMENTS");
    ASSERT_TRUE(RunUntil([] { return !IsAlive(); }, 60)) << "there everybody sees him";
    ASSERT_TRUE(AwaitRetry());
    EXPECT_NEAR(Where().z, BeforeGate, 0.5f);
    EXPECT_TRUE(Exists("WayThroughTheGate")) << "it shows him the way";

    // Goes on from the first stop beyond the checkpoint.
    PlayFrom(BeforeGate);
    EXPECT_TRUE(RunUntil([] { return GetTopScreen() == "END:FE_QUIT_UPSELL_SCN"; }, 20));
    // The defeat in the gateway is not among these, as the test waited for it itself. PlayFrom
    // would allow eight before it gives up.
    EXPECT_LE(m_defeats, 4);
}

TEST_F(SiegeScene, EachCheckpointIsRestoredWithItsStateAndTheFriends)
{
    // How to get to each checkpoint, where he comes back, and in which state. The rows build on
    // each other: each way starts where the row before has left him, so their order matters.
    const struct
    {
        std::vector<float> m_way;
        float m_start;
        const char* m_pState;
    } checkpoints[] = {
        { { Storeroom + 4 }, Storeroom + 4.25f, "M10A_STATE_CORRIDOR_RAFTERS_FALL" },
        { { Corridor + 3 }, Corridor + 3, "M10A_STATE_CORRIDOR_RAFTERS_FALL" },
        { WayToGate, Corridor + 43, "M10A_STATE_CORRIDOR_PLAY_EXPLOSION" },
        { { Corridor + 46.5f, Ramparts + 7, Ramparts + 11 },
          Plan::RampartsWalls[2].Behind().z,
          "M10A_STATE_BATTLEMENTS" },
        { { Ramparts + 17, Ramparts + 27, Ramparts + 30, Court + 2, Court + 16 },
          Court + 20.3f,
          "M10A_STATE_BATTLEMENTS_DOOR_HACK" },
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
    // Every checkpoint is left in all three ways, one after the other, each time from the place
    // the last one restored.
    const std::function<void()> ways[] = { quitAndContinue, goBack, die };

    Enter();
    Run(1);
    for (const auto& [way, start, state] : checkpoints)
    {
        SkipTo(way);
        for (const auto& leave : ways)
        {
            SCOPED_TRACE(start);
            // Remembers the old hero. Without waiting for him to vanish, the check for a living
            // one would be met at once by the hero who is about to be replaced.
            const GDBHandle before = Hero().m_handle;
            leave();
            ASSERT_TRUE(RunUntil([&] { return !GameDB::GetData(&before) && IsAlive(); }, 20));
            Step(2);
            EXPECT_NEAR(Where().z, start, 0.3f);
            EXPECT_EQ(GetState(), state);
            for (const char* name : Friends)
                EXPECT_LT(Distance(Find<Grimcloak2>(name)->GetPosition(), Where()), 20) << name;
            // A checkpoint taken in slow motion must not bring the slow clock back.
            EXPECT_EQ(g_gameClock.m_scale, 1);
            Run(1);
            for (const GDBHandle& light : PlayerMgr::GetObjectiveMarkers())
                if (const GameEffect* const effect = EntityRef<GameEffect>(light).Get())
                {
                    // Starts with a place ahead of him, so an effect that reports no position does
                    // not fail the check.
                    Vec3 place = Where() + Vec3{ 0, 0, 1 };
                    effect->GetPosition(&place);
                    EXPECT_GT(place.z, Where().z) << "it leads him back";
                }
        }
    }
    Pause();
    ChooseInTurn({ "Restart mission", "Yes" });
    // Near the beginning of the castle, not at the last checkpoint.
    ASSERT_TRUE(RunUntil([] { return IsAlive() && Where().z < 5; }, 20));
    EXPECT_FALSE(PlayerFlitstride::Enabled) << "he has yet to learn it";
}

TEST_F(SiegeScene, WhoCastsOnlyTheFirstSpellAtTheCratesIsToldOfFire)
{
    Enter();
    Run(1);
    SkipTo({ Storeroom + 8 });
    const std::string first = GetTip();
    // These are casts of the first spell, as no other has been chosen. They must change the tip
    // but not open the way.
    CastAt(Plan::Storeroom.At(0, 16.6f, 1), 3);
    ASSERT_TRUE(RunUntil([&] { return GetTip() != first; }, 12));
    EXPECT_NE(GetTip().find("Fire"), std::string::npos) << GetTip();
    Press('4');
    CastAt(Plan::Storeroom.At(0, 16.6f, 1));
    // Past the crates he can only come if the one fireball has removed them.
    EXPECT_TRUE(WalkTo(0, Corridor + 3));
}

TEST_F(SiegeScene, WhoComesToTheCratesLateIsToldOfFireToo)
{
    Enter();
    Run(1);
    SkipTo({ Storeroom + 4 });
    // He waits without casting anything, so here time alone has to bring the tip about fire, and
    // not a wrong spell.
    Run(30);
    SkipTo({ Storeroom + 9 });
    EXPECT_NE(GetTip().find("Fire"), std::string::npos) << GetTip();
    const std::string fire = GetTip();
    // The help goes on: after a while another tip points to the brazier.
    EXPECT_TRUE(
        RunUntil([&] { return GetTip() != fire && GetTip().find("brazier") != std::string::npos; }, 30));
}

TEST_F(SiegeScene, WhoLooksAheadInTheStoreroomAimsAtTheCrates)
{
    Enter();
    Run(1);
    SkipTo({ Storeroom + 4 });
    // Once with the free camera and once with the button held for aiming.
    for (const bool isAiming : { false, true })
    {
        if (isAiming)
            Hold(MouseButton::Right);
        for (float x = -1.5f; x < 0.6f; x += 0.1f) // also between two of them
        {
            Hero().m_worldMatrix.SetTranslation(Plan::Storeroom.At(x, 8));
            Run(1);
            // The point he aims at has to lie before the corridor begins. Beyond it, the view
            // would have slipped between two crates.
            EXPECT_LT(CameraMgr::GetActiveCameraAimPoint()->z, Corridor) << x << " " << isAiming;
        }
    }
}

TEST_F(SiegeScene, OneFireballClearsTheCratesFromAnywhereInTheRoom)
{
    // Where he stands in the storeroom, and how far from the foot of the middle of the crates he
    // aims.
    const struct
    {
        float m_x;
        float m_z;
        Vec3 m_aim;
    } casts[] = { { 0, 5, { 0, 0.7f, 0 } },
                  { -0.3f, 8, { -0.3f, 1.2f, 0 } },
                  { 2.5f, 8, { 0.6f, 1.6f, 0 } },
                  { -2.5f, 12, { -0.6f, 1.2f, 0 } } };
    Enter();
    Run(1);
    for (const auto& [x, z, aim] : casts)
    {
        SCOPED_TRACE(testing::Message() << "from " << x << ", " << z);
        SkipTo({ Storeroom + 4 }); // he begins there again
        // Proves that the crates are back and block him. Otherwise the walk after the fireball
        // would say nothing.
        EXPECT_FALSE(WalkTo(0, Corridor + 2, 6)) << "past the crates";
        Hero().m_worldMatrix.SetTranslation(Plan::Storeroom.At(x, z));
        Run(0.5f);
        const Vec3 crate = Plan::Storeroom.At(0, 16.6f) + aim;
        CastAt(crate, 5); // the first spell makes no hole that fire would fly through
        Press('4');
        CastAt(crate);
        EXPECT_TRUE(WalkTo(0, Corridor + 2, 8));
        // The defeat brings him back to the checkpoint and sets up the crates for the next cast.
        Hero().m_health = 0;
        ASSERT_TRUE(AwaitRetry());
    }
}

TEST_F(SiegeScene, NoTipAsksForWhatIsDoneWhenHeComesBack)
{
    // Each pair below compares the tip at one place on the first visit with the tip there after he
    // has been further on. The first must not be empty, or the two would differ for nothing.
    const auto getTipAfter = [](const std::vector<float>& way)
    {
        SkipTo(way);
        return GetTip();
    };
    Enter();
    Run(1);
    Player::Invincible = true;
    const std::string atCrates = getTipAfter({ Storeroom + 8 });
    EXPECT_NE(atCrates, "");
    EXPECT_NE(getTipAfter({ Corridor + 3, Storeroom + 8 }), atCrates);

    const std::string atFirstWall = getTipAfter({ Corridor + 8 });
    EXPECT_NE(atFirstWall, "");
    EXPECT_NE(getTipAfter({ Corridor + 20, Corridor + 8 }), atFirstWall) << "there are foes now";

    // Opens the gate on the way, as the next places lie behind it.
    SkipTo({ Corridor + 40, AtGate });
    const std::string atMoat = getTipAfter({ Ramparts + 7, Ramparts + 19 });
    EXPECT_NE(atMoat, "");
    EXPECT_NE(getTipAfter({ Ramparts + 27, Ramparts + 19 }), atMoat);

    const std::string atDoor = getTipAfter({ Ramparts + 27, Ramparts + 30, Court + 2, Court + 16 });
    EXPECT_NE(atDoor, "");
    // Steps away and later back, so that the tip is asked for anew.
    SkipTo({ Court + 10 });
    CreateEntity("M10A_OBJ_3"); // the door is open
    EXPECT_NE(getTipAfter({ Court + 10, Court + 16 }), atDoor);
}

TEST_F(SiegeScene, NobodyRunsOrDashesThroughWhatIsShut)
{
    // Tries to dash straight ahead and returns how deep he has come.
    const auto dashOn = []
    {
        Face(Where() + Vec3{ 0, 0, 5 });
        Press(VK_LCONTROL);
        Run(1);
        return Where().z;
    };
    Enter();
    Run(1);
    SkipTo({ Corridor + 20, Corridor + 40 });
    Player::Invincible = true;
    // The gate is shut and he cannot arrive, so the result is left alone. Walking against it is
    // what brings up the tip.
    WalkTo(0, Ramparts, 5);
    const std::string atGate = GetTip();
    EXPECT_NE(atGate.find("gate"), std::string::npos) << atGate;
    EXPECT_LT(dashOn(), Plan::Corridor.At(0, 51).z);

    // Goes back to fight for the gate; afterwards the same walk has to succeed and the tip about
    // it has to be gone.
    ASSERT_TRUE(WalkTo(0, Corridor + 40));
    ASSERT_TRUE(ClearWayToGate());
    EXPECT_TRUE(WalkTo(0, Ramparts + 2));
    EXPECT_NE(GetTip(), atGate);

    Hero().m_worldMatrix.SetTranslation(Plan::Keep.At(0.2f, 11.5f)); // at the bars of the inner door
    EXPECT_LT(dashOn(), Plan::Keep.m_far);
}

TEST_F(SiegeScene, HisFriendsKeepUpWithHimAndTheMusicWithTheFight)
{
    constexpr float Patience = 20;
    Enter();
    Run(1);
    SkipTo(WayToGate);
    Player::Invincible = true;
    ASSERT_TRUE(WalkTo(0, Ramparts + 19, 20));
    EXPECT_TRUE(RunUntil(AreFriendsNear, Patience)) << "at the moat";

    SkipTo({ Ramparts + 27 });
    Hero().m_worldMatrix.SetTranslation(Plan::RampartsWalls[4].Behind(-1.6f)); // aside of their way
    const auto areFriendsOver = []
    {
        return std::ranges::all_of(Friends, [](const char* name)
                                   { return Find<Grimcloak2>(name)->GetPosition().z > Ramparts + 25.5f; });
    };
    EXPECT_TRUE(RunUntil(areFriendsOver, 30));
    SkipTo({ Ramparts + 33 });
    EXPECT_TRUE(RunUntil(AreFriendsNear, Patience)) << "over the moat";
    SendFoesHome();
    Run(2); // the last of them may have been on their way
    SendFoesHome();
    const Vec3 wall = Plan::CourtWalls[0].Behind();
    // In two parts: first along the middle to just before the wall, then sideways behind it.
    ASSERT_TRUE(WalkTo(0, wall.z - 1) && WalkTo(wall.x, wall.z));
    // As a view, it is compared letter by letter. Two plain pointers would compare addresses.
    const std::string_view calm = "BattlementsBCombat_Midwave";
    // No foe is in the court now, but the calm between two waves must not be taken for this
    // silence.
    EXPECT_NE(MusicConductor::m_pSpecialMissionState, calm) << "they are yet to come";
    EXPECT_TRUE(RunUntil(AreFriendsNear, Patience)) << "in the court";
    EXPECT_TRUE(RunUntil(
        [&]
        {
            SendFoesHome();
            return MusicConductor::m_pSpecialMissionState == calm;
        }));
}

TEST_F(SiegeScene, HisFriendsComeToRestWhereverHeWaits)
{
    // Twelve seconds, once to let them settle and once to measure.
    constexpr int HalfSeconds = 24;
    const auto measureSteps = [] // in half a second, without foes
    {
        const auto locate = [](const char* name) { return Find<Grimcloak2>(name)->GetPosition(); };
        const Vec3 before[] = { locate(Friends[0]), locate(Friends[1]) };
        // Its half second is the time between the two places, so the result is how far both
        // friends together have moved in it.
        SendFoesHome();
        return Distance(before[0], locate(Friends[0])) + Distance(before[1], locate(Friends[1]));
    };
    Enter();
    Run(1);
    SkipTo(WayToGate);
    Player::Invincible = true;
    ASSERT_TRUE(WalkTo(0, Ramparts + 19, 20));
    ASSERT_TRUE(RunUntil(AreFriendsNear, 20));
    for (const Vec3& place :
         { Plan::Ramparts.At(8.9f, 18.5f), Plan::Ramparts.At(6.2f, 8.5f), Plan::Ramparts.At(0, 19.4f),
           Plan::Ramparts.At(7, 7.1f), Plan::Ramparts.At(0, 30), Plan::Court.At(7.5f, 7) })
    {
        SCOPED_TRACE(testing::Message() << "at " << place.x << ", " << place.z - Ramparts);
        Hero().m_worldMatrix.SetTranslation(place);
        for (int i = 0; i < HalfSeconds; ++i)
            measureSteps();
        // Only the second round counts: in twelve seconds the two together may shift by less than
        // 1.
        float way = 0;
        for (int i = 0; i < HalfSeconds; ++i)
            way += measureSteps();
        EXPECT_LT(way, 1);
    }
}

TEST_F(SiegeScene, HisFriendsFightFromCoverAndLeaveHimRoomInIt)
{
    constexpr float Room = 0.5f;
    constexpr int Looks = 40;
    SetSeed(4); // with it one of them finds only the cover beside him
    Enter();
    Run(1);
    SkipTo(WayToGate);
    Player::Invincible = true;
    SkipTo({ Ramparts + 7, Ramparts + 13, Ramparts + 17, Ramparts + 27, Ramparts + 30 });
    ASSERT_TRUE(RunUntil(AreFriendsNear, 30));
    for (const Vec3& place : { Plan::RampartsWalls[4].Behind(0.8f), Plan::RampartsWalls[5].Behind(-0.8f),
                               Plan::RampartsWalls[6].Behind(), Plan::RampartsWalls[5].Behind(1.6f) })
    {
        SCOPED_TRACE(testing::Message() << "at " << place.x << ", " << place.z - Ramparts);
        if (Hero().IsInCover())
            Press(VK_SPACE);
        Run(0.5f);
        Hero().m_worldMatrix.SetTranslation(place);
        TakeCover(5);
        Run(10);
        int inCover = 0;
        int inHisBody = 0;
        for (int look = 0; look < Looks; ++look)
        {
            // Heals the foes at each look, so that the fight outlasts the ten seconds of watching.
            for (const TargetEntry& target : TargetMgr::GetTargets(TargetCategory::Evil))
                if (Grimcloak2* const foe = EntityRef<Grimcloak2>(target.m_handle).Get())
                    foe->m_health = foe->m_maxHealth;
            Run(0.25f);
            for (const char* name : Friends)
            {
                const Grimcloak2& soldier = *Find<Grimcloak2>(name);
                inCover += soldier.IsActionRunning(GC2_ACTION_HOLD_COVER);
                inHisBody += Distance(soldier.GetPosition(), Where()) < Room;
            }
        }
        // Two friends and 40 looks make 80 chances, and more than 64 of them must find a friend in
        // cover.
        EXPECT_GT(inCover, 2 * Looks * 0.8f);
        // Not one look may find a friend inside the room that he needs.
        EXPECT_EQ(inHisBody, 0);
    }
}

TEST_F(SiegeScene, HisFriendsKeepTheirPillarsUntilSoldiersArePastHisWall)
{
    constexpr float Seconds = 10;
    // Where the soldiers are put, and whether that counts as past his wall.
    const struct
    {
        Vec3 m_place;
        bool m_isPast;
    } cases[] = { { Plan::Corridor.At(0, 30.4f), false },
                  { Plan::Corridor.At(6, 25.4f), true }, // no pillar has a view of it
                  { Plan::Corridor.At(0, 16), true } };
    Enter();
    Run(1);
    SkipTo({ Corridor + 20 });
    Player::Invincible = true;
    Hero().m_worldMatrix.SetTranslation(Plan::CorridorWalls[1].Behind());
    TakeCover(5);
    Run(10);
    for (const auto& [place, isPast] : cases)
    {
        SCOPED_TRACE(testing::Message() << "soldiers at " << place.x << ", " << place.z - Corridor);
        int frames = 0;
        int atPillars = 0;
        // Never true, so the wait below becomes a loop of ten seconds that holds every foe at the
        // chosen place in each frame.
        const auto look = [&]
        {
            for (const TargetEntry& target : TargetMgr::GetTargets(TargetCategory::Evil))
                if (Grimcloak2* const foe = EntityRef<Grimcloak2>(target.m_handle).Get())
                    foe->m_worldMatrix.SetTranslation(place);
            ++frames;
            atPillars += Find<Grimcloak2>(Friends[0])->m_type == GC2_TYPE_COVER_HIGH_LEFT;
            return false;
        };
        RunUntil(look, Seconds);
        // His type is counted, not his place. He keeps his pillar if he has the type for it in at
        // least half of the frames.
        EXPECT_EQ(atPillars < frames / 2, isPast);
    }
}

TEST_F(SiegeScene, HisFriendsShootOutOfTheGateAndNotIntoIt)
{
    constexpr float Near = 2.5f;
    constexpr float Seconds = 60;
    Enter();
    Run(1);
    SkipTo(WayToGate);
    Player::Invincible = true;
    Hero().m_worldMatrix.SetTranslation(Plan::RampartsWalls[0].Behind());
    TakeCover(5);
    // Kept by id, because a bolt is ending for more than one frame and must count once.
    std::set<std::uint32_t> bolts;
    std::set<std::uint32_t> lost;
    for (const float end = g_gameClock.m_totalSeconds + Seconds; g_gameClock.m_totalSeconds < end; Step())
    {
        for (const TargetEntry& target : TargetMgr::GetTargets(TargetCategory::Evil))
            if (Grimcloak2* const foe = EntityRef<Grimcloak2>(target.m_handle).Get())
                foe->m_health = foe->m_maxHealth;
        for (const LiveSpell& spell : SpellsMgr::GetSpells())
            if (const Grimcloak2* const caster = EntityRef<Grimcloak2>(spell.m_caster).Get();
                caster && caster->m_category == TargetCategory::Good && spell.m_phase == SPELL_ENDING)
            {
                bolts.insert(spell.m_handle.m_id);
                // A bolt that ends so close to its caster has hit the gate or his own cover.
                if (Distance(spell.m_transform.GetTranslation(), caster->GetPosition()) < Near)
                    lost.insert(spell.m_handle.m_id);
            }
    }
    // Too few bolts would make the share below meaningless. Of 50, fewer than 10 may be lost.
    EXPECT_GT(bolts.size(), 40u);
    EXPECT_LT(lost.size(), bolts.size() * 0.2f);
}

TEST_F(SiegeScene, AFriendInCoverMakesWayWhenHeWalksOrSlidesIntoHim)
{
    constexpr int Patience = 6;
    Enter();
    Run(1);
    SkipTo(WayToGate);
    Player::Invincible = true;
    SkipTo({ Ramparts + 7, Ramparts + 13, Ramparts + 17, Ramparts + 27, Ramparts + 30 });
    const LowWall& wall = Plan::RampartsWalls[5];
    // Finds a friend who is hidden behind this very wall; null while neither is.
    const auto findHidden = [&]() -> const Grimcloak2*
    {
        for (const char* name : Friends)
            if (const Grimcloak2* const soldier = Find<Grimcloak2>(name);
                soldier->IsHiddenInCover() && Distance(soldier->GetPosition(), wall.Behind()) < 3)
                return soldier;
        return nullptr;
    };
    for (const bool slides : { false, true })
    {
        SCOPED_TRACE(slides);
        if (Hero().IsInCover())
            Press(VK_SPACE);
        Hero().m_worldMatrix.SetTranslation(wall.Behind() - Vec3{ 0, 0, 2 });
        const auto isThere = [&]
        {
            SendFoesHome(); // or he may fight from another wall
            return findHidden() != nullptr;
        };
        Run(3);
        ASSERT_TRUE(RunUntil(isThere, 30));
        // A copy of where he hid. It stays the goal when he moves away from it.
        const Vec3 place = findHidden()->GetPosition();
        const bool isLeft = place.x < wall.m_middle.x;
        // Towards the middle of the wall, so that there is cover to slide along: right of a friend
        // on the left half, who is then reached with the key for left.
        const Vec3 aside = { isLeft ? 1.3f : -1.3f, 0, 0 };
        Hero().m_worldMatrix.SetTranslation(slides ? place + aside : place - Vec3{ 0, 0, 2 });
        if (slides)
            TakeCover(5);
        Face(place + Vec3{ 0, 0, 5 });
        const char key = !slides ? 'W' : isLeft ? 'A' : 'D';
        Hold(key);
        // He has to reach the very place that the friend held, which takes the friend's leaving
        // it.
        EXPECT_TRUE(RunUntil([&] { return Distance(Where(), place) < 0.4f; }, Patience));
        Release(key);
    }
}

TEST_F(SiegeScene, NoFriendMakesWayToTheFoesSideOfTheWall)
{
    const LowWall& wall = Plan::RampartsWalls[2];
    Enter();
    Run(1);
    SkipTo(WayToGate);
    for (const bool slides : { false, true })
    {
        // The battle on the ramparts is started again for each way, since it ends with a defeat
        // and a retry.
        SkipTo({ Ramparts + 7, Ramparts + 11 });
        Run(1);
        Hero().m_health = 0; // then he begins behind it, between them
        ASSERT_TRUE(AwaitRetry());
        Player::Invincible = true;
        if (slides)
            TakeCover(5);
        for (const float side : { 1.0f, -1.0f })
        {
            SCOPED_TRACE(testing::Message() << (slides ? "slides to " : "walks to ") << side);
            if (!slides)
            {
                // Sets him just behind the friend on that side. When he slides, he stays in cover
                // and goes first to one end, then to the other.
                Hero().m_worldMatrix.SetTranslation(wall.Behind(0.8f * side) - Vec3{ 0, 0, 1 });
                Face(Where() + Vec3{ 0, 0, 5 });
            }
            const char key = !slides ? 'W' : side > 0 ? 'D' : 'A';
            Hold(key);
            Run(3);
            Release(key);
            // Time for a friend to finish his move, as it is the place he ends at that counts.
            Run(5);
            // Behind the wall means a smaller depth than its middle; a friend who stepped round it
            // would be beyond.
            for (const char* name : Friends)
                EXPECT_LT(Find<Grimcloak2>(name)->GetPosition().z, wall.m_middle.z) << name;
        }
    }
}

TEST_F(SiegeScene, HisFriendsHideAfterARetryAlsoWhileHeStandsBetweenThem)
{
    Enter();
    Run(1);
    SkipTo(WayToGate);
    // Reaches the checkpoint whose place lies behind the third wall, between the friends' places.
    SkipTo({ Ramparts + 7, Ramparts + 11 });
    Run(1);
    Hero().m_health = 0;
    ASSERT_TRUE(AwaitRetry());
    Player::Invincible = true;
    // The second friend's eight seconds begin when the first has found cover.
    for (const char* name : Friends)
        EXPECT_TRUE(
            RunUntil([&] { return Find<Grimcloak2>(name)->IsActionRunning(GC2_ACTION_HOLD_COVER); }, 8))
            << name;
}

TEST_F(SiegeScene, TobbinHoldsTheCourtFromTheDoorsSideOfHisWall)
{
    constexpr int Looks = 50;
    const LowWall& wall = Plan::CourtWalls[3];
    Enter();
    Run(1);
    SkipTo(WayToGate);
    SkipTo({ Ramparts + 7, Ramparts + 17, Ramparts + 27, Ramparts + 30, Court + 2, Court + 16 });
    Hero().m_health = 0; // then he begins there with his friends
    ASSERT_TRUE(AwaitRetry());
    Player::Invincible = true;
    // In the court the fight is turned round: he stands on the door's side and looks back the way
    // he came.
    Hero().m_worldMatrix.SetTranslation(wall.Beyond());
    TakeCover(-5);
    Run(10);
    int onItsSide = 0;
    for (int look = 0; look < Looks; ++look)
    {
        // One look in each second, and in more than 45 of the 50 Tobbin has to be on the far side
        // of the wall.
        Run(1);
        onItsSide += Find<Grimcloak2>(Friends[0])->GetPosition().z > wall.m_middle.z;
    }
    EXPECT_GT(onItsSide, Looks * 0.9f);
}

TEST_F(SiegeScene, HisFriendsComeOutOfTheGateWhileSoldiersStandAtTheSideOfTheirCover)
{
    // Hides the constant of the same name above; this one is counted back from the ramparts.
    constexpr float AtGate = Ramparts - 5;
    constexpr int Patience = 8;
    Enter();
    Run(1);
    SkipTo(WayToGate);
    Player::Invincible = true;
    SkipTo({ AtGate });
    // Lets the friends catch up and stand in the gate before he moves on.
    Run(15);
    // Puts him out to the side, so that the friends have a reason to leave the gate.
    Hero().m_worldMatrix.SetTranslation(Plan::Ramparts.At(-3.2f, 7));
    for (const char* name : Friends)
        EXPECT_TRUE(
            RunUntil([&] { return Find<Grimcloak2>(name)->GetPosition().z > Ramparts - 1; }, Patience))
            << name;
}
