#include "installer/InstalledProductQuery.h"

#include "appkit/Registry.h"

#include <msi.h>
#include <msiquery.h>

static bool ReadProperty(MSIHANDLE view, const wchar_t* name, std::wstring& value)
{
    PMSIHANDLE record = MsiCreateRecord(1);
    PMSIHANDLE row;
    wchar_t buffer[39]; // a product code with its terminator
    DWORD length = ARRAYSIZE(buffer);
    if (MsiRecordSetStringW(record, 1, name) || MsiViewExecute(view, record) || MsiViewFetch(view, &row) ||
        MsiRecordGetStringW(row, 1, buffer, &length))
        return false;
    MsiViewClose(view); // else it cannot be executed again
    value = buffer;
    return true;
}

// Empty when the package cannot be read or lacks a code or a version.
static std::wstring ReadProductCode(const std::wstring& packagePath)
{
    PMSIHANDLE database;
    PMSIHANDLE view;
    std::wstring code;
    std::wstring version;
    if (MsiOpenDatabaseW(packagePath.c_str(), nullptr /* read only */, &database) ||
        MsiDatabaseOpenViewW(database, L"SELECT `Value` FROM `Property` WHERE `Property`=?", &view) ||
        !ReadProperty(view, L"ProductCode", code) || !ReadProperty(view, L"ProductVersion", version))
        return {};
    return code;
}

static bool GetProductInfo(const std::wstring& productCode, const wchar_t* name, std::wstring& value)
{
    wchar_t buffer[2600];
    DWORD length = ARRAYSIZE(buffer);
    if (MsiGetProductInfoW(productCode.c_str(), name, buffer, &length))
        return false;
    value = buffer;
    return true;
}

bool InstalledProductQuery::IsProductInstalled(const std::wstring& packagePath, ProductInfo& info)
{
    if (m_productCode.empty())
        m_productCode = ReadProductCode(packagePath);
    std::wstring version;
    const bool isInstalled =
        !m_productCode.empty() && GetProductInfo(m_productCode, L"VersionString", version);

    info.m_productCode = m_productCode;
    info.m_language = 0;
    if (m_productCode.empty())
        return false;

    const RegistryKey uninstall = RegistryKey::Open(
        HKEY_LOCAL_MACHINE, L"SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Uninstall\\" + m_productCode);
    const auto published = [&](const wchar_t* name, std::wstring& value)
    { return GetProductInfo(m_productCode, name, value); };
    const auto registered = [&](const wchar_t* name, std::wstring& value)
    {
        if (const auto text = uninstall.GetString(name))
            value = *text;
    };
    published(L"HelpLink", info.m_helpLink);
    published(L"URLInfoAbout", info.m_webUrl);
    published(L"URLUpdateInfo", info.m_updateUrl);
    if (!published(L"Readme", info.m_readme))
        registered(L"Readme", info.m_readme);
    if (!published(L"DisplayName", info.m_displayName))
        registered(L"DisplayName", info.m_displayName);
    registered(L"GameLink", info.m_gameLink);
    registered(L"InstallLocation", info.m_installLocation);
    registered(L"WorkingDirectory", info.m_workingDirectory);
    std::wstring language;
    if (published(L"Language", language))
        info.m_language = static_cast<LANGID>(std::wcstol(language.c_str(), nullptr, 10));
    return isInstalled;
}
