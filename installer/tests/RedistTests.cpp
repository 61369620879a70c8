#include "appkit/Registry.h"
#include "appkit/Text.h"
#include "installer/RedistInstallDotNet.h"
#include "installer/RedistInstallPhysX.h"
#include "installer/RedistInstallVCpp.h"
#include "installer/tests/InstallerTestSupport.h"

namespace
{
// A disc on which every installer is a stand-in, and a system without any of the software.
struct Disc
{
    // Opened before an installer object exists, so that LastLogLine also sees what is logged while
    // one is built. Opening writes a first line, so there is one to return.
    Disc() { m_paths.m_log.Open(m_folder.Path(L"log.txt"), true); }

    // The arguments of each start, one a line; empty when the installer was not started.
    std::string Calls(const std::wstring& installer) const
    {
        return ReadWholeFile(m_folder.Path(installer + L".calls")).value_or("");
    }

    std::wstring LastLogLine() const { return ReadLog(m_folder.Path(L"log.txt")).back(); }

    TestRegistry m_registry;
    TestFolder m_folder;
    InstallerPaths m_paths{ m_folder.Path() };
    InstallerConfig m_config{ m_paths };
};

// As Windows Installer keeps the products that are installed for all users.
void RegisterProduct(const std::wstring& packedCode)
{
    // Windows Installer's packed form rearranges the characters of a product code and drops the
    // braces. The tests use codes of one repeated digit, for which the rearranging changes
    // nothing.
    RegistryKey::Create(HKEY_LOCAL_MACHINE, L"Software\\Classes\\Installer\\Products\\" + packedCode);
    RegistryKey::Create(HKEY_LOCAL_MACHINE,
                        L"Software\\Microsoft\\Windows\\CurrentVersion\\Installer\\UserData\\"
                        L"S-1-5-18\\Products\\" +
                            packedCode + L"\\InstallProperties")
        .SetDword(L"WindowsInstaller", 1);
}

constexpr LANGID German = 1031;
constexpr const wchar_t* RestartAtom = L"WcaDeferredActionRequiresReboot";
}

TEST(Redist, ExitCodesDecideSuccessRestartAndFailure)
{
    // 4123 counts as success like 0; 3010 and 8192 are successes that also ask for a restart
    // through the atom; 1603 is a failure, with one message that ends with the code.
    const struct
    {
        int exitCode;
        bool succeeds;
        bool restarts;
        const wchar_t* lastLine;
    } cases[] = {
        { 0, true, false, L"DotNet2.0 installed successfully." },
        { 4123, true, false, L"DotNet2.0 installed successfully." },
        { 3010, true, true, L"DotNet2.0 installed successfully." },
        { 8192, true, true, L"DotNet2.0 installed successfully." },
        { 1603, false, false, L"Failed to install DotNet 2.0.  Exit code: (1603)" },
    };
    for (const auto& c : cases)
    {
        // A global atom counts its references and can outlive the process that added it, so it is
        // deleted until it is no longer found; a leftover would pass for a wanted restart.
        while (const ATOM atom = GlobalFindAtomW(RestartAtom))
            GlobalDeleteAtom(atom);
        Disc disc;
        disc.m_folder.CopyStandIn(L"DotNet2Redistributable\\dotnetfx.exe", c.exitCode);
        MessageBoxAnswers answers;
        RedistInstallDotNet2 dotNet(disc.m_config, disc.m_paths, German, L"Game");
        EXPECT_FALSE(dotNet.IsInstalled());
        EXPECT_EQ(dotNet.PerformInstall(false), c.succeeds) << c.exitCode;
        EXPECT_EQ(GlobalFindAtomW(RestartAtom) != 0, c.restarts) << c.exitCode;
        EXPECT_EQ(disc.LastLogLine(), c.lastLine);
        EXPECT_EQ(answers.m_texts.size(), c.succeeds ? 0u : 1u);
        EXPECT_TRUE(c.succeeds || answers.m_texts.at(0).ends_with(L"fortgesetzt werden. (1603)"));
    }
}

