#pragma once

#include "Base/Math.h"
#include "SoundEngine/SoundEngine.h"

#include <cstdint>

class AudioMemoryInit;

// Of an entity: the id of its handle. The objects that belong to no entity use an address of their owner.
using AudioObjectId = AkGameObjectID;

enum AudioPauseRequest : std::int32_t
{
    AUDIO_NO_REQUEST = 0,
    AUDIO_PAUSE = 1,
    AUDIO_RESUME = 2,
};

// The caller's, and alive as long as an event that was posted with it can call back: until its end of event,
// or until AK::SoundEngine::CancelEventCallback. Called on the main thread, inside AudioManager::Update.
struct AudioCallbackRecord
{
    void (*m_pfnCallback)(AudioObjectId object, void* userData, AkCallbackType type, AkCallbackInfo* info);
    void* m_pUserData;
    std::uint32_t m_flags; // the AkCallbackType bits wanted
};

// Live tweaks.
struct AudioSwitches
{
    bool m_musicOn = true;
    bool m_spareOn = true;
    bool m_pathObstructionOn = true;
    bool m_occlusionOn = true;
    bool m_emittersOn = true;
    bool m_entitySoundsOn = true;
    bool m_emitterDebugDraw = false;
    bool m_environmentsOn = true;
    bool m_ambienceOn = true;
    std::int32_t m_monitorLevel = 1; // 0: nothing, 1: errors but the everyday ones, 2: errors, else all
};
extern AudioSwitches g_audioSwitches;

// Starts the sound engine and posts the game's events to it. While audio is off every call does nothing and
// returns 0, as do the engine's own functions: callers need not ask first. Main thread, or the loading thread
// while the main thread shows the loading screen.
class AudioManager
{
public:
    using PositionHook = void (*)(AudioObjectId object, const Vec3& position, const Vec3& orientation);

    // The folder is like "English(UK)/". A failure leaves audio off; nothing when it is on already.
    static AKRESULT Init(const char* languageFolder, const AudioMemoryInit& memory);
    static void Shutdown(); // also when it is off already
    // On the loading thread: the packages, then the first bank. A package that is missing or damaged is left
    // out, and the log names it.
    static void LoadLevelPackages(const AudioMemoryInit& memory);
    static void Update(); // once a frame, also while loading

    static bool IsOn();
    static AudioObjectId GetGlobalObject(); // for sounds without a place

    // Stays pending until it changes something.
    static void RequestPause(AudioPauseRequest request);
    static AudioPauseRequest GetPauseRequest();
    static bool IsPaused();

    // ---- Events. The record may be null; the result is the playing id, 0 on failure.

    static constexpr AkUniqueID GetIDFromString(const char* name) // also while audio is off
    {
        return AK::SoundEngine::GetIDFromString(name);
    }
    static AkPlayingID PostEventByName(const char* name, AudioCallbackRecord* record, AudioObjectId object);
    static AkPlayingID PostEventByName(const char* name, AudioObjectId object = GetGlobalObject());
    static AkPlayingID PostEventWithCallback(AudioCallbackRecord* record, AudioObjectId object,
                                             AkUniqueID event);
    // On the global object. It is remembered as the state of the game's mix, which is posted again when a
    // scene ends: any other sound goes by PostEventWithCallback.
    static AkPlayingID PostEventById(AkUniqueID event);
    static AkUniqueID GetLastEvent(); // that PostEventById posted
    static void StopEvent(AkUniqueID event, AudioObjectId object, AkTimeMs fade = 0);

    static void SetRTPCValue(AudioObjectId object, AkUniqueID parameter, float value);

    // A sequence that plays the one sound which the event gives for the arguments, and closes itself.
    static AkPlayingID OpenDialogueSequence(AudioCallbackRecord* record, std::uint32_t argumentCount,
                                            AkUniqueID event, const AkUniqueID* arguments,
                                            AudioObjectId object);
    static void PlayDialogueItem(AkPlayingID sequence, AkUniqueID audioNode);

    // For the engine; the cookie is a record, or null. The second closes the sequence when an item has ended.
    static void OnEventCallback(AkCallbackType type, AkCallbackInfo* info);
    static void OnDialogueSequenceCallback(AkCallbackType type, AkCallbackInfo* info);

    // ---- Places

    static void SetListener(const Vec3& front, const Vec3& top, const Vec3& position);
    static const Vec3& GetListenerPosition();
    static void SetPosition(const Vec3& orientation, const Vec3& position, AudioObjectId object);
    static void SetPositionHook(PositionHook hook); // told of every object but the global one; may be null

    static void AddRumbleDevice(int player);
    static void RemoveRumbleDevice(int player);

    // ---- Banks. Without a callback, the monitor hears of the outcome.

    // Success, and no second load, while the bank's file is still to be opened.
    static AKRESULT LoadBank(AkUniqueID bank, AkMemPoolId pool, bool asynchronous,
                             AkBankCallbackFunc callback = nullptr);
    static AKRESULT UnloadBank(AkUniqueID bank, bool asynchronous);
    // The synchronous form calls back before it returns.
    static AKRESULT PrepareEvent(AkUniqueID event, bool asynchronous, void* cookie,
                                 AK::SoundEngine::PreparationType type, AkBankCallbackFunc callback);
    static bool UnprepareEvent(AkUniqueID event, bool asynchronous);
};

constexpr AkVector ToAkVector(const Vec3& v)
{
    return { v.x, v.y, v.z };
}
