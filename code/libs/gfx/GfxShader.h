#pragma once

#include "Base/MemMgr.h"
#include "Base/Ptr32.h"

#include <cstddef>
#include <cstdint>

class NameTable;
struct osShader;

enum GfxShaderKind : std::int32_t
{
    GFX_SHADER_PIXEL = 1,
    GFX_SHADER_VERTEX = 2,
};

// Ties a constant of a shader to a parameter of the registry (GfxContext.h).
struct GfxShaderBinding
{
    std::int32_t m_param;
    std::uint32_t m_register;     // the first constant register, or the sampler's index
    Ptr32<const void> m_pDefault; // null when the shader gives none
};
static_assert(sizeof(GfxShaderBinding) == 12);

// A compiled shader with its bindings. Effects make theirs from the bytecode that is built into the program
// (tools/compile-shaders.sh); those of materials lie in loaded data.
struct GfxShader
{
    static constexpr int MaxBindings = 85;

    GfxShaderKind m_kind;
    std::uint32_t m_unused4;
    Ptr32<const std::uint32_t> m_pBytecode;
    Ptr32<osShader> m_pOs; // null until created
    std::uint32_t m_bindingCount;
    std::int32_t m_worldBinding; // of "o_world", "o_worldViewProj" and "g_LOD"; -1 when it has none
    std::int32_t m_worldViewProjBinding;
    std::int32_t m_lodBinding;
    std::uint8_t m_unused32[96];
    GfxShaderBinding m_bindings[MaxBindings];
    std::uint32_t m_unused1148;
    MemHeapId m_heap;
    std::uint8_t m_unused1156[124];

    // The record is the caller's to free (HEAP_MAIN) after Term. The bytecode must outlive it.
    static GfxShader* Create(const std::uint32_t* bytecode, GfxShaderKind kind);
    // Term, then frees the record of Create; null is allowed.
    static void Destroy(GfxShader* shader);

    // Into a record of the caller's; nothing when the record is a shader already or there is no bytecode.
    static void CreateFromBytecode(const std::uint32_t* bytecode, GfxShader* shader, GfxShaderKind kind);
    // A record in loaded data. Returns -1 when it is a shader already or has no bytecode, else 0.
    std::int32_t CreateInPlace(MemHeapId heap);
    void Term();

    // The commit's own calls (GfxContext.cpp).
    void Bind() const;
    void UploadParam(std::uint32_t binding, std::uint32_t count, const void* value) const;

    // Makes a pass of a technique current, the last one when it has fewer. A technique fits when its variant
    // is -1 or the one asked for. Without a fitting one the set's "Unsupported" technique is used, and
    // without that the plain textured one.
    static void Select(struct GfxShaderSet* set, std::int32_t technique, std::uint32_t pass,
                       std::int32_t variant);
};
static_assert(sizeof(GfxShader) == 1280);
static_assert(offsetof(GfxShader, m_pBytecode) == 8);
static_assert(offsetof(GfxShader, m_worldBinding) == 20);
static_assert(offsetof(GfxShader, m_bindings) == 128);
static_assert(offsetof(GfxShader, m_heap) == 1152);

struct GfxPass
{
    GfxShader m_vertex;
    GfxShader m_pixel;
};

struct GfxTechnique
{
    std::uint32_t m_passCount;
    Ptr32<GfxPass> m_pPasses;
    std::int32_t m_variant; // -1: any
    std::int32_t m_name;    // an index in the data's name table, from Load on a technique id
};
static_assert(sizeof(GfxTechnique) == 16);

// The shaders of a material, as they lie in loaded data.
struct GfxShaderSet
{
    std::uint32_t m_techniqueCount;
    Ptr32<GfxTechnique> m_pTechniques;
    std::uint8_t m_unused8[120];
    GfxShader m_extra;
    Ptr32<GfxTechnique> m_pMain; // null when absent, and the next
    Ptr32<GfxTechnique> m_pUnsupported;
    std::uint8_t m_loaded;

    // `names` holds the names that the data's techniques refer to.
    void Load(const NameTable& names, MemHeapId heap);
    void Term();
    void LoadTechnique(GfxTechnique* technique, const NameTable& names, MemHeapId heap);
    void TermTechnique(GfxTechnique* technique);
};
static_assert(offsetof(GfxShaderSet, m_extra) == 128);
static_assert(offsetof(GfxShaderSet, m_pMain) == 1408);
static_assert(offsetof(GfxShaderSet, m_loaded) == 1416);

// The shaders that several effects share. All pixel shaders take what the vertex shaders put out.
struct GfxBuiltInShaders
{
    GfxShader* m_pObjectVS;        // "o_worldViewProj"; position, colour, texture coordinates
    GfxShader* m_pObjectTextureVS; // "o_worldViewProj"; white in place of the vertex colour
    GfxShader* m_pPlainColourVS;   // "g_WorldViewProj"; every vertex in "g_Clr"
    GfxShader* m_pVertexColourVS;  // "g_WorldViewProj"; position, colour
    GfxShader* m_pScreenVS;        // no constants: positions in clip space

    GfxShader* m_pColourPS;         // no constants: the vertex colour
    GfxShader* m_pTexturePS;        // "g_Texture", times the vertex colour
    GfxShader* m_pTexPS;            // "g_Tex"
    GfxShader* m_pTexBrightnessPS;  // "g_Tex" and "g_videobrightness"
    GfxShader* m_pVideoPS;          // "g_TexY", "g_TexU", "g_TexV", "ColorBias", "g_videobrightness"
    GfxShader* m_pMaterialColourPS; // "t_colour", times the vertex colour
    GfxShader* m_pDepthStencilOnlyPS;
};

// While a set is set, meshes and effects draw with this technique of it and not with their own
// materials' shaders: depth and shadow passes do that.
struct GfxShaderOverride
{
    GfxShaderSet* m_pSet;
    std::int32_t m_technique;
};

namespace Gfx
{
const GfxBuiltInShaders& GetBuiltInShaders();

// Techniques are known by the id of their name, which is entered at its first use. Any thread.
std::int32_t GetTechniqueId(const char* name);

void SetShaderOverride(const GfxShaderOverride& override);
const GfxShaderOverride& GetShaderOverride();
}
