/*
 * Builds a front-end screen inside a FrontEndPackage: the screen object, the sprites, texts and
 * buttons beneath it, and its variables, links and movies. A ScreenWriter makes the root; Group,
 * Sprite, Text and Button create a child of the writer's own object and return a writer for that
 * child, so nested calls build a tree. Writers carry pointers into the package, so a copy changes
 * the same object. Bindings to variables go into the screen's show movie, which the objects share.
 * ShownIf and ColourFrom read the object's current values, so set colours before calling them.
 */
#include "SampleData/Formats/ScreenWriter.h"

#include "SampleData/Formats/Picture.h"
#include "SampleData/Formats/ShaderData.h"
#include "ceFrontEnd/CeGameLink.h"
#include "ceFrontEnd/shaders/compiled/FrontEnd.h"

#include <bit>

namespace
{
// AddScreenBasics adds the shader set under this name, and Text and Texture ask the package for it
// by the same name.
constexpr char Shader[] = "frontend";
constexpr float FieldOfView = 90;

std::int32_t CountObjects(const FrontEndPackage& package, const CeObject* object)
{
    // Counts the object, what lies below it and its later siblings. A parent with two childless
    // children and no sibling gives 1 + (1 + 0 + 1) + 0 = 3; null gives 0 and ends the recursion.
    return object ? 1 + CountObjects(package, package.GetTarget(object->m_pChild)) +
                        CountObjects(package, package.GetTarget(object->m_pSibling))
                  : 0;
}
}

void AddScreenBasics(PackWriter& pack)
{
    AddShaderSet(pack, Shader, { { "Main", Shaders::FrontEndVS, Shaders::FrontEndPS } });
    AddTexture(pack, ObjectWriter::White, Picture(0xFFFFFFFF));
}

template<class T>
T* ObjectWriter::AddChild(CeObjectType type, Ptr32<T>& list, ScreenPoint place)
{
    // The object gets this writer's object as its parent and is also appended to the screen's list
    // for its type, so it can be reached both ways.
    T* const child = m_pPackage->NewObject<T>(type, m_pObject);
    child->m_position = { place.x, place.y, 0 };
    child->m_colour = ScreenColour(0xFFFFFF);
    // Counted from the screen and not from the parent, so the order runs through the whole screen:
    // objects made later get higher numbers, whichever group they are in.
    child->m_drawOrder = CountObjects(*m_pPackage, m_pScreen);
    m_pPackage->Point(child->m_pOwner, &m_pPackage->GetHeader()->m_names);
    m_pPackage->Append(list, child);
    return child;
}

ObjectWriter ObjectWriter::Group(ScreenPoint place)
{
    // A group is a sprite without size, shader or texture set here. It serves as a parent for
    // further objects.
    return { m_pPackage, m_pScreen, AddChild(CE_OBJECT_SPRITE, m_pScreen->m_pSprites, place) };
}

ObjectWriter ObjectWriter::Sprite(ScreenPoint place, ScreenPoint size, const std::string& texture)
{
    ObjectWriter sprite = Group(place);
    sprite->m_size = { size.x, size.y, 0 };
    // Texture returns a reference to the local writer, but the return type is a value, so the
    // caller gets a copy that points to the same sprite.
    return sprite.Texture(texture);
}

TextWriter ObjectWriter::Text(ScreenPoint place, const std::string& stringId, const std::string& font)
{
    CeText* const text = AddChild(CE_OBJECT_TEXT, m_pScreen->m_pTexts, place);
    // An empty id gets the hash 0 instead of the hash of an empty string.
    text->m_text = { m_pPackage->GetName(stringId), stringId.empty() ? 0 : NameHash(stringId.c_str()) };
    text->m_fontName = m_pPackage->GetName(font);
    m_pPackage->Point(text->m_pParams, m_pPackage->GetShader(Shader));
    return { m_pPackage, m_pScreen, text };
}

ButtonWriter ObjectWriter::Button(const std::string& name, ScreenPoint place, ScreenPoint size)
{
    CeButton* const button = AddChild(CE_OBJECT_BUTTON, m_pScreen->m_pButtons, place);
    button->m_size = { size.x, size.y, 0 };
    button->m_name = m_pPackage->GetName(name);
    button->m_focusable = 1;
    // The first button made takes the default focus. Later ones leave it alone, and so does a
    // button made after FocusFirst has chosen one.
    if (!m_pPackage->GetTarget(m_pScreen->m_pDefaultFocus))
        m_pPackage->Point(m_pScreen->m_pDefaultFocus, button);
    return { m_pPackage, m_pScreen, button };
}

