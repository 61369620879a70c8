#include "GameSys/src/InputBindings.h"

#include "Base/Windows.h"

#define DIRECTINPUT_VERSION 0x0800
#include <dinput.h>

namespace
{
using enum BindingMode;

// Contexts in which a binding applies. Bits 4 and 16 are never set while the game runs.
enum : std::uint8_t
{
    PLAYING_ONLY = 2,
    DEBUG = 4,
    MENU = 8,
    ALTERNATIVE = 16,
    PLAYING = 18,
    PLAYING_AND_MENU = 26,
    ALWAYS = 58,
};

constexpr InputBinding PadBindings[] = {
    { 1, PAD_LEFT_Y, Axis, PLAYING },
    { 2, PAD_LEFT_X, Axis, PLAYING },
    { 3, PAD_LEFT_TRIGGER, Held, PLAYING },
    { 4, PAD_A, Up, PLAYING },
    { 10, PAD_LEFT_TRIGGER, Held, PLAYING },
    { 11, PAD_RIGHT_TRIGGER, Down, PLAYING },
    { 12, PAD_RIGHT_TRIGGER, Held, PLAYING },
    { 13, PAD_LEFT_SHOULDER, Down, PLAYING },
    { 14, PAD_LEFT_SHOULDER, Held, PLAYING },
    { 15, PAD_LEFT_SHOULDER, Up, PLAYING },
    { 18, PAD_Y, Down, PLAYING },
    { 19, PAD_X, Down, PLAYING },
    { 20, PAD_Y, Down, PLAYING },
    { 21, PAD_B, Down, PLAYING },
    { 28, PAD_X, Down, PLAYING },
    { 29, PAD_RIGHT_TRIGGER, Down, PLAYING },
    { 30, PAD_RIGHT_TRIGGER, Held, PLAYING },
    { 31, PAD_RIGHT_SHOULDER, Held, PLAYING },
    { 32, PAD_A, Down, PLAYING },
    { 33, PAD_A, Held, PLAYING },
    { 34, PAD_X, Down, PLAYING },
    { 39, PAD_LEFT, Down, PLAYING },
    { 40, PAD_RIGHT, Down, PLAYING },
    { 41, PAD_DOWN, Down, PLAYING },
    { 42, PAD_UP, Down, PLAYING },
    { 63, PAD_LEFT_TRIGGER, Down, PLAYING },
    { 64, PAD_LEFT_TRIGGER, Held, PLAYING },
    { 65, PAD_LEFT_SHOULDER, Down, PLAYING },
    { 66, PAD_BACK, Held, PLAYING },
    { 67, PAD_BACK, Down, PLAYING },
    { 71, PAD_A, Down, PLAYING },
    { 72, PAD_RIGHT_STICK, Down, PLAYING },
    { 73, PAD_RIGHT_X, Axis, PLAYING },
    { 74, PAD_RIGHT_Y, Axis, PLAYING_ONLY },
    { 74, PAD_RIGHT_Y, InvertedAxis, ALTERNATIVE },
    { 78, PAD_START, Down, PLAYING },
    { 80, PAD_RIGHT_X, Axis, PLAYING },
    { 81, PAD_RIGHT_Y, Axis, PLAYING },
    { 82, PAD_START, Down, DEBUG },
    { 83, PAD_UP, Down, DEBUG },
    { 84, PAD_DOWN, Down, DEBUG },
    { 85, PAD_A, Down, DEBUG },
    { 87, PAD_LEFT_SHOULDER, Down, MENU },
    { 88, PAD_RIGHT_SHOULDER, Down, MENU },
    { 89, PAD_START, Down, MENU },
    { 91, PAD_START, Down, MENU },
    { 92, PAD_UP, Down, MENU },
    { 93, PAD_DOWN, Down, MENU },
    { 94, PAD_LEFT, Down, MENU },
    { 95, PAD_RIGHT, Down, MENU },
    { 96, PAD_A, Down, MENU },
    { 98, PAD_B, Down, MENU },
    { 99, PAD_X, Axis, MENU },
    { 100, PAD_LEFT_Y, Axis, MENU },
    { 101, PAD_LEFT_X, Axis, MENU },
    { 102, PAD_RIGHT_Y, Axis, MENU },
    { 103, PAD_RIGHT_X, Axis, MENU },
    { 104, PAD_UP, Held, MENU },
    { 105, PAD_DOWN, Held, MENU },
    { 106, PAD_LEFT, Held, MENU },
    { 107, PAD_RIGHT, Held, MENU },
    { 108, PAD_A, Held, MENU },
    { 109, PAD_RIGHT_X, Axis, MENU },
    { 110, PAD_RIGHT_Y, Axis, MENU },
    { 111, PAD_Y, Down, MENU },
    { 112, PAD_X, Down, MENU },
    { 113, PAD_LEFT_SHOULDER, Down, MENU },
    { 114, PAD_RIGHT_SHOULDER, Down, MENU },
    { 121, PAD_A, Down, PLAYING_ONLY },
    { 122, PAD_B, Down, PLAYING_ONLY },
    // The free camera's, which also moves during its own pause.
    { 146, PAD_RIGHT_X, Axis, PLAYING_AND_MENU },
    { 147, PAD_RIGHT_Y, InvertedAxis, PLAYING_AND_MENU },
    { 148, PAD_LEFT_Y, Axis, PLAYING_AND_MENU },
    { 149, PAD_LEFT_X, Axis, PLAYING_AND_MENU },
    { 150, PAD_LEFT_STICK, Down, PLAYING_AND_MENU },
    { 151, PAD_RIGHT_TRIGGER, Axis, PLAYING_AND_MENU },
    { 152, PAD_LEFT_TRIGGER, Axis, PLAYING_AND_MENU },
    { 153, PAD_RIGHT_SHOULDER, Held, PLAYING_AND_MENU },
    { 154, PAD_LEFT_SHOULDER, Held, PLAYING_AND_MENU },
    { 155, PAD_A, Held, PLAYING_AND_MENU },
    { 156, PAD_X, Held, PLAYING_AND_MENU },
    { 157, PAD_Y, Held, PLAYING_AND_MENU },
    { 158, PAD_LEFT, Held, PLAYING_AND_MENU },
    { 159, PAD_RIGHT, Held, PLAYING_AND_MENU },
    { 160, PAD_UP, Held, PLAYING_AND_MENU },
    { 161, PAD_DOWN, Held, PLAYING_AND_MENU },
    { 162, PAD_RIGHT_STICK, Down, PLAYING_AND_MENU },
    { 163, PAD_B, Down, PLAYING_AND_MENU },
    { 169, PAD_BACK, Down, PLAYING_AND_MENU },

    { 168, PAD_B, Down, PLAYING },
    { 171, PAD_B, Down, PLAYING },
    { 172, PAD_B, Down, ALWAYS },
    { 173, PAD_Y, Down, PLAYING },
    { 175, PAD_A, Down, PLAYING },
    { 177, PAD_Y, Down, PLAYING },
    { 178, PAD_A, Down, PLAYING },
    { 179, PAD_X, Down, PLAYING },
    { 180, PAD_B, Down, PLAYING },
    { 181, PAD_LEFT_SHOULDER, Down, PLAYING },
    { 182, PAD_LEFT_TRIGGER, Down, PLAYING },
    { 183, PAD_RIGHT_TRIGGER, Down, PLAYING },
    { 184, PAD_LEFT_X, Axis, PLAYING },
    { 185, PAD_LEFT_Y, Axis, PLAYING },
    { 186, PAD_LEFT_X, Axis, PLAYING, InputBinding::Fixed, 1 },
    { 187, PAD_LEFT_Y, Axis, PLAYING, InputBinding::Fixed, 1 },
    { 188, PAD_Y, Down, PLAYING, InputBinding::Fixed, 1 },
    { 189, PAD_A, Down, PLAYING, InputBinding::Fixed, 1 },
    { 190, PAD_X, Down, PLAYING, InputBinding::Fixed, 1 },
    { 191, PAD_B, Down, PLAYING, InputBinding::Fixed, 1 },
    { 192, PAD_LEFT_SHOULDER, Held, MENU },
};

constexpr std::uint8_t NumpadEnter = 156; // our own code: Windows has one for both Enter keys

constexpr InputBinding KeyboardBindings[] = {
    { 31, 0, Down, PLAYING, 0 },         { 33, 0, Held, PLAYING, 1 },
    { 193, 0, Up, PLAYING, 2 },          { 14, 0, Held, PLAYING, 3 },
    { 66, 0, Held, PLAYING, 4 },         { 18, 0, Down, PLAYING, 5 },
    { 72, 0, Down, PLAYING, 6 },         { 10, 0, Held, PLAYING, 7 },
    { 11, 0, Down, PLAYING, 8 },         { 48, 0, Held, PLAYING, 9 },
    { 16, 0, Down, PLAYING, 10 },        { 1, 0, Axis, PLAYING, 11 },
    { 1, 0, InvertedAxis, PLAYING, 12 }, { 2, 0, Axis, PLAYING, 13 },
    { 2, 0, InvertedAxis, PLAYING, 14 }, { 4, 0, Up, PLAYING, 1 },
    { 67, 0, Down, PLAYING, 4 },         { 12, 0, Held, PLAYING, 8 },
    { 32, 0, Down, PLAYING, 1 },         { 22, '1', Down, PLAYING },
    { 23, '2', Down, PLAYING },          { 24, '3', Down, PLAYING },
    { 25, '4', Down, PLAYING },          { 26, '5', Down, PLAYING },
    { 27, '6', Down, PLAYING },          { 78, VK_ESCAPE, Down, PLAYING },
    { 87, VK_LEFT, Down, MENU },         { 88, VK_RIGHT, Down, MENU },
    { 89, VK_SPACE, Down, MENU },        { 91, VK_SPACE, Down, MENU },
    { 92, VK_UP, Down, MENU },           { 93, VK_DOWN, Down, MENU },
    { 94, VK_LEFT, Down, MENU },         { 95, VK_RIGHT, Down, MENU },
    { 96, VK_SPACE, Down, MENU },        { 96, VK_RETURN, Down, MENU },
    { 96, NumpadEnter, Down, MENU },     { 98, VK_ESCAPE, Down, MENU },
    { 104, VK_UP, Held, MENU },          { 105, VK_DOWN, Held, MENU },
    { 106, VK_LEFT, Held, MENU },        { 107, VK_RIGHT, Held, MENU },
    { 108, VK_RETURN, Held, MENU },      { 108, NumpadEnter, Held, MENU },
    { 172, VK_ESCAPE, Down, ALWAYS },    { 177, '2', Down, PLAYING },
    { 178, '4', Down, PLAYING },         { 179, '1', Down, PLAYING },
    { 180, '3', Down, PLAYING },         { 181, '5', Down, PLAYING },
};

constexpr InputBinding MouseBindings[] = {
    { 31, 0, Down, PLAYING, 0 },
    { 33, 0, Held, PLAYING, 1 },
    { 193, 0, Up, PLAYING, 2 },
    { 14, 0, Held, PLAYING, 3 },
    { 35, 0, Held, PLAYING, 4 },
    { 18, 0, Down, PLAYING, 5 },
    { 72, 0, Down, PLAYING, 6 },
    { 10, 0, Held, PLAYING, 7 },
    { 11, 0, Down, PLAYING, 8 },
    { 48, 0, Held, PLAYING, 9 },
    { 16, 0, Held, PLAYING, 10 },
    { 1, 0, Axis, PLAYING, 11 },
    { 1, 0, InvertedAxis, PLAYING, 12 },
    { 2, 0, Axis, PLAYING, 13 },
    { 2, 0, InvertedAxis, PLAYING, 14 },
    { 4, 0, Up, PLAYING, 1 },
    { 67, 0, Down, PLAYING, 4 },
    { 12, 0, Held, PLAYING, 8 },
    { 32, 0, Down, PLAYING, 1 },
    { 17, MOUSE_NONE, Held, PLAYING },
    { 29, MOUSE_LEFT, Down, PLAYING },
    { 30, MOUSE_LEFT, Held, PLAYING },
    { 38, MOUSE_WHEEL, Axis, PLAYING },
    { 65, MOUSE_NONE, Down, PLAYING },
    { 73, MOUSE_MOVE_X, Axis, PLAYING },
    { 74, MOUSE_MOVE_Y, Axis, PLAYING_ONLY },
    { 74, MOUSE_MOVE_Y, InvertedAxis, ALTERNATIVE },
    { 80, MOUSE_MOVE_X, Axis, PLAYING },
    { 81, MOUSE_WHEEL, Axis, PLAYING },
    { 97, MOUSE_LEFT, Down, MENU },
    { 98, MOUSE_RIGHT, Down, MENU },
    { 108, MOUSE_LEFT, Held, MENU },
    { 125, MOUSE_MOVE_X, Axis, PLAYING_AND_MENU },
    { 126, MOUSE_MOVE_Y, Axis, PLAYING_AND_MENU },
};
}

