/*
 * Runs quick-time events for front-end movies in a fixed set of slots. A movie's track calls
 * Update through a hook with its current time; inside the window a free slot is taken, the prompt
 * and slow motion start, and later calls count presses until there is a result. A decided event
 * keeps its slot, so the same description cannot start again until CancelOwner clears the slots of
 * its movie. Init has to run first, as it empties the slots and sets the hooks.
 */
#include "BossBattles/QTEManager.h"

#include "Base/CommsMessageData.h"
#include "BossBattles/src/BossMode.h"
#include "Entity/SlowMotionControl.h"
#include "GameSys/Input.h"
#include "Player/PlayerMgr.h"
#include "ceFrontEnd/CeFrontEndHooks.h"
#include "ceFrontEnd/CeScreen.h"
#include "ceFrontEnd/CeTrack.h"
#include "gfx/GfxFont.h"

#include <algorithm>
#include <cstring>

bool g_qteActive;

namespace
{
// Indexed by kind, with TwoButtonsKind left out: kinds 0 to 3 use entries 0 to 3, and kind 5 uses
// entry 4.
constexpr int ButtonActions[] = { ACTION_QTE_1, ACTION_QTE_2, ACTION_QTE_3, ACTION_QTE_4, ACTION_QTE_5 };
constexpr int TwoButtonsKind = 4;
constexpr int TurnActions[] = { ACTION_QTE_FIRST_TURN, ACTION_QTE_SECOND_TURN };

QTEState s_events[QTEManager::MaxEvents];

template<class Condition>
QTEState* FindEvent(Condition condition)
{
    QTEState* const found = std::ranges::find_if(s_events, condition);
    return found == std::end(s_events) ? nullptr : found;
}

int GetExpectedAction(const QTEState& event)
{
    const int kind = event.m_pDescription->m_kind;
    if (kind == TwoButtonsKind)
        return TurnActions[event.m_isSecondTurn];
    if (kind < 0 || kind > std::ssize(ButtonActions))
        return ACTION_QTE_OTHER;
    return ButtonActions[kind < TwoButtonsKind ? kind : kind - 1];
}

// Fills an idle slot and shows the prompt. The current player's health is also restored to its
// maximum here, at the start and whatever the result will be.
void Start(QTEState* event, const QTEDescription* description, const NameTable& names, const CeMovie* owner)
{
    const auto getText = [&](std::int32_t name)
    {
        // A missing text becomes an empty one, so the tests on *name and the strcmp in FindByName
        // need no null check.
        const char* const text = names.GetText(name);
        return text ? text : "";
    };
    *event = { .m_state = QTEState::RUNNING,
               .m_pDescription = description,
               .m_pName = getText(description->m_name),
               .m_pOwner = owner };
    if (Player* const player = PlayerMgr::GetCurrentPlayer())
        player->m_health = player->m_maximumHealth;

    if (const char* const name = getText(description->m_slowMotion); *name)
        event->m_slowMotion = EntityRef<SlowMotionControl>::Find(name);
    if (SlowMotionControl* const control = event->m_slowMotion.Get())
        control->Activate();
    if (const char* const name = getText(description->m_screen); *name)
        event->m_pScreen = CeFrontEndMgr::FindScreen(name);
    CeFrontEndMgr::DisplayScreen(event->m_pScreen, description->m_screenPriority);
}

// Drops both references as it goes, so that CancelOwner does not switch the same slow motion off
// again after Finish.
void EndPromptAndSlowMotion(QTEState* event)
{
    if (SlowMotionControl* const control = event->m_slowMotion.Get(); control && control->IsActive())
        control->Deactivate();
    event->m_slowMotion.Clear();
    CeFrontEndMgr::CloseScreen(std::exchange(event->m_pScreen, nullptr));
}

void Finish(QTEState* event, QTEResult result)
{
    event->m_result = result;
    if (event->m_pScreen)
    {
        // The movie is found by name: a screen called "Duel" looks for "Duel_WinMovie" or
        // "Duel_FailMovie". If there is none, the screen is simply closed below.
        char name[512];
        snprintf(name, sizeof name, "%s_%s", event->m_pScreen->GetName(),
                 result == QTEResult::Success ? "WinMovie" : "FailMovie");
        if (CeMovie* const movie = CeFrontEndMgr::FindMovieAndBind(name))
        {
            event->m_pScreen = nullptr; // the movie takes it away
            CeFrontEndMgr::PlayMovie(movie, CE_PLAY_ONCE, 0, false, nullptr);
        }
    }
    EndPromptAndSlowMotion(event);
}

// The expected action is tested first, so a wrong button pressed together with the right one does
// no harm. The turn flips with each good press, which makes TwoButtonsKind ask for its two actions
// alternately.
void Step(QTEState* event)
{
    const QTEDescription& description = *event->m_pDescription;
    if (Input::IsActionPressed(GetExpectedAction(*event)))
    {
        event->m_isSecondTurn = !event->m_isSecondTurn;
        if (event->m_pressesDone < description.m_presses)
            ++event->m_pressesDone;
        // With m_presses at 3 the third good press succeeds. With 0, one press is still needed,
        // since the count is looked at only after a press.
        if (event->m_pressesDone >= description.m_presses)
            Finish(event, QTEResult::Success);
    }
    else if (std::ranges::any_of(ButtonActions, Input::IsActionPressed) && description.m_failsOnWrongPress)
        Finish(event, QTEResult::Failed);
}

void EndWindow(QTEState* event)
{
    event->m_state = QTEState::COMPLETE; // first: the result's movie may stop the owner, which frees the slot
    if (event->m_result == QTEResult::None)
        Finish(event, event->m_pDescription->m_failsAtWindowEnd ? QTEResult::Failed : QTEResult::Success);
}
}

