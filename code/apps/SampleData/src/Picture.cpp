/*
 * Turns painted pictures into textures, each stored in a pack as two linked pieces: a part for
 * video memory with a DDS header and the texels, and a GfxTexture record that describes the same
 * image and refers to that part. Plain and cube textures pass through AddFaces, which adds smaller
 * levels by halving; a volume keeps its layers at one level. Both ways end in AddImage, which
 * fills the record from the header, so the two agree on size and mip count.
 */
#include "SampleData/Picture.h"

#include "gfx/GfxTexture.h"

#include <algorithm>

// Paints row by row, so texel (x, y) lies at y * width + x. GetHalf and the copies into a pack
// rely on that order.
Picture::Picture(int width, int height, const std::function<std::uint32_t(int x, int y)>& paint)
    : m_width(width), m_height(height)
{
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            m_texels.push_back(paint(x, y));
}

Picture Picture::GetHalf() const
{
    // Clamping matters when a side is already 1: the second column or row of the square would lie
    // outside, so the edge is read twice. An odd side above 1 loses its last line instead: of 5
    // columns, 0 to 3 are read for a width of 2.
    const auto getTexel = [this](int x, int y)
    { return m_texels[std::min(y, m_height - 1) * m_width + std::min(x, m_width - 1)]; };
    return Picture(std::max(m_width / 2, 1), std::max(m_height / 2, 1),
                   [&](int x, int y)
                   {
                       std::uint32_t mean = 0;
                       for (int shift = 0; shift < 32; shift += 8)
                       {
                           // Starting at 2 rounds to the nearest: 10, 10, 11 and 11 give 44 / 4 =
                           // 11, not 10. Four times 255 still gives 255, so no channel spills into
                           // the next.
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
    std::uint32_t m_size = 124;
    std::uint32_t m_flags = 0x21007; // caps, height, width, pixel format, mip count
    std::uint32_t m_height;
    std::uint32_t m_width;
    std::uint32_t m_pitch = 0;
    std::uint32_t m_depth = 0;
    std::uint32_t m_mipCount;
    std::uint32_t m_unused[11] = {};
    std::uint32_t m_formatSize = 32;
    std::uint32_t m_formatFlags = 0x41; // RGB with alpha
    std::uint32_t m_fourCC = 0;
    std::uint32_t m_bits = 32;
    // Red, green, blue, alpha. They have to agree with GFX_FORMAT_A8R8G8B8 in the record and with
    // texels laid out as 0xAARRGGBB.
    std::uint32_t m_masks[4] = { 0xFF0000, 0xFF00, 0xFF, 0xFF000000 };
    std::uint32_t m_caps = 0x401008; // a texture with mip levels
    std::uint32_t m_caps2 = 0;
    std::uint32_t m_unused2[3] = {};
};
// The header is copied as raw bytes, so padding or a further field would shift the texels behind
// it. 128 is the magic's 4 bytes and the 124 of m_size.
static_assert(sizeof(DdsHeader) == 128);

void AddImage(PackWriter& pack, const std::string& name, DdsHeader header, std::uint32_t flags,
              const std::vector<std::uint32_t>& texels)
{
    PackPart image = pack.AddPart("TEX/" + name, { .m_heap = HEAP_VRAM });
    image.m_data.AddCopy(std::span<const DdsHeader>(&header, 1));
    image.m_data.AddCopy(texels);

    DataBlock& data = pack.Add(RESTYPE_TEXTURE, name);
    const Place<GfxTexture> texture = data.Add<GfxTexture>();
    data[texture].m_handle = {};
    data[texture].m_format = GFX_FORMAT_A8R8G8B8;
    data[texture].m_mipCount = header.m_mipCount;
    data[texture].m_width = header.m_width;
    data[texture].m_height = header.m_height;
    data[texture].m_depth = header.m_depth;
    // Read after both copies, so that it counts the header along with the texels.
    data[texture].m_sourceSize = static_cast<std::uint32_t>(image.m_data.GetBytes().size());
    data[texture].m_flags = flags;
    data.Refer(data[texture].m_pSource, image.m_name);
}

// Needs at least one face, and faces of equal size, since the header takes its measures from the
// first. Each face is followed by its own smaller levels before the next face begins, as DDS wants
// it.
void AddFaces(PackWriter& pack, const std::string& name, std::uint32_t flags,
              const std::vector<Picture>& faces)
{
    std::vector<std::uint32_t> texels;
    std::uint32_t mipCount = 0;
    for (const Picture& face : faces)
    {
        // Counted anew for each face, because the header wants the levels of one face and not
        // their sum.
        mipCount = 1;
        Picture level = face;
        const auto append = [&]
        { texels.insert(texels.end(), level.GetTexels().begin(), level.GetTexels().end()); };
        append();
        // Goes on until both sides are 1: a 4 x 2 picture is followed by 2 x 1 and 1 x 1, which
        // makes three levels and 8 + 2 + 1 = 11 texels.
        for (; level.GetWidth() > 1 || level.GetHeight() > 1; ++mipCount)
        {
            level = level.GetHalf();
            append();
        }
    }
    AddImage(pack, name,
             { .m_height = static_cast<std::uint32_t>(faces[0].GetHeight()),
               .m_width = static_cast<std::uint32_t>(faces[0].GetWidth()),
               .m_mipCount = mipCount },
             flags, texels);
}
}

void AddTexture(PackWriter& pack, const std::string& name, const Picture& picture)
{
    AddFaces(pack, name, 0, { picture });
}

void AddCubeTexture(PackWriter& pack, const std::string& name, const std::vector<Picture>& faces)
{
    AddFaces(pack, name, GFX_TEXTURE_CUBE, faces);
}

// Needs at least one layer, and layers of equal size: the first gives width and height, their
// number the depth.
void AddVolumeTexture(PackWriter& pack, const std::string& name, const std::vector<Picture>& layers)
{
    std::vector<std::uint32_t> texels;
    for (const Picture& layer : layers)
        texels.insert(texels.end(), layer.GetTexels().begin(), layer.GetTexels().end());
    DdsHeader header = { .m_height = static_cast<std::uint32_t>(layers[0].GetHeight()),
                         .m_width = static_cast<std::uint32_t>(layers[0].GetWidth()),
                         .m_depth = static_cast<std::uint32_t>(layers.size()),
                         .m_mipCount = 1 };
    header.m_flags |= 0x800000; // depth
    header.m_caps2 = 0x200000;  // a volume
    AddImage(pack, name, header, GFX_TEXTURE_VOLUME, texels);
}
