/*
 * Changes the options through their pages and checks the setting itself, the text on the page and
 * what is left after a restart. The game restarts within the same process, so a test has to make
 * sure that a value comes from the saved file and not from memory. Display modes are pretended
 * through g_pretend, which also records the mode the game asked for. Tests that leave unusual
 * values behind put them back at their end.
 */
#include "GameSys/EngConfigMgr.h"
#include "GameUtils/GameSettings.h"
#include "MenuSceneTest.h"
#include "gfx/GfxScreenState.h"
#include "tests/scene/Pretend.h"

#include <d3d9.h>

namespace
{
class OptionScene : public MenuSceneTest
{
protected:
    // The -1 stays if nothing is read for the key.
    static int ReadConfig(const char* key)
    {
        int value = -1;
        EngConfigMgr::GetInt(&value, key);
        return value;
    }

    // Must be called on a page directly below the options: two steps back reach the main menu,
    // where StartAgain looks for "Continue".
    void LeaveOptionsAndRestart()
    {
        Back();
        Back();
        StartAgain();
    }
};
}

TEST_F(OptionScene, EachOptionChangesWhatItSaysAndSurvivesARestart)
{
    const GameSettings& settings = g_gameSettings;
    const struct
    {
        const char* page;
        const char* row;
        // Reads the live settings at each call, so the same function serves before and after the
        // restart.
        std::function<float()> read;
        // The value after one step to the left from the default, such as 0.9 for a volume that
        // starts at 1.
        float afterLeft;
    } options[] = {
        { "Game", "Look speed", [&] { return settings.m_lookSensitivity; }, 0.4f },
        { "Game", "Invert looking", [&] { return float(settings.m_invertLook); }, 1 },
        { "Game", "Help with aiming", [&] { return float(settings.m_aimAssistLevel); }, 2 },
        { "Game", "Subtitles", [&] { return float(settings.m_subtitles); }, 1 },
        { "Game", "Brightness", [&] { return settings.m_brightness; }, 0.4f },
        { "Sound", "Music", [&] { return settings.m_musicVolume; }, 0.9f },
        { "Sound", "Speech", [&] { return settings.m_speechVolume; }, 0.9f },
        { "Sound", "Effects", [&] { return settings.m_effectsVolume; }, 0.9f },
        { "Sound", "Speakers", [&] { return float(settings.m_speakerMode); }, 0 },
    };
    Choose("Options");
    for (const auto& option : options)
    {
        Choose(option.page);
        Focus(option.row);
        // Without this a row that ignores the key would pass if it already had the expected value.
        EXPECT_NE(option.read(), option.afterLeft) << option.row;
        Left();
        EXPECT_FLOAT_EQ(option.read(), option.afterLeft) << option.row;
        Back();
    }

    const float dimmed = Gfx::GetScreenState().m_brightness;
    EXPECT_LT(dimmed, 0);
    // Brightness is put back in memory only, so the dimmed picture after the restart must come
    // from the saved options.
    g_gameSettings.m_brightness = 0.5f; // this process would remember it
    g_gameSettings.Apply();
    StartAgain();
    for (const auto& option : options)
        EXPECT_FLOAT_EQ(option.read(), option.afterLeft) << option.row;
    EXPECT_EQ(Gfx::GetScreenState().m_brightness, dimmed);
    ChooseInTurn({ "Options", "Sound", "Reset volumes" });
    EXPECT_EQ(GetText("SpeakerMode"), "Television");
    EXPECT_EQ(settings.m_speechVolume, 1);
}

TEST_F(OptionScene, TheMouseStepsBothWaysByTheArrowsAndSetsABarWhereItClicks)
{
    m_device = Device::Mouse;
    // "Music >" cannot go above 1, then two clicks on "Music <" give 0.9 and 0.8.
    ChooseInTurn({ "Options", "Sound", "Music >", "Music <", "Music <", "Speakers <" });
    EXPECT_FLOAT_EQ(g_gameSettings.m_musicVolume, 0.8f);
    EXPECT_EQ(GetText("SpeakerMode"), "Television");
    TakeMenuPicture("arrow");
    // Sent as a key even with the mouse, and acts on the speakers, where the pointer left the
    // focus.
    Right();
    EXPECT_EQ(GetText("SpeakerMode"), "Stereo");
    // The number in the name is the volume in tenths. The plain "Speech" comes after the full bar
    // and must leave it at 1.
    for (const auto& [spot, volume] :
         { std::pair("Speech 5", 0.5f), { "Speech 0", 0.0f }, { "Speech 10", 1.0f }, { "Speech", 1.0f } })
    {
        Choose(spot);
        EXPECT_FLOAT_EQ(g_gameSettings.m_speechVolume, volume) << spot;
    }
    Back();

    g_gameSettings.SetDifficulty(2);
    Choose("Game");
    // At this difficulty the arrow must be out of reach, which Focus reports by throwing.
    EXPECT_THROW(Focus("Help with aiming <"), std::runtime_error);
}

TEST_F(OptionScene, AKeyThatWorksTheMenuIsOnlyBound)
{
    ChooseInTurn({ "Options", "Change keys" });
    // Each of these has a meaning in the menu: the down arrow would move the focus and the right
    // button would leave the page. While a row waits for a key they may do neither.
    const std::pair<std::function<void()>, const char*> cases[] = {
        { [] { Press(VK_SPACE); }, "Space" },
        { [] { Press(VK_DOWN); }, "Down arrow" },
        { [] { Click(MouseButton::Left); }, "Left mouse button" },
        { [] { Click(MouseButton::Right); }, "Right mouse button" },
    };
    m_device = Device::Mouse;
    for (const auto& [press, name] : cases)
    {
        Choose("Shield");
        press();
        Settle();
        ASSERT_EQ(GetTopScreen(), "PM_OPTCON_SCN") << name;
        EXPECT_EQ(GetText("nKey7"), name);
        EXPECT_EQ(GetFocus(), "Shield") << name;
    }
    // Shield is still bound to the right mouse button here.
    Choose("Reset keys");
}

