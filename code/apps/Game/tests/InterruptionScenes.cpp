// Whatever is under way when a game is broken off, the next one begins as a fresh one does.
#include "Audio/AudioManager.h"
#include "Camera/CameraMgr.h"
#include "GameSys/EngConfigMgr.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuSceneTest.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/Grimcloak2.h"
#include "Pfx/Pfx.h"
#include "Pfx/PfxVB.h"
#include "Player/PlayerFlitstride.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderSettings.h"
#include "SampleData/Content/CastlePlan.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Things.h"
#include "ceFrontEnd/src/CeFrontEndLocal.h"
#include "gfx/GfxScreenState.h"
#include "tests/scene/Ears.h"
#include "tests/scene/Pretend.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <iterator>
#include <random>
#include <set>
#include <string>
#include <vector>

namespace
{
// Along the castle: where he starts, and its checkpoints.
constexpr float Gatehouse = CastlePlan::Gatehouse.m_near + 3;
// SaveInStoreroom puts him at this very place and a test expects him back within 0.1 of it, so the
// offset has to agree with the checkpoint in the castle.
constexpr float Storeroom = CastlePlan::Storeroom.m_near + 4.25f;
constexpr float Corridor = CastlePlan::Corridor.m_near + 3;

// A named action, used both for what is under way and for the ways to break it off; the name
// appears in the trace of a failure.
struct Deed
{
    const char* m_pName;
    std::function<void()> m_do;
};

class InterruptionScene : public MenuSceneTest
{
protected:
    // There is no check for null, so this may be called only while a player exists; IsPlaying
    // tells.
    static Player& Hero() { return *PlayerMgr::GetFirstPlayer(); }
    static bool IsPlaying()
    {
        // A pending request means that a load is about to come although the state still says
        // playing, so it does not count as play yet.
        return !IsInMainMenu() && Game::GetState() == GAME_PLAYING && PlayerMgr::GetFirstPlayer() &&
               !g_missionRequests.m_pending;
    }

    static void PutAt(const Vec3& place, const Vec3& facing = { 0, 0, 1 })
    {
        Hero().m_worldMatrix.SetTranslation(place);
        Hero().SetFacingDirection(facing);
        // The position is set directly, without a walk. The short run lets the triggers at the new
        // place notice him.
        Run(0.3f);
    }

    // What a player would notice of a game that went before.
    static std::multiset<std::string> GetCondition()
    {
        // A multiset keeps duplicates, so a sound that goes on twice differs from one that goes on
        // once. As texts, the facts can be read in the message of a failed comparison.
        std::multiset<std::string> facts = Ears::GetLastingSounds();
        const auto note = [&](const std::string& name, auto value)
        { facts.insert(name + " " + std::to_string(value)); };
        // The autosave sign is left out, as it depends on how long ago the last save was and not
        // on the game that went before.
        for (const CeActiveScreen& active : CeScreens::GetActive())
            if (active.m_pScreen != Screen("AutosaveAnimationScreen"))
                facts.insert(active.m_pScreen->GetName());
        note("step", g_gameClock.m_scaledStepMilliseconds);
        note("input", int(Input::GetContext()));
        note("camera", CameraMgr::GetActiveCameraType());
        note("field of view", CameraMgr::GetActiveCameraFov());
        const GfxScreenState& screen = Gfx::GetScreenState();
        note("menu blur", screen.m_lut.m_screenBlurTarget);
        note("grading", RenderMgr::GetSettings().m_lut.m_enabled);
        note("look", screen.m_lut.m_activeSlot);
        note("mix", AudioManager::GetLastEvent());
        note("effects", 1 - Pfx::GetBuildSlot().m_fadeAmount);
        note("motion blur", screen.m_motionBlur.m_enabled);
        note("grain", screen.m_filmGrain.m_enabled);
        note("hero", Hero().GetState());
        note("health", Hero().m_health);
        note("place", Hero().GetPosition().z);
        note("held", Hero().m_cinematicLock || Hero().m_held || !Hero().m_permissions.m_move);
        return facts;
    }

