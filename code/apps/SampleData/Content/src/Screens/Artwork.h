#pragma once

#include "SampleData/Formats/ScreenWriter.h"

// The pictures and fonts of the screens. All pictures but the night, the shade and the pointer are white, to
// be tinted.
namespace Art
{
inline constexpr char Night[] = "frontend/night";
inline constexpr ScreenPoint NightSize = { 12.8f, 10.24f }; // fills a display of 5:4 too
inline constexpr ScreenPoint MoonPlace = { 3.3f, 1.55f };

inline constexpr char Band[] = "frontend/band";   // fades towards both ends
inline constexpr char Shade[] = "frontend/shade"; // black, and soft all round
inline constexpr char Glow[] = "frontend/glow";
inline constexpr char Vine[] = "frontend/vine";   // 16 times as wide as high
inline constexpr char Thorn[] = "frontend/thorn"; // points to the right
inline constexpr char Star[] = "frontend/star";
inline constexpr char Shield[] = "frontend/shield";
inline constexpr char Pointer[] = "frontend/pointer"; // its tip lies in the middle

enum FontSize
{
    SMALL = 23,
    NORMAL = 30,
    HEADING = 44,
    TITLE = 80,
};
std::string Font(FontSize size);

// 0xRRGGBB.
inline constexpr std::uint32_t Moonlight = 0xE6EBF5;
inline constexpr std::uint32_t Mist = 0xA3B0C8;
inline constexpr std::uint32_t Gold = 0xFFD98A;
inline constexpr std::uint32_t Ember = 0xB4742A;
inline constexpr std::uint32_t Ink = 0x060912;
}

void AddArtwork(PackWriter& pack);
