/*
 * Plays spoken dialogue one request at a time, with at most one more waiting behind it. Callers
 * queue a simple request, made of sound events, or a scripted one, read from level data; Update
 * starts the first, steps it through DialogueState and removes it when done. The sound engine's
 * callback records in s_lineState when the line in s_line gets its subtitle or ends, and the next
 * Update acts on that. Reaction lines bypass the queue and are tracked in s_reaction. Init must
 * come before any queueing, as requests are refused until then.
 */
#include "GameAudio/DialogueController.h"

#include "Audio/AudioManager.h"
#include "GameAudio/Subtitles.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameUtils.h"
#include "Npc/FriendMgr.h"
#include "Player/PlayerMgr.h"
#include "ScriptedDialogue.h"
#include "Speakers.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cstring>
#include <string_view>
#include <utility>

namespace
{
constexpr int QueueSize = 2;
constexpr AkTimeMs LineFade = 500;
constexpr AkUniqueID ReactionEvent = AudioManager::GetIDFromString("Speech_Emotes");
constexpr AkUniqueID ReactionCause = AudioManager::GetIDFromString("Spell_Hit");

enum class DialogueState
{
    Idle, // or about to start the current request
    Playing,
    WaitingForEnd, // also all through a scripted dialogue
    Done,
};

enum class LineState
{
    Playing,
    Subtitled,
    Ended,
};

struct Line
{
    AkUniqueID m_event = 0; // 0: none plays
    std::uint32_t m_speaker = GDBHandle::NoId;
    AkPlayingID m_playing = 0;
    bool m_isSequence = false;
};

bool s_isInitialised;
PooledList<DialogueRequest> s_queue; // the first is the current request
ScriptedDialogue s_scripted;
DialogueState s_state;
int s_nextEvent; // of a simple request

Line s_line; // none while a location is loaded: the loading screen ends it first
LineState s_lineState;
std::atomic<AkPlayingID> s_reaction; // may end while the loading thread shuts this down

void OnLineEnd(std::uint32_t speaker)
{
    s_lineState = LineState::Ended;
    Subtitles::Hide();
    Speakers::StopLips(speaker);
}

// Ignores a line that is no longer the current one. A marker counts only at position 0 and with a
// label that isn't empty, from which the subtitle id is made.
void OnLineCallback(AudioObjectId speaker, void*, AkCallbackType type, AkCallbackInfo* info)
{
    if (info->m_playingId != s_line.m_playing)
        return;
    if (type == AK_EndOfEvent)
    {
        s_line = {};
        OnLineEnd(speaker);
    }
    else if (type == AK_Marker && info->m_position == 0 && *info->m_pLabel)
    {
        s_lineState = LineState::Subtitled;
        char id[DialogueController::MaxSubtitleId];
        DialogueController::MakeSubtitleId(id, info->m_pLabel);
        Subtitles::Show(id);
        Speakers::StartLips(speaker);
    }
}

void OnReactionCallback(AudioObjectId, void*, AkCallbackType type, AkCallbackInfo* info)
{
    if (type == AK_EndOfEvent && info->m_playingId == s_reaction)
        s_reaction = 0;
}

AudioCallbackRecord s_lineRecord = { OnLineCallback, nullptr, AK_EndOfEvent | AK_Marker };
AudioCallbackRecord s_reactionRecord = { OnReactionCallback, nullptr, AK_EndOfEvent };

// Makes the line current only if posting gave a playing id, so a failure leaves s_line as it was.
// It reads the kind of the first request, so the queue must not be empty.
template<class Post>
bool BeginLine(Line line, Post post)
{
    line.m_playing = post();
    if (line.m_playing == 0)
        return false;
    s_line = line;
    const std::int32_t kind = s_queue.GetFirst()->m_kind;
    if (kind == DIALOGUE_CONVERSATION || kind == DIALOGUE_SCRIPTED)
        Speakers::StartTalking(line.m_speaker);
    return true;
}

bool PlayLine(AkUniqueID event, std::uint32_t speaker)
{
    return BeginLine({ event, speaker },
                     [&] { return AudioManager::PostEventWithCallback(&s_lineRecord, speaker, event); });
}

// The first event is the one opened and the rest are its arguments: with a count of 4, m_events[0]
// is opened with the 3 that follow. m_isSequence makes StopLine close a sequence instead of
// stopping an event.
bool PlayDynamicLine(const SimpleDialogueRecord& record, int count)
{
    const AkUniqueID event = record.m_events[0];
    const auto open = [&]
    {
        return AudioManager::OpenDialogueSequence(&s_lineRecord, count - 1, event, record.m_events + 1,
                                                  record.m_speaker);
    };
    return BeginLine({ .m_event = event, .m_speaker = record.m_speaker, .m_isSequence = true }, open);
}

void StopSequence(AkPlayingID sequence)
{
    AK::SoundEngine::CancelEventCallback(sequence);
    AK::SoundEngine::DynamicSequence::Stop(sequence);
    AK::SoundEngine::DynamicSequence::Close(sequence);
}

// The callback is cancelled, so OnLineEnd is called here by hand. Ended is set even when nothing
// plays, because the next Update needs it to finish the request.
void StopLine()
{
    const Line line = std::exchange(s_line, {});
    s_lineState = LineState::Ended;
    if (line.m_playing == 0)
        return;
    if (line.m_isSequence)
        StopSequence(line.m_playing);
    else
    {
        AK::SoundEngine::CancelEventCallback(line.m_playing);
        AudioManager::StopEvent(line.m_event, line.m_speaker, LineFade);
    }
    OnLineEnd(line.m_speaker);
}

// Posts the first event, so s_nextEvent starts at 1. A failed post counts as a line that has
// ended, which lets the next Update try m_events[1] if the request is not dynamic.
void StartSimpleDialogue(const SimpleDialogueRecord& record, int count)
{
    s_lineState = LineState::Playing;
    s_nextEvent = 1;
    s_state = count > 0 ? DialogueState::Playing : DialogueState::Done;
    if (count > 0 && !(record.m_isDynamic ? PlayDynamicLine(record, count)
                                          : PlayLine(record.m_events[0], record.m_speaker)))
        s_lineState = LineState::Ended;
}

// An event that ends without a subtitle marker had nothing to say: the next one is its fallback.
void ProcessSimpleDialogue(const SimpleDialogueRecord& record)
{
    const int count = std::min(record.m_eventCount, SimpleDialogueRecord::MaxEvents);
    if (s_state == DialogueState::Idle)
        StartSimpleDialogue(record, count);
    else if (s_state == DialogueState::Playing && s_lineState == LineState::Subtitled)
        s_state = DialogueState::WaitingForEnd;
    else if (s_lineState == LineState::Ended)
    {
        // Still being in Playing means that no Update has seen a subtitle. With 3 events, such an
        // end of the first posts m_events[1] and leaves s_nextEvent at 2; from WaitingForEnd the
        // end of the line ends the request.
        const bool hasFallback =
            s_state == DialogueState::Playing && !record.m_isDynamic && s_nextEvent < count;
        if (hasFallback && PlayLine(record.m_events[s_nextEvent++], record.m_speaker))
            s_lineState = LineState::Playing;
        else
            s_state = DialogueState::Done;
    }
    if (s_state == DialogueState::Done)
        Speakers::EndTalking();
}

// The scripted dialogue posts its lines itself, and the state stays WaitingForEnd until it reports
// that it is finished. A Start that fails leaves it finished, so the next Update frees it.
void ProcessScriptedDialogue(const NameKey& name)
{
    if (s_state == DialogueState::Idle)
    {
        s_lineState = LineState::Playing;
        s_state = s_scripted.Init(name, PlayLine) ? DialogueState::WaitingForEnd : DialogueState::Done;
        if (s_state == DialogueState::WaitingForEnd)
            s_scripted.Start();
        return;
    }
    if (s_lineState == LineState::Ended)
    {
        // The old talker must be ended before NextLine, since StartTalking ignores a new speaker
        // while one is set. Resetting the line state keeps the same end from advancing twice.
        Speakers::EndTalking();
        s_lineState = LineState::Playing;
        s_scripted.NextLine();
    }
    if (s_scripted.IsFinished())
    {
        s_scripted.Free();
        s_state = DialogueState::Done;
    }
}

DialogueRequest* GetWaitingRequest()
{
    return s_queue.GetCount() == QueueSize ? s_queue.GetLast() : nullptr;
}

// The finished request goes first. The one behind it then becomes current and is no longer checked
// for expiry, so it still plays if its turn comes just in time.
void RemoveFinishedRequests()
{
    if (s_state == DialogueState::Done)
    {
        s_queue.Remove(s_queue.GetFirst());
        s_state = DialogueState::Idle;
    }
    if (DialogueRequest* const waiting = GetWaitingRequest();
        waiting && waiting->m_expiryTime < g_gameClock.m_scaledTotalSeconds)
        s_queue.Remove(waiting);
}

bool IsSimpleOf(const DialogueRequest* request, std::uint32_t speaker)
{
    return request && request->m_kind != DIALOGUE_SCRIPTED && request->m_simple.m_speaker == speaker;
}

bool IsScripted(const DialogueRequest* request, const NameKey& name)
{
    return request && request->m_kind == DIALOGUE_SCRIPTED && request->m_scripted == name;
}

// Leaves scripted dialogues alone. The current request is marked Done, not removed, so that the
// next Update ends the talking and takes it off the queue.
void EndSpeakerDialogue(std::uint32_t speaker)
{
    if (DialogueRequest* const waiting = GetWaitingRequest(); IsSimpleOf(waiting, speaker))
        s_queue.Remove(waiting);
    if (IsSimpleOf(s_queue.GetFirst(), speaker))
    {
        StopLine();
        s_state = DialogueState::Done; // also one that has not begun, or has events left
    }
}
}

