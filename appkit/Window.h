#pragma once

#include <optional>
#include <string>
#include <windows.h>

// A window with an object of its own. The object sees every message of the window before Windows does; all
// else is done with Windows' own functions on Handle(). UI thread only.
//
// The object owns the window: deleting it destroys the window, but the messages of that end reach this class
// only, no longer a derived one. A window that Windows destroys first (with its parent) leaves the object
// without one: Handle() is then null, and Create may be called again.
class Window
{
public:
    // The kind of window that Create makes: a window class of Windows' own (WC_TREEVIEWW), or with null a
    // plain window that paints nothing of itself and has the arrow pointer. The text must last as long as the
    // object.
    explicit Window(const wchar_t* className = nullptr) : m_className(className) {}
    Window(const Window&) = delete;
    Window& operator=(const Window&) = delete;
    virtual ~Window();

    HWND Handle() const { return m_handle; }

    // The object of a window; null for windows that have none.
    static Window* From(HWND handle);

    // The first messages (WM_NCCREATE, WM_CREATE) reach OnMessage only for a plain window. The id is a
    // child's; other windows ignore it.
    bool Create(const std::wstring& text, DWORD style, DWORD extendedStyle, const RECT& rectangle,
                HWND parent, int id = 0);

    // Takes over a window that exists already, such as a control of a dialog made from a template:
    // m_next.Attach(GetDlgItem(Handle(), 1001)). False for a null handle or a window that has an object.
    bool Attach(HWND handle);

    // Called for each message from the queue to this window or one inside it, the innermost object first,
    // before the message is dispatched. True: it is dealt with.
    virtual bool PreTranslate(MSG& message);

protected:
    // All messages. A derived class calls the base for those it doesn't answer, and for WM_NCDESTROY in any
    // case; the base offers controls' messages to their own objects (OnReflected), then calls OnCommand, then
    // the window's own procedure. The object may be deleted in here, if nothing of it is used afterwards.
    virtual LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam);

    // A command of a menu, of a key, or of a control that did not take it itself. `notification` is the
    // control's code (BN_CLICKED). True: it is dealt with.
    virtual bool OnCommand(int id, int notification);

    // What this control tells or asks its parent: WM_COMMAND, WM_NOTIFY, WM_DRAWITEM and the WM_CTLCOLOR
    // messages, with their parameters. An answer keeps it from the parent.
    virtual std::optional<LRESULT> OnReflected(UINT message, WPARAM wParam, LPARAM lParam);

private:
    static LRESULT CALLBACK FirstProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
    static LRESULT CALLBACK Procedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);

    const wchar_t* m_className;
    HWND m_handle = nullptr;
    WNDPROC m_pfnOwnProcedure = nullptr; // the window's procedure before the object came
};

// Everyday questions and changes that take more than one call of Windows. A null window has an empty text and
// an empty rectangle, and changes do nothing.
std::wstring WindowText(HWND window);
RECT RectangleInParent(HWND window);
void ChangeStyle(HWND window, DWORD remove, DWORD add);
void ChangeExtendedStyle(HWND window, DWORD remove, DWORD add);
// For the title bar and the task list; the icon stays the caller's.
void SetWindowIcon(HWND window, HICON icon);
void CentreOnScreen(HWND window);
