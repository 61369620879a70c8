/*
 * Tests that a checkpoint survives a retry, a restart of the program and a damaged file.
 * PlayToTheCheckpoint builds a small yard, walks the hero through a bell and then a checkpoint,
 * and waits for the file to be written. SaveBytes then reads or alters that file on its own, so a
 * mistake in the game's reader cannot hide one in its writer. Whoever changes the bytes must
 * restore the checksum and make sure that no write is still under way. TearDown removes the save,
 * so that each test begins without one.
 */
#include "Audio/AudioManager.h"
#include "GameUtils/OnScreenText.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "MissionSceneTest.h"
#include "Npc/NPC.h"
#include "RenderMgr/RenderMgrComms.h"
#include "SampleData/Content/People.h"
#include "SampleData/Content/Sounds.h"

#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <zlib.h>

namespace
{
// The bytes of "auto.sav", read without the game's help.
struct SaveBytes
{
    // These three are byte offsets into the file: of the word with the length of all chunks, of
    // the word with their count, and of the first chunk.
    static constexpr std::size_t ChunksLength = 12;
    static constexpr std::size_t ChunkCount = 16;
    static constexpr std::size_t Chunks = 828;

    std::string m_bytes;

    static std::filesystem::path GetPath()
    {
        wchar_t folder[MaxSavePath];
        wchar_t path[MaxSavePath];
        SaveMgr::MakeSavePath(L"auto.sav", folder, path);
        return path;
    }
    static SaveBytes Read()
    {
        // A file that cannot be opened gives no bytes, and the first Get then throws.
        std::ifstream file(GetPath(), std::ios::binary);
        return { { std::istreambuf_iterator<char>(file), {} } };
    }
    void WriteWithItsChecksum()
    {
        // The checksum is an Adler-32 over all that follows its own four bytes; 1 is that sum's
        // usual starting value.
        Put(0, adler32(1, reinterpret_cast<const Bytef*>(&m_bytes[4]), m_bytes.size() - 4));
        std::ofstream(GetPath(), std::ios::binary) << m_bytes;
    }

    std::uint32_t Get(std::size_t at) const
    {
        std::uint32_t word;
        // Asking for the word's last byte makes at() throw when the word does not fit in the file.
        // The copy allows for offsets that are not aligned.
        memcpy(&word, &m_bytes.at(at + 3) - 3, 4);
        return word;
    }
    // Unlike Get this checks nothing: four bytes must exist at that offset.
    void Put(std::size_t at, std::uint32_t word) { memcpy(&m_bytes[at], &word, 4); }

    std::size_t FindChunk(const char* name) const
    {
        // The first word of a chunk is its length, which leads to the next one, and the name's
        // hash is at 8. A name that is not there runs off the end, where Get throws.
        std::size_t at = Chunks;
        while (Get(at + 8) != std::uint32_t(NameHash(name)))
            at += Get(at);
        return at;
    }
    // Its integers and texts.
    std::map<std::string, std::string> Decode(std::size_t chunk) const
    {
        std::map<std::uint32_t, std::string> names;
        // The count of names is at 32 and the names begin at 36, each a hash of four bytes and a
        // text with its closing zero. "Bell" thus takes 9 bytes.
        std::size_t at = chunk + 36;
        while (names.size() < Get(chunk + 32))
            at += 5 + (names[Get(at)] = &m_bytes[at + 4]).size();
        std::map<std::string, std::string> values;
        // The entries begin at the next multiple of four, so names that end at 853 put them at
        // 856. The last four bytes of the chunk are not an entry.
        for (at = (at + 3) / 4 * 4; at < chunk + Get(chunk) - 4;)
        {
            const std::string tag = &m_bytes[at];
            // An entry has its tag in the first 8 bytes, the hash of its name at 8 and its value
            // at 12. Integers come out unsigned, so a negative one would show as a large number.
            if (tag == "S32____" || tag == "STRING_")
                values[names.at(Get(at + 8))] =
                    tag == "STRING_" ? &m_bytes[at + 12] : std::to_string(Get(at + 12));
            // An entry's length follows from its tag alone, so a tag of another length that is
            // missing here would throw off all that come after it.
            at += tag == "STRING_" || tag == "MAT44__" ? 76 : tag == "VEC3___" ? 28 : 16;
        }
        return values;
    }
};

constexpr Vec3 Entrance = { 0, 0, -8 };
// About 8.5 away from the checkpoint at the origin, so a test can tell the locator from the place
// where the hero stood.
constexpr Vec3 Respawn = { 6, 0, 6 };
}

