#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// A named place in the world.
struct Locator
{
    static constexpr int Kind = KIND_LOCATOR;

    Matrix44 m_worldMatrix; // its "Rotation", turned half round
    NameKey m_name;
    EntityCallbacks m_callbacks;
    GDBHandle m_handle;

    static bool Create(const NamedData* node, GDBHandle* out);
};
