/*
 * Hashes names with ASCII letter case ignored, compares NameKey values made of a text and a tag,
 * and gives names numbers through NameTable. The table packs each text into an entry inside a
 * chain of string blocks. Bucket chains lead from a text to its index, and the index array leads
 * from an index back to the text. Entries stay where they were put until their block is freed, so
 * both can hold plain pointers to them. Init must run before names go in; snapshots roll the table
 * back, and Save and Load carry its names as bytes.
 */
#include "Base/Names.h"

#include "Base/WideNameHash.h"

#include <algorithm>
#include <cstring>

template<class Char>
static std::int32_t Hash(std::basic_string_view<Char> text)
{
    // Each character loses bit 5, so 'a' (0x61) and 'A' (0x41) count alike. The cast keeps the low
    // byte, so wide ASCII text gets the same hash as narrow text.
    std::uint32_t hash = 19741118;
    for (const Char c : text)
        hash = (hash * 33 + (hash >> 27)) ^ (static_cast<std::uint8_t>(c) & 0xDF);
    // Folds the result into 31 bits, so it is not negative as a signed number: 0x80000005 becomes
    // 6.
    if (hash & 0x80000000)
        ++hash;
    return hash & 0x7FFFFFFF;
}

std::int32_t NameHash(const char* text)
{
    return Hash(std::string_view(text));
}

std::int32_t NameHash(std::wstring_view text)
{
    return Hash(text);
}

NameKey NameKey::MakeIndexed(const char* text, const int* indices, int maxCount)
{
    // The indices are digits of base 300, below a count of them.
    std::uint32_t depth = 0;
    // The first negative index ends the list. The indices {2, 5} give 2 * 300 + 5 = 605 with depth
    // 2, so the tag is 0x2000025D. The depth in the top four bits keeps {0} apart from {0, 0}, and
    // three digits stay clear of it, as 300 cubed is 27,000,000.
    std::uint32_t digits = 0;
    for (int i = 0; i < maxCount && indices[i] >= 0; ++i, ++depth)
        digits = digits * 300 + indices[i];
    return NameKey(text, static_cast<std::int32_t>(depth * 0x10000000 + digits));
}

bool NameKey::IsEqual(const NameKey& other) const
{
    // Tags are compared first, so an inline key does not equal a key that points to the same text.
    if (m_tag != other.m_tag)
        return false;
    // Inline characters lie in the bytes of the pointer itself, so the comparison must stop at its
    // size even if no NUL is found.
    if (m_tag == InlineTag)
        return strncmp(GetText(), other.GetText(), sizeof m_pText) == 0;
    // A null text equals another null text but not an empty string, although GetText returns ""
    // for both.
    if (!m_pText || !other.m_pText)
        return !m_pText && !other.m_pText;
    return strcmp(m_pText, other.m_pText) == 0;
}

bool NameKey::IsNone() const
{
    if (!m_pText)
        return true;
    // This must come before the comparisons below: the field holds characters here, and following
    // it as a pointer would read a meaningless address.
    if (m_tag == InlineTag)
        return false;
    return !*m_pText || strcmp(m_pText, "None") == 0 || strcmp(m_pText, "none") == 0;
}

// For an inline key the result points into the key itself, so it is valid for no longer than the
// key.
const char* NameKey::GetText() const&
{
    if (m_tag == InlineTag)
        return reinterpret_cast<const char*>(&m_pText);
    return m_pText ? m_pText.Get() : "";
}

void NameKey::CopyText(char* out, int length) const
{
    strncpy(out, GetText(), length);
}

struct NameTable::Entry
{
    // Insert puts new entries at the head of the chain, so a chain runs from newest to oldest.
    Ptr32<Entry> m_pNext; // in the same bucket
    std::int32_t m_index;
    char m_text[4]; // and on, up to its NUL
};

// Header of one allocation, with the entries packed directly behind it. m_capacity and m_used
// count the bytes after the header, and m_pPrevious leads to the next older block.
struct NameTable::StringBlock
{
    std::int32_t m_capacity;
    std::int32_t m_used;
    StringBlock* m_pPrevious;

    char* GetData() { return reinterpret_cast<char*>(this + 1); }
};

// The order of the characters must count: a pack's names differ mostly in a few digits. Buckets are in no
// saved form.
static std::uint32_t GetBucket(const char* text)
{
    // Case counts here, unlike in Hash, which matches the strcmp in Find.
    std::uint32_t hash = 0;
    for (; *text; ++text)
        hash = hash * 33 + static_cast<std::uint8_t>(*text);
    return hash % NameTable::BucketCount;
}

// Entries are multiples of 4 bytes: {next, index, text, NUL}.
static std::int32_t GetEntrySize(std::size_t textLength)
{
    // Next and index take 8 bytes and the NUL one, rounded up to 4. A length of 3 gives 12, which
    // it fills exactly; a length of 4 needs 13 and gives 16.
    return static_cast<std::int32_t>((textLength + 12) & ~std::size_t(3));
}

