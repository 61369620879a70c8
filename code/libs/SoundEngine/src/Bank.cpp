/*
 * Checks a sound bank once as a whole, then hands out records, waves and labels in place, without
 * copying. FindDamage tests sizes, ranges, order and numbers, and returns the first fault as text,
 * or null. The lookups and the getters that follow test none of this again, so they may be called
 * only on a bank that passed.
 */
#include "Bank.h"

#include <algorithm>
#include <cmath>
#include <cstring>

using namespace AK::Internal;

namespace
{
// The sum is made in 64 bits so that large 32-bit fields cannot wrap: 0xFFFFFFF0 + 0x20 would
// become 0x10 and seem to fit.
bool Fits(std::uint64_t first, std::uint64_t count, std::uint64_t total)
{
    return first + count <= total;
}

template<class Record>
bool IsSorted(std::span<const Record> table)
{
    return std::ranges::is_sorted(table, {}, &Record::m_id);
}

template<class Record>
const Record* FindById(std::span<const Record> table, AkUniqueID id)
{
    // Gives the first record whose id is not below the one wanted, so the id must still be
    // compared: among 3, 7 and 9, a search for 8 stops at 9 and returns null.
    const auto found = std::ranges::lower_bound(table, id, {}, &Record::m_id);
    return found != table.end() && found->m_id == id ? &*found : nullptr;
}

bool IsUsable(const BankVolume& volume)
{
    // The parameter's value is divided by m_full, so that must be finite and above zero. Without a
    // parameter it is not looked at.
    return volume.m_parameter == 0 || (std::isfinite(volume.m_full) && volume.m_full > 0);
}
}

template<class Record>
bool Bank::Holds(const BankTable& table) const
{
    // Records are read in place, so the offset must suit their alignment. The count is widened
    // before the product: 0x10000000 actions of 16 bytes make 2^32, which is 0 in 32 bits.
    return table.m_offset % alignof(Record) == 0 &&
           Fits(table.m_offset, std::uint64_t(table.m_count) * sizeof(Record), GetSize());
}

bool Bank::IsWhole(const BankSound& sound) const
{
    // The wave is measured in bytes of the bank, the markers in entries of their table.
    return Fits(sound.m_waveOffset, sound.m_waveSize, GetSize()) &&
           Fits(sound.m_firstMarker, sound.m_markerCount, GetHeader().m_markers.m_count) &&
           std::isfinite(sound.m_gain) && std::isfinite(sound.m_range) && IsUsable(sound.m_volume);
}

bool Bank::IsWhole(const BankMarker& marker) const
{
    // The label is later read as a C string, so its terminator must lie inside the bank too.
    return marker.m_labelOffset < GetSize() &&
           memchr(&m_bytes[marker.m_labelOffset], 0, GetSize() - marker.m_labelOffset);
}

const char* Bank::FindDamage() const
{
    // The size comes first, as the tag can be read only if a whole header is there.
    if (GetSize() < sizeof(BankHeader) || GetHeader().m_tag != BankHeader::Tag)
        return "it is no bank";
    const BankHeader& header = GetHeader();
    if (header.m_version != BankHeader::Version)
        return "its version is unknown";
    // Must precede every GetTable below, which would otherwise reach past the bank.
    if (!Holds<BankBus>(header.m_buses) || !Holds<BankSound>(header.m_sounds) ||
        !Holds<BankMarker>(header.m_markers) || !Holds<BankChoice>(header.m_choices) ||
        !Holds<BankRow>(header.m_rows) || !Holds<BankEvent>(header.m_events) ||
        !Holds<BankAction>(header.m_actions))
        return "a table lies outside it";

    const auto sounds = GetTable<BankSound>(header.m_sounds);
    const auto choices = GetTable<BankChoice>(header.m_choices);
    const auto events = GetTable<BankEvent>(header.m_events);
    // FindById searches these three by halves and would miss ids in an unsorted table. Equal ids
    // pass, and the first of them is found.
    if (!IsSorted(sounds) || !IsSorted(choices) || !IsSorted(events))
        return "a table is out of order";
    for (const BankBus& bus : GetBuses())
        if (!IsUsable(bus.m_volume))
            return "a bus is damaged";
    for (const BankSound& sound : sounds)
        if (!IsWhole(sound))
            return "a sound is damaged";
    for (const BankMarker& marker : GetTable<BankMarker>(header.m_markers))
        if (!IsWhole(marker))
            return "a label lies outside it";
    for (const BankChoice& choice : choices)
        if (choice.m_kind > ChoiceKind::Argument ||
            !Fits(choice.m_firstRow, choice.m_rowCount, header.m_rows.m_count))
            return "a choice is damaged";
    for (const BankEvent& event : events)
        if (!Fits(event.m_firstAction, event.m_actionCount, header.m_actions.m_count))
            return "an event is damaged";
    for (const BankAction& action : GetTable<BankAction>(header.m_actions))
        if (action.m_kind > ActionKind::SetState)
            return "an action is unknown";
    return nullptr;
}

const BankSound* Bank::FindSound(AkUniqueID id) const
{
    return FindById(GetTable<BankSound>(GetHeader().m_sounds), id);
}

const BankChoice* Bank::FindChoice(AkUniqueID id) const
{
    return FindById(GetTable<BankChoice>(GetHeader().m_choices), id);
}

const BankEvent* Bank::FindEvent(AkUniqueID id) const
{
    return FindById(GetTable<BankEvent>(GetHeader().m_events), id);
}

std::span<const BankAction> Bank::GetActions(const BankEvent& event) const
{
    // The event must come from this same bank, since it holds an index into this bank's actions. A
    // count of 0 gives an empty span.
    return GetTable<BankAction>(GetHeader().m_actions).subspan(event.m_firstAction, event.m_actionCount);
}

std::span<const BankRow> Bank::GetRows(const BankChoice& choice) const
{
    return GetTable<BankRow>(GetHeader().m_rows).subspan(choice.m_firstRow, choice.m_rowCount);
}

std::span<const BankMarker> Bank::GetMarkers(const BankSound& sound) const
{
    return GetTable<BankMarker>(GetHeader().m_markers).subspan(sound.m_firstMarker, sound.m_markerCount);
}

std::span<const std::byte> Bank::GetWave(const BankSound& sound) const
{
    return std::span(m_bytes).subspan(sound.m_waveOffset, sound.m_waveSize);
}

const char* Bank::GetLabel(const BankMarker& marker) const
{
    // Points into the bank's own bytes, so it is good only as long as they are.
    return reinterpret_cast<const char*>(&m_bytes[marker.m_labelOffset]);
}
