#pragma once

#include "GameDB/NamedData.h"

// The level data of a location or mission, as a pack holds it: named-data records with all that they share.
// Its pointers are stored as distances, and its names in their saved form, right behind it.
struct CreationData
{
    NamedDataHeader m_header;
    std::int32_t m_nodeCount;
    Ptr32<Ptr32<NamedData>> m_pNodes;

    // Makes the loaded data usable, once; `size` is that of its chunk. The names take memory of the
    // location's heap, until Free. False, with nothing to free, when the data is damaged.
    bool Relocate(std::size_t size);
    void Free();
};
static_assert(sizeof(CreationData) == 96);
static_assert(offsetof(CreationData, m_pNodes) == 92);
