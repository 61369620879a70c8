// The audio manager's packages and banks.
#include "Audio/AudioManager.h"

#include "Audio/AudioMemoryMap.h"
#include "Base/Log.h"
#include "IO/AudioLowLevelIO.h"

namespace
{
constexpr AkUniqueID InitBank = AudioManager::GetIDFromString("Init");

// Stands in for a callback that the caller of an asynchronous load left out. The text goes through
// the engine's monitor, so the monitor level decides whether it reaches the log.
void AudioBankLoadedCallback(AkUniqueID bank, AKRESULT result, AkMemPoolId, void*)
{
    char text[256];
    if (result == AK_Success)
        snprintf(text, sizeof text, "AudioManager::AudioBankLoadedCallback() - Async bank loaded: %u", bank);
    else
        snprintf(text, sizeof text,
                 "AudioManager::AudioBankLoadedCallback() - Async bank load FAILED: %u, error code %u\n",
                 bank, result);
    AK::Monitor::PostString(text, result == AK_Success ? AK::Monitor::ErrorLevel_Message
                                                       : AK::Monitor::ErrorLevel_Error);
}
}

void AudioManager::LoadLevelPackages(const AudioMemoryInit& memory)
{
    if (!IsOn())
        return;
    for (const char* const name : std::span(memory.m_packages, memory.m_packageCount))
        if (!g_audioIO.AddPackage(name))
            LogHook("Failed to load audio package file, possibly out of memory?: %s\n", name);
    // The engine needs this bank before any other. The load is synchronous, so it is over when
    // this returns.
    LoadBank(InitBank, AK_DEFAULT_POOL_ID, false);
}

AKRESULT AudioManager::LoadBank(AkUniqueID bank, AkMemPoolId pool, bool asynchronous,
                                AkBankCallbackFunc callback)
{
    if (!IsOn())
        return AK_Fail;
    // The route has to exist before the engine asks for the bank's file. When a load is under way
    // already, this call reports success but its own callback is not called.
    const AudioLowLevelIO::Routing routing = g_audioIO.AddRoute(bank, asynchronous);
    if (routing != AudioLowLevelIO::Routing::Added)
        return routing == AudioLowLevelIO::Routing::UnderWay ? AK_Success : AK_Fail;

    const AKRESULT result =
        asynchronous
            ? AK::SoundEngine::LoadBank(bank, callback ? callback : AudioBankLoadedCallback, nullptr, pool)
            : AK::SoundEngine::LoadBank(bank, pool);
    // A load that is over without having opened a file must not pass for one that is under way.
    if (!asynchronous || result != AK_Success)
        g_audioIO.RemoveRoute(bank);
    return result;
}

AKRESULT AudioManager::UnloadBank(AkUniqueID bank, bool asynchronous)
{
    if (!IsOn())
        return AK_Fail;
    const AKRESULT result =
        asynchronous ? AK::SoundEngine::UnloadBank(bank, AudioLowLevelIO::AsyncUnloadCallback, nullptr)
                     : AK::SoundEngine::UnloadBank(bank);
    // With the route gone, a later LoadBank of the same bank can add it again.
    g_audioIO.RemoveRoute(bank);
    return result;
}

AKRESULT AudioManager::PrepareEvent(AkUniqueID event, bool asynchronous, void* cookie,
                                    AK::SoundEngine::PreparationType type, AkBankCallbackFunc callback)
{
    if (!IsOn())
        return AK_Fail;
    if (asynchronous)
        return AK::SoundEngine::PrepareEvent(type, event, callback, cookie);
    const AKRESULT result = AK::SoundEngine::PrepareEvent(type, event);
    // The synchronous form reports through the same callback, so callers handle both forms alike.
    // While audio is off neither form calls back.
    if (callback)
        callback(event, result, AK_INVALID_POOL_ID, cookie);
    return result;
}

bool AudioManager::UnprepareEvent(AkUniqueID event, bool asynchronous)
{
    // For the asynchronous form, true means only that the request was accepted.
    return PrepareEvent(event, asynchronous, nullptr, AK::SoundEngine::Preparation_Unload, nullptr) ==
           AK_Success;
}
