/*
 * Loads packs built with PackWriter, plain and compressed, and checks where their chunks land, how
 * references are resolved and what is left after unloading. A pack goes through Load first and
 * FixupPack second, as references get their values in the latter; Unload ends it by its key.
 * Damaged packs have to give the key 0 and one exact message, which the log hook gathers in s_log.
 * Further tests read only the headers of a pack, or move its data within video memory.
 */
#include "Base/DataMgr.h"
#include "SampleData/Formats/PackWriter.h"
#include "tests/support/DataTest.h"
#include "tests/support/GuardedMemory.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestSupport.h"

#include <algorithm>
#include <random>
#include <zlib.h>

namespace
{
std::string s_log;

// Appends, so that two messages for one fault would show up as a difference. A message longer than
// 1023 characters is cut.
void KeepLog(const char* format, ...)
{
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    s_log += text;
}

// The 12 bytes of FILE:links. FixupPack writes an address into the first word and the numbers of
// names into the other two, with 0 for a name that nobody has registered.
struct Links
{
    Ptr32<char> m_pNear;
    std::uint32_t m_known;
    std::uint32_t m_absent;
};
}

class DataMgrTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        LogHook = KeepLog;
        s_log.clear();
    }

    // Gives the key of the pack, or 0 if it was refused. Chunks meant for the heap from go to the
    // heap to instead; the others keep their own, so with HEAP_MAIN and HEAP_LOCATION_BIN the text
    // and links move while ANM:walk stays in HEAP_ANIM. The file is closed at once, as a loaded
    // pack no longer needs it.
    std::uint32_t Load(const std::string& path, int from = -1, int to = -1)
    {
        OpenFile* file = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rb");
        const std::uint32_t key = m_mgr.Load_Pack(file, from, to);
        FileMgr::Close(file);
        return key;
    }
    // Null has two meanings here: the name has no record, or it has one whose chunk is gone, as
    // happens when a pack is unloaded that was not the latest.
    const DataChunk* GetChunk(const char* name)
    {
        const DataMgrNameRecord* record = m_mgr.GetNameRecord(m_mgr.FindName(name));
        return record ? record->m_pChunk : nullptr;
    }

    // Two chunks that share a heap, the second behind a gap and with references, and one in another heap.
    static PackWriter MakePack()
    {
        PackWriter pack;
        pack.Add("FILE:text").AddText("some text");
        DataBlock& links = pack.Add("FILE:links", { .m_alignment = 32 });
        const Place<Links> record = links.Add<Links>();
        links.Refer(links[record].m_pNear, "FILE:text");
        // TEX:known is added below as a bare name without data, and TEX:absent is not added at
        // all. One reference thus resolves to a number and the other to 0.
        links.Refer(links[record].m_known, "TEX:known");
        links.Refer(links[record].m_absent, "TEX:absent");
        pack.Add("ANM:walk", { .m_heap = HEAP_ANIM, .m_alignment = 64 }).Add<Vec4>(10);
        pack.AddBasicName("TEX:known");
        return pack;
    }

    // The heaps LoadHeaders_Pack is told to accept. A chunk for another one, such as HEAP_MISSION,
    // makes it refuse the pack.
    static constexpr MemHeapId StreamHeaps[] = { HEAP_MAIN, HEAP_ANIM };

    TestFolder m_folder;
    DataMgr& m_mgr = GameDB::GetDataMgr();
};

