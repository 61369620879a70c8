/*
 * Does the long loads on a thread of its own, one job at a time. The main thread describes the job
 * in s_job and signals s_request; the loading thread runs it, stores the result and signals
 * s_done, which IsJobDone collects. Requests for a location leave the run to LoadingScreen::Run
 * and read the result when it returns, whereas the others start the job and come back at once. No
 * lock guards s_job, so a new job may be set up only after the last one has been collected. Init
 * must come before any request.
 */
#include "Game/GameLoad.h"

#include "Audio/AudioManager.h"
#include "Audio/AudioMemoryMap.h"
#include "Base/SysMgr.h"
#include "Base/Utils.h"
#include "Game/Game.h"
#include "Game/LoadingScreen.h"
#include "GameAudio/AudioDataLoader.h"
#include "GameDB/GameDB.h"
#include "GameUtils/FatalErrorScreen.h"
#include "LevelMgr/LevelMgr.h"
#include "LevelMgr/SaveMgr.h"
#include "MissionMgr/MissionMgr.h"
#include "MissionMgr/PersistentDataMgr.h"
#include "RenderMgr/RenderMgr.h"
#include "RenderMgr/RenderMgrComms.h"
#include "gfx/GfxLUT.h"

#include <cstring>

namespace
{
constexpr char NoMission[] = "NoMission";

enum class JobKind
{
    AudioData,
    GlobalData,
    DeltaGlobalData,
    FrontEndLocation,
    Location,
};

// Written by the main thread between jobs, by the loading thread during one.
struct Job
{
    JobKind m_kind;
    char m_location[256]; // the name of the data, whatever the kind
    char m_mission[256];
    char m_previousLocation[256];
    char m_nextLocation[256];
    LocationLoad m_load; // for its flags: the texts may be gone
    bool m_locationChanges;
    bool m_succeeded;
};

Job s_job;
bool s_isRunning; // main thread only
SysThread* s_thread;
// Wakes the thread both for a job and for its end; s_quit tells the two apart.
SysSemaphore* s_request;
SysSemaphore* s_done;
SysSemaphore* s_quit;
SysSemaphore* s_quitAcknowledge;

// The largest free blocks at the time of RecordLocationHeaps, against which CheckLocationHeaps
// compares.
std::uint32_t s_locationHeapFree;
std::uint32_t s_locationBinHeapFree;

// Takes down the mission, the location's managers and, if needed, the world, then builds up in the
// opposite direction.
bool RunLocationJob()
{
    const LocationLoad& load = s_job.m_load;
    bool loaded = true;
    LevelMgr::ClearMission();
    Game::StopLocationManagers();
    // If just the mission changes, the world and its data stay, and only the managers of the
    // location start afresh.
    if (s_job.m_locationChanges || load.m_reloadWorld)
    {
        GfxLUT::ClearActiveLUT();
        RenderMgr::RemoveGlobalLights();
        LevelMgr::UnloadLocation(load.m_unloadOutgoingDelta);
        Game::StopWorldManagers();
        RenderMgr::AddGlobalLights();
        Game::StartWorldManagers();
        // A failure is not returned yet. The managers and the saved data are still brought up, so
        // that the game can be left in the normal way.
        loaded = LevelMgr::LoadLocation(s_job.m_location, s_job.m_previousLocation, s_job.m_nextLocation);
    }
    // Old progress must be wiped before the save is laid over it. A reload without a save starts
    // from the defaults.
    if (load.m_restoreFromSave || load.m_reloadWorld)
    {
        PersistentDataMgr::Reset();
        PersistentDataMgr::Init();
    }
    if (load.m_restoreFromSave)
        SaveMgr::RestoreFromSave();
    Game::StartLocationManagers();
    if (!loaded)
    {
        LogHook("Failed to load location %s\n", s_job.m_location);
        return false;
    }

    const bool hasMission = s_job.m_mission[0] != '\0';
    // "NoMission" sets no mission but still gets its immediate entities below. An empty name gets
    // neither.
    if (hasMission && strcmp(s_job.m_mission, NoMission) != 0)
        LevelMgr::SetMission(s_job.m_mission, load.m_byFileName);
    if (strcmp(s_job.m_mission, MissionMgr::VideoMission) == 0)
        MissionMgr::InitLevelMission();
    else if (hasMission)
        LevelMgr::CreateImmediateEntities();
    GfxLUT::SetBaseLUTFromParam(RenderMgrComms::GetTextureParam("g_t_LUT0"));
    return true;
}

// The audio job reports success whatever happens; the others pass on what the load returns.
bool RunJob()
{
    switch (s_job.m_kind)
    {
    case JobKind::AudioData:
        AudioManager::LoadLevelPackages(g_audioMemoryMap);
        AudioDataLoader::LoadGlobalData();
        return true;
    case JobKind::GlobalData:
        return LevelMgr::LoadGlobalData(s_job.m_location);
    case JobKind::DeltaGlobalData:
        return LevelMgr::LoadDeltaGlobalData(s_job.m_location);
    case JobKind::FrontEndLocation:
        return LevelMgr::LoadFrontEndLocation(s_job.m_location);
    case JobKind::Location:
        return RunLocationJob();
    }
    return false;
}

DWORD WINAPI ThreadMain(void*)
{
    for (;;)
    {
        s_request->Wait();
        // Asked after every wake-up and before s_job is touched, so the signal to quit does not
        // run the last job again.
        if (s_quit->TryWait())
            break;
        // The result must be in place before s_done is signalled, because the main thread may read
        // it from then on.
        s_job.m_succeeded = RunJob();
        s_done->Signal();
    }
    s_quitAcknowledge->Signal();
    return 0;
}

// Clears the whole job, including the last result, so whatever else a job needs must be filled in
// after this call.
void SetUpJob(JobKind kind, const char* name)
{
    s_job = {};
    s_job.m_kind = kind;
    CopyText(s_job.m_location, name);
}
}

