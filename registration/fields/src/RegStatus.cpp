#include "registration/fields/RegStatus.h"

#include "appkit/Text.h"
#include "registration/fields/GVStrStream.h"
#include "registration/fields/LangCode.h"
#include "registration/fields/ProductKey.h"

#include <cstdint>
#include <cstring>

namespace
{
constexpr wchar_t ManufacturerCode[] = L"ORVO";
constexpr wchar_t ProductCode[] = L"THRN";
constexpr wchar_t WizardVersion[] = L"0116";
constexpr unsigned WizardRevision = 2912;
}

void WriteRegStatus(wchar_t letter, std::time_t time)
{
    const std::tm local = *std::localtime(&time);
    GetRegisteredProduct().m_key.SetString(L"RegStatus", Format(L"%c %02d%02d%02d%02d%02d", letter,
                                                                local.tm_year % 100, local.tm_mon + 1,
                                                                local.tm_mday, local.tm_hour, local.tm_min));
}

bool IsReminderDue()
{
    const RegistryKey& key = GetRegisteredProduct().m_key;
    if (!key.GetString(L"RegStatus").value_or(L"").starts_with(L'L'))
        return false;

    const std::optional<RegistryKey::Value> stored = key.GetValue(L"RemindTime");
    if (!stored || (stored->m_type != REG_DWORD && stored->m_type != REG_QWORD) || stored->m_bytes.size() < 4)
        return false;
    std::uint64_t due = 0; // seconds since 1970
    std::memcpy(&due, stored->m_bytes.data(), std::min(sizeof due, stored->m_bytes.size()));
    return due <= static_cast<std::uint64_t>(std::time(nullptr));
}

void SetVersionHeaders(FieldList& headers)
{
    headers.SetField("MFGR", ManufacturerCode);
    headers.SetField("PROD", ProductCode);
    headers.SetField("RgVr", L"W70419");
    headers.SetField("VERS", WizardVersion);
    headers.SetField("VRST",
                     std::wstring(WizardVersion) + L" (" + GetInterfaceLanguage().Text().substr(0, 2) + L')');
    headers.SetField("BlVr", L"W80903");
    headers.SetField("RCVR", Format(L"WS%05X", WizardRevision));
}

std::wstring EncodeFields(const FieldCode& code, const FieldList& fields)
{
    if (code.m_count <= 0 || code.m_tags.size() < 4 || static_cast<int>(code.m_key.size()) < code.m_count)
        return {};

    std::wstring plain;
    GVStrStream tags(code.m_tags);
    for (std::wstring tag; !(tag = ReadScriptWord(tags)).empty();)
        plain += fields.GetValue(FourCharCode(tag));
    plain.resize(std::max<std::size_t>(plain.size(), code.m_count), L' ');

    std::wstring encoded;
    unsigned checksum = 0;
    for (int i = 0; i < code.m_count; ++i)
    {
        encoded += Format(L"%02x", plain[i] ^ code.m_key[i]);
        checksum += plain[i] * (i + 1);
    }
    return encoded + Format(L"%04X", checksum);
}
