#include "registration/fields/LangCode.h"
#include "registration/fields/ProductKey.h"
#include "registration/fields/RegNumberMaker.h"
#include "registration/fields/RegStatus.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{
std::string Bytes(std::uint64_t value, std::size_t size)
{
    return std::string(reinterpret_cast<const char*>(&value), size);
}
}

TEST(RegStatus, RemindsWhenTheTimeHasCome)
{
    EXPECT_FALSE(IsReminderDue());
    OpenProductKey("TEST", "REMD", L"0116", L"Reminder");
    RegistryKey& key = GetRegisteredProduct().m_key;

    std::tm written{
        .tm_min = 5, .tm_hour = 14, .tm_mday = 15, .tm_mon = 11, .tm_year = 108, .tm_isdst = -1
    };
    WriteRegStatus(L'L', std::mktime(&written));
    EXPECT_EQ(ReadRegistryValue(HKEY_CURRENT_USER,
                                L"Software\\Trellwick\\Enrolla\\TEST\\REMD\\Reminder\\0116\\RegStatus", 0),
              L"L 0812151405");
    key.DeleteValue(L"RemindTime");
    EXPECT_FALSE(IsReminderDue());

    const std::uint64_t now = std::time(nullptr);
    const struct
    {
        wchar_t letter;
        RegistryKey::Value time;
        bool isDue;
    } cases[] = {
        { L'L', { REG_QWORD, Bytes(now - 1, 8) }, true },
        { L'L', { REG_DWORD, Bytes(now - 1, 4) }, true },
        { L'L', { REG_QWORD, Bytes(now + 60, 8) }, false },
        { L'R', { REG_QWORD, Bytes(now - 1, 8) }, false },
        { L'L', { REG_BINARY, Bytes(now - 1, 8) }, false },
        { L'L', { REG_DWORD, Bytes(now - 1, 2) }, false },
        { L'L', { REG_QWORD, Bytes(now << 32, 8) }, false },
    };
    for (const auto& c : cases)
    {
        WriteRegStatus(c.letter);
        key.SetValue(L"RemindTime", c.time);
        EXPECT_EQ(IsReminderDue(), c.isDue) << &c - cases;
    }
}

TEST(RegStatus, ReadsRegistryValuesAsText)
{
    OpenProductKey("TEST", "READ", L"1", L"Values");
    RegistryKey& key = GetRegisteredProduct().m_key;
    const std::wstring path = GetRegisteredProduct().m_keyPath + L'\\';
    key.SetDword(L"Number", 255);
    key.SetValue(L"Big", { REG_DWORD_BIG_ENDIAN, "\x80\0\0\1"s });
    key.SetValue(L"Odd", { REG_BINARY, "a\0b"s });
    EXPECT_EQ(ReadRegistryValue(HKEY_CURRENT_USER, path + L"Number", 0), L"255");
    EXPECT_EQ(ReadRegistryValue(HKEY_CURRENT_USER, path + L"Number", 1), L"0x000000FF");
    EXPECT_EQ(ReadRegistryValue(HKEY_CURRENT_USER, path + L"Big", 1), L"0x80000001");
    EXPECT_EQ(ReadRegistryValue(HKEY_CURRENT_USER, path + L"Odd", 0), L"a");
    EXPECT_EQ(ReadRegistryValue(HKEY_CURRENT_USER, path + L"None", 0), std::nullopt);
    EXPECT_EQ(ReadRegistryValue(HKEY_CURRENT_USER, L"None", 0), std::nullopt);
}

TEST(RegStatus, VersionHeadersNameTheLanguage)
{
    SetInterfaceLanguage(LangCode(L"FRB"));
    FieldList headers;
    headers.SetField("PROD", L"0000");
    SetVersionHeaders(headers);
    EXPECT_NE(headers.GetValue("PROD"), L"0000");
    EXPECT_EQ(headers.GetValue("VRST"), L"0116 (FR)");
    EXPECT_EQ(headers.GetValue("RCVR"), L"WS00B60");
}

TEST(RegStatus, EncodesChosenFieldsWithAKey)
{
    FieldList fields;
    fields.SetField("FNAM", L"A");
    fields.SetField("LNAM", L"B\x0416");
    const struct
    {
        FieldCode code;
        const wchar_t* encoded;
    } cases[] = {
        { { L" FNAM  NONE LNAM ", 2, L"aab" }, L"202300C5" }, // 0x41 + 2 * 0x42
        { { L"FNAM", 4, L"aaaa" },
          L"20414141"
          L"0161" }, // 0x41 + (2 + 3 + 4) * 0x20
        { { L"LNAM", 2, L"aa" },
          L"23477"
          L"086E" }, // one character of 16 bits
        { { L"FNAM", 4, L"aaa" }, L"" },
        { { L"FNA", 1, L"aaa" }, L"" },
        { { L"FNAM", 0, L"aaa" }, L"" },
    };
    for (const auto& c : cases)
        EXPECT_EQ(EncodeFields(c.code, fields), c.encoded) << c.code.m_tags;
}

TEST(RegNumberMaker, CountsSecondsSince1998)
{
    std::tm date{ .tm_mday = 1, .tm_mon = 0, .tm_year = 98, .tm_isdst = -1 };
    const std::time_t epoch = std::mktime(&date);
    for (const wchar_t mode : { L'A', L'Z', L'C' })
    {
        RegNumberMaker maker(epoch + 86400);
        EXPECT_TRUE(maker.Check());
        maker.SetMode(mode);
        EXPECT_FALSE(maker.Check());
        const std::wstring number = maker.GetNumber(epoch + 86400 + 1005);
        EXPECT_EQ(number.substr(0, 10), L"0000864000");
        EXPECT_EQ(number.size(), 13u);
        if (mode != L'C')
        {
            EXPECT_EQ(number.substr(9), L"0005");
        }
        EXPECT_EQ(maker.GetNumber(), number);
        EXPECT_TRUE(maker.Check());
    }

    RegNumberMaker maker(epoch);
    maker.SetMode(L'A');
    maker.SetTexts(std::wstring(45, L'p'), std::wstring(40, L's'));
    EXPECT_EQ(maker.GetNumber(epoch), std::wstring(40, L'p') + L"0000000000");
}

TEST(RegNumberMaker, KeepsTheNumberOfAnEarlierRun)
{
    FieldList headers;
    FieldList product;
    FieldList fields;
    RegNumberMaker first;
    EXPECT_FALSE(SetupRegNumber(first, headers, fields, &product));
    EXPECT_EQ(fields.GetValue("SRNM"), L"");

    headers.SetField("snCR", L"A");
    headers.SetField("snPR", L"EU-");
    EXPECT_TRUE(SetupRegNumber(first, headers, fields, &product));
    const std::wstring number = product.GetValue("SRNM");
    EXPECT_EQ(number.size(), 16u);
    EXPECT_EQ(fields.GetValue("SRNM"), number);

    headers.SetField("snCR", L"M");
    RegNumberMaker second(0);
    FieldList later;
    EXPECT_TRUE(SetupRegNumber(second, headers, later, &product));
    EXPECT_EQ(later.GetValue("SRNM"), number);
    EXPECT_TRUE(second.Check());
}
