/*
 * Tests how banks are loaded, refused, queued and unloaded, also while their sounds play or the
 * engine ends. The fixture builds a small bank in memory; LoadBytes writes a given form of it to
 * disk under the bank's own id and loads it, so a test can damage any word first. Note is the
 * callback for queued requests and appends each result to the list passed as its cookie, which
 * keeps the order in which they finished.
 */
#include "SoundEngine/BankFormat.h"
#include "tests/support/AudioTest.h"

#include <random>

namespace
{
class BankTest : public AudioTest
{
protected:
    BankTest()
    {
        // The event plays a switch whose row for any value leads to the sound, so playing it
        // passes through the actions, choices, sounds and markers of the bank.
        m_extra.Bus("Own", "Master").Volume("Level", 1);
        m_extra.Sound("Beep", "Own", Tone(400, 0.01f)).Marker(0, "label");
        m_extra.Switch("Choice", "Group", { { Any, "Beep" } });
        m_extra.Event("Beep").Play("Choice");
    }

    AKRESULT LoadBytes(const std::vector<std::byte>& bytes)
    {
        SaveSoundFile(m_folder / "", std::to_string(m_extra.GetId()) + ".bnk", bytes);
        return AudioManager::LoadBank(m_extra.GetId(), AK_DEFAULT_POOL_ID, false);
    }

    static void Note(AkUniqueID id, AKRESULT result, AkMemPoolId, void* notes)
    {
        static_cast<Notes*>(notes)->emplace_back(id, result);
    }

    using Notes = std::vector<std::pair<AkUniqueID, AKRESULT>>;
    SoundBank m_extra{ "Extra" };
};

std::uint32_t& WordAt(std::vector<std::byte>& bytes, std::size_t offset)
{
    // A reference into the bytes, so assigning to it patches the bank in place. Four bytes must
    // follow the offset.
    return reinterpret_cast<std::uint32_t&>(bytes[offset]);
}
}

TEST_F(BankTest, ADamagedBankIsRefusedByNameAndCostsNothing)
{
    Start();
    const std::vector<std::byte> good = m_extra.GetBytes();
    const BankHeader header = *reinterpret_cast<const BankHeader*>(good.data());
    // Taken before the damaged loads, so the comparison after them shows whether a refused bank
    // left memory behind.
    const std::uint32_t used = AK::MemoryMgr::GetPoolMemoryUsed(AK_DEFAULT_POOL_ID).m_used;
    // Each case spoils one word of an otherwise good bank. The largest values also catch sums done
    // in 32 bits: 0xFFFFFFFC plus 8 wraps to 4, which would seem to lie inside the file. The
    // counts of 2 reach one past the single marker and the single action.
    const struct
    {
        std::size_t offset;
        std::uint32_t value;
    } cases[] = {
        { offsetof(BankHeader, m_tag), 0 },
        { offsetof(BankHeader, m_version), 2 },
        { offsetof(BankHeader, m_events.m_offset), 0xFFFFFFFC },
        { offsetof(BankHeader, m_actions.m_count), 0x10000000 }, // times its size, 0 in 32 bits
        { header.m_sounds.m_offset + offsetof(BankSound, m_waveSize), 0xFFFFFFFF },
        { header.m_sounds.m_offset + offsetof(BankSound, m_markerCount), 2 },
        { header.m_markers.m_offset + offsetof(BankMarker, m_labelOffset), 1 << 20 },
        { header.m_choices.m_offset + offsetof(BankChoice, m_firstRow), 0xFFFFFFFF },
        { header.m_events.m_offset + offsetof(BankEvent, m_actionCount), 2 },
    };
    for (const auto& c : cases)
    {
        std::vector<std::byte> bytes = good;
        WordAt(bytes, c.offset) = c.value;
        EXPECT_EQ(LoadBytes(bytes), AK_InvalidFile) << c.offset;
    }
    // An empty file, one cut off within the header and one that lacks its last byte.
    for (const std::size_t size : { std::size_t(0), std::size_t(10), good.size() - 1 })
        EXPECT_EQ(LoadBytes({ good.begin(), good.begin() + size }), AK_InvalidFile) << size;
    EXPECT_TRUE(WasLogged("Bank " + std::to_string(Id("Extra")) + ".bnk is refused"));
    EXPECT_EQ(AK::MemoryMgr::GetPoolMemoryUsed(AK_DEFAULT_POOL_ID).m_used, used);

    // The refused loads must not have left the id taken. The good bank is loaded twice more, as
    // the first refusal must not disturb the loaded one either.
    EXPECT_EQ(LoadBytes(good), AK_Success);
    EXPECT_EQ(LoadBytes(good), AK_BankAlreadyLoaded);
    EXPECT_EQ(LoadBytes(good), AK_BankAlreadyLoaded);
}

