#pragma once

#include "Base/Math.h"
#include "Base/PooledList.h"

struct GDBHandle;
struct NamedData;

// Empty slots are null.
struct PathCallbacks
{
    void* m_pOwner;
    void (*m_pfnPostCreate)(void* owner);
    void (*m_pfnUpdate)(void* owner);
    float (*m_pfnDistanceTo)(void* owner, const Vec3& point);
    void (*m_pfnDebugDraw)(void* owner);
    void (*m_pfnOnLiveEdit)(void* owner, NamedData* node);
};

// Both point into the path's record.
struct PathNode
{
    GDBHandle* m_pHandle;
    PathCallbacks* m_pCallbacks;
};

// What Path::DebugDraw shows.
struct PathDebugSwitches
{
    bool m_line = false;
    bool m_controlPoints = false;
    bool m_samples = false;
    bool m_handles = false;
    bool m_forwardAxes = false;
    bool m_controlPointNoise = false;
    bool m_sampleNoise = false;
    bool m_sideAxes = false;
    std::int32_t m_selected = -1; // handles and side axes are shown for this one and the next; -1: for all
};

// The routes that characters, cameras and sounds follow. Main thread, or the loading thread while a location
// is loaded.
class PathMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
    static void OnLiveEditAll(NamedData* node);

    static void Register(GDBHandle* path, PathCallbacks* callbacks);
    static void Unregister(const GDBHandle* path); // nothing when absent
    static PooledList<PathNode>& GetPaths();

    static PathDebugSwitches& GetDebugSwitches();
};
