#include "installer/InstallLog.h"

#include "appkit/Text.h"

#include <utility>

namespace
{
constexpr size_t MaxLineLength = 511; // line end included
constexpr const wchar_t* Ruler = L"****************************************\r\n";

std::wstring StampedLine(const std::wstring& text)
{
    SYSTEMTIME now;
    GetLocalTime(&now);
    const std::wstring line =
        Format(L"%02d:%02d:%02d  %s", now.wHour, now.wMinute, now.wSecond, text.c_str());
    return line.substr(0, MaxLineLength - 2) + L"\r\n";
}
}

void InstallLog::Open(const std::wstring& path, bool isOn)
{
    if (!isOn)
    {
        if (m_file != INVALID_HANDLE_VALUE)
            CloseHandle(std::exchange(m_file, INVALID_HANDLE_VALUE));
        return;
    }
    if (m_file != INVALID_HANDLE_VALUE)
        return;
    m_file = CreateFileW(path.c_str(), GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE,
                         nullptr, CREATE_ALWAYS, FILE_ATTRIBUTE_NORMAL | FILE_FLAG_WRITE_THROUGH, nullptr);
    WriteRaw(L"\xFEFF" + (Ruler + StampedLine(L"Started OrvoSetup logging")) + Ruler + L"\r\n");
}

void InstallLog::Write(const std::wstring& text)
{
    WriteRaw(StampedLine(text));
}

void InstallLog::Flush()
{
    if (m_file != INVALID_HANDLE_VALUE)
        FlushFileBuffers(m_file);
}

void InstallLog::Close()
{
    WriteRaw(L"\r\n" + (Ruler + StampedLine(L"Stopping OrvoSetup logging")) + Ruler);
    Open({}, false);
}

void InstallLog::WriteRaw(const std::wstring& text)
{
    DWORD written;
    if (m_file != INVALID_HANDLE_VALUE)
        WriteFile(m_file, text.data(), static_cast<DWORD>(text.size() * sizeof(wchar_t)), &written, nullptr);
}
