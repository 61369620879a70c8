#pragma once

#include "GameDB/GameDB.h"

#include <array>
#include <cstddef>
#include <cstdint>

struct AnimOutput;
struct WrinkleAnim;

using WrinkleRecord = std::array<float, 12>;

// What a render model samples: one record of the animation's current frame.
struct WrinkleSample
{
    AnimOutput* m_pOutput;
    WrinkleAnim* m_pAnim;
    WrinkleRecord m_value;

    float GetWeight() const; // for the shaders, from -1 to 1
};

// The "WRNKANM:" resource, used in place inside its pack.
struct WrinkleAnim
{
    std::uint32_t m_frameCount;
    std::int32_t m_recordsPerFrame;
    std::int32_t m_bone;             // whose pitch adds to the wrinkles; 0 or -1: none
    Ptr32<WrinkleRecord> m_pRecords; // frame after frame
    std::uint32_t m_unused[12];
    GDBHandle m_handle;

    // It has as many records as it says.
    bool IsWhole() const;

    // At 30 frames a second, round and round.
    static void SampleAtTime(WrinkleSample* sample, std::uint64_t milliseconds);
    // The first record of the frame; nothing when there is none.
    void CopyFrame(WrinkleRecord* out, std::uint32_t frame) const;
};
static_assert(offsetof(WrinkleAnim, m_pRecords) == 12);
static_assert(offsetof(WrinkleAnim, m_handle) == 64);