TEST_F(OptionScene, AKeyIsReboundAndTextsShowIt)
{
    ChooseInTurn({ "Options", "Change keys", "Forward" });
    EXPECT_EQ(GetText("nKey3"), "> <");
    Back(); // ends the wait, not the page
    EXPECT_EQ(GetText("nKey3"), "W");

    // The focus is still on "Forward", so this starts a new wait.
    Accept();
    Press('I');
    Choose("Shield");
    Click(MouseButton::Middle);
    EXPECT_EQ(GetText("nKey3"), "I");
    EXPECT_EQ(GetText("nKey7"), "Middle mouse button");
    LeaveOptionsAndRestart();

    EXPECT_EQ(BmpFontMgr::ExpandTokens(BmpFontMgr::GetText(NameHash("HELP_WALK"))), L"I  A  S  D");
    Enter();
    Hold('I');
    Step(2);
    EXPECT_EQ(Input::GetActionAxis(ACTION_FORWARD), 1);
    Release('I');

    Pause();
    ChooseInTurn({ "Options", "Change keys", "Reset keys" });
    EXPECT_EQ(GetText("nKey3"), "W");
    // A wait for a key ends with its game.
    Choose("Forward");
    Leave();
    Press('K');
    // Rows count from 0 here and from 1 in the variables, so row 2 is the one shown by nKey3. The
    // K pressed after leaving must not have been bound to it.
    EXPECT_STREQ(Input::GetMenuRowName(2), "W");
    Settle();
    ChooseInTurn({ "Options", "Change keys" });
    EXPECT_FALSE(GetBool("Key3"));
}

TEST_F(OptionScene, TheQualityGoesRoundAndIsKept)
{
    Run(4); // the sign of an earlier save goes
    ChooseInTurn({ "Options", "Graphics" });
    // Begins at High and goes down, from Low round to High again; the fourth step leaves Medium to
    // be saved.
    for (const char* expected : { "Medium", "Low", "High", "Medium" })
    {
        Left();
        EXPECT_EQ(GetText("Quality"), expected);
    }
    EXPECT_TRUE(IsShown("AutosaveAnimationScreen"));
    Run(3); // from the first of them on
    EXPECT_FALSE(IsShown("AutosaveAnimationScreen"));
    LeaveOptionsAndRestart();
    EXPECT_EQ(ReadConfig("quality"), 1);
    // The saved 1 is Medium. Choosing the row steps the other way from Left, so High shows that
    // the page began from the saved value.
    ChooseInTurn({ "Options", "Graphics", "Quality" });
    EXPECT_EQ(GetText("Quality"), "High");
}

TEST_F(OptionScene, ADisplayModeStaysOnlyWhenItIsConfirmed)
{
    g_pretend.m_displayModes = { { 1280, 720, 60, D3DFMT_X8R8G8B8 },
                                 { 1024, 768, 60, D3DFMT_X8R8G8B8 },
                                 { 640, 480, 60, D3DFMT_R5G6B5 } };
    // Begins on the options page. One choice goes from mode 0 round to mode 2, and leaving the
    // page applies it and asks for confirmation.
    const auto tryLastMode = [&]
    {
        Choose("Graphics");
        EXPECT_EQ(GetText("Resolution"), "1280x720x32");
        Choose("Resolution");
        EXPECT_EQ(GetText("Resolution"), "640x480x16");
        Back();
        EXPECT_EQ(GetTopScreen(), "FE_ReturnToPC15Sec");
        EXPECT_EQ(g_pretend.m_requestedMode, 2);
    };
    ChooseInTurn({ "Options", "Graphics" });
    Back();
    // Leaving the page without a change must not ask for any mode.
    EXPECT_EQ(g_pretend.m_requestedMode, -1);

    tryLastMode();
    Run(5);
    TakeMenuPicture("display mode");
    // Settling, the 5 seconds, 25 frames of 50 ms for the picture and these 8 seconds make about
    // 14.55, just short of the 15 after which the mode is dropped. The 0.6 below pass that limit.
    Run(8);
    EXPECT_EQ(g_pretend.m_requestedMode, 2);
    Run(0.6f);
    EXPECT_EQ(g_pretend.m_requestedMode, 0);
    EXPECT_EQ(GetTopScreen(), "FE_OPTIONS");

    tryLastMode();
    // The button focused at first has to be the one that goes back, for a player whose display
    // shows nothing.
    Accept(); // blindly
    EXPECT_EQ(g_pretend.m_requestedMode, 0);
    EXPECT_EQ(ReadConfig("resolutionIdx"), 0);

    tryLastMode();
    Choose("Keep it");
    // Longer than the time limit, which must no longer count once the mode is kept.
    Run(20);
    EXPECT_EQ(g_pretend.m_requestedMode, 2);
    EXPECT_EQ(ReadConfig("resolutionIdx"), 2);
    // The kept index belongs to the pretended list and would otherwise stay in the written
    // configuration.
    EngConfigMgr::SetInt("resolutionIdx", 0);
    EngConfigMgr::Write();

    g_pretend.m_displayModes->clear();
    ChooseInTurn({ "Graphics", "Resolution" }); // without any there is nothing to divide by
}
