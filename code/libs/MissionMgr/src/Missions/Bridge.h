#pragma once

#include "Cast.h"
#include "MissionMgr/Mission.h"
#include "ScriptTools.h"

// What the two battles on the covered bridge share.

inline constexpr char CorwenName[] = "NPC_M07a_Corwen";
inline constexpr char MaelisName[] = "NPC_M07a_Maelis";

// The regions by which the level tells how far the hero has come. Those from the far side on are on the other
// side of the ravine.
inline constexpr int BridgeSectionCount = 25;
inline constexpr int FarSideSection = 6;
int FindBridgeSection(const char* region); // whatever its case; -1: none

// He walks, and casts nothing, while he is in that region.
bool IsForcedToWalk();
void SetForcedWalk(bool on);
void RelaxBridgeCompanions();
inline constexpr char BridgePlaces[] = "M7a_CorwenBridgeLocatorList"; // from which Corwen shoots

// Events that both battles know.
void OnKillSnipers(const char*, struct CeScreen*);
void OnGrimcloakTrails(const char*, CeScreen*);
void OnRockExplodes(const char*, CeScreen*);
void OnRockBlows(const char*, CeScreen*);
