/*
 * Drives the menus of the running sample game and compares what they show with the state behind
 * them. A scene usually enters the castle or a small room built on the spot, brings about a pause,
 * a message or an overlay, and then picks items by name. Texts, top screen, heard sounds and game
 * state are read back after each step, so the order of the calls matters: a choice works on the
 * screen that the one before it left open. Some scenes change shared data such as a story node or
 * the found pickups instead of playing for it.
 */
#include "Entity/AnimatedObject.h"
#include "Entity/Pickup.h"
#include "Game/MissionLogScreen.h"
#include "Game/SystemMessageBox.h"
#include "GameAudio/Subtitles.h"
#include "GameUtils/GameSettings.h"
#include "GameUtils/OnScreenText.h"
#include "LevelMgr/LevelMgr.h"
#include "MenuSceneTest.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/InventoryMgr.h"
#include "Player/PlayerMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "SampleData/Content/Locations.h"
#include "SampleData/Content/Sounds.h"

namespace
{
class PauseScene : public MenuSceneTest
{
protected:
    // Adds one item under the hash of its name straight to the inventory of the current player. It
    // uses that player unchecked, so a level has to be entered first.
    static void Give(InventoryItemType type, const char* name)
    {
        PlayerMgr::GetCurrentPlayer()->m_pInventory->AddItem(type, NameHash(name), 1);
    }
};
}

TEST_F(PauseScene, TheMissionPageTellsOfOneMissionOrOffersThree)
{
    Enter();
    OnScreenText::ShowObjective(OnScreenText::OBJECTIVE, "CHP_8_M10C_GTE", 1);
    // Takes the text away again, so that only the key can bring it back.
    OnScreenText::HideAll();
    // The key stays down for all three seconds. The text is there after the first and gone after
    // the third, so holding the key does not renew it.
    Hold(VK_TAB);
    Run(1);
    EXPECT_TRUE(OnScreenText::IsShown(OnScreenText::OBJECTIVE));
    Run(2);
    EXPECT_FALSE(OnScreenText::IsShown(OnScreenText::OBJECTIVE)) << "once for each press";
    Release(VK_TAB);
    Pause();
    Choose("Mission");
    EXPECT_EQ(GetText("R1C3"), "The Siege of Brackenhall");
    EXPECT_EQ(GetText("Objective"), "Get into the keep");
    Back();
    Back();
    Game::OpenOptions(); // as a mission may ask
    Settle();
    Back();
    // The options were opened while playing, so one step back leads to the game and not to a pause
    // menu.
    EXPECT_EQ(Game::GetState(), GAME_PLAYING);
    EXPECT_FALSE(IsShown("ScreenVignette"));
    Pause();

    // The story has no step of three.
    StoryNode& node = const_cast<StoryNode&>(*MissionMgr::GetCurrentStoryNode());
    // The node is changed in place, where the mission page reads it. This copy has to be taken
    // before the first change, because the last line of the test puts it back.
    const StoryNode single = node;
    node.m_missionCount = 3;
    // A mission that leads nowhere leaves its row empty. That is why the joined names below begin
    // with the bar and only the third row has a text.
    node.m_further[0] = { NameKey("nowhere"), NameKey("nowhere") };
    node.m_further[1] = { NameKey(StoryLocations[1].m_pMission), NameKey(StoryLocations[1].m_pName) };
    Choose("Mission");
    EXPECT_EQ(GetText("Item2Name") + "|" + GetText("Item3Name"), "|The Duel in the Courtyard");
    EXPECT_EQ(GetText("R1C3"), "In any order");
    TakeMenuPicture("three missions");
    Choose("Item3Name");
    EXPECT_EQ(GetTopScreen(), "MISSIONLOGMSGBOX_SCN");
    TakeMenuPicture("leave the mission");
    // The running mission needs no question about leaving it: the menu just closes.
    ChooseInTurn({ "No", "Item1Name" }); // the one that is being played
    EXPECT_EQ(Game::GetState(), GAME_PLAYING);
    EXPECT_EQ(GetTopScreen(), "");

    Pause();
    ChooseInTurn({ "Mission", "Item3Name", "Yes" });
    EXPECT_STREQ(LevelMgr::GetLocationName(), StoryLocations[1].m_pName);
    EXPECT_STREQ(LevelMgr::GetMissionName(), StoryLocations[1].m_pMission);
    // All three missions belong to one step of the story, so changing between them must not move
    // the story on.
    EXPECT_EQ(MissionMgr::GetCurrentStoryNode(), &node);
    EXPECT_EQ(GetTopScreen(), "");
    node = single;
}

