#pragma once

#include "GameDB/GameDB.h"

#include <cstdint>

// For checking an address that the load of a pack has filled in: the size of the loaded chunk that begins
// there, of that type of resource unless it is RESTYPE_NONE. 0 when there is none. Any thread.
std::uint32_t GetSizeOfChunkAt(const void* address, GDBResType type);
