#pragma once

#include "AI/PositionSelector.h"
#include "AI/TargetSensor.h"
#include "GameAudio/DialogueController.h"
#include "GameAudio/FootstepHandler.h"
#include "GameUtils/GameKO.h"
#include "GameUtils/LookAtCtrl.h"
#include "GameUtils/Ragdoll.h"
#include "Nav/NavPath.h"
#include "Npc/Grimcloak2.h"
#include "Npc/src/Grimcloak2/GrimcloakMoveTree.h"
#include "Npc/src/Grimcloak2/ScriptedRequest.h"
#include "Npc/src/Grimcloak2/SoldierActions.h"

struct PhysObjDyn;

// Why a soldier lies on the ground.
enum class KnockOutReason : std::int32_t
{
    Killed = 0,
    KilledByMagic = 1,
    Dropped = 2,         // from a balcony, or like a sack
    KnockedDown = 3,     // he gets up
    KnockedByShield = 4, // the same
    FriendDown = 5,      // the same, after a while, with all his health
    FriendKnockedDown = 6,
    Count,
};

// How he vanishes.
enum class DisflitstrideMode : std::int32_t
{
    ForGood,
    ForGoodByMagic,
    ToReturn, // at m_arrive.m_position
};

// How he arrives: the level data's "FlitstrideType".
enum class FlitstrideKind : std::int32_t
{
    None, // he is just there
    Land,
    Walking,
    LandFromScripted,
};

constexpr float MeleeReach = 1.5f;
constexpr Vec3 BodySize = { 0.1f, 0.4f, 0 }; // of one who stands

// The whole record of a soldier: what others see of him, and what only this folder does. Times are the game
// clock's: unscaled where he acts and shoots, scaled where he comes, falls and goes.
struct Soldier : Grimcloak2
{
    static constexpr float BodyBoxHeight = 1; // metres, of its centre above his feet
    static constexpr Vec3 BodyBoxHalfExtents = { 0.6f, 0.5f, 0.6f };

    // ---- What he knows

    TargetSensor m_targetSensor;
    TargetTrack m_sensed; // of this frame
    GDBHandle m_forcedTarget;
    struct
    {
        Quat m_rotation = QuatIdentity;
        Vec3 m_position = {};
        bool m_isSet = false;
    } m_objective;

    // Where he stands in a fight: about his target, about the hero, or about whom he follows.
    enum SelectorId
    {
        SELECT_NEAR_TARGET,
        SELECT_NEAR_PLAYER,
        SELECT_NEAR_FOLLOWED,
        SELECTOR_COUNT,
    };
    struct
    {
        SelectorId m_used = SELECT_NEAR_PLAYER;
        PositionSelectorSettings m_settings[SELECTOR_COUNT];
        PositionSelector m_selectors[SELECTOR_COUNT];
        SelectorResult m_results[SELECTOR_COUNT] = {};
        Vec3 m_followedPosition = {};
    } m_places;

    // ---- What he does

    GrimcloakMoveTree m_movement;
    SoldierActions m_actions;
    StateMachine m_requestState = {};
    ScriptedRequest m_scriptedRequest;

    NavPath m_navPath;
    NavPathStatus m_lastRouteResult = NavPathStatus::Arrived;
    float m_nextRouteTime = 0;  // before which he plans none
    bool m_routeFailed = false; // in this frame
    bool m_bodyBoxClear = true; // nothing is right beside him
    PooledList<GDBHandle> m_coverTetherRegions;

    // ---- What happens to him

    struct
    {
        bool m_thisFrame = false;
        Vec3 m_direction = {}; // the way that it pushed him
        bool m_big = false;
        bool m_forced = false;
        std::uint32_t m_byPlayer = 0; // a bit for each spell
        float m_lastIgnivexTime = -1;
        float m_nextTardiviaTime = 0; // a Vexholt minds one each second
    } m_hit;
    GameKO m_ko;
    struct
    {
        KnockOutReason m_reason = KnockOutReason::KnockedDown;
        Vec3 m_direction = {};
        float m_startTime = 0;
        float m_duration = 0;
        float m_minimumTime = 1;
        float m_randomTime = 1;
        bool m_setsMass = true;
        float m_fallSpeed = 0; // over an edge
    } m_down;
    Ragdoll m_ragdoll;
    struct
    {
        float m_startTime = 0;
        float m_duration = 0;
        bool m_crouched = false;
        GDBHandle m_effect;
        Vec3 m_impulsePoint = {};
        Vec3 m_impulseDirection = { 0, 0, 1 };
        float m_heightOffset = 0;
        float m_blend = 1;
        PhysObjDyn* m_pStatue = nullptr;
    } m_petrified;
    struct // a Saxifex spell that only just misses him
    {
        float m_cooldown = 2;
        float m_radius = 0.3f;
        float m_side = 0.55f;
        float m_up = 0.2f;
        float m_nextTime = -1;
    } m_nearMiss;
    float m_bodyMass = 30000;
    std::uint32_t m_bodyMask = 0;
    bool m_deletePending = false;

