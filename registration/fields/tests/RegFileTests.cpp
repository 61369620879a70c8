/*
 * Compares the registration file byte by byte with what RegFile writes and reads, then damages,
 * locks or deletes it to see what survives. A record starts with its type and its size, two bytes
 * each with the low byte first, and the size includes these four. StoreFields and MergeIntoMain
 * collect fields for Write, while ReadExistingFields fills the lists from the file and decides
 * whether Write may replace it. The tests use real files in the data folder, so each prepares its
 * own.
 */
#include "registration/fields/RegFile.h"

#include "appkit/Files.h"

#include <gtest/gtest.h>
#include <windows.h>

using namespace std::string_literals;

namespace
{
std::wstring MakeFile(const std::wstring& name, std::string_view bytes)
{
    const std::wstring path = GetDataFolder() + L'\\' + name;
    // A file that an earlier run left read-only could not be overwritten.
    SetFileAttributesW(path.c_str(), FILE_ATTRIBUTE_NORMAL);
    EXPECT_TRUE(WriteWholeFile(path, bytes));
    return path;
}
}

TEST(RegFile, WritesItsRecords)
{
    DeleteFileW((GetDataFolder() + L"\\Written.dat").c_str());
    RegFile file(L"Written.dat");
    EXPECT_EQ(ReadWholeFile(file.GetPath()), "");

    FieldList headers;
    headers.SetField("MFGR", L"M001");
    headers.SetField("PROD", L"P001");
    headers.SetField("PASV", L"secret");
    // The password fields and the value of 40000 characters must be missing from the file. CITY
    // does not fit the single-byte form and is written as a type 6 record in UTF-16.
    FieldList presets;
    presets.SetField("LNAM", L"M\x00fcller");
    presets.SetField("PASS", L"secret");
    presets.SetField("CITY", L"\x0416");
    presets.SetField("LONG", std::wstring(40000, L'x'));
    file.StoreFields(headers);
    file.StoreFields(presets); // names no product
    file.MergeIntoMain(presets);
    ASSERT_TRUE(file.Write());
    // Sizes can be checked by hand: MFGR takes 4 + 4 + 4 = 12 bytes, 0x0c. Types 3 and 4 enclose
    // the fields of one product, and the merged fields follow outside.
    EXPECT_EQ(ReadWholeFile(file.GetPath()), "\2\0\6\0\0\1"
                                             "\5\0\x18\0P001\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
                                             "\3\0\x0c\0M001P001"
                                             "\1\0\x0c\0MFGRM001"
                                             "\1\0\x0c\0PRODP001"
                                             "\4\0\4\0"
                                             "\1\0\x0e\0LNAMM\xfcller"
                                             "\6\0\x0a\0CITY\x16\4"s);
}

TEST(RegFile, ReadsEveryProductAndSkipsUnknownRecords)
{
    std::string bytes = "\5\0\x18\0P002\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
                        "\3\0\x0c\0M001P001\1\0\x0c\0SRNM1111\4\0\4\0"
                        "\3\0\x0c\0M001P002\1\0\x0c\0SRNM2222\4\0\4\0"
                        "\1\0\x0d\0LNAMM\xfc"
                        "ler\x09\0\6\0??\1\0\x0e\0PASSsecret"s;
    // 10000 records of 8 bytes put CITY beyond the first 65535 bytes, so a reader with a 16-bit
    // offset or a small buffer would miss it.
    for (int i = 0; i < 10000; ++i)
        bytes += "\1\0\x08\0FILL"s;
    bytes += "\6\0\x0a\0CITY\x16\4"s;
    // The last record claims 32 bytes but has only 11, so it is left out.
    MakeFile(L"Read.dat", bytes + "\1\0\x20\0CUT_off"s);

    RegFile file(L"Read.dat");
    file.ReadExistingFields();
    EXPECT_EQ(file.GetMainList().GetValue("LNAM"), L"M\x00fcler");
    EXPECT_EQ(file.GetMainList().GetValue("CITY"), L"\x0416");
    EXPECT_EQ(file.GetMainList().Find("PASS"), nullptr);
    EXPECT_EQ(file.GetMainList().Find("CUT_"), nullptr);
    EXPECT_EQ(file.CountProductLists(), 2);
    EXPECT_EQ(file.GetPrefsList("M001", "P001").GetValue("SRNM"), L"1111");
    // The type 5 record names P002, so the file's own product matches only after the second list
    // is asked for. Asking for known products adds no lists.
    EXPECT_FALSE(file.IsSameProduct());
    EXPECT_EQ(file.GetPrefsList("M001", "P002").GetValue("SRNM"), L"2222");
    EXPECT_TRUE(file.IsSameProduct());
    EXPECT_EQ(file.CountProductLists(), 2);
}

