/*
 * Answers whether an action is pressed and how far its axis is pushed, for pad, keyboard and
 * mouse. The Update methods, meant for once a frame, move a device's current state into the
 * previous one and read a new one; presses and releases come from comparing the two. VisitBindings
 * picks the bindings of an action that apply in the current context, and Pad, Keyboard and Mouse
 * tell it how to read them. Controls the player can change go through s_slots, whose display names
 * UpdateKeyNames writes to s_slotNames. s_lastDevice remembers which kind of device was used last.
 */
#include "GameSys/Input.h"

#include "GameSys/src/InputBindings.h"
#include "GameSys/src/InputDevices.h"
#include "GameSys/src/InputLocal.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

InputState g_inputState;

namespace
{
constexpr float DeadZone = 0.3f;
// Applies after the dead zone is cut off, so a stick must pass 0.3 + 0.2 * 0.7 = 0.44 of its way
// to count as pressed.
constexpr float PressThreshold = 0.2f;
constexpr float MouseAxisScale = 0.05f;

HWND s_window;
// Whether the rings around the cursor were on at InitMouse; if not, the setting is left alone
// throughout.
bool s_sonarWasOn;
bool s_wideCharacters;

InputContext s_context;
// While set, the menu context hides s_context without changing it.
bool s_frontEndTakesInput;
InputDevice s_lastDevice;
int s_currentPad;
float s_stickValues[4]; // of the current pad, at the last look

// Indexed by slot, as are s_slotNames and g_inputSlots. A slot is named after its key if it has
// one, else after its mouse button.
InputSlot s_slots[Input::SlotCount];
char s_slotNames[Input::SlotCount][32];
Input::KeyNameCallback s_pfnKeyNamed;

float ReadPadControl(const XINPUT_GAMEPAD& pad, int control)
{
    // The half evens out the lopsided range of a SHORT: -32768 gives -1 and 32767 gives 1.
    const auto stick = [](SHORT value) { return (value + 0.5f) / 32767.5f; };
    const auto button = [&](WORD mask) { return pad.wButtons & mask ? 1.0f : 0.0f; };
    switch (control)
    {
    case PAD_RIGHT_X:
        return stick(pad.sThumbRX);
    case PAD_RIGHT_Y:
        return stick(pad.sThumbRY);
    case PAD_LEFT_X:
        return stick(pad.sThumbLX);
    case PAD_LEFT_Y:
        return stick(pad.sThumbLY);
    case PAD_RIGHT:
        return button(XINPUT_GAMEPAD_DPAD_RIGHT);
    case PAD_LEFT:
        return button(XINPUT_GAMEPAD_DPAD_LEFT);
    case PAD_UP:
        return button(XINPUT_GAMEPAD_DPAD_UP);
    case PAD_DOWN:
        return button(XINPUT_GAMEPAD_DPAD_DOWN);
    case PAD_Y:
        return button(XINPUT_GAMEPAD_Y);
    case PAD_B:
        return button(XINPUT_GAMEPAD_B);
    case PAD_A:
        return button(XINPUT_GAMEPAD_A);
    case PAD_X:
        return button(XINPUT_GAMEPAD_X);
    case PAD_LEFT_SHOULDER:
        return button(XINPUT_GAMEPAD_LEFT_SHOULDER);
    case PAD_RIGHT_SHOULDER:
        return button(XINPUT_GAMEPAD_RIGHT_SHOULDER);
    case PAD_LEFT_TRIGGER:
        return pad.bLeftTrigger / 255.0f;
    case PAD_RIGHT_TRIGGER:
        return pad.bRightTrigger / 255.0f;
    case PAD_START:
        return button(XINPUT_GAMEPAD_START);
    case PAD_RIGHT_STICK:
        return button(XINPUT_GAMEPAD_RIGHT_THUMB);
    case PAD_LEFT_STICK:
        return button(XINPUT_GAMEPAD_LEFT_THUMB);
    case PAD_BACK:
        return button(XINPUT_GAMEPAD_BACK);
    }
    return 0;
}

float GetPadValue(int pad, int control, InputFrame frame)
{
    const PadState& state = g_inputState.m_pads[frame][pad];
    if (!state.m_connected)
        return 0;
    const float value = ReadPadControl(state.m_gamepad, control);
    // What lies beyond the dead zone is stretched to the full range, so the value rises from 0
    // without a jump: 0.65 gives 0.5, and a button's 1 stays 1.
    const float size = std::fabs(value);
    return size > DeadZone ? std::copysign((size - DeadZone) / (1 - DeadZone), value) : 0;
}

bool IsKeyDown(int key, InputFrame frame)
{
    // A code of 0 means that the key has no scan code, so it counts as up. DirectInput marks a key
    // that is down with the high bit.
    const std::uint8_t code = GetScanCode(key);
    return code && g_inputState.m_keyboard[frame].m_keys[code] & 0x80;
}

bool AreMouseButtonsSwapped()
{
    return GetSystemMetrics(SM_SWAPBUTTON) != 0;
}

// The part of the client area that lies before the cursor.
float GetCursorRatio(LONG position, LONG RECT::*size)
{
    RECT client = {};
    GetClientRect(s_window, &client);
    return static_cast<float>(position) / static_cast<float>(std::max(client.*size, 1L));
}

// Vertical movement is turned round, as the mouse counts downwards, and the wheel gives just its
// direction. Only one cursor position is kept, so the cursor ratios are the same whichever frame
// is asked for.
float GetMouseValue(int control, InputFrame frame)
{
    const MouseState& state = g_inputState.m_mouse[frame];
    if (!state.m_valid)
        return 0;
    switch (control)
    {
    case MOUSE_NONE:
        return 0;
    case MOUSE_MOVE_X:
        return state.m_mouse.lX * MouseAxisScale;
    case MOUSE_MOVE_Y:
        return -state.m_mouse.lY * MouseAxisScale;
    case MOUSE_WHEEL:
        return static_cast<float>((state.m_mouse.lZ > 0) - (state.m_mouse.lZ < 0));
    case MOUSE_CURSOR_X:
        return GetCursorRatio(g_inputState.m_cursor.x, &RECT::right);
    case MOUSE_CURSOR_Y:
        return GetCursorRatio(g_inputState.m_cursor.y, &RECT::bottom);
    }
    // DirectInput reports the physical buttons, so the swap set in Windows has to be made here: 0
    // becomes 1 and 1 becomes 0.
    int button = control - MOUSE_LEFT;
    if (button < 2 && AreMouseButtonsSwapped())
        button = 1 - button;
    return state.m_mouse.rgbButtons[button] & 0x80 ? 1.0f : 0.0f;
}

// How the bindings of each device are evaluated.

struct Pad
{
    static constexpr const std::span<const InputBinding>& Bindings = g_padBindings;
    // Besides testing the pad, this notes it as the one whose sticks PadSticksMoved watches.
    static bool Use(const InputBinding& binding)
    {
        if (!Input::IsPadConnected(binding.m_pad))
            return false;
        s_currentPad = binding.m_pad;
        return true;
    }
    static float GetValue(const InputBinding& binding, InputFrame frame)
    {
        return GetPadValue(binding.m_pad, binding.m_control, frame);
    }
};

struct Keyboard
{
    static constexpr const std::span<const InputBinding>& Bindings = g_keyboardBindings;
    static bool Use(const InputBinding&) { return g_inputState.m_keyboard[CURRENT_FRAME].m_valid; }
    static float GetValue(const InputBinding& binding, InputFrame frame)
    {
        // A binding with a slot follows what the player chose; its own m_control counts only when
        // it is Fixed.
        const int key =
            binding.m_slot == InputBinding::Fixed ? binding.m_control : s_slots[binding.m_slot].m_key;
        return IsKeyDown(key, frame) ? 1.0f : 0.0f;
    }
};

struct Mouse
{
    static constexpr const std::span<const InputBinding>& Bindings = g_mouseBindings;
    static bool Use(const InputBinding&) { return g_inputState.m_mouse[CURRENT_FRAME].m_valid; }
    static float GetValue(const InputBinding& binding, InputFrame frame)
    {
        return GetMouseValue(binding.m_slot == InputBinding::Fixed ? binding.m_control
                                                                   : s_slots[binding.m_slot].m_mouseControl,
                             frame);
    }
};

// Calls visit(binding) for the bindings that apply now, the last of the table first, until it returns true.
template<class Device, class Visit>
bool VisitBindings(int action, Visit visit)
{
    const std::span<const InputBinding> bindings = Device::Bindings;
    // Device::Use comes after the tests of action and context, because for a pad it changes
    // s_currentPad. A visit that returns false passes the action on to an earlier binding.
    for (std::size_t i = bindings.size(); i-- > 0;)
        if (bindings[i].m_action == action && bindings[i].m_contexts & Input::GetContext() &&
            Device::Use(bindings[i]) && visit(bindings[i]))
            return true;
    return false;
}

// Both frames are held against the same threshold, so Down and Up are true only in the frame of
// the change. A pad that was not connected reads as 0, so a button already held when its pad
// appears counts as newly pressed. Bindings of other modes, such as an inverted axis, do not count
// as pressed.
template<class Device>
bool IsPressed(int action)
{
    return VisitBindings<Device>(action,
                                 [](const InputBinding& binding)
                                 {
                                     const bool now =
                                         Device::GetValue(binding, CURRENT_FRAME) > PressThreshold;
                                     const bool before =
                                         Device::GetValue(binding, PREVIOUS_FRAME) > PressThreshold;
                                     switch (binding.m_mode)
                                     {
                                     case BindingMode::Down:
                                         return now && !before;
                                     case BindingMode::Held:
                                         return now;
                                     case BindingMode::Up:
                                         return before && !now;
                                     default:
                                         return false;
                                     }
                                 });
}

// 0 when no binding has a value.
template<class Device>
float GetAxis(int action)
{
    float value = 0;
    VisitBindings<Device>(action,
                          [&](const InputBinding& binding)
                          {
                              // The search goes on past bindings at 0, so of two opposite keys
                              // held together the later one in the table decides.
                              value = Device::GetValue(binding, CURRENT_FRAME);
                              if (binding.m_mode == BindingMode::InvertedAxis)
                                  value = -value;
                              return value != 0;
                          });
    return value;
}

bool PadSticksMoved()
{
    // Compares with the values seen at the last call, which need not be the last frame. The loop
    // goes on after a difference, so that all four values are stored. It relies on the four stick
    // axes standing together in the enum from PAD_RIGHT_X on.
    bool moved = false;
    for (int i = 0; i < 4; ++i)
    {
        const float value = GetPadValue(s_currentPad, PAD_RIGHT_X + i, CURRENT_FRAME);
        moved |= std::fabs(value - s_stickValues[i]) > 0.001f;
        s_stickValues[i] = value;
    }
    return moved;
}

const char* GetMouseButtonName(int control)
{
    if (control == MOUSE_MIDDLE)
        return "KEY_MOUSE3";
    if (control != MOUSE_LEFT && control != MOUSE_RIGHT)
        return "";
    // Names the physical button, in step with GetMouseValue: with swapped buttons, MOUSE_LEFT is
    // read from the right one and is called KEY_MOUSE2.
    return (control == MOUSE_LEFT) != AreMouseButtonsSwapped() ? "KEY_MOUSE1" : "KEY_MOUSE2";
}

// A key that a fixed binding of the game itself needs.
bool IsKeyReserved(int key)
{
    return std::any_of(g_keyboardBindings.begin(), g_keyboardBindings.end(),
                       [&](const InputBinding& binding)
                       {
                           return binding.m_slot == InputBinding::Fixed && binding.m_control == key &&
                                  binding.m_contexts & INPUT_CONTEXT_PLAYING;
                       });
}

// The slots that had the new key or button before get what this one had.
const char* ReassignSlot(int slot, const InputSlot& assigned)
{
    // With E in slot 1 and R in slot 2, giving R to slot 1 leaves E in slot 2, so the two trade
    // places. The tests against 0 keep an absent key or button from matching the other slots that
    // lack one.
    const InputSlot former = s_slots[slot];
    for (InputSlot& other : s_slots)
        if ((assigned.m_key && other.m_key == assigned.m_key) ||
            (assigned.m_mouseControl && other.m_mouseControl == assigned.m_mouseControl))
            other = former;
    s_slots[slot] = assigned;
    Input::UpdateKeyNames();
    return s_slotNames[slot];
}
}

