/*
 * Turns an event's keys in the level data into an EventRecord. ReadEvent wraps the node and the
 * array indices in EventItems, which adds the indices to each key, and reads the fields that all
 * events share. The action's name then selects a row of a table, and ReadParameters copies the
 * values of that row's keys into the general fields. Boss commands go through a table of their
 * own, and logic messages get a label instead. Unknown or incomplete data is logged, but the
 * record is still filled as far as possible.
 */
#include "Base/Log.h"
#include "GameUtils/Difficulty.h"
#include "GameUtils/GameSettings.h"
#include "Region/EventRegion.h"
#include "Region/src/EventLocal.h"
#include "Region/src/RegionLocal.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace
{
// The keys that an action takes its parameters from.
struct ActionKeys
{
    // A null key means that the action has no such parameter; the record's field then keeps its
    // default.
    const char* m_pAction;
    const char* m_pName = nullptr;
    const char* m_pValue = nullptr;
    const char* m_pSecondValue = nullptr;
    const char* m_pFlag = nullptr;
};

constexpr ActionKeys Actions[] = {
    { .m_pAction = "StartTimeline", .m_pName = "Timeline", .m_pFlag = "UpdateListenerPosition" },
    { .m_pAction = "MissionTriggerTimeline", .m_pValue = "DataParameter" },
    { "QueueMusic", "ValidSpells" }, // the editor has no field of its own for it
    { "PlaySFX", "SFXName" },
    { "TurnOffVFX", "VFXName" },
    { "PanCameraToTarget", "TargetObject", "PanDuration", "PanBlendTime" },
    { "TriggerFCAAnimation", "Animation" },
    { .m_pAction = "PlayerCastSpell", .m_pFlag = "RequireButtonPress" },
    { "PanCameraToTargetOn", "TargetObject" },
    { "PanCameraToTargetOff", "TargetObject" },
    { .m_pAction = "SetCameraSpeed", .m_pValue = "Speed" },
    { .m_pAction = "SetCameraShake", .m_pValue = "Magnitude", .m_pSecondValue = "Duration" },
};

// Commands without parameters are listed too, because ReadBossCommand reports any that has no row
// as unknown.
constexpr ActionKeys BossCommands[] = {
    { "FlitstrideToLocator", "FlitstrideLocation", "FlitstrideDelay" },
    { "CastAtTargets" },
    { .m_pAction = "MalgrithHit", .m_pValue = "Damage" },
    { .m_pAction = "ApplyDamage", .m_pValue = "Damage" },
    { "SetSplinePath", "SplinePath" },
    { "PlayAnimation", "Animation" },
    { "StopMalgrith" },
};

// One event's items of a node's arrays.
class EventItems
{
public:
    // The depth is one more than the level: level -1 gives depth 0 and thus plain keys, level 1
    // uses indices[0] and indices[1]. The node is held by reference and must outlive this object.
    EventItems(const NamedData& node, const int* indices, int level)
        : m_node(node), m_depth(std::clamp(level + 1, 0, NameKey::MaxIndices))
    {
        std::copy_n(indices, m_depth, m_indices);
    }

    // Those one level deeper.
    EventItems GetElement(int index) const
    {
        // Extends a copy, so the caller can go on using its own items for the next element. From
        // indices {2}, GetElement(3) makes {2, 3}.
        EventItems element = *this;
        element.m_indices[element.m_depth++] = index;
        return element;
    }

    bool Has(const char* key) const { return m_node.Has(GetKey(key)); }
    NameKey GetName(const char* key, const char* absent = "") const
    {
        return ReadName(m_node, GetKey(key), absent);
    }
    float GetFloat(const char* key) const { return m_node.GetFloat(GetKey(key)); }
    int GetInt(const char* key) const { return m_node.GetInt(GetKey(key)); }
    bool GetBool(const char* key) const { return m_node.GetBool(GetKey(key)); }

private:
    NameKey GetKey(const char* key) const { return NameKey::MakeIndexed(key, m_indices, m_depth); }

    const NamedData& m_node;
    int m_depth;
    // The extra place lets GetElement add an index even at the full depth without writing past the
    // array.
    int m_indices[NameKey::MaxIndices + 1] = {};
};

// False when the table does not have the action.
bool ReadParameters(const EventItems& items, std::span<const ActionKeys> table, EventRecord* event)
{
    const auto keys =
        std::ranges::find_if(table, [&](const ActionKeys& row) { return event->m_action == row.m_pAction; });
    // Not an error in itself: for ordinary events it may be an action without parameters or a
    // message known only to its target.
    if (keys == table.end())
        return false;
    if (keys->m_pName)
        event->m_name = items.GetName(keys->m_pName);
    if (keys->m_pValue)
        event->m_value = items.GetFloat(keys->m_pValue);
    if (keys->m_pSecondValue)
        event->m_secondValue = items.GetFloat(keys->m_pSecondValue);
    if (keys->m_pFlag)
        event->m_flag = items.GetBool(keys->m_pFlag);
    return true;
}

void ReadCasts(const EventItems& items, EventRecord* event)
{
    int count = 0;
    // Counts first, since the array is allocated in one piece. The first element without a
    // "Target" ends the list: with targets at 0, 1 and 3, only two casts are read.
    while (items.GetElement(count).Has("Target"))
        ++count;
    if (count == 0)
        return LogHook("EventRegion::Init - no cast targets!\n");
    event->m_casts = AllocArray<EventSpellCast>(count, "EventRegion::m_pSpellCastEvents");
    for (int i = 0; i < count; ++i)
        event->m_casts[i] = { items.GetElement(i).GetName("Target"), items.GetElement(i).GetName("Spell") };
}

void ReadBossCommand(const EventItems& items, EventRecord* event)
{
    // Replaces "BossCommand" by the command itself, before the look-up that goes by m_action. An
    // unknown command stays in the record and is still sent when the event fires.
    event->m_action = items.GetName("Command");
    if (!ReadParameters(items, BossCommands, event))
        LogHook("Unknown BossCommand %s set\n", event->m_action.GetText());
    else if (event->m_action == "CastAtTargets")
        ReadCasts(items, event);
}

EventTrigger ParseTrigger(const NameKey& name)
{
    if (name == "ON_ENTER")
        return EventTrigger::OnEnter;
    if (name == "ON_INSIDE")
        return EventTrigger::OnInside;
    // Any other text means spell hits. A missing key does not end up here, because ReadEvent
    // supplies "ON_ENTER" for it.
    return name == "ON_EXIT" ? EventTrigger::OnExit : EventTrigger::SpellHits;
}

EventSpellFilter ParseSpellFilter(const NameKey& name)
{
    if (name == "ANY")
        return EventSpellFilter::Any;
    if (name == "ANY_PLAYER")
        return EventSpellFilter::AnyPlayer;
    return name == "ANY_ENEMY" ? EventSpellFilter::AnyEnemy : EventSpellFilter::Named;
}

int ReadHits(const EventItems& items)
{
    const int hits = items.GetInt("NumSpells");
    if (g_gameSettings.GetDifficulty() != DIFFICULTY_HARD)
        return hits;
    // Rounds up, so that a positive product never falls to zero hits: 5 spells at a scale of 1.5
    // give 7.5 and thus 8, and 1 at 0.5 gives 1.
    return static_cast<int>(std::ceil(items.GetFloat("SpellScaleHard") * hits));
}
}

