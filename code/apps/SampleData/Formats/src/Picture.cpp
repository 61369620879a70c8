/*
 * Turns pictures into texture chunks, each a GfxTexture record that goes with a DDS image of
 * 32-bit texels. MakeImage builds the header and the chain of halved levels, and AddRecord derives
 * the record from that image, so the two agree. AddWithImage stores the image as a part in the
 * video memory heap and makes the record refer to it. Streamed textures instead keep the image in
 * a chunk of its own, tied to the record only by its name.
 */
#include "SampleData/Formats/Picture.h"

#include "gfx/GfxTexture.h"

#include <algorithm>

Picture::Picture(int width, int height, const std::function<std::uint32_t(int x, int y)>& paint)
    : m_width(width), m_height(height)
{
    // Texels are painted row by row, which gives the index y * width + x that GetHalf relies on.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            m_texels.push_back(paint(x, y));
}

Picture Picture::GetHalf() const
{
    // Clamping matters once a side is down to 1: the second sample at 2 * 0 + 1 then falls back to
    // texel 0.
    const auto getTexel = [this](int x, int y)
    { return m_texels[std::min(y, m_height - 1) * m_width + std::min(x, m_width - 1)]; };
    return Picture(std::max(m_width / 2, 1), std::max(m_height / 2, 1),
                   [&](int x, int y)
                   {
                       // Each 8-bit channel is averaged by itself over a square of four texels, so
                       // that no carry spills into its neighbour.
                       std::uint32_t mean = 0;
                       for (int shift = 0; shift < 32; shift += 8)
                       {
                           // Starting at 2 rounds to the nearest value: samples 0, 0, 1, 1 give (2
                           // + 2) / 4 = 1. Four times 255 still gives 255.
                           std::uint32_t sum = 2;
                           for (int i = 0; i < 4; ++i)
                               sum += getTexel(2 * x + i % 2, 2 * y + i / 2) >> shift & 255;
                           mean |= sum / 4 << shift;
                       }
                       return mean;
                   });
}

