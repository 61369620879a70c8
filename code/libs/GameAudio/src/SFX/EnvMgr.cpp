/*
 * Tells the audio engine how the surroundings shape each sound: which environments the sound and
 * the listener are in, and how much solid matter lies between them. Update refreshes the
 * listener's environment on a tick of 200 ms and works out the occlusion of one registered object
 * per call. The position hook sends environments and distance for the positions it receives while
 * a tick is due. Init sets that hook once the lists are ready, and Term removes it before they go.
 */
#include "GameAudio/EnvMgr.h"

#include "../OwnerList.h"
#include "Audio/AudioManager.h"
#include "Base/Utils.h"
#include "Camera/CameraMgr.h"
#include "GameDB/NamedDataItems.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/HitMaterial.h"
#include "Nav/NavPath.h"
#include "Physics/SpPortalMgr.h"

#include <algorithm>
#include <cstring>

namespace
{
constexpr std::int64_t TickMilliseconds = 200;
constexpr float UsualDensity = 4; // metres of a material that let nothing through
constexpr float UsualMaxAttenuation = 500;
constexpr float LongestRoute = 100; // a way round of this length helps no more than none

struct MaterialDensity
{
    char m_name[33];
    float m_density;
};

// A point, and the portal cell that it is in.
struct Spot
{
    Vec3 m_position;
    int m_cell;
};

PooledList<Owned<EnvironmentRecord>> s_environments;
PooledList<const GDBHandle*> s_occludables;
// Points into s_occludables, so it may not outlast its entry. Null makes the round begin at the
// first.
const GDBHandle** s_pCursor; // the one whose turn it was last
PooledList<MaterialDensity> s_densities;
NavRoute s_route;

std::int64_t s_nextTick;
// Holds from one Update to the next, so that all positions reported in between are handled in the
// same tick.
bool s_isTickDue;
AkUniqueID s_defaultEnvironment;
AkUniqueID s_listenerEnvironment;
float s_maxAttenuation;
float s_defaultDensity;

// Where regions overlap, the first in the list wins.
AkUniqueID GetEnvironmentAt(const Vec3& point)
{
    for (const auto& [owner, region] : s_environments)
        if (region->m_pfnIsInside(region->m_pOwner, point))
            return region->m_pfnGetEnvironment(region->m_pOwner);
    return s_defaultEnvironment;
}

void OnObjectPosition(AudioObjectId object, const Vec3& position, const Vec3&)
{
    if (!s_isTickDue)
        return;
    const float distance = Distance(position, AudioManager::GetListenerPosition());
    if (g_audioSwitches.m_environmentsOn)
    {
        // The listener's environment counts in full and the object's fades with distance: at 125 m
        // of 500 it gets 0.75, and from 500 m on 0.
        const AkEnvironmentValue values[] = {
            { s_listenerEnvironment, 1 },
            { GetEnvironmentAt(position), 1 - std::min(distance, s_maxAttenuation) / s_maxAttenuation },
        };
        // When both are in the same environment, just the first value is sent, at full weight.
        const bool isSame = values[0].m_environment == values[1].m_environment;
        AK::SoundEngine::SetGameObjectEnvironmentsValues(object, values, isSame ? 1 : 2);
    }
    AudioManager::SetRTPCValue(object, EnvMgr::DistanceParameter, distance);
}

MaterialDensity* FindDensity(const char* material)
{
    for (MaterialDensity& entry : s_densities)
        if (strcmp(entry.m_name, material) == 0)
            return &entry;
    return nullptr;
}

float GetDensity(const RayQueryResult& hit)
{
    const char* const material = hit.m_material != 0 ? GetHitMaterial(hit) : nullptr;
    const MaterialDensity* const entry = material ? FindDensity(material) : nullptr;
    // A hit without a material, or with one that has no entry, gets the default.
    return entry ? entry->m_density : s_defaultDensity;
}

bool CastRay(const Spot& from, const Spot& to, RayQueryResult* hit)
{
    return PhysIntersect::RayTest(hit, from.m_position, to.m_position - from.m_position, from.m_cell,
                                  PHYS_STATIC);
}

// From 0 to 1. All that lies between the first surfaces seen from either end counts as solid.
float GetDensityRatio(const Spot& object, const Spot& listener)
{
    // With portal data loaded, a spot that is in no cell gives no occlusion at all.
    if (!g_audioSwitches.m_occlusionOn ||
        (SpPortalMgr::HasData() && (object.m_cell < 0 || listener.m_cell < 0)))
        return 0;
    RayQueryResult first;
    RayQueryResult second;
    // One ray gives the near surface and the other the far one; without both there is no thickness
    // to measure.
    if (!CastRay(object, listener, &first) || !CastRay(listener, object, &second))
        return 0;
    // Surfaces 2 m apart with densities of 4 and 6 give 2 / 5 = 0.4.
    const float ratio =
        Distance(first.m_point, second.m_point) / ((GetDensity(first) + GetDensity(second)) / 2);
    return ratio > 0 ? std::min(ratio, 1.0f) : 0; // also when it is no number
}

// Sound finds its way round a wall: the shorter the way on foot, the less the wall matters.
float GetRouteFactor(Spot object, Spot listener)
{
    // Stays when no route is found and then gives the full factor of 1. A route of 30 m gives 0.3.
    float length = LongestRoute;
    if (NavMgr::PlotRoute(&listener.m_position, listener.m_cell, object.m_cell, &object.m_position, &s_route))
    {
        length = 0;
        for (int i = 1; i < s_route.GetCount(); ++i)
            length += Distance(s_route[i - 1].m_position, s_route[i].m_position);
    }
    // The list is shared by all calls and has to be empty for the next one.
    NavPath::ClearNodeList(&s_route);
    return std::min(length / LongestRoute, 1.0f);
}

void Occlude(const GDBHandle* handle)
{
    const GDBEntry* const entry = GameDB::GetEntry(handle);
    const GDBHandle* const camera = CameraMgr::GetActiveCameraHandle();
    if (!entry || !camera)
        return;
    const Spot object = { entry->m_transform.GetTranslation(), SpPortalMgr::GetObjectCell(handle) };
    const Spot listener = { AudioManager::GetListenerPosition(), SpPortalMgr::GetObjectCell(camera) };

    float occlusion = GetDensityRatio(object, listener);
    float obstruction = 0;
    // The route is plotted only if something lies between, as it could change nothing otherwise.
    if (g_audioSwitches.m_pathObstructionOn && occlusion > 0)
    {
        obstruction = GetRouteFactor(object, listener);
        // A ratio of 0.5 and a way of 40 m give an obstruction of 0.4 and an occlusion of 0.2.
        occlusion *= obstruction;
    }
    AK::SoundEngine::SetObjectObstructionAndOcclusion(handle->m_id, 0, obstruction, occlusion);
}
}

