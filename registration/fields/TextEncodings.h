#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <windows.h>

// A blank, in page scripts and in what the user types: space, tab and the line ends.
inline bool IsBlank(wchar_t c)
{
    return c == L' ' || (c >= 9 && c <= 13);
}
std::wstring TrimTrailingBlanks(std::wstring_view text);
std::wstring TrimBlanks(std::wstring_view text); // at both ends

// Lines of 76 characters, each ended by a line feed; none after a shorter last line.
std::wstring EncodeBase64(std::string_view bytes);

// Keeps ASCII letters and digits; every other byte of the UTF-8 text becomes %XX.
std::wstring UrlEncode(std::wstring_view text);

// Turns each \x and two hexadecimal digits into the character with that code. Other backslashes stay.
std::wstring DecodeHexEscapes(std::wstring_view text);

// The position of the first equal entry, or -1.
int FindStringInTable(std::span<const wchar_t* const> table, std::wstring_view text, bool exact = true);

// Part n, counted from 1, of a string resource that holds one text a line; the last part when there are
// fewer.
std::wstring GetCStringInd(UINT resourceId, int n);

// For the big-endian numbers of modem packets and of the registry.
inline std::uint16_t SwapBytes16(std::uint16_t value)
{
    return __builtin_bswap16(value);
}
inline std::uint32_t SwapBytes32(std::uint32_t value)
{
    return __builtin_bswap32(value);
}
