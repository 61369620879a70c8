#pragma once

#include "SampleData/Content/Person.h"
#include "SampleData/Formats/LevelData.h"

#include <string>

// Enemy soldiers, and the hero's companions, who fight as they do: nodes of "Grimcloak2" with all that these
// read and look up, and, once in a pack, their shared animations and effects. The pack must have the
// surfaces, the level the spells (AddPlayer brings them).

// For whoever makes him, a spawner or a script: he has no place, and arrives by a dash. `type` is one of his
// "GrimcloakType"s, on which his look and his health depend.
LevelData::Node& DefineSoldier(PackWriter& pack, LevelData& level, const std::string& name,
                               const std::string& type = "Cover");
// He stands there when the location is loaded.
LevelData::Node& AddSoldier(PackWriter& pack, LevelData& level, const std::string& name,
                            const std::string& type, const Vec3& position, float degrees = 0);

// "Tobbin" or "Velmira", also as the beginning of a longer name. They fight on the hero's side; with the
// "GrimcloakType" "Scripted" they do what a script tells them.
LevelData::Node& DefineCompanion(PackWriter& pack, LevelData& level, const std::string& name);
LevelData::Node& AddCompanion(PackWriter& pack, LevelData& level, const std::string& name,
                              const Vec3& position, float degrees = 0);

// What they wear, for others who show them.
PersonLook GetSoldierLook(const std::string& type);
PersonLook GetCompanionLook(const std::string& name);
