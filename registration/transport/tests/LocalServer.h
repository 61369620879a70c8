#pragma once

#include "registration/transport/WinInet.h"

#include <string>

// local_server.py beside this file, running as long as the object exists.
class LocalServer
{
public:
    LocalServer();
    ~LocalServer();

    // http://localhost:PORT and the path.
    std::wstring Url(const wchar_t* path) const;
    INTERNET_PORT Port() const { return m_port; }
    INTERNET_PORT TlsPort() const { return m_tlsPort; }       // only tells "TLS" or "no TLS", then hangs up
    INTERNET_PORT ClosedPort() const { return m_closedPort; } // where nobody listens, nor can begin to

    // Waits for the next thing that the server tells: the words of one request, separated by tabs.
    std::wstring NextLine();

private:
    std::uintptr_t m_control; // socket
    std::string m_received;
    INTERNET_PORT m_port = 0;
    INTERNET_PORT m_tlsPort = 0;
    INTERNET_PORT m_closedPort = 0;
};

// A connection of WinINet to a port of this machine, closed at the end.
class LocalConnection
{
public:
    explicit LocalConnection(INTERNET_PORT port);
    ~LocalConnection();
    operator HINTERNET() const { return m_connection; }

private:
    HINTERNET m_session;
    HINTERNET m_connection;
};
