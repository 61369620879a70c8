#pragma once

#include <cstddef>
#include <cstdint>

// The game's sound engine: game objects, events, parameters and the banks that hold them.
//
// Any thread may call, unless a function says otherwise. A call changes the engine's state at once; what it
// starts is heard from the next RenderAudio on. Every callback comes on the main thread inside RenderAudio,
// never inside the call that caused it, and may call the engine. Before Init and after Term all calls fail.

using AkUniqueID = std::uint32_t; // of an event, sound, parameter, bank, group, switch or state
using AkGameObjectID = std::uint32_t;
using AkPlayingID = std::uint32_t;
using AkMemPoolId = std::int32_t;
using AkTimeMs = std::int32_t;

constexpr AkPlayingID AK_INVALID_PLAYING_ID = 0;
constexpr AkGameObjectID AK_INVALID_GAME_OBJECT = 0xFFFFFFFF; // where it is allowed: all of them
constexpr AkMemPoolId AK_INVALID_POOL_ID = -1;
constexpr AkMemPoolId AK_DEFAULT_POOL_ID = -1;

enum AKRESULT
{
    AK_Success = 1,
    AK_Fail = 2, // also: out of memory
    AK_InvalidFile = 7,
    AK_InvalidLanguage = 22,
    AK_InvalidParameter = 31,
    AK_FileNotFound = 66,
    AK_BankAlreadyLoaded = 69,
};

enum AkCallbackType : std::uint32_t
{
    AK_EndOfEvent = 1, // once and last: its sounds have ended or were stopped, or there were none
    AK_EndOfDynamicSequenceItem = 2,
    AK_Marker = 4,
    AK_MusicSyncUserCue = 0x2000,             // a marker, as the id of its label
    AK_EnableGetSourcePlayPosition = 0x10000, // positions are always kept
};

struct AkCallbackInfo
{
    void* m_pCookie;
    AkGameObjectID m_gameObject;
    AkPlayingID m_playingId;
    AkUniqueID m_event; // 0 for a sequence

    // Of a marker. The label is good until the callback returns.
    const char* m_pLabel;
    std::uint32_t m_position; // the marker's own, in milliseconds
    AkUniqueID m_userCue;
};
using AkCallbackFunc = void (*)(AkCallbackType type, AkCallbackInfo* info);

// The id is that of the bank, or of the prepared event.
using AkBankCallbackFunc = void (*)(AkUniqueID id, AKRESULT result, AkMemPoolId pool, void* cookie);

enum AkCurveInterpolation
{
    AkCurveInterpolation_Linear = 4,
};

// Left-handed, in metres.
struct AkVector
{
    float X;
    float Y;
    float Z;
};

struct AkSoundPosition
{
    AkVector Position;
    AkVector Orientation; // sounds carry alike in all directions
};

struct AkListenerPosition
{
    AkVector OrientationFront;
    AkVector OrientationTop;
    AkVector Position;
};

struct AkEnvironmentValue
{
    AkUniqueID m_environment;
    float m_value;
};

// Of all settings, only the size of the default pool has an effect.
struct AkInitSettings
{
    std::uint32_t m_defaultPoolSize;
    float m_defaultPoolRatioThreshold;
    std::uint32_t m_commandQueueSize;
    AkMemPoolId m_prepareEventPool;
};

struct AkPlatformInitSettings
{
    std::uint32_t m_lowerEnginePoolSize;
    float m_lowerEnginePoolRatioThreshold;
};

struct AkMusicSettings
{
    float m_streamingLookAheadRatio;
};

enum AkPluginType
{
    AkPluginTypeSource = 2,
    AkPluginTypeEffect = 3,
    AkPluginTypeMotionSource = 5,
};

enum AkMemPoolAttributes : std::uint32_t
{
    AkMalloc = 1,              // alone: a budget that the pool's banks count against
    AkFixedSizeBlocksMode = 8, // with AkMalloc: one block, for GetBlock
};

