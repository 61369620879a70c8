#pragma once

#include "AI/SquadMgr.h"
#include "AI/TargetMgr.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/FootstepHandler.h"
#include "GameSys/GameTimer.h"
#include "GameUtils/Ragdoll.h"
#include "Nav/SteeringMgr.h"
#include "Player/Player.h"
#include "Player/src/PlayerAnimation.h"
#include "Player/src/PlayerCasting.h"
#include "Player/src/PlayerCover.h"
#include "Player/src/PlayerHealth.h"
#include "Player/src/PlayerMovement.h"
#include "Player/src/PlayerOrders.h"

// The whole record of a player: what the game sees of him, and what only this library does.
struct Hero : Player
{
    static constexpr float Radius = 0.35f;
    static constexpr float Height = 1.8f;
    static constexpr float CrouchedHeight = 1;
    // Where his wand is when no bone tells: above his feet, and ahead.
    static constexpr float WandHeight = 1.4f;
    static constexpr float WandReach = 0.4f;

    PlayerOrders m_orders;
    PlayerMovement m_movement;
    PlayerCoverMotion m_coverMotion;
    PlayerCasting m_casting;
    PlayerHealth m_healing;
    PlayerAnimation m_animation;

    float m_stateTime = 0;
    Vec3 m_push = {};        // the way that the next blow throws him; zero: backwards
    float m_chargeDepth = 0; // by which a placed explosive has sunk
    bool m_failureReported = false;
    bool m_cameraAttached = false;
    bool m_coverIconShown = false;
    Matrix44 m_leftMatrix = MatrixIdentity; // m_worldMatrix as his own code left it

    // What the managers point at.
    Ragdoll m_ragdoll;
    Targetable m_targetable;
    DialogueEntityCallbacks m_dialogue = {};
    SteeringOwner m_steering;
    AIAgent m_agent;
    SquadMemberCallbacks m_squadMember;
    FootstepRecord m_footsteps;

    static bool Create(const NamedData& node, PlayerKind kind, GDBHandle* out);
    static Hero& Of(Player* player) { return *static_cast<Hero*>(player); }
    static Hero& Of(void* owner) { return *static_cast<Hero*>(owner); }

    // The passes of a frame, in their order.
    void Think(bool requestPending);
    void AfterThink();
    void AnimUpdate();
    void Update();

    void InitStates();
    void UpdateState();
    // Puts body and models at his matrix, as far as they are there at all.
    void Place();

    // A track moves him: he does not walk or fall, and nothing pushes him.
    bool IsCarried() const { return m_timeline.m_active || m_kind == PLAYER_SIDECAR; }
    bool IsFree() const { return GetState() == PLR_STATE_MOVE || IsInCover(); } // in his own hands
    bool IsDashing() const;
    bool IsCrouched() const { return IsInCoverType2() && !IsInCoverSubState6To8(); }
    bool IsShielding() const { return m_castControl.m_currentType == SPELL_AEGISCA; }
    Vec3 GetPointAbove(float height) const { return GetPosition() + m_worldMatrix.GetRow(1) * height; }

    void PostSound(const char* event) const;
    // An effect of the location at his place; no handle when it has none of that name.
    GDBHandle CreateEffect(const char* name, bool start) const;

private:
    bool AdoptOutsideWrites();
    void Show();
};

inline float GetFrameSeconds()
{
    return g_gameClock.m_scaledStepSeconds;
}

// The value after a step towards the goal, which it does not pass.
inline float Approach(float value, float goal, float step)
{
    return value < goal - step ? value + step : value > goal + step ? value - step : goal;
}
