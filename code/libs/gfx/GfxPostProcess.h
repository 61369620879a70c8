#pragma once

#include "gfx/GfxBuffers.h"
#include "gfx/GfxTexture.h"

#include <cstdint>

struct GfxShader;

// What the screen effects share. Each of them draws a full-screen quad from the image before it into a render
// target, on the thread that draws, and returns the record of the target that holds the result: its input
// when it is off.
class GfxPostProcess
{
public:
    // A sampler entry for a texture parameter, which it registers: clamped, with that filter and no mips.
    static void InitSampler(GfxFilter filter, GfxSamplerEntry* entry, const char* parameter);
};

// Blurs an image in both directions with 13 taps on each side, two at a time.
class GfxPostProGaussianBlur
{
public:
    void Init();
    void Term();

    void SetWeights(float falloff);              // exp(falloff * t * t), t from 0 to 3 over the taps
    void SetUVOffset(float width, float height); // the size of the image; 0 for no step that way
    // Blurs `target` in place by way of `scratch`, both of that size, with the pixel shader of SelectShader.
    void SelectShader();
    GfxTexture* Render(std::int32_t target, std::int32_t scratch, float width, float height);

private:
    GfxShader* m_pSingleShader = nullptr;
    GfxShader* m_pPairShader = nullptr;
    std::int32_t m_weights;
    std::int32_t m_weights0;
    std::int32_t m_weights1;
    std::int32_t m_uvOffset;
    GfxSamplerEntry m_source[2]; // by direction, and the next
    GfxSamplerEntry m_sourceLinear[2];
    int m_tapCount = 0;
    GfxDB m_ring;
};
