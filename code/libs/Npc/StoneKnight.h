#pragma once

#include "Npc/Giant.h"

// A statue that helps against a giant. A mission wakes him and sends him to his post; there he strikes when
// his enemy is near, and gets out of the way of the club as long as he can. Only that harms him.
struct StoneKnight : NPC
{
    static constexpr int Kind = NPC_STONE_KNIGHT;

    enum State
    {
        IDLE,
        WALK,
        GUARD,
        SMASHED,
        STATE_COUNT,
    };

    GDBHandle m_guardTarget; // the giant; his mission sets it

    static bool Create(const NamedData* node, GDBHandle* out);

    State GetState() const { return static_cast<State>(m_states.m_currentState); }

    void WalkPath(Path* path); // nothing for null. A path of his own in the level data goes before it
    void Stop();               // until he is sent again; nobody can aim at him
    void SignalDodge(GiantSwing swing, float damage);

private:
    enum Action
    {
        Stand,
        Walk,
        Defend,
        Strike,
        Duck,
        SideStep,
        ActionCount,
    };

    static const StateFunction States[STATE_COUNT];

    static void Update(void* knight);
    static void OnHit(NPC* knight, HitMessage* hit);

    void StateIdle(StatePhase phase);
    void StateWalk(StatePhase phase);
    void StateGuard(StatePhase phase);
    void StateSmashed(StatePhase phase);

    void Animate();
    void Decide();
    void DrawDecisionTime();
    void LeaveProp() const;

    PathType m_pathType = PathType::PingPong;
    NameKey m_pathName;
    EntityRef<Path> m_walkPath;
    Vec3 m_facing = {};

    Action m_action = Stand;
    bool m_flinches = false;
    bool m_isDodging = false;
    bool m_isBroken = false;
    bool m_removeRequest = false;
    GiantSwing m_smashedBy = GIANT_SWING_NONE;
    float m_nearTime = 0; // on the game clock, under its time scale; 0: the giant has not come near yet
    float m_decisionInterval = 0;
};
