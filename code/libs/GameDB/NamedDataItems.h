#pragma once

#include "GameDB/NamedData.h"

// The length of an array: its items count from 0, and the first that is missing ends it.
inline int CountItems(const NamedData& node, const char* key)
{
    int count = 0;
    while (node.Has(NameKey::MakeIndexed(key, count)))
        ++count;
    return count;
}
