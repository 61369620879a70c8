#pragma once

#include "SoundEngine/SoundEngine.h"

// The music and ambience of the main menu, and the bank that holds them. Main thread only.
class FEMusic
{
public:
    static constexpr AkUniqueID Bank = 0x2D2A0831;
    // Posted with the load: AudioManager::GetLastEvent gives it for as long as no game has begun.
    static constexpr AkUniqueID FrontEndStateEvent = 0x5F143904;

    static void Reset(); // nothing plays, nothing is requested

    static void LoadBank(bool asynchronous = true); // once, until it is unloaded
    static bool IsBankLoaded();
    static void UnloadBank(); // stops the music first; nothing unless the bank was requested

    static void Start(); // may come before the bank is there
    static void Stop();
    static void PlayAmbience();
    static void StopAmbience(); // fades within two seconds
};
