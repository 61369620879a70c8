/*
 * Does the same block work as the plain routines, eight numbers at a time with SSE2. Coefficients
 * and factors are expected in transposed order, so that one transposition between the two
 * transform passes is enough. Residuals and predictions are in normal rows, which the
 * reconstruction adds to pixels row by row. The table at the end ties the transposed positions to
 * the transforms that need them.
 */
#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/VP6Tables.h"
#include "VideoPlayer/src/VP6/VP6Transform.h"

#include <emmintrin.h>

namespace
{
using Pixel = VP6Routines::Pixel;

// Eight numbers of 16 bits.
struct Lanes
{
    // Zero by default, because TransformPass uses Value() as 0 for a negation.
    __m128i m_bits = _mm_setzero_si128();

    static Lanes All(int value) { return { _mm_set1_epi16(static_cast<short>(value)) }; }
    static Lanes FromPixels(const Pixel* pixels)
    {
        // Reads exactly eight bytes, at any alignment, and widens them with zeros.
        const __m128i bytes = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels));
        return { _mm_unpacklo_epi8(bytes, _mm_setzero_si128()) };
    }
    static Lanes FromRow(const VP6Block& block, int row)
    {
        // An aligned load, so the block's values must start at a multiple of 16 bytes. ToRow needs
        // the same.
        return { reinterpret_cast<const __m128i*>(block.m_values)[row] };
    }

    // Limited to 0 to 255.
    void ToPixels(Pixel* pixels) const
    {
        _mm_storel_epi64(reinterpret_cast<__m128i*>(pixels), _mm_packus_epi16(m_bits, m_bits));
    }
    void ToRow(VP6Block* block, int row) const { reinterpret_cast<__m128i*>(block->m_values)[row] = m_bits; }

    Lanes operator+(Lanes other) const { return { _mm_add_epi16(m_bits, other.m_bits) }; }
    Lanes operator-(Lanes other) const { return { _mm_sub_epi16(m_bits, other.m_bits) }; }
    // Keeps the low 16 bits of each product, as Word does when the plain routines apply the
    // factors.
    Lanes operator*(Lanes other) const { return { _mm_mullo_epi16(m_bits, other.m_bits) }; }
    Lanes operator>>(int bits) const { return { _mm_srai_epi16(m_bits, bits) }; }

    // The multiplication is signed, so it takes a large cosine for one that is smaller by 1.
    Lanes Times(int cosine) const
    {
        // 64277 is taken as -1259. For 1000 the high half is -20, and adding 1000 gives 980, the
        // same as 1000 x 64277 >> 16.
        const Lanes product = { _mm_mulhi_epi16(m_bits, All(cosine).m_bits) };
        return cosine < 0x8000 ? product : product + *this;
    }
};

using Square = std::array<Lanes, 8>;

// Coefficients arrive column by column: so the pass along the rows needs no transposing before it.
constexpr auto TransposedZigzag = []
{
    std::array<std::uint8_t, 64> positions;
    for (int i = 0; i < 64; ++i)
        positions[i] = static_cast<std::uint8_t>(VP6::Zigzag[i] % 8 * 8 + VP6::Zigzag[i] / 8);
    return positions;
}();

// Three of these transpose the square.
[[gnu::always_inline]] inline Square Interleave(const Square& square)
{
    const auto low = [](Lanes a, Lanes b) { return Lanes{ _mm_unpacklo_epi16(a.m_bits, b.m_bits) }; };
    const auto high = [](Lanes a, Lanes b) { return Lanes{ _mm_unpackhi_epi16(a.m_bits, b.m_bits) }; };
    const auto& [a, b, c, d, e, f, g, h] = square;
    return { low(a, e), high(a, e), low(b, f), high(b, f), low(c, g), high(c, g), low(d, h), high(d, h) };
}

void TransformDc(const VP6Block& coefficients, const VP6Block& factors, VP6Block* residual)
{
    const Lanes flat = Lanes::All(VP6::TransformDc(coefficients.m_values[0], factors.m_values[0]));
#pragma GCC unroll 8
    for (int y = 0; y < 8; ++y)
        flat.ToRow(residual, y);
}