// The semaphores are made before the thread, which waits on s_request as soon as it starts.
void GameLoad::Init()
{
    s_request = SysMgr::CreateSemaphore(0, 1);
    s_done = SysMgr::CreateSemaphore(0, 1);
    s_quit = SysMgr::CreateSemaphore(0, 1);
    s_quitAcknowledge = SysMgr::CreateSemaphore(0, 1);
    s_isRunning = false;
    s_thread = SysMgr::StartThread(ThreadMain, nullptr, 1000, 65536, "Game_Load");
}

void GameLoad::Shutdown()
{
    // A running job is waited for, not broken off.
    while (s_isRunning && !IsJobDone())
    {
        CheckFatalErrorScreen(); // the load may never end after an error
        Sleep(1);
    }
    // The quit signal has to come first: woken without it, the thread would take the request for a
    // job.
    s_quit->Signal();
    s_request->Signal();
    // The thread still uses the semaphores until it acknowledges, so they cannot be closed
    // earlier.
    s_quitAcknowledge->Wait();
    SysMgr::CloseThread(s_thread);
    for (SysSemaphore* semaphore : { s_request, s_done, s_quit, s_quitAcknowledge })
        SysMgr::CloseSemaphore(semaphore);
}

void GameLoad::StartJob()
{
    s_isRunning = true;
    s_request->Signal();
}

// True exactly once for each job, since it takes the signal away. Until it is called after the
// end, IsJobRunning keeps saying true.
bool GameLoad::IsJobDone()
{
    if (!s_isRunning || !s_done->TryWait())
        return false;
    s_isRunning = false;
    return true;
}

bool GameLoad::IsJobRunning()
{
    return s_isRunning;
}

// Means something only once the job has been collected; before that it is false from SetUpJob.
bool GameLoad::HasSucceeded()
{
    return s_job.m_succeeded;
}

void GameLoad::RequestAudioData()
{
    SetUpJob(JobKind::AudioData, nullptr);
    StartJob();
}

void GameLoad::RequestGlobalData(const char* name)
{
    SetUpJob(JobKind::GlobalData, name);
    StartJob();
}

void GameLoad::RequestDeltaGlobalData()
{
    SetUpJob(JobKind::DeltaGlobalData, "delta-global");
    StartJob();
}

bool GameLoad::RequestFrontEndLocation(const char* name)
{
    SetUpJob(JobKind::FrontEndLocation, name);
    LoadingScreen::Run(false, nullptr, false);
    return s_job.m_succeeded;
}

bool GameLoad::RequestLocation(const LocationLoad& load)
{
    const char* current = LevelMgr::GetLocationName();
    // Without a location in the request, the current one is used again.
    SetUpJob(JobKind::Location, load.m_pLocation ? load.m_pLocation : current);
    s_job.m_load = load;
    CopyText(s_job.m_mission, load.m_pMission);
    CopyText(s_job.m_previousLocation, load.m_pPreviousLocation);
    CopyText(s_job.m_nextLocation, load.m_pNextLocation);
    // With "a" loaded, a request for "a" is no change and one for "b" is. With nothing loaded any
    // named location is a change; a request without a name never is.
    s_job.m_locationChanges = load.m_pLocation && (!*current || strcmp(current, load.m_pLocation) != 0);
    g_missionRequests.m_locationChanges = s_job.m_locationChanges;
    if (!s_job.m_locationChanges && load.m_reloadWorld)
    {
        // It comes back with the packs that it had, not with what it left for its successor.
        s_job.m_load.m_unloadOutgoingDelta = true;
        CopyText(s_job.m_previousLocation, MissionMgr::GetPreviousMissionName(s_job.m_location));
    }

    LoadingScreen::Prepare();
    LoadingScreen::Run(s_job.m_locationChanges, s_job.m_mission, true);
    return s_job.m_succeeded;
}

// To be called while the location heaps hold nothing of a location, as this is the measure for the
// check after unloading.
void GameLoad::RecordLocationHeaps()
{
    s_locationHeapFree = MemMgr::GetLargestFreeBlock(HEAP_LOCATION);
    s_locationBinHeapFree = MemMgr::GetLargestFreeBlock(HEAP_LOCATION_BIN);
}

// Compares for exact equality: if 1000 bytes were recorded and a leftover leaves a largest block
// of 984, the game stops. The heaps are logged first, to show what is still held.
void GameLoad::CheckLocationHeaps()
{
    if (MemMgr::GetLargestFreeBlock(HEAP_LOCATION) != s_locationHeapFree)
    {
        MemMgr::Log(LogHook);
        FATAL("\n\nSTOPPED: Memory leak in MEM_HEAP_LOCATION.\n\n");
    }
    if (MemMgr::GetLargestFreeBlock(HEAP_LOCATION_BIN) != s_locationBinHeapFree)
    {
        MemMgr::Log(LogHook);
        FATAL("\n\nSTOPPED: Memory leak in MEM_HEAP_LOCATION_BIN.\n\n");
    }
}
