// The commands that hold a script until something has happened.
#include "BossBattles/BossEntity.h"
#include "BossBattles/QTEManager.h"
#include "Entity/LogicCommands.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "LogicLine.h"
#include "Player/PlayerMgr.h"
#include "Region/EventRegion.h"
#include "Region/RegionMgr.h"
#include "ceFrontEnd/CeFrontEndMgr.h"
#include "ceFrontEnd/CeTrack.h"
#include "gfx/GfxFont.h"

#include <cstring>

namespace
{
// Measures from the clock's reading at Enter, so time goes on counting while the script is
// stopped. Entered at 100 with 2.5 seconds to wait, it is done at the first update from 102.5 on.
struct WaitForTimeLine : LogicLine
{
    float m_seconds;
    float m_start = 0;

    explicit WaitForTimeLine(const LogicArguments& in) : LogicLine(in, 1), m_seconds(in.GetFloat(1)) {}

    float GetWaited() const { return g_gameClock.m_totalSeconds - m_start; }

    void Enter() override { m_start = g_gameClock.m_totalSeconds; }
    LogicResult Update() override { return NextIf(GetWaited() >= m_seconds); }
    void Describe(bool running) const override
    {
        if (running)
            GfxFont::Printf("Waiting: %2.1f seconds", m_seconds - GetWaited());
        else
            GfxFont::Printf("Wait: %2.1f seconds", m_seconds);
    }
};

// Jumps to one label when the message comes and to another when time runs out. It counts down in
// Update, so unlike WaitForTimeLine it loses no time while the script is stopped.
struct WaitForMessageLine : LogicLine
{
    // Compared exactly, so the level data must hold just -1 to wait without end. A timeout of 0
    // runs out at the first update without the message.
    static constexpr float NoTimeout = -1;

    std::int32_t m_message;
    float m_timeout;
    const char* m_pOnMessage;
    const char* m_pOnTimeout;
    float m_remaining = 0;

    explicit WaitForMessageLine(const LogicArguments& in)
        : LogicLine(in, 3), m_message(EventRegion::ParseLogicLabel(in.GetText(1))), m_timeout(in.GetFloat(2)),
          m_pOnMessage(in.GetText(3)), m_pOnTimeout(in.GetText(4))
    {
    }

    void Enter() override { m_remaining = m_timeout; }
    LogicResult Update() override
    {
        // Comes before the countdown, so a message that arrives in the last frame still wins. The
        // look also makes Update clear all held messages afterwards.
        if (m_script.LookForMessage(m_message))
            return JumpTo(m_pOnMessage);
        if (m_timeout == NoTimeout)
            return LogicResult::STAY;
        m_remaining -= g_gameClock.m_stepSeconds;
        // With 0.05 left and steps of 0.02 it goes 0.03, 0.01, -0.01 and jumps at the third
        // update. A label that no line has gives NoLine, and the script stops.
        return m_remaining <= 0 ? JumpTo(m_pOnTimeout) : LogicResult::STAY;
    }
    void Describe(bool) const override { GfxFont::Printf("Waiting for \"%d\"", m_message); }
};

struct WaitForRegionActiveLine : NamingLine
{
    using NamingLine::NamingLine;

    // Asks for the present state at each update: a region entered and left again before this line
    // began does not count.
    LogicResult Update() override { return NextIf(RegionMgr::IsInRegion(m_pName)); }
    void Describe(bool) const override { GfxFont::Printf("Wait: Region %s", m_pName); }
};

struct WaitForObjectExistenceLine : LogicLine
{
    struct Mode
    {
        const char* m_pName;
        const char* m_pDescription;
        // Gets how many of the listed objects exist and how many are listed. With an empty list,
        // "None" and "All" are met at once, "Some" and "Not All" not at all.
        bool (*m_pfnIsMet)(int existing, int total);
    };
    static constexpr Mode Modes[] = {
        { "UntilNoneExist", "None", [](int existing, int) { return existing == 0; } }, // also for other texts
        { "UntilAllExist", "All", [](int existing, int total) { return existing == total; } },
        { "UntilSomeExist", "Some", [](int existing, int) { return existing > 0; } },
        { "UntilNotAllExist", "Not All",
          [](int existing, int total) { return existing > 0 && existing < total; } },
    };

