/*
 * Sends keyboard and mouse events through Windows and checks that they arrive as actions. They
 * take a while to get there, so each step sends something and then lets Await run frames until the
 * action shows it. The window must be in the foreground, since Windows gives sent input to the one
 * that is active.
 */
#include "GameSys/Input.h"
#include "gfx/tests/GfxDeviceTest.h"

namespace
{
void PressKey(int key, bool down)
{
    INPUT input = { .type = INPUT_KEYBOARD, .ki = {} };
    input.ki.wVk = static_cast<WORD>(key);
    // The scan code goes along with the virtual key, for readers that tell keys by their place on
    // the keyboard.
    input.ki.wScan = static_cast<WORD>(MapVirtualKeyA(key, MAPVK_VK_TO_VSC));
    input.ki.dwFlags = down ? 0 : KEYEVENTF_KEYUP;
    SendInput(1, &input, sizeof input);
}

void MoveMouse(int x, DWORD flags)
{
    INPUT input = { .type = INPUT_MOUSE, .mi = {} };
    input.mi.dx = x;
    input.mi.dwFlags = flags;
    SendInput(1, &input, sizeof input);
}

// Waits until the devices have heard what was sent.
template<class Condition>
bool Await(Condition condition)
{
    // 200 rounds of 5 ms: it gives up after about a second.
    for (int frame = 0; frame < 200; ++frame, Sleep(5))
    {
        Gfx::PumpMessages();
        Input::UpdateKeyboard();
        Input::UpdateMouse(false);
        // Asked after every single update, so that a state which lasts for one frame is not
        // missed.
        if (condition())
            return true;
    }
    return false;
}
}

using InputDeviceTest = GfxDeviceTest;

TEST_F(InputDeviceTest, KeysAndMouseReachTheActions)
{
    SetForegroundWindow(Gfx::GetWindow());
    Input::InitKeyboard(Gfx::GetWindow());
    Input::InitMouse(Gfx::GetWindow());
    Input::InitDefaults();
    Input::SetContext(INPUT_CONTEXT_PLAYING);
    // Gives the mouse time to become available before any events are sent to it.
    Await([] { return Input::IsMouseAvailable(); });

    PressKey('W', true);
    EXPECT_TRUE(Await([] { return Input::GetActionAxis(ACTION_FORWARD) == 1; }));
    PressKey('W', false);
    EXPECT_TRUE(Await([] { return Input::GetActionAxis(ACTION_FORWARD) == 0; }));
    MoveMouse(-20, MOUSEEVENTF_MOVE);
    EXPECT_TRUE(Await([] { return Input::GetActionAxis(ACTION_VIEW_X) < 0; }));
    MoveMouse(0, MOUSEEVENTF_LEFTDOWN);
    EXPECT_TRUE(Await([] { return Input::IsActionPressed(ACTION_CAST); }));
    MoveMouse(0, MOUSEEVENTF_LEFTUP);
    EXPECT_TRUE(Await([] { return !Input::IsActionPressed(ACTION_CAST); }));

    // Down and up between two frames.
    PressKey('W', true);
    PressKey('W', false);
    // Both events may be read in the same update. The press must still show, and the release after
    // it, or a quick tap would be lost.
    EXPECT_TRUE(Await([] { return Input::GetActionAxis(ACTION_FORWARD) == 1; }));
    EXPECT_TRUE(Await([] { return Input::GetActionAxis(ACTION_FORWARD) == 0; }));
    MoveMouse(0, MOUSEEVENTF_LEFTDOWN);
    MoveMouse(0, MOUSEEVENTF_LEFTUP);
    // The same for a mouse button.
    EXPECT_TRUE(Await([] { return Input::IsActionPressed(ACTION_CAST); }));

    // The window must not close for good here: its message is caught before it gets there.
    PressKey(VK_MENU, true);
    PressKey(VK_F4, true);
    PressKey(VK_F4, false);
    PressKey(VK_MENU, false);
    MSG message = {};
    // Await will not do here, because its PumpMessages would handle the message. PeekMessageA
    // takes messages off the queue without passing them on to the window; those before the awaited
    // one are dropped.
    for (int i = 0; i < 200 && message.message != WM_SYSCOMMAND; ++i, Sleep(5))
    {
        Input::UpdateKeyboard();
        PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE);
    }
    EXPECT_EQ(message.wParam, static_cast<WPARAM>(SC_CLOSE));
    Input::ReleaseKeyboard();
    Input::ReleaseMouse();
}