TEST(RegFile, EndsAtADamagedRecord)
{
    // In order: a size of 0, a size beyond the end of the file, a header cut in half, a field too
    // short for its tag and a product record without codes. CITY before them must survive each
    // time.
    for (const std::string& damaged : { "\1\0\0\0"s, "\1\0\xff\xff"s, "\1\0"s, "\1\0\6\0AB"s, "\3\0\4\0"s })
    {
        MakeFile(L"Damaged.dat", "\1\0\x09\0CITYx"s + damaged);
        RegFile file(L"Damaged.dat");
        file.ReadExistingFields();
        EXPECT_EQ(file.GetMainList().GetValue("CITY"), L"x");
        EXPECT_EQ(file.GetMainList().GetCount(), 1);
    }
}

// Wherever the bit lies, nothing that the file held is gone afterwards.
TEST(RegFile, KeepsAFileWithAFlippedBitBesideTheNewOne)
{
    const std::string whole = "\2\0\6\0\0\1"
                              "\5\0\x18\0P002\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0"
                              "\3\0\x0c\0M001P001\1\0\x0c\0SRNM1111\4\0\4\0"
                              "\3\0\x0c\0M001P002\1\0\x0d\0SRNM22222\4\0\4\0"
                              "\1\0\x0c\0CITYHome\6\0\x0a\0LNAM\x16\4"s;
    const std::wstring path = GetDataFolder() + L"\\Flipped.dat";
    const std::wstring kept = path + L".damaged1";
    const std::wstring keptNext = path + L".damaged2";
    // Starts at 6 + 24 = 30, after the first two records. All sizes here are below 256, so the low
    // byte alone leads to the next record.
    for (std::size_t record = 30; record < whole.size();
         record += static_cast<unsigned char>(whole[record + 2]))
        for (int bit = 0; bit < 16; ++bit) // of type and size, their low bytes
        {
            std::string damaged = whole;
            // Bits 0 to 7 lie in byte 0, the type, and bits 8 to 15 in byte 2, the size. Bit 11,
            // for example, flips the value 8 in byte 2.
            damaged[record + bit / 8 * 2] ^= 1 << bit % 8;
            MakeFile(L"Flipped.dat", damaged);
            // Frees the first name again, so that each pass finds its copy under .damaged1.
            DeleteFileW(kept.c_str());
            RegFile file(L"Flipped.dat");
            file.ReadExistingFields();
            EXPECT_FALSE(file.IsWhollyRead());
            EXPECT_TRUE(file.Write());
            EXPECT_EQ(ReadWholeFile(kept), damaged) << "bit " << bit << " at " << record;
        }

    // The copy from the last pass still holds .damaged1, so the next one has to take .damaged2 and
    // leave the older alone.
    DeleteFileW(keptNext.c_str());
    MakeFile(L"Flipped.dat", "damaged again");
    RegFile again(L"Flipped.dat");
    again.ReadExistingFields();
    EXPECT_TRUE(again.Write());
    EXPECT_NE(ReadWholeFile(kept), "damaged again");
    EXPECT_EQ(ReadWholeFile(keptNext), "damaged again");
}

TEST(RegFile, LeavesFilesAloneThatItMayNotWrite)
{
    const std::wstring path = MakeFile(L"Kept.dat", "kept");
    SetFileAttributesW(path.c_str(), FILE_ATTRIBUTE_READONLY);
    EXPECT_FALSE(RegFile(L"Kept.dat").Write());
    EXPECT_EQ(ReadWholeFile(path), "kept");

    // Another program holds it: what could not be read must not be replaced.
    SetFileAttributesW(path.c_str(), FILE_ATTRIBUTE_NORMAL);
    RegFile locked(L"Kept.dat");
    // Share mode 0 keeps everyone else from opening the file, so the read below fails.
    const HANDLE holder = CreateFileW(path.c_str(), GENERIC_READ, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    locked.ReadExistingFields();
    CloseHandle(holder);
    // The holder is closed by now and the file could be written. The refusal comes from the failed
    // read, which the object must remember.
    EXPECT_FALSE(locked.Write());
    EXPECT_EQ(ReadWholeFile(path), "kept");

    // Uninstalling deletes the file while the wizard still runs.
    RegFile removed(L"Kept.dat");
    // The object was made while the file existed, and Write must not bring the file back.
    DeleteFileW(path.c_str());
    EXPECT_FALSE(removed.Write());
    EXPECT_EQ(GetFileAttributesW(path.c_str()), INVALID_FILE_ATTRIBUTES);
}

TEST(RegFile, PreferenceFileIsPlainUtf16)
{
    EXPECT_TRUE(WritePrefFile(L"\\private.txt", L"SRNM:\x0416\r\n"));
    // Two bytes per character, the low one first, with no byte order mark in front.
    EXPECT_EQ(ReadWholeFile(GetDataFolder() + L"\\private.txt"), "S\0R\0N\0M\0:\0\x16\4\r\0\n\0"s);
}
