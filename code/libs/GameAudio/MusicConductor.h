#pragma once

#include <cstdint>

class MusicConductor
{
public:
    static void Init();
    static void Shutdown();
    static void Update(); // posts the queued events
    static void Reset();

    static std::uint32_t PostMusicEvent(std::uint32_t event);
    static std::uint32_t GetCurrentMusicEvent(); // the mission's
    static void MarkPlaying();
    static void PlayDeathMusic();
    static void PlayMissionFailMusic();
};
