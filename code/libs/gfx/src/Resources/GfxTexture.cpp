/*
 * Makes Direct3D 9 textures from DDS images held in memory. CreateFromMemory picks a cube, volume
 * or plain texture by the flags; cube and plain ones are filled level by level through
 * ImageReader, while D3DX reads volumes by itself. Levels decides whether the largest level is
 * dropped for reduced quality, and the reader must then step over that level's bytes. Formats are
 * indices into one table, which gives both the Direct3D format and the texel size that LevelSize
 * computes with.
 */
#include "gfx/GfxTexture.h"

#include "Base/MemMgr.h"
#include "GameSys/EngConfigMgr.h"
#include "gfx/Gfx.h"
#include "gfx/src/GfxLocal.h"

#include <algorithm>
#include <cstring>
#include <d3dx9.h>

namespace
{
// One row of the format table. Compressed formats are measured in blocks by LevelSize, which does
// not use m_bits for them.
struct Format
{
    std::uint32_t m_d3dFormat;
    std::uint32_t m_bits; // of a texel
};

// In the order of their index, from 1. Those without a D3DFMT_ name belong to other platforms; no texture can
// be made of them here.
constexpr Format s_formats[] = {
    { D3DFMT_L8, 8 },
    { std::uint32_t(-1), 8 },
    { D3DFMT_A1R5G5B5, 16 },
    { D3DFMT_A4R4G4B4, 16 },
    { D3DFMT_R5G6B5, 16 },
    { D3DFMT_X1R5G5B5, 16 },
    { std::uint32_t(-4094), 16 },
    { std::uint32_t(-4096), 16 },
    { D3DFMT_D16, 16 },
    { D3DFMT_R16F, 16 },
    { D3DFMT_L16, 16 },
    { std::uint32_t(-4093), 16 },
    { D3DFMT_A8R8G8B8, 32 },
    { D3DFMT_D24S8, 32 },
    { D3DFMT_D24FS8, 32 },
    { D3DFMT_G16R16, 32 },
    { D3DFMT_R32F, 32 },
    { D3DFMT_X8R8G8B8, 32 },
    { D3DFMT_G16R16F, 32 },
    { D3DFMT_A16B16G16R16F, 64 },
    { D3DFMT_A32B32G32R32F, 128 },
    { std::uint32_t(-4095), 16 },
    { D3DFMT_V8U8, 16 },
    { D3DFMT_G8R8_G8B8, 0 },
    { D3DFMT_R8G8_B8G8, 0 },
    { D3DFMT_DXT1, 4 },
    { D3DFMT_DXT3, 8 },
    { D3DFMT_DXT5, 8 },
    { 306, 8 },
    { 281, 16 },
    { 282, 16 },
    { 279, 16 },
    { 280, 16 },
    { std::uint32_t(-3838), 16 },
    { std::uint32_t(-3840), 16 },
    { 336, 16 },
    { 367, 16 },
    { 337, 16 },
    { std::uint32_t(-3837), 16 },
    { 277, 32 },
    { 331, 32 },
    { 339, 32 },
    { 290, 32 },
    { 370, 32 },
    { 278, 32 },
    { 368, 32 },
    { 369, 64 },
    { 372, 128 },
    { std::uint32_t(-3839), 16 },
    { 316, 16 },
    { MAKEFOURCC('G', 'S', 'G', 'B'), 0 },
    { MAKEFOURCC('R', 'G', 'B', 'G'), 0 },
    { D3DFMT_A8L8, 4 },
    { std::uint32_t(-1), 8 },
};
// A format number is a position in the table, so a row added or removed in the middle would shift
// the meaning of all those after it.
static_assert(std::size(s_formats) == 54);

const Format* FindFormat(std::uint32_t format)
{
    // Numbers start at 1: format 1 is the first row and 54 the last. For 0 or 55 the result is
    // null, from which TexelBits makes 0 and GetD3DFormat makes D3DFMT_UNKNOWN.
    return format >= 1 && format <= std::size(s_formats) ? &s_formats[format - 1] : nullptr;
}

// The texels of a DDS image, level after level. An image that ends too early gives no more rows.
class ImageReader
{
public:
    explicit ImageReader(const GfxTexture& texture)
        : m_format(texture.m_format), m_d3dFormat(GfxTexture::GetD3DFormat(texture.m_format))
    {
        // A DDS file begins with four bytes of magic, then a header whose first field is its own
        // size. With the usual 124 the texels start at byte 128.
        std::uint32_t headerSize;
        memcpy(&headerSize, texture.m_pSource + 4, 4);
        m_pAt = texture.m_pSource + 4 + headerSize;
        // Some images come without their size.
        const std::uint64_t size = texture.m_sourceSize;
        // With an unknown size the limit is as good as none, and the dimensions alone decide how
        // much is read. Otherwise the header is taken off, and the minimum keeps an image shorter
        // than its header at 0 instead of wrapping round.
        m_left = size == 0 ? ~0ull : size - std::min<std::uint64_t>(size, 4ull + headerSize);
    }