void DialogueController::Init()
{
    s_queue.Init("DialogueController:m_DialogueQueue", HEAP_MISSION, QueueSize);
    Speakers::Init();
    s_state = DialogueState::Idle;
    s_lineState = LineState::Playing;
    s_isInitialised = true;
}

// Does nothing unless Init has run since the last call. StopAll comes before Speakers::Shutdown
// because stopping the lips and ending the talk look up the registered entities.
void DialogueController::Shutdown()
{
    if (!std::exchange(s_isInitialised, false))
        return;
    StopAll();
    s_reaction = 0;
    s_queue.Reset();
    Speakers::Shutdown();
}

// Takes the current request one step further per call. isQuiet is settled before
// RemoveFinishedRequests, after which the request pointer may be stale. The lips follow the voice
// level only when FriendMgr counts no NPCs and the request is not dynamic.
void DialogueController::Update()
{
    bool isQuiet = FriendMgr::CountNPCs() == 0;
    if (const DialogueRequest* const request = s_queue.GetFirst())
    {
        if (request->m_kind == DIALOGUE_SCRIPTED)
            ProcessScriptedDialogue(request->m_scripted);
        else
        {
            isQuiet &= !request->m_simple.m_isDynamic;
            ProcessSimpleDialogue(request->m_simple);
        }
        RemoveFinishedRequests();
    }

    if (s_line.m_event == 0)
        return;
    if (isQuiet)
        Speakers::FollowVoiceLevel(s_line.m_speaker);
    Speakers::LookAtPlayer();
}

