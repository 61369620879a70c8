/*
 * Tests screens and movies all the way from being written to being seen on the device. Most tests
 * build objects with writers in m_package, call Load, and then display screens, fire events and
 * move the clock before they read pixels or the state at run time. A writer goes on pointing at
 * the object as it was written, so the live one is reached through Loaded or by its name, and only
 * after Load. Notes gathered in s_notes tell which events fired and in which order. The last test
 * draws nothing and feeds a table of names to the screen mapper.
 */
#include "FrontEndDeviceTest.h"
#include "GameDB/NamedData.h"
#include "RenderMgr/GfxVfxRenderCallback.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/ScreenMapper.h"

#include <cmath>

namespace
{
// Squares of one plain colour make the stacking visible: whichever lies on top decides the middle
// pixel.
class ScreenDeviceTest : public FrontEndDeviceTest
{
protected:
    // A square of 2 units in the middle.
    ScreenWriter AddSquare(const std::string& name, std::uint32_t rgb)
    {
        ScreenWriter screen(m_package, name);
        screen.Sprite({}, { 2, 2 }).Colour(ScreenColour(rgb));
        return screen;
    }

    // Gives the middle pixel as 0xRRGGBB. Look has to run the lambda before it returns, because
    // colour is captured by reference and has no value until then.
    std::uint32_t LookAtMiddle()
    {
        std::uint32_t colour;
        Look([&] { colour = ReadPixel(Gfx::GetBackBufferWidth() / 2, Gfx::GetBackBufferHeight() / 2); });
        return colour;
    }
};
}

TEST_F(ScreenDeviceTest, StacksByPriorityAndThenByOrderOfDisplay)
{
    const ScreenWriter red = AddSquare("Red", 0xFF0000);
    const ScreenWriter green = AddSquare("Green", 0x00FF00);
    const ScreenWriter blue = AddSquare("Blue", 0x0000FF);
    Load();
    // Red and Green share priority 10, so the later Green lies on top, and showing Red again lifts
    // it over Green. Blue has priority 5 and stays beneath them although it came last.
    Show(red, 10);
    Show(green, 10);
    Show(blue, 5);
    EXPECT_EQ(LookAtMiddle(), 0x00FF00u);
    Show(red, 10);
    EXPECT_EQ(LookAtMiddle(), 0xFF0000u);
    CloseScreen(FindScreen("Red"));
    RemoveScreen(FindScreen("Green"));
    EXPECT_EQ(LookAtMiddle(), 0x0000FFu);
    // A brightness of 0.2 lifts the two empty channels to 0.2 * 255 = 51 = 0x33, while blue is
    // already at 255 and stays there.
    SetBrightness(0.2f);
    EXPECT_EQ(LookAtMiddle(), 0x3333FFu);
    SetScreensHidden(true);
    EXPECT_EQ(LookAtMiddle(), 0u);
    // Names of screens are matched with their case.
    EXPECT_EQ(FindScreen("red"), nullptr);
}

TEST_F(ScreenDeviceTest, AScreenThatTakesInputFadesThoseBelowUnlessTheyStay)
{
    const ScreenWriter below = AddSquare("Below", 0xFFFFFF);
    ScreenWriter menu(m_package, "Menu");
    // The OnBack movie is what makes Menu take input. Menu has nothing to draw, so the middle
    // pixel shows just the fading of Below.
    menu.OnBack().Close();
    Load();
    Show(below);
    Show(menu);
    EXPECT_EQ(LookAtMiddle(), 0xEFEFEFu); // 16 less
    Wait(500);
    EXPECT_EQ(LookAtMiddle(), 0u);
    // Set on the loaded object when the fade is complete, so Below has to come back from black and
    // not merely stop fading.
    Loaded(below.Get())->m_flags |= CeScreen::STAYS_VISIBLE;
    Wait(800);
    EXPECT_EQ(LookAtMiddle(), 0xFFFFFFu);
}

