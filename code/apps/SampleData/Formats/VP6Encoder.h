#pragma once

#include <cstdint>
#include <vector>

// Y, then U and V of half its width and height, without gaps between the rows.
struct YuvPicture
{
    YuvPicture(int width, int height); // black

    int m_width;
    int m_height;
    std::vector<std::uint8_t> m_planes[3];
};

// A plain VP6 encoder: it never changes a probability and looks for no motion. An inter frame holds the
// difference from the picture before, as the decoder has it.
class VP6Encoder
{
public:
    // Width and height are multiples of 16, below 2048. The quantizer goes from 0 to 63, the finest.
    VP6Encoder(int width, int height, int quantizer);

    std::vector<std::uint8_t> Encode(const YuvPicture& picture, bool isKeyFrame);
    const YuvPicture& GetDecoded() const { return m_decoded; }

private:
    YuvPicture m_decoded;
    int m_quantizer;
};
