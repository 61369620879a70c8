#pragma once

#include "GameDB/GameDB.h"

#include <cstdint>

struct NamedData;

// How game code finds, makes and ends entities by name. To keep one, or to know its type, see EntityRef. Main
// thread only.

// The record of the entity of that name ("ENT:" and the name in the database); null, and the outputs
// untouched, when there is none.
void* FindEntity(const char* name, GDBHandle* handleOut = nullptr, int* kindOut = nullptr);
void* FindEntityByKey(const NameKey& name);
bool FindEntityHandle(GDBHandle* out, const char* name);
void* GetEntityData(const GDBHandle& handle); // null when it is gone

// Makes the entity that the location's creation data of that name describes. Returns its id, or
// GDBHandle::NoId without such data or when it cannot be made. Making one that exists ends the program.
std::uint32_t CreateEntity(const NameKey& name);
// The same, but nothing when it exists; false when it does not afterwards.
bool CreateEntityIfAbsent(const NameKey& name);
// For effects, which are put in that place. False when the node is null or makes nothing. `out` may be null.
bool CreateEntityFromNode(const NamedData* node, const Matrix44& transform, GDBHandle* out);

// Ends the entity that the creation data of that name describes, if it exists. With `letExit` a soldier is
// asked to leave by himself instead.
void KillEntity(bool letExit, const NameKey& name);
void KillEntityByHandle(const GDBHandle& handle);

// For each "Entity" of the "CreationList" of that name. Those that exist already are left alone.
void CreateEntityList(const NameKey& list);
void KillEntityList(bool letExit, const NameKey& list);

// False without such data; also, with the position zeroed, when it has no "Position". `rotation` may be null.
bool GetCreationTransform(const NameKey& name, Vec3* position, Quat* rotation = nullptr);

// Opens or closes the navigation join of that creation data. False when there is none.
bool SetNavJoinState(bool open, const NameKey& name);

// Nothing, and false, for a handle that is no effect's, or whose effect is gone.
bool IsGameEffectPlaying(const GDBHandle& effect);
void StopGameEffect(const GDBHandle& effect);
void SetGameEffectTransform(const GDBHandle& effect, const Matrix44& transform);

enum class FlitstrideEffectKind
{
    Sentrels = 1,
    Flying = 2,
};
NameKey GetFlitstrideEffectName(FlitstrideEffectKind kind); // empty when the location has none

// These make an effect and start it, whatever its data says of that; it is gone once it has faded. No handle
// when there is none of that name. The second takes that which the location's record has for a dash.
GDBHandle StartEffect(const NameKey& name, const Matrix44& place);
GDBHandle StartFlitstrideEffect(const NameKey& record, const Matrix44& place);
