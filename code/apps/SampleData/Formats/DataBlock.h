#pragma once

#include "Base/Ptr32.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

// Where a piece of a data block lies.
template<class T>
struct Place
{
    std::uint32_t m_offset = 0;

    Place operator+(std::size_t index) const
    {
        return { m_offset + static_cast<std::uint32_t>(index * sizeof(T)) };
    }
};

// The data of one chunk, put together from the records that the game reads:
//
//     const Place<Mesh> mesh = data.Add<Mesh>();
//     const Place<Part> parts = data.Add<Part>(2);
//     data[mesh].m_partCount = 2;
//     data.Point(data[mesh].m_pParts, parts);
//     data.Refer(data[parts + 1].m_pMaterial, "TEX:wood");
//
// The block moves while it grows: take records by their place each time.
class DataBlock
{
public:
    struct Reference
    {
        std::uint32_t m_offset;
        std::string m_fullName;
    };

    // Zeroed records.
    template<class T>
    Place<T> Add(std::size_t count = 1)
    {
        static_assert(std::is_trivially_copyable_v<T>);
        Align(alignof(T));
        const Place<T> place = { static_cast<std::uint32_t>(m_bytes.size()) };
        m_bytes.resize(m_bytes.size() + count * sizeof(T));
        return place;
    }
    template<class T>
    Place<T> AddCopy(std::span<const T> records)
    {
        const Place<T> place = Add<T>(records.size());
        if (!records.empty())
            memcpy(&m_bytes[place.m_offset], records.data(), records.size_bytes());
        return place;
    }
    template<class T>
    Place<T> AddCopy(const std::vector<T>& records)
    {
        return AddCopy(std::span<const T>(records));
    }
    Place<char> AddText(const std::string& text) // with its NUL
    {
        return AddCopy(std::span<const char>(text.c_str(), text.size() + 1));
    }
    // The saved form of a NameTable that holds the names under their numbers.
    Place<char> AddNames(const std::vector<std::string>& names);

    template<class T>
    T& operator[](Place<T> place)
    {
        return *reinterpret_cast<T*>(&m_bytes[place.m_offset]);
    }

    // Fills a pointer field of the block with the distance to its target, as Ptr32::Relocate expects it.
    template<class T, class Target>
    void Point(Ptr32<T>& field, Place<Target> target)
    {
        static_assert(std::is_convertible_v<Target*, T*>);
        PutWord(GetOffset(&field), target.m_offset - GetOffset(&field));
    }

    // The same with the distance from a record of the block, for the formats that count so.
    template<class Origin, class T, class Target>
    void PointFrom(Place<Origin> origin, Ptr32<T>& field, Place<Target> target)
    {
        static_assert(std::is_convertible_v<Target*, T*>);
        PutWord(GetOffset(&field), target.m_offset - origin.m_offset);
    }

    // The pack's load fills the field, of 4 bytes, with the address of the chunk of that name; without such a
    // chunk with 0, or with the name's index where the pack knows it as basic.
    template<class Field>
    void Refer(Field& field, const std::string& fullName)
    {
        static_assert(sizeof(Field) == 4);
        m_references.push_back({ GetOffset(&field), fullName });
    }

    void Align(std::size_t alignment) { m_bytes.resize((m_bytes.size() + alignment - 1) & ~(alignment - 1)); }

    const std::vector<std::byte>& GetBytes() const { return m_bytes; }
    const std::vector<Reference>& GetReferences() const { return m_references; }

private:
    std::uint32_t GetOffset(const void* field) const
    {
        return static_cast<std::uint32_t>(static_cast<const std::byte*>(field) - m_bytes.data());
    }
    void PutWord(std::uint32_t offset, std::uint32_t word) { memcpy(&m_bytes[offset], &word, sizeof word); }

    std::vector<std::byte> m_bytes;
    std::vector<Reference> m_references;
};
