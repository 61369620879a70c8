/*
 * Gives mission scripts their common behaviour on top of a state machine. Register turns a
 * script's description into a live record: an entity, a state machine, a callback table and the
 * event handlers. MissionMgr then drives the record through those callbacks, whose owner pointer
 * leads back to it. Saving and loading keep just the current state in the mission's chunk, and
 * Terminate takes the record out of all the places where Register put it.
 */
#include "GameSys/EntityFactory.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "GameUtils/OnScreenText.h"
#include "MissionLocal.h"
#include "MissionMgr/Mission.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "Npc/Grimcloak2.h"

namespace
{
constexpr char StateVariable[] = "CurrentState";

MissionRecord& GetRecord(void* owner)
{
    return *static_cast<MissionRecord*>(owner);
}
}

void MissionRecord::Register(const MissionScript& script, const MissionCallbacks& callbacks)
{
    // A script with its own terminate function replaces the common one and must then unregister
    // the mission and its events itself, or the lists keep pointers into the record.
    EntityFactory::AddEntityByName(script.m_pEntityName, Kind,
                                   script.m_pfnTerminate ? script.m_pfnTerminate : MissionCommon::Terminate,
                                   &m_handle, this);
    m_states = { .m_pOwner = this,
                 .m_previousState = -1,
                 .m_currentState = MISSION_DISABLED,
                 .m_changePending = true,
                 .m_changeTime = g_gameClock.m_totalSeconds,
                 .m_stateCount = static_cast<std::int32_t>(script.m_states.size()),
                 .m_pStates = script.m_states.data() };
    m_pScript = &script;
    // CreateMission sets this index just before it calls the script's Register; SaveState and
    // LoadState find the chunk by it.
    m_missionIndex = g_missionData.m_createdIndex;
    // A copy, so that the owner and the defaults below can be filled in without touching the
    // caller's table.
    m_callbacks = callbacks;
    m_callbacks.m_pOwner = this;
    if (!m_callbacks.m_pfnUpdate)
        m_callbacks.m_pfnUpdate = MissionCommon::Update;
    if (!m_callbacks.m_pfnIsComplete)
        m_callbacks.m_pfnIsComplete = MissionCommon::IsComplete;
    if (!m_callbacks.m_pfnGetStateName)
        m_callbacks.m_pfnGetStateName = MissionCommon::GetStateName;
    // The manager keeps these two pointers, so the record must stay where it is until it is
    // unregistered.
    MissionMgr::RegisterMission(&m_handle, &m_callbacks);
    GameEventManager::RegisterTable(script.m_events);
}

void MissionMgr::RestoreMissionState(MissionRecord* mission, const PersistentDataChunk* chunk)
{
    // A state that the script does not have would leave it standing for good.
    std::int32_t state;
    if (chunk && chunk->GetS32(chunk->Find(StateVariable), &state) && state >= 0 &&
        state < mission->m_states.m_stateCount)
        mission->m_states.SetState(state);
}

void MissionCommon::Update(void* owner)
{
    GetRecord(owner).m_states.Update();
}

bool MissionCommon::IsComplete(void* owner)
{
    const MissionRecord& mission = GetRecord(owner);
    return mission.m_states.m_currentState == mission.m_pScript->m_completedState;
}

const char* MissionCommon::GetStateName(void* owner)
{
    const MissionRecord& mission = GetRecord(owner);
    // A negative state becomes a huge size_t and fails the bound check too, giving null.
    const std::size_t state = mission.m_states.m_currentState;
    return state < mission.m_pScript->m_stateNames.size() ? mission.m_pScript->m_stateNames[state] : nullptr;
}

void MissionCommon::SaveState(void* owner)
{
    const MissionRecord& mission = GetRecord(owner);
    if (PersistentDataChunk* chunk = MissionMgr::GetMissionChunk(mission.m_missionIndex))
        chunk->SetS32(chunk->AddS32(StateVariable), mission.m_states.m_currentState);
}

void MissionCommon::LoadState(void* owner)
{
    MissionRecord& mission = GetRecord(owner);
    MissionMgr::RestoreMissionState(&mission, MissionMgr::GetMissionChunk(mission.m_missionIndex));
}

void MissionCommon::Skip(void* owner)
{
    MissionRecord& mission = GetRecord(owner);
    mission.m_states.SetState(mission.m_pScript->m_completedState);
}

bool MissionCommon::TriggerComplete(void* owner)
{
    // Only sets the completed state; the story moves on when StateCompleted is entered.
    Skip(owner);
    return true;
}

void MissionCommon::Terminate(void* owner)
{
    MissionRecord& mission = GetRecord(owner);
    MissionMgr::UnregisterMission(&mission.m_handle);
    GameEventManager::UnregisterTable(mission.m_pScript->m_events);
    GameDB::Remove(&mission.m_handle);
}

int MissionCommon::StateCompleted(void* owner, std::int32_t phase)
{
    // With a next mission in place, this call terminates the mission's own entity, so nothing of
    // the record may be used after it.
    if (phase == STATE_ENTER)
        MissionMgr::OnMissionComplete(&GetRecord(owner).m_handle);
    return 0;
}

int MissionCommon::StateFail(void*, std::int32_t phase)
{
    // Waits until the objective text is gone, so that the player can read it before the mission
    // fails.
    if (phase == STATE_UPDATE && !OnScreenText::IsShown(OnScreenText::OBJECTIVE))
        MissionMgr::TriggerMissionFailed();
    return 0;
}

void MissionCommon::MoveToCoverAtLocator(Grimcloak2* soldier, const NameKey& locator)
{
    if (Vec3 position; GetCreationTransform(locator, &position))
        soldier->RequestMoveToCover(position);
}

void MissionCommon::MoveToLocator(const NameKey& locator, Grimcloak2* soldier)
{
    // Unlike MoveToCoverAtLocator, this leaves a soldier alone who is not scripted; without a
    // transform for the locator neither sends a request.
    if (Vec3 position; soldier->IsScripted() && GetCreationTransform(locator, &position))
        soldier->RequestMoveToPos(position);
}
