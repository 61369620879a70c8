#pragma once

#include "Base/Windows.h" // the keys' codes
#include "GameDB/EntityRef.h"
#include "tests/scene/Location.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

struct Recording; // tests/support/Recording.h

enum class MouseButton
{
    Left,
    Right,
    Middle,
};

// What was on the screen.
struct ScreenPicture
{
    int m_width;
    int m_height;
    std::vector<std::uint32_t> m_pixels; // 0xRRGGBB, row after row

    // From 0 to 1, to the right and downwards.
    std::uint32_t At(float x, float y) const;
    // The share of all pixels, from 0 to 1, that meet the condition, and that differ by more than so much in
    // a channel.
    float GetShare(const std::function<bool(int red, int green, int blue)>& condition) const;
    float GetDifference(const ScreenPicture& other, int tolerance = 8) const;
};

// The real game in this process, on the sample data and on locations of the caller's own: its start-up, its
// loads and its main loop, on a machine whose clock, keys and random numbers the caller holds (Machine.h).
// Time passes only in frames, and stands still during a load. The program is started by tools/scene.sh.
//
// What cannot be done throws std::runtime_error.
class Scene
{
public:
    // Starts the application, once in a process, and runs it up to the main menu.
    static void Start();
    static void End();
    // As if the program were ended and started again: only its files stay.
    static void Restart();

    // A new game from the main menu, in that location or in the one that the data has. Returns when the first
    // frame after the load has run.
    static void Enter(Location& location);
    static void Enter();
    // Puts a location in the place of the story's first (0) or second, without entering it.
    static void Provide(Location& location, int storyIndex);
    static void RestoreSampleData();
    // Back to the main menu, by way of the game's own leak check. Nothing when it is there.
    static void Leave();
    static bool IsInMainMenu();
    static std::string GetDataFolder(); // ends with a separator
    static void ForgetSave();           // of the next start

    static void SetFrameTime(int milliseconds); // 20 to begin with
    static void SetSeed(unsigned seed);         // of the games that are entered from now on
    static void Step(int frames = 1);
    static void Run(float seconds);
    // Asks before each frame. False when the time ran out.
    static bool RunUntil(const std::function<bool()>& condition, float seconds = 10);

    // Keys by their virtual-key code. Press and Click take two frames: one down, one up. Pads: see Machine.h.
    static void Hold(int key);
    static void Release(int key);
    static void Press(int key);
    static void Hold(MouseButton button);
    static void Release(MouseButton button);
    static void Click(MouseButton button);
    static void MoveMouse(int x, int y); // in counts, in the next frame
    static void TurnWheel(int notches);
    static void PointAt(float x, float y); // the cursor; from 0 to 1, to the right and downwards

    // Draws a few frames in which no time passes, and keeps the last as "pictures/<name>.png" in the build
    // folder. Costly: nothing else is drawn. They are too few for the exposure to adapt: it only keeps to the
    // location's limits.
    static ScreenPicture TakePicture(const std::string& name);
    static ScreenPicture KeepLastPicture(const std::string& name); // after Machine::SetDrawing, as in a load
    // With all debug views, or that entity's alone, and with how the missions stand and which names they look
    // for in vain. The first to ask when somebody or a mission stands still.
    static ScreenPicture TakeDebugPicture(const std::string& name, const GDBHandle& entity = {});

    // Whether, and how often, that sound event was posted since the sounds were cleared, as they are when a
    // test begins. It counts even when no bank has it.
    static bool WasHeard(const char* event);
    static int CountHeard(const char* event);
    static void ClearSounds();
    // Runs for so long, up to 30 seconds, and gives what came out of the speakers meanwhile.
    static Recording Listen(float seconds);

    // Whether the log holds that text since it was cleared.
    static bool WasLogged(const std::string& text);
    static void ClearLog();

    // Null when there is no such entity of that type.
    template<class Entity>
    static Entity* Find(const char* name)
    {
        return EntityRef<Entity>::Find(name).Get();
    }
    static bool Exists(const char* entityName);
};
