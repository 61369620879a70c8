#pragma once

#include <cstddef>
#include <cstdint>

// 8 x 8 coefficients, factors, differences or pixels.
struct alignas(16) VP6Block
{
    std::int16_t m_values[64];
};

// The pixel work of the decoder, on blocks of 8 x 8. Every set of routines gives the same pixels, also where
// damaged data overflows their 16 bits.
struct VP6Routines
{
    using Pixel = std::uint8_t;
    // Multiplies coefficients and factors, and takes the inverse DCT. The result is in raster order.
    using Transform = void (*)(const VP6Block& coefficients, const VP6Block& factors, VP6Block* residual);

    // Where the transforms want the coefficient of each scan position. The DC stays first.
    const std::uint8_t* m_pInputPosition;

    Transform m_pfnTransformDc;
    Transform m_pfnTransformFirstTen; // scan positions
    Transform m_pfnTransformAll;

    void (*m_pfnReconstructIntra)(const VP6Block& residual, Pixel* destination, std::ptrdiff_t stride);
    void (*m_pfnReconstructInter)(const VP6Block& residual, const Pixel* reference, Pixel* destination,
                                  std::ptrdiff_t stride);

    // Bilinear, so many eighths of a pixel to the right of the source and below it; one of them is not 0.
    // Reads up to 9 x 9 pixels.
    void (*m_pfnPredict)(const Pixel* source, std::ptrdiff_t stride, int eighthsX, int eighthsY,
                         VP6Block* prediction);
    void (*m_pfnAddResidual)(const VP6Block& prediction, const VP6Block& residual, Pixel* destination,
                             std::ptrdiff_t stride);

    // The cheapest transform for a block that has only zeros after so many scan positions.
    Transform GetTransform(unsigned usedPositions) const
    {
        if (usedPositions <= 1)
            return m_pfnTransformDc;
        return usedPositions <= 10 ? m_pfnTransformFirstTen : m_pfnTransformAll;
    }
};

// Which routines the decoder uses. Main thread, between frames.
class VP6Dispatch
{
public:
    static const VP6Routines Plain; // the reference
    static const VP6Routines Sse2;

    // Chooses the best set for this processor.
    static void Init();
    static bool HasSse2();

    static void Use(const VP6Routines& routines);
    static const VP6Routines& Get();
};
