/*
 * Wraps a registry key's handle and reads and writes its values. Open and Create give an object
 * with a null handle when they fail, and the methods that use the key test for that first, so a
 * caller may chain a read onto a failed Open and simply get nullopt. GetString builds on GetValue
 * and Value::Text, while GetDword reads straight into a number.
 */
#include "appkit/Registry.h"

#include <algorithm>
#include <cstring>

RegistryKey RegistryKey::Open(HKEY root, const std::wstring& path, REGSAM access)
{
    HKEY key = nullptr;
    return RegistryKey(RegOpenKeyExW(root, path.c_str(), 0, access, &key) == ERROR_SUCCESS ? key : nullptr);
}

RegistryKey RegistryKey::Create(HKEY root, const std::wstring& path, REGSAM access)
{
    HKEY key = nullptr;
    const LSTATUS status = RegCreateKeyExW(root, path.c_str(), 0, nullptr, REG_OPTION_NON_VOLATILE, access,
                                           nullptr, &key, nullptr);
    return RegistryKey(status == ERROR_SUCCESS ? key : nullptr);
}

RegistryKey& RegistryKey::operator=(RegistryKey&& other) noexcept
{
    // The handle held until now moves into the other object, whose destructor closes it.
    std::swap(m_key, other.m_key);
    return *this;
}

RegistryKey::~RegistryKey()
{
    if (m_key)
        RegCloseKey(m_key);
}

std::wstring RegistryKey::Value::Text() const
{
    // An odd last byte is dropped: 7 bytes make 3 characters. If no terminator is found, find
    // returns the largest number there is, and the smaller of the two keeps the whole text.
    std::wstring text(m_bytes.size() / sizeof(wchar_t), L'\0');
    std::memcpy(text.data(), m_bytes.data(), text.size() * sizeof(wchar_t));
    // Stored texts end with a terminator, or with none, or with several.
    text.resize(std::min(text.size(), text.find(L'\0')));
    return text;
}

std::optional<RegistryKey::Value> RegistryKey::GetValue(const wchar_t* name) const
{
    Value value{};
    DWORD size = 0;
    // Without a buffer the call only reports the size. Any status other than 0 is an error, such
    // as a missing value.
    if (!m_key || RegQueryValueExW(m_key, name, nullptr, nullptr, nullptr, &size))
        return std::nullopt;
    value.m_bytes.resize(size);
    // The size goes in as the room available and comes back as the bytes stored. A value that grew
    // since it was measured fails here, and one that shrank is trimmed below.
    if (RegQueryValueExW(m_key, name, nullptr, &value.m_type, reinterpret_cast<BYTE*>(value.m_bytes.data()),
                         &size))
        return std::nullopt;
    value.m_bytes.resize(size);
    return value;
}

bool RegistryKey::SetValue(const wchar_t* name, const Value& value)
{
    return m_key &&
           RegSetValueExW(m_key, name, 0, value.m_type, reinterpret_cast<const BYTE*>(value.m_bytes.data()),
                          static_cast<DWORD>(value.m_bytes.size())) == ERROR_SUCCESS;
}

std::optional<DWORD> RegistryKey::GetDword(const wchar_t* name) const
{
    DWORD type = 0;
    DWORD value = 0;
    DWORD size = sizeof value;
    // Data longer than 4 bytes does not fit and fails the call. The type is tested too, as a short
    // text or binary value would fit.
    if (!m_key || RegQueryValueExW(m_key, name, nullptr, &type, reinterpret_cast<BYTE*>(&value), &size) ||
        type != REG_DWORD)
        return std::nullopt;
    return value;
}

std::optional<std::wstring> RegistryKey::GetString(const wchar_t* name) const
{
    const std::optional<Value> stored = GetValue(name);
    // Texts of type REG_EXPAND_SZ come back as stored, with their variables unexpanded.
    if (!stored || (stored->m_type != REG_SZ && stored->m_type != REG_EXPAND_SZ))
        return std::nullopt;
    return stored->Text();
}

bool RegistryKey::SetDword(const wchar_t* name, DWORD value)
{
    return m_key && RegSetValueExW(m_key, name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&value),
                                   sizeof value) == ERROR_SUCCESS;
}

bool RegistryKey::SetString(const wchar_t* name, const std::wstring& value)
{
    // The size is in bytes and includes the terminator: "abc" is stored as 8 bytes.
    return m_key && RegSetValueExW(m_key, name, 0, REG_SZ, reinterpret_cast<const BYTE*>(value.c_str()),
                                   static_cast<DWORD>((value.size() + 1) * sizeof(wchar_t))) == ERROR_SUCCESS;
}

bool RegistryKey::DeleteValue(const wchar_t* name)
{
    return m_key && RegDeleteValueW(m_key, name) == ERROR_SUCCESS;
}

// RegDeleteKeyW removes the subkey with its values but refuses one that has subkeys of its own.
bool RegistryKey::DeleteSubKey(const std::wstring& name)
{
    // An empty name would mean the key itself.
    return m_key && !name.empty() && RegDeleteKeyW(m_key, name.c_str()) == ERROR_SUCCESS;
}

std::vector<std::wstring> RegistryKey::SubKeyNames() const
{
    std::vector<std::wstring> names;
    wchar_t name[256]; // the longest that there can be
    DWORD length = std::size(name);
    // The count of names found so far is also the index of the next one. The length goes in as the
    // buffer's size and comes back as the name's length without terminator, so it is set anew for
    // each round.
    while (m_key && RegEnumKeyExW(m_key, static_cast<DWORD>(names.size()), name, &length, nullptr, nullptr,
                                  nullptr, nullptr) == ERROR_SUCCESS)
    {
        names.emplace_back(name, length);
        length = std::size(name);
    }
    return names;
}

// False also when the key is not open or cannot be queried, so true means that the key was really
// seen to hold nothing.
bool RegistryKey::IsEmpty() const
{
    DWORD subKeys = 0;
    DWORD values = 0;
    return m_key &&
           RegQueryInfoKeyW(m_key, nullptr, nullptr, nullptr, &subKeys, nullptr, nullptr, &values, nullptr,
                            nullptr, nullptr, nullptr) == ERROR_SUCCESS &&
           subKeys == 0 && values == 0;
}