TEST(Redist, AnInstallerThatCannotBeStartedIsNamed)
{
    Disc disc;
    // The file exists but Windows cannot run it, so there is no exit code: message and log name
    // the file instead.
    disc.m_folder.Write(L"DotNet2Redistributable\\dotnetfx.exe", "no program");
    MessageBoxAnswers answers;
    EXPECT_FALSE(RedistInstallDotNet2(disc.m_config, disc.m_paths, German, L"Game").PerformInstall(false));
    const std::wstring file = disc.m_folder.Path(L"DotNet2Redistributable\\dotnetfx.exe");
    EXPECT_EQ(answers.m_texts.at(0), L"Fehler: " + file +
                                         L" konnte nicht gestartet werden. Die Installation kann "
                                         L"nicht fortgesetzt werden.");
    EXPECT_EQ(disc.LastLogLine(), L"Failed to launch: " + file);
}

TEST(Redist, DotNetRunsTheInstallersOfVersionAndPlatform)
{
    // file64 is the second installer, where a version has one. Empty calls mean that the installer
    // must not be started, while a line end alone would be a start without arguments.
    const struct
    {
        const wchar_t* version;
        const wchar_t* platform; // "32" or "64" alone
        bool is64BitSystem;
        bool isSilent;
        const wchar_t* file;
        const char* calls;
        const wchar_t* file64 = L"";
        const char* calls64 = "";
    } cases[] = {
        { L"2.0", L"", false, false, L"dotnetfx.exe", "/c:\"Install\"\n", L"NetFx64.exe", "" },
        { L"2.0", L"", true, false, L"dotnetfx.exe", "/c:\"Install\"\n", L"NetFx64.exe",
          "/q:a /c:\"Install /q\"\n" },
        { L"3.0", L"64", true, false, L"dotnetfx3.exe", "", L"dotnetfx3_x64.exe", "/norestart\n" },
        { L"3.0", L"32", true, true, L"dotnetfx3.exe", "/q /norestart\n", L"dotnetfx3_x64.exe", "" },
        { L"3.5SP1", L"", true, true, L"dotnetfx35.exe", "/q /norestart\n" },
        { L"4.0Client", L"", true, true, L"dotNetFx40_Client_x86_x64.exe", "/norestart /lcid 1031 /q\n" },
        { L"4.0Full", L"", false, false, L"dotNetFx40_Full_x86_x64.exe", "/norestart /lcid 1031\n" },
    };
    for (const auto& c : cases)
    {
        Disc disc;
        // The flag alone does not make a run silent: with isSilent false no /q appears, except for
        // NetFx64.exe when it runs along with dotnetfx.exe.
        disc.m_config.m_installsDotNet = disc.m_config.m_installsDotNetSilently = true;
        disc.m_config.m_dotNetVersion = c.version;
        disc.m_config.m_isDotNet32Only = wcscmp(c.platform, L"32") == 0;
        disc.m_config.m_isDotNet64Only = wcscmp(c.platform, L"64") == 0;
        // Both are on the disc, so an installer without calls was passed over and not merely
        // missing.
        for (const wchar_t* const file : { c.file, c.file64 })
            if (*file)
                disc.m_folder.CopyStandIn(std::wstring(L"DotNet\\") + file);
        RedistInstallDotNet dotNet(disc.m_config, disc.m_paths, German, L"Game", c.is64BitSystem);
        EXPECT_FALSE(dotNet.IsInstalled());
        EXPECT_TRUE(dotNet.PerformInstall(c.isSilent));
        EXPECT_EQ(disc.Calls(std::wstring(L"DotNet\\") + c.file), c.calls) << Narrow(c.version);
        // Without a second file this looks for the calls of a program without a name, finds none
        // and gets the empty text that the row expects.
        EXPECT_EQ(disc.Calls(std::wstring(L"DotNet\\") + c.file64), c.calls64) << Narrow(c.version);
    }

    Disc disc;
    disc.m_config.m_installsDotNet = true;
    disc.m_config.m_dotNetVersion = L"5";
    // The version is judged while the object is built; an unknown one then counts as not installed
    // and cannot be installed.
    RedistInstallDotNet unknown(disc.m_config, disc.m_paths, German, L"Game");
    EXPECT_EQ(disc.LastLogLine(), L"Unrecognized DotNet version 5.");
    EXPECT_FALSE(unknown.IsInstalled());
    EXPECT_FALSE(unknown.PerformInstall(true));
}

