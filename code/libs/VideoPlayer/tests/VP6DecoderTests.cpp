/*
 * Feeds the VP6 decoder frames from the test encoder, frames of random bytes behind a valid
 * header, and damaged ones, and compares the pictures it holds afterwards. The decoder is static,
 * so what one frame leaves behind is where the next begins; the fixture creates it before each
 * test and destroys it after. Pictures are compared plane by plane through GetDecoded, or as one
 * checksum over a whole clip. Several tests repeat their work with both sets of routines, which
 * must give the same bytes.
 */
#include "SampleData/Formats/VP6Encoder.h"
#include "VideoPlayer/VP6Dispatch.h"
#include "VideoPlayer/VP6Tables.h"
#include "VideoPlayer/tests/FrameChecksum.h"
#include "tests/support/DataTest.h"

#include <algorithm>
#include <random>

namespace
{
using Bytes = std::vector<std::uint8_t>;

// The damage test picks from these by index, and the transform test keeps one coefficient block
// for each, so the order counts: 0 is plain, 1 is SSE2.
constexpr const VP6Routines* RoutineSets[] = { &VP6Dispatch::Plain, &VP6Dispatch::Sse2 };

// Flat at the left, slopes in the middle and full noise at the right: blocks of every length.
YuvPicture MakePicture(int width, int height, int time)
{
    YuvPicture picture(width, height);
    std::mt19937 random(time);
    for (int plane = 0; plane < 3; ++plane)
        for (int i = 0, columns = plane ? width / 2 : width; std::uint8_t & pixel : picture.m_planes[plane])
        {
            // Columns are counted in the plane's own width, so the thirds lie at the same places
            // in all three planes. With 96 columns, x = 40 gives 3 * 40 / 96 = 1, a slope. A slope
            // that passes 255 wraps in the byte. The time shifts the slopes and seeds the noise,
            // so equal arguments give equal pictures.
            const int x = i % columns, y = i++ / columns, third = 3 * x / columns;
            pixel = third == 0 ? 250 * (y / 8 % 2) : third == 1 ? 3 * x + y + 9 * time : random();
        }
    return picture;
}

// Copies row by row, since the decoder's rows lie a stride apart while these follow each other
// directly. Before the first key frame the size is 0 and the picture empty.
YuvPicture GetDecoded()
{
    VP6FrameInfo frame;
    VP6Decoder::GetFrame(&frame);
    YuvPicture picture(frame.m_planes[0].m_width, frame.m_planes[0].m_height);
    for (int i = 0; i < 3; ++i)
        for (std::uint32_t y = 0; y < frame.m_planes[i].m_height; ++y)
            std::ranges::copy(frame.m_planes[i].GetRow(y),
                              &picture.m_planes[i][y * frame.m_planes[i].m_width]);
    return picture;
}

// Nearly any bytes are a frame. Behind a sound header, random ones use all of the syntax, and each part of it
// about as often as its probabilities expect: both codings, every type, vectors far beyond the borders.
std::vector<Bytes> MakeRandomClip(unsigned seed, int frameCount, bool isInterlaced)
{
    constexpr std::uint8_t Rows = 3, Columns = 4, SecondPartition = 250;
    std::mt19937 random(seed);
    std::vector<Bytes> frames(frameCount, Bytes(2500));
    for (int i = 0; Bytes & frame : frames)
    {
        std::ranges::generate(frame, [&] { return std::uint8_t(random() % 255); });
        const bool isKey = i++ % 8 == 0;
        // The top bit marks an inter frame and the six below it hold the quantizer, so 0x7F begins
        // a key frame and 0xFF an inter frame, both at 63. The second partition's offset, high
        // byte first, is 250. Only a key frame states the size, here 3 rows and 4 columns of
        // macroblocks, or 64 by 48 pixels.
        const std::uint8_t first = (isKey ? 0 : 0x80) | 63 << 1 | 1;
        std::ranges::copy(isKey ? Bytes{ first, std::uint8_t(0x40 | isInterlaced), 0, SecondPartition, Rows,
                                         Columns, Rows, Columns }
                                : Bytes{ first, 0, SecondPartition },
                          frame.begin());
    }
    return frames;
}
}

class VP6DecoderTest : public DataTest
{
protected:
    void SetUp() override
    {
        DataTest::SetUp();
        VP6Dispatch::Init();
        // Without a size of its own, the decoder has to wait for a key frame to bring one.
        ASSERT_TRUE(VP6Decoder::Create(0, 0, HEAP_MISSION));
    }
    void TearDown() override
    {
        VP6Decoder::Destroy();
        DataTest::TearDown();
    }
};

