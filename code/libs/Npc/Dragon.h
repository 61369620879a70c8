#pragma once

#include "Entity/GameEffect.h"
#include "Npc/Creature.h"

#include <span>

struct Player;

enum class DragonTrigger // of a move, which it goes on with until another
{
    None,
    Angry,
    WingFlap,
    SmashStuff,
    EndAttack,
    Count,
};

// Turns the head to and fro, from 0 (its left) to 1.
struct DragonHead
{
    DragonTrigger m_trigger = DragonTrigger::None;
    float m_period = 5; // seconds of a sweep
    float m_low = 0;
    float m_high = 1;
    bool m_hold = true; // it lies still
    float m_start = 0;  // on the game clock, unscaled
    float m_from = 0;   // where it was then

    void Sweep(float period, float low, float high);
    float GetValue() const;
};

// The chained dragon. It wakes when the hero comes, and burns whom its flame meets; he gets past from one
// safe zone to the next, and by the braziers that go up one after the other. The level names regions,
// braziers and pillars in lists. It never moves, and nothing harms it.
struct Dragon : NPC
{
    static constexpr int Kind = NPC_DRAGON;

    enum State
    {
        ASLEEP,
        WAKE,
        BREATHE,
        EXIT_CYCLE, // the fire leaves a way out now and then
        SMASH,
        STATE_COUNT,
    };

    DragonHead m_head; // missions set its trigger, and then call the next

    static bool Create(const NamedData* node, GDBHandle* out);
    void UpdateHeadMoveTree();

private:
    enum Zone // how far the hero has got
    {
        ZONE_START,
        ZONE_FIRST,
        ZONE_SECOND,
        ZONE_THIRD,
        ZONE_BRAZIERS,
        ZONE_COUNT,
    };

    struct Brazier
    {
        NameKey m_name;
        bool m_exploded = false;
    };

    static const StateFunction States[STATE_COUNT];
    static const StateFunction Zones[ZONE_COUNT];

    static void Destroy(void* dragon);
    static void Update(void* dragon);
    static void PostAnimUpdate(void* dragon);

    void StateAsleep(StatePhase phase);
    void StateWake(StatePhase phase);
    void StateBreathe(StatePhase phase);
    void StateExitCycle(StatePhase phase);
    void StateSmash(StatePhase phase);
    void ZoneStart(StatePhase phase);
    void ZoneFirst(StatePhase phase);
    void ZoneSecond(StatePhase phase);
    void ZoneThird(StatePhase phase);
    void ZoneBraziers(StatePhase phase);

    void SetTrigger(DragonTrigger trigger);
    float GetStateSeconds() const;
    bool IsHeroInZone(int zone) const;

    void Breathe(bool on);
    bool IsInFlame(const Player& hero, const Vec3& mouth) const;
    void BurnHero(const Player& hero, const Vec3& mouth) const;
    void DriveFire(const Matrix44& jaw, bool on);
    void HeatPillars(const Vec3& mouth, bool on);

    void RelightBraziers();
    void CheckBraziers();
    void UpdateBrazierChain();

    StateMachine m_zones = {};
    std::span<NameKey> m_activationRegions;
    std::span<NameKey> m_safeZones;
    std::span<Brazier> m_braziers;
    std::span<NameKey> m_pillars; // their glow
    bool m_pillarsDarkened = false;

    Matrix44 m_jaw = MatrixIdentity; // at its mouth; the flame leaves it along the first row
    bool m_breathes = false;
    float m_heading = 0;    // of the jaw, in the last frame of the game's clock
    Vec3 m_flameWay = {};   // level; it lags behind the jaw
    float m_exitTime = 0;   // when the way out is shut again; under the time scale, as the next two
    float m_chainStart = 0; // of the braziers
    float m_lastExplosion = 0;
    bool m_inChange[2] = {}; // the regions that let the fire begin anew
    bool m_waits = false;
};

// The marker of the way out of the dragon's hall.
void SetExitObjectiveMarker(bool on);
