/*
 * Runs scripts read from the "Command" elements of a level node, one line at a time. ParseCommands
 * turns the elements into lines. Each frame RunScript asks the current line for a result, and
 * ApplyResult turns it into a move through RunLine, a pause or a longer stay; m_stopped and
 * m_currentLine say where the script stands. Events arrive through HandleEvent and wait as
 * messages until a line looks for one.
 */
#include "Entity/LogicController.h"

#include "Base/CommsMessageData.h"
#include "Entity/EntityRecord.h"
#include "GameUtils/DebugShapes.h"
#include "GameUtils/StaticTables.h"
#include "LogicLine.h"
#include "Region/EventRecord.h"
#include "gfx/Gfx.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

namespace
{
// Ten lines may hand on with NEXT_NOW in one update; an eleventh step that leaves the script
// running is fatal, which bounds the work of a frame.
constexpr int MaxStepsPerUpdate = 10;

// Where the overlay goes on: all scripts of a frame share its columns.
struct OverlayPen
{
    static constexpr int FirstLeft = 900;
    static constexpr int FirstTop = 30;
    static constexpr int ColumnWidth = 300; // further columns lie to the left
    static constexpr int ColumnTop = 20;
    static constexpr int Bottom = 600;

    std::uint32_t m_frame; // not the time, which may stand still
    int m_x;
    int m_y;

    void BeginScript()
    {
        if (m_frame != frameCounter)
            *this = { frameCounter, FirstLeft, FirstTop };
    }

    void Place(std::uint32_t colour, int charWidth, int charHeight) const
    {
        PlaceDebugText(m_x, m_y, colour);
        GfxFont::SetCharSize(charWidth, charHeight);
    }

    void MoveDown(int pixels)
    {
        m_y += pixels;
        // With a name at y 30 and its lines from 46 on, the 47th line lands at 598; the next move
        // gives 610, so the pen goes on at x 600, y 20.
        if (m_y > Bottom)
            *this = { m_frame, m_x - ColumnWidth, ColumnTop };
    }
} s_pen;

void TweakDebugFilter(const CommsMessageData& message, void*)
{
    if (const char* const text = message.GetString("Value"))
        snprintf(LogicController::DebugFilter, LogicController::MaxName, "%s", text);
}

void ParseCommands(LogicController& script, const NamedData& node)
{
    const std::span<const NamedDataElement> elements(node.m_pElements.Get(), node.m_elementCount);
    const LogicArguments all = { script, node, elements, 0 };
    const int elementCount = static_cast<int>(elements.size());

    int room = 0;
    // This may be more than the lines made: unknown commands, and elements taken as arguments, get
    // no line.
    for (int place = 1; place <= elementCount; ++place)
        room += all.IsNamed(place, "Command");
    LogicLine** const lines = static_cast<LogicLine**>(
        MemMgr::AllocChecked(room * sizeof(LogicLine*), "LogicController:m_lines", HEAP_MISSION));

    int count = 0;
    for (int place = 1; place <= elementCount; ++place)
    {
        const LogicCommandDef* const command =
            all.IsNamed(place, "Command") ? FindLogicCommand(all.GetText(place)) : nullptr;
        if (!command)
            continue;
        // Places count from 1, so subspan(place) begins just after the command. A command at place
        // 1 with 2 arguments takes places 2 and 3, and the loop goes on at 4.
        lines[count] = command->m_pfnParse({ script, node, elements.subspan(place), count });
        place += lines[count++]->GetArgumentCount();
    }
    // Set once all lines are made, so a line's constructor cannot look up labels; that has to wait
    // until a jump.
    script.m_lines = std::span(lines, count);
}

void Free(LogicController* script)
{
    for (LogicLine* line : script->m_lines)
        delete line;
    if (script->m_lines.data())
        MemMgr::Free(script->m_lines.data(), HEAP_MISSION);
    MemMgr::Free(script, HEAP_MISSION);
}

void Term(void* owner)
{
    LogicController* const script = static_cast<LogicController*>(owner);
    EntityMgr::Delete(&script->m_handle);
    GameDB::Remove(&script->m_handle);
    script->m_handle = {};
    // A line may delete its own script while it runs. The empty handle then makes RunScript
    // return, and Update frees the memory when no line is at work any more.
    if (!script->m_updating)
        Free(script);
}

void RunScript(LogicController& script)
{
    for (int step = 1; !script.m_stopped; ++step)
    {
        const LogicResult result = script.m_lines[script.m_currentLine]->Update();
        if (script.m_handle.IsNone())
            return;
        script.ApplyResult(result);
        if (!script.m_stopped && step > MaxStepsPerUpdate)
            FATAL("Stuck in logic %s", script.m_name);
        if (result.m_code != LogicResult::NEXT_NOW)
            return;
    }
}

void Update(void* owner)
{
    LogicController* const script = static_cast<LogicController*>(owner);
    script->m_updating = true;
    RunScript(*script);
    script->m_updating = false;
    if (script->m_handle.IsNone())
        return Free(script);

    if (g_entitySwitches.m_logic && script->MatchesDebugFilter())
        script->DrawDebug();
    // A message that comes before its wait begins is kept for it. Once a line has looked, all
    // messages go at the end of the frame, also those it did not ask for.
    if (script->m_messagesSeen)
    {
        script->m_messageCount = 0;
        script->m_messagesSeen = false;
    }
}
}

