/*
 * Loads packs of named chunks, lets their data refer to each other by name, and unloads them by
 * key. Load_Pack takes the data along, while LoadHeaders_Pack reads only what precedes it and
 * works out where each heap's data lies in the file. Both read through a PackReader, which
 * remembers the first fault, into a Pack, which FinishLoad either hands to AddPack or frees. The
 * names of all packs share m_names, with a record in m_records under the same index. FixupPack
 * then turns the string indices in the data into addresses.
 */
#include "Base/DataMgr.h"

#include "Base/CompressedData.h"
#include "Base/FileMgr.h"
#include "Base/SysMgr.h"

#include <algorithm>
#include <cstring>

namespace
{
// What a manager without a mutex locks: nothing.
class OptionalLock
{
public:
    explicit OptionalLock(SysMutex* mutex) : m_pMutex(mutex)
    {
        if (m_pMutex)
            m_pMutex->Lock();
    }
    ~OptionalLock()
    {
        if (m_pMutex)
            m_pMutex->Unlock();
    }
    OptionalLock(const OptionalLock&) = delete;
    OptionalLock& operator=(const OptionalLock&) = delete;

private:
    SysMutex* m_pMutex;
};

std::uint64_t RoundUp16(std::uint64_t size)
{
    // 16 stays 16, and 17 becomes 32.
    return (size + 15) & ~std::uint64_t(15);
}

// What a chunk takes of its heap's block.
std::uint64_t GetPlaceSize(const DataChunk& chunk)
{
    // The gap lies in front of the chunk's data: a size of 20 with a gap of 16 takes 32 + 16 = 48
    // bytes.
    return RoundUp16(chunk.m_size) + chunk.m_gap;
}
}

// Reads a pack from its start. Once something is wrong, everything that follows reads as nothing.
class PackReader
{
public:
    PackReader(OpenFile* file, bool byteSwap) : m_pFile(file), m_byteSwap(byteSwap)
    {
        // Deflated data is at most 1032 times as large as its file.
        m_limit = static_cast<std::uint64_t>(std::max<std::int64_t>(file->m_pOwner->GetSize(file), 0)) *
                  (file->m_pCompressed ? 1032 : 1);
    }

    // Whether so much can still come, before memory is taken for it.
    bool Has(std::uint64_t size)
    {
        // Reaching the limit exactly is allowed. For a compressed file the limit is only an upper
        // bound, so a yes here does not promise the bytes; Read finds out.
        if (m_position + size > m_limit)
            Fail("it ends early");
        return !m_pFault;
    }

    // The same for what goes to that heap. When the heap has no room, only the rest of a compressed file can
    // tell whether memory is short or the size is wrong.
    bool Has(std::uint64_t size, MemHeapId heap)
    {
        CompressedData* const compressed = m_pFile->m_pCompressed;
        if (Has(size) && compressed && !MemMgr::HasRoom(heap, size))
        {
            // This uses up the stream. If the rest proves intact and long enough, no fault is set
            // and the caller goes on to its allocation; otherwise the pack counts as damaged.
            const std::uint64_t rest = compressed->SkipToEnd();
            // Comes before the comparison, so that a broken stream is reported as such and not as
            // one that ends early.
            CheckEnd();
            Check(rest >= size, "it ends early");
        }
        return !m_pFault;
    }

    // The checksum of a compressed file stands behind all its data.
    void CheckEnd()
    {
        // After a fault the verdict stands already, so the rest need not be inflated.
        if (CompressedData* const compressed = m_pFile->m_pCompressed; compressed && !m_pFault)
        {
            compressed->SkipToEnd();
            Check(compressed->IsIntact(), "its compressed data is not intact");
        }
    }

    bool Read(void* out, std::uint64_t size)
    {
        if (!Has(size))
            return false;
        const auto count = static_cast<std::int32_t>(size);
        CompressedData* const compressed = m_pFile->m_pCompressed;
        // Inflate and not CompressedData::Read, which stops the program at damaged data; here
        // damage only makes the pack fail.
        if ((compressed ? compressed->Inflate(out, count) : FileMgr::Read(m_pFile, out, count)) !=
            static_cast<std::int64_t>(size))
            Fail("it ends early");
        m_position += size;
        return !m_pFault;
    }

    bool ReadWords(void* out, std::uint64_t count)
    {
        if (!Read(out, count * 4))
            return false;
        SwapWords(out, count);
        return true;
    }

