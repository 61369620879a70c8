#pragma once

#include "Base/Windows.h"

#include <cstdint>

// Which bindings answer: a binding applies when it shares a bit with the current context.
enum InputContext : std::uint32_t
{
    INPUT_CONTEXT_PLAYING = 2,
    INPUT_CONTEXT_MENU = 8,
    INPUT_CONTEXT_VIDEO = 32,
    INPUT_CONTEXT_NONE = 64, // no binding has this bit
};

enum class InputDevice
{
    Pad,
    KeyboardAndMouse,
};

// What the game asks the controls for; src/InputBindings.cpp ties each to those of every device.
enum InputAction : std::int32_t
{
    // While he plays
    ACTION_FORWARD = 1, // an axis, as the next
    ACTION_RIGHT,
    ACTION_AIM = 10,
    ACTION_CAST,
    ACTION_CAST_HELD,
    ACTION_SHIELD = 14,
    ACTION_SPELL_MENU = 16,
    ACTION_SPELL_PAIR_1 = 19, // a button of the pad for two spells, as the next
    ACTION_SPELL_PAIR_2,
    ACTION_SPELL_PAIR_3,
    ACTION_SPELL_1,
    ACTION_SPELL_2,
    ACTION_SPELL_3,
    ACTION_SPELL_4,
    ACTION_SPELL_5,
    ACTION_SPELL_6,
    ACTION_DASH = 31,
    ACTION_USE,
    ACTION_SPRINT,
    ACTION_SPELL_WHEEL = 38, // an axis
    ACTION_PREVIOUS_SPELL,
    ACTION_NEXT_SPELL,
    ACTION_PAD_SPELL_MENU,
    ACTION_TOGGLE_AIM_AT_TOP,
    ACTION_LOOK = 66,
    ACTION_RECALL_OBJECTIVE,
    ACTION_VIEW_X = 73, // an axis, as the next
    ACTION_VIEW_Y,
    ACTION_PAUSE = 78,

    // In menus
    ACTION_PAGE_LEFT = 87,
    ACTION_PAGE_RIGHT,
    ACTION_SWITCH_SIDES,
    ACTION_MENU_START = 91,
    ACTION_MENU_UP,
    ACTION_MENU_DOWN,
    ACTION_MENU_LEFT,
    ACTION_MENU_RIGHT,
    ACTION_MENU_ACCEPT,
    ACTION_MENU_CLICK,
    ACTION_MENU_BACK,
    ACTION_MENU_LEFT_STICK_Y = 100, // axes
    ACTION_MENU_LEFT_STICK_X,
    ACTION_MENU_RIGHT_STICK_Y,
    ACTION_MENU_RIGHT_STICK_X,
    ACTION_MENU_HOLD_UP,
    ACTION_MENU_HOLD_DOWN,
    ACTION_MENU_HOLD_LEFT,
    ACTION_MENU_HOLD_RIGHT,
    ACTION_MENU_HOLD_ACCEPT,
    ACTION_MENU_PAD_Y = 111,
    ACTION_MENU_PAD_X,
    ACTION_MENU_LEFT_SHOULDER,
    ACTION_MENU_RIGHT_SHOULDER,
    ACTION_MENU_MOUSE_X = 125, // an axis, as the next
    ACTION_MENU_MOUSE_Y,

    // The developers' tools. Those without a binding get one from whoever needs them.
    ACTION_DEBUG_STEP = 135,
    ACTION_ORBEX_YAW = 146, // of the free camera, as the next
    ACTION_ORBEX_PITCH,
    ACTION_ORBEX_FORWARD,
    ACTION_ORBEX_RIGHT,
    ACTION_ORBEX_RESET,
    ACTION_ORBEX_FASTER,
    ACTION_ORBEX_SLOWER,
    ACTION_ORBEX_UP,
    ACTION_ORBEX_DOWN,
    ACTION_ORBEX_MOVE_OFFSET,
    ACTION_ORBEX_WIDEN,
    ACTION_ORBEX_NARROW,
    ACTION_ORBEX_FOCUS_NEARER,
    ACTION_ORBEX_FOCUS_FARTHER,
    ACTION_ORBEX_BLUR_FARTHER,
    ACTION_ORBEX_BLUR_NEARER,
    ACTION_ORBEX_SWITCH_MODE,
    ACTION_ORBEX_PAUSE,
    ACTION_FACS_TRIGGER,
    ACTION_FACS_SAVE,
    ACTION_FACS_LATER,
    ACTION_FACS_EARLIER,
    ACTION_TOGGLE_OVERLAYS = 169,

