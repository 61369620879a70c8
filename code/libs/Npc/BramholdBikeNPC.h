#pragma once

#include "Npc/NPC.h"

struct AnimPoseOverride;

// The rider of the bike.
struct BramholdBikeNPC : NPC
{
    static constexpr int Kind = 48;

    void SetTransformFromTrack(const Matrix44& matrix, AnimPoseOverride* requests); // turned half round
};
