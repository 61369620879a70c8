#include "appkit/Backgrounder.h"
#include "registration/transport/Timer.h"
#include "registration/transport/XmlRpcCall.h"
#include "registration/transport/tests/LocalServer.h"

#include <gtest/gtest.h>
#include <thread>
#include <xmlrpc.h>

TEST(XmlRpcCall, SendsParametersInOrderAndEscaped)
{
    LocalServer server;
    const LocalConnection connection(server.Port());
    XmlRpcCall call(connection, L"/xmlrpc?a=b", L"echo", false);
    call.AddStringParam(L"a<b>&\"\x0416\"");
    call.AddBase64Param(std::wstring(100, L'\x00e9'));
    call.AddIntParam(-374);
    const XMLRPC_VALUE account = XMLRPC_CreateVector(nullptr, xmlrpc_vector_struct);
    XMLRPC_VectorAppendString(account, "email", "a@b", 0);
    XMLRPC_VectorAppendString(account, "country", "DE", 0);
    call.AddValueParam(account);
    call.SetHeader(L"Hubwell-RequestorID", L"first");
    call.SetHeader(L"Hubwell-RequestorID", L"second");
    call.SetHeader(L"X-Empty", L"");
    EXPECT_TRUE(call.Call(true));
    EXPECT_EQ(call.GetErrorCode(), 0);
    EXPECT_EQ(server.NextLine(), L"/xmlrpc?a=b\ttext/xml\tsecond\techo\ta<b>&\"\x0416\"\t" +
                                     std::wstring(100, L'\x00e9') + L"\t-374\temail=a@b,country=DE");

    std::wstring text;
    EXPECT_TRUE(call.GetStringResult(text));
    EXPECT_EQ(text, L"a<b>&\"\x0416\"");
}

TEST(XmlRpcCall, ResultsAnswerOnlyForTheirType)
{
    LocalServer server;
    const LocalConnection connection(server.Port());
    const auto results = [](const XmlRpcCall& call)
    {
        std::wstring text = L"-";
        int number = -1;
        std::string bytes = "-";
        std::map<std::wstring, std::wstring> members;
        const int types = call.GetStringResult(text) | call.GetIntResult(number) << 1 |
                          call.GetBase64Result(bytes) << 2 | call.GetStructResult(members) << 3;
        return std::tuple(types, text, number, bytes, members);
    };
    using Members = std::map<std::wstring, std::wstring>;

    XmlRpcCall number(connection, L"/", L"echo", false);
    number.AddIntParam(12);
    EXPECT_TRUE(number.Call(true));
    EXPECT_EQ(results(number), std::tuple(2, L"-", 12, "-", Members()));

    XmlRpcCall bytes(connection, L"/", L"echo", false);
    bytes.AddBase64Param(L"a\x0416");
    EXPECT_TRUE(bytes.Call(true));
    EXPECT_EQ(results(bytes), std::tuple(4, L"-", -1, "a\xD0\x96", Members()));

    // Characters that do not belong there are passed over.
    XmlRpcCall foreignText(connection, L"/foreign", L"echo", false);
    foreignText.AddIntParam(0);
    EXPECT_TRUE(foreignText.Call(true));
    EXPECT_EQ(results(foreignText), std::tuple(4, L"-", -1, "abc", Members()));

    XmlRpcCall member(connection, L"/", L"member", false);
    EXPECT_TRUE(member.Call(true));
    EXPECT_EQ(results(member),
              std::tuple(8, L"-", -1, "-", Members({ { L"name", L"Zo\x00eb" }, { L"age", L"" } })));

    XmlRpcCall fault(connection, L"/", L"fault", false);
    EXPECT_FALSE(fault.Call(true));
    EXPECT_EQ(fault.GetErrorCode(), 100);
    EXPECT_EQ(fault.GetErrorText(), L"NO_SUCH_USER");
    EXPECT_EQ(results(fault), std::tuple(8, L"-", -1, "-", Members()));
}

