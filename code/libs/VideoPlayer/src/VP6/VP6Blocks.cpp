/*
 * Rebuilds a frame block by block: the coefficients are read, the DC is predicted from
 * neighbouring blocks, a transform makes the residual, and that is written alone or on top of
 * pixels from a reference picture. The coefficient reader moves through its stream with each
 * block, so the order of blocks (four luma, then one for each chroma plane) is fixed. Macroblocks
 * must come left to right and rows top to bottom, with EndRow after each, because the left and
 * above contexts are overwritten in place.
 */
#include "VideoPlayer/src/VP6/VP6Blocks.h"

#include "VideoPlayer/VP6Tables.h"
#include "VideoPlayer/src/VP6/VP6Coefficients.h"

#include <algorithm>

namespace
{
constexpr VP6Block NoResidual = {};
}

VP6BlockDecoder::VP6BlockDecoder(VP6CoefficientReader& reader, const VP6Routines& routines,
                                 unsigned quantizer, const Pictures& pictures, std::span<VP6DcContext> above)
    : m_reader(reader), m_routines(routines), m_pAbove(above.data())
{
    std::ranges::fill(m_factors.m_values, 4 * VP6::AcStep[quantizer]);
    m_factors.m_values[0] = 4 * VP6::DcStep[quantizer];
    // An empty context matches no real reference, so the topmost blocks take no prediction from
    // above.
    std::ranges::fill(above, VP6DcContext());
    for (int reference = 0; reference < VP6_REFERENCE_COUNT; ++reference)
        std::ranges::copy(pictures[reference]->m_planes, m_planes[reference]);
}

[[gnu::flatten]] void VP6BlockDecoder::DecodeMacroblock(int row, int column, const VP6Motion& motion,
                                                        bool isFieldCoded)
{
    const VP6Reference reference = motion.m_reference;
    VP6DcContext* const above = m_pAbove + ContextsPerColumn * column;
#pragma GCC unroll 4
    for (int block = 0; block < 4; ++block)
    {
        const int right = block % 2, lower = block / 2;
        const Place place = { 0, 16 * column + 8 * right, 16 * row + (isFieldCoded ? 1 : 8) * lower,
                              isFieldCoded ? 2 : 1 };
        Reconstruct(place, reference, motion.m_luma[block],
                    DecodeResidual(0, reference, m_left[lower], above[right]));
    }
#pragma GCC unroll 2
    for (int plane = 1; plane < 3; ++plane)
        Reconstruct({ plane, 8 * column, 8 * row, 1 }, reference, motion.m_chroma,
                    DecodeResidual(plane, reference, m_left[plane + 1], above[plane + 1]));
}

void VP6BlockDecoder::EndRow(int row)
{
    // The next row's first blocks have no left neighbour. The last DCs are kept on purpose: they
    // carry over from row to row.
    std::ranges::fill(m_left, VP6DcContext());
    for (int plane = 0; plane < 3; ++plane)
    {
        const int lines = plane == 0 ? 16 : 8;
        m_planes[VP6_INTRA][plane].ExtendBorders(row * lines, lines);
    }
}

// The result may be m_residual itself, so it holds only until the next call.
const VP6Block& VP6BlockDecoder::DecodeResidual(int plane, VP6Reference reference, VP6DcContext& left,
                                                VP6DcContext& above)
{
    const unsigned usedPositions =
        m_reader.ReadBlock(plane != 0, left.m_hadOwnDc + above.m_hadOwnDc, &m_coefficients);

    const std::int16_t ownDc = m_coefficients.m_values[0];
    // The prediction must be made before the next line overwrites both contexts. The sum is
    // narrowed to 16 bits.
    const auto dc = static_cast<std::int16_t>(ownDc + PredictDc(plane, reference, left, above));
    left = above = { dc, reference, ownDc != 0 };
    m_lastDc[plane][reference] = m_coefficients.m_values[0] = dc;
    if (usedPositions == 1 && dc == 0)
        return NoResidual;

    m_routines.GetTransform(usedPositions)(m_coefficients, m_factors, &m_residual);
    // The reader stores only nonzero values, so whatever is left here would leak into the next
    // block. With one used position there is only the DC to clear.
    if (usedPositions == 1)
        m_coefficients.m_values[0] = 0;
    else
        m_coefficients = NoResidual;
    return m_residual;
}

int VP6BlockDecoder::PredictDc(int plane, VP6Reference reference, const VP6DcContext& left,
                               const VP6DcContext& above) const
{
    // The division rounds towards zero: -3 and 0 give -1, where a shift would give -2.
    if (left.m_reference == reference)
        return above.m_reference == reference ? (left.m_dc + above.m_dc) / 2 : left.m_dc;
    return above.m_reference == reference ? above.m_dc : m_lastDc[plane][reference];
}

void VP6BlockDecoder::Reconstruct(const Place& place, VP6Reference reference, VP6Vector vector,
                                  const VP6Block& residual)
{
    const VP6Plane& target = m_planes[VP6_INTRA][place.m_plane];
    std::uint8_t* const destination = target.At(place.x, place.y);
    const std::ptrdiff_t stride = target.m_stride * place.m_lineStep;
    if (reference == VP6_INTRA)
        return m_routines.m_pfnReconstructIntra(residual, destination, stride);

    const VP6Plane& from = m_planes[reference][place.m_plane];
    if (vector == VP6Vector())
        return m_routines.m_pfnReconstructInter(residual, from.At(place.x, place.y), destination, stride);

    // Further out than the border there would only be more of the same pixels.
    const int eighthsX = place.m_plane == 0 ? 2 * vector.x : vector.x;
    // Luma vectors count quarters of a pixel, chroma vectors eighths. A luma x of -3 becomes -6
    // eighths: the shift gives -1 whole pixel and the mask 2 eighths, and -8 + 2 is -6 again.
    const int eighthsY = place.m_plane == 0 ? 2 * vector.y : vector.y;
    const int x = std::clamp(place.x + (eighthsX >> 3), -from.m_border, from.m_width);
    // Whole lines are multiplied by the line step, so a field-coded block is predicted from lines
    // of one field.
    const int y = std::clamp(place.y + (eighthsY >> 3) * place.m_lineStep, -from.m_border, from.m_height);
    if (((eighthsX | eighthsY) & 7) == 0)
        return m_routines.m_pfnReconstructInter(residual, from.At(x, y), destination, stride);

    m_routines.m_pfnPredict(from.At(x, y), stride, eighthsX & 7, eighthsY & 7, &m_prediction);
    m_routines.m_pfnAddResidual(m_prediction, residual, destination, stride);
}
