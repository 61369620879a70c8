/*
 * Packs rotations into keys of several formats and unpacks them again. Each format is a pair of
 * functions, from Quat to key and back, which Codec wraps into functions on untyped memory that
 * also decode four keys at once and change the byte order; AnimKeyCodecs lists the results. The
 * packed formats leave out one component, or the length of the vector part, and find it again from
 * the unit length, so the rotations must be normalized.
 */
#include "AnimMgr/AnimKeyCodecs.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cfloat>
#include <climits>
#include <cmath>
#include <cstring>
#include <emmintrin.h>

namespace
{
using Words48 = std::array<std::uint16_t, 3>;

// Rounding, or a damaged key, may lead below 0.
float Root(float value)
{
    return _mm_cvtss_f32(_mm_sqrt_ss(_mm_max_ss(_mm_set_ss(value), _mm_setzero_ps())));
}

// Of a unit quaternion.
float GetFourthComponent(double a, double b, double c)
{
    return Root(static_cast<float>(1 - a * a - b * b - c * c));
}

// A number from -1 to 1 as a code from 0 to 2 * half - 1. It is cut towards 0, so that the components never
// add up to more than they did.
std::uint32_t Quantize(float value, int half)
{
    // With half = 16384, 0.5 becomes 16384 + 8192 = 24576, and 0 becomes 16384. The upper limit
    // catches 1, which would give 2 * half and need one more bit.
    return std::clamp(half + static_cast<int>(half * value), 0, 2 * half - 1);
}

Quat Copy(Quat rotation)
{
    return rotation;
}

std::uint32_t PackSmallest3(Quat rotation)
{
    const auto components = std::bit_cast<std::array<float, 4>>(rotation);
    int largest = 0;
    for (int i = 1; i < 4; ++i)
        if (std::fabs(components[i]) > std::fabs(components[largest]))
            largest = i;
    // A quaternion and its negative are the same rotation, so the dropped component can be made
    // positive and needs no sign in the key.
    const float sign = components[largest] < 0 ? -1 : 1;
    // The index ends up in bits 30 and 31. The other components are at most 0.7071 in size, which
    // the factor takes to 1023; 0 becomes 511.
    std::uint32_t key = largest;
    for (int i = 0; i < 4; ++i)
        if (i != largest)
            key = key << 10 | static_cast<int>(std::clamp(sign * components[i] * 723.3702392578125f + 511.5f,
                                                          0.f, 1023.f));
    return key;
}

Quat UnpackSmallest3(std::uint32_t key)
{
    const auto get = [key](int shift)
    { return static_cast<float>((static_cast<int>(key >> shift & 1023) - 511.5) * 0.0013824179768562317); };
    const float a = get(20), b = get(10), c = get(0);
    const float largest = GetFourthComponent(a, b, c);
    switch (key >> 30)
    {
    case 0:
        return { largest, a, b, c };
    case 1:
        return { a, largest, b, c };
    case 2:
        return { a, b, largest, c };
    default:
        return { a, b, c, largest };
    }
}

// A direction with positive components.
struct PolarAngles
{
    float m_fromY;
    float m_azimuth; // from x towards z
};

// The grids number their points ring by ring, away from y. Ring a holds 2a + 1 points.
struct SquareGrid
{
    static int GetIndex(PolarAngles angles)
    {
        // Ring a starts at a * a, so the last point is 511 * 511 + 1022 = 262143, the highest
        // number that fits the 18 bits of the key.
        const int ring = std::min(static_cast<int>(angles.m_fromY * 1024 / Pi), 511);
        return ring * ring + std::min(static_cast<int>(4 * ring * angles.m_azimuth / Pi), 2 * ring);
    }
    static PolarAngles GetAngles(int index)
    {
        // Index 10 is point 1 of ring 3, at 3 * Pi / 1024 from y and an azimuth of Pi / 12. The
        // max keeps ring 0 from dividing by 0.
        const int ring = static_cast<int>(Root(index));
        return { ring * Pi / 1024, (index - ring * ring) * Pi / (2 * std::max(2 * ring, 1)) };
    }
};

// Ring a holds a points.
struct TriangleGrid
{
    static int GetIndex(PolarAngles angles)
    {
        // Ring 722 ends at 722 * 723 / 2 + 721 = 261724; a ring 723 would run past the 18 bits.
        const int ring = std::min(static_cast<int>(angles.m_fromY * 1446 / Pi), 722);
        const int point = static_cast<int>(2 * ring * angles.m_azimuth / Pi);
        return ring * (ring + 1) / 2 + std::min(point, std::max(ring - 1, 0));
    }
    static PolarAngles GetAngles(int index)
    {
        // The inverse of ring * (ring + 1) / 2: index 7 gives (7.55 - 1) / 2 = 3.27, so ring 3,
        // whose points are 6, 7 and 8.
        const int ring = static_cast<int>((Root(8 * index + 1) - 1) / 2);
        return { ring * Pi / 1446, (index - ring * (ring + 1) / 2) * Pi / (2 * std::max(ring, 1)) };
    }
};

template<class Grid>
std::uint32_t PackPolar(Quat rotation)
{
    // Flipped to go with a positive w, whose sign the key then need not hold. From the top, the
    // key has three signs, 18 bits of grid index and 11 bits of w.
    const Vec3 v = Vec3{ rotation.x, rotation.y, rotation.z } * (rotation.w < 0 ? -1 : 1);
    // A zero vector becomes the y axis, whose angles are 0.
    const Vec3 axis = Vec3{ std::fabs(v.x), std::fabs(v.y), std::fabs(v.z) }.Normalized();
    const float fromY = std::acos(std::min(axis.y, 1.0f));
    const float sine = std::sin(fromY);
    // Near the y axis the azimuth hardly matters, and on it the quotient would be 0 / 0.
    const float azimuth = sine <= FLT_EPSILON ? 0 : std::acos(std::min(axis.x / sine, 1.0f));
    const std::uint32_t signs = (v.x < 0) << 2 | (v.y < 0) << 1 | (v.z < 0);
    const int wCode = std::clamp(static_cast<int>((1 - std::fabs(rotation.w)) * 2048), 0, 2047);
    return signs << 29 | Grid::GetIndex({ fromY, azimuth }) << 11 | wCode;
}

template<class Grid>
Quat UnpackPolar(std::uint32_t key)
{
    const float w = 1 - (key & 2047) / 2048.0f;
    const PolarAngles angles = Grid::GetAngles(key >> 11 & 0x3FFFF);
    // The vector part gets its length back from w, so the key had to hold only its direction.
    const float length = Root(1 - w * w);
    const float across = length * std::sin(angles.m_fromY);
    const auto withSign = [key](int bit, float value) { return key >> bit & 1 ? -value : value; };
    return { withSign(31, across * std::cos(angles.m_azimuth)),
             withSign(30, length * std::cos(angles.m_fromY)),
             withSign(29, across * std::sin(angles.m_azimuth)), w };
}

Words48 PackXYZ48(Quat rotation)
{
    // x gives up one bit to the sign of w, which makes its steps twice as wide as those of y and
    // z.
    return { static_cast<std::uint16_t>((rotation.w < 0) << 15 | Quantize(rotation.x, 16384)),
             static_cast<std::uint16_t>(Quantize(rotation.y, 32768)),
             static_cast<std::uint16_t>(Quantize(rotation.z, 32768)) };
}

Quat UnpackXYZ48(Words48 key)
{
    const float x = ((key[0] & 0x7FFF) - 16384) / 16384.0f;
    const float y = (key[1] - 32768) / 32768.0f;
    const float z = (key[2] - 32768) / 32768.0f;
    const float w = GetFourthComponent(x, y, z);
    return { x, y, z, key[0] >> 15 ? -w : w };
}

// The very numbers that UnpackXYZ48 finds. Nearly all characters use this format, hence the trouble.
void UnpackFourXYZ48(float (&components)[4][4], const void* keys)
{
    const auto load = [keys](int offset)
    { return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(static_cast<const char*>(keys) + offset)); };
    // even holds x0 x2 y0 y2 z0 z2 x1 x3 and odd x1 x3 y1 y3 z1 z3 x2 0, so the next unpacking
    // puts x0 to x3, y0 to y3 and z0 to z3 in order.
    const __m128i even = _mm_unpacklo_epi16(load(0), load(12));
    const __m128i odd = _mm_unpacklo_epi16(load(6), _mm_srli_epi64(load(16), 16)); // nothing beyond the keys
    const __m128i xy = _mm_unpacklo_epi16(even, odd);
    const __m128i zs = _mm_unpackhi_epi16(even, odd);

