#include "appkit/Text.h"
#include "registration/transport/HubwellClient.h"
#include "registration/transport/WinInet.h"
#include "registration/transport/tests/LocalServer.h"

#include <gtest/gtest.h>

namespace
{
std::wstring AsText(const FieldList& fields)
{
    std::wstring text;
    fields.WriteTagged(text, L' ');
    return text;
}
}

TEST(HubwellClient, LooksUpAccounts)
{
    // The local service answers by the name in the address.
    const struct
    {
        const wchar_t* email;
        const wchar_t* fields;
    } cases[] = {
        { L"full@x", L"BDOB:1990-03-07 PLNG:DE CTRY:DE NEMA:1 YSNL:0 HBID:4711 " },
        { L"sparse@x", L"BDOB: PLNG:EN CTRY:FR NEMA:0 YSNL:0 HBID:4712 " },
        { L"INVALID_PASSWORD@x", L"EROR:Incorrect password. " },
        { L"NO_SUCH_USER@x", L"EROR:No such user. " },
        { L"Locked until Monday.@x", L"EROR:Locked until Monday. " },
        { L"broken@x", L"" },
    };
    LocalServer server;
    HubwellClient client(nullptr, server.Url(L"/hubwell/hubwellProxy.cgi"));
    ASSERT_TRUE(client.Connect());
    for (const auto& c : cases)
    {
        EXPECT_EQ(AsText(client.GetUserInfo(c.email, L"a&b<c")), c.fields);
        EXPECT_EQ(server.NextLine(),
                  Format(L"/hubwell/hubwellProxy.cgi\ttext/xml\tCfkzgfrqw-Srcdbir\tgetUserInfo\t%s\ta&b<c",
                         c.email));
    }
}

TEST(HubwellClient, CreatesAccounts)
{
    LocalServer server;
    HubwellClient client(nullptr, server.Url(L"/hubwell"));
    ASSERT_TRUE(client.Connect());
    FieldList fields;
    for (const auto& [tag, value] :
         std::initializer_list<std::pair<FourCharCode, const wchar_t*>>{ { "EMAL", L"new@x" },
                                                                         { "PASS", L"secret" },
                                                                         { "NEMA", L"1" },
                                                                         { "YSNL", L"yes" },
                                                                         { "CTRY", L"DE" },
                                                                         { "PLNG", L"DE" },
                                                                         { "BDOB", L"3/7/1990" } })
        fields.SetField(tag, value);
    EXPECT_EQ(AsText(client.CreateUser(fields)), L"HBID:4713 ");
    EXPECT_EQ(server.NextLine(),
              L"/hubwell\ttext/xml\tCfkzgfrqw-Srcdbir\tcreateUser\temail=new@x,password=secret,"
              L"dob=1990-03-07,country=DE,language=DE,globalOptin=true,thirdPartyOptin=false");

    fields.SetField("EMAL", L"VALIDATION_FAILED: DUPLICATE_VALUE in email@x");
    EXPECT_EQ(AsText(client.CreateUser(fields)), L"EROR:The email address you specified is already taken. ");
    fields.SetField("EMAL", L"broken@x");
    EXPECT_EQ(AsText(client.CreateUser(fields)), L"");
}

TEST(HubwellClient, AnUnusableAnswerGivesNoFields)
{
    LocalServer server;
    for (const wchar_t* path : { L"/html", L"/error", L"/nothing" })
    {
        HubwellClient client(nullptr, server.Url(path));
        ASSERT_TRUE(client.Connect());
        EXPECT_TRUE(client.GetUserInfo(L"full@x", L"").IsEmpty()) << Narrow(path);
        EXPECT_TRUE(client.CreateUser({}).IsEmpty()) << Narrow(path);
    }
    EXPECT_FALSE(HubwellClient(nullptr, L"nonsense").Connect());
}

TEST(HubwellClient, SpeaksInTheClearOnlyToThisMachine)
{
    const std::pair<const wchar_t*, bool> cases[] = {
        { L"https://accounts.example/proxy", true },
        { L"http://LocalHost:8080/proxy", true },
        { L"http://127.0.0.1/proxy", true },
        { L"http://accounts.example/proxy", false },
        { L"http://127.0.0.1.example/proxy", false },
        { L"http://localhost.example/proxy", false },
        { L"http://localhost@accounts.example/proxy", false },
    };
    for (const auto& [url, isAccepted] : cases)
        EXPECT_EQ(SplitConfidentialUrl(url).has_value(), isAccepted) << url;
    EXPECT_FALSE(HubwellClient(nullptr, L"http://accounts.example/proxy").Connect());
}