TEST_F(ScreenDeviceTest, InstancesShowTheirChoiceAndHiddenGroupsNothing)
{
    ScreenWriter screen(m_package, "Screen");
    ObjectWriter hidden = screen.Group();
    hidden->m_type = CE_OBJECT_HIDDEN;
    // Both choices lie at x = -2 and the instance at x = 2, so the chosen one lands in the middle:
    // -2 + 2 = 0.
    const ObjectWriter choices[] = { hidden.Sprite({ -2, 0 }, { 1, 1 }).Colour(ScreenColour(0xFF0000)),
                                     hidden.Sprite({ -2, 0 }, { 1, 1 }).Colour(ScreenColour(0x00FF00)) };
    // Lies in the middle itself and would be seen if the hidden group were drawn.
    hidden.Sprite({}, { 1, 1 });
    CeInstance* const instance = screen.AddInstance({ 2, 0 }, choices);
    Load();
    Show(screen);
    // Index 2 is one past the two choices and has to draw nothing.
    for (const auto& [index, colour] : { std::pair(0, 0xFF0000u), { 1, 0x00FF00u }, { 2, 0u } })
    {
        Loaded(instance)->m_index = index;
        EXPECT_EQ(LookAtMiddle(), colour) << index;
    }
}

TEST_F(ScreenDeviceTest, AScreenWithoutACameraHasTheDefaultLensAndABlockSetsItsParameters)
{
    ScreenWriter screen(m_package, "Screen");
    const ObjectWriter sprite = screen.Sprite({}, { 1, 1 }).Colour(ScreenColour(0));
    // The sprite is black, so the white read below comes from this block, whose brightness of 1
    // reaches the shader.
    m_package.Point(sprite->m_pMoreParams,
                    m_package.AddShader("frontend", { { "g_videobrightness", { 0, 0, 0, 1 } } }));
    m_package.Point(screen->m_pCamera, nullptr);
    Load();
    Show(screen);
    // Half the sprite, 0.5 units, seen from 6.4 units away with half an opening angle of 37.5
    // degrees, covers 0.5 / 6.4 / tan(37.5) = 0.102 of half the width. At 1280 pixels the edge is
    // at 640 * 1.102 = 705; the test looks 2 pixels to either side of it.
    const int edge =
        static_cast<int>(Gfx::GetBackBufferWidth() / 2 * (1 + 0.5 / 6.4 / std::tan(37.5 * DegreesToRadians)));
    Look(
        [&]
        {
            EXPECT_EQ(ReadPixel(edge - 2, Gfx::GetBackBufferHeight() / 2), 0xFFFFFFu);
            EXPECT_EQ(ReadPixel(edge + 2, Gfx::GetBackBufferHeight() / 2), 0u);
        });
}

TEST_F(ScreenDeviceTest, WhatFindsNoRoomInTheFrameIsNotDrawn)
{
    ScreenWriter screen = AddSquare("Screen", 0x00FF00);
    // A sprite takes 6 vertices. The count starts at 1 because of the square, so both together are
    // MaxVertices / 6 sprites and fill the frame. These stand at x = 3 to leave the middle free.
    for (std::uint32_t i = 1; i < CeFrontEndRender::MaxVertices / 6; ++i)
        screen.Sprite({ 3, 0 }, { 0.1f, 0.1f });
    // One sprite too many: if it were drawn, it would cover the green.
    screen.Sprite({}, { 1, 1 });
    Load();
    Show(screen);
    EXPECT_EQ(LookAtMiddle(), 0x00FF00u);
}

