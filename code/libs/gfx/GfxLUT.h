#pragma once

#include <array>
#include <cstdint>

struct GfxTexture;

// From the render parameters.
struct GfxLUTSettings
{
    bool m_enabled = false;
    float m_strength = 1;
    float m_p = 0; // reaches the shader as it is
    float m_blend = 0;
    float m_base = 0;                    // the look's value where the blend is 0
    std::array<float, 8> m_weights = {}; // of the slots
};

// A look: a table that turns colours into others.
struct GfxLUTSlot
{
    GfxTexture* m_pTexture = nullptr;
    float m_value = 0;
    bool m_override = false; // covers the other look by its weight
};

// What the game chose, as one frame shows it.
struct GfxLUTState
{
    static constexpr int SlotCount = 8; // the first is the location's own
    std::array<GfxLUTSlot, SlotCount> m_slots;
    std::int32_t m_activeSlot = -1;

    // The menus' blur of the screen, which moves to its target. Times are seconds.
    float m_screenBlurFrom = 0;
    float m_screenBlurTarget = 0;
    float m_screenBlurStart = 0;
    float m_screenBlurDuration = 0;
};

// Colour grading. The game's calls belong to the main thread; a frame shows what they left when it was handed
// over.
class GfxLUT
{
public:
    static void Init();
    static void Term();
    static GfxTexture* Render(const GfxLUTSettings& settings, const GfxLUTState& state, float now,
                              GfxTexture* input, GfxTexture* depth, std::int32_t output);

    // The slot taken, -1 when all are in use; with `base` the first slot.
    static int AddLUT(bool isOverride, GfxTexture* texture, float value, bool base);
    static void RemoveLUT(int slot); // of AddLUT
    // The current render parameters' own table, unless another is active.
    static void SetBaseLUTFromParam();
    // Returns the slot that was active, or -1.
    static int ClearActiveLUT();
    // Blends the menus' look in (1) and out (0). The time is the unscaled clock's.
    static void SetBlendTarget(float target, float time);
};
