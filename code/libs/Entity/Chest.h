#pragma once

#include "Entity/GameEffect.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"
#include "InteractionMgr/Interactable.h"
#include "MissionMgr/MissionMgr.h"

struct AnimPhysObj;

// The hero opens it at its prompt, and at the next takes what it holds. Its lid is an entity of its own, made
// of the same node: their name finds the lid. Main thread.
struct Chest
{
    static constexpr int Kind = KIND_CHEST;

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    EntityRef<AnimPhysObj> m_lid;
    Vec3 m_position = {};
    Interactable m_offer; // of IT_NONE once it is empty
    MissionSaveCallbacks m_saveCallbacks = {};

    GameEffect m_effect = {}; // plays while it is open and full
    GameEffectDef m_effectDefinition = {};

    NameKey m_pickupName; // of the item's info record
    std::int32_t m_count = 1;
    std::int32_t m_itemType = -1; // an InventoryItemType
    bool m_opened = false;

    static bool Create(const NamedData* node, GDBHandle* out);

    void OnActivate();
    void RestoreState(); // open and empty when the hero has its item, else shut and full
};
