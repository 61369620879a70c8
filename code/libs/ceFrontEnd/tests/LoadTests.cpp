// Data that is damaged, and data that comes and goes on another thread.
#include "FrontEndDeviceTest.h"
#include "SampleData/Formats/AnimData.h"
#include "SampleData/Formats/SkeletonData.h"
#include "ceFrontEnd/CeGameLink.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <cstring>
#include <random>
#include <thread>

namespace
{
// The glyphs are solid blocks, so any text that is drawn shows up in the image.
FontData MakeFont(int size)
{
    FontData font = { .m_size = size, .m_baseline = size, .m_lineHeight = size, .m_pageSize = 32 };
    for (const wchar_t c : { L'A', L'B', L'O' })
        font.m_glyphs[c] = { 16, 14, 14, 0, 14, std::vector<std::uint8_t>(14 * 14, 255) };
    font.m_kerning[{ L'A', L'B' }] = -1;
    return font;
}

// Puts one track of each of several value kinds into the movie, so that the damage test reaches
// their keys, targets and curves.
void AddValueTracks(FrontEndPackage& package, MovieWriter movie, ObjectWriter sprite)
{
    const CeCurve* const curve = package.AddCurve({ { 0, 0 }, { 1, 1 } });
    movie.AnimateColour(&sprite->m_colour, { { 0, 0 }, { 1, ~0u } })
        .Animate(sprite.Alpha(), { { 0, 0 }, { 1, 255 } })
        .Animate(&sprite->m_position, { { 0, {} } })
        .Animate(&sprite->m_rotation, { { 0, QuatIdentity } })
        .Switch(&sprite->m_colour, { { 0, -1 } });
    // The same curve serves as the weight of this track and as the easing of its first key, two
    // different references to one record.
    CeValueTrack* const eased = movie.AddTrack<CeValueTrack>(CE_TRACK_FLOAT, &sprite->m_size.x);
    package.Point(eased->m_weight, eased, curve);
    CeFloatKey* const key = movie.AddKey<CeFloatKey>(eased, 0);
    package.Point(key->m_easing, key, curve);
    movie.AddKey<CeFloatKey>(eased, 1);
    CeEulerTrack* const turn =
        movie.AddTrack<CeEulerTrack>(CE_TRACK_BEZIER_EULER, package.AddEulerAngles(sprite.Get()));
    turn->m_channel = CE_VALUE_EULER_Z;
    movie.AddKey<CeBezierKey>(turn, 0);
}

// Adds the tracks that move objects and models. The skeleton and animations they name lie in the
// host's pack, so they stay loaded while visitors come and go.
void AddStagingTracks(FrontEndPackage& package, MovieWriter movie)
{
    CeGameLink* const model = package.AddGameLink(CE_LINK_CAMERA, "Model");
    CeObject* const mark = package.AddLocator("Mark", {}, model);
    CePathTrack* const path = movie.AddTrack<CePathTrack>(CE_TRACK_BEZIER_PATH, mark);
    package.Point(path->m_path, path,
                  package.AddSpline("Way", { {}, { 1, 0, 0 }, { 2, 0, 0 }, { 3, 0, 0 } }));
    CeAimKey* const aim = movie.AddKey<CeAimKey>(movie.AddTrack<CeAimTrack>(CE_TRACK_AIM_TRANSFORM, mark), 0);
    package.Point(aim->m_aimObject, aim, model);
    aim->m_flags = CeAimKey::Aims;
    auto* const beside = movie.AddTrack<CeLocalTransformTrack>(CE_TRACK_LOCAL_TRANSFORM, mark);
    package.Point(beside->m_reference, beside, mark);
    movie.AddKey<CeNoiseKey>(movie.AddTrack<CeNoiseTrack>(CE_TRACK_POSITION_NOISE, &mark->m_position), 0)
        ->m_period = 1;

    // "Root" is the only bone of the skeleton "stick".
    auto* const bone = movie.AddTrack<CeAnimBoneTrack>(CE_TRACK_ANIM_BONE, mark);
    package.Refer(bone->m_pSkeleton, "SKL:stick");
    package.Refer(bone->m_pAnim, "ANM:rest");
    bone->m_boneName = package.GetName("Root");
    auto* const clip = movie.AddTrack<CeAnimClipTrack>(CE_TRACK_ANIM_CLIP);
    package.Refer(clip->m_pAnim, "ANM:rest");
    package.Point(clip->m_model, clip, model);
    auto* const shot = movie.AddTrack<CeCameraAnimTrack>(CE_TRACK_CAMERA_ANIM);
    package.Refer(shot->m_pAnim, "CAMANM:shot");
    package.Point(shot->m_camera, shot, model);
}

// With a record of nearly every kind.
DataBlock& AddPackage(PackWriter& pack)
{
    // The package lives only during this call; what the caller gets is the block that was written
    // into the pack.
    FrontEndPackage package;
    ScreenWriter screen(package, "Visitor");
    // Lies in the middle of the screen, where Visit points and clicks.
    ButtonWriter button = screen.Button("Button", {}, { 1, 1 });
    button.Highlight(button.Text({}, "AB", GetFontName("block", 16)).Wrap(1).From("Label"), 0xFF7F7F7F);
    // The button leads to itself and its press swaps the screen for itself, so links and events
    // come back to where they started.
    button.LeadsTo(CE_INPUT_DOWN, button).OnPress().Fire("Note", "pressed").Swap("Visitor");
    const ObjectWriter sprite = screen.Sprite({}, { 1, 1 });
    package.Point(sprite->m_pMoreParams, package.AddShader("frontend", { { "g_LOD", { 0, 0, 0, 0 } } }));
    screen.AddInstance({}, { &sprite, 1 });
    AddValueTracks(package, screen.OnIdle(), sprite);

    // The movie can be reached in two ways: as part of the screen's intro, and by its name from
    // the loader thread in the last test.
    MovieWriter nested(package, "Nested");
    AddStagingTracks(package, nested.QuickTimeEvent({ "Dodge" }, 1));
    auto* const nesting = screen.OnIntro().Length(1).AddTrack<CeSubMovieTrack>(CE_TRACK_SUB_MOVIE);
    package.Point(nesting->m_pMovie, nested.Get());
    return package.Write(pack, "visitor");
}

// Keeps a host screen loaded and shown while other packs visit, so each visit also checks what the
// host has taken from the visitor and must give back.
class LoadDeviceTest : public FrontEndDeviceTest
{
protected:
    // A text with a token and a button's picture, and what the visiting package refers to.
    void SetUp() override
    {
        FrontEndDeviceTest::SetUp();
        SkeletonData stick;
        stick.Add("Root", "", {});
        stick.Write(m_pack, "stick");
        AnimData{ .m_frames = { stick.GetRestPose(), stick.GetRestPose() } }.Write(m_pack, "rest");
        DataBlock& shot = m_pack.Add(RESTYPE_CAMERAANIM, "shot");
        // The count in the header has to agree with the keys added behind it.
        shot[shot.Add<CeCameraAnim>()].m_keyCount = 2;
        shot.Add<KeyTrackKey>(2);
        AddFont(m_pack, "block", MakeFont(12));
        ScreenWriter host(m_package, "Host");
        host.StayVisible().Text({}, "TEXT", GetFontName("block", 16));
        Load();
        Show(host);
        GetHooks().m_hasCameras = true;
        GetHooks().m_pfnApplyLink = NullFunc;
        // Hooked in after the host has loaded, and counted from zero, so only the visitors'
        // complaints matter.
        LogHook = CountComplaints;
        s_complaints = 0;
    }
    void TearDown() override
    {
        LogHook = m_log;
        FrontEndDeviceTest::TearDown();
    }

