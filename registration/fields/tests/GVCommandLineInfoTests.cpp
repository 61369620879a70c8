/*
 * Parses command lines and checks where each argument goes: product fields to the FieldList handed
 * to the constructor, and the language, flags, switches, registered parameters and file name to
 * the object itself. The text form of the parameters is also parsed again to show that values
 * survive the trip.
 */
#include "registration/fields/GVCommandLineInfo.h"

#include <gtest/gtest.h>

TEST(GVCommandLineInfo, SortsArguments)
{
    FieldList headers;
    GVCommandLineInfo info(headers);
    EXPECT_EQ(info.GetLanguage(), LangCode(L"???"));
    // Must come before Parse: /server is kept because its name was registered, in whatever case,
    // while /other is dropped.
    info.RegisterParameter(L"Server");
    info.Parse(
        L"\"C:\\Program Files\\Joinwell.exe\" /MFGR=\"0100\" -VERS=2.0 /PROD=M001 /NOTE==abc= /RgVr=1 "
        L"/language=deutsch /Language=x /FLAGS=\"a b\" /REMIND /RegStatus /EMAL= /server=Local /other=1 "
        L"file.txt");

    std::wstring fields;
    headers.WriteTagged(fields, L' ');
    // The '=' signs around "abc" are taken off, and the empty EMAL adds no field.
    EXPECT_EQ(fields, L"MFGR:0100 VERS:2.0 NOTE:abc RgVr:1 ");
    EXPECT_EQ(info.GetParameterText(), L"/MFGR=\"0100\" /VERS=\"2.0\" /NOTE=\"abc\" /RgVr=\"1\"");
    // "deutsch" is cut to three letters, and the second language argument does not replace the
    // first.
    EXPECT_EQ(info.GetLanguage(), LangCode(L"deu"));
    EXPECT_EQ(info.GetFlags(), L"a b");
    EXPECT_EQ(info.GetSwitches(),
              (std::vector<int>{ GVCommandLineInfo::Remind, GVCommandLineInfo::RegStatus }));
    EXPECT_EQ(info.GetParameters(), (std::map<std::wstring, std::wstring>{ { L"server", L"Local" } }));
    EXPECT_EQ(info.FileName(), L"file.txt");
}

TEST(GVCommandLineInfo, EmptyLanguageWasGiven)
{
    FieldList headers;
    GVCommandLineInfo info(headers);
    info.Parse(L"Joinwell.exe /language=");
    EXPECT_EQ(info.GetLanguage(), LangCode(L""));
}

// The reminder's shortcut is written from this text, whatever the product is called.
TEST(GVCommandLineInfo, ParameterTextReadsBackUnchanged)
{
    // Quotes, backslashes before a closing quote and outer '=' signs are the characters that
    // quoting could lose. The last value must not turn into a switch.
    for (const std::wstring value : { L"The \"Game\"", L"C:\\Games\\", L"\\\\\"", L"==x=", L"a\\b /REMIND" })
    {
        FieldList headers;
        headers.SetField("WHPR", value);
        GVCommandLineInfo first(headers);
        first.ParseParam(L"WHPR==" + value + L"=", true, true);

        FieldList again;
        GVCommandLineInfo second(again);
        second.Parse((L"Joinwell.exe " + first.GetParameterText()).c_str());
        EXPECT_EQ(again.GetValue("WHPR"), value);
        EXPECT_TRUE(second.GetSwitches().empty());
    }
}

TEST(LangCode, HasUpToThreeLettersAndMayStandForAnother)
{
    EXPECT_EQ(GetInterfaceLanguage().Text(), L"EN");
    // Letters after the third are ignored, but a shorter code stays different.
    EXPECT_EQ(LangCode(L"FRBx"), LangCode(L"FRB"));
    EXPECT_NE(LangCode(L"FR"), LangCode(L"FRB"));
    EXPECT_EQ(LangCode().Text(), L"???");
    LangCode::AddMapping(LangCode(L"CHS"), LangCode(L"ZH"));
    EXPECT_EQ(LangCode::Map(LangCode(L"CHS")).Text(), L"ZH");
    EXPECT_EQ(LangCode::Map(LangCode(L"DEU")).Text(), L"DEU");
    EXPECT_EQ(GetUserLanguage().Text().size(), 3u);
}
