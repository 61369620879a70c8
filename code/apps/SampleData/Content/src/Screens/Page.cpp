/*
 * Builds menu screens out of panels, texts, rows, sliders and lists. A page keeps a place that
 * moves down as rows and texts take room, so the order of calls is the order on the screen. AddRow
 * ties each new row into a ring for the keys and remembers it as the last; EnableIf, AddArrows and
 * AddSpot work on that row, and without one they would read an empty optional. Presses and keys
 * fire events that change variables, and maps turn those variables back into sizes, positions and
 * alphas.
 */
#include "Page.h"

#include "GameUtils/ItemList.h"

#include <cmath>

using namespace Art;

namespace
{
constexpr float FadeSeconds = 0.25f;
constexpr float Margin = 0.45f;
// Shared by the value text, the groove of a slider and the place of the arrows, so they stay in
// one column.
constexpr float ValueWidth = 2.4f;
constexpr float Forever = 100000; // as the length of a movie that loops: its keys act once

MovieWriter Sounding(MovieWriter movie, const char* sound)
{
    return movie.Fire("Audio", sound);
}

MovieWriter Ticking(MovieWriter movie)
{
    return Sounding(movie, "PlayFE_CursorMove");
}

// Calls step at once, for each direction, and does not keep it. That is why the callers may pass
// lambdas that capture their locals by reference.
void StepByKeys(ButtonWriter button, const std::function<void(MovieWriter, bool forward)>& step)
{
    step(button.On(CE_INPUT_LEFT), false);
    step(button.On(CE_INPUT_RIGHT), true);
}
}

// Numbered("Item", 3, "Name") gives "Item3Name".
std::string Numbered(const std::string& before, int number, const std::string& after)
{
    return before + std::to_string(number) + after;
}

ObjectWriter Turned(ObjectWriter sprite, float degrees)
{
    const float half = degrees * DegreesToRadians / 2;
    sprite->m_rotation = { 0, 0, std::sin(half), std::cos(half) };
    return sprite;
}

Page::Page(FrontEndPackage& package, const std::string& name) : ScreenWriter(package, name), m_name(name)
{
    FadeIn(FadeSeconds);
}

void Page::UnderTheSky()
{
    // What is opened lies over its opener, so the page comes up once more, with the other intro.
    OnAlternativeIntro().Animate(Alpha(), { { 0, 0 }, { 2 * FadeSeconds, 255 } });
    // The order matters: the sky is opened over this page, and reopening the page by its name then
    // lifts it above the sky. The other intro only fades, so the sky is not opened a second time.
    OnIntro().Fire(StartMenu, "ShowPointer").Open("SCR_SKY").ChangeScreen(CE_SCREEN_REOPEN, m_name);
}

// A height of 3.45 puts the top at 0.15 + 1.725 = 1.875 and the first row's upper edge at 0.725.
// The first sprite is 0.02 larger than the dark sheet over it and shows as a thin pale rim.
TextWriter Page::Panel(const std::string& heading, float width, float height, const std::string& keys)
{
    constexpr float Middle = 0.15f;
    const float top = Middle + height / 2;
    Sprite({ 0, Middle }, { width + 0.02f, height + 0.02f }).Colour(ScreenColour(Mist, 50));
    Sprite({ 0, Middle }, { width, height }).Colour(ScreenColour(Ink, 228));
    for (const float y : { top, top - height })
        Sprite({ 0, y }, { width, 0.02f }, Band).Colour(ScreenColour(Gold, 200));
    Sprite({ 0, top - 0.92f }, { 3.84f, 0.24f }, Vine).Colour(ScreenColour(Ember));
    Keys(keys);
    // Must come before the heading, which is fitted to the new m_width. It also sets the row
    // height back to the usual one, so a page with lower rows calls MoveTo again after Panel.
    MoveTo({ 0, top - 1.15f }, width - 2 * Margin);
    return Label({ 0, top - 0.5f }, heading, HEADING, Gold).Fit(m_width);
}

