/*
 * Independent helpers for bits, floats, angles, text and files. The text functions take the size
 * of the whole destination and cut what does not fit, leaving room for the NUL.
 */
#include "Base/Utils.h"

#include "Base/Windows.h"

#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <cwchar>

int HighestBitIndex(std::uint32_t value)
{
    // The value 0x50 gives 6, and 0 gives -1.
    return static_cast<int>(std::bit_width(value)) - 1;
}

std::uint16_t FloatToHalf(float value)
{
    const std::uint32_t bits = std::bit_cast<std::uint32_t>(value);
    const std::uint32_t exponent = bits >> 23 & 0xFF;
    const std::uint32_t mantissa = bits & 0x7FFFFF;
    if (exponent == 255 && mantissa != 0)
        return 0xFE00;
    // Exponents from 113 to 142 fit a half once 112 is taken off: 1.0 has 127, which becomes 15
    // and gives 0x3C00.
    if (exponent > 142)
        return 0x7C00;
    if (exponent < 113)
        return 0;

    // Slightly below 2^-13, so a mantissa that lies exactly on a step falls to the one below.
    const double scale = std::ldexp(16777173.0, -37);
    return static_cast<std::uint16_t>((bits >> 31) << 15 | (exponent - 112) << 10 |
                                      static_cast<std::uint32_t>(mantissa * scale));
}

float WrapAngle360(float degrees)
{
    // fmod keeps the sign, so -30 stays -30 and becomes 330 below, while 750 gives 30.
    float wrapped = std::fmod(degrees, 360.0f);
    if (wrapped < 0)
        wrapped += 360.0f;
    return wrapped == 360.0f ? 0.0f : wrapped; // a tiny negative angle rounds up to the full turn
}

bool StartsWith(const char* text, const char* prefix)
{
    return strncmp(text, prefix, strlen(prefix)) == 0;
}

void CopyText(std::span<char> out, const char* text)
{
    snprintf(out.data(), out.size(), "%s", text ? text : "");
}

std::size_t WidenStrN(std::size_t count, wchar_t* destination, const char* source)
{
    if (count == 0)
        return 0;
    std::size_t length = 0;
    // The cast keeps bytes above 0x7F from turning negative: 0xE9 becomes 0x00E9. The returned
    // length leaves out the NUL.
    for (; length < count - 1 && source[length]; ++length)
        destination[length] = static_cast<unsigned char>(source[length]);
    destination[length] = 0;
    return length;
}

std::size_t WStrCopyN(std::size_t count, wchar_t* destination, const wchar_t* source)
{
    if (count == 0)
        return 0;
    std::size_t length = 0;
    for (; length < count - 1 && source[length]; ++length)
        destination[length] = source[length];
    destination[length] = 0;
    return length;
}

wchar_t* WStrCatN(wchar_t* destination, std::size_t count, const wchar_t* source)
{
    // If no NUL is found within `count`, the length equals it, and the copy gets 0 and writes
    // nothing.
    const std::size_t length = wcsnlen(destination, count);
    WStrCopyN(count - length, destination + length, source);
    return destination;
}

// On entry `size` holds the buffer's capacity, on success the bytes read; on failure it is
// unchanged. A missing file is told apart from one that is locked, too large or unreadable.
FileReadResult ReadUserFile(const wchar_t* path, void* buffer, std::size_t* size)
{
    const HANDLE file =
        CreateFileW(path, GENERIC_READ, 0, nullptr, OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file == INVALID_HANDLE_VALUE)
    {
        const DWORD error = GetLastError();
        return error == ERROR_FILE_NOT_FOUND || error == ERROR_PATH_NOT_FOUND ? FileReadResult::Missing
                                                                              : FileReadResult::Unreadable;
    }
    LARGE_INTEGER fileSize;
    DWORD read = 0;
    // The order matters: the size is checked against the buffer before anything is read into it.
    const bool isRead = GetFileSizeEx(file, &fileSize) &&
                        static_cast<std::uint64_t>(fileSize.QuadPart) <= *size &&
                        ReadFile(file, buffer, fileSize.LowPart, &read, nullptr) && read == fileSize.LowPart;
    CloseHandle(file);
    if (!isRead)
        return FileReadResult::Unreadable;
    *size = read;
    return FileReadResult::Read;
}
