#pragma once

#include "Bridge.h"

// The covered bridge, first half: the hero, as Dallin, plants six charges. Its record, for the script
// (Mission07A.cpp) and for Corwen, who shoots for him from the other side (Mission07ACorwen.cpp).

enum M07A_STATE : std::int32_t
{
    M07A_STATE_DISABLED = MISSION_DISABLED,
    M07A_STATE_COMPLETED = MISSION_COMPLETED,
    M07A_STATE_ENTRY = MISSION_ENTRY,
    M07A_STATE_CUTSCENE,
    M07A_STATE_FORCEWALK,
    M07A_STATE_SNIPER,
    M07A_STATE_PLANTING_EXPLOSIVES,
    M07A_STATE_UNLOCK_IGNIVEX, // any charge is being planted
    M07A_STATE_IGNIVEX_UNLOCKED,
    M07A_STATE_COUNT,
};

struct Mission07ARecord : MissionRecord
{
    static constexpr int Charges = 6;
    static constexpr int Markers = 5;
    static constexpr int MaxName = 256;

    ScriptStep m_step;
    std::span<NameKey> m_locators; // from which Corwen shoots
    int m_sectionIndex = 0;
    int m_explosivesPlaced = 0;
    bool m_planted[Charges] = {};
    int m_explosiveIndex = -1;   // which is being planted; none
    bool m_chargePicked = false; // his animation sets these two
    bool m_chargeSet = false;
    bool m_restored = false;
    bool m_enforceTextPending = false;

    GDBHandle m_markers[Markers];
    int m_markerIndex = 0;
    bool m_markerAdvanced = false;

    char m_reinforcementSpawner[MaxName] = {}; // that the level has asked for
    char m_reinforcementTrails[MaxName] = {};
    bool m_reinforcementsSpawned = false;
    bool m_fightMusicSeen = false;
    bool m_fightMusicDone = false;
    float m_rockDamageTimer = 0; // seconds

    // Corwen. While he shoots from the near side, the enemies shoot at him for a while.
    StateMachine m_companionState = {};
    GDBHandle m_targetHandle;
    GDBHandle m_lastTargetHandle;
    Vec3 m_gotoPosition = {};
    float m_shootTime = 0;
    bool m_shootStarted = false;
    bool m_attackWasRunning = false;
    float m_returnFireDelay = 0;
    float m_drawFireTime = 0;
    bool m_drawFireActive = false;

    bool IsOnNearSide() const { return m_sectionIndex < FarSideSection; }
    void StartCompanion();
    void ResetDeadCompanion();
    void ReturnFire(); // to the hero, when its time has come
};

Grimcloak2* GetMaelis();
