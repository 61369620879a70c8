#pragma once

#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/src/VP6/VP6BitReaders.h"
#include "VideoPlayer/src/VP6/VP6Huffman.h"

struct VP6Model;

// Reads the second partition of a frame: the coefficients of its blocks, in boolean or in Huffman coding.
class VP6CoefficientReader
{
public:
    // The model stays as it is until the frame's last block.
    void BeginFrame(std::span<const std::uint8_t> partition, bool isHuffman, const VP6Model& model,
                    const VP6Routines& routines);

    // Fills a block of zeros, in the routines' order, and returns how many scan positions it may have used.
    unsigned ReadBlock(bool isChroma, unsigned neighboursWithDc, VP6Block* block);

private:
    static constexpr unsigned HuffmanGroups = 4; // the last serves all later groups too

    // Both return the index after the last one read; a run may carry that beyond the block.
    unsigned DecodeCoeffsBool(bool isChroma, unsigned neighboursWithDc, VP6Block* block);
    unsigned DecodeCoeffsHuffman(bool isChroma, VP6Block* block);
    void BuildHuffmanTables();

    const VP6Model* m_pModel;
    std::uint8_t m_inputPosition[64]; // by index
    bool m_isHuffman;

    VP6BoolDecoder m_bools;

    VP6BitReader m_bits;
    VP6HuffmanCode m_dcCodes[2]; // as in the model, and the next two
    VP6HuffmanCode m_acCodes[2][3][HuffmanGroups];
    VP6HuffmanCode m_runCodes[2];
    unsigned m_blocksWithoutDc[2]; // [luma, chroma]: how many of the next blocks leave it out
    unsigned m_blocksWithoutAc[2];
};
