#pragma once

// The points where soldiers take cover. Once a location's entities are there: register, deactivate, build,
// insert.
class GameCoverMgr
{
public:
    static void Init();
    static void Shutdown();

    static void RegisterPoints();
    static void DeactivateBlockedPoints(); // in no-cover regions, or too near to a region's own points
    static void BuildPointHash();
    static void InsertActivePoints();
    static void UnregisterPoints();
};

class GameCoverCreation
{
public:
    static void InitDebugLists();
};
