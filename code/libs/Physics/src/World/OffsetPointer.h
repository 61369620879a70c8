#pragma once

#include "Base/Ptr32.h"

// Makes a pointer of a field that holds a distance from `base`; 0 stays null.
template<class T>
void ResolveOffset(Ptr32<T>& field, void* base)
{
    if (field.GetAddress() != 0)
        field =
            reinterpret_cast<T*>(static_cast<char*>(base) + static_cast<std::int32_t>(field.GetAddress()));
}
