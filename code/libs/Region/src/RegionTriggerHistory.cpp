/*
 * Counts the triggers of up to ten region names. A further name takes the place of the one that
 * was entered first, whose count is lost.
 */
#include "Region/RegionTriggerHistory.h"

#include "Base/Names.h"

#include <algorithm>
#include <array>

namespace
{
struct Entry
{
    NameKey m_name;
    int m_count = 0;
};
std::array<Entry, 10> s_entries;
std::size_t s_next;

Entry* FindEntry(const NameKey& region)
{
    const auto found = std::ranges::find(s_entries, region, &Entry::m_name);
    return found == s_entries.end() ? nullptr : &*found;
}
}

void RegionTriggerHistory::Reset()
{
    s_entries.fill({ "None", 0 });
    s_next = 0;
}

void RegionTriggerHistory::Add(const NameKey& region)
{
    if (Entry* const entry = FindEntry(region))
        ++entry->m_count;
    else
        s_entries[s_next++ % s_entries.size()] = { region, 1 };
}

int RegionTriggerHistory::GetCount(const NameKey& region)
{
    const Entry* const entry = FindEntry(region);
    return entry ? entry->m_count : 0;
}
