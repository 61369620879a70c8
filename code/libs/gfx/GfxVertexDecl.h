#pragma once

#include <cstdint>

struct IDirect3DVertexDeclaration9;

enum GfxDeclType : std::uint32_t
{
    GFX_DECLTYPE_FLOAT1,
    GFX_DECLTYPE_FLOAT2,
    GFX_DECLTYPE_FLOAT3,
    GFX_DECLTYPE_FLOAT4,
    GFX_DECLTYPE_D3DCOLOR = 16,
    GFX_DECLTYPE_UBYTE4 = 17,
    GFX_DECLTYPE_UBYTE4N = 19,
    GFX_DECLTYPE_SHORT2 = 21,
    GFX_DECLTYPE_SHORT4 = 23,
    GFX_DECLTYPE_SHORT2N = 26,
    GFX_DECLTYPE_SHORT4N = 27,
    GFX_DECLTYPE_USHORT2N = 28,
    GFX_DECLTYPE_USHORT4N = 29,
    GFX_DECLTYPE_UDEC3 = 30,
    GFX_DECLTYPE_DEC3N = 33,
    GFX_DECLTYPE_FLOAT16_2 = 46,
    GFX_DECLTYPE_FLOAT16_4 = 47,
};

enum GfxDeclUsage : std::uint32_t
{
    GFX_DECLUSAGE_POSITION,
    GFX_DECLUSAGE_BLENDWEIGHT,
    GFX_DECLUSAGE_NORMAL,
    GFX_DECLUSAGE_COLOR,
    GFX_DECLUSAGE_TESSFACTOR,
    GFX_DECLUSAGE_PSIZE,
    GFX_DECLUSAGE_BLENDINDICES,
    GFX_DECLUSAGE_TEXCOORD,
    GFX_DECLUSAGE_TANGENT,
    GFX_DECLUSAGE_BINORMAL,
};

struct GfxVertexElement
{
    std::uint16_t m_stream;
    std::uint16_t m_offset; // in bytes
    GfxDeclType m_type;
    GfxDeclUsage m_usage;
    std::uint8_t m_usageIndex = 0;
};

// One of the fixed vertex formats, which meshes, effects and vertex rings name by index. The table is in
// GfxVertexDecl.cpp; the ones that code writes vertices for:
//   3 position; 4 position, colour; 5 position, colour, texture coordinates
struct GfxVertexDecl
{
    static constexpr int Count = 23;
    static constexpr int MaxElements = 16;

    std::uint32_t m_elementCount;
    std::uint32_t m_strides[3]; // in bytes, by stream
    GfxVertexElement m_elements[MaxElements];
    IDirect3DVertexDeclaration9* m_pOs = nullptr;

    void CreateOs();
};

namespace Gfx
{
// Fatal for an index outside the table.
const GfxVertexDecl& GetVertexDecl(std::uint32_t index);

// The device layer's own calls at start-up and shutdown. Device resets leave declarations alone.
void CreateVertexDeclarations();
void ReleaseVertexDeclarations();
}
