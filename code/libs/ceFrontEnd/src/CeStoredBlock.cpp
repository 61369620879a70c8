/*
 * Keeps a table with an entry for every 4 bytes of a loaded block, where a loader's claims,
 * declarations, expectations and uses are noted. A range or claim that fails marks the block as
 * damaged for good, while contradictions between notes show only when IsSound compares them at the
 * end. That is what lets the notes come in any order.
 */
#include "CeStoredBlock.h"

#include "Base/DataMgr.h"

#include <algorithm>
#include <bit>
#include <span>

// The extra word covers a partial one at the end, 10 bytes giving 3 words, and keeps the table
// from being empty.
CeStoredBlock::CeStoredBlock(const char* fullName, void* data)
    : m_pName(fullName), m_pStart(static_cast<const std::byte*>(data)),
      m_size(GameDB::GetDataMgr().GetChunkSize(fullName)), m_wordCount(m_size / WordSize + 1),
      m_pWords(static_cast<Word*>(
          MemMgr::AllocChecked(m_wordCount * sizeof(Word), "CeStoredBlock:m_pWords", HEAP_MAIN, true)))
{
    std::fill_n(m_pWords, m_wordCount, Word{});
}

CeStoredBlock::~CeStoredBlock()
{
    if (!IsSound())
        LogHook("%s is damaged\n", m_pName);
    MemMgr::Free(m_pWords, HEAP_MAIN);
}

bool CeStoredBlock::IsSound() const
{
    // Each expected kind must have been declared, and a word may have one use at most: STRUCTURE
    // and WRITTEN together give 3, two bits, and fail.
    const auto agrees = [](const Word& word) {
        return (word.m_expected & ~word.m_is) == 0 &&
               (word.m_uses == READ || std::has_single_bit(word.m_uses));
    };
    return m_isSound && std::all_of(m_pWords, m_pWords + m_wordCount, agrees);
}

bool CeStoredBlock::Require(bool condition)
{
    m_isSound = m_isSound && condition;
    return condition;
}

std::size_t CeStoredBlock::GetBytesFrom(const void* address) const
{
    // An address before the start wraps round to a huge offset, so one comparison rejects both
    // sides.
    const std::uintptr_t offset =
        reinterpret_cast<std::uintptr_t>(address) - reinterpret_cast<std::uintptr_t>(m_pStart);
    return offset < m_size ? m_size - offset : 0;
}

bool CeStoredBlock::ClaimBytes(const void* start, std::uint64_t size)
{
    if (size == 0)
        return true;
    if (!Require(IsAligned(start) && size <= GetBytesFrom(start)))
        return false;
    // This also ends a list that runs in a ring.
    const std::span words(&GetWord(start), (size + WordSize - 1) / WordSize);
    // Tested before any word is set, so a refused claim leaves no trace.
    if (!Require(std::ranges::none_of(words, &Word::m_isClaimed)))
        return false;
    for (Word& word : words)
        word.m_isClaimed = true;
    return true;
}

bool CeStoredBlock::Mark(const void* start, std::uint64_t size, Use use)
{
    if (size == 0)
        return true;
    if (!Require(size <= GetBytesFrom(start)))
        return false;
    // The start need not be aligned: 4 bytes from offset 2 touch words 0 and 1. With READ nothing
    // is set and only the range is checked.
    for (Word& word :
         std::span(&GetWord(start), &GetWord(static_cast<const std::byte*>(start) + size - 1) + 1))
        word.m_uses |= use;
    return true;
}

bool CeStoredBlock::IsAligned(const void* address)
{
    return reinterpret_cast<std::uintptr_t>(address) % WordSize == 0;
}

CeStoredBlock::Word& CeStoredBlock::GetWord(const void* address) const
{
    return m_pWords[(static_cast<const std::byte*>(address) - m_pStart) / WordSize];
}
