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

// The keyboard, the mouse and up to four pads, asked by action: a number that tables tie to the controls of
// each device. An action without a binding is never pressed. Main thread only.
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
