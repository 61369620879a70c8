/*
 * Describes the render states in one table: name, default, the Direct3D 9 state behind it and, for
 * enumerated values, a list that turns this library's numbers into those of Direct3D.
 * GetRenderStateInfos hands out the table, from which InitParams takes the names.
 * TranslateStoredState goes the opposite way and searches the same lists for a stored Direct3D
 * value.
 */
#include "gfx/GfxRenderState.h"

#include "gfx/src/GfxLocal.h"

#include <algorithm>
#include <d3d9.h>

namespace
{
// In these lists the position is the library's value and the entry is Direct3D's: GFX_CMP_ALWAYS
// is 7, D3DCMP_ALWAYS is 8.
constexpr std::uint32_t CmpFuncs[] = { D3DCMP_NEVER,   D3DCMP_LESS,     D3DCMP_EQUAL,        D3DCMP_LESSEQUAL,
                                       D3DCMP_GREATER, D3DCMP_NOTEQUAL, D3DCMP_GREATEREQUAL, D3DCMP_ALWAYS };
// Adding one is not enough here: position 11 holds D3DBLEND_BLENDFACTOR, which is 14.
constexpr std::uint32_t BlendFuncs[] = { D3DBLEND_ZERO,          D3DBLEND_ONE,          D3DBLEND_SRCCOLOR,
                                         D3DBLEND_INVSRCCOLOR,   D3DBLEND_SRCALPHA,     D3DBLEND_INVSRCALPHA,
                                         D3DBLEND_DESTALPHA,     D3DBLEND_INVDESTALPHA, D3DBLEND_DESTCOLOR,
                                         D3DBLEND_INVDESTCOLOR,  D3DBLEND_SRCALPHASAT,  D3DBLEND_BLENDFACTOR,
                                         D3DBLEND_INVBLENDFACTOR };
// The order differs from Direct3D's, where MIN is 4 and not 2.
constexpr std::uint32_t BlendEquations[] = { D3DBLENDOP_ADD, D3DBLENDOP_MIN, D3DBLENDOP_MAX,
                                             D3DBLENDOP_SUBTRACT, D3DBLENDOP_REVSUBTRACT };
constexpr std::uint32_t FillModes[] = { D3DFILL_POINT, D3DFILL_WIREFRAME, D3DFILL_SOLID };
constexpr std::uint32_t CullModes[] = { D3DCULL_NONE, D3DCULL_CW, D3DCULL_CCW };
// INCR and DECR wrap around, the SAT forms stop at the limit; D3DSTENCILOP_INCR is 7 but stands at
// position 3.
constexpr std::uint32_t StencilOps[] = { D3DSTENCILOP_KEEP,    D3DSTENCILOP_ZERO,  D3DSTENCILOP_REPLACE,
                                         D3DSTENCILOP_INCR,    D3DSTENCILOP_DECR,  D3DSTENCILOP_INCRSAT,
                                         D3DSTENCILOP_DECRSAT, D3DSTENCILOP_INVERT };
// These catch a missing or surplus entry, but not two entries that have changed places.
static_assert(std::size(CmpFuncs) == GFX_CMP_ALWAYS + 1);
static_assert(std::size(BlendFuncs) == GFX_BLEND_INVBLENDFACTOR + 1);
static_assert(std::size(BlendEquations) == GFX_BLENDOP_REVSUBTRACT + 1);
static_assert(std::size(FillModes) == GFX_FILL_SOLID + 1);
static_assert(std::size(CullModes) == GFX_CULL_CCW + 1);
static_assert(std::size(StencilOps) == GFX_STENCILOP_INVERT + 1);

// A row's position is its state id, so rows cannot be reordered, and the empty ones keep the ids
// after them in place. Defaults are in the library's values, not Direct3D's. A row with only a
// name still has an id and a word in the value layout, but no Direct3D state.
constexpr GfxRenderStateInfo s_states[] = {
    { "r_alphaRef", 0, D3DRS_ALPHAREF, {} },
    { "r_alphaFunc", GFX_CMP_GREATEREQUAL, D3DRS_ALPHAFUNC, CmpFuncs },
    { "r_alphaFuncRef" },
    { "r_alphaTestEnable", 0, D3DRS_ALPHATESTENABLE, {} },
    { "r_alphaToCoverage" },
    { "r_blendColor", 0xFFFFFFFF, D3DRS_BLENDFACTOR, {} },
    { "r_blendSrcColor", GFX_BLEND_SRCALPHA, D3DRS_SRCBLEND, BlendFuncs },
    { "r_blendDstColor", GFX_BLEND_INVSRCALPHA, D3DRS_DESTBLEND, BlendFuncs },
    { "r_blendSrcAlpha", GFX_BLEND_SRCALPHA, D3DRS_SRCBLENDALPHA, BlendFuncs },
    { "r_blendDstAlpha", GFX_BLEND_INVSRCALPHA, D3DRS_DESTBLENDALPHA, BlendFuncs },
    { "r_alphaBlendEnable", 0, D3DRS_ALPHABLENDENABLE, {} },
    { "r_separateAlphaBlendEnable", 0, D3DRS_SEPARATEALPHABLENDENABLE, {} },
    { "r_alphaBlendFunc" },
    { "r_blendOpColor", GFX_BLENDOP_ADD, D3DRS_BLENDOP, BlendEquations },
    { "r_blendOpAlpha", GFX_BLENDOP_ADD, D3DRS_BLENDOPALPHA, BlendEquations },
    { "r_blendOp" },
    { "r_clearColor" },
    { "r_clearDepthStencil" },
    { "r_colorWriteEnable", 15, D3DRS_COLORWRITEENABLE, {} },
    { "r_polygonMode", GFX_FILL_SOLID, D3DRS_FILLMODE, FillModes },
    { "r_frontPolygonMode" },
    { "r_backPolygonMode" },
    { "r_cullFace" },
    { "r_cullFaceEnable" },
    { "r_cullMode", GFX_CULL_CCW, D3DRS_CULLMODE, CullModes },
    { "r_depthWriteEnable", 1, D3DRS_ZWRITEENABLE, {} },
    { "r_depthTestEnable", 1, D3DRS_ZENABLE, {} },
    { "r_depthFunc", GFX_CMP_LESS, D3DRS_ZFUNC, CmpFuncs },
    {},
    {},
    {},
    { "r_polyOffsetEnable" },
    { "r_stencilFunc", GFX_CMP_ALWAYS, D3DRS_STENCILFUNC, CmpFuncs },
    { "r_stencilTestEnable", 0, D3DRS_STENCILENABLE, {} },
    { "r_twoSidedStencilTestEnable", 0, D3DRS_TWOSIDEDSTENCILMODE, {} },
    { "r_stencilFail", GFX_STENCILOP_KEEP, D3DRS_STENCILFAIL, StencilOps },
    { "r_stencilZFail", GFX_STENCILOP_KEEP, D3DRS_STENCILZFAIL, StencilOps },
    { "r_stencilPass", GFX_STENCILOP_KEEP, D3DRS_STENCILPASS, StencilOps },
    { "r_stencilRef", 0, D3DRS_STENCILREF, {} },
    { "r_stencilMask", 0xFFFFFFFF, D3DRS_STENCILMASK, {} },
    { "r_stencilWriteMask", 0xFFFFFFFF, D3DRS_STENCILWRITEMASK, {} },
    { "r_stencilCullFunc" },
    { "r_stencilCullRef" },
    { "r_stencilCullMask" },
    { "r_clipPlaneEnable", 0, D3DRS_CLIPPLANEENABLE, {} },
    { "r_slopeScaleDepthBias", 0, D3DRS_SLOPESCALEDEPTHBIAS, {} },
    { "r_depthBias", 0, D3DRS_DEPTHBIAS, {} },
    { "r_fragmentGammaEnable" },
    { "r_shadeMode" },
};
static_assert(std::size(s_states) == GfxRenderStateCount);
}

std::span<const GfxRenderStateInfo> Gfx::GetRenderStateInfos()
{
    return s_states;
}

// For r_alphaFunc a stored D3DCMP_GREATEREQUAL, which is 7, is found at position 6. A value that
// is not in the list comes back unchanged, as does each value of a state without a list. The state
// is used as an index unchecked.
std::uint32_t Gfx::TranslateStoredState(int state, std::uint32_t stored)
{
    // Keeps the four channel bits, red, green, blue and alpha, and drops whatever is stored above
    // them.
    if (state == r_colorWriteEnable)
        return stored & 15;
    const std::span<const std::uint32_t> vocabulary = s_states[state].m_vocabulary;
    const auto found = std::find(vocabulary.begin(), vocabulary.end(), stored);
    return found == vocabulary.end() ? stored : static_cast<std::uint32_t>(found - vocabulary.begin());
}
