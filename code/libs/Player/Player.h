#pragma once

#include "Base/Math.h"
#include "Entity/EntityMgr.h"
#include "GameDB/GameDB.h"

#include <cstdint>

struct NamedData;

enum PlayerKind : std::int32_t // subtypes of the entities in the database
{
    PLAYER_ON_FOOT = 16,
    PLAYER_SIDECAR = 17,
};

// What the game's frame and the saves call of the player. Empty slots are null.
struct PlayerCallbackRecord
{
    void* m_pOwner;
    void (*m_pfnThink)(void* owner, std::int32_t requestPending);
    void (*m_pfnAnimUpdate)(void* owner);
    void (*m_pfnUpdate)(void* owner);
    void (*m_pfnReadStats)(void* owner);  // from the settings, after every load
    void (*m_pfnWriteStats)(void* owner); // before the mission states are saved
    std::int32_t m_busy;                  // in an action that a pause must wait for
    void (*m_pfnAfterThink)(void* owner);
    void (*m_pfnLiveEdit)(void* owner, NamedData* node);
};

// What scripts and dialogue allow the player to do.
struct PlayerPermissions
{
    bool m_cast = true;
    bool m_run = true;
    bool m_move = true;
};

struct Player
{
    GDBHandle m_handle;
    Matrix44 m_worldMatrix;
    EntityCallbacks m_entityCallbacks;
    PlayerCallbackRecord m_callbacks;
    const NamedData* m_pNode; // its level data, null without any

    PlayerPermissions m_permissions;

    float m_health;
    float m_maximumHealth;
    float m_healthRechargeRate;
    float m_difficultyFactor;
    std::int32_t m_invulnerable;
    std::int32_t m_missionFailed; // the way it died shows its mark before the restart
    std::int32_t m_cinematicLock; // no control while it is set

    std::int32_t m_knownSpells[11]; // SpellType
    std::int32_t m_knownSpellCount;
    std::int32_t m_shieldAvailable;
    std::int32_t m_dashAvailable;

    static bool Create(const NamedData* node, GDBHandle* out);
    bool KnowsSpell(int spellType) const;
};