    std::uint32_t ReadWord()
    {
        std::uint32_t word = 0;
        // A fault also gives 0, so a caller for whom 0 is a valid value has to ask GetFault as
        // well.
        return ReadWords(&word, 1) ? word : 0;
    }

    void SwapWords(void* words, std::uint64_t count) const
    {
        // Swaps in place and in units of 32 bits, so whatever goes through here must consist of
        // such words alone.
        if (m_byteSwap)
            for (auto* word = static_cast<std::uint32_t*>(words); count-- > 0; ++word)
                *word = __builtin_bswap32(*word);
    }

    // The first fault counts.
    void Fail(const char* fault)
    {
        if (!m_pFault)
            m_pFault = fault;
    }
    // Answers whether the pack is still sound as a whole: false after an earlier fault, even if
    // this condition holds.
    bool Check(bool holds, const char* fault)
    {
        if (!holds)
            Fail(fault);
        return !m_pFault;
    }
    const char* GetFault() const { return m_pFault; }
    std::uint32_t GetPosition() const { return static_cast<std::uint32_t>(m_position); }

private:
    OpenFile* m_pFile;
    bool m_byteSwap;
    std::uint64_t m_limit;
    std::uint64_t m_position = 0;
    const char* m_pFault = nullptr;
};

// A pack on its way into memory. Until it is whole and sound, the manager knows nothing of it.
struct DataMgr::Pack
{
    // One block of data for each heap, and the remap table, the chunk records and the relocations.
    static constexpr int MaxAllocations = DataChunk::HeapCount + 3;

    MemHeapId m_headerHeap = HEAP_MAIN;
    std::uint32_t m_stringCount = 0;
    char* m_pStrings = nullptr; // scratch, the count included
    std::uint32_t m_basicCount = 0;
    std::uint32_t* m_pBasic = nullptr; // scratch

    std::int32_t* m_pRemap = nullptr; // behind their count
    std::uint32_t m_chunkCount = 0;
    DataChunk* m_pChunks = nullptr;
    std::uint32_t* m_pRelocations = nullptr;

    int m_allocationCount = 0;
    Allocation m_allocations[MaxAllocations];
};

// The texts of a string block, one after the other; each stands behind an index that only saves use.
static char* GetNextString(char* text)
{
    // The 1 is for the NUL and the 4 for the next text's index: from "ab" it is 7 bytes to the
    // next text. There is no check for the end, so callers count, after ReadStrings has checked
    // the block.
    return text + strlen(text) + 1 + 4;
}

void DataMgr::Init(const char* name, const Settings& settings, SysMutex* mutex)
{
    if (strlen(name) > MaxName)
        FATAL("DataMgr string overflow\n");
    strcpy(m_name, name);
    m_pMutex = mutex;
    m_temporaryHeap = settings.m_temporaryHeap;
    // AddPack counts up before it uses a key, so 0 is free to mean "no pack".
    m_latestKey = m_restorableKey = 0;
    ForgetCurrentPack();

    constexpr const char* prefixes[TagCount] = { "DataMgr:NameTable:", "DataMgr:Names:",
                                                 "DataMgr:AllocsArray:", "DataMgr:ChunksArray:" };
    for (int i = 0; i < TagCount; ++i)
        snprintf(m_tags[i], sizeof m_tags[i], "%s%s", prefixes[i], name);
    m_names.Init(m_tags[0], HEAP_MAIN, settings.m_nameBlockSize, settings.m_nameBlockSize,
                 settings.m_nameIndexCapacity, 1024);
    m_records.Init(m_tags[1], HEAP_MAIN, settings.m_nameRecords, 2 * settings.m_growth,
                   8 * settings.m_nameRecords);
    m_records.Reserve(2 * settings.m_nameRecords);
    m_allocations.Init(m_tags[2], HEAP_MAIN, 32, 32);
    m_allocations.Reserve(32);
    m_packChunks.Init(m_tags[3], HEAP_MAIN, settings.m_nameRecords, settings.m_growth,
                      5 * settings.m_nameRecords);
    m_packChunks.Reserve(2 * settings.m_nameRecords);
}

void DataMgr::Term()
{
    // Has to come first: the blocks of the packs are known only from m_allocations.
    Clear();
    m_names.Free();
    m_records.Reset();
    m_allocations.Reset();
    m_packChunks.Reset();
}