    static void CountComplaints(const char* format, ...)
    {
        // Looks at the format alone, not at its arguments, so the word must stand in the format
        // itself.
        s_complaints += strstr(format, "damaged") != nullptr;
    }

    static DataBlock& AddTable(PackWriter& pack)
    {
        // The text contains a token, which Visit ties to the entry "KEY", and a character for
        // which AddButtons brings a picture. Expanding it thus uses the table, the font and the
        // pictures together.
        return AddStringTable(pack, "visitor", { { "TEXT", L"A[KEY]\u2810", L"B" }, { "KEY", L"BO" } });
    }
    // Bears the same name as the host's font, so the host's text can take it and must let go of it
    // again.
    static DataBlock& AddLargerFont(PackWriter& pack) { return AddFont(pack, "block", MakeFont(16)); }
    static DataBlock& AddButtons(PackWriter& pack)
    {
        return AddButtonImages(pack, "visitor",
                               { { 0x2810, 99, Picture(~0u) }, { 0x2811, 99, Picture(~0u) } });
    }

    // Loads the pack, uses what it has brought, and unloads it.
    void Visit(const PackWriter& pack, bool draws)
    {
        StreamPack* const loaded = LoadPack(pack);
        ASSERT_NE(loaded, nullptr);
        ClearTextFonts();
        BmpFontMgr::SetToken("[KEY]", "KEY", true);
        // Packs with only fonts, pictures or texts have no such screen and go through the same
        // steps.
        DisplayScreen(FindScreen("Visitor"), 1);
        for (int frame = 0; frame < 3; ++frame)
        {
            // The pointer rests on the button for two frames and clicks in the third.
            PointerHitTest(0.5f, 0.5f, frame == 2, true);
            Step(300);
        }
        if (draws)
            Look([] {});
        // Nothing closes the screen first: unloading must cope with a screen and a font that are
        // still in use.
        StreamMgr::Unload(loaded);
    }