const std::span<const InputBinding> g_padBindings = PadBindings;
const std::span<const InputBinding> g_keyboardBindings = KeyboardBindings;
const std::span<const InputBinding> g_mouseBindings = MouseBindings;

const InputSlotInfo g_inputSlots[15] = {
    { { VK_LCONTROL, MOUSE_NONE }, "[PC_KEY4]" }, { { VK_SPACE, MOUSE_NONE }, "[PC_KEY5]" },
    { { 0, MOUSE_NONE }, "[PC_KEY1]" },           { { VK_LSHIFT, MOUSE_NONE }, "[PC_KEY2]" },
    { { VK_TAB, MOUSE_NONE }, "[PC_KEY7]" },      { { 0, MOUSE_NONE }, "[PC_KEY6]" },
    { { 0, MOUSE_NONE }, "[PC_KEY3]" },           { { 0, MOUSE_RIGHT }, "[PC_KEY8]" },
    { { 0, MOUSE_LEFT }, "[PC_KEY9]" },           { { 0, MOUSE_NONE }, "[PC_KEY10]" },
    { { 0, MOUSE_NONE }, "[PC_KEY11]" },          { { 'W', MOUSE_NONE }, "[PC_KEY12]" },
    { { 'S', MOUSE_NONE }, "[PC_KEY13]" },        { { 'D', MOUSE_NONE }, "[PC_KEY14]" },
    { { 'A', MOUSE_NONE }, "[PC_KEY15]" },
};

