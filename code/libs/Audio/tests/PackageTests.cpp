/*
 * Tests sound packages from both ends: the bytes that SoundPackage writes, and what the engine
 * does with packages saved to disk. SmallPackage is the reference layout, which the writer must
 * reproduce and which the damage cases alter one word at a time. The playback tests give each
 * variant of a sound its own frequency, so the level measured at a frequency tells which file was
 * found.
 */
#include "Audio/PackageFormat.h"
#include "SampleData/Formats/SoundPackage.h"
#include "tests/support/AudioTest.h"

namespace
{
using Bytes = std::vector<std::byte>;

// Keeps the machine's byte order, so on a little-endian machine 0x4B504B41 becomes the bytes 41 4B
// 50 4B, "AKPK".
Bytes ToBytes(const std::vector<std::uint32_t>& words)
{
    const auto bytes = std::as_bytes(std::span(words));
    return { bytes.begin(), bytes.end() };
}

// One language, "de"; bank 5 of 4 bytes, and stream 9 of 8 in that language.
const std::vector<std::uint32_t> SmallPackage = {
    0x4B504B41, 92, 1, 20, 28, 28,   // "AKPK", the size of all up to the files but 8, version, three
                                     // sizes
    1, 12, 1, 0x00650064, 0,         // the language map
    1, 5, 16, 4, 0, 7, 0,            // banks: id, block size, size in two words, first block,
                                     // language
    1, 9, 16, 8, 0, 8, 1,            // streams
    0, 0, 0, 0xB, 0, 0, 0, 0xC, 0xD, // the files
};

class PackageTest : public AudioTest
{
protected:
    void SaveData(const Bytes& bytes) { SaveSoundFile(m_folder / "", "QV2_Data.pck", bytes); }
};
}

TEST(PackageWriter, WritesTheStoredLayout)
{
    SoundPackage package;
    package.AddBank(5, ToBytes({ 0xB }));
    package.AddStream(9, ToBytes({ 0xC, 0xD }), "DE");
    // The language "DE" is stored in lower case. The tables end at byte 100, so the bank starts at
    // the next multiple of 16, byte 112 or block 7. It ends at 116, which puts the stream at byte
    // 128, block 8.
    EXPECT_EQ(package.GetBytes(), ToBytes(SmallPackage));
}

TEST_F(PackageTest, ADamagedHeaderIsRefusedByName)
{
    const auto expectRefusal = [&](const Bytes& bytes)
    {
        SaveData(bytes);
        // Without this, the message of an earlier case would satisfy the check below.
        ClearLog();
        StartOnSavedFiles();
        EXPECT_TRUE(WasLogged("Failed to load audio package file, possibly out of memory?: QV2_Data.pck"));
        Stop();
        // A refused package must give back all its memory, its header copy included.
        EXPECT_EQ(MemMgr::GetUsed(HEAP_AUDIO), 0u);
    };
    const struct
    {
        const char* fault;
        // Index into SmallPackage: words 0 to 5 are the header, 6 to 10 the language map, 11 to 17
        // the banks and 18 to 24 the streams.
        int word;
        // Some values pass only if sums are done in 32 bits. A bank table of 0xFFFFFFF0 bytes
        // makes 24 + 20 + 28 plus that size wrap to 56, below the real 100. Likewise 0x20000000
        // streams of 24 bytes each wrap to 0.
        std::uint32_t value;
    } cases[] = {
        { "tag", 0, 0x4B504B42 },
        { "no header", 1, 0 },
        { "header too small for its sizes", 1, 8 },
        { "header larger than the file", 1, 0xFFFFFFF8 },
        { "version", 2, 0 },
        { "tables larger than the header", 5, 32 },
        { "sum of the sizes wraps", 4, 0xFFFFFFF0 },
        { "too many languages", 6, 3 },
        { "name outside the map", 7, 20 },
        { "name without an end", 10, 0x00410041 },
        { "too many banks", 11, 2 },
        { "count times size wraps", 18, 0x20000000 },
        { "no block size", 13, 0 },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.fault);
        // A fresh copy for each case, so that exactly one word is wrong.
        std::vector<std::uint32_t> words = SmallPackage;
        words[c.word] = c.value;
        expectRefusal(ToBytes(words));
    }
    // Sizes in words: an empty file, the tag alone, and 80 of the 100 bytes that the header and
    // tables take.
    for (const int size : { 0, 1, 20 })
        expectRefusal(ToBytes({ SmallPackage.begin(), SmallPackage.begin() + size }));

    SaveData(ToBytes(SmallPackage));
    StartOnSavedFiles();
}

