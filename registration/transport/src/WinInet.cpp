#include "registration/transport/WinInet.h"

#include "appkit/Backgrounder.h"

#include <algorithm>
#include <memory>
#include <mutex>
#include <thread>

WinInetFunctions g_winInet;

namespace
{
template<class Function>
bool Bind(HMODULE library, Function& function, const char* name)
{
    function = reinterpret_cast<Function>(reinterpret_cast<void*>(GetProcAddress(library, name)));
    return function != nullptr;
}

DWORD WINAPI WaitForHandlesToClose(void*)
{
    for (;;)
        SleepEx(INFINITE, TRUE);
}

void CALLBACK CloseNow(ULONG_PTR handle)
{
    g_winInet.InternetCloseHandle(reinterpret_cast<HINTERNET>(handle));
}
}

bool LoadWinInet()
{
    static std::mutex s_mutex;
    static bool s_isAvailable = false;

    const std::lock_guard lock(s_mutex);
    if (s_isAvailable)
        return true;
    const HMODULE library = LoadLibraryW(L"WININET");
    if (!library)
        return false;

    WinInetFunctions found;
#define BIND(name) Bind(library, found.name, #name)
    s_isAvailable = BIND(InternetAttemptConnect) && BIND(InternetCloseHandle) && BIND(InternetReadFile) &&
                    BIND(InternetOpenUrlW) && BIND(InternetGetConnectedState) && BIND(InternetSetOptionW) &&
                    BIND(InternetQueryOptionW) && BIND(InternetOpenW) && BIND(InternetSetStatusCallback) &&
                    BIND(HttpQueryInfoW) && BIND(InternetConnectW) && BIND(HttpOpenRequestW) &&
                    BIND(HttpSendRequestW) && BIND(InternetGoOnline) && BIND(InternetErrorDlg) &&
                    BIND(InternetCrackUrlW);
#undef BIND
    if (s_isAvailable)
        g_winInet = found;
    else
        FreeLibrary(library);
    return s_isAvailable;
}

void CloseInternetHandle(HINTERNET handle)
{
    static const HANDLE s_thread = CreateThread(nullptr, 0, WaitForHandlesToClose, nullptr, 0, nullptr);
    QueueUserAPC(CloseNow, s_thread, reinterpret_cast<ULONG_PTR>(handle));
}

bool IsUserOffline()
{
    if (!LoadWinInet())
        return false;
    DWORD state = 0;
    DWORD size = sizeof state;
    return g_winInet.InternetQueryOptionW(nullptr, INTERNET_OPTION_CONNECTED_STATE, &state, &size) &&
           (state & INTERNET_STATE_DISCONNECTED_BY_USER);
}

std::optional<WebUrl> SplitUrl(const std::wstring& url)
{
    std::wstring host(url.size() + 1, L'\0');
    std::wstring path(url.size() + 1, L'\0');
    URL_COMPONENTSW parts = { sizeof parts };
    parts.lpszHostName = host.data();
    parts.dwHostNameLength = static_cast<DWORD>(host.size());
    parts.lpszUrlPath = path.data();
    parts.dwUrlPathLength = static_cast<DWORD>(path.size());
    if (!LoadWinInet() || !g_winInet.InternetCrackUrlW(url.c_str(), 0, 0, &parts) ||
        (parts.nScheme != INTERNET_SCHEME_HTTP && parts.nScheme != INTERNET_SCHEME_HTTPS))
        return {};
    const bool isSecure = parts.nScheme == INTERNET_SCHEME_HTTPS;
    const INTERNET_PORT usualPort = isSecure ? INTERNET_DEFAULT_HTTPS_PORT : INTERNET_DEFAULT_HTTP_PORT;
    return WebUrl{ isSecure, host.c_str(), parts.nPort ? parts.nPort : usualPort, path.c_str() };
}

static bool IsLoopback(const std::wstring& host)
{
    if (host.starts_with(L"127.")) // as numbers only: a name may begin like that too
        return host.find_first_not_of(L"0123456789.") == host.npos && std::ranges::count(host, L'.') == 3;
    return _wcsicmp(host.c_str(), L"localhost") == 0 || host == L"::1" || host == L"[::1]";
}

std::optional<WebUrl> SplitConfidentialUrl(const std::wstring& url)
{
    const std::optional<WebUrl> parts = SplitUrl(url);
    return parts && (parts->m_isSecure || IsLoopback(parts->m_host)) ? parts : std::nullopt;
}

bool WaitForFlag(HANDLE flag)
{
    constexpr DWORD TickMilliseconds = 100; // how often the status dialog's icon may change
    for (;;)
    {
        if (Backgrounder::Pump())
            return WaitForSingleObject(flag, 0) == WAIT_OBJECT_0;
        if (MsgWaitForMultipleObjectsEx(1, &flag, TickMilliseconds, QS_ALLINPUT, MWMO_INPUTAVAILABLE) ==
            WAIT_OBJECT_0)
            return true;
    }
}

bool RunInBackground(std::function<void()> work)
{
    if (Backgrounder::Pump()) // nobody has looked while the status lines before were to be read
        return false;
    const std::shared_ptr<void> done(CreateEventW(nullptr, TRUE, FALSE, nullptr), CloseHandle);
    std::thread(
        [work = std::move(work), done]() mutable
        {
            work();
            work = nullptr; // before the waiting thread goes on: it may end the program
            SetEvent(done.get());
        })
        .detach();
    return WaitForFlag(done.get());
}
