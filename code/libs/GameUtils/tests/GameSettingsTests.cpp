/*
 * Checks the rules that GameSettings keeps for its values: the levels of aim assist that a
 * difficulty allows, the player's health when the difficulty changes, the limited lists of
 * pickups, keys and challenge results, and the repair of a damaged block. Each test starts with
 * default settings.
 */
#include "GameUtils/GameSettings.h"

#include "Base/MemMgr.h"
#include "GameSys/Input.h"
#include "GameUtils/Difficulty.h"
#include "Player/PlayerMgr.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <limits>

class GameSettingsTest : public testing::Test
{
protected:
    void SetUp() override
    {
        Input::InitDefaults();
        m_settings.SetDefaults();
    }

    GameSettings m_settings;
};

TEST_F(GameSettingsTest, AimAssistFollowsTheDifficulty)
{
    // The difficulty is the lowest level allowed and 2 the highest, and a step past either end
    // wraps round. On difficulty 1 a step down from 1 therefore gives 2, not 0, and on difficulty
    // 2 the level can't change. The switches are those after the last step: level 1 turns on the
    // first and third, level 2 none.
    const struct
    {
        int difficulty;
        int step;
        int levels[3]; // before, and after one and two steps
        int switches[3];
    } cases[] = {
        { 0, 1, { 0, 1, 2 }, { 0, 0, 0 } },
        { 0, -1, { 0, 2, 1 }, { 1, 0, 1 } },
        { 1, -1, { 1, 2, 1 }, { 1, 0, 1 } },
        { 2, 1, { 2, 2, 2 }, { 0, 0, 0 } },
    };
    for (const auto& c : cases)
    {
        m_settings.SetDifficulty(c.difficulty);
        EXPECT_EQ(m_settings.GetAimAssistSwitch2(), c.difficulty == 0);
        for (int i = 0; i < 3; ++i)
        {
            EXPECT_EQ(m_settings.m_aimAssistLevel, c.levels[i]) << c.difficulty << " " << c.step << " " << i;
            // Two steps give the three levels of a row, so the last round only compares.
            if (i < 2)
                m_settings.StepAimAssistLevel(c.step);
        }
        EXPECT_EQ(m_settings.m_aimAssist1, c.switches[0]);
        EXPECT_EQ(m_settings.m_aimAssist2, c.switches[1]);
        EXPECT_EQ(m_settings.m_aimAssist3, c.switches[2]);
    }
}

// The player has 30 of 40, which is 0.75, and must have the same share of the new maximum.
TEST_F(GameSettingsTest, AnotherDifficultyKeepsThePlayersShareOfHealth)
{
    MemMgr::Init();
    MemMgr::CreateHeap(1 << 20, HEAP_MISSION, "MISSION HEAP");
    PlayerMgr::Init();
    Player player = {};
    player.m_health = 30;
    player.m_maximumHealth = 40;
    GDBHandle handle;
    // The list refers to the two locals, so PlayerMgr is shut down before they go.
    PlayerMgr::GetPlayers().PushBack({ &handle, &player, 0 });
    m_settings.SetDifficulty(2);
    EXPECT_EQ(player.m_maximumHealth, GetDifficultySettings().m_playerHealth);
    EXPECT_EQ(player.m_health, GetDifficultySettings().m_playerHealth * 0.75f);
    PlayerMgr::Shutdown();
    MemMgr::Shutdown();
}

