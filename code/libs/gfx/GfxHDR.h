#pragma once

struct GfxTexture;

struct GfxHDRSettings
{
    bool m_enabled = true;
    float m_minScalar = 0.5f;
    float m_maxScalar = 4;
    // That share of the image, in percent, is brought to at least that luminance.
    float m_percentA = 2;
    float m_luminanceA = 0.6f;
    float m_percentB = 50;
    float m_luminanceB = 0.03f;
    float m_adaptationSpeed = 0.98f;
    float m_adaptationConstant = 30;
};

// Adapts the exposure, "g_TonemapScalar", to the brightness of what was drawn. Draws nothing visible.
class GfxHDR
{
public:
    static void Init();
    static void Term();
    // The scene has the size of the back buffer; null, while there is nothing to see, leaves the exposure.
    static void Render(const GfxHDRSettings& settings, GfxTexture* scene, float seconds);
    // For a frame in which the scene is not drawn. Until the one that comes next is measured in full, the
    // exposure is only kept within its limits.
    static void ForgetScene();
    // Of the last Render; 1 when adaptation was off.
    static float GetTonemapScalar();
};
