#pragma once

#include "gfx/Gfx.h"
#include "gfx/GfxBuffers.h"
#include "gfx/GfxTexture.h"

#include <atomic>

struct VP6FrameInfo;

// Takes decoded pictures to the screen. The main thread fills the slot of this frame while the render side
// draws that of the frame before; each slot has its own textures.
class VideoScreen
{
public:
    static GfxRect Place(const GfxRect& screen, bool isWide, bool letterbox);

    void Init();
    void Shutdown();

    // Main thread. A frame that is given no picture is black.
    void BeginFrame();
    void UploadFrame(const VP6FrameInfo& frame);
    void ReleaseTextures(); // once the last picture has been drawn

    void DrawFrame(bool isBlanked); // on the render side

    std::atomic<float> m_brightness = 0;
    std::atomic<bool> m_letterbox = false;

private:
    static constexpr int SlotCount = 3;

    struct VideoFrameSlot
    {
        bool m_isReady;
        GfxTexture* m_pPlanes[3];
    };

    VideoFrameSlot m_slots[SlotCount] = {};
    GfxDB m_ring;
    GfxSamplerEntry m_bindings[3];
    std::int32_t m_brightnessParam;
};
