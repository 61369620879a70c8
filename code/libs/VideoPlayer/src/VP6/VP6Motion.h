#pragma once

#include <cstddef>
#include <cstdint>

class VP6BoolDecoder;
struct VP6Model;

// What a macroblock is predicted from.
enum VP6Reference : std::uint8_t
{
    VP6_INTRA, // nothing
    VP6_PREVIOUS,
    VP6_GOLDEN,
    VP6_REFERENCE_COUNT,
};

// In quarters of a luma pixel, which are eighths of a chroma pixel.
struct VP6Vector
{
    std::int16_t x = 0;
    std::int16_t y = 0;

    bool operator==(const VP6Vector&) const = default;
};

struct VP6Motion
{
    VP6Reference m_reference = VP6_INTRA;
    VP6Vector m_luma[4];
    VP6Vector m_chroma;
};

// What later macroblocks of the frame know of one. They lie in a grid with a border of intra cells, which
// spares the search for candidates its checks.
struct VP6MotionCell
{
    static constexpr int Border = 3;

    VP6Vector m_vector;
    VP6Reference m_reference = VP6_INTRA;
};

// Reads the types and vectors of one inter frame's macroblocks, row by row.
class VP6MotionReader
{
public:
    VP6MotionReader(VP6BoolDecoder& bits, const VP6Model& model, int gridWidth);

    // Fills the macroblock's cell too.
    VP6Motion DecodeMacroblockMode(VP6MotionCell* cell);

private:
    static constexpr int NeighbourCount = 12;

    enum Type : std::uint8_t
    {
        INTER_NOVEC_PF, // from the previous frame
        INTRA,
        INTER_DELTA_PF,
        INTER_V1_PF,    // with the nearest candidate
        INTER_V2_PF,    // with the next
        INTER_NOVEC_GF, // from the golden frame
        INTER_DELTA_GF,
        INTER_4V, // a vector for each luma block
        INTER_V1_GF,
        INTER_V2_GF,
    };

    // The neighbours' first two different vectors; 0 for one that was not found.
    struct Candidates
    {
        VP6Vector m_nearest;
        VP6Vector m_near;
        bool m_isAdjacent = false; // the nearest is that of the macroblock above or to the left
        int m_context = 1;         // of the type: 0 both were found, 1 none, 2 one
    };

    Candidates GetVectorPredictors(const VP6MotionCell* cell, VP6Reference reference) const;
    Type ReadType(int context);
    VP6Vector ReadVector(Type type, const Candidates& candidates);
    int DecodeVectorDelta(int axis);
    VP6Motion ReadFourVectors(const Candidates& candidates);

    VP6BoolDecoder& m_bits;
    const VP6Model& m_model;
    std::ptrdiff_t m_neighbours[NeighbourCount];
    Type m_lastType = INTER_NOVEC_PF;
};
