#pragma once

#include "Base/DataMgr.h"
#include "Base/Math.h"
#include "Base/PooledList.h"
#include "Base/Ptr32.h"

#include <cstddef>
#include <cstdint>

struct SysMutex;
struct GDBEntry;

// The 45 types of resources. Each has a name prefix: the full name of the mesh "door" is "MSH:door".
enum GDBResType : std::int32_t
{
    RESTYPE_NONE = -1,
    RESTYPE_MESH = 0,
    RESTYPE_TEXTURE,
    RESTYPE_SKEL,
    RESTYPE_ANIM,
    RESTYPE_MODEL,
    RESTYPE_GRID,
    RESTYPE_NAVMESH,
    RESTYPE_CREATIONDATA,
    RESTYPE_ENTITY,
    RESTYPE_CLOTH,
    RESTYPE_SHADER,
    RESTYPE_LIGHTPROBE,
    RESTYPE_CAMERAANIM,
    RESTYPE_LIGHTANIM,
    RESTYPE_WRINKLEANIM,
    RESTYPE_POLYSOUP,
    RESTYPE_COMPOUNDOBJECTCD,
    RESTYPE_SOUND_SENSOR_INPUT,
    RESTYPE_VISUAL_SENSOR_INPUT,
    RESTYPE_PROBE_SENSOR_INPUT,
    RESTYPE_PHYSOBJ_STATIC,
    RESTYPE_PHYSOBJ_DYNAMIC,
    RESTYPE_PHYSOBJ_BVH,
    RESTYPE_NAVMESHGRID,
    RESTYPE_ANIMMGR_INFO,
    RESTYPE_ANIMMGR_MOVETREE,
    RESTYPE_ANIMMGR_LAYERS,
    RESTYPE_ANIMMGR_OBJ,
    RESTYPE_ANIMLIGHT,
    RESTYPE_DIRLIGHT,
    RESTYPE_POINTLIGHT,
    RESTYPE_SPOTLIGHT,
    RESTYPE_STRIPLIGHT,
    RESTYPE_LEF,
    RESTYPE_EFFECT_DEFINITION,
    RESTYPE_VFXEFFECT,
    RESTYPE_ARBPATH,
    RESTYPE_PORTAL,
    RESTYPE_BMPFONT,
    RESTYPE_FRONTEND,
    RESTYPE_FILE,
    RESTYPE_HAL9000,
    RESTYPE_FACSANIM,
    RESTYPE_PLATIMGBUT,
    RESTYPE_COVER,
    RESTYPE_COUNT,
};

// What everyone keeps of a resource. It is found by its id alone, which is never used again: a handle that
// outlives its resource finds nothing.
struct GDBHandle
{
    static constexpr std::uint32_t NoId = 0xFFFFFFFF;

    std::uint32_t m_id = NoId;
    Ptr32<GDBEntry> m_pEntry;

    bool IsNone() const { return m_id == NoId; }
};
static_assert(sizeof(GDBHandle) == 8);

// A resource's place in a list of a portal cell; the portal cells keep it.
struct GDBCellLink
{
    GDBCellLink* m_pNext;
    GDBCellLink** m_ppPrevious; // the field that points here; null while in no list
    std::int32_t m_cell;        // -1: none
    GDBEntry* m_pEntry;
};

struct GDBEntry
{
    GDBHandle* m_pOwner; // the handle that Add filled; it stays where it is until the resource is removed
    GDBResType m_type;
    std::int32_t m_subtype; // of an entity its kind, else -1
    std::int32_t m_name;    // index of the full name
    void* m_pData;          // the owner's record
    void (*m_pfnTerminate)(void* data);
    Matrix44 m_transform;
    GDBCellLink m_cells[3];
};

// The registry of everything that is loaded or made: meshes, textures, entities, lights, effects and so on.
// Any thread may call; a look-up allocates nothing.
class GameDB
{
public:
    static constexpr std::size_t MaxName = 256; // a full name, with its NUL

    using TerminateFunction = void (*)(void* data);

    static void Init();
    // Calls no terminate callbacks.
    static void Shutdown();
    // Told of every entry that is about to go, under the database's lock: the portal cells link entries.
    static void SetRemoveCallback(void (*callback)(GDBEntry* entry));

    // Registers a resource and fills the owner's handle. Of two resources with one name, Find knows the
    // later one.
    static void Add(GDBHandle* owner, GDBResType type, const char* fullName, void* data, int subtype = -1,
                    TerminateFunction terminate = nullptr);
    // Forgets a resource, if it is still there; the caller keeps its data.
    static void Remove(const GDBHandle* handle);

    // Fills `out` with no handle when there is no such resource.
    static bool Find(const char* fullName, GDBHandle* out);
    static bool Find(GDBResType type, const char* name, GDBHandle* out);
    // The data itself, for those who need no handle. Null when there is none, and without a name.
    template<class Resource>
    static Resource* FindData(GDBResType type, const char* name)
    {
        GDBHandle handle;
        return name && Find(type, name, &handle) ? static_cast<Resource*>(GetData(&handle)) : nullptr;
    }

    // Null, and the outputs untouched, when the resource is gone.
    static void* GetData(const GDBHandle* handle, GDBResType* typeOut = nullptr, int* subtypeOut = nullptr);
    static GDBEntry* GetEntry(const GDBHandle* handle);
    static const char* GetName(const GDBHandle* handle); // the full name
    // The identity for what never entered a portal cell.
    static bool GetTransform(const GDBHandle* handle, Matrix44* out);

    // Asks the owner, by its terminate callback, to let go of the resource; nothing without a callback.
    // Once only: an owner that leaves the resource registered must not be asked again.
    static void Terminate(const GDBHandle* handle);
    static void TerminateMissions();
    static void TerminateAllEntities();

    // Gives the memory of emptied pools back, when a location or mission is left.
    static void ReleaseUnusedPools();

    // Lists all resources; for a debugging session, which hands in LogHook.
    static void Dump(decltype(LogHook) print = NullFunc);

    static const char* GetPrefix(GDBResType type);
    static GDBResType GetResTypeOfName(const char* fullName); // RESTYPE_NONE when no prefix fits
    // False, with an empty text, when the name does not fit.
    static bool MakeResourceName(GDBResType type, char* buffer, std::size_t size, const char* name);

    // The resources of a type in the order in which they were added. Not locked: walk it only while no
    // other thread adds or removes any.
    static PooledList<GDBEntry>& GetEntries(GDBResType type);
    // While a thread holds it, no other adds or removes a resource.
    static SysMutex* GetMutex();

    // The packs of the game's data, whose chunk names and the resources' names are the same ones.
    static DataMgr& GetDataMgr();
    // The index of a name, added when new.
    static int GetNameId(const char* name);
};
