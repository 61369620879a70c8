#pragma once

#include "Cast.h"
#include "MissionMgr/Mission.h"
#include "ScriptTools.h"

#include <array>

// The fight through the castle, up to the sealed door. Its record and what its sources share: the corridor
// (Mission10A.cpp), the battlements and the door (Mission10ABattlements.cpp), and how the two friends fight
// out there (Mission10AFriends.cpp).

enum M10A_STATE : std::int32_t
{
    M10A_STATE_DISABLED,
    M10A_STATE_CORRIDOR_INTRO,
    M10A_STATE_CORRIDOR_RAFTERS_FALL,
    M10A_STATE_CORRIDOR_PLAY_EXPLOSION,
    M10A_STATE_BATTLEMENTS,
    M10A_STATE_BATTLEMENTS_DOOR_HACK,
    M10A_STATE_COMPLETE,
    M10A_STATE_COUNT,
};

// Groups of the battlements that a checkpoint remembers as beaten.
enum M10ARoofGroup
{
    ROOF_SNIPERS_1,
    ROOF_SNIPERS_2,
    ROOF_DUELLERS,
    ROOF_REINFORCEMENTS,
    ROOF_GROUP_COUNT,
};

// How a friend fights on the battlements: from posts near the hero.
struct CompanionBattleSlot
{
    enum State
    {
        Choose,
        PickPost,
        GoToPost,
        AtPost,
        Guard,
        Return, // to the hero
        Engaged,
        SpecialCase, // where there are no posts
    };

    State m_state = Choose;
    float m_time = 0; // of the last change
    bool m_returning = false;
    Vec3 m_post = {}; // zero: none
};

// A friend walks to a locator, whatever interrupts him, and looks at the door from there.
struct GotoTracker
{
    bool m_active = false;
    const char* m_pLocator = nullptr;
    int m_step = 0; // 0 send, 1 on his way, 2 there
};

struct Mission10ARecord : MissionRecord
{
    static constexpr int WowSwitches = 4;
    static constexpr int DoorGuards = 6;
    static constexpr int Friends = 2; // Tobbin, then Velmira

    Companions m_companions;
    ScriptStep m_step;
    bool m_started = false;       // the first state has run, or else a checkpoint was loaded
    bool m_storyFinished = false; // the player has seen the end before: he knows the dash
    bool m_wow[WowSwitches] = {}; // the level's films set them
    float m_completeTime = 0;
    bool m_complete = false;

    // Corridor
    bool m_companionsInCover = false;
    bool m_aimAtPlayer = false;
    bool m_explosionReached = false;
    bool m_clockSlowed = false;
    bool m_heroHeld = false;
    bool m_cellEffect = false; // wanted, and the next
    bool m_interiorEffect = false;

    // Battlements
    std::array<bool, ROOF_GROUP_COUNT> m_roofGroups = { true, true, true, true }; // still to be fought
    bool m_battlementsEntered = false;
    bool m_incidentalsCreated = false;
    bool m_braziersCreated = false;
    CompanionBattleSlot m_slots[Friends];

    // The door of its guards
    enum class Guard
    {
        Pending,
        Alive,
        Gone,
    } m_guards[DoorGuards] = {};
    int m_doorState = 0;
    bool m_doorOpenEvent = false;
    bool m_guysThroughDoor = false;

    GotoTracker m_trackers[Friends];

    int CountEnemies() const { return ::CountEnemies(Friends); }
    void PlayTrail(int index) const; // of an enemy's arrival
    void CreateBraziers();
    void CreateIncidentals(); // who fight about the battlements for show
    void EnterBattlements();
    // Only there would they not get up again, so nobody can kill them.
    void SendCompanionsToCover(const char* tobbinLocator, const char* velmiraLocator);
    void EndCompanionsCover();
    void SendCompanionsOn(const char* locator); // near the hero, on the way there
    // In cover at these locators while an enemy is about, but as free fighters while one is near.
    void UpdateCorridorCover(const char* nearRegion, const char* tobbinLocator, const char* velmiraLocator);

    void UpdateDoorB3();
    void UpdateCompanionBattleAI();

    static int StateBattlements(void* mission, std::int32_t phase);
    static int StateBattlementsDoorHack(void* mission, std::int32_t phase);
};

// The hero has run on through the corridor before he had fought it out: others wait for him outside. It holds
// until the program ends, also in the castle's second half.
inline bool g_branchedSpawning = false;
