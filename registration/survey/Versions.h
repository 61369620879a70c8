#pragma once

#include <string>
#include <windows.h>

// The Windows that runs. A program without a manifest for newer ones is told at most 6.2.
const OSVERSIONINFOW& GetWindowsVersion();

bool IsWin9xPlatform();
bool IsNTPlatform();

// Whether it is at least the one version of Windows 95, 98 and Me or the other of Windows NT and its
// successors.
bool IsWindowsVersionAtLeast(DWORD major9x, DWORD minor9x, DWORD majorNT, DWORD minorNT, WORD servicePackNT,
                             const OSVERSIONINFOW& version = GetWindowsVersion());

// A system library's version, such as 0x00040047 for 4.71; 0 when there is none.
DWORD GetDllVersion(const wchar_t* fileName);

// Texts of the survey.
std::wstring GetWindowsHex(const OSVERSIONINFOW& version = GetWindowsVersion());    // "0x0601"
std::wstring GetWindowsNumber(const OSVERSIONINFOW& version = GetWindowsVersion()); // "6.1.7601"
std::wstring GetWindowsName(const OSVERSIONINFOW& version, bool isWow64); // "Windows XP Service Pack 2"
std::wstring GetBrowserName();
std::wstring GetBrowserVersion();
std::wstring GetDirectXVersion();
