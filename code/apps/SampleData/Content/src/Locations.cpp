/*
 * Writes small missions into the pack and adds the difficulty table to a level. Both kinds of
 * mission go through WriteMission, which adds the MissionData entry last and stores the level
 * under "missions/" and its name.
 */
#include "SampleData/Content/Locations.h"

#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"
#include "SampleData/Formats/PackWriter.h"

namespace
{
void WriteMission(PackWriter& pack, LevelData& mission, const std::string& name)
{
    mission.Add("MissionData").Set("Type", "MissionData").SetItems("MissionName", { name });
    mission.Write(pack.Add(RESTYPE_CREATIONDATA, "missions/" + name));
}
}

void AddMission(PackWriter& pack, const std::string& name, const Vec3& start)
{
    LevelData mission;
    AddStart(mission, "Loc:" + name, start);
    WriteMission(pack, mission, name);
}

LevelData::Node& AddDifficulties(LevelData& level)
{
    constexpr struct
    {
        const char* m_pKey;
        float m_levels[3]; // easy, normal, hard
    } settings[] = {
        { "PlayerHealth", { 450, 300, 260 } },
        { "PlayerRegenDelay", { 3, 5, 6 } },
        { "PlayerDamageMultiplier", { 0.6f, 1, 1.2f } },
        { "PlayerShieldDamageMultiplier", { 0.6f, 1, 1.4f } },
        { "EnemyScatterAmount", { 3, 2, 1 } },
    };
    LevelData::Node& node = level.Add("DifficultyModifier");
    for (int i = 0; i < 3; ++i)
    {
        node.Set(NameKey::MakeIndexed("Difficulty", i), i);
        for (const auto& setting : settings)
            node.Set(NameKey::MakeIndexed(setting.m_pKey, i), setting.m_levels[i]);
    }
    return node;
}

void AddVideoMission(PackWriter& pack)
{
    // Has no start, just the MissionData entry.
    LevelData mission;
    WriteMission(pack, mission, "missionplayvideo");
}