void EnvMgr::Init()
{
    s_environments.Init("Audio:EnvMgr:Emitters_LST", HEAP_LOCATION, 64, 32);
    s_occludables.Init("Audio:EnvMgr:OccludableObjects_LST", HEAP_LOCATION, 64, 32);
    s_densities.Init("Audio:EnvMgr:MaterialDensities_LST", HEAP_LOCATION, 16, 8);
    NavPath::InitNodeList(&s_route, HEAP_LOCATION, false);
    s_pCursor = nullptr;
    // Makes the first Update a tick.
    s_nextTick = g_gameClock.m_scaledTotalMilliseconds;
    s_isTickDue = false;
    s_defaultEnvironment = s_listenerEnvironment = 0;
    s_maxAttenuation = UsualMaxAttenuation;
    s_defaultDensity = UsualDensity;
    AudioManager::SetPositionHook(OnObjectPosition);
}

void EnvMgr::Term()
{
    AudioManager::SetPositionHook(nullptr);
    s_environments.Reset();
    s_occludables.Reset();
    s_densities.Reset();
    s_route.Reset();
    s_pCursor = nullptr;
}

void EnvMgr::Update()
{
    const std::int64_t now = g_gameClock.m_scaledTotalMilliseconds;
    s_isTickDue = now >= s_nextTick;
    if (s_isTickDue)
    {
        // Counted from now and not from the planned time, so a long frame is followed by no burst
        // of ticks.
        s_nextTick = now + TickMilliseconds;
        s_listenerEnvironment = GetEnvironmentAt(AudioManager::GetListenerPosition());
    }

    // One object has its turn per call, since it may cost two rays and a route; among 60 objects
    // each is renewed every 60th call. After the last one the round begins again.
    s_pCursor = s_pCursor ? s_occludables.GetNext(s_pCursor) : nullptr;
    if (!s_pCursor)
        s_pCursor = s_occludables.GetFirst();
    if (s_pCursor)
        Occlude(*s_pCursor);
}

void EnvMgr::ReadMaterialDensities(const NamedData& node)
{
    s_defaultDensity = node.GetFloatDefault("DefaultDensity", UsualDensity);
    for (int i = 0, count = CountItems(node, "MaterialName"); i < count; ++i)
    {
        MaterialDensity read = { .m_density = node.GetFloat(NameKey::MakeIndexed("Density", i)) };
        CopyText(read.m_name, node.GetText(NameKey::MakeIndexed("MaterialName", i)));
        // A material that is known already is overwritten, so a name has one entry and the density
        // read last counts.
        MaterialDensity* const known = FindDensity(read.m_name);
        *(known ? known : s_densities.AddBack()) = read;
    }
}

void EnvMgr::SetDefaultEnvironment(AkUniqueID environment)
{
    s_defaultEnvironment = environment;
}

void EnvMgr::SetMaxAttenuationDistance(float metres)
{
    // OnObjectPosition divides by this, so it has to be above 0.
    s_maxAttenuation = metres;
}

void EnvMgr::AddEmitter(const GDBHandle* owner, EnvironmentRecord* record)
{
    s_environments.PushBack({ owner, record });
}

void EnvMgr::RemoveEmitter(const GDBHandle* owner)
{
    RemoveOwned(s_environments, owner);
}

void EnvMgr::AddOccludable(const GDBHandle* object)
{
    s_occludables.PushBack(object);
}

void EnvMgr::RemoveOccludable(const GDBHandle* object)
{
    // Has to happen before the removal, while the cursor still points at a live entry. The next
    // Update then begins again at the first object.
    if (s_pCursor && (*s_pCursor)->m_id == object->m_id)
        s_pCursor = nullptr;
    RemoveOwned(s_occludables, object);
}