TEST_F(BankTest, WhateverIsAcceptedCanBePlayed)
{
    Start();
    const std::vector<std::byte> good = m_extra.GetBytes();
    // Seeded by default, so each run tries the same values and a failure can be repeated.
    std::minstd_rand random;
    // Every word of its tables and of its sound's header.
    for (std::size_t offset = 0; offset < good.size() - 400; offset += 4)
        for (const std::uint32_t value : { 0u, 1u, 0xFFFFFFFFu, std::uint32_t(random()) })
        {
            std::vector<std::byte> bytes = good;
            WordAt(bytes, offset) = value;
            // Refusing the bank is as good as accepting it. Nothing is expected of what is heard:
            // the test passes if playing and unloading do no harm.
            if (LoadBytes(bytes) != AK_Success)
                continue;
            AK::SoundEngine::PostEvent(Id("Beep"), Object, AK_Marker, NullFunc);
            Run(0.03f);
            // Frees the id for the next value.
            AudioManager::UnloadBank(m_extra.GetId(), false);
        }
}

TEST_F(BankTest, QueuedRequestsFinishInOrderAndWithinTheirPool)
{
    m_sound.Bank("Extra") = m_extra;
    m_sound.Bank("Large").Sound("Long", "World", Tone(400, 1));
    Start();
    // Room for the small bank, but not for a tone of one second, so the load of the large one has
    // to fail.
    const AkMemPoolId pool = AK::MemoryMgr::CreatePool(10'000, 1024, AkMalloc, 2048);
    using namespace AK::SoundEngine;
    Notes notes;
    Notes cancelled;
    LoadBank(Id("Extra"), Note, &notes, pool);
    PrepareEvent(Preparation_Load, Id("Beep"), Note, &notes);
    PrepareEvent(Preparation_Load, Id("Beep"), Note, &cancelled);
    LoadBank(Id("Large"), Note, &notes, pool);
    LoadBank(Id("Absent"), Note, &notes, pool);
    // The event prepared after this must fail, which shows that requests are carried out in the
    // order they were queued.
    UnloadBank(Id("Extra"), Note, &notes);
    PrepareEvent(Preparation_Load, Id("Beep"), Note, &notes);
    CancelBankCallbackCookie(&cancelled);

    // Seven requests were queued, but one had its callback cancelled, so six results arrive.
    ASSERT_TRUE(Await([&] { return notes.size() == 6; }));
    EXPECT_EQ(notes, (Notes{ { Id("Extra"), AK_Success },
                             { Id("Beep"), AK_Success },
                             { Id("Large"), AK_Fail },
                             { Id("Absent"), AK_FileNotFound },
                             { Id("Extra"), AK_Success },
                             { Id("Beep"), AK_Fail } }));
    EXPECT_TRUE(cancelled.empty());
    // One bank was unloaded and the others never loaded, so nothing may remain in the pool.
    EXPECT_EQ(AK::MemoryMgr::GetPoolMemoryUsed(pool).m_used, 0u);
}

TEST_F(BankTest, UnloadingStopsItsSoundsButLetsAFadeFinish)
{
    SoundBank& music = m_sound.Bank("Music");
    // Both sounds loop, so neither falls silent merely because it reached its end.
    music.EventSound("Cut", "Music", Tone(300, 1)).Loop();
    music.EventSound("Fading", "Music", Tone(500, 1)).Loop();
    Start();
    Post("Cut");
    Post("Fading");
    Run(0.1f);
    const std::uint32_t used = MemMgr::GetUsed(HEAP_AUDIO);
    AudioManager::StopEvent(Id("Fading"), Object, 500);
    AudioManager::UnloadBank(Id("Music"), false);

    // Recorded within the fade of 500 ms: the fading tone must still be heard, the other not.
    const Recording heard = Run(0.3f);
    EXPECT_TRUE(heard.Has(500) && !heard.Has(300));
    // The event is gone at once, even while a sound of its bank is still fading.
    EXPECT_EQ(Post("Cut"), 0u);
    Run(0.3f);
    // By now 600 ms have passed and the fade is over, so the bank's samples, which the fading
    // voice still needed, must have been freed.
    EXPECT_LT(MemMgr::GetUsed(HEAP_AUDIO), used - 80'000);
}

TEST_F(BankTest, TheEngineMayEndWhileALooseBankIsRead)
{
    m_extra.SaveLoose(m_folder / "");
    Start();
    AudioManager::LoadBank(m_extra.GetId(), AK_DEFAULT_POOL_ID, true);
    // A single step takes up the request before the engine is stopped.
    SoundWorker::Step();
    Stop();
    // Windows normally refuses to delete a file that is still open, so the removal shows that
    // stopping has closed it.
    EXPECT_TRUE(std::filesystem::remove(m_folder / SoundFolder + std::to_string(m_extra.GetId()) + ".bnk"))
        << "it is closed";
}
