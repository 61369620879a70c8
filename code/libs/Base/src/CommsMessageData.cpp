#include "Base/CommsMessageData.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>

// A field: type (1 byte), size of its value and of its name (2 each), the name with its NUL, the value.
static constexpr int FieldHeaderSize = 5;

std::int32_t CommsField::GetInt() const
{
    std::uint32_t value = 0;
    for (int i = std::min<int>(m_size, sizeof value); i-- > 0;)
        value = value << 8 | m_pValue[i];
    return static_cast<std::int32_t>(value);
}

float CommsField::GetFloat() const
{
    return std::bit_cast<float>(GetInt());
}

bool CommsMessageData::AddField(CommsFieldType type, const char* name, const void* value, std::uint16_t size)
{
    const std::size_t nameSize = strlen(name) + 1;
    if (m_size + FieldHeaderSize + nameSize + size >= static_cast<std::size_t>(m_capacity))
        return false;
    std::uint8_t* at = m_pFields + m_size;
    *at = type;
    memcpy(at + 1, &size, 2);
    memcpy(at + 3, &nameSize, 2);
    memcpy(at + FieldHeaderSize, name, nameSize);
    memcpy(at + FieldHeaderSize + nameSize, value, size);
    m_size += static_cast<int>(FieldHeaderSize + nameSize + size);
    return true;
}

bool CommsMessageData::AddText(const char* name, const char* text)
{
    const std::size_t size = strlen(text) + 1;
    return size <= 0xFFFF && AddField(COMMS_TEXT, name, text, static_cast<std::uint16_t>(size));
}

CommsField CommsMessageData::FindField(const char* name) const
{
    for (int at = 0; m_size - at > FieldHeaderSize;)
    {
        const std::uint8_t* field = m_pFields + at;
        std::uint16_t size, nameSize;
        memcpy(&size, field + 1, 2);
        memcpy(&nameSize, field + 3, 2);
        at += FieldHeaderSize + nameSize + size;
        if (at > m_size)
            break;
        const char* fieldName = reinterpret_cast<const char*>(field + FieldHeaderSize);
        if (nameSize == strlen(name) + 1 && memcmp(fieldName, name, nameSize) == 0)
            return { static_cast<CommsFieldType>(*field), size, field + FieldHeaderSize + nameSize };
    }
    return {};
}

const char* CommsMessageData::GetString(const char* name) const
{
    const CommsField field = FindField(name);
    const bool isText = field.m_pValue && field.m_type == COMMS_TEXT && field.m_size > 0 &&
                        field.m_pValue[field.m_size - 1] == 0;
    return isText ? reinterpret_cast<const char*>(field.m_pValue) : nullptr;
}

static bool ScanColour(const CommsMessageData& message, int (&parts)[4])
{
    const char* text = message.GetString("Value");
    return text && sscanf(text, "%d,%d,%d,%d", &parts[0], &parts[1], &parts[2], &parts[3]) == 4;
}

std::uint32_t CommsMessageData::GetColour() const
{
    int parts[4];
    if (!ScanColour(*this, parts))
        return 0;
    const auto byte = [&](int i) { return static_cast<std::uint32_t>(parts[i] & 0xFF); };
    return byte(3) << 24 | byte(0) << 16 | byte(1) << 8 | byte(2);
}

void TweakBool(const CommsMessageData& message, void* variable)
{
    const char* text = message.GetString("Value");
    *static_cast<std::uint8_t*>(variable) = text && _strnicmp(text, "true", 4) == 0;
}

void TweakInt(const CommsMessageData& message, void* variable)
{
    const char* text = message.GetString("Value");
    auto* value = static_cast<int*>(variable);
    if (!text || sscanf(text, "%d", value) != 1)
        *value = 0;
}

void TweakFloat(const CommsMessageData& message, void* variable)
{
    const char* text = message.GetString("Value");
    auto* value = static_cast<float*>(variable);
    if (!text || sscanf(text, "%f", value) != 1)
        *value = 0;
}

void TweakColour(const CommsMessageData& message, void* variable)
{
    int parts[4];
    if (ScanColour(message, parts))
        std::copy_n(parts, 4, static_cast<std::uint8_t*>(variable));
}

static MessageHandlerTable::Entry s_entries[MessageHandlerTable::MaxEntries];
static int s_count;

void MessageHandlerTable::Register(Handler handler, void* data)
{
    for (int i = 0; i < s_count; ++i)
        if (s_entries[i].m_pfnHandler == handler && s_entries[i].m_pData == data)
            return;
    if (s_count < MaxEntries)
        s_entries[s_count++] = { handler, data };
}

int MessageHandlerTable::GetCount()
{
    return s_count;
}

const MessageHandlerTable::Entry& MessageHandlerTable::GetEntry(int index)
{
    return s_entries[index];
}
