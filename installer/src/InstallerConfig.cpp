#include "installer/InstallerConfig.h"

#include "appkit/Registry.h"
#include "appkit/Text.h"
#include "installer/Messages.h"

#include <algorithm>

bool InstallerConfig::Read()
{
    const std::wstring path = m_paths.m_supportFolder + L"\\localization.ini";
    if (!VerifyPresence(m_paths, path, MessageQuitInstallation, GetUserDefaultLangID(), L" "))
        return false;
    m_file.SetPath(path);
    if (m_file.LoadUtf16() != 0)
        return Refuse(L"localization.ini cannot be read.");

    std::vector<std::wstring> codes;
    std::vector<std::wstring> unused;
    m_file.GetKeysAndValues(L"LOCALES", codes, unused);
    if (codes.size() > MaxLocales)
        return Refuse(Format(L"localization.ini offers %u languages, more than %u.",
                             static_cast<unsigned>(codes.size()), static_cast<unsigned>(MaxLocales)));
    m_locales.clear();
    for (const std::wstring& code : codes)
        m_locales.push_back(Narrow(code));

    const auto text = [this](const wchar_t* key) { return m_file.GetString(L"CONFIG", key); };
    const auto isOn = [&](const wchar_t* key) { return text(key) == L"1"; };
    m_game = text(L"game");
    m_studio = text(L"studio");
    const wchar_t* const missing = m_game.empty()      ? L"game"
                                   : m_studio.empty()  ? L"studio"
                                   : m_locales.empty() ? L"language"
                                                       : nullptr;
    if (missing)
        return Refuse(Format(L"localization.ini is damaged: it names no %s.", missing));
    m_exe = text(L"exe");
    m_isDemo = isOn(L"demo");
    m_hasTechnicalSupport = isOn(L"technicalsupport");
    m_hasWeb = isOn(L"web");
    m_hasReadme = isOn(L"readme");
    m_hasCheckForUpdate = isOn(L"checkforupdate");
    m_installsVC8Redist = isOn(L"installvc8redist");
    m_installsVCRedist = isOn(L"installvcredist");
    m_installsVCRedistSilently = isOn(L"vcredistsilentinstall");
    m_installsDotNet2Redist = isOn(L"InstallDotNet2Redist");
    m_installsDotNet2Silently = isOn(L"dotnet2silentinstall");
    m_installsDotNet = isOn(L"InstallDotNet");
    m_dotNetVersion = text(L"InstallDotNetVersion");
    if (m_dotNetVersion == L"2.0" || m_dotNetVersion == L"3.0")
    {
        // Later versions bring both platforms in one installer.
        m_isDotNet32Only = text(L"InstallDotNetPlatform") == L"32Only";
        m_isDotNet64Only = text(L"InstallDotNetPlatform") == L"64Only";
    }
    m_installsDotNetSilently = isOn(L"dotnetsilentinstall");
    m_bypassesAutorunToPlay = isOn(L"BypassAutorunToPlay");
    m_installsPhysX = isOn(L"InstallPhysX");
    m_physXVersion = m_file.GetInt(L"CONFIG", L"PhysXVersion");
    m_physXInstaller = text(L"PhysXInstaller");
    m_installsPhysXQuietly = text(L"QuietPhysXInstall") == L"yes";
    return true;
}

bool InstallerConfig::Refuse(const std::wstring& reason)
{
    m_paths.m_log.Write(reason);
    ShowMessage(nullptr, L"ERROR: " + reason, L" ", MB_ICONERROR);
    return false;
}

std::wstring InstallerConfig::GetText(const wchar_t* section, const std::string& code,
                                      const std::wstring& fallback)
{
    const std::wstring text = m_file.GetString(section, Widen(code));
    return text.empty() ? fallback : text;
}

std::wstring InstallerConfig::GetTitle(const std::string& code)
{
    return GetText(L"TITLE", code, m_game);
}

std::wstring InstallerConfig::GetDisplayName(const std::string& code)
{
    return GetText(L"DISPLAYNAME", code, m_game);
}

std::wstring InstallerConfig::GetWebUrl(const std::string& code)
{
    return GetText(L"WEBURL", code, {});
}

std::wstring InstallerConfig::GetReadme(const std::string& code)
{
    const std::wstring usual = code.empty()             ? L"readme.txt"
                               : code.starts_with("fr") ? L"lisezmoi.txt"
                               : code.starts_with("es") ? L"leeme.txt"
                                                        : L"readme." + Widen(code) + L".txt";
    return GetText(L"README", code, usual);
}

std::wstring InstallerConfig::GetUpdateUrl(const std::string& code)
{
    return GetText(L"RTPATCHURL", code, {});
}

void InstallerConfig::SetTexts(ProductInfo& product, const std::string& code)
{
    product.m_displayName = GetDisplayName(code);
    product.m_webUrl = GetWebUrl(code);
    product.m_updateUrl = GetUpdateUrl(code);
    product.m_readme = GetReadme(code);
}

std::wstring InstallerConfig::StudioKey() const
{
    return L"Software\\" + m_studio;
}

std::wstring InstallerConfig::ProductKey() const
{
    return StudioKey() + L'\\' + m_game;
}

std::wstring InstallerConfig::GetProductName() const
{
    const auto name = RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey()).GetString(L"ProductName");
    return name.value_or(L"").empty() ? m_game : *name;
}

std::wstring InstallerConfig::GetInstallDir() const
{
    return RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey()).GetString(L"Install Dir").value_or(L"");
}

std::string InstallerConfig::GetInstalledLocale() const
{
    std::string locale =
        Narrow(RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey()).GetString(L"Locale").value_or(L""));
    std::ranges::replace(locale, '_', '-');
    return locale;
}

bool InstallerConfig::IsInstalling() const
{
    return RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey()).GetDword(L"Installing") == 1u;
}

bool InstallerConfig::ReadLangPrefix(std::string& code) const
{
    const RegistryKey key = RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey());
    const auto prefix = key.GetString(L"LangPrefix");
    if (key.GetDword(L"NumPrefix").value_or(0) <= 1 || !prefix)
        return false;
    code = Narrow(*prefix);
    return true;
}

bool InstallerConfig::WriteResumeState(size_t localeCount, const std::string& code)
{
    RegistryKey key = RegistryKey::Create(HKEY_LOCAL_MACHINE, ProductKey());
    const bool isInstalling = key.SetDword(L"Installing", 1);
    const bool hasCount = key.SetDword(L"NumPrefix", static_cast<DWORD>(localeCount));
    return isInstalling && hasCount && (code.empty() || key.SetString(L"LangPrefix", Widen(code)));
}

void InstallerConfig::ClearResumeState()
{
    RegistryKey key = RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey(), KEY_ALL_ACCESS);
    for (const wchar_t* const name : { L"Installing", L"NumPrefix", L"LangPrefix" })
        key.DeleteValue(name);
}

bool InstallerConfig::WriteDisplayName(const std::wstring& name)
{
    return RegistryKey::Create(HKEY_LOCAL_MACHINE, ProductKey()).SetString(L"DisplayName", name);
}

void InstallerConfig::RemoveProductKey()
{
    if (!GetInstallDir().empty())
        return;
    RegistryKey studio = RegistryKey::Open(HKEY_LOCAL_MACHINE, StudioKey(), KEY_ALL_ACCESS);
    studio.DeleteSubKey(m_game);
    if (studio.IsEmpty())
        RegistryKey::Open(HKEY_LOCAL_MACHINE, L"Software", KEY_ALL_ACCESS).DeleteSubKey(m_studio);
}
