/*
 * Checks what items do once the hero has them: potions, flasks, spell instructions, random rewards
 * and newspapers. HeroItemScene describes items in its yard and looks at the hero and his
 * inventory. HeroFindScene works through the pause menu instead, because a newspaper counts as
 * found when the menu lets it be read. Several scenes enter the place again, let him die or
 * restart the program, to tell what lasts from what is lost.
 */
#include "Entity/HealthVignette.h"
#include "Game/tests/MenuSceneTest.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/tests/HeroSceneTest.h"
#include "SampleData/Content/Props.h"
#include "SampleData/Content/Regions.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <set>

class HeroItemScene : public HeroSceneTest
{
protected:
    HeroItemScene() { m_yard.Floor(30, 30).Hero({}); }

    LevelData::Node& DescribeItem(const char* name, const char* type)
    {
        // The item's name serves as its text as well. The node is returned so that a scene can
        // chain further properties to it.
        return m_yard.Add(name).Set("PickupType", type).SetText("PickupStr", name);
    }
    static int Count(int type, const char* name)
    {
        return InventoryMgr::GetItemCount(type, name, Hero().m_pInventory);
    }

    Location m_yard;
};

TEST_F(HeroItemScene, PotionsActAtOnce)
{
    DescribeItem("Tonic", "Potion").Set("EntityType", "VigourTonic").Set("Value", 70.0f);
    DescribeItem("Luck", "Potion").Set("EntityType", "FortunFortunel");
    Enter(m_yard);
    // With 100 missing, the first tonic of 70 leaves 30 missing, and the second would overshoot by
    // 40 but stops at the maximum.
    Hero().m_health = Hero().m_maximumHealth - 100;
    Hero().AddInventoryItem(1, ITEM_POTION, "Tonic");
    EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth - 30);
    Hero().AddInventoryItem(1, ITEM_POTION, "Tonic");
    EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth);

    Hero().AddInventoryItem(1, ITEM_POTION, "Luck");
    EXPECT_EQ(Hero().m_timedMode.m_state, TIMED_MODE_STARTING);
    // The mode lasts about 20 s: it is still on after 19 and has to be off after 20.1.
    Run(19);
    EXPECT_EQ(Hero().m_timedMode.m_state, TIMED_MODE_ON);
    EXPECT_TRUE(Exists("FX_Luck"));
    Run(1.1f);
    EXPECT_EQ(Hero().m_timedMode.m_state, TIMED_MODE_OFF);
    EXPECT_TRUE(!Exists("FX_Luck") && Exists("FX_LuckEnds") && WasHeard("Play_TimedMode_Off"));
}

TEST_F(HeroItemScene, AHealingPotionClearsTheView)
{
    DescribeItem("Elixir", "Potion").Set("EntityType", "ElixirOfLife").Set("Value", 1000.0f);
    AddPickup(m_yard.m_pack, m_yard.m_level, "Bottle", "Elixir", { 0, 0, 4 });
    Enter(m_yard);
    // Without recharging, the potion alone can clear the view.
    Hero().m_healthRechargeRate = 0;
    Hero().m_health = Hero().m_maximumHealth / 4;
    Run(1);
    EXPECT_GT(HealthVignette::GetCurrent()->m_strength, 0.5f);
    HoldFor('W', 2);
    EXPECT_EQ(HealthVignette::GetCurrent()->m_strength, 0);

    EXPECT_FALSE(Exists("Bottle"));
    // The same place, entered afresh. A potion lies there again, unlike the scroll and the
    // newspaper in the scenes below.
    Enter();
    Step(2);
    EXPECT_TRUE(Exists("Bottle")) << "it is no find that is made once";
}

