#pragma once

#include <cstdint>

// The game's sound engine: game objects, events, parameters and the banks that hold them. Any thread may
// post; results and callbacks come on the engine's own thread.

using AkUniqueID = std::uint32_t; // of an event, parameter, bank, switch group or state group
using AkGameObjectID = std::uint32_t;
using AkPlayingID = std::uint32_t; // 0: nothing plays

constexpr AkPlayingID AK_INVALID_PLAYING_ID = 0;
constexpr AkGameObjectID AK_INVALID_GAME_OBJECT = 0xFFFFFFFF; // where it is allowed: all of them

enum AKRESULT
{
    AK_Success = 1,
    AK_Fail = 2,
    AK_InvalidLanguage = 22,
    AK_InvalidParameter = 31,
    AK_FileNotFound = 66,
};

enum AkCallbackType : std::uint32_t
{
    AK_EndOfEvent = 1,
    AK_EndOfDynamicSequenceItem = 2,
};

struct AkCallbackInfo
{
    void* m_pCookie;
    AkGameObjectID m_gameObject;
    AkPlayingID m_playingId;
    AkUniqueID m_event;
};
using AkCallbackFunc = void (*)(AkCallbackType type, AkCallbackInfo* info);

struct AkVector
{
    float X;
    float Y;
    float Z;
};

struct AkSoundPosition
{
    AkVector Position;
    AkVector Orientation;
};

struct AkListenerPosition
{
    AkVector OrientationFront;
    AkVector OrientationTop;
    AkVector Position;
};

namespace AK
{
namespace SoundEngine
{
AKRESULT Init();
void Term();
void RenderAudio(); // once a frame: what was posted since begins

// The case of a name does not count.
AkUniqueID GetIDFromString(const char* name);

AKRESULT RegisterGameObj(AkGameObjectID object, const char* name);
AKRESULT UnregisterGameObj(AkGameObjectID object);

// The flags are the AkCallbackType bits wanted. An event that is in no loaded bank plays nothing.
AkPlayingID PostEvent(AkUniqueID event, AkGameObjectID object, std::uint32_t flags = 0,
                      AkCallbackFunc callback = nullptr, void* cookie = nullptr);
void StopAll(AkGameObjectID object = AK_INVALID_GAME_OBJECT);

AKRESULT SetRTPCValue(AkUniqueID parameter, float value, AkGameObjectID object = AK_INVALID_GAME_OBJECT);
AKRESULT SetState(AkUniqueID group, AkUniqueID state);
AKRESULT SetSwitch(AkUniqueID group, AkUniqueID state, AkGameObjectID object);

AKRESULT SetPosition(AkGameObjectID object, const AkSoundPosition& position);
AKRESULT SetListenerPosition(const AkListenerPosition& position, std::uint32_t listener);
// Whether a listener's sounds reach the speakers, and the motors of a pad.
AKRESULT SetListenerPipeline(std::uint32_t listener, bool audio, bool motion);
}

namespace MusicEngine
{
AKRESULT Init();
void Term();
}

namespace MotionEngine
{
constexpr std::uint32_t RumbleDevice = 406; // of company 0

AKRESULT AddPlayerMotionDevice(std::uint8_t player, std::uint32_t company, std::uint32_t device);
void RemovePlayerMotionDevice(std::uint8_t player, std::uint32_t company, std::uint32_t device);
}

namespace StreamMgr
{
void Destroy();
}

namespace MemoryMgr
{
AKRESULT Init();
void Term();
}
}
