/*
 * Owns the Direct3D 9 device and carries it through start, frames, loss and shutdown. CheckDevice
 * is the hub: it notices a lost device, resets it when the system allows, and applies a requested
 * display mode. Around each reset, resources the system does not keep are released and then made
 * again, under a lock that GetLock lends to other code. BeginFrame and EndFrame enclose the
 * drawing, and EndFrame also paces the presents. The rest hands out sizes, queries and the bone
 * palette from the same shared state.
 */
#include "gfx/Gfx.h"

#include "GameSys/EngConfigMgr.h"
#include "GameSys/GameTimer.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxFont.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxVertexDecl.h"
#include "gfx/src/GfxLocal.h"

#include <cstdarg>
#include <cstdio>
#include <d3d9.h>
#include <dxerr9.h>
#include <utility>

std::uint32_t frameCounter;
std::uint32_t frameParity;

namespace
{
constexpr int MaxDeviceAttempts = 3;
constexpr int AttemptsBeforeFallback = 11;
constexpr DWORD ResetPause = 500; // milliseconds; displays take a while to change
constexpr std::int64_t FrameMicroseconds = 33333;
constexpr int MaxBones = 64;

SysMutex* s_lock;
IDirect3D9* s_d3d;
IDirect3DDevice9* s_device;
D3DPRESENT_PARAMETERS s_present;
DeviceState s_state = DeviceState::Lost;
// Set from the first release until a reset succeeds, so that repeated attempts do not release the
// same things twice.
bool s_resourcesReleased;
int s_failedResets;

std::uint32_t s_width = 1280;
std::uint32_t s_height = 720;
float s_aspectRatio = 16.0f / 9.0f;

// -1 means no request. Other values wait here until CheckDevice finds the device usable.
int s_requestedMode = -1;
void (*s_pfnModeChanged)();
// The hooks point to NullFunc until SetRenderTargetHooks replaces them, so callers need no null
// check.
GfxRenderTargetHooks s_targets = { NullFunc, NullFunc, NullFunc, NullFunc, NullFunc, NullFunc };

GfxFrameStats s_stats;
std::int64_t s_lastPresent; // performance counter; 0 before the first

// A fixed pool of device queries, handed out as slot numbers. Which slots are taken is kept apart
// from the query pointers, so a reset can drop the queries and Recreate can fill the same slots:
// the numbers that callers hold stay good, though the pointers from Get do not.
template<int Count>
struct QuerySlots
{
    D3DQUERYTYPE m_type;
    bool m_taken[Count];
    IDirect3DQuery9* m_pQueries[Count];

    std::int32_t Create()
    {
        for (int i = 0; i < Count; ++i)
            if (!m_taken[i] && SUCCEEDED(s_device->CreateQuery(m_type, &m_pQueries[i])))
            {
                m_taken[i] = true;
                return i;
            }
        // Reached when the slots are full or the device refuses the query type. Release and Get
        // both accept this -1.
        return -1;
    }
    void Release(std::int32_t slot)
    {
        if (slot < 0)
            return;
        if (m_pQueries[slot])
            m_pQueries[slot]->Release();
        m_pQueries[slot] = nullptr;
        m_taken[slot] = false;
    }
    IDirect3DQuery9* Get(std::int32_t slot) const { return slot < 0 ? nullptr : m_pQueries[slot]; }

