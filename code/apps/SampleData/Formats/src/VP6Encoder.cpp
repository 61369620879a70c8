/*
 * Encodes pictures as VP6 frames without motion, either as key frames or as differences to the
 * picture before. For each 8x8 block, PlaneEncoder quantizes the difference to the decoded
 * picture, writes the levels through a BoolWriter and then updates the decoded picture as a
 * decoder would. VP6Encoder keeps that picture between calls, so frames must be encoded in the
 * order of playback. Modes and blocks go through separate writers into two partitions of the
 * frame.
 */
#include "SampleData/Formats/VP6Encoder.h"

#include "Base/Math.h"
#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/VP6Tables.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <span>

namespace
{
using Bytes = std::vector<std::uint8_t>;

constexpr int Even = 128; // the probability of every token node after our key frames

// The output is the lower end of the range, as one long binary fraction.
class BoolWriter
{
public:
    // The probability is the share of false out of 256. At the start an even bit splits 255 at
    // 128: false leaves a range of 128 and shifts nothing, while true adds 128 to m_low and leaves
    // 127, which doubles to 254 with one shift. Returning the bit lets callers write a choice and
    // branch on it at once.
    bool Write(bool bit, unsigned probability = Even)
    {
        const unsigned split = 1 + ((m_range - 1) * probability >> 8);
        m_low += bit ? split : 0;
        m_range = bit ? m_range - split : split;
        // Keeps the range from 128 to 255 between calls, so that neither side of the next split is
        // empty.
        for (; m_range < 128; m_range *= 2)
        {
            m_low *= 2;
            if (++m_shifts == 8)
                PutByte();
        }
        return bit;
    }

    // Says "no" to each of these changes of a model.
    template<class Table>
    void Decline(const Table& probabilities)
    {
        // Goes through the table in memory order, so it must consist of nothing but one-byte
        // probabilities.
        for (const std::uint8_t probability :
             std::span(reinterpret_cast<const std::uint8_t*>(&probabilities), sizeof probabilities))
            Write(false, probability);
    }

    Bytes Finish()
    {
        for (int i = 0; i < 8 + 32; ++i) // what is still in m_low, and what decoders read ahead
            Write(false);
        return std::move(m_bytes);
    }

private:
    void PutByte()
    {
        // The carry runs back through bytes of 0xFF: 0x12 0xFF becomes 0x13 0x00. It cannot pass
        // the first byte, as m_low plus the range stays within the 255 of the start.
        if (m_low >> 16) // a carry into what is written
            for (auto byte = m_bytes.rbegin(); ++*byte == 0;)
                ++byte;
        m_bytes.push_back(static_cast<std::uint8_t>(m_low >> 8));
        m_low &= 0xFF;
        m_shifts = 0;
    }

