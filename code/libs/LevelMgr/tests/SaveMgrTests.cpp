/*
 * Tests how saves are written, read back and refused, with real files on disk. The music volume
 * stands for the whole save: Save sets it and asks for a write, and LoadVolume restarts SaveMgr
 * and tells what comes back. The tests share the global settings and SaveMgr's static state, which
 * the fixture sets up anew for each. Some edit the file's bytes directly and so depend on its
 * layout: checksum, header, scoreboards, settings.
 */
#include "LevelMgr/SaveMgr.h"

#include "Base/FileMgr.h"
#include "Base/MemMgr.h"
#include "Base/SysMgr.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/src/SaveFile.h"
#include "tests/support/TestFolder.h"

#include <functional>
#include <zlib.h>

namespace fs = std::filesystem;

class SaveMgrTest : public testing::Test
{
protected:
    void SetUp() override
    {
        SysMgr::Init();
        MemMgr::Init();
        MemMgr::CreateHeap(1 << 20, HEAP_MAIN, "MAIN");
        FileMgr::Init();
        m_folder.Write("frontend~frontendlocation_eng_gb.bin", ""); // names the save folder
        FileMgr::SetSearchPaths(m_searchPaths);
        wchar_t folder[MaxSavePath];
        wchar_t path[MaxSavePath];
        ASSERT_TRUE(SaveMgr::MakeSavePath(L"auto.sav", folder, path));
        m_path = path;
        m_newPath = m_path + L".new";
        // With remove_all, because a test may have left a directory of this name.
        fs::remove_all(m_newPath);
        fs::remove(m_path);
        g_gameSettings.SetDefaults();
        SaveMgr::Init();
    }
    void TearDown() override
    {
        SaveMgr::Shutdown();
        FileMgr::Shutdown();
        SysMgr::Shutdown();
        // Checked after the managers have shut down, so that what they still hold counts as a
        // leak, and before the heap itself goes.
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 0u);
        MemMgr::Shutdown();
        fs::remove_all(fs::path(m_path).parent_path());
    }

    static void Save(float volume)
    {
        g_gameSettings.m_musicVolume = volume;
        SaveMgr::CacheSettingsData(true);
    }
    static void WaitForWrite()
    {
        // Nothing else calls Update here, so the loop has to.
        while (SaveMgr::IsBusy())
            SaveMgr::Update();
    }
    // What the next start of the program makes of the file.
    static float LoadVolume()
    {
        // Save leaves its volume in the global settings; without the defaults that value could
        // pass for a loaded one.
        g_gameSettings.SetDefaults();
        SaveMgr::Shutdown();
        SaveMgr::Init();
        SaveMgr::CopySettings();
        // -1 means that reading or restoring failed, not that the settings are untouched.
        return SaveMgr::ReadSaveFile() && SaveMgr::RestoreFromSave() ? g_gameSettings.m_musicVolume : -1;
    }
    std::vector<char> ReadFile() const
    {
        std::ifstream file(fs::path(m_path), std::ios::binary);
        // A file that cannot be opened gives an empty vector.
        return { std::istreambuf_iterator<char>(file), {} };
    }
    void WriteFile(const std::vector<char>& bytes) const
    {
        // The temporary stream closes at the end of the statement, so the bytes are written before
        // a load follows.
        std::ofstream(fs::path(m_path), std::ios::binary).write(bytes.data(), bytes.size());
    }

    TestFolder m_folder;
    const std::string m_prefix = m_folder / "";
    // Points into m_prefix, which must therefore be declared first and live as long.
    const SearchPath m_searchPaths[1] = { { m_prefix.c_str(), FILES_GAME } };
    std::wstring m_path;
    std::wstring m_newPath;
};

TEST_F(SaveMgrTest, KeepsSettingsBetweenRuns)
{
    EXPECT_EQ(LoadVolume(), -1);
    EXPECT_FALSE(SaveMgr::IsSaveDamaged()) << "there is no file yet";

    SaveMgr::PrimeCaches();
    Save(0.5f);
    Save(0.25f); // while the first one is on its way
    EXPECT_TRUE(SaveMgr::IsBusy());
    // No WaitForWrite: the Shutdown in LoadVolume has to finish both writes, and the later value
    // must win.
    EXPECT_EQ(LoadVolume(), 0.25f);
    EXPECT_FALSE(fs::exists(m_newPath));

    std::vector<char> file = ReadFile();
    std::uint32_t checksum;
    memcpy(&checksum, file.data(), 4);
    EXPECT_EQ(file.size() % 512, 0u);
    EXPECT_EQ(checksum, adler32(1, reinterpret_cast<Bytef*>(&file[4]), file.size() - 4));
    // The scoreboards begin at 828 and take 10 * 408 = 4080 bytes, so the settings begin at 4908.
    EXPECT_EQ(memcmp(&file[828 + 4080], &g_gameSettings, sizeof g_gameSettings), 0);

    // The checksum runs to the end of the file, so even a bit that carries no data makes it
    // damaged.
    file.back() ^= 1; // of the padding
    WriteFile(file);
    EXPECT_EQ(LoadVolume(), -1);
    EXPECT_TRUE(SaveMgr::IsSaveDamaged());
}

