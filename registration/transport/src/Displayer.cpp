#include "registration/transport/Displayer.h"

#include <utility>

TextDisplayer g_log;

void Displayer::Write(const wchar_t* text, std::size_t length, bool lineEnd)
{
    if (!m_enabled)
        return;
    if (m_delay > 0 && m_lastWrite != 0)
    {
        const ULONGLONG due = m_lastWrite + m_delay * 100;
        for (ULONGLONG now = GetTickCount64(); now < due; now = GetTickCount64())
            // A plain Sleep may keep what has been drawn from the screen.
            MsgWaitForMultipleObjects(0, nullptr, FALSE, static_cast<DWORD>(due - now), 0);
    }
    if (m_replaceMode)
        Clear();
    Output(text, length);
    if (lineEnd && !m_replaceMode)
        Output(L"\r\n", 2);
    m_lastWrite = GetTickCount64();
}

void Displayer::WriteString(const std::wstring& text, bool lineEnd)
{
    Write(text.data(), text.size(), lineEnd);
}

void Displayer::WriteText(const wchar_t* text, bool lineEnd)
{
    Write(text, wcslen(text), lineEnd);
}

void Displayer::WriteChar(wchar_t character)
{
    if (m_enabled)
        Output(&character, 1);
}

void Displayer::WriteNumber(int value)
{
    WriteString(std::to_wstring(value), true);
}

bool Displayer::SetReplaceMode(bool on)
{
    return std::exchange(m_replaceMode, on);
}

bool Displayer::SetEnabled(bool on)
{
    return std::exchange(m_enabled, on);
}

DWORD Displayer::WriteLastError()
{
    const DWORD error = GetLastError();
    wchar_t text[512];
    const DWORD length =
        FormatMessageW(FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS, nullptr, error,
                       MAKELANGID(LANG_NEUTRAL, SUBLANG_DEFAULT), text, std::size(text), nullptr);
    Write(text, length, true);
    return error;
}

std::int16_t Displayer::SetDelay(std::int16_t tenths)
{
    return std::exchange(m_delay, tenths);
}

void DialogStaticDisplayer::Clear()
{
    Output(L"", 0);
}

void DialogStaticDisplayer::Output(const wchar_t* text, std::size_t length)
{
    const HWND control = m_dialog && m_controlId != 0 ? GetDlgItem(m_dialog, m_controlId) : nullptr;
    if (control)
        SetWindowTextW(control, std::wstring(text, length).c_str());
}

void TextDisplayer::Clear()
{
    if (IsEnabled() && Target())
        SetWindowTextW(Target(), L"");
}

void TextDisplayer::Attach(HWND dialog, std::int16_t controlId)
{
    m_dialog = dialog;
    m_controlId = controlId;
}

void TextDisplayer::SetWindow(HWND edit)
{
    m_edit = edit;
}

HWND TextDisplayer::Target() const
{
    return m_dialog && m_controlId != 0 ? GetDlgItem(m_dialog, m_controlId) : m_edit;
}

void TextDisplayer::Output(const wchar_t* text, std::size_t length)
{
    const HWND target = Target();
    if (!IsEnabled() || !target)
        return;
    const auto moveToEnd = [target]
    {
        const int end = GetWindowTextLengthW(target);
        SendMessageW(target, EM_SETSEL, end, end);
        SendMessageW(target, EM_SCROLLCARET, 0, 0);
    };
    moveToEnd();
    const std::wstring terminated(text, length);
    SendMessageW(target, EM_REPLACESEL, FALSE, reinterpret_cast<LPARAM>(terminated.c_str()));
    moveToEnd();
}

FileDisplayer::~FileDisplayer()
{
    if (m_file)
        std::fclose(m_file);
}

void FileDisplayer::Reopen(const wchar_t* fileName)
{
    if (m_file)
        std::fclose(m_file);
    m_file = _wfopen(fileName, L"wb");
}

void FileDisplayer::Output(const wchar_t* text, std::size_t length)
{
    if (!m_file)
        return;
    std::fwrite(text, sizeof(wchar_t), length, m_file);
    std::fflush(m_file);
}
