/*
 * Turns the second partition into signed coefficients, one block per ReadBlock, with either the
 * boolean decoder or Huffman codes built from the same model. BeginFrame must come first: it picks
 * the coding, joins the model's scan order to the order the routines want, and resets the counts
 * of blocks to leave out. Both decoders walk the scan from the DC upwards, skip runs of zeros and
 * choose each AC model by the magnitude before it, so one misread bit spoils all that follows in
 * the frame.
 */
#include "VideoPlayer/src/VP6/VP6Coefficients.h"

#include "VideoPlayer/VP6Tables.h"
#include "VideoPlayer/src/VP6/VP6Model.h"

#include <algorithm>

namespace
{
constexpr unsigned BlockSize = 64;
constexpr unsigned FirstWideToken = 5; // from here on a token stands for a range of magnitudes
constexpr unsigned FirstLateRun = 6;   // the index from which runs have their second model
constexpr unsigned ShortestLongRun = 9;

// The nodes of the token tree, named for what a 1 says.
enum TokenNode
{
    NODE_NOT_ZERO,
    NODE_NOT_END,
    NODE_ABOVE_1,
    NODE_ABOVE_4,
    NODE_ABOVE_2,
    NODE_IS_4,
    NODE_ABOVE_TOKEN_6,
    NODE_IS_TOKEN_6,
    NODE_ABOVE_TOKEN_8,
    NODE_IS_TOKEN_8,
    NODE_IS_TOKEN_10,
};

// The unsigned subtraction wraps and the cast brings it back: 5 becomes 0xFFFFFFFB, then -5.
std::int16_t WithSign(unsigned magnitude, bool isNegative)
{
    return static_cast<std::int16_t>(isNegative ? 0 - magnitude : magnitude);
}

[[gnu::always_inline]] inline unsigned ReadWideMagnitude(VP6BoolDecoder& bools, const std::uint8_t* model)
{
    unsigned token;
    if (!bools.Read(model[NODE_ABOVE_TOKEN_6]))
        token = 5 + bools.Read(model[NODE_IS_TOKEN_6]);
    else if (!bools.Read(model[NODE_ABOVE_TOKEN_8]))
        token = 7 + bools.Read(model[NODE_IS_TOKEN_8]);
    else
        token = 9 + bools.Read(model[NODE_IS_TOKEN_10]);

    unsigned extra = 0;
    // The models are indexed by the bit's place value, so the count runs down to read the highest
    // bit first.
    for (unsigned bit = VP6::ExtraBitCount[token - FirstWideToken]; bit-- > 0;)
        extra = extra << 1 | bools.Read(VP6::ExtraBitModel[token - FirstWideToken][bit]);
    return VP6::TokenBase[token] + extra;
}

// The first nodes have a model of their own where a DC is read.
[[gnu::always_inline]] inline unsigned ReadMagnitude(VP6BoolDecoder& bools, const std::uint8_t* firstNodes,
                                                     const std::uint8_t* model)
{
    if (!bools.Read(firstNodes[NODE_ABOVE_1]))
        return 1;
    if (bools.Read(firstNodes[NODE_ABOVE_4]))
        return ReadWideMagnitude(bools, model);
    // The leaf models come from the general set even for a DC; only the nodes up to here depend on
    // its neighbours.
    return bools.Read(firstNodes[NODE_ABOVE_2]) ? 3 + bools.Read(model[NODE_IS_4]) : 2;
}

// Nodes 0 to 3 give runs of 1 to 4, nodes 4 to 7 runs of 5 to 8, and the last six bits runs of 9
// to 72.
[[gnu::always_inline]] inline unsigned ReadRun(VP6BoolDecoder& bools, const std::uint8_t* model)
{
    if (!bools.Read(model[0]))
        return bools.Read(model[1]) ? 3 + bools.Read(model[3]) : 1 + bools.Read(model[2]);
    if (!bools.Read(model[4]))
        return bools.Read(model[5]) ? 7 + bools.Read(model[7]) : 5 + bools.Read(model[6]);
    unsigned extra = 0;
    // The lowest bit comes first here: 1, 0, 1, 0, 0, 0 make 5, a run of 14. The Huffman path
    // reads its six bits highest first.
    for (unsigned bit = 0; bit < 6; ++bit)
        extra |= unsigned(bools.Read(model[8 + bit])) << bit;
    return ShortestLongRun + extra;
}

// A prefix code for the number of further blocks: 00 is 0, 01 is 1, 10 and two bits give 2 to 5,
// 110 and two bits 6 to 9, 111 and six bits 10 to 73.
unsigned ReadBlockCount(VP6BitReader& bits)
{
    const unsigned count = bits.Read(2);
    if (count < 2)
        return count;
    if (count == 2)
        return 2 + bits.Read(2);
    return bits.Read(1) ? 10 + bits.Read(6) : 6 + bits.Read(2);
}

bool TakeOne(unsigned* count)
{
    if (*count == 0)
        return false;
    --*count;
    return true;
}
}

void VP6CoefficientReader::BeginFrame(std::span<const std::uint8_t> partition, bool isHuffman,
                                      const VP6Model& model, const VP6Routines& routines)
{
    m_pModel = &model;
    // Both orders are joined once per frame, so that storing a coefficient takes a single lookup.
    for (unsigned index = 0; index < BlockSize; ++index)
        m_inputPosition[index] = routines.m_pInputPosition[model.m_scanPosition[index]];

    m_isHuffman = isHuffman;
    if (isHuffman)
    {
        m_bits = VP6BitReader(partition);
        // Counts left over from the previous frame must not make this one skip blocks.
        std::ranges::fill(m_blocksWithoutDc, 0);
        std::ranges::fill(m_blocksWithoutAc, 0);
        BuildHuffmanTables();
    }
    else
        m_bools = VP6BoolDecoder(partition);
}

