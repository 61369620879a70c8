#pragma once

#include "Base/Ptr32.h"

#include <bit>
#include <cstdint>

// For the pointer fields of the formats that count from the start of a record, not from the field.
template<class T>
void SetOffset(Ptr32<T>& field, std::uint32_t offset)
{
    field = std::bit_cast<Ptr32<T>>(offset);
}
