/*
 * Checks how a text configuration is read, queried, changed and written back. The fixture's Read
 * puts the text into config.txt and gives that path to Init before the manager reads it. Teardown
 * shuts the manager down before it looks at the heap, so memory that is still held fails the test.
 */
#include "GameSys/EngConfigMgr.h"

#include "Base/MemMgr.h"
#include "tests/support/TestFolder.h"

#include <gtest/gtest.h>

class EngConfigMgrTest : public testing::Test
{
protected:
    void SetUp() override
    {
        MemMgr::Init();
        MemMgr::CreateHeap(1 << 20, HEAP_MAIN, "MAIN");
    }
    void TearDown() override
    {
        EngConfigMgr::Shutdown();
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 0u);
        MemMgr::Shutdown();
    }

    void Read(const std::string& text)
    {
        const std::string path = m_folder.Write("config.txt", text);
        EngConfigMgr::Init(std::wstring(path.begin(), path.end()).c_str());
        EngConfigMgr::Read();
    }
    static int GetInt(const char* key)
    {
        // No test file holds this value, so getting it back means that GetInt left the output
        // alone.
        int value = -99;
        EngConfigMgr::GetInt(&value, key);
        return value;
    }

    TestFolder m_folder;
};

TEST_F(EngConfigMgrTest, ReadsSettingsAndWritesThemBack)
{
    Read("# a comment 1\r\n\r\nQuality\t5\nshadows   -3\nonly_a_key\n#lab 7\nMSAA 4X \n"
         "resolution 1280.9 720\nspeed 1\nname two  words\nSPEED 2");
    EngConfigMgr::NormaliseQuality();
    // NormaliseQuality has brought 5 down to 2, and below it -3 up to 0. The key is found whatever
    // its case.
    EXPECT_EQ(GetInt("qualitY"), 2);
    EXPECT_EQ(GetInt("shadows"), 0);
    EXPECT_EQ(GetInt("lab"), -99);
    EXPECT_EQ(GetInt("only_a_key"), -99);
    EXPECT_EQ(GetInt("name"), -99);
    EXPECT_EQ(GetInt("speed"), 2) << "the last of several lines";

    const char* antiAliasing = nullptr;
    int width = 0, height = 0;
    EXPECT_TRUE(EngConfigMgr::GetMSAA(&antiAliasing));
    // The space before the line's end belongs to the value.
    EXPECT_STREQ(antiAliasing, "4X ");
    EXPECT_TRUE(EngConfigMgr::GetResolution(&width, &height));
    // The fraction is cut off, not rounded: 1280.9 gives 1280.
    EXPECT_EQ(width, 1280);
    EXPECT_EQ(height, 720);

    EXPECT_TRUE(EngConfigMgr::SetInt("resolutionIdx", 4));
    EXPECT_TRUE(EngConfigMgr::SetInt("speed", 3));
    EXPECT_TRUE(EngConfigMgr::Write());
    // Comments, the blank line and the key without a value are gone, and keys are in lower case.
    // Of the two speed lines only the last has changed, from 2 to 3; the new key comes at the end.
    EXPECT_EQ(m_folder.Read("config.txt"),
              "quality\t2\nshadows\t0\nmsaa\t4X \nresolution\t1280.9 720\nspeed\t1\n"
              "name\ttwo  words\nspeed\t3\nresolutionidx\t4\n");
}

TEST_F(EngConfigMgrTest, LeavesDefaultsWhereTheFileIsNoHelp)
{
    // The text with a zero byte is given its length, as it would otherwise end right after the #.
    const std::string unusable[] = {
        "resolution 1280",
        "resolution 1280 wide",
        "resolution 1e30 720",
        "resolution -1 nan",
        std::string("#\0resolution 1280 720", 22),
        std::string(70000, '\n') + "resolution 1280 720", // too large for a configuration
    };
    for (const std::string& text : unusable)
    {
        Read(text);
        int width = 7, height = 8;
        EXPECT_FALSE(EngConfigMgr::GetResolution(&width, &height)) << text.substr(0, 30);
        // One check for both: 7 * 10 + 8 is 78 only if neither was changed in a way that shows.
        EXPECT_EQ(width * 10 + height, 78);
        EngConfigMgr::Shutdown();
    }
    EngConfigMgr::Init(L"");
    EngConfigMgr::Read();
    EXPECT_EQ(GetInt("quality"), -99);
    EXPECT_FALSE(EngConfigMgr::Write());
}
