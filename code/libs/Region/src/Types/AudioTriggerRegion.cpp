/*
 * Turns the listener's coming and going into sound. Init picks one of four modes from the node and
 * registers a sound object under the region's handle. In the Environment mode, the ambience and
 * reverb managers ask the region through callbacks and Update does nothing; in the others, Update
 * compares this step's inside state with the last and calls OnEnter or OnExit on a change.
 * Callbacks and emitters hold a pointer to the region, so Term has to withdraw them before it is
 * freed.
 */
#include "Camera/CameraMgr.h"
#include "GameAudio/AmbienceMgr.h"
#include "GameAudio/EnvMgr.h"
#include "GameAudio/MusicConductor.h"
#include "GameAudio/PreparedEvent.h"
#include "Region/RegionTypes.h"
#include "Region/src/RegionLocal.h"

#include <utility>

namespace
{
// Posts sound events at entry and exit, changes the music, or gives a place its ambience and reverb.
struct AudioTriggerRegion : BaseRegion
{
    static constexpr RegionType Type = { "Entity:AudioTriggerRegion", REGIONS_AUDIO_TRIGGER,
                                         SERVES_FACE_DISTANCES | SERVES_SET_TRIGGER };
    enum class Mode
    {
        SoundEvent,
        MusicEvent, // through the conductor's queue
        Environment,
        MusicChange,
    };

    Mode m_mode = Mode::SoundEvent;
    AkUniqueID m_enterEvent = 0;
    AkUniqueID m_exitEvent = 0;
    bool m_notWhilePlaying = false;
    bool m_streamAsRequired = false;

    bool m_wasInside = false;
    bool m_playing = false; // known only with m_notWhilePlaying
    AkPlayingID m_playingId = 0;
    // Carries this region as its owner, so it must be cancelled before the region goes;
    // ForgetSound does that.
    AudioCallbackRecord m_endCallback = {};
    PreparedEvent m_prepared;

    AkUniqueID m_ambienceEvent = 0;
    AkUniqueID m_reverb = 0;
    AmbienceEmitterRecord m_ambienceEmitter = {};
    EnvironmentRecord m_environmentEmitter = {};

    // The owner has to be stored as a pointer to this very type, because the cast back from void
    // does not adjust it.
    static AudioTriggerRegion& Of(void* owner) { return *static_cast<AudioTriggerRegion*>(owner); }

    bool Init(const NamedData& node);
    void ReadEvents(const NamedData& node);
    void ReadEnvironment(const NamedData& node);
    void Update();
    void Term();

