/*
 * Checks how the named variables of a chunk are stored, saved and loaded again, down to the bytes
 * of the image. The fixture sets up memory, the static tables and the data manager by itself,
 * without a scene. Typically a test fills the chunk, takes an image of it, begins anew, loads the
 * image and compares the values.
 */
#include "Base/SysMgr.h"
#include "GameUtils/StaticTables.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "tests/support/TestSupport.h"

#include <cstring>
#include <random>
#include <vector>

using namespace std::string_literals;

class PersistentDataTest : public testing::Test
{
protected:
    static constexpr std::int32_t Id = 0x01020304;
    static constexpr Matrix44 Place = { { { 0, 0, 1, 0 }, { 0, 1, 0, 0 }, { -1, 0, 0, 0 }, { 4, 5, 6, 1 } } };

    void SetUp() override
    {
        SysMgr::Init();
        MemMgr::Init();
        MemMgr::CreateHeap(1 << 20, HEAP_MAIN, "MAIN");
        InitStaticTables();
        PersistentDataMgr::Init();
    }
    void TearDown() override
    {
        PersistentDataMgr::Reset();
        SysMgr::Shutdown();
        // Counted after Reset and Shutdown have given back what they hold and before the heap
        // goes, so a test that leaks fails here.
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 0u);
        MemMgr::Shutdown();
    }

    // Creates the chunk if it is absent, so a mere call changes what SaveAll returns;
    // AChangedImageLoadsWholeOrNotAtAll takes its fresh image before the first one.
    static PersistentDataChunk& Chunk() { return *PersistentDataMgr::FindOrAddChunk(Id); }
    static void AddOneOfEach()
    {
        PersistentDataChunk& chunk = Chunk();
        chunk.SetVec3(chunk.AddVec3("Vector"), { 1, 2, 3 });
        chunk.SetString(chunk.AddString("Text"), std::string(70, 'x').c_str());
        chunk.SetS32(chunk.AddS32("Number"), -7);
        chunk.SetMat44(chunk.AddMat44("Place"), Place);
        chunk.SetF32(chunk.AddF32("Ratio"), 0.25f);
    }
    static void BeginAnew()
    {
        PersistentDataMgr::Reset();
        PersistentDataMgr::Init();
    }
    static std::vector<std::byte> SaveAll()
    {
        std::vector<std::byte> image(PersistentDataMgr::GetSaveSize(), std::byte(0xEE));
        PersistentDataMgr::SaveChunks(image.data());
        return image;
    }
    static std::string Save(const PersistentDataChunk& chunk)
    {
        std::string bytes(chunk.GetSaveSize(), '?');
        chunk.Save(bytes.data());
        return bytes;
    }
};

TEST_F(PersistentDataTest, HasItsStoredForm)
{
    const std::string zero(4, '\0');
    // The first number is the whole size: 0x28 is 40, made of the 12 bytes written out and 28
    // zeros. The suffix s keeps the zeros inside the literal, where a plain C string would end.
    EXPECT_EQ(Save(Chunk()), "\x28\0\0\0\4\0\0\0\4\3\2\1"s + std::string(28, '\0'));

    Chunk().SetS32(Chunk().AddS32("CurrentState"), 5);
    // One variable adds 36 bytes, so the size becomes 40 + 36 = 76, which is 0x4C.
    EXPECT_EQ(Save(Chunk()), "\x4C\0\0\0\4\0\0\0\4\3\2\1"s + zero + "\1\0\0\0"s + zero + zero + zero +
                                 "\1\0\0\0\0\0\0\0CurrentState\0\0\0\0"s + "S32____\0\0\0\0\0\5\0\0\0"s +
                                 zero);
}

TEST_F(PersistentDataTest, LoadsByName)
{
    AddOneOfEach();
    const std::vector<std::byte> image = SaveAll();
    BeginAnew();
    PersistentDataChunk& chunk = Chunk();
    // Newer is not in the image and keeps its 3; Number is, and its 4 gives way to the saved -7.
    // As Newer also comes first, the positions no longer match the image and the names must
    // decide.
    chunk.SetS32(chunk.AddS32("Newer"), 3);
    chunk.SetS32(chunk.AddS32("Number"), 4);
    ASSERT_TRUE(PersistentDataMgr::LoadChunks(image.data(), 2, image.size()));

    std::int32_t number = 0;
    float ratio = 0;
    Vec3 vector = {};
    Matrix44 place = {};
    EXPECT_TRUE(chunk.GetS32(chunk.Find("Newer"), &number) && number == 3);
    EXPECT_TRUE(chunk.GetS32(chunk.Find("Number"), &number) && number == -7);
    EXPECT_TRUE(chunk.GetF32(chunk.Find("Ratio"), &ratio) && ratio == 0.25f);
    EXPECT_TRUE(chunk.GetVec3(chunk.Find("Vector"), &vector) && vector == Vec3(1, 2, 3));
    EXPECT_TRUE(chunk.GetMat44(chunk.Find("Place"), &place) && place == Place);
    EXPECT_EQ(chunk.GetString(chunk.Find("Text")), std::string(63, 'x'));
}

TEST_F(PersistentDataTest, AVariableKeepsItsType)
{
    AddOneOfEach();
    const std::string saved = Save(Chunk());
    PersistentDataMgr::RemoveChunk(&Chunk());
    PersistentDataChunk& chunk = Chunk();
    const int place = chunk.AddF32("Place");
    // The name already exists as a float, so this returns the same variable, and the number is the
    // bit pattern of 1.0f, which GetF32 reads below.
    chunk.SetS32(chunk.AddS32("Place"), 0x3F800000);

    chunk.SetMat44(chunk.AddMat44("Place"), Place);
    chunk.SetString(chunk.AddString("Place"), "a text");
    // True although the saved Place is a matrix: that variable is passed over and the float stays
    // 1.
    EXPECT_TRUE(chunk.Load(std::as_bytes(std::span(saved))));
    float value = 0;
    Matrix44 matrix;
    EXPECT_TRUE(chunk.GetF32(place, &value) && value == 1);
    EXPECT_FALSE(chunk.GetMat44(place, &matrix) || chunk.GetString(place) || chunk.GetF32(-1, &value));

    PersistentDataMgr::RemoveChunk(&chunk);
    EXPECT_FALSE(PersistentDataMgr::FindOrAddChunk(Id, CHUNK_GLOBAL)->Load(std::as_bytes(std::span(saved))));
}

TEST_F(PersistentDataTest, AChangedImageLoadsWholeOrNotAtAll)
{
    const std::vector<std::byte> fresh = SaveAll();
    AddOneOfEach();
    const std::vector<std::byte> sound = SaveAll();
    std::mt19937 random(1);
    int refused = 0;
    for (int round = 0; round < 500; ++round)
    {
        BeginAnew();
        // Every tenth round also cuts up to 199 bytes from the end. The fixed seed gives the same
        // changes in each run.
        std::vector<std::byte> image(sound.begin(), sound.end() - (round % 10 == 0 ? random() % 200 : 0));
        image[random() % image.size()] = std::byte(random());
        if (PersistentDataMgr::LoadChunks(image.data(), 2, image.size()))
            continue;
        ++refused;
        ASSERT_EQ(SaveAll(), fresh) << round;
    }
    EXPECT_GT(refused, 100);
    for (const int count : { -1, 1, 3 })
        EXPECT_FALSE(PersistentDataMgr::LoadChunks(sound.data(), count, sound.size())) << count;
}
