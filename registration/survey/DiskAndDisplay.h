#pragma once

#include <cstdint>
#include <optional>
#include <string>

struct DiskSpace
{
    std::uint64_t m_free; // in bytes
    std::uint64_t m_total;
};

// Of the drive that the folder is on; null: the current one. No value when the drive cannot be read.
std::optional<DiskSpace> GetDiskSpace(const wchar_t* folder);

// The file system of the drive that Windows is on, such as "NTFS".
std::wstring GetMainDiskFormat();

// "1280 x 720 x 24": pixels and bits per pixel.
std::wstring GetScreenMode();

// The first display adapter and its monitor; empty when there is none.
std::wstring GetDisplayAdapter();
std::wstring GetMonitor();