TEST(Redist, DotNetIsInstalledWhenEveryWantedVariantIs)
{
    // On a 64-bit system 32-bit software registers below WOW6432Node; a 32-bit system has only the
    // plain path.
    const std::wstring key32 = L"SOFTWARE\\WOW6432Node\\Microsoft\\NET Framework Setup\\NDP\\";
    const std::wstring key64 = L"SOFTWARE\\Microsoft\\NET Framework Setup\\NDP\\";
    Disc disc;
    disc.m_config.m_installsDotNet = true;
    const auto isInstalled = [&](const wchar_t* version, bool is64BitSystem = true)
    {
        disc.m_config.m_dotNetVersion = version;
        return RedistInstallDotNet(disc.m_config, disc.m_paths, German, L"Game", is64BitSystem).IsInstalled();
    };
    RegistryKey::Create(HKEY_LOCAL_MACHINE, key64 + L"v3.0").SetDword(L"Install", 1);
    // The same key stands for the 32-bit variant on a 32-bit system and for the 64-bit one on the
    // other, where the 32-bit variant is then still missing.
    EXPECT_TRUE(isInstalled(L"3.0", false));
    EXPECT_FALSE(isInstalled(L"3.0"));
    EXPECT_EQ(disc.LastLogLine(), L"DotNet 3.0 32-bit is not yet installed.");
    disc.m_config.m_isDotNet64Only = true;
    EXPECT_TRUE(isInstalled(L"3.0"));
    disc.m_config.m_isDotNet64Only = false;
    RegistryKey::Create(HKEY_LOCAL_MACHINE, key32 + L"v3.0").SetDword(L"Install", 1);
    EXPECT_TRUE(isInstalled(L"3.0"));

    RegistryKey version35 = RegistryKey::Create(HKEY_LOCAL_MACHINE, key64 + L"v3.5");
    version35.SetDword(L"Install", 1);
    // A missing SP value does not count against 3.5SP1, a stored 0 does, and plain 3.5 is content
    // with either. The plain path is enough here, even on a 64-bit system.
    EXPECT_TRUE(isInstalled(L"3.5SP1"));
    version35.SetDword(L"SP", 0);
    EXPECT_FALSE(isInstalled(L"3.5SP1"));
    EXPECT_TRUE(isInstalled(L"3.5"));
    EXPECT_FALSE(isInstalled(L"4.0Client"));
    RegistryKey::Create(HKEY_LOCAL_MACHINE, key64 + L"v4\\Client").SetDword(L"Install", 1);
    EXPECT_TRUE(isInstalled(L"4.0Client"));
}

TEST(Redist, PhysXCountsByWhatIsThereAfterwards)
{
    Disc disc;
    disc.m_config.m_physXInstaller = L"PhysX Setup.EXE";
    disc.m_config.m_physXVersion = 710;
    disc.m_config.m_installsPhysXQuietly = true;
    disc.m_folder.CopyStandIn(L"PhysX\\PhysX Setup.EXE", 1603);
    RedistInstallPhysX physX(disc.m_config, disc.m_paths, German, L"Game");
    {
        MessageBoxAnswers answers;
        EXPECT_FALSE(physX.PerformInstall(false));
        EXPECT_EQ(answers.m_texts.size(), 2u);
        EXPECT_EQ(disc.LastLogLine(), L"Failed to locate PhysX installed registry!");
    }
    RegistryKey key = RegistryKey::Create(HKEY_LOCAL_MACHINE, L"SOFTWARE\\AGEIA Technologies");
    key.SetDword(L"PhysX Version", 709);
    EXPECT_FALSE(physX.IsInstalled());
    MessageBoxAnswers answers;
    EXPECT_TRUE(physX.PerformInstall(false));
    // One line for each PerformInstall so far. The switches come from m_installsPhysXQuietly, as
    // both calls pass false.
    EXPECT_EQ(disc.Calls(L"PhysX\\PhysX Setup.EXE"), "/quiet /norestart\n/quiet /norestart\n");
    key.SetDword(L"PhysX Version", 710);
    EXPECT_TRUE(physX.IsInstalled());

    disc.m_config.m_physXInstaller = L"readme.txt";
    EXPECT_FALSE(physX.PerformInstall(false));
}

