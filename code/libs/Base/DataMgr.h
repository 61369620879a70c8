#pragma once

#include "Base/IndexedPool.h"
#include "Base/Names.h"

#include <cstddef>
#include <cstdint>
#include <span>

class PackReader;
struct OpenFile;
struct SysMutex;

// A data pack holds named chunks of binary data and the names that they refer to. All numbers are 32-bit
// little-endian:
//
//   size of the string block, then the block: a saved NameTable. The k-th entry is local string k.
//   number of basic strings, then their local strings: names of resources that need no chunk of their own
//   number of chunks, then a DataChunk for each
//   the relocations of all chunks, in chunk order
//   for each heap in ascending order: its chunks, each as gap, data and padding to a multiple of 16

// A chunk's record: the first seven words as they lie in the file, the rest filled by the load.
struct DataChunk
{
    static constexpr std::uint32_t NoName = 0xFFFFFFFF;
    static constexpr std::uint32_t HeapCount = 32;

    std::uint32_t m_name;       // in the file a local string, once loaded an index of the manager's names
    std::uint32_t m_secondName; // the same, or NoName
    std::uint32_t m_size;       // in bytes
    std::uint32_t m_alignment;
    std::uint32_t m_gap;  // bytes left free before the data
    std::uint32_t m_heap; // MemHeapId, below HeapCount
    std::uint32_t m_relocationCount;
    Ptr32<const std::int32_t> m_pRemap;        // the number of local strings, then the name index of each
    Ptr32<const std::uint32_t> m_pRelocations; // offsets of words that name a chunk or string
    Ptr32<std::byte> m_pData;                  // null while only the headers are loaded
};
static_assert(sizeof(DataChunk) == 40);
static_assert(offsetof(DataChunk, m_pData) == 36);

enum DataNameKind : std::int32_t
{
    DATA_NAME_PLAIN = 0,
    DATA_NAME_BASIC = 1, // of a known resource
    DATA_NAME_VALUE = 2, // came with a value
};

// What is known under a name.
struct DataMgrNameRecord
{
    static constexpr std::uint32_t NoValue = 0xFFFFFFFF;

    DataNameKind m_kind = DATA_NAME_PLAIN;
    DataChunk* m_pChunk = nullptr;
    std::uint32_t m_value = NoValue;
};

// What a compaction moved: data from m_oldStart up to m_oldEnd now lies m_distance lower.
struct DataMove
{
    std::uint32_t m_oldStart;
    std::uint32_t m_oldEnd;
    std::uint32_t m_distance;
};

// Loads data packs, finds their chunks by name and turns the names inside their data into addresses.
// Packs come and go in any order, but only the latest takes its names with it: what stays registered under
// a name that came with or after a pack must be gone before the pack is.
class DataMgr
{
public:
    static constexpr int MaxName = 10;

    struct Settings
    {
        MemHeapId m_temporaryHeap;
        int m_nameRecords;
        int m_growth;
        int m_nameBlockSize;
        int m_nameIndexCapacity;
    };

    // The mutex, if any, is held for every change that other threads could see. The name is copied.
    void Init(const char* name, const Settings& settings, SysMutex* mutex = nullptr);
    void Term();
    // Frees all packs and names.
    void Clear();

    // Reads a whole pack and returns its key, or 0 when the file is damaged: then nothing of it stays, and
    // the log names the file. Data of heap `from` (-1: of every heap) goes to heap `to` (-1: stays where it
    // belongs). References are not resolved yet: see FixupPack.
    std::uint32_t Load_Pack(OpenFile* file, int from, int to);
    // Where data of a heap went.
    static int RemapHeap(int heap, int from, int to)
    {
        return to >= 0 && (from == -1 || from == heap) ? to : heap;
    }
    // Reads everything but the data, which stays in the file: see FindChunk. 0 also for a file whose chunks
    // belong to other heaps than these, or want a larger alignment: their data is to be read while the game
    // runs, where it may not fill a heap that others need.
    static constexpr std::uint32_t MaxStreamAlignment = 4096;
    std::uint32_t LoadHeaders_Pack(OpenFile* file, bool byteSwap, std::span<const MemHeapId> heaps);
    void FixupPack(std::uint32_t key);
    void Unload(std::uint32_t key);
    // Moves the pack's video memory data down over free space; `out` stays as it is when there is none to
    // move over. False when the pack has no such data.
    bool CompactData(std::uint32_t key, DataMove* out);

