#include "gfx/GfxTexture.h"

#include "gfx/GfxBuffers.h"
#include "gfx/GfxShader.h"
#include "gfx/tests/GfxDeviceTest.h"

#include <cstring>
#include <vector>

namespace
{
// A DDS image whose texels count up, 4 bytes each.
std::vector<std::uint8_t> MakeImage(std::uint32_t texelCount)
{
    constexpr std::uint32_t HeaderSize = 124;
    std::vector<std::uint32_t> words(1 + HeaderSize / 4 + texelCount);
    words[0] = 0x20534444;
    words[1] = HeaderSize;
    for (std::uint32_t i = 0; i < texelCount; ++i)
        words[1 + HeaderSize / 4 + i] = i;
    const auto* const bytes = reinterpret_cast<const std::uint8_t*>(words.data());
    return { bytes, bytes + words.size() * 4 };
}

template<class Texture, class... Face>
std::uint32_t ReadTexel(IDirect3DBaseTexture9* texture, int level, int x, int y, Face... face)
{
    D3DLOCKED_RECT rect;
    Texture* const typed = static_cast<Texture*>(texture);
    typed->LockRect(face..., level, &rect, nullptr, D3DLOCK_READONLY);
    const std::uint32_t texel =
        reinterpret_cast<std::uint32_t*>(static_cast<char*>(rect.pBits) + y * rect.Pitch)[x];
    typed->UnlockRect(face..., level);
    return texel;
}

class GfxTextureDeviceTest : public GfxDeviceTest
{
};
}

TEST(GfxTexture, KnowsTheSizeOfALevel)
{
    const struct
    {
        GfxFormat format;
        std::uint32_t width, height, rowBytes, rowCount;
    } cases[] = {
        { GFX_FORMAT_DXT1, 256, 256, 512, 64 }, { GFX_FORMAT_DXT5, 2, 2, 16, 1 },
        { GFX_FORMAT_DXT3, 8, 4, 32, 1 },       { GFX_FORMAT_A8R8G8B8, 5, 3, 20, 3 },
        { GFX_FORMAT_L8, 7, 1, 7, 1 },          { GFX_FORMAT_R5G6B5, 3, 2, 6, 2 },
    };
    for (const auto& c : cases)
    {
        std::uint32_t rowBytes;
        std::uint32_t rowCount;
        GfxTexture::LevelSize(c.width, c.height, GfxTexture::GetD3DFormat(c.format), c.format, &rowBytes,
                              &rowCount);
        EXPECT_EQ(rowBytes, c.rowBytes) << c.format;
        EXPECT_EQ(rowCount, c.rowCount) << c.format;
    }
}

TEST_F(GfxTextureDeviceTest, FillsLevelAfterLevel)
{
    // 8 x 2, 4 x 1, 2 x 1 and 1 x 1 texels.
    const std::vector<std::uint8_t> image = MakeImage(23);
    GfxTexture texture = { .m_format = GFX_FORMAT_A8R8G8B8, .m_mipCount = 4, .m_width = 8, .m_height = 2 };
    texture.m_pSource = image.data();
    texture.m_sourceSize = image.size();
    ASSERT_GE(texture.CreateFromMemory(), 0);
    EXPECT_EQ(ReadTexel<IDirect3DTexture9>(texture.m_pOs, 0, 7, 1), 15u);
    EXPECT_EQ(ReadTexel<IDirect3DTexture9>(texture.m_pOs, 1, 3, 0), 19u);
    EXPECT_EQ(ReadTexel<IDirect3DTexture9>(texture.m_pOs, 3, 0, 0), 22u);
    texture.m_pOs->Release();

    // What the image lacks stays empty.
    texture.m_sourceSize -= 4;
    ASSERT_GE(texture.CreateFromMemory(), 0);
    EXPECT_EQ(ReadTexel<IDirect3DTexture9>(texture.m_pOs, 2, 1, 0), 21u);
    EXPECT_EQ(ReadTexel<IDirect3DTexture9>(texture.m_pOs, 3, 0, 0), 0u);
    texture.m_pOs->Release();

    texture.m_pOs = nullptr;
    texture.m_format = 2;
    EXPECT_LT(texture.CreateFromMemory(), 0);
    EXPECT_FALSE(texture.m_pOs);
}

