/*
 * Turns particles into vertices and stores them in a frame's slot. PfxLook works out what the
 * corners of a particle share: its colour and the part of the texture it shows. PfxWriter appends
 * whole primitives to the vertex buffer of one format and to the slot's index buffer, which both
 * formats share. For these it first reserves room through Begin, gives up the primitive if there
 * is none, and then has to put exactly the vertices and indices it has asked for.
 */
#include "Pfx/src/PfxBuild.h"

#include "Base/Utils.h"
#include "gfx/GfxBuffers.h"

#include <cmath>

Vec3 Pfx::GammaVector(const Vec3& colour)
{
    // The curve works on each channel's share of the length, so a pure red of 1 stays 1 while
    // white, with 1 / 1.732 in each channel, drops to about 0.52.
    const float length = colour.Length();
    if (!(length > 0))
        return {};
    const auto curve = [length](float channel)
    { return channel > 0 ? std::pow(channel / length, 2.2f) * length : 0; };
    return { curve(colour.x), curve(colour.y), curve(colour.z) };
}

std::uint32_t Pfx::GammaColour(std::uint32_t colour)
{
    // Three powers cost more than all the rest of a particle, and an emitter's are mostly of one colour.
    static std::uint32_t s_from = 0;
    static std::uint32_t s_to = 0;
    // Alpha is left out of the key, so particles that differ just in alpha share one result. The
    // starting pair, 0 to 0, is right for black.
    if ((colour & 0xFFFFFF) != s_from)
    {
        s_from = colour & 0xFFFFFF;
        const Vec3 rgb = { GetChannel(colour, RED), GetChannel(colour, GREEN), GetChannel(colour, BLUE) };
        const Vec3 curved = GammaVector(rgb * (1.0f / 255)) * 255;
        s_to = PutChannel(curved.x, RED) | PutChannel(curved.y, GREEN) | PutChannel(curved.z, BLUE);
    }
    return (colour & 0xFF000000) | s_to;
}

std::uint32_t Pfx::GetParticleVertexColour(const PfxParticle& particle, float alphaScale,
                                           PfxVertexFormat format)
{
    const std::uint32_t colour = format == PFX_ION ? GammaColour(particle.m_colour) : particle.m_colour;
    return (colour & 0xFFFFFF) | PutChannel(std::min(GetChannel(colour, ALPHA) * alphaScale, 255.0f), ALPHA);
}

PfxLook::PfxLook(const PfxParticle& particle, const PfxLayerDefinition& layer, float fade)
    : m_left(particle.m_scrollU), m_top(particle.m_scrollV), m_width(1), m_height(1), m_nextLeft(m_left),
      m_nextTop(m_top), m_colour(Pfx::GetParticleVertexColour(particle, fade, layer.m_vertexFormat)),
      m_frameBlend(particle.m_frame - static_cast<int>(particle.m_frame)), m_intensity(particle.m_intensity)
{
    if (layer.Has(PFX_LAYER_FLIPBOOK) && layer.IsChain())
        m_left = m_top = m_nextLeft = m_nextTop = 0; // its texture runs along it, whole
    else if (layer.Has(PFX_LAYER_FLIPBOOK))
    {
        const int columns = std::max<int>(layer.m_flipbookColumns, 1);
        const int rows = std::max<int>(layer.m_flipbookRows, 1);
        m_width = 1.0f / columns;
        m_height = 1.0f / rows;
        // With 4 columns and 2 rows, frame 6 is column 2 of row 1, at 0.5, 0.5. A frame out of
        // range shows the first.
        const auto findFrame = [&](int frame, float* left, float* top)
        {
            if (frame < 0 || frame >= columns * rows)
                frame = 0;
            *left = frame % columns * m_width;
            *top = frame / columns * m_height;
        };
        const int frame = static_cast<int>(particle.m_frame);
        // Of 8 frames the last is 7: at 7.4 a clamped flipbook blends 7 with itself, while one
        // that is not clamped asks for frame 8 and so blends back to 0.
        const bool holds = layer.Has(PFX_LAYER_FLIPBOOK_CLAMPS) && particle.m_frame > columns * rows - 1;
        findFrame(frame, &m_left, &m_top);
        findFrame(frame + (layer.Has(PFX_LAYER_FLIPBOOK_BLENDS) && !holds), &m_nextLeft, &m_nextTop);
    }
    if (particle.Has(PFX_PARTICLE_FLIP_U))
    {
        // Starting at the far edge with a negative width mirrors the picture within its own frame.
        m_left += m_width;
        m_nextLeft += m_width;
        m_width = -m_width;
    }
    if (particle.Has(PFX_PARTICLE_FLIP_V))
    {
        m_top += m_height;
        m_nextTop += m_height;
        m_height = -m_height;
    }
}

PfxTexCoords PfxLook::GetTexCoords(float x, float y) const
{
    const std::uint16_t u = FloatToHalf(m_left + x * m_width);
    const std::uint16_t v = FloatToHalf(m_top + y * m_height);
    return { u, v, m_nextLeft == m_left ? u : FloatToHalf(m_nextLeft + x * m_width),
             m_nextTop == m_top ? v : FloatToHalf(m_nextTop + y * m_height) };
}