void Page::Keys(const std::string& keys)
{
    if (keys.empty())
        return;
    Sprite({ 0, -3.3f }, { 12.8f, 0.6f }, Shade).Colour(ScreenColour(Ink, 200));
    Label({ 0, -3.3f }, keys, SMALL, Mist).Fit(12);
}

void Page::MoveTo(ScreenPoint place, float width, float rowHeight)
{
    m_place = place;
    m_width = width;
    m_rowHeight = rowHeight;
}

// m_place.y is the upper edge of what is still free. From 1, a height of 0.48 moves it to 0.52 and
// returns 0.76.
float Page::TakeRoom(float height)
{
    m_place.y -= height;
    return m_place.y + height / 2;
}

TextWriter Page::Label(ScreenPoint place, const std::string& text, FontSize size, std::uint32_t rgb)
{
    return Text(place, text, Font(size)).Colour(ScreenColour(rgb));
}

// The room is reckoned from the number of lines the caller expects, not from the text. If the text
// wraps into more, it runs into what comes next.
TextWriter Page::Paragraph(const std::string& text, int lines, FontSize size)
{
    return Label({ m_place.x, TakeRoom(0.0118f * static_cast<float>(size * lines) + 0.2f) }, text, size)
        .Wrap(m_width);
}

// Label and value meet around the middle of the page, 0.2 to each side, so a column of facts lines
// up whatever their lengths.
TextWriter Page::Fact(const std::string& label, const std::string& value)
{
    const float y = TakeRoom(0.35f);
    Label({ m_place.x - 0.2f, y }, label, SMALL, Mist).Align(TEXT_TO_END);
    return Label({ m_place.x + 0.2f, y }, value, SMALL).Align(TEXT_FROM_START).Fit(m_width / 2);
}

void Page::Stars(ObjectWriter parent, ScreenPoint place, const std::string& variable, float none)
{
    for (int star = 0; star < 3; ++star)
    {
        const ObjectWriter sprite =
            parent.Sprite({ place.x + 0.28f * (star - 1), place.y }, { 0.26f, 0.26f }, Star)
                .Colour(ScreenColour(Gold));
        // Each star has its own step of 1 in the variable. With none at 1, a value of 3 lights the
        // first two and leaves the third at 40; the variable starts at none, so no star is lit
        // until it is set.
        OnShow().Map(Float(variable, none), { none + star, none + star + 1 }, sprite.Alpha(), { 40, 255 });
    }
}

// With the glow and the two thorns that mark the focus.
ButtonWriter Page::AddButton(const std::string& name, std::uint32_t glow)
{
    ButtonWriter button = Button(name, { m_place.x, TakeRoom(m_rowHeight) }, { m_width, m_rowHeight });
    // Without alpha until the button has the focus; Highlight then brings up the glow and both
    // thorns together.
    ObjectWriter marks = button.Group().Colour(ScreenColour(Moonlight, 0));
    marks.Sprite({}, { m_width + Margin, m_rowHeight - 0.04f }, Band).Colour(ScreenColour(Ember, glow));
    for (const float side : { -1.0f, 1.0f })
        Turned(marks.Sprite({ side * (m_width / 2 + 0.05f), 0 }, { 0.26f, 0.26f }, Thorn), 90 + side * 90)
            .Colour(ScreenColour(Gold));
    button.Highlight(marks, ScreenColour(Moonlight));
    m_lastMarks = marks;
    // The spots belong to the row before, and EnableIf must not reach them through the new one.
    m_spots.clear();
    Ticking(button.OnFocus()).Length(Forever);
    return button;
}

ButtonWriter Page::AddRow(const std::string& name)
{
    ButtonWriter row = AddButton(name, 150);
    if (!m_first)
        m_first = m_last = row;
    // The link downwards first: a first row that is disabled hands its focus along that.
    m_last->LeadsTo(CE_INPUT_DOWN, row);
    // The new last row leads down to the first and up to the former last one, so m_last may only
    // be replaced after this. With rows A and B, adding C gives B down to C, C down to A, C up to
    // B and A up to C. A single row leads to itself.
    row.LeadsTo(CE_INPUT_DOWN, *m_first).LeadsTo(CE_INPUT_UP, *m_last);
    m_first->LeadsTo(CE_INPUT_UP, row);
    return *(m_last = row);
}

