#pragma once

#include "Cast.h"
#include "MissionMgr/Mission.h"
#include "ScriptTools.h"

#include <array>

// The fight down the great marble staircase. Its record, for the script (Mission10B.cpp) and for what brings
// the enemies in, floor by floor (Mission10BDirector.cpp).

enum StairSide
{
    STAIR_EAST,
    STAIR_WEST,
};

// A soldier kind of the staircase's spawners.
enum StairEnemy
{
    STAIR_HIGH_COVER,
    STAIR_DUELLER,
    STAIR_SNIPER,
    STAIR_ENEMY_COUNT,
};

// Asks for so many enemies near the hero, who come as soon as there is room for them.
struct StairRequest
{
    int m_count = 0;
    int m_kind = STAIR_HIGH_COVER;
    bool m_allowInView = false;
    bool m_west = false;
};

struct StairDirector
{
    static constexpr int TopFloor = 7;
    static constexpr int MaxPatience = 60; // frames

    bool m_on = false;
    int m_floor = TopFloor;
    int m_lowestFloor = TopFloor;
    bool m_floorUsed[TopFloor + 1] = {};
    bool m_newFloor = false;
    bool m_tensionSet = false;
    bool m_firstRequest = true;

    StairRequest m_request; // its count falls as they come
    int m_wanted = 0;
    int m_spawned = 0;
    int m_carryOver = 0; // who did not come the last time
    int m_attempts = 0;  // frames
    StairSide m_side = STAIR_EAST;
    char m_spawner[64] = {}; // of the request; empty: none chosen yet

    void Start(const StairRequest& request);
    void Stop();
    void Update();

private:
    void TrackFloor();
    void RequestForFloor();
    void UpdateRequest();
    void ChooseSpawner();
    void End(int missing);
};

struct Mission10BRecord : MissionRecord
{
    Companions m_companions;
    ScriptStep m_step;
    StairDirector m_director;
    float m_hintTime = 0;
    bool m_hintDone = false;
    bool m_stumblePending = false;
    bool m_firstPairGone = false;
    int m_restartLocation = 0; // 0 the top, then each checkpoint
    bool m_restarted = false;  // at the first checkpoint
    bool m_objective2Shown = false;
    bool m_slowMotion = false; // of the dash from the top
    bool m_slowMotionDone = false;
    float m_savedDashDistance = 0;
    float m_rumbleEnd = 0;

    int m_companionKills = 0;
    std::array<GDBHandle, 8> m_counted; // the last of them, while they lie about

    int CountEnemies() const; // without the companions who are there
    void UpdateStairs();      // in each frame, whatever the state
    void AimCompanion(Grimcloak2* companion) const;
    // Those who come at a companion again and again while he is alone; the hero's kills among them count.
    void WatchLoopingSpawner(const char* spawner, const char* dialogue, Grimcloak2* companion);
};

extern Mission10BRecord g_mission10B;
