#pragma once

#include "appkit/Dialog.h"
#include "registration/controls/CDIB.h"

#include <memory>
#include <vector>

// The base of the wizard's own dialogs, which may have pictures behind their controls: a static text such as
// "BMP_LOGO" gives way to the bitmap resource LOGO.
class BetterDialog : public Dialog
{
public:
    BetterDialog(int templateId, HWND owner) : m_templateId(templateId), m_owner(owner) {}

    void SetBringToFront(bool isInFront) { m_isInFront = isInFront; }
    void SetAppWindow(bool isAppWindow) { m_isAppWindow = isAppWindow; } // with a button in the task bar
    void SetIcon(HICON icon) { m_icon = icon; }                          // stays the caller's

    // Returns IDOK, IDCANCEL, or 4 after a click on a control with that id.
    int RunModal();

protected:
    bool OnInitDialog() override;
    bool OnCommand(int id, int notification) override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void ReplacePicturePlaceholders();

    int m_templateId;
    HWND m_owner;
    bool m_isInFront = false;
    bool m_isAppWindow = false;
    HICON m_icon = nullptr;
    COLORREF m_textColour = GetSysColor(COLOR_WINDOWTEXT);
    std::vector<std::unique_ptr<CDibWnd>> m_pictures;
};

// Asks whether to try another way after a registration has failed. IDOK: yes.
class AltRegMethodDlg : public BetterDialog
{
public:
    static constexpr int DefaultTemplate = 2150;

    using BetterDialog::BetterDialog;

protected:
    bool OnInitDialog() override;
    bool OnCommand(int id, int notification) override;

private:
    static constexpr int CancelButton = 7;
};
