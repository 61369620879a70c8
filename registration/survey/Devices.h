#pragma once

#include "registration/survey/Versions.h"

#include <string>

// The hardware id of the PCI host bridge, such as "PCI\VEN_8086&CC_0600"; empty when it cannot be found.
std::wstring GetChipsetId();

// The name of the vendor in a hardware id; "Unknown" when there is none in it, or one that nobody knows.
std::wstring GetPciVendor(const std::wstring& hardwareId);

// Description and driver version of the first PCI device of a class, such as "MEDIA" or "DISPLAY". "Unknown"
// when there is none; the version also on Windows before 2000.
std::wstring GetHardwareDescription(const wchar_t* deviceClass,
                                    const OSVERSIONINFOW& version = GetWindowsVersion());
std::wstring GetHardwareVersion(const wchar_t* deviceClass,
                                const OSVERSIONINFOW& version = GetWindowsVersion());
