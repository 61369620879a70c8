// The commands that decide which line runs next.
#include "Entity/LogicCommands.h"
#include "GameDB/EntityRef.h"
#include "LogicLine.h"
#include "Npc/NPC.h"
#include "gfx/GfxFont.h"

#include <cstdlib>
#include <cstring>

namespace
{
// Does nothing when the script reaches it. Its purpose is GetLabel, which gives jumps a name to
// look for.
struct LabelLine : NamingLine
{
    using NamingLine::NamingLine;

    LogicResult Update() override { return LogicResult::NEXT; }
    void Describe(bool) const override { GfxFont::Printf("Label \"%s\"", m_pName); }
    const char* GetLabel() const override { return m_pName; }
};

struct GotoLine : NamingLine
{
    using NamingLine::NamingLine;

    LogicResult Update() override { return JumpTo(m_pName); }
    // Shows the number of the line that the label stands on, not the label's name.
    void Describe(bool) const override { GfxFont::Printf("Goto %d", m_script.FindLabel(m_pName)); }
};

// Pairs of a label and its chance in percent. What they leave of 100 ends the script.
struct GotoRandomLine : LogicLine
{
    static constexpr int MaxPairs = 32;

    // Keeps the arguments themselves, since the pairs are read anew on each run and not unpacked
    // beforehand.
    LogicArguments m_pairs;

    explicit GotoRandomLine(const LogicArguments& in) : LogicLine(in, 0), m_pairs(in) {}

    LogicResult Update() override
    {
        // Draws from 0 to 100, both included. With chances of 30 and 50, draws 0 to 30 take the
        // first label, 31 to 80 the second, and 81 to 100 end the script.
        const int draw = rand() % 101;
        // Wide enough that adding up to 32 large percentages cannot overflow.
        std::int64_t sum = 0;
        // Labels stand at odd places and their chances right after them. The search ends at the
        // first place without a label, or after place 63, which is pair 32.
        for (int place = 1; place < 2 * MaxPairs && m_pairs.IsNamed(place, "Label"); place += 2)
        {
            const int percent = m_pairs.GetInt(place + 1);
            // Both ends count, so a draw on the border of two pairs goes to the earlier one.
            if (sum <= draw && draw <= sum + percent)
                return JumpTo(m_pairs.GetText(place));
            sum += percent;
        }
        return { LogicResult::JUMP, LogicController::NoLine };
    }
    void Describe(bool running) const override
    {
        GfxFont::Printf(running ? "Going to Random" : "Goto Random");
    }
};

// Tests once and goes on at once; to wait for a health value, a script has to loop back to this
// line.
struct GotoIfNPCHealthLine : LogicLine
{
    using Comparison = bool (*)(float health, float threshold);

    const char* m_pNpc;
    Comparison m_pfnHolds;
    // Read as a whole number but compared with a float, so "Equal" to 50 does not hold at 49.6.
    float m_threshold;
    const char* m_pLabel;

    explicit GotoIfNPCHealthLine(const LogicArguments& in)
        : LogicLine(in, 3), m_pNpc(in.GetText(1)), m_pfnHolds(FindComparison(in.GetText(2))),
          m_threshold(static_cast<float>(in.GetInt(3))), m_pLabel(in.GetText(4))
    {
    }

    // Runs while the line is parsed, so an unknown name shows up then and not when the script gets
    // there. The spelling must match exactly, case included.
    static Comparison FindComparison(const char* name)
    {
        static constexpr struct
        {
            const char* m_pName;
            Comparison m_pfnHolds;
        } Comparisons[] = {
            { "Equal", [](float a, float b) { return a == b; } },
            { "NotEqual", [](float a, float b) { return a != b; } },
            { "Less", [](float a, float b) { return a < b; } },
            { "Greater", [](float a, float b) { return a > b; } },
            { "LessEqual", [](float a, float b) { return a <= b; } },
            { "GreaterEqual", [](float a, float b) { return a >= b; } },
        };
        for (const auto& comparison : Comparisons)
            if (strcmp(comparison.m_pName, name) == 0)
                return comparison.m_pfnHolds;
        FATAL("LogicController: Unknown comparision type in GotoIfNPCHealth command");
    }