TEST(Redist, VCppTakesThePackageOfTheLanguageOrTheDefault)
{
    // The XML comment holds a Culture element without a file name, which would be an error if it
    // were read. There are 32-bit packages for "default" and "fr-fr", but a 64-bit one only for
    // "default".
    const std::string map = R"(<?xml version="1.0"?>
<!-- <Culture Prefix="de" /> -->
<VCRedistFileNames>
  <Culture Prefix="default" FileName="x86.exe" ProductCode="{1}" CmdLine="/a /c:&quot;b&quot;" />
  <Culture Prefix="fr-fr" FileName="x86_fr.exe" ProductCode="{2}"/>
  <x64 AlsoInstall32Bit="True">
    <Culture Prefix="default" FileName="x64.exe" ProductCode="{3}" />
  </x64>
</VCRedistFileNames>)";
    // French, 1036, has its own package without a CmdLine, so /q stands alone. German, 1031, takes
    // the default, with &quot; turned into quotes. On the 64-bit system AlsoInstall32Bit starts
    // both: the 32-bit package gets /q although isSilent is false, and the 64-bit one is started
    // without arguments, which leaves just a line end.
    const struct
    {
        LANGID language;
        bool is64BitSystem;
        bool isSilent;
        const wchar_t* file;
        const char* calls;
        const char* calls64;
    } cases[] = {
        { 1036, false, true, L"x86_fr.exe", "/q\n", "" },
        { 1031, false, false, L"x86.exe", "/a /c:\"b\"\n", "" },
        { 1031, true, false, L"x86.exe", "/a /c:\"b\" /q\n", "\n" },
    };
    for (const auto& c : cases)
    {
        Disc disc;
        disc.m_config.m_installsVCRedist = disc.m_config.m_installsVCRedistSilently = true;
        disc.m_folder.Write(L"Redistributable\\vcredist_culture_map.xml", map);
        for (const wchar_t* const file : { L"x86.exe", L"x86_fr.exe", L"x64.exe" })
            disc.m_folder.CopyStandIn(std::wstring(L"Redistributable\\") + file);
        RedistInstallVCpp vcpp(disc.m_config, disc.m_paths, c.language, L"Game", c.is64BitSystem);
        EXPECT_FALSE(vcpp.IsInstalled());
        EXPECT_TRUE(vcpp.PerformInstall(c.isSilent));
        EXPECT_EQ(disc.Calls(std::wstring(L"Redistributable\\") + c.file), c.calls);
        EXPECT_EQ(disc.Calls(L"Redistributable\\x64.exe"), c.calls64);
    }
}

TEST(Redist, VCppIsInstalledWhenThePackagesThatServeTheLanguageAre)
{
    Disc disc;
    disc.m_config.m_installsVCRedist = true;
    const auto isInstalled = [&](const std::string& packages64)
    {
        disc.m_folder.Write(
            L"Redistributable\\vcredist_culture_map.xml",
            R"(<VCRedistFileNames><Culture Prefix="default" FileName="x86.exe" ProductCode="{11111111-1111-1111-1111-111111111111}"/>)" +
                packages64 + "</VCRedistFileNames>");
        return RedistInstallVCpp(disc.m_config, disc.m_paths, German, L"Game", true).IsInstalled();
    };
    // {0} is not registered by this test. As "de" has a 64-bit package, the default beside it must
    // not be asked for, or the last check would fail.
    const std::string also64 =
        R"(<x64 AlsoInstall32Bit="true"><Culture Prefix="default" FileName="x64.exe" ProductCode="{0}"/>)"
        R"(<Culture Prefix="de" FileName="x64_de.exe" ProductCode="{22222222-2222-2222-2222-222222222222}"/></x64>)";

    EXPECT_FALSE(isInstalled(""));
    RegisterProduct(L"11111111111111111111111111111111");
    // Without an x64 block the 32-bit package is enough, on a 64-bit system too.
    EXPECT_TRUE(isInstalled(""));
    // Now both have to be there, and only the 32-bit one is.
    EXPECT_FALSE(isInstalled(also64));
    RegisterProduct(L"22222222222222222222222222222222");
    EXPECT_TRUE(isInstalled(also64));
}

