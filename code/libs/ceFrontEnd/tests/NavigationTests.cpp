/*
 * Drives menus with simulated keys, pad and pointer, and compares the focus, the lit buttons and
 * the notes left by presses with what is expected. Tests connect the buttons first and then call
 * Start, because links added after loading would not be seen. Press, UsePad and PointAt each set
 * the input, let frames pass so that movies can run, and return the focus. Since a press notes the
 * button's name, s_notes also shows the order of the presses.
 */
#include "FrontEndDeviceTest.h"
#include "GameSys/src/InputBindings.h"

#include <cmath>
#include <random>

namespace
{
// A menu of the buttons A to D, one below the other; pressing one notes its name.
class NavigationDeviceTest : public FrontEndDeviceTest
{
protected:
    NavigationDeviceTest()
    {
        for (const char* name : { "A", "B", "C", "D" })
        {
            // The centres lie at 1.5, 0.5, -0.5 and -1.5, and each button is 4 wide and 0.5 high.
            ButtonWriter button = m_menu.Button(name, { 0, 1.5f - m_buttons.size() }, { 4, 0.5f });
            button.Highlight(button.Colour(ScreenColour(0)), ScreenColour(0xFFFFFF))
                .OnPress()
                .Fire("Note", name);
            m_buttons.push_back(button);
        }
    }

    void Start()
    {
        Load();
        Show(m_menu);
        PointerHitTest(0, 0, false, false); // the first one is left out
        Step();
    }

    static void SetKey(int key, bool down)
    {
        g_inputState.m_keyboard[CURRENT_FRAME].m_valid = true;
        // The keyboard state has the layout of DirectInput, where the high bit means down.
        g_inputState.m_keyboard[CURRENT_FRAME].m_keys[GetScanCode(key)] = down ? 0x80 : 0;
    }
    // Returns the focus afterwards, as the next ones.
    std::string Press(int key, int pause = 140)
    {
        // Down for one frame, then up for the pause. The usual 140 milliseconds are seven frames;
        // a shorter pause returns while the movie of the press is still running.
        SetKey(key, true);
        Step();
        SetKey(key, false);
        Wait(pause);
        return GetFocusName();
    }
    std::string UsePad(const XINPUT_GAMEPAD& pad)
    {
        // The pad stays like this until the next call, so two calls with the same direction are
        // one push.
        g_inputState.m_pads[CURRENT_FRAME][0] = { true, pad };
        Wait(140);
        return GetFocusName();
    }
    std::string PointAt(float x, float y, bool click = false)
    {
        // Turns screen units, with their origin in the middle and y upwards, into fractions from
        // the top left corner: x = 1.9 becomes 0.648 and y = -0.5 becomes 0.569.
        PointerHitTest(0.5f + x / 12.8f, 0.5f - y / 7.2f, click, !click);
        Wait(140);
        return GetFocusName();
    }

    static std::string GetFocusName()
    {
        const CeScreen* const screen = FindTopInputScreen();
        const CeButton* const focus = GetFocus(screen);
        return focus ? screen->m_pNames->GetText(focus->m_name) : "";
    }
    // Counts any colour other than the initial 0, so a button coloured for being disabled is
    // listed as well.
    std::string GetLitButtons() const
    {
        std::string lit;
        for (std::size_t i = 0; i < m_buttons.size(); ++i)
            if (Loaded(m_buttons[i].Get())->m_colour != ScreenColour(0))
                lit += static_cast<char>('A' + i);
        return lit;
    }

    ScreenWriter m_menu = { m_package, "Menu" };
    std::vector<ButtonWriter> m_buttons;
};
}

