/*
 * Takes packs through their life: written by PackWriter, read, registered, handed to callbacks by
 * resource type and unloaded again. The callbacks append a line to s_calls, so a single string
 * comparison checks which of them ran, in what order, and with which data and heap. The last test
 * covers StreamDataMgr, which reads single blocks on request and needs Update to complete them.
 */
#include "Base/StreamMgr.h"

#include "Base/StreamDataMgr.h"
#include "SampleData/Formats/PackWriter.h"
#include "tests/support/DataTest.h"
#include "tests/support/TestFolder.h"

namespace
{
// Shared by all the tests because the callbacks are plain functions without a context argument;
// SetUp empties it.
std::string s_calls;

void Load(GDBResType type, const char* name, void* data, int heap)
{
    // The chunks hold zero-terminated text, so their data can be logged as a string.
    s_calls += "load " + std::to_string(type) + " " + name + "=" + static_cast<const char*>(data) + " in " +
               std::to_string(heap) + "\n";
}

void Unload(GDBResType, const char* name, void* data, int heap)
{
    s_calls += std::string("unload ") + name + "=" + static_cast<const char*>(data) + " in " +
               std::to_string(heap) + "\n";
}
}

class StreamMgrTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        s_calls.clear();
    }

    // Must stay above m_name, whose initialiser uses it; members are initialised in the order of
    // their declaration.
    TestFolder m_folder;
    const std::string m_name = m_folder / "level.bin";
};

TEST_F(StreamMgrTest, HandsTheChunksToTheirTypes)
{
    PackWriter pack;
    pack.Add("FILE:a").AddText("one");
    // No resource type has this prefix, so the chunk must load without reaching a callback.
    pack.Add("nothing:b").AddText("two");
    // A chunk that names its own heap goes there, here 3, while the others go to the heap passed
    // to LoadFile.
    pack.Add("SKL:c", { .m_heap = HEAP_ANIM }).AddText("three");
    ASSERT_TRUE(pack.Save(m_name));

    StreamMgr::RegisterLoadCallback(RESTYPE_FILE, Load);
    StreamMgr::RegisterLoadCallback(RESTYPE_SKEL, Load);
    // The pack has no mesh, so this callback must stay silent.
    StreamMgr::RegisterLoadCallback(RESTYPE_MESH, Load);
    StreamMgr::RegisterUnloadCallback(RESTYPE_FILE, Unload);
    StreamPack* loaded = StreamMgr::LoadFile(m_name.c_str(), HEAP_MAIN, HEAP_LOCATION_BIN);
    ASSERT_TRUE(loaded);
    EXPECT_EQ(s_calls, "load 40 FILE:a=one in 5\nload 2 SKL:c=three in 3\n");
    s_calls.clear();
    StreamMgr::Unload(loaded);
    // Only the file type has an unload callback, and it gets -1 in place of the heap.
    EXPECT_EQ(s_calls, "unload FILE:a=one in -1\n");

    // What is registered twice runs twice, and goes with one call.
    s_calls.clear();
    StreamMgr::RegisterLoadCallback(RESTYPE_FILE, Load);
    StreamMgr::UnregisterLoadCallback(RESTYPE_SKEL, Load);
    StreamMgr::Unload(StreamMgr::LoadFile(m_name.c_str(), -1, -1));
    // Passing -1 for both heaps puts the file chunk in heap 0. The skeleton chunk is loaded too,
    // but its callback is gone.
    EXPECT_EQ(s_calls, "load 40 FILE:a=one in 0\nload 40 FILE:a=one in 0\nunload FILE:a=one in -1\n");
    StreamMgr::UnregisterLoadCallback(RESTYPE_FILE, Load);
    s_calls.clear();
    StreamMgr::LoadFile(m_name.c_str(), -1, -1); // left to Shutdown
    EXPECT_EQ(s_calls, "");
}

TEST_F(StreamMgrTest, PrefersTheCompressedFileAndRefusesDamage)
{
    StreamMgr::RegisterLoadCallback(RESTYPE_FILE, Load);
    EXPECT_EQ(StreamMgr::LoadFile(m_name.c_str(), -1, -1), nullptr);
    // A path too long for any fixed buffer must fail like a missing file, with a key of 0.
    EXPECT_EQ(StreamMgr::ReadPackFile(std::string(600, 'x').c_str()), 0u);

    PackWriter plain, compressed;
    plain.Add("FILE:a").AddText("plain");
    compressed.Add("FILE:a").AddText("compressed");
    ASSERT_TRUE(plain.Save(m_name));
    StreamMgr::Unload(StreamMgr::LoadFile(m_name.c_str(), -1, -1));
    // The plain file stays beside it and the same name is requested, so the different text shows
    // which file was used.
    ASSERT_TRUE(compressed.SaveCompressed(m_name + ".gz"));
    StreamMgr::Unload(StreamMgr::LoadFile(m_name.c_str(), -1, -1));
    EXPECT_EQ(s_calls, "load 40 FILE:a=plain in 0\nload 40 FILE:a=compressed in 0\n");

    s_calls.clear();
    const std::string bytes = m_folder.Read("level.bin.gz");
    m_folder.Write("level.bin.gz", bytes.substr(0, bytes.size() / 2));
    // With half the compressed data missing, the load fails as a whole. It neither falls back to
    // the intact plain file nor runs callbacks for the part that could be read.
    EXPECT_EQ(StreamMgr::LoadFile(m_name.c_str(), -1, -1), nullptr);
    EXPECT_EQ(s_calls, "");
}

