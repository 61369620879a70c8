/*
 * Turns facts about the machine into the texts of a survey. GetSysParameter looks a name up in the
 * common table, then in the one for the platform, and runs just the reader it finds, so the cost
 * of slow questions arises only when they are asked. GVSysInfo::GetItem is a second entrance, by
 * number, with its own wording and partly the same readers. Failures come back as ordinary texts:
 * empty, "Unknown" or a zero, depending on the reader.
 */
#include "registration/survey/SysParameters.h"

#include "appkit/Registry.h"
#include "appkit/Text.h"
#include "registration/modem/ComLineMgr.h"
#include "registration/survey/Devices.h"
#include "registration/survey/DiskAndDisplay.h"
#include "registration/survey/Processor.h"
#include "registration/survey/WMIQuery.h"
#include "registration/transport/WinInet.h"

#include <optional>
#include <span>
#include <winspool.h>

namespace
{
// The reader is a plain function pointer, so a lambda in the tables must not capture anything.
struct Parameter
{
    const wchar_t* m_name;
    std::wstring (*m_pfnRead)();
};

RegistryKey OpenProcessorKey()
{
    return RegistryKey::Open(HKEY_LOCAL_MACHINE, L"Hardware\\Description\\System\\CentralProcessor\\0");
}

// A number such as 586, not a name.
std::wstring GetProcessorType()
{
    SYSTEM_INFO info;
    GetSystemInfo(&info);
    return std::to_wstring(info.dwProcessorType);
}

std::wstring GetProcessorVendor9x()
{
    return OpenProcessorKey().GetString(L"VendorIdentifier").value_or(L"Unknown");
}

// The name begins with blanks on some processors.
std::wstring GetProcessorName()
{
    const RegistryKey key = OpenProcessorKey();
    // A name of nothing but blanks makes the search return npos; the minimum turns that into the
    // size, for which substr gives an empty text instead of throwing.
    if (const std::optional<std::wstring> name = key.GetString(L"ProcessorNameString"))
        return name->substr(std::min(name->find_first_not_of(L" \t"), name->size()));
    return key.GetString(L"Identifier").value_or(L"Unknown");
}

std::wstring GetProcessorSpeed()
{
    // WMI goes first; the measurement keeps the processor busy and runs only if WMI gives zero.
    std::uint32_t megahertz = GetWmiClockSpeed();
    if (megahertz == 0)
        megahertz = GetCpuSpeedMHz();
    return megahertz == 0 ? L"Unknown" : std::to_wstring(megahertz);
}

// Free space, for all that the parameter is called DISKSIZE; the size is DISKSPACE.
std::wstring GetFreeMegabytes()
{
    const std::optional<DiskSpace> space = GetDiskSpace(L"C:\\");
    // Bytes to whole megabytes, rounded down: 5368709120 gives 5120. A disk that can't be read
    // counts as 0.
    return std::to_wstring(space ? space->m_free >> 20 : 0);
}

std::wstring GetTotalMegabytes()
{
    const std::optional<DiskSpace> space = GetDiskSpace(L"C:\\");
    return std::to_wstring(space ? space->m_total >> 20 : 0);
}

std::wstring GetPageFileNT()
{
    MEMORYSTATUS status = { sizeof status };
    GlobalMemoryStatus(&status);
    return std::to_wstring(status.dwTotalPageFile / 0xFFFFF + 1);
}

std::wstring GetPageFile9x()
{
    MEMORYSTATUSEX status = { sizeof status };
    GlobalMemoryStatusEx(&status);
    return std::to_wstring(status.ullTotalPageFile >> 20);
}

std::wstring GetPrinterName()
{
    DWORD length = 0;
    // This call is meant to fail: it only stores the needed length, with the closing zero. Without
    // a default printer the length stays 0.
    GetDefaultPrinterW(nullptr, &length);
    std::wstring name(length, L'\0');
    // Going through c_str() drops the closing zero, which the length had included in the string.
    return length != 0 && GetDefaultPrinterW(name.data(), &length) ? name.c_str() : L"";
}

// TAPI for the length of one question.
struct LineApp
{
    LineApp()
    {
        // TAPI demands a callback, though these questions wait for no events.
        const auto ignore = [](DWORD, DWORD, DWORD_PTR, DWORD_PTR, DWORD_PTR, DWORD_PTR) CALLBACK {};
        m_isOk = lineInitialize(&m_handle, GetModuleHandleW(nullptr), ignore, nullptr, &m_deviceCount) == 0;
    }
    ~LineApp()
    {
        if (m_isOk)
            lineShutdown(m_handle);
    }

