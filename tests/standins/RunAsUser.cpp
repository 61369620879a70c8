// Starts a program without the rights of an administrator, waits for it and ends with its exit code:
//
//   RunAsUser COMMAND LINE

#include "appkit/CommandLine.h"

#include <cstdio>

int WINAPI WinMain(HINSTANCE, HINSTANCE, LPSTR, int)
{
    HANDLE own = nullptr;
    HANDLE restricted = nullptr;
    // Filled in by CreateWellKnownSid below; until then only its address is used.
    BYTE administrators[SECURITY_MAX_SID_SIZE];
    DWORD size = sizeof administrators;
    // The group stays in the token, but from then on only counts where access is denied, not where
    // it is granted.
    SID_AND_ATTRIBUTES disabled = { administrators, 0 };
    // A copy of its own, as CreateProcess functions may write into the command line.
    std::wstring commandLine = CommandLineArguments();
    STARTUPINFOW startup = { sizeof startup };
    PROCESS_INFORMATION process;
    DWORD exitCode;
    // Each step needs the result of the one before. The first that fails ends the chain, so
    // GetLastError still tells of it.
    if (!OpenProcessToken(GetCurrentProcess(), TOKEN_ALL_ACCESS, &own) ||
        !CreateWellKnownSid(WinBuiltinAdministratorsSid, nullptr, administrators, &size) ||
        !CreateRestrictedToken(own, 0, 1, &disabled, 0, nullptr, 0, nullptr, &restricted) ||
        !CreateProcessAsUserW(restricted, nullptr, commandLine.data(), nullptr, nullptr, FALSE, 0, nullptr,
                              nullptr, &startup, &process) ||
        WaitForSingleObject(process.hProcess, INFINITE) != WAIT_OBJECT_0 ||
        !GetExitCodeProcess(process.hProcess, &exitCode))
    {
        fprintf(stderr, "RunAsUser: error %lu\n", GetLastError());
        return 255;
    }
    return static_cast<int>(exitCode);
}
