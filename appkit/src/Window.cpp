/*
 * Ties a C++ object to a window handle and routes the window's messages through the object's
 * virtual methods. Attach stores the object's address as a window property and puts Procedure in
 * place of the window's own procedure; Procedure finds the object again and calls OnMessage.
 * OnMessage offers a control's message to the control first, then to OnCommand, and passes what is
 * left to the procedure that was replaced. WM_NCDESTROY undoes the tie, after which the object can
 * take another window.
 */
#include "appkit/Window.h"

#include "appkit/Application.h"

namespace
{
constexpr wchar_t ObjectProperty[] = L"appkit.Window"; // holds the address of a window's object

// The control that a message to its parent comes from; null for all other messages.
HWND Sender(UINT message, LPARAM lParam)
{
    switch (message)
    {
    case WM_COMMAND:
    case WM_CTLCOLORMSGBOX:
    case WM_CTLCOLOREDIT:
    case WM_CTLCOLORLISTBOX:
    case WM_CTLCOLORBTN:
    case WM_CTLCOLORDLG:
    case WM_CTLCOLORSCROLLBAR:
    case WM_CTLCOLORSTATIC:
        return reinterpret_cast<HWND>(lParam);
    case WM_NOTIFY:
        return reinterpret_cast<const NMHDR*>(lParam)->hwndFrom;
    case WM_DRAWITEM:
    {
        const auto& item = *reinterpret_cast<const DRAWITEMSTRUCT*>(lParam);
        // For a menu, hwndItem holds a menu's handle, which is no window to look up.
        return item.CtlType == ODT_MENU ? nullptr : item.hwndItem;
    }
    default:
        return nullptr;
    }
}
}

Window::~Window()
{
    // The derived part of the object is gone by now, so the messages sent during this call reach
    // Window's own OnMessage and no override.
    if (m_handle)
        DestroyWindow(m_handle);
}

Window* Window::From(HWND handle)
{
    return handle ? static_cast<Window*>(GetPropW(handle, ObjectProperty)) : nullptr;
}

bool Window::Create(const std::wstring& text, DWORD style, DWORD extendedStyle, const RECT& rectangle,
                    HWND parent, int id)
{
    constexpr wchar_t PlainClass[] = L"AppkitWindow";
    const HINSTANCE program = GetModuleHandleW(nullptr);
    // The class is registered once, at the first Create. If that fails, the 0 stays and later
    // calls fail too.
    static const ATOM plainClass = [&]
    {
        WNDCLASSW description = {};
        description.lpfnWndProc = FirstProcedure;
        description.hInstance = program;
        description.hCursor = LoadCursorW(nullptr, MAKEINTRESOURCEW(32512 /* IDC_ARROW */));
        description.lpszClassName = PlainClass;
        return RegisterClassW(&description);
    }();
    // The same parameter means a menu for a window that is no child, so the id is passed for
    // children only.
    const HMENU childId = style & WS_CHILD ? reinterpret_cast<HMENU>(static_cast<INT_PTR>(id)) : nullptr;
    // The object travels along as the last argument, where FirstProcedure picks it up. An object
    // that already has a window gets no second one.
    const HWND handle =
        plainClass && !m_handle
            ? CreateWindowExW(extendedStyle, m_className ? m_className : PlainClass, text.c_str(), style,
                              rectangle.left, rectangle.top, rectangle.right - rectangle.left,
                              rectangle.bottom - rectangle.top, parent, childId, program, this)
            : nullptr;
    // A window of the plain class was attached while it was being created, so the handles are
    // equal already. One of another class is attached here and has had its first messages without
    // the object.
    return handle && (handle == m_handle || Attach(handle));
}

bool Window::Attach(HWND handle)
{
    // An object has at most one window, and a window at most one object.
    if (!handle || m_handle || From(handle))
        return false;
    // The property comes before the procedure, because Procedure finds the object through it.
    SetPropW(handle, ObjectProperty, this);
    m_handle = handle;
    m_pfnOwnProcedure = reinterpret_cast<WNDPROC>(
        SetWindowLongPtrW(handle, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(Procedure)));
    return true;
}

// A plain window's own procedure. It brings in the object, which then passes messages back to it.
LRESULT CALLBACK Window::FirstProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    // WM_NCCREATE carries the object's address. It goes to Procedure directly, so that the object
    // sees this message too; what arrives earlier gets the default treatment.
    if (message == WM_NCCREATE)
    {
        const auto& creation = *reinterpret_cast<const CREATESTRUCTW*>(lParam);
        if (static_cast<Window*>(creation.lpCreateParams)->Attach(handle))
            return Procedure(handle, message, wParam, lParam);
    }
    return DefWindowProcW(handle, message, wParam, lParam);
}

