/*
 * Builds video files in memory, sound ones and broken ones, and checks which frames the reader
 * gives back before it stops. Word, Chunk and Header put the bytes together; ReadFrames writes
 * them to a temporary file and reads that twice, so that a restart is tested along with each case.
 * A last test checks where a picture is placed on a display of another shape.
 */
#include "VideoPlayer/src/VideoReader.h"
#include "VideoPlayer/src/VideoScreen.h"
#include "tests/support/DataTest.h"
#include "tests/support/TestFolder.h"

namespace
{
std::string Word(std::uint32_t value)
{
    return { reinterpret_cast<const char*>(&value), sizeof value };
}

// The size in a chunk counts its own 8 bytes of tag and size, so a payload of 3 bytes gives 11,
// and a size below 8 cannot be right.
std::string Chunk(const char* tag, const std::string& payload)
{
    return tag + Word(static_cast<std::uint32_t>(8 + payload.size())) + payload;
}

// The frame rate is in ten-thousandths: 300000 is 30 frames a second. The whole chunk has 8 + 24 =
// 32 bytes.
std::string Header(std::uint32_t largestChunk = 100, std::uint32_t frameRate = 300000)
{
    return Chunk("MVhd",
                 Word(0) + Word(32 << 16 | 64) + Word(0) + Word(largestChunk) + Word(frameRate) + Word(0));
}
}

class VideoFileTest : public DataTest
{
protected:
    using Frames = std::vector<std::string>;

    // Twice, with a start that is broken off between.
    Frames ReadFrames(const std::string& bytes)
    {
        OpenFile* const file = FileMgr::Open(m_folder.Write("a.vp6", bytes).c_str(), FILES_AS_NAMED, "rb");
        Frames passes[2];
        for (Frames& frames : passes)
        {
            m_reader.StartFile(file);
            m_reader.ReadFrame();
            m_reader.StartFile(file);
            while (const auto frame = m_reader.ReadFrame())
                frames.emplace_back(frame->begin(), frame->end());
            // Asking again after the end must give nothing again.
            EXPECT_FALSE(m_reader.ReadFrame());
        }
        // The reader still works with the file until it is stopped, so the file is closed after
        // that.
        m_reader.Stop();
        FileMgr::Close(file);
        EXPECT_TRUE(passes[0] == passes[1]);
        return passes[0];
    }

    TestFolder m_folder;
    VideoReader m_reader;
};

// The chunk of `one` or `two` has 11 bytes. Cut to 10 it still gives "tw", and a largest chunk of
// 11 just lets it through. Damage ends the film without losing the frames before it, while chunks
// with other tags are passed over.
TEST_F(VideoFileTest, GivesTheFramesUpToTheEndOrTheDamage)
{
    const std::string one = Chunk("MV0K", "one"), two = Chunk("MV0F", "two");
    const std::string padding = Chunk("SCDl", std::string(100, 'x'));
    const struct
    {
        const char* what;
        std::string file;
        Frames frames;
    } cases[] = {
        { "other chunks",
          padding + one + Header() + Chunk("ALhd", "a") + one + padding + two,
          { "one", "two" } },
        { "an empty file", "", {} },
        { "no header", one + two, {} },
        { "half a header", Header().substr(0, 20), {} },
        { "half a chunk header", Header() + one + "MV0F\x20", { "one" } },
        { "half a frame", Header() + one + two.substr(0, 10), { "one", "tw" } },
        { "no frame rate", Header(100, 0) + one, {} },
        { "a size below 8", Header() + one + "MV0F" + Word(7) + two, { "one" } },
        { "the same before the header", "JUNK" + Word(0) + Header() + one, {} },
        { "a frame beyond the buffer",
          Header(11) + one + Chunk("MV0F", std::string(65, 'x')) + two,
          { "one" } },
        { "a size of 4 GB", Header() + one + "SCDl" + Word(~0u) + two, { "one" } },
        { "no largest chunk", Header(0) + one, { "one" } },
        { "a largest chunk beyond all heaps", Header(0xF0000000) + one, { "one" } },
        { "one beyond the heap but not the file",
          Header(30 << 20) + one + std::string(30 << 20, 0),
          { "one" } },
    };
    for (const auto& c : cases)
        EXPECT_EQ(ReadFrames(c.file), c.frames) << c.what;
}

TEST_F(VideoFileTest, ReadsAcrossTheHalvesOfItsBuffer)
{
    constexpr int Half = VideoStream::HalfSize;
    // A chunk header across the first border, a frame longer than both halves, and ends around a border.
    for (const int beyondBorder : { -1, 0, 1 })
    {
        Frames frames;
        std::string file = Header(0);
        for (const int end : { Half - 3, 3 * Half + 100, 4 * Half + beyondBorder })
        {
            // Each `end` is an offset in the file, and the frame is made as long as it takes to
            // get there. The first chunk ends 3 bytes before the border, so the next header has 3
            // bytes in one half and 5 in the other. The frame behind it has 2 * Half + 95 bytes,
            // more than the buffer holds.
            std::string& frame = frames.emplace_back(end - file.size() - 8, 0);
            // The pattern repeats only after 251 bytes, so bytes from a wrong place in the buffer
            // show up unless they are off by a multiple of that.
            for (std::size_t i = 0; i < frame.size(); ++i)
                frame[i] = static_cast<char>((i + end) % 251);
            file += Chunk("MV0F", frame);
        }
        EXPECT_TRUE(ReadFrames(file) == frames) << beyondBorder;
    }
    // At 30 frames a second, 100000 * 1000 / 30 is 3333333.3, cut to whole milliseconds.
    EXPECT_EQ(m_reader.GetMilliseconds(100'000), 3'333'333u);
}

TEST(VideoScreen, FitsAWidePictureToANarrowDisplay)
{
    const auto place = [](bool isWide, bool letterbox)
    {
        const GfxRect rect = VideoScreen::Place({ 0, 0, 1024, 768 }, isWide, letterbox);
        return std::vector{ rect.x, rect.y, rect.width, rect.height };
    };
    // A wide display stretches the picture itself, so it fills the rectangle. Otherwise 16:9 is
    // kept: with bars, 1024 * 9 / 16 = 576 rows begin at (768 - 576) / 2 = 96; without them, 768
    // rows need 1366 columns, and 171 are lost on either side.
    EXPECT_EQ(place(true, true), (std::vector<float>{ 0, 0, 1024, 768 }));
    EXPECT_EQ(place(false, true), (std::vector<float>{ 0, 96, 1024, 576 }));
    EXPECT_EQ(place(false, false), (std::vector<float>{ -171, 0, 1366, 768 }));
}
