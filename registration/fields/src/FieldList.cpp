#include "registration/fields/FieldList.h"

#include "appkit/Text.h"
#include "registration/fields/TextEncodings.h"

#include <algorithm>

namespace
{
// A separator in a value, which a server may have sent, would begin a field of its own.
std::wstring WithoutSeparators(std::wstring value, wchar_t separator)
{
    std::ranges::replace(value, separator, L' ');
    if (separator == L'\r')
        std::ranges::replace(value, L'\n', L' ');
    return value;
}

void WriteSeparator(std::wstring& out, wchar_t separator)
{
    out += separator;
    if (separator == L'\r')
        out += L'\n';
}

bool IsSkipped(const Field& field, unsigned flags)
{
    return (flags & FieldList::SkipInternal) && IsInternalTag(field.m_tag);
}

bool IsLowerCase(char c)
{
    return c >= 'a' && c <= 'z';
}
}

bool Field::SetFromText(std::wstring_view text)
{
    if (text.size() <= 4 || text[4] != L':')
        return false;
    m_tag = FourCharCode(text);
    m_value = text.substr(5);
    return true;
}

void Field::WritePacketForm(std::string& out) const
{
    out += m_tag.Bytes();
    out += ':';
    out += Narrow(m_value, CP_UTF8);
    out += '\0';
}

bool IsInternalTag(FourCharCode tag)
{
    const char c = tag[0];
    return c == '-' || c == ';' || c == '_' || IsLowerCase(c);
}

bool IsPasswordTag(FourCharCode tag)
{
    return tag == "PASS" || tag == "PASV";
}

FieldList WithoutPasswords(const FieldList& fields)
{
    FieldList others;
    for (const Field& field : fields)
        if (!IsPasswordTag(field.m_tag))
            others.SetField(field);
    return others;
}

Field* FieldList::Find(FourCharCode tag)
{
    const auto found = std::ranges::find(m_fields, tag, &Field::m_tag);
    return found == m_fields.end() ? nullptr : &*found;
}

const Field* FieldList::Find(FourCharCode tag) const
{
    return const_cast<FieldList*>(this)->Find(tag);
}

std::wstring FieldList::GetValue(FourCharCode tag) const
{
    const Field* field = Find(tag);
    return field ? field->m_value : std::wstring();
}

void FieldList::SetField(FourCharCode tag, std::wstring_view value)
{
    if (Field* field = Find(tag))
        field->m_value = value;
    else
        m_fields.push_back({ tag, std::wstring(value) });
}

void FieldList::Merge(const FieldList& other)
{
    for (const Field& field : other)
        SetField(field);
}

void FieldList::Remove(FourCharCode tag)
{
    std::erase_if(m_fields, [&](const Field& field) { return field.m_tag == tag; });
}

void FieldList::Move(int from, int to)
{
    if (from < 1 || from > GetCount() || to < 1 || to > GetCount())
        return;
    const auto moved = m_fields.begin() + (from - 1);
    const auto target = m_fields.begin() + (to - 1);
    if (from < to)
        std::rotate(moved, moved + 1, target + 1);
    else
        std::rotate(target, moved, moved + 1);
}

void FieldList::Reorder(const FieldList& model)
{
    int ordered = 0;
    for (const Field& wanted : model)
    {
        if (const Field* field = Find(wanted.m_tag))
            Move(static_cast<int>(field - m_fields.data()) + 1, ++ordered);
    }
}

void FieldList::WriteToStream(std::wstring& out, wchar_t separator, unsigned flags) const
{
    for (const Field& field : m_fields)
    {
        if (IsSkipped(field, flags))
            continue;
        out += L'[' + field.m_tag.Text() + L':' + EncodeBase64(Narrow(field.m_value, CP_UTF8)) + L']';
        WriteSeparator(out, separator);
    }
}

void FieldList::WriteTagged(std::wstring& out, wchar_t separator, unsigned flags) const
{
    for (const Field& field : m_fields)
    {
        if (IsSkipped(field, flags))
            continue;
        out += field.m_tag.Text() + L':' + WithoutSeparators(field.m_value, separator);
        WriteSeparator(out, separator);
    }
}

void FieldList::ReadFromPacket(std::string_view payload, unsigned flags)
{
    constexpr std::size_t prefixSize = 5; // the tag and ':'
    RemoveAll();
    while (payload.size() > prefixSize)
    {
        const std::size_t end = payload.find('\0', prefixSize);
        const FourCharCode tag(payload);
        if (end == payload.npos || tag == "ZZZZ")
            break;
        if (!(flags & SkipInternal) || !IsInternalTag(tag) || tag[0] == '-')
            SetField(tag, Widen(payload.substr(prefixSize, end - prefixSize), CP_UTF8));
        payload.remove_prefix(end + 1);
    }
}

void FieldList::WriteToPacket(std::string& payload, unsigned flags) const
{
    for (const Field& field : m_fields)
    {
        const char c = field.m_tag[0];
        if (!((flags & SkipLowerCase) && IsLowerCase(c)) && !((flags & SkipUnderscore) && c == '_'))
            field.WritePacketForm(payload);
    }
    Field{ "ZZZZ" }.WritePacketForm(payload);
}

std::string MakeBase64Section(const FieldList& fields)
{
    std::wstring text = L"\n[BeginBase64Fields]\n";
    fields.WriteToStream(text, L'\n', FieldList::SkipInternal);
    return Narrow(text + L"[EndBase64Fields]\n", CP_UTF8);
}

bool IsItemRegistered(const FieldList& fields, const FieldList& productList)
{
    const std::wstring item = fields.GetValue("itcd");
    return !item.empty() && productList.GetValue("rgit").find(item[0]) != std::wstring::npos;
}

void MarkItemRegistered(const FieldList& fields, FieldList& productList)
{
    const std::wstring item = fields.GetValue("itcd");
    if (item.empty() || IsItemRegistered(fields, productList))
        return;
    if (const Field* registered = productList.Find("rgit"))
        productList.SetField("rgit", registered->m_value + item[0]);
    else
        productList.SetField("rgit", item);
}
