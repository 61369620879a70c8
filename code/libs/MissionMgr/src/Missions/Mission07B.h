#pragma once

#include "Cast.h"
#include "MissionMgr/Mission.h"
#include "ScriptTools.h"

// The covered bridge, second half: the hero, as Corwen, covers Dallin, who fights his way across. Its record,
// for the script (Mission07B.cpp) and for Dallin (Mission07BDallin.cpp).

enum M07B_STATE : std::int32_t
{
    M07B_STATE_DISABLED,
    M07B_STATE_ENTRY,
    M07B_STATE_MOVING,
    M07B_STATE_COMBAT,
    M07B_STATE_END_COMBAT,
    M07B_STATE_BLOW_BRIDGE,
    M07B_STATE_COMPLETED,
    M07B_STATE_COUNT,
};

enum class DallinState
{
    Idle,
    Active,
    FindTarget,
    GotoPosition,
    ShootTarget,
    Gone, // the bridge falls
    Count,
};

// One of the places at which he fights. What an area lacks is null.
struct BridgeArea
{
    const char* m_pPlace; // his
    const char* m_pSpawners[2];
    const char* m_pStartMusic;
    const char* m_pHalfMusic;
    const char* m_pEndMusic;
    float m_moveDelay; // seconds
    const char* m_pMovie;
    const char* m_pTether;
    const char* m_pHeroPlace;
    const char* m_pTeleport; // his, while the movie plays
    float m_viewMinimum;     // radians; none when both are 0
    float m_viewMaximum;
    bool m_isSniping;
};

struct Mission07BRecord : MissionRecord
{
    static constexpr int Areas = 6;

    ScriptStep m_step;
    int m_areaIndex = 0;           // Areas: he is across
    float m_maxHealth[Areas] = {}; // Dallin's
    int m_helpLevel = 0;           // of his calls in this area
    bool m_failing = false;
    float m_failTime = 0;
    bool m_waveMusicDone = false;

    StateMachine m_companionState = {};
    float m_stateTime = 0;
    float m_shotInterval = 0;
    Vec3 m_gotoPosition = {};
    bool m_moviePlays = false;
    bool m_playerPlaced = false;
    bool m_companionTeleported = false;
    bool m_moveStarted = false;

    const BridgeArea* GetArea() const; // null once he is across
    void StartCompanion();
    void SetCompanionState(DallinState state) { m_companionState.SetState(static_cast<int>(state)); }
};

Grimcloak2* GetDallin();
