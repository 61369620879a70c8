/*
 * Runs a scripted scene in which one NPC walks to a marker, works on a door until a countdown
 * ends, and the door then opens. Update is a state machine that goes from START to DONE in order
 * and takes at most one step per call; a missing NPC or marker holds it where it is. During
 * UNLOCKING the time left drives the dialogues and the blend of the door's effect, while a loss of
 * health halts the countdown for a while. The last step fires the completion event, after which
 * nothing more happens. Keys are read from the node all along, so the node must outlive the
 * entity.
 */
#include "Entity/HackDoor.h"

#include "Camera/CameraMgr.h"
#include "Entity/AnimPhysObj.h"
#include "Entity/EntityRecord.h"
#include "Entity/GameEffect.h"
#include "Entity/Spawner2.h"
#include "GameAudio/DialogueController.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/Grimcloak2.h"
#include "Player/PlayerMgr.h"
#include "ceFrontEnd/GameEventManager.h"

#include <utility>

namespace
{
constexpr float FollowDistance = 5;
// About 26 degrees: Turn goes on once he faces the door more closely than that.
constexpr float FacingCosine = 0.9f;
// Counted from the loss of health that began the interruption; further losses within it do not
// extend it.
constexpr float InterruptionSeconds = 2;
constexpr float OpeningWaitSeconds = 2;
constexpr float DialogueDelay = 10;

// Each is due when no more than that share of the time is left.
constexpr struct
{
    const char* m_pKey;
    // Must fall from entry to entry, since ShowProgress stops at the first one that is not due.
    float m_shareLeft;
} ProgressDialogues[] = {
    { "Dialog100", 1 }, { "Dialog75", 0.75f }, { "Dialog50", 0.5f }, { "Dialog25", 0.25f }
};

template<class Entity>
EntityRef<Entity> FindNamed(const NamedData& node, const char* key)
{
    return EntityRef<Entity>::Find(node.GetText(key));
}

// Once more after a load: what comes with the location may be made after the door.
void FindCast(void* owner)
{
    HackDoor& hack = *static_cast<HackDoor*>(owner);
    const NamedData& node = *hack.m_pNode;
    hack.m_unlocker = FindNamed<Grimcloak2>(node, "DoorUnlocker");
    hack.m_watcher = FindNamed<Grimcloak2>(node, "NPCWatcher");
    FindEntityHandle(&hack.m_marker, node.GetText("NPCMarker"));
    hack.m_door = FindNamed<AnimPhysObj>(node, "Door");
    hack.m_doorEffect = FindNamed<GameEffect>(node, "DoorEffect");
}

// With 6 of 8 seconds left this gives 0.75. An unlock time of 0 counts as nothing left, which also
// avoids the division by zero.
float GetShareLeft(const HackDoor& hack)
{
    return hack.m_unlockTime > 0 ? hack.m_timeLeft / hack.m_unlockTime : 0;
}

// Writes the position only on success. Update does not approach at all while this returns false,
// so no step works with an unset spot.
bool FindSpot(const HackDoor& hack, Vec3* out)
{
    Matrix44 marker;
    if (!GameDB::GetTransform(&hack.m_marker, &marker))
        return false;
    *out = marker.GetTranslation();
    return true;
}

void QueueDialogue(const HackDoor& hack, const char* key)
{
    if (const char* const name = hack.m_pNode->GetText(key, "None"); *name)
        DialogueController::QueueScriptedDialogue(name, DialogueDelay);
}

// Called on every update of several states. The flag is exchanged only once he is found dead, so
// the mission is failed a single time.
void FailIfDead(HackDoor& hack, const Grimcloak2& unlocker)
{
    if (unlocker.m_health <= 0 && !std::exchange(hack.m_failed, true))
        MissionMgr::TriggerMissionFailed();
}

// A missing watcher and one busy with a scripted request both give null, so callers leave him
// alone in either case.
Grimcloak2* GetIdleWatcher(const HackDoor& hack)
{
    Grimcloak2* const watcher = hack.m_watcher.Get();
    return watcher && !watcher->IsScriptedRequestBusy() ? watcher : nullptr;
}

void Watch(const HackDoor& hack, const Grimcloak2& unlocker)
{
    if (Grimcloak2* const watcher = GetIdleWatcher(hack))
        watcher->SetAimPoint(unlocker.m_worldMatrix.GetTranslation());
}

// ---- The way to the door

void Start(HackDoor& hack, Grimcloak2& unlocker)
{
    // The state stays START, so he is looked at again on the next update; the mission is not
    // failed from here.
    if (unlocker.m_health <= 0)
        return;
    unlocker.SetType(GC2_TYPE_SCRIPTED);
    unlocker.ClearScriptedRequest();
    hack.m_state = HackDoor::WALK;
}

void Walk(HackDoor& hack, Grimcloak2& unlocker, const Vec3& spot)
{
    FailIfDead(hack, unlocker);
    // Waits for a request that is still running, then makes one of its own. The change of state
    // keeps that request from being repeated on the next update.
    if (!unlocker.IsScriptedRequestBusy())
    {
        // Without a current player he walks to the spot by himself, even if the node asks him to
        // stay close.
        if (GDBHandle player; hack.m_pNode->GetBool("StickToAldren") && PlayerMgr::GetCurrentPlayer(&player))
            unlocker.RequestFollowToPos(spot, player, FollowDistance);
        else
            unlocker.RequestMoveToPos(spot);
        // Kept before Turn aims him at the door; BeginUnlocking puts it back if FaceDoor is set.
        hack.m_formerHoldMode = unlocker.m_scriptedHoldMode;
        hack.m_state = HackDoor::TURN;
    }
    Watch(hack, unlocker);
}

void Turn(HackDoor& hack, Grimcloak2& unlocker)
{
    FailIfDead(hack, unlocker); // he is on his way until now
    if (unlocker.IsScriptedRequestBusy())
        return;
    // Without FaceDoor the end of the walk is enough. With it, he is aimed again on each update
    // until the angle is small enough.
    if (hack.m_pNode->GetBool("FaceDoor"))
    {
        unlocker.SetAimPoint(hack.m_position);
        const Vec3 toDoor = Flattened(hack.m_position - unlocker.m_worldMatrix.GetTranslation()).Normalized();
        // Row 2 of his matrix serves as the direction he faces. A dot product of 0.95 passes,
        // while 0.9 itself still waits.
        if (unlocker.m_worldMatrix.GetRow(2).Dot(toDoor) <= FacingCosine)
            return;
    }
    hack.m_state = HackDoor::BEGIN_UNLOCKING;
}

void BeginUnlocking(HackDoor& hack, Grimcloak2& unlocker, const Vec3& spot)
{
    FailIfDead(hack, unlocker);
    if (!unlocker.IsScriptedRequestBusy())
    {
        unlocker.ClearScriptedRequest();
        if (hack.m_pNode->GetBool("FaceDoor"))
            unlocker.m_scriptedHoldMode = hack.m_formerHoldMode;
        // The countdown is filled only here, so time spent on the way does not count.
        hack.m_timeLeft = hack.m_unlockTime;
        if (GameEffect* const effect = hack.m_doorEffect.Get())
            effect->Start();
        // The door is optional: without one, this entity's own position is what he works at.
        const AnimPhysObj* const door = hack.m_door.Get();
        unlocker.RequestReseravo(door ? door->m_position : hack.m_position, spot);
        // The refill must come before the reference is taken. With a reference of 40 and health
        // refilled to 100, a drop to 60 would not be noticed.
        if (!hack.m_pNode->GetBool("KeepCharacterHealth"))
            unlocker.m_health = unlocker.m_maxHealth;
        hack.m_healthReference = unlocker.m_health;
        if (hack.m_barShown)
            hack.ShowHealthBar();
        hack.m_state = HackDoor::UNLOCKING;
    }
    Watch(hack, unlocker);
}

// Update calls this for four states only, so the last branch stands for BEGIN_UNLOCKING. The chain
// takes one step per call, even when that step changes the state.
void Approach(HackDoor& hack, Grimcloak2& unlocker, const Vec3& spot)
{
    if (hack.m_state == HackDoor::START)
        Start(hack, unlocker);
    else if (hack.m_state == HackDoor::WALK)
        Walk(hack, unlocker, spot);
    else if (hack.m_state == HackDoor::TURN)
        Turn(hack, unlocker);
    else
        BeginUnlocking(hack, unlocker, spot);
}

// ---- The work at it

void ShowProgress(HackDoor& hack, const Grimcloak2& unlocker)
{
    const float left = GetShareLeft(hack);
    CameraMgr::SetHealthBar(HEALTH_BAR_FRIEND, unlocker.m_health, unlocker.m_maxHealth);
    int& played = hack.m_dialoguesPlayed;
    // Catches up when several are due. If the share falls from 0.8 to 0.45 in one step, Dialog75
    // and Dialog50 are both queued now. The count is kept in the entity, so none is queued twice.
    for (; played < std::ssize(ProgressDialogues) && left <= ProgressDialogues[played].m_shareLeft; ++played)
        QueueDialogue(hack, ProgressDialogues[played].m_pKey);
    if (GameEffect* const effect = hack.m_doorEffect.Get())
        effect->SetBlend(left);
}

// Also tells the spawner to send no more.
bool MayOpen(const HackDoor& hack)
{
    Spawner2* const spawner = hack.m_spawner.Get();
    if (!spawner)
        return !hack.m_hold || hack.m_release;
    if (spawner->m_pCurrentWave)
        spawner->m_pCurrentWave->m_stopSpawning = true;
    spawner->m_stopAfterWave = true;
    // It is enough that the members of the last wave have no health left. The check for an empty
    // list must come first, as back() needs an element.
    return spawner->IsFinished() ||
           (!spawner->m_waves.empty() && spawner->m_waves.back().AreAllMembersHealthZero());
}

void PlayOpeningEffect(const HackDoor& hack, const Grimcloak2& unlocker)
{
    const char* const name = hack.m_pNode->GetText("DoorOpenEffect", "None");
    if (NameKey(name) == "None")
        return;
    // Created first, because the lookup by name below can only find an entity that exists.
    CreateEntity(name);
    if (GameEffect* const effect = EntityRef<GameEffect>::Find(name).Get())
    {
        effect->SetMatrix(unlocker.m_wandMatrix);
        effect->Start();
    }
}

// Also runs through without a door: the effect, the dialogue and the change of state still follow,
// so the scene can end.
void OpenDoor(HackDoor& hack, const Grimcloak2& unlocker)
{
    // Another try for a door that was not there when FindCast ran.
    if (!hack.m_door.Get())
        hack.m_door = FindNamed<AnimPhysObj>(*hack.m_pNode, "Door");
    if (AnimPhysObj* const door = hack.m_door.Get(); door && door->m_controlType == "Door")
        door->OpenDoor();
    else if (door)
        door->RequestOpen(true);
    StopGameEffect(hack.m_doorEffect.GetHandle());
    PlayOpeningEffect(hack, unlocker);
    QueueDialogue(hack, "Dialog0");
    // DoorOpeningDelay is counted from this moment.
    hack.m_openedAt = UnscaledNow();
    hack.m_state = HackDoor::OPENED;
}

// Counts down in game time, then waits for MayOpen, and opens the door after a further delay in
// unscaled time. Unlock leaves this out during an interruption, so a loss of health holds up both
// the countdown and the opening.
void Work(HackDoor& hack, Grimcloak2& unlocker)
{
    hack.m_timeLeft -= g_gameClock.m_stepSeconds;
    if (hack.m_timeLeft > 0)
        return;
    // MayOpen is asked first, so the flag is set only when the door may open. The exchange then
    // lets the NPC finish his work only once.
    if (MayOpen(hack) && !std::exchange(hack.m_opening, true))
    {
        hack.m_openingSince = UnscaledNow();
        unlocker.FinishReseravo();
    }
    if (hack.m_opening && UnscaledNow() > hack.m_openingSince + OpeningWaitSeconds)
        OpenDoor(hack, unlocker);
}

void Unlock(HackDoor& hack, Grimcloak2& unlocker)
{
    FailIfDead(hack, unlocker);
    Watch(hack, unlocker);
    ShowProgress(hack, unlocker);
    if (hack.m_interrupted)
    {
        // Lasts for more than two seconds, and for as long as he has no health.
        hack.m_interrupted =
            UnscaledNow() <= hack.m_interruptedAt + InterruptionSeconds || unlocker.m_health <= 0;
        // Follows his health during the interruption. If he falls from 100 to 80 and then to 70,
        // the reference ends at 70 and the old losses do not start a second interruption.
        hack.m_healthReference = unlocker.m_health;
    }
    else if (unlocker.m_health < hack.m_healthReference)
    {
        hack.m_interrupted = true;
        hack.m_interruptedAt = UnscaledNow();
    }
    else
        Work(hack, unlocker);
}

void Complete(HackDoor& hack)
{
    if (Grimcloak2* const watcher = GetIdleWatcher(hack))
        watcher->m_scriptedHoldMode = ScriptedHoldMode::ShootRelaxed;
    if (hack.m_barShown)
        CameraMgr::GetHealthBar(HEALTH_BAR_FRIEND).m_visible = false;
    hack.m_state = HackDoor::DONE;
    // Last: the mission may answer by ending this entity.
    GameEventManager::Fire(hack.m_pNode->GetText("OnCompletionGameEvent"),
                           hack.m_pNode->GetText("OnCompletionEventData"));
}

void Update(void* owner)
{
    HackDoor& hack = *static_cast<HackDoor*>(owner);
    Grimcloak2* const unlocker = hack.m_unlocker.Get();
    switch (hack.m_state)
    {
    case HackDoor::START:
    case HackDoor::WALK:
    case HackDoor::TURN:
    case HackDoor::BEGIN_UNLOCKING:
        // Both are looked up again on each update, so the approach simply waits while either is
        // missing.
        if (Vec3 spot; unlocker && FindSpot(hack, &spot))
            Approach(hack, *unlocker, spot);
        break;
    // Without the unlocker nothing is counted down, and the state stays as it is.
    case HackDoor::UNLOCKING:
        if (unlocker)
            Unlock(hack, *unlocker);
        break;
    case HackDoor::OPENED:
        if (UnscaledNow() > hack.m_openedAt + hack.m_pNode->GetFloat("DoorOpeningDelay"))
            hack.m_state = HackDoor::COMPLETE;
        break;
    case HackDoor::COMPLETE:
        Complete(hack);
        break;
    case HackDoor::DONE:
        break;
    }
}
}