    bool m_isOk;
    HLINEAPP m_handle = 0;
    DWORD m_deviceCount = 0;
};

std::wstring HasModem()
{
    // Any line device of TAPI counts as a modem. The text is empty when TAPI itself does not
    // start, so that "No" means it was asked.
    const LineApp app;
    return !app.m_isOk ? L"" : app.m_deviceCount > 0 ? L"Yes" : L"No";
}

std::wstring GetModemSpeed()
{
    const LineApp app;
    DWORD version;
    LINEEXTENSIONID extension;
    // Room for the fixed part only. The texts that TAPI would append don't fit, but the two fields
    // used here lie in the fixed part.
    LINEDEVCAPS caps = { sizeof caps };
    // The order is binding: the capabilities can be asked only with a version negotiated for the
    // device, here 1.0 to 1.4. Just the first device, number 0, is looked at.
    if (!app.m_isOk || app.m_deviceCount == 0 ||
        lineNegotiateAPIVersion(app.m_handle, 0, 0x00010000, 0x00010004, &version, &extension) != 0 ||
        lineGetDevCapsA(app.m_handle, 0, version, 0, &caps) != 0)
        return {};
    return DescribeModemSpeed(caps.dwBearerModes, caps.dwMaxRate);
}

std::wstring IsOnNetwork()
{
    DWORD flags = 0;
    // The function pointer in g_winInet may be used only after loading has succeeded.
    if (!LoadWinInet())
        return L"Unknown";
    g_winInet.InternetGetConnectedState(&flags, 0);
    return flags & INTERNET_CONNECTION_LAN ? L"Yes" : L"No";
}

// Searched first on both platforms, so a name listed here would hide the same name in a platform's
// table.
const Parameter s_parameters[] = {
    { L"OSHEX", [] { return GetWindowsHex(); } },
    { L"OSVERSTR",
      []
      {
          BOOL isWow64 = FALSE;
          // If this call fails, the flag keeps its FALSE and the name goes without the 64-bit
          // suffix.
          IsWow64Process(GetCurrentProcess(), &isWow64);
          return GetWindowsName(GetWindowsVersion(), isWow64);
      } },
    { L"OSVERNUM", [] { return GetWindowsNumber(); } },
    { L"MEMORY", GetMemorySize },
    { L"VIDRES", GetScreenMode },
    { L"VIDCARD", GetDisplayAdapter },
    { L"VIDCARDVERS", [] { return GetHardwareVersion(L"DISPLAY"); } },
    { L"VIDMON", GetMonitor },
    { L"CPUVENDOR",
      []
      {
          CpuInfo info;
          GetCpuInfo(&info);
          return Widen(info.m_vendor);
      } },
    { L"CPUDESC",
      []
      {
          CpuInfo info;
          GetCpuInfo(&info);
          return Widen(info.m_name);
      } },
    { L"DIRECTX", GetDirectXVersion },
    { L"BROWSER", GetBrowserName },
    { L"BROWSEVER", GetBrowserVersion },
    { L"CHIPSETMFGR", [] { return GetPciVendor(GetChipsetId()); } },
    { L"CHIPSETID", GetChipsetId },
    { L"MAINDISKFORMAT", GetMainDiskFormat },
    { L"RAIDINUSE", IsRaidInUse },
    { L"DEDICATEDGFX", HasDedicatedGraphics },
};

// Some names exist in both platform tables with different readers: CPUTYPE is a number here but
// the vendor's text in the other one, and PAGEFILE is computed differently.
const Parameter s_parametersNT[] = {
    { L"CPUTYPE", GetProcessorType },
    { L"CPUSPD", GetProcessorSpeed },
    { L"DISKSIZE", GetFreeMegabytes },
    { L"DISKSPACE", GetTotalMegabytes },
    { L"HASMODEM", HasModem },
    { L"MODEMSPD", GetModemSpeed },
    { L"CPUTYPESPECIFIC", GetProcessorName },
    { L"PAGEFILE", GetPageFileNT },
    { L"PRINTERNAME", GetPrinterName },
    { L"SNDCARD", [] { return GetHardwareDescription(L"MEDIA"); } },
    { L"SNDCARDVERS", [] { return GetHardwareVersion(L"MEDIA"); } },
};

// NETWORK is known here alone; on NT it is answered like an unknown name.
const Parameter s_parameters9x[] = {
    { L"HASMODEM", HasModem },
    { L"MODEMSPD", GetModemSpeed },
    { L"CPUTYPE", GetProcessorVendor9x },
    { L"CPUTYPESPECIFIC", GetProcessorName },
    { L"PAGEFILE", GetPageFile9x },
    { L"SNDCARD", [] { return GetHardwareDescription(L"MEDIA"); } },
    { L"SNDCARDVERS", [] { return GetHardwareVersion(L"MEDIA"); } },
    { L"NETWORK", IsOnNetwork },
    { L"CPUSPD", GetProcessorSpeed },
    { L"DISKSIZE", GetFreeMegabytes },
    { L"DISKSPACE", GetTotalMegabytes },
    { L"PRINTERNAME", GetPrinterName },
};
}

