#pragma once

#include "Base/Math.h"
#include "SampleData/Formats/LevelData.h"

#include <string>

class PackWriter;

// The names under which the story asks for its locations and their missions, in its order.
struct StoryLocation
{
    const char* m_pName;
    const char* m_pMission;
};
inline constexpr StoryLocation StoryLocations[] = {
    { "hc_battle_1", "mis_10a_brackenhallvarious_pt1" },
    { "hc_viaduct_court_dam_boss_1", "mis_10_c_velsa_gorvath" },
};

// The data of a mission, which lets the hero begin there.
void AddMission(PackWriter& pack, const std::string& name, const Vec3& start);
// How hard a location's fights are, by the player's choice.
LevelData::Node& AddDifficulties(LevelData& level);
// What a location needs to play the story's films.
void AddVideoMission(PackWriter& pack);

// The sample locations, each with its mission.
void AddCastle(PackWriter& pack);
void AddCourtyard(PackWriter& pack);

// Where the extras show the characters. The menu asks for it by this name.
inline constexpr char CharacterRoom[] = "fe_charselect";
void AddCharacterRoom(PackWriter& pack);
