#include "SoundEngine/SoundEngine.h"

#include <cctype>

// No bank can be loaded yet, so no event is known and nothing plays.

AkUniqueID AK::SoundEngine::GetIDFromString(const char* name)
{
    if (!name || !*name)
        return 0;
    std::uint32_t hash = 2166136261u;
    for (; *name; ++name)
        hash = hash * 16777619u ^ static_cast<std::uint8_t>(tolower(static_cast<std::uint8_t>(*name)));
    return hash;
}

AKRESULT AK::SoundEngine::Init()
{
    return AK_Success;
}

void AK::SoundEngine::Term() {}

void AK::SoundEngine::RenderAudio() {}

AKRESULT AK::SoundEngine::RegisterGameObj(AkGameObjectID, const char*)
{
    return AK_Success;
}

AKRESULT AK::SoundEngine::UnregisterGameObj(AkGameObjectID)
{
    return AK_Success;
}

AkPlayingID AK::SoundEngine::PostEvent(AkUniqueID, AkGameObjectID, std::uint32_t, AkCallbackFunc, void*)
{
    return AK_INVALID_PLAYING_ID;
}

void AK::SoundEngine::StopAll(AkGameObjectID) {}

AKRESULT AK::SoundEngine::SetRTPCValue(AkUniqueID, float, AkGameObjectID)
{
    return AK_Success;
}

AKRESULT AK::SoundEngine::SetState(AkUniqueID, AkUniqueID)
{
    return AK_Success;
}

AKRESULT AK::SoundEngine::SetSwitch(AkUniqueID, AkUniqueID, AkGameObjectID)
{
    return AK_Success;
}

AKRESULT AK::SoundEngine::SetPosition(AkGameObjectID, const AkSoundPosition&)
{
    return AK_Success;
}

AKRESULT AK::SoundEngine::SetListenerPosition(const AkListenerPosition&, std::uint32_t)
{
    return AK_Success;
}

AKRESULT AK::SoundEngine::SetListenerPipeline(std::uint32_t, bool, bool)
{
    return AK_Success;
}

AKRESULT AK::MusicEngine::Init()
{
    return AK_Success;
}

void AK::MusicEngine::Term() {}

AKRESULT AK::MotionEngine::AddPlayerMotionDevice(std::uint8_t, std::uint32_t, std::uint32_t)
{
    return AK_Success;
}

void AK::MotionEngine::RemovePlayerMotionDevice(std::uint8_t, std::uint32_t, std::uint32_t) {}

void AK::StreamMgr::Destroy() {}

AKRESULT AK::MemoryMgr::Init()
{
    return AK_Success;
}

void AK::MemoryMgr::Term() {}