    // Of the castle, each from its start.
    static std::vector<Deed> GetMoments()
    {
        // Each deed ends in the middle of what it began, with keys perhaps still held, so that the
        // way out has something to break off. The expectations make sure that it had really begun.
        return {
            { "a visit to the courtyard",
              []
              {
                  MissionMgr::RequestMission(StoryLocations[1].m_pName, StoryLocations[1].m_pMission, false);
                  EXPECT_TRUE(RunUntil([] { return Exists("Gorvath"); }));
              } },
            { "a conversation",
              []
              {
                  PutAt(CastlePlan::Storeroom.At(0, 7));
                  EXPECT_TRUE(RunUntil([] { return WasHeard("CASTLE_CRATES"); }));
              } },
            { "the opening chest",
              []
              {
                  PutAt(CastlePlan::Storeroom.At(-4.9f, 7), { -1, 0, 0 });
                  Press(VK_SPACE);
              } },
            { "a held charge",
              []
              {
                  Press('3');
                  Run(0.5f);
                  // Both buttons stay down after the deed, so the charge is still held when the
                  // game is left. AwaitCalm lets them go.
                  Hold(MouseButton::Right);
                  Hold(MouseButton::Left);
                  EXPECT_TRUE(RunUntil([] { return WasHeard("Play_SpellCharge"); }));
              } },
            { "the shield under fire",
              []
              {
                  PutAt(CastlePlan::Corridor.At(0, 20));
                  // Waits until at least three are there, so that the shield has attackers before
                  // it goes up.
                  EXPECT_TRUE(RunUntil([] { return g_grimcloakCount > 2; }, 20));
                  Hold(VK_LSHIFT);
                  Run(4);
              } },
            { "a scene that hides the effects",
              []
              {
                  GameEventManager::Fire("FadeOut", "0.1");
                  Run(0.5f);
              } },
            { "cover",
              []
              {
                  PutAt(CastlePlan::CorridorWalls[0].Behind());
                  Press(VK_SPACE);
                  Run(1);
                  EXPECT_TRUE(Hero().IsInCover());
              } },
            { "a dash",
              []
              {
                  // Allows the dash from the start of the mission, before he has learnt it. The
                  // state is checked directly after the press, while the dash still lasts.
                  PlayerFlitstride::Enabled = true;
                  PutAt(CastlePlan::Storeroom.At(0, 10));
                  Press(VK_LCONTROL);
                  EXPECT_EQ(Hero().GetState(), PLR_STATE_FLITSTRIDE);
              } },
            { "a grave wound",
              []
              {
                  Hero().m_health = 10;
                  Run(0.5f);
              } },
            { "the slow motion in which he learns to dash",
              []
              {
                  PutAt(CastlePlan::Corridor.At(0, 20));
                  EXPECT_TRUE(RunUntil([] { return g_gameClock.m_scale < 1; }));
              } },
            { "the fight on the ramparts",
              []
              {
                  // He is put into the corridor first and a moment passes there, so what that
                  // place sets off has begun before he stands on the ramparts.
                  PutAt(CastlePlan::Corridor.At(0, 50));
                  PutAt(CastlePlan::Ramparts.At(0, 8));
                  EXPECT_TRUE(RunUntil([] { return WasHeard("Music_Battle"); }, 20));
                  Run(3);
              } },
            { "the blow that kills", [] { Hero().m_health = 0; } },
        };
    }

    void Quit() const
    {
        Pause();
        ChooseInTurn({ "Quit", "Yes" });
        // A failure here ends Quit alone; the deed that called it still goes on to its next
        // choice.
        ASSERT_TRUE(AwaitScreen("FE_MM_SCN"));
        Settle();
    }

    // Each leads to the castle's start, which has a checkpoint.
    std::vector<Deed> GetWaysOut() const
    {
        // The deeds outlive this function, so they take choose by value. With [&] they would refer
        // to a variable that is gone.
        const auto choose = [this](const char* choice)
        {
            Pause();
            ChooseInTurn({ choice, "Yes" });
        };
        return {
            { "Quit and Continue",
              [this]
              {
                  Quit();
                  Choose("Continue");
              } },
            { "Last checkpoint", [=] { choose("Last checkpoint"); } },
            { "Restart mission", [=] { choose("Restart mission"); } },
            { "death",
              []
              {
                  Hero().m_health = 0;
                  // Nothing needs to be pressed after this: the failed mission starts again by
                  // itself, and AwaitCalm waits for it.
                  EXPECT_TRUE(RunUntil([] { return Game::GetState() == GAME_MISSION_FAILED; }));
              } },
            { "the end and a new game",
              []
              {
                  MissionMgr::DebugSkip();
                  EXPECT_TRUE(AwaitScreen("END:FE_QUIT_UPSELL_SCN"));
                  Enter();
              } },
        };
    }