template<bool IsLowCorner>
void Transform(const VP6Block& coefficients, const VP6Block& factors, VP6Block* residual)
{
    // Each element holds a column at first, so the pass across the elements handles eight rows at
    // once. After the transposition each holds a row, and the same pass runs down eight columns,
    // leaving the result in normal rows.
    Square square;
#pragma GCC unroll 8
    for (int x = 0; x < 8; ++x)
        square[x] = Lanes::FromRow(coefficients, x) * Lanes::FromRow(factors, x);
    square = VP6::TransformPass<IsLowCorner>(square);
    square = VP6::TransformPass<IsLowCorner>(Interleave(Interleave(Interleave(square))));
#pragma GCC unroll 8
    for (int y = 0; y < 8; ++y)
        ((square[y] + Lanes::All(8)) >> 4).ToRow(residual, y);
}

// The sums here can't wrap: the transforms shift their 16-bit results right by at least 4, so a
// residual lies from -2048 to 2047. The same holds for the two routines below.
void ReconstructIntra(const VP6Block& residual, Pixel* destination, std::ptrdiff_t stride)
{
#pragma GCC unroll 8
    for (int y = 0; y < 8; ++y, destination += stride)
        (Lanes::All(128) + Lanes::FromRow(residual, y)).ToPixels(destination);
}

void ReconstructInter(const VP6Block& residual, const Pixel* reference, Pixel* destination,
                      std::ptrdiff_t stride)
{
#pragma GCC unroll 8
    for (int y = 0; y < 8; ++y, reference += stride, destination += stride)
        (Lanes::FromPixels(reference) + Lanes::FromRow(residual, y)).ToPixels(destination);
}

void AddResidual(const VP6Block& prediction, const VP6Block& residual, Pixel* destination,
                 std::ptrdiff_t stride)
{
#pragma GCC unroll 8
    for (int y = 0; y < 8; ++y, destination += stride)
        (Lanes::FromRow(prediction, y) + Lanes::FromRow(residual, y)).ToPixels(destination);
}

// Equal to the plain Blend, with one multiplication fewer: 10 and 20 at 3 eighths give 10 + (34 >>
// 3) = 14. The shift keeps the sign, so falling values round alike: 20 and 10 give 20 + (-26 >> 3)
// = 16.
Lanes Blend(Lanes first, Lanes second, Lanes eighths)
{
    return first + (((second - first) * eighths + Lanes::All(4)) >> 3);
}

// The flags leave out a blend whose fraction is 0. Without Across, the pixel to the right of the
// block isn't read.
template<bool Across, bool Down>
void PredictAlong(const Pixel* source, std::ptrdiff_t stride, Lanes eighthsX, Lanes eighthsY,
                  VP6Block* prediction)
{
    const auto readRow = [eighthsX](const Pixel* row)
    {
        const Lanes left = Lanes::FromPixels(row);
        return Across ? Blend(left, Lanes::FromPixels(row + 1), eighthsX) : left;
    };
    Lanes upper = readRow(source);
#pragma GCC unroll 8
    for (int y = 0; y < 8; ++y)
    {
        const Lanes lower = readRow(source += stride);
        (Down ? Blend(upper, lower, eighthsY) : upper).ToRow(prediction, y);
        // The lower row is the next one's upper, so each row is loaded and blended across only
        // once.
        upper = lower;
    }
}

void Predict(const Pixel* source, std::ptrdiff_t stride, int eighthsX, int eighthsY, VP6Block* prediction)
{
    const Lanes x = Lanes::All(eighthsX), y = Lanes::All(eighthsY);
    // Fractions that are both 0 come here too; a blend of 0 eighths returns the source unchanged.
    if (eighthsY == 0)
        PredictAlong<true, false>(source, stride, x, y, prediction);
    else if (eighthsX == 0)
        PredictAlong<false, true>(source, stride, x, y, prediction);
    else
        PredictAlong<true, true>(source, stride, x, y, prediction);
}
}

// The positions and the transforms belong together: coefficients placed by the plain table's
// positions would come out with rows and columns swapped. The factors must be laid out the same
// way, as they are multiplied place by place.
constinit const VP6Routines VP6Dispatch::Sse2 = {
    .m_pInputPosition = TransposedZigzag.data(),
    .m_pfnTransformDc = TransformDc,
    .m_pfnTransformFirstTen = Transform<true>,
    .m_pfnTransformAll = Transform<false>,
    .m_pfnReconstructIntra = ReconstructIntra,
    .m_pfnReconstructInter = ReconstructInter,
    .m_pfnPredict = Predict,
    .m_pfnAddResidual = AddResidual,
};