    void ReleaseForReset()
    {
        for (IDirect3DQuery9*& query : m_pQueries)
            if (query)
            {
                query->Release();
                query = nullptr;
            }
    }
    void Recreate()
    {
        for (int i = 0; i < Count; ++i)
            if (m_taken[i])
                s_device->CreateQuery(m_type, &m_pQueries[i]);
    }
};
QuerySlots<1024> s_occlusionQueries = { D3DQUERYTYPE_OCCLUSION, {}, {} };
QuerySlots<512> s_timestampQueries = { D3DQUERYTYPE_TIMESTAMP, {}, {} };
IDirect3DQuery9* s_frameQuery; // issued after each present
bool s_frameQueryIssued;
std::uint64_t s_timestampFrequency;

std::int64_t GetCounter()
{
    LARGE_INTEGER counter;
    QueryPerformanceCounter(&counter);
    return counter.QuadPart;
}

void SetSize(std::uint32_t width, std::uint32_t height)
{
    s_width = width;
    s_height = height;
    // The ratio snaps to one of two values, split at 1.5: 1280 by 800 is 1.6 and counts as 16:9,
    // while 1280 by 1024 is 1.25 and counts as 4:3.
    s_aspectRatio = static_cast<float>(width) / height > 1.5f ? 16.0f / 9.0f : 4.0f / 3.0f;
}

// Changes the present parameters and the stored size together, but not the device: the mode takes
// effect at the next create or reset.
void UseMode(const GfxDisplayMode& mode)
{
    s_present.BackBufferWidth = mode.m_width;
    s_present.BackBufferHeight = mode.m_height;
    s_present.BackBufferFormat = static_cast<D3DFORMAT>(mode.m_format);
    s_present.FullScreen_RefreshRateInHz = mode.m_refreshRate;
    SetSize(mode.m_width, mode.m_height);
}

void FillPresentParameters()
{
    s_present = {};
    s_present.BackBufferWidth = s_width;
    s_present.BackBufferHeight = s_height;
    s_present.BackBufferFormat = D3DFMT_X8R8G8B8;
    s_present.MultiSampleType = D3DMULTISAMPLE_NONE;
    s_present.SwapEffect = D3DSWAPEFFECT_DISCARD;
    s_present.hDeviceWindow = Gfx::GetWindow();
    s_present.Windowed = FALSE;
    s_present.EnableAutoDepthStencil = TRUE;
    s_present.AutoDepthStencilFormat = D3DFMT_D24S8;
    s_present.PresentationInterval = D3DPRESENT_INTERVAL_ONE;
}

void CreateDevice()
{
    FillPresentParameters();
    for (int attempt = 1;; ++attempt)
    {
        // The argument is false for the first attempt and true for later ones, so a refused mode
        // can give way to another. Without any mode, the parameters filled in above stand.
        if (const GfxDisplayMode* mode = Gfx::SelectDisplayMode(attempt > 1))
            UseMode(*mode);
        const HRESULT result = s_d3d->CreateDevice(
            D3DADAPTER_DEFAULT, D3DDEVTYPE_HAL, Gfx::GetWindow(),
            D3DCREATE_HARDWARE_VERTEXPROCESSING | D3DCREATE_MULTITHREADED, &s_present, &s_device);
        if (SUCCEEDED(result))
            return;
        if (attempt == MaxDeviceAttempts)
            FATAL("Error creating D3d device: %s\n", Gfx::GetErrorText(result));
    }
}

void CreateFrameQuery()
{
    s_device->CreateQuery(D3DQUERYTYPE_EVENT, &s_frameQuery);
    s_frameQueryIssued = false;
}

void ReleaseFrameQuery()
{
    if (s_frameQuery)
        s_frameQuery->Release();
    s_frameQuery = nullptr;
    s_frameQueryIssued = false;
}

std::uint64_t ReadTimestampFrequency()
{
    constexpr int MaxPolls = 1000;
    IDirect3DQuery9* query = nullptr;
    // Passing no pointer creates nothing and only asks whether the device supports timestamps.
    if (FAILED(s_device->CreateQuery(D3DQUERYTYPE_TIMESTAMP, nullptr)) ||
        FAILED(s_device->CreateQuery(D3DQUERYTYPE_TIMESTAMPFREQ, &query)))
        return 0;
    query->Issue(D3DISSUE_END);
    std::uint64_t frequency = 0;
    // Polls a limited number of times, so a driver that never answers cannot hang the start. The
    // frequency then stays 0, as it does without support.
    for (int i = 0;
         i <= MaxPolls && query->GetData(&frequency, sizeof frequency, D3DGETDATA_FLUSH) == S_FALSE; ++i)
        ;
    query->Release();
    return frequency;
}

// Everything in video memory that the system does not keep over a reset.
void ReleaseDeviceResources()
{
    // At every attempt: loading threads have gone on making buffers.
    GfxVB::ReleaseAllDynamic();
    // What follows runs once for each loss, however many resets fail, until RestoreDeviceResources
    // clears the flag. Reset fails while resources in the default pool are still alive.
    if (std::exchange(s_resourcesReleased, true))
        return;
    s_targets.m_pfnReleaseAll();
    s_device->EvictManagedResources();
    ReleaseFrameQuery();
    s_occlusionQueries.ReleaseForReset();
    s_timestampQueries.ReleaseForReset();
}

void RestoreDeviceResources()
{
    s_resourcesReleased = false;
    s_targets.m_pfnCreateAll();
    GfxVB::RecreateAllDynamic();
    s_timestampQueries.Recreate();
    s_occlusionQueries.Recreate();
    CreateFrameQuery();
}

// After many failures the display itself may have changed: looks at it anew and takes its largest mode.
void StartOverWithLargestMode()
{
    // The existing device keeps its own reference to the old Direct3D object, so it survives this.
    // The new object serves to list the modes.
    s_d3d->Release();
    s_d3d = Direct3DCreate9(D3D_SDK_VERSION);
    Gfx::EnumerateDisplayModes(s_d3d);
    if (Gfx::GetDisplayModeCount() > 0)
        UseMode(Gfx::GetDisplayMode(0));
}

void TryReset()
{
    // Sleeps before taking the lock, so that other threads are not held up during the pause.
    Sleep(ResetPause);
    SysLock lock(s_lock);
    ReleaseDeviceResources();
    const HRESULT result = s_device->Reset(&s_present);
    // The device was lost again in the meantime, so this does not count as a failure. CheckDevice
    // waits until it can be reset.
    if (result == D3DERR_DEVICELOST)
        s_state = DeviceState::Lost;
    else if (FAILED(result))
    {
        // True at the 11th failure, the 22nd and so on. The mode chosen is only stored here, and
        // the next attempt uses it.
        if (++s_failedResets % AttemptsBeforeFallback == 0)
            StartOverWithLargestMode();
    }
    else
    {
        s_failedResets = 0;
        s_state = DeviceState::Usable;
        RestoreDeviceResources();
        // A reset puts the device's render states back to Direct3D's own defaults, so ours have to
        // be set again.
        Gfx::ResetDefaultRenderStates();
    }
}

const GfxDisplayMode* GetRequestedMode()
{
    // The index wraps around the list: request 7 with 5 modes gives mode 2.
    return s_requestedMode >= 0 && Gfx::GetDisplayModeCount() > 0
               ? &Gfx::GetDisplayMode(s_requestedMode % Gfx::GetDisplayModeCount())
               : nullptr;
}

void ApplyModeChange()
{
    const GfxDisplayMode* const mode = GetRequestedMode();
    // Cleared only after the mode has been looked up, and before the reset, so a mode that fails
    // is not tried again at every check.
    s_requestedMode = -1;
    if (!mode)
        return;
    const D3DPRESENT_PARAMETERS previous = s_present;
    Sleep(ResetPause);
    SysLock lock(s_lock);
    ReleaseDeviceResources();
    UseMode(*mode);
    if (FAILED(s_device->Reset(&s_present)))
    {
        // The device check brings the device back as it was.
        s_present = previous;
        SetSize(previous.BackBufferWidth, previous.BackBufferHeight);
        // The resources stay released until TryReset succeeds with the old parameters.
        s_state = DeviceState::NeedsReset;
        return;
    }
    MoveWindow(Gfx::GetWindow(), 0, 0, s_width, s_height, TRUE);
    RestoreDeviceResources();
    // Runs with the lock still held, and after the resources are back, so the callback may rely on
    // the new size.
    if (s_pfnModeChanged)
        s_pfnModeChanged();
}

void WaitForFrameTime()
{
    LARGE_INTEGER frequency;
    QueryPerformanceFrequency(&frequency);
    while (s_lastPresent != 0)
    {
        // Multiplies before dividing to keep the fraction: 200000 ticks at 10 MHz are 20000
        // microseconds. That leaves 13333, so the loop only yields; with 23333 left it would
        // sleep.
        const std::int64_t microseconds = (GetCounter() - s_lastPresent) * 1000000 / frequency.QuadPart;
        if (microseconds >= FrameMicroseconds)
            break;
        // Sleeping may take as long as a tick of the system's clock.
        Sleep(FrameMicroseconds - microseconds > 16000 ? 1 : 0);
    }
}
}