TextWriter Page::AddRowText(ButtonWriter row, float x, const std::string& text)
{
    // Rows lower than the usual height get the small letters.
    TextWriter label = row.Text({ x, 0 }, text, Font(m_rowHeight < RowHeight ? SMALL : NORMAL));
    row.Highlight(label.Colour(ScreenColour(Mist)), ScreenColour(0xFFF6DC));
    return label;
}

// AddRow has to run first, as it makes m_last the row whose press is returned. The label serves as
// the name of the button too.
MovieWriter Page::Choice(const std::string& label)
{
    AddRowText(AddRow(label), 0, label).Fit(m_width - Margin);
    return Sounding(m_last->OnPress(), "PlayFE_Select");
}

// The button is named after the variable, since its text is not known yet.
MovieWriter Page::ChoiceFrom(const std::string& textVariable)
{
    AddRowText(AddRow(textVariable), 0, "").From(textVariable).Fit(m_width - Margin);
    return Sounding(m_last->OnPress(), "PlayFE_Select");
}

// Call it after the row is complete and before the next one. The arrows and the places on a slider
// are buttons of their own and have to be disabled one by one. For value false the alpha runs the
// other way: 255 at false, dim at true.
void Page::EnableIf(const std::string& boolVariable, bool value, int disabledAlpha)
{
    const float dim = static_cast<float>(disabledAlpha);
    m_last->EnabledIf(boolVariable, value);
    for (ButtonWriter& spot : m_spots)
        spot.EnabledIf(boolVariable, value);
    OnShow().Map(Bool(boolVariable), { 0, 1 }, m_last->Alpha(),
                 value ? ValueRange{ dim, 255 } : ValueRange{ 255, dim });
}

float Page::GetValuePlace() const
{
    // The half unit at the right end is kept for the arrow. In a row 6.7 wide the middle is 1.65,
    // the value reaches to 2.85, the arrow stands at 3.02 and the row ends at 3.35.
    return (m_width - ValueWidth) / 2 - 0.5f;
}

ButtonWriter Page::AddSettingRow(const std::string& label)
{
    AddRowText(AddRow(label), 0.3f - m_width / 2, label).Align(TEXT_FROM_START);
    return *m_last;
}

// Left and right step the last row, and so does a click on one of its two arrows.
void Page::AddArrows(const std::string& label, const Step& step)
{
    ButtonWriter row = *m_last;
    StepByKeys(row, step);
    for (const float side : { -1.0f, 1.0f })
    {
        const float x = GetValuePlace() + side * (ValueWidth / 2 + 0.17f);
        const ObjectWriter thorn =
            Turned(row.Sprite({ x, 0 }, { 0.16f, 0.2f }, Thorn), 90 - side * 90).Colour(ScreenColour(Mist));
        // The thorn is only a picture on the row. The click goes to this wider spot, which is
        // easier to hit.
        ButtonWriter arrow = AddSpot(label + (side < 0 ? " <" : " >"), x, 0.5f, step);
        arrow.Highlight(thorn, ScreenColour(Gold));
        step(arrow.OnPress(), side > 0);
    }
}

// A place on the last row where a click does something of its own.
ButtonWriter Page::AddSpot(const std::string& name, float x, float width, const Step& step)
{
    // A spot is a button of the page and not a child of the row, so it needs page coordinates: the
    // row's x is added and its y is read from the row.
    ButtonWriter spot = m_spots.emplace_back(
        Button(name, { m_place.x + x, (*m_last)->m_position.y }, { width, m_rowHeight }));
    StepByKeys(spot, step);
    // Lights the marks of the row, so the row still looks chosen while the pointer is on a spot.
    // Up and down lead from the spot back to the row.
    spot.Highlight(*m_lastMarks, ScreenColour(Moonlight));
    return spot.LeadsTo(CE_INPUT_UP, *m_last).LeadsTo(CE_INPUT_DOWN, *m_last);
}

