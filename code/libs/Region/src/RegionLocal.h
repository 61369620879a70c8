#pragma once

#include "Entity/EntityRecord.h"
#include "Region/RegionMgr.h"

#include <span>
#include <type_traits>

// What the types of regions share. A type is a record with a `Type`, an `Update` and a `DebugDraw`, mostly
// those of BaseRegion, and what it needs of:
//
//     bool Init(const NamedData& node);  // its own keys; false: no region after all
//     void PostCreate();                 // finds other entities; it may run twice
//     void OnLiveEdit(const NamedData& node);
//     bool IsInside() const;
//     void Term();                       // when it is ended; the destructor runs when it is freed

// With those that were ended during the current update.
PooledList<RegionRecord*>& GetRegionList(RegionList list);

// The first living region of a list that meets the condition, which must not end any.
template<class T = RegionRecord, class Condition>
T* FindRegionIf(RegionList list, Condition condition)
{
    for (RegionRecord* const region : GetRegionList(list))
        if (!region->m_removed && condition(static_cast<T&>(*region)))
            return static_cast<T*>(region);
    return nullptr;
}

template<class T>
constexpr RegionCallbacks MakeRegionCallbacks()
{
    RegionCallbacks slots = {};
    slots.m_pfnUpdate = [](RegionRecord& region) { static_cast<T&>(region).Update(); };
    slots.m_pfnDebugDraw = [](const RegionRecord& region) { static_cast<const T&>(region).DebugDraw(); };
    if constexpr (requires { &T::IsInside; })
        slots.m_pfnIsInside = [](const RegionRecord& region)
        { return static_cast<const T&>(region).IsInside(); };
    if constexpr (requires { &T::PostCreate; })
        slots.m_pfnPostCreate = [](RegionRecord& region) { static_cast<T&>(region).PostCreate(); };
    if constexpr (requires { &T::OnLiveEdit; })
        slots.m_pfnOnLiveEdit = [](RegionRecord& region, const NamedData& node)
        { static_cast<T&>(region).OnLiveEdit(node); };
    if constexpr (requires { &T::Term; })
        slots.m_pfnTerm = [](RegionRecord& region) { static_cast<T&>(region).Term(); };
    slots.m_pfnFree = [](RegionRecord& record)
    {
        T* const region = static_cast<T*>(&record);
        region->~T();
        MemMgr::Free(region, HEAP_MISSION);
    };
    return slots;
}

// Enters it in the database and in its list.
void RegisterRegion(RegionRecord* region, const NamedData& node);
// Else it is made during the game, and no load will tell it that the other entities are there.
bool IsMadeByTheLoad(const NamedData& node);

template<class T>
bool CreateRegion(const NamedData* node, GDBHandle* out)
{
    static constexpr RegionCallbacks Callbacks = MakeRegionCallbacks<T>();
    T* const region = AllocEntity<T>(T::Type.m_pTag);
    region->m_pType = &T::Type;
    region->m_pCallbacks = &Callbacks;
    RegisterRegion(region, *node);
    if constexpr (std::is_base_of_v<BaseRegion, T>)
        region->Read(*node);
    if constexpr (requires { &T::Init; })
        if (!region->Init(*node))
        {
            region->Remove();
            return false;
        }
    if (Callbacks.m_pfnPostCreate && !IsMadeByTheLoad(*node))
        Callbacks.m_pfnPostCreate(*region);
    if (out)
        *out = region->m_handle;
    return true;
}

// Empties the region's mailbox; true when a message in it asks the region to go.
bool IsAskedToGo(const RegionRecord& region);

// As a key that compares by its text, however short that is.
NameKey ReadName(const NamedData& node, const NameKey& key, const char* defaultText = "");
NameKey ReadItem(const NamedData& node, const char* key, int index, const char* defaultText = "");
std::uint32_t ReadSoundEvent(const NamedData& node, const char* key); // 0: none
bool ReadStartEnabled(const NamedData& node);
