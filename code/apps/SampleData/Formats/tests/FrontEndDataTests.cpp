// Writers and readers share their records, so these tests read the bytes by their offsets.
#include "SampleData/Formats/FontData.h"
#include "SampleData/Formats/ScreenWriter.h"
#include "ceFrontEnd/CeGameLink.h"

#include <gtest/gtest.h>

namespace
{
// A position in the written data, from which fields are read by byte offset. Equality compares
// addresses, so it tells whether two paths through the data end at the same record, not whether
// contents match.
struct Bytes
{
    const std::byte* m_pAt;

    template<class T = std::int32_t>
    T Read(int offset) const
    {
        // Copying works at any alignment, which GetName needs because its texts differ in length.
        T value;
        memcpy(&value, m_pAt + offset, sizeof value);
        return value;
    }
    // The stored word is a distance from the field itself, with 0 for null: 12 in the field at 84
    // leads to 96.
    Bytes Follow(int offset) const { return { Read(offset) ? m_pAt + offset + Read(offset) : nullptr }; }
    // Here the distance counts from the start of the record, so 12 leads to 12 wherever the field
    // lies. 0 is no null but the record itself.
    Bytes FromRecord(int offset) const { return { m_pAt + Read(offset) }; }
    Bytes operator+(int offset) const { return { m_pAt + offset }; }
    bool operator==(const Bytes&) const = default;
    template<class Char = char>
    const Char* Text() const
    {
        return reinterpret_cast<const Char*>(m_pAt);
    }
};

// The names follow one another as an index word, the text and its closing zero, so they can only
// be found by walking: "Menu" takes 4 + 4 + 1 = 9 bytes. An index that is not in the list gives a
// text that fails the comparison and shows up in the test's output.
std::string GetName(Bytes package, int index)
{
    Bytes entry = package + 188;
    for (int i = 0; i < package.Read(184); ++i, entry = entry + int(strlen((entry + 4).Text()) + 5))
        if (entry.Read(0) == index)
            return (entry + 4).Text();
    return "(none)";
}

template<class Record, class Field>
int Offset(Field Record::*field)
{
    // offsetof needs the name of a field, which a pointer to member cannot supply, so the distance
    // is measured between addresses in a real record.
    static const Record s_record = {};
    return static_cast<int>(reinterpret_cast<const char*>(&(s_record.*field)) -
                            reinterpret_cast<const char*>(&s_record));
}
}

