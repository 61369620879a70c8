#pragma once

#include <array>
#include <compare>
#include <cstddef>
#include <string>
#include <string_view>

// Four 8-bit characters that name a field, a string table or a language. Case matters. "????" until set.
class FourCharCode
{
public:
    constexpr FourCharCode() = default;

    // Implicit, so that a tag is written as the plain literal it is: list.GetValue("PROD").
    constexpr FourCharCode(const char (&text)[5]) : FourCharCode(std::string_view(text, 4)) {}

    // The first four characters, of wide ones the low bytes; a shorter text is filled up with zero bytes.
    explicit constexpr FourCharCode(std::string_view text) { Take(text); }
    explicit constexpr FourCharCode(std::wstring_view text) { Take(text); }

    constexpr char operator[](std::size_t index) const { return m_bytes[index]; }

    // All four bytes, as files and packets hold them.
    constexpr std::string_view Bytes() const { return { m_bytes.data(), m_bytes.size() }; }

    // The characters, without the zero bytes that fill up a short code.
    std::wstring Text() const
    {
        std::wstring text;
        for (const char c : m_bytes)
        {
            if (c == 0)
                break;
            text += static_cast<unsigned char>(c);
        }
        return text;
    }

    constexpr auto operator<=>(const FourCharCode&) const = default;

private:
    template<class Text>
    constexpr void Take(Text text)
    {
        for (std::size_t i = 0; i < m_bytes.size(); ++i)
            m_bytes[i] = i < text.size() ? static_cast<char>(text[i]) : '\0';
    }

    std::array<char, 4> m_bytes = { '?', '?', '?', '?' };
};
