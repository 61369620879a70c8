// Bodies for what others call already, until level loading is here. A location is a name without anything in
// it.
#include "LevelMgr/LevelMgr.h"

#include "GameDB/NamedData.h"
#include "GameSys/EntityFactory.h"
#include "MissionMgr/MissionMgr.h"

#include <cstdio>
#include <cstring>

namespace
{
// Empty while no location is loaded.
char s_location[256];
char s_mission[256];
// Nothing here adds to either list; callers get references to them.
PooledList<const char*> s_missions;
PooledList<NamedData*> s_nodes;
}

void LevelMgr::Init() {}
void LevelMgr::Shutdown() {}
bool LevelMgr::LoadGlobalData(const char*)
{
    return true;
}
bool LevelMgr::LoadDeltaGlobalData(const char*)
{
    return true;
}
bool LevelMgr::LoadFrontEndLocation(const char*)
{
    return true;
}
bool LevelMgr::LoadLocation(const char* location, const char*, const char*)
{
    // Names over 255 characters are cut. GetLocationName hands out this same buffer, so its text
    // changes with the next load or unload.
    snprintf(s_location, sizeof s_location, "%s", location);
    return true;
}
void LevelMgr::UnloadLocation(bool)
{
    s_location[0] = '\0';
}
void LevelMgr::UnloadFrontEndLocation() {}
void LevelMgr::UnloadGlobalData() {}
bool LevelMgr::SetMission(const char* missions, bool)
{
    const char* slash = strrchr(missions, '/');
    // Takes the text after the last slash of the whole string: "night/talk,day/talk" gives "talk",
    // and "CDAT:chase", without a slash, stays whole.
    snprintf(s_mission, sizeof s_mission, "%s", slash ? slash + 1 : missions);
    return true;
}
void LevelMgr::ClearMission()
{
    s_mission[0] = '\0';
}
void LevelMgr::CreateImmediateEntities()
{
    MissionMgr::InitLevelMission();
    // The attributes must be in the scratch node before CreateByType gets it to make the player.
    NamedData* node = NamedData::ResetScratch();
    node->AddString("Name", "Aldren");
    EntityFactory::CreateByType(node, "Player", nullptr);
}
void LevelMgr::CreateFrontEndEffects() {}
const char* LevelMgr::GetLocationName()
{
    return s_location;
}
const char* LevelMgr::GetMissionName()
{
    return s_mission;
}
// Null stands for no active mission: SaveMgr::CachePersistentData then copies the live data only
// as long as there is no save with a mission name.
const char* LevelMgr::GetActiveMissionDataName()
{
    return nullptr;
}
PooledList<const char*>& LevelMgr::GetAvailableMissions()
{
    return s_missions;
}
PooledList<NamedData*>& LevelMgr::GetActiveNamedData()
{
    return s_nodes;
}
void LevelMgr::ClearActiveNamedData() {}
NamedData* LevelMgr::FindActiveNamedData(const NameKey&)
{
    return nullptr;
}
void LevelMgr::FindNamedDataWithAttr(const char*, const NameKey&, PooledList<NamedData*>*) {}
NamedData* LevelMgr::FindUniqueNamedDataOfType(const NameKey&)
{
    return nullptr;
}
// A fixed name, the same that the level tests expect when no mission names a start.
void LevelMgr::GetStartLocatorName(NameKey* out)
{
    *out = NameKey("Loc:AldrenStart");
}
void LevelMgr::OnCreationDataLoaded(GDBResType, const char*, void*, int) {}
void LevelMgr::OnCreationDataUnloaded(GDBResType, const char*, void*, int) {}
void LevelMgr::OnFileLoaded(GDBResType, const char*, void*, int) {}
void LevelMgr::OnFileUnloaded(GDBResType, const char*, void*, int) {}