TEST_F(VP6DecoderTest, GivesThePicturesThatWereEncoded)
{
    for (const VP6Routines* routines : RoutineSets)
        for (const auto [width, height, quantizer] :
             { std::array{ 96, 48, 63 }, { 16, 16, 0 }, { 48, 80, 40 } })
        {
            VP6Dispatch::Use(*routines);
            VP6Encoder encoder(width, height, quantizer);
            for (int time = 0; time < 4; ++time)
            {
                const YuvPicture source = MakePicture(width, height, time);
                VP6Decoder::DecodeFrame(encoder.Encode(source, time == 0));
                const YuvPicture decoded = GetDecoded();
                for (int i = 0; i < 3; ++i)
                {
                    // The decoder must repeat the encoder's own reconstruction to the byte: inter
                    // frames build on it, so a small difference would be carried from frame to
                    // frame. The source is only matched to within three quantizer steps, as coding
                    // loses detail.
                    ASSERT_EQ(decoded.m_planes[i], encoder.GetDecoded().m_planes[i]) << width << " " << time;
                    const auto isNear = [&](int a, int b)
                    { return abs(a - b) <= 3 * VP6::AcStep[quantizer]; };
                    EXPECT_TRUE(std::ranges::equal(decoded.m_planes[i], source.m_planes[i], isNear));
                }
            }
        }
}

TEST_F(VP6DecoderTest, TakesItsSizeFromTheKeyFrame)
{
    // SetUp has made a decoder already, so that one goes first. The new one is made for 16 by 16,
    // which the key frame must outgrow.
    VP6Decoder::Destroy();
    ASSERT_TRUE(VP6Decoder::Create(16, 16, HEAP_MAIN));
    const Bytes frame = VP6Encoder(1280, 720, 40).Encode(YuvPicture(1280, 720), true);
    // 0x51 is 40 << 1 | 1, with the quantizer 40; 0 and 15 are the offset of the second partition;
    // 45 rows and 80 columns of 16 pixels make 720 by 1280.
    EXPECT_EQ(Bytes(frame.begin(), frame.begin() + 15),
              (Bytes{ 0x51, 0x40, 0, 15, 45, 80, 45, 80, 0, 0, 0, 0, 0, 0, 0 }));

    VP6Decoder::DecodeFrame(frame);
    VP6FrameInfo info;
    VP6Decoder::GetFrame(&info);
    EXPECT_EQ(info.m_planes[0].m_height, 720u);
    // 1280 + 96 for the borders; a chroma plane has half of both, 640 + 48.
    EXPECT_EQ(info.m_planes[0].m_stride, 1376u);
    EXPECT_EQ(info.m_planes[2].m_width, 640u);
    EXPECT_EQ(info.m_planes[2].m_stride, 688u);
}

TEST_F(VP6DecoderTest, ReadsAllOfTheSyntax)
{
    // The progressive clip's pictures are those of an independent decoder; none was at hand for the other.
    const struct
    {
        bool isInterlaced;
        std::uint32_t checksum;
    } cases[] = { { false, 0x92B9A2C3 }, { true, 0x4D74F12F } };
    for (const auto& c : cases)
        for (const VP6Routines* routines : RoutineSets)
        {
            VP6Dispatch::Use(*routines);
            std::uint32_t checksum = 0;
            for (const Bytes& frame : MakeRandomClip(5, 48, c.isInterlaced))
            {
                VP6Decoder::DecodeFrame(frame);
                // The checksum runs on from picture to picture, so it depends on all 48 and not
                // just on the last.
                checksum = GetFrameChecksum(checksum);
            }
            EXPECT_EQ(checksum, c.checksum) << std::hex << checksum;
        }
}

TEST_F(VP6DecoderTest, KeepsThePictureWhenAFrameIsOfNoUse)
{
    VP6Encoder encoder(32, 32, 50);
    const Bytes key = encoder.Encode(MakePicture(32, 32, 0), true);
    const Bytes inter = encoder.Encode(MakePicture(32, 32, 1), false);
    VP6Decoder::DecodeFrame(inter);
    EXPECT_EQ(GetDecoded().m_width, 0) << "an inter frame before any key frame";

    VP6Decoder::DecodeFrame(key);
    const std::uint32_t picture = GetFrameChecksum();
    for (const Bytes& frame :
         { Bytes(), Bytes{ 0x80, 0 }, Bytes{ 0x80, 0, 5, 0 }, // the offset is past the end
           Bytes{ 0, 0x40, 0, 8, 0, 2, 0, 2 } })              // no rows
    {
        VP6Decoder::DecodeFrame(frame);
        EXPECT_EQ(GetFrameChecksum(), picture) << frame.size();
    }
    // This frame was encoded upon the key frame. It only comes out right if the useless frames
    // left both the picture and the decoder's other state as they were.
    VP6Decoder::DecodeFrame(inter);
    EXPECT_EQ(GetDecoded().m_planes[0], encoder.GetDecoded().m_planes[0]);
}