void Input::InitKeyboard(HWND window)
{
    s_window = window;
    InputDevices::OpenKeyboard(window);
}

void Input::InitMouse(HWND window)
{
    s_window = window;
    InputDevices::OpenMouse(window);
    // Stays FALSE if the query fails, and the setting is then left alone. The old value must be
    // read before DisableMouseSonar, which depends on it.
    BOOL sonar = FALSE;
    SystemParametersInfoA(SPI_GETMOUSESONAR, 0, &sonar, 0);
    s_sonarWasOn = sonar;
    DisableMouseSonar();
}

void Input::InitDefaults()
{
    s_context = INPUT_CONTEXT_NONE;
    s_frontEndTakesInput = false;
    s_currentPad = 0;
    s_lastDevice = InputDevice::KeyboardAndMouse;
    // Makes no names and does not call the callback; UpdateKeyNames has to follow before names are
    // shown.
    ResetBindings(false);
}

void Input::ReleaseKeyboard()
{
    InputDevices::CloseKeyboard();
}

void Input::ReleaseMouse()
{
    RestoreMouseSonar();
    InputDevices::CloseMouse();
}

void Input::UpdatePads()
{
    // The names take the frames in the order of the array, current first. The old state must be
    // saved before the new one is read; a second call in the same frame would overwrite it and
    // could lose a press.
    auto& [current, previous] = g_inputState.m_pads;
    std::copy_n(current, PadCount, previous);
    for (int i = 0; i < PadCount; ++i)
        current[i] = InputDevices::ReadPad(i);
}

