/*
 * Lets a scripted NPC notice how near the player is and whether a spell is coming, and picks the
 * sensor that matters most. A SensorSet links its own sensors into a list; Update refreshes those
 * that are enabled and active, and ChooseBest then compares their priorities and values.
 * ReadParameters takes the settings from script data in the order in which each SetParameters
 * reads them. Init has to come first, since it builds the list.
 */
#include "BossBattles/ScriptSensors.h"

#include "AI/TargetMgr.h"
#include "BossBattles/FightGeometry.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/GameTimer.h"
#include "Npc/NPC.h"
#include "Player/PlayerMgr.h"
#include "Spells/SpellsMgr.h"

#include <algorithm>
#include <array>

using namespace ScriptSensors;

namespace
{
constexpr int FirstFrames = 6; // in which a new set notices nothing
constexpr char PlayerDistance[] = "PlayerDistance";
constexpr char SpellsIncoming[] = "SpellsIncoming";
constexpr float EyeHeight = 1.5f;
constexpr int SpellPriority = 100;

// 1 at the low end or below it, 0 at the high end.
float GetNearness(float value, float low, float high)
{
    // With low 2 and high 10, a value of 5 gives 1 - 3/8 = 0.625. When low is not below high there
    // is no slope to divide by, and the result is a plain 1 or 0.
    return low < high ? 1 - std::clamp((value - low) / (high - low), 0.0f, 1.0f) : value <= low;
}
}

void DistanceTrigger::Update(const GDBHandle&, const Vec3& position)
{
    const Player* const player = PlayerMgr::GetFirstPlayer();
    const float distance = DistanceToTarget(position, player ? player->m_handle : GDBHandle());
    m_triggered = distance < m_maxDistance;
    // Out of range the last value stays, and m_triggered alone tells that it no longer holds.
    if (m_triggered)
        m_triggerValue = GetNearness(distance, m_minDistance, m_maxDistance);
}

void DistanceTrigger::SetParameters(const Parameters& parameters)
{
    m_minDistance = parameters.m_values[0];
    m_maxDistance = parameters.m_values[1];
}

void SpellIncomingTrigger::Update(const GDBHandle& owner, const Vec3& position)
{
    const float now = g_gameClock.m_scaledTotalSeconds;
    // This sensor counts as triggered even with no spell about; a value of 0 is what makes
    // ChooseBest pass it over.
    m_triggered = true;
    if (IncomingSpell spell; SpellsMgr::FindIncomingSpell(
            &spell, { .m_centre = position, .m_radius = m_sphereSize, .m_entity = owner }))
    {
        m_triggerValue = GetNearness(spell.m_time, m_minTime, m_timeToHit);
        m_coolDownEnd = now + m_coolDownTime;
    }
    else
        m_triggerValue = m_coolDownTime > 0 && m_coolDownEnd > now
                             ? 1 - GetNearness(m_coolDownEnd - now, 0, m_coolDownTime)
                             : 0;
}

void SpellIncomingTrigger::SetParameters(const Parameters& parameters)
{
    m_minTime = parameters.m_values[0];
    m_timeToHit = parameters.m_values[1];
    m_sphereSize = parameters.m_values[2];
    m_coolDownTime = parameters.m_values[3];
}

// The list points at members of this very object, so a set must not be copied or moved once it has
// been initialised.
void SensorSet::Init(const GDBHandle& owner)
{
    *this = {};
    m_owner = owner;
    m_framesToWait = FirstFrames;
    m_spellsIncoming.m_priority = SpellPriority;
    m_default.m_triggerValue = 0.5f;
    Add(PlayerDistance, &m_playerDistance);
    Add(SpellsIncoming, &m_spellsIncoming);
    Add("Default", &m_default);
}

// Walks along the links themselves, so an empty list needs no special case. A sensor already in
// the list keeps its name and place; adding it twice would otherwise close the list into a loop.
void SensorSet::Add(const NameKey& name, Sensor* sensor)
{
    Sensor** end = &m_pFirst;
    for (; *end; end = &(*end)->m_pNext)
        if (*end == sensor)
            return;
    sensor->m_name = name;
    sensor->m_pNext = nullptr;
    *end = sensor;
}

void SensorSet::DisableAll()
{
    for (Sensor* sensor = m_pFirst; sensor; sensor = sensor->m_pNext)
        sensor->m_enabled = sensor->m_triggered = false;
}

void SensorSet::ClearCurrentMarks()
{
    for (Sensor* sensor = m_pFirst; sensor; sensor = sensor->m_pNext)
        sensor->m_isCurrent = false;
}

Sensor* SensorSet::FindSensor(const NameKey& name) const
{
    Sensor* sensor = m_pFirst;
    while (sensor && sensor->m_name != name)
        sensor = sensor->m_pNext;
    return sensor;
}

void SensorSet::Update()
{
    // The first six updates after Init are used up here without a sensor being run.
    if (m_framesToWait > 0)
    {
        --m_framesToWait;
        return;
    }
    const NPC* const owner = NPC::Find(m_owner);
    if (!owner)
        return;
    // A point at eye height above the owner is the starting value, which the aim point replaces
    // when there is one.
    Vec3 position = owner->GetPosition() + WorldUp * EyeHeight;
    TargetMgr::GetTargetAimPoint(&m_owner, &position);
    for (Sensor* sensor = m_pFirst; sensor; sensor = sensor->m_pNext)
        if (sensor->m_enabled && IsActive(*sensor))
            sensor->Update(m_owner, position);
}

// A sensor takes the lead only if neither its priority nor its value is below the leader's, so on
// a full tie the later one in the list wins. Without a candidate *out is left as it was.
bool SensorSet::ChooseBest(Trigger* out) const
{
    int bestPriority = -1;
    float bestValue = -1;
    for (const Sensor* sensor = m_pFirst; sensor; sensor = sensor->m_pNext)
    {
        const float value = sensor->GetTriggerValue();
        if (!IsActive(*sensor) || sensor->m_priority < bestPriority || value == 0 || value < bestValue)
            continue;
        bestPriority = sensor->m_priority;
        bestValue = value;
        *out = { sensor->m_name, value, sensor->m_isCurrent };
    }
    return bestPriority >= 0;
}

int ScriptSensors::ReadParameters(const NamedData& node, std::span<Parameters, MaxParameters> out)
{
    const int count = CountItems(node, "Sensor");
    // Checked before the loop, because out has room for MaxParameters entries and no more.
    if (count > MaxParameters)
        FATAL("Too many sensors on ScriptedNPC sequence");
    for (int i = 0; i < count; ++i)
    {
        const auto get = [&](const char* key) { return node.GetFloat(NameKey::MakeIndexed(key, i)); };
        out[i] = { .m_name = node.GetText(NameKey::MakeIndexed("Sensor", i)),
                   .m_priority = node.GetInt(NameKey::MakeIndexed("Priority", i)) };
        if (out[i].m_name == PlayerDistance)
            std::ranges::copy(std::array{ get("MinDistance"), get("MaxDistance") }, out[i].m_values);
        else if (out[i].m_name == SpellsIncoming)
            std::ranges::copy(std::array{ 0.0f, get("TimeToHit"), get("SphereSize"), get("CoolDownTime") },
                              out[i].m_values);
    }
    return count;
}
