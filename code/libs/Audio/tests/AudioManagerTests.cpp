/*
 * Tests AudioManager on a running sound engine: bank loads that overlap or come from several
 * threads, the monitor's log output, and a start with too little memory. Each test begins its
 * engine with Start, and those that need sound or callbacks let time pass with Run or Await. The
 * load tests share s_loads, which CountLoad raises and each of them resets before its first
 * counted request.
 */
#include "Audio/AudioManager.h"

#include "tests/support/AudioTest.h"

#include <atomic>
#include <thread>

namespace
{
using AudioManagerTest = AudioTest;

std::atomic<int> s_loads;

void CountLoad(AkUniqueID, AKRESULT, AkMemPoolId, void*)
{
    ++s_loads;
}
}

TEST_F(AudioManagerTest, ALoadUnderWayIsNotRepeatedAndThereAreAtMost25)
{
    Start();
    s_loads = 0;
    // Asks for each bank twice in a row. The second call succeeds too but adds no load of its own,
    // so 50 calls lead to 25 callbacks.
    for (AkUniqueID bank = 1; bank <= 25; ++bank)
        for (int twice = 0; twice < 2; ++twice)
            EXPECT_EQ(AudioManager::LoadBank(bank, AK_DEFAULT_POOL_ID, true, CountLoad), AK_Success);
    // With 25 loads under way there is no room for bank 26. The refused call must not reach the
    // callback either, or the count below would be 26.
    EXPECT_EQ(AudioManager::LoadBank(26, AK_DEFAULT_POOL_ID, true, CountLoad), AK_Fail);
    Run(0.05f);
    EXPECT_EQ(s_loads, 25);

    // None of them was there, and none is under way any longer.
    EXPECT_EQ(AudioManager::LoadBank(1, AK_DEFAULT_POOL_ID, false), AK_FileNotFound);
}

// The main thread, the loading thread and the worker all change the list of routes.
TEST_F(AudioManagerTest, BanksComeAndGoOnThreeThreadsAtOnce)
{
    // Bank n holds event 100 + n. The loader thread uses banks 1 to 4 and the main thread 5 to 8,
    // so neither unloads a bank of the other.
    for (AkUniqueID bank = 1; bank <= 8; ++bank)
        m_sound.Bank(bank).EventSound(100 + bank, "World", Tone(400, 0.05f, 0));
    Start();
    SoundWorker::Start();
    // Taken before the first load, to be compared once all banks are gone again.
    const std::uint32_t used = AK::MemoryMgr::GetPoolMemoryUsed(AK_DEFAULT_POOL_ID).m_used;

    std::atomic<int> failures = 0;
    std::atomic<bool> isDone = false;
    std::thread loader(
        [&]
        {
            for (AkUniqueID round = 0; round < 300; ++round)
            {
                failures += AudioManager::LoadBank(1 + round % 4, AK_DEFAULT_POOL_ID, false) != AK_Success;
                // Posts the event of the bank just loaded, so that the unload that follows meets a
                // bank in use.
                AK::SoundEngine::PostEvent(101 + round % 4, Object);
                failures += AudioManager::UnloadBank(1 + round % 4, false) != AK_Success;
            }
            isDone = true;
        });
    s_loads = 0;
    int requested = 0;
    for (; !isDone; ++requested, Sleep(1))
    {
        AudioManager::LoadBank(5 + requested % 4, AK_DEFAULT_POOL_ID, true, CountLoad);
        AudioManager::Update();
        AudioManager::UnloadBank(5 + requested % 4, true);
    }
    loader.join();
    SoundWorker::Stop();

    EXPECT_EQ(failures, 0);
    // Loads may still be under way when the loop ends. Waiting for one callback per request also
    // has to come before the memory check, as an unfinished load could still hold memory.
    EXPECT_TRUE(Await([&] { return s_loads == requested; }));
    EXPECT_EQ(AK::MemoryMgr::GetPoolMemoryUsed(AK_DEFAULT_POOL_ID).m_used, used);
}

TEST_F(AudioManagerTest, TheMonitorBoundsALongMessageAndFollowsItsLevel)
{
    Start();
    AK::Monitor::PostString(std::string(2000, 'x').c_str(), AK::Monitor::ErrorLevel_Error);
    EXPECT_TRUE(WasLogged("xxx [errorCode = 2, objectID = 4294967295, playbackID = 0]\n"));

    AK::Monitor::PostString("quiet", AK::Monitor::ErrorLevel_Message);
    // Both messages have the same error level; only the switch changes between them, so just the
    // second may reach the log.
    g_audioSwitches.m_monitorLevel = 3;
    AK::Monitor::PostString("loud", AK::Monitor::ErrorLevel_Message);
    g_audioSwitches = {};
    EXPECT_TRUE(!WasLogged("quiet") && WasLogged("AK Message: loud"));
}

TEST_F(AudioManagerTest, AStartWithoutMemoryLeavesAudioOffAndEverythingHarmless)
{
    // Leaves only 4096 bytes of the largest free block, too little for Start to bring audio up. It
    // is held until the last check, so that no later call finds memory either.
    void* const ballast =
        MemMgr::Alloc(16, MemMgr::GetLargestFreeBlock(HEAP_AUDIO) - 4096, "Ballast", HEAP_AUDIO);
    m_bank.EventSound("Beep", "World", Tone(400, 0.2f));
    Start();
    EXPECT_FALSE(AudioManager::IsOn());
    EXPECT_EQ(Post("Beep"), 0u);
    EXPECT_FALSE(AudioDataLoader::LoadBankRefCounted(1, AUDIO_POOL_ALLY_SPELLS));
    EXPECT_EQ(Run(0.05f).GetPeak(), 0);
    MemMgr::Free(ballast, HEAP_AUDIO);
}
