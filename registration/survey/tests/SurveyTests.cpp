/*
 * Checks the survey of the machine in three ways. Functions that take their input as arguments run
 * through tables of cases, chosen mostly at the edges between answers. Readings of the real
 * machine are compared with a second source, such as /proc, the processor or the Windows API.
 * Where the answer depends on what is installed, MachineRegistry or FakeWmi replaces the source
 * for the whole process while the object lives, so such a test must create it before it calls the
 * survey.
 */
#include "appkit/Registry.h"
#include "appkit/Text.h"
#include "registration/survey/Devices.h"
#include "registration/survey/Processor.h"
#include "registration/survey/SysParameters.h"
#include "registration/survey/WMIQuery.h"
#include "registration/survey/tests/FakeWmi.h"

#include <cpuid.h>
#include <fstream>
#include <gtest/gtest.h>
#include <setupapi.h>

namespace
{
// Takes the platform first, although the structure has it after the build number. The service
// pack's text must fit szCSDVersion, 128 characters with its null.
OSVERSIONINFOW Version(DWORD platform, DWORD major, DWORD minor, DWORD build = 0,
                       const wchar_t* servicePack = L"")
{
    OSVERSIONINFOW version = { sizeof version, major, minor, build, platform };
    wcscpy(version.szCSDVersion, servicePack);
    return version;
}

// What the system outside says of the machine: "cpu MHz : 2096.060" in /proc/cpuinfo.
std::string GetFromProc(const char* file, const std::string& name)
{
    // Needs a drive Z: that shows the root of a Linux system.
    std::ifstream lines(std::string("Z:\\proc\\") + file);
    std::string line;
    // The first match wins, so for cpuinfo this is the first processor. "MemTotal:  2097152 kB"
    // gives "2097152 kB", from which std::stol takes the number and leaves the unit.
    while (std::getline(lines, line))
        if (line.starts_with(name))
            return line.substr(line.find_first_not_of(" \t", line.find(':') + 1));
    // An empty text makes std::stod and std::stol throw, so a missing entry fails the test instead
    // of passing as 0.
    return {};
}

// A registry of the test's own in place of the machine's.
class MachineRegistry
{
public:
    // The process id keeps test processes that run at once out of each other's keys: process 1234
    // uses Software\Survey1234.
    MachineRegistry() : m_path(Format(L"Software\\Survey%d", GetCurrentProcessId()))
    {
        RegCreateKeyW(HKEY_CURRENT_USER, m_path.c_str(), &m_key);
        // Both roots lead to the same key, so paths meant for either are written through m_key.
        // HKEY_CURRENT_USER is not redirected, which lets the destructor still reach the key by
        // its path.
        for (const HKEY root : { HKEY_LOCAL_MACHINE, HKEY_CLASSES_ROOT })
            RegOverridePredefKey(root, m_key);
    }
    ~MachineRegistry()
    {
        // The roots get their real keys back before the replacement is closed and deleted, so that
        // they never lead to a key that is gone.
        for (const HKEY root : { HKEY_LOCAL_MACHINE, HKEY_CLASSES_ROOT })
            RegOverridePredefKey(root, nullptr);
        RegCloseKey(m_key);
        RegDeleteTreeW(HKEY_CURRENT_USER, m_path.c_str());
    }

    void Set(const std::wstring& path, const wchar_t* name, const wchar_t* value) const
    {
        // The path is relative to the replaced root; a null name stands for the key's default
        // value.
        RegistryKey::Create(m_key, path).SetString(name, value);
    }

private:
    std::wstring m_path;
    HKEY m_key;
};

// Windows 9x repeats the major and minor version in the high word of the build number. The value
// here is 0x040A08AE, and only the low word, 2222, may show in "4.10.2222".
const OSVERSIONINFOW Windows98 = Version(VER_PLATFORM_WIN32_WINDOWS, 4, 10, 4 << 24 | 10 << 16 | 2222);
const OSVERSIONINFOW NT4 = Version(VER_PLATFORM_WIN32_NT, 4, 0, 1381);
}