bool Input::UpdateKeyboard()
{
    auto& [current, previous] = g_inputState.m_keyboard;
    // The saved state already has its keypad digits merged, so a digit held on the keypad does not
    // look newly pressed below.
    previous = current;
    current = InputDevices::ReadKeyboard();

    // The digits of the keypad count as the others.
    for (int digit = 0; digit <= 9; ++digit)
        current.m_keys[GetScanCode('0' + digit)] |= current.m_keys[GetScanCode(VK_NUMPAD0 + digit)] & 0x80;

    // In full screen the keyboard is ours alone, so the window hears of Alt+F4 only from here.
    // Alt may be up again by the frame that sees a short F4.
    const bool withAlt = IsKeyDown(VK_LMENU, CURRENT_FRAME) || IsKeyDown(VK_LMENU, PREVIOUS_FRAME);
    if (withAlt && WasKeyPressed(VK_F4) && InputDevices::IsFullScreen(s_window))
        PostMessageA(s_window, WM_SYSCOMMAND, SC_CLOSE, 0);
    return current.m_valid;
}

bool Input::UpdateMouse(bool lock)
{
    auto& [current, previous] = g_inputState.m_mouse;
    previous = current;
    current = InputDevices::ReadMouse();
    if (current.m_valid)
        g_inputState.m_cursor = InputDevices::ReadCursor(s_window, lock);
    return current.m_valid;
}