// Drops the waiting request too and goes straight to Idle, so no later Update has to tidy up. A
// reaction line isn't touched.
void DialogueController::StopAll()
{
    StopLine();
    s_scripted.Free();
    Speakers::EndTalking();
    s_queue.RemoveAll();
    s_state = DialogueState::Idle;
}

// Hands out a blank request for the caller to fill in. One that already waits is overwritten only
// by a higher kind with a delay other than 0: a 3 doesn't replace a 3. A delay of 10 at scaled
// game time 100 gives an expiry of 110, which matters only while the request waits.
DialogueRequest* DialogueController::QueueRequest(std::int32_t kind, float delay)
{
    if (!s_isInitialised)
        return nullptr;
    DialogueRequest* request = GetWaitingRequest();
    if (!request)
        request = s_queue.AddBack();
    else if (delay == 0 || request->m_kind >= kind)
        return nullptr;
    *request = { .m_kind = kind, .m_expiryTime = g_gameClock.m_scaledTotalSeconds + delay };
    return request;
}

bool DialogueController::QueueSimpleDialogue(std::int32_t kind, const SimpleDialogueRecord& record,
                                             float delay)
{
    DialogueRequest* const request = QueueRequest(kind, delay);
    if (request)
        request->m_simple = record;
    return request != nullptr;
}

