/*
 * Copies the three planes of a decoded picture into textures and draws them as one quad, or a
 * black quad when there is no picture. Frame N fills slot N % 3 and draws slot (N - 1) % 3, and
 * the slot's ready flag tells the drawing side whether a whole picture has arrived. BeginFrame has
 * to come before UploadFrame, as it clears that flag.
 */
#include "VideoPlayer/src/VideoScreen.h"

#include "VideoPlayer/VP6Decoder.h"
#include "gfx/GfxScopes.h"
#include "gfx/GfxShader.h"
#include "gfx/GfxUtils.h"

#include <algorithm>
#include <utility>

namespace
{
constexpr const char* PlaneParams[] = { "g_TexY", "g_TexU", "g_TexV" };
constexpr std::uint32_t QuadVertexFormat = 5;
constexpr std::uint32_t Black = 0xFF000000;

void Release(GfxTexture*& texture)
{
    if (!texture)
        return;
    if (texture->m_pOs)
        texture->m_pOs->Release();
    MemMgr::Free(texture, HEAP_MAIN);
    texture = nullptr;
}

// False when the device has no such texture to give.
bool Upload(const VP6FrameInfo::Plane& plane, GfxTexture*& texture)
{
    // Textures are kept from picture to picture and made anew only when the size changes or the
    // last attempt got nothing from the device.
    if (texture &&
        (!texture->m_pOs || texture->m_width != plane.m_width || texture->m_height != plane.m_height))
        Release(texture);
    if (!texture)
        texture = GfxTexture::CreateLuminance(plane.m_width, plane.m_height);

    auto* const os = static_cast<IDirect3DTexture9*>(texture->m_pOs.Get());
    D3DLOCKED_RECT locked;
    if (!os || FAILED(os->LockRect(0, &locked, nullptr, 0)))
        return false;
    // The pitch may be larger than the width, so rows are stepped by it. With 4 rows, source rows
    // 3, 2, 1, 0 go to texture rows 0, 1, 2, 3.
    auto* row = static_cast<std::uint8_t*>(locked.pBits);
    for (std::uint32_t y = plane.m_height; y-- > 0; row += locked.Pitch) // videos lie upside down
        std::ranges::copy(plane.GetRow(y), row);
    os->UnlockRect(0);
    return true;
}
}

// A wide screen is filled. On one of 640 x 480, letterbox gives 640 x 360 at y = 60; without it
// the picture is 854 x 480 at x = -107, so its sides are cut off.
GfxRect VideoScreen::Place(const GfxRect& screen, bool isWide, bool letterbox)
{
    if (isWide)
        return screen;
    const int screenWidth = static_cast<int>(screen.width), screenHeight = static_cast<int>(screen.height);
    const int width = letterbox ? screenWidth : screenWidth * 854 / 640;
    const int height = letterbox ? screenHeight * 360 / 480 : screenHeight;
    return { screen.x + float((screenWidth - width) / 2), screen.y + float((screenHeight - height) / 2),
             float(width), float(height) };
}

void VideoScreen::Init()
{
    m_brightness = 0;
    m_letterbox = false;
    m_brightnessParam = Gfx::RegisterShaderConst("g_videobrightness", GFX_PARAM_FLOAT, 4);
    m_ring.Init("VideoPlayer", QuadVertexFormat, 0, 4, 2 * SlotCount);
    for (int i = 0; i < 3; ++i)
    {
        GfxSamplerEntry& binding = m_bindings[i] = {};
        GfxTexture::InitSamplerEntry(&binding);
        binding.m_param = Gfx::RegisterShaderConst(PlaneParams[i], GFX_PARAM_TEXTURE, 1);
        // Filtering at the border must not bring in texels from the opposite edge.
        std::ranges::fill(binding.m_sampler.m_address, GFX_ADDRESS_CLAMP);
    }
}

void VideoScreen::Shutdown()
{
    ReleaseTextures();
    m_ring.Term();
}

void VideoScreen::BeginFrame()
{
    // In frame 10 this is slot 1, last filled in frame 7. Left ready, that old picture would be
    // drawn if no new one came.
    m_slots[frameCounter % SlotCount].m_isReady = false;
}

void VideoScreen::UploadFrame(const VP6FrameInfo& frame)
{
    VideoFrameSlot& slot = m_slots[frameCounter % SlotCount];
    // All three planes have to arrive; if one fails, the rest are not tried and the frame is
    // black.
    slot.m_isReady = !frame.IsEmpty();
    for (int i = 0; i < 3 && slot.m_isReady; ++i)
        slot.m_isReady = Upload(frame.m_planes[i], slot.m_pPlanes[i]);
}

void VideoScreen::ReleaseTextures()
{
    for (VideoFrameSlot& slot : m_slots)
    {
        slot.m_isReady = false;
        for (GfxTexture*& texture : slot.m_pPlanes)
            Release(texture);
    }
}

void VideoScreen::DrawFrame(bool isBlanked)
{
    VideoFrameSlot& slot = m_slots[(frameCounter - 1) % SlotCount];
    // Taking the flag means that a picture is drawn once. It is taken even when blanked, so the
    // picture does not turn up afterwards.
    const bool hasPicture = std::exchange(slot.m_isReady, false) && !isBlanked;
    GfxRect screen;
    bool isValid;
    if (!Gfx::GetFrameBufferRect(&screen, &isValid))
        return;
    const GfxRect place = Place(screen, Gfx::IsWideScreen(), m_letterbox);

    const GfxStateScope states({ { r_depthTestEnable, 0 },
                                 { r_depthWriteEnable, 0 },
                                 { r_alphaBlendEnable, 0 },
                                 { r_depthFunc, GFX_CMP_ALWAYS },
                                 { r_polygonMode, GFX_FILL_SOLID },
                                 { r_shadeMode, 1 },
                                 { r_cullMode, GFX_CULL_NONE } });
    const GfxBuiltInShaders& shaders = Gfx::GetBuiltInShaders();
    Gfx::SetVertexShader(shaders.m_pScreenVS);
    if (!hasPicture)
    {
        Gfx::SetPixelShader(shaders.m_pColourPS);
        GfxUtils::DrawScreenQuad(m_ring, place.x, place.y, place.width, place.height, 0.5f, Black);
        return;
    }

    // The offset travels in the fourth component.
    Gfx::SetConst(m_brightnessParam, Vec4{ 0, 0, 0, m_brightness });
    for (int i = 0; i < 3; ++i)
    {
        m_bindings[i].m_pTexture = slot.m_pPlanes[i];
        Gfx::SetTexture(m_bindings[i].m_param, &m_bindings[i]);
    }
    Gfx::SetPixelShader(shaders.m_pVideoPS);
    GfxUtils::DrawScreenQuadSimple(m_ring, place.x, place.y, place.width, place.height);
}
