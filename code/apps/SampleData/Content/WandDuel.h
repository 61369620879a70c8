#pragma once

#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/ScriptData.h"

#include <string>

class PackWriter;

// What a wand duel needs beside its two fighters: the beams, the missiles, the middle between them, and the
// camera, which looks past the hero's shoulder.
void AddWandDuel(PackWriter& pack, LevelData& level, const Vec3& hero, const Vec3& boss);

struct WandDuelPlan
{
    int m_rounds = 2;
    float m_winningRadius = 0.5f; // the ball is at most 1.2 away from the centre
    float m_winSeconds = 8;
    int m_missiles = 2; // in a volley
    std::string m_winMovie = "None";
    std::string m_loseMovie = "None";
};
void OrderWandDuel(ScriptData& script, const std::string& boss, const WandDuelPlan& plan = {});
