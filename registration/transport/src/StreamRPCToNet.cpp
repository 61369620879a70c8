#include "registration/transport/StreamRPCToNet.h"

#include "appkit/Application.h"
#include "appkit/Backgrounder.h"
#include "appkit/Text.h"
#include "appkit/Window.h"
#include "registration/fields/TextEncodings.h"
#include "registration/transport/HttpRequest.h"
#include "registration/transport/Servers.h"
#include "registration/transport/XmlRpcCall.h"

#include <utility>

namespace
{
constexpr wchar_t ServerVersion[] = L"/2"; // the last part of its path
constexpr std::size_t MaxRedirectLength = 499;

// A request for the file that names the server. The thread that waits for it may outlive its use.
struct Redirect
{
    Redirect(HINTERNET session, const WebUrl& url)
        : m_connection(g_winInet.InternetConnectW(session, url.m_host.c_str(), url.m_port, nullptr, nullptr,
                                                  INTERNET_SERVICE_HTTP, 0, 0)),
          m_request(m_connection, L"GET", url.m_path, nullptr,
                    INTERNET_FLAG_RELOAD | INTERNET_FLAG_KEEP_CONNECTION |
                        (url.m_isSecure ? INTERNET_FLAG_SECURE : 0))
    {
    }
    ~Redirect() { Close(); }

    void Close()
    {
        m_request.Close();
        if (m_connection)
            CloseInternetHandle(std::exchange(m_connection, nullptr));
    }

    HINTERNET m_connection;
    HttpRequest m_request;
    DWORD m_error = ERROR_SUCCESS;
    bool m_isRead = false;
    std::string m_content;
};

// Null when the file cannot be had.
std::shared_ptr<Redirect> OpenRedirect(HINTERNET session, const std::wstring& address)
{
    const std::optional<WebUrl> url = SplitUrl(address);
    if (!url)
        return nullptr;
    const auto redirect = std::make_shared<Redirect>(session, *url);
    for (;;)
    {
        const bool isDone = RunInBackground(
            [redirect] { redirect->m_error = redirect->m_request.Send() ? ERROR_SUCCESS : GetLastError(); });
        DWORD status;
        if (!isDone || !redirect->m_request.QueryNumber(HTTP_QUERY_STATUS_CODE, status) || status == 0)
        {
            redirect->Close();
            return nullptr;
        }
        if (status != HTTP_STATUS_PROXY_AUTH_REQ)
            return status < 300 ? redirect : nullptr;

        const Window* const main = Application::Current() ? Application::Current()->MainWindow() : nullptr;
        constexpr DWORD flags = FLAGS_ERROR_UI_FILTER_FOR_ERRORS | FLAGS_ERROR_UI_FLAGS_GENERATE_DATA |
                                FLAGS_ERROR_UI_FLAGS_CHANGE_OPTIONS;
        if (g_winInet.InternetErrorDlg(main ? main->Handle() : GetDesktopWindow(),
                                       redirect->m_request.Handle(), redirect->m_error, flags,
                                       nullptr) != ERROR_INTERNET_FORCE_RETRY)
            return nullptr;
    }
}
}

bool StreamRPCToNet::Connect(const std::wstring& redirectUrl)
{
    if (!OpenSession())
        return false;
    const std::optional<std::wstring> address = GetServerUrl(redirectUrl);
    if (!address)
    {
        ShowStatusText(L"Unable to connect to site.", 4);
        Close();
        return false;
    }
    const std::optional<WebUrl> url = SplitUrl(*address);
    if (!url || (!address->starts_with(L"http://") && !address->starts_with(L"https://")) ||
        url->m_path.empty())
    {
        ShowStatusText(L"Bad URL.", 9);
        Close();
        return false;
    }
    m_path = url->m_path + ServerVersion;
    m_isSecure = url->m_isSecure;
    if (g_isCancelled || !ConnectTo(url->m_host, url->m_port))
    {
        Close();
        return false;
    }
    return true;
}

std::optional<std::wstring> StreamRPCToNet::GetServerUrl(const std::wstring& redirectUrl)
{
    std::shared_ptr<Redirect> redirect = OpenRedirect(m_session, redirectUrl);
    if (!redirect && !g_isCancelled)
        redirect = OpenRedirect(m_session, GetServers().m_redirect);

    std::wstring url;
    if (redirect)
    {
        if (!RunInBackground(
                [redirect]
                { redirect->m_isRead = redirect->m_request.Read(redirect->m_content, MaxRedirectLength); }) ||
            !redirect->m_isRead)
        {
            redirect->Close();
            return {};
        }
        url = Widen(redirect->m_content);
    }
    if (url.empty())
        url = GetServers().m_registration;
    return TrimTrailingBlanks(url);
}

bool StreamRPCToNet::SendRegistration(const std::wstring& registration)
{
    constexpr std::wstring_view productTag = L"PROD:";
    const std::size_t product = registration.find(productTag);
    XmlRpcCall call(m_connection, m_path, L"sendRegistration", m_isSecure);
    call.AddBase64Param(product == registration.npos ? L""
                                                     : registration.substr(product + productTag.size(), 4));
    call.AddBase64Param(registration);
    // An answer without a value comes from a network's log-in page, not from the registration server.
    if (!call.Call(true) || call.GetErrorCode() != 0)
        return false;
    call.GetStringResult(m_result);
    return true;
}
