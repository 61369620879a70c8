#pragma once

// Colour grading. Main thread; the render side reads the values of the moment.
class GfxLUT
{
public:
    // The current render parameters' own table, unless another is active.
    static void SetBaseLUTFromParam();
    static void ClearActiveLUT();
    // Blends the menus' look in (1) and out (0). The time is the unscaled clock's.
    static void SetBlendTarget(float target, float time);
};
