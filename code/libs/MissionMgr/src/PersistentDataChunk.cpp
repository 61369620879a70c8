#include "MissionMgr/PersistentDataMgr.h"

#include <cmath>
#include <cstring>
#include <iterator>
#include <utility>

// A saved chunk, all numbers little-endian:
//
//   the header below
//   the names, as a NameTable saves them
//   an entry for each variable, type after type: the type's tag, the index of the name, the value
//   4 bytes of zero
namespace
{
constexpr int TypeCount = static_cast<int>(PersistentType::Count);

struct SavedHeader
{
    std::uint32_t m_size; // of the whole chunk
    PersistentChunkKind m_kind;
    std::int32_t m_id;
    std::uint32_t m_counts[TypeCount];
};
static_assert(sizeof(SavedHeader) == 32);

struct SavedEntry
{
    char m_tag[8];
    std::int32_t m_name;
};
static_assert(sizeof(SavedEntry) == 12);

constexpr std::size_t TrailerSize = 4;

struct TypeInfo
{
    char m_tag[8];
    std::size_t m_valueSize;
};
constexpr TypeInfo Types[] = {
    { "F32____", sizeof(float) },
    { "S32____", sizeof(std::int32_t) },
    { "STRING_", PersistentDataChunk::StringSize },
    { "MAT44__", sizeof(Matrix44) },
    { "VEC3___", sizeof(Vec4) },
};
static_assert(std::size(Types) == TypeCount);

std::size_t GetValueSize(PersistentType type)
{
    return Types[static_cast<int>(type)].m_valueSize;
}

bool IsNumber(PersistentType type)
{
    return type == PersistentType::F32 || type == PersistentType::S32;
}

// Takes things from the front of saved data. It answers false or null at the end, and allocates nothing.
struct SavedReader
{
    std::span<const std::byte> m_rest;

    const std::byte* Take(std::size_t size)
    {
        if (size > m_rest.size())
            return nullptr;
        return std::exchange(m_rest, m_rest.subspan(size)).data();
    }

    template<class T>
    bool Read(T* out)
    {
        const std::byte* bytes = Take(sizeof(T));
        return bytes && memcpy(out, bytes, sizeof(T));
    }

    const char* ReadName(std::int32_t* index)
    {
        if (!Read(index))
            return nullptr;
        const char* text = reinterpret_cast<const char*>(m_rest.data());
        return Take(strnlen(text, m_rest.size()) + 1) ? text : nullptr;
    }
};

// The file may hold any bits, and the physics cannot bear all of them.
bool IsPlacement(const Matrix44& matrix)
{
    constexpr float WorldRadius = 100'000;
    for (int row = 0; row < 3; ++row)
        if (!(std::fabs(matrix.GetRow(row).Length() - 1) < 0.1f) || matrix.m[row][3] != 0)
            return false;
    return matrix.GetTranslation().Length() < WorldRadius && matrix.m[3][3] == 1;
}

const char* FindName(SavedReader names, std::uint32_t count, std::int32_t wanted)
{
    for (std::int32_t index = -1; count > 0; --count)
        if (const char* name = names.ReadName(&index); index == wanted)
            return name;
    return nullptr;
}

// Calls visit(name, type, value) for each entry. Returns the chunk's size, or 0 as soon as it finds damage.
template<class Visit>
std::size_t WalkSaved(std::span<const std::byte> data, Visit visit)
{
    SavedHeader header;
    if (!SavedReader{ data }.Read(&header) || header.m_size > data.size() || header.m_size % 4 != 0)
        return 0;
    SavedReader reader = { data.first(header.m_size) };
    std::uint32_t nameCount;
    if (!reader.Take(sizeof header) || !reader.Read(&nameCount))
        return 0;

    const SavedReader names = reader;
    for (std::uint32_t i = 0; i < nameCount; ++i)
        if (std::int32_t index; !reader.ReadName(&index))
            return 0;
    reader.Take(reader.m_rest.size() % 4);

    std::uint32_t entryCount = 0;
    for (int type = 0; type < TypeCount; ++type)
        for (std::uint32_t i = 0; i < header.m_counts[type]; ++i, ++entryCount)
        {
            SavedEntry entry;
            if (!reader.Read(&entry) || memcmp(entry.m_tag, Types[type].m_tag, sizeof entry.m_tag) != 0)
                return 0;
            const char* name = FindName(names, nameCount, entry.m_name);
            const std::byte* value = reader.Take(Types[type].m_valueSize);
            if (!name || !value)
                return 0;
            visit(name, static_cast<PersistentType>(type), value);
        }
    return entryCount == nameCount && reader.m_rest.size() == TrailerSize ? header.m_size : 0;
}
}

void PersistentDataChunk::Init(std::int32_t id, PersistentChunkKind kind)
{
    m_id = id;
    m_kind = kind;
    m_names.Init("PDC", HEAP_MAIN, 0, 1024, 0, 64);
    m_variables.Init("PersistentDataChunk:m_variables", HEAP_MAIN, 16);
}

void PersistentDataChunk::Free()
{
    m_names.Free();
    m_variables.Reset();
}