TEST_F(NavigationDeviceTest, KeysMoveTheHighlightPastDisabledButtonsAndPress)
{
    m_menu.Chain(m_buttons);
    m_buttons[1].EnabledIf("B");
    // This colour is why B is listed as lit below, although the focus has passed it by.
    m_buttons[1].OnDisabled().AnimateColour(&m_buttons[1]->m_colour, { { 0, ScreenColour(0x404040) } });
    m_menu.OnBack().Fire("Note", "back");
    Start();
    EXPECT_EQ(Press(VK_DOWN), "C");
    EXPECT_EQ(GetLitButtons(), "BC");
    SetScreenBool(FindScreen("Menu"), "B", true);
    Wait(60);
    EXPECT_EQ(GetLitButtons(), "C");
    EXPECT_EQ(Press(VK_UP), "B");

    // Nothing is taken while the movie of a press plays.
    for (const int key : { VK_RETURN, VK_ESCAPE })
    {
        // The pause of 20 is too short for the movie of the press, so the following key falls into
        // it and is lost. That second call waits long enough for the next round.
        Press(key, 20);
        EXPECT_EQ(Press(VK_DOWN), "B");
    }
    EXPECT_EQ(s_notes, "Bback");
    // While the menu is open, a request for the playing context must not take its input away.
    Input::SetContext(INPUT_CONTEXT_PLAYING);
    EXPECT_EQ(Input::GetContext(), INPUT_CONTEXT_MENU);
}

TEST_F(NavigationDeviceTest, TheFirstFocusAvoidsDisabledButtonsAndARingOfThemLeadsNowhere)
{
    // A, B and C form a ring of disabled buttons, and the only way out of D leads into it. D keeps
    // the focus, but what its own link does on the key still happens.
    m_menu.Chain(std::span(m_buttons).first(3));
    m_buttons[2].LeadsTo(CE_INPUT_RIGHT, m_buttons[3]);
    m_buttons[3].LeadsTo(CE_INPUT_DOWN, m_buttons[0]).On(CE_INPUT_DOWN).Fire("Note", "tried");
    for (int i = 0; i < 3; ++i)
        m_buttons[i]->m_focusable = 0;
    Start();
    EXPECT_EQ(Press(VK_DOWN), "D");
    EXPECT_EQ(s_notes, "tried");
}

TEST_F(NavigationDeviceTest, AGridOfDisabledButtonsIsShownAtOnceAndWithoutAFocus)
{
    constexpr int Size = 5;
    ScreenWriter screen(m_package, "Grid");
    std::vector<ButtonWriter> grid;
    for (int i = 0; i < Size * Size; ++i)
    {
        grid.push_back(screen.Button("Cell" + std::to_string(i), {}, { 1, 1 }));
        grid.back()->m_focusable = 0;
    }
    // Every cell gets eight links, and the steps wrap around the grid: from cell 7, up leads to (7
    // + 20) % 25 = 2 and left to (7 + 24) % 25 = 6.
    for (int i = 0; i < Size * Size; ++i)
        for (const auto& [key, stick, step] :
             { std::tuple(CE_INPUT_UP, CE_INPUT_LEFT_STICK, Size * Size - Size),
               { CE_INPUT_DOWN, CE_INPUT_RIGHT_STICK, Size },
               { CE_INPUT_LEFT, CE_INPUT_LEFT_STICK_STAY, Size * Size - 1 },
               { CE_INPUT_RIGHT, CE_INPUT_RIGHT_STICK_STAY, 1 } })
            for (const CeInputCode code : { key, stick })
                grid[i].LeadsTo(code, grid[(i + step) % grid.size()]);
    Load();
    Show(screen); // with one search for each way through the grid, it would take hours
    EXPECT_EQ(GetFocusName(), "");
}

TEST_F(NavigationDeviceTest, AHeldDirectionWaitsAndThenActsInEveryFrame)
{
    m_menu.Chain(m_buttons, CE_INPUT_HOLD_UP, CE_INPUT_HOLD_DOWN);
    Start();
    // The first frame moves from A to B, two frames wait, and then each frame moves on. The second
    // round starts from A again and must wait just as long, because letting go ends the hold.
    for (const char* expected : { "BBBCDA", "BBBCDA" })
    {
        std::string seen;
        SetKey(VK_DOWN, true);
        for (int frame = 0; frame < 6; ++frame)
        {
            Step(100);
            seen += GetFocusName();
        }
        SetKey(VK_DOWN, false);
        Step();
        EXPECT_EQ(seen, expected);
    }
}

