/*
 * Checks that the static tables are found by whole names in exact case, and that sample indices
 * still meet their entries.
 */
#include "GameUtils/StaticTables.h"
#include "Player/InventoryMgr.h"
#include "tests/support/TestSupport.h"

TEST(StaticTables, AreSearchedByExactNames)
{
    InitStaticTables();
    // Comparing addresses ties the name to its index, so inserting a command before it fails here.
    EXPECT_EQ(FindLogicCommand("GotoRandom"), &g_logicCommands[19]);
    EXPECT_EQ(FindLogicCommand("gotorandom"), nullptr);
    EXPECT_EQ(InventoryMgr::GetItemTypeByName("Potion"), 10);
    EXPECT_EQ(InventoryMgr::GetItemTypeByName("Potions"), -1);
    EXPECT_STREQ(g_spellNames[SPELL_MELEE].GetText(), "Melee");
    EXPECT_STREQ(g_challenges[9].m_pFile->GetText(), "challenges~cha17_elite_mmcourtroom_s");
}