TEST(XmlRpcCall, NamesWhatIsWrongWithAServer)
{
    const struct
    {
        const wchar_t* path;
        bool isOk;
        int code;
        const wchar_t* text;
    } cases[] = {
        { L"/longer", true, 0, L"" },
        { L"/html", true, -3, L"Invalid server response" },
        { L"/xhtml", true, -3, L"Invalid server response" },
        { L"/novalue", true, -3, L"Invalid server response" },
        { L"/deep", true, -3, L"Invalid server response" },
        { L"/many", true, -3, L"Invalid server response" },
        { L"/attributes", true, -3, L"Invalid server response" },
        { L"/entities", true, -3, L"Invalid server response" },
        { L"/badfault", false, -3, L"Invalid server response" },
        { L"/nothing", false, -3, L"Empty response from server" },
        { L"/redirect", false, -2, L"Invalid return code 302 from server" },
        { L"/error", false, -2, L"Invalid return code 500 from server" },
        { L"/shorter", false, -2, L"Unable to read response from server" },
        { L"/huge", false, -2, L"Invalid Content-Length from server" },
        { L"/large", false, -2, L"Invalid Content-Length from server" },
    };
    LocalServer server;
    const LocalConnection connection(server.Port());
    for (const bool isWindowThread : { true, false })
        for (const auto& c : cases)
        {
            XmlRpcCall call(connection, c.path, L"echo", false);
            call.AddStringParam(L"x");
            EXPECT_EQ(call.Call(isWindowThread), c.isOk) << c.path;
            EXPECT_EQ(call.GetErrorCode(), c.code) << c.path;
            EXPECT_EQ(call.GetErrorText(), c.text) << c.path;
        }
}

TEST(XmlRpcCall, ClosedPortAndMissingConnectionEndAtOnce)
{
    const LocalServer server;
    const LocalConnection connection(server.ClosedPort());
    for (const HINTERNET handle : { HINTERNET(connection), HINTERNET() })
    {
        XmlRpcCall call(handle, L"/", L"echo", false);
        EXPECT_FALSE(call.Call(true));
        EXPECT_EQ(call.GetErrorCode(), -2);
        EXPECT_EQ(call.GetErrorText(), L"Unable to send request");
    }
}

TEST(XmlRpcCall, SendsNothingAfterACancel)
{
    LocalServer server;
    const LocalConnection connection(server.Port());
    for (const bool isCancelled : { true, false })
    {
        g_isCancelled = isCancelled;
        XmlRpcCall call(connection, isCancelled ? L"/cancelled" : L"/sent", L"member", false);
        EXPECT_EQ(call.Call(true), !isCancelled);
    }
    EXPECT_TRUE(server.NextLine().starts_with(L"/sent"));
}

// The user has an account, or is registered, whatever he wants by then.
TEST(XmlRpcCall, AnswerCountsThatComesWithACancel)
{
    LocalServer server;
    const LocalConnection connection(server.Port());
    const UINT_PTR cancel = SetTimer(nullptr, 0, 10,
                                     [](HWND, UINT, UINT_PTR timer, DWORD)
                                     {
                                         KillTimer(nullptr, timer);
                                         g_isCancelled = true;
                                         Sleep(2000); // "Cancelled." stands as well
                                     });
    XmlRpcCall call(connection, L"/", L"member", false);
    EXPECT_TRUE(call.Call(true));
    KillTimer(nullptr, cancel);
    g_isCancelled = false;
}

TEST(XmlRpcCall, CancelEndsTheCallWhateverTheServerDoes)
{
    const std::pair<const wchar_t*, const wchar_t*> cases[] = {
        { L"/silent", L"Cancelled by user." },
        { L"/dripping", L"Cancelled by user." },
        { L"/endless", L"Invalid Content-Length from server" }, // and goes on all the same
    };
    LocalServer server;
    for (const auto& [path, error] : cases)
    {
        const Timer timer;
        const UINT_PTR cancel =
            SetTimer(nullptr, 0, 200, [](HWND, UINT, UINT_PTR, DWORD) { g_isCancelled = true; });
        {
            const LocalConnection connection(server.Port());
            XmlRpcCall call(connection, path, L"member", false);
            EXPECT_FALSE(call.Call(true));
            EXPECT_EQ(call.GetErrorCode(), -2);
            EXPECT_EQ(call.GetErrorText(), error);
        }
        EXPECT_LT(timer.ElapsedHundredths(), 1000) << path; // the server has as much again to say
        KillTimer(nullptr, cancel);
        g_isCancelled = false;
    }
}
