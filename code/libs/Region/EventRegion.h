#pragma once

#include "Region/BaseRegion.h"
#include "Region/EventRecord.h"

// Fires events when its trigger enters, stays or leaves, or when enough spells have flown into it.
struct EventRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:EventRegion", REGIONS_EVENT,
                                         SERVES_IS_INSIDE | SERVES_SET_TRIGGER, KIND_EVENT_REGION };
    static constexpr int Kind = KIND_EVENT_REGION;

    bool m_active = false;       // delayed events run out even while it is not
    bool m_forcedInside = false; // by scripts

    static bool Create(const NamedData* node, GDBHandle* out);

    // An event's keys are array items. `indices` holds their element numbers, the outermost first, and
    // `level` is the place of the last one; -1 reads plain keys.
    static void ReadEvent(const NamedData& node, EventRecord* out, const int* indices, int level);
    static void ReadEvent(const NamedData& node, EventRecord* out, int index)
    {
        ReadEvent(node, out, &index, 0);
    }
    // Performs it or sends it, now. One whose target is missing becomes one-shot. The record is not touched
    // once a receiver has it: that may end the record's owner.
    static void TriggerEvent(EventRecord* event);
    static bool PerformAction(const EventRecord& event); // false: it is a message for its target
    static EventLogicLabel ParseLogicLabel(const NameKey& name);

    void HandleEvent(const EventRecord& event); // "Activate" or "Deactivate"
};
