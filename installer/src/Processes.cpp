#include "installer/Processes.h"

#include "appkit/Registry.h"

#include <tlhelp32.h>

bool RunAndWait(const std::wstring& program, const std::wstring& folder, const std::wstring& arguments,
                DWORD& exitCode)
{
    constexpr size_t MaxCommandLine = 1299;
    exitCode = 0xFFFFFFFF;
    // Without quotes Windows would try the parts of a path with blanks: "C:\Program.exe" first.
    const bool needsQuotes = program.find(L' ') != program.npos && !program.starts_with(L'"');
    std::wstring commandLine = (needsQuotes ? L'"' + program + L'"' : program) + L' ' + arguments;
    if (commandLine.size() > MaxCommandLine)
        return false;

    STARTUPINFOW startup = { sizeof startup };
    PROCESS_INFORMATION process;
    if (!CreateProcessW(nullptr, commandLine.data(), nullptr, nullptr, FALSE, 0, nullptr,
                        folder.empty() ? nullptr : folder.c_str(), &startup, &process))
        return false;
    const bool hasEnded = WaitForSingleObject(process.hProcess, INFINITE) == WAIT_OBJECT_0 &&
                          GetExitCodeProcess(process.hProcess, &exitCode);
    CloseHandle(process.hThread);
    CloseHandle(process.hProcess);
    return hasEnded;
}

static int CountProcesses(const std::wstring& name)
{
    const HANDLE snapshot = CreateToolhelp32Snapshot(TH32CS_SNAPPROCESS, 0);
    if (snapshot == INVALID_HANDLE_VALUE)
        return 0;
    int count = 0;
    PROCESSENTRY32W entry = { sizeof entry };
    for (BOOL isEntry = Process32FirstW(snapshot, &entry); isEntry;
         isEntry = Process32NextW(snapshot, &entry))
    {
        const wchar_t* const backslash = wcsrchr(entry.szExeFile, L'\\');
        count += _wcsicmp(backslash ? backslash + 1 : entry.szExeFile, name.c_str()) == 0;
    }
    CloseHandle(snapshot);
    return count;
}

bool IsProgramRunning(const std::wstring& name, int allowedCount)
{
    for (int look = 1; CountProcesses(name) > allowedCount; ++look)
    {
        if (look == 4)
            return true;
        Sleep(500);
    }
    return false;
}

bool IsSuppressedProgramRunning(const std::wstring& studio, const std::wstring& game, InstallLog& log)
{
    constexpr size_t MaxListSize = 519; // in bytes, with the terminator; the product writes no longer list
    const auto list = RegistryKey::Open(HKEY_LOCAL_MACHINE, L"SOFTWARE\\" + studio + L'\\' + game)
                          .GetString(L"Suppression Exe");
    if (!list || (list->size() + 1) * sizeof(wchar_t) > MaxListSize)
        return false;
    for (size_t start = 0; start <= list->size();)
    {
        const size_t end = std::min(list->find(L',', start), list->size());
        const std::wstring name = list->substr(start, end - start);
        if (IsProgramRunning(name, 0))
        {
            log.Write(L"Program '" + name + L"' is running!");
            return true;
        }
        start = end + 1;
    }
    return false;
}

bool IsUserAdmin()
{
    BYTE sid[SECURITY_MAX_SID_SIZE];
    DWORD size = sizeof sid;
    BOOL isMember = FALSE;
    return CreateWellKnownSid(WinBuiltinAdministratorsSid, nullptr, sid, &size) &&
           CheckTokenMembership(nullptr, sid, &isMember) && isMember;
}

bool IsWow64()
{
    // Windows XP before its second service pack lacks the function.
    const auto isWow64Process = reinterpret_cast<BOOL(WINAPI*)(HANDLE, BOOL*)>(
        reinterpret_cast<void*>(GetProcAddress(GetModuleHandleW(L"kernel32"), "IsWow64Process")));
    BOOL isWow64 = FALSE;
    return isWow64Process && isWow64Process(GetCurrentProcess(), &isWow64) && isWow64;
}

NamedMutex::NamedMutex(const std::wstring& name)
{
    m_handle = CreateMutexW(nullptr, TRUE, name.c_str());
    m_existed = GetLastError() == ERROR_ALREADY_EXISTS || GetLastError() == ERROR_ACCESS_DENIED;
}

NamedMutex::~NamedMutex()
{
    if (!m_existed && m_handle)
        ReleaseMutex(m_handle);
    if (m_handle)
        CloseHandle(m_handle);
}
