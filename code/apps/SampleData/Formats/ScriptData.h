#pragma once

#include "SampleData/Formats/LevelData.h"

#include <string>

// Writes the script of a logic controller, which runs from the load of its location on:
//
//     ScriptData(level, "Alarm").Line("WaitForTime", 2.0f).Line("ShowText", "RUN", 0.0f, true).Spawn("Fire");
class ScriptData
{
public:
    ScriptData(LevelData& level, const std::string& name)
        : m_node(level.Add(name).Set("EntityType", "LogicController").Set("Creation", "Immediate"))
    {
    }

    // A command whose arguments are known by their places. Seconds and health are floats.
    template<class... Values>
    ScriptData& Line(const char* command, const Values&... arguments)
    {
        Begin(command);
        (With("Argument", arguments), ...);
        return *this;
    }

    // One more argument of the last line, for the commands that know it by its name.
    template<class Value>
    ScriptData& With(const char* key, const Value& value)
    {
        m_node.Set(NameKey::MakeIndexed(key, m_line), value);
        return *this;
    }

    // A label at which the script stays for good.
    ScriptData& Ending(const std::string& label) { return Line("Label", label).Line("Finish"); }

    ScriptData& Spawn(const std::string& entity) { return Begin("SpawnObjects").With("Spawn", entity); }

    // For as long as it takes.
    ScriptData& WaitForMessage(const char* message)
    {
        const std::string label = "Line" + std::to_string(m_line + 2);
        return Line("WaitForMessage", message, -1.0f, label, label).Line("Label", label);
    }

    // As an event region would.
    ScriptData& Send(const char* action, const std::string& target)
    {
        return Begin("RegionEvent").With("Event", action).With("TargetEntity", target);
    }

private:
    ScriptData& Begin(const char* command)
    {
        ++m_line;
        return With("Command", command);
    }

    LevelData::Node& m_node;
    int m_line = -1;
};