bool LogicController::Create(const NamedData* node, GDBHandle* out)
{
    LogicController* const script = AllocEntity<LogicController>("Entity:BossLogicController");
    EntityFactory::AddEntity(node, script, &script->m_handle, Kind, Term);
    script->m_callbacks.m_pfnUpdate = Update;
    snprintf(script->m_name, MaxName, "%s", node->GetText("Name"));
    ParseCommands(*script, *node);

    DebugFilter[0] = '\0';
    MessageHandlerTable::Register(TweakDebugFilter, DebugFilter);

    // Enters the first line at once. A script without lines is stopped here, which keeps RunScript
    // from indexing an empty span.
    script->RunLine(0);
    return FinishEntity(script, out);
}

void LogicController::HandleEvent(const EventRecord& event)
{
    if (event.m_action != "LogicMessage")
        FATAL("Unknown event %s sent to %s!\n", event.m_action.GetText(), m_name);
    AddMessage(event.m_label);
}

int LogicController::AddMessage(std::int32_t message)
{
    const int slot =
        static_cast<int>(std::find(m_messages, m_messages + m_messageCount, message) - m_messages);
    // A message already held gives its old slot, even in a full array. Otherwise slot equals
    // m_messageCount, and this test must come before the write.
    if (slot == MaxMessages)
        FATAL("LogicController::AddMessage - No rrom for message %d!\n", message);
    if (slot == m_messageCount)
        m_messages[m_messageCount++] = message;
    return slot;
}

bool LogicController::LookForMessage(std::int32_t message)
{
    m_messagesSeen = true;
    return std::count(m_messages, m_messages + m_messageCount, message) != 0;
}

void LogicController::ApplyResult(const LogicResult& result)
{
    switch (result.m_code)
    {
    case LogicResult::JUMP:
        // Cleared before RunLine, which sets it again when the index lies outside the lines.
        m_stopped = false;
        RunLine(result.m_line);
        break;
    case LogicResult::NEXT:
    case LogicResult::NEXT_NOW:
        m_stopped = false;
        RunLine(m_currentLine + 1);
        break;
    case LogicResult::PAUSE:
        m_stopped = true;
        break;
    case LogicResult::RESUME:
        // The current line goes on without a new Enter, so it keeps what it had counted so far.
        m_stopped = m_lines.empty();
        break;
    case LogicResult::NEXT_AND_PAUSE:
        RunLine(m_currentLine + 1);
        // Set after RunLine: the next line is entered now but gets no update while the script is
        // stopped.
        m_stopped = true;
        break;
    case LogicResult::STAY:
    case LogicResult::FINISHED:
        break;
    }
}

void LogicController::RunLine(int index)
{
    if (index < 0 || index >= std::ssize(m_lines))
    {
        // Running off the end is how a script finishes. m_currentLine keeps its old value and so
        // stays within the lines.
        m_stopped = true;
        return;
    }
    m_currentLine = index;
    m_lines[index]->Enter();
}

int LogicController::FindLabel(const char* label) const
{
    for (int i = 0; *label && i < std::ssize(m_lines); ++i)
        if (const char* const name = m_lines[i]->GetLabel(); name && strcmp(name, label) == 0)
            return i;
    return NoLine;
}

bool LogicController::MatchesDebugFilter() const
{
    constexpr char FoldBit = 0x40;
    const auto alike = [](char a, char b) { return (a | FoldBit) == (b | FoldBit); };
    const std::string_view filter = DebugFilter;
    // The test for an empty filter is needed: a search for nothing yields an empty range, which
    // would read as no match.
    return filter.empty() || !std::ranges::search(std::string_view(m_name), filter, alike).empty();
}

void LogicController::DrawDebug() const
{
    constexpr std::uint32_t StoppedColour = 0xFFFFC8C8;
    constexpr std::uint32_t NameColour = 0xFF7878FF;
    constexpr std::uint32_t RunningColour = 0xFFC8FFC8;
    constexpr std::uint32_t OtherColour = 0xFFC8C8C8;
    constexpr int LineHeight = 12;

    s_pen.BeginScript();
    s_pen.Place(m_stopped ? StoppedColour : NameColour, 14, 14);
    GfxFont::Printf("%s", m_name);
    s_pen.MoveDown(16);
    for (int i = 0; i < std::ssize(m_lines); ++i)
    {
        if (i == m_currentLine)
            s_pen.Place(m_stopped ? StoppedColour : RunningColour, 12, 10);
        else
            s_pen.Place(OtherColour, 10, 10);
        m_lines[i]->Describe(i == m_currentLine);
        s_pen.MoveDown(LineHeight);
    }
    s_pen.MoveDown(LineHeight);
}