TEST(Survey, NamesTheVersionsOfWindows)
{
    const struct
    {
        OSVERSIONINFOW version;
        bool isWow64;
        const wchar_t* name;
        const wchar_t* number;
        // What IsWindowsVersionAtLeast is to answer for 4.90 on the 9x line and 5.0 on the NT
        // line. NT 4.0 is held against 5.0 and fails, while 4.90 on the 9x line passes.
        bool isMeOr2000;
    } cases[] = {
        { Windows98, false, L"Windows 98", L"4.10.2222", false },
        { Version(VER_PLATFORM_WIN32_WINDOWS, 4, 90, 3000), false, L"Windows Me", L"4.90.3000", true },
        { NT4, false, L"Windows NT 4.0", L"4.0.1381", false },
        { Version(VER_PLATFORM_WIN32_NT, 5, 0, 2195), false, L"Windows 2000", L"5.0.2195", true },
        { Version(VER_PLATFORM_WIN32_NT, 5, 1, 2600, L"Service Pack 2"), false, L"Windows XP Service Pack 2",
          L"5.1.2600", true },
        { Version(VER_PLATFORM_WIN32_NT, 6, 0, 6000), true, L"Windows Vista x64", L"6.0.6000", true },
        { Version(VER_PLATFORM_WIN32_NT, 6, 1, 7601), false, L"Windows ", L"6.1.7601", true },
    };
    for (const auto& c : cases)
    {
        EXPECT_EQ(GetWindowsName(c.version, c.isWow64), c.name);
        EXPECT_EQ(GetWindowsNumber(c.version), c.number);
        EXPECT_EQ(IsWindowsVersionAtLeast(4, 90, 5, 0, 0, c.version), c.isMeOr2000) << Narrow(c.name);
    }
    const OSVERSIONINFOW xp2 = Version(VER_PLATFORM_WIN32_NT, 5, 1, 2600, L"Service Pack 2");
    EXPECT_EQ(GetWindowsHex(xp2), L"0x0501");
    // An NT system is not measured against the first pair, so 9.0 does no harm here. The last
    // number is the service pack: 2 is met, 3 is not.
    EXPECT_TRUE(IsWindowsVersionAtLeast(9, 0, 5, 1, 2, xp2));
    EXPECT_FALSE(IsWindowsVersionAtLeast(9, 0, 5, 1, 3, xp2));
    // The high word is 4 and the low word 0x47, which is 71: at least version 4.71.
    EXPECT_GE(GetDllVersion(L"shell32.dll"), 0x00040047u);
    // kernel32.dll exports no DllGetVersion, and 0 is the answer for that.
    EXPECT_EQ(GetDllVersion(L"kernel32.dll"), 0u);
}

TEST(Survey, AgreesWithWhatTheMachineSaysElsewhere)
{
    EXPECT_EQ(Narrow(GetSysParameter(L"cpuVendor")), GetFromProc("cpuinfo", "vendor_id"));
    // Three calls fill four registers of four bytes each, 48 bytes in all. The thirteenth element
    // stays 0 and ends the text.
    unsigned name[13] = {}; // as the processor itself says it
    for (unsigned part = 0; part < 3; ++part)
        __get_cpuid(0x80000002 + part, &name[4 * part], &name[4 * part + 1], &name[4 * part + 2],
                    &name[4 * part + 3]);
    EXPECT_TRUE(std::string(reinterpret_cast<const char*>(name))
                    .starts_with(Narrow(GetSysParameter(L"CPUTYPESPECIFIC"))));
    // Half the speed is allowed either way: 2096.06 accepts 1048.03 to 3144.09.
    const double megahertz = std::stod(GetFromProc("cpuinfo", "cpu MHz"));
    // Processors change their speed.
    EXPECT_NEAR(std::stod(GetSysParameter(L"CPUSPD")), megahertz, megahertz / 2);
    // /proc/meminfo counts in units of 1024 bytes, so 2097152 becomes 2048 megabytes, with any
    // fraction dropped.
    EXPECT_EQ(std::stol(GetSysParameter(L"MEMORY")), std::stol(GetFromProc("meminfo", "MemTotal")) / 1024);

    DEVMODEW mode = {};
    // EnumDisplaySettingsW requires the size to be set before the call.
    mode.dmSize = sizeof mode;
    EnumDisplaySettingsW(nullptr, ENUM_CURRENT_SETTINGS, &mode);
    EXPECT_EQ(GetSysParameter(L"VIDRES"),
              Format(L"%d x %d x %d", mode.dmPelsWidth, mode.dmPelsHeight, mode.dmBitsPerPel));
    EXPECT_EQ(GVSysInfo::GetItem(1), Format(L"%d x %d", mode.dmPelsWidth, mode.dmPelsHeight));

    DWORD sectors, bytes, freeClusters, clusters;
    GetDiskFreeSpaceW(L"C:\\", &sectors, &bytes, &freeClusters, &clusters);
    // The first factor is widened so that the product is worked out in 64 bits; 32 would overflow
    // from 4 GB on. 26214400 clusters of 8 sectors of 512 bytes give 102400 megabytes.
    EXPECT_EQ(std::stoull(GetSysParameter(L"DISKSPACE")), std::uint64_t{ clusters } * sectors * bytes >> 20);
    // DISKSPACE was just matched with the whole capacity of the drive, so DISKSIZE can at most
    // equal it.
    EXPECT_LE(std::stoull(GetSysParameter(L"DISKSIZE")), std::stoull(GetSysParameter(L"DISKSPACE")));
}