TEST_F(PauseScene, TheMissionPageKeepsFourTextsOfEachMissionWhileItIsOpen)
{
    // Both entries get the same type and fields and differ only in name, so the name alone decides
    // which of them the page takes.
    Location room;
    room.Floor(5, 5).Hero({});
    for (const char* name : { "Footnote", "StoryMode_1" })
        room.Add(name)
            .Set("Type", "FrontEndData")
            .Set("Text", name)
            .Set("Location", "Moor")
            .Set("Textid", 3.7f);
    Enter(room);
    Pause();
    Choose("Mission");
    // Joins the texts with bars until the page has no more. An entry gives four in a row: here its
    // text, an empty one that was never set, the place, and the number 3.7 cut down to 3.
    std::string texts;
    for (int index = 0; const char* text = MissionLogScreen::GetMenuText(index); ++index)
        texts += text + std::string("|");
    EXPECT_NE(texts.find("StoryMode_1||Moor|3|"), texts.npos) << texts;
    EXPECT_EQ(texts.find("Footnote"), texts.npos);
    Back();
    // The texts are gone with the page, so even the first index gives null.
    EXPECT_EQ(MissionLogScreen::GetMenuText(0), nullptr);
}

TEST_F(PauseScene, IssuesAreListedByNumberAndOnlyFoundOnesOpen)
{
    Location room;
    room.Floor(5, 5).Hero({});
    // The order is mixed on purpose, one name has no number, and 40 would come before 5 if the
    // names were sorted as text.
    for (const char* name : { "Issue_9", "Issue_40", "Issue", "Issue_5" })
        room.Add(name).Set("Type", "Pickup").Set("PickupType", "DailyAugurist").Set("HeadlineString", name);
    Enter(room);
    Give(ITEM_NEWSPAPER, "DailyAugurist_1");
    Give(ITEM_MAGAZINE, "DailyAugurist_2");
    Pause();
    ChooseInTurn({ "Finds", "The Daily Augurist", "Row 2" });
    // The three rows together hold 5 before 9, although 9 was placed first. The other two names do
    // not turn up in them.
    EXPECT_EQ(GetText("Item3Name") + GetText("Item4Name") + GetText("Item5Name"), "Issue_5Issue_9");
    // One step back is enough to reach the entry chosen next, so Row 2 has put no article on top
    // of the list.
    Back();
    ChooseInTurn({ "The Daily Augurist", "Row 1" });
    EXPECT_EQ(GetTopScreen(), "News2_Screen");
    EXPECT_EQ(GetText("HeadlineName"), "Thorns Close the North Road");
    TakeMenuPicture("article");
    Back();
    Back();
    EXPECT_EQ(Game::GetState(), GAME_PAUSE_MENU);
}

TEST_F(PauseScene, ABroadcastRepeatsUntilAnotherIsChosenOrTheListIsLeft)
{
    Enter();
    Give(ITEM_BROADCAST, "Wireless_1");
    Give(ITEM_BROADCAST, "Wireless_2");
    Pause();
    // Row 1 is chosen twice, yet its sound is counted once: choosing what is already playing does
    // not start it over.
    ChooseInTurn({ "Finds", "Arcanist Wireless", "Row 1", "Row 1" });
    EXPECT_EQ(CountHeard("Play_Wireless_1"), 1);
    // Nothing is pressed here, so the second start can only come from the broadcast repeating
    // itself.
    EXPECT_TRUE(RunUntil([] { return CountHeard("Play_Wireless_1") == 2; }));
    Choose("Row 2");
    EXPECT_EQ(CountHeard("ARCANISTWIRELESS_STOP"), 1);
    Run(0.5f);
    EXPECT_EQ(CountHeard("Play_Wireless_2"), 1) << "the end of the first is not taken for its own";
    // Forgets the stop that came with the change to Row 2. The one heard below must then come from
    // leaving the list.
    ClearSounds();
    Back();
    EXPECT_TRUE(WasHeard("ARCANISTWIRELESS_STOP") && WasHeard("PlayFE_PauseMenuAmb"));
}