void DataMgr::Clear()
{
    OptionalLock lock(m_pMutex);
    // An entry without data was left by Unload, which has freed its block already.
    for (int i = 0; i < m_allocations.GetCount(); ++i)
        if (const Allocation& allocation = m_allocations[i]; allocation.m_pData)
            MemMgr::Free(allocation.m_pData, allocation.m_heap);
    m_names.Clear();
    m_records.Truncate(0);
    m_allocations.Truncate(0);
    m_packChunks.Truncate(0);
    // Keys start again from 1, so a key from before must not be used any more; it could meet a new
    // pack.
    m_latestKey = m_restorableKey = 0;
    ForgetCurrentPack();
}

void DataMgr::ForgetCurrentPack()
{
    // Frees nothing; the chunks lie in a block that m_allocations lists.
    m_pChunks = nullptr;
    m_chunkCount = 0;
    std::fill(std::begin(m_blockOffsets), std::end(m_blockOffsets), 0);
}

void* DataMgr::Alloc(std::uint64_t size, std::uint32_t alignment, const char* tagPrefix, MemHeapId heap,
                     bool bestFit)
{
    char tag[64];
    snprintf(tag, sizeof tag, "%s%s", tagPrefix, m_name);
    return MemMgr::Alloc(alignment, static_cast<std::size_t>(size), tag, heap, false, bestFit);
}

void* DataMgr::AllocForPack(Pack& pack, std::uint64_t size, std::uint32_t alignment, const char* tagPrefix,
                            MemHeapId heap)
{
    if (size == 0)
        return nullptr;
    void* data = Alloc(size, alignment, tagPrefix, heap);
    // Noted at once, so that FinishLoad can free the block if a later step fails. The key stays 0
    // until AddPack gives the pack one.
    pack.m_allocations[pack.m_allocationCount++] = { 0, heap, data, static_cast<std::uint32_t>(size),
                                                     alignment };
    return data;
}

bool DataMgr::ReadStrings(PackReader& reader, Pack& pack)
{
    const std::uint32_t size = reader.ReadWord();
    if (!reader.Check(size >= 4, "its string block has no count") || !reader.Has(size, m_temporaryHeap))
        return false;
    pack.m_pStrings = static_cast<char*>(MemMgr::Alloc(16, size, "DataMgr:Load_Pack", m_temporaryHeap));
    if (!reader.Read(pack.m_pStrings, size))
        return false;
    // Only the count is swapped, since the indices in front of the texts are not used.
    reader.SwapWords(pack.m_pStrings, 1);
    memcpy(&pack.m_stringCount, pack.m_pStrings, 4);

    const char* at = pack.m_pStrings + 4;
    const char* const end = pack.m_pStrings + size;
    for (std::uint32_t i = 0; i < pack.m_stringCount; ++i)
    {
        // An entry takes at least 5 bytes, an index and a NUL. The search starts behind the index,
        // whose own bytes may be 0. Once this loop is through, AddPack can walk the texts by their
        // count alone.
        const void* terminator = end - at < 5 ? nullptr : memchr(at + 4, 0, end - at - 4);
        if (!reader.Check(terminator, "its string block is shorter than its count"))
            return false;
        at = static_cast<const char*>(terminator) + 1;
    }

    pack.m_basicCount = reader.ReadWord();
    // Having no basic strings is allowed, but ReadWord gives 0 after a fault too.
    if (pack.m_basicCount == 0)
        return !reader.GetFault();
    if (!reader.Has(std::uint64_t(pack.m_basicCount) * 4, m_temporaryHeap))
        return false;
    pack.m_pBasic = static_cast<std::uint32_t*>(
        MemMgr::Alloc(16, pack.m_basicCount * std::size_t(4), "DataMgr:TempBasicStrIDs", m_temporaryHeap));
    if (!reader.ReadWords(pack.m_pBasic, pack.m_basicCount))
        return false;
    // AddPack uses these numbers as indices into the remap table without another check.
    return reader.Check(std::all_of(pack.m_pBasic, pack.m_pBasic + pack.m_basicCount,
                                    [&](std::uint32_t string) { return string < pack.m_stringCount; }),
                        "a basic string is not in its string block");
}

