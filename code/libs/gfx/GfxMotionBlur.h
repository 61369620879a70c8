#pragma once

#include <cstdint>

struct GfxTexture;

struct GfxMotionBlurState
{
    bool m_enabled = false;
    float m_strength = 0;
    std::int32_t m_second = 0; // always 0
};

// Blurs the image along the camera's movement. Call it every frame: it remembers the last one's view.
class GfxMotionBlur
{
public:
    static void Init();
    static void Term();
    static GfxTexture* Render(const GfxMotionBlurState& state, GfxTexture* input, GfxTexture* depth,
                              std::int32_t output);
};
