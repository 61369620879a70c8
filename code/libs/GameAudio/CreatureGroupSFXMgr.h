#pragma once

struct GDBHandle;

// One sound for a crowd of small creatures, in place of their own, while three or more are engaged. Main
// thread, or the loading thread while a location is loaded.
class CreatureGroupSFXMgr
{
public:
    static constexpr int NoGroup = -1;

    static void Init();
    static void Shutdown();
    static void Update();

    // Nothing for a type of NPC that has no group. The handle stays where it is until it is removed.
    static void AddEntity(int npcType, const GDBHandle* handle);
    static void RemoveEntity(int npcType, const GDBHandle* handle);
};
