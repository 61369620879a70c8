#pragma once

#include "Player/Player.h"

// The hero as a passenger: a Player of the kind PLAYER_SIDECAR, who aims, casts and shields while a track
// moves him.
class PlayerSideCar
{
public:
    static bool Create(const NamedData* node, GDBHandle* out);
    static void ApplyFrontEndLink(Player* sideCar, const Matrix44& matrix, AnimPoseOverride* requests);
};
