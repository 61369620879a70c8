/*
 * Reads the state sequences of the active level data into a fixed table and shares them among
 * counted users. The first Acquire walks the named data and has a Reader fill one slot for each
 * sequence; the last Release empties the table by resetting its count. In between, FindSequence
 * hands out pointers into the table, and BindSensors hangs pointers to its reactions on a user's
 * sensors. Those pointers are therefore good only while their user holds a share.
 */
#include "SequenceManager.h"

#include "BossBattles/EnumTable.h"
#include "BossBattles/FlitstrideLocations.h"
#include "GameDB/NamedDataItems.h"
#include "GameUtils/GameUtils.h"
#include "LevelMgr/LevelMgr.h"

#include <algorithm>
#include <span>

namespace
{
// GetValue casts these numbers straight to SequenceStateKind, so the table and the enum have to
// change together: "CastSpell" is 6 in both. The same holds for the next two tables and their
// enums.
constexpr EnumTable::Entry StateKinds[] = {
    { "Idle", 0 },
    { "PlayAnimation", 1 },
    { "PlayTimeline", 2 },
    { "FlitstrideToSpecificLocation", 3 },
    { "FlitstrideToLocationInGroup", 4 },
    { "MoveToLocation", 5 },
    { "CastSpell", 6 },
    { "Aegisca", 7 },
    { "SetTarget", 8 },
    { "SetAlternativeTarget", 9 },
    { "SetNearestTarget", 10 },
    { "SetTurnRate", 11 },
    { "AllowIdleAegiscaTurn", 12 },
};
constexpr EnumTable::Entry ExitConditions[] = {
    { "None", 0 }, { "Never", 1 }, { "Time", 2 }, { "RandomTime", 3 }, { "Event", 4 }
};
constexpr EnumTable::Entry Actions[] = {
    { "Next", 0 }, { "Goto", 1 }, { "GotoSequence", 2 }, { "EndSequence", 3 }
};
constexpr EnumTable::Entry Spells[] = {
    { "Torpex", SPELL_TORPEX },     { "Dolorix", SPELL_DOLORIX }, { "Ignivex", SPELL_IGNIVEX },
    { "Disarmis", SPELL_DISARMIS }, { "Saxifex", SPELL_SAXIFEX },
};

// Only the first s_count slots are in use; those behind them may still hold sequences of an
// earlier reading.
StateSequence s_sequences[SequenceManager::MaxSequences];
int s_count;
int s_users;

// m_index is the step or sensor being read. Key builds every indexed key from it and the error
// messages report it, so it has to be set before any getter but GetName is called.
class Reader
{
public:
    Reader(const NamedData& node, bool isLoading) : m_node(node), m_isLoading(isLoading) {}

    // The slot is overwritten as a whole first, so nothing of an earlier sequence shows through.
    // With 3 states in the data, steps 3 to 16 keep their defaults: no kind, no exit condition,
    // and Next as the reaction.
    void Read(StateSequence* sequence)
    {
        *sequence = { .m_name = GetName() };
        const int count = CountItems(m_node, "State");
        if (count > StateSequence::MaxSteps)
            FATAL("More than %d steps in sequence %s", StateSequence::MaxSteps, GetName());
        for (m_index = 0; m_index < count; ++m_index)
            ReadStep(&sequence->m_steps[m_index]);
        sequence->m_sensorCount = ScriptSensors::ReadParameters(m_node, sequence->m_sensors);
        // The index now counts sensors, so the reaction at position i belongs to the parameters at
        // position i, as BindSensors expects.
        for (m_index = 0; m_index < sequence->m_sensorCount; ++m_index)
            sequence->m_sensorReactions[m_index] = ReadReaction("SensorAction");
    }

private:
    NameKey Key(const char* key) const { return NameKey::MakeIndexed(key, m_index); }
    const char* GetText(const char* key) const { return m_node.GetText(Key(key)); }
    float GetFloat(const char* key) const { return m_node.GetFloat(Key(key)); }
    const char* GetName() const { return m_node.GetText("Name"); }
    template<class Enum>
    Enum GetValue(const char* key, EnumTable table) const
    {
        return static_cast<Enum>(table.Find(GetText(key)));
    }

    void Require(bool isThere, const char* what) const
    {
        if (!isThere && m_isLoading)
            FATAL("No %s specified in state sequence for %s, state %d", what, GetName(), m_index);
    }