    Bytes m_bytes;
    unsigned m_low = 0;
    unsigned m_range = 255;
    int m_shifts = 0;
};

Bytes WriteModes(bool isKeyFrame, int macroblockCount)
{
    BoolWriter out;
    if (isKeyFrame)
        out.Decline(std::array<std::uint8_t, 3>{ Even, Even, Even }); // two bits of scaling, Huffman codes
    else
    {
        out.Decline(std::array<std::uint8_t, 2>{ Even, Even });                   // golden, Huffman codes
        out.Decline(std::array<std::uint8_t, 6>{ 174, 254, 174, 254, 174, 254 }); // the types' statistics
        out.Decline(VP6::VectorFlagUpdate);
        out.Decline(VP6::ShortVectorUpdate);
        out.Decline(VP6::LongVectorUpdate);
    }
    out.Decline(VP6::DcUpdate);
    out.Write(false); // another order of the coefficients
    out.Decline(VP6::RunUpdate);
    out.Decline(VP6::AcUpdate);

    // The type before a frame's first is "as in the previous frame", and no neighbour ever has a vector.
    constexpr auto Statistics = VP6::DefaultTypeStatistics[1][0];
    constexpr unsigned TypeChanges = 255 - 255 * Statistics[0] / (1 + Statistics[0] + Statistics[1]);
    for (int i = 0; i < macroblockCount && !isKeyFrame; ++i)
        out.Write(true, TypeChanges);
    return out.Finish();
}

// ---- Tokens

using FirstNodes = std::array<unsigned, 5>;
constexpr FirstNodes AcNodes = { Even, Even, Even, Even, Even };

FirstNodes GetDcNodes(int neighboursWithDc)
{
    FirstNodes nodes;
    for (int node = 0; node < 5; ++node)
    {
        const auto [factor, offset] = VP6::DcContextWeights[neighboursWithDc][node];
        // A factor of 100 and an offset of 60 give (12800 + 128) >> 8 = 50, then 110.
        nodes[node] = std::clamp(((Even * factor + 128) >> 8) + offset, 1, 255);
    }
    return nodes;
}

void WriteWideMagnitude(BoolWriter& out, int magnitude)
{
    // Takes magnitudes above 4, which belong to tokens 5 to 10. The first bits choose the pair
    // 5/6, 7/8 or 9/10 and the last its even member: token 8 is true, false, true.
    int token = 10;
    while (VP6::TokenBase[token] > magnitude)
        --token;
    if (out.Write(token > 6))
        out.Write(token > 8);
    out.Write(token % 2 == 0);
    for (int bit = VP6::ExtraBitCount[token - 5]; bit-- > 0;)
        out.Write((magnitude - VP6::TokenBase[token]) >> bit & 1, VP6::ExtraBitModel[token - 5][bit]);
}

// The value must not be 0, which these bits cannot express. -3 is written as true, false, true,
// false, and then true for the sign.
void WriteValue(BoolWriter& out, int value, const FirstNodes& nodes)
{
    const int magnitude = std::abs(value);
    if (out.Write(magnitude > 1, nodes[2]))
    {
        if (out.Write(magnitude > 4, nodes[3]))
            WriteWideMagnitude(out, magnitude);
        else if (out.Write(magnitude > 2, nodes[4]))
            out.Write(magnitude == 4);
    }
    out.Write(value < 0);
}

// The inner Write runs first, as an argument of the outer one, and its bit chooses the model for
// the next. A run of 3 is false, true, false. Runs from 9 on are written as run - 9 in six bits,
// lowest first, which is enough for the longest run, 62.
void WriteRun(BoolWriter& out, int run, const std::uint8_t* model)
{
    if (!out.Write(run > 4, model[0]))
        out.Write(run % 2 == 0, model[2 + out.Write(run > 2, model[1])]);
    else if (!out.Write(run > 8, model[4]))
        out.Write(run % 2 == 0, model[6 + out.Write(run > 6, model[5])]);
    else
        for (int bit = 0; bit < 6; ++bit)
            out.Write((run - 9) >> bit & 1, model[8 + bit]);
}

// By scan position; nothing but zeros from m_count on.
struct Levels
{
    int m_values[64];
    // At least 1, since the DC level counts even when it is 0. Levels from this position on must
    // not be read, as Quantize sets only the first one for a flat block.
    int m_count = 1;
};

void WriteAcLevels(BoolWriter& out, const Levels& levels)
{
    for (int index = 1; index < levels.m_count; ++index)
    {
        if (!out.Write(levels.m_values[index] != 0))
        {
            const int start = index;
            while (levels.m_values[index] == 0)
                ++index;
            out.Write(true); // no end of the block
            WriteRun(out, index - start, VP6::DefaultRunModel[start >= 6]);
        }
        // After a run the value is known not to be 0, so it follows without another test.
        WriteValue(out, levels.m_values[index], AcNodes);
    }
    if (levels.m_count < 64)
        out.Decline(std::array<std::uint8_t, 2>{ Even, Even }); // no value, and no run
}

// ---- Blocks

using Row = float __attribute__((vector_size(32)));

struct Square
{
    Row m_rows[8];
};

// The orthonormal DCT of each column, which becomes a row.
Square TransformColumns(const Square& square)
{
    static const Square s_cosines = []
    {
        Square cosines;
        for (int at = 0; at < 8; ++at)
            for (int k = 0; k < 8; ++k)
                cosines.m_rows[at][k] = std::cos((2 * at + 1) * k * Pi / 16) * std::sqrt(k ? 0.25f : 0.125f);
        return cosines;
    }();
    // Sums whole rows of cosines to work on eight floats at once. A second call transforms the
    // other direction and turns rows and columns back.
    Square result = {};
#pragma GCC unroll 8
    for (int x = 0; x < 8; ++x)
#pragma GCC unroll 8
        for (int y = 0; y < 8; ++y)
            result.m_rows[x] += square.m_rows[y][x] * s_cosines.m_rows[y];
    return result;
}

// Writes the blocks of one plane, and leaves in `decoded` what the decoder makes of them.
class PlaneEncoder
{
public:
    // Keeps pointers into both pictures, which must outlive it. The neighbours start out empty, so
    // a new encoder is needed for each frame.
    PlaneEncoder(const YuvPicture& source, YuvPicture& decoded, int plane, int quantizer, bool isKeyFrame)
        : m_pSource(source.m_planes[plane].data()), m_pDecoded(decoded.m_planes[plane].data()),
          m_width(plane == 0 ? source.m_width : source.m_width / 2), m_dcStep(VP6::DcStep[quantizer]),
          m_acStep(VP6::AcStep[quantizer]), m_firstDcPrediction(isKeyFrame && plane != 0 ? 128 : 0),
          m_neighbours(source.m_planes[plane].size() / 64)
    {
        std::ranges::fill(m_factors.m_values, 4 * m_acStep);
        m_factors.m_values[0] = static_cast<std::int16_t>(4 * m_dcStep);
        if (isKeyFrame)
            std::ranges::fill(decoded.m_planes[plane], 128); // what intra blocks are added to
    }

