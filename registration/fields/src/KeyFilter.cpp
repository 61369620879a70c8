#include "registration/fields/KeyFilter.h"

#include <algorithm>
#include <windows.h>

namespace
{
bool IsOfType(wchar_t c, WORD type)
{
    WORD types = 0;
    return GetStringTypeW(CT_CTYPE1, &c, 1, &types) && (types & type);
}
}

KeyFilter::KeyFilter(std::wstring_view mask, std::wstring emptyForm) : m_template(std::move(emptyForm))
{
    while (!mask.empty())
    {
        Position position{ mask[0], {} };
        mask.remove_prefix(1);
        if (position.m_kind == L'{')
        {
            const std::size_t end = std::min(mask.find(L'}'), mask.size());
            position.m_choices = mask.substr(0, end);
            mask.remove_prefix(std::min(end + 1, mask.size()));
        }
        m_positions.push_back(std::move(position));
    }
}

bool KeyFilter::Position::Accepts(wchar_t c) const
{
    switch (m_kind)
    {
    case L'&':
        return IsOfType(c, C1_ALPHA | C1_DIGIT);
    case L'A':
        return IsOfType(c, C1_ALPHA);
    case L'0':
        return IsOfType(c, C1_DIGIT);
    case L'-':
    case L' ':
        return c == m_kind;
    case L'{':
        return m_choices.find(c) != m_choices.npos;
    default:
        return false;
    }
}

bool KeyFilter::Accepts(int index, wchar_t c) const
{
    return index >= 0 && index < GetLength() && m_positions[index].Accepts(c);
}

int KeyFilter::FindMismatch(std::wstring_view text) const
{
    const int count = std::min(GetLength(), static_cast<int>(text.size()));
    for (int i = 0; i < count; ++i)
    {
        if (!Accepts(i, text[i]))
            return i;
    }
    return -1;
}

std::optional<int> KeyFilter::AcceptTyped(std::wstring& text, int index) const
{
    const wchar_t c = text[index];
    const wchar_t kind = index < GetLength() ? m_positions[index].m_kind : L'\0';
    int caret = index + 1;
    if ((kind == L'-' || kind == L' ') && Accepts(index + 1, c))
    {
        text.replace(index, 2, { kind, c });
        ++caret;
    }
    else if (!Accepts(index, c))
        return std::nullopt;
    return std::min(caret, GetLength() - 1);
}
