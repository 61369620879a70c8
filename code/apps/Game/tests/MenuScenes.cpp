/*
 * Walks through the menus with each device and checks that every listed page can be reached and
 * left again. The routes are tables of button names: Visit follows one from a home screen, checks
 * the page and goes back, first from the main menu and later from the pause menu of a started
 * game. Other tests cover the screens before and after the main menu, the hints that change with
 * the device, and long random input. A pad has to be connected before it is used and is unplugged
 * again in TearDown.
 */
#include "Game/FrontEnd.h"
#include "Game/SystemMessageBox.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuSceneTest.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"
#include "tests/scene/Pretend.h"

#include <random>
#include <set>

namespace
{
constexpr char PadHelp[] = "Controller:FE_CC_SCN_PC_CONT";

// A route from a home screen to the page expected on top at its end. Without choices it stands for
// the home screen itself.
struct Way
{
    std::vector<const char*> m_choices; // each leads one screen further
    const char* m_pScreen;
};

// Matches the colour of the headings: (250, 215, 100) passes, while white fails by its green and
// blue.
bool IsGold(int red, int green, int blue)
{
    return red > 245 && green > 205 && green < 225 && blue < 150;
}

class MenuScene : public MenuSceneTest
{
protected:
    // Goes by the device set last, so a test that used the pad must still have it in m_device when
    // it ends.
    void TearDown() override
    {
        MenuSceneTest::TearDown();
        if (m_device == Device::Pad)
        {
            End();
            Machine::ConnectPad(false); // while no game would report it
        }
    }

    // Must begin on the home screen and ends there, so that ways can follow one another.
    void Visit(const Way& way, const char* home) const
    {
        SCOPED_TRACE(way.m_pScreen);
        for (const char* choice : way.m_choices)
            Choose(choice);
        EXPECT_EQ(GetTopScreen(), way.m_pScreen);
        // The keyboard's walk takes the pictures. The pad's help page is not on that walk, so it
        // is let through by name.
        if (m_device == Device::Keyboard || way.m_pScreen == std::string(PadHelp))
        {
            // The credits need 200 steps before their heading can be seen.
            Step(GetTopScreen() == "Credits_SCN" ? 200 : 0);
            // At 1280x720 this share is about 46 pixels, so a few gold specks are not enough.
            EXPECT_GT(TakeMenuPicture(way.m_pScreen).GetShare(IsGold), 0.00005f) << "its heading";
        }
        // One step back for each choice. Being home before the last of them means that a page
        // skipped a level on its way back.
        for (std::size_t step = 0; step < way.m_choices.size(); ++step) // it leads back as it came
        {
            EXPECT_NE(GetTopScreen(), home);
            Back();
        }
        ASSERT_EQ(GetTopScreen(), home);
    }