    void OnEnter();
    void OnExit();
    void StartSound();
    void ForgetSound();
};

bool AudioTriggerRegion::Init(const NamedData& node)
{
    // A trigger type other than these two is read as one with enter and exit events.
    if (node.StringEquals("TriggerType", "Environment"))
        ReadEnvironment(node);
    else if (node.StringEquals("TriggerType", "MusicChange"))
    {
        m_mode = Mode::MusicChange;
        m_enterEvent = ReadSoundEvent(node, "NewMusicEvent");
    }
    else
        ReadEvents(node);
    AK::SoundEngine::RegisterGameObj(m_handle.m_id, m_name.GetText());
    return true;
}

void AudioTriggerRegion::ReadEvents(const NamedData& node)
{
    m_mode = node.StringEquals("EventType", "Music") ? Mode::MusicEvent : Mode::SoundEvent;
    m_notWhilePlaying = node.StringEquals("DoNotTriggerIfPlaying", "true");
    m_streamAsRequired = node.StringEquals("StreamAsRequired", "true");
    m_enterEvent = ReadSoundEvent(node, "EnterEvent");
    m_exitEvent = ReadSoundEvent(node, "ExitEvent");
    m_prepared.m_gameObject = AudioManager::GetGlobalObject();
    m_endCallback = { [](AudioObjectId, void* owner, AkCallbackType, AkCallbackInfo*)
                      { Of(owner).m_playing = false; },
                      this, AK_EndOfEvent };
}

void AudioTriggerRegion::ReadEnvironment(const NamedData& node)
{
    const auto contains = [](void* owner, const Vec3& point) { return Of(owner).ContainsPoint(point); };
    m_mode = Mode::Environment;
    m_reverb = ReadSoundEvent(node, "Reverb");
    m_ambienceEvent = ReadSoundEvent(node, "Ambience");
    m_environmentEmitter = { this, contains, [](void* owner) { return Of(owner).m_reverb; } };
    m_ambienceEmitter = { this, contains, nullptr, [](void* owner) { return Of(owner).m_ambienceEvent; }, 0 };
    // An emitter is added only for an event that is set. Term tests the same two ids, which stay 0
    // in the other modes, so it removes just what was added.
    if (m_reverb != 0)
        EnvMgr::AddEmitter(&m_handle, &m_environmentEmitter);
    if (m_ambienceEvent != 0)
        AmbienceMgr::AddEmitter(&m_handle, &m_ambienceEmitter);
}

void AudioTriggerRegion::Update()
{
    if (m_mode == Mode::Environment)
        return;
    BaseRegion::Update();
    // With the debug camera, the listener's position decides instead of the region's own trigger.
    const bool inside = CameraMgr::GetActiveCameraType() == CAMERA_DEBUG
                            ? ContainsPoint(AudioManager::GetListenerPosition())
                            : m_inside;
    // The state is stored even if no event is set for the change, so a change is seen in one
    // update only.
    const bool wasInside = std::exchange(m_wasInside, inside);
    if (inside && !wasInside && m_enterEvent != 0)
        OnEnter();
    else if (wasInside && !inside && m_exitEvent != 0)
        OnExit();
    if (m_streamAsRequired)
        m_prepared.PostWhenReady();
}

void AudioTriggerRegion::OnEnter()
{
    if (m_mode == Mode::MusicEvent)
        MusicConductor::QueueEvent(m_enterEvent);
    else if (m_mode == Mode::MusicChange)
    {
        MusicConductor::SetCurrentMusicEvent(m_enterEvent);
        MusicConductor::PostMusicEvent(m_enterEvent);
    }
    else if (!m_notWhilePlaying || !m_playing)
        StartSound();
}

void AudioTriggerRegion::StartSound()
{
    // The end is reported only when someone needs it. Without m_notWhilePlaying, m_playing may
    // stay true after the sound is over, but OnEnter then does not look at it.
    AudioCallbackRecord* const callback = m_notWhilePlaying ? &m_endCallback : nullptr;
    if (m_streamAsRequired)
        m_prepared.Request(callback, m_enterEvent);
    else
        m_playingId =
            AudioManager::PostEventWithCallback(callback, AudioManager::GetGlobalObject(), m_enterEvent);
    // A streamed sound counts as playing from its request, before it has an id. A direct post that
    // fails returns 0, so the next entry tries again.
    m_playing = m_streamAsRequired || m_playingId != 0;
}

// Not reached in the MusicChange mode, which reads no exit event.
void AudioTriggerRegion::OnExit()
{
    if (m_mode == Mode::MusicEvent)
    {
        MusicConductor::QueueEvent(m_exitEvent);
        return;
    }
    // Lets go of the streamed sound before the exit event is posted. One that was posted directly
    // keeps its callback and can still report its end.
    if (m_streamAsRequired)
        ForgetSound();
    AK::SoundEngine::PostEvent(m_exitEvent, AudioManager::GetGlobalObject());
}

// Its end must not be reported to a region that may be gone by then.
void AudioTriggerRegion::ForgetSound()
{
    // An id of 0 means that nothing has been posted. Cancelling ends only the report, not the
    // sound.
    if (const AkPlayingID playing = m_streamAsRequired ? m_prepared.m_playingId : m_playingId)
        AK::SoundEngine::CancelEventCallback(playing);
    if (m_streamAsRequired)
        m_prepared.Release();
    // Set by hand, since the cancelled callback will not do it.
    m_playing = false;
}

void AudioTriggerRegion::Term()
{
    if (m_ambienceEvent != 0)
        AmbienceMgr::RemoveEmitter(&m_handle);
    if (m_reverb != 0)
        EnvMgr::RemoveEmitter(&m_handle);
    // Comes before the events are stopped, because stopping them would report their end to this
    // region.
    ForgetSound();
    for (const AkUniqueID event : { m_enterEvent, m_exitEvent })
        if (event != 0)
            AudioManager::StopEvent(event, AudioManager::GetGlobalObject());
    if (m_mode == Mode::MusicChange)
        MusicConductor::OnEventStopped(m_enterEvent);
    // Undoes the registration made in Init; the handle is still valid, as RegionRecord::Remove
    // calls Term before it leaves the database.
    AK::SoundEngine::StopAll(m_handle.m_id);
    AK::SoundEngine::UnregisterGameObj(m_handle.m_id);
}
}

bool CreateAudioTriggerRegion(const NamedData* node, GDBHandle* out)
{
    return CreateRegion<AudioTriggerRegion>(node, out);
}
