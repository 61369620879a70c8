#include "appkit/Registry.h"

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
    std::swap(m_key, other.m_key);
    return *this;
}

RegistryKey::~RegistryKey()
{
    if (m_key)
        RegCloseKey(m_key);
}

std::optional<DWORD> RegistryKey::GetDword(const wchar_t* name) const
{
    DWORD type = 0;
    DWORD value = 0;
    DWORD size = sizeof value;
    if (!m_key || RegQueryValueExW(m_key, name, nullptr, &type, reinterpret_cast<BYTE*>(&value), &size) ||
        type != REG_DWORD)
        return std::nullopt;
    return value;
}

std::optional<std::wstring> RegistryKey::GetString(const wchar_t* name) const
{
    DWORD type = 0;
    DWORD size = 0;
    if (!m_key || RegQueryValueExW(m_key, name, nullptr, &type, nullptr, &size) ||
        (type != REG_SZ && type != REG_EXPAND_SZ))
        return std::nullopt;
    std::wstring value((size + 1) / sizeof(wchar_t), L'\0');
    if (RegQueryValueExW(m_key, name, nullptr, nullptr, reinterpret_cast<BYTE*>(value.data()), &size))
        return std::nullopt;
    // Stored texts end with a terminator, or with none, or with several.
    value.resize(value.find(L'\0') == value.npos ? value.size() : value.find(L'\0'));
    return value;
}

bool RegistryKey::SetDword(const wchar_t* name, DWORD value)
{
    return m_key && RegSetValueExW(m_key, name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&value),
                                   sizeof value) == ERROR_SUCCESS;
}

bool RegistryKey::SetString(const wchar_t* name, const std::wstring& value)
{
    return m_key && RegSetValueExW(m_key, name, 0, REG_SZ, reinterpret_cast<const BYTE*>(value.c_str()),
                                   static_cast<DWORD>((value.size() + 1) * sizeof(wchar_t))) == ERROR_SUCCESS;
}

bool RegistryKey::DeleteValue(const wchar_t* name)
{
    return m_key && RegDeleteValueW(m_key, name) == ERROR_SUCCESS;
}

bool RegistryKey::DeleteSubKey(const std::wstring& name)
{
    return m_key && RegDeleteKeyW(m_key, name.c_str()) == ERROR_SUCCESS;
}

bool RegistryKey::IsEmpty() const
{
    DWORD subKeys = 0;
    DWORD values = 0;
    return m_key &&
           RegQueryInfoKeyW(m_key, nullptr, nullptr, nullptr, &subKeys, nullptr, nullptr, &values, nullptr,
                            nullptr, nullptr, nullptr) == ERROR_SUCCESS &&
           subKeys == 0 && values == 0;
}
