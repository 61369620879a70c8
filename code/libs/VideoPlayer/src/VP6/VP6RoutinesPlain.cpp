/*
 * Handles blocks of 8 x 8 one number at a time, in plain C++. A transform multiplies the
 * coefficients by their factors and turns them into a residual, which a Reconstruct routine or
 * AddResidual then adds to a prediction and limits to pixels. Predict makes the prediction that
 * AddResidual takes, for vectors that point between pixels. Callers reach all this through the
 * table at the end.
 */
#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/VP6Tables.h"
#include "VideoPlayer/src/VP6/VP6Transform.h"

#include <algorithm>

namespace
{
using Pixel = VP6Routines::Pixel;

// Cuts each result back to 16 bits, as the transform's arithmetic demands. The product in Times
// still fits an int: 32768 x 64277 is below 2^31.
struct Word
{
    std::int16_t m_value;

    constexpr Word(int value = 0) : m_value(static_cast<std::int16_t>(value)) {}
    Word operator+(Word other) const { return m_value + other.m_value; }
    Word operator-(Word other) const { return m_value - other.m_value; }
    Word Times(int cosine) const { return m_value * cosine >> 16; }
};

// A block with only a DC is flat: a coefficient of 10 with a factor of 20 gives (200 + 15) >> 5 =
// 6 everywhere.
void TransformDc(const VP6Block& coefficients, const VP6Block& factors, VP6Block* residual)
{
    std::ranges::fill(residual->m_values, VP6::TransformDc(coefficients.m_values[0], factors.m_values[0]));
}

// Rows first, then columns. With IsLowCorner only the top left 4 x 4 coefficients count, and
// others would be dropped without notice; the result is the same as that of the full transform if
// they are 0.
template<bool IsLowCorner>
void Transform(const VP6Block& coefficients, const VP6Block& factors, VP6Block* residual)
{
    std::array<Word, 8> rows[8];
    std::array<Word, 8> inputs;
    for (int y = 0; y < (IsLowCorner ? 4 : 8); ++y)
    {
        for (int x = 0; x < 8; ++x)
            inputs[x] = coefficients.m_values[8 * y + x] * factors.m_values[8 * y + x];
        rows[y] = VP6::TransformPass<IsLowCorner>(inputs);
    }
    // All eight columns are needed even for a low corner, since the first pass spreads each row
    // over its full width.
    for (int x = 0; x < 8; ++x)
    {
        for (int y = 0; y < 8; ++y)
            inputs[y] = rows[y][x];
        const std::array<Word, 8> column = VP6::TransformPass<IsLowCorner>(inputs);
        // Divides by 16, rounding to the nearest: 23 gives 1 and 24 gives 2.
        for (int y = 0; y < 8; ++y)
            residual->m_values[8 * y + x] = (column[y] + 8).m_value >> 4;
    }
}

template<class Prediction>
void Reconstruct(const VP6Block& residual, Pixel* destination, std::ptrdiff_t stride, Prediction predict)
{
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x)
            destination[y * stride + x] =
                static_cast<Pixel>(std::clamp(predict(x, y) + residual.m_values[8 * y + x], 0, 255));
}

void ReconstructIntra(const VP6Block& residual, Pixel* destination, std::ptrdiff_t stride)
{
    // With nothing to predict from, the residual is taken around the middle grey.
    Reconstruct(residual, destination, stride, [](int, int) { return 128; });
}

void ReconstructInter(const VP6Block& residual, const Pixel* reference, Pixel* destination,
                      std::ptrdiff_t stride)
{
    Reconstruct(residual, destination, stride, [&](int x, int y) { return reference[y * stride + x]; });
}

void AddResidual(const VP6Block& prediction, const VP6Block& residual, Pixel* destination,
                 std::ptrdiff_t stride)
{
    Reconstruct(residual, destination, stride, [&](int x, int y) { return prediction.m_values[8 * y + x]; });
}

// 10 and 20 at 3 eighths give (50 + 60 + 4) >> 3 = 14. At 0 eighths the first comes back
// unchanged.
std::int16_t Blend(int first, int second, int eighths)
{
    return static_cast<std::int16_t>((first * (8 - eighths) + second * eighths + 4) >> 3);
}

void Predict(const Pixel* source, std::ptrdiff_t stride, int eighthsX, int eighthsY, VP6Block* prediction)
{
    // The ninth row is for the blend downwards. Nine pixels of each of nine rows are read even if
    // both fractions are 0, so they must be readable. Each pass rounds on its own, so the order
    // matters.
    std::int16_t rows[9][8];
    for (int y = 0; y < 9; ++y)
        for (int x = 0; x < 8; ++x)
            rows[y][x] = Blend(source[y * stride + x], source[y * stride + x + 1], eighthsX);
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 8; ++x)
            prediction->m_values[8 * y + x] = Blend(rows[y][x], rows[y + 1][x], eighthsY);
}
}

// Zigzag puts coefficients row by row, which is the layout that Transform here indexes.
constinit const VP6Routines VP6Dispatch::Plain = {
    .m_pInputPosition = VP6::Zigzag,
    .m_pfnTransformDc = TransformDc,
    .m_pfnTransformFirstTen = Transform<true>,
    .m_pfnTransformAll = Transform<false>,
    .m_pfnReconstructIntra = ReconstructIntra,
    .m_pfnReconstructInter = ReconstructInter,
    .m_pfnPredict = Predict,
    .m_pfnAddResidual = AddResidual,
};
