#pragma once

#include <cstdint>

struct GfxTexture;

struct GfxDOFSettings
{
    bool m_enabled = false;
    float m_amount = 1;
    float m_focalDistance = 9;
    float m_blurMinDistance = 3;
    float m_blurMaxDistance = 9;
};

// Blurs what is out of focus and, behind menus, the whole image.
class GfxDOF
{
public:
    static void Init();
    static void Term();
    static bool IsVisible(const GfxDOFSettings& settings, float screenBlur);
    // The screen blur goes from 0 to 1 (GfxLUTState::GetScreenBlur).
    static GfxTexture* Render(const GfxDOFSettings& settings, float screenBlur, GfxTexture* input,
                              GfxTexture* depth, std::int32_t output);
};