// The order matters: the configured size goes into the present parameters, the modes are listed
// before one is selected, and shaders, render targets, buffers and queries need the finished
// device.
void Gfx::Init()
{
    s_lock = SysMgr::CreateMutex();
    s_pfnModeChanged = nullptr;
    int width;
    int height;
    if (EngConfigMgr::GetResolution(&width, &height) && width > 0 && height > 0)
        SetSize(width, height);
    InitTechniques();

    s_d3d = Direct3DCreate9(D3D_SDK_VERSION);
    if (!s_d3d)
        FATAL("Error creating D3d device: %s\n", "no Direct3D 9");
    EnumerateDisplayModes(s_d3d);
    CreateDevice();
    s_state = DeviceState::Usable;
    s_resourcesReleased = false;
    MoveWindow(GetWindow(), 0, 0, s_width, s_height, TRUE);
    frameCounter = frameParity = 0;

    InitParams();
    InitContext();
    CreateBuiltInShaders();
    SetTechnique(GetTechniqueId("Main"));
    s_targets.m_pfnCreateAll();
    GfxVB::InitDynamicList(HEAP_MAIN, 4096, "GfxVB:DynamicBuffList", 4096);
    ResetContext();
    CreateVertexDeclarations();
    GfxFont::Init();
    CreateFrameQuery();
    s_timestampFrequency = ReadTimestampFrequency();
    s_requestedMode = -1;
}

