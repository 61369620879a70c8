#pragma once

#include "gfx/GfxBuffers.h"
#include "gfx/GfxTexture.h"

#include <cstdint>

struct GfxShader;

struct GfxLensVignetteSettings
{
    static constexpr std::int32_t MaxTessellation = 18;

    float m_innerRadii[2] = { 0.8f, 0.8f }; // in clip space
    float m_outerRadii[2] = { 0.9f, 0.9f };
    GfxTexture* m_pTexture = nullptr; // a gradient from the inner ellipse outwards; without one nothing shows
    // ARGB, of the border's eight points clockwise from the top left, then of the ellipses.
    std::uint32_t m_colours[9] = { ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u, ~0u };
    std::int32_t m_tessellation = 0;
    bool operator==(const GfxLensVignetteSettings&) const = default;
};

// Tints the screen's border.
class GfxLensVignetteEffect
{
public:
    void Init();
    void Term();
    void SetParams(const GfxLensVignetteSettings& settings);
    // Over the image in the target. Nothing without a texture.
    void Render(std::int32_t output);

private:
    void BuildMesh();

    GfxLensVignetteSettings m_settings;
    GfxShader* m_pShader = nullptr;
    GfxSamplerEntry m_sampler;
    GfxVB* m_pVertices = nullptr;
    std::uint32_t m_ringVertexCount = 0;
    std::uint32_t m_fanVertexCount = 0; // of each of the four corners
};