bool DataMgr::ReadChunkRecords(PackReader& reader, Pack& pack)
{
    // Holds one word more than there are strings: word 0 is the count, and string i stands at i +
    // 1. The count lets ApplyRelocs check an index with nothing but the chunk at hand.
    auto* const remap = static_cast<std::int32_t*>(AllocForPack(
        pack, (pack.m_stringCount + std::uint64_t(1)) * 4, 16, "DataMgr:StrRemap:", pack.m_headerHeap));
    *remap = static_cast<std::int32_t>(pack.m_stringCount);
    pack.m_pRemap = remap + 1;
    pack.m_chunkCount = reader.ReadWord();
    // The records are read straight into DataChunk, so the layout of that struct is the layout of
    // the file.
    const std::uint64_t size = pack.m_chunkCount * std::uint64_t(sizeof(DataChunk));
    if (!reader.Has(size, pack.m_headerHeap))
        return false;
    pack.m_pChunks =
        static_cast<DataChunk*>(AllocForPack(pack, size, 16, "DataMgr:DmChunks:", pack.m_headerHeap));
    if (!reader.ReadWords(pack.m_pChunks, size / 4))
        return false;

    std::uint64_t relocationCount = 0;
    for (std::uint32_t i = 0; i < pack.m_chunkCount; ++i)
    {
        DataChunk& chunk = pack.m_pChunks[i];
        // The names are still indices into the pack's own strings; AddPack replaces them. The test
        // of the alignment refuses 48, as 48 & 47 is 32, and accepts 64, as 64 & 63 is 0. An
        // alignment of 0 passes too.
        if (!reader.Check(chunk.m_name < pack.m_stringCount && (chunk.m_secondName < pack.m_stringCount ||
                                                                chunk.m_secondName == DataChunk::NoName),
                          "a chunk's name is not in its string block") ||
            !reader.Check(chunk.m_heap < DataChunk::HeapCount, "a chunk's heap does not exist") ||
            !reader.Check((chunk.m_alignment & (chunk.m_alignment - 1)) == 0,
                          "a chunk's alignment is no power of two"))
            return false;
        // Summed in 64 bits, so that large counts cannot wrap round to a small block.
        relocationCount += chunk.m_relocationCount;
    }
    if (!reader.Has(relocationCount * 4, pack.m_headerHeap))
        return false;
    pack.m_pRelocations = static_cast<std::uint32_t*>(
        AllocForPack(pack, relocationCount * 4, 16, "DataMgr:Relocs:", pack.m_headerHeap));
    if (!reader.ReadWords(pack.m_pRelocations, relocationCount))
        return false;

    // The lists of all chunks stand one after the other in a single block. If the first chunk has
    // 3 relocations, the list of the second starts at index 3.
    std::uint32_t* relocations = pack.m_pRelocations;
    for (std::uint32_t i = 0; i < pack.m_chunkCount; ++i)
    {
        DataChunk& chunk = pack.m_pChunks[i];
        chunk.m_pRemap = remap;
        chunk.m_pRelocations = chunk.m_relocationCount ? relocations : nullptr;
        // Whatever the file held in these pointer fields is replaced. After LoadHeaders_Pack the
        // data pointer stays null.
        chunk.m_pData = nullptr;
        relocations += chunk.m_relocationCount;
    }
    return true;
}

bool DataMgr::ReadData(PackReader& reader, Pack& pack, int from, int to)
{
    // The file holds one block for each heap, in the order of the heaps, and within it the chunks
    // in the order of their records. LoadHeaders_Pack and FindChunk count on the same order for
    // their offsets.
    for (std::uint32_t heap = 0; heap < DataChunk::HeapCount; ++heap)
    {
        std::uint64_t size = 0;
        std::uint32_t alignment = 0;
        for (std::uint32_t i = 0; i < pack.m_chunkCount; ++i)
            if (const DataChunk& chunk = pack.m_pChunks[i]; chunk.m_heap == heap)
            {
                size += GetPlaceSize(chunk);
                alignment = std::max(alignment, chunk.m_alignment);
            }
        if (size == 0)
            continue;

        // Only the memory comes from the other heap; chunk.m_heap keeps the number from the file.
        const MemHeapId target = static_cast<MemHeapId>(RemapHeap(heap, from, to));
        if (!reader.Check(MemMgr::HasHeap(target), "a chunk's heap does not exist") ||
            !reader.Has(size, target))
            return false;
        auto* block = static_cast<std::byte*>(AllocForPack(pack, size, alignment, "DataMgr:Data:", target));
        if (!reader.Read(block, size))
            return false;
        for (std::uint32_t i = 0; i < pack.m_chunkCount; ++i)
            if (DataChunk& chunk = pack.m_pChunks[i]; chunk.m_heap == heap)
            {
                // Two chunks, one of 20 bytes without a gap and one of 40 with a gap of 16, take
                // places of 32 and 64 bytes. Their data starts at 0 and at 32 + 16 = 48.
                chunk.m_pData = block + chunk.m_gap;
                block += GetPlaceSize(chunk);
            }
    }

    // What lies outside its chunk is no reference; ApplyRelocs stops there.
    for (std::uint32_t i = 0; i < pack.m_chunkCount; ++i)
    {
        const DataChunk& chunk = pack.m_pChunks[i];
        for (std::uint32_t r = 0; r < chunk.m_relocationCount; ++r)
        {
            // The 0 stays for a relocation that points outside, and it passes the check: a pack
            // with a chunk has at least one string, because the chunk's name was checked.
            std::uint32_t string = 0;
            if (std::uint64_t(chunk.m_pRelocations[r]) + 4 <= chunk.m_size)
                memcpy(&string, chunk.m_pData + chunk.m_pRelocations[r], 4);
            if (!reader.Check(string < pack.m_stringCount, "a reference is not in its string block"))
                return false;
        }
    }
    return true;
}

