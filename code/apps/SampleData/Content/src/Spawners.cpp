#include "SampleData/Content/Spawners.h"

namespace
{
NameKey MakeItem(const char* key, int wave, int member)
{
    const int indices[] = { wave, member, -1 };
    return NameKey::MakeIndexed(key, indices, 3);
}
}

LevelData::Node& AddSpawner(LevelData& level, const std::string& name, const std::vector<SentWave>& waves)
{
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
            const std::string place = name + "_" + std::to_string(i) + "_" + std::to_string(j);
            level.Add(place).SetPlace(member.m_position, member.m_degrees);
            spawner.Set(MakeItem("Template", i, j), member.m_template).Set(MakeItem("Locator", i, j), place);
        }
        for (int j = 0; j < std::ssize(wave.m_followers); ++j)
            spawner.Set(MakeItem("WaveCompleteTemplate", i, j), wave.m_followers[j]);
    }
    return spawner;
}