static NameTable::StringBlock* AddBlock(std::int32_t capacity, NameTable::StringBlock* previous,
                                        const char* tag, MemHeapId heap)
{
    auto* block = static_cast<NameTable::StringBlock*>(
        MemMgr::AllocChecked(sizeof(NameTable::StringBlock) + capacity, tag, heap));
    *block = { capacity, 0, previous };
    return block;
}

// The array comes back unfilled; Init and GrowIndex must set its free slots to null, which is how
// Insert tells them from taken ones.
static Ptr32<const char>* AllocIndex(std::int32_t capacity, const char* tag, MemHeapId heap)
{
    return static_cast<Ptr32<const char>*>(
        MemMgr::Alloc(16, capacity * sizeof(Ptr32<const char>), tag, heap));
}

void NameTable::Init(const char* tag, MemHeapId heap, std::int32_t firstBlockSize,
                     std::int32_t laterBlockSize, std::int32_t indexCapacity, std::int32_t indexGrowth)
{
    *this = NameTable();
    m_pTag = tag;
    m_heap = heap;
    m_firstBlockSize = firstBlockSize;
    m_laterBlockSize = laterBlockSize;
    // The initial capacity is kept apart because GrowIndex changes m_indexCapacity, and Clear goes
    // back to the first value.
    m_indexCapacity = m_initialIndexCapacity = indexCapacity;
    m_indexGrowth = indexGrowth;
    m_pBuckets = static_cast<Ptr32<Entry>*>(MemMgr::Alloc(16, BucketCount * sizeof(Ptr32<Entry>), tag, heap));
    std::fill_n(m_pBuckets.Get(), BucketCount, Ptr32<Entry>());
    // With a size of 0 the block, and likewise the index array, waits for the first Insert.
    if (firstBlockSize > 0)
        m_pBlock = AddBlock(firstBlockSize, nullptr, tag, heap);
    if (indexCapacity > 0)
    {
        m_pIndex = AllocIndex(indexCapacity, tag, heap);
        std::fill_n(m_pIndex.Get(), indexCapacity, Ptr32<const char>());
    }
}

void NameTable::Free()
{
    if (m_pBuckets)
        MemMgr::Free(m_pBuckets, m_heap);
    if (m_pIndex)
        MemMgr::Free(m_pIndex, m_heap);
    while (StringBlock* block = m_pBlock)
    {
        // The link lies inside the block, so it must be read before the block is freed.
        m_pBlock = block->m_pPrevious;
        MemMgr::Free(block, m_heap);
    }
    *this = NameTable();
}

void NameTable::Clear()
{
    // Free resets every field, so the settings are copied first. The copy's pointers are stale
    // after Free and must not be used.
    const NameTable settings = *this;
    Free();
    Init(settings.m_pTag, settings.m_heap, settings.m_firstBlockSize, settings.m_laterBlockSize,
         settings.m_initialIndexCapacity, settings.m_indexGrowth);
}

// Puts a name under a given index, which must not be negative, and returns -1 if that index is
// taken. The text is not checked for duplicates: a second entry with the same text goes in front
// of the first, and Find then returns the newer index.
std::int32_t NameTable::Insert(const char* text, std::int32_t index)
{
    if (index < m_indexCapacity && m_pIndex[index])
        return -1;

    const std::size_t length = strlen(text);
    const std::int32_t size = GetEntrySize(length);
    // What is left of the old block stays unused. A text too long for m_laterBlockSize gets a
    // block of exactly its entry's size.
    if (!m_pBlock || m_pBlock->m_capacity - m_pBlock->m_used < size)
        m_pBlock = AddBlock(std::max(m_laterBlockSize, size), m_pBlock, m_pTag, m_heap);
    Entry* entry = reinterpret_cast<Entry*>(m_pBlock->GetData() + m_pBlock->m_used);
    m_pBlock->m_used += size;

    Ptr32<Entry>& bucket = m_pBuckets[GetBucket(text)];
    entry->m_pNext = bucket;
    entry->m_index = index;
    // The text may run past the four declared characters into the room that GetEntrySize counted.
    memcpy(reinterpret_cast<char*>(entry) + offsetof(Entry, m_text), text, length + 1);
    bucket = entry;

    if (index >= m_indexCapacity)
        GrowIndex(index);
    m_pIndex[index] = entry->m_text;
    ++m_count;
    // One above the highest index used so far; gaps below it are not filled by FindOrAdd.
    m_nextFreeIndex = std::max(m_nextFreeIndex, index + 1);
    return index;
}

void NameTable::GrowIndex(std::int32_t index)
{
    std::int32_t capacity = m_indexCapacity;
    // A step of at least 1 lets the loop end when the growth is 0. With capacity 64, growth 32 and
    // index 130 it goes 96, 128, 160.
    while (capacity <= index)
        capacity += std::max(m_indexGrowth, 1);
    Ptr32<const char>* texts = AllocIndex(capacity, m_pTag, m_heap);
    // The copy returns the end of the old part, from which the new slots are set to null. The
    // texts themselves do not move.
    std::fill(std::copy_n(m_pIndex.Get(), m_indexCapacity, texts), texts + capacity, Ptr32<const char>());
    if (m_pIndex)
        MemMgr::Free(m_pIndex, m_heap);
    m_pIndex = texts;
    m_indexCapacity = capacity;
}

