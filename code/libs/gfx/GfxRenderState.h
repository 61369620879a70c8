#pragma once

#include <cstdint>

// The render states, under the names that materials and shaders use for them. Their ids are the first ones
// of the parameter registry (GfxContext.h). States without a counterpart in Direct3D 9 are kept but not sent.
enum GfxRenderState : std::int32_t
{
    r_alphaRef,
    r_alphaFunc, // GfxCmpFunc
    r_alphaFuncRef,
    r_alphaTestEnable,
    r_alphaToCoverage,
    r_blendColor,
    r_blendSrcColor, // GfxBlendFunc, and the next three
    r_blendDstColor,
    r_blendSrcAlpha,
    r_blendDstAlpha,
    r_alphaBlendEnable,
    r_separateAlphaBlendEnable,
    r_alphaBlendFunc,
    r_blendOpColor, // GfxBlendEquation, and the next
    r_blendOpAlpha,
    r_blendOp,
    r_clearColor,
    r_clearDepthStencil,
    r_colorWriteEnable, // red 1, green 2, blue 4, alpha 8
    r_polygonMode,      // GfxFillMode
    r_frontPolygonMode,
    r_backPolygonMode,
    r_cullFace,
    r_cullFaceEnable,
    r_cullMode, // GfxCullMode
    r_depthWriteEnable,
    r_depthTestEnable,
    r_depthFunc, // GfxCmpFunc
    r_polyOffsetEnable = 31,
    r_stencilFunc, // GfxCmpFunc
    r_stencilTestEnable,
    r_twoSidedStencilTestEnable,
    r_stencilFail, // GfxStencilOp, and the next two
    r_stencilZFail,
    r_stencilPass,
    r_stencilRef,
    r_stencilMask,
    r_stencilWriteMask,
    r_stencilCullFunc,
    r_stencilCullRef,
    r_stencilCullMask,
    r_clipPlaneEnable,
    r_slopeScaleDepthBias, // a float's bits, and the next
    r_depthBias,
    r_fragmentGammaEnable,
    r_shadeMode,
};
inline constexpr int GfxRenderStateCount = 49;
static_assert(r_shadeMode + 1 == GfxRenderStateCount);

enum GfxCmpFunc : std::uint32_t
{
    GFX_CMP_NEVER,
    GFX_CMP_LESS,
    GFX_CMP_EQUAL,
    GFX_CMP_LESSEQUAL,
    GFX_CMP_GREATER,
    GFX_CMP_NOTEQUAL,
    GFX_CMP_GREATEREQUAL,
    GFX_CMP_ALWAYS,
};

enum GfxBlendFunc : std::uint32_t
{
    GFX_BLEND_ZERO,
    GFX_BLEND_ONE,
    GFX_BLEND_SRCCOLOR,
    GFX_BLEND_INVSRCCOLOR,
    GFX_BLEND_SRCALPHA,
    GFX_BLEND_INVSRCALPHA,
    GFX_BLEND_DESTALPHA,
    GFX_BLEND_INVDESTALPHA,
    GFX_BLEND_DESTCOLOR,
    GFX_BLEND_INVDESTCOLOR,
    GFX_BLEND_SRCALPHASAT,
    GFX_BLEND_BLENDFACTOR,
    GFX_BLEND_INVBLENDFACTOR,
};

enum GfxBlendEquation : std::uint32_t
{
    GFX_BLENDOP_ADD,
    GFX_BLENDOP_MIN,
    GFX_BLENDOP_MAX,
    GFX_BLENDOP_SUBTRACT,
    GFX_BLENDOP_REVSUBTRACT,
};

enum GfxFillMode : std::uint32_t
{
    GFX_FILL_POINT,
    GFX_FILL_WIREFRAME,
    GFX_FILL_SOLID,
};

enum GfxCullMode : std::uint32_t
{
    GFX_CULL_NONE,
    GFX_CULL_CW,
    GFX_CULL_CCW,
};

enum GfxStencilOp : std::uint32_t
{
    GFX_STENCILOP_KEEP,
    GFX_STENCILOP_ZERO,
    GFX_STENCILOP_REPLACE,
    GFX_STENCILOP_INCR,
    GFX_STENCILOP_DECR,
    GFX_STENCILOP_INCRSAT,
    GFX_STENCILOP_DECRSAT,
    GFX_STENCILOP_INVERT,
};

namespace Gfx
{
// Stored materials and shaders hold the values of Direct3D 9, ours are the places in the enumerations above.
// Values that no enumeration knows stay as they are.
std::uint32_t TranslateStoredState(int state, std::uint32_t stored);
}