TEST_F(NavigationDeviceTest, ThePadsButtonsAndItsStickActOnceForEachPush)
{
    m_menu.Chain(m_buttons);
    m_menu.On(CE_INPUT_RIGHT_SHOULDER).Fire("Note", "page");
    Start();
    EXPECT_EQ(UsePad({ .wButtons = XINPUT_GAMEPAD_DPAD_DOWN }), "B");
    EXPECT_EQ(UsePad({ .sThumbLY = -30000 }), "C");
    // Pushing further in the same direction is not a new push; the opposite direction is one,
    // without passing the middle.
    EXPECT_EQ(UsePad({ .sThumbLY = -32000 }), "C");
    EXPECT_EQ(UsePad({ .sThumbLY = 30000 }), "B");
    UsePad({ .wButtons = XINPUT_GAMEPAD_A });
    UsePad({ .wButtons = XINPUT_GAMEPAD_RIGHT_SHOULDER });
    EXPECT_EQ(s_notes, "Bpage");
}

// Angles run clockwise from straight up. The push to (30000, -9000) is at about 107 degrees and
// nearest to 90; (-30000, 9000) is at about 287 and nearest to 270.
TEST_F(NavigationDeviceTest, AStickChoosesTheLinkOfTheNearestAngleAndLeadsBack)
{
    m_buttons[0]
        .LeadsTo(CE_INPUT_RIGHT_STICK, m_buttons[1], 0)
        .LeadsTo(CE_INPUT_RIGHT_STICK, m_buttons[2], 90);
    m_buttons[0].LeadsTo(CE_INPUT_RIGHT_STICK, m_buttons[3], 270);
    Start();
    EXPECT_EQ(UsePad({ .sThumbRX = 8000 }), "A");
    // At 45 degrees the links at 0 and 90 are equally near, and the one added first is expected.
    EXPECT_EQ(UsePad({ .sThumbRX = 30000, .sThumbRY = 30000 }), "B");
    EXPECT_EQ(UsePad({ .sThumbRX = 30000, .sThumbRY = -9000 }), "C");
    EXPECT_EQ(UsePad({ .sThumbRX = -30000, .sThumbRY = 9000 }), "D");
    // The accept button acts on D while the stick still holds the focus there; letting go leads
    // back to A.
    UsePad({ .wButtons = XINPUT_GAMEPAD_A, .sThumbRX = -30000 });
    EXPECT_EQ(s_notes, "D");
    EXPECT_EQ(UsePad({}), "A");
}

TEST_F(NavigationDeviceTest, ExtraLinksTakeTheAcceptKeyAndNeedNoFocus)
{
    m_menu.Chain(m_buttons);
    // With an extra link on B the accept key neither presses B nor fires the link's event, so the
    // notes go from A straight to C.
    m_buttons[1].On(CE_INPUT_FIRST_EXTRA).Fire("Note", "never");
    ScreenWriter bare(m_package, "Bare");
    bare.On(CE_INPUT_LAST_EXTRA).Fire("Note", "never");
    bare.On(CE_INPUT_ACCEPT).Fire("Note", "!");
    Start();
    for (const int key : { VK_RETURN, VK_DOWN, VK_RETURN, VK_DOWN, VK_RETURN })
        Press(key);
    Show(bare);
    Wait(100);
    Press(VK_RETURN);
    EXPECT_EQ(s_notes, "AC!");
}

TEST_F(NavigationDeviceTest, ThePointerFocusesPressesTiltsAndTakesTheFocusAway)
{
    m_menu.Chain(m_buttons);
    m_buttons[2]->m_flags = CeButton::TiltsFirstChild;
    const Quat* const tilt = &m_buttons[2].Group()->m_rotation;
    GetHooks().m_pfnPointerFocus = [](CeButton*, CeScreen*) { s_notes += "~"; };
    Start();
    EXPECT_EQ(PointAt(1.9f, -0.5f), "C");
    // The angle is the distance from the centre divided by the width, 1.9 / 4 radians, and a
    // quaternion holds the sine of half of it.
    EXPECT_NEAR(Loaded(tilt)->y, std::sin(1.9f / 4 / 2), 1e-3);
    // Half the width is 2, so 2.1 is just outside: the focus, the tilt and the light must all go.
    EXPECT_EQ(PointAt(2.1f, -0.5f), "");
    EXPECT_EQ(Loaded(tilt)->y, 0);
    EXPECT_EQ(GetLitButtons(), "");
    // A click beside the buttons notes nothing, and the next key only brings back the focus that
    // the pointer took away.
    PointAt(2.1f, -0.5f, true);
    EXPECT_EQ(Press(VK_UP), "C");
    EXPECT_EQ(TakeNotes(), "~");

    // A click means the button under the pointer, wherever the keys have taken the focus since.
    EXPECT_EQ(PointAt(0, 0.7f), "B");
    EXPECT_EQ(Press(VK_UP), "A");
    PointAt(0, 0.7f, true);
    EXPECT_EQ(TakeNotes(), "~~B");
}

