// Events: their actions, their playing ids, and what can be done to them while they play.
#include "Engine.h"
#include "Monitor.h"
#include "SoundEngine/Worker.h"

#include <algorithm>

using namespace AK::Internal;

namespace
{
// Compared with the whole list, so voices that are still fading out count too.
constexpr std::size_t MaxVoices = 256; // further sounds are left out

// Null for a sound that lies in its bank.
std::shared_ptr<Stream> OpenStream(Engine& engine, const BankSound& sound, AkTimeMs start)
{
    if (!(sound.m_flags & SOUND_STREAMED))
        return nullptr;
    // The engine's list and the voice share the stream, so letting go of the voice does not
    // destroy it; the worker does that later.
    return engine.m_streams.emplace_back(MakeShared<Stream>(sound, start));
}

// AK_INVALID_GAME_OBJECT stands for all objects here.
bool IsOn(const PlayingVoice& voice, AkGameObjectID object)
{
    return object == AK_INVALID_GAME_OBJECT || voice.m_playing.m_pObject->m_id == object;
}

// Lets one target stop a single sound or everything below a bus. A sound on bus 5, whose parent is
// bus 2, matches its own id, 5 and 2.
bool IsOrPlaysOn(const Engine& engine, const BankSound& sound, AkUniqueID soundOrBus)
{
    bool found = sound.m_id == soundOrBus;
    engine.ForBusAndParents(sound.m_bus, [&](const Bus& bus) { found |= bus.m_record.m_id == soundOrBus; });
    return found;
}

void RunAction(Engine& engine, Playing& playing, const BankAction& action)
{
    // The meaning of m_value depends on the kind: a fade time for Play and Stop, but the id of the
    // new state for SetState.
    const auto fade = static_cast<AkTimeMs>(action.m_value);
    // Null when the target is no known bus. Only the pause and mute actions use it, and they then
    // do nothing.
    Bus* const bus = FindIn(engine.m_buses, action.m_target);
    switch (action.m_kind)
    {
    case ActionKind::Play:
        StartVoice(engine, playing, Choose(engine, action.m_target, playing.m_pObject.get()), fade);
        break;
    case ActionKind::Stop:
        // Goes through all voices, including those that earlier Play actions of the same event
        // have just started. The order of the actions therefore matters.
        for (PlayingVoice& voice : engine.m_voices)
            if ((action.m_allObjects || IsOn(voice, playing.m_pObject->m_id)) &&
                IsOrPlaysOn(engine, *voice.m_voice.GetSound(), action.m_target))
                voice.m_voice.Stop(fade);
        break;
    case ActionKind::Pause:
    case ActionKind::Resume:
        if (bus)
            bus->m_isPaused = action.m_kind == ActionKind::Pause;
        break;
    case ActionKind::Mute:
    case ActionKind::Unmute:
        if (bus)
            bus->m_isMuted = action.m_kind == ActionKind::Mute;
        break;
    case ActionKind::SetState:
        // The target is the state group here. Voices of other events may be cross-faded by this
        // too.
        FollowState(engine, action.m_target, action.m_value);
        break;
    }
}
}

Playing* AK::Internal::AddPlaying(Engine& engine, AkUniqueID event, AkGameObjectID objectId,
                                  std::uint32_t flags, AkCallbackFunc callback, void* cookie)
{
    const auto* const object = FindIn(engine.m_objects, objectId);
    if (!object)
        return nullptr;
    AkPlayingID& id = engine.m_lastPlayingId;
    // The counter goes on from the last id and may wrap round, so the invalid id and those still
    // in use are skipped.
    while (++id == AK_INVALID_PLAYING_ID || engine.m_playing.contains(id))
    {
    }
    // Takes a share of the object, so it outlasts its registration. Voices keep a reference to
    // this element, so it must not be removed before they are.
    return &engine.m_playing.emplace(id, Playing{ id, event, *object, flags, callback, cookie })
                .first->second;
}

// Starting nothing is no error: without a sound, or with all places taken, the playing id simply
// gets no voice.
void AK::Internal::StartVoice(Engine& engine, Playing& playing, const Chosen& chosen, AkTimeMs fadeIn)
{
    if (!chosen.m_sound || engine.m_voices.size() >= MaxVoices)
        return;
    try
    {
        engine.m_voices.emplace_back(engine.m_mixer, playing, chosen, OpenStream(engine, *chosen.m_sound, 0),
                                     fadeIn);
        // Only after the voice is made: its constructor reads the count to set m_isFirst. The
        // first voice sees 0 and the second sees 1, and a failed one leaves the count as it was.
        ++playing.m_voiceCount;
    }
    catch (const std::bad_alloc&)
    {
        // Left out like one too many: the event still gets its id, and ends.
    }
}

