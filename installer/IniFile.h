#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

// A text file of [sections] with key=value lines, held whole in memory. Section names ignore case, keys do
// not. Values stand exactly as in the file, blanks included.
//
// Every operation that takes a section adds it, empty, when it is new; only those named Find do not. Where
// MaxSections are reached, new ones are refused: nothing is found in them and nothing added.
class IniFile
{
public:
    static constexpr int MaxSections = 1024;

    // Both forget all content.
    void SetPath(std::wstring path);
    void Reset();

    // Read the file at the path, UTF-16LE or in the system's code page; 0, or -1 with the content unchanged
    // when the file cannot be read or has too many sections. LoadAnsi renames the sections whose name
    // contains "Group" in file order: "Group 0000", "Group 0001"...
    int LoadUtf16();
    int LoadAnsi();

    // Writes everything in the system's code page; 0, or -1 when the file cannot be written or the code page
    // lacks a character. The latter leaves the file alone.
    int Save() const;

    int FindSection(std::wstring_view name) const; // -1 when absent
    int FindOrAddSection(std::wstring_view name);
    void GetSectionNames(std::vector<std::wstring>& names) const;
    int GetLineCount(std::wstring_view section);
    void ClearSection(std::wstring_view section);
    void SortSection(std::wstring_view section); // by key; lines with equal keys keep their order

    // Appends, also when the key is there already: readers go on finding the first line.
    void AddLine(std::wstring_view section, std::wstring_view key, std::wstring_view value);
    void SetInt(std::wstring_view section, std::wstring_view key, int value);
    void SetLong(std::wstring_view section, std::wstring_view key, long value);
    void SetUInt(std::wstring_view section, std::wstring_view key, unsigned long value);
    void SetInt64(std::wstring_view section, std::wstring_view key, std::int64_t value);
    void SetBool(std::wstring_view section, std::wstring_view key, bool value);

    // The value of the key's first line; empty, 0 or false when there is none.
    std::wstring GetString(std::wstring_view section, std::wstring_view key);
    int GetInt(std::wstring_view section, std::wstring_view key);
    long GetLong(std::wstring_view section, std::wstring_view key);
    unsigned long GetUInt(std::wstring_view section, std::wstring_view key);
    std::int64_t GetInt64(std::wstring_view section, std::wstring_view key);
    bool GetBool(std::wstring_view section, std::wstring_view key);

    // False, with an empty text in the buffer, when the value and its terminator do not fit.
    bool GetString(std::wstring_view section, std::wstring_view key, std::span<wchar_t> buffer);

    // As GetString, but leaves the sections alone.
    std::wstring FindValue(std::wstring_view section, std::wstring_view key) const;

    // The values of all lines that begin with the prefix.
    void GetValues(std::wstring_view section, std::wstring_view prefix, std::vector<std::wstring>& values);

    // Appends each key that is not yet in the list, with its value.
    void GetKeysAndValues(std::wstring_view section, std::vector<std::wstring>& keys,
                          std::vector<std::wstring>& values);

    // Each removes one line, the first that fits.
    void RemoveLine(std::wstring_view section, std::wstring_view key);
    void RemoveKeyPrefix(std::wstring_view section, std::wstring_view prefix);

private:
    struct Section
    {
        std::wstring m_name;
        std::vector<std::wstring> m_lines; // as in the file: key, "=", value
    };

    int Load(std::wstring_view text, bool renamesGroups);
    std::vector<std::wstring>* LinesOf(std::wstring_view section); // null when refused
    template<class Predicate>
    void RemoveFirst(std::wstring_view section, Predicate isWanted);

    std::wstring m_path;
    std::vector<Section> m_sections;
    int m_groupCount = 0;
};