void Input::SetContext(InputContext context)
{
    s_context = context;
}

InputContext Input::GetContext()
{
    return s_frontEndTakesInput ? INPUT_CONTEXT_MENU : s_context;
}

void Input::SetFrontEndTakesInput(bool takesInput)
{
    s_frontEndTakesInput = takesInput;
}

bool Input::IsPadActionPressed(int action)
{
    return IsPressed<Pad>(action);
}

bool Input::IsKeyboardActionPressed(int action)
{
    return IsPressed<Keyboard>(action);
}

bool Input::IsMouseActionPressed(int action)
{
    return IsPressed<Mouse>(action);
}

bool Input::IsActionPressed(int action)
{
    // The pad is asked first, so it is the one recorded when both devices press the action in one
    // frame.
    if (IsPadActionPressed(action))
    {
        s_lastDevice = InputDevice::Pad;
        return true;
    }
    if (IsKeyboardActionPressed(action) || IsMouseActionPressed(action))
    {
        s_lastDevice = InputDevice::KeyboardAndMouse;
        return true;
    }
    return false;
}

float Input::GetActionAxis(int action)
{
    // With keyboard and mouse in use, the pad's axes count only once a stick has moved. A value
    // from the keyboard switches back, while the mouse leaves s_lastDevice as it is.
    if (s_lastDevice == InputDevice::KeyboardAndMouse && PadSticksMoved())
        s_lastDevice = InputDevice::Pad;
    if (s_lastDevice == InputDevice::Pad)
        if (const float value = GetAxis<Pad>(action))
            return value;
    if (const float value = GetAxis<Keyboard>(action))
    {
        s_lastDevice = InputDevice::KeyboardAndMouse;
        return value;
    }
    return GetAxis<Mouse>(action);
}

InputDevice Input::GetLastDevice()
{
    return s_lastDevice;
}

void Input::SetLastDevice(InputDevice device)
{
    s_lastDevice = device;
}

bool Input::IsPadConnected(int pad)
{
    return g_inputState.m_pads[CURRENT_FRAME][pad].m_connected;
}

