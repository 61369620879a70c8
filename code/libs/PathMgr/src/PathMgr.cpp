/*
 * Keeps the list of live paths and passes calls on to them through their callbacks, so it needs to
 * know nothing of what a path is. The list holds pointers into the paths' records: a path must not
 * move while registered, and must unregister before it is freed. Init comes before any
 * registration.
 */
#include "PathMgr/PathMgr.h"

#include "Base/CommsMessageData.h"
#include "GameDB/GameDB.h"

namespace
{
PooledList<PathNode> s_paths;
PathDebugSwitches s_debug;
}

void PathMgr::Init()
{
    s_paths.Init("PathMgr:m_lstPaths", HEAP_MISSION, 64, 32);
    s_debug = {};
    // The handlers get addresses inside s_debug, so a tweak takes effect at the next draw.
    for (bool* debugSwitch : { &s_debug.m_line, &s_debug.m_controlPoints, &s_debug.m_samples,
                               &s_debug.m_handles, &s_debug.m_forwardAxes, &s_debug.m_controlPointNoise,
                               &s_debug.m_sampleNoise, &s_debug.m_sideAxes })
        MessageHandlerTable::Register(TweakBool, debugSwitch);
    MessageHandlerTable::Register(TweakInt, &s_debug.m_selected);
}

void PathMgr::Shutdown()
{
    s_paths.Reset();
}

void PathMgr::Update()
{
    for (const PathNode& path : s_paths)
        if (path.m_pCallbacks->m_pfnUpdate)
            path.m_pCallbacks->m_pfnUpdate(path.m_pCallbacks->m_pOwner);
}

void PathMgr::OnLiveEditAll(NamedData* node)
{
    for (const PathNode& path : s_paths)
        if (path.m_pCallbacks->m_pfnOnLiveEdit)
            path.m_pCallbacks->m_pfnOnLiveEdit(path.m_pCallbacks->m_pOwner, node);
}

void PathMgr::Register(GDBHandle* path, PathCallbacks* callbacks)
{
    s_paths.PushBack({ path, callbacks });
}

void PathMgr::Unregister(const GDBHandle* path)
{
    // Compares ids, not addresses, and reads them through the handle of each listed path.
    for (PathNode& node : s_paths)
        if (node.m_pHandle->m_id == path->m_id)
            s_paths.Remove(&node);
}

PooledList<PathNode>& PathMgr::GetPaths()
{
    return s_paths;
}

PathDebugSwitches& PathMgr::GetDebugSwitches()
{
    return s_debug;
}
