/*
 * Keeps the registry of resources behind one mutex. Add puts an entry into the list of its type,
 * files it in a tree under a new id, and stores that id as the value of the full name in the data
 * manager. A search by name therefore goes from name to id to entry, and one by handle from id to
 * entry, so an outdated id simply misses. Terminate only asks the owner to let go; the entry
 * leaves when the owner calls Remove. Init must come before all other use, since it makes the
 * mutex and the pools.
 */
#include "GameDB/GameDB.h"

#include "Base/PooledRBTree.h"
#include "Base/SysMgr.h"
#include "Base/Utils.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDBLock.h"

#include <iterator>

namespace
{
constexpr MemHeapId EntryHeap = HEAP_MAIN1;

struct TypeInfo
{
    const char* m_pPrefix;
    const char* m_pPoolTag;
    int m_chunkSize; // entries per chunk of the pool
};

// Indexed by GDBResType, so the rows must stand in the order of the enum: RESTYPE_SKEL is 2 and
// takes the third row, "SKL:".
constexpr TypeInfo Types[] = {
    { "MSH:", "GDB:RESTYPE_MESH", 256 },
    { "TEX:", "GDB:RESTYPE_TEXTURE", 512 },
    { "SKL:", "GDB:RESTYPE_SKEL", 64 },
    { "ANM:", "GDB:RESTYPE_ANIM", 520 },
    { "MDL:", "GDB:RESTYPE_MODEL", 512 },
    { "GRID:", "GDB:RESTYPE_GRID", 64 },
    { "NAV:", "GDB:RESTYPE_NAVMESH", 64 },
    { "CDAT:", "GDB:RESTYPE_CREATIONDATA", 64 },
    { "ENT:", "GDB:RESTYPE_ENTITY", 3328 },
    { "CLTH:", "GDB:RESTYPE_CLOTH", 4 },
    { "SHDR:", "GDB:RESTYPE_SHADER", 32 },
    { "LPROBE:", "GDB:RESTYPE_LIGHTPROBE", 4 },
    { "CAMANM:", "GDB:RESTYPE_CAMERAANIM", 4 },
    { "LITANM:", "GDB:RESTYPE_LIGHTANIM", 4 },
    { "WRNKANM:", "GDB:RESTYPE_WRINKLEANIM", 4 },
    { "POLYSOUP:", "GDB:RESTYPE_POLYSOUP", 32 },
    { "COMPDOBJCD:", "GDB:RESTYPE_COMPOUNDOBJECTCD", 4 },
    { "SENSORINPUT_SND", "GDB:RESTYPE_SOUND_SENSOR_INPUT", 4 },
    { "SENSORINPUT_VIS", "GDB:RESTYPE_VISUAL_SENSOR_INPUT", 4 },
    { "SENSORINPUT_PROBE", "GDB:RESTYPE_PROBE_SENSOR_INPUT", 4 },
    { "PHYSOBJ_STATIC:", "GDB:RESTYPE_PHYSOBJ_STATIC", 64 },
    { "PHYSOBJ_DYNAMIC:", "GDB:RESTYPE_PHYSOBJ_DYNAMIC", 256 },
    { "PHYSOBJ_BVH:", "GDB:RESTYPE_PHYSOBJ_BVH", 64 },
    { "NAVG:", "GDB:RESTYPE_NAVMESHGRID", 64 },
    { "ANMMGR_INFO:", "GDB:RESTYPE_ANIMMGR_INFO", 64 },
    { "ANMMGR_MVTREE:", "GDB:RESTYPE_ANIMMGR_MOVETREE", 64 },
    { "ANMMGR_LAYERS:", "GDB:RESTYPE_ANIMMGR_LAYERS", 64 },
    { "ANMMGR_OBJ:", "GDB:RESTYPE_ANIMMGR_OBJ", 64 },
    { "ANMLIGHT:", "GDB:RESTYPE_ANIMLIGHT", 4 },
    { "DIRLIGHT:", "GDB:RESTYPE_DIRLIGHT", 4 },
    { "POINTLIGHT:", "GDB:RESTYPE_POINTLIGHT", 4 },
    { "SPOTLIGHT:", "GDB:RESTYPE_SPOTLIGHT", 4 },
    { "STRIPLIGHT:", "GDB:RESTYPE_STRIPLIGHT", 4 },
    { "LEF:", "GDB:RESTYPE_LEF", 4 },
    { "EFFECTDEF:", "GDB:RESTYPE_EFFECT_DEFINITION", 256 },
    { "VFXEFFECT:", "GDB:RESTYPE_VFXEFFECT", 576 },
    { "PATH:", "GDB:RESTYPE_ARBPATH", 64 },
    { "PORTAL:", "GDB:RESTYPE_PORTAL", 64 },
    { "BMPFONT:", "GDB:RESTYPE_BMPFONT", 64 },
    { "FRONTEND:", "GDB:RESTYPE_FRONTEND", 64 },
    { "FILE:", "GDB:RESTYPE_FILE", 8 },
    { "HAL9000:", "GDB:RESTYPE_HAL9000", 4 },
    { "FACSANIM:", "GDB:RESTYPE_FACSANIM", 64 },
    { "PLTIMG:", "GDB:RESTYPE_PLATIMGBUT", 64 },
    { "COVER:", "GDB:RESTYPE_COVER", 64 },
};
// Catches a missing or surplus row, but not two rows that changed places.
static_assert(std::size(Types) == RESTYPE_COUNT);

struct IdEntry
{
    std::uint32_t m_id;
    GDBEntry* m_pEntry;
};

// Gives the tree its key, so that entries are found by id alone.
struct IdOf
{
    std::uint32_t operator()(const IdEntry& entry) const { return entry.m_id; }
};

SysMutex* s_pMutex; // for everything below
DataMgr s_dataMgr;
PooledList<GDBEntry> s_entries[RESTYPE_COUNT];
PooledRBTree<IdEntry, IdOf> s_ids;
// Goes up with each Add and never back on Remove; that is why an old handle cannot find a newer
// resource.
std::uint32_t s_nextId;
void (*s_pfnRemove)(GDBEntry* entry);

// The caller must hold the mutex.
GDBEntry* FindEntry(std::uint32_t id)
{
    const IdEntry* found = s_ids.Find(id);
    return found ? found->m_pEntry : nullptr;
}

// Takes a node and returns it at once, which leaves the list empty but with memory ready for the
// first Add.
void AllocFirstChunk(PooledList<GDBEntry>& pool)
{
    pool.Release(pool.AllocNode());
}

// What a resource's callback becomes once it was called.
void ReportAlreadyTerminated(void*)
{
    FATAL("The resource has already been Terminated.");
}
}

