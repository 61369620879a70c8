#pragma once

#include "installer/InstallLog.h"

// Starts a program and waits for its end. False when it cannot be started or waited for. Give it a full
// path (SystemProgram for those of Windows): the setup runs with an administrator's rights.
bool RunAndWait(const std::wstring& program, const std::wstring& folder, const std::wstring& arguments,
                DWORD& exitCode);

// Whether more processes of this name run than allowed. One that is just ending gets 1.5 s to do so.
bool IsProgramRunning(const std::wstring& name, int allowedCount);

// Whether a program runs beside which the product must not be installed: the product's registry key lists
// them.
bool IsSuppressedProgramRunning(const std::wstring& studio, const std::wstring& game, InstallLog& log);

// Whether this process has the rights of an administrator, not only its user.
bool IsUserAdmin();

// Whether this is a 32-bit process on 64-bit Windows.
bool IsWow64();

// Keeps a second copy of a program from running, as long as the object lives.
class NamedMutex
{
public:
    explicit NamedMutex(const std::wstring& name);
    NamedMutex(const NamedMutex&) = delete;
    ~NamedMutex();

    // Another process had it first.
    bool Existed() const { return m_existed; }

private:
    HANDLE m_handle;
    bool m_existed;
};
