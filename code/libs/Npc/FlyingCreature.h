#pragma once

#include "AI/AIRegion.h"
#include "Npc/ActionClock.h"
#include "Npc/Creature.h"
#include "Npc/FlightMotion.h"

// One that flies along its paths until it sees an enemy, and then fights him in the air.
struct FlyingCreature : Creature
{
    std::int32_t m_index = 0; // counts all of its kind, for the debug views

    AIRegion m_tether; // found in the first update: the location may make it later than the creature
    Vec3 m_sensorPivot = {};
    PathType m_pathType = PathType::PingPong;
    NameKey m_pathName;
    NameKey m_exitPathName; // flown before it fights
    bool m_exitPathStarted = false;
    bool m_fliesOneWayPathOnce = false; // else it flies back when it has come to the end

    FlightMotion m_flight;
    ActionClock m_actions;

    // InitSenses, and the node's "Path", "PathType", "IdleExitPath", "TetherRegion" and "StaticSensorPivot",
    // a set whose "Position" the sensor sees from in place of the creature's own.
    void InitFlying(const NamedData& node, float acquireRange, float keepRange);

    // Creature::Sense, once the tether is known.
    void Sense(std::initializer_list<PositionSelectorSettings*> selectors);
    void StartIdle();
    // Idle: along its path, or on the spot. Once it sees an enemy, the exit path comes first, if there is
    // one. True when the fight may begin.
    bool FlyUntilFight(bool seesEnemy, float acceleration, float maximumSpeed);

private:
    NameKey m_tetherName;
    bool m_pathFlown = false;
};
