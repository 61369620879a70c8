#pragma once

#include "Npc/Creature.h"

// One that its legs carry: it goes the way its animation steps, and turns by itself.
struct WalkingCreature : Creature
{
    std::int32_t m_index = -1; // counts all of its kind, for the debug views

    Vec3 m_facing = {};    // which it turns towards
    float m_turnRate = 90; // degrees a second
    bool m_gotHit = false; // it winces until its animation says that it is over

    PathType m_pathType = PathType::PingPong;
    NameKey m_pathName;

    // InitSenses, and the node's "Path" and "PathType". It notices only what it sees, or hears.
    void InitWalking(const NamedData& node, float acquireRange, float keepRange);

    // Idle: along its path, again and again. False while it stands.
    bool WalkPath(bool upright);
    // To where its route leads. False when it is there, or has none.
    bool WalkRoute();

    // Each frame, after its states.
    void Turn();
    void Animate(const char* flag); // of what it does, in its move tree
    void StandUpright();
};