TEST_F(ScreenDeviceTest, EffectsAreDrawnBetweenTheScreens)
{
    // Notes between which screens it is called and leaves the vertex stream, the declaration and
    // the colour write state changed. The green pixel at the end shows that Draw sets its own
    // state again before the next screen.
    struct Effects : iGfxVfxRenderCallback
    {
        std::vector<std::pair<int, int>> m_groups;
        bool RenderGroups(int before, int behind) override
        {
            m_groups.emplace_back(before, behind);
            Gfx::SetVertexStream(0, nullptr, 0);
            Gfx::SetVertexDecl(3);
            Gfx::SetState(0, r_colorWriteEnable);
            return true;
        }
    } effects;
    const ScreenWriter red = AddSquare("Red", 0xFF0000);
    const ScreenWriter green = AddSquare("Green", 0x00FF00);
    Load();
    Show(red);
    Show(green);
    Step();
    RunFrame(
        [&] { CeFrontEndRender::Draw(&effects); }, []
        { EXPECT_EQ(ReadPixel(Gfx::GetBackBufferWidth() / 2, Gfx::GetBackBufferHeight() / 2), 0x00FF00u); });
    // Screens are told apart by their 32-bit addresses. A pair holds the screen below as a
    // positive number and the one above as a negative one, with 0 where there is none, so two
    // screens give three calls.
    const int first = Ptr32(FindScreen("Red")).GetAddress();
    const int second = Ptr32(FindScreen("Green")).GetAddress();
    EXPECT_EQ(effects.m_groups,
              (decltype(effects.m_groups){ { 0, -first }, { first, -second }, { second, 0 } }));
}

TEST_F(ScreenDeviceTest, RefusesASeventeenthScreenAndAllWhileBusy)
{
    std::vector<ScreenWriter> screens;
    // One screen more than there are places, so the last Show has to fail.
    for (int i = 0; i <= MaxActiveScreens; ++i)
        screens.emplace_back(m_package, std::to_string(i));
    const MovieWriter movie = MovieWriter(m_package, "Movie").Fire("Note", "started");
    Load();
    for (int i = 0; i <= MaxActiveScreens; ++i)
        EXPECT_EQ(Show(screens[i]), i < MaxActiveScreens) << i;
    // A screen that is already active needs no new place, even when they are full.
    EXPECT_TRUE(Show(screens[0]));
    // Frees a place, so that the refusal below comes from SetBusy and not from a full list.
    RemoveScreen(FindScreen("1"));

    SetBusy(true);
    EXPECT_FALSE(Show(screens[1]));
    CloseScreen(FindScreen("0"));
    RemoveScreen(FindScreen("0"));
    EXPECT_TRUE(IsScreenActive(FindScreen("0")));
    EXPECT_EQ(Play(movie), nullptr);
    // While busy, a direct start is dropped but a request is kept. The two equal requests give one
    // start: its note appears once, as soon as the requests are processed and without a further
    // Step.
    FadeInMovie(FindMovie("Movie"), nullptr, 1);
    RequestMovieStart("Movie", false);
    RequestMovieStart("Movie", false);
    Step();
    EXPECT_EQ(s_notes, "");
    SetBusy(false);
    ProcessMovieStartRequests();
    EXPECT_EQ(s_notes, "started");
    EXPECT_TRUE(FindPlayingMovie(FindMovie("Movie"))->m_usesSuppliedTime);
}

TEST_F(ScreenDeviceTest, TheFocusOfTheTwentyLatestScreensIsRemembered)
{
    std::vector<ScreenWriter> screens;
    for (int i = 0; i < 21; ++i)
    {
        ScreenWriter& screen = screens.emplace_back(m_package, std::to_string(i));
        screen.Button("First", {}, {});
        screen.Button("Second", {}, {});
        screen.OnClose().Close();
    }
    Load();
    const auto getSecond = [](const CeScreen* screen)
    { return static_cast<CeButton*>(screen->m_pButtons->m_pNext.Get()); };
    // Shows a screen, tells whether its focus is on the second button, then puts it there and
    // closes the screen. A screen that is not remembered starts on its first button.
    const auto use = [&](int index)
    {
        CeScreen* const screen = Loaded(screens[index].Get());
        DisplayScreen(screen, 0, true);
        const bool wasRemembered = GetFocus(screen) == getSecond(screen);
        SetFocus(screen, getSecond(screen));
        CloseScreen(screen);
        Step();
        return wasRemembered;
    };
    for (int i = 0; i < 20; ++i)
        EXPECT_FALSE(use(i));
    // The 20 screens are still known, and this use makes 0 the latest. Screen 20 therefore pushes
    // out 1, by now the oldest, and not 0.
    EXPECT_TRUE(use(0));
    use(20);
    EXPECT_TRUE(use(0));
    EXPECT_FALSE(use(1));
}

