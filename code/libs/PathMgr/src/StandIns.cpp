// Bodies for what others call already, until the paths are here.
#include "PathMgr/PathMgr.h"

static PooledList<PathNode> s_paths;

void PathMgr::Init()
{
    s_paths.Init("PathMgr:m_lstPaths", HEAP_MISSION, 64, 32);
}
void PathMgr::Shutdown()
{
    s_paths.Reset();
}
void PathMgr::Update() {}
void PathMgr::OnLiveEditAll(NamedData*) {}
PooledList<PathNode>& PathMgr::GetPaths()
{
    return s_paths;
}