ObjectWriter& ObjectWriter::Texture(const std::string& name)
{
    m_pPackage->Point(m_pObject->m_pParams, m_pPackage->GetShader(Shader));
    m_pPackage->SetTexture(m_pObject, name);
    return *this;
}

ObjectWriter& ObjectWriter::Colour(std::uint32_t screenColour)
{
    m_pObject->m_colour = screenColour;
    return *this;
}

ObjectWriter& ObjectWriter::ColourFrom(const std::string& variable, CeVarType type)
{
    // The object's present colour becomes the variable's first value, but only if the variable is
    // new. An existing one keeps its value and type.
    GetShowMovie().Copy({ &GetVariable(variable, type, m_pObject->m_colour)->m_value, CE_VALUE_COLOUR },
                        { &m_pObject->m_colour, CE_VALUE_COLOUR });
    return *this;
}

ObjectWriter& ObjectWriter::ShownIf(const std::string& boolVariable, bool value)
{
    // The alpha at the time of this call is the one used for the shown state. With 255, a value of
    // true maps the variable's 0 and 1 to 0 and 255, and a value of false maps them to 255 and 0.
    const float shown = *Alpha();
    GetShowMovie().Map(GetVariable(boolVariable, CE_VAR_BOOL), { 0, 1 }, Alpha(),
                       value ? ValueRange{ 0, shown } : ValueRange{ shown, 0 });
    return *this;
}

// The first call for a name decides the variable's type and first value; later calls return that
// variable and ignore both arguments. So Bool(name, true) has to come before a ShownIf on the same
// name if the variable is to start as true.
CeScreenVar* ObjectWriter::GetVariable(const std::string& name, CeVarType type, std::int32_t firstValue) const
{
    const std::int32_t index = m_pPackage->GetName(name);
    CeScreenVar* variable = m_pPackage->GetTarget(m_pScreen->m_pVariables);
    // Names are compared by their index in the package, which relies on GetName giving one string
    // the same index each time.
    while (variable && variable->m_name != index)
        variable = m_pPackage->GetTarget(variable->m_pNext);
    if (variable)
        return variable;
    variable = m_pPackage->New<CeScreenVar>();
    *variable = { .m_name = index, .m_type = type, .m_value = { firstValue } };
    m_pPackage->Append(m_pScreen->m_pVariables, variable);
    return variable;
}

MovieWriter ObjectWriter::GetShowMovie() const
{
    return { *m_pPackage, m_pScreen->m_pShowMovie, m_pScreen };
}

// Finds or adds the link for an input code. Other codes than sticks share one link per list, so
// LeadsTo and On with the same code set the target and the movie of the same link.
CeNavLink* ObjectWriter::GetLink(Ptr32<CeNavLink>& list, CeInputCode code) const
{
    // A stick has one for each angle.
    const bool isStick = code >= CE_INPUT_LEFT_STICK && code <= CE_INPUT_RIGHT_STICK_STAY;
    for (CeNavLink* link = m_pPackage->GetTarget(list); link; link = m_pPackage->GetTarget(link->m_pNext))
        if (link->m_code == code && !isStick)
            return link;
    CeNavLink* const link = m_pPackage->New<CeNavLink>();
    link->m_code = code;
    m_pPackage->Append(list, link);
    return link;
}

MovieWriter ObjectWriter::AddLink(Ptr32<CeNavLink>& list, CeInputCode code) const
{
    return { *m_pPackage, GetLink(list, code)->m_pMovie, m_pScreen };
}

TextWriter& TextWriter::Colour(std::uint32_t screenColour)
{
    // Hides the base method so that a chain of calls goes on with a TextWriter, which still has
    // Align, Wrap, Fit and From.
    ObjectWriter::Colour(screenColour);
    return *this;
}

TextWriter& TextWriter::Align(TextAlignment horizontal, TextAlignment vertical)
{
    (*this)->m_horizontal = horizontal;
    (*this)->m_vertical = vertical;
    return *this;
}

TextWriter& TextWriter::Wrap(float width)
{
    (*this)->m_wraps = 1;
    // Wrapping needs a width to break at, so it is set together with the flag. Fit alone sets the
    // width and leaves m_wraps as it is.
    return Fit(width);
}

TextWriter& TextWriter::Fit(float width)
{
    (*this)->m_width = width;
    return *this;
}

TextWriter& TextWriter::From(const std::string& textVariable)
{
    CeScreenVar* const variable = GetVariable(textVariable, CE_VAR_TEXT);
    // A text that already has a string hands it to the variable, even if the variable existed
    // before and had another value. With m_word at 0 the variable keeps its own.
    if ((*this)->m_text.m_word != 0)
        variable->m_value = (*this)->m_text;
    GetShowMovie().Copy(variable, &(*this)->m_text);
    return *this;
}

