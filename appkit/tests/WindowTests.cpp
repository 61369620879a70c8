/*
 * Tests windows, controls and dialogs with real windows and messages. The first tests follow a
 * window from creation to destruction and check that controls may answer messages sent to their
 * parent. The others press keys in nested dialogs and run modal ones. Input is simulated with
 * posted messages that the application's own pumping handles, so the tests need the focus, and
 * PressKeys is repeated when another program takes it.
 */
#include "appkit/Application.h"
#include "appkit/Controls.h"
#include "appkit/Dialog.h"

#include <gtest/gtest.h>

namespace
{
constexpr RECT Somewhere = { 10, 10, 60, 30 };
constexpr DWORD Child = WS_CHILD | WS_VISIBLE;

// Notes its commands and what its base was left to do.
template<class Base>
struct Noting : Base
{
    std::vector<std::pair<int, int>> commands;
    bool OnCommand(int id, int notification) override
    {
        commands.push_back({ id, notification });
        // The base still decides, so its default handling of a command stays in effect while the
        // command is noted.
        return Base::OnCommand(id, notification);
    }
};
}

TEST(Window, PlainWindowSeesItsFirstAndLastMessage)
{
    struct : Window
    {
        std::vector<UINT> messages;
        LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override
        {
            messages.push_back(message);
            return Window::OnMessage(message, wParam, lParam);
        }
    } window;
    Window parent;
    ASSERT_TRUE(parent.Create(L"parent", WS_OVERLAPPEDWINDOW, 0, { 0, 0, 200, 200 }, nullptr));
    ASSERT_TRUE(window.Create(L"child", Child, 0, Somewhere, parent.Handle(), 5));
    // The object has a window already, so a second Create must fail and leave the first window as
    // it is.
    EXPECT_FALSE(window.Create(L"twice", Child, 0, Somewhere, parent.Handle()));
    EXPECT_EQ(Window::From(window.Handle()), &window);
    EXPECT_EQ(GetDlgCtrlID(window.Handle()), 5);
    // The parent's client area is the frame of reference, so the result equals the rectangle given
    // to Create.
    const RECT rectangle = RectangleInParent(window.Handle());
    EXPECT_TRUE(EqualRect(&rectangle, &Somewhere));

    // Windows destroys the child along with its parent, and the child's object learns of it only
    // through its own WM_NCDESTROY.
    DestroyWindow(parent.Handle());
    EXPECT_EQ(window.Handle(), nullptr);
    // Seeing this message shows that the object was attached during creation, not after it.
    EXPECT_EQ(window.messages.front(), UINT{ WM_NCCREATE });
    EXPECT_EQ(window.messages.back(), UINT{ WM_NCDESTROY });
    EXPECT_EQ(WindowText(window.Handle()), L"");
}

TEST(Window, ControlsAnswerWhatTheyTellTheirParent)
{
    struct OwnColour : Static
    {
        std::optional<LRESULT> OnReflected(UINT message, WPARAM, LPARAM) override
        {
            // Nullopt hands the message back to the parent's usual handling.
            if (message != WM_CTLCOLORSTATIC)
                return std::nullopt;
            return reinterpret_cast<LRESULT>(GetStockObject(NULL_BRUSH));
        }
    };
    struct OwnClick : Button
    {
        int clicks = 0;
        std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam) override
        {
            if (message != WM_COMMAND)
                return Button::OnReflected(message, wParam, lParam);
            ++clicks;
            // An answer of 0 is still an answer: it keeps the command from the parent's OnCommand.
            return 0;
        }
    };
    Noting<Window> parent;
    OwnColour label;
    OwnClick ownClick;
    Button plain;
    ASSERT_TRUE(parent.Create(L"", WS_OVERLAPPEDWINDOW, 0, { 0, 0, 200, 200 }, nullptr));
    ASSERT_TRUE(label.Create(L"label", Child, 0, Somewhere, parent.Handle()));
    ASSERT_TRUE(ownClick.Create(L"own", Child, 0, Somewhere, parent.Handle(), 1));
    ASSERT_TRUE(plain.Create(L"plain", Child, 0, Somewhere, parent.Handle(), 2));

    const WindowContext context(label.Handle());
    // Sent by hand to the parent, as a label does before it is painted. The brush that comes back
    // must be the one that the label's OnReflected chose.
    EXPECT_EQ(SendMessageW(parent.Handle(), WM_CTLCOLORSTATIC, reinterpret_cast<WPARAM>(HDC(context)),
                           reinterpret_cast<LPARAM>(label.Handle())),
              reinterpret_cast<LRESULT>(GetStockObject(NULL_BRUSH)));
    // BM_CLICK makes a button send WM_COMMAND to its parent, just as a mouse click would.
    SendMessageW(ownClick.Handle(), BM_CLICK, 0, 0);
    SendMessageW(plain.Handle(), BM_CLICK, 0, 0);
    EXPECT_EQ(ownClick.clicks, 1);
    // Only the plain button's click arrives here, as the other button answered its own.
    EXPECT_EQ(parent.commands, (std::vector<std::pair<int, int>>{ { 2, BN_CLICKED } }));
}

