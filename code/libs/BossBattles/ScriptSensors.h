#pragma once

#include "Base/Math.h"
#include "GameDB/GameDB.h"

#include <span>

struct NamedData;

// What a scripted character notices: how near the hero is, whether a spell is about to hit it. Each sensor
// has a trigger value from 0 to 1, and what its owner does about it. Main thread.
namespace ScriptSensors
{
// What a step of a sequence says of a sensor. Its values are four lengths and times, as the sensor's kind
// has them.
struct Parameters
{
    NameKey m_name;
    std::int32_t m_priority = 0;
    float m_values[4] = {};
};

struct Sensor
{
    NameKey m_name;
    std::int32_t m_priority = 0;
    bool m_enabled = false;
    bool m_triggered = false; // in this frame
    bool m_isCurrent = false; // its owner is acting on it
    std::uint32_t m_category = 1;
    float m_triggerValue = 0;
    const void* m_pUserValue = nullptr;
    Sensor* m_pNext = nullptr; // in its set

    virtual ~Sensor() = default;
    virtual void Update(const GDBHandle& /*owner*/, const Vec3& /*position*/) {}
    virtual void SetParameters(const Parameters&) {}

    float GetTriggerValue() const { return m_enabled && m_triggered ? m_triggerValue : 0; }
};

// The nearer the hero, the higher.
struct DistanceTrigger : Sensor
{
    float m_minDistance = 0;
    float m_maxDistance = 10;

    void Update(const GDBHandle& owner, const Vec3& position) override;
    void SetParameters(const Parameters& parameters) override; // those two are the first
};

// The sooner a spell arrives, the higher. For a while afterwards it sinks.
struct SpellIncomingTrigger : Sensor
{
    float m_minTime = 0;
    float m_timeToHit = 5;
    float m_sphereSize = 1.5f;
    float m_coolDownTime = 0;

    void Update(const GDBHandle& owner, const Vec3& position) override;
    void SetParameters(const Parameters& parameters) override; // all four, in that order

private:
    float m_coolDownEnd = 0;
};

struct AlwaysSensor : Sensor
{
    void Update(const GDBHandle&, const Vec3&) override { m_triggered = true; }
};

struct Trigger
{
    NameKey m_name;
    float m_value;
    bool m_isCurrent;
};

// Part of its owner's record. It holds no memory.
struct SensorSet
{
    GDBHandle m_owner;
    std::uint32_t m_activeMask = ~0u; // of the sensors' categories

    DistanceTrigger m_playerDistance;
    SpellIncomingTrigger m_spellsIncoming;
    AlwaysSensor m_default;

    // With the three above as "PlayerDistance", "SpellsIncoming" and "Default", none of them enabled.
    void Init(const GDBHandle& owner);
    void Add(const NameKey& name, Sensor* sensor); // nothing when it is there
    void RemoveAll() { m_pFirst = nullptr; }
    void DisableAll();
    void ClearCurrentMarks();
    Sensor* FindSensor(const NameKey& name) const; // null when absent

    void Update(); // once a frame
    // One that triggers more than those before it, and is no less important. False when none triggers.
    bool ChooseBest(Trigger* out) const;

private:
    bool IsActive(const Sensor& sensor) const
    {
        return (sensor.m_category & m_activeMask) == sensor.m_category;
    }

    Sensor* m_pFirst = nullptr;
    int m_framesToWait = 0;
};

inline constexpr int MaxParameters = 4;
// Of a sequence's node, whose items "Sensor" name its sensors. Returns how many; a fifth is fatal.
int ReadParameters(const NamedData& node, std::span<Parameters, MaxParameters> out);
}
