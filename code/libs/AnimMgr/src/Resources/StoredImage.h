#pragma once

#include "Base/Names.h"
#include "Base/Ptr32.h"

#include <cstddef>
#include <cstdint>
#include <initializer_list>

// Bytes from a file, being made ready for use in place. Nothing that it resolves leads outside of them.
class StoredImage
{
public:
    struct NamedTable
    {
        NameTable* m_pTable;
        const char* m_pTag;
    };

    StoredImage(void* start, std::size_t size) : m_pStart(static_cast<std::byte*>(start)), m_size(size) {}

    // The field holds the distance of so many records from `origin`, and gets their address.
    template<class T>
    bool Resolve(Ptr32<T>& field, const void* origin, std::int64_t count) const
    {
        const std::int64_t offset = static_cast<const std::byte*>(origin) - m_pStart +
                                    std::int64_t(static_cast<std::int32_t>(field.GetAddress()));
        if (offset < 0 || count < 0 || offset + count * std::int64_t(sizeof(T)) > std::int64_t(m_size))
            return false;
        field = reinterpret_cast<T*>(m_pStart + offset);
        return true;
    }

    // From their saved forms, which lie back to back from that offset on. All of them or none.
    bool LoadNames(std::size_t offset, MemHeapId heap, std::initializer_list<NamedTable> tables) const
    {
        bool sound = true;
        for (const NamedTable& named : tables)
        {
            named.m_pTable->Init(named.m_pTag, heap, 1024, 1024, 1024, 1024);
            sound = sound && offset < m_size && named.m_pTable->Load(m_pStart + offset, m_size - offset) != 0;
            offset += named.m_pTable->GetSaveSize();
        }
        if (!sound)
            for (const NamedTable& named : tables)
                named.m_pTable->Free();
        return sound;
    }

private:
    std::byte* m_pStart;
    std::size_t m_size;
};
