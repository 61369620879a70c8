#pragma once

#include "Base/Math.h"

#include <cstdint>

// How an animation packs its rotations.
enum AnimKeyFormat : std::int32_t
{
    ANIMKEY_FLOAT32X4,
    ANIMKEY_SMALLEST3_32,      // the three smallest components, 10 bits each
    ANIMKEY_POLAR_SQUARE_32,   // w in 11 bits, the axis as one of 2^18 points on an eighth of the sphere
    ANIMKEY_POLAR_TRIANGLE_32, // the same with another grid
    ANIMKEY_XYZ_48,
    ANIMKEY_XYZ_64,
    ANIMKEY_FORMAT_COUNT,
};

// Keys need no alignment. Any thread.
struct AnimKeyCodec
{
    void (*Encode)(void* key, const Quat& rotation);
    void (*Decode)(Quat* rotation, const void* key);
    // Of keys that lie back to back: the x of all four, then their y, z and w.
    void (*DecodeFour)(float (&components)[4][4], const void* keys);
    // Into the other byte order.
    void (*SwapCopy)(void* out, const void* key);
    void (*Swap)(void* key);
    std::uint32_t m_keySize;
};
extern const AnimKeyCodec AnimKeyCodecs[ANIMKEY_FORMAT_COUNT];
