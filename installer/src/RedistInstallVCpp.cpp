#include "installer/RedistInstallVCpp.h"

#include "appkit/Text.h"
#include "installer/Language.h"
#include "installer/Messages.h"

#include <msi.h>

RedistInstallVCpp::RedistInstallVCpp(InstallerConfig& config, InstallerPaths& paths, LANGID language,
                                     const std::wstring& displayName, bool is64BitSystem)
    : RedistInstaller(config, paths, language, displayName), m_is64BitSystem(is64BitSystem),
      m_languageIndex(LanguageIndexFromLangId(language))
{
    if (m_languageIndex < 0 || m_languageIndex >= VCRedistCultureMap::LanguageCount)
        m_languageIndex = 0;
    if (config.m_installsVC8Redist)
    {
        m_map = VCRedistCultureMap::ForVC8();
        m_isLoaded = true;
    }
    else if (config.m_installsVCRedist)
        m_isLoaded = LoadCultureMap() && HasDefaults();
}

bool RedistInstallVCpp::LoadCultureMap()
{
    const std::wstring path = m_paths.m_programFolder + L"\\Redistributable\\vcredist_culture_map.xml";
    if (!VerifyFile(path))
    {
        Log(L"VC++ Runtime redistributables info not loaded.");
        Show(L"Unable to load " + path + L'.');
        return false;
    }
    const auto text = ReadWholeFile(path);
    if (!text)
    {
        Log(L"Failed to load vcredist_culture_map.xml file.");
        return false;
    }
    Log(L"Parsing vcredist_culture_map.xml file ...");
    const std::wstring error = m_map.Parse(*text);
    if (!error.empty())
        Log(error);
    return error.empty();
}

// Whether the map serves every language on this system.
bool RedistInstallVCpp::HasDefaults()
{
    const bool uses64Bit = m_is64BitSystem && m_map.m_has64Bit;
    if (uses64Bit)
    {
        if (!m_map.m_packages64[0].IsPresent())
        {
            Log(L"Error parsing vcredist_culture_map.xml file.  Unable to extract the \"default\" culture in "
                L"the x64 "
                L"block.");
            return false;
        }
        if (!m_map.m_packages64[m_languageIndex].IsPresent())
            m_languageIndex = 0; // then the 32-bit package is the default one too
    }
    if ((!uses64Bit || m_map.m_alsoInstalls32Bit) && !m_map.m_packages32[0].IsPresent())
    {
        Log(L"Error parsing vcredist_culture_map.xml file.  Unable to extract the \"default\" culture.");
        return false;
    }
    return true;
}

// A language without a package of its own gets the default.
const VCRedistRecord& RedistInstallVCpp::PackageOf(const VCRedistCultureMap::Table& packages) const
{
    return packages[packages[m_languageIndex].IsPresent() ? m_languageIndex : 0];
}

static bool IsProductThere(const std::wstring& productCode)
{
    return MsiQueryProductStateW(productCode.c_str()) == INSTALLSTATE_DEFAULT;
}

bool RedistInstallVCpp::IsInstalled()
{
    if (!m_isLoaded)
    {
        Log(L"Did not have VC++ Runtime redistributables info to determine if it is installed.");
        return false;
    }
    const VCRedistRecord& package32 = PackageOf(m_map.m_packages32);
    const VCRedistRecord& package64 = PackageOf(m_map.m_packages64);
    if (m_config.m_installsVC8Redist)
    {
        const bool isInstalled = IsProductThere(package32.m_productCode) ||
                                 IsProductThere(L"{7299052b-02a4-4627-81f2-1818da5d550d}");
        Log(isInstalled ? L"VC++ 2005 Runtime is already installed."
                        : L"VC++ 2005 Runtime is not installed.");
        return isInstalled;
    }
    const bool uses64Bit = m_is64BitSystem && package64.IsPresent();
    const bool isInstalled =
        (!uses64Bit || IsProductThere(package64.m_productCode)) &&
        ((uses64Bit && !m_map.m_alsoInstalls32Bit) || IsProductThere(package32.m_productCode));
    Log(isInstalled ? L"VC++ Runtime is already installed." : L"VC++ Runtime is not installed.");
    return isInstalled;
}

