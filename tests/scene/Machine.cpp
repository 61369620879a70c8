/*
 * Puts clock, random numbers, controls and file reads into the hands of the test, so that runs can
 * be repeated exactly. The setters change the state kept here, and the wrapped functions give it
 * to the game in place of the real devices. Time stands still until AdvanceTime is called. The
 * picture of each finished frame is kept as well.
 */
#include "tests/scene/Machine.h"

#include "Base/AsyncFileMgr.h"
#include "GameSys/src/InputBindings.h"
#include "GameSys/src/InputDevices.h"
#include "gfx/Gfx.h"
#include "gfx/GfxFont.h"
#include "tests/scene/Wrap.h"
#include "tests/support/ReadImage.h"

#include <atomic>
#include <utility>

namespace
{
std::atomic<std::int64_t> s_microseconds;

unsigned s_seedShift;
std::atomic<unsigned> s_seed = 1;
std::atomic<unsigned> s_seedings;

KeyboardState s_keyboard = { true };
MouseState s_mouse = { true };
POINT s_cursor;
PadState s_pad;
int s_padPort;

std::atomic<bool> s_drawing;
Machine::Frame s_lastFrame;

constexpr std::uint8_t Down = 0x80;
}

void Machine::AdvanceTime(std::int64_t microseconds)
{
    s_microseconds += microseconds;
}

WRAP(std::int64_t, ReadCounter, "_ZN11PerfCounter4ReadEv")
{
    return s_microseconds;
}

WRAP(std::int64_t, GetCounterFrequency, "_ZN11PerfCounter12GetFrequencyEv")
{
    // Has to match the unit of s_microseconds: advancing by 500000 is half a second to the game.
    return 1000000;
}

void Machine::SetSeed(unsigned seed)
{
    s_seedShift = seed;
}

WRAP(void, SeedRandom, "srand", unsigned seed)
{
    // Stored before the count goes up, so a thread that sees the new count finds the new seed. A
    // shift set by SetSeed has no effect until the game seeds again.
    s_seed = seed + s_seedShift;
    ++s_seedings;
}

// The C library keeps one generator for each thread.
WRAP(int, Random, "rand")
{
    static thread_local unsigned t_seedings;
    // A seeding reaches the other threads here: each compares the count with the one it saw last
    // and seeds its own generator before it draws. A count is compared and not the seed, because
    // seeding with the same number must start the sequence again too.
    if (std::exchange(t_seedings, s_seedings) != s_seedings)
        RealSeedRandom(s_seed);
    return RealRandom();
}

void Machine::SetKey(int virtualKey, bool down)
{
    s_keyboard.m_keys[GetScanCode(virtualKey)] = down ? Down : 0;
}

void Machine::SetMouseButton(int button, bool down)
{
    s_mouse.m_mouse.rgbButtons[button] = down ? Down : 0;
}

void Machine::MoveMouse(int x, int y, int wheel)
{
    s_mouse.m_mouse.lX += x;
    s_mouse.m_mouse.lY += y;
    s_mouse.m_mouse.lZ += wheel * WHEEL_DELTA;
}

void Machine::SetCursor(int x, int y)
{
    // The game can read both the cursor and the mouse's movement, so both must agree: from (100,
    // 50) to (130, 40) the mouse moves by 30 and -10.
    MoveMouse(x - s_cursor.x, y - s_cursor.y, 0);
    s_cursor = { x, y };
}

void Machine::ConnectPad(bool connected, int port)
{
    s_padPort = port;
    // Starts from a fresh state, so buttons and sticks held before are let go.
    s_pad = { connected };
}

void Machine::SetPadButtons(std::uint16_t buttons, bool down)
{
    WORD& held = s_pad.m_gamepad.wButtons;
    held = down ? held | buttons : held & ~buttons;
}

void Machine::SetPadStick(bool left, float x, float y)
{
    XINPUT_GAMEPAD& pad = s_pad.m_gamepad;
    (left ? pad.sThumbLX : pad.sThumbRX) = static_cast<SHORT>(x * 32767);
    (left ? pad.sThumbLY : pad.sThumbRY) = static_cast<SHORT>(y * 32767);
}

void Machine::SetPadTrigger(bool left, float value)
{
    (left ? s_pad.m_gamepad.bLeftTrigger : s_pad.m_gamepad.bRightTrigger) = static_cast<BYTE>(value * 255);
}

void Machine::ReleaseAllControls()
{
    s_keyboard = { true };
    s_mouse = { true };
    // Only the controls are reset; the pad stays connected, or not, as it was.
    s_pad.m_gamepad = {};
}

WRAP(KeyboardState, ReadKeyboard, "_ZN12InputDevices12ReadKeyboardEv")
{
    return s_keyboard;
}

WRAP(MouseState, ReadMouse, "_ZN12InputDevices9ReadMouseEv")
{
    const MouseState state = s_mouse;
    // Movement is handed out once: moves of 3 and 4 before a read give 7, and the next read gives
    // 0. Buttons stay as they are until they are set again.
    s_mouse.m_mouse.lX = s_mouse.m_mouse.lY = s_mouse.m_mouse.lZ = 0;
    return state;
}

WRAP(PadState, ReadPad, "_ZN12InputDevices7ReadPadEi", int pad)
{
    return pad == s_padPort ? s_pad : PadState();
}

WRAP(POINT, ReadCursor, "_ZN12InputDevices10ReadCursorEP6HWND__b", HWND, bool)
{
    return s_cursor;
}

// A read is complete when it has been asked for, so no run finds it earlier or later than another.
WRAP(bool, QueueRead, "_ZN12AsyncFileMgr9QueueReadEP16AsyncReadRequestP8OpenFilePvjjj",
     AsyncReadRequest* request, OpenFile* file, void* destination, std::uint32_t count, std::uint32_t offset,
     std::uint32_t priority)
{
    if (!RealQueueRead(request, file, destination, count, offset, priority))
        return false;
    AsyncFileMgr::WaitForRequest(request);
    return true;
}

void Machine::SetDrawing(bool on)
{
    s_drawing = on;
}

const Machine::Frame& Machine::GetLastFrame()
{
    return s_lastFrame;
}

WRAP(bool, CanDraw, "_ZN3Gfx7CanDrawEv")
{
    return s_drawing && RealCanDraw();
}

WRAP(void, EndFrame, "_ZN3Gfx8EndFrameEv")
{
    // Texts still waiting in the font must be in the picture before it is read, and it is read
    // before the real function ends the frame and the back buffer may change.
    GfxFont::Flush();
    s_lastFrame = { static_cast<int>(Gfx::GetBackBufferWidth()), static_cast<int>(Gfx::GetBackBufferHeight()),
                    ReadImage() };
    RealEndFrame();
}

// The loading screen's loop, which draws nothing here, leaves the processor to the load.
WRAP(bool, IsJobDone, "_ZN8GameLoad9IsJobDoneEv")
{
    if (RealIsJobDone())
        return true;
    Sleep(2);
    return false;
}
