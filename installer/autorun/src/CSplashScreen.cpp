/*
 * Shows the disc's menu and carries out its buttons. The support page is looked up at
 * construction, OnInitDialog then labels the buttons and hides those without a use, and OnCommand
 * handles the clicks. Whether the product is installed decides between playing and installing, and
 * between files in the installation folder and on the disc. Installing only ends the dialog with a
 * code, and the caller starts the setup program; help, update, web and readme leave the menu open.
 */
#include "installer/autorun/src/CSplashScreen.h"

#include "installer/Messages.h"

#include <shellapi.h>

namespace
{
// Where the maker is found when the disc names no address for the language.
constexpr const wchar_t* MakerWebUrl = L"https://www.tarsiel.example/";

// GetDlgItem and OnCommand find the controls by these numbers, so they have to agree with the
// dialog's template.
enum ControlId
{
    Picture = 1027,
    ButtonPlayOrInstall = 1035,
    ButtonTechnicalSupport = 1036,
    ButtonCheckForUpdates = 1037,
    ButtonWeb = 1038,
    ButtonReadme = 1039,
    ButtonQuit = 1040,
};

// Without a verb the shell takes the target's default action, so one call serves files, web
// addresses and the game's link. An empty folder becomes null, which leaves the current directory
// in force.
void Open(const std::wstring& target, const std::wstring& folder = {})
{
    ShellExecuteW(nullptr, nullptr, target.c_str(), L"", folder.empty() ? nullptr : folder.c_str(),
                  SW_SHOWNORMAL);
}
}

void PlayGame(const ProductInfo& product)
{
    Open(product.m_gameLink, product.m_workingDirectory);
}

// FindSupportPage reads the paths, the product and the installed flag, so m_supportPage has to
// stay declared after them in the class.
CSplashScreen::CSplashScreen(const LanguageChoice& language, InstallerPaths& paths, InstallerConfig& config,
                             bool isInstalled, const ProductInfo& product)
    : m_language(language), m_paths(paths), m_config(config), m_isInstalled(isInstalled), m_product(product),
      m_supportPage(FindSupportPage())
{
}

int CSplashScreen::RunModal()
{
    return Dialog::RunModal(MAKEINTRESOURCEW(134), nullptr);
}

// Returns a full path, or an empty text, which hides the support button. An installed product is
// searched for one name only; on the disc the first of the four names that exists wins.
std::wstring CSplashScreen::FindSupportPage() const
{
    if (m_isInstalled)
    {
        const std::wstring page =
            m_product.m_installLocation + L"\\Support\\Orvo Help\\Tarsiel_Technical_Support.htm";
        return FileExists({}, page) ? page : L"";
    }
    for (const wchar_t* const name : {
             L"Orvo Help\\Tarsiel_Technical_Support.htm",
             L"Orvo Help\\Tarsiel Technical Support.htm",
             L"Orvo_Help\\Tarsiel_Technical_Support.htm",
             L"Help Files\\Tarsiel_Technical_Support.htm",
         })
        if (FileExists(m_paths.m_supportFolder, name))
            return m_paths.m_supportFolder + L'\\' + name;
    return {};
}

// Hiding alone would leave the button's access key working, so a hidden button is disabled as
// well.
void CSplashScreen::ShowButton(int id, UINT message, bool isShown)
{
    const HWND button = GetDlgItem(Handle(), id);
    SetWindowTextW(button, LoadMessage(message, m_language.m_langId).c_str());
    ShowWindow(button, isShown ? SW_SHOW : SW_HIDE);
    EnableWindow(button, isShown);
}

bool CSplashScreen::OnInitDialog()
{
    const std::wstring& name = m_product.m_displayName;
    SetWindowTextW(Handle(), (name.empty() ? m_config.GetProductName() : name).c_str());
    SetWindowIcon(Handle(), LoadProgramIcon());
    m_picture.Attach(GetDlgItem(Handle(), Picture));
    // The bitmap stays with m_paths, which outlives the menu; it is null when the disc has no
    // picture.
    m_picture.Show(m_paths.LoadAutoRunBitmap(m_language.m_localeCode));

    ShowButton(ButtonPlayOrInstall, m_isInstalled ? MessagePlay : MessageInstall, true);
    // Needs both the disc's switch and a page that was found: with the switch on but no page, the
    // button stays hidden.
    ShowButton(ButtonTechnicalSupport, MessageTechnicalSupport,
               m_config.m_hasTechnicalSupport && !m_supportPage.empty());
    ShowButton(ButtonCheckForUpdates, MessageCheckForUpdate, m_config.m_hasCheckForUpdate);
    ShowButton(ButtonWeb, MessageWeb, m_config.m_hasWeb);
    ShowButton(ButtonReadme, MessageReadme, m_config.m_hasReadme);
    ShowButton(ButtonQuit, MessageQuit, true);
    SetForegroundWindow(Handle());
    return true;
}

// Asks for the disc while the file is missing; a user who doesn't want to look for it gets the shell's word.
void CSplashScreen::OpenDiscFile(const std::wstring& path)
{
    // An installed product's files are not on the disc, so no prompt appears for them. Otherwise
    // each answer but Cancel checks for the file again.
    while (!m_isInstalled && !FileExists({}, path))
        if (ShowDiscPrompt(m_paths, m_language.m_langId, m_product.m_displayName) == IDCANCEL)
            break;
    Open(path);
}

bool CSplashScreen::OnCommand(int id, int notification)
{
    if (notification != BN_CLICKED)
        return Dialog::OnCommand(id, notification);
    switch (id)
    {
    case ButtonPlayOrInstall:
        if (m_isInstalled)
            PlayGame(m_product);
        End(m_isInstalled ? EndDone : EndInstall);
        return true;
    case ButtonTechnicalSupport:
        OpenDiscFile(m_supportPage);
        return true;
    case ButtonCheckForUpdates:
        Open(m_product.m_updateUrl);
        return true;
    case ButtonWeb:
        Open(m_product.m_webUrl.empty() ? MakerWebUrl : m_product.m_webUrl);
        return true;
    case ButtonReadme:
        // Before installation, a program folder "D:\disc" and the readme "r.htm" give
        // "D:\disc\Support\r.htm"; afterwards the installation folder takes the place of
        // "D:\disc".
        OpenDiscFile((m_isInstalled ? m_product.m_installLocation : m_paths.m_programFolder) +
                     L"\\Support\\" + m_product.m_readme);
        return true;
    case ButtonQuit:
        End(EndDone);
        return true;
    default:
        return Dialog::OnCommand(id, notification);
    }
}
