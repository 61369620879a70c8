#pragma once

#include "GameDB/GameDB.h"

#include <cstdint>

// How game code finds and makes entities by name. Main thread only.

// The record of the entity of that name ("ENT:" and the name in the database); null, and the outputs
// untouched, when there is none.
void* FindEntity(const char* name, GDBHandle* handleOut = nullptr, int* kindOut = nullptr);
void* FindEntityByKey(const NameKey& name);

// Makes the entity that the location's creation data of that name describes. Returns its id, or
// GDBHandle::NoId without such data or when it cannot be made. Making one that exists ends the program.
std::uint32_t CreateEntity(const NameKey& name);