AkPlayingID AK::SoundEngine::PostEvent(AkUniqueID id, AkGameObjectID object, std::uint32_t flags,
                                       AkCallbackFunc callback, void* cookie)
{
    // Decided under the lock but reported after it, since the monitor's output must not run under
    // it. Each missing id is reported once, as m_reportedEvents accepts it only the first time.
    bool isNewlyMissed = false;
    const auto post = [&](Engine& engine)
    {
        const InBank<BankEvent> event = engine.Find(&Bank::FindEvent, id);
        if (!event)
        {
            // Without any bank, it is no news that an event is missing.
            isNewlyMissed =
                id != 0 && !engine.m_banks.empty() && engine.m_reportedEvents.emplace(id, true).second;
            return AK_INVALID_PLAYING_ID;
        }
        Playing* const playing = AddPlaying(engine, id, object, flags, nullptr, cookie);
        if (!playing)
            return AK_INVALID_PLAYING_ID;
        // The actions run in the order of the bank, all under one lock, so no other thread sees
        // the event half started.
        for (const BankAction& action : event.m_pBank->GetActions(*event))
            RunAction(engine, *playing, action);
        playing->m_pfnCallback = callback; // last: who gets no id could not cancel it
        return playing->m_id;
    };
    const AkPlayingID playing = WithEngine(AK_INVALID_PLAYING_ID, post);
    if (isNewlyMissed)
        ReportError(AK_InvalidParameter, object, "Event %u is in no loaded bank", id);
    return playing;
}

AKRESULT AK::SoundEngine::ExecuteActionOnEvent(AkUniqueID event, AkActionOnEventType action,
                                               AkGameObjectID object, AkTimeMs fade, AkCurveInterpolation)
{
    // Stop is the one action served. Success does not tell whether a voice was found.
    if (action != AkActionOnEventType_Stop || event == 0)
        return AK_InvalidParameter;
    return Change(
        [&](Engine& engine)
        {
            for (PlayingVoice& voice : engine.m_voices)
                if (voice.m_playing.m_event == event && IsOn(voice, object))
                    voice.m_voice.Stop(fade);
        });
}

void AK::SoundEngine::StopAll(AkGameObjectID object)
{
    Change(
        [&](Engine& engine)
        {
            for (PlayingVoice& voice : engine.m_voices)
                if (IsOn(voice, object))
                {
                    // Stopped without a fade. A sequence is marked as not playing as well, besides
                    // losing its voice.
                    voice.m_voice.Stop(0);
                    if (voice.m_playing.m_sequence)
                        voice.m_playing.m_sequence->m_isPlaying = false;
                }
        });
}

// Only the first voice gives the position. Once it is gone, the last known position is returned
// for as long as the id exists.
AKRESULT AK::SoundEngine::GetSourcePlayPosition(AkPlayingID id, AkTimeMs* position)
{
    const auto get = [&](Engine& engine)
    {
        Playing* const playing = FindIn(engine.m_playing, id);
        if (!playing)
            return AK_Fail;
        for (const PlayingVoice& voice : engine.m_voices)
            if (&voice.m_playing == playing && voice.m_isFirst)
            {
                // A voice's position moves only when a block is mixed, so the time since then is
                // added while the voice advances.
                const AkTimeMs ahead =
                    voice.m_voice.IsAdvancing() ? SoundWorker::GetMillisecondsSinceMix() : 0;
                // The estimate can run ahead of the next mix, so the larger value is kept and the
                // position never steps back between calls: after 120, an estimate of 115 still
                // gives 120.
                playing->m_position = std::max(playing->m_position, voice.m_voice.GetPosition(ahead));
            }
        *position = playing->m_position;
        return AK_Success;
    };
    return WithEngine(AK_Fail, get);
}

AKRESULT AK::SoundEngine::SeekOnEvent(AkUniqueID event, AkGameObjectID object, AkTimeMs position)
{
    if (event == 0)
        return AK_InvalidParameter;
    // A negative position means the start: -50 becomes 0.
    position = std::max(position, 0);
    return Change(
        [&](Engine& engine)
        {
            for (PlayingVoice& voice : engine.m_voices)
                if (voice.m_playing.m_event == event && IsOn(voice, object))
                {
                    // A streamed sound gets a new stream that begins at the position. One that
                    // lies in its bank gets null and needs none.
                    voice.m_voice.Seek(position, OpenStream(engine, *voice.m_voice.GetSound(), position));
                    // Set directly, because GetSourcePlayPosition keeps the maximum and would
                    // otherwise hold the old value after a seek backwards.
                    voice.m_playing.m_position = position;
                }
        });
}

// The name is turned into its id, and the overload above does the checks.
AKRESULT AK::SoundEngine::SeekOnEvent(const char* event, AkGameObjectID object, AkTimeMs position)
{
    return SeekOnEvent(GetIDFromString(event), object, position);
}
