/*
 * Brings the sound engine up and down and passes the game's events, positions and pause requests
 * on to it. Init starts memory, streaming, file access and the engine in that order, and
 * StopEngine takes them down in reverse. Update then runs once a frame: it polls file access, lets
 * the engine work off what was posted, and serves a pending pause request. Callbacks come back
 * through OnEventCallback, which finds the caller's record in the cookie. The state is held in
 * file-level variables, with s_isOn guarding the calls that need a running engine.
 */
#include "Audio/AudioManager.h"

#include "Audio/AudioMemoryMap.h"
#include "Base/CommsMessageData.h"
#include "IO/AudioLowLevelIO.h"

#include <algorithm>

AudioMemoryMap g_audioMemoryMap;
AudioSwitches g_audioSwitches;

namespace
{
namespace DynamicSequence = AK::SoundEngine::DynamicSequence;

constexpr Vec3 GlobalOrientation = { 0, 0, 1 };

bool s_isOn; // its address is the global object
// Both memory hooks use this heap, so it is set before the engine's memory manager starts.
MemHeapId s_heap;
AudioPauseRequest s_pauseRequest;
bool s_isPaused;
AkUniqueID s_lastEvent;
Vec3 s_listenerPosition;
AudioManager::PositionHook s_pfnPositionHook;

// The heap ends the program when it has no room; the engine only does without.
void* AllocHook(std::size_t size)
{
    constexpr std::size_t Alignment = 16;
    constexpr std::size_t Slack = 2 * Alignment; // for the block's start and its rounded size
    const std::size_t room = MemMgr::GetLargestFreeBlock(s_heap);
    // The room is compared with the slack first, as the unsigned subtraction would wrap round
    // otherwise. With 100 bytes free, a request for up to 68 is passed on and one for 69 gets
    // null.
    if (size == 0 || room < Slack || size > room - Slack)
        return nullptr;
    return MemMgr::Alloc(Alignment, size, "AudioManager::WWise", s_heap);
}

void FreeHook(void* address)
{
    MemMgr::Free(address, s_heap);
}

bool IsMonitored(int code, AK::Monitor::ErrorLevel level)
{
    // Level 1 leaves these codes out: an error 16 is logged at level 2 but not at level 1.
    constexpr int EverydayErrors[] = { 16, 31, 34, 37 };
    const bool isError = level == AK::Monitor::ErrorLevel_Error;
    switch (g_audioSwitches.m_monitorLevel)
    {
    case 0:
        return false;
    case 1:
        return isError && std::ranges::count(EverydayErrors, code) == 0;
    case 2:
        return isError;
    default:
        return true;
    }
}

// On any thread.
void MonitorOutput(int code, const wchar_t* message, AK::Monitor::ErrorLevel level, AkPlayingID playing,
                   AkGameObjectID object)
{
    if (IsMonitored(code, level))
        LogHook("AK %s: %.512ls [errorCode = %d, objectID = %u, playbackID = %u]\n",
                level == AK::Monitor::ErrorLevel_Error ? "Error" : "Message", message, code, object, playing);
}

void StartFileIO(const char* languageFolder, const AudioMemoryInit& memory)
{
    // The two devices differ only in their memory and scheduler; one blocks, the other takes
    // several requests at a time.
    const auto getSettings = [&](std::uint32_t ioMemory, AkSchedulerType scheduler)
    {
        AkDeviceSettings settings;
        AK::StreamMgr::GetDefaultDeviceSettings(settings);
        settings.m_ioMemorySize = ioMemory;
        settings.m_granularity = memory.m_ioGranularity;
        settings.m_scheduler = scheduler;
        return settings;
    };
    g_audioIO.Init(s_heap, getSettings(memory.m_blockingIOMemory, AK_SCHEDULER_BLOCKING),
                   getSettings(memory.m_deferredIOMemory, AK_SCHEDULER_DEFERRED_LINED_UP), languageFolder);
}

AKRESULT StartEngine(const AudioMemoryInit& memory)
{
    constexpr float PoolRatioThreshold = 0.99f;

    AkInitSettings settings;
    AK::SoundEngine::GetDefaultInitSettings(settings);
    settings.m_defaultPoolSize = memory.m_defaultPoolSize;
    settings.m_defaultPoolRatioThreshold = PoolRatioThreshold;
    settings.m_commandQueueSize = 569'344;
    // Without a size of its own the pool stays as the engine's default settings have it. The
    // memory manager has to be running by now, since the pool is made from it.
    if (memory.m_preparedEventsPoolSize > 0)
    {
        settings.m_prepareEventPool =
            AK::MemoryMgr::CreatePool(memory.m_preparedEventsPoolSize, 1024, AkMalloc, 2048);
        AK::MemoryMgr::SetPoolName(settings.m_prepareEventPool, "PreparedEvents");
    }

    AkPlatformInitSettings platform;
    AK::SoundEngine::GetDefaultPlatformInitSettings(platform);
    platform.m_lowerEnginePoolSize = memory.m_lowerEnginePoolSize;
    platform.m_lowerEnginePoolRatioThreshold = PoolRatioThreshold;

    AkMusicSettings music;
    AK::MusicEngine::GetDefaultInitSettings(music);

    const AKRESULT result = AK::SoundEngine::Init(settings, platform);
    // The music engine builds on the sound engine, so it is started only when that has succeeded.
    // The first failure is the result.
    return result == AK_Success ? AK::MusicEngine::Init(music) : result;
}

void StopEngine()
{
    // The memory manager goes last, because the others still give memory back to it. Init also
    // calls this when the engine has started only in part.
    AK::MusicEngine::Term();
    AK::SoundEngine::Term();
    g_audioIO.Term();
    AK::StreamMgr::Destroy();
    AK::MemoryMgr::Term();
}

void RegisterPlugins()
{
    using AK::SoundEngine::RegisterPlugin;
    // Plugins and codecs need a running engine, and have to be registered before a bank with
    // sounds that use them is loaded.
    RegisterPlugin(AkPluginTypeEffect, 0, 115); // matrix reverb
    RegisterPlugin(AkPluginTypeEffect, 0, 118); // room reverb
    AK::SoundEngine::RegisterCodec(0, AKCODECID_VORBIS);
    RegisterPlugin(AkPluginTypeSource, 0, 101);
    RegisterPlugin(AkPluginTypeMotionSource, 0, 405);
    RegisterPlugin(AkPluginTypeEffect, 0, 106); // delay
    RegisterPlugin(AkPluginTypeEffect, 0, 108); // compressor
    RegisterPlugin(AkPluginTypeEffect, 256, 103);
    RegisterPlugin(AkPluginTypeEffect, 0, 129); // meter
}

void RegisterTweaks()
{
    AudioSwitches& s = g_audioSwitches;
    // The table is given the addresses of the switches, so a tweak takes effect at the next read
    // of its switch.
    for (bool* const flag :
         { &s.m_musicOn, &s.m_spareOn, &s.m_pathObstructionOn, &s.m_occlusionOn, &s.m_emittersOn,
           &s.m_entitySoundsOn, &s.m_emitterDebugDraw, &s.m_environmentsOn, &s.m_ambienceOn })
        MessageHandlerTable::Register(TweakBool, flag);
    MessageHandlerTable::Register(TweakInt, &s.m_monitorLevel);
}

void ServePauseRequest()
{
    // Only the request that would change the state is served. A resume while nothing is paused
    // stays pending until another request replaces it.
    if (s_pauseRequest != (s_isPaused ? AUDIO_RESUME : AUDIO_PAUSE))
        return;
    AudioManager::PostEventByName(s_isPaused ? "Resume_All" : "Pause_All");
    s_isPaused = !s_isPaused;
    s_pauseRequest = AUDIO_NO_REQUEST;
}
}