    // A failed assertion leaves only this function; the caller goes on.
    static void AwaitPlay()
    {
        ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetCurrentPlayer() && GetTopScreen().empty(); }));
        Step(3);
    }

    void VisitAllPages(Device device)
    {
        m_device = device;
        Machine::ConnectPad(device == Device::Pad);
        g_gameSettings.MarkPickupFound("FEMO_chal1");
        // Choosing a difficulty for the duel leads to the help page of the device in use, hence
        // the one entry that depends on it.
        const Way menuWays[] = {
            { {}, "FE_MM_SCN" },
            { { "New game" }, "FE_DIF_SCN" },
            { { "New game", "Hard" }, "FE_NEW_GAME_HELP" },
            { { "The duel" }, "ChpDiff:FE_DIF_SCN" },
            { { "The duel", "Easy" }, device == Device::Pad ? PadHelp : "FE_HelpKey_SCN" },
            { { "Chapters" }, "FE_CHAPTERS" },
            { { "Challenges" }, "FE_CHALLENGES" },
            { { "Challenges", "Row 1" }, "CS_LB_Friends_SCN" },
            { { "Challenges", "Row 1", "Scores" }, "FE_BOARD" },
            { { "Options" }, "FE_OPTIONS" },
            { { "Options", "Game" }, "PM_OPTGAM_SCN" },
            { { "Options", "Sound" }, "PM_OPTAUD_SCN" },
            { { "Options", "Controls" }, "FE_CC_SCN" },
            { { "Options", "Change keys" }, "PM_OPTCON_SCN" },
            { { "Options", "Graphics" }, "FE_GRAPHICS" },
            { { "Extras" }, "FE_Extras_SCN" },
            { { "Extras", "Music" }, "FE_MUSIC" },
            { { "Extras", "Credits" }, "Credits_SCN" },
        };
        for (const Way& way : menuWays)
            Visit(way, "FE_MM_SCN");
        // A second mode gives "Resolution" something to change to. The first Back then brings up
        // the question whether to keep it, "Go back" declines, and the last Back returns to the
        // main menu.
        g_pretend.m_displayModes = { { 1280, 720 }, { 640, 480 } };
        ChooseInTurn({ "Options", "Graphics", "Resolution" });
        Back();
        Choose("Go back");
        Back();
        ChooseInTurn({ "Extras", "Characters" });
        // This page may take longer than the settling after a choice, both to open and to leave,
        // so it is awaited here and is not in the table.
        ASSERT_TRUE(AwaitScreen("CHARVIEW"));
        Settle();
        Back();
        ASSERT_TRUE(AwaitScreen("FE_Extras_SCN"));
        Settle();
        Back();

        ChooseInTurn({ "New game", "Normal", "Begin" });
        AwaitPlay();
        // Puts a paper into the finds, for the way that opens "Row 1" of The Daily Augurist.
        PlayerMgr::GetCurrentPlayer()->m_pInventory->AddItem(ITEM_NEWSPAPER, NameHash("DailyAugurist_1"), 1);
        Pause();
        const Way pauseWays[] = {
            { {}, "PM_MAIN_SCN" },
            { { "Mission" }, "PM_MISSION" },
            { { "Spells" }, "PM_GS_Screen" },
            { { "Finds" }, "PM_COL_SCN" },
            { { "Finds", "The Daily Augurist" }, "News_Screen" },
            { { "Finds", "The Daily Augurist", "Row 1" }, "News2_Screen" },
            { { "Finds", "The Hoofnote" }, "News_Screen" },
            { { "Finds", "Arcanist Wireless" }, "Rad_Screen" },
            { { "Options" }, "PM_OPT_MAIN_SCN" },
            { { "Options", "Controls" }, "PM_CC_SCN" },
            { { "Options", "Sound" }, "PM_OPTAUD_SCN" },
            { { "Quit" }, "MB:MSGBOXSCN" },
        };
        for (const Way& way : pauseWays)
            Visit(way, "PM_MAIN_SCN");
        Back();
        EXPECT_EQ(Game::GetState(), GAME_PLAYING);
        EXPECT_EQ(Input::GetContext(), INPUT_CONTEXT_PLAYING);

        // With a save in place, "New game" and "The duel" ask before they go on, where they led
        // straight to the difficulty above. "Continue" needs the save too.
        g_missionRequests.m_saveNow = true;
        Run(1);
        Pause();
        ChooseInTurn({ "Quit", "Yes" });
        ASSERT_TRUE(RunUntil([] { return GetTopScreen() == "FE_MM_SCN"; }));
        Settle();
        Visit({ { "New game" }, "FE_MB:MSGBOXSCN" }, "FE_MM_SCN");
        Visit({ { "The duel" }, "ChpDiff_MB:MSGBOXSCN" }, "FE_MM_SCN");
        ChooseInTurn({ "The duel", "Yes" });
        EXPECT_EQ(GetTopScreen(), "ChpDiff:FE_DIF_SCN");
        Back();
        Choose("Continue");
        AwaitPlay();
    }
};
}

TEST_F(MenuScene, EveryPageIsReachedAndLeftWithTheKeyboard)
{
    VisitAllPages(Device::Keyboard);
}

TEST_F(MenuScene, EveryPageIsReachedAndLeftWithTheMouse)
{
    VisitAllPages(Device::Mouse);
}

TEST_F(MenuScene, EveryPageIsReachedAndLeftWithAPad)
{
    VisitAllPages(Device::Pad);
}

TEST_F(MenuScene, TheScreensAroundTheMainMenuTakeEveryDevice)
{
    // This box has one answer and the next has two. The question is shown last and lies on top, so
    // "Answer2" goes to it and "Answer1" to the message beneath.
    SystemMessageBox message = { "TCR_PAD_DISCO", "TCR_RECON_PAD_CONT", "FE_CONT", nullptr, 200 };
    SystemMessageBox question = { "TCR_auto_sav_fail", "", "TCR_CONT_NO_SAV", "TCR_PC_QUIT", 200 };
    for (const Device device : { Device::Keyboard, Device::Mouse, Device::Pad })
        for (const char* first : { "FE_FIRST_DEMO_SCN", "FE_FIRST_DEMO_SCN_USA", "END:FE_QUIT_UPSELL_SCN" })
        {
            SCOPED_TRACE(first + std::to_string(static_cast<int>(device)));
            m_device = device;
            Machine::ConnectPad(device == Device::Pad);
            Game::StopGameSide();
            CeFrontEndMgr::DisplayScreen(Screen(first), 0);
            message.ShowAndTrack();
            question.ShowAndTrack();
            Settle();
            ChooseInTurn({ "Answer2", "Answer1" });
            EXPECT_EQ(question.m_answer, 2);
            EXPECT_EQ(message.m_answer, 1);
            // Of the three names only "END:FE_QUIT_UPSELL_SCN" begins with an E; it has a single
            // button to the main menu, while the others take two steps.
            if (*first == 'E')
                Choose("Main menu");
            else
                ChooseInTurn({ "Continue", "Start" });
            EXPECT_EQ(GetTopScreen(), "FE_MM_SCN");
        }
}