TEST_F(PauseScene, MessagesCoverEachOtherAndANinthStaysDown)
{
    // Answers and the end of a box are written into these objects long after the call that shows
    // them, so they have to stay in place while their screens are up.
    SystemMessageBox boxes[9];
    std::ranges::fill(boxes, SystemMessageBox{ "TCR_PAD_DISCO", "", "FE_CONT", nullptr, 200 });
    // These two get a second answer, so that the topmost can be answered with 2 and the one below
    // it with 1.
    boxes[6] =
        boxes[7] = { "TCR_auto_sav_fail", "TCR_PC_AUTOSAVE_FAIL", "TCR_CONT_NO_SAV", "TCR_PC_QUIT", 200 };
    for (SystemMessageBox& box : boxes)
        box.ShowAndTrack();
    // Eight boxes can be up at once. The ninth is refused with a line in the log and not kept for
    // later.
    EXPECT_FALSE(boxes[8].m_isUp);
    EXPECT_TRUE(WasLogged("is not shown"));
    // An answer that comes from no screen must not close the topmost box. Box 7 would otherwise
    // take it, and the answers below would reach the wrong boxes.
    GameEventManager::Fire("MessageBox", "Yes"); // from no screen
    TakeMenuPicture("message");

    // The last one shown is answered first: box 7 gets 2, then box 6 gets 1, and box 5 lies open.
    ChooseInTurn({ "Answer2", "Answer1" });
    EXPECT_EQ(boxes[7].m_answer, 2);
    EXPECT_EQ(boxes[6].m_answer, 1);
    EXPECT_TRUE(boxes[5].m_isUp);
    EXPECT_EQ(GetText("Head") + "|" + GetText("Desc"), "|Controller disconnected");
    Enter(); // takes all screens away
    EXPECT_FALSE(boxes[0].m_isUp);
}

TEST_F(PauseScene, ABoxTakesTheScreenThatSuitsItsAnswers)
{
    // The first answer picks the screen: none at all, the word for no input, or a single button.
    const std::pair<const char*, const char*> cases[] = { { nullptr, "SystemMessageScreen" },
                                                          { "NOINPUT", "MSGBOXSCN_NOINPUT" },
                                                          { "FE_CONT", "MSGBOXSCN_SINGLEINPUT" } };
    for (const auto& [answer, screen] : cases)
    {
        SystemMessageBox box = { "TCR_cont_crea_info_fail", "TCR_sav_file_dmg_not_load", answer, nullptr,
                                 200 };
        box.Show();
        EXPECT_TRUE(box.m_isUp && IsShown(screen)) << screen;
        EXPECT_EQ(GetText("Head", screen), "Damaged save");
        TakeMenuPicture(screen);
        // Takes the box away before the next case, so that the boxes do not pile up.
        CeFrontEndMgr::RemoveScreen(box.m_pScreen);
    }
}

TEST_F(PauseScene, ALocationAndItsMissionAreChosenFromLists)
{
    Enter();
    Game::SetState(GAME_SELECT_LOCATION);
    Settle();
    EXPECT_EQ(GetText("Item4Name"), StoryLocations[1].m_pName);
    TakePicture("menu locations");
    Choose("Row 4");
    // The list of missions begins with an entry for none. Row 2 is therefore a real mission, and
    // its name must not be empty afterwards.
    EXPECT_EQ(GetText("Item1Name"), "NoMission");
    Choose("Row 2");
    EXPECT_STREQ(LevelMgr::GetLocationName(), StoryLocations[1].m_pName);
    EXPECT_NE(*LevelMgr::GetMissionName(), '\0');
}