// An entry that an unloaded pack left, from `slot` on, or a new one. Ascending, so that a pack's entries keep
// their order.
template<class Entry, class Pointer>
static Entry* TakeFreeEntry(IndexedPool<Entry>& pool, int& slot, Pointer Entry::*pointer)
{
    // With entry 2 of 4 free, the first call takes 2 and the next one adds entry 4. For this to
    // work, the caller starts with slot 0 and keeps it for the whole pack.
    while (slot < pool.GetCount() && pool[slot].*pointer)
        ++slot;
    return slot < pool.GetCount() ? &pool[slot++] : (++slot, pool.Add());
}

// Merges the pack's names and registers its chunks; returns its key.
std::uint32_t DataMgr::AddPack(Pack& pack)
{
    // RegisterChunk locks again further down, so the mutex must allow its owner to lock it twice.
    OptionalLock lock(m_pMutex);
    const std::uint32_t key = ++m_latestKey;
    // Only the latest pack can be undone completely; this ends that chance for the one before.
    m_restorableKey = key;
    // The state has to be noted before the first name, chunk or allocation of this pack goes in,
    // because Unload returns to it.
    m_names.TakeSnapshot(&m_namesBefore);
    m_packChunksBefore = m_packChunks.GetCount();
    m_allocationsBefore = m_allocations.GetCount();

    const std::int32_t firstNewName = m_names.GetNextFreeIndex();
    // Skips the count and the index of the first text, 4 bytes each.
    char* text = pack.m_pStrings + 8;
    for (std::uint32_t i = 0; i < pack.m_stringCount; ++i, text = GetNextString(text))
        pack.m_pRemap[i] = m_names.FindOrAdd(text);
    // Must follow the new names and precede the loop below, which uses their records.
    AddNameRecords();
    // A name that was known before keeps its kind, even if this pack lists it as basic.
    for (std::uint32_t i = 0; i < pack.m_basicCount; ++i)
        if (const std::int32_t name = pack.m_pRemap[pack.m_pBasic[i]]; name >= firstNewName)
            m_records[name].m_kind = DATA_NAME_BASIC;

    int slot = 0;
    for (std::uint32_t i = 0; i < pack.m_chunkCount; ++i)
    {
        DataChunk& chunk = pack.m_pChunks[i];
        // From here on the chunk's names are indices into m_names and no longer into the pack's
        // strings.
        chunk.m_name = pack.m_pRemap[chunk.m_name];
        if (chunk.m_secondName != DataChunk::NoName)
            chunk.m_secondName = pack.m_pRemap[chunk.m_secondName];
        // If the name already has a chunk, that one stays. The new chunk is then not listed, so
        // FixupPack passes over it, but its memory still goes with its pack.
        if (RegisterChunk(&chunk))
            *TakeFreeEntry(m_packChunks, slot, &PackChunk::m_pChunk) = { key, &chunk };
    }
    slot = 0;
    for (int i = 0; i < pack.m_allocationCount; ++i)
    {
        pack.m_allocations[i].m_key = key;
        *TakeFreeEntry(m_allocations, slot, &Allocation::m_pData) = pack.m_allocations[i];
    }
    m_pChunks = pack.m_pChunks;
    m_chunkCount = pack.m_chunkCount;
    return key;
}

