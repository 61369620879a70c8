#pragma once

#include "Base/DataMgr.h"
#include "GameDB/GameDB.h"

#include <cstdint>

// A loaded pack whose resources are registered.
struct StreamPack;

// Turns data packs into resources. Each subsystem names the functions that prepare and register the data of
// its types, and those that take it back.
class StreamMgr
{
public:
    // Called for each chunk of the type, in the order of registration, on the thread that loads. The name is
    // the full one; `heap` is where the data lies, -1 on unloading.
    using Callback = void (*)(GDBResType type, const char* name, void* data, int heap);
    // Called after data of a pack has moved, so that owners can move their pointers.
    using CompactFixupCallback = void (*)(GDBResType type, const char* name, void* data, int one,
                                          const DataMove* move);

    static void Init();
    // Unloads what is still loaded.
    static void Shutdown();

    static void RegisterLoadCallback(GDBResType type, Callback callback);
    static void RegisterUnloadCallback(GDBResType type, Callback callback);
    static void RegisterCompactFixupCallback(GDBResType type, CompactFixupCallback callback);
    static void UnregisterLoadCallback(GDBResType type, Callback callback);
    static void UnregisterUnloadCallback(GDBResType type, Callback callback);
    static void UnregisterCompactFixupCallback(GDBResType type, CompactFixupCallback callback);

    // Loads a pack and its resources. The name stands without ".gz": a compressed file of that name comes
    // first. Data of heap `from` (-1: of every heap) goes to heap `to` (-1: stays where it belongs): (-1, -1)
    // for the global data, (0, 5) for all that goes with a location. Null when the file is missing or
    // damaged.
    static StreamPack* LoadFile(const char* name, int from, int to);
    // In two steps, to have several packs in memory before their resources refer to each other. The first
    // remaps (0, 5) and returns the pack's key, 0 when the file is missing or damaged.
    static std::uint32_t ReadPackFile(const char* name);
    // Tells a damaged file from a missing one, after either of the two loads has failed.
    static bool HasFile(const char* name);
    static StreamPack* RegisterPack(std::uint32_t key, int from, int to);

    static void Unload(StreamPack* pack);
    static void CompactPack(StreamPack* pack);
};