    static inline int s_complaints;
    // Set when the fixture is constructed, before SetUp replaces the hook, so TearDown can put the
    // earlier one back.
    decltype(LogHook) m_log = LogHook;
};
}

// With --gtest_repeat, each round tries other values.
TEST_F(LoadDeviceTest, AChangedWordIsRefusedOrHarmless)
{
    static std::mt19937 s_random;
    // Picks one of eight kinds of damage: zero, a small number, a small offset, a shifted or
    // misaligned value, any value, the largest signed number and all bits.
    const auto getDamage = [](std::uint32_t word) -> std::uint32_t
    {
        const std::uint32_t some = s_random();
        // Unsigned arithmetic wraps, so this is a multiple of 4 from -256 to 252: as an offset it
        // stays aligned and often lands on another record.
        const std::uint32_t nearby = (some % 128 - 64) * 4;
        return std::array{
            0u, some % 40, nearby, word + nearby, word + 1, some, 0x7FFFFFFFu, ~0u
        }[s_random() % 8];
    };
    for (const auto add : { AddPackage, AddLargerFont, AddButtons, AddTable })
    {
        PackWriter pack;
        DataBlock& data = add(pack);
        // The pictures are used only through a text that contains their characters. The table is
        // not damaged in this round.
        if (add == AddButtons)
            AddTable(pack);
        // The unharmed pack must pass without a complaint, or those counted later would prove
        // nothing.
        Visit(pack, true);
        ASSERT_EQ(s_complaints, 0);
        // Goes through the block in steps of four bytes and leaves out an incomplete word at the
        // end.
        for (Place<std::uint32_t> word; word.m_offset + 4 <= data.GetBytes().size(); word = word + 1)
        {
            // The word is put back after the visit, so each visit meets exactly one damaged word.
            const std::uint32_t sound = std::exchange(data[word], getDamage(data[word]));
            Visit(pack, s_random() % 16 == 0);
            data[word] = sound;
        }
        // Not every change has to be refused, since many give valid data, but each kind of pack
        // must have had at least one refusal.
        EXPECT_GT(std::exchange(s_complaints, 0), 0);
    }
}

// Each case spoils one reference or type in an otherwise sound screen and must bring exactly one
// complaint, where following it could loop or treat one kind of record as another.
TEST_F(LoadDeviceTest, RingsAndStrayTargetsAreRefused)
{
    using Damage = void (*)(FrontEndPackage&, ScreenWriter&, ObjectWriter&);
    const std::pair<const char*, Damage> cases[] = {
        { "list", [](auto& package, auto&, auto& sprite) { package.Point(sprite->m_pNext, sprite.Get()); } },
        { "siblings",
          [](auto& package, auto&, auto& sprite) { package.Point(sprite->m_pSibling, sprite.Get()); } },
        { "children",
          [](auto& package, auto& screen, auto& sprite) { package.Point(sprite->m_pChild, screen.Get()); } },
        { "parents",
          [](auto& package, auto& screen, auto& sprite) { package.Point(screen->m_pParent, sprite.Get()); } },
        { "instance",
          [](auto&, auto& screen, auto&) { screen.AddInstance({}, std::array<ObjectWriter, 1>{ screen }); } },
        { "type", [](auto&, auto&, auto& sprite) { sprite->m_type = CE_OBJECT_TEXT; } },
        { "focus", [](auto& package, auto& screen, auto& sprite)
          { package.Point(screen->m_pDefaultFocus, static_cast<CeButton*>(sprite.Get())); } },
        { "track on a pointer",
          [](auto&, auto& screen, auto& sprite) {
              // The address is inside the package, but a float written there would overwrite a
              // reference.
              screen.OnIdle().Animate(reinterpret_cast<float*>(&sprite->m_pChild), { { 0, 1 } });
          } },
        { "nesting",
          [](FrontEndPackage& package, ScreenWriter& screen, ObjectWriter&)
          {
              // The movie contains itself, so playing it would never come to an end.
              MovieWriter idle = screen.OnIdle();
              package.Point(idle.AddTrack<CeSubMovieTrack>(CE_TRACK_SUB_MOVIE)->m_pMovie, idle.Get());
          } },
    };
    for (const auto& [what, damage] : cases)
    {
        FrontEndPackage package;
        ScreenWriter screen(package, "Visitor");
        ObjectWriter sprite = screen.Group();
        damage(package, screen, sprite);
        PackWriter pack;
        package.Write(pack, "visitor");
        Visit(pack, false);
        // Setting the count back keeps the cases apart; the name tells which one failed.
        EXPECT_EQ(std::exchange(s_complaints, 0), 1) << what;
    }
}