TEST(Survey, MeasuresTheProcessorsClock)
{
    // The cycle counter need not run at today's clock speed, so it is compared with itself over a longer
    // time.
    const ULONGLONG start = GetTickCount64();
    const std::uint64_t firstStamp = __builtin_ia32_rdtsc();
    Sleep(200);
    // Cycles per millisecond, divided by 1000, are megahertz: 420000000 cycles in 200 ms give
    // 2100. The time is measured because Sleep may last longer than asked. The tick count moves in
    // steps of some 10 to 16 ms, up to 8 percent of 200 ms, which the tolerance of 15 percent
    // covers.
    const double megahertz = (__builtin_ia32_rdtsc() - firstStamp) / 1000.0 / (GetTickCount64() - start);
    EXPECT_NEAR(GetCpuSpeedMHz(), megahertz, megahertz * 0.15);
}

TEST(Survey, NamesProcessorsUpToThePentium4)
{
    // The model counts for Intel's family 15, where 0 has a name and 2 has none. The last row has
    // a family that no list would hold, so the vendor alone must settle it.
    const struct
    {
        const char* vendor;
        int family, model;
        const char* name;
    } cases[] = {
        { "GenuineIntel", 15, 0, "Intel Pentium-4" }, { "GenuineIntel", 15, 2, "Unknown" },
        { "GenuineIntel", 6, 15, "Unknown" },         { "AuthenticAMD", 5, 4, "Unknown" },
        { "AuthenticAMD", 6, 15, "AMD Athlon" },      { "CyrixInstead", 99, 3, "Cyrix" },
    };
    // EXPECT_STREQ compares the characters; EXPECT_EQ would compare the addresses of the two C
    // strings.
    for (const auto& c : cases)
        EXPECT_STREQ(GetCpuName(c.vendor, c.family, c.model), c.name) << c.vendor << c.family << c.model;
}

TEST(Survey, PutsSpeedsAndSizesInClasses)
{
    // The rates lie on both sides of the limits, and a limit belongs to the class above it: 28799
    // is still 14.4, 28800 is 28.8. The last row repeats 28800 with other bearer modes, which must
    // outweigh the rate.
    const struct
    {
        DWORD bearerModes, rate;
        const wchar_t* text;
    } speeds[] = {
        { 1, 28799, L"14.4" }, { 1, 28800, L"28.8" }, { 1, 33599, L"28.8" },   { 1, 55999, L"33.6" },
        { 1, 56000, L"56k" },  { 1, 64000, L"64.0" }, { 1, 115200, L"115.2" }, { 5, 28800, L"ISDN" },
    };
    for (const auto& speed : speeds)
        EXPECT_EQ(DescribeModemSpeed(speed.bearerModes, speed.rate), speed.text) << speed.rate;

    // The limits are in millions of kilobytes, not powers of two. Exactly 1000000 and 2000000 go
    // to the class above, but 4000000 stays below. The last size would become 0, "less than 1 GB",
    // if it were cut to 32 bits.
    const struct
    {
        std::uint64_t kilobytes;
        const wchar_t* text;
    } sizes[] = {
        { 999999, L"less than 1 GB" }, { 1000000, L"1GB to 2GB" }, { 2000000, L"2GB to 4GB" },
        { 4000000, L"2GB to 4GB" },    { 4000001, L"over 4GB" },   { 1ull << 40, L"over 4GB" },
    };
    for (const auto& size : sizes)
        EXPECT_EQ(DescribeDiskSize(size.kilobytes), std::wstring(size.text)) << size.kilobytes;
}

