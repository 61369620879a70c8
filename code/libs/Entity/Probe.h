#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

// For level designers: it draws rays in all directions, as far as the collision around it lets them.
struct Probe
{
    static constexpr int Kind = KIND_PROBE;

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    Matrix44 m_worldMatrix;

    static bool Create(const NamedData* node, GDBHandle* out);
    static void Terminate(void* probe);
};