class CheckpointScene : public MissionSceneTest
{
protected:
    void TearDown() override
    {
        MissionSceneTest::TearDown();
        End();
        ForgetSave();
    }

    // Leaves the hero past a bell that rings once and past the first checkpoint, with the file written.
    static void PlayToTheCheckpoint()
    {
        Location yard;
        yard.Floor(30, 30).Hero(Entrance).Script(StoryLocations[0].m_pMission);
        // The bell lies on the way from the entrance to the checkpoint. The gong lies 6 to the
        // side and stays unrung, so that tests can ring it after the save.
        for (const auto& [name, x] : { std::pair("Bell", 0.0f), { "Gong", -6.0f } })
            AddRegion(yard.m_level, name, "Region_GameEvent", { x, 0, -4 })
                .Set("TriggerOnce", "true")
                .Set("GameEvent", name);
        AddRegion(yard.m_level, "Gate", "Region_Checkpoint", {})
            .Set("PlayerSpawnLocation", "Respawn")
            .SetItems("Companion", { "Friend" })
            .SetItems("Location", { "FriendsPlace" })
            .SetText("AudioResetEvent", "Reset_Yard")
            .SetText("RestartStateEvent", "Music_Yard");
        AddLocationSound(yard.m_level);
        // This checkpoint names no locator, so a retry puts the hero back where he stood.
        AddRegion(yard.m_level, "Tower", "Region_Checkpoint", { -6, 0, 0 });
        yard.Add("Respawn").SetPlace(Respawn, 0);
        yard.Add("FriendsPlace").SetPlace({ 9, 0, 9 }, 0);
        yard.Add("Dusk").Set("Type", "RenderInfoTriggered");
        AddBystander(yard.m_pack, yard.m_level, "Friend", {}, { 9, 0, -9 });
        Enter(yard);
        // Has to be registered before the walk, which rings the bell.
        ListenToTheBell();
        // Set before the checkpoint is reached, so that the save holds it.
        RenderMgrComms::SetCurentRenderInfo(GameDB::GetNameId("Dusk"), 0);
        GoTo({ 0, 0, -4 });
        GoTo({});
        ASSERT_TRUE(OnScreenText::IsShown(OnScreenText::CHECKPOINT));
        AwaitTheFile();
    }

    static void ListenToTheBell()
    {
        s_rings = 0;
        GameEventManager::Register("Bell", [](const char*, CeScreen*) { ++s_rings; });
    }

    // Drives only the saving and not the game, so nothing in the scene moves while the file is
    // written.
    static void AwaitTheFile()
    {
        while (SaveMgr::IsBusy())
            SaveMgr::Update();
    }

    // Works from the main menu as well as from within a level; the request flag is cleared once
    // the save has been taken up.
    static void Continue()
    {
        g_missionRequests.m_loadSave = true;
        if (IsInMainMenu())
            FrontEnd::LeaveForGame();
        ASSERT_TRUE(RunUntil([] { return !g_missionRequests.m_loadSave; }));
        Step(2);
    }

    static float GetDistanceTo(const Vec3& point) { return Distance(Hero().GetPosition(), point); }

    static inline int s_rings;
};