namespace AK
{
namespace SoundEngine
{
void GetDefaultInitSettings(AkInitSettings& settings);
void GetDefaultPlatformInitSettings(AkPlatformInitSettings& settings);

// Main thread, these three. Init follows the memory and stream managers' and succeeds without a sound card.
AKRESULT Init(const AkInitSettings& settings, const AkPlatformInitSettings& platformSettings);
void Term();        // waits for synchronous loads, and calls nobody back
void RenderAudio(); // once a frame: applies places and volumes, starts new sounds, delivers the callbacks

// Accepted, without effect: there are no effects, and sounds are WAV files.
AKRESULT RegisterPlugin(AkPluginType type, std::uint32_t company, std::uint32_t plugin);
AKRESULT RegisterCodec(std::uint32_t company, std::uint32_t codec);

// The case of a name does not count; no name gives 0. Needs no running engine.
constexpr AkUniqueID GetIDFromString(const char* name)
{
    if (!name || !*name)
        return 0;
    std::uint32_t hash = 2166136261u;
    for (; *name; ++name)
        hash =
            hash * 16777619u ^ static_cast<std::uint8_t>(*name >= 'A' && *name <= 'Z' ? *name + 32 : *name);
    return hash;
}

// ---- Game objects

AKRESULT RegisterGameObj(AkGameObjectID object, const char* name = nullptr); // a second time changes nothing
AKRESULT UnregisterGameObj(AkGameObjectID object); // its sounds play out where they were

enum MultiPositionType
{
    MultiPositionType_MultiSources = 1,
};

AKRESULT SetPosition(AkGameObjectID object, const AkSoundPosition& position);
// The nearest one sounds.
AKRESULT SetMultiplePositions(AkGameObjectID object, const AkSoundPosition* positions, std::uint16_t count,
                              MultiPositionType type = MultiPositionType_MultiSources);
AKRESULT SetAttenuationScalingFactor(AkGameObjectID object, float factor); // of the range of its sounds
// Both from 0 to 1; the larger takes up to three quarters of the volume.
AKRESULT SetObjectObstructionAndOcclusion(AkGameObjectID object, std::uint32_t listener, float obstruction,
                                          float occlusion);
// Accepted, without effect: there is no reverb.
AKRESULT SetGameObjectEnvironmentsValues(AkGameObjectID object, const AkEnvironmentValue* values,
                                         std::uint32_t count);

// There is one listener, number 0.
AKRESULT SetListenerPosition(const AkListenerPosition& position, std::uint32_t listener);
// Whether its sounds reach the speakers, and the motors of a pad.
AKRESULT SetListenerPipeline(std::uint32_t listener, bool audio, bool motion);

// An object's value wins over the global one. Kept even while no bank knows the parameter.
AKRESULT SetRTPCValue(AkUniqueID parameter, float value, AkGameObjectID object = AK_INVALID_GAME_OBJECT);
AKRESULT SetSwitch(AkUniqueID group, AkUniqueID state, AkGameObjectID object);
AKRESULT SetState(AkUniqueID group, AkUniqueID state); // loops that it chose fade over to the new choice

namespace Query
{
enum RTPCValue_type
{
    RTPCValue_GameObject = 2,
    RTPCValue_Unavailable = 3,
};

// Of the meter of a bus: the object's peak there in the last frame, from -48 to 0 dB. Any other parameter is
// unavailable, and leaves the value alone.
AKRESULT GetRTPCValue(AkUniqueID parameter, AkGameObjectID object, float& value, RTPCValue_type& type);
}

// ---- Events

enum AkActionOnEventType
{
    AkActionOnEventType_Stop = 0,
};

// The flags are the AkCallbackType bits wanted. Gives a new id even when nothing sounds; 0 for an event that
// is in no loaded bank and for an object that is not registered.
AkPlayingID PostEvent(AkUniqueID event, AkGameObjectID object, std::uint32_t flags = 0,
                      AkCallbackFunc callback = nullptr, void* cookie = nullptr);
AKRESULT ExecuteActionOnEvent(AkUniqueID event, AkActionOnEventType action, AkGameObjectID object,
                              AkTimeMs fade = 0, AkCurveInterpolation curve = AkCurveInterpolation_Linear);
void StopAll(AkGameObjectID object = AK_INVALID_GAME_OBJECT); // at once

// Of the id's first sound: 0 until it starts, never backwards but by a seek, and its last value until the end
// callback is delivered. Fails from then on.
AKRESULT GetSourcePlayPosition(AkPlayingID playing, AkTimeMs* position);
AKRESULT SeekOnEvent(AkUniqueID event, AkGameObjectID object, AkTimeMs position); // past its end: ends it
AKRESULT SeekOnEvent(const char* event, AkGameObjectID object, AkTimeMs position);

// These two drop the callbacks that are queued too, and wait for a running one: hold no lock that a callback
// takes. The sound, or the load, goes on.
void CancelEventCallback(AkPlayingID playing);
void CancelBankCallbackCookie(void* cookie);

namespace DynamicDialogue
{
// The sound that the event's tree gives for these arguments, or 0.
AkUniqueID ResolveDialogueEvent(AkUniqueID event, const AkUniqueID* arguments, std::uint32_t count);
}

// Sounds that play in turn under one playing id. A closed id fails harmlessly.
namespace DynamicSequence
{
struct PlaylistItem
{
    AkUniqueID m_audioNode; // 0 ends at once
    AkTimeMs m_delay;       // without effect
    void* m_pCustomInfo;
};

struct Playlist
{
    static constexpr int MaxItems = 8;