bool HackDoor::Create(const NamedData* node, GDBHandle* out)
{
    HackDoor& hack = *AllocEntity<HackDoor>("Entity:HackDoor");
    EntityFactory::AddEntity(node, &hack, &hack.m_handle, Kind, Terminate);
    hack.m_callbacks = { .m_pfnPostLoad = FindCast, .m_pfnUpdate = Update };
    hack.m_pNode = node;
    node->GetVector("Position", &hack.m_position);
    hack.m_unlockTime = node->GetFloat("DoorUnlockTime");
    // "None", which is also the default, means no bar. BeginUnlocking shows it and Complete hides
    // it.
    hack.m_barShown = NameKey(node->GetText("HUDName", "None")) != "None";

    FindCast(&hack);
    if (const char* const spawner = node->GetText("LinkedSpawner"); *spawner)
    {
        // Created before it is looked up. FindCast does not look for the spawner again, so this is
        // its one lookup.
        CreateEntity(spawner);
        hack.m_spawner = EntityRef<Spawner2>::Find(spawner);
    }
    return FinishEntity(&hack, out);
}

void HackDoor::Terminate(void* hackDoor)
{
    TerminatePlainEntity<HackDoor>(hackDoor);
}

// With 6 of 8 seconds left this is 0.25. It is 0 in the other states, so it falls back to 0 once
// the door has opened.
float HackDoor::GetUnlockProgress() const
{
    return m_state == UNLOCKING ? 1 - GetShareLeft(*this) : 0;
}

void HackDoor::ShowHealthBar()
{
    const Grimcloak2* const unlocker = m_unlocker.Get();
    if (!unlocker)
        return;
    HealthBar& bar = CameraMgr::GetHealthBar(HEALTH_BAR_FRIEND);
    bar.m_visible = true;
    bar.SetValue(unlocker->m_health, unlocker->m_maxHealth);
    bar.SetName(m_pNode->GetText("HUDName", "None"));
    // Set only when there is an unlocker to show. It makes Complete hide the bar even if the node
    // named none.
    m_barShown = true;
}
