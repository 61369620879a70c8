#pragma once

#include "SampleData/Formats/LevelData.h"

#include <string>

class PackWriter;

// The creatures of the sample game. The pack must have the surfaces and the effects; the first of a kind
// brings its figure into it, and its attributes and effects into the level data.
//
// The kinds are "BigSpider", "Gloomshard", "GloomshardSnake" (a "Sessith" that it conjures),
// "GrimcloakFlying" (who needs a "Path", and fires only with "IsMovingTurret" and "MovingTurretAttack"),
// "Pixlet", "Sessith", "SmallSpider", "Troll" and "Wraithel".
//
// The node has all that the type reads, and makes the creature when the location is loaded: change "Creation"
// for one that a script or a spawner makes. "<kind>_Attributes" is its "NPCAttributes".
LevelData::Node& AddCreature(PackWriter& pack, LevelData& level, const std::string& kind,
                             const std::string& name, const Vec3& position, float degrees = 0);
