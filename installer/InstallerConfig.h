#pragma once

#include "installer/IniFile.h"
#include "installer/InstalledProductQuery.h"
#include "installer/InstallerPaths.h"

#include <string>
#include <vector>

// The disc's configuration, "localization.ini", and the product's registry key under HKEY_LOCAL_MACHINE.
// Texts for one language are asked for by its locale code as the disc names it; it may be empty.
class InstallerConfig
{
public:
    static constexpr size_t MaxLocales = 40;

    explicit InstallerConfig(InstallerPaths& paths) : m_paths(paths) {}

    // Waits for the disc while the file is missing. False when the user gives up, and when the file cannot be
    // read or lacks what every disc names, which the user is told.
    bool Read();

    std::wstring GetTitle(const std::string& code);       // of the language dialog
    std::wstring GetDisplayName(const std::string& code); // the product's name for users
    std::wstring GetWebUrl(const std::string& code);
    std::wstring GetReadme(const std::string& code); // a file name
    std::wstring GetUpdateUrl(const std::string& code);

    // Puts these texts, all but the title, over those that the installed product has published.
    void SetTexts(ProductInfo& product, const std::string& code);

    // What the product's package has stored; empty texts without an installed product.
    std::wstring GetProductName() const; // else the product's key name
    std::wstring GetInstallDir() const;
    std::string GetInstalledLocale() const;

    // While msiexec runs, the registry tells that it does and in which language: after an interruption the
    // next run goes on in that language. Only one chosen from several counts.
    bool IsInstalling() const;
    bool ReadLangPrefix(std::string& code) const;
    bool WriteResumeState(size_t localeCount, const std::string& code);
    void ClearResumeState();

    bool WriteDisplayName(const std::wstring& name);

    // After an installation that came to nothing. Does nothing while any release of the product is installed,
    // which reads its language there. Removes the maker's key too when nothing else is in it.
    void RemoveProductKey();

    std::vector<std::string> m_locales; // the offered languages, in the menu's order

    std::wstring m_game;
    std::wstring m_studio;
    std::wstring m_exe;
    bool m_isDemo = false;

    // The menu's optional buttons.
    bool m_hasTechnicalSupport = true;
    bool m_hasReadme = true;
    bool m_hasWeb = true;
    bool m_hasCheckForUpdate = true;
    bool m_bypassesAutorunToPlay = false;

    // The prerequisites. "Silently" only counts when the setup program itself runs silently.
    bool m_installsVC8Redist = false;
    bool m_installsVCRedist = false;
    bool m_installsVCRedistSilently = false;
    bool m_installsDotNet2Redist = false;
    bool m_installsDotNet2Silently = false;
    bool m_installsDotNet = false;
    bool m_installsDotNetSilently = false;
    std::wstring m_dotNetVersion;
    bool m_isDotNet32Only = false;
    bool m_isDotNet64Only = false;
    bool m_installsPhysX = false;
    int m_physXVersion = 0;
    std::wstring m_physXInstaller;
    bool m_installsPhysXQuietly = false;

private:
    bool Refuse(const std::wstring& reason);
    std::wstring StudioKey() const;
    std::wstring ProductKey() const;
    std::wstring GetText(const wchar_t* section, const std::string& code, const std::wstring& fallback);

    InstallerPaths& m_paths;
    IniFile m_file;
};
