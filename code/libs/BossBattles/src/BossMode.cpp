/*
 * Drives the parts that fights are built from: sub-states, prompts that stop the game's clock, and
 * behaviours that compete for channels. A mode fills its slots with AddBehaviour and calls
 * UpdateBehaviours once per update, which starts, displaces and ends them. A channel points to its
 * running slot, and the slot's state must agree with it. Leave undoes all this, wherever the mode
 * was.
 */
#include "BossMode.h"

#include "Audio/AudioManager.h"
#include "Base/Utils.h"
#include "GameSys/GameTimer.h"
#include "GameSys/Input.h"
#include "GameUtils/OnScreenText.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr float AfterPromptBlend = 1.5f;
}

// The old state gets its BOSS_LEAVE before m_state changes, the new one its BOSS_ENTER after.
// Setting the current state again therefore restarts it.
void BossBehaviour::SetState(int state)
{
    Update(BOSS_LEAVE);
    m_state = state;
    Update(BOSS_ENTER);
}

void BossPrompt::Start(const char* textId, float delay, float blendTime)
{
    Cancel();
    CopyText(m_textId, textId);
    m_delay = delay;
    m_blendTime = blendTime;
    m_active = true;
    // m_acceptEither is reset here, so a caller must set it after Start.
    m_answered = m_acceptEither = false;
}

void BossPrompt::Update()
{
    if (!m_active)
        return;
    if (!m_shown)
    {
        // Counts in game time, so a stopped clock holds the delay. With 0.05 s left and steps of
        // 0.02 s, the text comes in the third update.
        m_delay -= g_gameClock.m_scaledStepSeconds;
        if (m_delay >= 0)
            return;
        SetTimeScale(true, 0, m_blendTime);
        OnScreenText::ShowObjective(OnScreenText::INFORMATION, m_textId, 0);
        AudioManager::PostEventByName("Pause_Rumble");
        m_shown = true;
    }
    else if (g_gameClock.m_scale != 0)
        SetTimeScale(true, 0, m_blendTime); // again, should a slow motion have changed it meanwhile
    else
    {
        m_blendTime = 0; // what starts the clock under the prompt is stopped at once
        // Buttons are read only once the clock stands still; a press while time is still running
        // out does not count.
        if (Input::GetActionAxis(ACTION_FORWARD) == 0 &&
            !(m_acceptEither && Input::GetActionAxis(ACTION_RIGHT) != 0))
            return;
        End(AfterPromptBlend);
        m_answered = true;
    }
}

void BossPrompt::Cancel()
{
    End(0);
}

void BossPrompt::End(float blendTime)
{
    m_active = false;
    // A prompt still in its delay has changed neither screen nor clock, so there is nothing to
    // give back. This also makes repeated calls harmless.
    if (!std::exchange(m_shown, false))
        return;
    OnScreenText::Hide(OnScreenText::INFORMATION);
    ResetTimeScale(blendTime);
    AudioManager::PostEventByName("Resume_Rumble");
}

void BossMode::Leave()
{
    // Exit comes first, while the behaviours still run. The context is reset last, so that nothing
    // they set on their way out remains.
    Exit();
    ClearBehaviours();
    m_prompt.Cancel();
    m_pContext->Show();
    m_pContext->m_locomotion = BOSS_IDLE;
    m_pContext->m_turnRate = BossContext::UsualTurnRate;
    m_pContext->m_incomingSpellRadius = BossContext::UsualSpellRadius;
}

void BossMode::SetState(int state)
{
    Update(BOSS_LEAVE);
    m_state = state;
    Update(BOSS_ENTER);
}

void BossMode::AddBehaviour(BossBehaviour* behaviour, float priority, int channel, Condition condition)
{
    if (m_slotCount == MaxBehaviours)
        FATAL("Too many behaviours applied to mode");
    // Nothing starts yet: the slot waits for the next UpdateBehaviours. The channel must be from 0
    // to 5, as it is used as an index unchecked.
    m_slots[m_slotCount++] = { condition, behaviour, priority, channel, Slot::Waiting };
}

void BossMode::SetBehaviour(BossBehaviour* behaviour, float priority, int channel)
{
    ClearBehaviours();
    AddBehaviour(behaviour, priority, channel);
}

void BossMode::ClearBehaviours()
{
    // The slots are dropped only after the running behaviours have exited, because the channels
    // point into them.
    for (Slot*& channel : m_pChannels)
        if (Slot* const running = std::exchange(channel, nullptr))
            running->m_pBehaviour->Exit();
    m_slotCount = 0;
}

void BossMode::ResetBehaviour(BossBehaviour* behaviour)
{
    EndSlots(behaviour, Slot::Waiting);
}

void BossMode::StopBehaviour(BossBehaviour* behaviour)
{
    EndSlots(behaviour, Slot::Finished);
}

void BossMode::EndSlots(const BossBehaviour* behaviour, decltype(Slot::m_state) state)
{
    // Every slot of the behaviour takes the new state, but Exit is called only for one that was
    // running. Stopping a waiting behaviour thus keeps it from starting until it is reset.
    for (Slot& slot : GetSlots())
        if (slot.m_pBehaviour == behaviour && std::exchange(slot.m_state, state) == Slot::Running)
        {
            m_pChannels[slot.m_channel] = nullptr;
            slot.m_pBehaviour->Exit();
        }
}

bool BossMode::HasSlot(const BossBehaviour* behaviour, decltype(Slot::m_state) state) const
{
    return std::any_of(m_slots, m_slots + m_slotCount,
                       [&](const Slot& slot)
                       { return slot.m_pBehaviour == behaviour && slot.m_state == state; });
}

bool BossMode::IsBehaviourRunning(const BossBehaviour* behaviour) const
{
    return HasSlot(behaviour, Slot::Running);
}

bool BossMode::IsBehaviourFinished(const BossBehaviour* behaviour) const
{
    return HasSlot(behaviour, Slot::Finished);
}

void BossMode::UpdateBehaviours()
{
    for (Slot& slot : GetSlots())
    {
        Slot*& channel = m_pChannels[slot.m_channel];
        // Equal priority does not displace. The condition is asked only at the start, so a running
        // behaviour goes on when it turns false.
        if (slot.m_state == Slot::Waiting && (!channel || slot.m_priority > channel->m_priority) &&
            (!slot.m_pfnCondition || slot.m_pfnCondition(*m_pContext)))
        {
            if (channel)
            {
                // The displaced behaviour exits before the new one enters, so the two never hold
                // the channel together.
                channel->m_pBehaviour->Exit();
                channel->m_state = Slot::Waiting;
            }
            channel = &slot;
            slot.m_state = Slot::Running;
            slot.m_pBehaviour->Enter();
        }
        // A behaviour that has just started is updated in the same pass. When it finishes, a later
        // slot can take the channel at once, an earlier one only in the next update.
        if (slot.m_state == Slot::Running && !slot.m_pBehaviour->Update(BOSS_UPDATE))
        {
            slot.m_pBehaviour->Exit();
            channel = nullptr;
            slot.m_state = Slot::Finished;
        }
    }
}

bool BossMode::IsOver(const BossBehaviour& behaviour)
{
    // This is the update for all behaviours, so call it in place of UpdateBehaviours; with both
    // they would run twice.
    UpdateBehaviours();
    return IsBehaviourFinished(&behaviour);
}