TEST_F(GfxTextureDeviceTest, FillsCubesFaceAfterFace)
{
    const std::vector<std::uint8_t> image = MakeImage(6 * 5);
    GfxTexture texture = { .m_format = GFX_FORMAT_A8R8G8B8,
                           .m_mipCount = 2,
                           .m_width = 2,
                           .m_height = 2,
                           .m_flags = GFX_TEXTURE_CUBE };
    texture.m_pSource = image.data();
    texture.m_sourceSize = image.size();
    ASSERT_GE(texture.CreateFromMemory(), 0);
    for (int face = 0; face < 6; ++face)
        for (int level = 0; level < 2; ++level)
            EXPECT_EQ(ReadTexel<IDirect3DCubeTexture9>(texture.m_pOs, level, 0, 0, D3DCUBEMAP_FACES(face)),
                      face * 5u + level * 4u);
    texture.m_pOs->Release();
}

TEST_F(GfxTextureDeviceTest, VideoPlanesGiveTheirColours)
{
    const struct
    {
        std::uint8_t yuv[3];
        std::uint32_t rgb;
    } cases[] = {
        { { 16, 128, 128 }, 0x000000 }, { { 235, 128, 128 }, 0xFFFFFF }, { { 126, 128, 128 }, 0x808080 },
        { { 82, 90, 240 }, 0xFF0000 },  { { 145, 54, 34 }, 0x00FF00 },
    };
    const char* const names[] = { "g_TexY", "g_TexU", "g_TexV" };
    GfxTexture* planes[3];
    GfxSamplerEntry entries[3] = {};
    for (int i = 0; i < 3; ++i)
    {
        planes[i] = GfxTexture::CreateLuminance(4, 4);
        GfxTexture::InitSamplerEntry(&entries[i]);
        entries[i].m_pTexture = planes[i];
    }
    GfxDB ring;
    ring.Init("test", 5, 0, 4, 2);
    for (const auto& c : cases)
    {
        Gfx::BeginFrame(true);
        for (int i = 0; i < 3; ++i)
        {
            D3DLOCKED_RECT rect;
            auto* const texture = static_cast<IDirect3DTexture9*>(planes[i]->m_pOs.Get());
            texture->LockRect(0, &rect, nullptr, 0);
            for (int row = 0; row < 4; ++row)
                memset(static_cast<char*>(rect.pBits) + row * rect.Pitch, c.yuv[i], 4);
            texture->UnlockRect(0);
            Gfx::SetTexture(Gfx::RegisterShaderConst(names[i], GFX_PARAM_TEXTURE, 1), &entries[i]);
        }
        const float none[4] = {};
        Gfx::SetConst(Gfx::RegisterShaderConst("g_videobrightness", GFX_PARAM_FLOAT, 4), none);
        Gfx::SetVertexShader(Gfx::GetBuiltInShaders().m_pScreenVS);
        Gfx::SetPixelShader(Gfx::GetBuiltInShaders().m_pVideoPS);
        const float screen[4][6] = { { -1, 1 }, { 1, 1 }, { -1, -1 }, { 1, -1 } };
        ring.WriteQuad(screen);
        Gfx::DrawPrimitive(ring.Bind(), GFX_PRIM_TRIANGLESTRIP, 0);
        const std::uint32_t pixel = ReadPixel(100, 100);
        for (const int shift : { 0, 8, 16 })
            EXPECT_NEAR(int(pixel >> shift & 0xFF), int(c.rgb >> shift & 0xFF), 3) << std::hex << pixel;
        Gfx::EndFrame();
    }
    ring.Term();
    for (GfxTexture* plane : planes)
    {
        plane->m_pOs->Release();
        MemMgr::Free(plane, HEAP_MAIN);
    }
}
