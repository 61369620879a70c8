/*
 * Tracks the music that plays and posts further events beside it from a queue of two.
 * ReadMusicControl takes the event ids and the answers to mission states from the data, and
 * PostMusicEvent starts the music. Update then moves the queue on by one step and adds combat
 * events, state events and cues. The audio callbacks only leave notes in s_conductor for Update to
 * act on. Without music the queue stands still.
 */
#include "GameAudio/MusicConductor.h"

#include "Audio/AudioManager.h"
#include "Base/PooledList.h"
#include "GameDB/NamedDataItems.h"
#include "MissionMgr/MissionMgr.h"
#include "Npc/FriendMgr.h"

#include <cstring>
#include <utility>

namespace
{
constexpr int QueueSize = 2;
constexpr AkTimeMs StopFade = 1000;

enum class QueueState
{
    Ready,   // to post its head
    Waiting, // for the head's end
    Done,    // the head has ended or failed
};

struct MissionStateEvent
{
    const char* m_pStates; // of the level data; may list several
    AkUniqueID m_event;
};

struct Conductor
{
    AkUniqueID m_startEvent = 0;
    // Posted when the music switch is turned back on. It begins as the start event and can be
    // replaced through SetCurrentMusicEvent.
    AkUniqueID m_currentEvent = 0;
    AkUniqueID m_stopEvent = 0;
    AkUniqueID m_deathEvent = 0;
    AkUniqueID m_missionFailEvent = 0;
    AkUniqueID m_activeCombatEvent = 0;
    AkUniqueID m_passiveCombatEvent = 0;
    float m_passiveCombatDistanceLimit = 0;

