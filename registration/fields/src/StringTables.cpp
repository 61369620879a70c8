#include "registration/fields/StringTables.h"

#include "appkit/Text.h"
#include "registration/fields/TextEncodings.h"

#include <algorithm>
#include <cwchar>
#include <deque>

namespace
{
std::deque<GVStringTable> s_tables;

bool IsBlockLine(const GVStrStream& stream)
{
    return !stream.AtEnd() && stream.Peek() != L'>';
}

std::wstring DecodeEntryEscapes(std::wstring_view text)
{
    std::wstring decoded;
    for (std::size_t i = 0; i < text.size(); ++i)
    {
        const wchar_t next = text[i] == L'\\' && i + 1 < text.size() ? text[i + 1] : L'\0';
        if (next != L'n' && next != L'r' && next != L't')
        {
            decoded += text[i];
            if (next == L'\\')
                decoded += text[++i]; // which begins nothing itself
            continue;
        }
        decoded += next == L'n' ? L'\n' : next == L'r' ? L'\r' : L'\t';
        ++i;
    }
    return decoded;
}

// The length of the placeholder that the text begins with, 0 when it begins with none.
std::size_t PlaceholderLength(std::wstring_view text)
{
    if (!text.starts_with(L'%'))
        return 0;
    if (text.starts_with(L"%%s"))
        return 3;
    const std::size_t letter = text.starts_with(L"%l") ? 2 : 1;
    const std::wstring_view letters = letter == 2 ? L"duX" : L"scduX";
    return letter < text.size() && letters.find(text[letter]) != letters.npos ? letter + 1 : 0;
}
}

GVStringList::GVStringList(GVStrStream& stream) : m_name(ReadScriptToken(stream))
{
    ReadScriptLine(stream);
    while (IsBlockLine(stream))
    {
        const std::wstring item = DecodeHexEscapes(ReadScriptLine(stream));
        if (!item.empty())
            m_items.push_back(item == L"_" ? L"" : item);
    }
}

void GVStringList::ReadItems(GVStrStream& stream)
{
    stream.SkipBlanks();
    if (stream.Peek() != L'(')
    {
        m_items.push_back(ResolveTableRef(ReadScriptToken(stream)));
        return;
    }
    stream.Get();
    for (;;)
    {
        stream.SkipBlanks();
        if (stream.Peek() == L',')
        {
            stream.Get();
            stream.SkipBlanks();
        }
        if (stream.AtEnd() || stream.Peek() == L')')
            break;
        m_items.push_back(ResolveTableRef(ReadScriptToken(stream)));
    }
    stream.Get();
}

GVStringTable::GVStringTable(GVStrStream& stream)
    : m_tag(ReadScriptWord(stream)), m_language(ReadScriptWord(stream))
{
    ReadScriptLine(stream);
    while (IsBlockLine(stream))
    {
        GVStrStream line(ReadScriptLine(stream));
        const int number = line.ReadNumber();
        line.SkipBlanks();
        std::wstring text = DecodeEntryEscapes(ReadScriptLine(line));
        if (!text.empty())
            m_entries.push_back({ number, std::move(text) });
    }
}

const std::wstring* GVStringTable::GetEntryText(int number) const
{
    const auto found = std::find_if(m_entries.rbegin(), m_entries.rend(),
                                    [&](const Entry& entry) { return entry.m_number == number; });
    return found == m_entries.rend() ? nullptr : &found->m_text;
}

const std::wstring* GVStringTable::GetEntryAt(int position) const
{
    const bool exists = position >= 0 && position < static_cast<int>(m_entries.size());
    return exists ? &m_entries[position].m_text : nullptr;
}

void StringTableMgr::Add(GVStringTable table)
{
    s_tables.push_back(std::move(table));
}

void StringTableMgr::ClearAll()
{
    s_tables.clear();
}

const GVStringTable* StringTableMgr::FindTable(FourCharCode table, FourCharCode language)
{
    for (const GVStringTable& candidate : s_tables)
    {
        if (candidate.GetTag() == table && candidate.GetLanguage() == language)
            return &candidate;
    }
    return nullptr;
}

std::wstring StringTableMgr::GetText(std::wstring_view defaultText, int number, FourCharCode table)
{
    const GVStringTable* found = FindTable(table);
    const std::wstring* text = found ? found->GetEntryText(number) : nullptr;
    return text ? *text : std::wstring(defaultText);
}

std::wstring StringTableMgr::GetFieldName(FourCharCode field)
{
    const std::wstring prefix = field.Text() + L':';
    const GVStringTable* names = FindTable("FLDN");
    std::wstring name;
    for (int i = 0; names && names->GetEntryAt(i); ++i)
    {
        if (names->GetEntryAt(i)->starts_with(prefix))
            name = names->GetEntryAt(i)->substr(prefix.size());
    }
    return name;
}

void AssignResolvedTableRef(std::wstring& target, std::wstring_view text)
{
    if (text.size() <= 6 || text[0] != L'=' || text[5] != L':')
    {
        target = text;
        return;
    }
    const GVStringTable* table = StringTableMgr::FindTable(FourCharCode(text.substr(1)));
    const int position = std::wcstol(std::wstring(text.substr(6)).c_str(), nullptr, 10);
    if (const std::wstring* entry = table && position > 0 ? table->GetEntryAt(position - 1) : nullptr)
        target = *entry;
}

std::wstring ResolveTableRef(std::wstring_view text)
{
    std::wstring resolved;
    AssignResolvedTableRef(resolved, text);
    return resolved;
}

TextArgument::TextArgument(long number)
    : m_text(std::to_wstring(number)), m_hexadecimal(Format(L"%lX", number))
{
}

TextArgument::TextArgument(unsigned long number)
    : m_text(std::to_wstring(number)), m_hexadecimal(Format(L"%lX", number))
{
}

std::wstring TextArgument::Form(wchar_t letter) const
{
    return letter == L'X' && !m_hexadecimal.empty() ? m_hexadecimal : m_text;
}

std::wstring ExpandText(std::wstring_view text, std::initializer_list<TextArgument> arguments)
{
    std::wstring expanded;
    auto argument = arguments.begin();
    while (!text.empty())
    {
        if (const std::size_t length = PlaceholderLength(text))
        {
            if (argument != arguments.end())
                expanded += (argument++)->Form(text[length - 1]);
            text.remove_prefix(length);
            continue;
        }
        expanded += text[0];
        text.remove_prefix(text.starts_with(L"%%") ? 2 : 1);
    }
    return expanded;
}