TEST_F(StreamMgrTest, RegistersPacksOnceAllAreRead)
{
    struct Link
    {
        Ptr32<const char> m_pText;
    };
    PackWriter location, delta;
    DataBlock& link = location.Add("SKL:link");
    // The target chunk is in the other pack, so this reference can only be resolved across packs.
    link.Refer(link[link.Add<Link>()].m_pText, "FILE:text");
    delta.Add("FILE:text").AddText("of the delta");
    ASSERT_TRUE(location.Save(m_name) && delta.SaveCompressed(m_folder / "delta.bin.gz"));

    StreamMgr::RegisterLoadCallback(RESTYPE_SKEL, [](GDBResType, const char*, void* data, int)
                                    { s_calls += static_cast<const Link*>(data)->m_pText; });
    // Reading and registering are separate steps. Both packs must be read before the first is
    // registered, or the callback would follow a reference whose target is not there yet.
    const std::uint32_t locationKey = StreamMgr::ReadPackFile(m_name.c_str());
    // Only delta.bin.gz exists; the key is obtained under the plain name.
    const std::uint32_t deltaKey = StreamMgr::ReadPackFile((m_folder / "delta.bin").c_str());
    EXPECT_EQ(s_calls, "");
    StreamPack* packs[] = { StreamMgr::RegisterPack(locationKey, HEAP_MAIN, HEAP_LOCATION_BIN),
                            StreamMgr::RegisterPack(deltaKey, HEAP_MAIN, HEAP_LOCATION_BIN) };
    EXPECT_EQ(s_calls, "of the delta");
    // A compacted pack must still unload properly and give back all its memory, as the last check
    // shows.
    StreamMgr::CompactPack(packs[1]);
    StreamMgr::Unload(packs[0]);
    StreamMgr::Unload(packs[1]);
    EXPECT_EQ(MemMgr::GetUsed(HEAP_LOCATION_BIN), 0u);
}

TEST_F(StreamMgrTest, StreamsBlocksOnRequest)
{
    PackWriter pack;
    pack.Add("ANM:one", { .m_heap = HEAP_ANIM }).AddText(std::string(99, '1'));
    pack.Add("ANM:two", { .m_heap = HEAP_ANIM, .m_alignment = 64 }).AddText(std::string(99, '2'));
    ASSERT_TRUE(pack.Save(m_name));
    StreamDataMgr stream;
    stream.Init();
    // Before a file is open, a request gets null and not an error.
    EXPECT_EQ(stream.Request("ANM:two"), nullptr);
    EXPECT_FALSE(stream.Open((m_folder / "absent.bin").c_str(), { HEAP_ANIM }));
    ASSERT_TRUE(stream.Open(m_name.c_str(), { HEAP_ANIM }));
    EXPECT_EQ(stream.Request("ANM:three"), nullptr);

    StreamReadItem* item = stream.Request("ANM:two", 8);
    ASSERT_TRUE(item);
    // A second request for a block under way shares the item, and the size check below shows that
    // nothing more was allocated.
    EXPECT_EQ(stream.Request("ANM:two"), item);
    // The 99 characters and their terminator make 100 bytes, rounded up to 112 as a multiple of
    // 16. The 8 extra bytes asked for come on top.
    EXPECT_EQ(MemMgr::GetUsed(HEAP_ANIM), 112u + 8);
    AsyncFileMgr::WaitForRequest(&item->m_request);
    // The read has finished, but the item changes state only in Update, so a caller that just
    // waits never sees it ready.
    EXPECT_EQ(item->m_state, STREAM_READ_QUEUED);
    stream.Update();
    EXPECT_EQ(item->m_state, STREAM_READ_READY);
    const auto* data = reinterpret_cast<const char*>(item->m_pBlock->m_pData.Get());
    EXPECT_EQ(std::string(data), std::string(99, '2'));
    EXPECT_EQ(data[100], '\xAD'); // not from the file
    EXPECT_TRUE(stream.ReleaseItem(false, item));
    EXPECT_EQ(MemMgr::GetUsed(HEAP_ANIM), 0u);

    // Closed with a read on its way; then another file of the same names.
    stream.Request("ANM:one");
    // Close has to deal with the unfinished read, or it could still write into memory that has
    // been given up.
    stream.Close();
    EXPECT_FALSE(stream.IsOpen());
    ASSERT_TRUE(stream.Open(m_name.c_str(), { HEAP_ANIM }));
    item = stream.Request("ANM:one");
    AsyncFileMgr::WaitForRequest(&item->m_request);
    stream.Update();
    EXPECT_EQ(item->m_state, STREAM_READ_READY);
    stream.Term();
}