    void StartChallenge() const
    {
        g_gameSettings.MarkPickupFound("FEMO_chal1");
        ChooseInTurn({ "Challenges", "Row 1", "Start" });
        ASSERT_TRUE(RunUntil(IsPlaying));
    }

    static void SaveInStoreroom()
    {
        // Standing at the checkpoint is what saves. The test is back in the menu afterwards, with
        // this save as the one that "Continue" would load.
        Enter();
        PutAt({ 0, 0, Storeroom });
        ASSERT_TRUE(SaveMgr::HasSave());
        Leave();
        Settle();
    }

    static void PlayAtRandom(std::minstd_rand& random)
    {
        constexpr int Keys[] = { 'W', 'W', 'A', 'D', 'S', VK_LSHIFT, VK_SPACE, VK_LCONTROL, '3', '4', '6' };
        constexpr float Places[] = { 9, 24, 32, Corridor, 46, 58, 78, 85, 97, 104, 118, 132, 146, 161 };
        const bool isInCastle = Exists("CorridorGate");
        // Of 40 throws, 0 to 3 press Escape, 4 to 6 move him within the castle and 7 kills him
        // half of the time. Those up to 19 work the mouse, as do 4 to 7 when their condition
        // fails, and the rest work a key. W stands twice in the list, so it comes up twice as
        // often as the others.
        const int dice = random() % 40;
        if (dice < 4)
            Press(VK_ESCAPE);
        else if (dice < 7 && isInCastle)
            Hero().m_worldMatrix.SetTranslation({ 0, 0, Places[random() % std::size(Places)] });
        else if (dice == 7 && random() % 2)
            Hero().m_health = 0;
        else if (dice < 20)
            Machine::SetMouseButton(random() % 2, random() % 2);
        else
            Machine::SetKey(Keys[random() % std::size(Keys)], random() % 2);
        // Zero steps are possible, so several inputs can fall into one frame.
        Step(random() % 8);
    }

    // In haste, so that presses fall between the pages too. Options would change the game that is compared.
    static void WorkMenuAtRandom(std::minstd_rand& random)
    {
        Machine::ReleaseAllControls();
        // The number of rows is drawn once, at the start of the loop, so 0 to 7 presses follow.
        for (int row = random() % 8; row > 0; --row)
            Press(VK_DOWN);
        const bool isAstray = GetFocus() == "Options" || (IsInMainMenu() && GetFocus() == "Quit");
        // Astray means on an entry that is not to be entered, and Escape is pressed there.
        // Elsewhere one press in five is Escape and the others accept.
        Press(isAstray || random() % 5 == 0 ? VK_ESCAPE : VK_RETURN);
        Step(random() % 4);
    }

    static bool IsFreeToPlay()
    {
        const auto isSilent = [](const std::string& sound) { return sound.starts_with("silent"); };
        // Stricter than IsPlaying: no page may be open, the clock must run at its normal rate, he
        // must have his controls and the camera must follow him. A lasting sound marked as silent
        // also means that something is still under way.
        return IsPlaying() && GetTopScreen().empty() && g_gameClock.m_scale == 1 &&
               g_gameClock.m_stepMilliseconds > 0 && Input::GetContext() == INPUT_CONTEXT_PLAYING &&
               !Hero().m_restarting && !Hero().m_cinematicLock &&
               CameraMgr::GetActiveCameraType() == CAMERA_FOLLOW &&
               std::ranges::none_of(Ears::GetLastingSounds(), isSilent);
    }

