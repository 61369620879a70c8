#pragma once

#include "Base/Math.h"
#include "SoundEngine/SoundEngine.h"

struct GDBHandle;
struct NamedData;

// In the record of its region.
struct EnvironmentRecord
{
    void* m_pOwner;
    bool (*m_pfnIsInside)(void* owner, const Vec3& point);
    AkUniqueID (*m_pfnGetEnvironment)(void* owner);
};

// How a place sounds: the environments around each sound, and what stands between it and the listener. Main
// thread, or the loading thread while a location is loaded.
class EnvMgr
{
public:
    // The distance of an object from the listener, in metres.
    static constexpr AkUniqueID DistanceParameter = AK::SoundEngine::GetIDFromString("Entity_Distance");

    // With the world's other managers: the lists lie in the location's heap.
    static void Init();
    static void Term();
    static void Update(); // works out the occlusion of one object a frame

    static void ReadMaterialDensities(const NamedData& node);
    static void SetDefaultEnvironment(AkUniqueID environment);
    static void SetMaxAttenuationDistance(float metres);

    // Handles and records stay where they are until they are removed. Removing what is not there is harmless.
    static void AddEmitter(const GDBHandle* owner, EnvironmentRecord* record);
    static void RemoveEmitter(const GDBHandle* owner);
    static void AddOccludable(const GDBHandle* object);
    static void RemoveOccludable(const GDBHandle* object);
};