float PfxLook::GetAspect() const
{
    return std::abs(m_width / m_height);
}

float PfxBuild::GetViewFade(const Vec3& axis, const Vec3& centre) const
{
    if (!(m_params.m_flags & PFX_PARAM_VIEW_ANGLE))
        return 1;
    // The cosine between the axis and the line of sight, if the axis has length 1: 0.6 gives a
    // fade of 0.64, and looking straight along it leaves just the minimum.
    const float along = axis.Dot((m_camera.GetTranslation() - centre).Normalized());
    return std::max({ 1 - along * along, 0.0f, m_params.m_minViewFade });
}

PfxWriter::PfxWriter(PfxVB& slot, PfxVertexFormat format)
    : m_slot(slot), m_vertices(slot.m_vertices[format - PFX_ION_BASIC]), m_isLit(format == PFX_ION)
{
}

inline bool PfxWriter::Begin(std::uint32_t vertexCount, std::uint32_t indexCount)
{
    if (!HasRoom(vertexCount, indexCount))
        return false;
    m_base = m_vertices.m_used;
    m_pVertex = static_cast<std::byte*>(m_vertices.m_pBuffer->m_pData.Get()) + m_base * m_vertices.m_stride;
    m_pIndex = static_cast<std::uint32_t*>(m_slot.m_pIndices->m_pData.Get()) + m_slot.m_indexCount;
    m_vertices.m_used += vertexCount;
    m_slot.m_indexCount += indexCount;
    return true;
}

inline void PfxWriter::Put(const PfxIonVertex& vertex)
{
    if (m_isLit)
        *reinterpret_cast<PfxIonVertex*>(m_pVertex) = vertex;
    else
        *reinterpret_cast<PfxIonBasicVertex*>(m_pVertex) = { vertex.m_position, vertex.m_colour, vertex.m_uv,
                                                             vertex.m_frameBlend, vertex.m_intensity };
    m_pVertex += m_vertices.m_stride;
}

void PfxWriter::WriteQuad(const PfxIonVertex corners[4])
{
    if (!Begin(4, 6))
        return;
    // The corners come in two rows; swapping the last two goes round the outline, and the
    // triangles are then corners 0, 1, 3 and 0, 3, 2.
    for (const int corner : { 0, 1, 3, 2 })
        Put(corners[corner]);
    for (const std::uint32_t index : { 0, 1, 2, 0, 2, 3 })
        PutIndex(index);
}

void PfxWriter::WritePair(const PfxIonVertex pair[2])
{
    if (!Begin(2, 2))
        return;
    for (std::uint32_t i = 0; i < 2; ++i)
    {
        Put(pair[i]);
        PutIndex(i);
    }
}

void PfxWriter::WriteRibbon(const PfxIonVertex* railA, const PfxIonVertex* railB, std::uint32_t n)
{
    // This is n + 1 pairs and one more vertex at both ends. The repeated ends make triangles
    // without area, which keep the ribbons of one strip apart; 8 divisions take 20.
    const std::uint32_t count = 2 * n + 4;
    if (!Begin(count, count))
        return;
    Put(railB[0]);
    for (std::uint32_t i = 0; i <= n; ++i)
    {
        Put(railB[i]);
        Put(railA[i]);
    }
    Put(railA[n]);
    for (std::uint32_t i = 0; i < count; ++i)
        PutIndex(i);
}

void PfxWriter::WriteSphere(const PfxIonVertex* grid, std::uint32_t n)
{
    const std::uint32_t bands = n / 2;
    const std::uint32_t columns = n + 1;
    if (!Begin(columns * (bands + 1), 2 * bands * columns + 2))
        return;
    for (std::uint32_t i = 0; i < columns * (bands + 1); ++i)
        Put(grid[i]);
    // Index 0 lies at the pole like the vertex that follows, and the last index repeats the one
    // before, so spheres join without visible triangles. Bands need no join, since the first and
    // last columns share their place.
    PutIndex(0);
    for (std::uint32_t band = 0; band < bands; ++band)
        for (std::uint32_t column = columns; column-- > 0;)
        {
            PutIndex(band * columns + column);
            PutIndex((band + 1) * columns + column);
        }
    PutIndex(bands * columns);
}

void PfxWriter::WriteCone(const PfxIonVertex* vertices, std::uint32_t n)
{
    if (!Begin(n + 1, 2 * n + 4))
        return;
    for (std::uint32_t i = 0; i <= n; ++i)
        Put(vertices[i]);
    PutIndex(0);
    PutIndex(0);
    // The apex comes between the rim points, so the triangles in between have no area. Starting
    // from rim point 0 closes the ring with the triangle 0, n, n - 1.
    for (std::uint32_t i = n; i-- > 0;)
    {
        PutIndex(n);
        PutIndex(i);
    }
    PutIndex(n);
    PutIndex(n);
}

void PfxWriter::WriteInstance(const Matrix44& world)
{
    // A full slot drops the instance, and the count stays.
    if (m_slot.m_instanceCount < PfxVB::MaxInstances)
        m_slot.m_instances[m_slot.m_instanceCount++] = world;
}
