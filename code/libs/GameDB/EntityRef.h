#pragma once

#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// Whether an entry of the database is an entity whose record is a T. A type tells by its `Kind`; one that
// shares its kind also by `static void Terminate(void*)`, the callback that it registers. The common record
// of a family of types has `static bool Matches(const GDBEntry&)` instead. The `Kind` goes first, since a
// member of the family inherits that function.
template<class T>
bool IsEntityOfType(const GDBEntry& entry)
{
    if (entry.m_type != RESTYPE_ENTITY)
        return false;
    if constexpr (!requires { T::Kind; })
        return T::Matches(entry);
    else if constexpr (IsSharedEntityKind(T::Kind))
        return entry.m_subtype == T::Kind && entry.m_pfnTerminate == &T::Terminate;
    else
        return entry.m_subtype == T::Kind;
}

// How an entity is remembered beyond a frame. It is looked up at each use, so it may go at any time:
//
//     m_gate = EntityRef<AnimPhysObj>::Find("Gate");
//     ...
//     if (AnimPhysObj* gate = m_gate.Get())
//
// Main thread, or the loading thread while a location is loaded.
template<class T>
class EntityRef
{
public:
    EntityRef() = default;
    EntityRef(const GDBHandle& handle) : m_handle(handle) {}

    // By the entity's name, without its prefix.
    static EntityRef Find(const char* name)
    {
        EntityRef found;
        GameDB::Find(RESTYPE_ENTITY, name, &found.m_handle);
        return found;
    }

    // Null when the entity is gone, or of another type.
    T* Get() const
    {
        const GDBEntry* entry = m_handle.IsNone() ? nullptr : GameDB::GetEntry(&m_handle);
        return entry && IsEntityOfType<T>(*entry) ? static_cast<T*>(entry->m_pData) : nullptr;
    }

    const GDBHandle& GetHandle() const { return m_handle; }
    bool Is(const GDBHandle& handle) const { return !m_handle.IsNone() && m_handle.m_id == handle.m_id; }
    void Clear() { m_handle = {}; }

private:
    GDBHandle m_handle;
};
