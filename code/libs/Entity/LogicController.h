#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>
#include <span>

class LogicLine;
struct EventRecord;
struct LogicArguments;
struct NamedData;

// Where a script goes on after a line's update.
struct LogicResult
{
    enum Code
    {
        STAY,
        JUMP,     // to m_line; one that the script does not have ends it
        NEXT,     // which is updated in the next frame
        NEXT_NOW, // in this one
        PAUSE,
        RESUME,
        NEXT_AND_PAUSE,
        FINISHED, // stays for good
    };

    Code m_code;
    std::int32_t m_line;

    constexpr LogicResult(Code code, std::int32_t line = 0) : m_code(code), m_line(line) {}
};

// A command of the scripts in the level data.
struct LogicCommandDef
{
    static constexpr std::size_t MaxName = 32;

    // Makes a line, which its controller then owns.
    using ParseFunction = LogicLine* (*)(const LogicArguments& arguments);

    char m_name[MaxName];
    ParseFunction m_pfnParse;
};

// Runs a script, line after line. The script is its node of level data, which must outlast it: each "Command"
// begins a line, and the elements after it are its arguments. Main thread.
struct LogicController
{
    static constexpr int Kind = KIND_LOGIC_CONTROLLER;
    static constexpr int MaxMessages = 8;
    static constexpr int NoLine = -1;
    static constexpr std::size_t MaxName = 32; // with its NUL

    // A live tweak: the overlay shows the scripts with this in their name.
    static inline char DebugFilter[MaxName];

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    char m_name[MaxName];

    std::span<LogicLine*> m_lines;
    std::int32_t m_currentLine;
    bool m_stopped;  // paused, or past its end
    bool m_updating; // a line that ends its own script must not be freed under its feet

    std::int32_t m_messages[MaxMessages];
    std::int32_t m_messageCount;
    bool m_messagesSeen; // they are dropped at the end of this update

    static bool Create(const NamedData* node, GDBHandle* out);

    // The event is "LogicMessage"; any other ends the program.
    void HandleEvent(const EventRecord& event);
    // Kept, once, until a line has waited for any message. Returns its slot; one too many ends the program.
    int AddMessage(std::int32_t message);
    bool LookForMessage(std::int32_t message);

    void ApplyResult(const LogicResult& result);
    void RunLine(int index);                // enters it; without such a line the script stops
    int FindLabel(const char* label) const; // or NoLine

    bool MatchesDebugFilter() const;
    void DrawDebug() const;
};