TEST_F(DataMgrTest, LoadsPlainAndCompressedAndUnloads)
{
    const PackWriter pack = MakePack();
    ASSERT_TRUE(pack.Save(m_folder / "a.bin") && pack.SaveCompressed(m_folder / "a.bin.gz"));
    // Taken before loading, to show that unloading the latest pack also gives back the names it
    // brought.
    const int names = m_mgr.GetNames().GetCount();
    for (const char* file : { "a.bin", "a.bin.gz" })
    {
        const std::uint32_t key = Load(m_folder / file, HEAP_MAIN, HEAP_LOCATION_BIN);
        ASSERT_NE(key, 0u) << file;
        const DataChunk* text = GetChunk("FILE:text");
        const DataChunk* chunk = GetChunk("FILE:links");
        ASSERT_TRUE(text && chunk);
        // The 10 bytes of text are filled up to 16, and a gap of 16 more takes the links to a
        // multiple of 32.
        EXPECT_EQ(chunk->m_pData - text->m_pData, 16 + 16);
        EXPECT_EQ(chunk->m_pData.GetAddress() % 32, 0u);
        // Nine letters and the closing zero.
        EXPECT_EQ(m_mgr.GetChunkSize("FILE:text"), 10u);
        EXPECT_EQ(GetChunk("ANM:walk")->m_pData.GetAddress() % 64, 0u);

        m_mgr.FixupPack(key);
        const Links& links = *reinterpret_cast<const Links*>(chunk->m_pData.Get());
        EXPECT_STREQ(links.m_pNear, "some text");
        EXPECT_EQ(links.m_known, static_cast<std::uint32_t>(m_mgr.FindName("TEX:known")));
        EXPECT_EQ(links.m_absent, 0u);

        // Only what belongs to the main heap goes to the location's.
        EXPECT_GT(MemMgr::GetUsed(HEAP_LOCATION_BIN), 36u);
        // Ten vectors of 16 bytes each.
        EXPECT_EQ(MemMgr::GetUsed(HEAP_ANIM), 160u);
        m_mgr.Unload(key);
        EXPECT_EQ(MemMgr::GetUsed(HEAP_LOCATION_BIN), 0u);
        EXPECT_EQ(MemMgr::GetUsed(HEAP_ANIM), 0u);
        EXPECT_EQ(m_mgr.GetNames().GetCount(), names);
        EXPECT_EQ(m_mgr.FindName("FILE:text"), -1);
    }
}

TEST_F(DataMgrTest, PacksReferToEachOther)
{
    PackWriter location, delta;
    DataBlock& links = location.Add("FILE:links");
    links.Refer(links[links.Add<Links>()].m_pNear, "FILE:text");
    delta.Add("FILE:text").AddText("from the delta");
    delta.Add("FILE:more").AddText("more");
    ASSERT_TRUE(location.Save(m_folder / "a.bin") && delta.Save(m_folder / "delta.bin"));

    // FILE:text is in the delta alone, so the delta has to be there before the references of the
    // location are resolved.
    const std::uint32_t deltaKey = Load(m_folder / "delta.bin");
    const std::uint32_t locationKey = Load(m_folder / "a.bin");
    m_mgr.FixupPack(locationKey);
    EXPECT_STREQ(reinterpret_cast<const Links*>(GetChunk("FILE:links")->m_pData.Get())->m_pNear,
                 "from the delta");

    // A chunk that is there already stays the one, and outlives its double.
    const std::uint32_t again = Load(m_folder / "delta.bin");
    const DataChunk* text = GetChunk("FILE:text");
    m_mgr.Unload(again);
    EXPECT_EQ(GetChunk("FILE:text"), text);

    // Not the latest: its names stay.
    m_mgr.Unload(deltaKey);
    EXPECT_EQ(GetChunk("FILE:text"), nullptr);
    EXPECT_NE(m_mgr.FindName("FILE:text"), -1);
    m_mgr.Unload(locationKey);
}

TEST_F(DataMgrTest, RefusesTruncatedPacks)
{
    ASSERT_TRUE(MakePack().Save(m_folder / "a.bin") && MakePack().SaveCompressed(m_folder / "a.bin.gz"));
    const int names = m_mgr.GetNames().GetCount();
    const struct
    {
        const char* whole;
        const char* cut;
        // The checksum that closes zlib data takes four bytes. A cut within it would lose no data,
        // so the loop stops before it; the next test cuts there.
        std::size_t spare; // bytes at the end that hold no data, but a check sum
    } cases[] = { { "a.bin", "cut.bin", 0 }, { "a.bin.gz", "cut.bin.gz", 4 } };
    for (const auto& c : cases)
    {
        const std::string whole = m_folder.Read(c.whole);
        // Steps of 7 let the cuts fall inside words as well as between them: 0, 7, 14, 21, 28.
        for (std::size_t size = 0; size < whole.size() - c.spare; size += 7)
        {
            const std::string path = m_folder.Write(c.cut, whole.substr(0, size));
            s_log.clear();
            ASSERT_EQ(Load(path, HEAP_MAIN, HEAP_LOCATION_BIN), 0u) << path << " of " << size;
            EXPECT_EQ(s_log, "Data pack " + path + " is damaged: it ends early\n");
        }
    }
    // Chunks read before the cut had already taken memory and names, and a refused load has to
    // give both back.
    for (const MemHeapId heap : { HEAP_LOCATION_BIN, HEAP_ANIM, HEAP_MISSION })
        EXPECT_EQ(MemMgr::GetUsed(heap), 0u) << heap;
    EXPECT_EQ(m_mgr.GetNames().GetCount(), names);
}

