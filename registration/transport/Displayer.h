#pragma once

#include <cstdint>
#include <cstdio>
#include <string>
#include <windows.h>

// A sink for lines of progress and log text. Window thread only.
class Displayer
{
public:
    virtual ~Displayer() = default;

    virtual void Clear() = 0;

    // Waits first when the line before it has not yet stood for the set delay; no messages are handled then.
    void Write(const wchar_t* text, std::size_t length, bool lineEnd);
    void WriteString(const std::wstring& text, bool lineEnd);
    void WriteText(const wchar_t* text, bool lineEnd);

    // At once: without delay, replacing or line end.
    void WriteChar(wchar_t character);

    void WriteNumber(int value);

    // These three return the setting before. In replace mode each line takes the place of the one before it.
    bool SetReplaceMode(bool on);
    bool SetEnabled(bool on);

    // Writes the system's text for the thread's last error, and returns that error.
    DWORD WriteLastError();

    // The least time between two lines, in tenths of a second.
    std::int16_t SetDelay(std::int16_t tenths);

protected:
    virtual void Output(const wchar_t* text, std::size_t length) = 0;

    bool IsEnabled() const { return m_enabled; }

private:
    bool m_enabled = true;
    bool m_replaceMode = false;
    std::int16_t m_delay = 0;
    ULONGLONG m_lastWrite = 0; // in milliseconds; 0 before the first line
};

// Shows the latest text in one control of a dialog; does nothing while there is no such control.
class DialogStaticDisplayer : public Displayer
{
public:
    DialogStaticDisplayer() = default;
    DialogStaticDisplayer(HWND dialog, int controlId) : m_dialog(dialog), m_controlId(controlId) {}

    void Clear() override;

protected:
    void Output(const wchar_t* text, std::size_t length) override;

private:
    HWND m_dialog = nullptr;
    int m_controlId = 0;
};

// Collects a running log in an edit control.
class TextDisplayer : public Displayer
{
public:
    void Clear() override;

    // A control of a dialog goes before a window of its own.
    void Attach(HWND dialog, std::int16_t controlId);
    void SetWindow(HWND edit);
    HWND GetWindow() const { return m_edit; }

protected:
    void Output(const wchar_t* text, std::size_t length) override;

private:
    HWND Target() const;

    HWND m_edit = nullptr;
    HWND m_dialog = nullptr;
    std::int16_t m_controlId = 0;
};

// The program's log: the status lines of all Internet transports. They show once it has an edit control.
extern TextDisplayer g_log;

// Writes UTF-16 code units to a file, without a byte-order mark, and flushes after each text.
class FileDisplayer : public Displayer
{
public:
    FileDisplayer() = default;
    explicit FileDisplayer(const wchar_t* fileName) { Reopen(fileName); }
    ~FileDisplayer() override;
    FileDisplayer(const FileDisplayer&) = delete;
    FileDisplayer& operator=(const FileDisplayer&) = delete;

    void Clear() override {}

    // Replaces a file of that name.
    void Reopen(const wchar_t* fileName);

protected:
    void Output(const wchar_t* text, std::size_t length) override;

private:
    std::FILE* m_file = nullptr;
};
