/*
 * Holds the fixed table of vertex layouts and makes a Direct3D 9 vertex declaration for each. A
 * layout is known by its position in the table, which GetVertexDecl looks up.
 * CreateVertexDeclarations translates the elements into Direct3D's own types and usages and needs
 * the device; ReleaseVertexDeclarations drops the device objects but leaves the layouts, so the
 * two can be called in turn. The table is not constant because each row also keeps its device
 * object.
 */
#include "gfx/GfxVertexDecl.h"

#include "Base/Log.h"
#include "gfx/Gfx.h"

#include <d3d9.h>
#include <iterator>

namespace
{
// Short names for the table below. Offsets there are sums of the sizes before them: FLOAT3 takes
// 12 bytes, FLOAT2 and HALF4 take 8, the others 4. In layout 0 that gives 0, 12, 16, 20 and 24,
// and with the last colour the stride of 28. A change to one element therefore moves all later
// offsets and the stride.
constexpr GfxDeclType FLOAT2 = GFX_DECLTYPE_FLOAT2;
constexpr GfxDeclType FLOAT3 = GFX_DECLTYPE_FLOAT3;
constexpr GfxDeclType COLOUR4 = GFX_DECLTYPE_D3DCOLOR;
// Reaches the shader as whole numbers from 0 to 255, which suits bone indices. Normals stored this
// way arrive unscaled too, so the vertex shader has to bring them into range.
constexpr GfxDeclType UBYTE4 = GFX_DECLTYPE_UBYTE4;
// The same four bytes, but divided by 255 on the way, so that weights arrive between 0 and 1.
constexpr GfxDeclType UBYTE4N = GFX_DECLTYPE_UBYTE4N;
constexpr GfxDeclType HALF2 = GFX_DECLTYPE_FLOAT16_2;
constexpr GfxDeclType HALF4 = GFX_DECLTYPE_FLOAT16_4;
constexpr GfxDeclUsage POSITION = GFX_DECLUSAGE_POSITION;
// Weights and bone indices come together, in the layouts marked as skinned: 1, 8, 13 and 16.
constexpr GfxDeclUsage WEIGHTS = GFX_DECLUSAGE_BLENDWEIGHT;
constexpr GfxDeclUsage BONES = GFX_DECLUSAGE_BLENDINDICES;
constexpr GfxDeclUsage NORMAL = GFX_DECLUSAGE_NORMAL;
constexpr GfxDeclUsage BINORMAL = GFX_DECLUSAGE_BINORMAL;
constexpr GfxDeclUsage COLOUR = GFX_DECLUSAGE_COLOR;
// Several sets of coordinates in one layout differ by the usage index, which is 0 where the table
// leaves it out. Layout 18 goes up to 6.
constexpr GfxDeclUsage UV = GFX_DECLUSAGE_TEXCOORD;

// {number of elements, strides, {stream, offset, type, usage, usage index}...}
GfxVertexDecl s_decls[] = {
    // 0
    { 5,
      { 28, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, UBYTE4, NORMAL },
        { 0, 16, HALF2, UV },
        { 0, 20, HALF2, UV, 1 },
        { 0, 24, COLOUR4, COLOUR } } },
    // 1, skinned
    { 7,
      { 36, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, UBYTE4, NORMAL },
        { 0, 16, HALF2, UV },
        { 0, 20, HALF2, UV, 1 },
        { 0, 24, UBYTE4N, WEIGHTS },
        { 0, 28, UBYTE4, BONES },
        { 0, 32, COLOUR4, COLOUR } } },
    // 2
    { 3, { 20, 0 }, { { 0, 0, FLOAT3, POSITION }, { 0, 12, HALF2, UV }, { 0, 16, COLOUR4, COLOUR } } },
    // 3
    { 1, { 12, 0 }, { { 0, 0, FLOAT3, POSITION } } },
    // 4
    { 2, { 16, 0 }, { { 0, 0, FLOAT3, POSITION }, { 0, 12, COLOUR4, COLOUR } } },
    // 5
    { 3, { 24, 0 }, { { 0, 0, FLOAT3, POSITION }, { 0, 12, COLOUR4, COLOUR }, { 0, 16, FLOAT2, UV } } },
    // 6
    { 2, { 24, 0 }, { { 0, 0, FLOAT3, POSITION }, { 0, 12, FLOAT3, NORMAL } } },
    // 7
    { 4,
      { 36, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, FLOAT3, NORMAL },
        { 0, 24, COLOUR4, COLOUR },
        { 0, 28, FLOAT2, UV } } },
    // 8, skinned
    { 5,
      { 40, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, FLOAT3, NORMAL },
        { 0, 24, FLOAT2, UV },
        { 0, 32, UBYTE4N, WEIGHTS },
        { 0, 36, UBYTE4, BONES } } },
    // 9
    { 6,
      { 32, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, UBYTE4, NORMAL },
        { 0, 16, HALF2, UV },
        { 0, 20, HALF2, UV, 1 },
        { 0, 24, HALF2, UV, 2 },
        { 0, 28, COLOUR4, COLOUR } } },
    // 10, particles
    { 4,
      { 32, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, COLOUR4, COLOUR },
        { 0, 16, HALF4, UV },
        { 0, 24, FLOAT2, UV, 1 } } },
    // 11, particles
    { 6,
      { 56, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, FLOAT3, NORMAL },
        { 0, 24, FLOAT3, BINORMAL },
        { 0, 36, HALF4, UV },
        { 0, 44, COLOUR4, COLOUR },
        { 0, 48, FLOAT2, UV, 1 } } },
    // 12
    { 6,
      { 40, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, UBYTE4, NORMAL },
        { 0, 16, HALF2, UV },
        { 0, 20, HALF2, UV, 1 },
        { 0, 24, FLOAT3, UV, 2 },
        { 0, 36, COLOUR4, COLOUR } } },
    // 13, skinned
    { 8,
      { 56, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, UBYTE4, NORMAL },
        { 0, 16, FLOAT2, UV },
        { 0, 24, FLOAT2, UV, 1 },
        { 0, 32, UBYTE4N, WEIGHTS },
        { 0, 36, UBYTE4, BONES },
        { 0, 40, FLOAT3, UV, 2 },
        { 0, 52, COLOUR4, COLOUR } } },
    // 14, the same elements as 2
    { 3, { 20, 0 }, { { 0, 0, FLOAT3, POSITION }, { 0, 12, HALF2, UV }, { 0, 16, COLOUR4, COLOUR } } },
    // 15
    { 4,
      { 24, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, UBYTE4, NORMAL },
        { 0, 16, HALF2, UV },
        { 0, 20, COLOUR4, COLOUR } } },
    // 16, skinned
    { 6,
      { 32, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, UBYTE4, NORMAL },
        { 0, 16, HALF2, UV },
        { 0, 20, UBYTE4N, WEIGHTS },
        { 0, 24, UBYTE4, BONES },
        { 0, 28, COLOUR4, COLOUR } } },
    // 17
    { 4,
      { 32, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, COLOUR4, COLOUR },
        { 0, 16, FLOAT2, UV },
        { 0, 24, FLOAT2, UV, 1 } } },
    // 18
    { 9,
      { 72, 0 },
      { { 0, 0, FLOAT3, POSITION },
        { 0, 12, COLOUR4, COLOUR },
        { 0, 16, FLOAT2, UV },
        { 0, 24, FLOAT2, UV, 1 },
        { 0, 32, FLOAT2, UV, 2 },
        { 0, 40, FLOAT2, UV, 3 },
        { 0, 48, FLOAT2, UV, 4 },
        { 0, 56, FLOAT2, UV, 5 },
        { 0, 64, FLOAT2, UV, 6 } } },
    // 19 to 22: simulated meshes, with positions in a stream of their own
    { 5,
      { 16, 16 },
      { { 1, 0, FLOAT3, POSITION },
        { 0, 0, UBYTE4, NORMAL },
        { 0, 4, HALF2, UV },
        { 0, 8, HALF2, UV, 1 },
        { 0, 12, COLOUR4, COLOUR } } },
    { 6,
      { 20, 16 },
      { { 1, 0, FLOAT3, POSITION },
        { 0, 0, UBYTE4, NORMAL },
        { 0, 4, HALF2, UV },
        { 0, 8, HALF2, UV, 1 },
        { 0, 12, HALF2, UV, 2 },
        { 0, 16, COLOUR4, COLOUR } } },
    { 3, { 8, 16 }, { { 1, 0, FLOAT3, POSITION }, { 0, 0, HALF2, UV }, { 0, 4, COLOUR4, COLOUR } } },
    { 4,
      { 12, 16 },
      { { 1, 0, FLOAT3, POSITION },
        { 0, 0, UBYTE4, NORMAL },
        { 0, 4, HALF2, UV },
        { 0, 8, COLOUR4, COLOUR } } },
};
// Rows must keep their places, as callers ask for them by number; a new one goes at the end,
// together with a larger Count. The two strides belong to streams 0 and 1. Layouts 0 to 18 use
// only stream 0 and leave the second stride at 0. In 19 to 22 the position comes from stream 1, 16
// bytes apart though FLOAT3 fills only 12, and the offsets in stream 0 start again from 0.
static_assert(std::size(s_decls) == GfxVertexDecl::Count);