TEST(Redist, VCppReachesThePackageWithinTheOldSelfExtractor)
{
    Disc disc;
    // No culture map is written: the VC8 table is built in, and German leads to
    // vcredist_x86_de.exe there.
    disc.m_config.m_installsVC8Redist = disc.m_config.m_installsVCRedistSilently = true;
    disc.m_folder.CopyStandIn(L"Redistributable\\vcredist_x86_de.exe", 0, L"StandInXP.exe");
    RedistInstallVCpp vcpp(disc.m_config, disc.m_paths, German, L"Game", false);
    EXPECT_TRUE(vcpp.PerformInstall(true));
    // The outer /c: hands the extractor a command, in which the inner package gets its own /q:a
    // and /c:, and msiexec at last runs without windows or a restart. Quotes within the quotes are
    // doubled.
    EXPECT_EQ(disc.Calls(L"Redistributable\\vcredist_x86_de.exe"),
              "/q:a /c:\"VCREDI~1.EXE /q:a /c:\"\"msiexec /i vcredist.msi /qn /norestart\"\" \"\n");
}

TEST(Redist, BrokenCultureMapsAreReportedAndNotUsed)
{
    const std::wstring content = L"vcredist_culture_map.xml file content error.  ";
    // Parse reports the first kind of error; this one comes when the text was read but has no
    // default record.
    const std::wstring parsing = L"Error parsing vcredist_culture_map.xml file.  ";
    const std::string culture = R"(<Culture Prefix="default" FileName="a" ProductCode="b"/>)";
    // Where ProductCode has no closing quote before the "/>", its value is read as empty. "<x64>"
    // alone also stands outside the block, but the missing close element is noticed first. The
    // last row has a 32-bit default, while its x64 block has none.
    const struct
    {
        std::string map;
        bool is64BitSystem;
        std::wstring line;
    } cases[] = {
        { "<?xml", false, content + L"We have \"<?\" without \"?>\"." },
        { "<!-- a", false, content + L"We have \"<!--\" without \"-->\"." },
        { "<VCRedistFileNames>", false,
          content + L"We have \"<VCRedistFileNames>\" without \"</VCRedistFileNames>\"." },
        { "<x64", false, content + L"We have \"<x64\" without a close bracket \">\"." },
        { "<x64>", false, content + L"We have \"<x64\" without a close element \"</x64>\"." },
        { "<x64></x64>", false, content + L"We have \"<x64\" outside of \"VCRedistFileNames\" block." },
        { "<Culture Prefix=", false, content + L"We have \"<Culture\" without a close bracket \"/>\"." },
        { R"(<Culture Prefix="default" FileName="a" ProductCode=" />)", false,
          content + L"Unable to retrieve either Prefix, FileName, or ProductCode attributes." },
        { R"(<Culture Prefix="fr-fr" FileName="a" ProductCode="b"/>)", false,
          parsing + L"Unable to extract the \"default\" culture." },
        { "<VCRedistFileNames>" + culture + "<x64></x64></VCRedistFileNames>", true,
          parsing + L"Unable to extract the \"default\" culture in the x64 block." },
    };
    for (const auto& c : cases)
    {
        Disc disc;
        disc.m_config.m_installsVCRedist = true;
        disc.m_folder.Write(L"Redistributable\\vcredist_culture_map.xml", c.map);
        RedistInstallVCpp vcpp(disc.m_config, disc.m_paths, German, L"Game", c.is64BitSystem);
        // The map is read while the object is built, so the reason is in the log before an
        // installation is tried.
        EXPECT_EQ(disc.LastLogLine(), c.line);
        MessageBoxAnswers answers;
        EXPECT_FALSE(vcpp.PerformInstall(true)) << c.map;
    }
}
