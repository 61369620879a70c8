/*
 * Takes a region into the entity database and its list, and out of them again. RegisterRegion
 * hands the database a callback to Remove, so both ways of ending a region run the same steps. The
 * rest reads values from a region's node or its mailbox.
 */
#include "GameSys/EventSys.h"
#include "Region/src/RegionLocal.h"
#include "SoundEngine/SoundEngine.h"

#include <utility>

bool RegionRecord::Matches(const GDBEntry& entry)
{
    return entry.m_subtype == KIND_REGION || entry.m_subtype == KIND_EVENT_REGION;
}

bool RegionRecord::IsOfType(const GDBEntry& entry, const RegionType& type)
{
    // A type is known by the address of its RegionType. The data is read as a region only after
    // the subtype has been checked.
    return Matches(entry) && static_cast<const RegionRecord*>(entry.m_pData)->m_pType == &type;
}

void RegionRecord::Remove()
{
    // The flag goes up first, so a call that comes back here during Term does nothing.
    if (std::exchange(m_removed, true))
        return;
    // Term still finds the region's handle in the database.
    if (m_pCallbacks->m_pfnTerm)
        m_pCallbacks->m_pfnTerm(*this);
    GameDB::Remove(&m_handle);
    // Must stay last: outside a walk this frees the region.
    RegionMgr::RemoveRegion(this);
}

void RegisterRegion(RegionRecord* region, const NamedData& node)
{
    region->m_name = ReadName(node, "Name");
    EntityFactory::AddEntity(&node, region, &region->m_handle, region->m_pType->m_kind,
                             [](void* data) { static_cast<RegionRecord*>(data)->Remove(); });
    RegionMgr::AddRegion(region);
}

bool IsMadeByTheLoad(const NamedData& node)
{
    return node.StringEquals("Creation", "Immediate");
}

bool IsAskedToGo(const RegionRecord& region)
{
    alignas(16) char buffer[EventSys::MaxMessageSize];
    // Messages of other kinds are dropped. Reading stops at the first request to go.
    while (!region.m_removed && EventSys::Receive(&region.m_handle, buffer))
        if (reinterpret_cast<const EventSysMessage*>(buffer)->m_kind == MESSAGE_DELETE_REGION)
            return true;
    return false;
}

NameKey ReadName(const NamedData& node, const NameKey& key, const char* defaultText)
{
    return node.GetText(key, defaultText);
}

NameKey ReadItem(const NamedData& node, const char* key, int index, const char* defaultText)
{
    return ReadName(node, NameKey::MakeIndexed(key, index), defaultText);
}

std::uint32_t ReadSoundEvent(const NamedData& node, const char* key)
{
    return AK::SoundEngine::GetIDFromString(node.GetStringText(key));
}

bool ReadStartEnabled(const NamedData& node)
{
    // A number other than 1, such as 0.5, leaves the region disabled.
    return node.GetFloat("StartEnabled") == 1;
}