LRESULT CALLBACK Window::Procedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam)
{
    Window* const window = From(handle);
    return window ? window->OnMessage(message, wParam, lParam)
                  : DefWindowProcW(handle, message, wParam, lParam);
}

LRESULT Window::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    // A dialog is named as the sender of its own WM_CTLCOLORDLG, hence the test against this.
    // Without an answer from the control, the message goes on as if it had not been asked.
    if (Window* const control = From(Sender(message, lParam)); control && control != this)
        if (const std::optional<LRESULT> answer = control->OnReflected(message, wParam, lParam))
            return *answer;
    if (message == WM_COMMAND && OnCommand(LOWORD(wParam), HIWORD(wParam)))
        return 0;

    // Copied because the last call needs both after m_handle has been cleared.
    const HWND handle = m_handle;
    const WNDPROC ownProcedure = m_pfnOwnProcedure;
    // This is a window's last message, so the tie is undone here, and the own procedure still gets
    // the message afterwards.
    if (message == WM_NCDESTROY)
    {
        Application::OnDestroyed(this);
        RemovePropW(handle, ObjectProperty);
        SetWindowLongPtrW(handle, GWLP_WNDPROC, reinterpret_cast<LONG_PTR>(ownProcedure));
        m_handle = nullptr;
    }
    return CallWindowProcW(ownProcedure, handle, message, wParam, lParam);
}

bool Window::OnCommand(int, int)
{
    return false;
}

std::optional<LRESULT> Window::OnReflected(UINT, WPARAM, LPARAM)
{
    return std::nullopt;
}

bool Window::PreTranslate(MSG&)
{
    return false;
}

std::wstring WindowText(HWND window)
{
    std::wstring text(window ? GetWindowTextLengthW(window) : 0, L'\0');
    if (!text.empty())
        text.resize(GetWindowTextW(window, text.data(), static_cast<int>(text.size()) + 1));
    return text;
}

RECT RectangleInParent(HWND window)
{
    RECT rectangle = {};
    // From screen coordinates to those of the parent's client area, with both corners mapped in
    // one call.
    if (window && GetWindowRect(window, &rectangle))
        MapWindowPoints(nullptr, GetAncestor(window, GA_PARENT), reinterpret_cast<POINT*>(&rectangle), 2);
    return rectangle;
}

namespace
{
void ChangeStyleBits(HWND window, int which, DWORD remove, DWORD add)
{
    if (!window)
        return;
    // Bits are removed before others are added, so one named in both ends up set.
    SetWindowLongPtrW(window, which,
                      (GetWindowLongPtrW(window, which) & ~static_cast<LONG_PTR>(remove)) | add);
    // The frame is measured and drawn anew.
    SetWindowPos(window, nullptr, 0, 0, 0, 0,
                 SWP_NOMOVE | SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE | SWP_FRAMECHANGED);
}
}

void ChangeStyle(HWND window, DWORD remove, DWORD add)
{
    ChangeStyleBits(window, GWL_STYLE, remove, add);
}

void ChangeExtendedStyle(HWND window, DWORD remove, DWORD add)
{
    ChangeStyleBits(window, GWL_EXSTYLE, remove, add);
}

void SetWindowIcon(HWND window, HICON icon)
{
    SendMessageW(window, WM_SETICON, ICON_BIG, reinterpret_cast<LPARAM>(icon));
    SendMessageW(window, WM_SETICON, ICON_SMALL, reinterpret_cast<LPARAM>(icon));
}

void CentreOnScreen(HWND window)
{
    MONITORINFO monitor = { sizeof monitor };
    RECT rectangle;
    if (!GetMonitorInfoW(MonitorFromWindow(window, MONITOR_DEFAULTTONEAREST), &monitor) ||
        !GetWindowRect(window, &rectangle))
        return;
    const RECT& free = monitor.rcWork; // without the task bar
    // The middle of the free area less half the window: a window from 100 to 500 on an area from 0
    // to 1920 goes to (1920 - 500 + 100) / 2 = 760.
    SetWindowPos(window, nullptr, (free.left + free.right - rectangle.right + rectangle.left) / 2,
                 (free.top + free.bottom - rectangle.bottom + rectangle.top) / 2, 0, 0,
                 SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
}
