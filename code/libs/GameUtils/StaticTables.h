#pragma once

#include "Base/Names.h"
#include "Entity/LogicController.h"
#include "MissionMgr/ChallengeMgr.h"
#include "Spells/SpellType.h"

// The tables that the whole game shares. They are read-only once InitStaticTables has run.
void InitStaticTables();

extern NameKey g_spellNames[SPELL_COUNT];  // by SpellType
extern NameKey g_interactionTypeNames[12]; // by InteractionType
extern NameKey g_missionNames[33];         // by mission number
extern NameKey g_missionNodeNames[21];     // steps of the story that have a mission to choose
extern NameKey g_inventoryItemNames[14];   // by InventoryItemType
extern NameKey g_challengeFiles[ChallengeMgr::ChallengeCount];
extern ChallengeRecord g_challenges[ChallengeMgr::ChallengeCount];

// The first command whose name equals the text, case included, is the one meant.
extern const LogicCommandDef g_logicCommands[29];
const LogicCommandDef* FindLogicCommand(const char* name); // null when there is none
