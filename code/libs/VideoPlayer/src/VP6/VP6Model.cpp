/*
 * Keeps the probabilities a frame is decoded with: Reset loads the defaults, and the Parse methods
 * apply the changes that the stream carries. They read in the order of the stream, so a read that
 * is moved or left out spoils what comes after it. The forms that decoding looks up, which are the
 * type trees, the DC nodes by context and the coefficient order, are derived again once their
 * source has been read. Changes stay in the model as the base for the next frame's.
 */
#include "VideoPlayer/src/VP6/VP6Model.h"

#include "VideoPlayer/VP6Tables.h"
#include "VideoPlayer/src/VP6/VP6BitReaders.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr int BandCount = 16;

// The new value is seven bits doubled, with 0 raised to 1, so it lies from 1 to 254: 100 gives
// 200. Without the flag the old value stays.
bool Update(VP6BoolDecoder& bits, std::uint8_t flagProbability, std::uint8_t* probability)
{
    if (!bits.Read(flagProbability))
        return false;
    *probability = static_cast<std::uint8_t>(std::max(2 * bits.ReadNumber(7), 1u));
    return true;
}

template<int Nodes>
void UpdateAll(VP6BoolDecoder& bits, const std::uint8_t (&flags)[Nodes], std::uint8_t (&model)[Nodes])
{
    for (int node = 0; node < Nodes; ++node)
        Update(bits, flags[node], &model[node]);
}

// In a key frame, a node that is given no value takes the last one that the same node of any tree was given.
class TokenModelReader
{
public:
    TokenModelReader(VP6BoolDecoder& bits, bool isKeyFrame) : m_bits(bits), m_isKeyFrame(isKeyFrame)
    {
        // Stands in for a node until some tree of the frame is given a value for it.
        std::ranges::fill(m_last, 128);
    }

    void Read(const std::uint8_t* flags, std::uint8_t* model)
    {
        // Update has to come first in the condition, or a key frame would skip its flags. As a key
        // frame writes each node here, nothing of the older trees survives it.
        for (int node = 0; node < VP6Model::TokenNodes; ++node)
            if (Update(m_bits, flags[node], &m_last[node]) || m_isKeyFrame)
                model[node] = m_last[node];
    }

private:
    VP6BoolDecoder& m_bits;
    bool m_isKeyFrame;
    std::uint8_t m_last[VP6Model::TokenNodes];
};

int ReadStatisticStep(VP6BoolDecoder& bits)
{
    if (!bits.Read(171))
        return bits.Read(83) ? 4 : 8;
    if (bits.Read(199))
        return 4 * static_cast<int>(bits.ReadNumber(7));
    if (bits.Read(140))
        return 12;
    if (bits.Read(125))
        return 16;
    return bits.Read(104) ? 20 : 24;
}

void UpdateStatistic(VP6BoolDecoder& bits, std::uint8_t* statistic)
{
    if (!bits.Read(205))
        return;
    // Read in a statement of its own, because the sign comes before the step in the stream. The
    // sum is limited, not wrapped: 250 and a step of 12 give 255.
    const int sign = bits.Read() ? -1 : 1;
    *statistic = static_cast<std::uint8_t>(std::clamp(*statistic + sign * ReadStatisticStep(bits), 0, 255));
}

// Of the first of two branches with these weights.
std::uint8_t GetProbability(int first, int second)
{
    // Stays from 1 to 255 even when a weight is 0. Weights of 100 and 300 give 1 + 25500 / 401 =
    // 64.
    return static_cast<std::uint8_t>(1 + 255 * first / (1 + first + second));
}
}

// Leaves m_dc and m_ac alone, since the ParseCoeffModels of a key frame fills them whole. m_type
// is stale until ParseMbTypeModels derives it from these statistics.
void VP6Model::Reset(bool isInterlaced)
{
    constexpr std::uint8_t IsLong[] = { 0xA2, 0xA4 };
    for (int axis = 0; axis < 2; ++axis)
    {
        m_vector[axis].m_isLong = IsLong[axis];
        m_vector[axis].m_isNegative = 128;
        std::ranges::copy(VP6::DefaultShortVectorModel[axis], m_vector[axis].m_short);
        std::ranges::copy(VP6::DefaultLongVectorModel[axis], m_vector[axis].m_long);
    }
    memcpy(m_typeStatistics, VP6::DefaultTypeStatistics, sizeof m_typeStatistics);
    memcpy(m_run, VP6::DefaultRunModel, sizeof m_run);
    std::ranges::copy(isInterlaced ? VP6::InterlacedBands : VP6::ProgressiveBands, m_band);
    OrderCoefficients();
}

void VP6Model::ParseMbTypeModels(VP6BoolDecoder& bits)
{
    for (int context = 0; context < 3; ++context)
    {
        // A preset replaces the statistics first; the single steps then apply to whatever is
        // there.
        auto& statistics = m_typeStatistics[context];
        if (bits.Read(174))
            memcpy(statistics, VP6::PresetTypeStatistics[bits.ReadNumber(4)][context], sizeof statistics);
        if (bits.Read(254))
            for (auto& ofType : statistics)
                for (std::uint8_t& statistic : ofType)
                    UpdateStatistic(bits, &statistic);
        // Needed even if nothing was read, for Reset changes the statistics without touching the
        // trees.
        DeriveTypeModels(context);
    }
}

