#pragma once

#include "SampleData/Formats/LevelData.h"

#include <string>

class PackWriter;

// The creatures of the sample game. The pack must have the surfaces and the effects; the first of a kind
// brings its figure into it, and its attributes and effects into the level data.
//
// The kinds are their entity types:
//
//     BigSpider, SmallSpider, Pixlet, Troll, Sessith
//     Giant              with the rock that he throws, and how it bursts
//     StoneKnight        with the two props that he leaves when he is smashed
//     Willow             needs a "Region" or more
//     Dragon             its level lists regions and braziers; "hot_stone" is an effect for the pillars
//     Gloomshard         and GloomshardSnake, the "Sessith" that it conjures
//     GrimcloakFlying    needs a "Path"; fires only with "IsMovingTurret" and "MovingTurretAttack"
//     Wraithel           retreats to the "Position" of a node "WraithelExit"
//
// The node has all that the type reads, and makes the creature when the location is loaded: change "Creation"
// for one that a script or a spawner makes. "<kind>_Attributes" is its "NPCAttributes".
LevelData::Node& AddCreature(PackWriter& pack, LevelData& level, const std::string& kind,
                             const std::string& name, const Vec3& position, float degrees = 0);
