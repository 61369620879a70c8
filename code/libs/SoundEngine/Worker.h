#pragma once

#include <cstdint>

// What keeps the sound engine going between two frames: a thread that feeds the streams, advances the queued
// bank requests and keeps a device open, and the device's call for the next samples. The engine's Init starts
// it and Term stops it. Whoever stops it earlier may call Step and Mix by hand; pulled so, the mix is the
// same bit for bit in every run.
class SoundWorker
{
public:
    static constexpr std::uint32_t SampleRate = 48000;
    static constexpr std::uint32_t Channels = 2;

    static void Start();
    static void Stop(); // also when it does not run

    static void Step();
    static void Mix(float* samples, std::uint32_t frameCount); // left and right in turn

    // Since the device last asked for samples, and at most its period; 0 without a device.
    static std::int32_t GetMillisecondsSinceMix();
};
