/*
 * Passes the sidecar's creation and front-end link on to Hero and Player, with its kind fixed.
 */
#include "Player/PlayerSideCar.h"

#include "Player/src/Hero.h"

bool PlayerSideCar::Create(const NamedData* node, GDBHandle* out)
{
    return Hero::Create(*node, PLAYER_SIDECAR, out);
}

void PlayerSideCar::ApplyFrontEndLink(Player* sideCar, const Matrix44& matrix, AnimPoseOverride* requests)
{
    sideCar->ApplyFrontEndLink(true, matrix, requests);
}
