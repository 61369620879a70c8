#pragma once

#include "gfx/GfxBuffers.h"
#include "gfx/GfxTexture.h"

#include <cstdint>

struct GfxShader;

struct GfxLensVignetteSettings
{
    float m_innerRadii[2] = { 0.8f, 0.8f }; // in clip space
    float m_outerRadii[2] = { 0.9f, 0.9f };
    GfxTexture* m_pTexture = nullptr; // a gradient from the inner ellipse outwards; without one nothing shows
    // ARGB, of the border's eight points clockwise from the top left, then of the ellipses.
    std::uint32_t m_colours[9] = { ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u };
    std::int32_t m_tessellation = 0; // at most 18
};

// Tints the screen's border.
class GfxLensVignetteEffect
{
public:
    void Init();
    void Term();
    void SetParams(const GfxLensVignetteSettings& settings);
    void Render(std::int32_t output);

private:
    GfxLensVignetteSettings m_settings;
    GfxShader* m_pShader = nullptr;
    GfxSamplerEntry m_sampler;
    GfxDB m_ring;
    GfxVB* m_pVertices = nullptr;
    GfxIB* m_pIndices = nullptr;
    std::uint32_t m_ringVertexCount = 0;
    std::uint32_t m_fanIndexCount = 0;
};
