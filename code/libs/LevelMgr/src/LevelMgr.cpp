/*
 * Keeps track of the level data in memory and decides which of it is in force.
 * OnCreationDataLoaded enters each sound block in s_loaded; location and global data go on to
 * s_active at once, mission data when SetMission picks it. RebuildActiveNamedData flattens the
 * active blocks into a list of nodes and an index by name, from which entities are made and the
 * lookups answer. Both hold bare pointers into the blocks, so the unloading functions empty them
 * before a pack goes, and a change of s_active shows only after a rebuild.
 */
#include "LevelMgr/LevelMgr.h"

#include "AI/SquadMgr.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "Audio/AudioManager.h"
#include "Base/CommsMessageData.h"
#include "Base/HashDict.h"
#include "Base/StreamMgr.h"
#include "Base/Utils.h"
#include "Camera/CameraMgr.h"
#include "Entity/EntityMgr.h"
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameAudio/MusicConductor.h"
#include "GameDB/NamedData.h"
#include "GameSys/EntityFactory.h"
#include "GameUtils/Difficulty.h"
#include "LevelMgr/CreationData.h"
#include "LevelMgr/LiveEdit.h"
#include "MissionMgr/MissionMgr.h"
#include "Nav/GameCoverMgr.h"
#include "Npc/FriendMgr.h"
#include "PathMgr/PathMgr.h"
#include "Physics/PhysicsMgr.h"
#include "Region/RegionMgr.h"
#include "RenderMgr/RenderMgrComms.h"
#include "RenderMgr/TextureStreamer.h"
#include "Spells/SpellsMgr.h"
#include "Vfx/CollisionImpactMgr.h"
#include "WardrobeMgr/WardrobeMgr.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <iterator>
#include <new>

