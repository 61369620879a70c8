#pragma once

#include "gfx/GfxContext.h"

#include <cstdint>
#include <span>

struct GfxDisplayMode;
struct IDirect3D9;

// What the files of the device layer share among themselves.

struct GfxRenderStateInfo
{
    const char* m_pName = nullptr; // null for an id without a state
    std::uint32_t m_default = 0;
    std::uint32_t m_d3dState = 0; // D3DRENDERSTATETYPE; 0 for a state that is not sent
    std::span<const std::uint32_t> m_vocabulary;
};

// The ids of the parameters that the device layer sets itself.
struct GfxCommonParams
{
    std::int32_t m_worldViewProj;
    std::int32_t m_world;
    std::int32_t m_viewInverse;
    std::int32_t m_view;
    std::int32_t m_projection;
    std::int32_t m_palette;
    std::int32_t m_lod;
};

namespace Gfx
{
std::span<const GfxRenderStateInfo> GetRenderStateInfos();

// The registry (GfxParams.cpp). Values lie one after the other in buffers of MaxParamWords, each at its
// parameter's offset; a render state takes one word.
constexpr std::uint32_t MaxParamWords = GfxRenderStateCount + 5120;
void InitParams();
void TermParams();
std::uint32_t GetParamOffset(std::int32_t id);
std::uint32_t GetParamCapacity(std::int32_t id);
void ApplyQueuedParams();

const GfxCommonParams& GetCommonParams();

// The context (GfxContext.cpp).
void InitContext();
void ResetContext(); // the device holds nothing yet that the context knows of

// Display modes (GfxDisplayModes.cpp). The mode chosen is the configured one, or one that fits the back
// buffer, and is then entered in the configuration; null when the adapter tells none.
void EnumerateDisplayModes(IDirect3D9* d3d);
const GfxDisplayMode* SelectDisplayMode(bool useSmallest);

// Techniques and built-in shaders (GfxShader.cpp, GfxBuiltInShaders.cpp).
void InitTechniques();
void TermTechniques();
void CreateBuiltInShaders();
void DestroyBuiltInShaders();
}
