/*
 * Exercises the heap allocator and the red-black tree on small, fully known layouts. Each
 * MemMgrTest gets a fresh main heap of 1000 bytes, so the expected addresses and free sizes can be
 * worked out by hand. Misuse and leaks are expected to stop the program with a given message. The
 * tree is checked apart from that fixture, by running random operations on it and on a
 * std::multiset side by side.
 */
#include "Base/MemMgr.h"
#include "Base/PooledRBTree.h"
#include "tests/support/TestSupport.h"

#include <cstdlib>
#include <set>

class MemMgrTest : public testing::Test
{
protected:
    void SetUp() override
    {
        MemMgr::UseGuardedAllocations(nullptr, nullptr); // guarded heaps have no region
        MemMgr::Init();
        MemMgr::CreateHeap(1000, HEAP_MAIN, "MAIN");
    }
    void TearDown() override { MemMgr::Shutdown(); }
};

TEST_F(MemMgrTest, AlignsAndMergesBlocks)
{
    char* first = static_cast<char*>(MemMgr::Alloc(16, 10, "a", HEAP_MAIN));
    char* second = static_cast<char*>(MemMgr::Alloc(64, 10, "b", HEAP_MAIN));
    // The first block ends at 10 and the next multiple of 64 is 64. That leaves a gap of 64 - 10 =
    // 54 bytes, and 1000 - 74 = 926 behind the second block.
    EXPECT_EQ(second, first + 64);
    EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 20u);
    EXPECT_EQ(MemMgr::GetPreviousBlockFreeSize(HEAP_MAIN, second), 54u);
    EXPECT_EQ(MemMgr::GetLargestFreeBlock(HEAP_MAIN), 926u);

    // Taken from the upper end: 1000 - 10 = 990, rounded down to a multiple of 64, is 960.
    char* top = static_cast<char*>(MemMgr::Alloc(64, 10, "c", HEAP_MAIN, true));
    EXPECT_EQ(top, first + 960);
    MemMgr::Free(first, HEAP_MAIN);
    MemMgr::Free(top, HEAP_MAIN);
    // Freed last, this block has free space on both sides and must merge with both to give back
    // one block of 1000.
    MemMgr::Free(second, HEAP_MAIN);
    EXPECT_EQ(MemMgr::GetLargestFreeBlock(HEAP_MAIN), 1000u);
}

TEST_F(MemMgrTest, FitsAsAsked)
{
    // Free blocks of 100, 40 and 60 bytes, in that order in the free list, and nothing else.
    void* blocks[7];
    // The sizes add up to 1000, and the one-byte blocks stay allocated so that the freed
    // neighbours cannot merge.
    const int sizes[] = { 60, 1, 40, 1, 100, 1, 797 };
    for (int i = 0; i < 7; ++i)
        blocks[i] = MemMgr::Alloc(1, sizes[i], "a", HEAP_MAIN);
    for (int i : { 0, 2, 4 })
        MemMgr::Free(blocks[i], HEAP_MAIN);
    // Best fit takes the 60-byte block as the tightest. First fit takes the 100-byte block, which
    // was freed last and so heads the list.
    EXPECT_EQ(MemMgr::Alloc(1, 50, "best", HEAP_MAIN, false, true), blocks[0]);
    EXPECT_EQ(MemMgr::Alloc(1, 50, "first", HEAP_MAIN), blocks[4]);
}

TEST_F(MemMgrTest, StopsAtMisuse)
{
    void* block = MemMgr::Alloc(0, 990, "a", HEAP_MAIN);
    // Ten bytes are left, but the next multiple of 16 is 992, which leaves only 8.
    EXPECT_FATAL(MemMgr::Alloc(16, 10, "Mod:m", HEAP_MAIN), "Out of Memory by Mod:m heap 0 size 10");
    // Adding an alignment or an offset to this size would wrap around in 32 bits and seem to fit.
    EXPECT_FATAL(MemMgr::Alloc(16, 0xFFFFFFFF, "Mod:m", HEAP_MAIN), "Out of Memory by Mod:m heap 0 size -1");
    MemMgr::Free(block, HEAP_MAIN);
    EXPECT_FATAL(MemMgr::Free(block, HEAP_MAIN), "MemMgr Free : unable to find allocation");
    EXPECT_EQ(MemMgr::AllocChecked(0, "a", HEAP_MAIN), nullptr);
}

TEST_F(MemMgrTest, ReportsWhatAMissionLeftBehind)
{
    MemMgr::CreateHeap(1000, HEAP_MISSION, "MISSION HEAP");
    void* block = MemMgr::Alloc(0, 10, "MissionMgr:left", HEAP_MISSION);
    EXPECT_FATAL(MemMgr::CheckMissionHeapLeaks(), "\n\nSTOPPED: Memory leak.\n\n");
    MemMgr::Free(block, HEAP_MISSION);
    // With the heap empty the same call must return; a stop here would fail the test.
    MemMgr::CheckMissionHeapLeaks();
}

TEST(PooledRBTree, FindsWhatIsThereAndKeepsItsOrder)
{
    struct Key
    {
        int operator()(int value) const { return value; }
    };
    PooledRBTree<int, Key> tree;
    tree.Init("tree", HEAP_INTERNAL, 64, 32);
    std::multiset<int> expected;
    // A fixed seed repeats the same sequence of operations in each run.
    srand(1);
    for (int step = 0; step < 20000; ++step)
    {
        const int key = rand() % 500;
        // A key that is found but loses the coin toss is inserted again, so the tree also gets
        // duplicates.
        if (int* found = tree.Find(key); found && rand() % 2)
        {
            tree.Remove(found);
            // Erasing through an iterator drops one copy, as Remove does; erasing by key would
            // drop all the duplicates.
            expected.erase(expected.find(key));
        }
        else if (expected.size() < 400)
        {
            tree.Insert(key);
            expected.insert(key);
        }
    }
    std::multiset<int> values;
    int last = -1;
    tree.ForEach(
        [&](int value)
        {
            EXPECT_LE(last, value);
            last = value;
            values.insert(value);
        });
    EXPECT_EQ(values, expected);
    tree.Reset();
}