namespace
{
enum class DataKind
{
    Mission, // in force only while its mission is current
    Location,
    Global,
    Editor, // made while the game runs
};

// Block, list of one and node share one allocation, so that an editor node looks like any loaded
// block and is freed in one piece.
struct EditorData : CreationData
{
    Ptr32<NamedData> m_pOnlyNode;
    NamedData m_node;
};

struct LoadedData
{
    GDBHandle m_handle; // none: a free entry
    DataKind m_kind;
};

char s_location[256];
char s_mission[256];

LoadedData s_loaded[256];
// What is in force. The later its place, the more it counts: of nodes with one name the last one is found.
LoadedData* s_active[256];
PooledList<NamedData*> s_activeNodes; // the last one first
HashDict<NamedData*> s_activeNodesByName;
PooledList<const char*> s_availableMissions;

StreamPack* s_globalPack;
StreamPack* s_deltaGlobalPack;
StreamPack* s_frontEndPack;
StreamPack* s_incomingDelta;
StreamPack* s_outgoingDelta; // may stay loaded for the next location, whose incoming one it then is
StreamPack* s_locationPack;

bool Contains(const char* text, const char* part)
{
    return strstr(text, part) != nullptr;
}

const char* GetFileName(const char* path)
{
    // Without a slash the result is the very pointer that came in, which ActivateByName uses to
    // tell that there was no folder.
    const char* slash = strrchr(path, '/');
    return slash && path[1] ? slash + 1 : path;
}

CreationData* GetCreationData(const LoadedData& loaded)
{
    return static_cast<CreationData*>(GameDB::GetData(&loaded.m_handle));
}

void Activate(LoadedData* loaded)
{
    // A block that is active already keeps its place and so its rank. Otherwise it takes the first
    // gap, which may lie before older blocks when a mission or an editor node has left one. With
    // no gap it stays inactive.
    LoadedData** slot = std::find(std::begin(s_active), std::end(s_active), loaded);
    if (slot == std::end(s_active))
        slot = std::find(std::begin(s_active), std::end(s_active), nullptr);
    if (slot != std::end(s_active))
        *slot = loaded;
}

LoadedData* FindFreeEntry(const char* name)
{
    // The entry is not reserved: it counts as free until GameDB::Add has filled its handle.
    for (LoadedData& loaded : s_loaded)
        if (loaded.m_handle.IsNone())
            return &loaded;
    LogHook("More level data than there is room for: %s is left out\n", name);
    return nullptr;
}

void RemoveEntry(LoadedData& loaded)
{
    // The slot is emptied, not closed up, so the blocks behind it keep their order. It goes first,
    // while the entry still stands for the block.
    std::replace(std::begin(s_active), std::end(s_active), &loaded, static_cast<LoadedData*>(nullptr));
    GameDB::Remove(&loaded.m_handle);
    loaded.m_handle = {};
}

// Before any pack goes, which may take their name with it.
void RemoveEditorNodes()
{
    for (LoadedData& loaded : s_loaded)
    {
        if (loaded.m_handle.IsNone() || loaded.m_kind != DataKind::Editor)
            continue;
        // Must be fetched before RemoveEntry, which empties the handle that leads to it.
        CreationData* data = GetCreationData(loaded);
        RemoveEntry(loaded);
        data->m_header.Free();
        MemMgr::Free(data, HEAP_MAIN);
    }
}

// By a part of a path, by the whole name, or by the name of its file.
bool ActivateByName(const char* name, bool byFileName)
{
    for (LoadedData& loaded : s_loaded)
    {
        const char* fullName = GameDB::GetName(&loaded.m_handle);
        if (!fullName)
            continue;
        // A name with a slash matches anywhere in the full name: "a/b" finds "x/a/b_1". Without
        // one, "b" must equal the full name, or, with byFileName, what follows its last slash; a
        // full name without a folder then does not match. The first hit in s_loaded wins.
        const bool matches = Contains(name, "/")                 ? Contains(fullName, name)
                             : !byFileName                       ? strcmp(fullName, name) == 0
                             : GetFileName(fullName) != fullName ? strcmp(GetFileName(fullName), name) == 0
                                                                 : false;
        if (!matches)
            continue;
        Activate(&loaded);
        return true;
    }
    return false;
}

void RebuildActiveNamedData()
{
    LevelMgr::ClearActiveNamedData();
    // Pushing to the front turns the order round, so that the index below can keep the first node
    // it meets for a name. With A and B in slot 0 and another A in slot 3, the list reads A of
    // slot 3, B, A of slot 0, and a lookup of A gives the one of slot 3.
    for (const LoadedData* active : s_active)
        if (const CreationData* data = active ? GetCreationData(*active) : nullptr)
            for (int i = 0; i < data->m_nodeCount; ++i)
                s_activeNodes.PushFront(data->m_pNodes[i]);

    for (NamedData* node : s_activeNodes)
    {
        const std::uint32_t hash = NameHash(node->GetText("Name"));
        // The hash serves as the key as well, so names are told apart by their hash alone.
        NamedData** found = s_activeNodesByName.FindOrAdd(hash, hash);
        if (!*found)
            *found = node;
    }
}

// False when it is damaged; a missing one leaves null.
bool LoadOptionalPack(const char* name, StreamPack*& pack)
{
    char fileName[300];
    snprintf(fileName, sizeof fileName, "%s.bin", name);
    pack = StreamMgr::LoadFile(fileName, HEAP_MAIN, HEAP_LOCATION_BIN);
    // Null with the file present means that it could not be used; null without a file is a valid
    // answer, since these packs are optional.
    return pack || !StreamMgr::HasFile(fileName);
}

// The same, with a key of 0.
bool ReadDelta(const char* from, const char* to, std::uint32_t* key)
{
    char fileName[600];
    snprintf(fileName, sizeof fileName, "delta-%s~%s.bin", from, to);
    *key = StreamMgr::ReadPackFile(fileName);
    return *key || !StreamMgr::HasFile(fileName);
}

StreamPack* RegisterLocationPack(std::uint32_t key)
{
    return key ? StreamMgr::RegisterPack(key, HEAP_MAIN, HEAP_LOCATION_BIN) : nullptr;
}

void Unload(StreamPack*& pack)
{
    if (pack)
        StreamMgr::Unload(pack);
    // Cleared so that a second call does nothing, and so that LoadLocation does not take over a
    // pack that is gone.
    pack = nullptr;
}

bool IsTerrain(const NamedData* node)
{
    return node->GetNameKeyDefault("EntityType", "Unknown") == "Terrain";
}

// For a list whose entries have a record of callbacks with their owner in it.
template<class Callbacks>
void Call(Callbacks* callbacks, void (*Callbacks::*hook)(void*))
{
    if (callbacks->*hook)
        (callbacks->*hook)(callbacks->m_pOwner);
}
}