std::uint32_t DataMgr::FinishLoad(const PackReader& reader, Pack& pack, OpenFile* file)
{
    std::uint32_t key = 0;
    // With this, the manager owns the blocks; after a fault they are freed here instead, and the
    // key stays 0.
    if (!reader.GetFault())
        key = AddPack(pack);
    else
    {
        LogHook("Data pack %s is damaged: %s\n", file->m_path, reader.GetFault());
        for (int i = 0; i < pack.m_allocationCount; ++i)
            MemMgr::Free(pack.m_allocations[i].m_pData, pack.m_allocations[i].m_heap);
    }
    // The scratch memory goes in either case, but only now, since AddPack reads the texts and
    // basic strings from it.
    if (pack.m_pBasic)
        MemMgr::Free(pack.m_pBasic, m_temporaryHeap);
    if (pack.m_pStrings)
        MemMgr::Free(pack.m_pStrings, m_temporaryHeap);
    return key;
}

std::uint32_t DataMgr::Load_Pack(OpenFile* file, int from, int to)
{
    PackReader reader(file, false);
    Pack pack;
    // The headers go to `to` when HEAP_MAIN is the heap being replaced.
    pack.m_headerHeap = from == HEAP_MAIN ? static_cast<MemHeapId>(to) : HEAP_MAIN;
    if (ReadStrings(reader, pack) && ReadChunkRecords(reader, pack))
        ReadData(reader, pack, from, to);
    // Damage may show only at the end of a compressed stream, so this has to come before the pack
    // is accepted.
    reader.CheckEnd();
    const std::uint32_t key = FinishLoad(reader, pack, file);
    // The data is in memory now, so offsets left by an earlier LoadHeaders_Pack no longer apply.
    // After a failed load they stay, along with the pack they belong to.
    if (key != 0)
        std::fill(std::begin(m_blockOffsets), std::end(m_blockOffsets), 0);
    return key;
}

std::uint32_t DataMgr::LoadHeaders_Pack(OpenFile* file, bool byteSwap, std::span<const MemHeapId> heaps)
{
    PackReader reader(file, byteSwap);
    Pack pack;
    if (ReadStrings(reader, pack) && ReadChunkRecords(reader, pack))
    {
        std::uint64_t size = 0;
        for (std::uint32_t i = 0; i < pack.m_chunkCount; ++i)
        {
            const DataChunk& chunk = pack.m_pChunks[i];
            // The results of these checks are not needed, because the reader keeps the fault and
            // FinishLoad acts on it.
            reader.Check(std::ranges::find(heaps, static_cast<MemHeapId>(chunk.m_heap)) != heaps.end(),
                         "a chunk belongs to a heap that is not for streams");
            reader.Check(chunk.m_alignment <= MaxStreamAlignment, "a chunk's alignment is too large");
            size += GetPlaceSize(chunk);
        }
        // The data is not read here, but a file too short to hold it is refused now and not when a
        // chunk is wanted.
        reader.Has(size);
    }
    const std::uint32_t key = FinishLoad(reader, pack, file);
    if (key != 0)
    {
        // The reader stands right behind the headers, where the data starts. If that is at 1000
        // and the chunks of heap 0 take 96 bytes, the block of heap 1 starts at 1096.
        std::uint32_t offset = reader.GetPosition();
        for (std::uint32_t heap = 0; heap < DataChunk::HeapCount; ++heap)
        {
            m_blockOffsets[heap] = offset;
            for (std::uint32_t i = 0; i < m_chunkCount; ++i)
                if (m_pChunks[i].m_heap == heap)
                    offset += static_cast<std::uint32_t>(GetPlaceSize(m_pChunks[i]));
        }
    }
    return key;
}

void DataMgr::FixupPack(std::uint32_t key)
{
    // Belongs after the load of all packs that this one refers to, since a name without a chunk
    // gets no address.
    for (int i = 0; i < m_packChunks.GetCount(); ++i)
        if (const PackChunk& entry = m_packChunks[i]; entry.m_pChunk && entry.m_key == key)
            ApplyRelocs(*entry.m_pChunk);
}

void DataMgr::ApplyRelocs(const DataChunk& chunk)
{
    // Each reference is overwritten with its result, so this may run only once for data that has
    // been read: a second time, an address or a name's index would be taken for a string.
    OptionalLock lock(m_pMutex);
    for (std::uint32_t i = 0; i < chunk.m_relocationCount; ++i)
    {
        const std::uint32_t offset = chunk.m_pRelocations[i];
        if (std::uint64_t(offset) + 4 > chunk.m_size)
            FATAL("Chunk %s: Found a reloc that points to outside the chunk\n",
                  m_names.GetText(chunk.m_name));

        std::uint32_t word;
        memcpy(&word, chunk.m_pData + offset, 4);
        // References of a damaged pack may overlap: then this is no string any more, but an address.
        const bool isString = word < static_cast<std::uint32_t>(chunk.m_pRemap[0]);
        // The 1 skips the count. The -1 finds no record below, so the reference becomes 0.
        const std::int32_t name = isString ? chunk.m_pRemap[1 + word] : -1;
        const DataMgrNameRecord* record = GetNameRecord(name);
        // If string 2 has become name 57, the word becomes the address of the chunk of that name.
        // Without a chunk it becomes 57 itself, or 0 if the name is plain.
        if (record && record->m_pChunk)
            word = record->m_pChunk->m_pData.GetAddress();
        else
            word = record && record->m_kind != DATA_NAME_PLAIN ? name : 0;
        memcpy(chunk.m_pData + offset, &word, 4);
    }
}