// Translates by name, so the two enumerations need not agree in their numbers.
std::uint8_t GetD3DType(GfxDeclType type)
{
    switch (type)
    {
    case GFX_DECLTYPE_FLOAT1:
        return D3DDECLTYPE_FLOAT1;
    case GFX_DECLTYPE_FLOAT2:
        return D3DDECLTYPE_FLOAT2;
    case GFX_DECLTYPE_FLOAT3:
        return D3DDECLTYPE_FLOAT3;
    case GFX_DECLTYPE_FLOAT4:
        return D3DDECLTYPE_FLOAT4;
    case GFX_DECLTYPE_D3DCOLOR:
        return D3DDECLTYPE_D3DCOLOR;
    case GFX_DECLTYPE_UBYTE4:
        return D3DDECLTYPE_UBYTE4;
    case GFX_DECLTYPE_UBYTE4N:
        return D3DDECLTYPE_UBYTE4N;
    case GFX_DECLTYPE_SHORT2:
        return D3DDECLTYPE_SHORT2;
    case GFX_DECLTYPE_SHORT4:
        return D3DDECLTYPE_SHORT4;
    case GFX_DECLTYPE_SHORT2N:
        return D3DDECLTYPE_SHORT2N;
    case GFX_DECLTYPE_SHORT4N:
        return D3DDECLTYPE_SHORT4N;
    case GFX_DECLTYPE_USHORT2N:
        return D3DDECLTYPE_USHORT2N;
    case GFX_DECLTYPE_USHORT4N:
        return D3DDECLTYPE_USHORT4N;
    case GFX_DECLTYPE_UDEC3:
        return D3DDECLTYPE_UDEC3;
    case GFX_DECLTYPE_DEC3N:
        return D3DDECLTYPE_DEC3N;
    case GFX_DECLTYPE_FLOAT16_2:
        return D3DDECLTYPE_FLOAT16_2;
    case GFX_DECLTYPE_FLOAT16_4:
        return D3DDECLTYPE_FLOAT16_4;
    }
    // A value outside the enumeration ends up here, as the type that Direct3D uses in the end
    // marker.
    return D3DDECLTYPE_UNUSED;
}