void LevelMgr::Init()
{
    s_location[0] = s_mission[0] = '\0';
    std::fill(std::begin(s_loaded), std::end(s_loaded), LoadedData());
    std::fill(std::begin(s_active), std::end(s_active), nullptr);
    s_activeNodes.Init("LevelMgr:m_lstActiveNamedData", HEAP_MAIN, 1024);
    s_activeNodesByName.Init("LevelMgr:m_dictActiveNamedData", HEAP_MAIN, 1024);
    s_availableMissions.Init("LevelMgr:m_availableMissions", HEAP_MAIN, 20);
    // Their first memory must not lie between that of locations.
    s_activeNodes.Release(s_activeNodes.AllocNode());
    s_availableMissions.Release(s_availableMissions.AllocNode());

    for (const auto handler :
         { LiveEdit::OnValueMessage, LiveEdit::OnCreateMessage, LiveEdit::OnDeleteMessage })
        MessageHandlerTable::Register(handler, nullptr);
}

void LevelMgr::Shutdown()
{
    s_availableMissions.Reset();
    s_activeNodesByName.Clear();
    s_activeNodes.Reset();
}

bool LevelMgr::LoadGlobalData(const char* name)
{
    char fileName[300];
    snprintf(fileName, sizeof fileName, "%s.bin", name);
    s_globalPack = StreamMgr::LoadFile(fileName, -1, -1);
    // The list is made anew even when the load failed, so it always mirrors s_active.
    RebuildActiveNamedData();
    return s_globalPack != nullptr;
}

bool LevelMgr::LoadDeltaGlobalData(const char* name)
{
    const bool isSound = LoadOptionalPack(name, s_deltaGlobalPack);
    RebuildActiveNamedData();
    return isSound;
}

bool LevelMgr::LoadFrontEndLocation(const char* name)
{
    const bool isSound = LoadOptionalPack(name, s_frontEndPack);
    RebuildActiveNamedData();
    return isSound;
}

void LevelMgr::UnloadGlobalData()
{
    // The nodes lie inside the packs and the editor blocks, so the list and the index go before
    // either.
    ClearActiveNamedData();
    RemoveEditorNodes();
    Unload(s_deltaGlobalPack);
    Unload(s_globalPack);
}

void LevelMgr::UnloadFrontEndLocation()
{
    ClearActiveNamedData();
    RemoveEditorNodes();
    Unload(s_frontEndPack);
}

bool LevelMgr::LoadLocation(const char* location, const char* from, const char* to)
{
    // All are read before any is registered, since their data refers to each other's.
    std::uint32_t incomingKey = 0;
    std::uint32_t outgoingKey = 0;
    bool areDeltasSound = true;
    // With a place to come from, its delta is read afresh and a kept one is dropped. Without, the
    // delta kept by UnloadLocation becomes the incoming one: after location a was loaded with b as
    // its next, loading b without a from goes on using delta-a~b.
    if (from && *from)
    {
        Unload(s_outgoingDelta);
        areDeltasSound = ReadDelta(from, location, &incomingKey);
    }
    else
    {
        s_incomingDelta = s_outgoingDelta;
        if (s_incomingDelta)
            StreamMgr::CompactPack(s_incomingDelta);
    }
    // The pack now belongs to s_incomingDelta or is unloaded; left here, it would be held twice.
    s_outgoingDelta = nullptr;
    if (to && *to)
        areDeltasSound &= ReadDelta(location, to, &outgoingKey);
    char fileName[300];
    snprintf(fileName, sizeof fileName, "%s.bin", location);
    const std::uint32_t locationKey = StreamMgr::ReadPackFile(fileName);
    // The location itself must be there, while a delta may be missing but not damaged. Nothing has
    // been registered so far, so giving back the keys undoes the reading, and s_location is not
    // yet set.
    if (!locationKey || !areDeltasSound)
    {
        for (const std::uint32_t key : { locationKey, outgoingKey, incomingKey })
            GameDB::GetDataMgr().Unload(key);
        return false;
    }
    // A key of 0 must not overwrite s_incomingDelta, which may hold the pack taken over above.
    if (incomingKey)
        s_incomingDelta = RegisterLocationPack(incomingKey);
    s_outgoingDelta = RegisterLocationPack(outgoingKey);
    s_locationPack = RegisterLocationPack(locationKey);

    StreamAnimMgr::FlushAll();
    snprintf(fileName, sizeof fileName, "%s_anim.bin", location);
    StreamAnimMgr::Open(fileName);
    snprintf(fileName, sizeof fileName, "%s_tex.bin", location);
    TextureStreamer::Open(fileName);

    CopyText(s_location, location);
    // The list holds the names by pointer, not as copies, so UnloadLocation empties it before the
    // packs go.
    s_availableMissions.RemoveAll();
    for (const LoadedData& loaded : s_loaded)
        if (const char* name = GameDB::GetName(&loaded.m_handle); name && loaded.m_kind == DataKind::Mission)
            s_availableMissions.PushBack(name);

    // The render infos are read from the list of active nodes, so it has to be rebuilt first.
    RebuildActiveNamedData();
    RenderMgrComms::LoadLocationRenderInfos(s_activeNodes);
    AudioDataLoader::ReadLevelAudioNodes();
    return true;
}