TEST(FrontEndData, AScreenHasTheStoredLayout)
{
    FrontEndPackage writer;
    ScreenWriter menu(writer, "Menu");
    ButtonWriter go = menu.StayVisible().Button("Go", { 1, 2 }, { 3, 4 });
    go.Texture("wood").Colour(ScreenColour(0xFE0002, 9));
    go.LeadsTo(CE_INPUT_LEFT_STICK, go, 90).OnPress().At(0.5f).Fire("StartMenu", "Quit");
    go.Text({}, "LABEL", "font").Wrap(5).Align(TEXT_FROM_START, TEXT_TO_END).From("Label");
    menu.OnBack().Name("Back").Swap("Other");
    writer.AddGameLink(CE_LINK_LIGHT, "Lamp");
    PackWriter pack;
    const DataBlock& data = writer.Write(pack, "menus");
    const Bytes package = { data.GetBytes().data() };
    // Records hold an index where a name belongs, so the word is read first and then looked up in
    // the package's list.
    const auto name = [&](Bytes record, int offset) { return GetName(package, record.Read(offset)); };
    EXPECT_EQ(package.Read(160), 37);

    const Bytes screen = package.Follow(84);
    EXPECT_EQ(std::tuple(screen.Read(48), name(screen, 128), screen.Read(168)), std::tuple(4, "Menu", 4));
    EXPECT_EQ(screen.Follow(88), package);
    EXPECT_EQ(screen.Follow(160), package + 112);
    EXPECT_EQ(screen.Follow(92).Read<float>(84), 90);
    EXPECT_EQ(screen.Follow(96).Read<float>(24), -6.4f);

    const Bytes button = screen.Follow(132);
    // Three fields of the screen must lead to one and the same button, not to equal copies.
    EXPECT_EQ(screen.Follow(56), button);
    EXPECT_EQ(screen.Follow(124), button);
    EXPECT_EQ(button.Follow(60), screen);
    EXPECT_EQ(
        std::tuple(button.Read<float>(12), button.Read<float>(20), button.Read<float>(36), button.Read(48)),
        std::tuple(1, 2, 4, 1));
    // The three parts of 0xFE0002 are halved and stored in reverse, 0x7F in the lowest byte, then
    // 0x00 and 0x01, while the 9 on top keeps its value.
    EXPECT_EQ(std::tuple(button.Read(64), name(button, 92), button.Read(112)),
              std::tuple(0x0901007F, "Go", 1));
    EXPECT_EQ(button.Follow(72), package.Follow(104));
    EXPECT_EQ(name(button.Follow(76), 4), "t_colour");
    EXPECT_EQ(button.Follow(76).Follow(8), package.Follow(108));
    // Ends the test if the count differs, because the next lines index the list.
    ASSERT_EQ(data.GetReferences().size(), 2u);
    EXPECT_EQ(package + data.GetReferences()[0].m_offset, package.Follow(104) + 4);
    EXPECT_EQ(package + data.GetReferences()[1].m_offset, package.Follow(108) + 12);
    // The link's target at 8 is the button it starts from, as go was passed to its own LeadsTo.
    const Bytes link = button.Follow(120);
    EXPECT_EQ(std::tuple(link.Read(4), link.Follow(8), link.Read<float>(16)), std::tuple(28, button, 90));

    const Bytes text = screen.Follow(140);
    EXPECT_EQ(std::tuple(name(text, 92), text.Read(96), name(text, 120)),
              std::tuple("LABEL", NameHash("LABEL"), "font"));
    EXPECT_EQ(std::tuple(text.Read<float>(108), text.Read(112), text.Read(116)), std::tuple(5, 1, 0x0201));
    const Bytes variable = screen.Follow(164);
    EXPECT_EQ(std::tuple(name(variable, 4), variable.Read(8)), std::tuple("Label", 1));
    const Bytes binding = screen.Follow(100).Follow(44);
    EXPECT_EQ(std::tuple(binding.Read(4), binding.Read(36), binding.Read(44), binding.Read(52)),
              std::tuple(10, 4, 4, 1));
    // The binding counts both distances from its own start. They join the variable's field at 12
    // to the text's field at 92, the one that holds "LABEL".
    EXPECT_EQ(binding.FromRecord(32), variable + 12);
    EXPECT_EQ(binding.FromRecord(40), text + 92);

    const Bytes press = button.Follow(104);
    EXPECT_EQ(std::tuple(press.Read<float>(24), press.Follow(48), press.Follow(52)),
              std::tuple(0.6f, package + 112, package));
    const Bytes event = press.Follow(44);
    EXPECT_EQ(std::tuple(event.Read(4), event.Read<float>(16), event.FromRecord(32)),
              std::tuple(8, 0.6f, screen));
    // The key keeps the 0.5 given to At, while the press and its event both hold 0.6.
    const Bytes key = event.Follow(28);
    EXPECT_EQ(std::tuple(key.Read<float>(4), name(key, 8), name(key, 12)),
              std::tuple(0.5f, "StartMenu", "Quit"));
    const Bytes back = screen.Follow(116);
    EXPECT_EQ(std::tuple(name(back, 16), back.Follow(44).Read(4), name(back.Follow(44), 36)),
              std::tuple("Back", 18, "Other"));

    const Bytes lamp = package.Follow(76);
    EXPECT_EQ(package.Follow(56), lamp);
    EXPECT_EQ(std::tuple(lamp.Read(48), name(lamp, 72), lamp.Read(76)), std::tuple(6, "Lamp", 9));
}

TEST(FrontEndData, TracksHaveTheStoredLayout)
{
    // The last field of each record: all before it are words.
    const std::pair<int, int> offsets[] = {
        { Offset(&CeValueTrack::m_flags), 40 },
        { Offset(&CeEulerTrack::m_channel), 44 },
        { Offset(&CeIntTrack::m_weight), 44 },
        { Offset(&CeDrivenTrack::m_weight), 52 },
        { Offset(&CeSubMovieTrack::m_timeCurve), 44 },
        { Offset(&CeAnimClipTrack::m_rootMotionFlags), 52 },
        { Offset(&CeBoneAttachTrack::m_cachedBone), 48 },
        { Offset(&CeCameraAnimTrack::m_timing), 48 },
        { Offset(&CePathTrack::m_orients), 48 },
        { Offset(&CeAnimBoneTrack::m_bone), 60 },
        { Offset(&CeLookAtTrack::m_cachedBones), 48 },
        { Offset(&CeLocalTransformTrack::m_weight), 44 },
        { Offset(&CeAnimPhaseTrack::m_loops), 52 },
        { Offset(&CeQteTrack::m_windowStart), 64 },
        { Offset(&CeNoiseTrack::m_flags), 44 },
        { Offset(&CeColourKey::m_easing), 12 },
        { Offset(&CeVec3Key::m_easing), 24 },
        { Offset(&CeVec4Key::m_easing), 24 },
        { Offset(&CeBezierKey::m_flags), 20 },
        { Offset(&CeRangeKey::m_easing), 24 },
        { Offset(&CePoseKey::m_easing), 40 },
        { Offset(&CeAimKey::m_aimObject), 56 },
        { Offset(&CePathKey::m_easing), 44 },
        { Offset(&CeLookAtKey::m_easing), 44 },
        { Offset(&CeNoiseKey::m_period), 40 },
        { Offset(&CeSpline::m_pSegments), 84 },
        { Offset(&CeInstance::m_pSet), 88 },
        { Offset(&CeGameLink::m_poseChanged), 92 },
    };
    // A field added, removed or resized ahead of the last one shifts it, while two swapped words
    // go unnoticed. The row is printed because the pairs carry no names.
    for (std::size_t row = 0; row < std::size(offsets); ++row)
        EXPECT_EQ(offsets[row].first, offsets[row].second) << "row " << row;
}