    // The latest pack's chunk of that name, with its place in the file; null when it has none.
    DataChunk* FindChunk(const char* name, std::uint32_t* offset);
    // False when another chunk has the chunk's name already.
    bool RegisterChunk(DataChunk* chunk);
    void UnregisterChunk(DataChunk* chunk);
    // For those who get its data alone, such as load callbacks. 0 without a chunk of that name.
    std::uint32_t GetChunkSize(const char* name);

    // Calls visit(const char* name, DataChunk& chunk) for each chunk that the pack registered.
    template<class Visit>
    void ForEachChunk(std::uint32_t key, Visit visit)
    {
        const char* name;
        DataChunk* chunk;
        for (int i = 0; i < m_packChunks.GetCount(); ++i)
            if (GetPackChunk(i, key, &name, &chunk))
                visit(name, *chunk);
    }

    // Names with a value of the caller's; the index stays until the name goes. A record's address stays too.
    int SetNamedValue(const char* name, std::uint32_t value);
    int FindName(const char* name) const { return m_names.Find(name); } // -1 when absent
    const char* GetName(int index) const { return m_names.GetText(index); }
    const NameTable& GetNames() const { return m_names; }
    DataMgrNameRecord* GetNameRecord(int index); // null for an unused index
    // The name's index, as a reference to it resolves to when no chunk has that name.
    int GetNameId(const char* name);

private:
    struct Pack;
    struct Allocation
    {
        std::uint32_t m_key;
        MemHeapId m_heap;
        void* m_pData; // null in a free entry
        std::uint32_t m_size;
        std::uint32_t m_alignment;
    };
    struct PackChunk
    {
        std::uint32_t m_key;
        DataChunk* m_pChunk; // null in a free entry
    };

    bool ReadStrings(PackReader& reader, Pack& pack);
    bool ReadChunkRecords(PackReader& reader, Pack& pack);
    bool ReadData(PackReader& reader, Pack& pack, int from, int to);
    void* Alloc(std::uint64_t size, std::uint32_t alignment, const char* tagPrefix, MemHeapId heap,
                bool bestFit = false);
    void* AllocForPack(Pack& pack, std::uint64_t size, std::uint32_t alignment, const char* tagPrefix,
                       MemHeapId heap);
    std::uint32_t AddPack(Pack& pack);
    std::uint32_t FinishLoad(const PackReader& reader, Pack& pack, OpenFile* file);
    void ApplyRelocs(const DataChunk& chunk);
    bool GetPackChunk(int index, std::uint32_t key, const char** name, DataChunk** chunk);
    void AddNameRecords();
    int AddName(const char* name, DataNameKind kindIfNew);
    void ForgetCurrentPack();

    static constexpr int TagCount = 4;
    char m_name[MaxName + 1];
    char m_tags[TagCount][32]; // of the name table and the three pools, which keep them by address
    SysMutex* m_pMutex;
    MemHeapId m_temporaryHeap;

    NameTable m_names;
    IndexedPool<DataMgrNameRecord> m_records; // by name index
    IndexedPool<Allocation> m_allocations;
    IndexedPool<PackChunk> m_packChunks;
    std::uint32_t m_latestKey;

    // The latest pack, for FindChunk.
    DataChunk* m_pChunks;
    std::uint32_t m_chunkCount;
    std::uint32_t m_blockOffsets[DataChunk::HeapCount]; // in the file, after its headers alone were loaded

    // What was there before the latest pack, while that one can still be taken back completely.
    std::uint32_t m_restorableKey;
    NameTable::Snapshot m_namesBefore;
    int m_packChunksBefore;
    int m_allocationsBefore;
};