namespace
{
// The head of a DDS file.
struct DdsHeader
{
    std::uint32_t m_magic = 0x20534444; // "DDS "
    // Does not count the magic word before it, hence 124 in a header of 128 bytes.
    std::uint32_t m_size = 124;
    std::uint32_t m_flags = 0x21007; // caps, height, width, pixel format, mip count
    std::uint32_t m_height;
    std::uint32_t m_width;
    std::uint32_t m_pitch = 0;
    std::uint32_t m_depth = 0;
    std::uint32_t m_mipCount = 0;
    std::uint32_t m_unused[11] = {};
    std::uint32_t m_formatSize = 32;
    std::uint32_t m_formatFlags = 0x41; // RGB with alpha
    std::uint32_t m_fourCC = 0;
    std::uint32_t m_bits = 32;
    // Red, green, blue and alpha in this order, matching the A8R8G8B8 format in the record.
    std::uint32_t m_masks[4] = { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 };
    std::uint32_t m_caps = 0x401008; // a texture with mip levels
    std::uint32_t m_caps2 = 0;
    std::uint32_t m_unused2[3] = {};
};
// Texels follow straight after the header, so a change in its size would shift the whole image.
static_assert(sizeof(DdsHeader) == 128);

struct Image
{
    DdsHeader m_header;
    std::vector<std::uint32_t> m_texels;
};

// The record, without its reference to the image.
Place<GfxTexture> AddRecord(DataBlock& data, const Image& image, std::uint32_t flags)
{
    const Place<GfxTexture> place = data.Add<GfxTexture>();
    GfxTexture& texture = data[place];
    texture.m_handle = {};
    texture.m_format = GFX_FORMAT_A8R8G8B8;
    texture.m_mipCount = image.m_header.m_mipCount;
    texture.m_width = image.m_header.m_width;
    texture.m_height = image.m_header.m_height;
    texture.m_depth = image.m_header.m_depth;
    // Header and texels in bytes: a 4 by 4 picture with all its levels has 16 + 4 + 1 = 21 texels,
    // so 128 + 84 = 212.
    texture.m_sourceSize = static_cast<std::uint32_t>(sizeof(DdsHeader) + image.m_texels.size() * 4);
    texture.m_flags = flags;
    return place;
}

void AddImage(DataBlock& data, const Image& image)
{
    data.AddCopy(std::span<const DdsHeader>(&image.m_header, 1));
    data.AddCopy(image.m_texels);
}

void AddWithImage(PackWriter& pack, const std::string& name, const Image& image, std::uint32_t flags)
{
    PackPart part = pack.AddPart("TEX/" + name, { .m_heap = HEAP_VRAM });
    AddImage(part.m_data, image);
    DataBlock& data = pack.Add(RESTYPE_TEXTURE, name);
    // AddRecord runs as part of the argument, so the record exists before its source field is made
    // a reference.
    data.Refer(data[AddRecord(data, image, flags)].m_pSource, part.m_name);
}

// Face after face, each with all its levels.
Image MakeImage(const std::vector<Picture>& faces, std::uint32_t maxLevels = 32)
{
    // The first face sets the size for all, so there must be at least one and the others must
    // match it.
    Image image = { { .m_height = static_cast<std::uint32_t>(faces[0].GetHeight()),
                      .m_width = static_cast<std::uint32_t>(faces[0].GetWidth()) },
                    {} };
    for (const Picture& face : faces)
    {
        // Starts again for each face, because the header holds the levels of a single face and not
        // their sum.
        image.m_header.m_mipCount = 1;
        Picture level = face;
        const auto append = [&]
        { image.m_texels.insert(image.m_texels.end(), level.GetTexels().begin(), level.GetTexels().end()); };
        append();
        // Ends at a single texel or at maxLevels: 8 by 2 gives 4 by 1, 2 by 1 and 1 by 1, so four
        // levels in all.
        for (; (level.GetWidth() > 1 || level.GetHeight() > 1) && image.m_header.m_mipCount < maxLevels;
             ++image.m_header.m_mipCount)
        {
            level = level.GetHalf();
            append();
        }
    }
    return image;
}
}

void AddTexture(PackWriter& pack, const std::string& name, const Picture& picture, std::uint32_t flags)
{
    AddWithImage(pack, name, MakeImage({ picture }), flags);
}

void AddScreenTexture(PackWriter& pack, const std::string& name, const Picture& picture)
{
    // Keeps at most three levels, the full size included.
    AddWithImage(pack, name, MakeImage({ picture }, 3), 0);
}

void AddStreamedTexture(PackWriter& pack, const std::string& name, const Picture& picture)
{
    const Image image = MakeImage({ picture });
    AddRecord(pack.Add(RESTYPE_TEXTURE, name), image, 0);
    AddImage(pack.Add(name + ":vram", { .m_heap = HEAP_VRAM }), image);
}

void AddCubeTexture(PackWriter& pack, const std::string& name, const std::vector<Picture>& faces)
{
    // The flag in the record is what marks the cube; the header is the same as for a flat picture.
    AddWithImage(pack, name, MakeImage(faces), GFX_TEXTURE_CUBE);
}

void AddVolumeTexture(PackWriter& pack, const std::string& name, const std::vector<Picture>& layers)
{
    // Volumes get a single level with the layers stored one after another. There must be at least
    // one layer, and all must have the size of the first.
    Image image = { { .m_height = static_cast<std::uint32_t>(layers[0].GetHeight()),
                      .m_width = static_cast<std::uint32_t>(layers[0].GetWidth()),
                      .m_depth = static_cast<std::uint32_t>(layers.size()),
                      .m_mipCount = 1 },
                    {} };
    image.m_header.m_flags |= 0x800000; // it has a depth
    image.m_header.m_caps2 = 0x200000;  // a volume
    for (const Picture& layer : layers)
        image.m_texels.insert(image.m_texels.end(), layer.GetTexels().begin(), layer.GetTexels().end());
    AddWithImage(pack, name, image, GFX_TEXTURE_VOLUME);
}