bool DialogueController::QueueCombatLine(AkUniqueID event, const GDBHandle& speaker, AkUniqueID addressee,
                                         AkUniqueID occasion, float delay)
{
    return QueueSimpleDialogue(
        DIALOGUE_COMBAT, { { event, GetSpeakerVoice(&speaker), addressee, occasion }, 4, true, speaker.m_id },
        delay);
}

bool DialogueController::QueueLine(const char* event, std::uint32_t speaker)
{
    constexpr std::int32_t Kind = 3;
    constexpr float Patience = 10;
    return QueueSimpleDialogue(
        Kind,
        { .m_events = { AudioManager::GetIDFromString(event) }, .m_eventCount = 1, .m_speaker = speaker },
        Patience);
}

// The name is looked up when the request's turn comes, so true means queued, not that such a
// dialogue exists.
bool DialogueController::QueueScriptedDialogue(const NameKey& name, float delay)
{
    DialogueRequest* const request = QueueRequest(DIALOGUE_SCRIPTED, delay);
    if (request)
        request->m_scripted = name;
    return request != nullptr;
}

// Acts on the current request if it has this name, otherwise on the waiting one. A deferred cancel
// lets the running line end and plays none after it.
void DialogueController::CancelScriptedDialogue(bool deferred, const NameKey& name)
{
    DialogueRequest* const current = s_queue.GetFirst();
    if (!IsScripted(current, name))
    {
        if (DialogueRequest* const waiting = GetWaitingRequest(); IsScripted(waiting, name))
            s_queue.Remove(waiting);
    }
    else if (s_state == DialogueState::Idle) // it has not begun
        s_queue.Remove(current);
    else if (deferred)
        s_scripted.CancelAfterThisLine();
    else
    {
        // NextLine returns at once when finished, so the end that StopLine records makes the next
        // Update free the dialogue instead of playing another line.
        s_scripted.Finish();
        StopLine();
    }
}

// Plays outside the queue, one reaction at a time whoever speaks it, and is refused while this
// speaker has the current line.
bool DialogueController::PlayReactionLine(const char* line, const GDBHandle* speaker)
{
    const std::string_view name = line ? line : "";
    if (name == "LRG" || name == "DEATH")
    {
        EndSpeakerDialogue(speaker->m_id);
        StopSequence(s_reaction.exchange(0));
    }
    if (s_reaction != 0 || s_line.m_speaker == speaker->m_id)
        return false;
    const AkUniqueID arguments[] = { GetSpeakerVoice(speaker), ReactionCause,
                                     AudioManager::GetIDFromString(line) };
    s_reaction = AudioManager::OpenDialogueSequence(&s_reactionRecord, std::size(arguments), ReactionEvent,
                                                    arguments, speaker->m_id);
    return s_reaction != 0;
}