void LevelMgr::UnloadLocation(bool unloadOutgoingDelta)
{
    s_location[0] = '\0';
    s_availableMissions.RemoveAll();
    // From here on no lookup finds a node. Sounds, streamed animations and textures are stopped
    // before the packs are unloaded at the end.
    ClearActiveNamedData();
    RemoveEditorNodes();
    AmbienceMgr::StopAll();
    MusicConductor::Reset();
    AudioDataLoader::UnloadLevelBanks();
    StreamAnimMgr::FlushAll();
    TextureStreamer::Close();
    // When kept, the pack stays in s_outgoingDelta, where the next LoadLocation looks for it.
    if (unloadOutgoingDelta)
        Unload(s_outgoingDelta);
    Unload(s_incomingDelta);
    Unload(s_locationPack);
}

bool LevelMgr::SetMission(const char* missions, bool byFileName)
{
    CopyText(s_mission, GetFileName(missions));
    // An empty mission also means that no location counts as played.
    RenderMgrComms::SetPlayedLocation(*s_mission ? s_location : "");

    // Missions that follow in place have their data loaded with this one's.
    const StoryNode* node = MissionMgr::FindStoryNodeOfMission(NameKey(s_mission));
    // Walks the story from this mission up to the first node that does not follow in place. These
    // take their slots before the mission itself, so its own data ranks above theirs as long as
    // the slots fill in order.
    while (node && (node = MissionMgr::GetNextStoryNode(node)) && node->m_kind == STORY_MISSION_IN_PLACE)
        ActivateByName(node->m_name.GetText(), true);

    // The text is a list of choices separated by commas, of which the first that has data is
    // activated and the rest are not tried. strtok writes into its text, hence the copy.
    char parts[256];
    CopyText(parts, missions);
    const char* part = strtok(parts, ",");
    while (part && !ActivateByName(part, byFileName))
        part = strtok(nullptr, ",");
    // An empty text asks for no mission data and succeeds; a text of which no part was found
    // fails.
    if (*missions && !part)
        return false;
    RebuildActiveNamedData();
    RenderMgrComms::LoadLocationRenderInfos(s_activeNodes);
    return true;
}

void LevelMgr::ClearMission()
{
    s_mission[0] = '\0';
    RenderMgrComms::SetPlayedLocation("");
    // The blocks stay in s_loaded, so SetMission can activate them again without loading.
    // Location, global and editor data keep their places.
    for (LoadedData*& active : s_active)
        if (active && active->m_kind == DataKind::Mission)
            active = nullptr;
    AudioManager::PostEventByName("Reset_States", AudioManager::GetGlobalObject());
    PhysicsMgr::DiscardQuadTree();
    RebuildActiveNamedData();
}

