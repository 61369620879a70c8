#pragma once

#include "Npc/NPC.h"

struct AnimPoseOverride;

// The enemy soldier.
struct Grimcloak2 : NPC
{
    static constexpr int Kind = 20;

    // The matrix is turned half round.
    void SetTransformFromTrack(bool useMatrix, const Matrix44& matrix, AnimPoseOverride* requests);
    // His attack spell keeps volleys from choosing him.
    static bool IsAttackSpellBlocking(const Grimcloak2* soldier);
    void SetFacingDirection(const Vec3& direction); // which he turns towards
    bool IsScripted() const;                        // moved by requests alone
    // Each takes the place of his last request. The facing may be null.
    static void RequestMoveToPos(Grimcloak2* soldier, const Vec3* point, const Vec3* facing);
    static void RequestMoveToCover(Grimcloak2* soldier, const Vec3* point);
    // Asks it to die by its own states; it lives on until it gets there.
    static void RequestKill(Grimcloak2* soldier);
};
