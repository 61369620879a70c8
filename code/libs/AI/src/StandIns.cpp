// Bodies for what others call already, until the AI is here.
#include "AI/GameCoverMgr.h"
#include "AI/SensorInputMgr.h"
#include "AI/SquadMgr.h"
#include "AI/SteeringMgr.h"
#include "AI/TargetMgr.h"

void SquadMgr::Init() {}
void SquadMgr::Shutdown() {}
void SquadMgr::Update() {}
void SquadMgr::OnLevelEntitiesCreated() {}
// The parameter has no name because the body never reads it.
void SquadMgr::OnLiveEdit(NamedData*) {}

void TargetMgr::Init() {}
void TargetMgr::Term() {}

void SensorInputMgr::Update() {}
void SensorInputMgr::Clear() {}

void SteeringMgr::Init() {}
void SteeringMgr::Shutdown() {}

// These bodies keep no state, so they can be called repeatedly and in whatever order the caller
// likes; no cover point is stored, hashed or changed by them.
void GameCoverMgr::Init() {}
void GameCoverMgr::Shutdown() {}
void GameCoverMgr::RegisterPoints() {}
void GameCoverMgr::DeactivateBlockedPoints() {}
void GameCoverMgr::BuildPointHash() {}
void GameCoverMgr::InsertActivePoints() {}
void GameCoverMgr::UnregisterPoints() {}
void GameCoverCreation::InitDebugLists() {}
