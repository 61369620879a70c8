#include "SampleData/Content/Cameras.h"
#include "SampleData/Content/Hero.h"
#include "SampleData/Content/Spells.h"
#include "SampleData/Content/Things.h"
#include "SampleData/Formats/LevelData.h"

void AddPlayer(PackWriter& pack, LevelData& level, const Vec3& position, float degrees)
{
    AddSpells(pack, level);
    DefineHero(pack, level, "Aldren").Set("Creation", "Immediate").SetPlace(position, degrees);
    AddHeroView(pack, level);
}

void AddStart(LevelData& level, const std::string& name, const Vec3& position, float degrees)
{
    level.Add(name)
        .Set("EntityType", "Locator")
        .Set("LocatorType", "InitalSpawnPoint")
        .Set("Creation", "Immediate")
        .SetPlace(position, degrees + 180); // he appears with his back to where it points
}
