#pragma once

#include "Base/Names.h"
#include "Npc/NPC.h"
#include "Spells/SpellType.h"

struct AnimPoseOverride;
struct Path;

// The names in level data are those of the first enumeration without its prefix, in other words "Dueler",
// "EliteDueler", "Cover_High_Left" and so on.
enum GC2_TYPE : std::int32_t
{
    GC2_TYPE_DUELER = 0,
    GC2_TYPE_ELITE_DUELER = 1,
    GC2_TYPE_COVER = 2,
    GC2_TYPE_ELITE_COVER = 3,
    GC2_TYPE_COVER_HIGH_LEFT = 4,
    GC2_TYPE_COVER_HIGH_RIGHT = 5,
    GC2_TYPE_GRENADIER = 6,
    GC2_TYPE_SNIPER = 7,
    GC2_TYPE_ROCKET_LAUNCHER = 8,
    GC2_TYPE_HEAVY_MG = 9,
    GC2_TYPE_HEAVY_MG_MOBILE = 10,
    GC2_TYPE_HEAVY_MG_WV = 11,
    GC2_TYPE_SCRIPTED = 12, // only scripted requests move him
    GC2_TYPE_COMPANION = 13,
    GC2_TYPE_VEXHOLT = 14,
    GC2_TYPE_DEBUG = 15,
    GC2_TYPE_COUNT,
};

enum GC2_STATE : std::int32_t
{
    GC2_STATE_IDLE = 0,
    GC2_STATE_COMBAT = 1,
    GC2_STATE_DEAD = 2,
    GC2_STATE_KO = 3,
    GC2_STATE_GET_HIT = 4,
    GC2_STATE_PETRIFIED = 5,
    GC2_STATE_SAXIFEX_SHOCK = 6,
    GC2_STATE_DISFLITSTRIDE = 7,  // vanishes
    GC2_STATE_PRE_FLITSTRIDE = 8, // waits unseen to arrive
    GC2_STATE_FLITSTRIDE = 9,     // arrives
    GC2_STATE_SCRIPTED = 10,
    GC2_STATE_COUNT,
};

enum GC2_COVER : std::int32_t
{
    GC2_COVER_NONE,
    GC2_COVER_ENTER_COVER,
    GC2_COVER_INTO_HIDING,
    GC2_COVER_HIDDEN,
    GC2_COVER_PREPARE_SHOOTING,
    GC2_COVER_SHOOTING,
    GC2_COVER_END_SHOOTING,
    GC2_COVER_COUNT,
};

enum GC2_ACTION : std::int32_t
{
    GC2_ACTION_HOLD_AND_SHOOT = 0,
    GC2_ACTION_HOLD = 1,
    GC2_ACTION_HOLD_SCRIPTED = 2,
    GC2_ACTION_RAND_MOVE = 3,
    GC2_ACTION_GOTO_OBJECTIVE = 4,
    GC2_ACTION_GOTO_LOS = 5,
    GC2_ACTION_DODGE = 6,
    GC2_ACTION_MELEE = 7,
    GC2_ACTION_GOTO_COVER = 8,
    GC2_ACTION_HOPFLITSTRIDE_TO_COVER = 9,
    GC2_ACTION_HOLD_COVER = 10,
    GC2_ACTION_AEGISCA = 11,
    GC2_ACTION_MOVE_TO_POS = 12,
    // His attacks, which no one starts as an action: the selected one, and each by its spell.
    GC2_ACTION_SHOOTING = 13,
    GC2_ACTION_TORPEX = 14,
    GC2_ACTION_DISARMIS = 15,
    GC2_ACTION_IGNIVEX = 16,
    GC2_ACTION_DOLORIX = 17,
    GC2_ACTION_SAXIFEX = 18,
    GC2_ACTION_THROWN_POTION = 19,
    GC2_ACTION_COUNT,
    GC2_ACTION_NONE = GC2_ACTION_COUNT,
};

// What a scripted soldier does between requests.
enum class ScriptedHoldMode
{
    ShootRelaxed,
    ShootReady,
    FaceAimPoint,
};

// How a soldier leads the hero along a path. Distances are metres, times seconds; below 0 each has a default
// of its own.
struct EscortSettings
{
    enum Mode
    {
        LeadNear = 0,   // waits when the hero is far off
        LeadAhead = 1,  // waits when the hero falls behind
        LeadAlways = 2, // never waits
    };
    enum Gait
    {
        Walk = 0,
        Run = 1,
        RunUnderFire = 2,
        GaitCount,
    };

    Mode m_mode = LeadNear;
    Gait m_gait = Walk;
    float m_catchUpDistance = -1; // 2
    NameKey m_stayCloseLine;      // spoken now and then to a hero who lags; none: he is silent
    float m_stayCloseChance = 0.3f;
    bool m_backAway = false;     // while he waits, in the mode LeadAhead, from a hero who comes too close
    float m_lostTime = -1;       // 5
    float m_waitDistance = -1;   // 5
    float m_resumeDistance = -1; // 3
    float m_faceDelay = -1;      // 1
    float m_distanceOffset = 0;  // added to these distances
    bool m_startAtOnce = false;  // without waiting for the hero
    bool m_walkableProgressOnly = false;
    bool m_noInitialTurn = false;
};

// What missions switch for all soldiers at once. FriendMgr::Init restores them; missions register after it.
inline bool g_grimcloakNoCloseDefence = false; // neither blows nor shields
inline bool g_grimcloakNoEliteCover = false;   // an elite cover soldier is made as a plain one
inline bool g_grimcloakWideSelector = false;   // companions keep further apart
inline bool g_grimcloakBalconyFalls = false;   // who is shot while he shoots from a balcony falls over it