    // The event behind m_playing. After EndMusicWith it can outlast that id, until OnEventStopped,
    // StopMusic or new music changes it.
    AkUniqueID m_playingEvent = 0;
    AkPlayingID m_playing = 0;
    QueueState m_queueState = QueueState::Ready;
    // The id that an end callback must carry to count; 0 when the head could not be posted.
    AkPlayingID m_headPlaying = 0;
    bool m_isEnabled = true;
    // Compared by address. Null makes FollowMissionState answer the present state anew.
    const char* m_pLastMissionState = nullptr;
    // Left by the music's callback and taken by the next Update; a second cue in between replaces
    // the first.
    AkUniqueID m_pendingCue = 0;
};

Conductor s_conductor;
PooledList<AkUniqueID> s_queue;
PooledList<MissionStateEvent> s_missionStateEvents;

// The head of a queue that was emptied may end while another is playing.
void OnQueuedEventEnd(AudioObjectId, void*, AkCallbackType type, AkCallbackInfo* info)
{
    if (type == AK_EndOfEvent && s_conductor.m_queueState == QueueState::Waiting &&
        info->m_playingId == s_conductor.m_headPlaying)
        s_conductor.m_queueState = QueueState::Done;
}

void OnMusicCallback(AudioObjectId, void*, AkCallbackType, AkCallbackInfo* info)
{
    // A late cue of music that has since been replaced carries another playing id and is dropped.
    if (info->m_userCue != 0 && info->m_playingId == s_conductor.m_playing)
        s_conductor.m_pendingCue = info->m_userCue;
}

AudioCallbackRecord s_queueRecord = { OnQueuedEventEnd, nullptr, AK_EndOfEvent };
AudioCallbackRecord s_musicRecord = { OnMusicCallback, nullptr, AK_MusicSyncUserCue };

AkPlayingID Post(AkUniqueID event, AudioCallbackRecord* record = nullptr)
{
    return AudioManager::PostEventWithCallback(record, AudioManager::GetGlobalObject(), event);
}

// Leaves the ending to the given event, and falls back on the fade of StopMusic when that event
// cannot be posted. Once the music counts as ended, a further call does nothing: a Reset after the
// death music posts no stop event.
void EndMusicWith(AkUniqueID event)
{
    if (!MusicConductor::IsMusicPlaying())
        return;
    if (Post(event) == 0) // the level names none, or it is in no loaded bank
        MusicConductor::StopMusic();
    MusicConductor::ForgetQueue();
    // From here on Update no longer serves the queue, and PostMusicEvent accepts even the same
    // event again.
    s_conductor.m_playing = 0;
}

// False, and the event untouched, when the key is absent or names none.
bool ReadEvent(const NamedData& node, const char* key, AkUniqueID* event)
{
    if (!node.Has(key) || _stricmp(node.GetText(key), "None") == 0)
        return false;
    *event = AudioManager::GetIDFromString(node.GetText(key));
    return true;
}

void FollowMusicSwitch()
{
    if (g_audioSwitches.m_musicOn == s_conductor.m_isEnabled)
        return;
    s_conductor.m_isEnabled = g_audioSwitches.m_musicOn;
    // The current event is posted, not the one that was playing, so a change made while the music
    // was off takes effect now.
    if (s_conductor.m_isEnabled)
        MusicConductor::PostMusicEvent(s_conductor.m_currentEvent);
    else
        MusicConductor::StopMusic();
}

// Takes one step per call. With A and B queued, one call posts A, a call after A's end removes it,
// and the next one posts B. The head stays in the list while it plays, where StopMusic finds it.
void ServeQueue()
{
    AkUniqueID* const head = s_queue.GetFirst();
    if (!head)
        return;
    if (s_conductor.m_queueState == QueueState::Ready)
    {
        s_conductor.m_headPlaying = Post(*head, &s_queueRecord);
        // Without a playing id no end would ever be reported, so a failed head goes straight to
        // Done and cannot block the queue.
        s_conductor.m_queueState = s_conductor.m_headPlaying != 0 ? QueueState::Waiting : QueueState::Done;
    }
    else if (s_conductor.m_queueState == QueueState::Done)
    {
        s_queue.Remove(head);
        s_conductor.m_queueState = QueueState::Ready;
    }
}

void ForgetMissionStates()
{
    s_conductor.m_pLastMissionState = nullptr;
    s_missionStateEvents.RemoveAll();
}

void FollowMissionState()
{
    const char* const state = MissionMgr::GetMissionStateName();
    if (!state || std::exchange(s_conductor.m_pLastMissionState, state) == state)
        return;
    for (const MissionStateEvent& entry : s_missionStateEvents)
        if (strstr(entry.m_pStates, state))
        {
            // Only the first entry that lists the state is answered.
            MusicConductor::QueueEvent(entry.m_event);
            return;
        }
}
}

void MusicConductor::Init()
{
    s_conductor = {};
    s_queue.Init("MusicConductor:m_EventQueue", HEAP_MAIN, QueueSize);
    s_missionStateEvents.Init("MusicConductor:m_MissionStateEvents", HEAP_MAIN, 5);
}

void MusicConductor::Shutdown()
{
    Reset();
    s_queue.Reset();
    s_missionStateEvents.Reset();
}

void MusicConductor::Reset()
{
    ForgetMissionStates();
    EndMusicWith(s_conductor.m_stopEvent);
}

void MusicConductor::Update()
{
    FollowMusicSwitch();
    // Taken before the check below, so a cue left when the music has ended is dropped and not kept
    // for the next music.
    const AkUniqueID cue = std::exchange(s_conductor.m_pendingCue, 0);
    if (!IsMusicPlaying())
        return; // what is queued now would be heard with the next music
    // Comes first, as removing an ended head makes room for the events below.
    ServeQueue();
    // Again and again while the fight lasts, but never in the place of another event.
    if (FriendMgr::CountNPCs() > 0 && s_conductor.m_passiveCombatDistanceLimit <= 1 &&
        s_queue.GetCount() < QueueSize)
        QueueEvent(s_conductor.m_passiveCombatEvent);
    FollowMissionState();
    // Comes last, so on a full queue the cue replaces the newest entry. Without a cue this is 0
    // and is refused.
    QueueEvent(cue);
}

