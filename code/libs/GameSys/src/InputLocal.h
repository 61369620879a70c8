#pragma once

#include "Base/Windows.h"

#include <cstdint>

#define DIRECTINPUT_VERSION 0x0800
#include <dinput.h>
#include <xinput.h>

// What the devices said in this frame and in the one before.
enum InputFrame
{
    CURRENT_FRAME,
    PREVIOUS_FRAME,
};

struct PadState
{
    bool m_connected;
    XINPUT_GAMEPAD m_gamepad;
};

// A block that could not be read is zeroed and not valid.
struct KeyboardState
{
    bool m_valid;
    std::uint8_t m_keys[256]; // by DirectInput code; bit 7: down
};

struct MouseState
{
    bool m_valid;
    DIMOUSESTATE2 m_mouse;
};

struct InputState
{
    PadState m_pads[2][4];
    KeyboardState m_keyboard[2];
    MouseState m_mouse[2];
    POINT m_cursor; // in the client area
};

extern InputState g_inputState;