void DataMgr::Unload(std::uint32_t key)
{
    if (key == 0) // of a load that failed
        return;
    OptionalLock lock(m_pMutex);
    // Has to come before the blocks are freed, because the chunks whose names are read here lie in
    // them.
    for (int i = 0; i < m_packChunks.GetCount(); ++i)
        if (PackChunk& entry = m_packChunks[i]; entry.m_pChunk && entry.m_key == key)
        {
            // The record loses its kind and value as well, but the name keeps its index.
            m_records[entry.m_pChunk->m_name] = DataMgrNameRecord();
            entry.m_pChunk = nullptr;
        }
    for (int i = 0; i < m_allocations.GetCount(); ++i)
        if (Allocation& allocation = m_allocations[i]; allocation.m_pData && allocation.m_key == key)
        {
            MemMgr::Free(allocation.m_pData, allocation.m_heap);
            // Marks the entry as free for TakeFreeEntry.
            allocation.m_pData = nullptr;
        }
    // For an older pack the names stay, since packs loaded later may use them; its empty entries
    // wait for the next load.
    if (key != m_restorableKey)
        return;
    m_restorableKey = 0;
    // Takes back every name added since the snapshot, also those that came through GetNameId or
    // SetNamedValue, so their indices are void. The records are cut to the same length after it,
    // which keeps both in step.
    m_names.Restore(m_namesBefore);
    m_records.Truncate(m_names.GetNextFreeIndex());
    m_packChunks.Truncate(m_packChunksBefore);
    m_allocations.Truncate(m_allocationsBefore);
    ForgetCurrentPack();
}

bool DataMgr::CompactData(std::uint32_t key, DataMove* out)
{
    Allocation* video = nullptr;
    // A pack has at most one such block from loading its data, so the first match will do.
    for (int i = 0; i < m_allocations.GetCount() && !video; ++i)
        if (Allocation& allocation = m_allocations[i];
            allocation.m_pData && allocation.m_key == key && allocation.m_heap == HEAP_VRAM)
            video = &allocation;
    if (!video)
        return false;
    const std::uint32_t room = MemMgr::GetPreviousBlockFreeSize(HEAP_VRAM, video->m_pData);
    // True without a move: `out` is then not written, so the caller has to set it beforehand.
    if (room == 0)
        return true;

    const std::uint32_t size = video->m_size;
    const std::uint32_t alignment = video->m_alignment ? video->m_alignment : 16;
    const auto alloc = [&] { return Alloc(size, alignment, "DataMgr:Data:", HEAP_VRAM, true); };
    void* const old = video->m_pData;
    void* data = nullptr;
    // A block of 100 bytes aligned to 16 needs 112. With 96 bytes free before it, the new place
    // would reach into the old one; with 112 or more, the two stay apart and one memcpy is enough.
    if (room < ((size + alignment - 1) & ~(alignment - 1)))
    {
        // The new place overlaps the old one: by way of a copy.
        void* copy = alloc();
        memcpy(copy, old, size);
        // The old block must go before the second allocation, so that its space and the gap before
        // it can serve together.
        MemMgr::Free(old, HEAP_VRAM);
        data = alloc();
        memcpy(data, copy, size);
        MemMgr::Free(copy, HEAP_VRAM);
    }
    else
    {
        data = alloc();
        memcpy(data, old, size);
        MemMgr::Free(old, HEAP_VRAM);
    }
    video->m_pData = data;

    // Tells the caller which addresses are stale and what to subtract from them: a move from
    // 0x5000 to 0x4F00 gives 0x100. Only the pack's listed chunks are corrected here; addresses
    // inside the data are left to the caller.
    const std::uint32_t start = Ptr32<void>(old).GetAddress();
    *out = { start, start + size, start - Ptr32<void>(data).GetAddress() };
    for (int i = 0; i < m_packChunks.GetCount(); ++i)
        if (const PackChunk& entry = m_packChunks[i];
            entry.m_pChunk && entry.m_key == key && entry.m_pChunk->m_heap == HEAP_VRAM)
            entry.m_pChunk->m_pData =
                static_cast<std::byte*>(data) + (entry.m_pChunk->m_pData - static_cast<std::byte*>(old));
    return true;
}