    // The codes as signed numbers in the upper halves of the lanes; that of x loses the sign of w.
    const __m128i zero = _mm_setzero_si128();
    const __m128i signBit = _mm_set1_epi32(INT_MIN);
    const __m128i firstWords = _mm_unpacklo_epi16(zero, xy);
    // The shift drops the sign of w and brings x to the scale of y and z; flipping the top bit
    // then subtracts half the range.
    const __m128i x = _mm_xor_si128(_mm_slli_epi32(firstWords, 1), signBit);
    const __m128i y = _mm_xor_si128(_mm_unpackhi_epi16(zero, xy), signBit);
    const __m128i z = _mm_xor_si128(_mm_unpacklo_epi16(zero, zs), signBit);

    // In whole numbers the sum of the squares is exact, as it is in doubles.
    const __m128i squares =
        _mm_add_epi32(_mm_add_epi32(_mm_madd_epi16(x, x), _mm_madd_epi16(y, y)), _mm_madd_epi16(z, z));
    // Even a damaged key with three squares of 1 << 30 leaves just INT_MIN, so the difference
    // cannot wrap round to a positive number.
    const __m128 rest =
        _mm_cvtepi32_ps(_mm_sub_epi32(_mm_set1_epi32(1 << 30), squares)) * _mm_set1_ps(1.0f / (1 << 30));
    const __m128 signs = _mm_castsi128_ps(_mm_and_si128(firstWords, signBit));

