// What the program itself has to show: the pointer, saving, loading, messages and the lists of locations.
#include "Page.h"
#include "ScreenSets.h"

using namespace Art;

namespace
{
void AddPointer(FrontEndPackage& package)
{
    constexpr ScreenPoint Size = ScreenWriter::FullSize;
    ScreenWriter screen(package, "FE_POINTER_SCN");
    const ObjectWriter pointer = screen.StayVisible().Sprite({}, { 0.64f, 0.64f }, Pointer);
    screen.OnShow()
        .Map(screen.Float("PosX", 1), { -1, 1 }, &pointer->m_position.x, { -Size.x, Size.x })
        .Map(screen.Float("PosY"), { -1, 1 }, &pointer->m_position.y, { Size.y, -Size.y });
}

// A star that turns beside a word, at the right edge.
ObjectWriter AddBusySign(ScreenWriter& screen, float y, const char* word)
{
    ObjectWriter sign = screen.Group({ 5.8f, y });
    const ObjectWriter star = sign.Sprite({}, { 0.36f, 0.36f }, Star).Colour(ScreenColour(Gold));
    sign.Text({ -0.3f, 0 }, word, Font(SMALL)).Align(TEXT_TO_END);
    constexpr Quat OnePointOn = { 0, 0, -0.5878f, 0.809f };
    screen.OnShow().Animate(&star->m_rotation, { { 0, QuatIdentity }, { 0.5f, OnePointOn } });
    return sign;
}

void AddLoading(FrontEndPackage& package)
{
    ScreenWriter screen(package, "LOAD_SCN");
    screen.StayVisible().Sprite({}, NightSize, Night).Colour(ScreenColour(0x8890A0));
    screen.Sprite({ 0, -2.1f }, { 12, 1.8f }, Shade).Colour(ScreenColour(Ink, 190));
    screen.Text({ 0, -2.1f }, "", Font(NORMAL)).From("HintsAndTips").Wrap(9);
    AddBusySign(screen, -3.2f, "Loading");
    screen.OnIdle().At(7).Fire("LoadingScreen", "ChangeText");
}

// Each closes before it answers: the answer may bring the next message onto the same screen.
void AddMessageBox(FrontEndPackage& package, const char* name, int answers)
{
    Page box(package, name);
    box.Panel("", 7, 2.4f + answers * Page::RowHeight,
              answers == 0   ? ""
              : answers == 1 ? "KEYS_NOTICE"
                             : "KEYS_NO_BACK")
        .From("Head");
    box.Paragraph("", 3).From("Desc");
    if (answers == 0)
        box.OnBack(); // the page below fades, and takes no keys
    for (int answer = 1; answer <= answers; ++answer)
        box.ChoiceFrom(Numbered("Answer", answer)).Close().Fire("MessageBox", answer == 1 ? "Yes" : "No");
}
}

void AddSystemScreens(FrontEndPackage& package)
{
    AddPointer(package);
    AddLoading(package);
    ScreenWriter saving(package, "AutosaveAnimationScreen");
    AddBusySign(saving.StayVisible(), 3.2f, "Saving").ShownIf("Hide", false);

    AddMessageBox(package, "SystemMessageScreen", 0);
    AddMessageBox(package, "MSGBOXSCN_NOINPUT", 0);
    AddMessageBox(package, "MSGBOXSCN_SINGLEINPUT", 1);
    AddMessageBox(package, "MSGBOX_SCN_2", 2);

    Page list(package, "ScreenListSelect");
    list.Panel("Choose", 8, 4.4f);
    list.List(Page::OWN_LIST);
    list.Back().Fire("ItemListSelectBack");
}
