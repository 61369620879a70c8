#include "registration/transport/ServerConnection.h"

#include "registration/fields/StringTables.h"
#include "registration/transport/Displayer.h"

#include <utility>

ServerConnection::ServerConnection(Displayer* displayer, FourCharCode textTable, int question)
    : m_pDisplayer(displayer), m_textTable(textTable), m_question(question)
{
    LoadWinInet();
}

void ServerConnection::ShowStatusText(const wchar_t* defaultText, int index)
{
    ShowStatus(StringTableMgr::GetText(defaultText, index, m_textTable));
}

void ServerConnection::ShowStatus(const std::wstring& text)
{
    g_log.WriteString(text, true);
    if (m_pDisplayer)
        m_pDisplayer->WriteString(text, true);
}

void ServerConnection::Close()
{
    for (HINTERNET* handle : { &m_connection, &m_session })
        if (*handle)
            CloseInternetHandle(std::exchange(*handle, nullptr));
}

bool ServerConnection::OpenSession()
{
    ShowStatusText(L"Checking for Internet connection.", 1);
    if (!LoadWinInet() || !GoOnline() || g_winInet.InternetAttemptConnect(0) != ERROR_SUCCESS)
    {
        ShowStatusText(L"Unable to open an Internet connection.", 2);
        return false;
    }
    Close();
    ShowStatusText(L"Attempting to connect to Internet.", 3);
    m_session = g_winInet.InternetOpenW(L"Enrolla", INTERNET_OPEN_TYPE_PRECONFIG, nullptr, nullptr, 0);
    return m_session != nullptr;
}

bool ServerConnection::GoOnline()
{
    if (!IsUserOffline())
        return true;
    const std::wstring question =
        StringTableMgr::GetText(L"To complete your registration, your computer needs to go online.\n\n"
                                L"Do you want to connect to the Internet?",
                                m_question, m_textTable);
    if (MessageBoxW(GetActiveWindow(), question.c_str(), L"Question", MB_YESNO | MB_ICONQUESTION) != IDYES)
        return false;
    INTERNET_CONNECTED_INFO info = { INTERNET_STATE_CONNECTED, 0 };
    return g_winInet.InternetSetOptionW(nullptr, INTERNET_OPTION_CONNECTED_STATE, &info, sizeof info);
}

bool ServerConnection::ConnectTo(const std::wstring& host, INTERNET_PORT port)
{
    m_connection = g_winInet.InternetConnectW(m_session, host.c_str(), port, nullptr, nullptr,
                                              INTERNET_SERVICE_HTTP, 0, 0);
    return m_connection != nullptr;
}
