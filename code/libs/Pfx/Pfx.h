#pragma once

#include <cstdint>

// The particle system below the effect manager.
class Pfx
{
public:
    // 0 draws particles as they are, 1 not at all. Main thread.
    static void SetFadeAmount(float amount);

    static void PrepareLensFlares(std::uint64_t gameTime); // microseconds; main thread, once a frame
    static void RenderLensFlares(); // over the current render target; render side

    static void DebugDrawBounds(); // render side
};
