/*
 * Drives the containers with small chunk and bucket counts, so that a few elements already make
 * them grow. Addresses of elements are compared along with their values, because callers may hold
 * on to pointers while a list or pool grows. The counts of chunks and free places show how memory
 * is taken and reused.
 */
#include "Base/HashDict.h"
#include "Base/PooledList.h"
#include "tests/support/TestSupport.h"

#include <gtest/gtest.h>
#include <vector>

static std::vector<int> ToVector(PooledList<int>& list)
{
    std::vector<int> values;
    for (int value : list)
        values.push_back(value);
    return values;
}

TEST(PooledList, GivesNodesOutAgain)
{
    PooledList<int> list;
    list.Init("Test:list", HEAP_INTERNAL, 4, 2);
    EXPECT_EQ(list.ToPointerArray(), nullptr);
    int* nodes[4];
    for (int i = 0; i < 4; ++i)
        nodes[i] = list.PushBack(i);
    EXPECT_LT(nodes[0], nodes[1]);
    EXPECT_EQ(list.GetChunkCount(), 1);
    list.PushBack(4);
    EXPECT_EQ(list.GetChunkCount(), 2);
    // A first chunk of 4 and a further one of 2 give 6 nodes, of which 5 are in use.
    EXPECT_EQ(list.GetFreeCount(), 1);

    list.Remove(nodes[1]);
    // The node freed last is given out first, ahead of the unused one in the second chunk.
    EXPECT_EQ(list.PushFront(9), nodes[1]);
    EXPECT_EQ(ToVector(list), (std::vector{ 9, 0, 2, 3, 4 }));
    list.RemoveAll();
    // RemoveAll frees the nodes in list order, and the list began with nodes[1], then nodes[0].
    EXPECT_EQ(list.AddBack(), nodes[1]);
    EXPECT_EQ(list.AddBack(), nodes[0]);
    list.Reset();
    EXPECT_TRUE(list.IsEmpty());
}

// Values with the same tens count as equal, so the test can see that sorting keeps their order:
// 13, 12, 14 and 32, 31.
static int CompareTens(const int& a, const int& b)
{
    return a / 10 - b / 10;
}

TEST(PooledList, SortsAndBearsRemovalInALoop)
{
    PooledList<int> list;
    list.Init("Test:list", HEAP_INTERNAL, 4);
    for (int value : { 32, 13, 41, 12, 50, 31, 25, 14, 60 })
        list.PushBack(value);
    list.Sort<CompareTens>();
    EXPECT_EQ(ToVector(list), (std::vector{ 13, 12, 14, 25, 32, 31, 41, 50, 60 }));
    EXPECT_EQ(*list.GetPrevious(list.GetLast()), 50);
    // The visited node may go, even twice in a row as with 31 and 41, but not the one after it.
    for (int& value : list)
        if (value % 2)
            list.Remove(&value);
    EXPECT_EQ(ToVector(list), (std::vector{ 12, 14, 32, 50, 60 }));

    const auto removeNext = [&]
    {
        for (int& value : list)
            list.Remove(list.GetNext(&value));
    };
    EXPECT_FATAL(removeNext(), "PooledList: the next node was removed during a loop.\n");
    list.Reset();
}

TEST(IndexedPool, RecordsStayWhereTheyAre)
{
    IndexedPool<int> pool;
    pool.Init("Test:pool", HEAP_INTERNAL, 4, 8);
    std::vector<int*> records;
    for (int i = 0; i < 30; ++i)
    {
        records.push_back(pool.Add());
        EXPECT_EQ(*records[i], 0);
        *records[i] = i;
    }
    for (int i = 0; i < 30; ++i)
        EXPECT_EQ(&pool[i], records[i]);

    pool.Truncate(13); // of the chunks of 4, 8, 8, 8 and 8 the last two are now free
    // The chunks left hold 4 + 8 + 8 = 20 records, and 13 are in use.
    EXPECT_EQ(pool.GetFreeCount(), 7);
    EXPECT_EQ(pool.Add(), records[13]);
    pool.Reserve(20);
    EXPECT_EQ(&pool[12], records[12]);
    pool.Reset();
}

TEST(HashDict, FindsEveryEntryWhileItGrows)
{
    HashDict<int> dictionary;
    dictionary.Init("Test:dictionary", HEAP_INTERNAL, 16);
    EXPECT_EQ(dictionary.Find(1, 1), nullptr);
    // For 2 and 3 the hash is 0x80000001, looked up below as 1; for 4 and 5 the product wraps
    // round to 2.
    for (unsigned i = 0; i < 1000; ++i)
    {
        *dictionary.FindOrAdd(i / 2 * 0x80000001, i) = i; // pairs share a hash, whose top bit does not count
        if (i < 17)
        {
            EXPECT_EQ(dictionary.GetBucketCount(), i < 16 ? 17 : 23);
        }
    }
    for (unsigned i = 0; i < 1000; ++i)
    {
        ASSERT_NE(dictionary.Find(i / 2, i), nullptr);
        EXPECT_EQ(*dictionary.Find(i / 2, i), static_cast<int>(i));
        EXPECT_EQ(*dictionary.FindOrAdd(i / 2, i), static_cast<int>(i));
    }
    // Key 1 exists, but under hash 0: both have to match.
    EXPECT_EQ(dictionary.Find(3, 1), nullptr);
    EXPECT_EQ(dictionary.GetCount(), 1000);
    dictionary.RemoveAll();
    EXPECT_EQ(dictionary.Find(2, 5), nullptr);
    // A new entry starts at 0, where the removed one held 5.
    EXPECT_EQ(*dictionary.FindOrAdd(2, 5), 0);
    dictionary.Clear();
    EXPECT_EQ(dictionary.Find(1, 1), nullptr);
}
