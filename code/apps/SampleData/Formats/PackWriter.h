#pragma once

#include "Base/MemMgr.h"
#include "GameDB/GameDB.h"
#include "SampleData/Formats/DataBlock.h"

#include <cstdint>
#include <list>
#include <map>
#include <string>
#include <vector>

struct ChunkOptions
{
    MemHeapId m_heap = HEAP_MAIN; // of the location's packs, the load puts it into the location's heap
    std::uint32_t m_alignment = 16;
    std::string m_secondName = {};
};

// A chunk without a resource of its own, for what the data of others points to: refer to it by its name.
struct PackPart
{
    std::string m_name;
    DataBlock& m_data;
};

// Writes a data pack. Each type of resource has a function that fills its data; a pack is then a few lines:
//
//     PackWriter pack;
//     pack.Add(RESTYPE_FILE, "impacts.txt").AddText("stone=spark");
//     pack.SaveCompressed("room.bin.gz");
class PackWriter
{
public:
    // A new chunk, to be filled. Its address stays.
    DataBlock& Add(GDBResType type, const std::string& name, const ChunkOptions& options = {});
    DataBlock& Add(const std::string& fullName, const ChunkOptions& options = {});
    const DataBlock* Find(GDBResType type, const std::string& name) const; // null without that chunk

    bool Has(GDBResType type, const std::string& name) const; // for what several things share

    // The owner's name tells the parts of different packs apart: begin it with the owner's type, but without
    // the colon that would make it a resource.
    PackPart AddPart(const std::string& owner, const ChunkOptions& options = {});

    // The name of a resource that data may refer to though no chunk has it.
    void AddBasicName(const std::string& fullName);

    std::vector<std::byte> Write() const;
    // False when the file cannot be written.
    bool Save(const std::string& path) const;
    bool SaveCompressed(const std::string& path) const; // for names that end in ".gz"

private:
    struct Chunk
    {
        std::string m_fullName;
        ChunkOptions m_options;
        DataBlock m_data;
    };

    std::list<Chunk> m_chunks;
    std::vector<std::string> m_basicNames;
    std::map<std::string, int> m_partCounts;
};
