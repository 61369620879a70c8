#pragma once

#include <cstdint>

class VP6BoolDecoder;

// The probabilities that a frame is read with. A key frame resets them; every frame may change them for
// itself and those that follow.
struct VP6Model
{
    static constexpr int TokenNodes = 11;
    static constexpr int TypeCount = 10;

    struct VectorComponent
    {
        std::uint8_t m_isLong;
        std::uint8_t m_isNegative;
        std::uint8_t m_short[7];
        std::uint8_t m_long[8];
    };

    void Reset(bool isInterlaced);
    // In this order; a key frame has only the last.
    void ParseMbTypeModels(VP6BoolDecoder& bits);
    void ParseVectorModels(VP6BoolDecoder& bits);
    void ParseCoeffModels(VP6BoolDecoder& bits, bool isKeyFrame);

    std::uint8_t m_dc[2][TokenNodes];       // [luma, chroma]
    std::uint8_t m_dcInContext[2][3][5];    // [luma, chroma][neighbours with a DC]: the first nodes of m_dc
    std::uint8_t m_ac[2][3][6][TokenNodes]; // [luma, chroma][magnitude before: 0, 1, more][group]
    std::uint8_t m_run[2][14];              // [from index 1 to 5, later]

    std::uint8_t m_band[64];          // by scan position
    std::uint8_t m_scanPosition[64];  // by index
    std::uint8_t m_usedPositions[64]; // by index: how far along the scan it and those before it reach

    std::uint8_t m_typeStatistics[3][TypeCount][2];
    std::uint8_t m_type[3][TypeCount][10]; // [context][type before][node]

    VectorComponent m_vector[2]; // x, y

private:
    void OrderCoefficients();
    void DeriveDcContexts();
    void DeriveTypeModels(int context);
};
