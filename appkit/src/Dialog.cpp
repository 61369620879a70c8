/*
 * Builds dialog templates in memory and runs dialogs from them or from resources. Both modal and
 * modeless dialogs are created modeless: FirstProcedure attaches the object at WM_INITDIALOG, and
 * RunModal then adds its own message loop, which m_isEnded stops. Keys come in through
 * PreTranslate, innermost dialog first; Enter is tried at each level, while the outermost dialog
 * does all other keyboard work.
 */
#include "appkit/Dialog.h"

#include "appkit/Application.h"
#include "appkit/Resources.h"

DialogTemplate::DialogTemplate(const std::wstring& title, int width, int height, DWORD style,
                               DWORD extendedStyle, const std::wstring& font, int points)
{
    // DS_CONTROL lets a nested dialog's controls take part in the keyboard handling of the dialog
    // around it.
    const DWORD frame =
        style & WS_CHILD ? DS_CONTROL : WS_POPUP | WS_CAPTION | WS_SYSMENU | DS_MODALFRAME | DS_CENTER;
    // DS_SETFONT announces the point size and font name that follow the title.
    Append32(style | frame | DS_SETFONT);
    Append32(extendedStyle);
    // The zeros are the number of items, which Add raises, and the position.
    m_words.insert(m_words.end(), { 0, 0, 0, static_cast<WORD>(width), static_cast<WORD>(height) });
    m_words.insert(m_words.end(), { 0, 0 }); // no menu, the usual window class
    Append(title);
    m_words.push_back(static_cast<WORD>(points));
    Append(font);
}

DialogTemplate& DialogTemplate::Add(const wchar_t* className, const std::wstring& text, int id, int x, int y,
                                    int width, int height, DWORD style)
{
    constexpr size_t CountOfItems = 4; // its place in DLGTEMPLATE
    // The style fills words 0 and 1, the extended style 2 and 3, so the count is word 4.
    ++m_words[CountOfItems];
    // After 25 words, for example, one zero is added and the item begins at word 26, byte 52.
    if (m_words.size() % 2)
        m_words.push_back(0); // items begin at a multiple of 4 bytes
    Append32(style | WS_CHILD | WS_VISIBLE);
    Append32(0);
    for (const int value : { x, y, width, height, id })
        m_words.push_back(static_cast<WORD>(value));
    Append(className);
    Append(text);
    m_words.push_back(0); // no creation data
    return *this;
}

void DialogTemplate::Append(const std::wstring& text)
{
    // The closing zero goes along; an empty text is thus a single zero word.
    m_words.insert(m_words.end(), text.c_str(), text.c_str() + text.size() + 1);
}

void DialogTemplate::Append32(DWORD value)
{
    m_words.push_back(LOWORD(value));
    m_words.push_back(HIWORD(value));
}

namespace
{
const DLGTEMPLATE* FindLayout(const wchar_t* name)
{
    return reinterpret_cast<const DLGTEMPLATE*>(LoadData(MAKEINTRESOURCEW(5 /* RT_DIALOG */), name).data());
}

BOOL CALLBACK AddIfUsable(HWND window, LPARAM list)
{
    // Windows that are switched off already stay out of the list, or the end of an inner modal
    // dialog would switch on those that an outer one still blocks.
    if (IsWindowVisible(window) && IsWindowEnabled(window))
        reinterpret_cast<std::vector<HWND>*>(list)->push_back(window);
    return TRUE;
}
}

bool Dialog::Create(const wchar_t* name, HWND parent)
{
    return Create(FindLayout(name), parent);
}

bool Dialog::Create(const DialogTemplate& layout, HWND parent)
{
    return Create(layout.Data(), parent);
}

bool Dialog::Create(const DLGTEMPLATE* layout, HWND parent)
{
    // An object holds one window at a time, so a second Create fails while the first exists.
    return layout && !Handle() &&
           CreateDialogIndirectParamW(GetModuleHandleW(nullptr), layout, parent, FirstProcedure,
                                      reinterpret_cast<LPARAM>(this));
}

int Dialog::RunModal(const wchar_t* name, HWND owner)
{
    return RunModal(FindLayout(name), owner);
}

int Dialog::RunModal(const DialogTemplate& layout, HWND owner)
{
    return RunModal(layout.Data(), owner);
}

int Dialog::RunModal(const DLGTEMPLATE* layout, HWND owner)
{
    std::vector<HWND> switchedOff;
    // Listed before the dialog is created, so that it doesn't switch itself off.
    EnumThreadWindows(GetCurrentThreadId(), AddIfUsable, reinterpret_cast<LPARAM>(&switchedOff));
    for (const HWND window : switchedOff)
        EnableWindow(window, FALSE);

    m_isModal = true;
    m_isEnded = false;
    // Remains the result when creation fails, or when the window is destroyed without End.
    m_result = -1;
    // The caller may pass a control or a nested dialog; its top-level window becomes the owner.
    owner = owner ? GetAncestor(owner, GA_ROOT) : nullptr;
    if (Create(layout, owner))
    {
        // OnInitDialog may have called End already; the dialog then never appears.
        if (!m_isEnded)
            ShowWindow(Handle(), SW_SHOW);
        if (!Application::PumpUntil(m_isEnded))
            m_result = IDCANCEL;
    }
    m_isModal = false;

    // Before the dialog goes, or Windows would activate another program's window.
    for (const HWND window : switchedOff)
        EnableWindow(window, TRUE);
    if (owner && GetActiveWindow() == Handle())
        SetActiveWindow(owner);
    // The window may be gone by now, if something destroyed it during the loop.
    if (Handle())
        DestroyWindow(Handle());
    return m_result;
}

