#pragma once

#include "Base/PooledList.h"

struct GDBHandle;
struct NamedData;

struct PathCallbacks
{
    void* m_pOwner;
    void (*m_pfnPostCreate)(void* owner);
    void (*m_pfnUpdate)(void* owner);
    void (*m_pfnOnLiveEdit)(void* owner, NamedData* node);
};

struct PathNode
{
    GDBHandle* m_pHandle;
    PathCallbacks* m_pCallbacks;
};

// The routes that characters, cameras and sounds follow.
class PathMgr
{
public:
    static void Init();
    static void Shutdown();
    static void Update();
    static void OnLiveEditAll(NamedData* node);

    static PooledList<PathNode>& GetPaths();
};
