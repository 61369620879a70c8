/*
 * Puts the hero into a level with his spells and his view, and marks the places where he can
 * start.
 */
#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Hero.h"
#include "SampleData/Content/Spells.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"

// Returns the hero's node, so that a caller can go on setting it, as AddTrainedPlayer does with
// his list of spells.
LevelData::Node& AddPlayer(PackWriter& pack, LevelData& level, const Vec3& position, float degrees)
{
    AddSpells(pack, level);
    LevelData::Node& hero = DefineHero(pack, level, "Aldren");
    AddHeroView(pack, level);
    return hero.Set("Creation", "Immediate").SetPlace(position, degrees);
}

void AddTrainedPlayer(PackWriter& pack, LevelData& level, const Vec3& position)
{
    AddPlayer(pack, level, position)
        .SetItems("Spell", { "Torpex", "Saxifex", "Disarmis", "Ignivex", "Dolorix", "Tardivia", "Aegisca" });
}

void AddStart(LevelData& level, const std::string& name, const Vec3& position, float degrees)
{
    level.Add(name)
        .Set("EntityType", "Locator")
        .Set("LocatorType", "InitalSpawnPoint")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees + 180); // he appears with his back to where it points
}
