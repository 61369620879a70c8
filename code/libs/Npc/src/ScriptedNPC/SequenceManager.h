#pragma once

#include "BossBattles/ScriptSensors.h"
#include "Spells/SpellType.h"

// The texts of level data are these names.
enum class SequenceStateKind : std::int32_t
{
    None = -1, // as Idle
    Idle,
    PlayAnimation,
    PlayTimeline,
    FlitstrideToSpecificLocation,
    FlitstrideToLocationInGroup,
    MoveToLocation,
    CastSpell,
    Aegisca,
    SetTarget,            // one of this and those that follow it:
    SetAlternativeTarget, // by chance
    SetNearestTarget,     // the nearest in sight
    SetTurnRate,
    AllowIdleAegiscaTurn, // towards his target while he stands or shields
};

enum class SequenceExitCondition : std::int32_t
{
    None, // when the request is done
    Never,
    Time,
    RandomTime,
    Event,
};

enum class SequenceAction : std::int32_t
{
    Next,
    Goto,
    GotoSequence,
    EndSequence, // the step goes on, and the sensors may act again
};

// What follows a step, or a sensor that triggers.
struct SequenceReaction
{
    SequenceAction m_action = SequenceAction::Next;
    std::int32_t m_step = 0;
    NameKey m_sequence;
};

struct SequenceStep
{
    SequenceStateKind m_kind = SequenceStateKind::None;
    NameKey m_name; // of an animation, a movie, a locator, a group of locators or a target
    SpellType m_spell = SPELL_NONE;
    float m_turnRate = 0; // degrees a second
    bool m_flag = false;  // the animation is looped; he may turn

    SequenceExitCondition m_exit = SequenceExitCondition::None;
    float m_minSeconds = 0;
    float m_maxSeconds = 0;
    SequenceReaction m_reaction;
};

// A "StateSequence" of the level data, whose texts it points to.
struct StateSequence
{
    static constexpr int MaxSteps = 16;

    NameKey m_name;
    SequenceStep m_steps[MaxSteps + 1]; // after the last he idles
    std::int32_t m_sensorCount = 0;
    ScriptSensors::Parameters m_sensors[ScriptSensors::MaxParameters];
    SequenceReaction m_sensorReactions[ScriptSensors::MaxParameters];

    const SequenceStep& GetStep(int index) const; // fatal for one that it cannot have
    // Those that the set has. Their user values become the reactions.
    void BindSensors(ScriptSensors::SensorSet* sensors) const;
};

// The sequences of the location, which are read for their first user and forgotten after the last. Main
// thread.
class SequenceManager
{
public:
    static constexpr int MaxSequences = 32;

    // While the location is loaded, a step that names something missing ends the program; later on it is
    // passed over.
    static void Acquire(bool isLoading);
    static void Release();
    static const StateSequence* FindSequence(const NameKey& name); // null when absent; good until Release
};
