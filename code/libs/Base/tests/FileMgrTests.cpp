/*
 * Runs the file manager on real files in a temporary folder: lookup by search path, listing of
 * folders, inflating while reading, and reads in the background. The background tests need
 * requests that stay queued, so BlockedFile first occupies the reader with a read from an empty
 * pipe. Requests are then queued and looked at, and LetGo sets the reader going. A request, its
 * buffer and its file have to last until the request is released.
 */
#include "Base/SysQueue.h"
#include "tests/support/DataTest.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestSupport.h"

#include <fcntl.h>
#include <io.h>
#include <zlib.h>

class FileMgrTest : public DataTest
{
protected:
    void TearDown() override
    {
        // The paths a test sets may point to its own local strings, so the earlier ones are put
        // back.
        FileMgr::SetSearchPaths(m_gamePaths);
        DataTest::TearDown();
    }
    // Data that deflates to a good part of its size.
    static std::string MakeText(std::size_t size)
    {
        std::string text(size, 0);
        // A fixed start gives the same text on each run, and unsigned overflow just wraps. The top
        // four bits choose among 'a' to 'p': the first number is 1015568748, whose top bits are 3,
        // so the text begins with 'd'.
        std::uint32_t random = 1;
        for (char& c : text)
            c = static_cast<char>('a' + ((random = random * 1664525 + 1013904223) >> 28));
        return text;
    }
    static std::string Deflate(const std::string& text)
    {
        // The upper limit for the output on the way in, the true length on the way out.
        uLongf size = compressBound(static_cast<uLong>(text.size()));
        std::string out(size, 0);
        compress(reinterpret_cast<Bytef*>(out.data()), &size, reinterpret_cast<const Bytef*>(text.data()),
                 static_cast<uLong>(text.size()));
        out.resize(size);
        return out;
    }

    TestFolder m_folder;
    std::span<const SearchPath> m_gamePaths = FileMgr::GetSearchPaths();
};

TEST_F(FileMgrTest, LooksUnderTheSearchPathsInTheirOrder)
{
    IFileMgr& files = *FileMgr::GetActive();
    // The closing separators are needed, because the part behind the last one is not made a
    // folder.
    for (const char* folder : { "first\\", "second\\sub\\", "video\\" })
        files.CreateDirHierarchy((m_folder / folder).c_str());
    m_folder.Write("second/sub/a.bin", "second");
    m_folder.Write("video/sub.bin", "video");
    // The paths below only point into these strings, which therefore have to outlive their use.
    const std::string prefixes[] = { m_folder / "first\\", m_folder / "second\\", m_folder / "video\\" };
    const SearchPath paths[] = { { prefixes[0].c_str(), FILES_GAME },
                                 { prefixes[1].c_str(), FILES_GAME },
                                 { prefixes[2].c_str(), FILES_VIDEO } };
    FileMgr::SetSearchPaths(paths);

    std::uint32_t size = 0;
    OpenFile* file = FileMgr::Open("sub/a.bin", FILES_GAME, "rb", &size);
    ASSERT_TRUE(file);
    // The first folder has no such file, so the second one answers, and the slash has become a
    // backslash.
    EXPECT_EQ(file->m_path, prefixes[1] + "sub\\a.bin");
    EXPECT_EQ(size, 6u);
    char text[8] = {};
    // Eight bytes are asked for and six are there. The zeros in the buffer end the text.
    EXPECT_EQ(FileMgr::Read(file, text, sizeof text), 6);
    EXPECT_STREQ(text, "second");
    EXPECT_TRUE(files.FileEof(file));
    EXPECT_EQ(files.FileSeek(file, -2, SEEK_END), 0);
    // 5 is no valid origin. The seek fails with an error number and leaves the position at 6 - 2 =
    // 4.
    EXPECT_EQ(files.FileSeek(file, 0, 5), 3);
    EXPECT_EQ(files.FileTell(file), 4);
    EXPECT_TRUE(FileMgr::Close(file));
    EXPECT_FALSE(files.FileClose(file));

    EXPECT_TRUE(files.PathIsDirectory("sub", FILES_GAME));
    EXPECT_FALSE(files.PathIsDirectory("sub", FILES_VIDEO));
    EXPECT_EQ(files.GetFileSize("sub.bin", FILES_VIDEO), 5);
    EXPECT_EQ(files.GetFileSize("sub.bin", FILES_GAME), -1);
    EXPECT_EQ(FileMgr::Open("sub.bin", FILES_GAME, "rb"), nullptr);
    // An empty name and one of 600 letters count as not found, without a fatal error.
    EXPECT_EQ(FileMgr::Open("", FILES_ANYWHERE, "rb"), nullptr);
    EXPECT_EQ(FileMgr::Open(std::string(600, 'x').c_str(), FILES_ANYWHERE, "rb"), nullptr);
    EXPECT_FALSE(files.FileExists(std::string(600, 'x').c_str(), FILES_AS_NAMED));
}

