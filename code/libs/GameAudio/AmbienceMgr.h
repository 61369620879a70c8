#pragma once

#include "Base/Math.h"
#include "SoundEngine/SoundEngine.h"

struct GDBHandle;
struct NamedData;
struct Path;

// In the record of its owner. A region fills the first and the last function; a path's is filled for it.
struct AmbienceEmitterRecord
{
    void* m_pOwner;
    bool (*m_pfnIsInside)(void* owner, const Vec3& point);
    float (*m_pfnDistance)(void* owner, const Vec3& point, Vec3* nearestOut);
    AkUniqueID (*m_pfnGetBedEvent)(void* owner);
    AkUniqueID m_pathParameter;
};

// The background of a location: two beds, cross-faded where two regions overlap, and a parameter that follows
// the progress along the nearest ambience path. Main thread, or the loading thread while a location is
// loaded.
class AmbienceMgr
{
public:
    static void Init();
    static void Term();
    static void Update();

    static void StopAll(); // fades within 200 ms, and rests until Resume
    static void Resume();
    static void SetDefaultBed(AkUniqueID event); // for where no region is, 0 for none; starts anew with it

    // Handle and record stay where they are until RemoveEmitter.
    static void AddEmitter(const GDBHandle* owner, AmbienceEmitterRecord* record);
    static void AddPathEmitter(const GDBHandle* owner, Path* path, const NamedData& node,
                               AmbienceEmitterRecord* record);
    static void RemoveEmitter(const GDBHandle* owner);
};
