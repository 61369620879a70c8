#pragma once

#include "registration/transport/WinInet.h"

#include <atomic>
#include <string>

// One HTTP request, closed with the object. Send and Read block; while another thread is in them, Close makes
// them fail.
class HttpRequest
{
public:
    HttpRequest() = default;
    HttpRequest(HINTERNET connection, const wchar_t* verb, const std::wstring& path,
                const wchar_t** acceptedTypes, DWORD flags);
    ~HttpRequest() { Close(); }
    HttpRequest(const HttpRequest&) = delete;
    HttpRequest& operator=(const HttpRequest&) = delete;

    HINTERNET Handle() const { return m_handle; }
    void Close();

    bool Send(const std::wstring& headers = {}, const std::string& body = {});

    // A number from the answer's headers (HTTP_QUERY_STATUS_CODE). False, and 0, when there is none.
    bool QueryNumber(DWORD what, DWORD& number) const;

    // Reads up to `size` bytes, fewer only at the end of the answer. False when reading fails.
    bool Read(std::string& bytes, std::size_t size) const;

private:
    std::atomic<HINTERNET> m_handle = nullptr;
};
