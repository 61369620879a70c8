#pragma once

#include "registration/fields/FourCharCode.h"
#include "registration/transport/WinInet.h"

#include <string>

class Displayer;

// What the Internet transports have in common: going online, a session with a connection to one server, and
// status lines. Window thread only.
class ServerConnection
{
public:
    ServerConnection(const ServerConnection&) = delete;
    ServerConnection& operator=(const ServerConnection&) = delete;

    // Writes an entry of the transport's string table, or the default text when the script lacks it.
    void ShowStatusText(const wchar_t* defaultText, int index);
    void ShowStatus(const std::wstring& text);

    void Close();

protected:
    // The displayer stays the caller's and may be null. Entries 1 to 3 of the string table are the status
    // lines of OpenSession, the entry `question` asks whether to go online.
    ServerConnection(Displayer* displayer, FourCharCode textTable, int question);
    ~ServerConnection() { Close(); }

    // False when there is no way to the Internet, or the user wants none.
    bool OpenSession();

    // Nothing is sent yet.
    bool ConnectTo(const std::wstring& host, INTERNET_PORT port);

    HINTERNET m_session = nullptr;
    HINTERNET m_connection = nullptr;

private:
    bool GoOnline();

    Displayer* m_pDisplayer;
    FourCharCode m_textTable;
    int m_question;
};