void LevelMgr::CreateImmediateEntities()
{
    // What entities look up while they are made.
    AudioDataLoader::ReadAudioData();
    CollisionImpactMgr::LoadTable(s_activeNodes, FindActiveNamedData);
    MissionMgr::InitLevelMission();
    WardrobeMgr::LoadLevelCostumes();
    SpellsMgr::CreateBySpellEffects();
    LoadDifficultySettings();

    // Terrain goes first, so that it is there when the other entities are made.
    for (const NamedData* node : s_activeNodes)
        if (IsTerrain(node))
            CreateIfImmediate(node);
    // IsTerrain takes a node without a type for "Unknown", so such nodes have to be left out by a
    // test of their own.
    for (const NamedData* node : s_activeNodes)
        if (node->Has("EntityType") && !IsTerrain(node))
            CreateIfImmediate(node);

    // Everything is there now, so things can find each other.
    for (EntityMgrNode& entity : EntityMgr::GetEntities())
        Call(entity.m_pCallbacks, &EntityCallbacks::m_pfnPostLoad);
    for (PathNode& path : PathMgr::GetPaths())
        Call(path.m_pCallbacks, &PathCallbacks::m_pfnPostCreate);
    SquadMgr::OnLevelEntitiesCreated();
    for (FriendNode& npc : FriendMgr::GetFriends())
        Call(npc.m_pCallbacks, &FriendCallbackRecord::m_pfnPostCreate);
    CameraMgr::CreateHud();
    // Built only now that the entities exist and have had their callbacks; ClearMission discards
    // it.
    PhysicsMgr::BuildQuadTree();
    RegionMgr::PostCreateAll();
    GameCoverMgr::RegisterPoints();
    // Follows the registering, since it works on the registered points, and comes before the
    // active ones are inserted, so that blocked points are already out.
    GameCoverMgr::DeactivateBlockedPoints();
    GameCoverMgr::BuildPointHash();
    GameCoverMgr::InsertActivePoints();
}

void LevelMgr::CreateFrontEndEffects()
{
    // Of the front end's nodes only effects are made; the passes and callbacks of
    // CreateImmediateEntities are not run.
    for (const NamedData* node : s_activeNodes)
        if (node->GetStringOrNull("EntityType") == "GameEffect")
            CreateIfImmediate(node);
}

bool LevelMgr::CreateIfImmediate(const NamedData* node)
{
    // A node that does not say when it is to be made counts as "Never", and the factory is not
    // asked.
    return node->GetNameKeyDefault("Creation", "Never") == "Immediate" &&
           EntityFactory::Create(node, nullptr);
}

NamedData* LevelMgr::AddEditorNode()
{
    constexpr char Name[] = "Liveform:CreateObject";
    constexpr int MaxVectors = 40, MaxQuaternions = 40, MaxAttributes = 100;
    // Looked up before anything is allocated, so that a full table leaves nothing to free.
    LoadedData* loaded = FindFreeEntry(Name);
    if (!loaded)
        return nullptr;
    // RemoveEditorNodes frees this block, with the header's memory, from the same heap. These
    // blocks do not come from a pack, so no unloading of a pack reaches them.
    auto* data = new (MemMgr::AllocChecked(sizeof(EditorData), "Liveform:CreateObject NamedData", HEAP_MAIN))
        EditorData();
    // These numbers are all the room the node will ever have; LiveEdit leaves out attributes
    // beyond them.
    data->m_header.Init(MaxVectors, MaxQuaternions, MaxAttributes);
    data->m_node.Begin(&data->m_header);
    // The block points at its own member as a list of one node, so the loops over m_pNodes need no
    // special case. It must therefore not be moved or copied.
    data->m_pOnlyNode = &data->m_node;
    data->m_pNodes = &data->m_pOnlyNode;
    data->m_nodeCount = 1;
    GameDB::Add(&loaded->m_handle, RESTYPE_CREATIONDATA, Name, data);
    loaded->m_kind = DataKind::Editor;
    // Only the slot is taken here. The node joins the list and the index at the next rebuild;
    // until then the caller has it by the returned pointer.
    Activate(loaded);
    return &data->m_node;
}

const char* LevelMgr::GetLocationName()
{
    return s_location;
}

const char* LevelMgr::GetMissionName()
{
    return s_mission;
}

const char* LevelMgr::GetActiveMissionDataName()
{
    if (!*s_mission)
        return nullptr;
    // Missions that follow in place are active too, so the name must contain that of the current
    // mission. The text belongs to GameDB and is not a copy.
    for (const LoadedData* active : s_active)
        if (active && active->m_kind == DataKind::Mission)
            if (const char* name = GameDB::GetName(&active->m_handle); name && Contains(name, s_mission))
                return name;
    return nullptr;
}

PooledList<const char*>& LevelMgr::GetAvailableMissions()
{
    return s_availableMissions;
}

