#pragma once

#include <functional>
#include <optional>
#include <string>
#include <windows.h>
#include <wininet.h>

// The functions of WININET.DLL that Internet users of the wizard need. It is bound at run time, so that the
// wizard starts on machines without it.
struct WinInetFunctions
{
    decltype(&::InternetAttemptConnect) InternetAttemptConnect;
    decltype(&::InternetCloseHandle) InternetCloseHandle;
    decltype(&::InternetReadFile) InternetReadFile;
    decltype(&::InternetOpenUrlW) InternetOpenUrlW;
    decltype(&::InternetGetConnectedState) InternetGetConnectedState;
    decltype(&::InternetSetOptionW) InternetSetOptionW;
    decltype(&::InternetQueryOptionW) InternetQueryOptionW;
    decltype(&::InternetOpenW) InternetOpenW;
    decltype(&::InternetSetStatusCallback) InternetSetStatusCallback;
    decltype(&::HttpQueryInfoW) HttpQueryInfoW;
    decltype(&::InternetConnectW) InternetConnectW;
    decltype(&::HttpOpenRequestW) HttpOpenRequestW;
    decltype(&::HttpSendRequestW) HttpSendRequestW;
    decltype(&::InternetGoOnline) InternetGoOnline;
    decltype(&::InternetErrorDlg) InternetErrorDlg;
    decltype(&::InternetCrackUrlW) InternetCrackUrlW;
};

// All null until LoadWinInet has answered true. Sessions are opened in synchronous mode.
extern WinInetFunctions g_winInet;

// False when the library or one of its functions is missing; the next call then tries again. Any thread.
bool LoadWinInet();

// Every handle is closed by this, in the order of the calls but later: the library may first read what is
// left of an answer, and that need not end. Any thread.
void CloseInternetHandle(HINTERNET handle);

// Whether the user has told Windows to stay off the Internet.
bool IsUserOffline();

struct WebUrl
{
    bool m_isSecure; // https
    std::wstring m_host;
    INTERNET_PORT m_port;
    std::wstring m_path; // with the query
};

// No value for anything but a complete http or https address.
std::optional<WebUrl> SplitUrl(const std::wstring& url);

// The same for passwords and page scripts: http only to this machine.
std::optional<WebUrl> SplitConfidentialUrl(const std::wstring& url);

// Waits for the event while the window thread handles its messages. False as soon as the user cancels, unless
// it has come by then: what a server has done is not undone by a cancel.
bool WaitForFlag(HANDLE flag);

// Runs `work`, which may block, on a thread of its own, and waits as above. Does not begin after a cancel.
// After a later one (false) the work still goes on, so it must own all that it uses.
bool RunInBackground(std::function<void()> work);
