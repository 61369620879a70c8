#pragma once

#include "Base/Math.h"

#include <cstdint>

enum AudioPauseRequest : std::int32_t
{
    AUDIO_NO_REQUEST = 0,
    AUDIO_PAUSE = 1,
    AUDIO_RESUME = 2,
};

using AudioObjectId = std::uint32_t; // the address of the owner's record

// Starts the sound engine and posts the game's events to it. While audio is off every call does nothing and
// returns 0.
class AudioManager
{
public:
    static bool IsOn();
    static AudioObjectId GetGlobalObject(); // for sounds without a place

    static void Update();
    static void Shutdown();          // also when it is off already
    static void LoadLevelPackages(); // on the loading thread

    static std::uint32_t GetIDFromString(const char* name); // also while audio is off
    static std::uint32_t PostEventByName(const char* name, AudioObjectId object);
    static std::uint32_t PostEventById(std::uint32_t event); // on the global object
    static std::uint32_t GetLastEvent();                     // that PostEventById posted

    // Stays pending until it changes something.
    static void RequestPause(AudioPauseRequest request);
    static AudioPauseRequest GetPauseRequest();
    static bool IsPaused();

    static void SetListener(const Vec3& front, const Vec3& top, const Vec3& position);
};