    // ---- How he comes and goes

    struct
    {
        DisflitstrideMode m_mode = DisflitstrideMode::ForGood;
        float m_startTime = 0;
        float m_delay = 0;
        GDBHandle m_takeOffEffect;
        GDBHandle m_magicEffect;
    } m_leave;
    struct
    {
        FlitstrideKind m_kind = FlitstrideKind::None;
        float m_startTime = 0;
        float m_delay = 0.6f;
        GDBHandle m_effect;
        bool m_landed = false; // also after a hop
        Vec3 m_position = {};  // zero: where he stands
    } m_arrive;
    struct Hop // to a cover near by
    {
        Vec3 m_start = {};
        Vec3 m_target = {};
        float m_seconds = 0;
        float m_showTime = 0;          // 0: he is there
        float m_landingEffectTime = 0; // 0: it has begun
        float m_sideAngle = 0;         // radians
        GDBHandle m_takeOffEffect;
        GDBHandle m_travelEffect;
        GDBHandle m_landingEffect;
        bool m_isUnderWay = false;
    } m_hop;
    int m_stateAfterHop = GC2_STATE_COUNT; // none

    // ---- How he shoots

    float m_shotRepeatTime = 0;
    float m_rangeShotRepeatTime = 0;
    GDBHandle m_lastShotTarget;
    std::int32_t m_shotsToHit = 0; // which must miss yet
    std::int32_t m_startShotsToHit = 0;
    std::int32_t m_coverShotsToHit = 0;
    std::int32_t m_npcShotsToHit = 0;
    bool m_hitIfStationary = false;
    SpellType m_scriptedSpell = SPELL_TORPEX;
    struct
    {
        SpellType m_spell = SPELL_NONE; // whose sounds he has had loaded: exactly these he releases
        bool m_isAlly = false;
    } m_soundBank;
    GDBHandle m_lightSpell;

    // ---- His body and voice

    std::int32_t m_wandBone = -1;
    std::int32_t m_headBone = -1;
    std::int32_t m_hipsBone = -1;
    std::int32_t m_wandCell = -1;
    Matrix44 m_hipsMatrix = MatrixIdentity;
    LookAtCtrl m_lookAt;
    DialogueEntityCallbacks m_dialogueActor = {};
    FootstepRecord m_footsteps;
    bool m_isTalking = false; // to someone whom he looks at
    float m_nextChatterTime = 0;

    std::int32_t m_uniqueId = 0; // 0 to 31
    enum class DebugType : std::int32_t
    {
        None,
        Dumb,
        TurretTorpex,
    } m_debugType = DebugType::None;
    struct // for DebugDraw
    {
        Vec3 m_routeFrom = {};
        Vec3 m_routeTo = {};
        const char* m_pRouteFailure = nullptr;
        bool m_shotTested = false;
        bool m_shotBlocked = false;
        Vec3 m_shotFrom = {};
        Vec3 m_shotDelta = {};
        Vec3 m_shotHit = {};
    } m_debug;

    static Soldier& Of(Grimcloak2* soldier) { return *static_cast<Soldier*>(soldier); }
    static const Soldier& Of(const Grimcloak2* soldier) { return *static_cast<const Soldier*>(soldier); }
    static Soldier& Of(void* owner) { return *static_cast<Soldier*>(owner); }

    Vec3 GetHeadPosition() const { return m_headMatrix.GetTranslation(); }
    GC2_COVER GetCoverState() const
    {
        return static_cast<GC2_COVER>(m_actions.m_cover.m_states.m_currentState);
    }

    // ---- Soldier.cpp: he is made, lives through the frame's passes and ends

    // A scripted character is made by these too, in a record of its own.
    void Construct(const NamedData& node, GameDB::TerminateFunction destroy);
    void Shutdown();
    static void Destroy(void* soldier);
    void UpdateBoneMatrices();
    void UpdateWandLight();
    void TrackHead(bool on);
    void ReleaseSoundBank();
    void LoadSoundBank(SpellType spell);

    // ---- SoldierStates.cpp

    static const StateFunction States[GC2_STATE_COUNT];
    void SetState(GC2_STATE state) { m_states.SetState(state); }
    bool MayFight() const; // he has a target, and thinks
    // In the states in which nobody may aim at him, and back.
    void TargetOff();
    void TargetOn();
    void DropEverything(); // his actions and his cover
    void MakeImmovable();
    void MakeMovable(); // with his mass

    // ---- SoldierHits.cpp

    void HandleMessage(HitMessage* hit);
    void SetCollisionEnabled(bool on);
    void FollowStatue();
    void FallToTheGround();
    void TestNearMiss();
    bool IsListening() const;                // in a fight: whether a near miss startles him at what he does
    Vec3 GetNearMissPoint(float side) const; // -1 to his left, 0 above his head, 1 to his right
    static int StateKO(void* soldier, std::int32_t phase);
    static int StateGetHit(void* soldier, std::int32_t phase);
    static int StatePetrified(void* soldier, std::int32_t phase);
    static int StateSaxifexShock(void* soldier, std::int32_t phase);

