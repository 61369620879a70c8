#pragma once

#include "GameDB/GameDB.h"

#include <cstddef>
#include <cstdint>

// Checks of the addresses that the load of a pack has filled in. Each should be that of another chunk, whose
// size and kind the pack does not compare with what the referring record says. Any thread.
namespace PackReferences
{
// A chunk with room for so many records begins there; of that type of resource, unless it is RESTYPE_NONE.
bool IsChunkAt(const void* address, std::uint64_t count, std::size_t recordSize, GDBResType type);

// Any address will do for no records.
template<class T>
bool IsArray(Ptr32<T> records, std::int64_t count)
{
    return count == 0 || (count > 0 && IsChunkAt(records, count, sizeof(T), RESTYPE_NONE));
}

// Null stands for a resource that the packs do not have.
template<class Resource>
bool IsResourceOrNull(const Resource* resource, GDBResType type)
{
    return !resource || IsChunkAt(resource, 1, sizeof(Resource), type);
}
}
