#pragma once

#include <string>
#include <windows.h>

// What an installed product has published. The programs then put the disc's texts in the chosen language over
// UpdateUrl, WebUrl, Readme and DisplayName.
struct ProductInfo
{
    std::wstring m_productCode;
    std::wstring m_updateUrl;
    std::wstring m_helpLink;
    std::wstring m_webUrl;
    std::wstring m_readme;
    std::wstring m_gameLink; // starts the game
    std::wstring m_installLocation;
    std::wstring m_workingDirectory;
    std::wstring m_displayName;
    LANGID m_language = 0;
};

// Asks Windows Installer whether the product of a package is installed.
class InstalledProductQuery
{
public:
    // Fills what can be found out in any case. The package is read until it has told its product code once.
    bool IsProductInstalled(const std::wstring& packagePath, ProductInfo& info);

private:
    std::wstring m_productCode;
};
