#pragma once

#include <cstdint>
#include <span>

// The values that the texts of level data stand for:
//
//     constexpr EnumTable::Entry Kinds[] = { { "Any", 0 }, { "Nearest", 2 } };
//     const int kind = EnumTable{ Kinds }.Find(text);
struct EnumTable
{
    struct Entry
    {
        const char* m_pText;
        std::int32_t m_value;
    };

    std::span<const Entry> m_entries;

    int Find(const char* text) const; // case counts; -1 for a text that is not there, and for null
};