TEST(Survey, FindsDriversBrowserAndDirectXInTheRegistry)
{
    const MachineRegistry registry;
    // The replaced registry is still empty, so these are the answers when nothing is found.
    EXPECT_EQ(GetSysParameter(L"DIRECTX"), L"Unknown");
    EXPECT_EQ(GetSysParameter(L"CPUTYPESPECIFIC"), L"Unknown");
    EXPECT_EQ(GetSysParameter(L"SNDCARD"), L"Unknown");
    EXPECT_EQ(GetSysParameter(L"BROWSER"), L"Unknown browser");

    registry.Set(L"SOFTWARE\\Microsoft\\DirectX", L"Version", L"4.09.00.0904");
    // The part before the first dot is dropped.
    EXPECT_EQ(GetSysParameter(L"DIRECTX"), L"09.00.0904");
    registry.Set(L"Hardware\\Description\\System\\CentralProcessor\\0", L"Identifier", L"x86 Family 6");
    EXPECT_EQ(GetSysParameter(L"CPUTYPESPECIFIC"), L"x86 Family 6");
    // Identifier is still there, so this shows that ProcessorNameString goes before it, and that
    // leading blanks are removed.
    registry.Set(L"Hardware\\Description\\System\\CentralProcessor\\0", L"ProcessorNameString",
                 L"   Pentium");
    EXPECT_EQ(GetSysParameter(L"CPUTYPESPECIFIC"), L"Pentium");

    const struct
    {
        // The driver's key doubles as its version below, so the version found tells which device
        // was chosen. The joystick comes before the sound card in the same class and has to be
        // passed over.
        const wchar_t *device, *deviceClass, *description, *driver;
    } devices[] = {
        { L"PCI\\VEN_1\\0", L"Display", L"Fast graphics", L"{d}\\0000" },
        { L"PCI\\VEN_2\\0", L"Media", L"Sound Joystick", L"{m}\\0000" },
        { L"PCI\\VEN_2\\1", L"Media", L"Loud sound", L"{m}\\0001" },
    };
    for (const auto& device : devices)
    {
        const std::wstring path = std::wstring(L"SYSTEM\\CurrentControlSet\\Enum\\") + device.device;
        registry.Set(path, L"Class", device.deviceClass);
        registry.Set(path, L"DeviceDesc", device.description);
        registry.Set(path, L"Driver", device.driver);
        const std::wstring driver =
            std::wstring(L"System\\CurrentControlSet\\Control\\Class\\") + device.driver;
        registry.Set(driver, L"DriverDesc", device.description);
        registry.Set(driver, L"DriverVersion", device.driver);
    }
    EXPECT_EQ(GetSysParameter(L"SNDCARD"), L"Loud sound");
    EXPECT_EQ(GetSysParameter(L"SNDCARDVERS"), L"{m}\\0001");
    EXPECT_EQ(GetSysParameter(L"VIDCARDVERS"), L"{d}\\0000");
    // The devices above are still in the registry, yet for NT 4.0 none of them may be reported.
    EXPECT_EQ(GetHardwareVersion(L"MEDIA", NT4), L"Unknown");

    // Windows 98 keeps Enum directly under the root and the drivers under Services\Class. The
    // device has no DeviceDesc here, so the text must come from its driver's key.
    registry.Set(L"Enum\\BIOS\\A\\0", L"Class", L"MEDIA");
    registry.Set(L"Enum\\BIOS\\A\\0", L"Driver", L"MEDIA\\0007");
    registry.Set(L"System\\CurrentControlSet\\Services\\Class\\MEDIA\\0007", L"DriverDesc", L"Old sound");
    EXPECT_EQ(GetHardwareDescription(L"MEDIA", Windows98), L"Old sound");

    // Any file with version information will do.
    registry.Set(L"http\\shell\\open\\command", nullptr, L"\"C:\\windows\\system32\\kernel32.dll\" %1");
    // The command has quotes and an argument, so the version information is found only if the
    // file's path is taken out of it.
    EXPECT_NE(GetSysParameter(L"BROWSER").find(L"kernel"), std::wstring::npos);
    EXPECT_NE(GetSysParameter(L"BROWSEVER"), L"Unknown version");
}

