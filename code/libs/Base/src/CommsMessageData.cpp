/*
 * Packs named, typed fields one behind the other into a buffer and reads them back. Adding appends
 * at m_size; reading walks from the front with NextField, on which FindField and GetString rest.
 * Printf gathers text in a static message and hands it to g_hostLink when it fills up. The Tweak
 * functions parse the field "Value" into the variable they are given, and the table at the end
 * keeps pairs of a handler and its data in the order of their registration.
 */
#include "Base/CommsMessageData.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>

// A field: type (1 byte), size of its value and of its name (2 each), the name with its NUL, the value.
static constexpr int FieldHeaderSize = 5;

HostLink g_hostLink;

static std::uint16_t ReadWord(const std::uint8_t* at)
{
    // Takes the low byte first, so the bytes 34 12 give 0x1234. Reading single bytes also works at
    // odd addresses, where fields often leave their words.
    return static_cast<std::uint16_t>(at[0] | at[1] << 8);
}

const char* CommsField::GetText() const
{
    // A text counts only if its last byte is NUL, so that the caller can use the pointer without
    // knowing the size.
    const bool isText = m_pValue && m_type == COMMS_TEXT && m_size > 0 && m_pValue[m_size - 1] == 0;
    return isText ? reinterpret_cast<const char*>(m_pValue) : nullptr;
}

std::int32_t CommsField::GetInt() const
{
    std::uint32_t value = 0;
    // Goes from the last byte down: 01 02 gives 0x0201. A short value is filled up with zeros and
    // not with its sign, so a lone FF is 255; of a long one the first four bytes count.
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
    // The sum must stay below the capacity, so at least one byte remains unused. A refused field
    // leaves the message as it was.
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

bool CommsMessageData::AddInt(const char* name, std::int32_t value)
{
    return AddField(COMMS_INTEGER, name, &value, sizeof value);
}

bool CommsMessageData::NextField(int* position, CommsField* out) const
{
    // Even an empty name has its NUL, so a field is always longer than its header.
    if (m_size - *position <= FieldHeaderSize)
        return false;
    const std::uint8_t* field = m_pFields + *position;
    const std::uint16_t size = ReadWord(field + 1);
    const std::uint16_t nameSize = ReadWord(field + 3);
    const int end = *position + FieldHeaderSize + nameSize + size;
    const std::uint8_t* name = field + FieldHeaderSize;
    // A field that runs past the message, or whose name has no end, stops the walk and leaves the
    // position where it was. This is what lets FindField use strcmp.
    if (end > m_size || nameSize == 0 || name[nameSize - 1] != 0)
        return false;
    *out = { static_cast<CommsFieldType>(*field), size, name + nameSize,
             reinterpret_cast<const char*>(name) };
    *position = end;
    return true;
}

CommsField CommsMessageData::FindField(const char* name) const
{
    CommsField field;
    for (int position = 0; NextField(&position, &field);)
        if (strcmp(field.m_pName, name) == 0)
            return field;
    return {};
}

const char* CommsMessageData::GetString(const char* name) const
{
    return FindField(name).GetText();
}

CommsMessageData CommsMessageData::FromHost(void* bytes, int size)
{
    // The last word of the header is the size of a second one.
    constexpr int HeaderSize = 8;
    auto* const start = static_cast<std::uint8_t*>(bytes);
    // With a size of 100 and 12 in that word, 20 bytes are skipped and 80 remain. The result
    // points into `bytes`; being full from the start, it takes no further fields.
    const int skipped =
        size < HeaderSize ? size : std::min(HeaderSize + ReadWord(start + HeaderSize - 2), size);
    return { start + skipped, size - skipped, size - skipped };
}

void CommsMessageData::Printf(const char* format, ...)
{
    constexpr int FullAt = 760; // leaves room for the field that says so
    static std::uint8_t s_memory[CommandCapacity];
    static CommsMessageData s_reply(s_memory, CommandCapacity);

    char text[256];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    // At 700 bytes, a text of 61 characters would pass 760, so what has gathered is sent first and
    // the text starts the emptied message.
    if (s_reply.m_size + strlen(text) > FullAt)
    {
        s_reply.AddText("More", "");
        g_hostLink.m_pfnSend(s_reply, nullptr, 0);
        s_reply.m_size = 0;
    }
    s_reply.AddText("", text);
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
    // The fourth number goes on top: "1,2,3,4" gives 0x04010203.
    return byte(3) << 24 | byte(0) << 16 | byte(1) << 8 | byte(2);
}

void TweakBool(const CommsMessageData& message, void* variable)
{
    // Four characters are compared, in either case, so "TRUE" and "trueish" both store 1. Other
    // text, or none, stores 0.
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
    // Unlike the handlers above, this leaves the variable alone when the text does not hold four
    // numbers. The bytes are stored in the order of the text, not in that of GetColour.
    if (ScanColour(message, parts))
        std::copy_n(parts, 4, static_cast<std::uint8_t*>(variable));
}

static MessageHandlerTable::Entry s_entries[MessageHandlerTable::MaxEntries];
static int s_count;

void MessageHandlerTable::Register(Handler handler, void* data)
{
    // A handler may stand here several times with different data; only an exact pair is passed
    // over. Once the table is full, further pairs are dropped.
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
