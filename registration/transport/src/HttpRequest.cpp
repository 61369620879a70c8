#include "registration/transport/HttpRequest.h"

HttpRequest::HttpRequest(HINTERNET connection, const wchar_t* verb, const std::wstring& path,
                         const wchar_t** acceptedTypes, DWORD flags)
{
    if (LoadWinInet())
        m_handle = g_winInet.HttpOpenRequestW(connection, verb, path.c_str(), nullptr, nullptr, acceptedTypes,
                                              flags, 0);
}

void HttpRequest::Close()
{
    if (const HINTERNET handle = m_handle.exchange(nullptr))
        CloseInternetHandle(handle);
}

bool HttpRequest::Send(const std::wstring& headers, const std::string& body)
{
    return m_handle &&
           g_winInet.HttpSendRequestW(m_handle, headers.c_str(), static_cast<DWORD>(headers.size()),
                                      const_cast<char*>(body.data()), static_cast<DWORD>(body.size()));
}

bool HttpRequest::QueryNumber(DWORD what, DWORD& number) const
{
    number = 0;
    DWORD size = sizeof number;
    return m_handle &&
           g_winInet.HttpQueryInfoW(m_handle, what | HTTP_QUERY_FLAG_NUMBER, &number, &size, nullptr);
}

bool HttpRequest::Read(std::string& bytes, std::size_t size) const
{
    bytes.resize(size);
    std::size_t position = 0;
    while (position < size)
    {
        DWORD read = 0;
        if (!m_handle || !g_winInet.InternetReadFile(m_handle, bytes.data() + position,
                                                     static_cast<DWORD>(size - position), &read))
            return false;
        if (read == 0)
            break;
        position += read;
    }
    bytes.resize(position);
    return true;
}