TEST_F(DataMgrTest, RefusesCompressedPacksWithAFlippedBit)
{
    // Noise is stored as it is, where nothing but the checksum tells a wrong bit.
    PackWriter pack = MakePack();
    std::vector<std::uint32_t> noise(4000);
    std::ranges::generate(noise, std::minstd_rand());
    pack.Add("FILE:noise").AddCopy(noise);
    ASSERT_TRUE(pack.SaveCompressed(m_folder / "a.bin.gz"));
    const std::string whole = m_folder.Read("a.bin.gz");
    // Asks for the message as well as the key 0, so that a load that fails for another reason does
    // not pass. The fault itself is left open, since it depends on where the bit lies.
    const auto isRefused = [&](const std::string& bytes)
    {
        s_log.clear();
        return Load(m_folder.Write("bad.bin.gz", bytes)) == 0 &&
               s_log.find("bad.bin.gz is damaged") != s_log.npos;
    };
    // About forty places spread over the file. The bit changes with the place: at 403 it is bit 3,
    // as 403 % 8 = 3.
    for (std::size_t at = 0; at < whole.size(); at += whole.size() / 40)
    {
        std::string bytes = whole;
        bytes[at] ^= 1 << at % 8;
        EXPECT_TRUE(isRefused(bytes)) << at;
    }
    EXPECT_TRUE(isRefused(whole.substr(0, whole.size() - 1)));
    // The unchanged file has to load, or the refusals above would prove nothing.
    EXPECT_FALSE(isRefused(whole));
}

TEST_F(DataMgrTest, RefusesASizeThatNeitherFileNorHeapHolds)
{
    // 200000 bytes of noise hardly shrink. The file is thus large enough that its length alone
    // cannot rule out the 100 << 20 = 104857600 bytes it announces.
    std::vector<std::uint32_t> words(50000);
    std::ranges::generate(words, std::minstd_rand());
    words[0] = 100 << 20; // of the string block: a file of this size could inflate to it
    std::string bytes(compressBound(words.size() * 4), 0);
    // Goes in as the room in bytes and comes back as the length written, to which the file is then
    // cut.
    uLongf size = bytes.size();
    compress(reinterpret_cast<Bytef*>(bytes.data()), &size, reinterpret_cast<const Bytef*>(words.data()),
             words.size() * 4);
    const std::string path = m_folder.Write("a.bin.gz", bytes.substr(0, size));
    EXPECT_EQ(Load(path), 0u);
    EXPECT_EQ(s_log, "Data pack " + path + " is damaged: it ends early\n");
}

TEST_F(DataMgrTest, TheKeyOfAFailedLoadUnloadsNothing)
{
    ASSERT_TRUE(MakePack().Save(m_folder / "a.bin"));
    m_mgr.Unload(Load(m_folder / "a.bin"));
    // Registered after the pack has gone. It would be lost if the key 0 were taken for a pack
    // whose names can be given back.
    const int later = m_mgr.GetNameId("later");
    m_mgr.Unload(0);
    EXPECT_EQ(m_mgr.FindName("later"), later);
}

