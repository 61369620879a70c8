/*
 * Checks the table of key codecs, which pack a rotation into 4 to 16 bytes and unpack it, in four
 * ways: fixed rotations against known words, random ones against error limits, the decoder for
 * four keys against that for one, and the byte swap. The tables of limits and swapped texts are
 * indexed by format just as AnimKeyCodecs is, so a new or moved format needs its entry at the same
 * place there.
 */
#include "AnimMgr/AnimKeyCodecs.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <gtest/gtest.h>
#include <random>
#include <vector>

static float GetError(const Quat& a, const Quat& b) // between the rotations, whatever their signs
{
    // A quaternion and its negative are the same rotation, so b is turned to a's side first;
    // otherwise a codec that gives back the negative would seem off by 2.
    const float sign = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w < 0 ? -1 : 1;
    return std::hypot(Distance({ a.x, a.y, a.z }, Vec3{ b.x, b.y, b.z } * sign), a.w - b.w * sign);
}

TEST(AnimKeyCodecs, WriteAndReadTheStoredWords)
{
    constexpr float Half = 0.7071068f;
    const struct
    {
        AnimKeyFormat format;
        Quat rotation;
        std::uint64_t key;
        Quat decoded;
    } cases[] = {
        { ANIMKEY_SMALLEST3_32, QuatIdentity, 0xDFF7FDFF, { -0.000691f, -0.000691f, -0.000691f, 0.999999f } },
        { ANIMKEY_SMALLEST3_32,
          { 0.5f, 0.5f, 0.5f, 0.5f },
          0x369DA769,
          { 0.500767f, 0.499744f, 0.499744f, 0.499744f } },
        { ANIMKEY_SMALLEST3_32,
          { 0, 0, -Half, -Half },
          0x9FF7FFFF,
          { -0.000691f, -0.000691f, 0.707106f, 0.707107f } },
        { ANIMKEY_POLAR_SQUARE_32, QuatIdentity, 0, QuatIdentity },
        { ANIMKEY_POLAR_SQUARE_32, { 0, -1, 0, 0 }, 0x400007FF, { 0, -1, 0, 1 / 2048.0f } },
        { ANIMKEY_POLAR_TRIANGLE_32,
          { Half, 0, 0, Half },
          0x1FDC5A57,
          { 0.706692f, 0.001535f, 0, 0.707520f } },
        { ANIMKEY_XYZ_48, QuatIdentity, 0x8000'8000'4000, QuatIdentity },
        { ANIMKEY_XYZ_48, { 0.5f, -0.5f, 0.5f, -0.5f }, 0xC000'4000'E000, { 0.5f, -0.5f, 0.5f, -0.5f } },
        { ANIMKEY_XYZ_64, QuatIdentity, 0x4000020000100000, QuatIdentity },
    };
    for (const auto& c : cases)
    {
        // The short formats fill just the first bytes; the rest must be 0 to match the 64-bit
        // literals.
        std::uint64_t key = 0;
        Quat decoded;
        AnimKeyCodecs[c.format].Encode(&key, c.rotation);
        // Reads the table's word, not the one just encoded, so that an error in Encode cannot hide
        // one in Decode.
        AnimKeyCodecs[c.format].Decode(&decoded, &c.key);
        EXPECT_EQ(key, c.key) << std::hex << key;
        EXPECT_LT(GetError(decoded, c.decoded), 3e-6f) << std::hex << c.key;
    }
}

TEST(AnimKeyCodecs, GiveRotationsBackWithinTheirPrecision)
{
    // Where a component is a root, the codes lie furthest apart near its 0.
    constexpr float Limits[ANIMKEY_FORMAT_COUNT] = { 0, 0.005f, 0.032f, 0.032f, 0.015f, 0.003f };
    constexpr float MeanLimits[ANIMKEY_FORMAT_COUNT] = { 0, 0.002f, 0.003f, 0.003f, 0.0004f, 0.00002f };
    constexpr int Count = 20000;
    for (int format = 0; format < ANIMKEY_FORMAT_COUNT; ++format)
    {
        std::mt19937 random;
        std::normal_distribution<float> normal;
        // The axes' planes are edges.
        const auto draw = [&] { return random() % 8 == 0 ? 0 : normal(random); };
        float worst = 0, sum = 0;
        for (int i = 0; i < Count; ++i)
        {
            const Vec3 v = { draw(), draw(), draw() };
            // Drawn without the forced zeros: when x, y and z are all 0, about one case in 512, w
            // alone keeps the length from being 0.
            const float w = normal(random);
            const float length = std::hypot(v.Length(), w);
            const Quat rotation = { v.x / length, v.y / length, v.z / length, w / length };
            std::byte key[16];
            Quat decoded;
            AnimKeyCodecs[format].Encode(key, rotation);
            AnimKeyCodecs[format].Decode(&decoded, key);
            worst = std::max(worst, GetError(decoded, rotation));
            sum += GetError(decoded, rotation);
        }
        EXPECT_LE(worst, Limits[format]) << format;
        EXPECT_LE(sum / Count, MeanLimits[format]) << format;
    }
}

TEST(AnimKeyCodecs, DecodeFourKeysToTheSameBitsAsOne)
{
    std::mt19937 random;
    for (int format = 0; format < ANIMKEY_FORMAT_COUNT; ++format)
        for (int i = 0; i < 5000; ++i)
        {
            const AnimKeyCodec& codec = AnimKeyCodecs[format];
            // All ones first, then all zeros, then random bytes, so that words which Encode may
            // not produce are decoded too.
            std::vector<std::uint8_t> keys(4 * codec.m_keySize, i == 0 ? 0xFF : 0);
            if (i > 1)
                std::ranges::generate(keys, std::ref(random));
            float components[4][4];
            codec.DecodeFour(components, keys.data());
            for (int key = 0; key < 4; ++key)
            {
                Quat one;
                codec.Decode(&one, keys.data() + key * codec.m_keySize);
                const Quat four = { components[0][key], components[1][key], components[2][key],
                                    components[3][key] };
                // Compares bits, since == would take 0 and -0 as equal and a NaN as unequal to
                // itself.
                ASSERT_EQ(memcmp(&one, &four, sizeof one), 0) << format << " " << i;
            }
        }
}

TEST(AnimKeyCodecs, SwapTheBytesOfEachWord)
{
    const std::string swapped[] = { "32107654ba98fedc", "3210", "3210", "3210", "103254", "76543210" };
    for (int format = 0; format < ANIMKEY_FORMAT_COUNT; ++format)
    {
        // The zeros end the string where the key ends, so a SwapCopy that wrote more than the key
        // would show as a longer text.
        char key[17] = {};
        AnimKeyCodecs[format].SwapCopy(key, "0123456789abcdef");
        EXPECT_EQ(key, swapped[format]);
    }
}
