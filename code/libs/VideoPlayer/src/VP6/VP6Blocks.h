#pragma once

#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/src/VP6/VP6Motion.h"
#include "VideoPlayer/src/VP6/VP6Picture.h"

#include <array>
#include <span>

class VP6CoefficientReader;

// What a block leaves for the one to its right and the one below.
struct VP6DcContext
{
    std::int16_t m_dc = 0;
    VP6Reference m_reference = VP6_REFERENCE_COUNT; // there is no such block
    bool m_hadOwnDc = false;                        // beside the predicted one
};

// Makes the pixels of one frame from its coefficients and its motion, macroblock by macroblock.
class VP6BlockDecoder
{
public:
    static constexpr int ContextsPerColumn = 4; // two of Y, one of U, one of V

    // By reference; the picture of VP6_INTRA is the one to be made.
    using Pictures = std::array<const VP6Picture*, VP6_REFERENCE_COUNT>;

    // `above` is room for the contexts of a row of macroblocks.
    VP6BlockDecoder(VP6CoefficientReader& reader, const VP6Routines& routines, unsigned quantizer,
                    const Pictures& pictures, std::span<VP6DcContext> above);

    // In a field-coded macroblock the upper luma blocks hold the even lines, the lower ones the odd.
    void DecodeMacroblock(int row, int column, const VP6Motion& motion, bool isFieldCoded);
    void EndRow(int row);

private:
    struct Place
    {
        int m_plane;
        int x;
        int y;
        int m_lineStep;
    };

    const VP6Block& DecodeResidual(int plane, VP6Reference reference, VP6DcContext& left,
                                   VP6DcContext& above);
    int PredictDc(int plane, VP6Reference reference, const VP6DcContext& left,
                  const VP6DcContext& above) const;
    void Reconstruct(const Place& place, VP6Reference reference, VP6Vector vector, const VP6Block& residual);

    VP6Block m_coefficients = {}; // all 0 between blocks
    VP6Block m_factors;
    VP6Block m_residual;
    VP6Block m_prediction;

    VP6CoefficientReader& m_reader;
    const VP6Routines m_routines;
    VP6Plane m_planes[VP6_REFERENCE_COUNT][3];
    VP6DcContext* m_pAbove;
    VP6DcContext m_left[ContextsPerColumn];
    std::int16_t m_lastDc[3][VP6_REFERENCE_COUNT] = { {}, { 128 }, { 128 } }; // by plane
};
