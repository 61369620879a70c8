/*
 * Reads keyboard and mouse through DirectInput and pads through XInput. Both DirectInput devices
 * share one root object, made by the first open and released when neither device is left. A read
 * takes the present state, then adds short presses from the event buffer. Pads and the cursor need
 * no opening.
 */
#include "GameSys/src/InputDevices.h"

#include <cstring>
#include <span>
#include <utility>

namespace
{
constexpr DWORD MaxEvents = 1024; // between two frames; each step of the mouse is one
constexpr std::uint8_t Down = 0x80;

IDirectInput8A* s_directInput;
IDirectInputDevice8A* s_keyboard;
IDirectInputDevice8A* s_mouse;

// Format and buffer size must be set before Acquire, as DirectInput refuses to change them on an
// acquired device. Without the buffer, AddTaps would get no events.
IDirectInputDevice8A* CreateDevice(HWND window, const GUID& guid, const DIDATAFORMAT& format)
{
    if (!s_directInput &&
        FAILED(DirectInput8Create(GetModuleHandleA(nullptr), DIRECTINPUT_VERSION, IID_IDirectInput8A,
                                  reinterpret_cast<void**>(&s_directInput), nullptr)))
        return nullptr;
    IDirectInputDevice8A* device = nullptr;
    if (FAILED(s_directInput->CreateDevice(guid, &device, nullptr)))
        return nullptr;
    device->SetDataFormat(&format);
    const DIPROPDWORD events = { { sizeof events, sizeof events.diph, 0, DIPH_DEVICE }, MaxEvents };
    device->SetProperty(DIPROP_BUFFERSIZE, &events.diph);
    // Decided once, so a later switch to or from full screen needs the device closed and opened
    // again.
    const DWORD level = InputDevices::IsFullScreen(window) ? DISCL_EXCLUSIVE : DISCL_NONEXCLUSIVE;
    if (SUCCEEDED(device->SetCooperativeLevel(window, level | DISCL_FOREGROUND)))
        device->Acquire();
    return device;
}

void ReleaseDevice(IDirectInputDevice8A*& device)
{
    // Clears the caller's static pointer first, so that the test below sees this device as gone.
    if (IDirectInputDevice8A* released = std::exchange(device, nullptr))
    {
        released->Unacquire();
        released->Release();
    }
    if (s_directInput && !s_keyboard && !s_mouse)
        std::exchange(s_directInput, nullptr)->Release();
}

// A key or button that went down since the last frame counts as down, even when it is up again. They are the
// bytes of the state from `firstButton` on.
void AddTaps(IDirectInputDevice8A* device, void* state, DWORD size, DWORD firstButton)
{
    DIDEVICEOBJECTDATA events[32];
    DWORD count;
    // A full batch may mean that more is waiting: 70 events come as 32, 32 and 6. Reading also
    // removes them, so a tap counts in one read only.
    do
    {
        count = std::size(events);
        if (FAILED(device->GetDeviceData(sizeof *events, events, &count, 0)))
            return;
        // Offsets match bytes of the state. Mouse axes lie below `firstButton`, because or-ing
        // movement into them would spoil their values; a release has bit 7 clear and adds nothing.
        for (const DIDEVICEOBJECTDATA& event : std::span(events, count))
            if (event.dwOfs >= firstButton && event.dwOfs < size)
                static_cast<std::uint8_t*>(state)[event.dwOfs] |= event.dwData & Down;
    } while (count == std::size(events));
}

// A device is lost whenever the window loses the focus, so a failed read is tried once more.
bool ReadDevice(IDirectInputDevice8A* device, void* state, DWORD size)
{
    if (!device)
        return false;
    if (SUCCEEDED(device->GetDeviceState(size, state)))
        return true;
    device->Acquire();
    if (SUCCEEDED(device->GetDeviceState(size, state)))
        return true;
    memset(state, 0, size);
    return false;
}
}

void InputDevices::OpenKeyboard(HWND window)
{
    s_keyboard = CreateDevice(window, GUID_SysKeyboard, c_dfDIKeyboard);
}

void InputDevices::OpenMouse(HWND window)
{
    s_mouse = CreateDevice(window, GUID_SysMouse, c_dfDIMouse2);
}

void InputDevices::CloseKeyboard()
{
    ReleaseDevice(s_keyboard);
}

void InputDevices::CloseMouse()
{
    ReleaseDevice(s_mouse);
}

KeyboardState InputDevices::ReadKeyboard()
{
    KeyboardState state = {};
    state.m_valid = ReadDevice(s_keyboard, state.m_keys, sizeof state.m_keys);
    if (state.m_valid)
        AddTaps(s_keyboard, state.m_keys, sizeof state.m_keys, 0);
    return state;
}

MouseState InputDevices::ReadMouse()
{
    MouseState state = {};
    state.m_valid = ReadDevice(s_mouse, &state.m_mouse, sizeof state.m_mouse);
    if (state.m_valid)
        AddTaps(s_mouse, &state.m_mouse, sizeof state.m_mouse, DIMOFS_BUTTON0);
    return state;
}

PadState InputDevices::ReadPad(int pad)
{
    XINPUT_STATE state = {};
    // XInput knows pads 0 to 3; on failure the state stays zeroed.
    const bool connected = XInputGetState(pad, &state) == ERROR_SUCCESS;
    return { connected, state.Gamepad };
}

POINT InputDevices::ReadCursor(HWND window, bool lock)
{
    POINT cursor = {};
    GetCursorPos(&cursor);
    ScreenToClient(window, &cursor);
    RECT client = {};
    GetClientRect(window, &client);
    // GetFocus sees only windows of the calling thread, so this belongs on the window's thread.
    const bool hasFocus = GetFocus() && !IsIconic(window);
    if (lock && IsFullScreen(window) && hasFocus && PtInRect(&client, cursor))
    {
        POINT centre = { client.right / 2, client.bottom / 2 };
        ClientToScreen(window, &centre);
        SetCursorPos(centre.x, centre.y);
    }
    // Still the position from before the cursor was centred.
    return cursor;
}

bool InputDevices::IsFullScreen(HWND window)
{
    // WS_CAPTION is two bits, so a window with just a border is not full screen either.
    return !(GetWindowLongA(window, GWL_STYLE) & WS_CAPTION);
}