    // Moves past a level without copying it, so that the next read starts at the right byte.
    void SkipLevel(std::uint32_t width, std::uint32_t height)
    {
        std::uint32_t rowBytes;
        std::uint32_t rowCount;
        GfxTexture::LevelSize(width, height, m_d3dFormat, m_format, &rowBytes, &rowCount);
        Take(std::uint64_t(rowBytes) * rowCount);
    }

    void ReadLevel(std::uint32_t width, std::uint32_t height, const D3DLOCKED_RECT& target)
    {
        std::uint32_t rowBytes;
        std::uint32_t rowCount;
        GfxTexture::LevelSize(width, height, m_d3dFormat, m_format, &rowBytes, &rowCount);
        // Rows lie close together in the image but Pitch bytes apart in the locked level, so they
        // are copied one at a time.
        char* row = static_cast<char*>(target.pBits);
        for (std::uint32_t i = 0; i < rowCount; ++i, row += target.Pitch)
            if (const std::uint8_t* source = Take(rowBytes))
                memcpy(row, source, rowBytes);
    }

private:
    // Hands out the next bytes and moves on, or returns null if too few are left.
    const std::uint8_t* Take(std::uint64_t size)
    {
        if (size > m_left)
        {
            // Once a request does not fit, nothing is left for smaller ones after it either.
            // Otherwise a later, smaller level could be filled with bytes from the wrong place.
            m_left = 0;
            return nullptr;
        }
        const std::uint8_t* const taken = m_pAt;
        m_pAt += size;
        m_left -= size;
        return taken;
    }

    std::uint32_t m_format;
    std::uint32_t m_d3dFormat;
    const std::uint8_t* m_pAt;
    std::uint64_t m_left;
};

std::uint32_t Halve(std::uint32_t size)
{
    // Sizes stop at 1, as in a mip chain: 5, 2, 1, 1. A long narrow texture goes on halving its
    // other side.
    return std::max(size / 2, 1u);
}

// What is made of an image: all of it, or with reduced quality all but the largest level.
struct Levels
{
    explicit Levels(const GfxTexture& texture)
        : m_width(texture.m_width), m_height(texture.m_height), m_count(texture.m_mipCount), m_skipped(false)
    {
        int quality = 0;
        EngConfigMgr::GetInt(&quality, "quality");
        // Only images with more than three levels lose one: 1024 x 512 with 11 levels becomes 512
        // x 256 with 10, while one with 3 stays whole.
        if (quality == 2 && m_count > 3)
        {
            m_width = Halve(m_width);
            m_height = Halve(m_height);
            --m_count;
            m_skipped = true;
        }
    }

