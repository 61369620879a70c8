/*
 * Decodes how each macroblock of an inter frame is predicted. The vectors of neighbours already
 * decoded give up to two candidates; how many were found, together with the last type, selects the
 * model for the next type, and the type says whether a candidate is used, corrected by a delta or
 * ignored. The result goes back into the grid for later macroblocks. Since the grid and m_lastType
 * carry over from call to call, macroblocks must be decoded in the order of the stream, with a new
 * reader for each frame.
 */
#include "VideoPlayer/src/VP6/VP6Motion.h"

#include "VideoPlayer/src/VP6/VP6BitReaders.h"
#include "VideoPlayer/src/VP6/VP6Model.h"

namespace
{
// In the order of the search.
constexpr struct
{
    // Each entry lies in a row above, or to the left in the same row, so it is already decoded.
    // None is more than 2 cells away, which VP6MotionCell::Border covers.
    int m_row;
    int m_column;
} Neighbours[] = { { -1, 0 },  { 0, -1 },  { -1, -1 }, { -1, 1 }, { -2, 0 },  { 0, -2 },
                   { -1, -2 }, { -2, -1 }, { -2, 1 },  { -1, 2 }, { -2, -2 }, { -2, 2 } };

// By macroblock type.
constexpr VP6Reference References[VP6Model::TypeCount] = {
    VP6_PREVIOUS, VP6_INTRA,  VP6_PREVIOUS, VP6_PREVIOUS, VP6_PREVIOUS,
    VP6_GOLDEN,   VP6_GOLDEN, VP6_PREVIOUS, VP6_GOLDEN,   VP6_GOLDEN,
};

// A magnitude from 0 to 7 from a tree of three levels. The bits 1, 0, 1, read with nodes 0, 4 and
// 5, give 5.
int ReadShortDelta(VP6BoolDecoder& bits, const std::uint8_t* model)
{
    if (bits.Read(model[0]))
        return bits.Read(model[4]) ? 6 + bits.Read(model[6]) : 4 + bits.Read(model[5]);
    return bits.Read(model[1]) ? 2 + bits.Read(model[3]) : bits.Read(model[2]);
}

// A magnitude from 8 to 255. Bit 3 comes last because it is only in the stream if a higher bit is
// set; otherwise it must be 1. Low bits of 5 with no higher bit give 13.
int ReadLongDelta(VP6BoolDecoder& bits, const std::uint8_t* model)
{
    int delta = 0;
    for (const int bit : { 0, 1, 2, 7, 6, 5, 4 })
        delta |= bits.Read(model[bit]) << bit;
    // Below 8 it would have been a short one.
    return delta < 16 || bits.Read(model[3]) ? delta | 8 : delta;
}

// Halves go away from zero.
std::int16_t GetRoundedQuarter(int sum)
{
    // The shift rounds down, so a negative sum gets a smaller addend: 6 gives 8 >> 2 = 2, and -6
    // gives -5 >> 2 = -2.
    return static_cast<std::int16_t>((sum + (sum >= 0 ? 2 : 1)) >> 2);
}
}

// Keeps references to the decoder and the model, which must outlive it. The width counts the
// border's cells too, as it is the step from one row of the grid to the next: with 46, the
// neighbour above and to the right is at -45.
VP6MotionReader::VP6MotionReader(VP6BoolDecoder& bits, const VP6Model& model, int gridWidth)
    : m_bits(bits), m_model(model)
{
    static_assert(std::size(Neighbours) == NeighbourCount);
    for (int i = 0; i < NeighbourCount; ++i)
        m_neighbours[i] = Neighbours[i].m_row * gridWidth + Neighbours[i].m_column;
}

VP6Motion VP6MotionReader::DecodeMacroblockMode(VP6MotionCell* cell)
{
    // The context of the type comes from the vectors into the previous frame, whatever the type
    // turns out to be. Only a golden type needs a second search, whose context is not used.
    Candidates candidates = GetVectorPredictors(cell, VP6_PREVIOUS);
    const Type type = m_lastType = ReadType(candidates.m_context);
    const VP6Reference reference = References[type];
    if (reference == VP6_GOLDEN)
        candidates = GetVectorPredictors(cell, VP6_GOLDEN);

    VP6Motion motion;
    if (type == INTER_4V)
        motion = ReadFourVectors(candidates);
    else
    {
        const VP6Vector vector = ReadVector(type, candidates);
        motion = { reference, { vector, vector, vector, vector }, vector };
    }
    *cell = { motion.m_luma[3], reference };
    return motion;
}