void MusicConductor::ReadMusicControl(const NamedData& node)
{
    Conductor& conductor = s_conductor;
    const bool hasMusic = ReadEvent(node, "StartMusicEvent", &conductor.m_startEvent);
    // Here and below, a key that is absent or "None" keeps the id that was read before.
    ReadEvent(node, "StopMusicEvent", &conductor.m_stopEvent);
    ReadEvent(node, "ActiveCombatEvent", &conductor.m_activeCombatEvent);
    ReadEvent(node, "PassiveCombatEvent", &conductor.m_passiveCombatEvent);
    ReadEvent(node, "DeathMusicEvent", &conductor.m_deathEvent);
    ReadEvent(node, "MissionFailMusicEvent", &conductor.m_missionFailEvent);
    conductor.m_passiveCombatDistanceLimit = node.GetFloat("PassiveCombatDistanceLimit");
    // A node without a start event still changes the values above, but leaves the current event
    // and the state events as they were.
    if (!hasMusic)
        return;

    conductor.m_currentEvent = conductor.m_startEvent;
    ForgetMissionStates(); // of the mission, or the try, before this one in the same location
    for (int i = 0, count = CountItems(node, "State"); i < count; ++i)
        s_missionStateEvents.PushBack(
            { node.GetText(NameKey::MakeIndexed("State", i)),
              AudioManager::GetIDFromString(node.GetText(NameKey::MakeIndexed("Event", i))) });
}

AkPlayingID MusicConductor::PostMusicEvent(AkUniqueID event)
{
    // The event that already plays is not started again; the caller gets 0, as after a failed
    // post.
    if (event == 0 || (IsMusicPlaying() && event == s_conductor.m_playingEvent))
        return 0;
    s_conductor.m_playing = Post(event, &s_musicRecord);
    if (IsMusicPlaying())
    {
        s_conductor.m_pendingCue = 0; // the last music's
        // In Ready the head has not been posted yet, so the waiting events are kept for the new
        // music. In the other states it has been, and the whole queue is dropped.
        if (std::exchange(s_conductor.m_queueState, QueueState::Ready) != QueueState::Ready)
            s_queue.RemoveAll();
        s_conductor.m_playingEvent = event;
    }
    return s_conductor.m_playing;
}

// A full queue gives up its last entry: with A and B queued, adding C leaves A and C. The head is
// spared, as it may be playing already.
bool MusicConductor::QueueEvent(AkUniqueID event)
{
    if (event == 0)
        return false;
    *(s_queue.GetCount() < QueueSize ? s_queue.AddBack() : s_queue.GetLast()) = event;
    return true;
}

void MusicConductor::ForgetQueue()
{
    s_conductor.m_queueState = QueueState::Ready;
    s_queue.RemoveAll();
}

void MusicConductor::OnEventStopped(AkUniqueID event)
{
    if (event == s_conductor.m_playingEvent)
        s_conductor.m_playingEvent = 0;
}

void MusicConductor::StopMusic()
{
    const AkUniqueID* const head = s_queue.GetFirst();
    // The head of the queue may be sounding beside the music, so both get the fade.
    for (const AkUniqueID event : { s_conductor.m_playingEvent, head ? *head : 0 })
        AudioManager::StopEvent(event, AudioManager::GetGlobalObject(), StopFade);
    s_conductor.m_playing = 0;
    s_conductor.m_playingEvent = 0;
    s_queue.RemoveAll();
}

void MusicConductor::PlayDeathMusic()
{
    EndMusicWith(s_conductor.m_deathEvent);
}

void MusicConductor::PlayMissionFailMusic()
{
    EndMusicWith(s_conductor.m_missionFailEvent);
}

AkUniqueID MusicConductor::GetStartMusicEvent()
{
    return s_conductor.m_startEvent;
}

AkUniqueID MusicConductor::GetCurrentMusicEvent()
{
    return s_conductor.m_currentEvent;
}

void MusicConductor::SetCurrentMusicEvent(AkUniqueID event)
{
    s_conductor.m_currentEvent = event;
}

bool MusicConductor::IsMusicPlaying()
{
    return s_conductor.m_playing != 0;
}