TEST_F(HeroItemScene, ThrownPotionsLastAsLongAsHisStock)
{
    // Two items of one entity type feed the same spell, so 1 and 2 of them make three throws.
    DescribeItem("Flask", "Potion").Set("EntityType", "VolatileFlask");
    DescribeItem("TwoFlasks", "Potion").Set("EntityType", "VolatileFlask");
    Enter(m_yard);
    Hero().m_invulnerable = true;
    Hero().AddInventoryItem(1, ITEM_POTION, "Flask");
    Hero().AddInventoryItem(2, ITEM_POTION, "TwoFlasks");
    Hero().m_spellToSelect = SPELL_VOLATILE_FLASK;
    for (int thrown = 0; thrown < 3; ++thrown)
    {
        EXPECT_TRUE(Hero().KnowsSpell(SPELL_VOLATILE_FLASK));
        Click(MouseButton::Left);
        // Time for the throw to end before the next click.
        Run(5);
        EXPECT_EQ(Hero().GetLastCastSpellType(), SPELL_VOLATILE_FLASK);
    }
    EXPECT_FALSE(Hero().KnowsSpell(SPELL_VOLATILE_FLASK));
    EXPECT_EQ(Count(ITEM_POTION, "Flask") + Count(ITEM_POTION, "TwoFlasks"), 0);
}

TEST_F(HeroItemScene, InstructionsTeachASpell)
{
    DescribeItem("Blasting", "SpellInstructions").Set("Spell", "Ignivex_Aldren");
    AddPickup(m_yard.m_pack, m_yard.m_level, "Scroll", "Blasting", { 0, 0, 4 });
    Enter(m_yard);
    // He does not know Ignivex yet, so the key has to leave Torpex in place. The same key selects
    // Ignivex once he has read the scroll.
    Press('4');
    EXPECT_EQ(Hero().m_loadout.m_current.m_type, SPELL_TORPEX);

    PutAt({ 0, 0, 4 });
    Run(1);
    EXPECT_TRUE(CeFrontEndMgr::FindTopInputScreen());
    TakePicture("hero_learns");
    // The pickup opens a screen that takes the input, and it has to be closed before the keys
    // reach him again.
    Press(VK_RETURN);
    Run(1);
    Press('4');
    EXPECT_EQ(Hero().m_loadout.m_current.m_type, SPELL_IGNIVEX);

    Enter(); // the place, anew
    EXPECT_FALSE(Exists("Scroll"));
    EXPECT_TRUE(Hero().KnowsSpell(SPELL_IGNIVEX));
}

TEST_F(HeroItemScene, ARewardIsDrawnFromTheItemsThatExist)
{
    DescribeItem("Tonic", "Potion");
    DescribeItem("Herb", "Farmable");
    // No item called Missing is described, so it must never be drawn.
    m_yard.Add("Loot").SetItems("Pickup", { "Tonic", "Missing", "Herb" });
    Enter(m_yard);

    NameKey name;
    int type = ITEM_NONE;
    InventoryMgr::InitItemLists();
    // With lists that are still empty a draw fails, and that must be reported rather than yield a
    // name.
    EXPECT_FALSE(InventoryMgr::PickRandomItem(&name, &type));
    InventoryMgr::GatherPickups(*LevelMgr::FindActiveNamedData("Loot"));
    std::set<std::pair<std::string, int>> drawn;
    // Thirty draws give both items their chance to come up. The set drops repeats, and a failed
    // draw ends the loop early.
    for (int i = 0; i < 30 && InventoryMgr::PickRandomItem(&name, &type); ++i)
        drawn.emplace(name.GetText(), type);
    InventoryMgr::FreeItemLists();
    EXPECT_EQ(drawn, (decltype(drawn){ { "Tonic", ITEM_POTION }, { "Herb", ITEM_FARMABLE } }));
}

class HeroFindScene : public MenuSceneTest
{
protected:
    static Player& Hero() { return *PlayerMgr::GetFirstPlayer(); }

