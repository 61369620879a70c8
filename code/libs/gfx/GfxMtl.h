#pragma once

#include "Base/MemMgr.h"
#include "Base/Ptr32.h"
#include "gfx/GfxContext.h"
#include "gfx/GfxTexture.h"

#include <cstddef>
#include <cstdint>

class NameTable;
struct GfxShader;
struct GfxShaderSet;

// The value of a shader parameter or render state.
struct GfxMtlConst
{
    std::int32_t m_param; // in stored materials the parameter's name, until they are resolved; -1: none
    GfxParamKind m_kind;
    std::uint32_t m_fromMaterial;
    std::uint32_t m_size; // in words of 4 bytes
    Ptr32<const void> m_pValue;
    std::uint32_t m_unused[2];
};
static_assert(sizeof(GfxMtlConst) == 28);

// How a mesh or an effect is drawn: the shaders, their textures and values, and the render states. Materials
// lie in the data of their owners, each followed by the values of its constants in their order; the next one
// begins at a multiple of 128 bytes. Names of parameters carry the prefix "sp:" there, others are left alone.
struct GfxMtl
{
    static constexpr int MaxSamplers = 16;
    static constexpr int MaxConsts = 32;

    Ptr32<GfxShaderSet> m_pShaderSet;
    Ptr32<GfxShaderSet> m_pRigidShaderSet; // for draws without bones; null when the first serves both
    std::uint8_t m_unused8[48];
    std::uint32_t m_samplerCount;
    std::uint32_t m_unused60;
    GfxSamplerEntry m_samplers[MaxSamplers];
    std::uint32_t m_constCount;
    std::uint8_t m_unused1220[60];
    GfxMtlConst m_consts[MaxConsts];
    std::uint64_t m_stateMask; // of the render states it sets, by id
    std::uint8_t m_unused2184[16];
    std::uint32_t m_cullMode; // GfxCullMode
    std::uint8_t m_unused2204[100];

    // Once, when its data is loaded: creates shaders and textures, ties the values to the parameters, and
    // completes what the shaders need. `values` is where the values of its constants begin; returns their
    // end. `names` holds the names that the data refers to.
    std::byte* ResolveParams(std::byte* values, const NameTable& names, MemHeapId heap);

    // Sets all parameters on the context, and those render states whose bit is in the mask. Returns the bits
    // of the states it set.
    std::uint64_t Apply(std::uint64_t stateMask) const;

private:
    void NoteState(std::int32_t state, std::uint32_t value);
    void CompleteParams(const GfxShader& shader);
    bool HasParam(std::int32_t param) const;
};
static_assert(sizeof(GfxMtl) == 2304);
static_assert(offsetof(GfxMtl, m_samplerCount) == 56);
static_assert(offsetof(GfxMtl, m_constCount) == 1216);
static_assert(offsetof(GfxMtl, m_consts) == 1280);
static_assert(offsetof(GfxMtl, m_stateMask) == 2176);
static_assert(offsetof(GfxMtl, m_cullMode) == 2200);