    // By waiting and leaving pages: to the main menu, or into the game.
    static bool FindWayHome()
    {
        const auto isHome = [] { return GetTopScreen() == "FE_MM_SCN" || IsFreeToPlay(); };
        Run(1); // a start may be under way
        // Each of the 40 rounds waits up to a second before it presses, so a page that is just
        // closing is not pressed twice. With no page on top it just waits.
        for (int press = 0; press < 40 && !RunUntil(isHome, 1); ++press)
            if (const std::string top = GetTopScreen(); !top.empty())
                Press(top.starts_with("END:") || top.ends_with("SINGLEINPUT") ? VK_RETURN : VK_ESCAPE);
        return isHome();
    }

    static void AwaitCalm()
    {
        // Keys that a deed left down would act in the new try, so they are let go before the wait.
        // The condition is compared after the same wait each time, which keeps passing effects out
        // of it.
        Machine::ReleaseAllControls();
        ASSERT_TRUE(RunUntil(IsPlaying, 15));
        Run(6); // a new game shows its title first
    }
};
}

// The challenge goes past the corridor, which has a checkpoint too, and then an option is saved.
// If either touched the saved game, "Continue" would not lead to the storeroom.
TEST_F(InterruptionScene, AChallengeThatIsPlayedToItsEndLeavesTheSavedGameWhole)
{
    SaveInStoreroom();
    StartChallenge();
    PutAt({ 0, 0, Corridor });
    MissionMgr::DebugSkip();
    ASSERT_TRUE(AwaitScreen("END:FE_QUIT_UPSELL_SCN"));
    g_gameSettings.m_musicVolume = 0.5f;
    g_gameSettings.ApplyAndSave();
    Settle();
    ChooseInTurn({ "Main menu", "Continue" });
    ASSERT_TRUE(RunUntil(IsPlaying));
    EXPECT_NEAR(Hero().GetPosition().z, Storeroom, 0.1f);
}

// The earlier game left a save in the storeroom and the new one has not got that far. Its last
// checkpoint is therefore its own start, the gatehouse.
TEST_F(InterruptionScene, TheLastCheckpointIsNeverThatOfAnotherGame)
{
    SaveInStoreroom();
    Enter();
    Pause();
    ChooseInTurn({ "Last checkpoint", "Yes" });
    ASSERT_TRUE(RunUntil(IsPlaying));
    EXPECT_NEAR(Hero().GetPosition().z, Gatehouse, 0.1f);
}

TEST_F(InterruptionScene, NothingCallsOffTheRestartOfAChallenge)
{
    StartChallenge();
    PutAt({ 0, 0, Corridor });
    Pause();
    Focus("Restart challenge");
    Press(VK_RETURN);
    // Back comes straight after the choice, with the restart asked for but not yet done. He has to
    // end up at the gatehouse and not go on in the corridor.
    Back();
    AwaitCalm();
    EXPECT_NEAR(Hero().GetPosition().z, Gatehouse, 0.1f);
    EXPECT_FALSE(Hero().m_restarting);
}

TEST_F(InterruptionScene, WhateverIsUnderWayTheNextTryBeginsFresh)
{
    Enter();
    AwaitCalm();
    // The measure for all later tries, taken after the same wait as they are.
    const std::multiset<std::string> fresh = GetCondition();
    const std::vector<Deed> ways = GetWaysOut();
    std::size_t turn = 0;
    for (const Deed& moment : GetMoments())
    {
        // The ways are dealt out in turn and not tried with each moment. With twelve moments and
        // five ways, the first and the sixth moment are both left by "Quit and Continue", and each
        // way comes up at least twice.
        const Deed& way = ways[turn++ % ways.size()];
        SCOPED_TRACE(std::string(way.m_pName) + " during " + moment.m_pName);
        // Saved while he stands at the castle's start, so that the ways which load a checkpoint
        // lead back there.
        MissionMgr::SaveCheckpoint(false);
        Step();
        // WasHeard must speak of this round alone; a sound from the last one would end the wait in
        // a deed too soon.
        ClearSounds();
        moment.m_do();
        way.m_do();
        AwaitCalm();
        EXPECT_EQ(GetCondition(), fresh);
    }
}

