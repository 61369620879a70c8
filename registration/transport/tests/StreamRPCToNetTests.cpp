#include "appkit/Backgrounder.h"
#include "appkit/Text.h"
#include "registration/transport/Displayer.h"
#include "registration/transport/Servers.h"
#include "registration/transport/StreamRPCToNet.h"
#include "registration/transport/Timer.h"
#include "registration/transport/tests/LocalServer.h"
#include "tests/support/MessageBoxAnswers.h"

#include <gtest/gtest.h>

namespace
{
// Collects the status lines.
class Lines : public Displayer
{
public:
    void Clear() override {}
    std::wstring m_text;

protected:
    void Output(const wchar_t* text, std::size_t length) override { m_text.append(text, length); }
};

// WinINet with some functions replaced, for one test.
class ReplacedWinInet
{
public:
    ReplacedWinInet()
    {
        LoadWinInet();
        m_real = g_winInet;
    }
    ~ReplacedWinInet() { g_winInet = m_real; }

private:
    WinInetFunctions m_real;
};

constexpr wchar_t Checking[] = L"Checking for Internet connection.\r\n";
constexpr wchar_t Attempting[] = L"Attempting to connect to Internet.\r\n";
constexpr wchar_t Registration[] = L"EMAL:a@b\tPROD:QV2X\tLNAM:\x0416\t";
}

TEST(StreamRPCToNet, SendsTheProductCodeAndAllFieldsToTheServerOfTheRedirectFile)
{
    LocalServer server;
    Lines lines;
    StreamRPCToNet transport(&lines);
    ASSERT_TRUE(transport.Connect(server.Url(L"/server.rpc")));
    EXPECT_EQ(lines.m_text, std::wstring(Checking) + Attempting);
    EXPECT_TRUE(transport.SendRegistration(Registration));
    EXPECT_EQ(transport.GetResult(), L"NewThanks:http://localhost/thanks?id=%u");
    EXPECT_EQ(server.NextLine(), L"GET\t/server.rpc");
    EXPECT_EQ(server.NextLine(),
              std::wstring(L"/xmlrpc/2\ttext/xml\t-\tsendRegistration\tQV2X\t") + Registration);
}

TEST(StreamRPCToNet, FindsTheServerOrSaysWhyNot)
{
    LocalServer server;
    GetServers().m_redirect = server.Url(L"/gone.rpc");
    GetServers().m_registration = server.Url(L"/fallback ");
    const struct
    {
        std::wstring redirectUrl;
        std::wstring requests;
        const wchar_t* lastLine;
    } cases[] = {
        { server.Url(L"/empty.rpc"), L"GET\t/empty.rpc|/fallback/2|", nullptr },
        { server.Url(L"/missing.rpc"), L"GET\t/missing.rpc|GET\t/gone.rpc|/fallback/2|", nullptr },
        { L"", L"GET\t/gone.rpc|/fallback/2|", nullptr },
        { L"http://localhost:1/", L"GET\t/gone.rpc|/fallback/2|", nullptr },
        { server.Url(L"/ftp.rpc"), L"GET\t/ftp.rpc|", L"Bad URL.\r\n" },
        { server.Url(L"/nopath.rpc"), L"GET\t/nopath.rpc|", L"Bad URL.\r\n" },
        { server.Url(L"/login.rpc"), L"GET\t/login.rpc|", L"Bad URL.\r\n" },
        { Format(L"https://localhost:%d/server.rpc", server.TlsPort()), L"TLS|GET\t/gone.rpc|/fallback/2|",
          nullptr },
        { server.Url(L"/tls.rpc"), L"GET\t/tls.rpc|TLS|", nullptr },
    };
    for (const auto& c : cases)
    {
        Lines lines;
        StreamRPCToNet transport(&lines);
        EXPECT_EQ(transport.Connect(c.redirectUrl), !c.lastLine) << Narrow(c.redirectUrl);
        EXPECT_EQ(lines.m_text, std::wstring(Checking) + Attempting + (c.lastLine ? c.lastLine : L""));
        if (!c.lastLine)
            transport.SendRegistration(Registration);
        std::wstring requests;
        while (requests.size() < c.requests.size())
        {
            std::wstring line = server.NextLine();
            if (line.starts_with(L"/"))
                line.erase(line.find(L'\t'));
            if (!requests.ends_with(line + L"|")) // WinINet may try TLS more than once
                requests += line + L"|";
        }
        EXPECT_EQ(requests, c.requests);
    }
}

