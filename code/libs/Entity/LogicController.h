#pragma once

#include <cstddef>
#include <cstdint>

struct LogicController;
struct LogicLine;
struct NamedData;
struct NamedDataElement;

// A command of the scripts in the level data.
struct LogicCommandDef
{
    static constexpr std::size_t MaxName = 32;

    // Fills the line from the elements that follow the command; returns how many it took.
    using ParseFunction = int (*)(LogicController* controller, const NamedData* record,
                                  const NamedDataElement* arguments, LogicLine* line, int lineIndex);

    char m_name[MaxName];
    ParseFunction m_pfnParse; // null: the line does nothing
};