TEST_F(InterruptionScene, TheMusicOfAFightEndsWithTheTry)
{
    Enter();
    AwaitCalm();
    const std::multiset<std::string> fresh = Ears::GetLastingSounds();
    // Here each way out is tried against the same moment, the fight and its music, which the test
    // above pairs with just one of them.
    for (const Deed& way : GetWaysOut())
    {
        SCOPED_TRACE(way.m_pName);
        MissionMgr::SaveCheckpoint(false);
        Step();
        ClearSounds();
        PutAt(CastlePlan::Corridor.At(0, 50));
        PutAt(CastlePlan::Ramparts.At(0, 8));
        ASSERT_TRUE(RunUntil([] { return WasHeard("Music_Battle"); }, 20));
        Run(1);
        way.m_do();
        AwaitCalm();
        EXPECT_EQ(Ears::GetLastingSounds(), fresh);
    }
}

TEST_F(InterruptionScene, ALocationLooksTheSameWhateverWasSetOrPlayedBefore)
{
    const auto visit = [](int index)
    {
        const StoryLocation& location = StoryLocations[index];
        MissionMgr::RequestMission(location.m_pName, location.m_pMission, true);
        EXPECT_TRUE(RunUntil([&] { return strcmp(LevelMgr::GetLocationName(), location.m_pName) == 0; }));
        Run(0.3f);
        return DescribeRenderSettings(RenderMgr::GetSettings());
    };
    // "Nothing" has to come first, as its visits give the looks that the later ones are held
    // against.
    const Deed deeds[] = {
        { "nothing", [] {} },
        { "the lowest quality",
          [&]
          {
              EngConfigMgr::SetInt("quality", 2);
              Enter();
              Run(0.3f);
              // Set back before the visits, so a difference can come just from what the lower
              // quality left behind.
              EngConfigMgr::SetInt("quality", 0);
          } },
        { "the character viewer",
          [this]
          {
              // The round before ended inside a game, and the viewer is reached from the main
              // menu.
              Leave();
              Settle();
              ChooseInTurn({ "Extras", "Characters" });
              EXPECT_TRUE(AwaitScreen("CHARVIEW"));
              Run(1);
              Leave();
          } },
    };
    Restart();
    // Holds the first look of each of the two locations, empty until it was visited.
    std::string looks[2];
    for (const Deed& deed : deeds)
    {
        SCOPED_TRACE(deed.m_pName);
        deed.m_do();
        Enter();
        // The first location is visited again after the second, which shows whether the second
        // leaves something of its settings.
        for (const int index : { 0, 1, 0 })
        {
            const std::string look = visit(index);
            if (looks[index].empty())
                looks[index] = look;
            EXPECT_EQ(look, looks[index]) << index;
        }
    }
}

TEST_F(InterruptionScene, RandomPlayAndMenusLeaveNothingBehind)
{
    Enter();
    AwaitCalm();
    const std::multiset<std::string> fresh = GetCondition();
    // Opens a challenge to the random choices too. It comes after the condition was taken, which
    // does not speak of pickups.
    g_gameSettings.MarkPickupFound("FEMO_chal1");
    g_gameSettings.ApplyAndSave();
    // Without a seed of its own the generator starts from its fixed default, so the draws begin
    // with the same numbers in each run and a failure can be looked into again.
    std::minstd_rand random;
    for (int round = 0; round < 3; ++round)
    {
        for (int deed = 0; deed < 80; ++deed)
        {
            // Drawn anew for each deed: the device is lost in about one of 30, and the pad is
            // missing in about one of 100.
            g_pretend.m_deviceLost = random() % 30 == 0;
            Machine::ConnectPad(random() % 100 != 0);
            if (IsPlaying() && GetTopScreen().empty())
                PlayAtRandom(random);
            else
                WorkMenuAtRandom(random);
        }
        // The device and the controls are set right before the way home is looked for, as the
        // presses there count on both.
        g_pretend = {};
        Machine::ReleaseAllControls();
        ASSERT_TRUE(FindWayHome()) << "round " << round << " on " << GetTopScreen() << " in state "
                                   << Game::GetState();
    }
    // Starts a new game wherever the last round ended, so the comparison is with a game begun in
    // the same way as the first.
    Enter();
    AwaitCalm();
    EXPECT_EQ(GetCondition(), fresh);
}