void GameDB::Init()
{
    s_pMutex = SysMgr::CreateMutex();
    // The data manager shares the mutex, so names and entries are guarded together.
    s_dataMgr.Init("GameDB", { HEAP_MISSION, 4096, 1024, 0x40000, 30720 }, s_pMutex);
    for (int type = 0; type < RESTYPE_COUNT; ++type)
    {
        s_entries[type].Init(Types[type].m_pPoolTag, EntryHeap, Types[type].m_chunkSize);
        AllocFirstChunk(s_entries[type]);
    }
    s_ids.Init("GameDB:GUIDLookup RB tree", HEAP_MAIN, 8192);
    s_nextId = 0;
    // A callback set before Init is lost here, so SetRemoveCallback has to come after it.
    s_pfnRemove = nullptr;
}

void GameDB::SetRemoveCallback(void (*callback)(GDBEntry* entry))
{
    s_pfnRemove = callback;
}

void GameDB::Shutdown()
{
    // The tree goes before the pools because it points into them.
    s_ids.Reset();
    for (PooledList<GDBEntry>& pool : s_entries)
        pool.Reset();
    s_dataMgr.Term();
    // The pointer is null before the mutex closes; a GameDBLock made later then does nothing.
    SysMgr::CloseMutex(std::exchange(s_pMutex, nullptr));
}

