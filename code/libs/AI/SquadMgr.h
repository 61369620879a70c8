#pragma once

#include "AI/Squad.h"

// All squads of the mission. Main thread, or the loading thread while a location is loaded.
class SquadMgr
{
public:
    static void Init(); // with SquadMemberMgr
    static void Shutdown();
    static void Update();
    static void OnLevelEntitiesCreated();
    static void Broadcast(NamedData* node); // a live edit, to every squad

    static void SetPlayerSquad(const GDBHandle& squad);
    static Squad* GetPlayerSquad();      // null without one
    static const GDBHandle& GetPlayer(); // as he was when the location's entities had been made

    static void RegisterDebugSwitches();
    static bool ShowsMemberChecks();

    // For the squads themselves.
    static void Add(Squad* squad);
    static void Remove(const Squad* squad);
};

// Where characters publish what a squad needs of them, whether or not any squad names them.
class SquadMemberMgr
{
public:
    static void Add(const GDBHandle* entity, SquadMemberCallbacks* callbacks);
    static void Remove(const GDBHandle* entity); // nothing when absent
    static SquadMemberCallbacks* Find(const GDBHandle* entity);
};
