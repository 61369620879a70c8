#pragma once

#include "gfx/GfxFilmGrain.h"
#include "gfx/GfxLUT.h"
#include "gfx/GfxMotionBlur.h"
#include "gfx/GfxSheen.h"

// What the game sets of the screen effects while it runs. The main thread changes the current state, and a
// copy goes with each frame to the side that draws: so a frame never shows half of a change.
struct GfxScreenState
{
    GfxMotionBlurState m_motionBlur;
    GfxFilmGrainState m_filmGrain;
    GfxLUTState m_lut;
    GfxSheenState m_sheen;
    float m_brightness = 0; // the player's, -0.2 to 0.2
};

namespace Gfx
{
GfxScreenState& GetScreenState();
}
