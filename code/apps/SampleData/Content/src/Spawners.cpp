/*
 * Turns lists of waves, members and places into flat level nodes. A spawner is one node with
 * indexed keys, and each place is a node of its own, which the spawner refers to by name.
 * AddSpawner numbers its places by wave and member, AddReinforcements by one running count. Both
 * return the spawner's node, so that the caller can set more on it.
 */
#include "SampleData/Content/Spawners.h"

namespace
{
// The third index is fixed at -1, so keys of one name differ by wave and member alone.
NameKey MakeItem(const char* key, int wave, int member)
{
    const int indices[] = { wave, member, -1 };
    return NameKey::MakeIndexed(key, indices, 3);
}
}

LevelData::Node& AddSpawner(LevelData& level, const std::string& name, const std::vector<SentWave>& waves)
{
    // This reference is used after more calls of level.Add below, so adding a node must leave
    // earlier ones where they are.
    LevelData::Node& spawner =
        level.Add(name).Set("EntityType", "Spawner2").Set("Creation", "Immediate").Set("Position", Vec3{});
    for (int i = 0; i < std::ssize(waves); ++i)
    {
        const SentWave& wave = waves[i];
        spawner.Set(NameKey::MakeIndexed("Initial", i), wave.m_initial)
            .Set(NameKey::MakeIndexed("InitialDelay", i), wave.m_delay)
            .Set(NameKey::MakeIndexed("MaximumSpawned", i), wave.m_maximum)
            .Set(NameKey::MakeIndexed("Rate", i), wave.m_rate);
        for (int j = 0; j < std::ssize(wave.m_members); ++j)
        {
            const SentMember& member = wave.m_members[j];
            // Wave 1, member 0 of "Gate" stands at "Gate_1_0". Reinforcements named "Gate_1" would
            // give their first place the same name, so the two must not be used in one level.
            const std::string place = name + "_" + std::to_string(i) + "_" + std::to_string(j);
            level.Add(place).SetPlace(member.m_position, member.m_degrees);
            spawner.Set(MakeItem("Template", i, j), member.m_template).Set(MakeItem("Locator", i, j), place);
        }
        for (int j = 0; j < std::ssize(wave.m_followers); ++j)
            spawner.Set(MakeItem("WaveCompleteTemplate", i, j), wave.m_followers[j]);
    }
    return spawner;
}

LevelData::Node& AddReinforcements(LevelData& level, const std::string& name, const std::string& squad,
                                   const std::vector<std::string>& templates,
                                   const std::vector<Vec3>& groundPlaces, const std::vector<Vec3>& airPlaces)
{
    LevelData::Node& spawner = level.Add(name)
                                   .Set("EntityType", "ReinforcementSpawner")
                                   .Set("Creation", "Immediate")
                                   .Set("Squad", squad)
                                   .Set("MaximumSpawned", -1)
                                   .Set("InitialSpawn", 1)
                                   .Set("CreationLimit", -1)
                                   .Set("SpawnRate", 2.0f);
    for (int i = 0; i < std::ssize(templates); ++i)
        spawner.Set(NameKey::MakeIndexed("Member", i), templates[i]);
    // Runs on across both lists: with two places on the ground and one in the air, 0 and 1 are
    // Terrestrial and 2 is Aerial.
    int places = 0;
    const auto addPlaces = [&](const std::vector<Vec3>& positions, const char* type)
    {
        for (const Vec3& position : positions)
        {
            const std::string place = name + "_" + std::to_string(places);
            level.Add(place).SetPlace(position, 0);
            spawner.Set(NameKey::MakeIndexed("Locators", places), place)
                .Set(NameKey::MakeIndexed("Type", places), type);
            ++places;
        }
    };
    addPlaces(groundPlaces, "Terrestrial");
    addPlaces(airPlaces, "Aerial");
    return spawner;
}