TEST_F(ScreenDeviceTest, AClosingScreenStaysUntilItsMovieRemovesItAndTakesItsMoviesAlong)
{
    ScreenWriter screen(m_package, "Screen");
    screen.OnClose().Fire("Note", "closing").At(0.2f).Close();
    const MovieWriter idle = screen.OnIdle();
    screen.AddGameLink(CE_LINK_LIGHT, "Lamp");
    GetHooks().m_pfnResolveLink = [](CeGameLink* link) { s_notes += std::string("+") + link->GetName(); };
    GetHooks().m_pfnReleaseLink = [](CeGameLink* link) { s_notes += std::string("-") + link->GetName(); };
    Load();
    Show(screen);
    // Hiding the screen again while its closing movie runs must not start that movie anew, or the
    // note would appear several times.
    for (int i = 0; i < 5; ++i)
    {
        GameEventManager::Fire("HideScreen", "Screen");
        Step();
    }
    EXPECT_TRUE(IsScreenActive(FindScreen("Screen")));
    Wait(200);
    EXPECT_FALSE(IsScreenActive(FindScreen("Screen")));
    EXPECT_EQ(FindPlayingMovie(Loaded(idle.Get())), nullptr);
    // The link is released after the closing movie has begun, so the lamp stays with the screen
    // while it closes.
    EXPECT_EQ(s_notes, "+Lampclosing-Lamp");
}

TEST_F(ScreenDeviceTest, MoviesFollowTheirClockAndState)
{
    const MovieWriter once = MovieWriter(m_package, "Once").Length(2);
    const MovieWriter loop = MovieWriter(m_package, "Loop").Length(2);
    const MovieWriter endless = MovieWriter(m_package, "Endless").Length(0);
    // This looping movie of length 0 only has to get through the updates; nothing of it is
    // checked.
    endless.Get()->m_startTime = -1;
    Load();
    Play(once);
    Play(endless, CE_PLAY_LOOPING);
    CePlayingMovie* const looping = Play(loop, CE_PLAY_IN_GAME_TIME);
    // The clock moves but no game time passes, so the movie in game time stands still.
    Step(1900, 0);
    EXPECT_EQ(looping->m_time, 0);
    // One of the two updates counts, as frameCounter has not moved. With the next 300 ms the loop
    // comes to 1.9 + 0.3 = 2.2 and wraps at its length of 2 to 0.2. Counted twice it would be at
    // 4.1, which wraps to 0.1.
    CeFrontEndMgr::Update(1900, 1.9f);
    CeFrontEndMgr::Update(1900, 1.9f); // the same frame
    ++frameCounter;
    Step(300);
    EXPECT_NEAR(looping->m_time, 0.2f, 1e-5);
    // Without looping, the time is held at the end.
    EXPECT_EQ(FindMovie("Once")->m_time, 2);
    ResetClock();
    Step(500);
    EXPECT_TRUE(IsMoviePlaying(FindMovie("Once")));
    looping->m_state = CE_SEEKING;
    looping->m_seekOffset = 0.5f;
    Wait(100);
    EXPECT_NEAR(looping->m_time, 0.7f, 1e-5);
    EXPECT_EQ(FindPlayingMovie(FindMovie("Once")), nullptr);
}