    // Stays on the first mode when the constructor finds no match for the text.
    const Mode* m_pMode = &Modes[0];
    LogicNames m_objects;

    explicit WaitForObjectExistenceLine(const LogicArguments& in)
        : LogicLine(in, 1), m_objects(in, 2, "Object")
    {
        for (const Mode& mode : Modes)
            if (strcmp(mode.m_pName, in.GetText(1)) == 0)
                m_pMode = &mode;
    }

    int CountExisting() const
    {
        int count = 0;
        // Looks each name up anew, so objects may come and go during the wait. A name listed twice
        // counts twice, here as in the total.
        for (int i = 0; i < m_objects.GetCount(); ++i)
            count += FindEntity(m_objects[i]) != nullptr;
        return count;
    }

    LogicResult Update() override
    {
        // Goes on within the same frame, where the other waits in these commands leave the next
        // line for the following one.
        return m_pMode->m_pfnIsMet(CountExisting(), m_objects.GetCount()) ? LogicResult::NEXT_NOW
                                                                          : LogicResult::STAY;
    }
    void Describe(bool) const override
    {
        GfxFont::Printf("Wait: %s Exist (%d/%d)", m_pMode->m_pDescription, CountExisting(),
                        m_objects.GetCount());
    }
};

// Waits for a named event to have a result, then branches on it.
struct WaitForQTEResultLine : LogicLine
{
    struct Branch
    {
        const char* m_pLabel;
        bool m_atOnce; // without waiting for the end of the event's window
    };

    const char* m_pEvent;
    Branch m_success;
    Branch m_failure;

    explicit WaitForQTEResultLine(const LogicArguments& in)
        : LogicLine(in, 5), m_pEvent(in.GetText(1)), m_success(ReadBranch(in, 2)),
          m_failure(ReadBranch(in, 4))
    {
    }

    static Branch ReadBranch(const LogicArguments& in, int place)
    {
        // A branch takes two places, label and flag: 2 and 3 for success, 4 and 5 for failure.
        return { in.GetText(place), in.GetInt(place + 1) != 0 };
    }

    LogicResult Update() override
    {
        const QTEState* const event = QTEManager::FindByName(m_pEvent);
        // An event that cannot be found is waited for, just like one without a result.
        if (!event || event->m_result == QTEResult::None)
            return LogicResult::STAY;
        // Any result other than None and Success takes the failure branch.
        const Branch& branch = event->m_result == QTEResult::Success ? m_success : m_failure;
        if (event->m_state != QTEState::COMPLETE && !branch.m_atOnce)
            return LogicResult::STAY;
        const LogicResult jump = JumpTo(branch.m_pLabel);
        // An empty or unknown label means the next line, whereas a plain jump to NoLine would stop
        // the script.
        return jump.m_line == LogicController::NoLine ? LogicResult::NEXT : jump;
    }
    void Describe(bool) const override
    {
        GfxFont::Printf("Wait: QTE %s (win->%d, lose->%d)", m_pEvent, m_script.FindLabel(m_success.m_pLabel),
                        m_script.FindLabel(m_failure.m_pLabel));
    }
};

constexpr float NoHealth = -1; // of somebody who is not there

struct WaitForPlayerHealthLessThanLine : LogicLine
{
    float m_threshold;

    explicit WaitForPlayerHealthLessThanLine(const LogicArguments& in)
        : LogicLine(in, 1), m_threshold(in.GetFloat(1))
    {
    }

    static float GetHealth()
    {
        const Player* const player = PlayerMgr::GetFirstPlayer();
        return player ? player->m_health : NoHealth;
    }

    // Without the first test a missing player would pass as -1, which is below any threshold from
    // 0 up. So the script waits until there is one.
    LogicResult Update() override { return NextIf(GetHealth() != NoHealth && GetHealth() < m_threshold); }
    void Describe(bool running) const override
    {
        if (running)
            GfxFont::Printf("Wait: Player Health %2.0f < %2.0f", GetHealth(), m_threshold);
        else
            GfxFont::Printf("Wait: Player Health < %2.0f", m_threshold);
    }
};

struct WaitForPlayerInCoverLine : LogicLine
{
    bool m_inCover;

