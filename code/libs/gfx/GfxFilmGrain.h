/*
 * Declares a static full-screen grain pass whose per-call state starts disabled, with a strength
 * of zero.
 */
#pragma once

#include <cstdint>

struct GfxTexture;

struct GfxFilmGrainState
{
    bool m_enabled = false;
    float m_strength = 0;
};

// The grain of slow motion.
class GfxFilmGrain
{
public:
    static void Init();
    static void Term();
    static GfxTexture* Render(const GfxFilmGrainState& state, GfxTexture* input, std::int32_t output);
};
