#pragma once

#include "GameDB/ChunkSearch.h"

#include <cstdint>

// Checks of the addresses that the load of a pack has filled in. Each should be that of another chunk, whose
// size and kind the pack does not compare with what the referring record says. Any thread.
namespace PackReferences
{
// Any address will do for no records.
template<class T>
bool IsArray(Ptr32<T> records, std::int64_t count)
{
    return count == 0 ||
           (count > 0 && std::uint64_t(count) <= GetSizeOfChunkAt(records, RESTYPE_NONE) / sizeof(T));
}

// Null stands for a resource that the packs do not have.
template<class Resource>
bool IsResourceOrNull(const Resource* resource, GDBResType type)
{
    return !resource || GetSizeOfChunkAt(resource, type) >= sizeof(Resource);
}
}
