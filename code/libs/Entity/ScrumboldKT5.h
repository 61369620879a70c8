#pragma once

#include "AI/TargetMgr.h"
#include "Entity/EntityMgr.h"
#include "Entity/EntityModels.h"
#include "GameDB/EntityKind.h"
#include "GameSys/StateMachine.h"

#include <span>

struct BVHObj;

// Three thieves who stand together. They vanish, and appear at another of their places, away from the hero,
// until spells have taken their health. Times are those of the unscaled game clock.
struct ScrumboldKT5
{
    static constexpr int Kind = KIND_THIEVES;
    static constexpr int Thieves = 3;
    static inline bool Teleporting = true; // a live tweak

    enum State : std::int32_t
    {
        WAITING,
        TAKE_OFF,
        AWAY,
        LANDING,
        STATE_COUNT,
    };

    EntityCallbacks m_callbacks = {};
    GDBHandle m_handle;
    Matrix44 m_matrix = MatrixIdentity; // as their models stand
    Targetable m_target;
    float m_health = 0;
    BVHObj* m_pBody = nullptr;
    StateMachine m_states = {};
    float m_stateTime = 0;     // of its beginning
    float m_stateDuration = 0; // seconds
    EntityModels m_thieves[Thieves];
    std::span<Matrix44> m_places;
    std::size_t m_place = 0;

    static bool Create(const NamedData* node, GDBHandle* out);
};