TEST_F(DataMgrTest, RefusesWhatBreaksTheFormat)
{
    // The words that follow the string block.
    enum
    {
        BasicString = 1,
        FirstChunk = 3,
        Name = FirstChunk,
        SecondName,
        Size,
        Alignment,
        Gap,
        Heap,
        RelocationCount,
        Relocation = FirstChunk + 30,
    };
    const std::vector<std::byte> whole = MakePack().Write();
    std::uint32_t stringBlockSize;
    memcpy(&stringBlockSize, whole.data(), 4);
    // The index of the first word behind the string block, whose size in bytes is word 0. With a
    // block of 40 bytes, words 1 to 10 belong to it and rest is 11.
    const int rest = static_cast<int>(stringBlockSize) / 4 + 1;
    // MakePack uses five names, so 5 is the first index outside the block and a count of 6 is one
    // too many. The size of 3 cannot even hold the count. The huge values check that nothing wraps
    // round: rounded up to 16 in 32 bits, a size of 0xFFFFFFFF would become 0.
    const struct
    {
        int word;
        std::uint32_t value;
        const char* fault;
    } cases[] = {
        { 0, 3, "its string block has no count" },
        { 0, 0xFFFFFFF0, "it ends early" },
        { 1, 6, "its string block is shorter than its count" },
        { 1, 0xFFFFFFFF, "its string block is shorter than its count" },
        { rest, 0xFFFFFFFF, "it ends early" },
        { rest + BasicString, 5, "a basic string is not in its string block" },
        { rest + Name, 5, "a chunk's name is not in its string block" },
        { rest + SecondName, 5, "a chunk's name is not in its string block" },
        { rest + Size, 0xFFFFFFFF, "it ends early" },
        { rest + Gap, 0xFFFFFFFF, "it ends early" },
        { rest + Alignment, 24, "a chunk's alignment is no power of two" },
        { rest + Heap, 32, "a chunk's heap does not exist" },
        { rest + Heap, 2, "a chunk's heap does not exist" },
        { rest + RelocationCount, 0xFFFFFFFF, "it ends early" },
        { rest + Relocation + 3 + 8, 5, "a reference is not in its string block" },
    };
    for (const auto& c : cases)
    {
        // A fresh copy for each case, so that one word is wrong at a time and the message can be
        // tied to it.
        std::vector<std::byte> broken = whole;
        memcpy(&broken[c.word * 4], &c.value, 4);
        const std::string path = m_folder.Write("broken.bin", broken);
        s_log.clear();
        EXPECT_EQ(Load(path), 0u) << c.word << ": " << c.fault;
        EXPECT_EQ(s_log, "Data pack " + path + " is damaged: " + c.fault + "\n") << c.word;
    }

    // The last reference of the links, at offset 8 of 12, moved onto the first one and to the end of its
    // chunk.
    std::vector<std::byte> moved = whole;
    // The offset is stored with its low byte first, so changing this byte turns 8 into 0.
    moved[(rest + Relocation + 2) * 4] = std::byte(0);
    const std::uint32_t twice = Load(m_folder.Write("twice.bin", moved));
    m_mgr.FixupPack(twice);
    // Two references now write to the first word. The last one, to TEX:absent, puts its 0 over the
    // address of the text.
    EXPECT_FALSE(reinterpret_cast<const Links*>(GetChunk("FILE:links")->m_pData.Get())->m_pNear);
    m_mgr.Unload(twice);
    // A word at offset 9 would end at 13, one byte beyond the 12 of the chunk. Loading accepts
    // this; FixupPack is what stops.
    moved[(rest + Relocation + 2) * 4] = std::byte(9);
    const std::uint32_t outside = Load(m_folder.Write("outside.bin", moved));
    EXPECT_FATAL(m_mgr.FixupPack(outside),
                 "Chunk FILE:links: Found a reloc that points to outside the chunk\n");
}

TEST_F(DataMgrTest, FindsTheDataOfHeadersInTheirFile)
{
    // As it stands, and with the headers' numbers the other way round.
    const PackWriter pack = MakePack();
    std::string swapped;
    {
        const std::vector<std::byte> bytes = pack.Write();
        swapped.assign(reinterpret_cast<const char*>(bytes.data()), bytes.size());
    }
    // The data of the chunks fill the last 48 + 160 bytes; what comes before them is headers.
    const std::size_t headerSize = swapped.size() - 48 - 160;
    // One byte is enough as long as the string block is shorter than 256 bytes. The cast keeps a
    // value above 127 from turning negative.
    const std::size_t stringBlockSize = static_cast<unsigned char>(swapped[0]);
    // Here word is an offset in bytes. The size at 0 and the count at 4 are turned round, the rest
    // of the string block stays as it is, and the numbers from 4 + stringBlockSize on are turned
    // again.
    for (std::size_t word = 0; word < headerSize; word += 4)
        if (word <= 4 || word >= 4 + stringBlockSize)
            std::reverse(&swapped[word], &swapped[word] + 4);
    ASSERT_TRUE(pack.Save(m_folder / "plain.bin"));
    m_folder.Write("swapped.bin", swapped);

    for (const bool swap : { false, true })
    {
        OpenFile* file =
            FileMgr::Open((m_folder / (swap ? "swapped.bin" : "plain.bin")).c_str(), FILES_AS_NAMED, "rb");
        const std::uint32_t key = m_mgr.LoadHeaders_Pack(file, swap, StreamHeaps);
        FileMgr::Close(file);
        ASSERT_NE(key, 0u);
        const struct
        {
            const char* name;
            std::size_t offset; // behind the headers
            std::uint32_t size;
        } cases[] = { { "FILE:text", 0, 10 }, { "FILE:links", 16, 12 }, { "ANM:walk", 48, 160 } };
        for (const auto& c : cases)
        {
            std::uint32_t offset = 0;
            // The offset counts from the start of the file, so a reader can seek to it directly.
            // The chunk knows its size but has no data in memory.
            const DataChunk* chunk = m_mgr.FindChunk(c.name, &offset);
            ASSERT_TRUE(chunk) << c.name;
            EXPECT_EQ(offset, headerSize + c.offset) << c.name;
            EXPECT_EQ(chunk->m_size, c.size) << c.name;
            EXPECT_FALSE(chunk->m_pData);
        }
        // For a name without a chunk the offset must not be written, which the 7 would reveal.
        std::uint32_t untouched = 7;
        EXPECT_EQ(m_mgr.FindChunk("TEX:known", &untouched), nullptr);
        EXPECT_EQ(untouched, 7u);
        m_mgr.Unload(key);
    }
}

