/*
 * Gives a test a folder and a registry of its own, both named after the process and removed in the
 * destructors, and reads back what a log says. Files are written together with the folders they
 * need.
 */
#include "installer/tests/InstallerTestSupport.h"

#include "appkit/Registry.h"
#include "appkit/Text.h"

#include <filesystem>
#include <shlwapi.h>

TestFolder::TestFolder()
{
    wchar_t folder[MAX_PATH];
    GetTempPathW(MAX_PATH, folder);
    // GetTempPathW ends the path with a backslash, so none is added here.
    m_path = Format(L"%sinstaller test %u", folder, GetCurrentProcessId());
    std::filesystem::create_directories(m_path);
}

TestFolder::~TestFolder()
{
    std::error_code ignored;
    // With an error code given, a file that cannot be removed does not make the destructor throw.
    std::filesystem::remove_all(m_path, ignored);
}

std::wstring TestFolder::Path(const std::wstring& name) const
{
    return name.empty() ? m_path : m_path + L'\\' + name;
}

std::wstring TestFolder::Write(const std::wstring& name, std::string_view bytes) const
{
    const std::filesystem::path path = Path(name);
    std::filesystem::create_directories(path.parent_path());
    EXPECT_TRUE(WriteWholeFile(path.wstring(), bytes));
    return path.wstring();
}

std::wstring TestFolder::WriteUtf16(const std::wstring& name, const std::wstring& text) const
{
    const std::wstring marked = L'\xFEFF' + text;
    return Write(name, { reinterpret_cast<const char*>(marked.data()), marked.size() * sizeof(wchar_t) });
}

std::wstring TestFolder::CopyStandIn(const std::wstring& name, int exitCode, const wchar_t* standIn) const
{
    const auto program = ReadWholeFile(ProgramFolder() + L'\\' + standIn);
    EXPECT_TRUE(program);
    Write(name + L".exit", std::to_string(exitCode));
    return Write(name, program.value_or(""));
}

TestRegistry::TestRegistry() : m_path(Format(L"Software\\Installer test %u", GetCurrentProcessId()))
{
    HKEY key = nullptr;
    // A key under HKEY_CURRENT_USER can be made without an administrator's rights. The override
    // then leads this process, and no other, to it.
    EXPECT_EQ(RegCreateKeyW(HKEY_CURRENT_USER, m_path.c_str(), &key), ERROR_SUCCESS);
    EXPECT_EQ(RegOverridePredefKey(HKEY_LOCAL_MACHINE, key), ERROR_SUCCESS);
    RegCloseKey(key);
}

TestRegistry::~TestRegistry()
{
    // The real key comes back first, then the test's own is deleted with all below it.
    RegOverridePredefKey(HKEY_LOCAL_MACHINE, nullptr);
    SHDeleteKeyW(HKEY_CURRENT_USER, m_path.c_str());
}

std::vector<std::wstring> ReadLog(const std::wstring& path)
{
    const std::string bytes = ReadWholeFile(path).value_or("");
    const std::wstring text(reinterpret_cast<const wchar_t*>(bytes.data()), bytes.size() / sizeof(wchar_t));
    std::vector<std::wstring> lines;
    // Ten characters with the time stand before each text, with a colon in third place; lines
    // without them, such as the rulers, are left out.
    for (size_t start = 0, end; (end = text.find(L"\r\n", start)) != text.npos; start = end + 2)
        if (end - start > 10 && text[start + 2] == L':')
            lines.push_back(text.substr(start + 10, end - start - 10));
    return lines;
}
