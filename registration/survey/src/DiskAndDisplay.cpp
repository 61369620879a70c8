/*
 * Answers questions about disk and display straight from Win32 and keeps nothing between calls.
 * Where a failed call is noticed, it gives an empty optional, an empty text or "Unknown".
 */
#include "registration/survey/DiskAndDisplay.h"

#include "appkit/Text.h"

// A null folder stands for the disk of the current directory.
std::optional<DiskSpace> GetDiskSpace(const wchar_t* folder)
{
    ULARGE_INTEGER total, free;
    if (!GetDiskFreeSpaceExW(folder, nullptr, &total, &free))
        return {};
    return DiskSpace{ free.QuadPart, total.QuadPart };
}

std::wstring GetMainDiskFormat()
{
    wchar_t folder[MAX_PATH + 1] = L"";
    GetWindowsDirectoryW(folder, std::size(folder));
    // The volume call wants a root with its backslash, so "C:\Windows" is cut after three
    // characters.
    folder[3] = L'\0'; // "C:\"
    wchar_t format[MAX_PATH + 1];
    if (!GetVolumeInformationW(folder, nullptr, 0, nullptr, nullptr, nullptr, format, std::size(format)))
        return L"Unknown";
    return format;
}

std::wstring GetScreenMode()
{
    const HDC screen = GetDC(nullptr);
    const int bits = GetDeviceCaps(screen, BITSPIXEL);
    ReleaseDC(nullptr, screen);
    return Format(L"%ld x %ld x %ld", GetSystemMetrics(SM_CXSCREEN), GetSystemMetrics(SM_CYSCREEN), bits);
}

std::wstring GetDisplayAdapter()
{
    DISPLAY_DEVICEW adapter = { sizeof adapter };
    return EnumDisplayDevicesW(nullptr, 0, &adapter, 0) ? adapter.DeviceString : L"";
}

std::wstring GetMonitor()
{
    DISPLAY_DEVICEW adapter = { sizeof adapter };
    DISPLAY_DEVICEW monitor = { sizeof monitor };
    // The first call must come first: it supplies the adapter's name by which the second finds the
    // monitor.
    return EnumDisplayDevicesW(nullptr, 0, &adapter, 0) &&
                   EnumDisplayDevicesW(adapter.DeviceName, 0, &monitor, 0)
               ? monitor.DeviceString
               : L"";
}
