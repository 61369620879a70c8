/*
 * Creates and destroys the shaders that the library itself supplies, driven by one table that ties
 * each bytecode array to the member that receives the shader. Create and destroy walk the same
 * table, so adding a shader means adding a member and a row. The pointers from GetBuiltInShaders
 * are valid only between those two calls.
 */
#include "gfx/GfxShader.h"
#include "gfx/shaders/compiled/BuiltIn.h"
#include "gfx/src/GfxLocal.h"

namespace
{
struct BuiltInShader
{
    // A pointer to a member, which names the field without an object; the loops below apply it to
    // s_shaders.
    GfxShader* GfxBuiltInShaders::*m_pSlot;
    const std::uint32_t* m_pBytecode;
    GfxShaderKind m_kind;
};

constexpr BuiltInShader s_list[] = {
    { &GfxBuiltInShaders::m_pObjectVS, Shaders::ObjectVS, GFX_SHADER_VERTEX },
    { &GfxBuiltInShaders::m_pObjectTextureVS, Shaders::ObjectTextureVS, GFX_SHADER_VERTEX },
    { &GfxBuiltInShaders::m_pPlainColourVS, Shaders::PlainColourVS, GFX_SHADER_VERTEX },
    { &GfxBuiltInShaders::m_pVertexColourVS, Shaders::VertexColourVS, GFX_SHADER_VERTEX },
    { &GfxBuiltInShaders::m_pScreenVS, Shaders::ScreenVS, GFX_SHADER_VERTEX },
    { &GfxBuiltInShaders::m_pColourPS, Shaders::ColourPS, GFX_SHADER_PIXEL },
    { &GfxBuiltInShaders::m_pTexturePS, Shaders::TexturePS, GFX_SHADER_PIXEL },
    { &GfxBuiltInShaders::m_pTexPS, Shaders::TexPS, GFX_SHADER_PIXEL },
    { &GfxBuiltInShaders::m_pTexBrightnessPS, Shaders::TexBrightnessPS, GFX_SHADER_PIXEL },
    { &GfxBuiltInShaders::m_pVideoPS, Shaders::VideoPS, GFX_SHADER_PIXEL },
    { &GfxBuiltInShaders::m_pMaterialColourPS, Shaders::MaterialColourPS, GFX_SHADER_PIXEL },
    { &GfxBuiltInShaders::m_pDepthStencilOnlyPS, Shaders::DepthStencilOnlyPS, GFX_SHADER_PIXEL },
};
// Stops the build when a member is added without its row, which would otherwise leave that pointer
// null.
static_assert(std::size(s_list) == sizeof(GfxBuiltInShaders) / sizeof(GfxShader*));

GfxBuiltInShaders s_shaders;
}

void Gfx::CreateBuiltInShaders()
{
    for (const BuiltInShader& shader : s_list)
        s_shaders.*shader.m_pSlot = GfxShader::Create(shader.m_pBytecode, shader.m_kind);
}

void Gfx::DestroyBuiltInShaders()
{
    for (const BuiltInShader& shader : s_list)
        GfxShader::Destroy(s_shaders.*shader.m_pSlot);
    // Clears the pointers, so that none is left to a destroyed shader.
    s_shaders = {};
}

const GfxBuiltInShaders& Gfx::GetBuiltInShaders()
{
    return s_shaders;
}
