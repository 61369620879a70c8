#pragma once

#include "Base/Log.h"
#include "Base/Math.h"
#include "Base/SysMgr.h"
#include "Base/Windows.h"

#include <cstdint>

// The device layer: the game's window and its Direct3D 9 device.
//
// Window, messages, device check and mode changes belong to the main thread. BeginFrame, EndFrame and all
// drawing belong to the render thread while there is one; the device check must then run while that thread
// is idle, because it may make the device anew.

struct GfxTexture;
struct IDirect3DDevice9;
struct IDirect3DQuery9;

// Selects the per-frame slots of everything that one thread writes and another draws: the writer uses the
// current slot, the drawing side the previous one. Both are advanced once a frame, together.
extern std::uint32_t frameCounter;
extern std::uint32_t frameParity; // 0 or 1

struct GfxRect
{
    float x;
    float y;
    float width;
    float height;
};

struct GfxDisplayMode
{
    std::uint32_t m_width;
    std::uint32_t m_height;
    std::uint32_t m_refreshRate;
    std::uint32_t m_format; // D3DFORMAT
};

enum class DeviceState : std::uint32_t
{
    Usable,
    Lost,
    NeedsReset,
};

// The render-target manager's side of the device layer, which itself never touches a target's surfaces.
struct GfxRenderTargetHooks
{
    void (*m_pfnCreateAll)();  // at start-up and after a device reset
    void (*m_pfnReleaseAll)(); // before a device reset and at shutdown
    void (*m_pfnBegin)(std::int32_t target);
    void (*m_pfnEnd)(std::int32_t target);
    GfxTexture* (*m_pfnGetRecord)(std::int32_t target);
    bool (*m_pfnGetRect)(std::int32_t target, std::uint32_t request, GfxRect* rect, bool* valid);
};

// What was drawn since BeginFrame.
struct GfxFrameStats
{
    std::uint32_t m_drawCalls;
    std::uint32_t m_primitives;
    std::uint32_t m_vertices;
    std::uint32_t m_shaderSelections;
    std::uint32_t m_repeatedSelections; // of the shaders that were current already
    std::uint32_t m_commits;
};

namespace Gfx
{
// False when the game runs already: its window is then in front. Fatal when no window can be made.
bool InitWindow(HINSTANCE instance, const char* commandLine, int showCommand);
HWND GetWindow();
bool HasQuit(); // from the message pump that found the window closed

// The device and everything that lives as long as it does. Fatal when there is no device to be had.
void Init();
void Shutdown();

// Called once, when the window is closed, before the program is asked to quit.
void SetWindowDestroyCallback(void (*callback)());

void PumpMessages();

// Once a frame: brings a lost device back, one attempt each time, and carries out a requested mode change.
// While the device is not usable nothing may be drawn.
void CheckDevice();
DeviceState GetDeviceState();
bool CanDraw(); // asked before each frame: one that cannot be drawn is left out

// With `clear`, the back buffer starts with the context's clear values.
void BeginFrame(bool clear);
// Shows the frame; at most 30 a second, so it may wait.
void EndFrame();
// False while the graphics processor still works on the last frame shown.
bool IsFrameFinished();
GfxFrameStats& GetFrameStats();

IDirect3DDevice9* GetDevice();
const char* GetErrorText(long result); // of a Direct3D call

// Must be set before Init.
void SetRenderTargetHooks(const GfxRenderTargetHooks& hooks);
const GfxRenderTargetHooks& GetRenderTargetHooks();

// Sizes. While a mode change is pending, the first two tell of the new mode.
std::uint32_t GetScreenWidth();
bool IsWideScreen();
std::uint32_t GetBackBufferWidth();
std::uint32_t GetBackBufferHeight();
float GetAspectRatio(); // 16:9 or 4:3
// The rectangle of a render target, -1 being the back buffer; false when it has none.
bool GetFrameBufferRect(GfxRect* rect, bool* valid, std::int32_t target = -1);

// The display modes, the largest first.
int GetDisplayModeCount();
const GfxDisplayMode& GetDisplayMode(int index);
void RequestDisplayMode(int index); // taken modulo their count, at the next device check
void SetModeChangeCallback(void (*callback)());

// The matrices that skinned vertices are moved by: entry i is matrices[remap[i]], or matrices[i] without a
// remap. At most 64.
void SetBonePalette(std::uint32_t count, const Matrix44* const* matrices, const std::uint16_t* remap);

// Queries live in slots, which stay taken over a device reset. -1 when none can be made; the query itself is
// null while the device is lost.
std::int32_t CreateOcclusionQuery();
std::int32_t CreateTimestampQuery();
void ReleaseOcclusionQuery(std::int32_t slot);
void ReleaseTimestampQuery(std::int32_t slot);
IDirect3DQuery9* GetOcclusionQuery(std::int32_t slot);
IDirect3DQuery9* GetTimestampQuery(std::int32_t slot);
std::uint64_t GetTimestampFrequency(); // 0 when there are no timestamps

// Marks a pass for graphics debuggers, until D3DPERF_EndEvent.
void BeginPerfEvent(const char* format, ...) PRINTF_LIKE(1);

// A colour byte as a float from 0 to 1.
constexpr float ByteToUnit(std::uint8_t value)
{
    return value / 255.0f;
}

// Guards what loading threads change while frames are drawn: the parameter registry, the technique names,
// queued parameters and the list of dynamic buffers. Its holder may lock it again.
SysMutex* GetLock();
}