TEST_F(PackageTest, OfAPackageThatIsCutTheWholeFilesStillPlay)
{
    m_bank.EventSound("Early", "World", Tone(400, 0.2f));
    m_sound.Bank("Music").EventSound("Late", "World", Tone(400, 0.2f));
    // The cut takes the end of the package, so the test relies on Music lying behind Global there.
    // This pins the order of the ids.
    ASSERT_LT(Id("Global"), Id("Music"));
    m_sound.Save(m_folder / "");
    const std::string path = m_folder / SoundFolder + "QV2_Data.pck";
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 100);

    StartOnSavedFiles();
    EXPECT_TRUE(WasLogged("QV2_Data.pck is cut short"));
    // The bank of "Late" is no longer whole, so it is not found and its event stays unknown.
    EXPECT_EQ(Post("Late"), 0u);
    Post("Early");
    EXPECT_TRUE(Run(0.1f).Has(400));
}

TEST_F(PackageTest, SpeechComesInTheGamesLanguagePackagedOrLoose)
{
    m_bank.EventSound("Hello", "Speech", Tone(300, 0.2f))
        .In("German", Tone(400, 0.2f))
        .In("French", Tone(500, 0.2f));
    // Dutch has no version of its own and null names no language, so both must give the common 300
    // Hz.
    const std::pair<const char*, float> cases[] = {
        { "eng_gb", 300 }, { "ger_de", 400 }, { "fre_fr", 500 }, { "dut_nl", 300 }, { nullptr, 300 },
    };
    m_bank.SaveLoose(m_folder / "");
    for (const bool isPackaged : { false, true })
    {
        if (isPackaged)
        {
            // The loose files must go first, or they could still supply the sound when the
            // packages fail to.
            std::filesystem::remove_all(m_folder / "data");
            m_sound.Save(m_folder / "");
        }
        for (const auto& [language, hertz] : cases)
        {
            StartOnSavedFiles(language);
            EXPECT_EQ(g_audioMemoryMap.m_packageCount, isPackaged ? 3 : 0);
            Post("Hello");
            EXPECT_GT(Run(0.1f).GetLevel(hertz), 0.4f) << hertz << (isPackaged ? " packaged" : " loose");
            Stop();
        }
    }
}

TEST_F(PackageTest, TheLastPackageWinsAndABankOfTheLanguageBeforeTheCommonOne)
{
    const auto makeBank = [](float hertz)
    {
        SoundBank bank("Global");
        bank.EventSound("Beep", "World", Tone(hertz, 0.2f));
        return bank.GetBytes();
    };
    // The 300 Hz bank of this package is expected in no case below: the other package, loaded
    // later, has the same id and hides it.
    SoundPackage first;
    first.AddBank(Id("Global"), makeBank(300));
    SaveData(first.GetBytes());
    SoundPackage second;
    second.AddBank(Id("Global"), makeBank(600));
    // The Polish and German banks share their id with the common one of 600 Hz. Only Italian,
    // which has none here, falls back to that.
    second.AddBank(Id("Global"), makeBank(400), "Polish");
    second.AddBank(Id("Global"), makeBank(500), "German");
    SaveSoundFile(m_folder / "", "QV2_Streamed.pck", second.GetBytes());

    for (const auto& [language, hertz] :
         { std::pair("pol_pl", 400.0f), { "ger_de", 500.0f }, { "ita_it", 600.0f } })
    {
        StartOnSavedFiles(language);
        Post("Beep");
        EXPECT_GT(Run(0.1f).GetLevel(hertz), 0.4f) << language;
        Stop();
    }
}