TEST_F(CheckpointScene, OutlastsTheProgram)
{
    PlayToTheCheckpoint();
    EXPECT_EQ(s_rings, 1);
    const AkUniqueID mix = AudioManager::GetLastEvent();
    End();
    SaveBytes save = SaveBytes::Read();
    auto values = save.Decode(save.FindChunk(StoryLocations[0].m_pMission));
    EXPECT_EQ(values["Checkpoint"], "1");
    EXPECT_EQ(values["NumRegions"], "1");
    EXPECT_EQ(values["RegionTriggered_0"], "Bell");
    EXPECT_EQ(values["CurrentState"], "2");

    StartAgain();
    // Takes up a name id, so the ids given out later differ from those of the first run. A save
    // that held ids instead of names would now restore the wrong things.
    GameDB::GetNameId("a name that moves the later ones on");
    Continue();
    EXPECT_LT(GetDistanceTo(Respawn), 0.1f);
    EXPECT_LT(Hero().GetForward().z, -0.99f);
    EXPECT_LT(Distance(Find<NPC>("Friend")->GetPosition(), { 9, 0, 9 }), 0.1f);
    EXPECT_EQ(RenderMgrComms::GetCurrentRenderInfo(), GameDB::GetNameId("Dusk"));
    EXPECT_TRUE(WasHeard("Reset_Yard"));
    EXPECT_EQ(AudioManager::GetLastEvent(), mix);
    ListenToTheBell();
    GoTo({ 0, 0, -4 });
    // The bell rang before the save, so its region stays gone after the load and passing it again
    // is silent.
    EXPECT_EQ(s_rings, 0);
}

TEST_F(CheckpointScene, ARetryGoesBackToTheLastOneAndARestartForgetsThem)
{
    PlayToTheCheckpoint();
    // Rings the gong after the checkpoint was saved. The retry must bring it back, while the bell,
    // rung before, stays away.
    GoTo({ -6, 0, -4 });
    FailAndRetry();
    EXPECT_LT(GetDistanceTo(Respawn), 0.1f);
    EXPECT_TRUE(!Exists("Bell") && Exists("Gong"));
    Run(1);
    EXPECT_EQ(CountHeard("Music_Yard"), 1) << "the music goes on as it was there";

    GoTo({ -6, 0, -4 });
    MissionMgr::AddTriggeredRegion("Friend"); // as a save may have it that somebody has changed
    // Reaches the second checkpoint, whose save now includes the gong and the false entry for the
    // friend.
    GoTo({ -6.5f, 0, 0.5f });
    FailAndRetry();
    EXPECT_LT(GetDistanceTo({ -6.5f, 0, 0.5f }), 0.1f) << "without a locator, where he stood";
    EXPECT_TRUE(!Exists("Bell") && !Exists("Gong"));
    EXPECT_TRUE(Exists("Friend")) << "he is no region";

    GameEventManager::Fire("PauseMenu", "RestartMission");
    Step(3);
    EXPECT_LT(GetDistanceTo(Entrance), 0.1f);
    EXPECT_TRUE(Exists("Bell") && Exists("Gong") && !MissionMgr::HasCheckpoint());
    Run(1);
    // Still the one from the first visit: neither the retries nor the restart play it again.
    EXPECT_EQ(CountHeard("Music_Yard"), 1);
}

TEST_F(CheckpointScene, IsInTheFileBeforeALoadBegins)
{
    PlayToTheCheckpoint();
    MissionMgr::SaveCheckpoint(false);
    // Asks for a load while the checkpoint is still to be written. A single step must finish the
    // save first, so that the load cannot overtake it.
    MissionMgr::RequestMission(nullptr, LevelMgr::GetMissionName(), false);
    Step();
    EXPECT_FALSE(g_missionRequests.m_saveNow || g_missionRequests.m_pending);
    EXPECT_FALSE(SaveMgr::IsBusy());
}

TEST_F(CheckpointScene, OneThatIsTooLargeLeavesTheLastSave)
{
    PlayToTheCheckpoint();
    // The same name 200 times takes the room of one, so this save still fits. The 200 different
    // names further down do not.
    for (int i = 0; i < 200; ++i)
        MissionMgr::AddTriggeredRegion("Bell"); // counts once
    MissionMgr::SaveCheckpoint(false);
    Game::SaveProgress(true);
    AwaitTheFile();
    EXPECT_FALSE(SaveMgr::IsSaveOff());

    const SaveBytes before = SaveBytes::Read();
    for (int i = 0; i < 200; ++i)
        MissionMgr::AddTriggeredRegion(("Bell" + std::to_string(i)).c_str());
    MissionMgr::SaveCheckpoint(false);
    Game::SaveProgress(true);
    EXPECT_TRUE(SaveMgr::IsSaveOff());
    End();
    // Compared inside EXPECT_TRUE so that a failure does not print both files in full.
    EXPECT_TRUE(SaveBytes::Read().m_bytes == before.m_bytes);
}

