#include "tests/scene/Ears.h"

#include "SoundEngine/SoundEngine.h"
#include "SoundEngine/Worker.h"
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
        const std::lock_guard lock(s_postsMutex);
        ++s_posts[event];
    }
    return RealPostEvent(event, object, flags, callback, cookie);
}

void Ears::Listen(int milliseconds)
{
    SoundWorker::Step();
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
    return s_posts[AK::SoundEngine::GetIDFromString(event)];
}

const Recording& Ears::GetRecording()
{
    return s_recording;
}