    std::uint32_t m_width;
    std::uint32_t m_height;
    std::uint32_t m_count;
    bool m_skipped;
};

// Lock and unlock a level: of a texture, or of one face of a cube.
template<class LockLevel, class UnlockLevel>
void FillLevels(const GfxTexture& texture, const Levels& levels, ImageReader* reader, LockLevel lock,
                UnlockLevel unlock)
{
    // The dropped level still comes first in the image, at its full size, and has to be passed
    // over before the smaller ones.
    if (levels.m_skipped)
        reader->SkipLevel(texture.m_width, texture.m_height);
    std::uint32_t width = levels.m_width;
    std::uint32_t height = levels.m_height;
    for (std::uint32_t level = 0; level < levels.m_count; ++level)
    {
        D3DLOCKED_RECT rect;
        // A level that cannot be locked is skipped in the image as well, or all the levels after
        // it would be read from the wrong bytes.
        if (SUCCEEDED(lock(level, &rect)))
        {
            reader->ReadLevel(width, height, rect);
            unlock(level);
        }
        else
            reader->SkipLevel(width, height);
        width = Halve(width);
        height = Halve(height);
    }
}

HRESULT CreateCube(GfxTexture* texture)
{
    const Levels levels(*texture);
    IDirect3DCubeTexture9* cube = nullptr;
    const HRESULT result = Gfx::GetDevice()->CreateCubeTexture(
        levels.m_width, levels.m_count, 0,
        static_cast<D3DFORMAT>(GfxTexture::GetD3DFormat(texture->m_format)), D3DPOOL_MANAGED, &cube, nullptr);
    if (FAILED(result))
        return result;
    // One reader serves all six faces. A DDS cube stores each face with its whole chain of levels,
    // in the order of D3DCUBEMAP_FACES, so the reader must not start afresh between them.
    ImageReader reader(*texture);
    for (int i = 0; i < 6; ++i)
    {
        const auto face = static_cast<D3DCUBEMAP_FACES>(i);
        FillLevels(
            *texture, levels, &reader,
            [&](std::uint32_t level, D3DLOCKED_RECT* rect)
            { return cube->LockRect(face, level, rect, nullptr, 0); },
            [&](std::uint32_t level) { cube->UnlockRect(face, level); });
    }
    texture->m_pOs = cube;
    return result;
}

HRESULT CreateVolume(GfxTexture* texture)
{
    IDirect3DVolumeTexture9* volume = nullptr;
    // D3DX parses the header and fills the levels here, so the quality setting has no effect on
    // volumes.
    const HRESULT result = D3DXCreateVolumeTextureFromFileInMemoryEx(
        Gfx::GetDevice(), texture->m_pSource, texture->m_sourceSize, texture->m_width, texture->m_height,
        texture->m_depth, texture->m_mipCount, 0,
        static_cast<D3DFORMAT>(GfxTexture::GetD3DFormat(texture->m_format)), D3DPOOL_MANAGED, D3DX_DEFAULT,
        D3DX_DEFAULT, 0, nullptr, nullptr, &volume);
    if (SUCCEEDED(result))
        texture->m_pOs = volume;
    return result;
}

HRESULT CreatePlain(GfxTexture* texture)
{
    const Levels levels(*texture);
    IDirect3DTexture9* plain = nullptr;
    const HRESULT result =
        Gfx::GetDevice()->CreateTexture(levels.m_width, levels.m_height, levels.m_count, 0,
                                        static_cast<D3DFORMAT>(GfxTexture::GetD3DFormat(texture->m_format)),
                                        D3DPOOL_MANAGED, &plain, nullptr);
    if (FAILED(result))
        return result;
    ImageReader reader(*texture);
    FillLevels(
        *texture, levels, &reader,
        [&](std::uint32_t level, D3DLOCKED_RECT* rect) { return plain->LockRect(level, rect, nullptr, 0); },
        [&](std::uint32_t level) { plain->UnlockRect(level); });
    // Set only after creation succeeded; on failure m_pOs is left as it was.
    texture->m_pOs = plain;
    return result;
}
}

