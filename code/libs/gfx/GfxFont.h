#pragma once

#include "Base/Log.h"

#include <cstddef>
#include <cstdint>

struct GfxRect;
struct GfxTexture;

// The debug font: text over everything else, for diagnostics. What is printed while a frame is prepared
// appears when the next one ends. Main thread only; positions and sizes are in pixels.
//
// Bytes 0x80 to 0x87 in a text change its colour: black, blue, red, magenta, green, cyan, yellow, white.
//
// Cursor, size and colour are kept for each of three frames in turn, so set them before every frame's text.
class GfxFont
{
public:
    static void SetCursor(int x, int y);
    static void SetColour(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::uint8_t alpha);
    static void SetCharSize(int width, int height); // 8 x 9 at first

    // At the cursor, which moves on. Text beyond 1023 characters is cut; text that finds no room in the
    // frame is left out whole.
    static void Printf(const char* format, ...) PRINTF_LIKE(1);
    static void Print(const char* text, std::size_t length);

    static void GetTextExtent(const char* text, int* width, int* height);

    // A part of another font's texture, which must live until it is drawn. Pixels are sampled at whole
    // coordinates; the colour is ARGB. Left out when the frame has no room.
    static void AddQuad(GfxTexture* texture, const GfxRect& place, const GfxRect& part, std::uint32_t colour);

    // The device layer's own calls.
    static void Init();
    static void Term();
    static void Flush();
    static void Discard(); // in place of Flush, for a frame that is not drawn
};
