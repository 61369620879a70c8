/*
 * Runs the game frame by frame on the test's thread. Step, Run, RunUntil and the pictures all come
 * down to RunFrame, which moves the clock, applies the pretence, runs the main loop once and waits
 * for the drawing and effects to finish. Start sets up the process once and the application after
 * each End; Enter goes from the main menu into a location, and Leave goes back. What the game logs
 * is collected under a lock, and its fatal errors become exceptions only outside a frame and on
 * the main thread.
 */
#include "tests/scene/Scene.h"

#include "Base/Log.h"
#include "Game/AppStateStack.h"
#include "Game/AppStates.h"
#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "Game/RunApplication.h"
#include "Game/StartUp.h"
#include "GameUtils/StaticTables.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "Vfx/VfxMgr.h"
#include "gfx/Gfx.h"
#include "tests/scene/DebugView.h"
#include "tests/scene/Ears.h"
#include "tests/scene/Machine.h"
#include "tests/scene/Pretend.h"
#include "tests/support/FatalError.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <d3dx9.h>
#include <filesystem>
#include <mutex>
#include <utility>

namespace
{
constexpr char DataFolder[] = "data/bin/Game/WINPC/";
constexpr int PictureFrames = 4; // effects and models take two to reach the screen

// True from Start to End. The setup that is done once in a process goes by s_mainThread instead,
// which End leaves alone.
bool s_started;
bool s_inFrame; // stays set when a frame is left by an exception
DWORD s_mainThread;
int s_frameMilliseconds = 20;

std::mutex s_logMutex;
std::string s_log;

std::string Format(const char* format, va_list arguments)
{
    // Longer texts are cut off after 1023 characters.
    char text[1024];
    vsnprintf(text, sizeof text, format, arguments);
    return text;
}

void KeepLog(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Format(format, arguments);
    va_end(arguments);
    // Not printf: a percent sign in the finished text would be taken for a format.
    fputs(text.c_str(), stdout);
    const std::lock_guard lock(s_logMutex);
    s_log += text;
}

// _Exit runs no destructors and no exit handlers, so the output is flushed by hand first.
[[noreturn]] void GiveUp(const std::string& reason)
{
    printf("The scene cannot go on: %s\n", reason.c_str());
    fflush(stdout);
    _Exit(1);
}

// A test can look at an error of what it calls itself. A frame or a load that breaks off leaves no game.
[[noreturn]] void OnFatal(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const std::string text = Format(format, arguments);
    va_end(arguments);
    // On another thread nobody would catch the exception. After an exception has left a frame,
    // s_inFrame is still set, so the next fatal error ends the process as well.
    if (s_inFrame || GetCurrentThreadId() != s_mainThread)
        GiveUp(text + " (" + g_fatalLocation.m_file + ":" + std::to_string(g_fatalLocation.m_line) + ")");
    throw FatalError(text);
}

std::filesystem::path GetFolder(const char* variable)
{
    const char* path = getenv(variable);
    if (!path)
        GiveUp("start this program through tools/scene.sh");
    return path;
}

void RunFrame(int milliseconds)
{
    if (IsExitRequested())
        throw std::runtime_error("the game has ended");
    // The frame still runs, so that the load can go on and be finished, but neither the clock nor
    // the ears get any time from it.
    if (GameLoad::IsJobRunning())
        milliseconds = 0;
    // The clock counts microseconds: a frame of 20 ms adds 20000.
    Machine::AdvanceTime(milliseconds * 1000);
    // Must come before the main loop, so that this frame already has the test's listener.
    ApplyPretence();
    s_inFrame = true;
    RunMainLoopFrame();
    s_inFrame = false;

    // Between frames no thread works, so any record may be looked at.
    RenderMgr::WaitUntilDrawn();
    VfxMgr::WaitUntilIdle();
    VfxMgr::SignalIdle();
    Ears::Listen(milliseconds);
}

void Await(const std::function<bool()>& condition, const char* what)
{
    // 30 seconds of game time. Frames during a load do not count towards it.
    if (!Scene::RunUntil(condition, 30))
        throw std::runtime_error(std::string(what) + " is not reached");
}

void SavePicture(const ScreenPicture& picture, const std::filesystem::path& path)
{
    IDirect3DSurface9* surface;
    Gfx::GetDevice()->CreateOffscreenPlainSurface(picture.m_width, picture.m_height, D3DFMT_A8R8G8B8,
                                                  D3DPOOL_SYSTEMMEM, &surface, nullptr);
    const RECT whole = { 0, 0, picture.m_width, picture.m_height };
    // The pixels are 0xRRGGBB with nothing in the top byte. Named as X8R8G8B8, that byte is not
    // read as alpha, which would make the picture transparent.
    D3DXLoadSurfaceFromMemory(surface, nullptr, nullptr, picture.m_pixels.data(), D3DFMT_X8R8G8B8,
                              picture.m_width * 4, nullptr, &whole, D3DX_FILTER_NONE, 0);
    D3DXSaveSurfaceToFileW(path.c_str(), D3DXIFF_PNG, surface, nullptr, nullptr);
    surface->Release();
}
}

