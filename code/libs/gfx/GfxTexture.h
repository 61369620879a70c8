#pragma once

#include "Base/Ptr32.h"
#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

struct IDirect3DBaseTexture9;
struct GfxSamplerEntry;

// The formats that texture code writes by name; loaded textures use more of them.
enum GfxFormat : std::uint32_t
{
    GFX_FORMAT_L8 = 1,
    GFX_FORMAT_R5G6B5 = 5,
    GFX_FORMAT_A8R8G8B8 = 13,
    GFX_FORMAT_D24S8 = 14,
    GFX_FORMAT_R32F = 17,
    GFX_FORMAT_X8R8G8B8 = 18,
    GFX_FORMAT_DXT1 = 26,
    GFX_FORMAT_DXT3 = 27,
    GFX_FORMAT_DXT5 = 28,
};

enum GfxTextureFlags : std::uint32_t
{
    GFX_TEXTURE_CUBE = 1,
    GFX_TEXTURE_VOLUME = 2,
};

// A texture: its image, which lies inside loaded data, and the Direct3D texture made from it. Render targets
// are described by the same record, without an image.
struct GfxTexture
{
    GDBHandle m_handle;
    std::uint32_t m_format; // GfxFormat; the record of a render target holds the D3DFORMAT here
    std::uint32_t m_mipCount;
    std::uint32_t m_width;
    std::uint32_t m_height;
    std::uint32_t m_depth;
    std::uint32_t m_sourceSize;          // in bytes
    std::uint32_t m_flags;               // GfxTextureFlags
    Ptr32<const std::uint8_t> m_pSource; // a DDS image
    Ptr32<IDirect3DBaseTexture9> m_pOs;  // null until created; its owner releases it
    std::uint32_t m_reserved[3];

    // Creates the Direct3D texture, without the largest level when the quality setting asks for that. Device
    // resets leave it alone. Returns the HRESULT; a negative one leaves m_pOs null.
    long CreateFromMemory();

    // A texture of one byte a texel, for the planes of a video picture. The caller releases m_pOs and frees
    // the record (HEAP_MAIN).
    static GfxTexture* CreateLuminance(std::uint32_t width, std::uint32_t height);

    // The bytes of one row and the number of rows of a mip level; rows of blocks for compressed formats.
    static void LevelSize(std::uint32_t width, std::uint32_t height, std::uint32_t d3dFormat,
                          std::uint32_t format, std::uint32_t* rowBytes, std::uint32_t* rowCount);
    static std::uint32_t TexelBits(std::uint32_t format); // 0 for unknown formats
    static std::uint32_t GetD3DFormat(std::uint32_t format);

    // Wrapped addresses and linear filters; the texture and the parameter stay as they are.
    static void InitSamplerEntry(GfxSamplerEntry* entry);
};
static_assert(sizeof(GfxTexture) == 56);
static_assert(offsetof(GfxTexture, m_format) == 8);
static_assert(offsetof(GfxTexture, m_flags) == 32);
static_assert(offsetof(GfxTexture, m_pSource) == 36);
static_assert(offsetof(GfxTexture, m_pOs) == 40);

enum GfxAddressMode : std::uint32_t
{
    GFX_ADDRESS_WRAP,
    GFX_ADDRESS_MIRROR,
    GFX_ADDRESS_CLAMP,
    GFX_ADDRESS_BORDER,
    GFX_ADDRESS_CLAMP_TO_EDGE, // the same as CLAMP here
};

enum GfxFilter : std::uint32_t
{
    GFX_FILTER_NONE,
    GFX_FILTER_POINT,
    GFX_FILTER_LINEAR,
};

// How a texture is sampled.
struct GfxSamplerDesc
{
    std::uint32_t m_address[3]; // GfxAddressMode, for u, v and w
    std::uint32_t m_unused3;
    std::uint32_t m_unused4;
    std::uint32_t m_borderColour; // ARGB
    std::uint32_t m_set;
    std::uint32_t m_unused7;
    std::uint32_t m_maxMipLevel;
    std::uint32_t m_maxAnisotropy;
    float m_mipLodBias;
    std::uint32_t m_minFilter; // GfxFilter, and the next two
    std::uint32_t m_magFilter;
    std::uint32_t m_mipFilter;
};
static_assert(sizeof(GfxSamplerDesc) == 56);

// A texture bound to a shader parameter, with the way it is sampled: the value of a texture parameter is the
// address of one of these (Gfx::SetTexture). It must live until it has been drawn with.
struct GfxSamplerEntry
{
    std::int32_t m_param; // in stored materials the parameter's name, until they are resolved
    Ptr32<GfxTexture> m_pTexture;
    std::uint32_t m_unused[2];
    GfxSamplerDesc m_sampler;
};
static_assert(sizeof(GfxSamplerEntry) == 72);
static_assert(offsetof(GfxSamplerEntry, m_sampler) == 16);

namespace Gfx
{
// Stands in for every missing texture.
const GfxSamplerEntry& GetDefaultSamplerEntry();
}
