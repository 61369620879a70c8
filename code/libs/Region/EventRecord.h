#pragma once

#include "Base/Names.h"

#include <cstdint>
#include <span>

enum class EventTrigger : std::int32_t
{
    OnEnter,
    OnInside, // in every update after the one of the entry
    OnExit,
    SpellHits,
};

enum class EventShot : std::int32_t
{
    Repeatable,
    OneShot,
    Spent,
};

enum class EventSpellFilter : std::int32_t
{
    None,
    Any,
    AnyPlayer,
    AnyEnemy,
    Named, // counts no hit
};

// What a "LogicMessage" says.
enum EventLogicLabel : std::int32_t
{
    LOGIC_NO_LABEL = 0,
    LOGIC_A,
    LOGIC_B,
    LOGIC_C,
    LOGIC_D,
    LOGIC_E,
    LOGIC_F,
    LOGIC_BEGIN,
    LOGIC_END,
    LOGIC_WAIT,
    LOGIC_SUCCESS,
    LOGIC_FAIL,
    LOGIC_START,
    LOGIC_UNKNOWN,
};

struct EventSpellCast
{
    NameKey m_target;
    NameKey m_spell;
};

// An action, or a message to an entity, as event regions, logic scripts, breaking cover and missions hold it.
// EventRegion reads and fires it. Its texts last as long as its level data.
struct EventRecord
{
    NameKey m_action; // of a "BossCommand" the command
    NameKey m_target;

    // The action's parameters.
    NameKey m_name;    // of a timeline, sound, effect, object, animation, locator or path
    float m_value = 0; // "DataParameter", "PanDuration", "Speed", "Magnitude", "FlitstrideDelay", "Damage"
    float m_secondValue = 0; // "PanBlendTime", "Duration"
    bool m_flag = false;     // "UpdateListenerPosition", "RequireButtonPress"
    EventLogicLabel m_label = LOGIC_NO_LABEL;
    std::span<EventSpellCast> m_casts; // of "CastAtTargets"; in the mission heap

    // When an event region fires it.
    EventTrigger m_trigger = EventTrigger::OnEnter;
    EventShot m_shot = EventShot::Repeatable;
    float m_delay = 0;
    EventSpellFilter m_spellFilter = EventSpellFilter::None;
    NameKey m_spell;
    std::int32_t m_hitsNeeded = 0;

    void Free(); // the casts; whoever read the record calls it
};
