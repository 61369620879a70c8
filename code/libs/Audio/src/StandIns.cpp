// Bodies for what others call already, until the audio layer is here: the sound engine runs, without banks.
#include "Audio/AudioDataLoader.h"
#include "Audio/AudioManager.h"
#include "SoundEngine/SoundEngine.h"

static bool s_on;
static AudioPauseRequest s_request;
static bool s_paused;
static std::uint32_t s_lastEvent;

bool AudioManager::IsOn()
{
    return s_on;
}
AudioObjectId AudioManager::GetGlobalObject()
{
    // The address of a static variable gives an id that is not null and stays the same for the
    // whole run.
    return static_cast<AudioObjectId>(reinterpret_cast<std::uintptr_t>(&s_on));
}
void AudioManager::Update()
{
    AK::SoundEngine::RenderAudio();
    // A request is carried out only when it changes the state. One that matches the state already
    // stays in s_request until another replaces it.
    if (s_request == AUDIO_PAUSE && !s_paused)
    {
        PostEventByName("Pause_All", GetGlobalObject());
        s_paused = true;
        s_request = AUDIO_NO_REQUEST;
    }
    else if (s_request == AUDIO_RESUME && s_paused)
    {
        PostEventByName("Resume_All", GetGlobalObject());
        s_paused = false;
        s_request = AUDIO_NO_REQUEST;
    }
}
void AudioManager::Shutdown()
{
    if (!s_on)
        return;
    // Takes down in the reverse order of InitLanguage. The memory manager goes last because the
    // others allocate from it.
    AK::MusicEngine::Term();
    AK::SoundEngine::Term();
    AK::StreamMgr::Destroy();
    AK::MemoryMgr::Term();
    s_on = false;
}
void AudioManager::LoadLevelPackages() {}
std::uint32_t AudioManager::GetIDFromString(const char* name)
{
    return AK::SoundEngine::GetIDFromString(name);
}
std::uint32_t AudioManager::PostEventByName(const char* name, AudioObjectId object)
{
    // Returns 0 as the playing id while audio is off, so callers need not ask IsOn first.
    return s_on ? AK::SoundEngine::PostEvent(GetIDFromString(name), object) : 0;
}
std::uint32_t AudioManager::PostEventById(std::uint32_t event)
{
    // The event is remembered even while audio is off and nothing is posted.
    s_lastEvent = event;
    return s_on ? AK::SoundEngine::PostEvent(event, GetGlobalObject()) : 0;
}
std::uint32_t AudioManager::GetLastEvent()
{
    return s_lastEvent;
}
void AudioManager::RequestPause(AudioPauseRequest request)
{
    // Only notes the request; Update acts on it. Of several requests between two updates, the last
    // one counts.
    s_request = request;
}
AudioPauseRequest AudioManager::GetPauseRequest()
{
    return s_request;
}
bool AudioManager::IsPaused()
{
    return s_paused;
}
void AudioManager::SetListener(const Vec3&, const Vec3&, const Vec3&) {}

void AudioDataLoader::InitLanguage(const char*)
{
    // Each step runs only if the one before it succeeded, since the engines need the memory
    // manager. A failure leaves s_on false, and posts then return 0.
    s_on = AK::MemoryMgr::Init() == AK_Success && AK::SoundEngine::Init() == AK_Success &&
           AK::MusicEngine::Init() == AK_Success;
    AK::SoundEngine::RegisterGameObj(AudioManager::GetGlobalObject(), "Global");
}
void AudioDataLoader::Init() {}
void AudioDataLoader::Term() {}
void AudioDataLoader::LoadGlobalData() {}
void AudioDataLoader::ReadLevelAudioNodes() {}
void AudioDataLoader::ReadAudioData() {}
void AudioDataLoader::UnloadLevelBanks() {}
void AudioDataLoader::ApplyFootstepBanks() {}
