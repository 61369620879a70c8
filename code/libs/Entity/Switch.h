#pragma once

#include "Base/Names.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/GameDB.h"
#include "InteractionMgr/Interactable.h"

// An unseen thing for the hero to use. It counts his uses in a persistent variable, and goes after the last.
struct Switch
{
    static constexpr int Kind = KIND_SWITCH;

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    Interactable m_offer;
    Vec3 m_position = {};
    std::int32_t m_cell = -1;
    std::int32_t m_uses = 0;
    std::int32_t m_useCount = 0;  // 0: any number
    const char* m_pVariable = ""; // its name: a loaded save replaces the chunks

    static bool Create(const NamedData* node, GDBHandle* out);

    bool IsUsedUp() const { return m_useCount != 0 && m_uses >= m_useCount; }
    void OnActivate();
};
