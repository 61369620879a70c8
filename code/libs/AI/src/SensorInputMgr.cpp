/*
 * Keeps the sounds, visuals and probes that AI senses react to, and finds them by handle or by
 * place. A pool for each kind holds the records and enters them in GameDB, so callers can keep
 * handles. Owners refresh their inputs; Update ages the sounds and visuals, sorts them by distance
 * from the world origin and counts the live ones, and the near searches depend on that order. Init
 * must come first, and nothing can be created or found until SetEnabled turns the manager on.
 */
#include "AI/SensorInputMgr.h"

#include "GameSys/GameTimer.h"

#include <algorithm>

namespace
{
// A sound or visual that is not refreshed runs out of life after this much scaled game time.
constexpr float LifeSeconds = 0.5f;
constexpr float ProbeMemorySeconds = 1;

bool s_enabled;
SensorInputCounts s_counts;

// The inputs of one kind. A record stays where it is when the list is sorted.
template<class Input, GDBResType Type>
struct InputPool
{
    PooledList<Input> m_lstInputs;

    // GameDB is given the address of the record, which is what Find later returns, so a registered
    // record must not move.
    Input* Create(const char* name, const GDBHandle& source)
    {
        Input* const input = m_lstInputs.PushBack({});
        input->m_source = source;
        char fullName[GameDB::MaxName];
        GameDB::MakeResourceName(Type, fullName, sizeof fullName, name);
        GameDB::Add(&input->m_handle, Type, fullName, input);
        return input;
    }

    // The type is compared before the cast, since a handle to another kind of resource also yields
    // a plain pointer. While the manager is disabled the type stays RESTYPE_NONE, so nothing is
    // found and the update, consume and destroy calls do nothing.
    Input* Find(const GDBHandle* handle)
    {
        GDBResType type = RESTYPE_NONE;
        void* const data = s_enabled ? GameDB::GetData(handle, &type) : nullptr;
        return type == Type ? static_cast<Input*>(data) : nullptr;
    }

    void Destroy(const GDBHandle* handle)
    {
        if (Input* const input = Find(handle))
        {
            // The handle lives inside the record, so it has to leave GameDB before the record is
            // freed.
            GameDB::Remove(&input->m_handle);
            m_lstInputs.Remove(input);
        }
    }

    // Walks the list instead of going through Find, so it also works while the manager is
    // disabled.
    void Clear()
    {
        for (const Input& input : m_lstInputs)
            GameDB::Remove(&input.m_handle);
        m_lstInputs.Reset();
    }
};

InputPool<SoundSensorInput, RESTYPE_SOUND_SENSOR_INPUT> s_sounds;
InputPool<VisualSensorInput, RESTYPE_VISUAL_SENSOR_INPUT> s_visuals;
InputPool<ProbeSensorInput, RESTYPE_PROBE_SENSOR_INPUT> s_probes;

// Loudness acts as a radius around the sound: one of loudness 5 at a distance of 12 counts as 7
// away.
float GetReach(const SoundSensorInput& sound)
{
    return sound.m_loudness;
}

float GetReach(const VisualSensorInput&)
{
    return 0;
}

template<class Input>
int CompareInputs(const Input& a, const Input& b)
{
    // Puts live inputs first. With a live and b not, the result is 0 - 1 = -1, so a comes first;
    // two that are not live compare as equal.
    if (!a.IsLive() || !b.IsLive())
        return b.IsLive() - a.IsLive();
    return (a.m_sortKey > b.m_sortKey) - (a.m_sortKey < b.m_sortKey);
}

// Returns how many are live.
template<class Input>
int Age(PooledList<Input>& inputs)
{
    int liveCount = 0;
    for (Input& input : inputs)
    {
        // A consumed input stays active until this step, so others can still notice it in the
        // meantime. Once inactive it is no longer refreshed, and its life runs out.
        if (std::exchange(input.m_consumed, false))
            input.m_active = false;
        input.m_life = std::max(0.0f, input.m_life - g_gameClock.m_scaledStepSeconds);
        // The distance from the origin to the near edge of the input's reach, or zero if the
        // origin lies within it.
        input.m_sortKey = std::max(0.0f, input.m_position.Length() - GetReach(input));
        liveCount += input.IsLive();
    }
    // Needs the new life and key of every input, so it follows the loop.
    inputs.template Sort<CompareInputs<Input>>();
    return liveCount;
}

template<class Input>
Input* FindNear(PooledList<Input>& inputs, const Vec3& point, float radius)
{
    if (!s_enabled || radius <= 0)
        return nullptr;
    // An input whose key is larger cannot be in range, and in sorted order neither can the live
    // ones after it. For a point 100 from the origin and a radius of 10 the limit is 110. A sound
    // at 130 with loudness 15 has key 115; it is at least 30 from the point, so its edge is at
    // least 15 away.
    const float largestKey = point.Length() + radius;
    for (Input& input : inputs)
    {
        if (input.m_sortKey > largestKey)
            break;
        // The first match in key order is returned, which need not be the one nearest to the
        // point.
        if (Distance(input.m_position, point) - GetReach(input) < radius)
            return &input;
    }
    return nullptr;
}
}

void SensorInputMgr::Init()
{
    s_enabled = false;
    s_sounds.m_lstInputs.Init("SensorInputMgr:m_lstSounds", HEAP_MISSION, 32);
    s_visuals.m_lstInputs.Init("SensorInputMgr:m_lstVisuals", HEAP_MISSION, 32);
    s_probes.m_lstInputs.Init("SensorInputMgr:m_lstProbes", HEAP_MISSION, 8);
}

// Leaves the enabled state as it is.
void SensorInputMgr::Clear()
{
    s_sounds.Clear();
    s_visuals.Clear();
    s_probes.Clear();
    s_counts = {};
}

