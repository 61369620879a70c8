#pragma once

#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

struct AnimOutput;
struct WrinkleAnim;

// What a render model samples: one record of the animation's current frame.
struct WrinkleSample
{
    AnimOutput* m_pOutput;
    WrinkleAnim* m_pAnim;
    float m_value[12];

    float GetWeight() const; // for the shaders, from -1 to 1
};

// The "WRNKANM:" resource, used in place inside its pack.
struct WrinkleAnim
{
    std::uint32_t m_frameCount;
    std::int32_t m_recordsPerFrame;
    std::int32_t m_bone;     // whose pitch adds to the wrinkles; 0 or -1: none
    Ptr32<float> m_pRecords; // 12 values each, frame after frame
    std::uint32_t m_unused[12];
    GDBHandle m_handle;

    // At 30 frames a second, round and round.
    static void SampleAtTime(WrinkleSample* sample, std::uint64_t milliseconds);
    // The first record of the frame; nothing when there is none.
    void CopyFrame(float (&out)[12], std::uint32_t frame) const;
};
static_assert(offsetof(WrinkleAnim, m_pRecords) == 12);
static_assert(offsetof(WrinkleAnim, m_handle) == 64);
