/*
 * Runs the sound engine in step with the game's frames. The worker's Start does nothing here, so
 * Listen steps the worker itself and then pulls as much sound as the frame lasted. Posts are
 * counted on their way to the real engine.
 */
#include "tests/scene/Ears.h"

#include "SoundEngine/SoundEngine.h"
#include "SoundEngine/Worker.h"
#include "SoundEngine/src/Engine.h"
#include "tests/scene/Wrap.h"

#include <map>
#include <mutex>

namespace
{
constexpr float KeptSeconds = 30;

std::mutex s_postsMutex; // the loading thread posts too
std::map<AkUniqueID, int> s_posts;
Recording s_recording;
}

WRAP(void, StartSoundWorker, "_ZN11SoundWorker5StartEv") {}

WRAP(AkPlayingID, PostEvent, "_ZN2AK11SoundEngine9PostEventEjjjPFv14AkCallbackTypeP14AkCallbackInfoEPv",
     AkUniqueID event, AkGameObjectID object, std::uint32_t flags, AkCallbackFunc callback, void* cookie)
{
    {
        // The block ends before the real call: std::mutex is not recursive, so a callback that
        // posted again under this lock would hang.
        const std::lock_guard lock(s_postsMutex);
        ++s_posts[event];
    }
    return RealPostEvent(event, object, flags, callback, cookie);
}

void Ears::Listen(int milliseconds)
{
    SoundWorker::Step();
    // Cut to 30 seconds only beyond 60, so the copying is not repeated in every frame.
    if (s_recording.GetSeconds() > 2 * KeptSeconds)
        s_recording = s_recording.Last(KeptSeconds);
    s_recording.Pull(milliseconds);
}

void Ears::Clear()
{
    const std::lock_guard lock(s_postsMutex);
    s_posts.clear();
    s_recording = {};
}

int Ears::CountPosts(const char* event)
{
    const std::lock_guard lock(s_postsMutex);
    // The index operator adds a zero for an event not posted yet, so even this look-up changes the
    // map and needs the lock.
    return s_posts[AK::SoundEngine::GetIDFromString(event)];
}

const Recording& Ears::GetRecording()
{
    return s_recording;
}

std::multiset<std::string> Ears::GetLastingSounds()
{
    using namespace AK::Internal;
    const std::lock_guard lock(g_mutex);
    std::multiset<std::string> sounds;
    for (const PlayingVoice& playing : g_pEngine->m_voices)
        if (const Voice& voice = playing.m_voice;
            voice.GetSound()->m_flags & SOUND_LOOPS && !voice.IsStopping() && !voice.IsOver())
            sounds.insert("loop " + std::to_string(playing.m_playing.m_event));
    for (const auto& [id, bus] : g_pEngine->m_buses)
        if (bus.m_isPaused || bus.m_isMuted)
            sounds.insert("silent bus " + std::to_string(id));
    return sounds;
}
