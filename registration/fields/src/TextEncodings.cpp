/*
 * Trims blanks, encodes bytes and text for transport, decodes hexadecimal escapes, and finds
 * strings in tables and text resources. The functions keep no state between calls and can be used
 * in any order. They share only small steps: trimming both ends finishes in the function for the
 * trailing end, and the escape decoder asks HexDigit both whether a character is a digit and what
 * it is worth.
 */
#include "registration/fields/TextEncodings.h"

#include "appkit/Resources.h"
#include "appkit/Text.h"

#include <algorithm>

namespace
{
// -1 for a character that is no hexadecimal digit.
int HexDigit(wchar_t c)
{
    if (c >= L'0' && c <= L'9')
        return c - L'0';
    if (c >= L'a' && c <= L'f')
        return c - L'a' + 10;
    if (c >= L'A' && c <= L'F')
        return c - L'A' + 10;
    return -1;
}
}

std::wstring TrimTrailingBlanks(std::wstring_view text)
{
    while (!text.empty() && IsBlank(text.back()))
        text.remove_suffix(1);
    return std::wstring(text);
}

std::wstring TrimBlanks(std::wstring_view text)
{
    while (!text.empty() && IsBlank(text.front()))
        text.remove_prefix(1);
    return TrimTrailingBlanks(text);
}

std::wstring EncodeBase64(std::string_view bytes)
{
    static constexpr char alphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
    constexpr std::size_t bytesPerLine = 57;

    std::wstring text;
    // A short last group is filled with zero bits, and its count bytes yield count + 1 letters
    // before the '=' signs. The single byte "M" (0x4D) gives group 0x4D0000 and so "TQ==".
    for (std::size_t i = 0; i < bytes.size(); i += 3)
    {
        const std::size_t count = std::min<std::size_t>(3, bytes.size() - i);
        unsigned group = 0;
        for (std::size_t k = 0; k < 3; ++k)
            group = group << 8 | (k < count ? static_cast<unsigned char>(bytes[i + k]) : 0);
        for (std::size_t k = 0; k < 4; ++k)
            text += k <= count ? alphabet[group >> (18 - 6 * k) & 63] : '=';
        // 57 bytes make a line of 76 characters. A full line ends in a break even when no bytes
        // follow it.
        if ((i + 3) % bytesPerLine == 0 && count == 3)
            text += L'\n';
    }
    return text;
}

std::wstring UrlEncode(std::wstring_view text)
{
    std::wstring encoded;
    // Each UTF-8 byte is escaped by itself, so U+0416 becomes %D0%96. The cast to unsigned char
    // keeps a negative char from being printed with its sign bits.
    for (const char c : Narrow(text, CP_UTF8))
    {
        if ((c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'))
            encoded += c;
        else
            encoded += Format(L"%%%02X", static_cast<unsigned char>(c));
    }
    return encoded;
}

std::wstring DecodeHexEscapes(std::wstring_view text)
{
    std::wstring decoded;
    for (std::size_t i = 0; i < text.size(); ++i)
    {
        // An escape needs a backslash, an x and two digits; anything less is copied as it stands.
        if (text[i] == L'\\' && i + 3 < text.size() && (text[i + 1] == L'x' || text[i + 1] == L'X') &&
            HexDigit(text[i + 2]) >= 0 && HexDigit(text[i + 3]) >= 0)
        {
            decoded += static_cast<wchar_t>(HexDigit(text[i + 2]) * 16 + HexDigit(text[i + 3]));
            i += 3;
        }
        else
            decoded += text[i];
    }
    return decoded;
}

int FindStringInTable(std::span<const wchar_t* const> table, std::wstring_view text, bool exact)
{
    const auto equals = [&](std::wstring_view entry)
    {
        // The lengths are passed along because a view need not end in a null character.
        return exact ? entry == text
                     : CompareStringOrdinal(entry.data(), static_cast<int>(entry.size()), text.data(),
                                            static_cast<int>(text.size()), TRUE) == CSTR_EQUAL;
    };
    const auto found = std::ranges::find_if(table, equals);
    return found == table.end() ? -1 : static_cast<int>(found - table.begin());
}

std::wstring GetCStringInd(UINT resourceId, int n)
{
    const std::wstring resource = LoadText(resourceId);
    if (resource.empty())
        MessageBoxW(nullptr, L"GetCStringInd is missing resources", L"uh-oh", MB_OK);
    std::wstring_view text = resource;
    // Lines count from 1, and each pass drops one. If the breaks run out first, the last line is
    // returned.
    for (std::size_t end; n > 1 && (end = text.find(L'\n')) != text.npos; --n)
        text.remove_prefix(end + 1);
    return std::wstring(text.substr(0, text.find(L'\n')));
}
