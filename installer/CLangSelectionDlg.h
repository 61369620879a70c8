#pragma once

#include "appkit/Dialog.h"
#include "installer/InstallerConfig.h"
#include "installer/Language.h"
#include "installer/PictureControl.h"

#include <deque>

// The radio button of one language.
class CLanguageButton : public Button
{
public:
    explicit CLanguageButton(const Language& language) : m_language(language) {}

    const Language& m_language;
};

// Offers the disc's languages. Its texts, title and picture follow the language that is selected.
class CLangSelectionDlg : public Dialog
{
public:
    enum EndCode
    {
        EndCancel = 1000,
        EndNext = 1001,
    };

    // Selects the offered language `preselected`, or the first where there is none of that code.
    CLangSelectionDlg(InstallerConfig& config, InstallerPaths& paths, const std::string& preselected);

    // EndNext or EndCancel; any other code when the window was closed.
    int RunModal();

    int SelectedIndex() const { return m_index; }
    const std::string& SelectedLocaleCode() const { return m_localeCode; }

protected:
    bool OnInitDialog() override;
    bool OnCommand(int id, int notification) override;
    LRESULT OnMessage(UINT message, WPARAM wParam, LPARAM lParam) override;

private:
    void PlaceButtons();
    void Select(const CLanguageButton& button);
    void RefreshTexts();

    InstallerConfig& m_config;
    InstallerPaths& m_paths;
    std::deque<CLanguageButton> m_buttons; // of the offered languages, in the disc's order
    size_t m_selected = 0;
    PictureControl m_picture;
    HICON m_icon = LoadProgramIcon();
    int m_index = -1;
    std::string m_localeCode;
};

// Settles the language of an installation: without asking where the disc has only one or the user's own,
// else, or when `forcesDialog`, by the dialog.
LanguageChoice SelectLanguage(InstallerConfig& config, InstallerPaths& paths, bool forcesDialog);

// Goes on in the language of an interrupted installation; without one SelectLanguage.
LanguageChoice ResumeOrSelectLanguage(InstallerConfig& config, InstallerPaths& paths, bool forcesDialog);
