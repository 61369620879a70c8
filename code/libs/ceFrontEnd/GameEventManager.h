#pragma once

#include <cstdint>
#include <span>

struct CeScreen;

// Both may be null.
using GameEventFn = void (*)(const char* data, CeScreen* screen);

struct MissionEventEntry
{
    const char* m_pName;
    GameEventFn m_pfnHandler;
};

// The named events through which menus, movies, regions and scripts reach the code that answers them. The
// case of a name does not count. An entry stays for good, so firing needs no care for who is there.
class GameEventManager
{
public:
    // Registering makes the registry when there is none yet.
    static void Init();
    static void Shutdown();
    static bool IsInitialised();

    static void Register(const char* name, GameEventFn handler); // replaces the handler
    static void Declare(const char* name); // an entry that does nothing, unless there is one
    static void RegisterTable(std::span<const MissionEventEntry> entries);
    static void UnregisterTable(std::span<const MissionEventEntry> entries);

    static void Fire(const char* name, const char* data);
};
