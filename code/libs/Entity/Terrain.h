#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

struct RenderMgrModel;
struct StaticObj;

// A piece of a location that never moves: what is drawn of it, what collides, and the navigation grids on it,
// all in the portal cell that its "Cell" names. One whose "Cell" is "skybox" is drawn whatever cells are
// visible.
struct Terrain
{
    static constexpr int Kind = KIND_TERRAIN;

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    RenderMgrModel* m_pModel;
    StaticObj* m_pCollision; // null without a "CollisionMesh"

    static bool Create(const NamedData* node, GDBHandle* out);
};
