#pragma once

#include <cstdint>

struct GfxTexture;

struct GfxBloomSettings
{
    bool m_enabled = false;
    float m_threshold = 0.075f;
    float m_power = 4;
    float m_scale = 2;
    float m_mipFactors[4] = { 0.5f, 0.5f, 0.25f, 0.125f }; // of the levels; there are three
    std::uint8_t m_tint[4] = { 255, 255, 255, 255 };       // red first
};

// Lets bright parts of the image glow.
class GfxBloom
{
public:
    // The render targets of the three levels, each smaller than the one before.
    static void Init(const std::int32_t resultTargets[3], const std::int32_t workTargets[3]);
    static void Term();
    // The brightness is added to the whole image.
    static GfxTexture* Render(const GfxBloomSettings& settings, float brightness, GfxTexture* input,
                              std::int32_t output);

    // Of the whole image, as the player set it: -0.2 to 0.2. Main thread.
    static void SetBrightness(float offset);
};
