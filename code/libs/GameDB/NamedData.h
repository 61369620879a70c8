#pragma once

#include "Base/Math.h"
#include "Base/Names.h"

#include <bit>
#include <cstddef>
#include <cstdint>

// Typed property lists: level data, creation data of entities, tuning values. Records that came in a data
// pack are used in place; others are built at run time. Reading allocates nothing and never fails loudly:
// what is absent or of another type gives the stated default and leaves outputs untouched.

enum NamedDataType : std::uint8_t
{
    NAMED_DATA_STRING = 0, // a text, such as a file path; the value is its index in the header's names
    NAMED_DATA_FLOAT = 1,
    NAMED_DATA_VECTOR = 2,     // index of a vector slot
    NAMED_DATA_QUATERNION = 3, // index of a quaternion slot
    NAMED_DATA_NAME = 4,       // the name of a thing; as a string
    NAMED_DATA_INT = 5,
    NAMED_DATA_RAW = 6,
    NAMED_DATA_END = 7,
    NAMED_DATA_INLINE = 9, // up to 3 characters in the value itself
    NAMED_DATA_BOOL = 10,
};

struct NamedDataElement
{
    std::uint16_t m_name; // index in the header's names
    NamedDataType m_type;
    std::uint8_t m_unused; // 0
    std::int32_t m_tag;    // of the attribute's NameKey
    std::uint32_t m_value;

    float GetFloat() const { return std::bit_cast<float>(m_value); }
};
static_assert(sizeof(NamedDataElement) == 12);

// What a group of records shares: all their names and texts, their vectors and quaternions.
struct NamedDataHeader
{
    NameTable m_names;
    Ptr32<Vec4> m_pVectors; // the fourth value is unused
    Ptr32<Quat> m_pQuaternions;
    std::int32_t m_freeVectors;
    std::int32_t m_freeQuaternions;
    std::int32_t m_freeElements;
    Ptr32<Vec4> m_pNextVector;
    Ptr32<Quat> m_pNextQuaternion;
    Ptr32<NamedDataElement> m_pNextElement;
    Ptr32<NamedDataElement> m_pElements;
    Ptr32<void> m_pBlock;

    // Room for exactly so many: adding more is the builder's mistake.
    void Init(int vectors, int quaternions, int elements);
    void Free();

    // Equal ones share a slot, and with it later changes.
    int AddVector(const Vec3& v);
    int AddQuaternion(const Quat& q);
};
static_assert(sizeof(NamedDataHeader) == 88);
static_assert(offsetof(NamedDataHeader, m_pVectors) == 48);
static_assert(offsetof(NamedDataHeader, m_pNextVector) == 68);

struct NamedData
{
    Ptr32<NamedDataHeader> m_pHeader;
    std::uint32_t m_elementCount;
    Ptr32<NamedDataElement> m_pElements;

    NamedDataElement* FindElement(const NameKey& key) const;
    bool Has(const NameKey& key) const { return FindElement(key) != nullptr; }

    // A string or name of any kind. An inline text gives an inline key, which equals no other kind of key.
    NameKey GetNameKeyDefault(const NameKey& key, const NameKey& defaultValue) const;
    NameKey GetStringOrNull(const NameKey& key) const { return GetNameKeyDefault(key, NameKey()); }
    // Its text, which lasts as long as the record.
    const char* GetText(const NameKey& key, const char* defaultValue = "") const;
    const char* GetStringText(const NameKey& key) const; // of NAMED_DATA_STRING only, else null
    bool StringEquals(const NameKey& key, const NameKey& text) const;

    float GetFloat(const NameKey& key) const { return GetFloatDefault(key, 0); }
    float GetFloatDefault(const NameKey& key, float defaultValue) const; // takes integers and bools too
    std::int32_t GetInt(const NameKey& key) const;
    bool GetBool(const NameKey& key) const { return GetBoolDefault(key, false); }
    bool GetBoolDefault(const NameKey& key, bool defaultValue) const;
    bool GetVector(const NameKey& key, Vec3* out) const;
    bool GetQuaternion(const NameKey& key, Quat* out) const;

    // These change an attribute of the right type in place and add none.
    void SetInt(const NameKey& key, std::int32_t value);
    void SetFloat(const NameKey& key, float value);
    void SetVector(const NameKey& key, const Vec3& v);
    void SetQuaternion(const NameKey& key, const Quat& q);
    int SetString(const NameKey& key, const NameKey& text); // a name or inline text; returns its index
    void SetInlineString(const NameKey& key, const char* text);
    void SetText(const NameKey& key, const char* text); // a string

    // Records of one header are built one after the other, each from the header's next free element on.
    void Begin(NamedDataHeader* header);
    void AddText(const NameKey& key, const char* text);
    void AddString(const NameKey& key, const NameKey& text); // a name
    void AddFloat(const NameKey& key, float value);
    void AddVector(const NameKey& key, const Vec3& v);
    void AddQuaternion(const NameKey& key, const Quat& q);
    void AddInt(const NameKey& key, std::int32_t value);
    void AddBool(const NameKey& key, bool value);

    // A line for each attribute; for a debugging session, which hands in LogHook.
    void Dump(decltype(LogHook) print = NullFunc) const;

    // The program's one scratch record, emptied, with room for 10 elements.
    static NamedData* ResetScratch();

private:
    const NamedDataElement* FindTextElement(const NameKey& key) const;
    void Add(const NameKey& key, NamedDataType type, std::uint32_t value);
};
static_assert(sizeof(NamedData) == 12);
