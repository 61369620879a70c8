#pragma once

#include "appkit/Window.h"

#include <vector>

// A dialog's layout made in memory, for dialogs that have no resource. Measures are dialog units.
class DialogTemplate
{
public:
    // The style is added to those of a framed window with a title bar; with WS_CHILD to none.
    DialogTemplate(const std::wstring& title, int width, int height, DWORD style = 0, DWORD extendedStyle = 0,
                   const std::wstring& font = L"MS Shell Dlg", int points = 8);

    // Adds a visible child; `className` may be WC_BUTTONW, WC_EDITW ... of <commctrl.h>.
    DialogTemplate& Add(const wchar_t* className, const std::wstring& text, int id, int x, int y, int width,
                        int height, DWORD style = 0);

    const DLGTEMPLATE* Data() const { return reinterpret_cast<const DLGTEMPLATE*>(m_words.data()); }

private:
    void Append(const std::wstring& text);
    void Append32(DWORD value);

    std::vector<WORD> m_words;
};

// A dialog, modal or modeless, made from a template: one of the program's resources, by name or by number
// (MAKEINTRESOURCEW(id)), or one made in memory.
//
// Keys work as in any dialog, also for controls within nested dialogs and control parents
// (WS_EX_CONTROLPARENT): Tab and mnemonics go through all of them, Enter presses the default button of the
// innermost dialog that has one (DM_SETDEFID), Escape sends IDCANCEL to the outermost.
class Dialog : public Window
{
public:
    // Modeless. With WS_CHILD in the template it is a part of the parent, else a window owned by it.
    bool Create(const wchar_t* name, HWND parent);
    bool Create(const DialogTemplate& layout, HWND parent);

    // Shows the dialog and returns what End was given; -1 when it cannot be created, IDCANCEL when the
    // program ends meanwhile. The program's other windows are switched off until then.
    int RunModal(const wchar_t* name, HWND owner);
    int RunModal(const DialogTemplate& layout, HWND owner);

    // Ends RunModal. A modeless dialog is destroyed.
    void End(int result);

    bool PreTranslate(MSG& message) override;

protected:
    // The controls exist, nothing is shown yet. True: the first control gets the focus; false: it is set
    // already.
    virtual bool OnInitDialog();

    // The base ends the dialog with IDOK and IDCANCEL, but never one that is a part of another window. The
    // close box and Escape send IDCANCEL too.
    bool OnCommand(int id, int notification) override;

    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    static INT_PTR CALLBACK FirstProcedure(HWND handle, UINT message, WPARAM wParam, LPARAM lParam);
    bool Create(const DLGTEMPLATE* layout, HWND parent);
    int RunModal(const DLGTEMPLATE* layout, HWND owner);
    bool PressDefaultButton(MSG& message);
    static void ShowDefaultButton();

    bool m_isModal = false;
    bool m_isEnded = false;
    int m_result = 0;
};