MovieWriter Page::Setting(const std::string& label, const std::string& textVariable)
{
    AddRowText(AddSettingRow(label), GetValuePlace(), "").From(textVariable).Fit(ValueWidth);
    return Ticking(m_last->OnPress());
}

void Page::Stepper(const std::string& label, const std::string& textVariable, const char* event,
                   const std::string& back, const std::string& forward)
{
    Setting(label, textVariable).Fire(event, forward);
    // Left, right and both arrows go through the same step; a press on the row itself goes
    // forward.
    AddArrows(label, [&](MovieWriter movie, bool on) { Ticking(movie).Fire(event, on ? forward : back); });
}

void Page::Slider(const std::string& label, const std::string& floatVariable)
{
    ButtonWriter row = AddSettingRow(label);
    ObjectWriter groove =
        row.Sprite({ GetValuePlace(), 0 }, { ValueWidth, 0.08f }).Colour(ScreenColour(0x2A3348));
    const ObjectWriter filled = groove.Sprite({}, { ValueWidth, 0.08f }).Colour(ScreenColour(Gold));
    // Size and position change together to keep the left end still: at 0.25 the filled part is 0.6
    // wide and stands at -0.9, from -1.2 to -0.6.
    OnShow()
        .Map(Float(floatVariable), { 0, 1 }, &filled->m_size.x, { 0, ValueWidth })
        .Map(Float(floatVariable), { 0, 1 }, &filled->m_position.x, { -ValueWidth / 2, 0 });

    const auto edit = [&](MovieWriter movie, const std::string& step)
    { Ticking(movie.Fire("EditScreenValue", floatVariable + step).Fire(StartMenu, "RefreshOptions")); };
    const auto step = [&](MovieWriter movie, bool forward) { edit(movie, forward ? ":C:0.1" : ":C:-0.1"); };
    AddArrows(label, step);
    step(row.OnPress(), true);

    // A click on the bar sets it to that place.
    constexpr int Steps = 10;
    // Eleven spots, one for each tenth with both ends included. Each is 0.24 wide and centred on
    // its value, so the outer two reach 0.12 past the bar.
    for (int i = 0; i <= Steps; ++i)
    {
        const float share = static_cast<float>(i) / Steps;
        ButtonWriter spot = AddSpot(Numbered(label + " ", i), GetValuePlace() + (share - 0.5f) * ValueWidth,
                                    ValueWidth / Steps, step);
        // The event changes the value by an amount and cannot set it, so it is first taken down by
        // the whole range and then raised by the share: spot 3 sends ":C:-1" and then
        // ":C:0.300000".
        edit(spot.OnPress().Fire("EditScreenValue", floatVariable + ":C:-1"), ":C:" + std::to_string(share));
    }
}

void Page::Switch(const std::string& label, const std::string& boolVariable, bool onValue)
{
    ButtonWriter row = AddSettingRow(label);
    // Both words are made in the same place and the variable shows one of them. With onValue
    // false, "On" is shown while the variable is false.
    for (const bool on : { true, false })
        row.Text({ GetValuePlace(), 0 }, on ? "On" : "Off", Font(NORMAL))
            .Colour(ScreenColour(on ? Gold : Mist))
            .ShownIf(boolVariable, on == onValue);
    // There are only two values, so the direction is ignored.
    const auto toggle = [&](MovieWriter movie, bool)
    { Ticking(movie).Fire("ToggleScreenBool", boolVariable).Fire(StartMenu, "RefreshOptions"); };
    AddArrows(label, toggle);
    toggle(row.OnPress(), true);
}

