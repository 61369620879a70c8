#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

// The index of the highest set bit; -1 for 0.
int HighestBitIndex(std::uint32_t value);

// The 16 bits of a half float, as the particle vertices hold them. Rounds towards zero; the sign survives
// only for values that a half can hold.
std::uint16_t FloatToHalf(float value);

// An angle in degrees, in [0, 360).
float WrapAngle360(float degrees);

bool StartsWith(const char* text, const char* prefix); // case counts
// Cut to fit, and always terminated. Null counts as empty.
void CopyText(std::span<char> out, const char* text);

// Text copies into a buffer of `count` characters, which is always terminated. The first two return the
// characters copied, the last the destination.
std::size_t WidenStrN(std::size_t count, wchar_t* destination, const char* source);
std::size_t WStrCopyN(std::size_t count, wchar_t* destination, const wchar_t* source);
wchar_t* WStrCatN(wchar_t* destination, std::size_t count, const wchar_t* source);

enum class FileReadResult
{
    Read,
    Missing,
    Unreadable,
};

// Reads a whole file of the user's, which lies outside the game's data. Of `size`, the buffer's, it makes the
// file's; a larger file is unreadable.
FileReadResult ReadUserFile(const wchar_t* path, void* buffer, std::size_t* size);