TEST(Window, BitmapButtonShowsItsFaces)
{
    const WindowContext screen(nullptr);
    const MemoryContext context(screen);
    const auto makeFace = [&](COLORREF colour)
    {
        // Made for the screen, because a new memory context holds a monochrome bitmap and would
        // produce another such.
        Bitmap face(CreateCompatibleBitmap(screen, 8, 8));
        const SelectedObject selected(context, face);
        FillArea(context, { 0, 0, 8, 8 }, colour);
        return face;
    };
    constexpr COLORREF Up = RGB(255, 0, 0), Down = RGB(0, 0, 255), Behind = RGB(0, 255, 0);
    Window parent;
    BitmapButton button;
    ASSERT_TRUE(parent.Create(L"", WS_OVERLAPPEDWINDOW, 0, { 0, 0, 200, 200 }, nullptr));
    ASSERT_TRUE(button.Create(L"", Child | BS_OWNERDRAW, 0, Somewhere, parent.Handle(), 7));

    const Bitmap canvas(CreateCompatibleBitmap(screen, 20, 20));
    // makeFace uses the same context later on, so the canvas has to be back in it before each
    // drawing.
    const SelectedObject selected(context, canvas);
    const auto drawnColour = [&](UINT state, int x)
    {
        // A fresh background for each drawing, so that a pixel the button leaves alone shows as
        // Behind.
        FillArea(context, { 0, 0, 20, 20 }, Behind);
        const DRAWITEMSTRUCT item = { ODT_BUTTON,      7, 0, ODA_DRAWENTIRE, state, button.Handle(), context,
                                      { 0, 0, 20, 20 } };
        // The message goes to the parent, which finds the button in hwndItem and lets it draw
        // itself.
        SendMessageW(parent.Handle(), WM_DRAWITEM, 7, reinterpret_cast<LPARAM>(&item));
        return GetPixel(context, x, 4);
    };
    EXPECT_EQ(drawnColour(0, 4), Behind); // no picture yet
    button.SetFaces(makeFace(Up));
    // With one face only, the pressed button shows that face as well.
    EXPECT_EQ(drawnColour(ODS_SELECTED, 4), Up);
    button.SetFaces(makeFace(Up), makeFace(Down));
    EXPECT_EQ(drawnColour(0, 4), Up);
    EXPECT_EQ(drawnColour(ODS_SELECTED, 4), Down);
    // The face is 8 pixels wide and the area 20, so a stretched face would cover x = 12.
    EXPECT_EQ(drawnColour(0, 12), Behind); // at its own size
}

namespace
{
// Control ids in the order in which Tab visits them.
enum
{
    First = 101,
    InGroup,
    AlsoInGroup,
    Go,
    Last
};

// A wizard's window with a page, on it a group of two boxes between an edit field and a button. Returns the
// controls that have the focus after each Tab and after Alt+T; empty when another program took the focus
// away.
std::vector<int> PressKeys()
{
    struct : Noting<Dialog>
    {
        bool isDisturbed = false;
        LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override
        {
            // Noted when the outer window stops being the active one, since key presses then no
            // longer reach the fields.
            isDisturbed |= message == WM_ACTIVATE && LOWORD(wParam) == WA_INACTIVE;
            return Dialog::OnMessage(message, wParam, lParam);
        }
    } outer;
    Noting<Dialog> page;
    Window group;
    Edit first;
    Button inGroup, alsoInGroup, go, last;
    // Tab stops only at controls that have WS_TABSTOP.
    const DWORD stop = Child | WS_TABSTOP;
    outer.Create(DialogTemplate(L"outer", 200, 150), nullptr);
    // WS_EX_CONTROLPARENT lets Tab enter the page and move among its controls; the group below has
    // it for the same reason.
    page.Create(DialogTemplate(L"", 150, 100, WS_CHILD | WS_VISIBLE, WS_EX_CONTROLPARENT), outer.Handle());
    first.Create(L"", stop, 0, Somewhere, page.Handle(), First);
    group.Create(L"", stop, WS_EX_CONTROLPARENT, Somewhere, page.Handle());
    inGroup.Create(L"&one", stop | BS_AUTOCHECKBOX, 0, Somewhere, group.Handle(), InGroup);
    alsoInGroup.Create(L"&two", stop | BS_AUTOCHECKBOX, 0, Somewhere, group.Handle(), AlsoInGroup);
    go.Create(L"&go", stop, 0, Somewhere, page.Handle(), Go);
    last.Create(L"&last", stop, 0, Somewhere, outer.Handle(), Last);
    // The page has a default button of its own, which Enter must find although the page lies
    // inside another dialog.
    SendMessageW(page.Handle(), DM_SETDEFID, Go, 0);
    ShowWindow(outer.Handle(), SW_SHOWNOACTIVATE);
    SetFocus(first.Handle());

    std::vector<int> focused;
    const auto press = [&](UINT message, WPARAM key)
    {
        // The key goes to whatever has the focus now, and pumping lets the dialogs translate it
        // before the new focus is read.
        PostMessageW(GetFocus(), message, key, 0);
        Application::PumpWaiting();
        focused.push_back(GetDlgCtrlID(GetFocus()));
    };
    // Five steps from the edit field: both boxes, the button on the page, the one outside it and
    // back to the field.
    for (int i = 0; i < 5; ++i)
        press(WM_KEYDOWN, VK_TAB);
    page.commands.clear(); // the edit field's notifications
    // Enter in the edit field must press the page's default button.
    PostMessageW(first.Handle(), WM_KEYDOWN, VK_RETURN, 0);
    Application::PumpWaiting();
    EXPECT_EQ(page.commands, (std::vector<std::pair<int, int>>{ { Go, BN_CLICKED } }));
    // Alt+T belongs to "&two" inside the group. It moves the focus there and also clicks the box,
    // which is why the box is checked afterwards.
    press(WM_SYSCHAR, 't');
    if (outer.isDisturbed)
        return {};
    EXPECT_TRUE(alsoInGroup.IsChecked());
    // It looks the part again.
    EXPECT_TRUE(SendMessageW(go.Handle(), WM_GETDLGCODE, 0, 0) & DLGC_DEFPUSHBUTTON);

    page.commands.clear();
    // Escape in a field of the page must cancel the outer dialog, not the page, so the page hears
    // of no command.
    PostMessageW(first.Handle(), WM_KEYDOWN, VK_ESCAPE, 0);
    Application::PumpWaiting();
    EXPECT_EQ(outer.commands, (std::vector<std::pair<int, int>>{ { IDCANCEL, BN_CLICKED } }));
    EXPECT_TRUE(page.commands.empty());
    EXPECT_EQ(outer.Handle(), nullptr); // modeless: gone, and all in it
    // The button's object outlives its window and has let go of the handle.
    EXPECT_EQ(go.Handle(), nullptr);
    return focused;
}
}

