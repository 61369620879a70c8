// What lies over the game while it is played. None takes input, and each has a place of its own.
#include "Page.h"
#include "ScreenSets.h"
#include "Spells/SpellType.h"

#include <utility>

using namespace Art;

namespace
{
// With a fade of 0 the screen stands there at once, as the subtitles, icons and spell lists do.
ScreenWriter MakeOverlay(FrontEndPackage& package, const char* name, float fadeSeconds = 0.3f)
{
    ScreenWriter screen(package, name);
    return fadeSeconds > 0 ? screen.FadeIn(fadeSeconds) : screen;
}

// Over a shadow, to be read against any sky.
void AddCaption(ObjectWriter parent, ScreenPoint place, const char* variable, FontSize size,
                std::uint32_t rgb, float width, TextAlignment alignment = TEXT_CENTRED)
{
    // The shadow is the same text in black, a little to the right and lower. Variable, size,
    // alignment and width must match those of the text over it, or its lines would break at other
    // words and come apart from it.
    parent.Text({ place.x + 0.02f, place.y - 0.02f }, "", Font(size))
        .Colour(ScreenColour(0))
        .From(variable)
        .Align(alignment)
        .Wrap(width);
    parent.Text(place, "", Font(size)).Colour(ScreenColour(rgb)).From(variable).Align(alignment).Wrap(width);
}

// The shade reaches half a unit past the text on either side, and its height grows with the
// letters. Each screen that uses this takes its text from its own variable "Objective".
void AddMessage(ScreenWriter screen, ScreenPoint place, FontSize size, std::uint32_t rgb, float width)
{
    screen.Sprite(place, { width + 1, 0.03f * static_cast<float>(size) }, Shade)
        .Colour(ScreenColour(Ink, 175));
    AddCaption(screen, place, "Objective", size, rgb, width);
}

void AddMessages(FrontEndPackage& package)
{
    // One line makes one screen. The loop below unpacks the members by position, so a new or moved
    // member has to be matched there.
    constexpr struct
    {
        const char* m_pScreen;
        ScreenPoint m_place;
        FontSize m_size;
        std::uint32_t m_colour;
        float m_width;
    } Messages[] = {
        { "ScreenMess_Title_BIG_SCN", { 0, 1.2f }, TITLE, Gold, 11 },
        { "ScreenMess_Rewards_SCN", { 0, 2.45f }, NORMAL, Gold, 7 },
        { "ScreenMess_SPELL_SCN", { 0, 1.9f }, NORMAL, 0xB8E0FF, 7 },
        { "ScreenMess_SCN", { 0, -2.37f }, NORMAL, Moonlight, 9 }, // below the hero's wand
        { "ScreenMess_Sub_SCN", { 0, -1.85f }, SMALL, Moonlight, 8 },
        { "ScreenMess_Place_SCN", { -4.5f, 0.6f }, SMALL, Gold, 3.2f },
        { "ScreenMess_checkp_SCN", { 5, 2.6f }, SMALL, Moonlight, 2.2f },
    };
    for (const auto& [name, place, size, colour, width] : Messages)
        AddMessage(MakeOverlay(package, name), place, size, colour, width);
}

// Over a picture that stands still for some seconds, so what has happened comes before the tip.
void AddDefeat(FrontEndPackage& package)
{
    ScreenWriter screen = MakeOverlay(package, "ScreenMess_DeathTip_SCN");
    screen.Sprite({ 0, 0.85f }, { 9, 0.9f }, Shade).Colour(ScreenColour(Ink, 175));
    screen.Text({ 0, 0.85f }, "You have fallen. Another try begins in a moment.", Font(NORMAL))
        .Colour(ScreenColour(Gold));
    // The tip goes on the same screen as the fixed line above, so both fade in together.
    AddMessage(screen, {}, NORMAL, Moonlight, 8);
}

// The key stands before each text: what lies in an open chest has only its name.
void AddPrompt(FrontEndPackage& package)
{
    constexpr float Height = -1.15f;
    // The key ends 0.1 to the left of this and the text begins here, so the gap between them stays
    // the same however long the key's name is. The text may run from -0.8 to 2.7, just inside the
    // shade, which ends at 2.75.
    constexpr float Start = -0.8f;
    constexpr float Width = 3.5f;
    ScreenWriter screen = MakeOverlay(package, "ScreenPrompts_SCN");
    screen.Sprite({ 0, Height }, { Width + 2, 0.03f * static_cast<float>(NORMAL) }, Shade)
        .Colour(ScreenColour(Ink, 175));
    screen.Text({ Start - 0.1f, Height }, "PROMPT_KEY", Font(NORMAL))
        .Colour(ScreenColour(Gold))
        .Align(TEXT_TO_END);
    AddCaption(screen, { Start, Height }, "Objective", NORMAL, Moonlight, Width, TEXT_FROM_START);
}

void AddFilmTexts(FrontEndPackage& package)
{
    ScreenWriter subtitles = MakeOverlay(package, "Screen_Subtitles", 0);
    constexpr ScreenPoint shadow = { 11, 0.7f }; // it must not darken the tips above it
    // Two shades lie in one place: this one takes its colour from a variable, the next keeps a
    // fixed dark one, so the text has a dark ground whatever that variable holds.
    subtitles.Sprite({ 0, -3 }, shadow, Shade).ColourFrom("Colour", CE_VAR_FLOAT);
    subtitles.Sprite({ 0, -3 }, shadow, Shade).Colour(ScreenColour(Ink, 130));
    // AddCaption would not do here, since the shadow reads a variable of its own, TextSH, beside
    // the Text of the line itself.
    subtitles.Text({ 0.02f, -3.02f }, "", Font(NORMAL)).Colour(ScreenColour(0)).From("TextSH").Wrap(9.5f);
    subtitles.Text({ 0, -3 }, "", Font(NORMAL)).From("Text").Wrap(9.5f);
    subtitles.OnIntro().Fire("SubtitlesOn");

    // Text returns the writer of the new text, so the colour at the end of the chain is that of
    // the words and not of the shade.
    MakeOverlay(package, "ScreenSkipMovie")
        .Sprite({ 5.5f, 3.25f }, { 1.8f, 0.6f }, Shade)
        .Text({}, "KEYS_SKIP", Font(SMALL))
        .Colour(ScreenColour(Mist));
}

void AddTimer(FrontEndPackage& package)
{
    ScreenWriter screen = MakeOverlay(package, "TimerScreen");
    screen.Sprite({ -5.1f, 2.5f }, { 4, 3 }, Shade).Colour(ScreenColour(Ink, 215));
    AddCaption(screen, { -6.1f, 3.15f }, "Time", HEADING, Gold, 3, TEXT_FROM_START);
    float y = 2.95f;
    // The pairs are spelled out because a loop over a braced list needs elements whose type can be
    // deduced. The step comes before the drawing, so the lines stand at 2.67, 2.39, 2.11 and 1.83.
    for (const auto& [label, variable] :
         { std::pair("Accuracy", "score_Acc"), std::pair("Knocked down", "score_knockD"),
           std::pair("Combinations", "score_spCombo"), std::pair("Quick stuns", "score_QuStuns") })
    {
        y -= 0.28f;
        screen.Text({ -6.1f, y }, label, Font(SMALL)).Colour(ScreenColour(Mist)).Align(TEXT_FROM_START);
        screen.Text({ -4, y }, "", Font(SMALL)).From(variable).Align(TEXT_TO_END);
    }
}

void AddHealthBar(FrontEndPackage& package, const char* name, ScreenPoint place, float width)
{
    // Health counts from 0 to 3 whatever the width of the bar, so 1.5 is half of either bar.
    constexpr ValueRange Health = { 0, 3 };
    ScreenWriter screen = MakeOverlay(package, name);
    ObjectWriter frame = screen.Sprite(place, { width + 0.08f, 0.2f }).Colour(ScreenColour(Ink, 220));
    const ObjectWriter bar =
        frame.Sprite({}, { width, 0.12f }).Colour(ScreenColour(0x42FF71)).ColourFrom("Tint");
    // A sprite grows from its middle, so the position has to move along with the size to keep the
    // left end still. With a width of 5 and a health of 1.5 the bar is 2.5 wide and stands at
    // -1.25, which is from -2.5 to 0.
    screen.OnShow()
        .Map(screen.Float("Health", Health.m_to), Health, &bar->m_size.x, { 0, width })
        .Map(screen.Float("Health"), Health, &bar->m_position.x, { -width / 2, 0 });
    // The left thorn is turned by 180 degrees and the right one by 0, so they mirror each other.
    for (const float side : { -1.0f, 1.0f })
        Turned(frame.Sprite({ side * (width / 2 + 0.15f), 0 }, { 0.3f, 0.3f }, Thorn), 90 - side * 90)
            .Colour(ScreenColour(Gold));
    screen.Sprite({ place.x, place.y + 0.27f }, { 2.4f, 0.4f }, Shade).Colour(ScreenColour(Ink, 150));
    AddCaption(screen, { place.x, place.y + 0.27f }, "Name", SMALL, Moonlight, width);
}

// The game switches it with two movies.
void AddIcon(FrontEndPackage& package, const std::string& name, ScreenPoint place, const char* picture,
             std::uint32_t rgb)
{
    // Screen and movies are named after the icon: CoverIcon gives CoverIconScreen, CoverIconOn and
    // CoverIconOff. Whoever plays them must use these names.
    ScreenWriter screen = MakeOverlay(package, (name + "Screen").c_str(), 0);
    // Starts with no alpha, so the icon stays unseen until its On movie has played. Both pictures
    // hang on this group and fade as one.
    ObjectWriter icon = screen.Group(place).Colour(ScreenColour(Moonlight, 0));
    icon.Sprite({}, { 0.58f, 0.58f }, picture).Colour(ScreenColour(Ink, 160));
    icon.Sprite({}, { 0.48f, 0.48f }, picture).Colour(ScreenColour(rgb));
    // Each movie begins at a fixed alpha, not at the present one, so On for an icon that is
    // already lit starts again from 0.
    screen.Movie(name + "On").Animate(icon.Alpha(), { { 0, 0 }, { 0.15f, 255 } });
    screen.Movie(name + "Off").Animate(icon.Alpha(), { { 0, 255 }, { 0.15f, 0 } });
}

// The name of a spell without a key, for as long as it is the choice.
void AddChosenName(ScreenWriter& screen, ObjectWriter row, SpellType type, const char* text)
{
    // One map can only rise or fall, so the peak at one number takes two: the group rises up to it
    // and the label falls after it. For spell 4, a choice of 3 gives 0 and 255, 4 gives 255 and
    // 255, 5 gives 255 and 0. Only at 4 are both lit.
    const float number = static_cast<float>(type);
    ObjectWriter group = row.Group();
    const TextWriter label = group.Text({}, text, Font(SMALL));
    screen.OnShow()
        .Map(screen.Int("Spell"), { number - 1, number }, group.Alpha(), { 0, 255 })
        .Map(screen.Int("Spell"), { number, number + 1 }, label.Alpha(), { 255, 0 });
}

// A bar that is lit while that spell is the choice.
void AddChoiceMark(ScreenWriter& screen, ObjectWriter row, SpellType type)
{
    // The same pair of maps as for a chosen name, here on a group that holds the bar alone, so the
    // key and name in the row stay visible when another spell is chosen.
    const float number = static_cast<float>(type);
    ObjectWriter group = row.Group().Colour(ScreenColour(Moonlight));
    ObjectWriter mark = group.Sprite({}, { 2.4f, 0.3f }, Band).Colour(ScreenColour(Ember));
    screen.OnShow()
        .Map(screen.Int("Spell"), { number - 1, number }, group.Alpha(), { 0, 255 })
        .Map(screen.Int("Spell"), { number, number + 1 }, mark.Alpha(), { 255, 0 });
}

// In the order of their keys. The last row is for all the spells without one.
void AddSpellSelection(FrontEndPackage& package, const char* name, ScreenPoint place)
{
    // m_pName only completes the name of a variable, such as HasTorpex, and m_pText is the text on
    // the screen. The two differ for Dolorix and Tardivia, so neither can be made from the other.
    constexpr struct
    {
        SpellType m_type;
        const char* m_pName;
        const char* m_pKey;
        const char* m_pText;
    } Spells[] = { { SPELL_TORPEX, "Torpex", "FE_BTN_LAY_ST_ICON", "Torpex_id" },
                   { SPELL_SAXIFEX, "Saxifex", "FE_BTN_PM_XDB", "Saxifex_id" },
                   { SPELL_DISARMIS, "Disarmis", "FE_BTN_LAY_EP_ICON", "Disarmis_id" },
                   { SPELL_IGNIVEX, "Ignivex", "FE_BTN_PM_YDB", "Ignivex_id" },
                   { SPELL_DOLORIX, "Dolorix", "FE_BTN_LAY_EX_ICON", "Burstio_id" },
                   { SPELL_TARDIVIA, "Tardivia", "FE_BTN_PM_BDB", "Tardivo_id" } };
    constexpr std::pair<SpellType, const char*> Others[] = { { SPELL_WARDLIGHT, "Wardlight_id" },
                                                             { SPELL_VOLATILE_FLASK, "VolatileFlask_id" },
                                                             { SPELL_PIXLETBANE, "Pixletbane_id" },
                                                             { SPELL_GLOOM_DUST, "GloomDust_id" },
                                                             { SPELL_STRANGULO_GAS, "StranguloGas_id" } };
    constexpr float Step = 0.34f;
    // Six steps make 2.04. The list starts half of that above the place, its rows run from 0 to
    // -1.7 and the shared last row lies at -2.04, so all seven are centred on the place.
    constexpr float Height = Step * std::size(Spells);
    ScreenWriter screen = MakeOverlay(package, name, 0);
    ObjectWriter list = screen.Group({ place.x, place.y + Height / 2 });
    list.Sprite({ 0, -Height / 2 }, { 3.2f, 3.6f }, Shade).Colour(ScreenColour(Ink, 190));
    float y = 0;
    for (const auto& [type, spell, key, text] : Spells)
    {
        ObjectWriter row = list.Group({ 0, y });
        // Comes before the texts of the row, so that the bar lies under them.
        AddChoiceMark(screen, row, type);
        row.Text({ -0.75f, 0 }, key, Font(SMALL)).Colour(ScreenColour(Gold)).Align(TEXT_TO_END);
        const TextWriter label = row.Text({ -0.55f, 0 }, text, Font(SMALL)).Align(TEXT_FROM_START);
        // A spell whose Has variable is false keeps its row, but its name is dimmed to 90.
        screen.OnShow().Map(screen.Bool(std::string("Has") + spell), { 0, 1 }, label.Alpha(), { 90, 255 });
        y -= Step;
    }
    // y is not stepped here: all these names lie on one another, and no two are lit at once, as
    // each shows for its own number only.
    for (const auto& [type, text] : Others)
        AddChosenName(screen, list.Group({ 0, y }), type, text);
}
}

void AddOverlays(FrontEndPackage& package)
{
    AddMessages(package);
    AddDefeat(package);
    AddPrompt(package);
    AddFilmTexts(package);
    AddTimer(package);
    // Both bars have the same variables, Health, Tint and Name, each on its own screen.
    AddHealthBar(package, "BossHealthScreen", { 0, 3 }, 5);
    AddHealthBar(package, "FriendHealthScreen", { -4.8f, -1.3f }, 2.2f);
    AddIcon(package, "CoverIcon", { 0, -0.6f }, Shield, Moonlight);
    AddIcon(package, "StingIcon", { 0, 0.65f }, Star, 0xFF7050);
    AddSpellSelection(package, "ScreenSpellSelect", { 5.1f, -1.2f });
    AddSpellSelection(package, "ScreenSpellSelectRadial", { 0, 0 });
}