long GfxTexture::CreateFromMemory()
{
    if (!m_pSource)
        return D3DERR_INVALIDCALL;
    HRESULT result;
    // The cube flag goes before the volume flag if both are set.
    if (m_flags & GFX_TEXTURE_CUBE)
        result = CreateCube(this);
    else if (m_flags & GFX_TEXTURE_VOLUME)
        result = CreateVolume(this);
    else
        result = CreatePlain(this);
    if (FAILED(result))
        LogHook("Error creating a texture of %u x %u, format %u: %s\n", m_width, m_height, m_format,
                Gfx::GetErrorText(result));
    return result;
}

// Makes a texture of a single level with one byte per texel. Its texels are not filled here.
GfxTexture* GfxTexture::CreateLuminance(std::uint32_t width, std::uint32_t height)
{
    GfxTexture* const texture =
        static_cast<GfxTexture*>(MemMgr::Alloc(16, sizeof(GfxTexture), "Gfx:GfxTexture", HEAP_MAIN));
    *texture = {};
    texture->m_format = GFX_FORMAT_L8;
    texture->m_width = width;
    texture->m_height = height;
    // Stays null if creation fails; binding such a texture to a sampler then shows the default
    // one.
    IDirect3DTexture9* os = nullptr;
    Gfx::GetDevice()->CreateTexture(width, height, 1, 0, D3DFMT_L8, D3DPOOL_MANAGED, &os, nullptr);
    texture->m_pOs = os;
    return texture;
}

void GfxTexture::LevelSize(std::uint32_t width, std::uint32_t height, std::uint32_t d3dFormat,
                           std::uint32_t format, std::uint32_t* rowBytes, std::uint32_t* rowCount)
{
    // Blocks are 4 x 4 texels. A side of 1 to 3 texels still takes one block, 16 take 4, and 0
    // takes none.
    const auto countBlocks = [](std::uint32_t texels)
    { return texels > 3 ? texels / 4 : std::min(texels, 1u); };
    switch (d3dFormat)
    {
    // Rows are rows of blocks here. A DXT1 level of 64 x 32 has 16 blocks of 8 bytes in a row, so
    // 128 bytes, and 8 rows; the other DXT formats need 16 bytes a block.
    case D3DFMT_DXT1:
        *rowBytes = countBlocks(width) * 8;
        *rowCount = countBlocks(height);
        break;
    case D3DFMT_DXT2:
    case D3DFMT_DXT3:
    case D3DFMT_DXT4:
    case D3DFMT_DXT5:
        *rowBytes = countBlocks(width) * 16;
        *rowCount = countBlocks(height);
        break;
    // Bits are rounded up to whole bytes: 3 texels of 16 bits give (48 + 7) / 8 = 6. An unknown
    // format has 0 bits and so gives empty rows.
    default:
        *rowBytes = (width * TexelBits(format) + 7) / 8;
        *rowCount = height;
    }
}

std::uint32_t GfxTexture::TexelBits(std::uint32_t format)
{
    const Format* const found = FindFormat(format);
    return found ? found->m_bits : 0;
}

std::uint32_t GfxTexture::GetD3DFormat(std::uint32_t format)
{
    const Format* const found = FindFormat(format);
    return found ? found->m_d3dFormat : std::uint32_t(D3DFMT_UNKNOWN);
}

void GfxTexture::InitSamplerEntry(GfxSamplerEntry* entry)
{
    // Replaces the whole sampler state, and members not named here take their defaults. The
    // entry's texture pointer is not touched.
    entry->m_sampler = {
        .m_borderColour = 0x01010101,
        .m_unused7 = 12,
        .m_maxAnisotropy = 1,
        .m_minFilter = GFX_FILTER_LINEAR,
        .m_magFilter = GFX_FILTER_LINEAR,
        .m_mipFilter = GFX_FILTER_LINEAR,
    };
}
