#pragma once

#include "AI/TargetMgr.h"
#include "Entity/EntityMgr.h"
#include "GameDB/EntityKind.h"
#include "GameDB/EntityRef.h"

struct BVHObj;
struct GameEffect;

// The fire in a bowl, which the hero's spells set off: it hurts all around it, may throw out a pickup once,
// and may light itself again. The bowl itself is scenery. Main thread.
struct ExplodingBrazier
{
    static constexpr int Kind = KIND_EXPLODING_BRAZIER;
    static constexpr float FullHealth = 100;

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    const NamedData* m_pNode = nullptr;
    Matrix44 m_matrix = MatrixIdentity;
    BVHObj* m_pBody = nullptr;
    float m_collisionRadius = 0;
    Targetable m_target;
    float m_health = FullHealth; // 0 once it has exploded

    float m_coreDamage = 0;
    float m_coreRadius = 0; // the damage is the same up to the burst radius
    float m_burstRadius = 0;
    float m_rechargeTime = 0; // 0: it stays out
    float m_explodeTime = 0;

    EntityRef<GameEffect> m_flame;
    EntityRef<GameEffect> m_burntOut;
    bool m_blendsFlame = false; // it is turned down instead of being stopped
    const char* m_pPickup = ""; // empty once it is thrown

    static bool Create(const NamedData* node, GDBHandle* out);

    void Relight();
};