    PlaylistItem m_items[MaxItems];
    int m_count;

    AKRESULT Enqueue(AkUniqueID audioNode, AkTimeMs delay = 0, void* customInfo = nullptr);
};

AkPlayingID Open(AkGameObjectID object, std::uint32_t flags = 0, AkCallbackFunc callback = nullptr,
                 void* cookie = nullptr);
Playlist* LockPlaylist(AkPlayingID sequence); // the caller's until it unlocks; null on failure
AKRESULT UnlockPlaylist(AkPlayingID sequence);
AKRESULT Play(AkPlayingID sequence, AkTimeMs fade = 0,
              AkCurveInterpolation curve = AkCurveInterpolation_Linear);
AKRESULT Stop(AkPlayingID sequence, AkTimeMs fade = 0,
              AkCurveInterpolation curve = AkCurveInterpolation_Linear);
AKRESULT Close(AkPlayingID sequence); // its end of event comes once it is silent
}

// ---- Banks. The forms with a callback, which may be null, only queue the request; those finish in order.

AKRESULT LoadBank(AkUniqueID bank, AkMemPoolId pool); // reads on the caller's thread
AKRESULT LoadBank(AkUniqueID bank, AkBankCallbackFunc callback, void* cookie, AkMemPoolId pool);
// Stops the bank's sounds; those that are fading out already finish.
AKRESULT UnloadBank(AkUniqueID bank);
AKRESULT UnloadBank(AkUniqueID bank, AkBankCallbackFunc callback, void* cookie);

enum PreparationType
{
    Preparation_Load = 0,
    Preparation_Unload = 1,
};

// Succeeds when a loaded bank has the event. Reads nothing: its sounds are in that bank, or streamed.
AKRESULT PrepareEvent(PreparationType type, AkUniqueID event);
AKRESULT PrepareEvent(PreparationType type, AkUniqueID event, AkBankCallbackFunc callback, void* cookie);
}

// Music is made of loops that states choose: nothing is left to do here.
namespace MusicEngine
{
void GetDefaultInitSettings(AkMusicSettings& settings);
AKRESULT Init(const AkMusicSettings& settings);
void Term();
}

// Which pads rumble to the sounds of a motion bus.
namespace MotionEngine
{
constexpr std::uint32_t RumbleDevice = 406; // of company 0

void RegisterMotionDevice(std::uint32_t company, std::uint32_t device);
AKRESULT AddPlayerMotionDevice(std::uint8_t player, std::uint32_t company, std::uint32_t device);
void RemovePlayerMotionDevice(std::uint8_t player, std::uint32_t company, std::uint32_t device);
}

namespace MemoryMgr
{
// Called by one thread at a time. A refusal is null.
using AllocHook = void* (*)(std::size_t size);
using FreeHook = void (*)(void* address);

struct PoolMemInfo
{
    std::uint32_t m_reserved;
    std::uint32_t m_used;
};

// Main thread, first and last. Term destroys the pools that are left.
AKRESULT Init(std::uint32_t maxPools, AllocHook alloc, FreeHook free);
void Term();

// AK_INVALID_POOL_ID on failure. The attributes are AkMemPoolAttributes.
AkMemPoolId CreatePool(std::uint32_t size, std::uint32_t blockSize, std::uint32_t attributes,
                       std::uint32_t blockAlignment);
AKRESULT DestroyPool(AkMemPoolId pool);
AKRESULT SetPoolName(AkMemPoolId pool, const char* name); // without effect
void* GetBlock(AkMemPoolId pool);                         // null while it is out
AKRESULT ReleaseBlock(AkMemPoolId pool, void* block);
PoolMemInfo GetPoolMemoryUsed(AkMemPoolId pool); // zeros for a pool that is not there
}

// What the engine has to say: with the code AK_Fail the banks that it refuses and the streams that it cannot
// play, with AK_InvalidParameter the banks and events (once each) that are not there.
namespace Monitor
{
enum ErrorLevel : std::uint32_t
{
    ErrorLevel_Message = 1,
    ErrorLevel_Error = 2,
    ErrorLevel_All = 3,
};

// Called on any thread, with no lock of the engine held.
using LocalOutputFunc = void (*)(int code, const wchar_t* message, ErrorLevel level, AkPlayingID playing,
                                 AkGameObjectID object);

AKRESULT SetLocalOutput(std::uint32_t levels, LocalOutputFunc output);
AKRESULT PostString(const char* message, ErrorLevel level);
}
}
