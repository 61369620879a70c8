/*
 * Computes smooth, repeatable noise from a position, used for the strength and turbulence of the
 * wind. Coordinate splits each axis into a lattice cell and a place within it, and Cell turns the
 * gradients at the eight corners into polynomial coefficients. ImprovedNoise evaluates that
 * polynomial, ImprovedNoiseVector combines the same coefficients into three components, and
 * NoiseTurbulence sums several scales of the noise. Nothing is stored between calls, so equal
 * input gives equal output.
 */
#include "AnimMgr/src/Cloth/Noise.h"

#include <array>
#include <cmath>

namespace
{
constexpr std::uint8_t Permutation[256] = {
    151, 160, 137, 91,  90,  15,  131, 13,  201, 95,  96,  53,  194, 233, 7,   225, 140, 36,  103, 30,
    69,  142, 8,   99,  37,  240, 21,  10,  23,  190, 6,   148, 247, 120, 234, 75,  0,   26,  197, 62,
    94,  252, 219, 203, 117, 35,  11,  32,  57,  177, 33,  88,  237, 149, 56,  87,  174, 20,  125, 136,
    171, 168, 68,  175, 74,  165, 71,  134, 139, 48,  27,  166, 77,  146, 158, 231, 83,  111, 229, 122,
    60,  211, 133, 230, 220, 105, 92,  41,  55,  46,  245, 40,  244, 102, 143, 54,  65,  25,  63,  161,
    1,   216, 80,  73,  209, 76,  132, 187, 208, 89,  18,  169, 200, 196, 135, 130, 116, 188, 159, 86,
    164, 100, 109, 198, 173, 186, 3,   64,  52,  217, 226, 250, 124, 123, 5,   202, 38,  147, 118, 126,
    255, 82,  85,  212, 207, 206, 59,  227, 47,  16,  58,  17,  182, 189, 28,  42,  223, 183, 170, 213,
    119, 248, 152, 2,   44,  154, 163, 70,  221, 153, 101, 155, 167, 43,  172, 9,   129, 22,  39,  253,
    19,  98,  108, 110, 79,  113, 224, 232, 178, 185, 112, 104, 218, 246, 97,  228, 251, 34,  242, 193,
    238, 210, 144, 12,  191, 179, 162, 241, 81,  51,  145, 235, 249, 14,  239, 107, 49,  192, 214, 31,
    181, 199, 106, 157, 184, 84,  204, 176, 115, 121, 50,  45,  127, 4,   150, 254, 138, 236, 205, 93,
    222, 114, 67,  29,  24,  72,  243, 141, 128, 195, 78,  66,  215, 61,  156, 180,
};

int Permute(int index)
{
    // The mask also wraps negative cells, -1 to 255, and makes the noise repeat every 256 cells
    // along each axis.
    return Permutation[index & 255];
}

// The offset from a corner, along one of twelve directions.
float Gradient(int hash, float x, float y, float z)
{
    // Only the low four bits count, and four of the sixteen values repeat directions. For example,
    // 5 takes x and z and negates the first, giving z - x.
    const int h = hash & 15;
    const float u = h < 8 ? x : y;
    const float v = h < 4 ? y : h == 12 || h == 14 ? x : z;
    return (h & 1 ? -u : u) + (h & 2 ? -v : v);
}

struct Coordinate
{
    explicit Coordinate(float value)
    {
        constexpr float Limit = 1 << 30;
        // Written as a negated comparison so that NaN also ends up as 0. The limit keeps the cast
        // within an int and leaves room for the additions made when hashing.
        if (!(std::fabs(value) < Limit))
            value = 0;
        m_cell = static_cast<int>(value);
        // The cast rounds towards zero, so negative values need one less: -1.25 becomes -1, then
        // -2, with a fraction of 0.75.
        m_cell -= m_cell > value;
        const float t = m_fraction = value - m_cell;
        // Goes from 0 to 1 with no slope at either end, so neighbouring cells join smoothly. A
        // fraction of 0.75 gives about 0.896.
        m_faded = t * t * t * (t * (t * 6 - 15) + 10);
    }

    int m_cell;
    float m_fraction;
    float m_faded;
};

// The noise in the lattice cell of a point, as a polynomial in its faded coordinates:
// k0 + k1 u + k2 v + k3 w + k4 uv + k5 vw + k6 wu + k7 uvw.
struct Cell
{
    explicit Cell(const Vec3& point)
    {
        const Coordinate x(point.x), y(point.y), z(point.z);
        float corners[8];
        for (int i = 0; i < 8; ++i)
        {
            // The bits of i pick the corner: 5 is dx 1, dy 0, dz 1. The letters a to h below
            // follow this order, which the coefficients depend on.
            const int dx = i & 1, dy = i >> 1 & 1, dz = i >> 2;
            const int hash = Permute(Permute(Permute(x.m_cell + dx) + y.m_cell + dy) + z.m_cell + dz);
            corners[i] = Gradient(hash, x.m_fraction - dx, y.m_fraction - dy, z.m_fraction - dz);
        }
        const auto [a, b, c, d, e, f, g, h] = corners;
        k = { a,
              b - a,
              c - a,
              e - a,
              a - b - c + d,
              a - c - e + g,
              a - b - e + f,
              -a + b + c - d + e - f - g + h };
        faded = { x.m_faded, y.m_faded, z.m_faded };
    }

    std::array<float, 8> k;
    Vec3 faded;
};
}

float ImprovedNoise(const Vec3& point)
{
    const auto [k, faded] = Cell(point);
    const auto [u, v, w] = faded;
    return k[0] + k[1] * u + k[2] * v + k[3] * w + k[4] * u * v + k[5] * v * w + k[6] * w * u +
           k[7] * u * v * w;
}

Vec3 ImprovedNoiseVector(const Vec3& point)
{
    const auto [k, faded] = Cell(point);
    const auto [u, v, w] = faded;
    // Zero at 0 and at 1, so each component vanishes on the cell faces that cross its own axis.
    const auto slope = [](float t) { return 30 * t * t * (t - 1) * (t - 1); };
    return { slope(u) * (k[1] + k[4] * v + k[6] * w + k[7] * v * w),
             slope(v) * (k[2] + k[5] * w + k[4] * u + k[7] * u * w),
             slope(w) * (k[3] + k[6] * u + k[5] * v + k[7] * u * w) };
}

// The absolute value keeps every octave's share from changing sign. With an amplitude of 1 and a
// gain of 0.5, three octaves weigh 1, 0.5 and 0.25, each sampled at the point scaled once more by
// the lacunarity.
float NoiseTurbulence(std::uint32_t octaves, float amplitude, Vec3 point, float lacunarity, float gain)
{
    float sum = 0;
    for (std::uint32_t octave = 0; octave < octaves; ++octave)
    {
        sum += std::fabs(ImprovedNoise(point)) * amplitude;
        amplitude *= gain;
        point *= lacunarity;
    }
    return sum;
}