std::uint8_t GetD3DUsage(GfxDeclUsage usage)
{
    // Indexed by GfxDeclUsage, so the order must follow that enumeration. Direct3D numbers its
    // usages differently: the normal is at 2 here but is 3 there, so a plain cast would give wrong
    // usages.
    constexpr std::uint8_t usages[] = { D3DDECLUSAGE_POSITION,     D3DDECLUSAGE_BLENDWEIGHT,
                                        D3DDECLUSAGE_NORMAL,       D3DDECLUSAGE_COLOR,
                                        D3DDECLUSAGE_TESSFACTOR,   D3DDECLUSAGE_PSIZE,
                                        D3DDECLUSAGE_BLENDINDICES, D3DDECLUSAGE_TEXCOORD,
                                        D3DDECLUSAGE_TANGENT,      D3DDECLUSAGE_BINORMAL };
    // Catches a missing or surplus entry, but not two that have changed places.
    static_assert(std::size(usages) == GFX_DECLUSAGE_BINORMAL + 1);
    return usages[usage];
}
}

// Makes the device object of one layout. It overwrites m_pOs without releasing it, so it is meant
// for a layout that has none.
void GfxVertexDecl::CreateOs()
{
    // One place more than the largest layout, for the end marker: the nine elements of layout 18
    // need ten.
    D3DVERTEXELEMENT9 elements[MaxElements + 1];
    for (std::uint32_t i = 0; i < m_elementCount; ++i)
    {
        const GfxVertexElement& element = m_elements[i];
        elements[i] = { element.m_stream,
                        element.m_offset,
                        GetD3DType(element.m_type),
                        D3DDECLMETHOD_DEFAULT,
                        GetD3DUsage(element.m_usage),
                        element.m_usageIndex };
    }
    // Direct3D gets no count and reads up to this marker. The places after it are never filled.
    elements[m_elementCount] = D3DDECL_END();
    Gfx::GetDevice()->CreateVertexDeclaration(elements, &m_pOs);
}

// Refers to the row in the table itself, so a declaration created or released later shows through
// the same reference.
const GfxVertexDecl& Gfx::GetVertexDecl(std::uint32_t index)
{
    // There is no layout to fall back on: with a wrong stride and wrong offsets the vertices would
    // be misread.
    if (index >= GfxVertexDecl::Count)
        FATAL("Unknown vertex format %u\n", index);
    return s_decls[index];
}

void Gfx::CreateVertexDeclarations()
{
    // Layouts that already have their object are passed over, so a repeated call neither leaks nor
    // replaces any.
    for (GfxVertexDecl& decl : s_decls)
        if (!decl.m_pOs)
            decl.CreateOs();
}

void Gfx::ReleaseVertexDeclarations()
{
    for (GfxVertexDecl& decl : s_decls)
    {
        if (decl.m_pOs)
            decl.m_pOs->Release();
        // Without this the next CreateVertexDeclarations would take the released object for a
        // living one and skip the layout.
        decl.m_pOs = nullptr;
    }
}
