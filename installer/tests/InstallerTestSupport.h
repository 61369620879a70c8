#pragma once

#include "installer/InstallerPaths.h"
#include "tests/support/MessageBoxAnswers.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

// A folder of the test's own, removed with all it holds.
class TestFolder
{
public:
    TestFolder();
    ~TestFolder();

    std::wstring Path(const std::wstring& name = {}) const;

    // Both create the folders on the way and return the path.
    std::wstring Write(const std::wstring& name, std::string_view bytes) const;
    std::wstring WriteUtf16(const std::wstring& name, const std::wstring& text) const;

    // A program that records its arguments in the file NAME.calls, a line for each start.
    std::wstring CopyStandIn(const std::wstring& name, int exitCode = 0,
                             const wchar_t* standIn = L"StandIn.exe") const;

private:
    std::wstring m_path;
};

// An empty HKEY_LOCAL_MACHINE for this process.
class TestRegistry
{
public:
    TestRegistry();
    ~TestRegistry();

private:
    std::wstring m_path;
};

// The texts of the log's lines, without their times.
std::vector<std::wstring> ReadLog(const std::wstring& path);
