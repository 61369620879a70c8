/*
 * Finds out the versions of Windows, of a DLL, of the default browser and of DirectX, and puts
 * them into words. The Windows version is read once and then shared by the platform tests, while
 * the functions that compare or format it work on the one passed in. The browser is remembered
 * too, but only after its file has answered; the DLL and DirectX are read at each call.
 */
#include "registration/survey/Versions.h"

#include "appkit/Registry.h"
#include "appkit/Text.h"

#include <cwchar>
#include <shlwapi.h>
#include <tuple>
#include <vector>

namespace
{
// The default texts are what callers see as long as no reading has succeeded.
struct Browser
{
    bool m_isRead = false;
    std::wstring m_name = L"Unknown browser";
    std::wstring m_version = L"Unknown version";
};

// Null when the version information has no such text.
const wchar_t* FindVersionString(const std::vector<BYTE>& information, const wchar_t* name)
{
    // Unicode and Western European, neutral and American.
    for (const wchar_t* language : { L"000004b0", L"040904b0", L"000004e4", L"040904e4" })
    {
        // Will point into the information itself, so the text is valid only as long as that
        // buffer; GetBrowser copies it at once.
        void* text;
        UINT length;
        // The first language that has the text wins, so the order of the list is the order of
        // preference.
        if (VerQueryValueW(information.data(), Format(L"\\StringFileInfo\\%s\\%s", language, name).c_str(),
                           &text, &length))
            return static_cast<const wchar_t*>(text);
    }
    return nullptr;
}

// The default browser. Read again each time until it has answered once.
const Browser& GetBrowser()
{
    static Browser s_browser;
    wchar_t program[MAX_PATH + 1];
    DWORD length = std::size(program);
    // The flag is tested first, which spares a browser once read the registry and the file. A
    // failure leaves it unset, and the next call tries again.
    if (s_browser.m_isRead ||
        FAILED(AssocQueryStringW(0, ASSOCSTR_EXECUTABLE, L"http", L"open", program, &length)))
        return s_browser;
    // A size of zero means that the file has no version information.
    std::vector<BYTE> information(GetFileVersionInfoSizeW(program, nullptr));
    if (information.empty() ||
        !GetFileVersionInfoW(program, 0, static_cast<DWORD>(information.size()), information.data()))
        return s_browser;

    if (const wchar_t* name = FindVersionString(information, L"FileDescription"))
        s_browser.m_name = name;
    else
        s_browser.m_name = Format(L"Unknown Browser (%s)", PathFindFileNameW(program));
    if (const wchar_t* version = FindVersionString(information, L"ProductVersion"))
        s_browser.m_version = version;
    s_browser.m_isRead = true;
    return s_browser;
}
}

const OSVERSIONINFOW& GetWindowsVersion()
{
    // A static initialised by a lambda runs once, even if several threads come here first
    // together.
    static const OSVERSIONINFOW s_version = []
    {
        // The call needs the structure's size in its first field.
        OSVERSIONINFOW version = { sizeof version };
        GetVersionExW(&version);
        return version;
    }();
    return s_version;
}

bool IsWin9xPlatform()
{
    return GetWindowsVersion().dwPlatformId == VER_PLATFORM_WIN32_WINDOWS;
}

bool IsNTPlatform()
{
    return GetWindowsVersion().dwPlatformId == VER_PLATFORM_WIN32_NT;
}

// The two families count separately, so the caller gives a minimum for each; a service pack
// matters only on NT. Any other platform is never enough.
bool IsWindowsVersionAtLeast(DWORD major9x, DWORD minor9x, DWORD majorNT, DWORD minorNT, WORD servicePackNT,
                             const OSVERSIONINFOW& version)
{
    const auto current = std::pair(version.dwMajorVersion, version.dwMinorVersion);
    if (version.dwPlatformId == VER_PLATFORM_WIN32_WINDOWS)
        return current >= std::pair(major9x, minor9x);
    if (version.dwPlatformId != VER_PLATFORM_WIN32_NT)
        return false;
    // Stays zero when the text is empty or has another form.
    int servicePack = 0;
    std::swscanf(version.szCSDVersion, L"Service Pack %d", &servicePack);
    // Compared from left to right: 5.1 with pack 2 does not reach 5.1 with pack 3, but 5.2 without
    // any pack does.
    return std::tuple(version.dwMajorVersion, version.dwMinorVersion, static_cast<WORD>(servicePack)) >=
           std::tuple(majorNT, minorNT, servicePackNT);
}