// Whatever was made from the device goes before the device itself, and the lock goes last. Leaving
// the state at Lost makes CanDraw false from here on.
void Gfx::Shutdown()
{
    ReleaseDeviceResources();
    ReleaseVertexDeclarations();
    GfxFont::Term();
    GfxVB::ResetDynamicList();
    DestroyBuiltInShaders();
    TermTechniques();
    TermParams();
    s_device->Release();
    s_device = nullptr;
    s_d3d->Release();
    s_d3d = nullptr;
    s_state = DeviceState::Lost;
    SysMgr::CloseMutex(std::exchange(s_lock, nullptr));
}

void Gfx::CheckDevice()
{
    if (HasQuit())
    {
        // There is no window left to draw in.
        s_state = DeviceState::Lost;
        return;
    }
    // D3DERR_DEVICELOST means that a reset is not possible yet, so the check ends early and tries
    // again at the next call. Once the device reports that it can be reset, TryReset runs, and on
    // success the same call goes on to a waiting mode change.
    const HRESULT result = s_device->TestCooperativeLevel();
    if (result == D3DERR_DEVICELOST || (result != D3D_OK && s_state == DeviceState::Usable))
        s_state = DeviceState::Lost;
    if (result == D3DERR_DEVICELOST)
        return;
    // Also reached when the device reports no error but a mode change has failed and left
    // NeedsReset.
    if (s_state != DeviceState::Usable)
    {
        s_state = DeviceState::NeedsReset;
        TryReset();
    }
    if (s_state != DeviceState::Usable)
        return;
    if (s_requestedMode != -1)
        ApplyModeChange();
    // A suspended clock resumes only once the device is usable again, so real time does not run on
    // while nothing can be drawn.
    if (g_realTimeClock.m_suspended)
        g_realTimeClock.Resume();
}

DeviceState Gfx::GetDeviceState()
{
    return s_state;
}

bool Gfx::CanDraw()
{
    return s_state == DeviceState::Usable;
}

void Gfx::BeginFrame(bool clear)
{
    ForgetShaderSelection();
    s_stats = {};
    s_device->BeginScene();
    ResetContext();
    CommitState(-1, true);
    BeginTarget(-1);
    if (clear)
        Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER | D3DCLEAR_STENCIL);
    ApplyQueuedParams();
}

void Gfx::EndFrame()
{
    // Text still waiting has to be drawn before the target and the scene are closed.
    GfxFont::Flush();
    EndTarget(-1);
    s_device->EndScene();
    // The graphics processor may be one frame behind, not more.
    while (!IsFrameFinished())
        Sleep(0);
    WaitForFrameTime();
    s_device->Present(nullptr, nullptr, nullptr, nullptr);
    s_lastPresent = GetCounter();
    // The next EndFrame waits for this event, which the graphics processor reaches when it has
    // worked through the frame just presented.
    if (s_frameQuery)
        s_frameQueryIssued = SUCCEEDED(s_frameQuery->Issue(D3DISSUE_END));
}

bool Gfx::IsFrameFinished()
{
    DWORD data;
    // Only S_FALSE means not yet. An error counts as finished, so a device lost in the middle of a
    // frame does not keep EndFrame waiting forever.
    if (s_frameQueryIssued && s_frameQuery->GetData(&data, sizeof data, D3DGETDATA_FLUSH) == S_FALSE)
        return false;
    s_frameQueryIssued = false;
    return true;
}

