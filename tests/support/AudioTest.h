/*
 * Gives audio tests their fixture. SetUp adds an audio heap to those of DataTest, points the file
 * manager at a temporary sound folder and declares the busses in a bank named Init. Start saves
 * the test's sounds and brings the audio layer up on them; Run then steps the game, the worker and
 * the manager frame by frame and returns what was mixed. Text sent to LogHook gathers in one
 * static string for WasLogged.
 */
#pragma once

#include "Audio/AudioManager.h"
#include "Audio/AudioMemoryMap.h"
#include "GameAudio/AudioDataLoader.h"
#include "SampleData/Formats/SoundData.h"
#include "tests/support/DataTest.h"
#include "tests/support/Recording.h"
#include "tests/support/TestFolder.h"
#include "tests/support/TestSupport.h"

#include <functional>

// The audio layer as the game starts it, on sounds that the test adds to m_sound before it calls Start. There
// is no worker and no device: time passes in Run. Each test must leave the audio heap empty.
class AudioTest : public DataTest
{
protected:
    static constexpr int FrameMilliseconds = 10;
    static constexpr AudioObjectId Object = 7; // registered by Start

    void SetUp() override
    {
        DataTest::SetUp();
        MemMgr::CreateHeap(21 << 20, HEAP_AUDIO, "AUDIO");
        // The entry points into m_soundFolder. Both are members, so that they outlive SetUp;
        // TearDown puts the old paths back before they go.
        m_searchPaths[0] = { m_soundFolder.c_str(), FILES_SOUND };
        FileMgr::SetSearchPaths(m_searchPaths);
        s_log.clear();
        LogHook = KeepLog;

        SoundBank& init = m_sound.Bank("Init");
        init.Bus("Master");
        init.Bus("Music", "Master").Volume("FE_Music", 100);
        init.Bus("Speech", "Master").Meter("Character_Speech_Volume");
        init.Bus("World", "Master");
    }

    void TearDown() override
    {
        // Runs also for a test that never called Start. The heap is measured after it, so that
        // what the running audio layer holds doesn't count as left over.
        Stop();
        LogHook = DefaultLog;
        FileMgr::SetSearchPaths(m_gameSearchPaths);
        EXPECT_EQ(MemMgr::GetUsed(HEAP_AUDIO), 0u);
        DataTest::TearDown();
    }

    void Start(const char* language = "eng_gb")
    {
        // A failed save leaves Start before anything is started, but it doesn't end the test that
        // called it.
        ASSERT_TRUE(m_sound.Save(m_folder / ""));
        StartOnSavedFiles(language);
    }

    void StartOnSavedFiles(const char* language = "eng_gb")
    {
        AudioDataLoader::InitLanguage(language);
        SoundWorker::Stop();
        AudioDataLoader::Init();
        AudioManager::LoadLevelPackages(g_audioMemoryMap);
        AudioDataLoader::LoadGlobalData();
        AK::SoundEngine::RegisterGameObj(Object);
    }

    void Stop()
    {
        AudioManager::Shutdown();
        AudioDataLoader::Term();
    }

    virtual void UpdateGame() {} // in each frame

    Recording Run(float seconds)
    {
        Recording heard;
        // Rounds to whole frames: 0.25 s gives 25 of them, 0.004 s gives none and an empty
        // recording.
        for (long frame = std::lround(seconds * 1000 / FrameMilliseconds); frame > 0; --frame)
        {
            UpdateGame();
            SoundWorker::Step();
            AudioManager::Update();
            heard.Pull(FrameMilliseconds);
        }
        return heard;
    }

    // For what waits for the reading thread.
    bool Await(const std::function<bool()>& condition)
    {
        // At most 5000 turns, each one frame of audio and a real sleep of 1 ms that lets the other
        // thread get on. What these frames sound like is dropped.
        for (int frame = 0; frame < 5000 && !condition(); ++frame, Sleep(1))
            Run(FrameMilliseconds / 1000.0f);
        return condition();
    }

    static AkUniqueID Id(const char* name) { return AudioManager::GetIDFromString(name); }
    static AkPlayingID Post(const char* event) { return AudioManager::PostEventByName(event, Object); }
    static bool WasLogged(const std::string& text) { return s_log.find(text) != std::string::npos; }
    static void ClearLog() { s_log.clear(); }

    // Members are built in this order: m_bank refers into m_sound, and m_soundFolder is made from
    // m_folder, so each must stay below what it uses.
    TestFolder m_folder;
    SoundPackages m_sound;
    SoundBank& m_bank = m_sound.Bank("Global");

private:
    static void KeepLog(const char* format, ...)
    {
        // Longer messages are cut to 1023 characters, and WasLogged can't find the rest.
        char text[1024];
        va_list arguments;
        va_start(arguments, format);
        vsnprintf(text, sizeof text, format, arguments);
        va_end(arguments);
        s_log += text;
    }

    static inline std::string s_log;
    const std::string m_soundFolder = m_folder / SoundFolder;
    const std::span<const SearchPath> m_gameSearchPaths = FileMgr::GetSearchPaths();
    SearchPath m_searchPaths[1];
};
