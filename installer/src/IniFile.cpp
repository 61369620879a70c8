#include "installer/IniFile.h"

#include "appkit/Files.h"
#include "appkit/Text.h"

#include <algorithm>

namespace
{
constexpr size_t MaxLineLength = 2048; // the rest of a longer line is read as a line of its own

struct Line
{
    std::wstring_view m_key;
    std::wstring_view m_value;
};

// A line without "=", or with nothing before it, has neither key nor value.
Line Split(std::wstring_view line)
{
    const size_t equals = line.find(L'=');
    if (equals == 0 || equals == line.npos)
        return {};
    return { line.substr(0, equals), line.substr(equals + 1) };
}

bool IsSameName(std::wstring_view a, std::wstring_view b)
{
    return CompareStringOrdinal(a.data(), static_cast<int>(a.size()), b.data(), static_cast<int>(b.size()),
                                TRUE) == CSTR_EQUAL;
}
}

void IniFile::SetPath(std::wstring path)
{
    m_path = std::move(path);
    m_sections.clear();
}

void IniFile::Reset()
{
    SetPath({});
}

int IniFile::LoadUtf16()
{
    const auto bytes = ReadWholeFile(m_path);
    if (!bytes)
        return -1;
    std::wstring text(bytes->size() / sizeof(wchar_t), L'\0');
    std::copy_n(bytes->data(), text.size() * sizeof(wchar_t), reinterpret_cast<char*>(text.data()));
    if (text.starts_with(L'\xFEFF'))
        text.erase(0, 1);
    return Load(text, false);
}

int IniFile::LoadAnsi()
{
    const auto bytes = ReadWholeFile(m_path);
    return bytes ? Load(Widen(*bytes), true) : -1;
}

int IniFile::Load(std::wstring_view text, bool renamesGroups)
{
    IniFile loaded = *this;
    std::wstring section;
    while (!text.empty())
    {
        const size_t length = std::min(text.find(L'\n'), MaxLineLength);
        std::wstring_view line = text.substr(0, length);
        text.remove_prefix(std::min(text.size(), length + (length < text.size() && text[length] == L'\n')));
        line = line.substr(0, line.find(L'\r'));

        if (line.empty() || line.starts_with(L"//"))
            continue;
        if (line.starts_with(L'[') && line.ends_with(L']'))
        {
            section = line.substr(1, line.size() - 2);
            if (renamesGroups && section.find(L"Group") != section.npos)
                section = Format(L"Group %04d", loaded.m_groupCount++);
            continue;
        }
        const auto lines = loaded.LinesOf(section);
        if (!lines)
            return -1;
        lines->emplace_back(line);
    }
    *this = std::move(loaded);
    return 0;
}

int IniFile::Save() const
{
    std::wstring text;
    for (const Section& section : m_sections)
    {
        if (!section.m_name.empty())
            text += L'[' + section.m_name + L"]\r\n";
        for (const std::wstring& line : section.m_lines)
            text += line + L"\r\n";
        text += L"\r\n";
    }
    const std::string bytes = Narrow(text);
    return Widen(bytes) == text && WriteWholeFile(m_path, bytes) ? 0 : -1;
}

int IniFile::FindSection(std::wstring_view name) const
{
    const auto found =
        std::ranges::find_if(m_sections, [&](const Section& s) { return IsSameName(s.m_name, name); });
    return found == m_sections.end() ? -1 : static_cast<int>(found - m_sections.begin());
}

int IniFile::FindOrAddSection(std::wstring_view name)
{
    const int index = FindSection(name);
    if (index >= 0 || m_sections.size() == MaxSections)
        return index;
    m_sections.push_back({ std::wstring(name), {} });
    return static_cast<int>(m_sections.size()) - 1;
}

std::vector<std::wstring>* IniFile::LinesOf(std::wstring_view section)
{
    const int index = FindOrAddSection(section);
    return index < 0 ? nullptr : &m_sections[index].m_lines;
}

void IniFile::GetSectionNames(std::vector<std::wstring>& names) const
{
    names.clear();
    for (const Section& section : m_sections)
        names.push_back(section.m_name);
}

int IniFile::GetLineCount(std::wstring_view section)
{
    const auto lines = LinesOf(section);
    return lines ? static_cast<int>(lines->size()) : 0;
}

void IniFile::ClearSection(std::wstring_view section)
{
    if (const auto lines = LinesOf(section))
        lines->clear();
}