bool RedistInstallVCpp::PerformInstall(bool isSilent)
{
    LogStep(L"Performing VC++ Runtime install ...");
    if (!m_isLoaded)
    {
        Log(L"Did not have VC++ Runtime redistributables info to perform install.");
        Show(
            L"Did not properly retrieved Visual C++ Runtime redistributables information.  Unable to perform "
            L"install!");
        return false;
    }
    bool isQuiet = isSilent && m_config.m_installsVCRedistSilently;
    const VCRedistRecord& package64 = PackageOf(m_map.m_packages64);
    if (m_is64BitSystem && package64.IsPresent())
    {
        if (!RunPackage(package64, true, isQuiet))
            return false;
        if (!m_map.m_alsoInstalls32Bit)
            return true;
        isQuiet = true; // the user has seen its pages once
    }
    return RunPackage(PackageOf(m_map.m_packages32), false, isQuiet);
}

namespace
{
struct FileVersion
{
    WORD m_major = 0;
    WORD m_minor = 0;
    WORD m_build = 0;
    LANGID m_language = 0;
};

// Zeros for a file without a version resource.
FileVersion ReadFileVersion(const std::wstring& file)
{
    DWORD unused;
    std::string block(GetFileVersionInfoSizeW(file.c_str(), &unused), '\0');
    VS_FIXEDFILEINFO* fixed;
    WORD* translation;
    UINT size;
    FileVersion version;
    if (block.empty() ||
        !GetFileVersionInfoW(file.c_str(), 0, static_cast<DWORD>(block.size()), block.data()))
        return version;
    if (VerQueryValueW(block.data(), L"\\", reinterpret_cast<void**>(&fixed), &size) && size >= sizeof *fixed)
        version = { HIWORD(fixed->dwFileVersionMS), LOWORD(fixed->dwFileVersionMS),
                    HIWORD(fixed->dwFileVersionLS) };
    if (VerQueryValueW(block.data(), L"\\VarFileInfo\\Translation", reinterpret_cast<void**>(&translation),
                       &size) &&
        size >= sizeof *translation)
        version.m_language = *translation;
    return version;
}
}

bool RedistInstallVCpp::RunPackage(const VCRedistRecord& package, bool is64Bit, bool isQuiet)
{
    const std::wstring file = m_paths.m_programFolder + L"\\Redistributable\\" + package.m_fileName;
    // The disc may have been taken out since the last step, and the arguments depend on the file.
    if (!VerifyFile(file))
        return false;
    std::wstring arguments = package.m_cmdLine;
    const FileVersion version = ReadFileVersion(file);
    if (isQuiet)
    {
        // The self-extractors of Windows XP and of Server 2003 pass no switch on to the package within: it is
        // started by its short name.
        const bool isOldStyle = version.m_major == 6 && version.m_minor == 0 && version.m_build == 2900;
        const bool isAlternative = version.m_major == 6 && version.m_minor == 0 && version.m_build == 3790;
        const wchar_t* const inner = is64Bit                                    ? L"VCREDI~2.EXE"
                                     : isOldStyle && version.m_language == 1033 ? L"VCREDI~1.EXE"
                                                                                : L"VCREDI~3.EXE";
        if (isOldStyle || isAlternative)
            arguments = Format(LR"(/q:a /c:"%s /q:a /c:""msiexec /i vcredist.msi /qn /norestart"" ")", inner);
        else
            arguments += L" /q";
    }
    if (version.m_major > 6 && arguments.find(L"/norestart") == arguments.npos)
        arguments += L" /norestart";

    const Names names = { L"VC++ Runtime", L"Successfully installed VC++ Runtime: " + file, MessageVCppFailed,
                          L"Failed to launch " };
    DWORD exitCode;
    return Launch(file, arguments, names, file, exitCode) && HasSucceeded(exitCode, names);
}