void Page::List(ListKind kind, const std::string& event, const std::string& data)
{
    constexpr int RowCount = CeFrontEnd::ItemList::VisibleRows;
    const auto select = [](MovieWriter movie, int number)
    { return movie.Fire("ItemListToggleItem", std::to_string(number)); };
    // The number is both the row at the end of the list and the direction: 1 scrolls up, RowCount
    // down. In a common list that row is then selected again, because it keeps the focus while its
    // item has changed.
    const auto scroll = [&](MovieWriter movie, int number)
    {
        Ticking(movie).Fire("ItemListSelectScroll", number == 1 ? "+" : "-");
        if (kind == COMMON_LIST)
            select(movie, number);
    };

    const float length = RowCount * m_rowHeight;
    // Reckoned before the rows are made, as each of them moves m_place down.
    const ScreenPoint barPlace = { GetRight() + 0.3f, m_place.y - length / 2 };
    std::vector<ButtonWriter> rows;
    for (int number = 1; number <= RowCount; ++number)
    {
        ButtonWriter row = rows.emplace_back(AddButton(Numbered("Row ", number), kind == OWN_LIST ? 35 : 70));
        row.Text({}, "", Font(NORMAL))
            .From(Numbered("Item", number, "Name"))
            .Fit(m_width - Margin)
            .ColourFrom(Numbered("Item", number, "Colour"));
        // The first row has no such condition, so the focus has a place to go even when the list
        // is empty.
        if (number > 1)
            row.EnabledIf(Numbered("Enabled", number));
        if (kind == COMMON_LIST)
            select(row.OnFocus(), number);
        MovieWriter press = select(Sounding(row.OnPress(), "PlayFE_Select"), number);
        if (!event.empty())
            press.Fire(event, data);
    }
    Chain(rows, CE_INPUT_UP, CE_INPUT_DOWN, false);
    // At both ends the outward key scrolls instead of leading to another row.
    scroll(rows.front().On(CE_INPUT_UP), 1);
    scroll(rows.back().On(CE_INPUT_DOWN), RowCount);

    // The scroll bar, with a button at each end for the mouse.
    const float travel = length - 0.7f;
    ObjectWriter groove = Sprite(barPlace, { 0.04f, travel }).Colour(ScreenColour(0x2A3348));
    const ObjectWriter thumb = groove.Sprite({}, { 0.04f, travel }).Colour(ScreenColour(Mist));
    // BarPos is the middle of the thumb, 0 at the top and 1 at the bottom, hence the falling
    // range. The starting values, 1 and 0.5, fill the whole groove.
    OnShow()
        .Map(Float("BarSize", 1), { 0, 1 }, &thumb->m_size.y, { 0, travel })
        .Map(Float("BarPos", 0.5f), { 0, 1 }, &thumb->m_position.y, { travel / 2, -travel / 2 });
    for (const int number : { 1, RowCount })
    {
        const float up = number == 1 ? 1 : -1;
        ButtonWriter arrow = Button(number == 1 ? "Scroll up" : "Scroll down",
                                    { barPlace.x, barPlace.y + up * (travel / 2 + 0.2f) }, { 0.36f, 0.4f });
        arrow.Highlight(Turned(arrow.Sprite({}, { 0.2f, 0.22f }, Thorn), up * 90).Colour(ScreenColour(Mist)),
                        ScreenColour(Gold));
        // Both keys lead from the arrow to the row at its end.
        arrow.LeadsTo(CE_INPUT_UP, rows[number - 1]).LeadsTo(CE_INPUT_DOWN, rows[number - 1]);
        scroll(arrow.OnPress(), number);
    }
}

// Adds the sound only; closing the page is left to the caller.
MovieWriter Page::Back()
{
    return Sounding(OnBack(), "PlayFE_Back");
}

// Makes room for the answers but does not add them: the caller makes as many choices as it has
// announced. The text has room for three lines.
Page MakeBox(FrontEndPackage& package, const std::string& name, const std::string& heading,
             const std::string& text, int answers, const std::string& keys)
{
    Page box(package, name);
    box.Panel(heading, 7, 2.4f + answers * Page::RowHeight, keys);
    box.Paragraph(text, 3);
    return box;
}
