/*
 * Loads packs into the game database's DataMgr and tells the registered callbacks about each
 * chunk, chosen by the resource type in its name. LoadFile reads and registers in one go;
 * ReadPackFile and RegisterPack do the two halves apart. Unload and CompactPack send their own
 * callbacks over the same chunks. The callback lists and the pack list are shared by all callers,
 * and Init must set them up before anything is registered.
 */
#include "Base/StreamMgr.h"

#include "Base/FileMgr.h"
#include "Base/PooledList.h"

struct StreamPack
{
    std::uint32_t m_flag; // always 0
    // Finds the pack's chunks in the DataMgr; 0 stands for a failed load and gets no StreamPack.
    std::uint32_t m_key;
};

namespace
{
// Holds one list of functions per resource type. The type is used directly as an array index, so
// it must be below RESTYPE_COUNT.
template<class Function>
class CallbackLists
{
public:
    void Init(const char* name)
    {
        for (PooledList<Function>& list : m_lists)
            list.Init(name, HEAP_MAIN, 8);
    }
    void Reset()
    {
        for (PooledList<Function>& list : m_lists)
            list.Reset();
    }
    // Duplicates are not checked: a function registered twice is called twice.
    void Register(GDBResType type, Function function) { m_lists[type].PushBack(function); }
    void Unregister(GDBResType type, Function function)
    {
        // Goes on after a match, so all registrations of the function are removed.
        for (Function& entry : m_lists[type])
            if (entry == function)
                m_lists[type].Remove(&entry);
    }

    // Calls all functions of the type that the name tells; a name without a known prefix has none.
    template<class... Arguments>
    void Call(const char* name, void* data, Arguments... arguments)
    {
        const GDBResType type = GameDB::GetResTypeOfName(name);
        if (type == RESTYPE_NONE)
            return;
        for (Function function : m_lists[type])
            function(type, name, data, arguments...);
    }

private:
    PooledList<Function> m_lists[RESTYPE_COUNT];
};

CallbackLists<StreamMgr::Callback> s_load;
CallbackLists<StreamMgr::Callback> s_unload;
CallbackLists<StreamMgr::CompactFixupCallback> s_compactFixup;
PooledList<StreamPack> s_packs;

// Tries the name with ".gz" first, so a compressed pack wins over a plain one beside it.
OpenFile* OpenPack(const char* name)
{
    char compressedName[MaxFilePath];
    // snprintf returns the full length without the NUL, so a result of MaxFilePath or more means
    // the name was cut. Such a name is tried without the suffix alone.
    const int length = snprintf(compressedName, sizeof compressedName, "%s.gz", name);
    OpenFile* const file =
        length < 0 || length >= MaxFilePath ? nullptr : FileMgr::Open(compressedName, FILES_ANYWHERE, "rb");
    return file ? file : FileMgr::Open(name, FILES_ANYWHERE, "rb");
}

std::uint32_t ReadPack(const char* name, int from, int to)
{
    OpenFile* const file = OpenPack(name);
    if (!file)
        return 0;
    const std::uint32_t key = GameDB::GetDataMgr().Load_Pack(file, from, to);
    FileMgr::Close(file);
    return key;
}
}

void StreamMgr::Init()
{
    s_load.Init("StreamMgr:Callbacks list");
    s_unload.Init("StreamMgr:UnloadCallbacks list");
    s_compactFixup.Init("StreamMgr:CompactFixupCallbacks list");
    s_packs.Init("StreamMgr::Loads", HEAP_MAIN, 10);
}

void StreamMgr::Shutdown()
{
    // Packs go before the lists are reset, since the unload callbacks are still needed. Unload
    // removes the pack from the list, which lets the loop end.
    while (StreamPack* pack = s_packs.GetFirst())
        Unload(pack);
    s_load.Reset();
    s_unload.Reset();
    s_compactFixup.Reset();
    s_packs.Reset();
}

void StreamMgr::RegisterLoadCallback(GDBResType type, Callback callback)
{
    s_load.Register(type, callback);
}

void StreamMgr::RegisterUnloadCallback(GDBResType type, Callback callback)
{
    s_unload.Register(type, callback);
}

void StreamMgr::RegisterCompactFixupCallback(GDBResType type, CompactFixupCallback callback)
{
    s_compactFixup.Register(type, callback);
}

void StreamMgr::UnregisterLoadCallback(GDBResType type, Callback callback)
{
    s_load.Unregister(type, callback);
}

void StreamMgr::UnregisterUnloadCallback(GDBResType type, Callback callback)
{
    s_unload.Unregister(type, callback);
}

void StreamMgr::UnregisterCompactFixupCallback(GDBResType type, CompactFixupCallback callback)
{
    s_compactFixup.Unregister(type, callback);
}

StreamPack* StreamMgr::LoadFile(const char* name, int from, int to)
{
    const std::uint32_t key = ReadPack(name, from, to);
    return key == 0 ? nullptr : RegisterPack(key, from, to);
}

// The key goes to RegisterPack later. The callbacks there get a heap worked out from its own
// `from` and `to`, so these should match the pair used here.
std::uint32_t StreamMgr::ReadPackFile(const char* name)
{
    return ReadPack(name, HEAP_MAIN, HEAP_LOCATION_BIN);
}

bool StreamMgr::HasFile(const char* name)
{
    // Finds the same files as a load would, and closes the file again at once.
    OpenFile* const file = OpenPack(name);
    return file && FileMgr::Close(file);
}

StreamPack* StreamMgr::RegisterPack(std::uint32_t key, int from, int to)
{
    DataMgr& dataMgr = GameDB::GetDataMgr();
    // The chunks must be fixed up before the load callbacks see their data.
    dataMgr.FixupPack(key);
    StreamPack* pack = s_packs.PushBack({ 0, key });
    dataMgr.ForEachChunk(key, [&](const char* name, DataChunk& chunk)
                         { s_load.Call(name, chunk.m_pData, DataMgr::RemapHeap(chunk.m_heap, from, to)); });
    return pack;
}

void StreamMgr::Unload(StreamPack* pack)
{
    DataMgr& dataMgr = GameDB::GetDataMgr();
    // The callbacks run while the data still exists, and get -1 in place of a heap. The pack
    // pointer is invalid once this function returns.
    dataMgr.ForEachChunk(pack->m_key,
                         [](const char* name, DataChunk& chunk) { s_unload.Call(name, chunk.m_pData, -1); });
    dataMgr.Unload(pack->m_key);
    s_packs.Remove(pack);
}

void StreamMgr::CompactPack(StreamPack* pack)
{
    DataMgr& dataMgr = GameDB::GetDataMgr();
    DataMove move = {};
    // If CompactData reports false, no callback is called.
    if (!dataMgr.CompactData(pack->m_key, &move))
        return;
    dataMgr.ForEachChunk(pack->m_key,
                         [&](const char* name, DataChunk& chunk) {
                             // The callbacks see the chunk's pointer as it is after compacting.
                             // The move lives on this stack, so they must not keep its address.
                             s_compactFixup.Call(name, chunk.m_pData, 1, const_cast<const DataMove*>(&move));
                         });
}
