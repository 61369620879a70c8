/*
 * Appends a table of names to a block: the count, then each name behind its index, so "a" and "b"
 * give 2, 0, "a", 1, "b".
 */
#include "SampleData/Formats/DataBlock.h"

Place<char> DataBlock::AddNames(const std::vector<std::string>& names)
{
    Align(4);
    const Place<char> place = { static_cast<std::uint32_t>(m_bytes.size()) };
    const auto addWord = [&](std::size_t value)
    {
        m_bytes.resize(m_bytes.size() + 4);
        PutWord(static_cast<std::uint32_t>(m_bytes.size() - 4), static_cast<std::uint32_t>(value));
    };
    addWord(names.size());
    for (std::size_t i = 0; i < names.size(); ++i)
    {
        addWord(i);
        AddText(names[i]);
    }
    Align(4);
    return place;
}
