/*
 * Answers a new mission state with sounds, music, scripted dialogue or a change to the companion
 * dialogue flags, as the level data ask. After Init, Read appends a trigger for each usable entry,
 * and Update hands the matching ones to Fire when the state changes. The triggers hold pointers to
 * the data's texts, which must last until Shutdown drops them.
 */
#include "GameAudio/MissionStateTrigger.h"

#include "Audio/AudioManager.h"
#include "Base/PooledList.h"
#include "GameAudio/CompanionDialogueManager.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/MusicConductor.h"
#include "GameDB/NamedDataItems.h"
#include "MissionMgr/MissionMgr.h"

#include <cstring>
#include <string_view>
#include <utility>

namespace
{
constexpr float DialogueDelay = 10;

enum class TriggerKind
{
    Sound,
    Music,
    Dialogue,
    Control,
};

struct Trigger
{
    const char* m_pStates; // may list several
    TriggerKind m_kind;
    const char* m_pData;
};

PooledList<Trigger> s_triggers;
bool s_followsSpecialState;
// Compared with the next state by address, not by text.
const char* s_pLastState;

TriggerKind GetKind(std::string_view type)
{
    if (type == "SFX")
        return TriggerKind::Sound;
    if (type == "Music")
        return TriggerKind::Music;
    return type == "Dialogue" ? TriggerKind::Dialogue : TriggerKind::Control;
}

void ControlCompanions(std::string_view command)
{
    CompanionDialogueFlags& flags = CompanionDialogueManager::GetFlags();
    // The two commands with _TriggerDialogue also request a line; an unknown command changes
    // nothing.
    if (command == "Enable")
        flags.m_inCombat = true;
    else if (command == "Disable")
        flags.m_inCombat = false;
    else if (command == "Enable_TriggerDialogue")
        flags.m_inCombat = flags.m_enterLineRequest = true;
    else if (command == "Disable_TriggerDialogue")
    {
        flags.m_inCombat = false;
        flags.m_exitLineRequest = true;
    }
}

void Fire(const Trigger& trigger)
{
    switch (trigger.m_kind)
    {
    case TriggerKind::Sound:
        AudioManager::PostEventByName(trigger.m_pData);
        break;
    case TriggerKind::Music:
        // Only queued here: MusicConductor posts it from its own Update while music plays, and
        // refuses an id of 0.
        MusicConductor::QueueEvent(AudioManager::GetIDFromString(trigger.m_pData));
        break;
    case TriggerKind::Dialogue:
        DialogueController::QueueScriptedDialogue(trigger.m_pData, DialogueDelay);
        break;
    case TriggerKind::Control:
        ControlCompanions(trigger.m_pData);
        break;
    }
}
}

void MissionStateTrigger::Init()
{
    s_triggers.Init("MusicConductor:m_MissionStateEvents", HEAP_MISSION, 10, 5);
    s_followsSpecialState = false;
    s_pLastState = nullptr;
}

void MissionStateTrigger::Shutdown()
{
    s_triggers.Reset();
    MusicConductor::m_pSpecialMissionState = nullptr; // or the next mission would begin by answering it
}

void MissionStateTrigger::Read(const NamedData& node)
{
    s_followsSpecialState = strcmp(node.GetText("IsSpecialMissionControlType"), "FALSE") != 0;
    for (int i = 0, count = CountItems(node, "State"); i < count; ++i)
    {
        const char* const states = node.GetText(NameKey::MakeIndexed("State", i));
        const char* const data = node.GetText(NameKey::MakeIndexed("Data", i));
        // An entry without states or data, or with "None" as its data in any mix of cases, makes
        // no trigger.
        if (*states && *data && _stricmp(data, "None") != 0)
            s_triggers.PushBack({ states, GetKind(node.GetText(NameKey::MakeIndexed("DataType", i))), data });
    }
}

void MissionStateTrigger::Update()
{
    const char* const state =
        s_followsSpecialState ? MusicConductor::m_pSpecialMissionState : MissionMgr::GetMissionStateName();
    // While there is no state the last one is kept, so the same state coming back after a gap
    // fires nothing.
    if (!state || std::exchange(s_pLastState, state) == state)
        return;
    // Every trigger that lists the state fires, in the order of the data.
    for (const Trigger& trigger : s_triggers)
        if (strstr(trigger.m_pStates, state))
            Fire(trigger);
}
