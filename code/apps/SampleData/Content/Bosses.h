#pragma once

#include "SampleData/Content/Person.h"
#include "SampleData/Formats/LevelData.h"

#include <string>

// "Gorvath", "Sevrine", "Kestrin", "Corwen" or "Malgrith": the node of the "BossEntity" of that name, whom
// scripts give his orders ("SetBossMode"), and, once in a pack, the move trees and effects that all bosses
// share. They have all that any mode asks for. Give him a "Creation" and a place. The pack must have the
// surfaces, the level the spells (AddPlayer brings them).
LevelData::Node& DefineBoss(PackWriter& pack, LevelData& level, const std::string& name);

// For others who show them.
PersonLook GetBossLook(const std::string& name);
