#pragma once

#include "appkit/Dialog.h"
#include "registration/controls/DisplaySettings.h"
#include "registration/controls/GVControl.h"

#include <string>
#include <vector>

// A part of the wizard window that holds controls.
class GVBasicDialog : public Dialog, public GVWind
{
public:
    // Reads tag, rectangle and a number that says nothing.
    GVBasicDialog(GVStrStream& stream, GVWind& parent);

    // The button that the Enter key presses.
    void SetDefaultButton(const GVControl& button);

    // The page has been shown: sets default button and focus.
    void EnterPage();

protected:
    // Only EnterPage sets the focus: it would activate the wizard window before that is shown.
    bool OnInitDialog() override { return false; }

private:
    int m_defaultButton = 0; // control id
};

// Where a page sends the user when its check fails, instead of telling him on the page.
struct GVErrorHandler
{
    void Set(FourCharCode target, wchar_t code)
    {
        m_target = target;
        m_code = code;
        m_isActive = true;
    }

    FourCharCode m_target; // a page
    wchar_t m_code = L'P';
    bool m_isActive = false;
};

// PAGE: a page of the wizard. Its text is the title that the wizard window takes on, or empty.
class GVRegPage : public GVBasicDialog
{
public:
    // Reads what follows the keyword.
    GVRegPage(GVStrStream& stream, GVWind& wizard);

    // Where to go on from here, as the page script says it; the wizard window reads the first.
    void AddRule(const std::wstring& text) { m_rules.push_back(text); }
    const std::vector<std::wstring>& GetRuleList() const { return m_rules; }

    void SetErrorHandler(FourCharCode target, wchar_t code) { m_errorHandler.Set(target, code); }
    const GVErrorHandler& GetErrorHandler() const { return m_errorHandler; }

    // Until the wizard window has shown it once.
    bool IsFirstVisit() const { return m_isFirstVisit; }
    void EndFirstVisit() { m_isFirstVisit = false; }

protected:
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    std::vector<std::wstring> m_rules;
    GVErrorHandler m_errorHandler;
    PageBackground m_background;
    bool m_isFirstVisit = true;
};