TEST_F(ScreenDeviceTest, FadesTakeTheirTimeAndNoneWhenItIsZero)
{
    ScreenWriter screen(m_package, "Screen");
    float* const x = &screen.Group()->m_position.x;
    screen.OnShow().Animate(x, { { 0, 0 } });
    screen.Movie("Fade").Animate(x, { { 0, 8 } }).Get()->m_fadeOutTime = 0;
    Load();
    Show(screen);
    // The fade blends from the 0 that OnShow sets to the 8 of this movie: after 125 of 250 ms it
    // is halfway, at 4.
    FadeInMovie(FindMovie("Fade"), FindScreen("Screen"), 0.25f);
    EXPECT_EQ(*Loaded(x), 0);
    Step(125);
    EXPECT_FLOAT_EQ(*Loaded(x), 4);
    Step(125);
    EXPECT_EQ(FindPlayingMovie(FindMovie("Fade"))->m_state, CE_PLAYING);
    // With a fade-out time of 0 the movie and its effect are gone at the next Step, even if that
    // takes no time. Fading in within 0 seconds likewise gives the full 8 at once.
    FadeOutMovie(FindMovie("Fade"));
    Step(0);
    EXPECT_EQ(*Loaded(x), 0);
    EXPECT_EQ(FindPlayingMovie(FindMovie("Fade")), nullptr);
    FadeInMovie(FindMovie("Fade"), FindScreen("Screen"), 0);
    Step(0);
    EXPECT_EQ(*Loaded(x), 8);
}

TEST_F(ScreenDeviceTest, CommandsShowScreensAndPlayMovies)
{
    ScreenWriter first(m_package, "First");
    // The intro plays Own and then replaces First by Second. Own goes with its screen, so its
    // event at 1 s is not reached.
    first.OnIntro().At(0.05f).Fire("PlayMovie", "Own").Fire("ShowScreen", "Second");
    first.Movie("Own").Fire("Note", "a").At(1).Fire("Note", "never");
    // Asking for an unknown screen still ends the one that asks.
    ScreenWriter(m_package, "Second").OnIntro().At(0.5f).Fire("ShowScreen", "Missing");
    MovieWriter(m_package, "Free").Fire("Note", "b").At(1).Fire("Note", "never");
    Load();
    GameEventManager::Fire("ShowScreen", "First");
    GameEventManager::Fire("PlayMovie", "Free");
    Wait(200);
    EXPECT_FALSE(IsScreenActive(FindScreen("First")));
    EXPECT_TRUE(IsScreenActive(FindScreen("Second")));
    GameEventManager::Fire("StopMovie", "Free");
    // Commands without data have to be ignored, not read through the null pointer.
    for (const char* command :
         { "ShowScreen", "HideScreen", "ToggleScreenBool", "EditScreenValue", "PlayMovie", "StopMovie" })
        GameEventManager::Fire(command, nullptr);
    Wait(1500);
    EXPECT_FALSE(IsScreenActive(FindScreen("Second")));
    // Free starts at once, while Own waits for 0.05 s of the intro, hence b before a.
    EXPECT_EQ(s_notes, "ba");
}

TEST_F(ScreenDeviceTest, CommandsChangeTheVariablesOfTheEventsTarget)
{
    ScreenWriter writer(m_package, "Screen");
    writer.Float("Volume");
    writer.Bool("On");
    writer.OnIntro().Fire("ToggleScreenBool", "On");
    Load();
    Show(writer);
    CeScreen* const screen = FindScreen("Screen");
    bool isOn = false;
    EXPECT_TRUE(GetScreenBool(screen, "On", &isOn) && isOn);
    // Setters refuse a variable of another type as well as an unknown name.
    EXPECT_FALSE(SetScreenFloat(screen, "On", 0));
    EXPECT_FALSE(SetScreenInt(screen, "Missing", 0));

    // The data is a name, a mode and a change. W jumps to the other end when the sum leaves 0 to
    // 1, so 0.95 + 0.1 gives 0 and not 0.05; C stops at the end. A sum of exactly 1 is still
    // inside. Incomplete data, a change that is no number and an overlong name leave the value
    // alone.
    const struct
    {
        float before;
        std::string data;
        float after;
    } cases[] = {
        { 0.95f, "Volume:W:+0.1", 0 },   { 0.95f, "Volume:C:+0.1", 1 },
        { 0.05f, "Volume:W:-0.1", 1 },   { 0.05f, "Volume:C:-0.1", 0 },
        { 0.9f, "Volume:W:0.1", 1 },     { 0.1f, "Volume:C:0.2", 300 / 1000.0f },
        { 0.5f, "Volume:C:much", 0.5f }, { 0.5f, "Volume:", 0.5f },
        { 0.5f, "Volume", 0.5f },        { 0.5f, std::string(200, 'V') + ":C:0.1", 0.5f },
    };
    for (const auto& c : cases)
    {
        float value = c.before;
        SetScreenFloat(screen, "Volume", value);
        GameEventManager::Fire("EditScreenValue", c.data.c_str());
        GetScreenFloat(screen, "Volume", &value);
        EXPECT_EQ(value, c.after) << c.data;
    }
}