    // The blocks to the left and above must be written before this one, which reads their DC.
    // Quantize has to come before Reconstruct, which overwrites the same block of the decoded
    // picture.
    void WriteBlock(BoolWriter& out, int column, int row)
    {
        const int offset = 8 * (row * m_width + column);
        const Levels levels = Quantize(offset);
        WriteDc(out, levels.m_values[0], column, row);
        WriteAcLevels(out, levels);
        Reconstruct(levels, offset);
    }

private:
    struct Neighbour
    {
        int m_dc;
        // Tells whether a difference from the prediction was written, not whether m_dc is 0.
        bool m_hadOwnDc;
    };

    Levels Quantize(int offset) const
    {
        Square difference;
        float sum = 0, energy = 0;
        const std::uint8_t *source = m_pSource + offset, *decoded = m_pDecoded + offset;
        for (int y = 0; y < 8; ++y, source += m_width, decoded += m_width)
#pragma GCC unroll 8
            for (int x = 0; x < 8; ++x)
            {
                const float value = float(source[x]) - float(decoded[x]);
                difference.m_rows[y][x] = value;
                sum += value;
                energy += value * value;
            }

        Levels levels;
        // The sum over 8 is the DC of the orthonormal transform: 64 differences of 10 give 640 / 8
        // = 80, and a step of 20 makes that level 4.
        levels.m_values[0] = static_cast<int>(std::lround(sum / 8 / float(m_dcStep)));
        // The energy without the DC part equals the sum of the squared AC coefficients, so this is
        // known before any transform. An AC step of 10 sets the limit at 200.
        if (energy - sum * sum / 64 < float(2 * m_acStep * m_acStep))
            return levels; // as good as flat, like most blocks

        const Square spectrum = TransformColumns(TransformColumns(difference));
        // Rounding towards 0 keeps inter frames from chasing the errors of the picture before.
        const float scale = 1.0f / float(m_acStep);
        for (int position = 1; position < 64; ++position)
        {
            const float level = spectrum.m_rows[VP6::Zigzag[position] / 8][VP6::Zigzag[position] % 8] * scale;
            // The cast drops the fraction, so 0.6 becomes 0 and 0.7 becomes 1.
            levels.m_values[position] = static_cast<int>(level + std::copysign(0.35f, level));
            if (levels.m_values[position] != 0)
                levels.m_count = position + 1;
        }
        return levels;
    }

