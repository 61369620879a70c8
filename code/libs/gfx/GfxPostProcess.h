#pragma once

#include "gfx/GfxContext.h"

#include <cstdint>

struct GfxShader;

// What the screen effects share. Each of them draws over a whole render target, reading the image before it,
// on the thread that draws. It returns the record of the target with the result: its input when it is off,
// null for the back buffer.
class GfxPostProcess
{
public:
    // Before and after the effects' own.
    static void Init();
    static void Term();

    // A sampler entry for a texture parameter, which it registers: clamped, with that filter and no mips.
    static void InitSampler(GfxFilter filter, GfxSamplerEntry* entry, const char* parameter);
    static void SetTexture(GfxSamplerEntry* entry, GfxTexture* texture);
    // "g_pixelOffset", for shaders that read neighbouring pixels or need the size of an image.
    static void SetPixelOffset(float width, float height);

    static GfxTexture* DrawPass(const GfxShader* pixelShader, std::int32_t target);
};

// Blurs an image by 12 pixels on each side.
class GfxPostProGaussianBlur
{
public:
    void Init();
    void Term();

    // How fast the pixels' weights fall: exp(falloff * t * t), with t from 0 to 3.
    void SetWeights(float falloff);
    // Blurs `target` in place by way of `scratch`, which has its size.
    GfxTexture* Render(std::int32_t target, std::int32_t scratch);

private:
    void DrawDirection(std::int32_t from, std::int32_t to, float width, float height);

    GfxShader* m_pShader = nullptr;
    std::int32_t m_weights0;
    std::int32_t m_weights1;
    std::int32_t m_uvOffset;
    GfxSamplerEntry m_source;
    GfxSamplerEntry m_sourceLinear;
};
