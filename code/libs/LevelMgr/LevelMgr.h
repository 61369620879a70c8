#pragma once

#include "Base/Names.h"
#include "Base/PooledList.h"
#include "GameDB/GameDB.h"

struct NamedData;

// Loads the packs of a location and keeps the level data that is in force: that of the location, the global
// data and the current mission's. Loads run on the loading thread; until it reports done, nobody else may
// read here.
class LevelMgr
{
public:
    static void Init();
    static void Shutdown();

    // False when the pack is missing or damaged.
    static bool LoadGlobalData(const char* name);
    // False when the pack is damaged; a missing one has nothing to add.
    static bool LoadDeltaGlobalData(const char* name);
    static bool LoadFrontEndLocation(const char* name);
    // The neighbours name the packs of the differences; null or empty without one. False when the location's
    // pack is missing, or any of them is damaged: then none stays.
    static bool LoadLocation(const char* location, const char* from, const char* to);
    static void UnloadLocation(bool unloadOutgoingDelta);
    static void UnloadFrontEndLocation();
    static void UnloadGlobalData();

    // By the name of the mission's data, or by its file's name. False when the location has no such mission.
    static bool SetMission(const char* missions, bool byFileName);
    static void ClearMission();
    static void CreateImmediateEntities();
    static void CreateFrontEndEffects();
    // Makes the node's entity if its "Creation" asks for it at once. True when one was made.
    static bool CreateIfImmediate(const NamedData* node);

    // An empty node for the editor to fill, or null when there is no room. It is in force from the next
    // change of mission on, and goes with the location.
    static NamedData* AddEditorNode();

    // Empty without one.
    static const char* GetLocationName();
    static const char* GetMissionName();
    static const char* GetActiveMissionDataName(); // null without one
    static PooledList<const char*>& GetAvailableMissions();

    static PooledList<NamedData*>& GetActiveNamedData();
    static void ClearActiveNamedData();
    static NamedData* FindActiveNamedData(const NameKey& name); // null when absent
    static void FindNamedDataWithAttr(const char* attribute, const NameKey& value,
                                      PooledList<NamedData*>* out);
    static NamedData* FindUniqueNamedDataOfType(const NameKey& type); // null unless there is exactly one
    static void GetStartLocatorName(NameKey* out);

    static void OnCreationDataLoaded(GDBResType type, const char* name, void* data, int heap);
    static void OnCreationDataUnloaded(GDBResType type, const char* name, void* data, int heap);
    static void OnFileLoaded(GDBResType type, const char* name, void* data, int heap);
    static void OnFileUnloaded(GDBResType type, const char* name, void* data, int heap);
};