void QTEManager::Init()
{
    std::ranges::fill(s_events, QTEState{});
    CeFrontEndHooks& hooks = CeFrontEndMgr::GetHooks();
    // Wrapped because the hook gives nothing back, while Update returns the event.
    hooks.m_pfnUpdateQte = [](const QTEDescription* description, float time, float start, float end,
                              const NameTable& names, const CeMovie* owner)
    { Update(description, time, start, end, names, owner); };
    hooks.m_pfnCancelQtes = CancelOwner;
    for (bool* const tweak : { &DebugDisplay, &BossMode::DebugDisplay })
        MessageHandlerTable::Register(TweakBool, tweak);
}

// Events are told apart by the address of their description, so one description has at most one
// slot. Null means that none was started, perhaps because all slots are taken; the next call
// inside the window tries again.
QTEState* QTEManager::Update(const QTEDescription* description, float time, float windowStart,
                             float windowEnd, const NameTable& names, const CeMovie* owner)
{
    QTEState* event = FindEvent([&](const QTEState& other) { return other.m_pDescription == description; });
    if (time < windowStart)
        return event;
    if (event && time > windowEnd)
        EndWindow(event);
    else if (event && event->m_result == QTEResult::None)
        Step(event);
    else if (!event && time <= windowEnd)
    {
        event = FindEvent([](const QTEState& other) { return other.m_state == QTEState::IDLE; });
        // Input is first looked at in the next call, so a press in the update that starts the
        // event does not count.
        if (event)
            Start(event, description, names, owner);
    }
    return event;
}

// No result is set and no result movie is played. The prompt and slow motion must end before the
// slot is wiped, as the wipe loses the references to them.
void QTEManager::CancelOwner(const CeMovie* owner)
{
    for (QTEState& event : s_events)
        if (event.m_pOwner == owner)
        {
            EndPromptAndSlowMotion(&event);
            event = {};
        }
}

const QTEState* QTEManager::FindByName(const char* name)
{
    // The state is tested first because an idle slot has no name to compare. Completed events are
    // still found until their owner is cancelled.
    return FindEvent([name](const QTEState& event)
                     { return event.m_state != QTEState::IDLE && strcmp(event.m_pName, name) == 0; });
}

// Completed events count as active too, as long as they keep their slot.
bool QTEManager::IsAnyActive()
{
    return FindEvent([](const QTEState& event) { return event.m_state != QTEState::IDLE; });
}

void QTEManager::DebugDraw()
{
    // Both lists are indexed by the enum values and must keep their order.
    constexpr const char* StateNames[] = { "Idle", "Running", "Complete" };
    constexpr const char* ResultNames[] = { "None", "Success", "Failed" };
    int y = 30;
    // Hands out the present height and moves on by 16, so the first event's lines stand at 30, 46
    // and 62.
    const auto startLine = [&y] { GfxFont::SetCursor(600, std::exchange(y, y + 16)); };
    for (const QTEState& event : s_events)
    {
        if (!DebugDisplay || event.m_state == QTEState::IDLE)
            continue;
        startLine();
        GfxFont::Printf("State = %s", StateNames[event.m_state]);
        startLine();
        GfxFont::Printf("Result = %s", ResultNames[static_cast<int>(event.m_result)]);
        startLine();
        GfxFont::Printf("Progress = %d/%d", event.m_pressesDone, event.m_pDescription->m_presses);
    }
}