ButtonWriter& ButtonWriter::Highlight(const ObjectWriter& object, std::uint32_t screenColour)
{
    GetShowMovie().HoldColour(&object->m_colour);
    // The single key at time 0 gives the highlight colour at once, with no blend from another key.
    OnFocus().AnimateColour(&object->m_colour, { { 0, screenColour } });
    return *this;
}

ButtonWriter& ButtonWriter::EnabledIf(const std::string& boolVariable, bool value)
{
    // Button sets m_focusable to 1 at first; from then on the show movie writes it from the
    // variable. With value false the range is turned round, so a variable of 1 gives 0.
    GetShowMovie().Map(GetVariable(boolVariable, CE_VAR_BOOL), { 0, 1 },
                       { &Get()->m_focusable, CE_VALUE_BOOL },
                       value ? ValueRange{ 0, 1 } : ValueRange{ 1, 0 });
    return *this;
}

ButtonWriter& ButtonWriter::LeadsTo(CeInputCode code, const ButtonWriter& target, float stickAngle)
{
    // For a stick code each call adds a link, so several angles can lead to different buttons. For
    // another code a second call replaces the earlier target.
    CeNavLink* const link = GetLink(Get()->m_pLinks, code);
    link->m_angle = stickAngle;
    m_pPackage->Point(link->m_pTarget, target.Get());
    return *this;
}

MovieWriter ButtonWriter::OnPress()
{
    return { *m_pPackage, Get()->m_pPressMovie, m_pScreen };
}

MovieWriter ButtonWriter::OnFocus()
{
    return { *m_pPackage, Get()->m_pFocusMovie, m_pScreen };
}

MovieWriter ButtonWriter::OnDisabled()
{
    return { *m_pPackage, Get()->m_pDisabledMovie, m_pScreen };
}

MovieWriter ButtonWriter::On(CeInputCode code)
{
    return AddLink(Get()->m_pLinks, code);
}

ScreenWriter::ScreenWriter(FrontEndPackage& package, const std::string& name)
    : ObjectWriter(&package, nullptr, nullptr)
{
    CePackage* const header = package.GetHeader();
    // The base starts with null pointers because the screen has to be made from the package first.
    // Both pointers then name the screen, which lets the inherited methods use it as the root
    // parent.
    m_pObject = m_pScreen = package.NewObject<CeScreen>(CE_OBJECT_SCREEN, nullptr);
    m_pScreen->m_colour = ScreenColour(0xFFFFFF);
    m_pScreen->m_name = package.GetName(name);
    package.Point(m_pScreen->m_pOwner, header);
    package.Point(m_pScreen->m_pNames, &header->m_names);
    package.Append(header->m_pScreens, m_pScreen);

    // One camera serves all screens, and is its own place.
    auto* camera = static_cast<CeCamera*>(package.GetTarget(header->m_pCameras));
    if (!camera)
    {
        // The list holds CeNamedObject, so the extra size asked for is what CeCamera has beyond
        // that. Without it the cast would reach past the end of the object.
        camera =
            static_cast<CeCamera*>(package.NewNamedObject(header->m_pCameras, CE_OBJECT_GROUP, "Camera",
                                                          nullptr, sizeof(CeCamera) - sizeof(CeNamedObject)));
        // At 90 degrees half the visible width equals the distance, as the tangent of 45 degrees
        // is 1. A FullSize.x of 16 puts the camera at -8, and the plane z = 0, where AddChild
        // places objects, is then 16 wide. A change to FieldOfView needs another distance.
        camera->m_position.z = -FullSize.x / 2;
        camera->m_near = 0.1f;
        camera->m_far = 100;
        camera->m_fieldOfView = FieldOfView;
    }
    package.Point(m_pScreen->m_pCamera, camera);
    package.Point(m_pScreen->m_pCameraPlace, camera);
}

ScreenWriter& ScreenWriter::StayVisible()
{
    m_pScreen->m_flags |= CeScreen::STAYS_VISIBLE;
    return *this;
}

ScreenWriter& ScreenWriter::FocusFirst(const ButtonWriter& button)
{
    m_pPackage->Point(m_pScreen->m_pDefaultFocus, button.Get());
    return *this;
}

ScreenWriter& ScreenWriter::FadeIn(float seconds)
{
    // Alpha belongs to the screen object here, and the fade ends at 255 whatever alpha was set
    // before.
    OnIntro().Animate(Alpha(), { { 0, 0 }, { seconds, 255 } });
    return *this;
}