int PersistentDataChunk::Add(const char* name, PersistentType type)
{
    const int index = m_names.FindOrAdd(name);
    if (index == m_variables.GetCount())
    {
        *m_variables.Add() = { type, {} };
        SetMat44(index, MatrixIdentity); // nothing for the other types
    }
    return index;
}

PersistentDataChunk::Variable* PersistentDataChunk::FindAs(int index, PersistentType type) const
{
    if (index < 0 || index >= m_variables.GetCount())
        return nullptr;
    Variable& variable = m_variables[index];
    return variable.m_type == type || (IsNumber(variable.m_type) && IsNumber(type)) ? &variable : nullptr;
}

void PersistentDataChunk::Write(int index, PersistentType type, const void* value)
{
    Variable* variable = FindAs(index, type);
    if (!variable)
        return;
    memcpy(variable->m_value, value, GetValueSize(type));
    if (type == PersistentType::String)
        variable->m_value[StringSize - 1] = {};
}

bool PersistentDataChunk::Read(int index, PersistentType type, void* out) const
{
    const Variable* variable = FindAs(index, type);
    return variable && memcpy(out, variable->m_value, GetValueSize(type));
}

void PersistentDataChunk::SetF32(int index, float value)
{
    Write(index, PersistentType::F32, &value);
}

void PersistentDataChunk::SetS32(int index, std::int32_t value)
{
    Write(index, PersistentType::S32, &value);
}

void PersistentDataChunk::SetString(int index, const char* text)
{
    char value[StringSize] = {};
    memcpy(value, text, strnlen(text, StringSize - 1));
    Write(index, PersistentType::String, value);
}

void PersistentDataChunk::SetMat44(int index, const Matrix44& matrix)
{
    Write(index, PersistentType::Mat44, &matrix);
}

void PersistentDataChunk::SetVec3(int index, const Vec3& v)
{
    const Vec4 value = { v.x, v.y, v.z, 0 };
    Write(index, PersistentType::Vec3, &value);
}

bool PersistentDataChunk::GetF32(int index, float* out) const
{
    return Read(index, PersistentType::F32, out);
}

bool PersistentDataChunk::GetS32(int index, std::int32_t* out) const
{
    return Read(index, PersistentType::S32, out);
}

const char* PersistentDataChunk::GetString(int index) const
{
    const Variable* variable = FindAs(index, PersistentType::String);
    return variable ? reinterpret_cast<const char*>(variable->m_value) : nullptr;
}

bool PersistentDataChunk::GetMat44(int index, Matrix44* out) const
{
    Matrix44 matrix;
    const bool isFound = Read(index, PersistentType::Mat44, &matrix) && IsPlacement(matrix);
    if (isFound)
        *out = matrix;
    return isFound;
}

bool PersistentDataChunk::GetVec3(int index, Vec3* out) const
{
    Vec4 value;
    if (!Read(index, PersistentType::Vec3, &value))
        return false;
    *out = { value.x, value.y, value.z };
    return true;
}

std::uint32_t PersistentDataChunk::GetSaveSize() const
{
    std::size_t size = sizeof(SavedHeader) + m_names.GetSaveSize() + TrailerSize;
    for (int i = 0; i < m_variables.GetCount(); ++i)
        size += sizeof(SavedEntry) + GetValueSize(m_variables[i].m_type);
    return static_cast<std::uint32_t>(size);
}

void PersistentDataChunk::Save(void* buffer) const
{
    SavedHeader header = { GetSaveSize(), m_kind, m_id, {} };
    std::byte* at = static_cast<std::byte*>(buffer) + sizeof header;
    m_names.Save(at);
    at += m_names.GetSaveSize();
    for (int type = 0; type < TypeCount; ++type)
        for (int i = 0; i < m_variables.GetCount(); ++i)
        {
            if (m_variables[i].m_type != static_cast<PersistentType>(type))
                continue;
            SavedEntry entry = { {}, i };
            memcpy(entry.m_tag, Types[type].m_tag, sizeof entry.m_tag);
            memcpy(at, &entry, sizeof entry);
            memcpy(at + sizeof entry, m_variables[i].m_value, Types[type].m_valueSize);
            at += sizeof entry + Types[type].m_valueSize;
            ++header.m_counts[type];
        }
    memset(at, 0, TrailerSize);
    memcpy(buffer, &header, sizeof header);
}

std::size_t PersistentDataChunk::CheckSaved(std::span<const std::byte> data, std::int32_t* idOut)
{
    const std::size_t size = WalkSaved(data, [](const char*, PersistentType, const std::byte*) {});
    if (SavedHeader header; size != 0 && idOut && SavedReader{ data }.Read(&header))
        *idOut = header.m_id;
    return size;
}

bool PersistentDataChunk::Load(std::span<const std::byte> data)
{
    SavedHeader header;
    if (!SavedReader{ data }.Read(&header) || header.m_id != m_id || header.m_kind != m_kind ||
        !CheckSaved(data))
        return false;
    return WalkSaved(data, [this](const char* name, PersistentType type, const std::byte* value)
                     { Write(Add(name, type), type, value); });
}