TEST(Survey, UnknownNamesHaveAnAnswerByPlatform)
{
    EXPECT_EQ(GetSysParameter(L"NETWORK"), L"");
    // For Windows 98 an unknown name gives "Unknown", as the next line shows, so any other answer
    // means that the name was recognized, here in lower case.
    EXPECT_NE(GetSysParameter(L"network", Windows98), L"Unknown");
    EXPECT_EQ(GetSysParameter(L"SHOESIZE", Windows98), L"Unknown");
    EXPECT_EQ(GVSysInfo::GetItem(2), L"0");
    EXPECT_EQ(GVSysInfo::GetItem(12), L"default Info on unspecified Item");
}

TEST(Survey, KnowsTheVendorsOfPciDevices)
{
    // The vendor is to be found with or without a device part after it. FFFF has an answer of its
    // own, while an unlisted number, an id without VEN_ and an empty id all give "Unknown".
    const struct
    {
        const wchar_t *id, *vendor;
    } cases[] = {
        { L"PCI\\VEN_8086&DEV_2570&CC_0600", L"Intel Corporation" },
        { L"PCI\\VEN_10DE&CC_0600", L"nVidia Corporation" },
        { L"PCI\\VEN_FFFF", L"Invalid Vendor" },
        { L"PCI\\VEN_0002", L"Unknown" },
        { L"PCI\\DEV_2570", L"Unknown" },
        { L"", L"Unknown" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(GetPciVendor(c.id), c.vendor) << Narrow(c.id);
}

TEST(Survey, FindsTheHostBridgeByTheLastOfItsIds)
{
    // A list of strings, each ended by a null, with one more null after the last. The literal's
    // own terminator is that final null, and sizeof counts it in.
    constexpr wchar_t ids[] = L"PCI\\VEN_8086&DEV_2570&CC_0600\0PCI\\VEN_8086&CC_0600\0";
    constexpr GUID systemDevices = {
        0x4d36e97d, 0xe325, 0x11ce, { 0xbf, 0xc1, 0x08, 0x00, 0x2b, 0xe1, 0x03, 0x18 }
    };
    const HDEVINFO devices = SetupDiCreateDeviceInfoList(nullptr, nullptr);
    SP_DEVINFO_DATA device = { sizeof device };
    ASSERT_TRUE(SetupDiCreateDeviceInfoW(devices, L"PCI\\VEN_8086&DEV_2570\\SURVEY", &systemDevices, nullptr,
                                         nullptr, 0, &device));
    // The ids are set before the device is registered, since it can be found from then on.
    SetupDiSetDeviceRegistryPropertyW(devices, &device, SPDRP_HARDWAREID, reinterpret_cast<const BYTE*>(ids),
                                      sizeof ids);
    ASSERT_TRUE(SetupDiRegisterDeviceInfo(devices, &device, 0, nullptr, nullptr, nullptr));
    EXPECT_EQ(GetSysParameter(L"CHIPSETID"), L"PCI\\VEN_8086&CC_0600");
    EXPECT_EQ(GetSysParameter(L"CHIPSETMFGR"), L"Intel Corporation");
    // A registered device outlasts the process, so it is removed from the system before the list
    // that holds it is destroyed.
    SetupDiRemoveDevice(devices, &device);
    SetupDiDestroyDeviceInfoList(devices);
}

TEST(Survey, SeesVolumesThatSpanPartitions)
{
    // FakeWmi looks queries up by their exact text, so this and the text below must be spelled
    // just as the survey sends them.
    const std::wstring disks = L"SELECT * FROM Win32_LogicalDisk WHERE DriveType=3";
    const auto partitionsOf = [](const wchar_t* id)
    {
        return Format(L"ASSOCIATORS OF {Win32_LogicalDisk.DeviceID=\"%s\"} WHERE AssocClass = "
                      L"Win32_LogicalDiskToPartition",
                      id);
    };
    FakeWmi wmi;
    // Without answers the queries fail, which must count as no RAID.
    EXPECT_EQ(IsRaidInUse(), L"No");
    wmi.m_answers = { { disks, { { { L"DeviceID", L"C:" } }, { { L"DeviceID", L"D:" } } } },
                      { partitionsOf(L"C:"), { {} } },
                      { partitionsOf(L"D:"), { {} } } };
    EXPECT_EQ(IsRaidInUse(), L"No");
    // Two partitions for D: turn the answer to "Yes". The objects are empty, so their number alone
    // has to decide.
    wmi.m_answers[partitionsOf(L"D:")] = { {}, {} };
    EXPECT_EQ(IsRaidInUse(), L"Yes");
}

TEST(Survey, TellsGraphicsCardsFromGraphicsOnBoard)
{
    using Objects = std::vector<FakeWmi::Object>;
    // Going by the cases below, a usage of 4 is a slot in use and 3 an empty one, and connector 73
    // marks AGP.
    const auto slot = [](const wchar_t* name, int usage, std::vector<int> connectors)
    {
        return Objects{
            { { L"SlotDesignation", name }, { L"CurrentUsage", usage }, { L"ConnectorType", connectors } }
        };
    };
    const FakeWmi::Object device = { { L"Description", L"Graphics" } };
    // In the first four cases the single controller is also on board, which by itself gives "No"
    // as in the last case, so a "Yes" there comes from the slot. The others have no slots and
    // compare controllers with devices on board: 1 against 0 and 2 against 1 are "Yes", 1 against
    // 1 is "No". The descriptions are the same, so names cannot tell the two apart.
    const struct
    {
        const char* what;
        Objects slots, onBoard, controllers;
        const wchar_t* answer;
    } cases[] = {
        { "an AGP slot by its connector", slot(L"J1", 4, { 73 }), { device }, { device }, L"Yes" },
        { "an AGP slot by its name", slot(L"AGP", 4, { 0 }), { device }, { device }, L"Yes" },
        { "an empty AGP slot", slot(L"AGP", 3, { 73 }), { device }, { device }, L"No" },
        { "a slot of two kinds", slot(L"J1", 4, { 73, 81 }), { device }, { device }, L"No" },
        { "nothing on board", {}, {}, { device }, L"Yes" },
        { "one of two on board", {}, { device }, { device, device }, L"Yes" },
        { "the only one on board", {}, { device }, { device }, L"No" },
    };
    FakeWmi wmi;
    EXPECT_EQ(HasDedicatedGraphics(), L"No");
    for (const auto& c : cases)
    {
        // The whole map is replaced, so no answer is left over from the case before.
        wmi.m_answers = {
            { L"SELECT * FROM Win32_SystemSlot", c.slots },
            { L"SELECT * FROM Win32_OnBoardDevice WHERE DeviceType=3 AND Enabled=TRUE", c.onBoard },
            { L"SELECT * FROM Win32_VideoController", c.controllers },
        };
        EXPECT_EQ(HasDedicatedGraphics(), c.answer) << c.what;
    }
}

TEST(Survey, PrefersTheMemoryAndClockThatWmiNames)
{
    FakeWmi wmi;
    // With no answers the clock speed is 0, but the memory size must come from another source.
    EXPECT_EQ(GetWmiClockSpeed(), 0u);
    EXPECT_NE(GetMemorySize(), L"0");
    // WMI passes 64-bit numbers as text, and the blanks around this one must do no harm:
    // 2147483648 bytes are 2048 megabytes. The clock speed is a plain number and has to win over a
    // measured one.
    wmi.m_answers = { { L"SELECT * From Win32_ComputerSystem",
                        { { { L"TotalPhysicalMemory", L" 2147483648 " } } } },
                      { L"select * from win32_processor", { { { L"CurrentClockSpeed", 1234 } } } } };
    EXPECT_EQ(GetMemorySize(), L"2048");
    EXPECT_EQ(GetSysParameter(L"CPUSPD"), L"1234");
}