TEST(Dialog, KeysWorkThroughNestedDialogsAndGroups)
{
    std::vector<int> focused;
    // An empty list means that the run was disturbed, so it is tried again, up to 20 times in all.
    for (int attempt = 0; attempt < 20 && focused.empty(); ++attempt)
        focused = PressKeys();
    EXPECT_EQ(focused, (std::vector<int>{ InGroup, AlsoInGroup, Go, Last, First, AlsoInGroup }));
}

TEST(Dialog, ModalDialogFromAResourceSwitchesOtherWindowsOff)
{
    struct : Dialog
    {
        // Set before the dialog runs, because OnInitDialog already checks that this window is
        // disabled.
        HWND owner;
        Button next;
        bool OnInitDialog() override
        {
            EXPECT_EQ(WindowText(Handle()), L"\x0393\x03b5\x03b9\x03ac, \x043c\x0438\x0440");
            EXPECT_EQ(WindowText(GetDlgItem(Handle(), 1002)), L"\x010c"
                                                              L"e\x0161tina");
            // Attach refuses an object that still has a window, so the second run also shows that
            // the first one released the button.
            EXPECT_TRUE(next.Attach(GetDlgItem(Handle(), 1001)));
            EXPECT_FALSE(IsWindowEnabled(owner));
            // Posted, so that Enter is handled only when the dialog's loop runs, after this method
            // has returned.
            PostMessageW(next.Handle(), WM_KEYDOWN, VK_RETURN, 0);
            return true;
        }
        bool OnCommand(int id, int notification) override
        {
            if (id != 1001)
                return Dialog::OnCommand(id, notification);
            // The id given to End becomes the result of RunModal.
            End(id);
            return true;
        }
    } dialog;
    Window owner;
    ASSERT_TRUE(owner.Create(L"", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 0, { 0, 0, 200, 200 }, nullptr));
    dialog.owner = owner.Handle();
    // The second run shows that the same object can be used again after its window has gone.
    for (int run = 0; run < 2; ++run)
    {
        EXPECT_EQ(dialog.RunModal(L"TESTFORM", owner.Handle()), 1001);
        EXPECT_EQ(dialog.Handle(), nullptr);
        EXPECT_TRUE(IsWindowEnabled(owner.Handle()));
        // Without an active window another program has taken the foreground.
        EXPECT_TRUE(GetActiveWindow() == owner.Handle() || !GetActiveWindow());
    }
    // Without a template no dialog opens: the result is -1, and the owner must not stay disabled.
    EXPECT_EQ(dialog.RunModal(L"MISSING", owner.Handle()), -1);
    EXPECT_TRUE(IsWindowEnabled(owner.Handle()));

    // A quit message that is already waiting must end the dialog as if cancelled, without user
    // input.
    PostQuitMessage(3);
    EXPECT_EQ(Dialog().RunModal(DialogTemplate(L"", 50, 50), owner.Handle()), IDCANCEL);
    MSG quit; // left for the loops outside
    // The dialog may not swallow the message, since the outer loops need it to end as well. Taking
    // it out here also keeps it from later tests.
    EXPECT_TRUE(PeekMessageW(&quit, nullptr, WM_QUIT, WM_QUIT, PM_REMOVE));
}
