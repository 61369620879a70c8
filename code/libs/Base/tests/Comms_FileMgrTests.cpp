/*
 * Exercises a file manager that turns file calls into messages to a host, with the host played by
 * Answer in the same process. Note logs a message as a line of text, then Answer serves it from
 * the one string and position in s_host. The tests compare the whole log, so the number and order
 * of messages count as much as the results. The link, the search paths and s_host are shared by
 * the tests, hence the resetting in SetUp and TearDown.
 */
#include "Base/Comms_FileMgr.h"

#include "Base/CommsMessageData.h"
#include "tests/support/DataTest.h"

namespace
{
constexpr std::int32_t Handle = 7;

// A host with one file, "second/file", that notes what it is asked.
struct Host
{
    std::string m_commands;
    std::string m_file;
    std::size_t m_position = 0;
} s_host;

// Takes the text of a field if it has one, else the size of its data, else its number, as in
// "Command=Size FileHandle=7". The space after the last field becomes the line break, so a message
// needs at least one field.
void Note(const CommsMessageData& message)
{
    CommsField field;
    for (int position = 0; message.NextField(&position, &field);)
        s_host.m_commands += field.m_pName +
                             ('=' + (field.GetText()              ? field.GetText()
                                     : field.m_type == COMMS_DATA ? std::to_string(field.m_size) + " bytes"
                                                                  : std::to_string(field.GetInt()))) +
                             ' ';
    s_host.m_commands.back() = '\n';
}

std::int32_t Answer(const CommsMessageData& message, void* data, std::int32_t size)
{
    Note(message);
    const std::string command = message.GetString("Command");
    if (command.starts_with("Open"))
        return message.GetString("FileName") == std::string("second/file") ? Handle : 0;
    if (command == "Size")
        return s_host.m_file.size();
    if (command == "Seek")
        s_host.m_position = message.FindField("Location").GetInt();
    if (command == "Write")
    {
        const CommsField field = message.FindField("Data");
        s_host.m_file.append(field.m_pValue, field.m_pValue + field.m_size);
        return field.m_size;
    }
    // Seek and Close come down here too, so a Seek keeps its position only if no bytes are asked
    // for with it. The copy stops at the end of the file, giving 0 there.
    const std::size_t count = s_host.m_file.copy(static_cast<char*>(data), size, s_host.m_position);
    s_host.m_position += count;
    // A line is answered with the position behind it, here 39995 + 5 = 40000. The copy does not
    // stop at line breaks, so this works for the last line of the file.
    return command == "ReadLine" ? s_host.m_position : count;
}

class Comms_FileMgrTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        static constexpr SearchPath Paths[] = { { "first/", FILES_GAME },
                                                { "sound/", FILES_SOUND },
                                                { "second/", FILES_GAME } };
        FileMgr::SetSearchPaths(Paths);
        m_files.Init();
        FileMgr::SetActive(&m_files);
        s_host = {};
        g_hostLink = { Answer, "Game" };
    }
    void TearDown() override
    {
        g_hostLink = {};
        m_files.Shutdown();
        FileMgr::SetSearchPaths(m_paths);
        DataTest::TearDown();
    }

    // Initialised before SetUp puts its own paths in, so these are the ones to restore.
    const std::span<const SearchPath> m_paths = FileMgr::GetSearchPaths();
    Comms_FileMgr m_files;
};
}

TEST_F(Comms_FileMgrTest, ReadsInSteps)
{
    // 39995 + 5 = 40000 bytes, more than one message carries: the log shows 32768 and then 7232.
    s_host.m_file = std::string(39995, 'x') + "tail\n";
    std::uint32_t size = 0;
    OpenFile* file = FileMgr::Open("file", FILES_GAME, "rb", &size);
    ASSERT_TRUE(file);
    std::string bytes(size, 0);
    EXPECT_EQ(FileMgr::Read(file, bytes.data(), size), 40000);
    EXPECT_TRUE(bytes == s_host.m_file && m_files.FileEof(file));

    // Counted from the end, but sent as the absolute location 40000 - 5. Neither this nor FileTell
    // asks for the size again.
    m_files.FileSeek(file, -5, SEEK_END);
    EXPECT_EQ(m_files.FileTell(file), 39995);
    char line[16];
    EXPECT_STREQ(m_files.FileReadLine(file, line, sizeof line), "tail\n");
    // The host is asked once more, and its unmoved position means that there was no line.
    EXPECT_EQ(m_files.FileReadLine(file, line, sizeof line), nullptr);
    EXPECT_TRUE(FileMgr::Close(file));
    EXPECT_FALSE(m_files.FileClose(file));
    EXPECT_EQ(s_host.m_commands, "Command=OpenRead FileName=first/file App=Game Root=\n"
                                 "Command=OpenRead FileName=second/file App=Game Root=\n"
                                 "Command=Size FileHandle=7\n"
                                 "Command=Read FileHandle=7 Size=32768\n"
                                 "Command=Read FileHandle=7 Size=7232\n"
                                 "Command=Seek FileHandle=7 Position=Location Location=39995\n"
                                 "Command=ReadLine FileHandle=7\n"
                                 "Command=ReadLine FileHandle=7\n"
                                 "Command=Close FileHandle=7\n");
}

TEST_F(Comms_FileMgrTest, WritesInSteps)
{
    // Appending is refused before a message goes out, as the log below starts with OpenWrite.
    EXPECT_EQ(FileMgr::Open("second/file", FILES_AS_NAMED, "a"), nullptr);
    OpenFile* file = FileMgr::Open("second/file", FILES_AS_NAMED, "wb");
    ASSERT_TRUE(file);
    const std::string bytes = std::string(800, 'a') + "bc";
    EXPECT_EQ(m_files.FileWrite(file, bytes.data(), bytes.size()), 802);
    FileMgr::Close(file);
    EXPECT_EQ(s_host.m_file, bytes);
    EXPECT_EQ(s_host.m_commands, "Command=OpenWrite FileName=second/file App=Game Root=\n"
                                 "Command=Write FileHandle=7 Data=800 bytes\n"
                                 "Command=Write FileHandle=7 Data=2 bytes\n"
                                 "Command=Close FileHandle=7\n");
    // Comes after the comparison of the log, since it sends messages of its own.
    EXPECT_EQ(m_files.GetFileSize("file", FILES_GAME), 802);
}

TEST_F(Comms_FileMgrTest, FindsNothingWithoutALink)
{
    g_hostLink = {};
    EXPECT_FALSE(m_files.FileExists("file", FILES_GAME));
}