const std::uint8_t g_menuRowSlots[15] = { 14, 13, 11, 12, 8, 0, 3, 1, 4, 7, 2, 5, 6, 10, 0 };

std::uint8_t GetScanCode(int key)
{
    static constexpr std::uint8_t Letters[] = {
        DIK_A, DIK_B, DIK_C, DIK_D, DIK_E, DIK_F, DIK_G, DIK_H, DIK_I, DIK_J, DIK_K, DIK_L, DIK_M,
        DIK_N, DIK_O, DIK_P, DIK_Q, DIK_R, DIK_S, DIK_T, DIK_U, DIK_V, DIK_W, DIK_X, DIK_Y, DIK_Z,
    };
    static constexpr std::uint8_t Numpad[] = {
        DIK_NUMPAD0, DIK_NUMPAD1, DIK_NUMPAD2, DIK_NUMPAD3, DIK_NUMPAD4,
        DIK_NUMPAD5, DIK_NUMPAD6, DIK_NUMPAD7, DIK_NUMPAD8, DIK_NUMPAD9,
    };
    static constexpr std::uint8_t FunctionKeys[] = {
        DIK_F1, DIK_F2,  DIK_F3,  DIK_F4,  DIK_F5,  DIK_F6,  DIK_F7,  DIK_F8,
        DIK_F9, DIK_F10, DIK_F11, DIK_F12, DIK_F13, DIK_F14, DIK_F15,
    };
    if (key >= 'A' && key <= 'Z')
        return Letters[key - 'A'];
    if (key >= '1' && key <= '9')
        return static_cast<std::uint8_t>(DIK_1 + key - '1');
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9)
        return Numpad[key - VK_NUMPAD0];
    if (key >= VK_F1 && key <= VK_F15)
        return FunctionKeys[key - VK_F1];

    switch (key)
    {
    case '0':
        return DIK_0;
    case VK_BACK:
        return DIK_BACK;
    case VK_TAB:
        return DIK_TAB;
    case VK_RETURN:
        return DIK_RETURN;
    case NumpadEnter:
        return DIK_NUMPADENTER;
    case VK_SHIFT:
    case VK_LSHIFT:
        return DIK_LSHIFT;
    case VK_RSHIFT:
        return DIK_RSHIFT;
    case VK_CONTROL:
    case VK_LCONTROL:
        return DIK_LCONTROL;
    case VK_RCONTROL:
        return DIK_RCONTROL;
    case VK_MENU:
    case VK_LMENU:
        return DIK_LMENU;
    case VK_RMENU:
        return DIK_RMENU;
    case VK_CANCEL:
    case VK_ESCAPE:
        return DIK_ESCAPE;
    case VK_SPACE:
        return DIK_SPACE;
    case VK_PRIOR:
        return DIK_PRIOR;
    case VK_END:
        return DIK_END;
    case VK_HOME:
        return DIK_HOME;
    case VK_LEFT:
        return DIK_LEFT;
    case VK_UP:
        return DIK_UP;
    case VK_RIGHT:
        return DIK_RIGHT;
    case VK_DOWN:
        return DIK_DOWN;
    case VK_INSERT:
        return DIK_INSERT;
    case VK_DELETE:
        return DIK_DELETE;
    case VK_MULTIPLY:
        return DIK_MULTIPLY;
    case VK_ADD:
        return DIK_ADD;
    case VK_SUBTRACT:
        return DIK_SUBTRACT;
    case VK_DECIMAL:
        return DIK_DECIMAL;
    case VK_DIVIDE:
        return DIK_DIVIDE;
    case VK_NUMLOCK:
        return DIK_NUMLOCK;
    case VK_SCROLL:
        return DIK_SCROLL;
    case VK_OEM_1:
        return DIK_COLON;
    case VK_OEM_COMMA:
        return DIK_COMMA;
    case VK_OEM_PERIOD:
        return DIK_PERIOD;
    }
    return 0;
}