TEST_F(MenuScene, ThePointerAndTheTextsFollowTheDeviceInUse)
{
    m_device = Device::Pad;
    Machine::ConnectPad(true);
    Down();
    EXPECT_FALSE(IsShown("FE_POINTER_SCN"));
    EXPECT_STREQ(BmpFontMgr::GetText(NameHash("KEYS_BACK")), L"B: back");
    // Moves the pointer directly, past m_device, which stays on the pad so that TearDown unplugs
    // it.
    PointAt(0.7f, 0.7f);
    Step(2);
    EXPECT_TRUE(IsShown("FE_POINTER_SCN"));
    EXPECT_STREQ(BmpFontMgr::GetText(NameHash("KEYS_BACK")), L"Esc or right click: back");
}

// Leaving each game runs its check for leaks.
TEST_F(MenuScene, ThousandsOfRandomPressesNeverStrandThePlayer)
{
    constexpr int Keys[] = { VK_UP,     VK_DOWN,   VK_DOWN,  VK_DOWN,   VK_LEFT,  VK_RIGHT,
                             VK_RETURN, VK_RETURN, VK_SPACE, VK_ESCAPE, VK_ESCAPE };
    constexpr WORD PadButtons[] = { XINPUT_GAMEPAD_A, XINPUT_GAMEPAD_B, XINPUT_GAMEPAD_START,
                                    XINPUT_GAMEPAD_DPAD_DOWN, XINPUT_GAMEPAD_DPAD_RIGHT };
    m_device = Device::Pad;
    Machine::ConnectPad(true);
    const auto isPlaying = []
    { return PlayerMgr::GetCurrentPlayer() && Game::GetState() == GAME_PLAYING && GetTopScreen().empty(); };
    // All but the end of the program.
    GameEventManager::Register("StartMenu",
                               [](const char* name, CeScreen* screen)
                               {
                                   // "Quit" is swallowed, as it would end the test's own process;
                                   // the other events reach the usual handler.
                                   if (name != std::string("Quit"))
                                       FrontEnd::OnStartMenuEvent(name, screen);
                               });
    g_gameSettings.MarkPickupFound("FEMO_chal1");
    // The default seed gives the same numbers in each run, so a failure can be repeated with the
    // same build.
    std::minstd_rand random;
    std::set<std::string> seen;
    for (int round = 0; round < 20; ++round)
    {
        for (int press = 0; press < 150; ++press)
        {
            // Play is paused at once, so that the presses go to the menus. Otherwise about 12.5%
            // are pad buttons, 70% keys and 17.5% clicks.
            if (isPlaying())
                Press(VK_ESCAPE);
            else if (random() % 8 == 0)
                PressPad(PadButtons[random() % std::size(PadButtons)]);
            else if (random() % 5 != 0)
                Press(Keys[random() % std::size(Keys)]);
            else
            {
                // Stays within 0.25 to 0.74 across and 0.15 to 0.89 down.
                PointAt(0.25f + random() % 50 / 100.0f, 0.15f + random() % 75 / 100.0f);
                Click(random() % 4 ? MouseButton::Left : MouseButton::Right);
            }
            // With no step at all the next press comes before the game has dealt with this one.
            Step(random() % 4);
            seen.insert(GetTopScreen());
        }

        // Escape alone leads to the main menu or into the game.
        const auto isHome = [&] { return GetTopScreen() == "FE_MM_SCN" || isPlaying(); };
        // Waits up to 0.3 seconds before each Escape, so a screen that is already on its way home
        // gets no further press.
        for (int press = 0; press < 30 && !RunUntil(isHome, 0.3f); ++press)
            Press(VK_ESCAPE);
        ASSERT_TRUE(isHome()) << "round " << round << " on " << GetTopScreen() << " in state "
                              << Game::GetState() << " of " << LevelMgr::GetLocationName() << ", "
                              << LevelMgr::GetMissionName();
        // Only the odd rounds leave the game; the even ones hand their state to the next round.
        if (round % 2)
        {
            Run(0.5f); // a start may be under way
            Leave();
            Settle();
        }
    }
    // Shows that the presses got around and did not circle among a few screens. The empty name
    // seen during play counts as one.
    EXPECT_GT(seen.size(), 20u);
    EXPECT_FALSE(WasLogged("Failed"));
}
