/*
 * Holds the constant tables that tie action numbers to pad, keyboard and mouse controls, and turns
 * virtual-key codes into DirectInput codes. A row gives the action, the control, how the control
 * is read and a mask of contexts. Keyboard and mouse rows that name a slot leave their control at
 * 0 and take it from that slot, whose default stands in the slot table; pad rows have fixed
 * controls. Slot numbers are plain indexes that join the binding tables, the defaults and the menu
 * order, so renumbering a slot means changing all of them together.
 */
#include "GameSys/src/InputBindings.h"

#include "Base/Windows.h"
#include "GameSys/Input.h"

// Has to come before dinput.h, which picks its interface version from it. InputLocal.h defines the
// same value, and equal definitions may meet in one source file.
#define DIRECTINPUT_VERSION 0x0800
#include <dinput.h>

namespace
{
using enum BindingMode;

// Contexts in which a binding applies. Bits 4 and 16 are never set while the game runs.
enum : std::uint8_t
{
    PLAYING_ONLY = 2,
    // Used by the pad rows for actions 82 to 85 alone; none of the combined masks below includes
    // this bit.
    DEBUG = 4,
    // Shares no bit with PLAYING, so one control can serve both: PAD_A is ACTION_USE under 18 and
    // ACTION_MENU_ACCEPT under 8.
    MENU = 8,
    // Parts the two ACTION_VIEW_Y rows of the pad and mouse tables: the plain axis has bit 2, the
    // inverted one bit 16, so the context decides the sign.
    ALTERNATIVE = 16,
    // 2 + 16, so it overlaps both PLAYING_ONLY and ALTERNATIVE.
    PLAYING = 18,
    // 2 + 8 + 16: PLAYING and MENU together, still without DEBUG.
    PLAYING_AND_MENU = 26,
    // 2 + 8 + 16 + 32. Bit 32 is in no other mask here, so only the ACTION_SKIP_VIDEO rows carry
    // it.
    ALWAYS = 58,
};

// A bare number is an action that has its controls, but that nothing in the game asks for.
constexpr InputBinding PadBindings[] = {
    { ACTION_FORWARD, PAD_LEFT_Y, Axis, PLAYING },
    { ACTION_RIGHT, PAD_LEFT_X, Axis, PLAYING },
    { 3, PAD_LEFT_TRIGGER, Held, PLAYING },
    { 4, PAD_A, Up, PLAYING },
    { ACTION_AIM, PAD_LEFT_TRIGGER, Held, PLAYING },
    { ACTION_CAST, PAD_RIGHT_TRIGGER, Down, PLAYING },
    { ACTION_CAST_HELD, PAD_RIGHT_TRIGGER, Held, PLAYING },
    { 13, PAD_LEFT_SHOULDER, Down, PLAYING },
    { ACTION_SHIELD, PAD_LEFT_SHOULDER, Held, PLAYING },
    { 15, PAD_LEFT_SHOULDER, Up, PLAYING },
    { 18, PAD_Y, Down, PLAYING },
    { ACTION_SPELL_PAIR_1, PAD_X, Down, PLAYING },
    { ACTION_SPELL_PAIR_2, PAD_Y, Down, PLAYING },
    { ACTION_SPELL_PAIR_3, PAD_B, Down, PLAYING },
    { 28, PAD_X, Down, PLAYING },
    { 29, PAD_RIGHT_TRIGGER, Down, PLAYING },
    { 30, PAD_RIGHT_TRIGGER, Held, PLAYING },
    { ACTION_DASH, PAD_RIGHT_SHOULDER, Held, PLAYING },
    { ACTION_USE, PAD_A, Down, PLAYING },
    { ACTION_SPRINT, PAD_A, Held, PLAYING },
    { 34, PAD_X, Down, PLAYING },
    { ACTION_PREVIOUS_SPELL, PAD_LEFT, Down, PLAYING },
    { ACTION_NEXT_SPELL, PAD_RIGHT, Down, PLAYING },
    { ACTION_PAD_SPELL_MENU, PAD_DOWN, Down, PLAYING },
    { ACTION_TOGGLE_AIM_AT_TOP, PAD_UP, Down, PLAYING },
    { 63, PAD_LEFT_TRIGGER, Down, PLAYING },
    { 64, PAD_LEFT_TRIGGER, Held, PLAYING },
    { 65, PAD_LEFT_SHOULDER, Down, PLAYING },
    { ACTION_LOOK, PAD_BACK, Held, PLAYING },
    { ACTION_RECALL_OBJECTIVE, PAD_BACK, Down, PLAYING },
    { 71, PAD_A, Down, PLAYING },
    { 72, PAD_RIGHT_STICK, Down, PLAYING },
    { ACTION_VIEW_X, PAD_RIGHT_X, Axis, PLAYING },
    { ACTION_VIEW_Y, PAD_RIGHT_Y, Axis, PLAYING_ONLY },
    { ACTION_VIEW_Y, PAD_RIGHT_Y, InvertedAxis, ALTERNATIVE },
    { ACTION_PAUSE, PAD_START, Down, PLAYING },
    { 80, PAD_RIGHT_X, Axis, PLAYING },
    { 81, PAD_RIGHT_Y, Axis, PLAYING },
    { 82, PAD_START, Down, DEBUG },
    { 83, PAD_UP, Down, DEBUG },
    { 84, PAD_DOWN, Down, DEBUG },
    { 85, PAD_A, Down, DEBUG },
    { ACTION_PAGE_LEFT, PAD_LEFT_SHOULDER, Down, MENU },
    { ACTION_PAGE_RIGHT, PAD_RIGHT_SHOULDER, Down, MENU },
    { ACTION_SWITCH_SIDES, PAD_START, Down, MENU },
    { ACTION_MENU_START, PAD_START, Down, MENU },
    { ACTION_MENU_UP, PAD_UP, Down, MENU },
    { ACTION_MENU_DOWN, PAD_DOWN, Down, MENU },
    { ACTION_MENU_LEFT, PAD_LEFT, Down, MENU },
    { ACTION_MENU_RIGHT, PAD_RIGHT, Down, MENU },
    { ACTION_MENU_ACCEPT, PAD_A, Down, MENU },
    { ACTION_MENU_BACK, PAD_B, Down, MENU },
    { 99, PAD_X, Axis, MENU },
    { ACTION_MENU_LEFT_STICK_Y, PAD_LEFT_Y, Axis, MENU },
    { ACTION_MENU_LEFT_STICK_X, PAD_LEFT_X, Axis, MENU },
    { ACTION_MENU_RIGHT_STICK_Y, PAD_RIGHT_Y, Axis, MENU },
    { ACTION_MENU_RIGHT_STICK_X, PAD_RIGHT_X, Axis, MENU },
    { ACTION_MENU_HOLD_UP, PAD_UP, Held, MENU },
    { ACTION_MENU_HOLD_DOWN, PAD_DOWN, Held, MENU },
    { ACTION_MENU_HOLD_LEFT, PAD_LEFT, Held, MENU },
    { ACTION_MENU_HOLD_RIGHT, PAD_RIGHT, Held, MENU },
    { ACTION_MENU_HOLD_ACCEPT, PAD_A, Held, MENU },
    { 109, PAD_RIGHT_X, Axis, MENU },
    { 110, PAD_RIGHT_Y, Axis, MENU },
    { ACTION_MENU_PAD_Y, PAD_Y, Down, MENU },
    { ACTION_MENU_PAD_X, PAD_X, Down, MENU },
    { ACTION_MENU_LEFT_SHOULDER, PAD_LEFT_SHOULDER, Down, MENU },
    { ACTION_MENU_RIGHT_SHOULDER, PAD_RIGHT_SHOULDER, Down, MENU },
    { 121, PAD_A, Down, PLAYING_ONLY },
    { 122, PAD_B, Down, PLAYING_ONLY },
    // The free camera's, which also moves during its own pause.
    { ACTION_ORBEX_YAW, PAD_RIGHT_X, Axis, PLAYING_AND_MENU },
    { ACTION_ORBEX_PITCH, PAD_RIGHT_Y, InvertedAxis, PLAYING_AND_MENU },
    { ACTION_ORBEX_FORWARD, PAD_LEFT_Y, Axis, PLAYING_AND_MENU },
    { ACTION_ORBEX_RIGHT, PAD_LEFT_X, Axis, PLAYING_AND_MENU },
    { ACTION_ORBEX_RESET, PAD_LEFT_STICK, Down, PLAYING_AND_MENU },
    { ACTION_ORBEX_FASTER, PAD_RIGHT_TRIGGER, Axis, PLAYING_AND_MENU },
    { ACTION_ORBEX_SLOWER, PAD_LEFT_TRIGGER, Axis, PLAYING_AND_MENU },
    { ACTION_ORBEX_UP, PAD_RIGHT_SHOULDER, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_DOWN, PAD_LEFT_SHOULDER, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_MOVE_OFFSET, PAD_A, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_WIDEN, PAD_X, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_NARROW, PAD_Y, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_FOCUS_NEARER, PAD_LEFT, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_FOCUS_FARTHER, PAD_RIGHT, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_BLUR_FARTHER, PAD_UP, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_BLUR_NEARER, PAD_DOWN, Held, PLAYING_AND_MENU },
    { ACTION_ORBEX_SWITCH_MODE, PAD_RIGHT_STICK, Down, PLAYING_AND_MENU },
    { ACTION_ORBEX_PAUSE, PAD_B, Down, PLAYING_AND_MENU },
    { ACTION_TOGGLE_OVERLAYS, PAD_BACK, Down, PLAYING_AND_MENU },

    { 168, PAD_B, Down, PLAYING },
    { 171, PAD_B, Down, PLAYING },
    { ACTION_SKIP_VIDEO, PAD_B, Down, ALWAYS },
    { 173, PAD_Y, Down, PLAYING },
    { 175, PAD_A, Down, PLAYING },
    { ACTION_QTE_1, PAD_Y, Down, PLAYING },
    { ACTION_QTE_2, PAD_A, Down, PLAYING },
    { ACTION_QTE_3, PAD_X, Down, PLAYING },
    { ACTION_QTE_4, PAD_B, Down, PLAYING },
    { ACTION_QTE_5, PAD_LEFT_SHOULDER, Down, PLAYING },
    { ACTION_QTE_FIRST_TURN, PAD_LEFT_TRIGGER, Down, PLAYING },
    { ACTION_QTE_SECOND_TURN, PAD_RIGHT_TRIGGER, Down, PLAYING },
    { 184, PAD_LEFT_X, Axis, PLAYING },
    { 185, PAD_LEFT_Y, Axis, PLAYING },
    { ACTION_PUZZLE_X, PAD_LEFT_X, Axis, PLAYING, InputBinding::Fixed, 1 },
    { ACTION_PUZZLE_Y, PAD_LEFT_Y, Axis, PLAYING, InputBinding::Fixed, 1 },
    { 188, PAD_Y, Down, PLAYING, InputBinding::Fixed, 1 },
    { ACTION_PUZZLE_CONFIRM, PAD_A, Down, PLAYING, InputBinding::Fixed, 1 },
    { 190, PAD_X, Down, PLAYING, InputBinding::Fixed, 1 },
    { 191, PAD_B, Down, PLAYING, InputBinding::Fixed, 1 },
    { 192, PAD_LEFT_SHOULDER, Held, MENU },
};

// Lives among the virtual-key codes, so it has to fit a byte and differ from each key that
// GetScanCode handles; a clash with another case label there would not compile.
constexpr std::uint8_t NumpadEnter = 156; // our own code: Windows has one for both Enter keys

// The last field is a slot, and one slot may feed several actions: slot 1 gives ACTION_SPRINT
// while held, ACTION_USE when it goes down and action 4 when it comes up. Opposite directions are
// two rows of one action, Axis for slot 11 and InvertedAxis for slot 12. Rows without a slot name
// their key outright, and digits can be written as characters because their virtual-key codes are
// the same numbers.
constexpr InputBinding KeyboardBindings[] = {
    { ACTION_DASH, 0, Down, PLAYING, 0 },
    { ACTION_SPRINT, 0, Held, PLAYING, 1 },
    { 193, 0, Up, PLAYING, 2 },
    { ACTION_SHIELD, 0, Held, PLAYING, 3 },
    { ACTION_LOOK, 0, Held, PLAYING, 4 },
    { 18, 0, Down, PLAYING, 5 },
    { 72, 0, Down, PLAYING, 6 },
    { ACTION_AIM, 0, Held, PLAYING, 7 },
    { ACTION_CAST, 0, Down, PLAYING, 8 },
    { 48, 0, Held, PLAYING, 9 },
    { ACTION_SPELL_MENU, 0, Down, PLAYING, 10 },
    { ACTION_FORWARD, 0, Axis, PLAYING, 11 },
    { ACTION_FORWARD, 0, InvertedAxis, PLAYING, 12 },
    { ACTION_RIGHT, 0, Axis, PLAYING, 13 },
    { ACTION_RIGHT, 0, InvertedAxis, PLAYING, 14 },
    { 4, 0, Up, PLAYING, 1 },
    { ACTION_RECALL_OBJECTIVE, 0, Down, PLAYING, 4 },
    { ACTION_CAST_HELD, 0, Held, PLAYING, 8 },
    { ACTION_USE, 0, Down, PLAYING, 1 },
    { ACTION_SPELL_1, '1', Down, PLAYING },
    { ACTION_SPELL_2, '2', Down, PLAYING },
    { ACTION_SPELL_3, '3', Down, PLAYING },
    { ACTION_SPELL_4, '4', Down, PLAYING },
    { ACTION_SPELL_5, '5', Down, PLAYING },
    { ACTION_SPELL_6, '6', Down, PLAYING },
    { ACTION_PAUSE, VK_ESCAPE, Down, PLAYING },
    { ACTION_PAGE_LEFT, VK_LEFT, Down, MENU },
    { ACTION_PAGE_RIGHT, VK_RIGHT, Down, MENU },
    { ACTION_SWITCH_SIDES, VK_SPACE, Down, MENU },
    { ACTION_MENU_START, VK_SPACE, Down, MENU },
    { ACTION_MENU_UP, VK_UP, Down, MENU },
    { ACTION_MENU_DOWN, VK_DOWN, Down, MENU },
    { ACTION_MENU_LEFT, VK_LEFT, Down, MENU },
    { ACTION_MENU_RIGHT, VK_RIGHT, Down, MENU },
    { ACTION_MENU_ACCEPT, VK_SPACE, Down, MENU },
    { ACTION_MENU_ACCEPT, VK_RETURN, Down, MENU },
    { ACTION_MENU_ACCEPT, NumpadEnter, Down, MENU },
    { ACTION_MENU_BACK, VK_ESCAPE, Down, MENU },
    { ACTION_MENU_HOLD_UP, VK_UP, Held, MENU },
    { ACTION_MENU_HOLD_DOWN, VK_DOWN, Held, MENU },
    { ACTION_MENU_HOLD_LEFT, VK_LEFT, Held, MENU },
    { ACTION_MENU_HOLD_RIGHT, VK_RIGHT, Held, MENU },
    { ACTION_MENU_HOLD_ACCEPT, VK_RETURN, Held, MENU },
    { ACTION_MENU_HOLD_ACCEPT, NumpadEnter, Held, MENU },
    { ACTION_SKIP_VIDEO, VK_ESCAPE, Down, ALWAYS },
    { ACTION_QTE_1, '2', Down, PLAYING },
    { ACTION_QTE_2, '4', Down, PLAYING },
    { ACTION_QTE_3, '1', Down, PLAYING },
    { ACTION_QTE_4, '3', Down, PLAYING },
    { ACTION_QTE_5, '5', Down, PLAYING },
};

// The first 19 rows mirror the slot rows of the keyboard table, since a slot may hold either a key
// or a mouse button. An action added to a slot in one table needs a row in the other too, or it
// stops working when the player moves the slot to the other device.
constexpr InputBinding MouseBindings[] = {
    { ACTION_DASH, 0, Down, PLAYING, 0 },
    { ACTION_SPRINT, 0, Held, PLAYING, 1 },
    { 193, 0, Up, PLAYING, 2 },
    { ACTION_SHIELD, 0, Held, PLAYING, 3 },
    { 35, 0, Held, PLAYING, 4 },
    { 18, 0, Down, PLAYING, 5 },
    { 72, 0, Down, PLAYING, 6 },
    { ACTION_AIM, 0, Held, PLAYING, 7 },
    { ACTION_CAST, 0, Down, PLAYING, 8 },
    { 48, 0, Held, PLAYING, 9 },
    { ACTION_SPELL_MENU, 0, Held, PLAYING, 10 },
    { ACTION_FORWARD, 0, Axis, PLAYING, 11 },
    { ACTION_FORWARD, 0, InvertedAxis, PLAYING, 12 },
    { ACTION_RIGHT, 0, Axis, PLAYING, 13 },
    { ACTION_RIGHT, 0, InvertedAxis, PLAYING, 14 },
    { 4, 0, Up, PLAYING, 1 },
    { ACTION_RECALL_OBJECTIVE, 0, Down, PLAYING, 4 },
    { ACTION_CAST_HELD, 0, Held, PLAYING, 8 },
    { ACTION_USE, 0, Down, PLAYING, 1 },
    { 17, MOUSE_NONE, Held, PLAYING },
    { 29, MOUSE_LEFT, Down, PLAYING },
    { 30, MOUSE_LEFT, Held, PLAYING },
    { ACTION_SPELL_WHEEL, MOUSE_WHEEL, Axis, PLAYING },
    { 65, MOUSE_NONE, Down, PLAYING },
    { ACTION_VIEW_X, MOUSE_MOVE_X, Axis, PLAYING },
    { ACTION_VIEW_Y, MOUSE_MOVE_Y, Axis, PLAYING_ONLY },
    { ACTION_VIEW_Y, MOUSE_MOVE_Y, InvertedAxis, ALTERNATIVE },
    { 80, MOUSE_MOVE_X, Axis, PLAYING },
    { 81, MOUSE_WHEEL, Axis, PLAYING },
    { ACTION_MENU_CLICK, MOUSE_LEFT, Down, MENU },
    { ACTION_MENU_BACK, MOUSE_RIGHT, Down, MENU },
    { ACTION_MENU_HOLD_ACCEPT, MOUSE_LEFT, Held, MENU },
    { ACTION_MENU_MOUSE_X, MOUSE_MOVE_X, Axis, PLAYING_AND_MENU },
    { ACTION_MENU_MOUSE_Y, MOUSE_MOVE_Y, Axis, PLAYING_AND_MENU },
};
}