    // Any text other than "InCover" waits for the player to be out of cover.
    explicit WaitForPlayerInCoverLine(const LogicArguments& in)
        : LogicLine(in, 1), m_inCover(strcmp(in.GetText(1), "InCover") == 0)
    {
    }

    LogicResult Update() override
    {
        const Player* const player = PlayerMgr::GetCurrentPlayer();
        // Without a current player neither wait is met, not even the one for being out of cover.
        return NextIf(player && player->IsInCover() == m_inCover);
    }
    void Describe(bool) const override
    {
        GfxFont::Printf(m_inCover ? "Wait: Player In cover" : "Wait: Player Out of cover");
    }
};

struct WaitForNPCHealthLessThanLine : LogicLine
{
    const char* m_pNpc;
    float m_threshold;

    explicit WaitForNPCHealthLessThanLine(const LogicArguments& in)
        : LogicLine(in, 2), m_pNpc(in.GetText(1)), m_threshold(in.GetFloat(2))
    {
    }

    LogicResult Update() override
    {
        const NPC* const npc = EntityRef<NPC>::Find(m_pNpc).Get();
        // An NPC that is not there counts as beaten, so the script cannot hang on one already
        // removed. The player's health wait does the opposite.
        return NextIf(!npc || npc->m_health < m_threshold);
    }
    void Describe(bool running) const override
    {
        if (const NPC* const npc = running ? EntityRef<NPC>::Find(m_pNpc).Get() : nullptr)
            GfxFont::Printf("Wait: NPC %s Health %2.0f < %2.0f", m_pNpc, npc->m_health, m_threshold);
        else
            GfxFont::Printf("Wait: NPC %s Health < %2.0f", m_pNpc, m_threshold);
    }
};

struct WaitForBossModeFinishedLine : NamingLine
{
    using NamingLine::NamingLine;

    LogicResult Update() override
    {
        const BossEntity* const boss = EntityRef<BossEntity>::Find(m_pName).Get();
        // A missing boss holds the script, unlike a missing NPC.
        return NextIf(boss && boss->IsModeFinished());
    }
    void Describe(bool running) const override
    {
        GfxFont::Printf(running ? "Waiting for %s mode to finish" : "Wait for %s mode to finish", m_pName);
    }
};

struct WaitForTimelineFinishedLine : NamingLine
{
    using NamingLine::NamingLine;

    const CePlayingMovie* FindPlaying() const
    {
        CeMovie* const movie = CeFrontEndMgr::FindMovie(m_pName);
        return movie ? CeFrontEndMgr::FindPlayingMovie(movie) : nullptr;
    }

    LogicResult Update() override
    {
        const CePlayingMovie* const playing = FindPlaying();
        // A movie that is unknown or not playing counts as finished. The line must therefore come
        // after the one that starts the movie, or it passes at once.
        return NextIf(!playing || playing->HasEnded());
    }
    void Describe(bool running) const override
    {
        // The running line shows the time that is left; a waiting one skips the lookup.
        if (const CePlayingMovie* const playing = running ? FindPlaying() : nullptr)
            GfxFont::Printf("Finishing %s in %2.1f", m_pName, playing->m_pMovie->m_endTime - playing->m_time);
        else
            GfxFont::Printf("Wait: Finish %s", m_pName);
    }
};
}

namespace LogicCommands
{
Parser WaitForTime = ParseLine<WaitForTimeLine>;
Parser WaitForMessage = ParseLine<WaitForMessageLine>;
Parser WaitForRegionActive = ParseLine<WaitForRegionActiveLine>;
Parser WaitForObjectExistence = ParseLine<WaitForObjectExistenceLine>;
Parser WaitForQTEResult = ParseLine<WaitForQTEResultLine>;
Parser WaitForPlayerHealthLessThan = ParseLine<WaitForPlayerHealthLessThanLine>;
Parser WaitForPlayerInCover = ParseLine<WaitForPlayerInCoverLine>;
Parser WaitForNPCHealthLessThan = ParseLine<WaitForNPCHealthLessThanLine>;
Parser WaitForBossModeFinished = ParseLine<WaitForBossModeFinishedLine>;
Parser WaitForTimelineFinished = ParseLine<WaitForTimelineFinishedLine>;
}
