/*
 * Checks how the states of keys, mouse and pads become actions, axes, captured bindings and typed
 * characters. Press, PressMouse and MovePad each begin a new frame for their own device in
 * g_inputState, and the queries then compare it with the frame before. A device that is not
 * touched keeps its last two frames. The tests share that state, the bindings and the context, so
 * SetUp resets them all.
 */
#include "GameSys/Input.h"

#include "Base/MemMgr.h"
#include "Base/Names.h"
#include "GameSys/src/InputBindings.h"
#include "GameSys/src/InputLocal.h"

#include <gtest/gtest.h>
#include <initializer_list>
#include <map>

// The devices' states are set by hand: their reading needs a desktop of its own.
class InputTest : public testing::Test
{
protected:
    void SetUp() override
    {
        g_inputState = {};
        Input::InitDefaults();
        Input::SetContext(INPUT_CONTEXT_PLAYING);
    }

    // The next frame, with these keys down.
    static void Press(std::initializer_list<int> keys)
    {
        // These are references into the shared state. The current frame has to move to the
        // previous one before it is replaced, or a new press could not be told from a held key.
        auto& [current, previous] = g_inputState.m_keyboard;
        previous = current;
        current = { .m_valid = true, .m_keys = {} };
        // Tests name keys by virtual key, but the state is kept by scan code. DirectInput marks
        // what is down with the high bit, 0x80.
        for (int key : keys)
            current.m_keys[GetScanCode(key)] = 0x80;
    }
    static void PressMouse(std::initializer_list<int> buttons)
    {
        auto& [current, previous] = g_inputState.m_mouse;
        previous = current;
        current = { .m_valid = true, .m_mouse = {} };
        for (int button : buttons)
            current.m_mouse.rgbButtons[button] = 0x80;
    }
    // Begins a frame in which the pad is connected and at rest, and returns it for the caller to
    // change. What an earlier call had set is gone from the current frame.
    static XINPUT_GAMEPAD& MovePad(int pad)
    {
        auto& [current, previous] = g_inputState.m_pads;
        previous[pad] = current[pad];
        current[pad] = { .m_connected = true, .m_gamepad = {} };
        return current[pad].m_gamepad;
    }
};

TEST_F(InputTest, ActionsAnswerByModeAndContext)
{
    constexpr InputAction Release{ 4 }; // of the key that the others are pressed with
    // One digit for each action, in the order of the list: "0100" means that sprint alone answers.
    const auto answers = [&]
    {
        std::string text;
        for (int action : { ACTION_USE, ACTION_SPRINT, Release, ACTION_MENU_ACCEPT })
            text += Input::IsActionPressed(action) ? '1' : '0';
        return text;
    };
    // Use answers only in the first frame of the press, sprint for as long as the key is down, and
    // Release in the frame where it goes up.
    Press({ VK_SPACE });
    EXPECT_EQ(answers(), "1100");
    Press({ VK_SPACE });
    EXPECT_EQ(answers(), "0100");
    Press({});
    EXPECT_EQ(answers(), "0010");

    // The context is still that of playing, but now the same key reaches the menu's action and
    // none of the playing ones.
    Input::SetFrontEndTakesInput(true);
    Press({ VK_SPACE });
    EXPECT_EQ(answers(), "0001");
    Input::SetFrontEndTakesInput(false);
    Input::SetContext(INPUT_CONTEXT_NONE);
    EXPECT_EQ(answers(), "0000");

    for (InputContext context : { INPUT_CONTEXT_PLAYING, INPUT_CONTEXT_MENU, INPUT_CONTEXT_VIDEO })
    {
        Input::SetContext(context);
        Press({ VK_ESCAPE });
        EXPECT_TRUE(Input::IsActionPressed(ACTION_SKIP_VIDEO));
        // Lets go of the key, so that the next context sees a new press.
        Press({});
    }

    // A device that went away neither holds keys nor lets them go.
    Input::SetContext(INPUT_CONTEXT_PLAYING);
    Press({ VK_SPACE });
    Press({});
    // Space was down in the previous frame and is up in this one, which would count as a release
    // if the keyboard were valid.
    g_inputState.m_keyboard[CURRENT_FRAME].m_valid = false;
    EXPECT_EQ(answers(), "0000");
    EXPECT_FALSE(Input::WasKeyReleased(VK_SPACE));

    // Numbers without a usable action are answered with false. The last one would become sprint if
    // it were cut to eight bits.
    for (int action : { -1, 0, 194, 1000, 256 + ACTION_SPRINT })
        EXPECT_FALSE(Input::IsActionPressed(action));
}