DataChunk* DataMgr::FindChunk(const char* name, std::uint32_t* offset)
{
    const int index = FindName(name);
    if (index == -1)
        return nullptr;
    // Looks only through the pack loaded last, while GetChunkSize knows the chunks of all packs.
    for (std::uint32_t i = 0; i < m_chunkCount; ++i)
    {
        DataChunk& chunk = m_pChunks[i];
        if (chunk.m_name != static_cast<std::uint32_t>(index))
            continue;
        // Adds up the places of the earlier chunks in the same heap: a block at 1000 and one
        // earlier place of 32 give 1032. That is where the chunk's place starts, with its gap
        // still to come.
        std::uint64_t place = m_blockOffsets[chunk.m_heap];
        for (std::uint32_t earlier = 0; earlier < i; ++earlier)
            if (m_pChunks[earlier].m_heap == chunk.m_heap)
                place += GetPlaceSize(m_pChunks[earlier]);
        *offset = static_cast<std::uint32_t>(place);
        return &chunk;
    }
    return nullptr;
}

bool DataMgr::RegisterChunk(DataChunk* chunk)
{
    OptionalLock lock(m_pMutex);
    DataMgrNameRecord& record = m_records[chunk->m_name];
    // The first chunk of a name keeps it. Registering the same chunk again answers true as well.
    if (!record.m_pChunk)
        record.m_pChunk = chunk;
    return record.m_pChunk == chunk;
}

void DataMgr::UnregisterChunk(DataChunk* chunk)
{
    OptionalLock lock(m_pMutex);
    // Clears the record whichever chunk it holds, so this is meant only for a chunk that
    // RegisterChunk has accepted.
    m_records[chunk->m_name] = DataMgrNameRecord();
}

std::uint32_t DataMgr::GetChunkSize(const char* name)
{
    OptionalLock lock(m_pMutex);
    const DataMgrNameRecord* record = GetNameRecord(FindName(name));
    // An unknown name and a name without a chunk both give 0.
    return record && record->m_pChunk ? record->m_pChunk->m_size : 0;
}

bool DataMgr::GetPackChunk(int index, std::uint32_t key, const char** name, DataChunk** chunk)
{
    OptionalLock lock(m_pMutex); // another thread may be adding names
    const PackChunk& entry = m_packChunks[index];
    // The index runs over the entries of all packs, so false means "go on to the next", not "the
    // end".
    if (!entry.m_pChunk || entry.m_key != key)
        return false;
    *name = m_names.GetText(entry.m_pChunk->m_name);
    *chunk = entry.m_pChunk;
    return true;
}

// Every name has a record under its index.
void DataMgr::AddNameRecords()
{
    while (m_records.GetCount() < m_names.GetNextFreeIndex())
        *m_records.Add() = DataMgrNameRecord();
}

int DataMgr::AddName(const char* name, DataNameKind kindIfNew)
{
    // Taken before the name is looked up: an index at or above it can only belong to a name that
    // is new. The callers hold the lock, so no other name comes in between.
    const int known = m_names.GetNextFreeIndex();
    const int index = m_names.FindOrAdd(name);
    AddNameRecords();
    if (index >= known)
        m_records[index].m_kind = kindIfNew;
    return index;
}

int DataMgr::SetNamedValue(const char* name, std::uint32_t value)
{
    OptionalLock lock(m_pMutex);
    const int index = AddName(name, DATA_NAME_VALUE);
    // The value is stored for a known name too, but its kind stays what it was.
    m_records[index].m_value = value;
    return index;
}

int DataMgr::GetNameId(const char* name)
{
    OptionalLock lock(m_pMutex);
    // Being basic, a new name without a chunk gives its index in ApplyRelocs and not 0.
    return AddName(name, DATA_NAME_BASIC);
}

DataMgrNameRecord* DataMgr::GetNameRecord(int index)
{
    // Also takes the -1 that stands for an unknown name, so callers need to test only the pointer.
    return index >= 0 && index < m_records.GetCount() ? &m_records[index] : nullptr;
}
