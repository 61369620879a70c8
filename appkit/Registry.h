#pragma once

#include <optional>
#include <string>
#include <utility>
#include <vector>
#include <windows.h>

// One key of the registry, closed with the object. A key that could not be opened answers every question
// as an absent one does: no values, nothing written.
class RegistryKey
{
public:
    RegistryKey() = default;
    static RegistryKey Open(HKEY root, const std::wstring& path, REGSAM access = KEY_READ);
    static RegistryKey Create(HKEY root, const std::wstring& path, REGSAM access = KEY_ALL_ACCESS);

    RegistryKey(RegistryKey&& other) noexcept : m_key(std::exchange(other.m_key, nullptr)) {}
    RegistryKey& operator=(RegistryKey&& other) noexcept;
    ~RegistryKey();

    explicit operator bool() const { return m_key != nullptr; }

    // Of any type, with its bytes as they are stored.
    struct Value
    {
        DWORD m_type;
        std::string m_bytes;

        std::wstring Text() const; // up to the first zero character
    };
    std::optional<Value> GetValue(const wchar_t* name) const;
    bool SetValue(const wchar_t* name, const Value& value);

    // A value of another type counts as absent.
    std::optional<DWORD> GetDword(const wchar_t* name) const;
    std::optional<std::wstring> GetString(const wchar_t* name) const;

    bool SetDword(const wchar_t* name, DWORD value);
    bool SetString(const wchar_t* name, const std::wstring& value);
    bool DeleteValue(const wchar_t* name);

    // Deletes a sub-key with its values; fails when it has sub-keys of its own.
    bool DeleteSubKey(const std::wstring& name);

    std::vector<std::wstring> SubKeyNames() const;

    // Whether the key can go without taking anybody's data along: no sub-keys and no values.
    bool IsEmpty() const;

private:
    explicit RegistryKey(HKEY key) : m_key(key) {}

    HKEY m_key = nullptr;
};