    const __m128 scale = _mm_set1_ps(0.5f / (1 << 30));
    _mm_storeu_ps(components[0], _mm_cvtepi32_ps(x) * scale);
    _mm_storeu_ps(components[1], _mm_cvtepi32_ps(y) * scale);
    _mm_storeu_ps(components[2], _mm_cvtepi32_ps(z) * scale);
    _mm_storeu_ps(components[3], _mm_xor_ps(_mm_sqrt_ps(_mm_max_ps(rest, _mm_setzero_ps())), signs));
}

constexpr int Half21Bits = 1 << 20;

std::uint64_t PackXYZ64(Quat rotation)
{
    std::uint64_t key = rotation.w < 0;
    for (const float component : { rotation.x, rotation.y, rotation.z })
        key = key << 21 | Quantize(component, Half21Bits);
    return key;
}

Quat UnpackXYZ64(std::uint64_t key)
{
    // The divisor is a little over half the range, so that even code 0 stays short of -1.
    const auto get = [key](int shift)
    { return (static_cast<int>(key >> shift & 0x1FFFFF) - Half21Bits) / (Half21Bits + 0.5f); };
    const float x = get(42), y = get(21), z = get(0);
    const float w = GetFourthComponent(x, y, z);
    return { x, y, z, key >> 63 ? -w : w };
}

// `Unit` is the size of the words whose bytes change places in the other byte order.
template<class Key, std::size_t Unit, Key (*Pack)(Quat), Quat (*Unpack)(Key)>
struct Codec
{
    static void Encode(void* out, const Quat& rotation)
    {
        const Key key = Pack(rotation);
        memcpy(out, &key, sizeof key);
    }
    static void Decode(Quat* rotation, const void* in)
    {
        Key key;
        // The copy lets keys lie at addresses that are not aligned for Key.
        memcpy(&key, in, sizeof key);
        *rotation = Unpack(key);
    }
    static void DecodeFour(float (&components)[4][4], const void* in)
    {
        for (int i = 0; i < 4; ++i)
        {
            Quat rotation;
            Decode(&rotation, static_cast<const std::byte*>(in) + i * sizeof(Key));
            components[0][i] = rotation.x;
            components[1][i] = rotation.y;
            components[2][i] = rotation.z;
            components[3][i] = rotation.w;
        }
    }
    static void SwapCopy(void* out, const void* in)
    {
        // With memmove, out and in may overlap or be the same.
        memmove(out, in, sizeof(Key));
        Swap(out);
    }
    static void Swap(void* key)
    {
        std::byte* const bytes = static_cast<std::byte*>(key);
        // A Words48 keeps the order of its three words; just the two bytes within each change
        // places.
        for (std::size_t i = 0; i < sizeof(Key); i += Unit)
            std::reverse(bytes + i, bytes + i + Unit);
    }

    // A format may replace the loop of DecodeFour with a faster function, which has to find the
    // same numbers as Decode.
    static constexpr AnimKeyCodec MakeRow(decltype(AnimKeyCodec::DecodeFour) decodeFour = DecodeFour)
    {
        return { Encode, Decode, decodeFour, SwapCopy, Swap, sizeof(Key) };
    }
};
}

const AnimKeyCodec AnimKeyCodecs[ANIMKEY_FORMAT_COUNT] = {
    Codec<Quat, 4, Copy, Copy>::MakeRow(),
    Codec<std::uint32_t, 4, PackSmallest3, UnpackSmallest3>::MakeRow(),
    Codec<std::uint32_t, 4, PackPolar<SquareGrid>, UnpackPolar<SquareGrid>>::MakeRow(),
    Codec<std::uint32_t, 4, PackPolar<TriangleGrid>, UnpackPolar<TriangleGrid>>::MakeRow(),
    Codec<Words48, 2, PackXYZ48, UnpackXYZ48>::MakeRow(UnpackFourXYZ48),
    Codec<std::uint64_t, 8, PackXYZ64, UnpackXYZ64>::MakeRow(),
};