unsigned VP6CoefficientReader::ReadBlock(bool isChroma, unsigned neighboursWithDc, VP6Block* block)
{
    const unsigned end = m_isHuffman ? DecodeCoeffsHuffman(isChroma, block)
                                     : DecodeCoeffsBool(isChroma, neighboursWithDc, block);
    // The end is 0 when a Huffman block ends at its DC, and can pass 64 after a run: 60 and a run
    // of 14 give 74, which is taken as 64.
    return m_pModel->m_usedPositions[std::clamp(end, 1u, BlockSize) - 1];
}

unsigned VP6CoefficientReader::DecodeCoeffsBool(bool isChroma, unsigned neighboursWithDc, VP6Block* block)
{
    VP6BoolDecoder bools = m_bools; // a copy stays in registers while the block is written
    const VP6Model& models = *m_pModel;

    // Stays 0 without a DC, and so picks the first AC model for index 1.
    unsigned magnitude = 0;
    const std::uint8_t* const dcNodes = models.m_dcInContext[isChroma][neighboursWithDc];
    if (bools.Read(dcNodes[NODE_NOT_ZERO]))
    {
        magnitude = ReadMagnitude(bools, dcNodes, models.m_dc[isChroma]);
        block->m_values[0] = WithSign(magnitude, bools.Read());
    }

    unsigned index = 1;
    for (; index < BlockSize; ++index)
    {
        const std::uint8_t* model = models.m_ac[isChroma][std::min(magnitude, 2u)][VP6::AcGroup[index]];
        if (!bools.Read(model[NODE_NOT_ZERO]))
        {
            if (!bools.Read(model[NODE_NOT_END]))
                break;
            // The run counts the zero just read: at index 3 a run of 2 leaves 3 and 4 at zero and
            // puts the next value at 5.
            index += ReadRun(bools, models.m_run[index >= FirstLateRun]);
            if (index >= BlockSize)
                break;
            model = models.m_ac[isChroma][0][VP6::AcGroup[index]]; // a value must follow
        }
        magnitude = ReadMagnitude(bools, model, model);
        block->m_values[m_inputPosition[index]] = WithSign(magnitude, bools.Read());
    }
    // Each way out of the loop passes here; without the copy back, the next block would read the
    // same bits again.
    m_bools = bools;
    return index;
}

unsigned VP6CoefficientReader::DecodeCoeffsHuffman(bool isChroma, VP6Block* block)
{
    unsigned magnitude = 0;
    // An earlier block may have announced that this one has no DC; then no token is read for it.
    unsigned index = TakeOne(&m_blocksWithoutDc[isChroma]) ? 1 : 0;
    // The order of the tests matters: a block may take from the AC count only once, at index 1,
    // which it never reaches twice.
    while (index < BlockSize && !(index == 1 && TakeOne(&m_blocksWithoutAc[isChroma])))
    {
        const unsigned group = std::min<unsigned>(VP6::AcGroup[index], HuffmanGroups - 1);
        const VP6HuffmanCode& code =
            index == 0 ? m_dcCodes[isChroma] : m_acCodes[isChroma][std::min(magnitude, 2u)][group];
        const unsigned token = code.Read(m_bits);
        if (token == VP6HuffmanCode::EndToken)
        {
            // An end right at the first AC also tells how many later blocks of this kind have no
            // AC at all; they spend no bits on saying so.
            if (index == 1)
                m_blocksWithoutAc[isChroma] = ReadBlockCount(m_bits);
            break;
        }

        // Set for a zero token too, since the next code is chosen by it.
        magnitude = VP6::TokenBase[token];
        if (token != VP6HuffmanCode::ZeroToken)
        {
            if (token >= FirstWideToken)
                magnitude += m_bits.Read(VP6::ExtraBitCount[token - FirstWideToken]);
            block->m_values[m_inputPosition[index++]] = WithSign(magnitude, m_bits.Read(1));
        }
        else if (index == 0)
        {
            m_blocksWithoutDc[isChroma] = ReadBlockCount(m_bits);
            index = 1;
        }
        else
        {
            const unsigned run = m_runCodes[index >= FirstLateRun].Read(m_bits);
            // Symbols 0 to 7 stand for runs of 1 to 8. Unlike in boolean coding, the token after a
            // run is read with the full code.
            index += run == VP6HuffmanCode::LongRun ? ShortestLongRun + m_bits.Read(6) : run + 1;
        }
    }
    return index;
}

// Costly enough to be done once a frame; the codes match only the model as it is now, so its
// changes must be parsed before.
void VP6CoefficientReader::BuildHuffmanTables()
{
    for (int kind = 0; kind < 2; ++kind)
    {
        m_dcCodes[kind].BuildForTokens(m_pModel->m_dc[kind]);
        for (int before = 0; before < 3; ++before)
            for (unsigned group = 0; group < HuffmanGroups; ++group)
                m_acCodes[kind][before][group].BuildForTokens(m_pModel->m_ac[kind][before][group]);
    }
    for (int group = 0; group < 2; ++group)
        m_runCodes[group].BuildForRuns(m_pModel->m_run[group]);
}