bool Input::WasPadConnected(int pad)
{
    return g_inputState.m_pads[PREVIOUS_FRAME][pad].m_connected;
}

bool Input::IsMouseAvailable()
{
    return g_inputState.m_mouse[CURRENT_FRAME].m_valid;
}

POINT Input::GetCursorPosition()
{
    return g_inputState.m_cursor;
}

bool Input::WasKeyPressed(int key)
{
    return IsKeyDown(key, CURRENT_FRAME) && !IsKeyDown(key, PREVIOUS_FRAME);
}

bool Input::WasKeyReleased(int key)
{
    // The test of m_valid keeps a failed read of the keyboard from passing for the release of a
    // held key.
    return g_inputState.m_keyboard[CURRENT_FRAME].m_valid && !IsKeyDown(key, CURRENT_FRAME) &&
           IsKeyDown(key, PREVIOUS_FRAME);
}

// Works on release: a character comes in the frame its key goes up, and Shift counts if it is down
// in that frame. Of several keys released together, the last in order of scan code that gives a
// character is returned. *out is untouched when the result is false.
bool Input::GetTypedChar(std::uint16_t* out)
{
    const auto& [current, previous] = g_inputState.m_keyboard;
    if (!current.m_valid)
        return false;

    const HKL layout = GetKeyboardLayout(0);
    // Shift is the only modifier passed on, so Caps Lock and AltGr have no effect.
    BYTE keys[256] = {};
    if (IsKeyDown(VK_LSHIFT, CURRENT_FRAME) || IsKeyDown(VK_RSHIFT, CURRENT_FRAME))
        keys[VK_SHIFT] = 0x80;

    bool typed = false;
    for (int code = 0; code < 256; ++code)
    {
        if (!(previous.m_keys[code] & ~current.m_keys[code] & 0x80) || code == DIK_ESCAPE ||
            code == DIK_TAB || code == DIK_RETURN)
            continue;
        wchar_t text[8];
        const UINT key = MapVirtualKeyExA(code, MAPVK_VSC_TO_VK, layout);
        const int length = ToUnicodeEx(key, code, keys, text, static_cast<int>(std::size(text)), 0, layout);
        if (length == 1)
        {
            *out = text[0] > 255 && !s_wideCharacters ? L'*' : text[0];
            typed = true;
        }
        else if (length < 0)
        {
            // An accent waits for its letter inside the system; a second key takes it out again.
            ToUnicodeEx(VK_DECIMAL, MapVirtualKeyExA(VK_DECIMAL, MAPVK_VK_TO_VSC, layout), keys, text,
                        static_cast<int>(std::size(text)), 0, layout);
        }
    }
    return typed;
}

void Input::AllowWideCharacters(bool allow)
{
    s_wideCharacters = allow;
}

int Input::GetSlotKey(int slot)
{
    return s_slots[slot].m_key;
}

int Input::GetSlotMouseControl(int slot)
{
    return s_slots[slot].m_mouseControl;
}

void Input::SetSlot(int slot, int key, int mouseControl)
{
    // One unknown part is enough to put the whole slot back to its default; 0 with MOUSE_NONE
    // passes and leaves the slot empty. The names are not updated here, so UpdateKeyNames has to
    // follow once the slots are set.
    const bool keyKnown = key == 0 || GetScanCode(key) != 0;
    const bool mouseKnown =
        mouseControl == MOUSE_NONE || (mouseControl >= MOUSE_LEFT && mouseControl <= MOUSE_LAST_BUTTON);
    s_slots[slot] = keyKnown && mouseKnown
                        ? InputSlot{ static_cast<std::uint8_t>(key), static_cast<std::uint8_t>(mouseControl) }
                        : g_inputSlots[slot].m_default;
}

void Input::ResetBindings(bool updateNames)
{
    for (int slot = 0; slot < SlotCount; ++slot)
        s_slots[slot] = g_inputSlots[slot].m_default;
    if (updateNames)
        UpdateKeyNames();
}