TEST_F(PauseScene, WhatIsFoundInTheCastleOpensInTheMenus)
{
    Enter();
    // The finds are collected directly, without a walk to them. Each is of another kind, and the
    // three together make the count in the pause menu.
    for (const char* find : { "Find_CHA_ALY_2", "Find_DailyAugurist_1", "Find_Wireless_1" })
        Find<Pickup>(find)->Collect();
    Run(0.5f);
    ExpectNoBareIds(Screen("ScreenMess_Place_SCN"));
    Pause();
    EXPECT_EQ(GetText("Collected"), "3 / 5");
    ChooseInTurn({ "Finds", "The Daily Augurist", "Row 1" });
    EXPECT_EQ(GetTopScreen(), "News2_Screen");
}

TEST_F(PauseScene, TheViewerShowsAndTurnsTheChosenCharacter)
{
    // Joins the names of all visible figures. A comparison with one name thus also proves that the
    // other three are hidden.
    const auto getShown = []
    {
        std::string shown;
        for (const std::string name : { "Aldren", "Tobbin", "Gorvath", "Stranger" })
            shown += Find<AnimatedObject>((name + "Figure").c_str())->m_visible ? name : "";
        return shown;
    };
    // This scene starts in the main menu without a level, so the finds are marked in the settings
    // and not put into an inventory. Tobbin is left out, and the Stranger stands in his place.
    g_gameSettings.MarkPickupFound("CHA_ALY_1");
    g_gameSettings.MarkPickupFound("CHA_VIL_1");
    Choose("Extras");
    // The second visit must begin with Aldren again, whatever was chosen and turned during the
    // first.
    for (int visit = 0; visit < 2; ++visit)
    {
        Choose("Characters");
        ASSERT_TRUE(AwaitScreen("CHARVIEW"));
        Run(1);
        EXPECT_EQ(GetText("Item1Name"), "Aldren Marwick");
        EXPECT_EQ(getShown(), "Aldren");
        EXPECT_FALSE(IsShown("FE_ScreenWipe"));
        TakeMenuPicture("characters");
        Down();
        EXPECT_EQ(getShown(), "Stranger");
        TakeMenuPicture("characters locked");
        // Space changes to another list from a locked row: the first name turns from Aldren's to
        // Gorvath's, and the figure follows without a wipe.
        Push(VK_SPACE, 0);
        EXPECT_EQ(GetFocus(), "Row 1");
        EXPECT_FALSE(IsShown("FE_ScreenWipe"));
        EXPECT_EQ(GetText("Item1Name"), "Gorvath");
        EXPECT_EQ(getShown(), "Gorvath");

        // Which way the figure faces and where the camera stands are kept from before the drag,
        // because the drag has to change both.
        const Vec3 front = Find<AnimatedObject>("GorvathFigure")->m_matrix.GetRow(2);
        const Vec3 view = RenderMgr::GetCamera().m_world.GetTranslation();
        PointAt(0.85f, 0.5f);
        Step(2);
        Hold(MouseButton::Left);
        // Eight moves of 20 make 160 counts each way, spread over frames as a hand would do it.
        for (int frame = 0; frame < 8; ++frame)
        {
            MoveMouse(20, 20);
            Step();
        }
        Release(MouseButton::Left);
        EXPECT_GT(Distance(Find<AnimatedObject>("GorvathFigure")->m_matrix.GetRow(2), front), 0.1f);
        EXPECT_GT(Distance(RenderMgr::GetCamera().m_world.GetTranslation(), view), 0.1f);
        TakeMenuPicture("characters turned");
        Back();
        ASSERT_TRUE(AwaitScreen("FE_Extras_SCN"));
        Settle();
    }
}