TEST_F(DataMgrTest, RefusesHeadersWhoseDataCouldNotBeRead)
{
    PackWriter otherHeap = MakePack();
    otherHeap.Add("ANM:run", { .m_heap = HEAP_MISSION }).AddText("run");
    PackWriter largeAlignment = MakePack();
    largeAlignment.Add("ANM:run", { .m_heap = HEAP_ANIM, .m_alignment = 2 << 20 }).AddText("run");
    std::vector<std::byte> cut = MakePack().Write();
    // The byte missing is one of the data, which LoadHeaders_Pack does not load. It still has to
    // find that the file is too short for what the headers describe.
    cut.resize(cut.size() - 1);
    const std::pair<std::vector<std::byte>, const char*> cases[] = {
        { otherHeap.Write(), "a chunk belongs to a heap that is not for streams" },
        { largeAlignment.Write(), "a chunk's alignment is too large" },
        { cut, "it ends early" },
    };
    for (const auto& [bytes, fault] : cases)
    {
        const std::string path = m_folder.Write("stream.bin", bytes);
        OpenFile* const file = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rb");
        s_log.clear();
        EXPECT_EQ(m_mgr.LoadHeaders_Pack(file, false, StreamHeaps), 0u) << fault;
        EXPECT_EQ(s_log, "Data pack " + path + " is damaged: " + fault + "\n");
        FileMgr::Close(file);
    }
}

// The memory of these is the game's own: guarded memory has no free space to move into, and would be what is
// measured.
class DataMgrMemoryTest : public DataMgrTest
{
protected:
    void SetUp() override
    {
        // These settings come before the base class's set-up, so that it already runs with them.
        EnableGuardedMemory(false);
        MemMgr::UseGuardedAllocations(nullptr, nullptr);
        m_videoRegion = true;
        DataMgrTest::SetUp();
    }
};

TEST_F(DataMgrMemoryTest, MovesVideoDataOverFreeSpace)
{
    PackWriter pack;
    pack.Add("TEX:a", { .m_heap = HEAP_VRAM }).AddText(std::string(99, 'a'));
    pack.Add("TEX:b", { .m_heap = HEAP_VRAM }).AddText(std::string(99, 'b'));
    ASSERT_TRUE(pack.Save(m_folder / "a.bin"));
    for (const std::uint32_t room : { 0, 64, 1024 }) // nothing, less and more than the data
    {
        // Lies below the data of the pack. Freed after loading, it leaves a hole of room bytes;
        // for a room of 0 it stays, so that there is nowhere to move.
        void* below = MemMgr::Alloc(16, std::max(room, 16u), "below", HEAP_VRAM);
        const std::uint32_t key = Load(m_folder / "a.bin");
        if (room)
            MemMgr::Free(below, HEAP_VRAM);
        const std::byte* const before = GetChunk("TEX:b")->m_pData;
        DataMove move = {};
        EXPECT_TRUE(m_mgr.CompactData(key, &move));
        EXPECT_EQ(move.m_distance, room);
        // Each text has 100 bytes with its zero and takes 112, which makes 224 for both. With a
        // room of 64 the old and new places overlap, with 1024 they do not.
        EXPECT_EQ(move.m_oldEnd - move.m_oldStart, room ? 224u : 0u);
        // Fetched anew, as the address from before the move is out of date.
        const std::byte* const after = GetChunk("TEX:b")->m_pData;
        EXPECT_EQ(before - after, static_cast<std::ptrdiff_t>(room));
        EXPECT_EQ(std::string(reinterpret_cast<const char*>(after)), std::string(99, 'b'));
        m_mgr.Unload(key);
        if (!room)
            MemMgr::Free(below, HEAP_VRAM);
    }
}