std::uint32_t ScreenPicture::At(float x, float y) const
{
    // Clamped because 1 lies just past the edge: with a width of 640, 0.5 gives column 320, and 1
    // gives 640, which becomes 639.
    const int column = std::clamp(static_cast<int>(x * m_width), 0, m_width - 1);
    const int row = std::clamp(static_cast<int>(y * m_height), 0, m_height - 1);
    return m_pixels[row * m_width + column];
}

float ScreenPicture::GetShare(const std::function<bool(int red, int green, int blue)>& condition) const
{
    // Red is not masked, which relies on the top byte being 0. 0xFF8040 is passed on as 255, 128,
    // 64.
    const auto meets = [&](std::uint32_t pixel)
    { return condition(pixel >> 16, pixel >> 8 & 255, pixel & 255); };
    return static_cast<float>(std::count_if(m_pixels.begin(), m_pixels.end(), meets)) / m_pixels.size();
}

float ScreenPicture::GetDifference(const ScreenPicture& other, int tolerance) const
{
    if (m_pixels.size() != other.m_pixels.size())
        return 1;
    int different = 0;
    for (std::size_t i = 0; i < m_pixels.size(); ++i)
    {
        // Converted to int before the subtraction, as unsigned values would wrap around. Values of
        // 16 and 24 are still the same at a tolerance of 8; 16 and 25 are not.
        const auto differs = [&](int shift) {
            return std::abs(int(m_pixels[i] >> shift & 255) - int(other.m_pixels[i] >> shift & 255)) >
                   tolerance;
        };
        // A pixel counts once, however many of its channels differ.
        different += differs(0) || differs(8) || differs(16);
    }
    return static_cast<float>(different) / m_pixels.size();
}

void Scene::Start()
{
    // Set before the work is done, so that End still ends an application that has not reached the
    // main menu.
    if (std::exchange(s_started, true))
        return;
    if (!s_mainThread)
    {
        // Comes before the hooks, as OnFatal compares threads with it. The hooks in turn come
        // before the rest, so that its messages and errors are caught.
        s_mainThread = GetCurrentThreadId();
        LogHook = KeepLog;
        FatalHook = OnFatal;
        RestoreSampleData();
        InitStaticTables();
        RegisterEntityTypes();
        Gfx::InitWindow(GetModuleHandleA(nullptr), "", SW_SHOW);
    }
    StartApplication();
    Await(IsInMainMenu, "the main menu");
}

void Scene::End()
{
    if (std::exchange(s_started, false))
        EndApplication();
}

void Scene::Restart()
{
    End();
    Start();
}

void Scene::Enter(Location& location)
{
    // The files have to be in place before the game loads them.
    Provide(location, 0);
    Enter();
}

void Scene::Enter()
{
    Start();
    Leave();
    DebugView::ForgetNames();
    // What "New game" comes to.
    g_frontEndFlow.m_startGame = true;
    FrontEnd::LeaveForGame();
    // A game that is over at once has no mission to wait for, so its end will do as well.
    Await([] { return *LevelMgr::GetMissionName() || Game::IsFinished(); }, "the location");
    Step();
}

void Scene::Provide(Location& location, int storyIndex)
{
    // The first start restores the sample data, which would undo a location that was saved before
    // it.
    Start();
    location.Save(DataFolder, storyIndex);
}

void Scene::RestoreSampleData()
{
    namespace fs = std::filesystem;
    const fs::path sample = GetFolder("SCENE_SAMPLE");
    // Only what a test has changed: the game keeps some files open.
    for (const fs::directory_entry& entry : fs::recursive_directory_iterator(sample))
    {
        // Relative to the current folder, in which the game's data is thus laid out just as in the
        // sample. CopyFileW keeps the time of the last write, so an untouched copy has the same
        // time as its sample and is skipped.
        const fs::path copy = entry.path().lexically_relative(sample);
        if (entry.is_directory())
            fs::create_directories(copy);
        else if (!fs::exists(copy) || fs::last_write_time(copy) != entry.last_write_time())
            CopyFileW(entry.path().c_str(), copy.c_str(), FALSE);
    }
    // Files that a test has added directly in the data folder and that the sample does not have.
    for (const fs::directory_entry& entry : fs::directory_iterator(DataFolder))
        if (!fs::exists(sample / entry.path()))
            DeleteFileW(entry.path().c_str());
}

void Scene::Leave()
{
    // Done even when there is nothing to leave, so that no key stays down for the next game.
    Machine::ReleaseAllControls();
    if (!s_started || IsInMainMenu())
        return;
    Game::ReturnToFrontEnd(); // as the pause menu's "Quit"
    Await(IsInMainMenu, "the main menu");
}