TEST_F(NavigationDeviceTest, KeysFindAFocusAlsoAfterThePointerLeftAButtonOfAnotherScreen)
{
    ScreenWriter box(m_package, "Box");
    box.Button("Yes", {}, { 1, 1 });
    box.OnBack().Close();
    Start();
    PointAt(0, 0.5f);
    // The pointer leaves first a button of the menu and then one of the box. After the box has
    // closed, the key must find a focus in the menu all the same.
    PointAt(5, 0);
    Show(box);
    Step();
    EXPECT_EQ(PointAt(0, 0), "Yes");
    PointAt(5, 0);
    EXPECT_EQ(Press(VK_ESCAPE), "");
    EXPECT_EQ(Press(VK_DOWN), "A");
}

TEST_F(NavigationDeviceTest, AReturnBringsTheFocusBackAndASuspendedScreenTakesNothing)
{
    m_menu.Chain(m_buttons);
    m_buttons[1].OnPress().Swap("Page");
    // On the return this intro refuses input for half a second. The focus is already back on B,
    // but it is neither lit nor movable until then.
    m_menu.OnAlternativeIntro().AllowInput(false).At(0.5f).AllowInput(true);
    ScreenWriter(m_package, "Page").OnBack().ChangeScreen(CE_SCREEN_RETURN, "Menu");
    Start();
    Press(VK_DOWN);
    Press(VK_RETURN);
    EXPECT_EQ(FindTopInputScreen(), FindScreen("Page"));
    EXPECT_EQ(Press(VK_ESCAPE), "B");
    EXPECT_EQ(Press(VK_DOWN), "B");
    EXPECT_EQ(GetLitButtons(), "");
    Wait(400);
    EXPECT_EQ(GetLitButtons(), "B");
    EXPECT_EQ(Press(VK_DOWN), "C");
    // Showing the menu anew is not a return, so it begins at the first button.
    Show(m_menu);
    EXPECT_EQ(GetFocusName(), "A");
}

TEST_F(NavigationDeviceTest, RandomUseNeverStrandsThePlayer)
{
    m_menu.Chain(m_buttons);
    m_buttons[0].OnPress().Open("Page");
    m_buttons[1].OnPress().Swap("Menu");
    // Each time C gets the focus, D changes between enabled and disabled, so links keep changing
    // while keys are pressed.
    m_buttons[2].OnFocus().Fire("ToggleScreenBool", "D");
    m_buttons[3].EnabledIf("D");
    ScreenWriter page(m_package, "Page");
    page.Button("Again", {}, { 9, 1 }).OnPress().Swap("Page");
    page.Button("Hide", { 0, 2 }, { 9, 1 }).OnFocus().Fire("HideScreen", "Page");
    // Closing the page starts a movie that closes it once more.
    page.OnClose().At(0.1f).Close();
    page.OnBack().Close();
    Start();
    // A fixed seed repeats the same 5000 frames in every run.
    std::mt19937 random(1);
    for (int frame = 0; frame < 5000; ++frame)
    {
        for (const int key : { VK_UP, VK_DOWN, VK_RETURN, VK_ESCAPE })
            SetKey(key, random() % 8 == 0);
        PointerHitTest(random() % 100 / 100.0f, random() % 100 / 100.0f, random() % 8 == 0,
                       random() % 3 == 0);
        Step(random() % 60);
        ASSERT_NE(FindTopInputScreen(), nullptr) << frame;
    }
    // Releases everything, so that the two presses below count as new ones. Escape leaves the page
    // if it is open, and Down must then find a focus in the menu, with no other button left lit.
    g_inputState = {};
    Wait(400);
    Press(VK_ESCAPE);
    Press(VK_DOWN);
    EXPECT_EQ(GetLitButtons(), GetFocusName());
    EXPECT_NE(GetFocusName(), "");
}