AKRESULT AudioManager::Init(const char* languageFolder, const AudioMemoryInit& memory)
{
    if (s_isOn)
        return AK_Success;
    // AllocHook reads the heap as soon as the memory manager allocates, so this comes first.
    s_heap = memory.m_heap;
    if (const AKRESULT result = AK::MemoryMgr::Init(memory.m_maxPools, AllocHook, FreeHook);
        result != AK_Success)
        return result;

    AkStreamMgrSettings streaming;
    AK::StreamMgr::GetDefaultSettings(streaming);
    streaming.m_memorySize = memory.m_streamMgrMemory;
    if (!AK::StreamMgr::Create(streaming))
    {
        // Only the memory manager is running at this point, so it alone is taken down.
        AK::MemoryMgr::Term();
        return AK_Fail;
    }
    // Set before file access and the engine start, so that their messages are heard as well.
    AK::Monitor::SetLocalOutput(AK::Monitor::ErrorLevel_All, MonitorOutput);
    StartFileIO(languageFolder ? languageFolder : "English(UK)/", memory);
    if (const AKRESULT result = StartEngine(memory); result != AK_Success)
    {
        StopEngine();
        return result;
    }

    AK::MotionEngine::RegisterMotionDevice(0, AK::MotionEngine::RumbleDevice);
    RegisterPlugins();
    RegisterTweaks();

    // State from an earlier run must not carry over: a pause that was in force at the last
    // shutdown would otherwise block the next one.
    s_lastEvent = 0;
    s_listenerPosition = {};
    s_pfnPositionHook = nullptr;
    s_pauseRequest = AUDIO_NO_REQUEST;
    s_isPaused = false;
    s_isOn = true;
    return AK::SoundEngine::RegisterGameObj(GetGlobalObject(), "Global");
}

