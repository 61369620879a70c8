#pragma once

#include "Artwork.h"

#include <functional>
#include <optional>
#include <string>
#include <vector>

// The events that most screens fire.
inline constexpr char StartMenu[] = "StartMenu";
inline constexpr char PauseMenu[] = "PauseMenu";
inline constexpr char GameMenu[] = "GameMenu";

std::string Numbered(const std::string& before, int number, const std::string& after = "");

// A screen in the look of this game. Its rows run downwards, and the keys lead through them in a ring:
//
//     Page page(package, "FE_OPTIONS");
//     page.Panel("Options", 5, 4);
//     page.Choice("Sound").Open("PM_OPTAUD_SCN");
//     page.Back().Close();
//
// Texts are string ids, or stand for themselves. A row's button has its label as its name.
class Page : public ScreenWriter
{
public:
    static constexpr float RowHeight = 0.48f;

    // It fades in.
    Page(FrontEndPackage& package, const std::string& name);

    // For those that may be the first of the front end: brings up the night sky behind itself, and the
    // pointer. Call it last: what the intro does up to here is then done before the focus is chosen.
    void UnderTheSky();
    // A dark sheet in the middle, with room for rows under its heading, and a line about the keys below it.
    TextWriter Panel(const std::string& heading, float width, float height,
                     const std::string& keys = "KEYS_MENU");
    void Keys(const std::string& keys);

    // Where the next row stands, and how wide it is.
    void MoveTo(ScreenPoint place, float width, float rowHeight = RowHeight);
    float TakeRoom(float height); // returns its middle
    float GetRight() const { return m_place.x + m_width / 2; }

    TextWriter Label(ScreenPoint place, const std::string& text, Art::FontSize size = Art::NORMAL,
                     std::uint32_t rgb = Art::Moonlight);
    TextWriter Paragraph(const std::string& text, int lines, Art::FontSize size = Art::SMALL);
    TextWriter Fact(const std::string& label, const std::string& value); // a line; returns the value's text
    // So many of three, by a float variable that has `none` for no star.
    void Stars(ObjectWriter parent, ScreenPoint place, const std::string& variable, float none = 0);

    // These three make a row, and return what its press does.
    MovieWriter Choice(const std::string& label);
    MovieWriter ChoiceFrom(const std::string& textVariable);
    MovieWriter Setting(const std::string& label, const std::string& textVariable);
    // Of the last row.
    ButtonWriter LastRow() const { return *m_last; }
    void EnableIf(const std::string& boolVariable, bool value = true, int disabledAlpha = 90);

    // Rows that fire an event to go back or forward, and rows that change a variable of the options.
    void Stepper(const std::string& label, const std::string& textVariable, const char* event,
                 const std::string& back, const std::string& forward);
    void Slider(const std::string& label, const std::string& floatVariable);
    void Switch(const std::string& label, const std::string& boolVariable, bool onValue = true);

    enum ListKind
    {
        COMMON_LIST, // the focus selects
        OWN_LIST,    // a press selects
    };
    // The rows of an item list. A press then fires the event, if there is one.
    void List(ListKind kind, const std::string& event = "", const std::string& data = "");

    MovieWriter Back();

private:
    // A faint glow leaves greyed texts legible.
    ButtonWriter AddButton(const std::string& name, std::uint32_t glow);
    ButtonWriter AddRow(const std::string& name);
    ButtonWriter AddSettingRow(const std::string& label);
    TextWriter AddRowText(ButtonWriter row, float x, const std::string& text);
    using Step = std::function<void(MovieWriter, bool forward)>; // has that movie change the value
    void AddArrows(const std::string& label, const Step& step);
    ButtonWriter AddSpot(const std::string& name, float x, float width, const Step& step);
    float GetValuePlace() const;

    std::string m_name;
    ScreenPoint m_place;
    float m_width = 4;
    float m_rowHeight = RowHeight;
    std::optional<ButtonWriter> m_first;
    std::optional<ButtonWriter> m_last;
    std::optional<ObjectWriter> m_lastMarks; // of its focus
    std::vector<ButtonWriter> m_spots;       // of the last row
};

// A question or notice on a small panel; its answers are choices.
Page MakeBox(FrontEndPackage& package, const std::string& name, const std::string& heading,
             const std::string& text, int answers = 2, const std::string& keys = "KEYS_MENU");

// Turns a sprite anticlockwise.
ObjectWriter Turned(ObjectWriter sprite, float degrees);
