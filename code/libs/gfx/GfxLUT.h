#pragma once

#include <array>
#include <cstdint>

struct GfxTexture;

struct GfxLUTSettings
{
    bool m_enabled = false;
    float m_strength = 1;  // the weight of the active slot
    float m_blend = 0;     // drains the image of its colours; 1 leaves it grey
    float m_lowHealth = 0; // 1 drains half of them
};

// A look: a table that turns colours into others, a volume texture of 32 x 32 x 32 with red across, green
// down and blue in depth.
struct GfxLUTSlot
{
    GfxTexture* m_pTexture = nullptr;
    float m_weight = 0;
    float m_value = 0;       // the owner's
    bool m_override = false; // covers the other look by its weight
};

// What the game chose, as one frame shows it.
struct GfxLUTState
{
    // The first is the location's own. The last four take looks too but never show them.
    static constexpr int SlotCount = 8;
    std::array<GfxLUTSlot, SlotCount> m_slots;
    std::int32_t m_activeSlot = -1;

    // The menus' blur of the screen, which moves to its target. Times are seconds.
    float m_screenBlurFrom = 0;
    float m_screenBlurTarget = 0;
    float m_screenBlurStart = 0;
    float m_screenBlurDuration = 0;
    float GetScreenBlur(float now) const;
};

// Colour grading. The game's calls belong to the main thread; a frame shows what they left when it was handed
// over.
class GfxLUT
{
public:
    static void Init();
    static void Term();
    // The brightness is added to the whole image, also when the rest is off.
    static bool IsVisible(const GfxLUTSettings& settings, float brightness);
    static GfxTexture* Render(const GfxLUTSettings& settings, const GfxLUTState& state, float now,
                              float brightness, GfxTexture* input, std::int32_t output);

    // The slot taken, -1 when all are in use; with `base` the first slot. The look shows once it has a
    // weight.
    static int AddLUT(bool isOverride, GfxTexture* texture, float value, bool base);
    static void SetWeight(int slot, float weight);
    static void RemoveLUT(int slot);
    // The current render parameters' own table (null: they have none), unless another is active.
    static void SetBaseLUTFromParam(GfxTexture* texture);
    // Returns the slot that was active, or -1.
    static int ClearActiveLUT();
    // Blends the menus' look in (1) and out (0). The time is that of the clock that
    // frames are drawn by (RenderFrameData::m_unscaledTime).
    static void SetBlendTarget(float target, float time);
};
