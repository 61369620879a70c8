#pragma once

#include "Base/PooledList.h"

#include <cstdint>
#include <string_view>

// The "can" format, in which the editor sends its documents: a tree of entries, one to a line.
//
//     Name:type(value, "quoted value");   // complete
//     Name(value)                         // with the block that follows, as the next
//     Name
//     {
//         ...
//     }
//
// A comment takes the character before it along. A line that begins with '<' gives up its block.

using CanTextView = std::string_view;

struct CanValue
{
    CanTextView m_text;
    bool m_quoted;
    CanValue* m_pNext;
};

struct CanEntry
{
    // A list of siblings, for loops.
    struct Iterator
    {
        const CanEntry* m_pEntry;

        const CanEntry& operator*() const { return *m_pEntry; }
        void operator++() { m_pEntry = m_pEntry->m_pNextSibling; }
        bool operator!=(const Iterator& other) const { return m_pEntry != other.m_pEntry; }
        Iterator begin() const { return *this; }
        Iterator end() const { return {}; }
        const CanEntry* Find(CanTextView name) const; // the first; null without one
    };

    CanEntry* m_pFirstChild;
    CanEntry* m_pNextSibling;
    CanTextView m_name;
    CanTextView m_type;
    CanValue* m_pFirstValue;
    std::int32_t m_valueCount;
    bool m_hasBlock;

    Iterator GetChildren() const { return { m_pFirstChild }; }

    // Of its first value; empty, 0 or false without one.
    CanTextView GetText() const { return m_pFirstValue ? m_pFirstValue->m_text : CanTextView(); }
    int GetInt() const;
    float GetFloat() const;
    bool GetBool() const { return GetText().starts_with('T') || GetText().starts_with('t'); }
};

// A text with a NUL behind it, cut to the longest name that documents may have.
struct CanName
{
    explicit CanName(CanTextView text) { m_text[text.copy(m_text, sizeof m_text - 1)] = '\0'; }
    operator const char*() const { return m_text; }

    char m_text[261];
};

// Entries live as long as their parser, and point into its text, which the caller keeps.
class CanTextParser
{
public:
    explicit CanTextParser(CanTextView text);
    ~CanTextParser();

    // Up to the end of the block, or of the text. Returns the first entry, null for none.
    CanEntry* ParseBlock();

private:
    CanTextView ReadRawLine();
    CanTextView ReadLine();
    CanEntry* ParseEntry(CanTextView line);
    CanEntry* AddEntry(CanTextView name, CanTextView type);
    bool ParseValues(CanEntry* entry, CanTextView text); // false when a block follows

    CanTextView m_unread;
    int m_depth = 0;
    PooledList<CanEntry> m_lstEntries;
    PooledList<CanValue> m_lstValues;
};
