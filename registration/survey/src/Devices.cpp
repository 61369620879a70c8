#include "registration/survey/Devices.h"

#include "appkit/Registry.h"
#include "appkit/Text.h"
#include "registration/survey/src/PciVendors.h"

#include <algorithm>
#include <setupapi.h>
#include <vector>

namespace
{
// Hardware ids go from the exact device to its kind. Empty when the device has none.
std::wstring GetLastHardwareId(HDEVINFO devices, SP_DEVINFO_DATA& device)
{
    std::vector<wchar_t> ids;
    DWORD type = REG_NONE;
    DWORD size = 0;
    while (!SetupDiGetDeviceRegistryPropertyW(devices, &device, SPDRP_HARDWAREID, &type,
                                              reinterpret_cast<BYTE*>(ids.data()), size, &size))
    {
        if (GetLastError() != ERROR_INSUFFICIENT_BUFFER)
            return {};
        ids.assign(size / sizeof(wchar_t) + 2, L'\0'); // ends even when the stored text does not
        size = static_cast<DWORD>((ids.size() - 2) * sizeof(wchar_t));
    }
    std::wstring last;
    for (const wchar_t* id = ids.data(); !ids.empty() && *id; id += last.size() + 1)
        last = id;
    return last;
}

// Where Windows keeps the driver of the first device of the class; empty when there is none.
std::wstring FindHardwareKeyForClass(const wchar_t* deviceClass, const OSVERSIONINFOW& version)
{
    const bool isNT = version.dwPlatformId == VER_PLATFORM_WIN32_NT;
    const std::vector<std::wstring> buses =
        isNT ? std::vector<std::wstring>{ L"SYSTEM\\CurrentControlSet\\Enum\\PCI" }
             : std::vector<std::wstring>{ L"Enum\\PCI", L"Enum\\BIOS" };
    for (const std::wstring& bus : buses)
        for (const std::wstring& device : RegistryKey::Open(HKEY_LOCAL_MACHINE, bus).SubKeyNames())
        {
            const std::wstring devicePath = bus + L"\\" + device;
            for (const std::wstring& instance :
                 RegistryKey::Open(HKEY_LOCAL_MACHINE, devicePath).SubKeyNames())
            {
                const RegistryKey key = RegistryKey::Open(HKEY_LOCAL_MACHINE, devicePath + L"\\" + instance);
                if (_wcsicmp(key.GetString(L"Class").value_or(L"").c_str(), deviceClass) != 0 ||
                    key.GetString(L"DeviceDesc").value_or(L"").find(L"Joystick") != std::wstring::npos)
                    continue;
                return std::wstring(L"System\\CurrentControlSet\\") + (isNT ? L"Control" : L"Services") +
                       L"\\Class\\" + key.GetString(L"Driver").value_or(L"");
            }
        }
    return {};
}

std::wstring GetDriverValue(const wchar_t* deviceClass, const wchar_t* value, const OSVERSIONINFOW& version)
{
    const std::wstring path = FindHardwareKeyForClass(deviceClass, version);
    return path.empty() ? L"Unknown"
                        : RegistryKey::Open(HKEY_LOCAL_MACHINE, path).GetString(value).value_or(L"");
}
}

std::wstring GetChipsetId()
{
    const HDEVINFO devices = SetupDiGetClassDevsW(nullptr, L"PCI", nullptr, DIGCF_PRESENT | DIGCF_ALLCLASSES);
    if (devices == INVALID_HANDLE_VALUE)
        return {};
    std::wstring bridge;
    SP_DEVINFO_DATA device = { sizeof device };
    for (DWORD i = 0; bridge.empty() && SetupDiEnumDeviceInfo(devices, i, &device); ++i)
    {
        const std::wstring id = GetLastHardwareId(devices, device);
        if (id.find(L"&CC_0600") != id.npos)
            bridge = id;
    }
    SetupDiDestroyDeviceInfoList(devices);
    return bridge;
}

std::wstring GetPciVendor(const std::wstring& hardwareId)
{
    const std::size_t position = hardwareId.find(L"VEN_");
    if (position == hardwareId.npos)
        return L"Unknown";
    const unsigned id = wcstoul(hardwareId.substr(position + 4, 4).c_str(), nullptr, 16);
    const std::span<const PciVendor> vendors = GetPciVendors();
    const auto vendor = std::ranges::lower_bound(vendors, id, {}, &PciVendor::m_id);
    return vendor != vendors.end() && vendor->m_id == id ? Widen(vendor->m_name, CP_UTF8) : L"Unknown";
}

std::wstring GetHardwareDescription(const wchar_t* deviceClass, const OSVERSIONINFOW& version)
{
    return GetDriverValue(deviceClass, L"DriverDesc", version);
}

std::wstring GetHardwareVersion(const wchar_t* deviceClass, const OSVERSIONINFOW& version)
{
    if (version.dwPlatformId != VER_PLATFORM_WIN32_NT || version.dwMajorVersion < 5)
        return L"Unknown";
    return GetDriverValue(deviceClass, L"DriverVersion", version);
}
