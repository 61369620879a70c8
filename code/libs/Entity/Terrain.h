#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/GameDB.h"

struct RenderMgrModel;

// A piece of a location that never moves. One whose "Cell" is "skybox" is drawn whatever cells are visible.
struct Terrain
{
    static constexpr int Kind = 68;

    EntityCallbacks m_callbacks;
    GDBHandle m_handle;
    RenderMgrModel* m_pModel;

    static bool Create(const NamedData* node, GDBHandle* out);
};