int ReadHitsNeeded(const NamedData& node, int index)
{
    return ReadHits(EventItems(node, &index, 0));
}

void EventRecord::Free()
{
    // Copies of a record share one array, so only one of them may free it.
    FreeArray(&m_casts);
}

void EventRegion::ReadEvent(const NamedData& node, EventRecord* out, const int* indices, int level)
{
    // The assignment below resets the whole record, m_casts included, without freeing. A record
    // that is read again needs Free first.
    const EventItems items(node, indices, level);
    *out = {
        .m_action = items.GetName("Event"),
        .m_target = items.GetName("TargetEntity"),
        .m_trigger = ParseTrigger(items.GetName("EventAction", "ON_ENTER")),
        .m_shot = items.GetBool("OneShot") ? EventShot::OneShot : EventShot::Repeatable,
        .m_delay = items.GetFloat("EventDelay"),
    };
    // For other triggers the filter stays None and the number of hits 0.
    if (out->m_trigger == EventTrigger::SpellHits)
    {
        out->m_hitsNeeded = ReadHits(items);
        out->m_spellFilter = ParseSpellFilter(items.GetName("ValidSpells"));
        if (out->m_spellFilter == EventSpellFilter::Named)
            out->m_spell = items.GetName("Spell");
    }

    if (out->m_action.IsNone())
        LogHook("EventRegion::Init - Invalid event!\n");
    else if (out->m_action == "BossCommand")
        ReadBossCommand(items, out);
    else if (out->m_action == "LogicMessage")
        out->m_label = ParseLogicLabel(items.GetName("MessageType"));
    else if (ReadParameters(items, Actions, out) && out->m_action == "TriggerFCAAnimation")
        CheckAnimationName(*out);
}

EventLogicLabel EventRegion::ParseLogicLabel(const NameKey& name)
{
    constexpr const char* Labels[] = { "LOGIC_A",    "LOGIC_B",       "LOGIC_C",     "LOGIC_D",
                                       "LOGIC_E",    "LOGIC_F",       "LOGIC_BEGIN", "LOGIC_END",
                                       "LOGIC_WAIT", "LOGIC_SUCCESS", "LOGIC_FAIL",  "LOGIC_START" };
    static_assert(std::size(Labels) == LOGIC_UNKNOWN - LOGIC_A);
    const auto found = std::ranges::find_if(Labels, [&](const char* label) { return name == label; });
    // The position in Labels gives the value: "LOGIC_C" is at 2, and LOGIC_A + 2 is LOGIC_C. A
    // name that isn't found gives 12, hence LOGIC_UNKNOWN. The assertion checks only the number of
    // labels, so their order must be kept equal to the enum's by hand.
    return static_cast<EventLogicLabel>(LOGIC_A + (found - Labels));
}
