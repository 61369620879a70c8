/*
 * Reads a text line by line into a tree of entries whose names and values are views into that
 * text. ParseBlock and ParseEntry call each other: a block gathers entries as siblings, and an
 * entry that is not complete on its line takes the next block as its children. They share
 * m_unread, which moves forward as lines are taken, and m_depth, which limits the nesting. Entries
 * and values live in two pooled lists until the destructor.
 */
#include "AnimMgr/src/LiveEdit/CanTextParser.h"

#include <algorithm>
#include <cstdlib>

namespace
{
constexpr char Blanks[] = " \t";
constexpr char LineEnds[] = "\r\n";
constexpr std::size_t None = CanTextView::npos;

CanTextView GetRest(CanTextView text, std::size_t start)
{
    // A failed find gives npos, which substr would answer with an exception; capped, it gives an
    // empty rest.
    return text.substr(std::min(start, text.size()));
}

CanTextView Trim(CanTextView text)
{
    // For blanks alone, npos + 1 wraps to 0 and the result is empty.
    return GetRest(text.substr(0, text.find_last_not_of(Blanks) + 1), text.find_first_not_of(Blanks));
}

// What stands before and after the first colon.
std::pair<CanTextView, CanTextView> SplitType(CanTextView text)
{
    const std::size_t colon = text.find(':');
    return { text.substr(0, colon), colon == None ? CanTextView() : text.substr(colon + 1) };
}
}

const CanEntry* CanEntry::Iterator::Find(CanTextView name) const
{
    for (const CanEntry& entry : *this)
        if (entry.m_name == name)
            return &entry;
    return nullptr;
}

int CanEntry::GetInt() const
{
    // A view need not have a NUL behind it, so the number is read from a copy that does.
    return atoi(CanName(GetText()));
}

float CanEntry::GetFloat() const
{
    return strtof(CanName(GetText()), nullptr);
}

CanTextParser::CanTextParser(CanTextView text) : m_unread(text)
{
    m_lstEntries.Init("CanData", HEAP_MAIN, 100);
    m_lstValues.Init("ArrayData", HEAP_MAIN, 100);
}

CanTextParser::~CanTextParser()
{
    m_lstEntries.Reset();
    m_lstValues.Reset();
}

CanTextView CanTextParser::ReadRawLine()
{
    const CanTextView line = m_unread.substr(0, m_unread.find_first_of(LineEnds));
    // Skips the whole run of line ends, so empty lines vanish here and a CR with its LF counts as
    // one.
    m_unread = GetRest(m_unread, m_unread.find_first_not_of(LineEnds, line.size()));
    return line;
}

CanTextView CanTextParser::ReadLine()
{
    CanTextView line = ReadRawLine();
    if (const std::size_t comment = line.find("//"); comment != None)
    {
        // In Path("a//b"); one quote stands before the slashes and one after, so they belong to
        // the value.
        const bool isQuoted =
            std::ranges::count(line.substr(0, comment), '"') % 2 == 1 && line.find('"', comment) != None;
        if (!isQuoted)
            line = line.substr(0, comment == 0 ? 0 : comment - 1);
    }
    return GetRest(line, line.find_first_not_of(Blanks));
}

CanEntry* CanTextParser::ParseBlock()
{
    constexpr int MaxDepth = 1024; // each line of a bone mask lies one deeper
    CanEntry* first = nullptr;
    // At the depth limit no more lines are read here; they are left for the blocks further out.
    for (CanEntry** end = &first; !m_unread.empty() && m_depth < MaxDepth;)
    {
        const CanTextView line = ReadLine();
        if (line.starts_with('<'))
            return nullptr;
        if (line.starts_with('}'))
            break;
        if (line.empty() || line.starts_with('{'))
            continue;
        ++m_depth;
        *end = ParseEntry(line);
        --m_depth;
        end = &(*end)->m_pNextSibling;
    }
    return first;
}

CanEntry* CanTextParser::ParseEntry(CanTextView line)
{
    if (const std::size_t bracket = line.find('('); bracket != None)
    {
        const auto [name, type] = SplitType(line.substr(0, bracket));
        CanEntry* const entry = AddEntry(Trim(name), Trim(type));
        entry->m_hasBlock = !ParseValues(entry, line.substr(bracket + 1));
        if (entry->m_hasBlock)
            entry->m_pFirstChild = ParseBlock();
        return entry;
    }
    const std::size_t semicolon = line.find(';');
    const auto [name, type] = SplitType(Trim(line.substr(0, semicolon)));
    CanEntry* const entry = AddEntry(name, type);
    // Of two lines a=1 and b=2, the second becomes the first one's child.
    CanEntry* const block = ParseBlock();
    entry->m_hasBlock = true;
    entry->m_pFirstChild = semicolon == None ? block : nullptr;
    return entry;
}

CanEntry* CanTextParser::AddEntry(CanTextView name, CanTextView type)
{
    return m_lstEntries.PushBack({ .m_name = name, .m_type = type });
}

bool CanTextParser::ParseValues(CanEntry* entry, CanTextView text)
{
    CanValue** end = &entry->m_pFirstValue;
    std::size_t start = 0;
    bool quoted = false;
    const auto addValue = [&](std::size_t stop)
    {
        // start stays at the opening quote, so the range still holds the quotes, and the flag
        // tells that they have to go.
        CanTextView value = text.substr(start, stop - start);
        if (quoted && value.starts_with('"'))
            value.remove_prefix(1);
        if (quoted && value.ends_with('"'))
            value.remove_suffix(1);
        *end = m_lstValues.PushBack({ value, quoted, nullptr });
        end = &(*end)->m_pNext;
        ++entry->m_valueCount;
    };

    for (std::size_t i = 0; i < text.size(); ++i)
    {
        const char c = text[i];
        if (c == '"')
        {
            quoted = true;
            // Jumps to the closing quote, so that commas, blanks and brackets inside do not end
            // the value.
            i = text.find('"', i + 1);
            if (i != None)
                continue;
            addValue(text.size()); // an open quote ends with its line, and the entry with it
            return true;
        }
        if (c != ',' && c != ')' && c != ' ' && c != '\t')
            continue;
        // A comma ends even an empty value, a blank does not: "1,,2)" has three values and "1, 2)"
        // has two.
        if (c == ',' || i > start)
            addValue(i);
        if (c == ')')
            return text.find(';', i) != None;
        start = i + 1;
        quoted = false;
    }
    return false;
}
