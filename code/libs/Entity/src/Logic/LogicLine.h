#pragma once

#include "Entity/LogicController.h"
#include "GameDB/NamedData.h"

// The elements that follow a "Command". They count from 1 and are known by their place; what lies beyond the
// node's end reads as empty or 0. Texts last as long as the level data.
struct LogicArguments
{
    LogicController& m_script;
    const NamedData& m_node;
    std::span<const NamedDataElement> m_elements;
    int m_lineIndex;

    const char* GetText(int place) const;
    std::int32_t GetInt(int place) const; // the raw value, as the next
    float GetFloat(int place) const;
    bool IsNamed(int place, const char* name) const;
};

// A row of arguments that all have one name, read in place.
class LogicNames
{
public:
    LogicNames(const LogicArguments& arguments, int first, const char* elementName);

    int GetCount() const { return m_count; }
    const char* operator[](int index) const { return m_arguments.GetText(m_first + index); }

private:
    LogicArguments m_arguments;
    int m_first;
    int m_count = 0;
};

// One command of a script with its arguments. It lies in the mission heap.
class LogicLine
{
public:
    LogicLine(const LogicArguments& arguments, int argumentCount)
        : m_script(arguments.m_script), m_argumentCount(argumentCount)
    {
    }
    LogicLine(const LogicLine&) = delete;
    virtual ~LogicLine() = default;

    static void* operator new(std::size_t size);
    static void operator delete(void* line);

    virtual void Enter() {}
    virtual LogicResult Update() = 0;
    virtual void Describe(bool /*running*/) const {} // in the debug font, at its cursor
    virtual const char* GetLabel() const { return nullptr; }

    // So many elements after the "Command" cannot begin another line, whatever their names.
    int GetArgumentCount() const { return m_argumentCount; }

protected:
    static LogicResult NextIf(bool done) { return done ? LogicResult::NEXT : LogicResult::STAY; }
    LogicResult JumpTo(const char* label) const { return { LogicResult::JUMP, m_script.FindLabel(label) }; }

    LogicController& m_script;
    int m_argumentCount;
};

// A line with one text for its argument.
class NamingLine : public LogicLine
{
public:
    explicit NamingLine(const LogicArguments& in) : LogicLine(in, 1), m_pName(in.GetText(1)) {}

protected:
    const char* m_pName;
};

template<class Line>
LogicLine* ParseLine(const LogicArguments& arguments)
{
    return new Line(arguments);
}
