#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The pattern of a masked field, position by position: '&' a letter or digit, 'A' a letter, '0' a digit,
// "{xyz}" one of these characters, '-' and ' ' themselves. Any other character of the mask makes a position
// that takes nothing.
class KeyFilter
{
public:
    // The template is the field's empty form, one character for each position.
    explicit KeyFilter(std::wstring_view mask, std::wstring emptyForm = {});

    int GetLength() const { return static_cast<int>(m_positions.size()); }
    const std::wstring& GetTemplate() const { return m_template; }

    // The first position whose character does not fit, -1 when there is none; a text may be shorter or
    // longer.
    int FindMismatch(std::wstring_view text) const;
    bool Matches(std::wstring_view text) const { return FindMismatch(text) < 0; }

    // Called when the user has typed the character that now stands at the index. Where a '-' or blank
    // belongs, it is put there and the character moves behind it. The new place of the caret; none when the
    // character does not fit.
    std::optional<int> AcceptTyped(std::wstring& text, int index) const;

private:
    struct Position
    {
        wchar_t m_kind;
        std::wstring m_choices; // for '{'

        bool Accepts(wchar_t c) const;
    };

    bool Accepts(int index, wchar_t c) const;

    std::vector<Position> m_positions;
    std::wstring m_template;
};