TEST(StreamRPCToNet, OnlyAnAnswerOfTheServerCountsAsRegistered)
{
    LocalServer server;
    GetServers().m_redirect = L"";
    const struct
    {
        const wchar_t* path;
        bool isSent;
    } cases[] = {
        { L"/xmlrpc", true },  { L"/html?", false },    { L"/redirect?", false },
        { L"/error?", false }, { L"/shorter?", false },
    };
    for (const auto& c : cases)
    {
        GetServers().m_registration = server.Url(c.path);
        StreamRPCToNet transport(nullptr);
        ASSERT_TRUE(transport.Connect(L""));
        EXPECT_EQ(transport.SendRegistration(Registration), c.isSent) << Narrow(c.path);
        EXPECT_EQ(transport.GetResult().empty(), !c.isSent);
    }
}

TEST(StreamRPCToNet, CancelEndsTheSearchForTheServer)
{
    LocalServer server;
    SetTimer(nullptr, 0, 100,
             [](HWND, UINT, UINT_PTR timer, DWORD)
             {
                 KillTimer(nullptr, timer);
                 g_isCancelled = true;
             });
    const Timer timer;
    StreamRPCToNet transport(nullptr);
    EXPECT_FALSE(transport.Connect(server.Url(L"/silent")));
    EXPECT_LT(timer.ElapsedHundredths(), 3000); // the server is silent for twice as long
    g_isCancelled = false;
}

TEST(StreamRPCToNet, AsksBeforeItGoesOnline)
{
    static bool s_isOffline;
    const ReplacedWinInet restored;
    g_winInet.InternetQueryOptionW = [](HINTERNET, DWORD, void* state, DWORD*) -> BOOL
    {
        *static_cast<DWORD*>(state) =
            s_isOffline ? INTERNET_STATE_DISCONNECTED_BY_USER : INTERNET_STATE_CONNECTED;
        return TRUE;
    };
    g_winInet.InternetSetOptionW = [](HINTERNET, DWORD option, void* info, DWORD) -> BOOL
    {
        EXPECT_EQ(option, DWORD{ INTERNET_OPTION_CONNECTED_STATE });
        s_isOffline =
            static_cast<INTERNET_CONNECTED_INFO*>(info)->dwConnectedState != INTERNET_STATE_CONNECTED;
        return TRUE;
    };
    LocalServer server;
    for (const int answer : { IDYES, IDNO })
    {
        s_isOffline = true;
        MessageBoxAnswers boxes({ answer });
        Lines lines;
        StreamRPCToNet transport(&lines);
        EXPECT_EQ(transport.Connect(server.Url(L"/server.rpc")), answer == IDYES);
        EXPECT_EQ(boxes.m_captions, std::vector<std::wstring>{ L"Question" });
        EXPECT_EQ(boxes.m_texts, std::vector<std::wstring>{
                                     L"To complete your registration, your computer needs to go online.\n\n"
                                     L"Do you want to connect to the Internet?" });
        EXPECT_EQ(lines.m_text,
                  Checking + std::wstring(answer == IDYES ? Attempting
                                                          : L"Unable to open an Internet connection.\r\n"));
    }
}

TEST(StreamRPCToNet, AsksTheProxyAgainAfterItsDialog)
{
    static int s_dialogs;
    LocalServer server;
    const ReplacedWinInet restored;
    g_winInet.InternetErrorDlg = [](HWND, HINTERNET, DWORD, DWORD flags, void**) -> DWORD
    {
        EXPECT_EQ(flags, 7u);
        return ++s_dialogs < 3 ? ERROR_INTERNET_FORCE_RETRY : ERROR_CANCELLED;
    };
    GetServers().m_redirect = L"";
    GetServers().m_registration = server.Url(L"/fallback");
    StreamRPCToNet transport(nullptr);
    EXPECT_TRUE(transport.Connect(server.Url(L"/proxy")));
    EXPECT_EQ(s_dialogs, 3);
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(server.NextLine(), L"GET\t/proxy");
}

TEST(Servers, OnlyWebAddressesCountAsSuch)
{
    const struct
    {
        const wchar_t* address;
        bool isWeb;
    } cases[] = {
        { L"http://localhost/a", true }, { L"HTTPS://x", true },       { L"http:/", false },
        { L"C:\\a.exe", false },         { L"file://http://", false }, { L"", false },
    };
    for (const auto& c : cases)
        EXPECT_EQ(IsWebAddress(c.address), c.isWeb) << Narrow(c.address);
}