VP6MotionReader::Candidates VP6MotionReader::GetVectorPredictors(const VP6MotionCell* cell,
                                                                 VP6Reference reference) const
{
    constexpr VP6Vector None;
    Candidates found;
    for (int i = 0; i < NeighbourCount; ++i)
    {
        // Cells of the border are intra, so they never match the reference and need no check of
        // their own.
        const VP6MotionCell& neighbour = cell[m_neighbours[i]];
        if (neighbour.m_vector == None || neighbour.m_reference != reference)
            continue;
        // As zero vectors are skipped above, zero can mark a candidate not yet found. Neighbours
        // of (0, 0), (4, 0), (4, 0) and (8, -4) give (4, 0) as the nearest, adjacent since it came
        // second, (8, -4) as the next, and context 0.
        if (found.m_nearest == None)
            found = { .m_nearest = neighbour.m_vector, .m_isAdjacent = i < 2, .m_context = 2 };
        else if (neighbour.m_vector != found.m_nearest)
        {
            found.m_near = neighbour.m_vector;
            found.m_context = 0;
            break;
        }
    }
    return found;
}

VP6MotionReader::Type VP6MotionReader::ReadType(int context)
{
    // m_lastType is still that of the macroblock before; the caller replaces it with the result.
    const std::uint8_t* const model = m_model.m_type[context][m_lastType];
    if (m_bits.Read(model[0]))
        return m_lastType;
    if (!m_bits.Read(model[1]))
    {
        if (m_bits.Read(model[2]))
            return m_bits.Read(model[5]) ? INTER_V2_PF : INTER_V1_PF;
        return m_bits.Read(model[4]) ? INTER_DELTA_PF : INTER_NOVEC_PF;
    }
    if (!m_bits.Read(model[3]))
        return m_bits.Read(model[6]) ? INTER_4V : INTRA;
    if (m_bits.Read(model[7]))
        return m_bits.Read(model[9]) ? INTER_V2_GF : INTER_V1_GF;
    return m_bits.Read(model[8]) ? INTER_DELTA_GF : INTER_NOVEC_GF;
}

VP6Vector VP6MotionReader::ReadVector(Type type, const Candidates& candidates)
{
    switch (type)
    {
    case INTER_V1_PF:
    case INTER_V1_GF:
        return candidates.m_nearest;
    case INTER_V2_PF:
    case INTER_V2_GF:
        return candidates.m_near;
    case INTER_DELTA_PF:
    case INTER_DELTA_GF:
    {
        // A nearest vector from further away is no base for the delta, which then counts from
        // zero. The delta for x precedes that for y in the stream.
        VP6Vector vector = candidates.m_isAdjacent ? candidates.m_nearest : VP6Vector();
        vector.x = static_cast<std::int16_t>(vector.x + DecodeVectorDelta(0));
        vector.y = static_cast<std::int16_t>(vector.y + DecodeVectorDelta(1));
        return vector;
    }
    default:
        return {};
    }
}

int VP6MotionReader::DecodeVectorDelta(int axis)
{
    const VP6Model::VectorComponent& model = m_model.m_vector[axis];
    const int delta = m_bits.Read(model.m_isLong) ? ReadLongDelta(m_bits, model.m_long)
                                                  : ReadShortDelta(m_bits, model.m_short);
    // A delta of 0 has no sign in the stream, so none may be read.
    return delta != 0 && m_bits.Read(model.m_isNegative) ? -delta : delta;
}

VP6Motion VP6MotionReader::ReadFourVectors(const Candidates& candidates)
{
    constexpr Type BlockTypes[] = { INTER_NOVEC_PF, INTER_DELTA_PF, INTER_V1_PF, INTER_V2_PF };
    Type types[4];
    // All four types precede the first delta in the stream, hence two loops. The blocks share the
    // macroblock's candidates and don't see each other's vectors.
    for (Type& type : types)
        type = BlockTypes[m_bits.ReadNumber(2)];

    VP6Motion motion = { VP6_PREVIOUS };
    int sumX = 0, sumY = 0;
    for (int block = 0; block < 4; ++block)
    {
        motion.m_luma[block] = ReadVector(types[block], candidates);
        sumX += motion.m_luma[block].x;
        sumY += motion.m_luma[block].y;
    }
    motion.m_chroma = { GetRoundedQuarter(sumX), GetRoundedQuarter(sumY) };
    return motion;
}