// The major version goes into the high word and the minor into the low one, so results compare as
// plain numbers: 4.71 gives 0x00040047. Zero means that the DLL can't be loaded, has no
// DllGetVersion or reports a failure.
DWORD GetDllVersion(const wchar_t* fileName)
{
    const HMODULE library = LoadLibraryW(fileName);
    if (!library)
        return 0;
    DWORD result = 0;
    DLLVERSIONINFO version = { sizeof version };
    // The step through void* keeps compilers from warning about a cast between unlike function
    // types.
    const auto getVersion = reinterpret_cast<DLLGETVERSIONPROC>(
        reinterpret_cast<void*>(GetProcAddress(library, "DllGetVersion")));
    if (getVersion && SUCCEEDED(getVersion(&version)))
        result = MAKELONG(version.dwMinorVersion, version.dwMajorVersion);
    // Only now, as getVersion points into the library.
    FreeLibrary(library);
    return result;
}

std::wstring GetWindowsHex(const OSVERSIONINFOW& version)
{
    // The digits are decimal in spite of the prefix: 4.10 gives "0x0410" and 5.1 gives "0x0501".
    return Format(L"0x%2.2ld%2.2ld", version.dwMajorVersion, version.dwMinorVersion);
}

std::wstring GetWindowsNumber(const OSVERSIONINFOW& version)
{
    // Windows 98 repeats its version in the high word.
    const DWORD build = version.dwPlatformId == VER_PLATFORM_WIN32_WINDOWS ? LOWORD(version.dwBuildNumber)
                                                                           : version.dwBuildNumber;
    // On Windows 98 a build number of 0x040A08AE is cut to 0x08AE, and the text is "4.10.2222".
    return Format(L"%d.%d.%d", version.dwMajorVersion, version.dwMinorVersion, build);
}

// Joins name, service pack and suffix: NT 5.1 with "Service Pack 2" gives "Windows XP Service Pack
// 2". The isWow64 flag says that this 32-bit process runs on a 64-bit Windows.
std::wstring GetWindowsName(const OSVERSIONINFOW& version, bool isWow64)
{
    constexpr DWORD AnyMinor = ~DWORD{ 0 };
    static const struct
    {
        DWORD m_platform;
        DWORD m_major;
        DWORD m_minor;
        const wchar_t* m_name;
    } s_names[] = {
        { VER_PLATFORM_WIN32_WINDOWS, 4, 0, L"95" },
        { VER_PLATFORM_WIN32_WINDOWS, 4, 10, L"98" },
        { VER_PLATFORM_WIN32_WINDOWS, 4, 90, L"Me" },
        { VER_PLATFORM_WIN32_NT, 3, AnyMinor, L"NT 3.51" },
        { VER_PLATFORM_WIN32_NT, 4, AnyMinor, L"NT 4.0" },
        { VER_PLATFORM_WIN32_NT, 5, 0, L"2000" },
        { VER_PLATFORM_WIN32_NT, 5, 1, L"XP" },
        { VER_PLATFORM_WIN32_NT, 5, 2, L"2003" },
        { VER_PLATFORM_WIN32_NT, 6, 0, L"Vista" },
    };
    std::wstring text = L"Windows ";
    for (const auto& name : s_names)
        if (name.m_platform == version.dwPlatformId && name.m_major == version.dwMajorVersion &&
            (name.m_minor == AnyMinor || name.m_minor == version.dwMinorVersion))
            text += name.m_name;
    if (version.szCSDVersion[0])
        text += std::wstring(L" ") + version.szCSDVersion;
    if (version.dwMajorVersion >= 5 && isWow64)
        text += L" x64";
    return text;
}

std::wstring GetBrowserName()
{
    return GetBrowser().m_name;
}

std::wstring GetBrowserVersion()
{
    return GetBrowser().m_version;
}

std::wstring GetDirectXVersion()
{
    // "4.09.00.0904": the 4 stands for DirectX.
    const std::wstring version = RegistryKey::Open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\Microsoft\\DirectX")
                                     .GetString(L"Version")
                                     .value_or(L"");
    // "4.09.00.0904" becomes "09.00.0904". A missing value arrives as an empty text and fails the
    // test on length, which also keeps substr within the text.
    return version.size() > 2 ? version.substr(2) : L"Unknown";
}