void Dialog::End(int result)
{
    if (!m_isModal)
    {
        DestroyWindow(Handle());
        return;
    }
    // The window stays until RunModal destroys it, so the handler that called End can still read
    // its controls.
    m_result = result;
    m_isEnded = true;
    PostMessageW(Handle(), WM_NULL, 0, 0); // wakes the loop when another thread's message led here
}

INT_PTR CALLBACK Dialog::FirstProcedure(HWND handle, UINT message, WPARAM, LPARAM lParam)
{
    // Earlier messages, such as WM_SETFONT, come before the object is attached and never reach it.
    if (message != WM_INITDIALOG)
        return FALSE;
    auto* const dialog = reinterpret_cast<Dialog*>(lParam);
    dialog->Attach(handle);
    return dialog->OnInitDialog();
}

bool Dialog::OnInitDialog()
{
    return true;
}

bool Dialog::OnCommand(int id, int notification)
{
    // OK and Cancel within a nested dialog are left to the derived class.
    const bool isPart = GetWindowLongW(Handle(), GWL_STYLE) & WS_CHILD;
    if (isPart || notification != BN_CLICKED || (id != IDOK && id != IDCANCEL))
        return false;
    End(id);
    return true;
}

LRESULT Dialog::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // Ends the loop also when the window is destroyed by other means than End, which would
    // otherwise wait for a dialog that no longer exists.
    if (message == WM_DESTROY)
        m_isEnded = true;
    return Window::OnMessage(message, wParam, lParam);
}

bool Dialog::PreTranslate(MSG& message)
{
    // A click may move the default button's look, which Windows does when it sees the message.
    const bool isKey = message.message >= WM_KEYFIRST && message.message <= WM_KEYLAST;
    if (!isKey && message.message != WM_LBUTTONDOWN)
        return false;
    if (message.message == WM_KEYDOWN && message.wParam == VK_RETURN && PressDefaultButton(message))
        return true;
    // The outermost dialog moves the focus through the controls of all.
    for (HWND outer = GetAncestor(Handle(), GA_PARENT); outer; outer = GetAncestor(outer, GA_PARENT))
        if (dynamic_cast<Dialog*>(From(outer)))
            return false;
    // This also dispatches the messages it takes, so true must keep the caller from dispatching
    // them again.
    const bool isTaken = IsDialogMessageW(Handle(), &message);
    ShowDefaultButton(); // not of this dialog: the key may have closed it
    return isTaken;
}

namespace
{
LRESULT Wishes(HWND control)
{
    return SendMessageW(control, WM_GETDLGCODE, 0, 0);
}

// Null when the dialog has none of its own.
HWND DefaultButton(HWND dialog)
{
    const LRESULT answer = SendMessageW(dialog, DM_GETDEFID, 0, 0);
    const HWND button = HIWORD(answer) == DC_HASDEFID ? GetDlgItem(dialog, LOWORD(answer)) : nullptr;
    // The default id may belong to a control that is no button and cannot be pressed.
    return button && (Wishes(button) & DLGC_BUTTON) ? button : nullptr;
}
}

// Windows itself asks the outermost dialog only.
bool Dialog::PressDefaultButton(MSG& message)
{
    // The message goes along so that the control can answer for this very key.
    const LRESULT wishes =
        SendMessageW(message.hwnd, WM_GETDLGCODE, message.wParam, reinterpret_cast<LPARAM>(&message));
    if (wishes & DLGC_WANTALLKEYS)
        return false;
    // A push button with the focus is pressed itself, ahead of the default button.
    const bool isButton = wishes & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON);
    const HWND button = isButton ? message.hwnd : DefaultButton(Handle());
    if (!button)
        return false;
    // A disabled button isn't pressed, but the key still counts as dealt with, so no outer dialog
    // presses its own instead.
    if (IsWindowEnabled(button))
        SendMessageW(GetParent(button), WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(button), BN_CLICKED),
                     reinterpret_cast<LPARAM>(button));
    return true;
}

// The button that the Enter key presses looks like it. Windows sees to that in the outermost dialog only.
void Dialog::ShowDefaultButton()
{
    const HWND focus = GetFocus();
    // A focused push button has the look already, as Enter presses it.
    if (!focus || (Wishes(focus) & (DLGC_DEFPUSHBUTTON | DLGC_UNDEFPUSHBUTTON)))
        return;
    HWND button = nullptr;
    // Searches outwards like the Enter key does: the first dialog with a default button decides.
    for (HWND outer = focus; outer && !button; outer = GetAncestor(outer, GA_PARENT))
        if (dynamic_cast<Dialog*>(From(outer)))
            button = DefaultButton(outer);
    if (button && (Wishes(button) & DLGC_UNDEFPUSHBUTTON))
        SendMessageW(button, BM_SETSTYLE, BS_DEFPUSHBUTTON, TRUE);
}
