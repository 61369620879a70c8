#pragma once

#include <cstdint>

// The point of an effect by which it is sorted against others.
enum PfxSortMode : std::int32_t
{
    PFX_SORT_LOCATION,
    PFX_SORT_BOUNDS_CENTRE,
    PFX_SORT_BOUNDS_NEAREST,
};

// The point of an effect whose distance from the camera fades it.
enum PfxFadeMode : std::int32_t
{
    PFX_FADE_LOCATION,
    PFX_FADE_BOUNDS_CENTRE,
    PFX_FADE_BOUNDS_NEAREST,
    PFX_FADE_PATH_CENTRE, // of the box around its animated paths, as the next
    PFX_FADE_PATH_NEAREST,
};