void VP6Model::ParseVectorModels(VP6BoolDecoder& bits)
{
    // The stream holds the flags of both axes, then both short models, then both long ones, so
    // these loops can't be merged.
    for (int axis = 0; axis < 2; ++axis)
    {
        Update(bits, VP6::VectorFlagUpdate[axis][0], &m_vector[axis].m_isLong);
        Update(bits, VP6::VectorFlagUpdate[axis][1], &m_vector[axis].m_isNegative);
    }
    for (int axis = 0; axis < 2; ++axis)
        UpdateAll(bits, VP6::ShortVectorUpdate[axis], m_vector[axis].m_short);
    for (int axis = 0; axis < 2; ++axis)
        UpdateAll(bits, VP6::LongVectorUpdate[axis], m_vector[axis].m_long);
}

void VP6Model::ParseCoeffModels(VP6BoolDecoder& bits, bool isKeyFrame)
{
    // One reader serves the DC and the AC trees, so that a value given to a DC node can pass on to
    // the AC trees of a key frame.
    TokenModelReader tokens(bits, isKeyFrame);
    for (int kind = 0; kind < 2; ++kind)
        tokens.Read(VP6::DcUpdate[kind], m_dc[kind]);
    DeriveDcContexts();

    if (bits.Read())
    {
        // Four bits keep a band below BandCount, which OrderCoefficients relies on to place each
        // position. Position 0, the DC, has no band to read.
        for (int position = 1; position < 64; ++position)
            if (bits.Read(VP6::BandUpdate[position]))
                m_band[position] = static_cast<std::uint8_t>(bits.ReadNumber(4));
        OrderCoefficients();
    }

    for (int group = 0; group < 2; ++group)
        UpdateAll(bits, VP6::RunUpdate[group], m_run[group]);

    // The stream goes through the magnitudes before the planes, the other way round from the
    // indices of m_ac.
    for (int before = 0; before < 3; ++before)
        for (int kind = 0; kind < 2; ++kind)
            for (int group = 0; group < 6; ++group)
                tokens.Read(VP6::AcUpdate[before][kind][group], m_ac[kind][before][group]);
}

// Sorts the scan positions by band and, within a band, by position; the DC stays first.
// m_usedPositions is a running maximum: if index 1 holds position 5 and index 2 position 2, both
// have 6.
void VP6Model::OrderCoefficients()
{
    m_scanPosition[0] = 0;
    m_usedPositions[0] = 1;
    int index = 1;
    for (int band = 0; band < BandCount; ++band)
        for (std::uint8_t position = 1; position < 64; ++position)
            if (m_band[position] == band)
            {
                m_scanPosition[index] = position;
                m_usedPositions[index] = std::max<std::uint8_t>(m_usedPositions[index - 1], position + 1);
                ++index;
            }
}

void VP6Model::DeriveDcContexts()
{
    for (int kind = 0; kind < 2; ++kind)
        for (int context = 0; context < 3; ++context)
            for (int node = 0; node < 5; ++node)
            {
                const auto [factor, offset] = VP6::DcContextWeights[context][node];
                // A linear function of the DC node, rounded to the nearest: 200 with a factor of
                // 128 and an offset of 10 gives 100 + 10 = 110.
                const int probability = ((m_dc[kind][node] * factor + 128) >> 8) + offset;
                m_dcInContext[kind][context][node] =
                    static_cast<std::uint8_t>(std::clamp(probability, 1, 255));
            }
}

void VP6Model::DeriveTypeModels(int context)
{
    const auto& statistics = m_typeStatistics[context];
    for (int before = 0; before < TypeCount; ++before)
    {
        std::uint8_t* const node = m_type[context][before];
        const auto [repeats, changes] = statistics[before];
        // The chance that the type changes, as a set bit means a repeat. 3 repeats and 1 change
        // give 255 - 765 / 5 = 102.
        node[0] = static_cast<std::uint8_t>(255 - 255 * repeats / (1 + repeats + changes));

        // The other nodes are a tree over the types, which is walked only when the type changes.
        int w[TypeCount];
        // A repeat was ruled out by node 0, so the type before weighs nothing. The factor of 100
        // makes the 1 in GetProbability's divisor matter little: counts of 1 and 3 give 64, where
        // unscaled they would give 52.
        for (int type = 0; type < TypeCount; ++type)
            w[type] = type == before ? 0 : 100 * statistics[type][1];
        const int golden = w[5] + w[6] + w[8] + w[9];
        // The indices are the values of VP6MotionReader::Type, and the nodes split them just as
        // ReadType walks them. A change to one needs the same change in the other.
        node[1] = GetProbability(w[0] + w[2] + w[3] + w[4], w[1] + w[7] + golden);
        node[2] = GetProbability(w[0] + w[2], w[3] + w[4]);
        node[3] = GetProbability(w[1] + w[7], golden);
        node[4] = GetProbability(w[0], w[2]);
        node[5] = GetProbability(w[3], w[4]);
        node[6] = GetProbability(w[1], w[7]);
        node[7] = GetProbability(w[5] + w[6], w[8] + w[9]);
        node[8] = GetProbability(w[5], w[6]);
        node[9] = GetProbability(w[8], w[9]);
    }
}
