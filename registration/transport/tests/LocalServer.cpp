#include <winsock2.h>

#include "registration/transport/tests/LocalServer.h"

#include "appkit/Text.h"

#include <gtest/gtest.h>

LocalServer::LocalServer()
{
    WSADATA data;
    WSAStartup(MAKEWORD(2, 2), &data);
    const SOCKET listener = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address = { AF_INET, 0, { { { 127, 0, 0, 1 } } } };
    int size = sizeof address;
    bind(listener, reinterpret_cast<sockaddr*>(&address), size);
    listen(listener, 1);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);

    // The script is a program of the system outside, which the Z: drive shows.
    wchar_t program[MAX_PATH];
    GetModuleFileNameW(nullptr, program, MAX_PATH);
    std::wstring script = program;
    for (int folder = 0; folder < 4; ++folder) // build/x86_64/bin/RegistrationTests.exe
        script.erase(script.rfind(L'\\'));
    script = script.substr(2) + L"/registration/transport/tests/local_server.py";
    for (wchar_t& c : script)
        if (c == L'\\')
            c = L'/';
    std::wstring command =
        Format(L"Z:\\usr\\bin\\python3 \"%s\" %d", script.c_str(), ntohs(address.sin_port));
    STARTUPINFOW startup = { sizeof startup };
    PROCESS_INFORMATION process = {};
    if (!CreateProcessW(nullptr, command.data(), nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup,
                        &process))
        ADD_FAILURE() << "cannot start " << Narrow(command);
    m_control = accept(listener, nullptr, nullptr);
    closesocket(listener);
    const DWORD patience = 60000; // in milliseconds
    setsockopt(m_control, SOL_SOCKET, SO_RCVTIMEO, reinterpret_cast<const char*>(&patience), sizeof patience);
    EXPECT_EQ(swscanf(NextLine().c_str(), L"%hu %hu %hu", &m_port, &m_tlsPort, &m_closedPort), 3);
}

LocalServer::~LocalServer()
{
    closesocket(m_control);
    WSACleanup();
}

std::wstring LocalServer::Url(const wchar_t* path) const
{
    return Format(L"http://localhost:%d%s", m_port, path);
}

std::wstring LocalServer::NextLine()
{
    std::size_t end;
    while ((end = m_received.find('\n')) == std::string::npos)
    {
        char buffer[4096];
        const int count = recv(m_control, buffer, sizeof buffer, 0);
        if (count <= 0)
        {
            ADD_FAILURE() << "the server tells nothing";
            return {};
        }
        m_received.append(buffer, count);
    }
    const std::wstring line = Widen(std::string_view(m_received).substr(0, end), CP_UTF8);
    m_received.erase(0, end + 1);
    return line;
}

LocalConnection::LocalConnection(INTERNET_PORT port)
{
    LoadWinInet();
    m_session = g_winInet.InternetOpenW(L"Enrolla", INTERNET_OPEN_TYPE_DIRECT, nullptr, nullptr, 0);
    m_connection = g_winInet.InternetConnectW(m_session, L"localhost", port, nullptr, nullptr,
                                              INTERNET_SERVICE_HTTP, 0, 0);
}

LocalConnection::~LocalConnection()
{
    CloseInternetHandle(m_connection);
    CloseInternetHandle(m_session);
}
