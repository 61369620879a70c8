#pragma once

#include "registration/survey/Versions.h"

#include <string>

// Survey values by the names that page scripts use, in any case: "MEMORY", "CPUSPD", "VIDRES". A value that
// cannot be found has a text of its own, such as "Unknown" or "No"; a name that nobody knows gives an empty
// text (on Windows 95, 98 and Me "Unknown").
std::wstring GetSysParameter(const std::wstring& name, const OSVERSIONINFOW& version = GetWindowsVersion());

// How fast a modem is, in the words of the survey. `bearerModes` and `rate` (bits per second) are TAPI's.
std::wstring DescribeModemSpeed(DWORD bearerModes, DWORD rate);

// The size of a disk in the words of the survey.
const wchar_t* DescribeDiskSize(std::uint64_t kilobytes);

// The survey's older items, by number.
class GVSysInfo
{
public:
    static std::wstring GetItem(unsigned index);
};
