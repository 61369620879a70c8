#pragma once

struct NamedData;

// Groups of NPCs that fight together.
class SquadMgr
{
public:
    static void Init(); // with the squad members' register
    static void Shutdown();
    static void Update();
    static void OnLevelEntitiesCreated();
    static void OnLiveEdit(NamedData* node);
};
