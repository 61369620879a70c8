#pragma once

#include "SampleData/Formats/MovieWriter.h"

#include <span>
#include <string>

// Screens of a front-end package, a few lines each:
//
//     ScreenWriter screen(package, "FE_MM_SCN");
//     screen.Sprite({ 0, 0 }, ScreenWriter::FullSize, "night");
//     screen.Text({ 0, 2.5f }, "TITLE", "BMPFONT:menu.fnt_48_plain");
//     ButtonWriter quit = screen.Button("Quit", { 0, -1 }, { 4, 0.5f });
//     quit.Highlight(quit.Text({}, "QUIT", font).Colour(grey), white);
//     quit.OnPress().Fire("StartMenu", "Quit");
//     screen.Chain(buttons);
//
// A picture of 16:9 is 12.8 units wide and 7.2 high, with (0, 0) in its middle and y upwards; a font of size
// n is n / 100 units high. Places are those of an object's middle, relative to its parent. What is added
// later is drawn later. The writers are handles: copy them freely, and reach a record's fields with ->.

// The shader and the white texture of all screens, once in the pack that is loaded first.
void AddScreenBasics(PackWriter& pack);

struct ScreenPoint
{
    float x = 0;
    float y = 0;
};

class ButtonWriter;
class TextWriter;

// A sprite, and what all objects can do.
class ObjectWriter
{
public:
    static constexpr char White[] = "frontend/white";

    // Children.
    ObjectWriter Sprite(ScreenPoint place, ScreenPoint size, const std::string& texture = White);
    ObjectWriter Group(ScreenPoint place = {}); // not drawn, but moves and fades its children
    // The text of that string id; an unknown one shows itself.
    TextWriter Text(ScreenPoint place, const std::string& stringId, const std::string& font);
    // Unseen without a texture.
    ButtonWriter Button(const std::string& name, ScreenPoint place, ScreenPoint size);

    ObjectWriter& Texture(const std::string& name);
    ObjectWriter& Colour(std::uint32_t screenColour);

    // Ties to the screen's variables, which are made when they are new.
    ObjectWriter& ColourFrom(const std::string& variable, CeVarType type = CE_VAR_INT); // at first its own
    ObjectWriter& ShownIf(const std::string& boolVariable, bool value = true);

    CeDrawable* operator->() const { return m_pObject; }
    CeDrawable* Get() const { return m_pObject; }
    std::uint8_t* Alpha() const { return reinterpret_cast<std::uint8_t*>(&m_pObject->m_colour) + 3; }

protected:
    ObjectWriter(FrontEndPackage* package, CeScreen* screen, CeDrawable* object)
        : m_pPackage(package), m_pScreen(screen), m_pObject(object)
    {
    }
    template<class T>
    T* AddChild(CeObjectType type, Ptr32<T>& list, ScreenPoint place);
    CeScreenVar* GetVariable(const std::string& name, CeVarType type, std::int32_t firstValue = 0) const;
    MovieWriter GetShowMovie() const;
    MovieWriter AddLink(Ptr32<CeNavLink>& list, CeInputCode code) const;
    CeNavLink* GetLink(Ptr32<CeNavLink>& list, CeInputCode code) const;

    FrontEndPackage* m_pPackage;
    CeScreen* m_pScreen;
    CeDrawable* m_pObject;
};

// Centred, until it is aligned otherwise.
class TextWriter : public ObjectWriter
{
public:
    TextWriter& Colour(std::uint32_t screenColour);
    TextWriter& Align(TextAlignment horizontal, TextAlignment vertical = TEXT_CENTRED);
    TextWriter& Wrap(float width);
    TextWriter& Fit(float width);                      // a longer line is squeezed
    TextWriter& From(const std::string& textVariable); // which holds this text at first

    CeText* operator->() const { return static_cast<CeText*>(m_pObject); }

private:
    friend ObjectWriter;
    using ObjectWriter::ObjectWriter;
};

class ButtonWriter : public ObjectWriter
{
public:
    // While it has the focus the object, itself or another, takes this colour. Give that its own one first.
    ButtonWriter& Highlight(const ObjectWriter& object, std::uint32_t screenColour);
    ButtonWriter& EnabledIf(const std::string& boolVariable, bool value = true);
    ButtonWriter& LeadsTo(CeInputCode code, const ButtonWriter& target, float stickAngle = 0);

    MovieWriter OnPress();
    MovieWriter OnFocus(); // loops, as the next
    MovieWriter OnDisabled();
    MovieWriter On(CeInputCode code);

    CeButton* operator->() const { return static_cast<CeButton*>(m_pObject); }
    CeButton* Get() const { return operator->(); }

private:
    friend ObjectWriter;
    using ObjectWriter::ObjectWriter;
};

// Its first button has the focus at first. With a button, a back movie or a link it takes all input.
class ScreenWriter : public ObjectWriter
{
public:
    static constexpr ScreenPoint FullSize = { 12.8f, 7.2f };

    ScreenWriter(FrontEndPackage& package, const std::string& name);

    ScreenWriter& StayVisible(); // below a screen that takes input
    ScreenWriter& FocusFirst(const ButtonWriter& button);
    ScreenWriter& FadeIn(float seconds); // as a part of its intro
    // Ties each to its neighbours, and in a ring the last to the first.
    void Chain(std::span<const ButtonWriter> buttons, CeInputCode back = CE_INPUT_UP,
               CeInputCode forward = CE_INPUT_DOWN, bool ring = true);

    // Made when new; the value counts only then.
    CeScreenVar* Float(const std::string& name, float value = 0);
    CeScreenVar* Bool(const std::string& name, bool value = false);
    CeScreenVar* Int(const std::string& name, std::int32_t value = 0);
    CeScreenVar* String(const std::string& name);

    MovieWriter OnShow(); // loops, and holds the ties to variables: add more with Copy and Map
    MovieWriter OnIdle(); // loops
    MovieWriter OnIntro();
    MovieWriter OnAlternativeIntro();
    MovieWriter OnBack();
    MovieWriter OnClose(); // must close the screen itself
    MovieWriter On(CeInputCode code);
    MovieWriter Movie(const std::string& name); // one that is played by its name

    CeGameLink* AddGameLink(std::int32_t kind, const std::string& entity);
    // Shows the one of its index. Keep the choices below a group whose type is CE_OBJECT_HIDDEN.
    CeInstance* AddInstance(ScreenPoint place, std::span<const ObjectWriter> choices);

    CeScreen* operator->() const { return m_pScreen; }
    CeScreen* Get() const { return m_pScreen; }
};