TEST_F(ScreenDeviceTest, PackagesComeAndGoWithoutHarmToEachOther)
{
    const ScreenWriter own = AddSquare("Shared", 0x00FF00);
    Load();
    // The package of version 36 is refused, that of 37 accepted, and neither may disturb the first
    // one.
    for (const std::uint32_t version : { 36, 37 })
    {
        PackWriter pack;
        FrontEndPackage package;
        package.GetHeader()->m_version = version;
        ScreenWriter(package, "Shared");
        ScreenWriter visitor(package, "Visitor");
        visitor.Sprite({}, { 1, 1 }); // with the first package's texture
        visitor.Button("Button", {}, { 1, 1 }).OnFocus().Fire("Note", "lit");
        MovieWriter(package, "Later");
        package.Write(pack, "visitor");
        StreamPack* const loaded = LoadPack(pack);
        // Both packages have a screen of this name; the one loaded first keeps it.
        EXPECT_EQ(FindScreen("Shared"), Loaded(own.Get()));
        EXPECT_EQ(DisplayScreen(FindScreen("Visitor"), 0), version == 37);
        RequestMovieStart("Later", true);
        Step();
        // Unloads while the request for Later is pending and Visitor may be on display. The calls
        // that follow must not touch what went with the pack.
        StreamMgr::Unload(loaded);
        PointerHitTest(0.5f, 0.5f, true, true);
        PointerHitTest(0.5f, 0.5f, true, true);
        ProcessMovieStartRequests();
        GameEventManager::Fire("ToggleScreenBool", "On");
        Show(own);
        EXPECT_EQ(LookAtMiddle(), 0x00FF00u);
    }
}

TEST_F(ScreenDeviceTest, NamesAreMappedToTheVariantsForTheDisplay)
{
    const char* const items[][3] = {
        { "Narrow", "Narrow43", "4:3" },
        { "Both", "B43", "4:3" },
        { "Both", "BothLow", "LoDef-4:3" },
        { "Small", "SmallLow", "LoDef" },
    };
    NamedDataHeader header;
    // 13 entries: the type and 4 rows of 3 names.
    header.Init(0, 0, 13);
    NamedData table;
    table.Begin(&header);
    table.AddString("Type", "RemapScreens");
    for (int i = 0; i < 4; ++i)
        for (int key = 0; const char* name : { "OrigName", "NewName", "Why" })
            table.AddString(NameKey::MakeIndexed(name, i), items[i][key++]);
    ScreenMapper::Init(&table);

    // At 1024 without a wide display Both fits two rows, and the narrower condition LoDef-4:3
    // wins. At 1025 it gets B43, so 1024 is the last width that counts as low. Case does not
    // matter, and a name without a fitting row comes back unchanged.
    const struct
    {
        const char* name;
        unsigned width;
        bool isWide;
        const char* variant;
    } cases[] = {
        { "Narrow", 1024, false, "Narrow43" }, { "Narrow", 1280, true, "Narrow" },
        { "BOTH", 1024, false, "BothLow" },    { "Both", 1025, false, "B43" },
        { "Small", 1024, true, "SmallLow" },   { "Small", 1280, true, "Small" },
        { "Other", 640, false, "Other" },
    };
    for (const auto& c : cases)
        EXPECT_STREQ(ScreenMapper::RemapScreenName(c.name, c.width, c.isWide), c.variant);
    // The mapper was given the address of the table, which works on the header, so it is shut down
    // before the header is freed.
    ScreenMapper::Shutdown();
    header.Free();
}