TEST(FrontEndData, FontsButtonsAndStringsHaveTheStoredLayout)
{
    PackWriter pack;
    FontData face = { 24, 20, 28 };
    // B is given before the space, but glyphs are stored in order of their codes, so B is expected
    // second.
    face.m_glyphs = { { L'B', { 9, 2, 3, -1, 5, std::vector<std::uint8_t>(6) } }, { L' ', { 7 } } };
    face.m_kerning = { { { L'B', L' ' }, -2 } };
    const Bytes font = { AddFont(pack, "menu", face).GetBytes().data() };
    EXPECT_STREQ(font.Text(), "menu.fnt_plain");
    EXPECT_EQ(std::tuple(font.Read<float>(200), font.Read<float>(224), font.Read<float>(228)),
              std::tuple(24, 20, 28));
    EXPECT_EQ(std::tuple(font.Read(264), font.Read(272), font.Read(280)), std::tuple(1, 1, 2));
    EXPECT_EQ(font.Follow(268).Read(4), 512);
    // The pair is packed into one word, with B, 0x42, in the upper half and the space, 0x20, in
    // the lower.
    EXPECT_EQ(std::tuple(font.Follow(276).Read(0), font.Follow(276).Read<short>(4)),
              std::tuple(0x420020, -2));
    // Skips the 16 bytes of the space's glyph. The word at 12 holds the single bytes 2, 3, -1 and
    // 5, lowest first, so -1 shows as 0xFF.
    const Bytes glyph = font.Follow(284) + 16;
    EXPECT_EQ(std::tuple(glyph.Read<short>(0), glyph.Follow(4), glyph.Read<short>(10), glyph.Read(12)),
              std::tuple('B', font.Follow(268), 9, 0x05FF0302));

    const Bytes set = {
        AddButtonImages(pack, "pad",
                        { { 0x2801, 9, Picture(0) }, { 0x2800, 32, Picture(0) }, { 0x2800, 16, Picture(0) } })
            .GetBytes()
            .data()
    };
    // Images are grouped by their first number, 0x2800 before 0x2801, and ordered by the second
    // within a group, 16 before 32, whatever order they were given in. The 0 at 8 ends the list of
    // groups.
    EXPECT_EQ(std::tuple(set.Read(0), set.Follow(8).Read(0), set.Follow(8).Read(8)),
              std::tuple(0x2800, 0x2801, 0));
    EXPECT_EQ(std::tuple(set.Follow(4).Read(0), set.Follow(4).Read(8), set.Follow(4).Follow(96).Read(0)),
              std::tuple(16, 1, 32));

    const Bytes table = {
        AddStringTable(pack, "english", { { "Door", L"door" }, { "abc", L"keys", L"pad" } }).GetBytes().data()
    };
    const Bytes entry = table.Follow(4);
    // Entries are three words long and ordered by the first word, which puts "abc" before "Door".
    EXPECT_EQ(std::tuple(table.Read(0), entry.Read(0), entry.Read(12)), std::tuple(2, 766887362, 1684627890));
    EXPECT_STREQ(entry.Follow(4).Text<wchar_t>(), L"keys");
    EXPECT_STREQ(entry.Follow(8).Text<wchar_t>(), L"pad");
    // 20 is 12 + 8, the second text of the entry for "Door". None was given, so it leads to the
    // first text.
    EXPECT_STREQ(entry.Follow(20).Text<wchar_t>(), L"door");
    // Names that differ only in case count as the same, and a table refuses to hold both.
    EXPECT_THROW(AddStringTable(pack, "twice", { { "a", L"" }, { "A", L"" } }), std::invalid_argument);
}