// The case of the name does not matter. The version only selects the table and is not passed on to
// the readers.
std::wstring GetSysParameter(const std::wstring& name, const OSVERSIONINFOW& version)
{
    const bool isNT = version.dwPlatformId == VER_PLATFORM_WIN32_NT;
    const std::span<const Parameter> ofPlatform =
        isNT ? std::span<const Parameter>(s_parametersNT) : std::span<const Parameter>(s_parameters9x);
    for (const std::span<const Parameter> parameters :
         { std::span<const Parameter>(s_parameters), ofPlatform })
        for (const Parameter& parameter : parameters)
            if (_wcsicmp(parameter.m_name, name.c_str()) == 0)
                return parameter.m_pfnRead();
    // A name in neither table; the answer differs by platform.
    return isNT ? L"" : L"Unknown";
}

// Multi-use bearers are ISDN whatever the rate. Otherwise a rate falls to the step below it: 31200
// gives "28.8", 33600 gives "33.6", and exactly 56000 gives "56k". Above that the number itself is
// written, 64000 as "64.0".
std::wstring DescribeModemSpeed(DWORD bearerModes, DWORD rate)
{
    if (bearerModes & LINEBEARERMODE_MULTIUSE)
        return L"ISDN";
    if (rate > 56000)
        return Format(L"%.1f", rate / 1000.0);
    return rate < 28800 ? L"14.4" : rate < 33600 ? L"28.8" : rate < 56000 ? L"33.6" : L"56k";
}

// The limits are decimal: 1000000 already belongs to "1GB to 2GB" and 2000000 to "2GB to 4GB", but
// exactly 4000000 still does too.
const wchar_t* DescribeDiskSize(std::uint64_t kilobytes)
{
    if (kilobytes < 1000000)
        return L"less than 1 GB";
    if (kilobytes < 2000000)
        return L"1GB to 2GB";
    return kilobytes <= 4000000 ? L"2GB to 4GB" : L"over 4GB";
}

std::wstring GVSysInfo::GetItem(unsigned index)
{
    const OSVERSIONINFOW& version = GetWindowsVersion();
    // Null means the disk of the current directory, whereas the named parameters ask for C:. It is
    // read for any index, though only 10 and 11 use it.
    const std::optional<DiskSpace> space = GetDiskSpace(nullptr);
    switch (index)
    {
    case 0: // CPUM
    case 2:
        return L"0";
    case 1: // MNRZ
        return Format(L"%i x %i", GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN));
    case 3: // CTYP
        return GetProcessorType();
    case 4: // WP04
    case 5: // WP02
        return L"1";
    case 6: // WP03
        return GetPrinterName().empty() ? L"0" : L"1";
    case 7: // WP01
        // The manager is a temporary and lives only until the end of this statement, so the line
        // is tried and not kept.
        return ComLineMgr().OpenLine(LINEMAPPER) ? L"1" : L"0";
    case 8: // OSYS
        // Whatever is not of the 9x family is called NT here, later versions included.
        if (!IsWin9xPlatform())
            return L"Windows NT";
        // Minor version 0 is Windows 95; both 10 and 90 give Windows 98.
        return version.dwMinorVersion != 0 ? L"Windows 98" : L"Windows 95";
    case 9:
        return version.szCSDVersion;
    case 10: // HDSZ
        return space ? DescribeDiskSize(space->m_total / 1024) : L"";
    case 11:
        return space ? std::to_wstring(space->m_free / 1024) + L" KB" : L"";
    default:
        return L"default Info on unspecified Item";
    }
}
