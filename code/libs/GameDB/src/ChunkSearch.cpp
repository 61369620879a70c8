#include "GameDB/ChunkSearch.h"

#include "Base/DataMgr.h"
#include "GameDB/GameDBLock.h"

std::uint32_t GetSizeOfChunkAt(const void* address, GDBResType type)
{
    // Not by the database: a resource may come into it only after the one that refers to it. Chunks are filed
    // by name, not by address. Those that belong together have neighbouring names, so the
    // search spreads from the last find.
    static int s_lastFind;

    if (!address)
        return 0;
    const GameDBLock lock;
    DataMgr& data = GameDB::GetDataMgr();
    const int nameCount = data.GetNames().GetNextFreeIndex();
    for (int distance = 0; distance <= s_lastFind || s_lastFind + distance < nameCount; ++distance)
        for (const int name : { s_lastFind + distance, s_lastFind - distance })
        {
            const DataMgrNameRecord* const record = data.GetNameRecord(name);
            const DataChunk* const chunk = record ? record->m_pChunk : nullptr;
            // An empty chunk shares its address with the next.
            if (chunk && chunk->m_pData.Get() == address && chunk->m_size > 0 &&
                (type == RESTYPE_NONE || GameDB::GetResTypeOfName(data.GetName(name)) == type))
            {
                s_lastFind = name;
                return chunk->m_size;
            }
        }
    return 0;
}
