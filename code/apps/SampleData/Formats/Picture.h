#pragma once

#include "SampleData/Formats/PackWriter.h"

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

// A picture of ARGB texels, painted by a function:
//
//     AddTexture(pack, "chequers", Picture(64, 64, [](int x, int y) { return (x ^ y) & 8 ? 0xFF202020 : ~0u;
//     }));
class Picture
{
public:
    Picture(int width, int height, const std::function<std::uint32_t(int x, int y)>& paint);
    explicit Picture(std::uint32_t colour) : Picture(1, 1, [colour](int, int) { return colour; }) {}

    int GetWidth() const { return m_width; }
    int GetHeight() const { return m_height; }
    const std::vector<std::uint32_t>& GetTexels() const { return m_texels; }
    Picture GetHalf() const; // of the size

private:
    int m_width;
    int m_height;
    std::vector<std::uint32_t> m_texels;
};

// "TEX:" resources with all their mip levels. Sizes must be powers of 2.
void AddTexture(PackWriter& pack, const std::string& name, const Picture& picture, std::uint32_t flags = 0);
// With so few levels that a low quality setting leaves it sharp: for what is drawn at about its own size.
void AddScreenTexture(PackWriter& pack, const std::string& name, const Picture& picture);
// The texture that TextureStreamer shows in place of the one of that name, for a location's "_tex" file.
void AddStreamedTexture(PackWriter& pack, const std::string& name, const Picture& picture);
// The six faces in the order of Direct3D: +x, -x, +y, -y, +z, -z.
void AddCubeTexture(PackWriter& pack, const std::string& name, const std::vector<Picture>& faces);
// From layers of one size, the first at the bottom; without mip levels.
void AddVolumeTexture(PackWriter& pack, const std::string& name, const std::vector<Picture>& layers);