// Both ends of the scope test the pointer for themselves, so neither Init nor Shutdown may run
// while a lock lives.
GameDBLock::GameDBLock()
{
    if (s_pMutex)
        s_pMutex->Lock();
}

GameDBLock::~GameDBLock()
{
    if (s_pMutex)
        s_pMutex->Unlock();
}

void GameDB::Add(GDBHandle* owner, GDBResType type, const char* fullName, void* data, int subtype,
                 TerminateFunction terminate)
{
    SysLock lock(s_pMutex);
    GDBEntry* entry = s_entries[type].AddBack();
    owner->m_id = s_nextId++;
    owner->m_pEntry = entry;
    s_ids.Insert({ owner->m_id, entry });

    // Nodes are used again after a Remove, so every field has to be set here.
    entry->m_pOwner = owner;
    entry->m_type = type;
    entry->m_subtype = subtype;
    // If "MSH:door" is added with id 4 and again with id 9, the name's value becomes 9 and Find
    // gives the later one, while a handle with id 4 still reaches the first.
    entry->m_name = s_dataMgr.SetNamedValue(fullName, owner->m_id);
    entry->m_pData = data;
    entry->m_pfnTerminate = terminate;
    entry->m_transform = MatrixIdentity;
    for (GDBCellLink& link : entry->m_cells)
        link = { nullptr, nullptr, -1, entry };
}

// The owner's handle keeps its old id, which finds nothing from now on; a second call returns
// early.
void GameDB::Remove(const GDBHandle* handle)
{
    SysLock lock(s_pMutex);
    IdEntry* found = s_ids.Find(handle->m_id);
    if (!found)
        return;
    GDBEntry* entry = found->m_pEntry;
    if (DataMgrNameRecord* name = s_dataMgr.GetNameRecord(entry->m_name))
        name->m_value = DataMgrNameRecord::NoValue;
    // Called while the entry is still in its list, so that the callback can read it and undo its
    // cell links.
    if (s_pfnRemove)
        s_pfnRemove(entry);
    s_entries[entry->m_type].Remove(entry);
    s_ids.Remove(found);
}

bool GameDB::Find(const char* fullName, GDBHandle* out)
{
    SysLock lock(s_pMutex);
    *out = GDBHandle();
    const DataMgrNameRecord* name = s_dataMgr.GetNameRecord(s_dataMgr.FindName(fullName));
    // A name may be known without a resource, since chunks of the packs share the table; then no
    // entry is found.
    GDBEntry* entry = name ? FindEntry(name->m_value) : nullptr;
    if (!entry)
        return false;
    out->m_id = name->m_value;
    out->m_pEntry = entry;
    return true;
}

bool GameDB::Find(GDBResType type, const char* name, GDBHandle* out)
{
    char fullName[MaxName];
    if (MakeResourceName(type, fullName, sizeof fullName, name))
        return Find(fullName, out);
    *out = GDBHandle();
    return false;
}

void* GameDB::GetData(const GDBHandle* handle, GDBResType* typeOut, int* subtypeOut)
{
    SysLock lock(s_pMutex);
    const GDBEntry* entry = FindEntry(handle->m_id);
    if (!entry)
        return nullptr;
    if (typeOut)
        *typeOut = entry->m_type;
    if (subtypeOut)
        *subtypeOut = entry->m_subtype;
    return entry->m_pData;
}

// The lock ends with the call, so the pointer is good only until the resource is removed.
GDBEntry* GameDB::GetEntry(const GDBHandle* handle)
{
    SysLock lock(s_pMutex);
    return FindEntry(handle->m_id);
}

const char* GameDB::GetName(const GDBHandle* handle)
{
    SysLock lock(s_pMutex);
    const GDBEntry* entry = FindEntry(handle->m_id);
    return entry ? s_dataMgr.GetName(entry->m_name) : nullptr;
}

bool GameDB::GetTransform(const GDBHandle* handle, Matrix44* out)
{
    const GDBEntry* entry = GetEntry(handle);
    if (!entry)
        return false;
    *out = entry->m_transform;
    return true;
}