TEST_F(SaveMgrTest, AFailedWriteLeavesTheLastSave)
{
    SaveMgr::PrimeCaches();
    Save(0.5f);
    WaitForWrite();
    EXPECT_FALSE(SaveMgr::IsSaveOff());

    fs::create_directory(m_newPath); // nothing can be written there
    Save(0.25f);
    WaitForWrite();
    EXPECT_TRUE(SaveMgr::IsSaveOff());
    EXPECT_EQ(LoadVolume(), 0.5f);

    // A write that the end of the process cut off is no save either.
    fs::remove(m_newPath);
    std::ofstream(fs::path(m_newPath)) << "half a save";
    EXPECT_EQ(LoadVolume(), 0.5f);
    // Saving was off after the failed write; the restart in LoadVolume has turned it on again.
    Save(0.75f);
    EXPECT_EQ(LoadVolume(), 0.75f);
}

TEST_F(SaveMgrTest, RefusesWhatIsNoSaveOfOurs)
{
    SaveMgr::PrimeCaches();
    Save(0.5f);
    WaitForWrite();
    const std::vector<char> whole = ReadFile();
    const auto changeHeader = [](std::vector<char>& file, const std::function<void(SaveFileContent&)>& change)
    {
        change(*reinterpret_cast<SaveFileContent*>(&file[4]));
        // Renewed after the change, so that the header's own checks must refuse the file and not
        // the checksum.
        const std::uint32_t checksum = adler32(1, reinterpret_cast<Bytef*>(&file[4]), file.size() - 4);
        memcpy(file.data(), &checksum, 4);
    };
    const struct
    {
        const char* name;
        std::function<void(std::vector<char>&)> m_pfnChange;
        // False for a file that is refused but not reported as damaged, as with another version or
        // magic.
        bool damaged;
    } cases[] = {
        { "empty", [](auto& file) { file.clear(); }, true },
        { "shorter than its header", [](auto& file) { file.resize(100); }, true },
        { "larger than any save", [](auto& file) { file.resize(1 << 20); }, true },
        { "another version",
          [&](auto& file) { changeHeader(file, [](SaveFileContent& header) { header.m_version = 1; }); },
          false },
        { "other magic",
          [&](auto& file) { changeHeader(file, [](SaveFileContent& header) { header.m_magic = 1; }); },
          false },
        { "settings too long",
          [&](auto& file) { changeHeader(file, [](SaveFileContent& header) { ++header.m_settingsLength; }); },
          true },
        { "lengths that overflow together",
          [&](auto& file)
          { changeHeader(file, [](SaveFileContent& header) { header.m_persistentLength = -5000u; }); },
          true },
        { "more data than the file has",
          [&](auto& file)
          { changeHeader(file, [](SaveFileContent& header) { header.m_persistentLength = 17000; }); },
          true },
    };
    for (const auto& c : cases)
    {
        // A fresh copy, so that the changes of one case do not reach the next.
        std::vector<char> file = whole;
        c.m_pfnChange(file);
        WriteFile(file);
        EXPECT_EQ(LoadVolume(), -1) << c.name;
        EXPECT_EQ(SaveMgr::IsSaveDamaged(), c.damaged) << c.name;
    }

    // Without scoreboards the rest still counts.
    std::vector<char> file = whole;
    // With no scoreboards the settings move up from 4908 to 828, where the next lines put them.
    changeHeader(file, [](SaveFileContent& header) { header.m_challengeLength = 0; });
    memcpy(&file[828], &g_gameSettings, sizeof g_gameSettings);
    reinterpret_cast<GameSettings&>(file[828]).m_musicVolume = 0.125f;
    // Changes nothing in the header; it only renews the checksum after the settings were written.
    changeHeader(file, [](SaveFileContent&) {});
    WriteFile(file);
    // The load as a whole reports failure, yet the volume from the file has been taken over.
    EXPECT_EQ(LoadVolume(), -1);
    EXPECT_EQ(g_gameSettings.m_musicVolume, 0.125f);
}

TEST_F(SaveMgrTest, DoesNothingOnceItIsShutDown)
{
    SaveMgr::PrimeCaches();
    Save(0.5f);
    SaveMgr::Shutdown(); // the write ends first
    const std::vector<char> file = ReadFile();
    EXPECT_FALSE(file.empty());

    SaveMgr::PrimeCaches();
    Save(0.25f);
    SaveMgr::CachePersistentData(true);
    SaveMgr::SnapshotCache();
    SaveMgr::Update();
    // The chain stops at the first true, so it passes only when all five were called and said no.
    EXPECT_FALSE(SaveMgr::IsBusy() || SaveMgr::ReadSaveFile() || SaveMgr::RestoreFromSave() ||
                 SaveMgr::RestoreFromCache() || SaveMgr::HasSave());
    // A second Shutdown in a row, with a third in TearDown, must do no harm either.
    SaveMgr::Shutdown();
    EXPECT_EQ(ReadFile(), file);
}