    void WriteDc(BoolWriter& out, int dc, int column, int row)
    {
        const int columns = m_width / 8;
        Neighbour* const here = &m_neighbours[row * columns + column];
        const Neighbour left = column > 0 ? here[-1] : Neighbour();
        const Neighbour above = row > 0 ? here[-columns] : Neighbour();
        const int count = (column > 0) + (row > 0);
        // With 7 to the left and 4 above, the prediction is 11 / 2 = 5, and a dc of 6 is written
        // as 1. At an edge the one neighbour counts alone.
        const int own = dc - (count ? (left.m_dc + above.m_dc) / count : m_firstDcPrediction);

        const FirstNodes nodes = GetDcNodes(left.m_hadOwnDc + above.m_hadOwnDc);
        if (out.Write(own != 0, nodes[0]))
            WriteValue(out, own, nodes);
        *here = { dc, own != 0 };
    }

    void Reconstruct(const Levels& levels, int offset)
    {
        // Uses the player's routines, as rounding other than the decoder's would add up over inter
        // frames.
        const VP6Routines& routines = VP6Dispatch::Sse2;
        VP6Block coefficients = {}, residual;
        for (int position = 0; position < levels.m_count; ++position)
            coefficients.m_values[routines.m_pInputPosition[position]] =
                static_cast<std::int16_t>(levels.m_values[position]);
        routines.GetTransform(levels.m_count)(coefficients, m_factors, &residual);
        routines.m_pfnReconstructInter(residual, m_pDecoded + offset, m_pDecoded + offset, m_width);
    }

    VP6Block m_factors;
    const std::uint8_t* m_pSource;
    std::uint8_t* m_pDecoded;
    int m_width;
    int m_dcStep;
    int m_acStep;
    int m_firstDcPrediction;
    std::vector<Neighbour> m_neighbours;
};
}

YuvPicture::YuvPicture(int width, int height)
    : m_width(width), m_height(height), m_planes{ Bytes(width * height, 16), Bytes(width * height / 4, 128),
                                                  Bytes(width * height / 4, 128) }
{
}

VP6Encoder::VP6Encoder(int width, int height, int quantizer)
    : m_decoded(width, height), m_quantizer(quantizer)
{
}

std::vector<std::uint8_t> VP6Encoder::Encode(const YuvPicture& picture, bool isKeyFrame)
{
    // The picture must be as large as m_decoded, with sides in multiples of 16, since only whole
    // macroblocks are written.
    const auto rows = static_cast<std::uint8_t>(m_decoded.m_height / 16);
    const auto columns = static_cast<std::uint8_t>(m_decoded.m_width / 16);
    PlaneEncoder y(picture, m_decoded, 0, m_quantizer, isKeyFrame);
    PlaneEncoder u(picture, m_decoded, 1, m_quantizer, isKeyFrame);
    PlaneEncoder v(picture, m_decoded, 2, m_quantizer, isKeyFrame);
    BoolWriter blocks;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
        {
            for (int block = 0; block < 4; ++block)
                y.WriteBlock(blocks, 2 * column + block % 2, 2 * row + block / 2);
            u.WriteBlock(blocks, column, row);
            v.WriteBlock(blocks, column, row);
        }

    // The sizes belong to the first partition, where small numbers in even bits come out as plain bytes.
    constexpr std::uint8_t InterFrame = 0x80, TwoPartitions = 1, Version8Simple = 0x40;
    // The quantizer must stay below 64, or it would reach the bit that marks an inter frame.
    const auto first = static_cast<std::uint8_t>(m_quantizer << 1 | TwoPartitions);
    Bytes frame = isKeyFrame ? Bytes{ first, Version8Simple, 0, 0, rows, columns, rows, columns }
                             : Bytes{ std::uint8_t(InterFrame | first), 0, 0 };
    // A fresh writer can continue after the sizes because reading even bits leaves the range at
    // 128, and the writer's own first bit, an even false, brings its range from 255 to 128 too.
    std::ranges::copy(WriteModes(isKeyFrame, rows * columns), std::back_inserter(frame));
    const int offsetField = isKeyFrame ? 2 : 1;
    // The start of the second partition, high byte first, taken before the blocks are appended:
    // 300 gives 1 and 44.
    frame[offsetField] = static_cast<std::uint8_t>(frame.size() >> 8);
    frame[offsetField + 1] = static_cast<std::uint8_t>(frame.size());
    std::ranges::copy(blocks.Finish(), std::back_inserter(frame));
    return frame;
}