void ScreenWriter::Chain(std::span<const ButtonWriter> buttons, CeInputCode back, CeInputCode forward,
                         bool ring)
{
    // Three buttons A, B, C without a ring give the pairs A-B and B-C. A ring starts at 0, where
    // (0 + 3 - 1) % 3 = 2 pairs C with A. An empty span never enters the loop, so the remainder is
    // not taken by zero.
    for (std::size_t i = ring ? 0 : 1; i < buttons.size(); ++i)
    {
        // The span is const and LeadsTo is not, so copies of the writers are used; the links still
        // land in the real buttons.
        ButtonWriter before = buttons[(i + buttons.size() - 1) % buttons.size()];
        ButtonWriter button = buttons[i];
        before.LeadsTo(forward, button);
        button.LeadsTo(back, before);
    }
}

CeScreenVar* ScreenWriter::Float(const std::string& name, float value)
{
    // The variable's value is stored as an integer, so the float's bits are kept unchanged: 1.0f
    // goes in as 0x3F800000, not as 1.
    return GetVariable(name, CE_VAR_FLOAT, std::bit_cast<std::int32_t>(value));
}

CeScreenVar* ScreenWriter::Bool(const std::string& name, bool value)
{
    return GetVariable(name, CE_VAR_BOOL, value);
}

CeScreenVar* ScreenWriter::Int(const std::string& name, std::int32_t value)
{
    return GetVariable(name, CE_VAR_INT, value);
}

CeScreenVar* ScreenWriter::String(const std::string& name)
{
    return GetVariable(name, CE_VAR_TEXT);
}

MovieWriter ScreenWriter::OnShow()
{
    return GetShowMovie();
}

MovieWriter ScreenWriter::OnIdle()
{
    return { *m_pPackage, m_pScreen->m_pIdleMovie, m_pScreen };
}

MovieWriter ScreenWriter::OnIntro()
{
    return { *m_pPackage, m_pScreen->m_pIntroMovie, m_pScreen };
}

MovieWriter ScreenWriter::OnAlternativeIntro()
{
    return { *m_pPackage, m_pScreen->m_pAlternativeIntroMovie, m_pScreen };
}

MovieWriter ScreenWriter::OnBack()
{
    return { *m_pPackage, m_pScreen->m_pBackMovie, m_pScreen };
}

MovieWriter ScreenWriter::OnClose()
{
    return { *m_pPackage, m_pScreen->m_pCloseMovie, m_pScreen };
}

MovieWriter ScreenWriter::On(CeInputCode code)
{
    // These links belong to the screen itself, while ButtonWriter::On adds to the list of one
    // button.
    return AddLink(m_pScreen->m_pLinks, code);
}

MovieWriter ScreenWriter::Movie(const std::string& name)
{
    return { *m_pPackage, name, m_pScreen };
}

CeGameLink* ScreenWriter::AddGameLink(std::int32_t kind, const std::string& entity)
{
    // The room asked for is MaxDataSize whatever the kind, so the caller can fill in the data
    // after the link has been made.
    CeGameLink* const link = m_pPackage->NewNamedObject(m_pScreen->m_pGameLinks, CE_OBJECT_MODEL, entity,
                                                        m_pScreen, CeGameLink::MaxDataSize);
    link->m_kind = static_cast<CeLinkKind>(kind);
    return link;
}

// Makes an instance that refers to a set of existing objects. The set has no parent, so it stays
// out of the screen's tree; the instance is a child of the screen.
CeInstance* ScreenWriter::AddInstance(ScreenPoint place, std::span<const ObjectWriter> choices)
{
    // The pointers follow the set in the same allocation, so room for one per choice has to be
    // asked for here.
    CeNodeSet* const set = m_pPackage->NewNamedObject(m_pScreen->m_pNodeSets, CE_OBJECT_HIDDEN, "", nullptr,
                                                      choices.size() * sizeof(Ptr32<CeObject>));
    for (const ObjectWriter& choice : choices)
        m_pPackage->Point(set->begin()[set->m_count++], choice.Get());

    CeInstance* const instance =
        m_pPackage->NewNamedObject(m_pScreen->m_pInstances, CE_OBJECT_INSTANCE, "", m_pScreen);
    instance->m_position = { place.x, place.y, 0 };
    // The instance does not go through AddChild, so its order and colour are set here by the same
    // rules.
    instance->m_drawOrder = CountObjects(*m_pPackage, m_pScreen);
    instance->m_colour = ScreenColour(0xFFFFFF);
    m_pPackage->Point(instance->m_pSet, set);
    return instance;
}
