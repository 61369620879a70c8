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
    // Asks it to die by its own states; it lives on until it gets there.
    static void RequestKill(Grimcloak2* soldier);
};