TEST_F(FileMgrTest, FindsFilesAndFolders)
{
    IFileMgr& files = *FileMgr::GetActive();
    m_folder.Write("one.txt", "1");
    files.CreateDirHierarchy((m_folder / "a/b/c").c_str()); // c is no folder yet
    EXPECT_TRUE(files.PathIsDirectory((m_folder / "a/b").c_str(), FILES_AS_NAMED));
    EXPECT_FALSE(files.FileExists((m_folder / "a/b/c").c_str(), FILES_AS_NAMED));

    FileFindData found;
    std::string seen;
    FileSearch* search = files.FileFindFirst((m_folder / "*").c_str(), &found);
    ASSERT_TRUE(search);
    // Skips the entries "." and "..", which a folder lists as well.
    do
        if (found.m_name[0] != '.')
            seen += std::string(found.m_name) + (found.m_kind == FILE_KIND_FOLDER ? "/ " : " ");
    while (files.FileFindNext(search, &found));
    // The order of the entries is up to the file system.
    EXPECT_TRUE(seen == "a/ one.txt " || seen == "one.txt a/ ") << seen;
    EXPECT_TRUE(files.FileFindClose(search));
    // No match gives no search at all, so there is nothing to close.
    EXPECT_EQ(files.FileFindFirst((m_folder / "*.bin").c_str(), &found), nullptr);
}

TEST_F(FileMgrTest, InflatesWhatIsNamedSo)
{
    const std::string text = MakeText(2000000); // several blocks
    // The ending is in capitals to show that case does not matter.
    m_folder.Write("level.GZ", Deflate(text));
    const std::string path = m_folder / "level.GZ";

    // However it is asked for, up to the end and not beyond.
    for (const int step : { 100, 4999, 200000 })
    {
        OpenFile* file = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rb");
        ASSERT_TRUE(file && file->m_pCompressed);
        // The extra step of room keeps the last call, made with count at the end of the text,
        // inside the buffer. With 4999, 400 reads bring 1999600 bytes and one more the last 400.
        std::string out(text.size() + step, 0);
        std::int32_t count = 0;
        while (const std::int32_t read = FileMgr::Read(file, &out[count], step))
            count += read;
        out.resize(count);
        EXPECT_TRUE(out == text) << step;
        FileMgr::Close(file);
    }

    // Closed before its end, or not inflated at all.
    OpenFile* file = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rb");
    FileMgr::Close(file);
    file = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rbi");
    ASSERT_TRUE(file);
    // The i in the mode turns inflating off in spite of the name.
    EXPECT_EQ(file->m_pCompressed, nullptr);
    FileMgr::Close(file);

    // The wrapping of the gzip program is another one.
    file = FileMgr::Open(m_folder.Write("gzip.gz", std::string("\x1F\x8B\x08\0\0\0\0\0\0\3", 10)).c_str(),
                         FILES_AS_NAMED, "rb");
    char byte;
    // The wrong header is noticed by the first read, not on opening.
    EXPECT_FATAL(FileMgr::Read(file, &byte, 1), "Zlib error");
    FileMgr::Close(file);
}

// An open file whose first read lasts until it is let go.
class BlockedFile
{
public:
    // Swaps the stream of an opened file for the reading end of a pipe. Nothing is written to the
    // pipe, so the read waits for as long as the other end is open.
    explicit BlockedFile(const std::string& path)
    {
        m_pFile = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rb");
        fclose(m_pFile->m_pStream);
        _pipe(m_ends, 256, _O_BINARY);
        m_pFile->m_pStream = _fdopen(m_ends[0], "rb");
        EXPECT_TRUE(AsyncFileMgr::QueueRead(&m_request, m_pFile, &m_byte, 1, 0, 0));
    }
    void LetGo()
    {
        // Closing the writing end gives the waiting read its end of file. The request is released
        // before the file is closed, since the reader uses the file until then. There is no
        // destructor, so a test has to call this itself.
        _close(m_ends[1]);
        EXPECT_TRUE(AsyncFileMgr::ReleaseRequest(&m_request, true));
        FileMgr::Close(m_pFile);
    }

private:
    OpenFile* m_pFile;
    int m_ends[2];
    AsyncReadRequest m_request;
    char m_byte;
};