TEST_F(CheckpointScene, ADamagedSaveIsReportedAndRestoresNothing)
{
    PlayToTheCheckpoint();
    End();
    SaveBytes sound = SaveBytes::Read();
    const std::size_t chunk = sound.FindChunk(StoryLocations[0].m_pMission);
    const std::size_t entry = sound.m_bytes.find("S32____", chunk);
    // Each pair is an offset and the word put there: a wrong count of chunks, a chunk length of
    // zero and one that is 4 too long, a huge word in the chunk's header, a wrong count of names,
    // an altered tag, and an entry whose name hash is not listed.
    const std::pair<std::size_t, std::uint32_t> damages[] = {
        { SaveBytes::ChunkCount, 9 }, { chunk, 0 },      { chunk, sound.Get(chunk) + 4 },
        { chunk + 16, 0x7FFFFFFF },   { chunk + 32, 2 }, { entry, 0x3454414D }, // "MAT4"
        { entry + 8, 5000 },
    };
    for (const auto& [at, word] : damages)
    {
        SaveBytes damaged = sound;
        damaged.Put(at, word);
        // With the checksum made right again, the damage can be noticed only by checking the
        // contents.
        damaged.WriteWithItsChecksum();
        Scene::Start();
        EXPECT_TRUE(SaveMgr::IsSaveDamaged()) << at - chunk;
        EXPECT_FALSE(SaveMgr::HasSave());
        EXPECT_EQ(PersistentDataMgr::GetChunkCount(), 1);
        if (at == entry)
        {
            Run(1);
            TakePicture("damaged save");
        }
        End();
    }
    // The undamaged bytes must still load after all these rounds, so the refusals come from the
    // damage itself.
    sound.WriteWithItsChecksum();
    StartAgain();
    Continue();
    EXPECT_LT(GetDistanceTo(Respawn), 0.1f);
}

// Each repetition of this test takes other changes.
TEST_F(CheckpointScene, ASaveWithChangedBytesLoadsOrIsDamaged)
{
    // Starts from the generator's fixed default seed, so a first run repeats the same changes.
    // Being static, it carries on where it was when the test is repeated in one process.
    static std::mt19937 s_random;
    PlayToTheCheckpoint();
    const SaveBytes sound = SaveBytes::Read();
    int loaded = 0;
    for (int round = 0; round < 200; ++round)
    {
        SaveBytes changed = sound;
        // Changes one to three bytes, all within the chunks and none in the header before them. A
        // byte may happen to get its old value again.
        for (int count = 1 + s_random() % 3; count > 0; --count)
            changed.m_bytes[SaveBytes::Chunks + s_random() % sound.Get(SaveBytes::ChunksLength)] = s_random();
        // The play of the last round may have begun a save, which would otherwise overwrite the
        // changed file.
        AwaitTheFile();
        changed.WriteWithItsChecksum();
        const bool isRead = SaveMgr::ReadSaveFile();
        // Exactly one of the two must hold: the file is read, or it is reported as damaged.
        ASSERT_NE(isRead, SaveMgr::IsSaveDamaged()) << round;
        SaveMgr::ClearSaveDamaged();
        if (!isRead)
            continue;
        // Every 25th file that loads takes the full way through a load, and so does one that finds
        // the game in the main menu, where there is no level to restore into.
        if (++loaded % 25 == 0 || IsInMainMenu())
            Continue();
        else // the same without the long load
        {
            ASSERT_TRUE(SaveMgr::RestoreFromSave());
            MissionMgr::RestoreCheckpoint();
            Step(2);
        }
        if (Game::IsFinished())
            Leave(); // the mission's state has become its last
    }
    // Of the 200 rounds at least 51 must load and at least 21 must be refused, so a reader that
    // takes everything, or nothing, fails here.
    EXPECT_GT(loaded, 50);
    EXPECT_LT(loaded, 180);
}