PooledList<NamedData*>& LevelMgr::GetActiveNamedData()
{
    return s_activeNodes;
}

void LevelMgr::ClearActiveNamedData()
{
    s_activeNodesByName.Clear();
    s_activeNodes.RemoveAll();
}

NamedData* LevelMgr::FindActiveNamedData(const NameKey& name)
{
    const std::uint32_t hash = NameHash(name.GetText());
    NamedData** found = s_activeNodesByName.Find(hash, hash);
    return found && *name.GetText() ? *found : nullptr; // a node without a name is nobody's
}

void LevelMgr::FindNamedDataWithAttr(const char* attribute, const NameKey& value, PooledList<NamedData*>* out)
{
    // Appends to what the caller's list already holds, in the order of the active nodes, the
    // highest ranking first.
    for (NamedData* node : s_activeNodes)
        if (node->StringEquals(attribute, value))
            out->PushBack(node);
}

NamedData* LevelMgr::FindUniqueNamedDataOfType(const NameKey& type)
{
    NamedData* found = nullptr;
    for (NamedData* node : s_activeNodes)
        if (node->StringEquals("Type", type))
        {
            // Two of a type are as good as none: the caller gets null in both cases.
            if (found)
                return nullptr;
            found = node;
        }
    return found;
}

void LevelMgr::GetStartLocatorName(NameKey* out)
{
    *out = NameKey("Loc:AldrenStart");
    // Here the first active mission with a named start locator wins, unlike in lookups by name,
    // where the last block counts. The default set above stays when there is none.
    for (const LoadedData* active : s_active)
    {
        if (!active || active->m_kind != DataKind::Mission)
            continue;
        const CreationData* data = GetCreationData(*active);
        for (int i = 0; i < data->m_nodeCount; ++i)
        {
            const NamedData* node = data->m_pNodes[i];
            if (!node->StringEquals("EntityType", "Locator") ||
                !node->StringEquals("LocatorType", "InitalSpawnPoint"))
                continue;
            const NameKey name = node->GetStringOrNull("Name");
            // A start locator without a name ends the search in this block only; the next active
            // mission block is tried.
            if (name.IsNone())
                break;
            *out = name;
            return;
        }
    }
}

void LevelMgr::OnCreationDataLoaded(GDBResType type, const char* name, void* data, int)
{
    LoadedData* loaded = FindFreeEntry(name);
    if (!loaded)
        return;
    CreationData* creationData = static_cast<CreationData*>(data);
    // The size of the chunk is the bound for every check. A refused block is not entered, so its
    // entry stays free and no node of it can be found.
    if (!creationData->Relocate(GameDB::GetDataMgr().GetChunkSize(name)))
    {
        LogHook("Damaged level data: %s is left out\n", name);
        return;
    }
    GameDB::Add(&loaded->m_handle, type, name, data);
    // The kind is read from the name, and the tests run in this order: a name with both
    // "locationassets" and "globals" is location data, and whatever matches nothing is a mission.
    loaded->m_kind = Contains(name, "locationassets") || Contains(name, "CDAT:world") ? DataKind::Location
                     : Contains(name, "globals")                                      ? DataKind::Global
                                                                                      : DataKind::Mission;
    // Mission data waits for SetMission, so several missions can be loaded without their nodes
    // mixing.
    if (loaded->m_kind != DataKind::Mission)
        Activate(loaded);
}

void LevelMgr::OnCreationDataUnloaded(GDBResType, const char*, void* data, int)
{
    for (LoadedData& loaded : s_loaded)
    {
        // Compared by address, so a block that was left out as damaged matches no entry, and its
        // names, given up by Relocate already, are not freed again.
        if (loaded.m_handle.IsNone() || GetCreationData(loaded) != data)
            continue;
        RemoveEntry(loaded);
        static_cast<CreationData*>(data)->Free();
    }
}

void LevelMgr::OnFileLoaded(GDBResType type, const char* name, void* data, int)
{
    static GDBHandle s_handle; // readers find the file by its name
    GameDB::Add(&s_handle, type, name, data);
}

void LevelMgr::OnFileUnloaded(GDBResType, const char* name, void*, int)
{
    GDBHandle handle;
    // The handle of OnFileLoaded cannot be reached from here, so the entry is found again by its
    // name.
    if (GameDB::Find(name, &handle))
        GameDB::Remove(&handle);
}