void AudioManager::Shutdown()
{
    if (s_isOn)
        StopEngine();
    s_isOn = false;
    s_pfnPositionHook = nullptr;
}

void AudioManager::Update()
{
    if (!s_isOn)
        return;
    g_audioIO.Poll();
    AK::SoundEngine::RenderAudio();
    // The pause or resume event is posted after RenderAudio, so the engine works it off in the
    // next frame.
    ServePauseRequest();
}

bool AudioManager::IsOn()
{
    return s_isOn;
}

AudioObjectId AudioManager::GetGlobalObject()
{
    // An address in the program's own data is an id that stays the same for the whole run, whether
    // audio is on or off.
    return static_cast<AudioObjectId>(reinterpret_cast<std::uintptr_t>(&s_isOn));
}

void AudioManager::RequestPause(AudioPauseRequest request)
{
    // There is one slot, so the last request wins: a pause and then a resume before the same
    // Update leave a running game unpaused.
    s_pauseRequest = request;
}

AudioPauseRequest AudioManager::GetPauseRequest()
{
    return s_pauseRequest;
}

bool AudioManager::IsPaused()
{
    return s_isPaused;
}

AkPlayingID AudioManager::PostEventByName(const char* name, AudioCallbackRecord* record, AudioObjectId object)
{
    return PostEventWithCallback(record, object, GetIDFromString(name));
}

AkPlayingID AudioManager::PostEventByName(const char* name, AudioObjectId object)
{
    return PostEventByName(name, nullptr, object);
}

AkPlayingID AudioManager::PostEventWithCallback(AudioCallbackRecord* record, AudioObjectId object,
                                                AkUniqueID event)
{
    if (!record)
        return AK::SoundEngine::PostEvent(event, object);
    // The record itself travels as the cookie, not a copy, so OnEventCallback reads it as it is
    // when the callback comes.
    return AK::SoundEngine::PostEvent(event, object, record->m_flags, OnEventCallback, record);
}

AkPlayingID AudioManager::PostEventById(AkUniqueID event)
{
    // Remembered before posting, so the event is kept even if the post fails or audio is off.
    s_lastEvent = event;
    return PostEventWithCallback(nullptr, GetGlobalObject(), event);
}

AkUniqueID AudioManager::GetLastEvent()
{
    return s_lastEvent;
}

void AudioManager::StopEvent(AkUniqueID event, AudioObjectId object, AkTimeMs fade)
{
    AK::SoundEngine::ExecuteActionOnEvent(event, AK::SoundEngine::AkActionOnEventType_Stop, object, fade);
}

