#pragma once

#include "Base/MemMgr.h"
#include "Base/Ptr32.h"

#include <cstddef>
#include <cstdint>

// The program-wide hash of names. It folds case (and a few other pairs of characters) and is never negative.
std::int32_t NameHash(const char* text);

// A name inside a stored record, compared by its text.
struct NameKey
{
    static constexpr std::int32_t InlineTag = -1; // the first word holds up to 3 characters itself
    static constexpr int MaxIndices = 8;

    Ptr32<const char> m_pText;
    std::int32_t m_tag = 0; // 0 for a plain name; other tags tell array items apart

    NameKey() = default;
    // An empty text is stored as no text. Not explicit: readers of level data pass plain names.
    NameKey(const char* text) : NameKey(text, 0) {}
    NameKey(const char* text, std::int32_t tag) : m_pText(text && *text ? text : nullptr), m_tag(tag) {}

    static NameKey Make(const char* text) { return NameKey(text); }
    static NameKey MakeWithTag(const char* text, std::int32_t tag) { return NameKey(text, tag); }
    // The key of an array item: readers walk the items from 0 until one is missing.
    static NameKey MakeIndexed(const char* text, int index) { return MakeIndexed(text, &index, 1); }
    // An item of nested arrays, up to 8 deep, the outermost index first; a negative index ends the list.
    static NameKey MakeIndexed(const char* text, const int* indices, int maxCount = MaxIndices);

    bool IsEqual(const NameKey& other) const;
    bool operator==(const NameKey& other) const { return IsEqual(other); }

    // Level data uses "None" and "none" for a name that names nothing.
    bool IsNone() const;

    // Never null. An inline text lies in the key itself, so a temporary key gives none away: to read a text
    // of level data, use NamedData::GetText.
    const char* GetText() const&;
    const char* GetText() const&& = delete;
    // In the manner of strncpy: a text that fills the length has no terminator.
    void CopyText(char* out, int length) const;
};
static_assert(sizeof(NameKey) == 8);

// A dictionary from texts to indices, and back. Case counts. Not locked: its owner guards it.
// Loaded records keep room for one, which Init fills without looking at what is there.
class NameTable
{
public:
    static constexpr int BucketCount = 1021;

    struct Entry;
    struct StringBlock;

    // What Restore needs to take back every name that was added since.
    struct Snapshot
    {
        std::int32_t m_count;
        std::int32_t m_nextFreeIndex;
        StringBlock* m_pBlock;
        std::int32_t m_blockUsed;
        Ptr32<Entry> m_buckets[BucketCount];
    };

    void Init(const char* tag, MemHeapId heap, std::int32_t firstBlockSize, std::int32_t laterBlockSize,
              std::int32_t indexCapacity, std::int32_t indexGrowth);
    void Free();
    // Empty again, with its own settings.
    void Clear();

    // Returns the index, or -1 when it is in use already.
    std::int32_t Insert(const char* text, std::int32_t index);
    std::int32_t Find(const char* text) const; // -1 when absent
    std::int32_t FindOrAdd(const char* text);
    const char* GetText(std::int32_t index) const; // null for an unused index

    std::int32_t GetCount() const { return m_count; }
    std::int32_t GetNextFreeIndex() const { return m_nextFreeIndex; }

    void TakeSnapshot(Snapshot* out) const;
    void Restore(const Snapshot& snapshot);

    // The saved form: the count, then {index, text, NUL} for each, filled up to a multiple of 4 bytes.
    std::int32_t GetSaveSize() const;
    void Save(void* out) const;

    // Adds the saved names; an index in use keeps its text. Returns the bytes read, or 0 and adds nothing
    // when the form is damaged.
    std::size_t Load(const void* data, std::size_t size);

private:
    void GrowIndex(std::int32_t index);

    std::int32_t m_count = 0;
    std::int32_t m_nextFreeIndex = 0;
    std::int32_t m_indexCapacity = 0;
    Ptr32<Ptr32<Entry>> m_pBuckets;
    Ptr32<StringBlock> m_pBlock;
    Ptr32<Ptr32<const char>> m_pIndex;
    Ptr32<const char> m_pTag;
    MemHeapId m_heap = HEAP_INTERNAL;
    std::int32_t m_firstBlockSize = 0;
    std::int32_t m_laterBlockSize = 0;
    std::int32_t m_initialIndexCapacity = 0;
    std::int32_t m_indexGrowth = 0;
};
static_assert(sizeof(NameTable) == 48);