// The spans take their length from the arrays, so a new row needs no count changed. In the pad
// table, rows with m_pad set to 1 must spell out Fixed first, because the fields are filled by
// position and m_slot comes before m_pad.
const std::span<const InputBinding> g_padBindings = PadBindings;
const std::span<const InputBinding> g_keyboardBindings = KeyboardBindings;
const std::span<const InputBinding> g_mouseBindings = MouseBindings;

// Indexed by the m_slot of a binding, so the order must not change. Each default has a key, a
// mouse button or neither: slot 11 starts as W, slot 8 as the left button, slot 2 empty. The
// number in the token is not the index: slot 0 has [PC_KEY4], and only from slot 7 on is it the
// index plus one.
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

// Row 0 shows slot 14, which is A by default. This is no one-to-one mapping: slot 0 stands in rows
// 5 and 14 and slot 9 in none, so a search from slot to row cannot count on exactly one match.
const std::uint8_t g_menuRowSlots[15] = { 14, 13, 11, 12, 8, 0, 3, 1, 4, 7, 2, 5, 6, 10, 0 };

// Tries the runs of consecutive virtual keys first, then single keys in the switch. It expects
// virtual-key codes, not characters: a lower-case 'a' is 97, the code of VK_NUMPAD1, and would
// come back as DIK_NUMPAD1.
std::uint8_t GetScanCode(int key)
{
    // DirectInput numbers keys by their place on the keyboard, not by the alphabet, so letters
    // need a table. It must stay in order from A to Z: 'W' - 'A' is 22, the entry DIK_W.
    static constexpr std::uint8_t Letters[] = {
        DIK_A, DIK_B, DIK_C, DIK_D, DIK_E, DIK_F, DIK_G, DIK_H, DIK_I, DIK_J, DIK_K, DIK_L, DIK_M,
        DIK_N, DIK_O, DIK_P, DIK_Q, DIK_R, DIK_S, DIK_T, DIK_U, DIK_V, DIK_W, DIK_X, DIK_Y, DIK_Z,
    };
    // Also a table because the DirectInput codes follow the rows of the pad, with 7, 8 and 9 first
    // and 0 near the end.
    static constexpr std::uint8_t Numpad[] = {
        DIK_NUMPAD0, DIK_NUMPAD1, DIK_NUMPAD2, DIK_NUMPAD3, DIK_NUMPAD4,
        DIK_NUMPAD5, DIK_NUMPAD6, DIK_NUMPAD7, DIK_NUMPAD8, DIK_NUMPAD9,
    };
    // F1 to F10 are consecutive in DirectInput, but F11 and F13 each start a new run, so an offset
    // from DIK_F1 would fail after F10.
    static constexpr std::uint8_t FunctionKeys[] = {
        DIK_F1, DIK_F2,  DIK_F3,  DIK_F4,  DIK_F5,  DIK_F6,  DIK_F7,  DIK_F8,
        DIK_F9, DIK_F10, DIK_F11, DIK_F12, DIK_F13, DIK_F14, DIK_F15,
    };
    if (key >= 'A' && key <= 'Z')
        return Letters[key - 'A'];
    // Here both sides run in step, so an offset is enough: '5' gives DIK_1 + 4, which is DIK_5.
    if (key >= '1' && key <= '9')
        return static_cast<std::uint8_t>(DIK_1 + key - '1');
    if (key >= VK_NUMPAD0 && key <= VK_NUMPAD9)
        return Numpad[key - VK_NUMPAD0];
    // The upper bound matches the 15 entries of the table; a larger range here would read past its
    // end.
    if (key >= VK_F1 && key <= VK_F15)
        return FunctionKeys[key - VK_F1];

    switch (key)
    {
    // Kept out of the range above because DIK_0 follows DIK_9. The offset would give DIK_1 - 1,
    // which is DIK_ESCAPE.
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
    // The code that does not tell the sides apart counts as the left key, as it does for Control
    // and Alt below. The right key is found only through its own code.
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
    // Ctrl+Break shares the code of Escape.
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
    // Windows also sends these virtual keys for the number pad when Num Lock is off, but the
    // DirectInput codes here mean the separate keys only.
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
    // The operators of the number pad, which DirectInput keeps apart from the same signs on the
    // main keys.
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
    // No DirectInput key has code 0, so callers can tell it from a real key. An empty slot, whose
    // key is 0, ends here as well.
    return 0;
}
