#pragma once

#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/ScriptData.h"

#include <string>
#include <vector>

// What the duels of "Gorvath" and "Sevrine" are made of. Their states need no more than DefineBoss brings.

// Where a boss, or soldiers of his, may appear. They stand on open floor.
void AddBossPlaces(LevelData& level, const std::string& group, const std::vector<Vec3>& places);

// What he does once he has chosen one of these places: states of his mode, one after the other. In the given
// stage only.
LevelData::Node& AddBossSequence(LevelData& level, const std::string& boss, const std::string& places,
                                 const std::string& stage, const std::vector<std::string>& states);

struct DuelSpell
{
    std::string m_spell;
    std::string m_use;   // "AttackLight", "Defend" and so on
    float m_seconds = 0; // for which a shield is held at most
};

struct DuelSquad
{
    std::vector<std::string> m_soldiers; // templates, each of which comes once
    std::string m_places;
    int m_most; // at the same time
};

// Writes a duel's orders into its script, which waits for the end of each.
class DuelScript
{
public:
    DuelScript(ScriptData& script, const std::string& boss) : DuelScript(script, boss, boss) {}
    DuelScript(ScriptData& script, const std::string& boss, const std::string& mode)
        : m_script(script), m_boss(boss), m_mode(mode)
    {
    }

    // In this order, before the first Attack.
    void SetUp(const std::vector<DuelSpell>& spells, const std::string& places, float minDistance = 7,
               float maxDistance = 25);
    // Where he goes from now on. Only the sequences of these places are chosen.
    void SetPlaces(const std::string& places, float minDistance = 7, float maxDistance = 25);
    void SetStage(const std::string& stage); // only in the last, "Stage5" or "End2", is he beaten
    void CallSquad(const DuelSquad& squad);  // Gorvath's
    void RefillSquad();                      // for those who have fallen
    void RemoveSquad();
    void Attack(); // he takes another place, and goes through a sequence there

private:
    ScriptData& Begin(const char* order);
    void End();

    ScriptData& m_script;
    std::string m_boss;
    std::string m_mode;
};
