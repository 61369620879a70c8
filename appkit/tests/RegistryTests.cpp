/*
 * Writes values to a key of the current user, reads them back and deletes the key again.
 */
#include "appkit/Registry.h"
#include "tests/support/TestSupport.h"

TEST(Registry, ValuesComeBackAndForeignOnesKeepAKeyFilled)
{
    const std::wstring path = L"Software\\AppkitRegistryTest";
    RegistryKey key = RegistryKey::Create(HKEY_CURRENT_USER, path);
    ASSERT_TRUE(key);
    EXPECT_TRUE(key.IsEmpty());
    EXPECT_TRUE(key.SetString(L"Text", L"Čeština"));
    EXPECT_TRUE(key.SetDword(L"Number", 7));
    EXPECT_FALSE(key.IsEmpty());
    EXPECT_EQ(key.GetString(L"Text"), L"Čeština");
    EXPECT_EQ(key.GetDword(L"Number"), 7u);
    // Each getter accepts only its own types, so a number is not read as text, nor a text as a
    // number.
    EXPECT_FALSE(key.GetString(L"Number"));
    EXPECT_FALSE(key.GetDword(L"Text"));
    EXPECT_FALSE(key.GetString(L"Absent"));

    EXPECT_TRUE(RegistryKey::Open(HKEY_CURRENT_USER, L"Software", KEY_ALL_ACCESS)
                    .DeleteSubKey(L"AppkitRegistryTest"));
    // The key is gone, so Open gives an empty object, and reading from it is harmless.
    EXPECT_FALSE(RegistryKey::Open(HKEY_CURRENT_USER, path).GetDword(L"Number"));
}
