#pragma once

#include <cstddef>
#include <cstdint>

struct PersistentDataChunk
{
    int AddS32(const char* name); // also finds one
    void SetS32(int index, std::int32_t value);
    bool GetS32(int index, std::int32_t* out) const;
};

// The variables of the missions that the save file keeps, in chunks of one mission each.
class PersistentDataMgr
{
public:
    static void Init();
    static void Reset(); // Init follows, but for the end of the program

    static PersistentDataChunk* GetGlobalChunk();

    static std::uint32_t GetSaveSize(); // in bytes
    static int GetChunkCount();
    static void SaveChunks(void* buffer);
    static bool LoadChunks(const void* buffer, int count, std::size_t size); // false for damaged data
};
