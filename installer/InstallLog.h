#pragma once

#include <string>
#include <windows.h>

// The setup program's log of steps, in UTF-16 with the time on every line. Written through to the disk: after
// a forced restart it still holds everything up to the last step. While it is off, nothing happens.
class InstallLog
{
public:
    InstallLog() = default;
    InstallLog(const InstallLog&) = delete;
    InstallLog& operator=(const InstallLog&) = delete;
    ~InstallLog() { Close(); }

    // Replaces an existing file. Where it cannot be created, the program runs on without a log.
    void Open(const std::wstring& path, bool isOn);

    void Write(const std::wstring& text);
    void Flush();
    void Close();

private:
    void WriteRaw(const std::wstring& text);

    HANDLE m_file = INVALID_HANDLE_VALUE;
};