    void ExpectToRead(bool isFound) const
    {
        Run(0.5f);
        Pause();
        // The row can be chosen in either case, but the newspaper's screen opens only when it has
        // been found.
        ChooseInTurn({ "Finds", "The Daily Augurist", "Row 1" });
        EXPECT_EQ(GetTopScreen() == "News2_Screen", isFound);
        // The number of open screens depends on the outcome above, so it goes back until the game
        // is playing, at most five times.
        for (int page = 0; page < 5 && Game::GetState() != GAME_PLAYING; ++page)
            Back();
    }

    static void DieAndComeBack()
    {
        // Kept before his death, because Hero() will mean the newcomer afterwards.
        const GDBHandle first = Hero().m_handle;
        Hero().m_health = 0;
        ASSERT_TRUE(
            RunUntil([&] { return !PlayerMgr::FindPlayer(first) && PlayerMgr::GetCurrentPlayer(); }, 20));
    }
};

TEST_F(HeroFindScene, ANewspaperFromAChestIsListedAlsoAfterDeathAndTheEndOfTheProgram)
{
    Location yard;
    // The wall is close enough for cover, and the chest stands beside it, so the same key could
    // serve both.
    yard.Floor(30, 30).Hero({}).Wall({ 0, 0, 1.6f }, { 4, 1.1f, 0.5f });
    AddChest(yard.m_pack, yard.m_level, "Chest", "DailyAugurist_1", { 0.8f, 0, 0.9f });
    AddCheckpoint(yard.m_level, "Checkpoint", { 0, 0, -4 }, { 8, 3, 2 });
    Enter(yard);
    ExpectToRead(false);
    // Two presses are needed: the first leaves his experience at 0, and the second brings it to
    // 25. Neither may take him into cover.
    for (const int experience : { 0, 25 })
    {
        Press(VK_SPACE);
        Run(1);
        EXPECT_FALSE(Hero().IsInCover()) << "the press was the chest's";
        EXPECT_EQ(Hero().m_experience, experience);
    }
    // With the chest done, the key is free for cover again.
    EXPECT_TRUE(Hero().m_cover.m_iconWanted);
    ExpectToRead(true);

    Hero().AddInventoryItem(1, ITEM_FARMABLE, "Herb");
    Hold('S');
    Run(1.5f);
    Release('S');
    // He must not die while the checkpoint is still being saved.
    ASSERT_TRUE(RunUntil([] { return !SaveMgr::IsBusy(); }));
    DieAndComeBack();
    ExpectToRead(true);

    StartAgain();
    Choose("Continue");
    ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetCurrentPlayer() != nullptr; }));
    ExpectToRead(true);
    // The herb is not restored, although he had it at the checkpoint. The newspaper is, so the two
    // are not kept alike.
    EXPECT_EQ(InventoryMgr::GetItemCount(ITEM_FARMABLE, "Herb", Hero().m_pInventory), 0);
    Enter();
    ExpectToRead(false); // in a new game
}

TEST_F(HeroFindScene, ANewspaperFromTheGroundStaysListedThoughNoCheckpointFollowed)
{
    Location yard;
    yard.Floor(30, 30).Hero({});
    AddPickup(yard.m_pack, yard.m_level, "Paper", "DailyAugurist_1", { 0, 0, 4 });
    Enter(yard);
    ExpectToRead(false);
    Hold('W');
    ASSERT_TRUE(RunUntil([] { return !Exists("Paper"); }, 3));
    Release('W');
    ExpectToRead(true);
    // He has passed no checkpoint, so the find has to outlast his death by itself, and the paper
    // must not lie on the ground again.
    DieAndComeBack();
    ExpectToRead(true);
    EXPECT_FALSE(Exists("Paper"));
}

TEST_F(HeroItemScene, HeDoesNotWalkIntoAChest)
{
    AddChest(m_yard.m_pack, m_yard.m_level, "Chest", "DailyAugurist_1", { 0, 0, 3 });
    Enter(m_yard);
    // On open floor two seconds would take him well past the chest at z = 3.
    HoldFor('W', 2);
    EXPECT_LT(Where().z, 2.4f);
}
