#pragma once

#include "Npc/NPC.h"
#include "Physics/Intersect.h"

enum WILLOW_STATE : std::int32_t
{
    WILLOW_STATE_IDLE,
    WILLOW_STATE_ATTACK,
    WILLOW_STATE_STILL, // never entered, as the next
    WILLOW_STATE_REMOVE,
    WILLOW_STATE_COUNT,
};

// A tree that lashes out at whoever stands in one of its regions, when the hero comes into them or a heavy
// spell hits it. Nobody can harm it.
struct Willow : NPC
{
    static constexpr int Kind = NPC_WILLOW;

    static bool Create(const NamedData* node, GDBHandle* out);

    WILLOW_STATE GetState() const { return static_cast<WILLOW_STATE>(m_states.m_currentState); }

private:
    static const StateFunction States[WILLOW_STATE_COUNT];

    static void Destroy(void* willow);
    static void Update(void* willow);
    static void OnMessage(NPC* willow, HitMessage* hit);

    void StateIdle(StatePhase phase);
    void StateAttack(StatePhase phase);
    void StateRemove(StatePhase phase);

    void FindRegions();
    void DealHits();
    void Animate();

    PooledList<NameKey> m_lstRegionNames; // until the first update: the location may make them after the tree
    PooledList<OrientedBox> m_lstBoxes;
    bool m_attackEnded = false; // as its animation says, and the next
    bool m_hitMoment = false;
    bool m_removeRequest = false;
};
