#include "AnimMgr/src/Resources/PackReferences.h"

#include "Base/SysMgr.h"

bool PackReferences::IsChunkAt(const void* address, std::uint64_t count, std::size_t recordSize,
                               GDBResType type)
{
    // Chunks are filed by name, not by address. Those that belong together have neighbouring names, so the
    // search spreads from the last find.
    static int s_lastFind;

    SysLock lock(GameDB::GetMutex());
    DataMgr& data = GameDB::GetDataMgr();
    const auto matches = [&](int name)
    {
        const DataMgrNameRecord* const record = data.GetNameRecord(name);
        const DataChunk* const chunk = record ? record->m_pChunk : nullptr;
        return chunk && chunk->m_pData.Get() == address && count <= chunk->m_size / recordSize &&
               (type == RESTYPE_NONE || GameDB::GetResTypeOfName(data.GetName(name)) == type);
    };
    const int nameCount = data.GetNames().GetNextFreeIndex();
    for (int distance = 0; distance <= s_lastFind || s_lastFind + distance < nameCount; ++distance)
        for (const int name : { s_lastFind + distance, s_lastFind - distance })
            if (matches(name))
            {
                s_lastFind = name;
                return true;
            }
    return false;
}
