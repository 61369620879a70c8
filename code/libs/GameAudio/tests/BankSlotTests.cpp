/*
 * Checks how sound banks come and go: the slots shared by the enemies' spell banks, those of the
 * footstep banks, and the music bank of the front end. The tests give the pretend sound data some
 * banks, call Start, and then ask the loaders for loads and unloads. These finish later, so Settle
 * has to run before the engine is asked what it holds. The verdict comes from the engine through
 * IsThere and not just from the loader's own books.
 */
#include "GameAudio/FEMusic.h"
#include "Spells/SpellType.h"
#include "tests/support/AudioTest.h"

namespace
{
class BankSlotTest : public AudioTest
{
protected:
    // Footstep requests are gathered and take effect here, so requests made with no Run or Settle
    // between them belong to one frame.
    void UpdateGame() override { AudioDataLoader::ApplyFootstepBanks(); }

    // With an event of its own id.
    void AddBank(AkUniqueID bank) { m_sound.Bank(bank).EventSound(bank, "World", Tone(400, 3)); }
    // AddBank gives the event the id of its bank, so preparing that event succeeds while the bank
    // is loaded and fails once it is gone.
    static bool IsThere(AkUniqueID bank)
    {
        return AK::SoundEngine::PrepareEvent(AK::SoundEngine::Preparation_Load, bank) == AK_Success;
    }

    // Until all that was asked for is done.
    void Settle()
    {
        // The update comes first so that gathered footstep requests are sent off. The prepare
        // request then queues behind them, and its callback tells that they are done. Its result
        // is ignored, so event 1 need not exist.
        Run(0.01f);
        bool isDone = false;
        AudioManager::PrepareEvent(1, true, &isDone, AK::SoundEngine::Preparation_Load,
                                   [](AkUniqueID, AKRESULT, AkMemPoolId, void* done)
                                   { *static_cast<bool*>(done) = true; });
        ASSERT_TRUE(Await([&] { return isDone; }));
    }
};
}

TEST_F(BankSlotTest, EnemiesShareFourSlotsAndCountTheirUses)
{
    const auto getBank = [](SpellType spell) { return SpellAudioBanks::Get(spell).m_enemy; };
    const SpellType spells[] = { SPELL_TORPEX, SPELL_DISARMIS, SPELL_IGNIVEX, SPELL_DOLORIX, SPELL_SAXIFEX };
    for (const SpellType spell : spells)
        AddBank(getBank(spell));
    Start();

    EXPECT_TRUE(AudioDataLoader::LoadSpellBank(SPELL_HOVRIN)) << "it has no bank, and takes no slot";
    EXPECT_FALSE(AudioDataLoader::LoadSpellBank(SPELL_VOLATILE_FLASK));
    // The first four fill the slots, so the fifth, SPELL_SAXIFEX, is refused.
    for (const SpellType spell : spells)
        EXPECT_EQ(AudioDataLoader::LoadSpellBank(spell), spell != SPELL_SAXIFEX);

    // A second use, while an earlier slot is free, leaves that one free.
    AudioDataLoader::UnloadSpellBank(SPELL_TORPEX);
    EXPECT_TRUE(AudioDataLoader::LoadSpellBank(SPELL_IGNIVEX));
    // This takes the slot that SPELL_TORPEX left. It would be refused if the second use of
    // SPELL_IGNIVEX had taken a slot of its own.
    EXPECT_TRUE(AudioDataLoader::LoadSpellBank(SPELL_SAXIFEX));
    // Two uses less one leaves one, so the bank has to stay until the second unload below.
    AudioDataLoader::UnloadSpellBank(SPELL_IGNIVEX);
    Settle();
    for (const SpellType spell : spells)
        EXPECT_EQ(IsThere(getBank(spell)), spell != SPELL_TORPEX) << spell;

    AudioDataLoader::UnloadSpellBank(SPELL_IGNIVEX);
    Settle();
    EXPECT_FALSE(IsThere(getBank(SPELL_IGNIVEX)));
}

TEST_F(BankSlotTest, TheFurthestFloorGivesWayButNeverThePlayers)
{
    for (AkUniqueID bank = 1; bank <= 6; ++bank)
        AddBank(bank);
    Start();
    const auto getLoaded = [&]
    {
        Settle();
        std::string loaded;
        for (AkUniqueID bank = 1; bank <= 6; ++bank)
        {
            // The loader's books and the engine have to agree at each settled moment.
            EXPECT_EQ(IsThere(bank), AudioDataLoader::IsBankLoaded(bank));
            loaded += IsThere(bank) ? std::to_string(bank) : "";
        }
        return loaded;
    };
    const auto step = [](AkUniqueID bank, float distance) {
        AudioDataLoader::RequestFootstepBank({ distance, 0, 0 }, bank, false);
    };

    AudioDataLoader::RequestFootstepBank({}, 1, true);
    step(2, 10);
    step(3, 30);
    step(4, 20);
    EXPECT_EQ(getLoaded(), "1234");
    // Bank 3 comes nearer, from 30 to 5, so bank 4 at 20 is now the furthest. Bank 5 takes its
    // place although it is further still, at 40, and so is itself the one that gives way to bank
    // 6.
    step(3, 5);
    step(5, 40);
    step(6, 1); // in the same frame, in the place of the one before
    EXPECT_EQ(getLoaded(), "1236");
}

TEST_F(BankSlotTest, TheMenusMusicPlaysOnceWheneverItIsStarted)
{
    SoundBank& menu = m_sound.Bank(FEMusic::Bank);
    menu.EventSound("Music_Frontend", "Music", Tone(400, 1, 0.2f)).Loop();
    menu.Event("Stop_FE_Music").Stop("Music_Frontend", 100);
    Start();
    const auto isInEngine = [] { return IsThere(Id("Music_Frontend")); };

    // Start is called while the load is still under way (0), when the engine has the bank but the
    // callback is not delivered (1), and when all is settled (2).
    for (const int moment : { 0, 1, 2 })
    {
        FEMusic::LoadBank();
        if (moment == 1) // the bank is in, and nobody has been told
            for (; !isInEngine(); SoundWorker::Step())
                AudioManager::Update();
        if (moment == 2)
            Settle();
        FEMusic::Start();
        Settle();
        // The level has to be that of a single tone of 0.2; a second start on top of the first
        // would change it.
        EXPECT_NEAR(Run(0.2f).GetLevel(400), 0.2f, 0.01f) << moment;
        FEMusic::UnloadBank();
        EXPECT_EQ(Run(0.3f).Last(0.1f).GetPeak(), 0);
        EXPECT_FALSE(isInEngine());
    }
}