    void ReadStep(SequenceStep* step) const
    {
        step->m_kind = GetValue<SequenceStateKind>("State", { StateKinds });
        switch (step->m_kind)
        {
        case SequenceStateKind::PlayAnimation:
            step->m_name = GetText("AnimName");
            step->m_flag = m_node.GetBool(Key("IsLooped"));
            Require(!step->m_name.IsNone(), "animation name");
            break;
        case SequenceStateKind::PlayTimeline:
            step->m_name = GetText("TimelineName");
            Require(!step->m_name.IsNone(), "timeline name");
            break;
        case SequenceStateKind::FlitstrideToSpecificLocation:
            step->m_name = GetText("FlitstrideLocation");
            // While loading, the locator has to exist at this moment, which is why the first user
            // should acquire only after the entities have been made.
            Require(FindEntityByKey(step->m_name), "valid locator");
            break;
        case SequenceStateKind::FlitstrideToLocationInGroup:
            step->m_name = GetText("BossFlitstrideLocationGroup");
            Require(FlitstrideLocationGroup::Find(step->m_name), "valid locator group");
            break;
        case SequenceStateKind::MoveToLocation:
            step->m_name = GetText("MoveLocation");
            Require(FindEntityByKey(step->m_name), "valid locator");
            break;
        case SequenceStateKind::CastSpell:
            step->m_spell = GetValue<SpellType>("SpellToCast", { Spells });
            break;
        case SequenceStateKind::SetTarget:
        case SequenceStateKind::SetAlternativeTarget:
        case SequenceStateKind::SetNearestTarget:
            // No check here, for "None" is a legitimate target: it leaves the character without
            // one.
            step->m_name = GetText("Target");
            break;
        case SequenceStateKind::SetTurnRate:
            step->m_turnRate = GetFloat("TurnRate");
            break;
        case SequenceStateKind::AllowIdleAegiscaTurn:
            step->m_flag = m_node.GetBoolDefault(Key("TurnEnabled"), true);
            break;
        default:
            break;
        }
        // A step without the key keeps the default exit: on to the next step when its request is
        // done.
        if (m_node.Has(Key("ExitCondition")))
            ReadExit(step);
    }

    void ReadExit(SequenceStep* step) const
    {
        step->m_exit = GetValue<SequenceExitCondition>("ExitCondition", { ExitConditions });
        step->m_reaction = ReadReaction("Action");
        // Equal bounds turn the random time that EnterStep draws into a fixed one: a countdown of
        // 4 gives 4 and 4.
        if (step->m_exit == SequenceExitCondition::Time)
            step->m_minSeconds = step->m_maxSeconds = GetFloat("Countdown");
        else if (step->m_exit == SequenceExitCondition::RandomTime)
        {
            step->m_minSeconds = GetFloat("MinTime");
            step->m_maxSeconds = GetFloat("MaxTime");
        }
        else if (step->m_exit == SequenceExitCondition::Event && m_isLoading && !*GetText("EventName"))
            FATAL("No valid event specified in state sequence exit condition for %s, state %d", GetName(),
                  m_index);
    }

    SequenceReaction ReadReaction(const char* key) const
    {
        // Without a text the reaction is the default one, Next.
        if (!*GetText(key))
            return {};
        // The step number and the sequence name are read whatever the action is; PerformAction
        // looks only at the one that its action needs.
        return { GetValue<SequenceAction>(key, { Actions }), m_node.GetInt(Key("StateNumber")),
                 GetText("Sequence") };
    }

    const NamedData& m_node;
    bool m_isLoading;
    int m_index = 0;
};
}

const SequenceStep& StateSequence::GetStep(int index) const
{
    // MaxSteps itself is valid, because the array has one spare element: after a full 16 steps, 0
    // to 15, Next leads to index 16.
    if (index < 0 || index > MaxSteps)
        FATAL("Invalid index %d passed to state sequence", index);
    return m_steps[index];
}

void StateSequence::BindSensors(ScriptSensors::SensorSet* sensors) const
{
    // Parameters whose sensor the set lacks are passed over.
    for (int i = 0; i < m_sensorCount; ++i)
        if (ScriptSensors::Sensor* const sensor = sensors->FindSensor(m_sensors[i].m_name))
        {
            // The user value points into the shared table, and UpdateSequence casts it back to a
            // SequenceReaction, so nothing else may be stored there.
            sensor->m_pUserValue = &m_sensorReactions[i];
            sensor->m_priority = m_sensors[i].m_priority;
            sensor->SetParameters(m_sensors[i]);
            sensor->m_enabled = true;
        }
}

void SequenceManager::Acquire(bool isLoading)
{
    // Only the first user reads the data, so its isLoading decides for all later users how
    // strictly the steps were checked.
    if (s_users++ > 0)
        return;
    for (const NamedData* node : LevelMgr::GetActiveNamedData())
    {
        if (!node->StringEquals("Type", "StateSequence"))
            continue;
        // Checked before the slot is taken: the 32nd sequence still fits, and a 33rd ends the
        // program.
        if (s_count == MaxSequences)
            FATAL("Adding more sequences than we have space for. Increase MAX_SEQUENCES.");
        Reader(*node, isLoading).Read(&s_sequences[s_count++]);
    }
}

void SequenceManager::Release()
{
    if (--s_users < 0)
        FATAL("Invalid refcount in SequenceManager");
    if (s_users == 0)
        s_count = 0;
}

const StateSequence* SequenceManager::FindSequence(const NameKey& name)
{
    const std::span sequences(s_sequences, s_count);
    // When two sequences share a name, the one read first is found.
    const auto found = std::ranges::find(sequences, name, &StateSequence::m_name);
    return found == sequences.end() ? nullptr : &*found;
}
