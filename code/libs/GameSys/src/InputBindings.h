#pragma once

#include <cstdint>
#include <span>

enum PadControl : std::uint8_t
{
    PAD_RIGHT_X = 4,
    PAD_RIGHT_Y,
    PAD_LEFT_X,
    PAD_LEFT_Y,
    PAD_RIGHT,
    PAD_LEFT,
    PAD_UP,
    PAD_DOWN,
    PAD_Y,
    PAD_B,
    PAD_A,
    PAD_X,
    PAD_LEFT_SHOULDER,
    PAD_RIGHT_SHOULDER,
    PAD_LEFT_TRIGGER,
    PAD_RIGHT_TRIGGER,
    PAD_START,
    PAD_RIGHT_STICK,
    PAD_LEFT_STICK,
    PAD_BACK,
};

enum MouseControl : std::uint8_t
{
    MOUSE_NONE = 0,
    MOUSE_MOVE_X,
    MOUSE_MOVE_Y,
    MOUSE_WHEEL,
    MOUSE_CURSOR_X, // 0 to 1 over the client area
    MOUSE_CURSOR_Y,
    MOUSE_LEFT,
    MOUSE_RIGHT,
    MOUSE_MIDDLE,
    MOUSE_LAST_BUTTON = 13,
};

enum class BindingMode : std::uint8_t
{
    Down, // in this frame
    Held,
    Up, // in this frame
    Axis,
    InvertedAxis,
};

struct InputBinding
{
    static constexpr std::int8_t Fixed = -1;

    std::uint8_t m_action;
    std::uint8_t m_control; // of the pad or the mouse, or a virtual-key code; 0: none
    BindingMode m_mode;
    std::uint8_t m_contexts;
    std::int8_t m_slot = Fixed; // takes its control from that slot
    std::uint8_t m_pad = 0;
};

// Where an action has several bindings, the last one that has something to say answers.
extern const std::span<const InputBinding> g_padBindings;
extern const std::span<const InputBinding> g_keyboardBindings;
extern const std::span<const InputBinding> g_mouseBindings;

// What the player can change: one key or mouse button for all bindings of the slot.
struct InputSlot
{
    std::uint8_t m_key;
    std::uint8_t m_mouseControl;

    bool operator==(const InputSlot&) const = default;
};

struct InputSlotInfo
{
    InputSlot m_default;
    const char* m_pToken; // stands for the name of the key in texts
};
extern const InputSlotInfo g_inputSlots[15];

// The slots in the order of the key menu.
extern const std::uint8_t g_menuRowSlots[15];

// The DirectInput code of a virtual key; 0 when the game does not use that key.
std::uint8_t GetScanCode(int key);
