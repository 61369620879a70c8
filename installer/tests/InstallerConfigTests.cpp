/*
 * Reads small localization.ini files the way the installer finds them on a disc, and follows the
 * product's registry key from an interrupted installation to its removal. A Disc joins a folder, a
 * registry of its own and the config; its constructor writes the ini file and calls Read, so a
 * test starts with the outcome in m_isRead. HKEY_LOCAL_MACHINE is the one that TestRegistry puts
 * in place, so a Disc must exist before a test touches a key.
 */
#include "appkit/Registry.h"
#include "installer/InstallerConfig.h"
#include "installer/tests/InstallerTestSupport.h"

#include <sddl.h>

namespace
{
constexpr const wchar_t* ProductKey = L"Software\\Maker\\Game";
// With a game, a studio and one language, Read has all that it insists on.
constexpr const wchar_t* Minimum = L"[LOCALES]\nen-us=1\n[CONFIG]\ngame=Game\nstudio=Maker\n";

struct Disc
{
    explicit Disc(const std::wstring& text)
    {
        m_folder.WriteUtf16(L"Support\\localization.ini", text);
        m_isRead = m_config.Read();
    }

    // The order matters: the registry is replaced before the rest is built, the paths need the
    // folder and the config needs the paths. Destruction runs the other way.
    TestRegistry m_registry;
    TestFolder m_folder;
    InstallerPaths m_paths{ m_folder.Path() };
    InstallerConfig m_config{ m_paths };
    bool m_isRead;
};

// Takes the right to change a key away from everybody, for a while.
class ReadOnlyKey
{
public:
    explicit ReadOnlyKey(const wchar_t* path)
    {
        // Opened while the rights are still there: a handle keeps the access it was opened with,
        // so the destructor can give the rights back through it.
        RegOpenKeyExW(HKEY_LOCAL_MACHINE, path, 0, READ_CONTROL | WRITE_DAC, &m_key);
        // Everyone may read the key and do no more; KA in the destructor is full access.
        Allow(L"D:(A;;KR;;;WD)");
    }
    ~ReadOnlyKey()
    {
        Allow(L"D:(A;;KA;;;WD)");
        RegCloseKey(m_key);
    }

private:
    void Allow(const wchar_t* rights)
    {
        PSECURITY_DESCRIPTOR descriptor = nullptr;
        ConvertStringSecurityDescriptorToSecurityDescriptorW(rights, SDDL_REVISION_1, &descriptor, nullptr);
        EXPECT_EQ(RegSetKeySecurity(m_key, DACL_SECURITY_INFORMATION, descriptor), ERROR_SUCCESS);
        LocalFree(descriptor);
    }

    HKEY m_key = nullptr;
};
}

TEST(InstallerConfig, ReadsTheDiscsLanguagesFlagsAndTexts)
{
    Disc disc(L"[LOCALES]\nen-us=1\nfr-fr=\nde=0\n"
              L"[CONFIG]\ngame=Game\nstudio=Maker\nweb=1\nreadme=yes\nInstallDotNet=1\n"
              L"InstallDotNetVersion=4.0Full\nInstallDotNetPlatform=64Only\nPhysXVersion="
              L"710\nQuietPhysXInstall=Yes\n"
              L"[TITLE]\nde=Sprache\n[README]\nde=lies mich.txt\n");
    InstallerConfig& config = disc.m_config;
    ASSERT_TRUE(disc.m_isRead);
    // The keys alone make the list: neither an empty value nor 0 takes a language off it.
    EXPECT_EQ(config.m_locales, (std::vector<std::string>{ "en-us", "fr-fr", "de" }));
    EXPECT_TRUE(config.m_hasWeb);
    // "yes" does not switch a flag on, and neither does "Yes" for PhysX below.
    EXPECT_FALSE(config.m_hasReadme);
    EXPECT_FALSE(config.m_hasTechnicalSupport);
    EXPECT_TRUE(config.m_installsDotNet);
    EXPECT_FALSE(config.m_isDotNet64Only); // only early versions have two platforms
    EXPECT_EQ(config.m_physXVersion, 710);
    EXPECT_FALSE(config.m_installsPhysXQuietly);
    EXPECT_EQ(config.GetTitle("de"), L"Sprache");
    EXPECT_EQ(config.GetTitle("fr-fr"), L"Game");
    EXPECT_EQ(config.GetWebUrl("de"), L"");
    // For "de" the name in [README] wins; the other rows show the names used when that section has
    // no entry.
    const std::pair<const char*, const wchar_t*> readmes[] = {
        { "de", L"lies mich.txt" }, { "fr-fr", L"lisezmoi.txt" }, { "es-mex", L"leeme.txt" },
        { "ru", L"readme.ru.txt" }, { "", L"readme.txt" },
    };
    for (const auto& [code, name] : readmes)
        EXPECT_EQ(config.GetReadme(code), name);
}