bool Scene::IsInMainMenu()
{
    return AppStates::IsInMainMenu();
}

std::string Scene::GetDataFolder()
{
    return DataFolder;
}

void Scene::ForgetSave()
{
    wchar_t folder[MaxSavePath];
    wchar_t path[MaxSavePath];
    if (SaveMgr::MakeSavePath(L"auto.sav", folder, path))
        DeleteFileW(path);
}

void Scene::SetFrameTime(int milliseconds)
{
    // Must be above 0: Run divides by it, and RunUntil counts its time in it.
    s_frameMilliseconds = milliseconds;
}

void Scene::SetSeed(unsigned seed)
{
    Machine::SetSeed(seed);
}

void Scene::Step(int frames)
{
    for (int i = 0; i < frames; ++i)
        RunFrame(s_frameMilliseconds);
}

void Scene::Run(float seconds)
{
    // Rounded to whole frames: at 20 ms, 1 second is 50 frames; at 16 ms it is 62.5, which becomes
    // 63.
    Step(static_cast<int>(std::lround(seconds * 1000 / s_frameMilliseconds)));
}

bool Scene::RunUntil(const std::function<bool()>& condition, float seconds)
{
    // A condition that holds at once runs no frame. With a limit of 1 second and frames of 20 ms
    // it is asked 51 times, the last time after the 50th frame.
    for (int milliseconds = 0; !condition(); Step())
    {
        if (milliseconds >= seconds * 1000)
            return false;
        if (!GameLoad::IsJobRunning())
            milliseconds += s_frameMilliseconds;
    }
    return true;
}

void Scene::Hold(int key)
{
    Machine::SetKey(key, true);
}

void Scene::Release(int key)
{
    Machine::SetKey(key, false);
}

void Scene::Press(int key)
{
    Hold(key);
    Step();
    Release(key);
    Step();
}

void Scene::Hold(MouseButton button)
{
    Machine::SetMouseButton(static_cast<int>(button), true);
}

void Scene::Release(MouseButton button)
{
    Machine::SetMouseButton(static_cast<int>(button), false);
}

void Scene::Click(MouseButton button)
{
    Hold(button);
    Step();
    Release(button);
    Step();
}

void Scene::MoveMouse(int x, int y)
{
    Machine::MoveMouse(x, y, 0);
}

void Scene::TurnWheel(int notches)
{
    Machine::MoveMouse(0, 0, notches);
}

void Scene::PointAt(float x, float y)
{
    Machine::SetCursor(static_cast<int>(x * Gfx::GetBackBufferWidth()),
                       static_cast<int>(y * Gfx::GetBackBufferHeight()));
}

ScreenPicture Scene::TakePicture(const std::string& name)
{
    for (int frame = 0; frame < PictureFrames; ++frame)
    {
        // Of the four frames, 0 and 1 only let the game catch up, and 2 and 3 are drawn.
        Machine::SetDrawing(frame >= PictureFrames - 2); // some passes read what the frame before has left
        RunFrame(0);
    }
    Machine::SetDrawing(false);
    return KeepLastPicture(name);
}

ScreenPicture Scene::KeepLastPicture(const std::string& name)
{
    const Machine::Frame& frame = Machine::GetLastFrame();
    // A copy, as the next frame that is drawn replaces the machine's own.
    const ScreenPicture picture = { frame.m_width, frame.m_height, frame.m_pixels };
    SavePicture(picture, GetFolder("SCENE_PICTURES") / (name + ".png"));
    return picture;
}

ScreenPicture Scene::TakeDebugPicture(const std::string& name, const GDBHandle& entity)
{
    DebugView view(entity);
    Machine::SetDrawing(true);
    for (int frame = 0; frame < PictureFrames; ++frame)
    {
        // Before each frame, so that the views are part of what it draws.
        view.Draw();
        RunFrame(0);
    }
    Machine::SetDrawing(false);
    return KeepLastPicture(name);
}

bool Scene::WasHeard(const char* event)
{
    return CountHeard(event) > 0;
}

int Scene::CountHeard(const char* event)
{
    return Ears::CountPosts(event);
}

void Scene::ClearSounds()
{
    Ears::Clear();
}

Recording Scene::Listen(float seconds)
{
    // The recording is read only afterwards, and cut down to its end, so earlier sounds stay out.
    Run(seconds);
    return Ears::GetRecording().Last(seconds);
}

bool Scene::WasLogged(const std::string& text)
{
    // Other threads may be adding to the log meanwhile.
    const std::lock_guard lock(s_logMutex);
    return s_log.find(text) != std::string::npos;
}

void Scene::ClearLog()
{
    const std::lock_guard lock(s_logMutex);
    s_log.clear();
}

bool Scene::Exists(const char* entityName)
{
    GDBHandle handle;
    return GameDB::Find(RESTYPE_ENTITY, entityName, &handle);
}