void GameDB::Terminate(const GDBHandle* handle)
{
    const std::uint32_t id = handle->m_id; // the handle may go with its owner
    GDBEntry* entry = GetEntry(handle);
    if (!entry || !entry->m_pfnTerminate)
        return;

    // Not locked: the owner may do here what it likes with the resources.
    entry->m_pfnTerminate(entry->m_pData);

    // The entry may belong to another resource by now.
    SysLock lock(s_pMutex);
    // Still being there means that the owner did not remove it; the next Terminate will then end
    // in FATAL.
    if (GDBEntry* left = FindEntry(id))
        left->m_pfnTerminate = ReportAlreadyTerminated;
}

void GameDB::TerminateMissions()
{
    // The end of one may take any other entity with it, so the next is looked for anew.
    const auto findMission = []() -> const GDBEntry*
    {
        for (const GDBEntry& entry : s_entries[RESTYPE_ENTITY])
            if (entry.m_subtype == KIND_MISSION)
                return &entry;
        return nullptr;
    };
    // Ends when no mission is left, so the callback of a mission must remove its entity.
    while (const GDBEntry* const mission = findMission())
        Terminate(mission->m_pOwner);
}

void GameDB::TerminateAllEntities()
{
    // Starts from the front each time, as a callback may remove other entities too. Each entity
    // needs a callback that removes it, or the list never empties.
    while (const GDBEntry* first = s_entries[RESTYPE_ENTITY].GetFirst())
        Terminate(first->m_pOwner);
}

void GameDB::ReleaseUnusedPools()
{
    SysLock lock(s_pMutex);
    // A pool in use is left alone, because the tree and the handles point at its entries. An
    // emptied one shrinks to a single chunk: 7000 entities take three chunks of 3328, and one
    // remains after they are gone.
    for (PooledList<GDBEntry>& pool : s_entries)
        if (pool.IsEmpty())
        {
            pool.Reset();
            AllocFirstChunk(pool);
        }
}

void GameDB::Dump(decltype(LogHook) print)
{
    SysLock lock(s_pMutex);
    print("---------- GameDB::Dump ----------\n");
    int total = 0;
    for (int type = 0; type < RESTYPE_COUNT; ++type)
    {
        print("%d: %s\n", type, Types[type].m_pPrefix);
        // Counts within the type from 0; it is not the id.
        int number = 0;
        for (const GDBEntry& entry : s_entries[type])
            print(" %d: %s\n", number++, s_dataMgr.GetName(entry.m_name));
        total += number;
    }
    print("Total Resources = %d\n", total);
}

// The type must be a real one: RESTYPE_NONE is -1 and lies outside the table.
const char* GameDB::GetPrefix(GDBResType type)
{
    return Types[type].m_pPrefix;
}

GDBResType GameDB::GetResTypeOfName(const char* fullName)
{
    // The colon keeps "NAV:" from fitting "NAVG:door". Comparing the first character spares most
    // calls, and an empty name fits no prefix.
    for (int type = 0; type < RESTYPE_COUNT; ++type)
        if (const char* prefix = Types[type].m_pPrefix; *fullName == *prefix && StartsWith(fullName, prefix))
            return static_cast<GDBResType>(type);
    return RESTYPE_NONE;
}

bool GameDB::MakeResourceName(GDBResType type, char* buffer, std::size_t size, const char* name)
{
    // snprintf returns the length that the whole text needs, without its NUL. With "MSH:" and a
    // buffer of 256, a name of 251 characters makes 255 and fits; one of 252 makes 256 and is
    // refused, not cut short.
    const int length = snprintf(buffer, size, "%s%s", Types[type].m_pPrefix, name);
    if (length >= 0 && static_cast<std::size_t>(length) < size)
        return true;
    *buffer = 0;
    return false;
}

PooledList<GDBEntry>& GameDB::GetEntries(GDBResType type)
{
    return s_entries[type];
}

// Null before Init and after Shutdown.
SysMutex* GameDB::GetMutex()
{
    return s_pMutex;
}

DataMgr& GameDB::GetDataMgr()
{
    return s_dataMgr;
}

int GameDB::GetNameId(const char* name)
{
    return s_dataMgr.GetNameId(name);
}
