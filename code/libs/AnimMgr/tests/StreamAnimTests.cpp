/*
 * Checks how blocks of animation frames are streamed from a file while the game goes on asking for
 * frames. A test writes its animations to the pack and their later blocks to the stream, and Open
 * then loads the one and opens the other. Fetching a frame also requests its block, and until that
 * is there the last frame present before it is returned. StreamAnimMgr::Update has to be called
 * repeatedly for requested blocks to become ready.
 */
#include "AnimMgr/AnimResource.h"
#include "AnimMgr/FacsAnimResource.h"
#include "AnimMgr/StreamAnimMgr.h"
#include "AnimMgr/tests/AnimTest.h"

#include <cmath>
#include <thread>

namespace
{
class StreamAnim : public AnimTest
{
protected:
    void SetUp() override
    {
        AnimTest::SetUp();
        MemMgr::CreateHeap(1 << 20, HEAP_FACS, "FACS HEAP");
    }

    void Open()
    {
        Load();
        // The stream is written out here, so entries added to it afterwards would not be in the
        // file.
        StreamAnimMgr::Open(m_folder.Write("test_anim.bin", m_stream.Write()).c_str());
    }

    // Of a slide in which the body's place is the frame's number.
    static int Fetch(const char* name, int frame)
    {
        Vec4 place;
        Find<AnimResource>(RESTYPE_ANIM, name)->GetFrame(frame)->GetTranslationKey(BODY, &place);
        return std::lround(place.x);
    }

    template<class Condition>
    static bool UpdateUntil(Condition condition, int tries = 2000)
    {
        // The condition is tested before each update, and a condition that fetches a frame thus
        // renews its request. With 2000 tries of 2 ms it gives up after some 4 seconds at the
        // earliest.
        for (; tries > 0 && !condition(); --tries, Sleep(2))
            StreamAnimMgr::Update();
        return tries > 0;
    }

    PackWriter m_stream;
};
}

TEST_F(StreamAnim, HoldsTheLastFrameThatIsThereAndReadsAhead)
{
    MakeSlide(0, 99, 100).Write(m_pack, "slide", { &m_stream });
    Open();
    const AnimFrameBlock* const blocks = Find<AnimResource>(RESTYPE_ANIM, "slide")->m_pBlocks;
    // Blocks hold 30 frames here and block 0 is there from the start, so frame 40 of block 1 falls
    // back to 29. The same fetch also requests block 2.
    EXPECT_EQ(Fetch("slide", 40), 29);
    EXPECT_EQ(StreamAnimMgr::GetAnimBytes(), blocks[1].m_size + blocks[2].m_size);
    EXPECT_TRUE(
        UpdateUntil([&] { return blocks[2].m_state == ANIM_BLOCK_READY && Fetch("slide", 40) == 40; }));
    EXPECT_EQ(Fetch("slide", 95), 89);
    EXPECT_TRUE(UpdateUntil([] { return Fetch("slide", 95) == 95; }));

    StreamAnimMgr::FlushAll();
    EXPECT_EQ(Fetch("slide", 95), 29) << "no file is open";
    EXPECT_EQ(StreamAnimMgr::GetAnimBytes(), 0u);
}

TEST_F(StreamAnim, DropsOnlyBlocksThatNobodyCanStillHold)
{
    FacsAnimData talk = { std::vector<FacsAnimData::Frame>(9000) }; // blocks of 40,000 bytes; three fit
    talk.Write(m_pack, "talk", { &m_stream, 1000 });
    Open();
    FacsAnimResource& anim = *Find<FacsAnimResource>(RESTYPE_FACSANIM, "talk");
    const auto getListed = [&]
    {
        std::string listed;
        for (int block = 1; block < anim.m_blockCount; ++block)
            listed += anim.m_pBlocks[block].m_state == ANIM_BLOCK_ABSENT ? '-' : '0' + block;
        return listed;
    };
    // Each call requests the block of its frame and the next: 1 and 2, then 3 and 4. Block 8 is
    // the last and has none after it.
    anim.GetFrame(1000);
    anim.GetFrame(3000);
    StreamAnimMgr::Update();
    anim.GetFrame(8000);
    // Five blocks are over the budget, yet none is dropped while it may still be loading or its
    // frames be in use.
    EXPECT_EQ(getListed(), "1234---8");
    EXPECT_TRUE(UpdateUntil([&] { return anim.m_pBlocks[4].m_state == ANIM_BLOCK_READY; }));
    StreamAnimMgr::Update();
    StreamAnimMgr::Update();
    anim.GetFrame(6000); // gets a frame of block 4 meanwhile
    EXPECT_EQ(getListed(), "---4-67-");
    EXPECT_LE(StreamAnimMgr::GetFacsBytes(), StreamAnimMgr::FacsBudget);
}

TEST_F(StreamAnim, ABlockThatIsMissingOrDamagedNeverComes)
{
    PackWriter lost;
    MakeSlide(0, 59, 60).Write(m_pack, "damaged", { &lost });
    MakeSlide(0, 59, 60).Write(m_pack, "missing", { &lost });
    // The right name with the wrong content: 10,000 chars in place of the block's frames.
    m_stream.Add("damaged:1:frames").Add<char>(10000);
    Open();
    EXPECT_FALSE(UpdateUntil([] { return Fetch("damaged", 45) != 29 || Fetch("missing", 45) != 29; }, 50));
}

TEST_F(StreamAnim, ABlockWhoseNameDoesNotFitIsNotFound)
{
    constexpr std::size_t LongestName = 511;
    MakeSlide(0, 59, 60).Write(m_pack, "slide", { &m_stream });
    // With ":1" the name has exactly 511 characters, so the full name with ":frames" is cut off
    // right there and would match the decoy entry.
    const std::string name(LongestName - 2, 'x');
    m_stream.Add(name + ":1").Add<char>(16); // what would be left of its name
    Open();
    name.copy(Find<AnimResource>(RESTYPE_ANIM, "slide")->m_name, name.size());
    EXPECT_EQ(Fetch("slide", 45), 29);
    EXPECT_EQ(StreamAnimMgr::GetAnimBytes(), 0u);
}

TEST_F(StreamAnim, OtherThreadsMayFetchToo)
{
    MakeSlide(0, 999, 1000).Write(m_pack, "slide", { &m_stream, 5 });
    Open();
    const auto fetchAll = [](int stride)
    {
        // Neither 7 nor 13 shares a factor with 1000, so each thread visits all the frames. A
        // fallback may be an earlier frame but never a later one.
        for (int i = 0; i < 20000; ++i)
            EXPECT_LE(Fetch("slide", i * stride % 1000), i * stride % 1000);
    };
    std::thread effects(fetchAll, 7);
    std::thread loader(fetchAll, 13);
    // This must not be an assertion that returns at once: the threads have to be joined before
    // they are destroyed.
    EXPECT_TRUE(UpdateUntil([] { return Fetch("slide", 999) == 999; }));
    effects.join();
    loader.join();
}