std::int32_t NameTable::Find(const char* text) const
{
    if (!m_pBuckets)
        return -1;
    for (const Entry* entry = m_pBuckets[GetBucket(text)]; entry; entry = entry->m_pNext)
        if (strcmp(entry->m_text, text) == 0)
            return entry->m_index;
    return -1;
}

std::int32_t NameTable::FindOrAdd(const char* text)
{
    const std::int32_t index = Find(text);
    // m_nextFreeIndex lies above all used indices, so Insert does not find it taken.
    return index != -1 ? index : Insert(text, m_nextFreeIndex);
}

const char* NameTable::GetText(std::int32_t index) const
{
    return index >= 0 && index < m_indexCapacity ? m_pIndex[index] : nullptr;
}

// Saving the bucket heads is enough: Insert adds in front of a chain and leaves the older entries
// as they are.
void NameTable::TakeSnapshot(Snapshot* out) const
{
    out->m_count = m_count;
    out->m_nextFreeIndex = m_nextFreeIndex;
    out->m_pBlock = m_pBlock;
    out->m_blockUsed = m_pBlock ? m_pBlock->m_used : 0;
    std::copy_n(m_pBuckets.Get(), BucketCount, out->m_buckets);
}

// Drops all names added since the snapshot. The snapshot must come from this table, with no Free,
// Clear or Restore to an earlier snapshot in between, or its block is no longer in the chain.
void NameTable::Restore(const Snapshot& snapshot)
{
    while (m_pBlock != snapshot.m_pBlock)
    {
        StringBlock* block = m_pBlock;
        m_pBlock = block->m_pPrevious;
        MemMgr::Free(block, m_heap);
    }
    if (m_pBlock)
        m_pBlock->m_used = snapshot.m_blockUsed;
    m_count = snapshot.m_count;
    m_nextFreeIndex = snapshot.m_nextFreeIndex;
    std::copy_n(snapshot.m_buckets, BucketCount, m_pBuckets.Get());

    // Names may have come in under any free index, so the whole array is made again.
    if (m_pIndex)
        std::fill_n(m_pIndex.Get(), m_indexCapacity, Ptr32<const char>());
    for (Entry* head : snapshot.m_buckets)
        for (Entry* entry = head; entry; entry = entry->m_pNext)
            m_pIndex[entry->m_index] = entry->m_text;
}

std::int32_t NameTable::GetSaveSize() const
{
    // Four bytes for the count, then index, text and NUL for each name. The names "ab" and "c"
    // take 4 + 7 + 6 = 17 bytes, rounded up to 20.
    std::size_t size = 4;
    for (std::int32_t i = 0; i < m_nextFreeIndex; ++i)
        if (m_pIndex[i])
            size += strlen(m_pIndex[i]) + 5;
    return static_cast<std::int32_t>((size + 3) & ~std::size_t(3));
}

// The buffer must hold GetSaveSize() bytes. Records follow each other without alignment, hence the
// memcpy for each index.
void NameTable::Save(void* out) const
{
    char* at = static_cast<char*>(out);
    memcpy(at, &m_count, 4);
    at += 4;
    for (std::int32_t i = 0; i < m_nextFreeIndex; ++i)
    {
        if (!m_pIndex[i])
            continue;
        const std::size_t size = strlen(m_pIndex[i]) + 1;
        memcpy(at, &i, 4);
        memcpy(at + 4, m_pIndex[i], size);
        at += 4 + size;
    }
    memset(at, 0, static_cast<char*>(out) + GetSaveSize() - at);
}

// Adds the saved names and returns the bytes used, or 0 if the data is refused, in which case the
// table is unchanged. An index that is already taken keeps its present name.
std::size_t NameTable::Load(const void* data, std::size_t size)
{
    // More names than any pack or save holds: an index above it is no index.
    constexpr std::int32_t MaxIndex = 0xFFFFF;

    const char* const start = static_cast<const char*>(data);
    const char* const end = start + size;
    std::int32_t count = 0;
    const char* at = start;

    // Everything is checked before the first name goes in.
    for (const bool insert : { false, true })
    {
        at = start;
        if (end - at < 4)
            return 0;
        memcpy(&count, at, 4);
        at += 4;
        if (count < 0)
            return 0;
        for (std::int32_t i = 0; i < count; ++i)
        {
            std::int32_t index;
            // The shortest record is an index and the NUL of an empty text.
            if (end - at < 5)
                return 0;
            memcpy(&index, at, 4);
            at += 4;
            const char* terminator = static_cast<const char*>(memchr(at, 0, end - at));
            if (!terminator || index < 0 || index > MaxIndex)
                return 0;
            if (insert)
                Insert(at, index);
            at = terminator + 1;
        }
    }
    // Steps over the padding that Save wrote, but not past the end: 17 bytes read of 17 give 17,
    // not 20.
    const std::size_t read = (at - start + 3) & ~std::ptrdiff_t(3);
    return std::min(read, size);
}