void DialogueController::AddEntity(const GDBHandle* handle, DialogueEntityCallbacks* callbacks)
{
    Speakers::Add(handle, callbacks);
}

// The dialogue is ended while the entity is still registered, so that StopLips can reach it.
void DialogueController::RemoveEntity(const GDBHandle* handle)
{
    if (!Speakers::FindHandle(handle->m_id))
        return;
    EndSpeakerDialogue(handle->m_id);
    Speakers::Remove(handle->m_id);
}

void DialogueController::SetActorName(const GDBHandle* handle, const NameKey& name)
{
    if (DialogueEntityCallbacks* const callbacks = Speakers::FindCallbacks(handle->m_id))
        callbacks->m_actorName = name;
}

AkUniqueID DialogueController::GetSpeakerVoice(const GDBHandle* handle)
{
    const DialogueEntityCallbacks* const callbacks = Speakers::FindCallbacks(handle->m_id);
    return callbacks ? callbacks->m_voice : 0;
}

bool DialogueController::IsRunning()
{
    return s_state != DialogueState::Idle;
}

std::int32_t DialogueController::GetCurrentRequest(NameKey* nameOut)
{
    const DialogueRequest* const request = s_queue.GetFirst();
    if (!request)
        return DIALOGUE_NONE;
    if (nameOut && request->m_kind == DIALOGUE_SCRIPTED)
        *nameOut = request->m_scripted;
    return request->m_kind;
}

// In a scripted dialogue this is true for all its actors, not just the one whose line plays.
bool DialogueController::IsSpeaking(const GDBHandle* handle)
{
    return IsRunning() && (IsSimpleOf(s_queue.GetFirst(), handle->m_id) || s_scripted.HasActor(*handle));
}

// Relies on the state being Idle whenever the queue is empty. When no speaker is found, out is
// left alone.
bool DialogueController::GetCurrentSpeaker(GDBHandle* out)
{
    if (!IsRunning())
        return false;
    const DialogueRequest& request = *s_queue.GetFirst();
    const GDBHandle* const speaker = request.m_kind == DIALOGUE_SCRIPTED
                                         ? s_scripted.GetCurrentActor()
                                         : Speakers::FindHandle(request.m_simple.m_speaker);
    if (speaker)
        *out = *speaker;
    return speaker != nullptr;
}

// Tries the player's fixed name, then an entity of that name, then the m_actorName of the
// registered entities, which SetActorName sets.
bool DialogueController::ResolveActor(const NameKey& name, GDBHandle* out)
{
    if (name == PlayerActor)
        return PlayerMgr::GetCurrentPlayer(out);
    if (FindEntity(name.GetText(), out))
        return true;
    const GDBHandle* const actor = Speakers::FindActor(name);
    if (actor)
        *out = *actor;
    return actor != nullptr;
}

bool DialogueController::AreActorsNearPlayer(float distance, const NameKey& dialogue)
{
    const Player* const player = PlayerMgr::GetCurrentPlayer();
    return player &&
           ScriptedDialogue::AreActorsInRange(distance, player->m_worldMatrix.GetTranslation(), dialogue);
}

void DialogueController::SetLipFlap(bool on)
{
    Speakers::SetLipFlap(on);
}

// Takes the label up to the first hyphen, in upper case: "ab_12-x" gives "AB_12". A longer one is
// cut so that the terminator fits. The letters pass as unsigned char because toupper is undefined
// for other negative values than EOF.
void DialogueController::MakeSubtitleId(char (&out)[MaxSubtitleId], const char* label)
{
    const std::size_t length = std::min<std::size_t>(strcspn(label, "-"), MaxSubtitleId - 2);
    std::transform(label, label + length, out, [](unsigned char letter) { return toupper(letter); });
    out[length] = '\0';
}