TEST_F(GameSettingsTest, PickupsAndKeysFillTheirSlotsOnce)
{
    for (int i = 0; i < GameSettings::PickupCount; ++i)
        EXPECT_TRUE(m_settings.MarkPickupFound(("pickup" + std::to_string(i)).c_str()));
    m_settings.m_pickupsChanged = 0;
    // Names are compared without case, so this is the known pickup7. It counts as found although
    // the list is full, and since nothing is written the change counter stays at 0.
    EXPECT_TRUE(m_settings.MarkPickupFound("PICKUP7"));
    EXPECT_FALSE(m_settings.MarkPickupFound("one more"));
    EXPECT_EQ(m_settings.m_pickupsChanged, 0);
    EXPECT_TRUE(m_settings.IsPickupFound("pickup59"));
    EXPECT_FALSE(m_settings.IsPickupFound("one more"));
    m_settings.m_pickups[3] = 0;
    EXPECT_FALSE(m_settings.IsPickupFound("pickup59")) << "an empty slot ends the list";

    // The result tells whether the key was there before, the reverse of MarkPickupFound, where
    // true means that the pickup is now on record.
    EXPECT_FALSE(m_settings.AddUnlockedKey(77));
    EXPECT_TRUE(m_settings.AddUnlockedKey(77));
    // These 31 keys and the 77 fill the 32 slots, so 200 is not stored and is still unknown at the
    // second call.
    for (std::uint32_t key = 100; key < 131; ++key)
        EXPECT_FALSE(m_settings.AddUnlockedKey(key));
    EXPECT_FALSE(m_settings.AddUnlockedKey(200));
    EXPECT_FALSE(m_settings.AddUnlockedKey(200)) << "found no room the first time";
}

TEST_F(GameSettingsTest, ChallengesKeepTheirFiveLowestResults)
{
    // The results add up in one row, sorted upwards, with -1 for a free place. Equal values are
    // kept side by side. In a full row 61 is refused as it is above the last, 60, while the second
    // 50 equals the last and counts as kept although the row looks the same.
    const struct
    {
        int value;
        bool kept;
        int row[5];
    } cases[] = {
        { 50, true, { 50, -1, -1, -1, -1 } }, { 20, true, { 20, 50, -1, -1, -1 } },
        { 40, true, { 20, 40, 50, -1, -1 } }, { 40, true, { 20, 40, 40, 50, -1 } },
        { 60, true, { 20, 40, 40, 50, 60 } }, { 61, false, { 20, 40, 40, 50, 60 } },
        { 30, true, { 20, 30, 40, 40, 50 } }, { 50, true, { 20, 30, 40, 40, 50 } },
        { 10, true, { 10, 20, 30, 40, 40 } },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(m_settings.RecordChallengeResult(12, c.value), c.kept) << c.value;
        EXPECT_TRUE(std::equal(c.row, c.row + 5, m_settings.m_challengeResults[12])) << c.value;
    }
    // Challenge numbers start at 1 and end at 12, and are used directly as the row index.
    EXPECT_FALSE(m_settings.RecordChallengeResult(0, 1));
    EXPECT_FALSE(m_settings.RecordChallengeResult(13, 1));
}

TEST_F(GameSettingsTest, ABrokenBlockFromAFileIsRepaired)
{
    GameSettings defaults;
    defaults.SetDefaults();
    // Starts as a copy of the defaults so that the comparison of bytes below sees only what Repair
    // left different.
    GameSettings broken = defaults;
    broken.m_lookSensitivity = std::numeric_limits<float>::quiet_NaN();
    broken.m_aimAssistLevel = -1;
    broken.m_brightness = -7;
    broken.m_musicVolume = broken.m_speechVolume = broken.m_effectsVolume = 1e30f;
    broken.m_subtitles = 5;
    broken.m_speakerMode = -1;
    broken.m_difficulty = 3;
    broken.m_keys[0] = 100000;
    broken.m_mouseControls[7] = -3;
    broken.Repair();
    EXPECT_EQ(memcmp(&broken, &defaults, sizeof broken), 0);

    // Values that are unusual but within range have to survive: brightness 0 stays, while -7 above
    // was replaced.
    GameSettings chosen = defaults;
    chosen.m_keys[0] = 'Q';
    chosen.m_speakerMode = 2;
    chosen.m_brightness = 0;
    GameSettings repaired = chosen;
    repaired.Repair();
    EXPECT_EQ(memcmp(&chosen, &repaired, sizeof chosen), 0);
}
