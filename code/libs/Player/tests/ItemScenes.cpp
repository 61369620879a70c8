#include "Entity/Locator.h"
#include "Game/FrontEnd.h"
#include "Game/Game.h"
#include "InteractionMgr/InteractionMgr.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/tests/HeroSceneTest.h"
#include "ceFrontEnd/CeFrontEndMgr.h"

#include <set>

class HeroItemScene : public HeroSceneTest
{
protected:
    HeroItemScene() { m_yard.Floor(30, 30).Hero({}); }

    LevelData::Node& DescribeItem(const char* name, const char* type)
    {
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
    Hero().m_health = Hero().m_maximumHealth - 100;
    Hero().AddInventoryItem(1, ITEM_POTION, "Tonic");
    EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth - 30);
    Hero().AddInventoryItem(1, ITEM_POTION, "Tonic");
    EXPECT_EQ(Hero().m_health, Hero().m_maximumHealth);

    Hero().AddInventoryItem(1, ITEM_POTION, "Luck");
    EXPECT_EQ(Hero().m_timedMode.m_state, TIMED_MODE_STARTING);
    Run(19);
    EXPECT_EQ(Hero().m_timedMode.m_state, TIMED_MODE_ON);
    EXPECT_TRUE(Exists("FX_Luck"));
    Run(1.1f);
    EXPECT_EQ(Hero().m_timedMode.m_state, TIMED_MODE_OFF);
    EXPECT_TRUE(!Exists("FX_Luck") && Exists("FX_LuckEnds") && WasHeard("Play_TimedMode_Off"));
}

TEST_F(HeroItemScene, ThrownPotionsLastAsLongAsHisStock)
{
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
        Run(5);
        EXPECT_EQ(Hero().GetLastCastSpellType(), SPELL_VOLATILE_FLASK);
    }
    EXPECT_FALSE(Hero().KnowsSpell(SPELL_VOLATILE_FLASK));
    EXPECT_EQ(Count(ITEM_POTION, "Flask") + Count(ITEM_POTION, "TwoFlasks"), 0);
}

TEST_F(HeroItemScene, ANewspaperThatHeTakesOutlastsTheProgram)
{
    DescribeItem("Augurist_2", "DailyAugurist");
    m_yard.Wall({ 0, 0, 1.5f }, { 4, 1.1f, 0.5f }).Entity("Stand", "Locator", { 0, 0, 0.8f });
    Enter(m_yard);
    const Locator& stand = *Find<Locator>("Stand");
    Interactable offer = { .m_type = IT_COLLECT,
                           .m_pPosition = stand.m_worldMatrix.GetTranslationAddress(),
                           .m_radius = 1,
                           .m_pfnOnActivate = [](void*)
                           { Hero().AddInventoryItem(1, ITEM_NEWSPAPER, "Augurist_2"); } };
    InteractionMgr::Register(&stand.m_handle, &offer);
    Step();
    Press(VK_SPACE);
    InteractionMgr::Unregister(&stand.m_handle);
    EXPECT_FALSE(Hero().IsInCover()); // the press was the offer's
    Step();
    EXPECT_TRUE(Hero().m_cover.m_iconWanted);
    EXPECT_EQ(Hero().m_experience, 25);

    Hero().AddInventoryItem(1, ITEM_FARMABLE, "Herb");
    Game::SaveProgress(true);
    ASSERT_TRUE(RunUntil([] { return !SaveMgr::IsBusy(); }));
    Restart();
    g_frontEndFlow.m_leave = g_missionRequests.m_loadSave = true; // what "Continue" does
    Game::SetState(GAME_PLAYING);
    ASSERT_TRUE(RunUntil([] { return PlayerMgr::GetCurrentPlayer() != nullptr; }));
    Run(0.5f);
    EXPECT_EQ(Count(ITEM_NEWSPAPER, "Augurist_2"), 1);
    EXPECT_EQ(Count(ITEM_FARMABLE, "Herb"), 0);
    Enter();
    EXPECT_EQ(Count(ITEM_NEWSPAPER, "Augurist_2"), 0); // in a new game
}

TEST_F(HeroItemScene, InstructionsTeachASpell)
{
    DescribeItem("Blasting", "SpellInstructions").Set("Spell", "Ignivex_Aldren");
    Enter(m_yard);
    Press('4');
    EXPECT_EQ(Hero().m_loadout.m_current.m_type, SPELL_TORPEX);

    Hero().AddInventoryItem(1, ITEM_SPELL_INSTRUCTIONS, "Blasting");
    Run(1);
    EXPECT_TRUE(CeFrontEndMgr::FindTopInputScreen());
    TakePicture("hero_learns");
    Press(VK_RETURN);
    Run(1);
    Press('4');
    EXPECT_EQ(Hero().m_loadout.m_current.m_type, SPELL_IGNIVEX);
}

TEST_F(HeroItemScene, ARewardIsDrawnFromTheItemsThatExist)
{
    DescribeItem("Tonic", "Potion");
    DescribeItem("Herb", "Farmable");
    m_yard.Add("Loot").SetItems("Pickup", { "Tonic", "Missing", "Herb" });
    Enter(m_yard);

    NameKey name;
    int type = ITEM_NONE;
    InventoryMgr::InitItemLists();
    EXPECT_FALSE(InventoryMgr::PickRandomItem(&name, &type));
    InventoryMgr::GatherPickups(*LevelMgr::FindActiveNamedData("Loot"));
    std::set<std::pair<std::string, int>> drawn;
    for (int i = 0; i < 30 && InventoryMgr::PickRandomItem(&name, &type); ++i)
        drawn.emplace(name.GetText(), type);
    InventoryMgr::FreeItemLists();
    EXPECT_EQ(drawn, (decltype(drawn){ { "Tonic", ITEM_POTION }, { "Herb", ITEM_FARMABLE } }));
}