TEST_F(FileMgrTest, ReadsInTheBackgroundByPriority)
{
    const std::string text = MakeText(20 << 20);
    const std::string path = m_folder.Write("large.bin", text);
    OpenFile* file = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rb");
    BlockedFile blocked(path);

    AsyncReadRequest late, early, cancelled;
    char lateText[4], earlyText[4], untouched[4] = "no";
    // The lowest number is read first: early, with 1, overtakes late, with 3, though it was queued
    // after it. The blocked read holds the reader meanwhile, so cancelled can still be taken out
    // before its buffer is touched.
    ASSERT_TRUE(AsyncFileMgr::QueueRead(&cancelled, file, untouched, 4, 0, 9));
    ASSERT_TRUE(AsyncFileMgr::QueueRead(&late, file, lateText, 4, 5, 3));
    ASSERT_TRUE(AsyncFileMgr::QueueRead(&early, file, earlyText, 4, 1000000, 1));
    EXPECT_FALSE(AsyncFileMgr::IsComplete(&early));
    EXPECT_TRUE(AsyncFileMgr::ReleaseRequest(&cancelled, false));
    EXPECT_FALSE(cancelled.IsPending());
    blocked.LetGo();

    AsyncFileMgr::WaitForRequest(&late);
    // Follows from the order: once late is done, early must be too.
    EXPECT_TRUE(AsyncFileMgr::IsComplete(&early));
    EXPECT_TRUE(AsyncFileMgr::WaitForRequest(&late));
    EXPECT_EQ(late.m_bytesRead, 4);
    EXPECT_EQ(std::string(lateText, 4), text.substr(5, 4));
    EXPECT_EQ(std::string(earlyText, 4), text.substr(1000000, 4));
    EXPECT_STREQ(untouched, "no");
    for (AsyncReadRequest* request : { &late, &early })
    {
        EXPECT_TRUE(AsyncFileMgr::ReleaseRequest(request, false));
        EXPECT_FALSE(request->IsPending());
    }

    // Released while it is being read, most likely: then the data is there.
    AsyncReadRequest whole;
    std::string all(text.size(), 0);
    ASSERT_TRUE(AsyncFileMgr::QueueRead(&whole, file, all.data(), 20 << 20, 0, 0));
    Sleep(1);
    EXPECT_TRUE(AsyncFileMgr::ReleaseRequest(&whole, true));
    // The sleep cannot guarantee that the read has begun. Either it was dropped with no bytes
    // read, or the release waited for the whole text.
    EXPECT_TRUE(whole.m_bytesRead == 0 || all == text);
    FileMgr::Close(file);
}

TEST_F(FileMgrTest, RefusesMoreReadsThanItsQueueHolds)
{
    const std::string path = m_folder.Write("a.bin", "a");
    OpenFile* file = FileMgr::Open(path.c_str(), FILES_AS_NAMED, "rb");
    BlockedFile blocked(path);
    // One more than fits, so that a refused request has a place of its own.
    AsyncReadRequest requests[SysQueue::Capacity + 1];
    char byte;
    int queued = 0;
    while (queued <= SysQueue::Capacity && AsyncFileMgr::QueueRead(&requests[queued], file, &byte, 1, 0, 1))
        ++queued;
    EXPECT_GE(queued, SysQueue::Capacity - 1); // the blocked one may still be in the queue
    // Has to stop the test on failure, as requests[queued] would then lie beyond the array.
    ASSERT_LE(queued, SysQueue::Capacity);
    EXPECT_FALSE(requests[queued].IsPending());
    blocked.LetGo();
    // Includes requests that were refused or not queued; releasing those has to succeed too.
    for (AsyncReadRequest& request : requests)
        EXPECT_TRUE(AsyncFileMgr::ReleaseRequest(&request, true));
    FileMgr::Close(file);
}
