#pragma once

// A change of location or mission. Texts may be null.
struct LocationLoad
{
    const char* m_pLocation;
    const char* m_pMission = nullptr;
    const char* m_pPreviousLocation = nullptr; // the neighbours of the location: they name the packs of the
    const char* m_pNextLocation = nullptr;     // differences
    bool m_byFileName = false;                 // how the mission is named
    bool m_restoreFromSave = false;
    bool m_saveStates = false;  // once it is loaded
    bool m_reloadWorld = false; // also when the location stays
    bool m_unloadOutgoingDelta = false;
    int m_challenge = -1; // the one that it is loaded for, for the texts on the screen
};

// The loading thread. It does one job at a time, which the main thread asks for and then polls or waits for;
// everything else here belongs to the main thread.
class GameLoad
{
public:
    static void Init();
    // Waits for a job in flight and ends the thread.
    static void Shutdown();

    // These return at once; poll IsJobDone before the next request.
    static void RequestAudioData();
    static void RequestGlobalData(const char* name);
    static void RequestDeltaGlobalData();
    // True once for each job, when it is done.
    static bool IsJobDone();
    static bool IsJobRunning(); // and not yet found done
    static bool HasSucceeded(); // of the last job

    // These show the loading screen until they are done. False when the load has failed.
    static bool RequestFrontEndLocation(const char* name);
    static bool RequestLocation(const LocationLoad& load);

    // The loading screen's call: the job that was set up begins.
    static void StartJob();

    // The location heaps must be as empty after a game as they were before it: the size of their largest free
    // block is noted once and compared each time the front end comes back. What was left there ends the
    // program.
    static void RecordLocationHeaps();
    static void CheckLocationHeaps();
};