    // ---- SoldierDash.cpp

    void StartHop(const Vec3& target);
    bool UpdateHop(); // true once he is there
    void EndHop();    // also of one that is cut short: he can be seen and hit again
    Vec3 GetHopPoint(float progress) const;
    void Appear();
    static int StateDisflitstride(void* soldier, std::int32_t phase);
    static int StatePreFlitstride(void* soldier, std::int32_t phase);
    static int StateFlitstride(void* soldier, std::int32_t phase);

    // ---- SoldierRoute.cpp

    bool PlotRouteTo(const Vec3& point);
    NavPathStatus FollowRoute(Vec3* direction);
    float GetTurnRate();
    bool IsWithinArrivalRadius(const Vec3& point) const;
    bool IsSpellIncoming(const GDBHandle* caster = nullptr) const; // null: anybody's
    void TryCombatRemark();

    // ---- SoldierCover.cpp

    bool IsCoverPointUsable(const GDBHandle& cover, const Vec3& threat);
    bool ReserveCoverPoint(const GDBHandle& cover); // and gives up the former one
    void ReleaseCoverPoint();
    // What FindBestCoverPoint looks for. The place is the one that the set-up names.
    void SetCoverSearch(CoverSetup setup, const Vec3& place = {});
    void SetManualCover(int kind, const Vec3& position, const Vec3& cellPosition, const Vec3& facing);

    // ---- SoldierActions.cpp

    void InitActions(const NamedData& settings);
    bool StartAction(GC2_ACTION action);
    bool IsLockedInCover();    // he finishes leaving it before he does anything else
    bool StartPendingAction(); // false when there is none, or it cannot start: then it is given up
    void UpdateActions();
    void StopActions();
    void ResetActions();
    void SelectBehaviour(SoldierBehaviour behaviour);
    void RunBehaviour();                 // once in each frame of a fight
    bool StartMoveTo(const Vec3& point); // GC2_ACTION_MOVE_TO_POS
    void EndAegisca();
    void EndGotoCover();
    void EndHoldCover();
    void EndGotoObjective();
    void EndDodge();
    bool IsTargetPlayerInCover() const;

    // ---- SoldierBehaviours.cpp: what he decides, when he has nothing to do, and what he sees to in each
    // frame

    void Decide();
    void UpdateBehaviour();
    void ResetBehaviour();

    // ---- SoldierAttacks.cpp

    void SelectTypeAttackSpell();
    void SelectAttack(SpellType spell, int descriptor = -1);  // -1: that of its attack, as in the next
    void SetAttackSpellType(SpellType spell, int descriptor); // for requests, too
    SpellAttack* GetAttack();                                 // the selected one, or null
    const SpellAttack* GetAttack() const;
    void StartAttack();
    void StopAttack();
    void StopAllAttacks();
    bool IsAttackRunning() const; // also true for a spell that he cannot cast; so is IsAttackWaiting
    bool IsShooting() const;
    bool IsAttackWaiting() const;
    void ReleaseAttack(); // it may fire
    bool ComputeAim(Vec3* direction, Vec3* target);
    void UpdateAttackSpell();

    // ---- SoldierRequests.cpp

    bool MakeRequest(GC2_SCRIPTED_REQUEST id); // false for one who is not scripted
    void EndScriptedRequest();
    void LeaveRequestState(); // the request itself stays, and begins anew when he comes back to it
    void RunScriptedRequest();
    static const StateFunction RequestStates[GC2_SCRIPTED_REQUEST_COUNT];
    static int RequestStateEscort(void* soldier, std::int32_t phase); // SoldierEscort.cpp

    // ---- SoldierDebug.cpp

    void DebugDraw(); // as g_npcSwitches say
};

// What a soldier asks before he takes cover or shoots.
struct NPCCombat
{
    static bool IsCoverPointInThreatRange(const Soldier& soldier, const GDBHandle& cover, const Vec3& threat);
    static bool IsCoverPointValid(const Soldier& soldier, const GDBHandle& cover, const Vec3& threat);
    static bool CanReachCoverPoint(Soldier& soldier, const GDBHandle& cover);
    static bool IsCoverSafeFromVisibleTargets(Soldier& soldier, const GDBHandle& cover);
    // Of those that m_actions.m_search allows, within the radius. False when there is none.
    static bool FindBestCoverPoint(Soldier& soldier, GDBHandle* out, float radius);
    // Friends wait for him there. Who hides will not go on soon, and is not waited for.
    static bool IsPlayerStandingAt(const Vec3& place);

    static bool IsInAttackRange(const Soldier& soldier, const GDBHandle& cover);
    static bool HasClearShot(Soldier& soldier, const Vec3& offset = {}); // from beside him
    static bool IsAimWithinFacing(const Soldier& soldier);
    static bool CanFire(const Soldier& soldier);
    // Unless one runs or he may not; the next then has to wait for so many seconds, or up to so many more.
    static void TryStartAttack(Soldier& soldier, float interval, float extraInterval);
};
