/*
 * Drives the item list through the events that its screen would fire, and the on-screen texts
 * through the game clock. Each test starts with a fresh main heap, calls Init and Term of what it
 * uses, and must leave that heap empty. The fill callback notes its calls in a string, so that a
 * test can check their order as well as the list's state.
 */
#include "Base/MemMgr.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/ItemList.h"
#include "GameUtils/OnScreenText.h"
#include "ceFrontEnd/GameEventManager.h"

#include <gtest/gtest.h>
#include <string>

class ScreenTextTest : public testing::Test
{
protected:
    void SetUp() override
    {
        MemMgr::Init();
        MemMgr::CreateHeap(1 << 20, HEAP_MAIN, "MAIN");
    }
    void TearDown() override
    {
        // The event manager has to go before the count, or what it holds on the heap would look
        // like a leak.
        GameEventManager::Shutdown();
        EXPECT_EQ(MemMgr::GetUsed(HEAP_MAIN), 0u);
        MemMgr::Shutdown();
    }
};

using ItemListTest = ScreenTextTest;
using OnScreenTextTest = ScreenTextTest;

namespace
{
alignas(16) char s_emptyScreen[1024]; // without variables, movies and buttons
CeScreen* const s_pScreen = reinterpret_cast<CeScreen*>(s_emptyScreen);

int s_itemCount;
std::string s_phases;

// Notes each call as "phase,row " and adds items in the fill phase alone; their values are their
// indices, "0" upwards.
void Fill(CeFrontEnd::ItemList* list, int phase, int row)
{
    s_phases += std::to_string(phase) + "," + std::to_string(row) + " ";
    if (phase == ITEM_LIST_FILL)
        for (int i = 0; i < s_itemCount; ++i)
            list->AddItem(std::to_string(i).c_str(), CeFrontEnd::ItemList::DefaultColour, true);
}
}

TEST_F(ItemListTest, ScrollsAndSelectsWithinTheItems)
{
    CommonList::Init();
    s_itemCount = 10;
    SetCommonItemList(s_pScreen, Fill, false);
    CeFrontEnd::ItemList* list = CeFrontEnd::ItemList::GetCurrent();
    ASSERT_NE(list, nullptr);
    EXPECT_EQ(list->GetSelectedValue(), nullptr);

    GameEventManager::Fire("ItemListSelectScroll", "+Scroll");
    // A plus scrolls towards the top, where the list already is.
    EXPECT_EQ(list->GetTopRow(), 0);
    for (int i = 0; i < 6; ++i)
        GameEventManager::Fire("ItemListSelectScroll", "-Scroll");
    // Six rows are visible, so ten items stop at 10 - 6 = 4 however often it scrolls.
    EXPECT_EQ(list->GetTopRow(), 4);

    // Rows count from 1 below the top row: "2" selects 4 + 2 - 1 = 5, and "6" the last item, 9. A
    // row outside the list or one that is no number leaves the selection as it was.
    const struct
    {
        const char* row;
        const char* value;
    } cases[] = {
        { "2", "5" },  { "7", "5" }, // the row below the last item
        { "-5", "5" }, { "2147483647", "5" }, { "text", "5" }, { "6", "9" },
    };
    for (const auto& c : cases)
    {
        GameEventManager::Fire("ItemListToggleItem", c.row);
        EXPECT_STREQ(list->GetSelectedValue(), c.value) << c.row;
    }
    EXPECT_FALSE(CeFrontEnd::ItemList::WasBackPressed());
    GameEventManager::Fire("ItemListSelectBack", "");
    EXPECT_TRUE(CeFrontEnd::ItemList::WasBackPressed());
    CommonList::Term();
}

TEST_F(ItemListTest, CommonListKeepsItsPlaceOnTheSameScreen)
{
    CommonList::Init();
    s_phases.clear();
    s_itemCount = 10;
    SetCommonItemList(s_pScreen, Fill, true);
    CeFrontEnd::ItemList* list = CeFrontEnd::ItemList::GetCurrent();
    GameEventManager::Fire("ItemListSelectScroll", "-");
    GameEventManager::Fire("ItemListToggleItem", "1");
    CommonList::UpdateArrows();
    // The same screen again: the list is refilled, but its top row stays at 1.
    SetCommonItemList(s_pScreen, Fill, true);
    EXPECT_EQ(list->GetTopRow(), 1);
    s_itemCount = 3;
    SetCommonItemList(s_pScreen, Fill, false);
    EXPECT_EQ(list->GetTopRow(), 0);
    CommonList::Reset();
    // The second Reset finds no list and must not call back again.
    CommonList::Reset();
    CommonList::UpdateArrows();
    // The three fills give the entries of phase 0, the middle one with -2 because the list kept
    // its place. "1,1" is the toggled row and "2,-1" the first Reset.
    EXPECT_EQ(s_phases, "0,-1 1,1 0,-2 0,-1 2,-1 ");
    CommonList::Term();
}

TEST_F(OnScreenTextTest, TimedTextsGoOneAFrameTheLowestSlotFirst)
{
    g_gameClock.Init();
    g_gameClock.Advance(1000000);
    OnScreenText::Init();
    // Far longer than a usual text, to show that such a length is accepted.
    OnScreenText::ShowObjective(5, std::string(600, 'x').c_str(), 0.5f);
    OnScreenText::ShowObjective(2, "hint", 0.25f);
    // A time of 0 means no limit.
    OnScreenText::ShowObjective(3, "stays", 0);
    const auto shown = []
    {
        std::string slots;
        for (int slot = 0; slot < OnScreenText::SLOT_COUNT; ++slot)
            if (OnScreenText::IsShown(slot))
                slots += std::to_string(slot);
        return slots;
    };
    // No time has passed since the texts were shown, so none goes.
    OnScreenText::ExpireTimed();
    EXPECT_EQ(shown(), "235");
    // This outlasts both limits, yet each call takes one text: slot 2, then slot 5. The third call
    // finds nothing to do.
    g_gameClock.Advance(1000000);
    OnScreenText::ExpireTimed();
    EXPECT_EQ(shown(), "35");
    OnScreenText::ExpireTimed();
    OnScreenText::ExpireTimed();
    EXPECT_EQ(shown(), "3");
    OnScreenText::HideAll();
    OnScreenText::Term();
}

TEST_F(OnScreenTextTest, RemembersObjectivesOnly)
{
    OnScreenText::Init();
    OnScreenText::ShowObjective(OnScreenText::OBJECTIVE, "CHP_9_M11B", 1);
    OnScreenText::ShowObjective(OnScreenText::SPELL, "CHP_1_M01_YGS", 1);
    // Neither the later spell text nor HideAll replaces the remembered objective.
    EXPECT_EQ(OnScreenText::GetObjective(), static_cast<std::uint32_t>(NameHash("CHP_9_M11B")));
    OnScreenText::HideAll();

    OnScreenText::ShowObjective(OnScreenText::CHECKPOINT, "Saved", 1);
    // While the checkpoint text is up, restoring does nothing; once it is hidden, the same call
    // brings the objective back.
    OnScreenText::RestoreObjective();
    EXPECT_FALSE(OnScreenText::IsShown(OnScreenText::OBJECTIVE));
    OnScreenText::Hide(OnScreenText::CHECKPOINT);
    OnScreenText::RestoreObjective();
    EXPECT_TRUE(OnScreenText::IsShown(OnScreenText::OBJECTIVE));
    OnScreenText::HideAll();
    OnScreenText::Term();
}