TEST_F(PauseScene, EveryOverlayIsSeenAndNoneTakesInput)
{
    Enter();
    Run(4);
    Game::DebugPause(true); // so that nothing else changes the picture
    const char* const texts[] = { "CHP_8_NA",        "CHP_8_M10C_FARB", "DEMO_CHP_1_M01_MH",
                                  "CHP_8_M10C_NAUA", "CHP_1_M01_FS",    "COL_MEDAL",
                                  "GSBP_INV_FULL",   "CHP_2_QVT_UEFS",  "TCR_XB3_CHKPT" };
    // Fills every slot at once. The list above needs at least as many texts as there are slots,
    // since the slot is its index.
    for (int slot = 0; slot < OnScreenText::SLOT_COUNT; ++slot)
        OnScreenText::ShowObjective(slot, texts[slot], 0);
    Subtitles::SetEnabled(true);
    Subtitles::Show(GetFilmLines()[0].m_pId);
    CeFrontEndMgr::SetScreenString(Screen("ScreenPrompts_SCN"), "Objective", "GSBP_p_OPN_chest", true);
    CeFrontEndMgr::DisplayScreen(Screen("ScreenPrompts_SCN"), 10);
    Run(0.5f);
    // Overlays are drawn, yet none of them counts as the top screen, and no pointer appears for
    // them.
    EXPECT_EQ(GetTopScreen(), "");
    EXPECT_FALSE(IsShown("FE_POINTER_SCN"));
    EXPECT_EQ(GetText("Text", "Screen_Subtitles"), GetFilmLines()[0].m_pText);
    const ScreenPicture messages = TakePicture("overlay messages");

    // Clears all overlays. The picture without them is the measure for the other three.
    CeFrontEndMgr::Reset();
    const ScreenPicture bare = TakePicture("overlay none");
    EXPECT_GT(messages.GetDifference(bare), 0.05f);
    for (const char* name :
         { "BossHealthScreen", "FriendHealthScreen", "CoverIconScreen", "StingIconScreen", "TimerScreen",
           "ScreenSkipMovie", "ScreenSpellSelect", "ScreenSpellSelectRadial" })
    {
        EXPECT_TRUE(CeFrontEndMgr::DisplayScreen(Screen(name), 10)) << name;
        CeFrontEndMgr::SetScreenString(Screen(name), "Name", "CHP_MIS_GRVT", true);
        CeFrontEndMgr::SetScreenFloat(Screen(name), "Health", 1.5f);
        CeFrontEndMgr::SetScreenInt(Screen(name), "Spell", 3);
    }
    // Had to prove only that it can be shown. It is gone before the picture of the signs and
    // returns with the loading screen.
    CeFrontEndMgr::RemoveScreen(Screen("ScreenSpellSelectRadial"));
    for (const char* movie : { "CoverIconOn", "StingIconOn" })
        CeFrontEndMgr::PlayMovie(CeFrontEndMgr::FindMovie(movie), CE_PLAY_ONCE, 0, false, nullptr);
    Run(0.5f);
    EXPECT_EQ(GetTopScreen(), "");
    const ScreenPicture signs = TakePicture("overlay signs");
    // The height scales with the shape of the picture: at 16:9 it is 0.5 - 0.234 * 1.778, about
    // 0.083, so close to an edge.
    const float y = 0.5f - 3 / 12.8f * Gfx::GetAspectRatio();
    // Green is the second lowest byte of the pixel. With Health at 1.5 the bar has to end in the
    // middle: still green at 0.49, no longer at 0.51.
    const auto isGreen = [&](float x) { return (signs.At(x, y) >> 8 & 0xFF) > 200; };
    EXPECT_TRUE(isGreen(0.32f) && isGreen(0.49f) && !isGreen(0.51f)) << "half a bar, from the left";

    CeFrontEndMgr::Reset();
    CeFrontEndMgr::SetScreenString(Screen("LOAD_SCN"), "HintsAndTips", "CHP_2_QVT_UEFS", true);
    for (const char* name : { "LOAD_SCN", "AutosaveAnimationScreen", "ScreenSpellSelectRadial" })
        EXPECT_TRUE(CeFrontEndMgr::DisplayScreen(Screen(name), 10)) << name;
    Run(0.5f);
    EXPECT_EQ(GetTopScreen(), "");
    // The loading screen has to change nearly the whole picture, while the messages above needed
    // only a twentieth of it.
    EXPECT_GT(TakePicture("overlay loading").GetDifference(bare), 0.9f);
}