void AudioManager::SetRTPCValue(AudioObjectId object, AkUniqueID parameter, float value)
{
    AK::SoundEngine::SetRTPCValue(parameter, value, object);
}

AkPlayingID AudioManager::OpenDialogueSequence(AudioCallbackRecord* record, std::uint32_t argumentCount,
                                               AkUniqueID event, const AkUniqueID* arguments,
                                               AudioObjectId object)
{
    if (argumentCount == 0)
        return AK_INVALID_PLAYING_ID;
    // The end of an item is always asked for, because the sequence is closed on it. The record
    // therefore hears of it even when its own flags leave it out.
    const std::uint32_t flags = (record ? record->m_flags : 0) | AK_EndOfDynamicSequenceItem;
    const AkPlayingID sequence = DynamicSequence::Open(object, flags, OnDialogueSequenceCallback, record);
    PlayDialogueItem(sequence,
                     AK::SoundEngine::DynamicDialogue::ResolveDialogueEvent(event, arguments, argumentCount));
    return sequence;
}

void AudioManager::PlayDialogueItem(AkPlayingID sequence, AkUniqueID audioNode)
{
    DynamicSequence::Playlist* const playlist = DynamicSequence::LockPlaylist(sequence);
    if (!playlist)
        return;
    playlist->Enqueue(audioNode);
    // The playlist stays locked only while the item is added, and is released before playback
    // starts.
    DynamicSequence::UnlockPlaylist(sequence);
    DynamicSequence::Play(sequence);
}

void AudioManager::OnEventCallback(AkCallbackType type, AkCallbackInfo* info)
{
    const auto* const record = static_cast<const AudioCallbackRecord*>(info->m_pCookie);
    if (record && record->m_pfnCallback)
        record->m_pfnCallback(info->m_gameObject, record->m_pUserData, type, info);
}

void AudioManager::OnDialogueSequenceCallback(AkCallbackType type, AkCallbackInfo* info)
{
    // The caller's record is told first, while the sequence is still open; only then is it stopped
    // and closed.
    OnEventCallback(type, info);
    if (type != AK_EndOfDynamicSequenceItem)
        return;
    DynamicSequence::Stop(info->m_playingId);
    DynamicSequence::Close(info->m_playingId);
}

void AudioManager::SetListener(const Vec3& front, const Vec3& top, const Vec3& position)
{
    if (!s_isOn)
        return;
    AK::SoundEngine::SetListenerPosition({ ToAkVector(front), ToAkVector(top), ToAkVector(position) }, 0);
    s_listenerPosition = position;
    // The global object moves with the listener, so sounds without a place are heard from where
    // the listener is.
    SetPosition(GlobalOrientation, position, GetGlobalObject());
}

const Vec3& AudioManager::GetListenerPosition()
{
    return s_listenerPosition;
}

void AudioManager::SetPosition(const Vec3& orientation, const Vec3& position, AudioObjectId object)
{
    if (!s_isOn)
        return;
    // The engine takes the position first and the orientation second, the reverse of this
    // function's parameters.
    AK::SoundEngine::SetPosition(object, { ToAkVector(position), ToAkVector(orientation) });
    if (s_pfnPositionHook && object != GetGlobalObject())
        s_pfnPositionHook(object, position, orientation);
}

void AudioManager::SetPositionHook(PositionHook hook)
{
    // Init and Shutdown both clear the hook, so it has to be set again after each start.
    s_pfnPositionHook = hook;
}

void AudioManager::AddRumbleDevice(int player)
{
    if (s_isOn)
        AK::MotionEngine::AddPlayerMotionDevice(static_cast<std::uint8_t>(player), 0,
                                                AK::MotionEngine::RumbleDevice);
}

void AudioManager::RemoveRumbleDevice(int player)
{
    AK::MotionEngine::RemovePlayerMotionDevice(static_cast<std::uint8_t>(player), 0,
                                               AK::MotionEngine::RumbleDevice);
}
