#include "installer/CLangSelectionDlg.h"

#include "appkit/Resources.h"
#include "installer/Messages.h"

#include <algorithm>

namespace
{
enum ControlId
{
    LanguageGroup = 1002,
    Picture = 1028,
};

bool IsEnglish(const std::string& locale)
{
    return MatchesLocale(locale, "en");
}

bool IsOffered(const InstallerConfig& config, const std::string& code)
{
    return std::ranges::find(config.m_locales, code) != config.m_locales.end();
}
}

CLangSelectionDlg::CLangSelectionDlg(InstallerConfig& config, InstallerPaths& paths,
                                     const std::string& preselected)
    : m_config(config), m_paths(paths)
{
    for (const std::string& locale : config.m_locales)
    {
        const std::string code = IsEnglish(locale) ? "en" : locale;
        const auto isOfCode = [&](const Language& language)
        { return _stricmp(language.m_localeCode, code.c_str()) == 0; };
        const auto language = std::ranges::find_if(LanguageTable(), isOfCode);
        if (language == LanguageTable().end())
            continue;
        size_t place = 0;
        while (place < m_buttons.size() && !isOfCode(m_buttons[place].m_language))
            ++place;
        if (place == m_buttons.size())
            m_buttons.emplace_back(*language);
        if (locale == preselected)
            m_selected = place;
    }
}

int CLangSelectionDlg::RunModal()
{
    return Dialog::RunModal(MAKEINTRESOURCEW(132), nullptr);
}

bool CLangSelectionDlg::OnInitDialog()
{
    SetWindowIcon(Handle(), m_icon);
    m_picture.Attach(GetDlgItem(Handle(), Picture));
    PlaceButtons();
    if (m_buttons.empty())
    {
        RefreshTexts(); // in English
        return true;
    }
    m_buttons[m_selected].SetChecked(true);
    SetFocus(m_buttons[m_selected].Handle());
    Select(m_buttons[m_selected]);
    return false;
}

// The offered languages take the first places of the two columns, in the disc's order.
void CLangSelectionDlg::PlaceButtons()
{
    std::vector<RECT> places;
    for (const Language& language : LanguageTable())
    {
        const HWND button = GetDlgItem(Handle(), language.m_controlId);
        places.push_back(RectangleInParent(button));
        ShowWindow(button, SW_HIDE);
        EnableWindow(button, FALSE);
    }
    HWND previous = GetDlgItem(Handle(), LanguageGroup);
    for (size_t i = 0; i < m_buttons.size(); ++i)
    {
        CLanguageButton& button = m_buttons[i];
        button.Attach(GetDlgItem(Handle(), button.m_language.m_controlId));
        EnableWindow(button.Handle(), TRUE);
        // Behind the previous one also for the arrow keys.
        const RECT& place = places[i];
        SetWindowPos(button.Handle(), previous, place.left, place.top, place.right - place.left,
                     place.bottom - place.top, SWP_SHOWWINDOW);
        previous = button.Handle();
    }
}

void CLangSelectionDlg::Select(const CLanguageButton& button)
{
    m_index = button.m_language.m_index;
    m_localeCode = button.m_language.m_localeCode;
    if (m_index == LanguageEnglish)
    {
        const bool isBritish =
            !IsOffered(m_config, "en-us") || (IsOffered(m_config, "en-uk") && !IsEnglishLocaleSetting());
        m_index = isBritish ? LanguageBritishEnglish : LanguageEnglish;
        m_localeCode = isBritish ? "en-uk" : "en-us";
    }
    RefreshTexts();
}

void CLangSelectionDlg::RefreshTexts()
{
    const LANGID language = ApplyLanguage(m_index);
    SetWindowTextW(Handle(), m_config.GetTitle(m_localeCode).c_str());
    m_picture.Show(m_paths.LoadAutoRunBitmap(m_localeCode));
    SetDlgItemTextW(Handle(), EndNext, LoadMessage(MessageNext, language).c_str());
    SetDlgItemTextW(Handle(), EndCancel, LoadMessage(MessageCancel, language).c_str());
}

bool CLangSelectionDlg::OnCommand(int id, int notification)
{
    if (notification != BN_CLICKED)
        return Dialog::OnCommand(id, notification);
    if (id == EndNext || id == EndCancel)
    {
        End(id);
        return true;
    }
    for (const CLanguageButton& button : m_buttons)
        if (button.m_language.m_controlId == id)
        {
            Select(button);
            return true;
        }
    return Dialog::OnCommand(id, notification);
}

LRESULT CLangSelectionDlg::OnMessage(UINT message, WPARAM wParam, LPARAM lParam)
{
    if (message != WM_PAINT || !IsIconic(Handle()))
        return Dialog::OnMessage(message, wParam, lParam);
    const PaintContext context(Handle());
    RECT area;
    GetClientRect(Handle(), &area);
    DrawIcon(context, (area.right - GetSystemMetrics(SM_CXICON)) / 2,
             (area.bottom - GetSystemMetrics(SM_CYICON)) / 2, m_icon);
    return 0;
}

LanguageChoice SelectLanguage(InstallerConfig& config, InstallerPaths& paths, bool forcesDialog)
{
    const std::vector<std::string>& locales = config.m_locales;
    LanguageChoice choice = ResolveLanguage(locales, 0, config.GetInstalledLocale());
    if (locales.size() <= 1)
        return choice;

    const std::string userCode = UserLocaleCode();
    const auto usersOwn =
        std::ranges::find_if(locales, [&](const std::string& locale)
                             { return !userCode.empty() && MatchesLocale(locale, userCode); });
    if (!forcesDialog && usersOwn != locales.end())
    {
        choice = { false, IndexFromLocaleCode(*usersOwn), *usersOwn };
    }
    else
    {
        const auto english = std::ranges::find_if(locales, IsEnglish);
        CLangSelectionDlg dialog(config, paths, english == locales.end() ? "" : *english);
        const int end = dialog.RunModal();
        if (end == CLangSelectionDlg::EndNext || end == CLangSelectionDlg::EndCancel)
            choice = { end == CLangSelectionDlg::EndCancel, dialog.SelectedIndex(),
                       dialog.SelectedLocaleCode() };
    }
    choice.m_langId = ApplyLanguage(choice.m_index);
    return choice;
}

LanguageChoice ResumeOrSelectLanguage(InstallerConfig& config, InstallerPaths& paths, bool forcesDialog)
{
    std::string code;
    LanguageChoice choice;
    if (config.IsInstalling() && config.ReadLangPrefix(code) &&
        ResumeLanguage(config.m_locales, code, choice))
    {
        paths.m_log.Write(L"Resuming previous install.  Using previous language selection.");
        return choice;
    }
    paths.m_log.Write(L"Showing language selection dialog box.");
    return SelectLanguage(config, paths, forcesDialog);
}