void SensorInputMgr::Update()
{
    if (!s_enabled)
        return;
    // Probes are not aged or sorted; they only forget what they sensed once it is more than a
    // second old.
    for (ProbeSensorInput& probe : GetProbeInputs())
        if (probe.m_sensed && g_gameClock.m_totalSeconds - probe.m_sensedTime > ProbeMemorySeconds)
        {
            probe.m_sensed = false;
            probe.m_sensedTime = 0;
        }
    const int liveSounds = Age(GetSoundInputs());
    const int liveVisuals = Age(GetVisualInputs());
    // The totals come first and the live counts second.
    s_counts = { GetSoundInputs().GetCount(), GetVisualInputs().GetCount(), liveSounds, liveVisuals };
}

// Switching off keeps the records. They neither age nor get sorted until the manager is on again,
// because Update returns early.
void SensorInputMgr::SetEnabled(bool enabled)
{
    s_enabled = enabled;
}

bool SensorInputMgr::IsEnabled()
{
    return s_enabled;
}

void SensorInputMgr::CreateSoundInput(GDBHandle* out, const char* name, const GDBHandle* source,
                                      std::uint32_t channels)
{
    // The caller's handle keeps its old value when the manager is disabled.
    if (!s_enabled)
        return;
    SoundSensorInput* const sound = s_sounds.Create(name, *source);
    sound->m_channels = channels;
    *out = sound->m_handle;
}

void SensorInputMgr::CreateVisualInput(const GDBHandle* source, GDBHandle* out, const char* name,
                                       std::uint32_t channels)
{
    if (!s_enabled)
        return;
    *out = {};
    // A visual needs a source known to TargetMgr. If there is none, the caller gets an empty
    // handle and no record is made.
    const TargetEntry* const target = TargetMgr::FindTarget(source);
    if (!target)
        return;
    VisualSensorInput* const visual = s_visuals.Create(name, *source);
    visual->m_channels = channels;
    visual->m_sourceCategory = target->m_category;
    *out = visual->m_handle;
}

// Hands out the record itself, not a handle, and null while disabled.
ProbeSensorInput* SensorInputMgr::CreateProbeInput(const char* name, const GDBHandle* source)
{
    return s_enabled ? s_probes.Create(name, *source) : nullptr;
}

void SensorInputMgr::DestroySoundInput(const GDBHandle* input)
{
    s_sounds.Destroy(input);
}

void SensorInputMgr::DestroyVisualInput(const GDBHandle* input)
{
    s_visuals.Destroy(input);
}

void SensorInputMgr::DestroyProbeInput(const GDBHandle* input)
{
    s_probes.Destroy(input);
}

void SensorInputMgr::UpdateSoundInput(const GDBHandle* input, const Vec3& position, float loudness)
{
    SoundSensorInput* const sound = FindSoundInput(input);
    // An input that has been consumed and made inactive cannot be revived by refreshing it.
    if (!sound || !sound->m_active)
        return;
    sound->m_life = LifeSeconds;
    sound->m_position = position;
    sound->m_loudness = loudness;
}

void SensorInputMgr::UpdateVisualInput(const GDBHandle* input, const Vec3& position, const Vec3* endPoint,
                                       const Vec3* originPoint, float intensity)
{
    VisualSensorInput* const visual = FindVisualInput(input);
    if (!visual || !visual->m_active)
        return;
    visual->m_life = LifeSeconds;
    visual->m_position = position;
    visual->m_intensity = intensity;
    // Without an end or origin of its own, the visual shrinks to a single point.
    visual->m_endPoint = endPoint ? *endPoint : position;
    visual->m_originPoint = originPoint ? *originPoint : position;
    // Asked again on each refresh, so that a change in the source's category is picked up.
    TargetMgr::GetTargetCategory(&visual->m_source, &visual->m_sourceCategory);
}

// A consumed visual is idle at once, before Update makes it inactive. One that cannot be found is
// not reported as idle.
bool SensorInputMgr::IsVisualInputIdle(const GDBHandle* input)
{
    const VisualSensorInput* const visual = FindVisualInput(input);
    return visual && (!visual->m_active || visual->m_consumed);
}

// Only sets the mark; the next Update acts on it.
void SensorInputMgr::ConsumeSoundInput(const GDBHandle* input)
{
    if (SoundSensorInput* const sound = FindSoundInput(input))
        sound->m_consumed = true;
}

SoundSensorInput* SensorInputMgr::FindSoundInputNear(const Vec3& point, float radius)
{
    return FindNear(GetSoundInputs(), point, radius);
}

VisualSensorInput* SensorInputMgr::FindVisualInputNear(const Vec3& point, float radius)
{
    return FindNear(GetVisualInputs(), point, radius);
}

bool SensorInputMgr::IsAnyInputNear(const Vec3& point, float radius)
{
    return FindSoundInputNear(point, radius) || FindVisualInputNear(point, radius);
}

SoundSensorInput* SensorInputMgr::FindSoundInput(const GDBHandle* input)
{
    return s_sounds.Find(input);
}

VisualSensorInput* SensorInputMgr::FindVisualInput(const GDBHandle* input)
{
    return s_visuals.Find(input);
}

PooledList<SoundSensorInput>& SensorInputMgr::GetSoundInputs()
{
    return s_sounds.m_lstInputs;
}

PooledList<VisualSensorInput>& SensorInputMgr::GetVisualInputs()
{
    return s_visuals.m_lstInputs;
}

PooledList<ProbeSensorInput>& SensorInputMgr::GetProbeInputs()
{
    return s_probes.m_lstInputs;
}

const SensorInputCounts& SensorInputMgr::GetCounts()
{
    return s_counts;
}
