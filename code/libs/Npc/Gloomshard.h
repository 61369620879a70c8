#pragma once

#include "Entity/GameEffect.h"
#include "Npc/ActionClock.h"
#include "Npc/Creature.h"

#include <array>

struct SpellAim;
struct SpellCastParams;

enum GLOOMSHARD_STATE : std::int32_t
{
    GLOOMSHARD_STATE_IDLE,
    GLOOMSHARD_STATE_COMBAT,
    GLOOMSHARD_STATE_DEAD, // nothing kills it
    GLOOMSHARD_STATE_COUNT,
};

enum GLOOMSHARD_ACTION : std::int32_t
{
    GLOOMSHARD_ACTION_IDLE,
    GLOOMSHARD_ACTION_MORTAR,
    GLOOMSHARD_ACTION_MISSILE,
    GLOOMSHARD_ACTION_BEAM,
    GLOOMSHARD_ACTION_COUNT,
};

// A cursed locket that nothing harms. It lobs flasks, fires volleys of missiles and sweeps its victim with
// beams, and rests after each attack. What is seen of it are its effects.
struct Gloomshard : Creature
{
    static constexpr int Kind = NPC_GLOOMSHARD;
    static constexpr int PhaseCount = 4;

    std::int32_t m_phase = 0; // whose attacks and effect it has; its creator's to choose

    static bool Create(const NamedData* node, GDBHandle* out);

    GLOOMSHARD_STATE GetState() const { return static_cast<GLOOMSHARD_STATE>(m_states.m_currentState); }

private:
    struct Phase
    {
        std::array<float, GLOOMSHARD_ACTION_COUNT> m_chances; // percent
        GameEffect m_effect;
    };

    static const StateFunction States[GLOOMSHARD_STATE_COUNT];

    void ReadPhase(const NamedData* set, Phase* phase);
    static void Destroy(void* locket);
    static void Update(void* locket);
    static void DebugDraw(void* locket);

    void StateIdle(StatePhase phase);
    void StateCombat(StatePhase phase);
    void StateDead(StatePhase phase);

    void ChooseAction();
    void StartAction(int action);
    void UpdateAction();
    bool IsShotDue() const;
    void WaitForNextShot(float seconds, float range);
    void CountShot();
    SpellCastParams MakeCast(const SpellAim& aim) const;
    bool FireMortar();
    void FireMissiles();
    bool CastBeam();
    void UpdateBeam();
    void ReleaseBeam();

    void Shine(float blend);
    Matrix44 GetLaunchMatrix() const;
    Vec3 AimAt(const Vec3& toTarget, float speed, const Vec3& unsolved) const;
    Vec3 AimBeam(const Vec3& launchPoint) const;

    Phase m_phases[PhaseCount] = {};
    NameKey m_shineName;
    EntityRef<GameEffect> m_shine; // where its spells begin
    ActionClock m_actions;

    // Of the attack that goes on.
    std::int32_t m_shotsFired = 0;
    std::int32_t m_shotCount = 0;
    float m_nextShotTime = 0;
    GDBHandle m_beam;
    Vec3 m_beamOffset = {}; // from its victim; it closes in
};
