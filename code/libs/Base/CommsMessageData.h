#pragma once

#include "Base/Log.h"

#include <cstdint>

// Messages of the development host: a flat list of named fields, packed and little-endian. They change level
// data and tuning values of the running game. This build has no link to a host; whatever would carry the
// messages fills in g_hostLink, and hands what arrives to the functions in the MessageHandlerTable.

enum CommsFieldType : std::uint8_t
{
    COMMS_INTEGER = 0,
    COMMS_DATA = 3,
    COMMS_TEXT = 4,
};

struct CommsField
{
    CommsFieldType m_type;
    std::uint16_t m_size;
    const std::uint8_t* m_pValue; // null: no such field
    const char* m_pName;

    const char* GetText() const; // null unless it is a text
    std::int32_t GetInt() const; // of as many bytes as the value has
    float GetFloat() const;
};

class CommsMessageData
{
public:
    static constexpr int CommandCapacity = 800;

    // A message in memory of the caller's: the first `size` bytes of it hold fields already.
    CommsMessageData(void* memory, int capacity, int size = 0)
        : m_pFields(static_cast<std::uint8_t*>(memory)), m_capacity(capacity), m_size(size)
    {
    }

    // The fields behind the header of a message as the host sent it; none when that is cut short.
    static CommsMessageData FromHost(void* bytes, int size);

    // Adds a text of at most 255 characters to the reply, which goes to the host whenever it is full. Main
    // thread only.
    static void Printf(const char* format, ...) PRINTF_LIKE(1);

    // False, and nothing added, when the message is full.
    bool AddField(CommsFieldType type, const char* name, const void* value, std::uint16_t size);
    bool AddText(const char* name, const char* text);
    bool AddInt(const char* name, std::int32_t value);

    // The fields in order, from position 0 on. False behind the last whole one.
    bool NextField(int* position, CommsField* out) const;
    CommsField FindField(const char* name) const;
    const char* GetString(const char* name) const; // null unless it is a text
    // "Value", four numbers from red to alpha, as 0xAARRGGBB; 0 without them.
    std::uint32_t GetColour() const;

    int GetSize() const { return m_size; }

private:
    std::uint8_t* m_pFields;
    int m_capacity;
    int m_size;
};

// The way to the host, set before anything is sent.
struct HostLink
{
    // Delivers a message whole and returns the host's number in answer; what the host sends besides goes to
    // `data`, at most `size` bytes. Any thread calls it.
    std::int32_t (*m_pfnSend)(const CommsMessageData& message, void* data, std::int32_t size) = NullFunc;
    const char* m_pApplication = "";
    const char* m_pRoot = ""; // the folder on the host that file names start from
};
extern HostLink g_hostLink;

// Readers of a tuning value: each sets its variable to the message's "Value".
void TweakBool(const CommsMessageData& message, void* variable);   // a byte
void TweakInt(const CommsMessageData& message, void* variable);    // 0 when it is no number
void TweakFloat(const CommsMessageData& message, void* variable);  // the same
void TweakColour(const CommsMessageData& message, void* variable); // four bytes, red first

// Who takes which messages. Main thread only.
class MessageHandlerTable
{
public:
    using Handler = void (*)(const CommsMessageData& message, void* data);

    struct Entry
    {
        Handler m_pfnHandler;
        void* m_pData;
    };
    static constexpr int MaxEntries = 512;

    // Once for each pair, however often it is called. What finds no room is left out: tuning is no part of
    // the game.
    static void Register(Handler handler, void* data);

    static int GetCount();
    static const Entry& GetEntry(int index);
};
