/*
 * Enters the player and the places to begin as level entities, each set down with a position and a
 * turn. The player's name is fixed, while a start is named by its caller.
 */
#include "SampleData/LevelData.h"
#include "SampleData/Things.h"

void AddPlayer(LevelData& level, const Vec3& position, float degrees)
{
    level.Add("Aldren")
        .Set("EntityType", "Player")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees)
        .Set("HealthRechargeRate", 10.0f);
}

void AddStart(LevelData& level, const std::string& name, const Vec3& position, float degrees)
{
    level.Add(name)
        .Set("EntityType", "Locator")
        .Set("LocatorType", "InitalSpawnPoint")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees);
}