TEST(InstallerConfig, RefusesADiscThatItCannotInstallAndSaysWhy)
{
    // 0 to 40 are 41 languages, one above the limit.
    std::wstring many = L"[CONFIG]\ngame=Game\nstudio=Maker\n[LOCALES]\n";
    for (int i = 0; i <= 40; ++i)
        many += std::to_wstring(i) + L"=1\n";
    const std::pair<std::wstring, const wchar_t*> cases[] = {
        { L"", L"ERROR: localization.ini is damaged: it names no game." },
        { L"[LOCALES]\nde=1\n[CONFIG]\ngame=Game\n",
          L"ERROR: localization.ini is damaged: it names no studio." },
        { L"[LOCALEZ]\nde=1\n[CONFIG]\ngame=Game\nstudio=Maker\n",
          L"ERROR: localization.ini is damaged: it names no language." },
        { many, L"ERROR: localization.ini offers 41 languages, more than 40." },
    };
    for (const auto& [text, message] : cases)
    {
        // Has to exist before the Disc, whose constructor already shows the message.
        const MessageBoxAnswers answers;
        EXPECT_FALSE(Disc(text).m_isRead);
        EXPECT_EQ(answers.m_texts, std::vector<std::wstring>{ message });
    }
}

TEST(InstallerConfig, RemembersAnInterruptedInstallation)
{
    Disc disc(Minimum);
    InstallerConfig& config = disc.m_config;
    std::string code;
    EXPECT_FALSE(config.IsInstalling());
    // Step 1 marks the installation as running, but no language can be read back yet; after step 2
    // it can.
    EXPECT_TRUE(config.WriteResumeState(1, "de"));
    EXPECT_TRUE(config.IsInstalling());
    EXPECT_FALSE(config.ReadLangPrefix(code)); // nobody chose it
    EXPECT_TRUE(config.WriteResumeState(2, "de"));
    {
        // The disc's menu runs without the rights that the setup program had.
        const ReadOnlyKey readOnly(ProductKey);
        // The failed write must not spoil the stored state: "de" is still read below.
        EXPECT_FALSE(config.WriteResumeState(2, "fr-fr"));
        EXPECT_TRUE(config.IsInstalling());
        EXPECT_TRUE(config.ReadLangPrefix(code));
    }
    EXPECT_EQ(code, "de");
    // By now readOnly has given back the rights, which clearing needs.
    config.ClearResumeState();
    EXPECT_TRUE(RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey).IsEmpty());
}

TEST(InstallerConfig, ReadsWhatTheProductHasStored)
{
    Disc disc(Minimum);
    EXPECT_EQ(disc.m_config.GetProductName(), L"Game");
    EXPECT_EQ(disc.m_config.GetInstalledLocale(), "");
    RegistryKey key = RegistryKey::Create(HKEY_LOCAL_MACHINE, ProductKey);
    key.SetString(L"ProductName", L"The Game");
    key.SetString(L"Locale", L"fr_fr");
    key.SetString(L"Install Dir", L"C:\\Game");
    EXPECT_EQ(disc.m_config.GetProductName(), L"The Game");
    EXPECT_EQ(disc.m_config.GetInstalledLocale(), "fr-fr");
    EXPECT_EQ(disc.m_config.GetInstallDir(), L"C:\\Game");
}

TEST(InstallerConfig, RemovingTheProductKeepsOtherValuesOfTheMaker)
{
    Disc disc(Minimum);
    RegistryKey studio = RegistryKey::Create(HKEY_LOCAL_MACHINE, L"Software\\Maker");
    studio.SetString(L"Another", L"value");
    disc.m_config.WriteDisplayName(L"Game");
    // The studio's key stays as long as another value is in it. Once that is gone, the second
    // round removes it too, but not Software above it.
    disc.m_config.RemoveProductKey();
    EXPECT_FALSE(RegistryKey::Open(HKEY_LOCAL_MACHINE, ProductKey));
    EXPECT_EQ(studio.GetString(L"Another"), L"value");

    studio.DeleteValue(L"Another");
    disc.m_config.WriteDisplayName(L"Game");
    disc.m_config.RemoveProductKey();
    EXPECT_FALSE(RegistryKey::Open(HKEY_LOCAL_MACHINE, L"Software\\Maker"));
    EXPECT_TRUE(RegistryKey::Open(HKEY_LOCAL_MACHINE, L"Software"));
}

TEST(InstallerConfig, KeepsTheKeyOfAnInstalledProduct)
{
    Disc disc(Minimum);
    RegistryKey key = RegistryKey::Create(HKEY_LOCAL_MACHINE, ProductKey);
    // Unlike the key with only a display name above, one that holds these values survives
    // RemoveProductKey.
    key.SetString(L"Install Dir", L"C:\\Game");
    key.SetString(L"Locale", L"fr_fr");
    disc.m_config.RemoveProductKey(); // an update that was cancelled
    EXPECT_EQ(disc.m_config.GetInstalledLocale(), "fr-fr");
}