GfxFrameStats& Gfx::GetFrameStats()
{
    return s_stats;
}

IDirect3DDevice9* Gfx::GetDevice()
{
    return s_device;
}

const char* Gfx::GetErrorText(long result)
{
    return DXGetErrorString9A(result);
}

void Gfx::SetRenderTargetHooks(const GfxRenderTargetHooks& hooks)
{
    s_targets = hooks;
}

const GfxRenderTargetHooks& Gfx::GetRenderTargetHooks()
{
    return s_targets;
}

// Answers for the requested mode even before it is applied, unlike GetBackBufferWidth, which gives
// the size in use.
std::uint32_t Gfx::GetScreenWidth()
{
    const GfxDisplayMode* const mode = GetRequestedMode();
    return mode ? mode->m_width : s_width;
}

bool Gfx::IsWideScreen()
{
    const GfxDisplayMode* const mode = GetRequestedMode();
    // The stored ratio is either 16:9 or 4:3, about 1.78 or 1.33, so 1.35 tells them apart. A
    // requested mode is judged by its real size, with the same limit as in SetSize.
    return mode ? static_cast<float>(mode->m_width) / mode->m_height > 1.5f : s_aspectRatio > 1.35f;
}

std::uint32_t Gfx::GetBackBufferWidth()
{
    return s_width;
}

std::uint32_t Gfx::GetBackBufferHeight()
{
    return s_height;
}

float Gfx::GetAspectRatio()
{
    return s_aspectRatio;
}

bool Gfx::GetFrameBufferRect(GfxRect* rect, bool* valid, std::int32_t target)
{
    return s_targets.m_pfnGetRect(target, 1, rect, valid);
}

void Gfx::RequestDisplayMode(int index)
{
    s_requestedMode = index;
}

void Gfx::SetModeChangeCallback(void (*callback)())
{
    s_pfnModeChanged = callback;
}

void Gfx::SetBonePalette(std::uint32_t count, const Matrix44* const* matrices, const std::uint16_t* remap)
{
    // More bones would write past the end of the palette array below.
    if (count > MaxBones)
        FATAL("GFX:%u bones in one draw, of %d", count, MaxBones);
    // Three registers a bone: the columns but the last.
    float palette[MaxBones][3][4];
    for (std::uint32_t i = 0; i < count; ++i)
    {
        // With a remap table, entry i of the palette takes matrix remap[i]; without one, the order
        // is that of the matrices.
        const Matrix44* const bone = matrices[remap ? remap[i] : i];
        const Matrix44& matrix = bone ? *bone : MatrixIdentity; // a pose that was never built
        // Stores each column as one register, so the translation in the matrix's last row ends up
        // in the fourth float of each.
        for (int column = 0; column < 3; ++column)
            for (int row = 0; row < 4; ++row)
                palette[i][column][row] = matrix.m[row][column];
    }
    // Counted in floats, 12 a bone: 10 bones send 120 floats, or 30 registers.
    SetParam(GetCommonParams().m_palette, palette, count * 12);
}

std::int32_t Gfx::CreateOcclusionQuery()
{
    return s_occlusionQueries.Create();
}

std::int32_t Gfx::CreateTimestampQuery()
{
    return s_timestampQueries.Create();
}

void Gfx::ReleaseOcclusionQuery(std::int32_t slot)
{
    s_occlusionQueries.Release(slot);
}

void Gfx::ReleaseTimestampQuery(std::int32_t slot)
{
    s_timestampQueries.Release(slot);
}

IDirect3DQuery9* Gfx::GetOcclusionQuery(std::int32_t slot)
{
    return s_occlusionQueries.Get(slot);
}

IDirect3DQuery9* Gfx::GetTimestampQuery(std::int32_t slot)
{
    return s_timestampQueries.Get(slot);
}

// 0 if the device has no timestamps or gave no answer in time, so check it before dividing.
std::uint64_t Gfx::GetTimestampFrequency()
{
    return s_timestampFrequency;
}

// Opens a named range for graphics debuggers, which a matching D3DPERF_EndEvent has to close. Text
// beyond 255 characters is cut off.
void Gfx::BeginPerfEvent(const char* format, ...)
{
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    wchar_t name[256];
    swprintf(name, std::size(name), L"%hs", text);
    D3DPERF_BeginEvent(0xFFFF0000, name);
}

SysMutex* Gfx::GetLock()
{
    return s_lock;
}
