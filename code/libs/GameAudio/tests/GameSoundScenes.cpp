/*
 * Runs whole scenes of the game and judges the mix: the volume settings, the pause menu, damaged
 * bank files and the memory used over many changes of location. The first scene plays the sample
 * game itself, and the others build a yard with their own sounds. Each brings the game to a state,
 * lets it run for a while so that loading and fading are over, and then measures the recording,
 * the log or the memory.
 */
#include "SoundSceneTest.h"

#include "GameAudio/AudioDataLoader.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "SampleData/Content/Locations.h"
#include "ceFrontEnd/GameEventManager.h"

#include <filesystem>

using GameSoundScene = SoundSceneTest;

TEST_F(GameSoundScene, TheSampleGameIsNeitherSilentNorLoudAndEachVolumeHasItsPart)
{
    const auto setVolumes = [](float music, float effects)
    {
        g_gameSettings.m_musicVolume = music;
        g_gameSettings.m_effectsVolume = effects;
        g_gameSettings.Apply();
        Step(2);
    };
    // The front end is heard twice, the second time after a game, to show that leaving restores
    // its sounds.
    for (const bool isInGame : { false, true, false })
    {
        SCOPED_TRACE(isInGame);
        isInGame ? Enter() : Leave();
        Run(3);
        // Music alone and effects alone each have to be audible without being too loud. With both
        // at nothing there must be silence, so no sound can escape the two settings.
        for (const auto& [music, effects] : { std::pair(1.0f, 0.0f), { 0.0f, 1.0f } })
        {
            setVolumes(music, effects);
            const float peak = Listen(3).GetPeak();
            EXPECT_TRUE(peak > 0.01f && peak < 0.5f) << peak;
        }
        setVolumes(0, 0);
        EXPECT_LT(Listen(0.2f).GetPeak(), 1e-6f);
    }
    EXPECT_FALSE(WasLogged("AK Error"));
}

TEST_F(GameSoundScene, ThePauseMenuHoldsTheWorldAndPlaysItsOwnAmbience)
{
    // The pitch rises by 100 Hz a second and so tells how much of the sound has played. It is
    // streamed, so the pause has to hold a stream as well.
    m_bank.EventSound("Rise", "World", Sweep(1000, 2000, 10)).Streamed();
    m_bank.Sound("PauseTone", "Menu", Tone(300, 1)).Loop();
    m_bank.Event("PlayFE_PauseMenuAmb").Play("PauseTone");
    m_bank.Event("StopFE_PauseMenuAmb").Stop("PauseTone");
    m_yard.Floor(20, 20).Hero({});
    EnterYard();
    Run(1);
    AudioManager::PostEventByName("Rise");
    Run(1);

    Press(VK_ESCAPE);
    const Recording paused = ListenAfter(3);
    // The menu's tone makes up the whole peak, so nothing of the world is mixed in.
    EXPECT_NEAR(paused.GetLevel(300), paused.GetPeak(), 0.01f);
    EXPECT_TRUE(paused.Has(300));

    GameEventManager::Fire("PauseMenu", "Resume");
    const Recording resumed = ListenAfter();
    // 1115 Hz belongs to about 1.15 seconds: the sweep goes on where it stopped. Had it run on
    // through the pause, it would be past 1400.
    EXPECT_GT(resumed.GetLevel(1115), 0.3f);
    EXPECT_FALSE(resumed.Has(300));
}

TEST_F(GameSoundScene, ALocationDoesWithoutABankThatIsCutOrMissing)
{
    for (const char* name : { "Cut", "Whole" })
    {
        SoundBank bank(name);
        bank.EventSound(name, "World", Tone(400, 3)).Loop();
        bank.SaveLoose(".");
    }
    // A loose bank is a file named after the number of its id. Half of it is kept, so it can be
    // opened but not loaded.
    const std::string cut = SoundFolder + std::to_string(AudioManager::GetIDFromString("Cut")) + ".bnk";
    std::filesystem::resize_file(cut, std::filesystem::file_size(cut) / 2);
    // The whole bank comes last, so it plays only if the two failures before it do not end the
    // loading.
    AddSoundBanks(m_yard.m_level, { "Cut", "Missing", "Whole" });
    AddSoundEmitter(m_yard.m_level, "Hum", "Whole", {}, 99);
    EnterYard();
    EXPECT_TRUE(WasLogged("Failed to load bank Cut"));
    EXPECT_TRUE(WasLogged("Failed to load bank Missing"));
    EXPECT_TRUE(ListenAfter(1).Has(400));
}

TEST_F(GameSoundScene, TwentyChangesOfLocationLoseNoMemory)
{
    Location other;
    for (const auto& [location, bank] : { std::pair(&m_yard, "Yard"), { &other, "Other" } })
    {
        SoundBank own(bank);
        own.EventSound("Hum", "World", Tone(400, 3)).Loop();
        own.EventSound("Stream", "World", Tone(500, 3)).Loop().Streamed();
        own.SaveLoose(".");
        // The bank is listed twice on purpose: two loads of one bank have to be matched when the
        // location is left.
        AddSoundBanks(location->m_level, { bank, bank });
        AddLocationSound(location->m_level);
        location->Add("Densities")
            .Set("Type", "Materials_OcclusionDensity")
            .SetText(NameKey::MakeIndexed("MaterialName", 0), "COL_Wood");
        location->Entity("Well", "SoundEmitter")
            .Set("Radius", 99)
            .Set("Occludable", "true")
            .SetText("AudioEventName", "Hum");
        AddSoundEmitter(location->m_level, "River", "Stream", {}, 99);
    }
    Provide(other, 1);
    Enter(m_yard);

    // Waits until the sounds are playing, so that both measurements are taken in the same steady
    // state. It looks at the audio heap and at the engine's own pool, as either could grow alone.
    const auto measure = []
    {
        EXPECT_TRUE(ListenAfter(2.5f).Has(400));
        return std::pair(
            MemMgr::GetUsed(HEAP_AUDIO),
            AK::MemoryMgr::GetPoolMemoryUsed(AudioDataLoader::GetPool(AUDIO_POOL_GENERAL)).m_used);
    };
    std::pair<std::uint32_t, std::uint32_t> first;
    // Odd changes lead to one location and even ones to the other. The first two let both be
    // loaded once, and the memory is measured after the second. The last is change 22, in the same
    // location, so the numbers can be compared after twenty more.
    for (int change = 1; change <= 22; ++change)
    {
        const StoryLocation& next = StoryLocations[change % 2];
        MissionMgr::RequestMission(next.m_pName, next.m_pMission, true);
        ASSERT_TRUE(RunUntil([&] { return strcmp(LevelMgr::GetLocationName(), next.m_pName) == 0; }));
        if (change == 2)
            first = measure();
        Step(5);
    }
    EXPECT_EQ(measure(), first);
}