    // In films, quick-time events and puzzles
    ACTION_SKIP_VIDEO = 172,
    ACTION_QTE_1 = 177, // by the kind of event, as the next
    ACTION_QTE_2,
    ACTION_QTE_3,
    ACTION_QTE_4,
    ACTION_QTE_5,
    ACTION_QTE_FIRST_TURN,
    ACTION_QTE_SECOND_TURN,
    ACTION_PUZZLE_X = 186, // an axis of the second pad, as the next
    ACTION_PUZZLE_Y,
    ACTION_PUZZLE_CONFIRM = 189, // on it too
    ACTION_QTE_OTHER = 194,      // without a binding
};

// The keyboard, the mouse and up to four pads, asked by action. One without a binding is never pressed. Main
// thread only.
//
// The player can give 15 of the actions, the slots, other keys or mouse buttons.
class Input
{
public:
    static constexpr int PadCount = 4;
    static constexpr int SlotCount = 15;

    // A device that cannot be had stays silent.
    static void InitKeyboard(HWND window);
    static void InitMouse(HWND window);
    static void InitDefaults();
    static void ReleaseKeyboard();
    static void ReleaseMouse();

    // Once a frame each. False when the device could not be read: it then answers nothing for a frame.
    static void UpdatePads();
    static bool UpdateKeyboard();
    // In full screen `lock` keeps the cursor in the middle of the window.
    static bool UpdateMouse(bool lock);

    // The context stays menu as long as a front-end screen takes input.
    static void SetContext(InputContext context);
    static InputContext GetContext();
    static void SetFrontEndTakesInput(bool takesInput);

    // The first two also note the device that answered as the last one used, which decides between the
    // prompts for pads and those for keyboard and mouse.
    static bool IsActionPressed(int action);
    static float GetActionAxis(int action); // -1 to 1
    static bool IsPadActionPressed(int action);
    static bool IsKeyboardActionPressed(int action);
    static bool IsMouseActionPressed(int action);
    static InputDevice GetLastDevice();
    static void SetLastDevice(InputDevice device);

    static bool IsPadConnected(int pad);
    static bool WasPadConnected(int pad); // in the frame before

    static bool IsMouseAvailable();
    static POINT GetCursorPosition(); // in the window's client area

    // Keys by their virtual-key code, whatever the context.
    static bool WasKeyPressed(int key);
    static bool WasKeyReleased(int key);
    // The character of a key that went up in this frame. Characters above 255 come out as '*', unless the
    // fonts of the language have them.
    static bool GetTypedChar(std::uint16_t* out);
    static void AllowWideCharacters(bool allow);

    // The slots. Each has a key or a mouse button, or neither (0).
    static int GetSlotKey(int slot);
    static int GetSlotMouseControl(int slot);
    // Takes any stored values: one that is no key or button gives the slot's default. Update the names
    // afterwards.
    static void SetSlot(int slot, int key, int mouseControl);
    static void ResetBindings(bool updateNames);

    // The names are text ids, such as "KEY_SPACE", or the character itself; empty for no key.
    static const char* GetKeyName(int key);
    static const char* GetMenuRowName(int row); // of the slot that a row of the key menu stands for
    static void UpdateKeyNames();
    // Told at each update, for every slot, of the token that stands for its key in texts. The name stays.
    using KeyNameCallback = void (*)(const char* token, const char* keyName);
    static void SetKeyNameCallback(KeyNameCallback callback);

    // Called each frame while a row of the key menu waits for its new key. Null until one is pressed, "Exit"
    // when nothing is to change, else the new name; a slot that had the key gets this one's former key.
    static const char* CaptureKeyForSlot(int menuRow);

    // The rings that Windows can draw around the cursor: off while the game is active.
    static void DisableMouseSonar();
    static void RestoreMouseSonar();
};