void IniFile::SortSection(std::wstring_view section)
{
    if (const auto lines = LinesOf(section))
        std::ranges::stable_sort(*lines, {}, [](const std::wstring& line) { return Split(line).m_key; });
}

void IniFile::AddLine(std::wstring_view section, std::wstring_view key, std::wstring_view value)
{
    if (const auto lines = LinesOf(section))
        lines->push_back(std::wstring(key) + L'=' + std::wstring(value));
}

void IniFile::SetInt(std::wstring_view section, std::wstring_view key, int value)
{
    AddLine(section, key, std::to_wstring(value));
}

void IniFile::SetLong(std::wstring_view section, std::wstring_view key, long value)
{
    AddLine(section, key, std::to_wstring(value));
}

void IniFile::SetUInt(std::wstring_view section, std::wstring_view key, unsigned long value)
{
    AddLine(section, key, std::to_wstring(value));
}

void IniFile::SetInt64(std::wstring_view section, std::wstring_view key, std::int64_t value)
{
    AddLine(section, key, std::to_wstring(value));
}

void IniFile::SetBool(std::wstring_view section, std::wstring_view key, bool value)
{
    AddLine(section, key, value ? L"1" : L"0");
}

std::wstring IniFile::GetString(std::wstring_view section, std::wstring_view key)
{
    FindOrAddSection(section);
    return FindValue(section, key);
}

int IniFile::GetInt(std::wstring_view section, std::wstring_view key)
{
    return GetLong(section, key);
}

long IniFile::GetLong(std::wstring_view section, std::wstring_view key)
{
    return std::wcstol(GetString(section, key).c_str(), nullptr, 10);
}

unsigned long IniFile::GetUInt(std::wstring_view section, std::wstring_view key)
{
    return std::wcstoul(GetString(section, key).c_str(), nullptr, 10);
}

std::int64_t IniFile::GetInt64(std::wstring_view section, std::wstring_view key)
{
    return std::wcstoll(GetString(section, key).c_str(), nullptr, 10);
}

bool IniFile::GetBool(std::wstring_view section, std::wstring_view key)
{
    return GetLong(section, key) != 0;
}

std::wstring IniFile::FindValue(std::wstring_view section, std::wstring_view key) const
{
    const int index = FindSection(section);
    if (index >= 0 && !key.empty())
        for (const std::wstring& line : m_sections[index].m_lines)
            if (Split(line).m_key == key)
                return std::wstring(Split(line).m_value);
    return {};
}

bool IniFile::GetString(std::wstring_view section, std::wstring_view key, std::span<wchar_t> buffer)
{
    std::wstring value = GetString(section, key);
    const bool fits = value.size() < buffer.size();
    if (!fits)
        value.clear();
    if (!buffer.empty())
        std::copy_n(value.c_str(), value.size() + 1, buffer.data());
    return fits;
}

void IniFile::GetValues(std::wstring_view section, std::wstring_view prefix,
                        std::vector<std::wstring>& values)
{
    values.clear();
    if (const auto lines = LinesOf(section))
        for (const std::wstring& line : *lines)
            if (line.starts_with(prefix) && !Split(line).m_key.empty())
                values.emplace_back(Split(line).m_value);
}

void IniFile::GetKeysAndValues(std::wstring_view section, std::vector<std::wstring>& keys,
                               std::vector<std::wstring>& values)
{
    const auto lines = LinesOf(section);
    if (!lines)
        return;
    for (const std::wstring& text : *lines)
    {
        const Line line = Split(text);
        if (line.m_key.empty() || std::ranges::find(keys, line.m_key) != keys.end())
            continue;
        keys.emplace_back(line.m_key);
        values.emplace_back(line.m_value);
    }
}

void IniFile::RemoveLine(std::wstring_view section, std::wstring_view key)
{
    RemoveFirst(section, [&](std::wstring_view k) { return k == key; });
}

void IniFile::RemoveKeyPrefix(std::wstring_view section, std::wstring_view prefix)
{
    RemoveFirst(section, [&](std::wstring_view k) { return k.starts_with(prefix); });
}

template<class Predicate>
void IniFile::RemoveFirst(std::wstring_view section, Predicate isWanted)
{
    const auto lines = LinesOf(section);
    if (!lines)
        return;
    const auto found = std::ranges::find_if(*lines,
                                            [&](const std::wstring& line)
                                            {
                                                const std::wstring_view key = Split(line).m_key;
                                                return !key.empty() && isWanted(key);
                                            });
    if (found != lines->end())
        lines->erase(found);
}
