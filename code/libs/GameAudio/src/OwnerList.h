#pragma once

#include "GameDB/GameDB.h"

// An entry of the lists in which entities leave a record with a manager. Both lie in the entity.
template<class Record>
struct Owned
{
    const GDBHandle* m_pOwner;
    Record* m_pRecord;
};

inline const GDBHandle* GetOwner(const GDBHandle* handle)
{
    return handle;
}

template<class Record>
const GDBHandle* GetOwner(const Owned<Record>& entry)
{
    return entry.m_pOwner;
}

// The first entry of that entity; null without one.
template<class Entry>
Entry* FindOwned(PooledList<Entry>& list, const GDBHandle* owner)
{
    for (Entry& entry : list)
        if (GetOwner(entry)->m_id == owner->m_id)
            return &entry;
    return nullptr;
}

template<class Entry>
void RemoveOwned(PooledList<Entry>& list, const GDBHandle* owner)
{
    if (Entry* const entry = FindOwned(list, owner))
        list.Remove(entry);
}
