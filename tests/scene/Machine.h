#pragma once

#include <cstdint>
#include <vector>

// The machine as a game in a scene sees it. The linker puts it in the place of the real one (see
// CMakeLists.txt here), so the game itself knows nothing of it. Tests use it through Scene.
namespace Machine
{
// The counter behind the game's clocks moves only here.
void AdvanceTime(std::int64_t microseconds);

// What the game's srand is shifted by. Each call of it starts the numbers of all threads anew.
void SetSeed(unsigned seed);

void SetKey(int virtualKey, bool down);
void SetMouseButton(int button, bool down);
void MoveMouse(int x, int y, int wheel); // for the next frame
void SetCursor(int x, int y);
void ConnectPad(bool connected, int port = 0);        // there is one
void SetPadButtons(std::uint16_t buttons, bool down); // XINPUT_GAMEPAD_ bits
void SetPadStick(bool left, float x, float y);        // -1 to 1
void SetPadTrigger(bool left, float value);           // 0 to 1
void ReleaseAllControls();

// Frames are left out unless this is on; of those that are drawn, the last one is kept.
void SetDrawing(bool on);
struct Frame
{
    int m_width;
    int m_height;
    std::vector<std::uint32_t> m_pixels; // 0xRRGGBB, row after row
};
const Frame& GetLastFrame();
}