TEST_F(InputTest, AxesComeFromTheDeviceUsedLast)
{
    Press({ 'W' });
    EXPECT_EQ(Input::GetActionAxis(ACTION_FORWARD), 1);
    Press({ 'W', 'S' });
    // Opposite keys do not cancel out: backwards wins over forwards.
    EXPECT_EQ(Input::GetActionAxis(ACTION_FORWARD), -1);

    MovePad(0).sThumbLY = 9000; // inside the dead zone
    EXPECT_EQ(Input::GetActionAxis(ACTION_FORWARD), -1);
    EXPECT_EQ(Input::GetLastDevice(), InputDevice::KeyboardAndMouse);
    MovePad(0).sThumbLY = 32767;
    EXPECT_EQ(Input::GetActionAxis(ACTION_FORWARD), 1);
    EXPECT_EQ(Input::GetLastDevice(), InputDevice::Pad);
    MovePad(0).bLeftTrigger = 128;
    // 128 of 255 is about 0.5. The dead zone of 0.3 is taken off and the rest stretched to reach
    // 1: 0.2 / 0.7 is about 0.29.
    EXPECT_NEAR(Input::GetActionAxis(ACTION_AIM), (0.5f - 0.3f) / 0.7f, 0.01f);
    EXPECT_EQ(Input::GetActionAxis(ACTION_FORWARD), -1); // the stick rests, so the keys count again
    EXPECT_EQ(Input::GetLastDevice(), InputDevice::KeyboardAndMouse);

    MovePad(0).wButtons = XINPUT_GAMEPAD_RIGHT_SHOULDER;
    EXPECT_TRUE(Input::IsActionPressed(ACTION_DASH));
    EXPECT_EQ(Input::GetLastDevice(), InputDevice::Pad);
    // The shoulder button is still set in the state, but a pad that is not connected does not
    // count.
    g_inputState.m_pads[CURRENT_FRAME][0].m_connected = false;
    EXPECT_FALSE(Input::IsActionPressed(ACTION_DASH));

    PressMouse({});
    g_inputState.m_mouse[CURRENT_FRAME].m_mouse.lX = -3;
    // Each count of mouse movement is worth 0.05, so three to the left give -0.15.
    EXPECT_FLOAT_EQ(Input::GetActionAxis(ACTION_VIEW_X), -0.15f);
    PressMouse({ 1 });
    EXPECT_TRUE(Input::IsActionPressed(ACTION_AIM));
}

TEST_F(InputTest, CapturedKeysChangePlaces)
{
    MemMgr::Init();
    MemMgr::CreateHeap(100000, HEAP_MAIN, "MAIN");
    // Static, so that the lambda can reach it without a capture.
    static std::map<std::string, std::string> s_tokens;
    Input::SetKeyNameCallback([](const char* token, const char* keyName) { s_tokens[token] = keyName; });
    Input::UpdateKeyNames();

    constexpr int Row = 5, OtherRow = 7; // left Ctrl and Space
    Press({});
    // No key is down, so there is nothing to take yet.
    EXPECT_EQ(Input::CaptureKeyForSlot(Row), nullptr);
    const struct
    {
        int key;
        const char* answer;
    } cases[] = {
        { '3', nullptr },       // chooses a spell
        { VK_NEXT, nullptr },   // has no name
        { VK_ESCAPE, "Exit" },  // cancels
        { VK_LCONTROL, "Exit" } // is there already
    };
    for (const auto& c : cases)
    {
        // The empty frame makes the key that follows a new press.
        Press({});
        Press({ c.key });
        EXPECT_STREQ(Input::CaptureKeyForSlot(Row), c.answer) << c.key;
    }

    Press({});
    Press({ VK_SPACE });
    // The row takes Space, and the row that had it gets left Ctrl in exchange, so no key is left
    // serving both.
    EXPECT_STREQ(Input::CaptureKeyForSlot(Row), "KEY_SPACE");
    EXPECT_STREQ(Input::GetMenuRowName(OtherRow), "KEY_LCTRL");
    EXPECT_EQ(s_tokens["[PC_KEY4]"], "KEY_SPACE");
    EXPECT_TRUE(Input::IsActionPressed(ACTION_DASH));
    Press({ VK_LCONTROL });
    // Use and sprint both hang on the other row, so both have moved to left Ctrl.
    for (int follower : { ACTION_USE, ACTION_SPRINT })
        EXPECT_TRUE(Input::IsActionPressed(follower));

    Press({});
    PressMouse({});
    PressMouse({ 1 });
    // Places are exchanged between devices too: this row gives its Space to the row that had the
    // button. Buttons count from 0 in the state and from 1 in their names.
    EXPECT_STREQ(Input::CaptureKeyForSlot(Row), "KEY_MOUSE2");
    EXPECT_STREQ(Input::GetMenuRowName(9), "KEY_SPACE"); // had the right button
    // The callback would otherwise stay in place for the tests that follow.
    Input::SetKeyNameCallback(nullptr);
    MemMgr::Shutdown();
}

TEST_F(InputTest, StoredSlotsMayHoldAnything)
{
    // A usable key or mouse control is kept. Anything else puts the slot back to left Ctrl, not to
    // what the case before had left in it.
    const struct
    {
        int key;
        int mouse;
        int keyAfter;
        int mouseAfter;
    } cases[] = {
        { 'Q', 0, 'Q', 0 },         { 0, MOUSE_MIDDLE, 0, MOUSE_MIDDLE },
        { 256, 0, VK_LCONTROL, 0 }, { -1, 0, VK_LCONTROL, 0 },
        { 0, 14, VK_LCONTROL, 0 },  { 0, INT_MIN, VK_LCONTROL, 0 },
    };
    for (const auto& c : cases)
    {
        Input::SetSlot(0, c.key, c.mouse);
        EXPECT_EQ(Input::GetSlotKey(0), c.keyAfter) << c.key << " " << c.mouse;
        EXPECT_EQ(Input::GetSlotMouseControl(0), c.mouseAfter) << c.key << " " << c.mouse;
    }
}

TEST_F(InputTest, TypedCharactersComeWhenTheKeyGoesUp)
{
    std::uint16_t character = 0;
    Press({ 'A' });
    // Going down gives no character yet; it comes in the frame where the key is up again.
    EXPECT_FALSE(Input::GetTypedChar(&character));
    Press({});
    EXPECT_TRUE(Input::GetTypedChar(&character));
    EXPECT_EQ(character, 'a');
    Press({ 'A', VK_RSHIFT });
    // Shift is still held while A goes up, which makes the letter a capital.
    Press({ VK_RSHIFT });
    EXPECT_TRUE(Input::GetTypedChar(&character));
    EXPECT_EQ(character, 'A');
    // Tab goes up like the others but yields no character.
    Press({ VK_TAB });
    Press({});
    EXPECT_FALSE(Input::GetTypedChar(&character));
}
