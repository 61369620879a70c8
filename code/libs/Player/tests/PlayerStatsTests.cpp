/*
 * Checks the counters and awards of PlayerStats without a running scene. The statistics are
 * global, so the fixture clears them around each test.
 */
#include "Player/PlayerStats.h"

#include "GameUtils/GameSettings.h"
#include "Spells/SpellType.h"
#include "tests/support/TestSupport.h"

class PlayerStatsTest : public testing::Test
{
protected:
    void SetUp() override { PlayerStats::Reset(); }
    void TearDown() override
    {
        // Writing the cleared values as well keeps these counts from reaching later tests through
        // the save data.
        PlayerStats::Reset();
        PlayerStats::WriteToSaveData();
    }

    // A reference to the live statistics, so it shows each change without being fetched again.
    const PlayerStatsData& m_stats = PlayerStats::Get();
};

TEST_F(PlayerStatsTest, DefeatsAreCountedByHowTheyCameAbout)
{
    // Two of the calls carry the blind fire flag, yet it is counted once, so combined flags do not
    // simply add up one by one. The null argument has to be accepted.
    PlayerStats::CountDefeat(nullptr, SPELL_IGNIVEX, DEFEAT_FROM_COVER | DEFEAT_BLIND_FIRE);
    PlayerStats::CountDefeat(nullptr, SPELL_NONE, DEFEAT_BLIND_FIRE | DEFEAT_RICOCHET);
    PlayerStats::CountDefeat(nullptr, SPELL_VOLATILE_FLASK, 0); // it has no counter
    EXPECT_EQ(std::tuple(m_stats.m_defeated, m_stats.m_defeatedBySpell[SPELL_IGNIVEX]), std::tuple(3, 1));
    EXPECT_EQ(
        std::tuple(m_stats.m_defeatedFromCover, m_stats.m_defeatedByBlindFire, m_stats.m_defeatedByRicochet),
        std::tuple(1, 1, 1));
}

TEST_F(PlayerStatsTest, TheSettingsKeepChaptersAndTheFirstAwards)
{
    PlayerStats::AwardAchievement(31);
    PlayerStats::AwardAchievement(48);
    EXPECT_TRUE(PlayerStats::HasAchievement(48));
    // Twelve chapters set twelve bits, 0xFFF, and the call that sets the last one returns true.
    // The chapter marked with 3 below must not alter that mask.
    for (int chapter = 0; chapter < 12; ++chapter)
        EXPECT_EQ(PlayerStats::MarkChapterComplete(chapter, 2), chapter == 11);
    EXPECT_FALSE(PlayerStats::MarkChapterComplete(0, 3));

    PlayerStats::Reset();
    PlayerStats::LoadFromSettings();
    EXPECT_EQ(std::tuple(m_stats.m_chapters[1], m_stats.m_chapters[2]), std::tuple(0, 0xFFF));
    // Award 31 comes back from the settings and 48 does not, although both were held before the
    // reset.
    for (int id = 0; id < 64; ++id)
        EXPECT_EQ(PlayerStats::HasAchievement(id), id == 31) << id;
}
