// The sample game on a machine that lets it down.
#include "Game/FrontEnd.h"
#include "Game/tests/MenuSceneTest.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/GameSettings.h"
#include "LevelMgr/LevelMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "Player/PlayerMgr.h"
#include "SampleData/Content/Locations.h"

#include <filesystem>
#include <string>
#include <vector>

namespace
{
// Adds to the menu tests the means to damage a location's file, to take the device away and to see
// whether the game clock runs.
class BreakdownScene : public MenuSceneTest
{
protected:
    static bool AwaitHero() { return RunUntil(PlayerMgr::GetFirstPlayer, 30); }

    static bool DoesTimePass()
    {
        const std::int64_t before = g_gameClock.m_totalMilliseconds;
        Step();
        return g_gameClock.m_totalMilliseconds > before;
    }

    static void CutShort(const char* location)
    {
        const std::string path = GetDataFolder() + location + ".bin.gz";
        // Half a compressed file still opens but can't be unpacked to its end, so the load fails
        // on the way and not for want of a file.
        std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2);
    }

    // As when another program takes the screen, and gives it back.
    static void SetActive(bool active)
    {
        if (active)
            ShowWindow(Gfx::GetWindow(), SW_RESTORE);
        // SendMessage returns only after the window has handled the message; the step after it
        // lets the game react before the device is checked.
        SendMessageA(Gfx::GetWindow(), WM_ACTIVATEAPP, active, 0);
        Step();
        ASSERT_EQ(Gfx::GetDeviceState(), active ? DeviceState::Usable : DeviceState::Lost);
    }
};
}

TEST_F(BreakdownScene, AFailedLoadLeadsBackToTheMenuAndTheSavedGameGoesOn)
{
    const char* const castle = StoryLocations[0].m_pName;
    const char* const courtyard = StoryLocations[1].m_pName;
    Enter();
    // The saved game is what Continue loads later on.
    g_missionRequests.m_saveNow = true;
    Run(0.5f);
    Leave();
    for (const char* location : { castle, courtyard, CharacterRoom })
        CutShort(location);

    // The entries to choose one after another, the location whose load then fails, and the screen
    // the game must come back to.
    const struct
    {
        std::vector<const char*> choices;
        const char* location;
        const char* screenAfterwards;
    } cases[] = {
        { { "New game", "Yes", "Normal", "Begin" }, castle, "FE_MM_SCN" },
        { { "The duel", "Yes", "Normal", "Begin" }, courtyard, "FE_MM_SCN" },
        { { "Extras", "Characters" }, CharacterRoom, "FE_MM_SCN" },
        { { "Continue" }, castle, "FE_MM_SCN" },
        { { "Challenges", "Row 2", "Start" }, courtyard, "FE_CHALLENGES" },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.choices[0]);
        FrontEnd::SetReturnScreen("END:FE_QUIT_UPSELL_SCN", false); // the last game was played to its end
        g_gameSettings.MarkPickupFound("FEMO_chal2");
        // The castle fails in two of the cases; an old report in the log would end the wait too
        // early.
        ClearLog();
        Settle();
        for (const char* choice : c.choices)
            Choose(choice);
        const std::string report = std::string("Failed to load location ") + c.location;
        ASSERT_TRUE(RunUntil([&] { return WasLogged(report); }, 30));
        ASSERT_TRUE(AwaitScreen(c.screenAfterwards)) << GetTopScreen();
    }

    // The files are whole again, so from here on a failure can only come from what the broken
    // loads left behind.
    RestoreSampleData();
    Settle();
    // The last case ended in the challenges, one screen away from the main menu.
    Back();
    g_gameSettings.m_musicVolume = 0.5f;
    g_gameSettings.ApplyAndSave(); // with whatever the failures have left of the game in memory
    Choose("Continue");
    ASSERT_TRUE(AwaitHero());
    // The save must still name the first mission, although other locations were tried since.
    EXPECT_STREQ(LevelMgr::GetMissionName(), StoryLocations[0].m_pMission);
    EXPECT_TRUE(DoesTimePass());
}

TEST_F(BreakdownScene, ALocationThatIsLoadedWithoutTheDeviceWaitsForItAndLooksAsEver)
{
    Enter();
    Run(3);
    const ScreenPicture usual = TakePicture("castle before the loss");

    SetActive(false);
    Game::LoadLocationAndMission(
        { .m_pMission = StoryLocations[0].m_pMission, .m_byFileName = true, .m_reloadWorld = true });
    // The clock must stand as long as the device is lost, even though a load was asked for.
    EXPECT_FALSE(DoesTimePass());
    SetActive(true);
    EXPECT_TRUE(DoesTimePass());
    // As long as before the first picture, so that both show the scene at about the same moment.
    Run(3);
    // The flames differ, and what they light.
    EXPECT_LT(TakePicture("castle after the loss").GetDifference(usual, 40), 0.01f);
}
