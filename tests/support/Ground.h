#pragma once

#include "AnimMgr/StreamAnimMgr.h"
#include "Base/AsyncFileMgr.h"
#include "Base/FileMgr.h"
#include "Base/StreamMgr.h"
#include "Base/SysMgr.h"
#include "GameDB/GameDB.h"
#include "Physics/SpPortalMgr.h"
#include "RenderMgr/TextureStreamer.h"

// Files, resources and data packs, as the game's start-up brings them up: on heaps that are there.
inline void StartDataManagers()
{
    FileMgr::Init();
    AsyncFileMgr::Init();
    GameDB::Init();
    GameDB::SetRemoveCallback(SpPortalMgr::RemoveObject);
    StreamMgr::Init();
    TextureStreamer::Init();
    StreamAnimMgr::Init();
}

inline void StopDataManagers()
{
    StreamAnimMgr::FlushAll();
    StreamAnimMgr::Shutdown();
    TextureStreamer::Shutdown();
    StreamMgr::Shutdown();
    GameDB::Shutdown();
    AsyncFileMgr::Shutdown();
    FileMgr::Shutdown();
}

// The same on the game's own heaps, for as long as it lives. For benchmarks.
struct Ground
{
    Ground()
    {
        SysMgr::Init();
        MemMgr::InitHeaps();
        StartDataManagers();
    }
    ~Ground()
    {
        StopDataManagers();
        SysMgr::Shutdown();
        MemMgr::Shutdown();
    }
    Ground(const Ground&) = delete;
    Ground& operator=(const Ground&) = delete;
};