const char* Input::GetKeyName(int key)
{
    static const char* const FunctionKeys[] = { "KEY_F5", "KEY_F6",  "KEY_F7",  "KEY_F8",
                                                "KEY_F9", "KEY_F10", "KEY_F11", "KEY_F12" };
    // Shared by all calls, so the text holds only until the next letter or digit is asked for. The
    // second char stays 0 and ends the string.
    static char s_character[2];
    if ((key >= '1' && key <= '9') || (key >= 'A' && key <= 'Z'))
    {
        s_character[0] = static_cast<char>(key);
        return s_character;
    }
    if (key >= VK_F5 && key <= VK_F12)
        return FunctionKeys[key - VK_F5];

    switch (key)
    {
    case VK_TAB:
        return "KEY_TAB";
    case VK_RETURN:
        return "KEY_ENTER";
    case VK_SPACE:
        return "KEY_SPACE";
    case VK_END:
        return "KEY_END";
    case VK_HOME:
        return "KEY_HOME";
    case VK_LEFT:
        return "KEY_CRSLEFT";
    case VK_UP:
        return "KEY_CRSUP";
    case VK_RIGHT:
        return "KEY_CRSRIGHT";
    case VK_DOWN:
        return "KEY_CRSDOWN";
    case VK_INSERT:
        return "KEY_INSERT";
    case VK_DELETE:
        return "KEY_DELETE";
    case VK_LSHIFT:
        return "KEY_LSHIFT";
    case VK_RSHIFT:
        return "KEY_RSHIFT";
    case VK_LCONTROL:
        return "KEY_LCTRL";
    case VK_RCONTROL:
        return "KEY_RCTRL";
    case VK_OEM_1:
        return "KEY_COLON";
    case VK_OEM_PLUS:
        return "KEY_EQUALS";
    case VK_OEM_COMMA:
        return "KEY_COMMA";
    case VK_OEM_MINUS:
        return "KEY_MINUS";
    }
    // The empty name also tells CaptureKeyForSlot that a key cannot be assigned; the digit 0 and
    // F1 to F4 are among these.
    return "";
}

const char* Input::GetMenuRowName(int row)
{
    return s_slotNames[g_menuRowSlots[row]];
}

void Input::UpdateKeyNames()
{
    for (int i = 0; i < SlotCount; ++i)
    {
        const InputSlot& slot = s_slots[i];
        char* const name = s_slotNames[i];
        // Copied, as GetKeyName may reuse its buffer for the next slot.
        snprintf(name, sizeof s_slotNames[i], "%s",
                 slot.m_key ? GetKeyName(slot.m_key) : GetMouseButtonName(slot.m_mouseControl));
        if (s_pfnKeyNamed)
            s_pfnKeyNamed(g_inputSlots[i].m_pToken, name);
    }
}

void Input::SetKeyNameCallback(KeyNameCallback callback)
{
    // Names made earlier are not reported until the next UpdateKeyNames.
    s_pfnKeyNamed = callback;
}

// Made to be polled each frame: null means that nothing usable was pressed or the row is out of
// range, "Exit" that Escape or the slot's present key was pressed, and anything else is the slot's
// new name.
const char* Input::CaptureKeyForSlot(int menuRow)
{
    if (menuRow < 0 || menuRow >= SlotCount)
        return nullptr;
    const int slot = g_menuRowSlots[menuRow];
    // Of several keys pressed in one frame the lowest usable code wins. VK_SHIFT and VK_CONTROL
    // have no name and are passed over, so the left or right key is what gets stored.
    for (int key = 0; key < 255; ++key)
    {
        if (!WasKeyPressed(key))
            continue;
        if (key == VK_ESCAPE)
            return "Exit";
        if (!*GetKeyName(key) || IsKeyReserved(key))
            continue;
        return s_slots[slot].m_key == key
                   ? "Exit"
                   : ReassignSlot(slot, { static_cast<std::uint8_t>(key), MOUSE_NONE });
    }
    for (const MouseControl control : { MOUSE_LEFT, MOUSE_RIGHT, MOUSE_MIDDLE })
        if (GetMouseValue(control, CURRENT_FRAME) > PressThreshold &&
            GetMouseValue(control, PREVIOUS_FRAME) <= PressThreshold)
            return ReassignSlot(slot, { 0, control });
    return nullptr;
}

void Input::DisableMouseSonar()
{
    if (s_sonarWasOn)
        SystemParametersInfoA(SPI_SETMOUSESONAR, 0, nullptr, 0);
}

void Input::RestoreMouseSonar()
{
    // This setting takes its value in the pointer argument itself, not in what it points to.
    if (s_sonarWasOn)
        SystemParametersInfoA(SPI_SETMOUSESONAR, 0, reinterpret_cast<void*>(TRUE), 0);
}
