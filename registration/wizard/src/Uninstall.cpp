#include "registration/wizard/Uninstall.h"

#include "appkit/Files.h"
#include "appkit/Resources.h"
#include "appkit/Text.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/RegFile.h"
#include "registration/fields/WizardNames.h"
#include "registration/survey/Versions.h"

#include <windows.h>

namespace
{
// No program can delete its own file while it runs. A wizard may have another one among its resources that
// does so when it gets the handle of this process and the path. False when it has none.
bool StartAppDeleter()
{
    const std::span<const unsigned char> deleter = LoadData(L"CODE", L"APPDELETER");
    wchar_t folder[MAX_PATH + 1];
    wchar_t path[MAX_PATH];
    if (deleter.empty() || !GetTempPathW(std::size(folder), folder) ||
        !GetTempFileNameW(folder, L"PRG", 0, path))
        return false;
    HANDLE file = INVALID_HANDLE_VALUE; // which goes with the last one who uses it
    if (WriteWholeFile(path, { reinterpret_cast<const char*>(deleter.data()), deleter.size() }))
        file =
            CreateFileW(path, 0, FILE_SHARE_READ, nullptr, OPEN_EXISTING, FILE_FLAG_DELETE_ON_CLOSE, nullptr);
    if (file == INVALID_HANDLE_VALUE)
    {
        DeleteFileW(path);
        return false;
    }

    const HANDLE self = OpenProcess(SYNCHRONIZE, TRUE, GetCurrentProcessId());
    std::wstring command = Format(L"\"%s\" %d %s", path, HandleToLong(self), ProgramPath().c_str());
    STARTUPINFOW startup = { sizeof startup };
    PROCESS_INFORMATION process;
    const bool isStarted = CreateProcessW(nullptr, command.data(), nullptr, nullptr, TRUE, 0, nullptr,
                                          nullptr, &startup, &process);
    if (isStarted)
    {
        CloseHandle(process.hThread);
        CloseHandle(process.hProcess);
        Sleep(100); // it must have its file open by then
    }
    CloseHandle(self);
    CloseHandle(file);
    return isStarted;
}

// Where the program's file is now: under a name of its own if it can be moved. By the next start another
// installation may have put its program in the old place.
std::wstring MoveProgramAside(const std::wstring& program)
{
    wchar_t folder[MAX_PATH + 1];
    wchar_t path[MAX_PATH];
    if (!GetTempPathW(std::size(folder), folder) || !GetTempFileNameW(folder, L"PRG", 0, path))
        return program;
    if (MoveFileExW(program.c_str(), path, MOVEFILE_REPLACE_EXISTING))
        return path;
    DeleteFileW(path);
    return program;
}

// At the next start of Windows.
void ScheduleSelfDelete()
{
    const std::wstring program = ProgramPath();
    if (IsNTPlatform())
    {
        MoveFileExW(MoveProgramAside(program).c_str(), nullptr, MOVEFILE_DELAY_UNTIL_REBOOT);
        return;
    }
    wchar_t folder[MAX_PATH] = L"";
    wchar_t shortPath[MAX_PATH] = L"";
    GetWindowsDirectoryW(folder, MAX_PATH);
    GetShortPathNameW(program.c_str(), shortPath, MAX_PATH);
    const std::wstring wininit = std::wstring(folder) + L"\\WININIT.INI";
    WriteWholeFile(wininit,
                   AddFileToDelete(ReadWholeFile(wininit).value_or(std::string()), Narrow(shortPath)));
}

// Where the path leads, with any ".." and "/" in it.
std::wstring FullPath(const std::wstring& path)
{
    wchar_t full[MAX_PATH];
    const DWORD length = GetFullPathNameW(path.c_str(), MAX_PATH, full, nullptr);
    return length < MAX_PATH ? std::wstring(full, length) : L"";
}

// The path without its last part; empty when it has only one.
std::wstring ParentPath(const std::wstring& path)
{
    const std::size_t end = path.rfind(L'\\');
    return end == path.npos ? L"" : path.substr(0, end);
}
}

void RemoveProgram()
{
    if (!StartAppDeleter())
        ScheduleSelfDelete();
    DeleteUpdateFolder(GetRegisteredProduct().m_key.GetString(UpdatesValue).value_or(std::wstring()));
}

void DeleteUpdateFolder(std::wstring folder)
{
    const auto isOurs = [](const std::wstring& path)
    { return (path + L'\\').find(std::wstring(L"\\") + WizardFolder + L'\\') != path.npos; };
    // It must be ours by its name, not because the wizard runs from there, and must not lead out of there.
    if (!isOurs(folder) || !isOurs(folder = FullPath(folder)))
        return;
    WIN32_FIND_DATAW file;
    const HANDLE search = FindFirstFileW((folder + L"\\*").c_str(), &file);
    if (search != INVALID_HANDLE_VALUE)
    {
        do
            DeleteFileW((folder + L'\\' + file.cFileName).c_str()); // fails for folders
        while (FindNextFileW(search, &file));
        FindClose(search);
    }
    for (; RemoveDirectoryW(folder.c_str()); folder = ParentPath(folder))
        if (folder.ends_with(L"\\Trellwick"))
            return;
}

void DeleteRegistryKeys()
{
    RegisteredProduct& product = GetRegisteredProduct();
    product.m_key = {};
    RegDeleteTreeW(HKEY_CURRENT_USER, product.m_keyPath.c_str());
    for (std::wstring path = ParentPath(product.m_keyPath); !ParentPath(path).empty();
         path = ParentPath(path))
        if (!RegistryKey::Open(HKEY_CURRENT_USER, path).IsEmpty() ||
            RegDeleteKeyW(HKEY_CURRENT_USER, path.c_str()) != ERROR_SUCCESS)
            return;
}

void PurgeDataFile(const std::wstring& fileName)
{
    RegFile file(fileName);
    file.ReadExistingFields();
    file.GetPrefsList(GetRegisteredProduct().m_manufacturer, GetRegisteredProduct().m_product);
    if (file.IsWhollyRead() && file.CountProductLists() < 2)
        DeleteFileW(file.GetPath().c_str());
}

std::string AddFileToDelete(std::string wininit, const std::string& shortPath)
{
    if (!wininit.empty() && !wininit.ends_with('\n'))
        wininit += "\r\n";
    // Behind the last entry of the section, which ends at an empty line or at the next section.
    std::size_t insertion = std::string::npos;
    for (std::size_t start = 0; start < wininit.size();)
    {
        const std::size_t end = wininit.find('\n', start);
        std::string_view line(wininit.data() + start, end - start);
        if (line.ends_with('\r'))
            line.remove_suffix(1);
        if (insertion != std::string::npos && (line.empty() || line.starts_with('[')))
            break;
        start = end + 1;
        if (insertion != std::string::npos || line == "[rename]")
            insertion = start;
    }
    if (insertion == std::string::npos)
    {
        wininit += "[rename]\r\n";
        insertion = wininit.size();
    }
    return wininit.insert(insertion, "NUL=" + shortPath + "\r\n");
}