TEST_F(VP6DecoderTest, ASizeBeyondTheHeapEndsNoGame)
{
    // In macroblocks. The smaller picture would fit, but leave the game a tenth of the heap.
    for (const std::uint8_t side : { 120, 51 })
    {
        // 120 macroblocks are 1920 pixels a side, 51 are 816. The key frame is refused, and the
        // inter frame after it must find no picture to build on.
        VP6Decoder::DecodeFrame(Bytes{ 0, 0x40, 0, 8, side, side, side, side });
        VP6Decoder::DecodeFrame(Bytes{ 0x80, 0, 3 });
        EXPECT_EQ(GetDecoded().m_width, 0) << +side;
    }
    VP6Decoder::DecodeFrame(VP6Encoder(32, 16, 50).Encode(MakePicture(32, 16, 0), true));
    EXPECT_EQ(GetDecoded().m_width, 32);

    VP6Decoder::Destroy();
    EXPECT_FALSE(VP6Decoder::Create(1920, 1920, HEAP_MISSION));
    // A creation that fails has to give back what it took before it failed. TearDown then calls
    // Destroy once more, with no decoder there.
    EXPECT_EQ(MemMgr::GetUsed(HEAP_MISSION), 0u);
}

// Each frame, and each buffer of the decoder, ends at an inaccessible page.
TEST_F(VP6DecoderTest, SurvivesDamagedFrames)
{
    std::vector<Bytes> clip = MakeRandomClip(1, 16, false);
    std::ranges::move(MakeRandomClip(2, 16, true), std::back_inserter(clip));
    VP6Encoder encoder(64, 48, 55);
    for (int time = 0; time < 8; ++time)
        clip.push_back(encoder.Encode(MakePicture(64, 48, time), time == 0));

    constexpr std::uint8_t AdvancedProfile = 6;
    // Without a seed of its own the generator gives the same sequence in each run, so a failure
    // can be repeated.
    std::mt19937 random;
    for (std::size_t i = 0; i < 10'000; ++i)
    {
        const Bytes& sound = clip[i % clip.size()];
        // Two frames in three keep their length; the third is cut at a random place, perhaps down
        // to nothing.
        Bytes frame(sound.begin(), sound.begin() + (random() % 3 ? sound.size() : random() % sound.size()));
        // The count goes down from at most 5, so only the first of five changes is aimed at the 8
        // bytes of the header. The others fall anywhere in the first 400, which mostly leaves a
        // header that lets the decoder get as far as the damaged data.
        for (int change = random() % 6; change > 0 && !frame.empty(); --change)
            frame[random() % std::min<std::size_t>(frame.size(), change == 5 ? 8 : 400)] = random();
        if (i % 7 == 0 && frame.size() > 1 && frame[0] < 0x80)
            frame[1] |= AdvancedProfile;
        VP6Dispatch::Use(*RoutineSets[i % 5 != 0]);
        VP6Decoder::DecodeFrame(frame);
    }

    // After all the damage, a sound key frame must still give the exact picture: nothing of the
    // earlier frames may reach into it.
    VP6Decoder::DecodeFrame(encoder.Encode(MakePicture(64, 48, 0), true));
    EXPECT_EQ(GetDecoded().m_planes[0], encoder.GetDecoded().m_planes[0]);
}

TEST(VP6Routines, AllTransformsAgreeAlsoWhereTheyOverflow)
{
    std::mt19937 random;
    for (int run = 0; run < 300; ++run)
    {
        // Even runs fill all 64 positions, odd ones only the first 10, for which GetTransform may
        // choose a shorter routine. Every third run draws from -2000 to 1999, the others from -20
        // to 19.
        const unsigned used = run % 2 ? 10 : 64;
        const int range = run % 3 ? 40 : 4000;
        VP6Block factors, coefficients[2] = {}, expected, result;
        std::ranges::fill(factors.m_values, 4 * VP6::AcStep[run % 64]);
        // Each set wants the coefficients in an order of its own, so one value goes to two places,
        // one in either block. Positions from `used` on stay 0, as a shorter transform must be
        // able to expect.
        for (unsigned position = 0; position < used; ++position)
            coefficients[0].m_values[RoutineSets[0]->m_pInputPosition[position]] =
                coefficients[1].m_values[RoutineSets[1]->m_pInputPosition[position]] =
                    int(random() % range) - range / 2;

        VP6Dispatch::Plain.m_pfnTransformAll(coefficients[0], factors, &expected);
        for (int set = 0; set < 2; ++set)
        {
            RoutineSets[set]->GetTransform(used)(coefficients[set], factors, &result);
            ASSERT_TRUE(std::ranges::equal(result.m_values, expected.m_values)) << run << " " << set;
        }
    }
}