TEST_F(LoadDeviceTest, AbsentResourcesAndMoviesThatStartThemselvesDoNoHarm)
{
    PackWriter pack;
    pack.AddBasicName("TEX:absent"); // its references get a number, not an address
    // A front-end resource that consists of nothing but a short text.
    pack.Add(RESTYPE_FRONTEND, "cut").AddText("short");
    FrontEndPackage package;
    ScreenWriter screen(package, "Visitor");
    screen.Sprite({}, { 1, 1 }, "absent");
    package.Point(screen->m_pParams, package.AddShader("frontend", { { "t_colour", { 1 } } }));
    // The movie asks by name for its own start while it plays.
    screen.OnIntro().Name("Again").Fire("PlayMovie", "Again");
    package.Write(pack, "visitor");
    Visit(pack, true);
    EXPECT_EQ(s_complaints, 1);
}

TEST_F(LoadDeviceTest, ATokenLosesItsTextWithItsTable)
{
    PackWriter pack;
    AddTable(pack);
    Visit(pack, false);
    // The visit tied the token to a text of the table. With the table gone the token must stand
    // for itself again.
    EXPECT_EQ(BmpFontMgr::ExpandTokens(L"[KEY]"), L"[KEY]");
}

// Takes the font away between the update and the drawing of one frame. An image that is black
// throughout shows that the host's text was left out.
TEST_F(LoadDeviceTest, AFontThatALoadTakesAwayIsNotDrawnAnyMore)
{
    PackWriter pack;
    AddLargerFont(pack);
    AddTable(pack);
    StreamPack* const loaded = LoadPack(pack);
    SetBusy(true);
    Step();
    StreamMgr::Unload(loaded);
    // Look cannot be used here: it steps before it draws, and the update would come after the
    // unload.
    RunFrame([] { CeFrontEndRender::Draw(nullptr); }, [] { EXPECT_EQ(std::ranges::max(ReadImage()), 0u); });
}

TEST_F(LoadDeviceTest, TheLoadingScreenRunsOnWhileAnotherThreadLoadsAndUnloads)
{
    PackWriter pack;
    for (const auto add : { AddPackage, AddLargerFont, AddButtons, AddTable })
        add(pack);
    const TestFolder folder;
    // Written to a file so that the other thread can load it by path in every round.
    const std::string path = folder.Write("visitor.bin", pack.Write());
    SetBusy(true);
    std::atomic<bool> isDone = false;
    std::thread loader(
        [&]
        {
            for (int round = 0; round < 60; ++round)
            {
                StreamPack* const loaded = StreamMgr::LoadFile(path.c_str(), 0, HEAP_LOCATION_BIN);
                RequestMovieStart("Nested", true);
                BmpFontMgr::SetToken("[KEY]", "KEY", true);
                ClearTextFonts(); // the host's text takes the visitor's font
                // Pauses of 0 to 7 milliseconds let the unload fall at changing points of the
                // other thread's frame.
                Sleep(round % 8);
                StreamMgr::Unload(loaded);
            }
            isDone = true;
        });
    while (!isDone)
    {
        // Searches the tables while the loader changes them. None of these may be found: "Nested"
        // is the name of a movie, not of a spline.
        for (int lookup = 0; lookup < 2000; ++lookup)
            EXPECT_FALSE(FindScreen("Nobody") || FindSpline("Nested") || BmpFontMgr::GetText(1));
        Look([] {});
    }
    // The thread must be joined before it is destroyed, so the loop uses only checks that do not
    // leave the test.
    loader.join();
    SetBusy(false);
    EXPECT_EQ(s_complaints, 0);
}