inline int g_grimcloakCount = 0;   // of all soldiers, scripted characters too
inline int g_scriptedNpcCount = 0; // of the scripted characters alone

// The soldier, friend or foe: all that others see of him. Only Create makes one. He ends through
// GameDB::Terminate, or some time after he has lost his health. Main thread, or the loading thread while a
// location is loaded.
struct Grimcloak2 : NPC
{
    static constexpr int MaxSoldiers = 32; // the 33rd ends the program

    GC2_TYPE m_type = GC2_TYPE_DUELER;        // change it by SetType
    GC2_TYPE m_defaultType = GC2_TYPE_DUELER; // as he was made

    // For missions, spawners and regions to write.
    ScriptedHoldMode m_scriptedHoldMode = ScriptedHoldMode::ShootReady;
    bool m_scriptedShootEnabled = false;
    bool m_scriptedShootNeedsClearShot = false;
    float m_scriptedShotIntervalMin = 4.5f; // seconds, and up to so many more
    float m_scriptedShotIntervalRange = 1;
    bool m_walk = false;         // but to cover, and to where he sees his target, he runs
    bool m_runUnderFire = false; // he ducks as he runs
    bool m_speaksWhenBusy = false;
    bool m_wandLight = false;
    bool m_ignoreCoverAngle = false; // any cover will do, whichever way it faces
    bool m_noTether = false;         // a companion does not keep near the hero, nor in his squad
    bool m_shootTargetInCover = false;
    bool m_cowboyDeath = false;
    bool m_balconyFall = false;
    bool m_noReaction = false;        // hits do not interrupt him
    float m_targetWeight = 1;         // enemies take him for so many times nearer than he is
    float m_machineGunHold = 0;       // seconds for which a machine gunner holds his fire; taken at once
    float m_saxifexSignalSeconds = 2; // of warning before that shot
    float m_lightDuration = -1;       // of the light that he casts; below 0 the spell's own, as the next
    float m_lightRadius = -1;

    // For others to read.
    bool m_hitByPlayer = false;
    GDBHandle m_coverPoint;                 // the one that he has reserved
    Matrix44 m_wandMatrix = MatrixIdentity; // at its tip
    Matrix44 m_headMatrix = MatrixIdentity;

    static bool Create(const NamedData* node, GDBHandle* out);
    // One who goes through the steps of a "StateSequence" in the level data, his "StartSequence".
    static bool CreateScripted(const NamedData* node, GDBHandle* out);
    // For EntityRef<Grimcloak2>. Scripted characters are soldiers too, the move-tree preview is none.
    static bool Matches(const GDBEntry& entry);

    GC2_STATE GetState() const { return static_cast<GC2_STATE>(m_states.m_currentState); }
    bool IsScripted() const { return m_type == GC2_TYPE_SCRIPTED; } // moved by requests alone
    bool IsFlitstriding() const                                     // on his way here
    {
        return GetState() == GC2_STATE_PRE_FLITSTRIDE || GetState() == GC2_STATE_FLITSTRIDE;
    }
    bool IsActionRunning(GC2_ACTION action) const;
    bool HasTarget() const;
    bool IsHiddenInCover() const;
    // His attack spell keeps volleys from choosing him.
    static bool IsAttackSpellBlocking(const Grimcloak2* soldier);

    void SetType(GC2_TYPE type);
    void SetForcedTarget(const GDBHandle* target); // null: his own choice
    // Where he goes first of all in a fight.
    void SetObjectivePosition(const Vec3& position, const Quat* rotation = nullptr);
    void SetAimPoint(const Vec3& point); // a scripted one turns to it, until he is told to hold otherwise
    void SetFacingDirection(const Vec3& direction);            // which he turns towards
    void SetAttackSpell(SpellType spell, int descriptor = -1); // of a scripted one; -1: his usual one
    void SetShotsToHit(int start, int cover);                  // counted again from now on
    void SetNearSelectorMode(int mode);                 // 0: he fights from 2 to 8 away; 1: from 1 to 4
    void AddCoverTetherRegion(const GDBHandle& region); // he takes cover in such regions only
    void ClearCoverTetherRegions();
    // The matrix is turned half round.
    void SetTransformFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests);
    void StartDisflitstride();             // he vanishes for good
    void KnockBackFrom(const Vec3& point); // he staggers, unhurt

    // ---- Requests. Each takes the place of his last one; only a scripted soldier heeds them.

    // True for one who is not scripted, is still at his request, or is kept from it by a hit or a move: a
    // script that has made a request waits until it is false.
    bool IsScriptedRequestBusy() const;
    bool IsInterrupted() const;
    void ClearScriptedRequest();

    void RequestMoveToPos(const Vec3& point, const Vec3* facing = nullptr);
    void RequestFollowToPos(const Vec3& point, const GDBHandle& followed, float distance);
    void RequestHoldPos(const Vec3& point);
    void RequestKill(); // he dies by his own states, and lives on until he gets there
    void RequestDisflitstrideAway();
    void RequestMoveToCover(const Vec3& point);
    void RequestHoldCover(const Vec3& point, float searchRadius);
    void RequestAegisca();                                        // until the next request
    void RequestIdle();                                           // the same
    void RequestPlayAnimation(const NameKey& state, bool looped); // without loop, until its "Generic_Event"
    void RequestPlayTimeline(const NameKey& movie);
    void RequestFlitstrideToLocation(const Vec3& point);
    // The settings may be null.
    void RequestEscortAlongPath(const EscortSettings* settings, Path* path);
    void RequestCastSpell(SpellType spell);
    void RequestReseravo(const Vec3& target, const Vec3& stand); // the unlocking spell, until it is finished
    void FinishReseravo();
};
