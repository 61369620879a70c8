#pragma once

#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"

struct RenderMgrModel;

// A mesh that stands in for a thing that is not finished yet.
struct PlaceHolder
{
    static constexpr int Kind = KIND_PLACE_HOLDER;

    static inline bool ShowLabels = false; // a live tweak

    EntityCallbacks m_callbacks;
    const char* m_pLabel; // what it will be
    GDBHandle m_handle;
    RenderMgrModel* m_pModel;

    static bool Create(const NamedData* node, GDBHandle* out);
};
