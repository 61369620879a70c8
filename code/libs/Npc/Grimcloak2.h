#pragma once

#include "Npc/NPC.h"

struct AnimPoseOverride;

enum GC2_TYPE : std::int32_t
{
    GC2_TYPE_DUELER = 0,
    GC2_TYPE_SCRIPTED = 12, // only scripted requests move him
};

enum GC2_ACTION : std::int32_t
{
    GC2_ACTION_MOVE_TO_POS = 12,
};

enum GC2_STATE : std::int32_t
{
    GC2_STATE_PETRIFIED = 5,
    GC2_STATE_SAXIFEX_SHOCK = 6,
};

// What a scripted soldier does between requests.
enum class ScriptedHoldMode
{
    ShootRelaxed,
    ShootReady,
    FaceAimPoint,
};

// The enemy soldier.
struct Grimcloak2 : NPC
{
    static constexpr int Kind = NPC_GRIMCLOAK2;

    ScriptedHoldMode m_scriptedHoldMode = ScriptedHoldMode::ShootReady;
    Matrix44 m_wandMatrix = MatrixIdentity; // at its tip
    bool m_walk = false;
    bool m_speaksWhenBusy = false;

    void SetType(GC2_TYPE type);
    void SetAimPoint(const Vec3& point);
    bool IsActionRunning(GC2_ACTION action) const;
    bool IsScriptedRequestBusy() const;
    void ClearScriptedRequest();
    // Each takes the place of his last request; only a scripted soldier heeds them.
    void RequestKill(); // he dies by his own states, and lives on until he gets there
    void RequestMoveToPos(const Vec3& point, const Vec3* facing = nullptr);
    void RequestFollowToPos(const Vec3& point, const GDBHandle& followed, float distance);
    void RequestMoveToCover(const Vec3& point);
    void RequestHoldCover(const Vec3& point, float searchRadius);
    void RequestReseravo(const Vec3& target, const Vec3& stand); // the unlocking spell, until it is finished
    void FinishReseravo();

    // The matrix is turned half round.
    void SetTransformFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests);
    // His attack spell keeps volleys from choosing him.
    static bool IsAttackSpellBlocking(const Grimcloak2* soldier);
    void SetFacingDirection(const Vec3& direction); // which he turns towards
    bool IsScripted() const;                        // moved by requests alone
};
