#pragma once

#include "Pfx/PfxVB.h"
#include "Pfx/src/PfxLocal.h"

#include <array>

// What turns particles into geometry.

using PfxTexCoords = std::array<std::uint16_t, 4>; // half floats: in this frame of the flipbook, in the next

struct PfxIonBasicVertex
{
    Vec3 m_position;
    std::uint32_t m_colour;
    PfxTexCoords m_uv;
    float m_frameBlend;
    float m_intensity;
};
static_assert(sizeof(PfxIonBasicVertex) == 32);

// Builders make these for both formats, but leave out the directions where they are not wanted.
struct PfxIonVertex
{
    Vec3 m_position;
    Vec3 m_normal;
    Vec3 m_binormal;
    PfxTexCoords m_uv;
    std::uint32_t m_colour;
    float m_frameBlend;
    float m_intensity;
};
static_assert(sizeof(PfxIonVertex) == 56);

// What all vertices of a particle share.
class PfxLook
{
public:
    // `fade` scales its alpha.
    PfxLook(const PfxParticle& particle, const PfxLayerDefinition& layer, float fade);

    // Of a place in the particle's picture, from (0, 0) at the top left to (1, 1).
    PfxTexCoords GetTexCoords(float x, float y) const;
    PfxIonVertex MakeVertex(const Vec3& position, const PfxTexCoords& uv) const
    {
        return { position, {}, {}, uv, m_colour, m_frameBlend, m_intensity };
    }
    Vec3 FlipBinormal(const Vec3& binormal) const { return m_height < 0 ? -binormal : binormal; }
    float GetAspect() const; // of its picture in the texture

private:
    float m_left; // mirrored: its right edge, with a negative width
    float m_top;
    float m_width;
    float m_height;
    float m_nextLeft;
    float m_nextTop;
    std::uint32_t m_colour;
    float m_frameBlend;
    float m_intensity;
};

// Appends an emitter's units to a slot. One that does not fit is dropped whole. The strips of one emitter
// join by triangles without area.
class PfxWriter
{
public:
    static constexpr std::uint32_t MaxTubeDivisions = 200;
    static constexpr std::uint32_t MaxConeDivisions = 400;
    static constexpr std::uint32_t MaxSphereDivisions = 40;

    PfxWriter(PfxVB& slot, PfxVertexFormat format);

    bool HasRoom(std::uint32_t vertexCount, std::uint32_t indexCount) const
    {
        return m_slot.m_indexCount + indexCount < PfxVB::MaxIndices &&
               m_vertices.m_used + vertexCount < m_vertices.m_capacity;
    }

    void WriteQuad(const PfxIonVertex corners[4]); // left bottom, left top, right bottom, right top
    void WritePair(const PfxIonVertex pair[2]);
    void WriteRibbon(const PfxIonVertex* railA, const PfxIonVertex* railB, std::uint32_t n); // n + 1 each
    void WriteSphere(const PfxIonVertex* grid, std::uint32_t n);   // n / 2 + 1 rows of n + 1
    void WriteCone(const PfxIonVertex* vertices, std::uint32_t n); // n of the rim, then the apex
    void WriteInstance(const Matrix44& world);

private:
    bool Begin(std::uint32_t vertexCount, std::uint32_t indexCount);
    void Put(const PfxIonVertex& vertex);
    void PutIndex(std::uint32_t index) { *m_pIndex++ = m_base + index; }

    PfxVB& m_slot;
    PfxVB::Vertices& m_vertices;
    bool m_isLit;

    // Of the unit that is being written.
    std::uint32_t m_base = 0;
    std::byte* m_pVertex = nullptr;
    std::uint32_t* m_pIndex = nullptr;
};

// One emitter's turn.
struct PfxBuild
{
    const PfxEmitter& m_emitter;
    const PfxLayerDefinition& m_layer;
    const PfxEmitterParams& m_params;
    std::span<PfxParticle* const> m_particles; // the living, in the order in which they are drawn
    Matrix44 m_matrix;                         // from their space to the world
    Matrix44 m_camera;                         // in their space
    PfxWriter m_writer;

    bool IsLit() const { return m_layer.m_vertexFormat == PFX_ION; }
    // For layers that fade when they are seen along their axis, which has length 1.
    float GetViewFade(const Vec3& axis, const Vec3& centre) const;
};

namespace Pfx
{
PfxVB& GetDrawSlot();
Matrix44 GetViewProjection(); // of the frame

void InitDraw();
void InitShapeBuilders();
void TermShapeBuilders();

void BuildCameraQuads(PfxBuild& build);
void BuildOrientedQuads(PfxBuild& build);
void BuildAxisQuads(PfxBuild& build);
void BuildOrientedChain(PfxBuild& build);
void BuildFacingChain(PfxBuild& build);
void BuildTubes(PfxBuild& build);
void BuildCones(PfxBuild& build);
void BuildSpheres(PfxBuild& build);
void BuildMeshInstances(PfxBuild& build);

std::uint32_t GammaColour(std::uint32_t colour);
std::uint32_t GetParticleVertexColour(const PfxParticle& particle, float alphaScale, PfxVertexFormat format);
}