    LogicResult Update() override
    {
        const NPC* const npc = EntityRef<NPC>::Find(m_pNpc).Get();
        // Without the NPC the script goes on to the next line, whatever the comparison, even for
        // "NotEqual".
        return npc && m_pfnHolds(npc->m_health, m_threshold) ? JumpTo(m_pLabel) : LogicResult::NEXT;
    }
    void Describe(bool running) const override
    {
        // Looks for the NPC only while the line is running; otherwise the text leaves out his
        // present health.
        if (const NPC* const npc = running ? EntityRef<NPC>::Find(m_pNpc).Get() : nullptr)
            GfxFont::Printf("GotoIf: NPC %s Health %2.0f ? %2.0f", m_pNpc, npc->m_health, m_threshold);
        else
            GfxFont::Printf("GotoIf: NPC %s Health ? %2.0f", m_pNpc, m_threshold);
    }
};

struct PauseLine : LogicLine
{
    explicit PauseLine(const LogicArguments& in) : LogicLine(in, 0) {}

    // Moves on before pausing, so a resumed script continues behind this line and does not pause
    // on it again.
    LogicResult Update() override { return LogicResult::NEXT_AND_PAUSE; }
    void Describe(bool running) const override { GfxFont::Printf(running ? "Paused" : "Pause"); }
};

struct FinishLine : LogicLine
{
    explicit FinishLine(const LogicArguments& in) : LogicLine(in, 0) {}

    LogicResult Update() override { return LogicResult::FINISHED; }
    void Describe(bool) const override { GfxFont::Printf("Finish"); }
};

// Turns its action into a result as if the other script had returned it, and hands that over when
// it runs. Its own script goes on to the next line in any case, even if the other is not found.
struct ModifyAnotherScriptLine : LogicLine
{
    const char* m_pOther;
    // Remains for an action that is none of the three below; Describe then shows <unknown>.
    LogicResult m_order = LogicResult::STAY;

    explicit ModifyAnotherScriptLine(const LogicArguments& in) : LogicLine(in, 2), m_pOther(in.GetText(1))
    {
        const NameKey action = in.GetText(2);
        if (action == "Pause")
            m_order = LogicResult::PAUSE;
        else if (action == "UnPause")
            m_order = LogicResult::RESUME;
        else if (action == "JumpToLine")
        {
            // The target is a line number of the other script, not a label, so it must be adapted
            // when lines are added there.
            m_order = { LogicResult::JUMP, in.GetInt(3) };
            // Only this action has a third argument, so the count is raised here alone.
            m_argumentCount = 3;
        }
    }

    LogicResult Update() override
    {
        if (LogicController* const other = EntityRef<LogicController>::Find(m_pOther).Get())
            other->ApplyResult(m_order);
        return LogicResult::NEXT;
    }
    void Describe(bool) const override
    {
        switch (m_order.m_code)
        {
        case LogicResult::JUMP:
            return GfxFont::Printf("Modify %s Goto %d", m_pOther, m_order.m_line);
        case LogicResult::PAUSE:
            return GfxFont::Printf("Modify %s Pause", m_pOther);
        case LogicResult::RESUME:
            return GfxFont::Printf("Modify %s UnPause", m_pOther);
        default:
            return GfxFont::Printf("Modify %s <unknown>", m_pOther);
        }
    }
};
}

namespace LogicCommands
{
// What other code uses to build these lines, as their types are local to this file.
Parser Label = ParseLine<LabelLine>;
Parser Goto = ParseLine<GotoLine>;
Parser GotoRandom = ParseLine<GotoRandomLine>;
Parser GotoIfNPCHealth = ParseLine<GotoIfNPCHealthLine>;
Parser Pause = ParseLine<PauseLine>;
Parser Finish = ParseLine<FinishLine>;
Parser ModifyAnotherScript = ParseLine<ModifyAnotherScriptLine>;
}
