#pragma once

#include "GameDB/GameDB.h"
#include "GameSys/StateMachine.h"
#include "GameUtils/TimedValues.h"
#include "Spells/SpellType.h"

struct NamedData;
struct Soldier;
struct SpellAttackTraits;

enum SpellAttackId : std::int32_t
{
    ATTACK_TORPEX,
    ATTACK_GLIMMEN,
    ATTACK_DISARMIS,
    ATTACK_IGNIVEX,
    ATTACK_DOLORIX,
    ATTACK_SAXIFEX,
    ATTACK_THROWN_POTION,
    ATTACK_COUNT,
    ATTACK_NONE = -1, // the selected spell is none of these
};

// One of a soldier's ways to shoot: it waits for its turn in his squad, then for him to be ready, perhaps
// gives a warning, casts, and ends when his animation does. What the spells differ in is a row of traits.
struct SpellAttack
{
    const SpellAttackTraits* m_pTraits = nullptr;
    Soldier* m_pSoldier = nullptr;
    StateMachine m_states = {};
    bool m_running = false;
    bool m_waiting = false;  // for him to come out of cover, or to stand still
    bool m_hasFlown = false; // since its start, a shot has left his hand
    std::int32_t m_descriptor = -1;
    GDBHandle m_spell; // of the last shot

    float m_shotInterval = 0; // average seconds, and up to so many more
    float m_shotIntervalRange = 0;

    struct Signal // of Ignivex and Saxifex
    {
        float m_secondsLeft = 0;
        GDBHandle m_effect;
    } m_signal;
    struct Burst // of Torpex
    {
        std::int32_t m_minimumSize = 5;
        std::int32_t m_maximumSize = 7;
        std::int32_t m_size = 0;
        std::int32_t m_shotsLeft = 0;
        float m_interval = 0;
        float m_intervalRange = 0;
        float m_secondsToNext = 0;
        float m_secondsSinceShot = 0;
        float m_nextShotInterval = 0;
    } m_burst;
    CooldownMeter m_heat;    // of Dolorix
    bool m_firstBeam = true; // the same

    void Init(Soldier* soldier, SpellAttackId id, const NamedData& settings);
    void Start();
    // At once, in whatever state: the squad gets its turn back, and a spell in his hand is gone. What flies
    // goes on.
    void Stop();
    void Update(); // once in each frame in which he acts, also while it does not run

    const char* GetStateName() const;
};
